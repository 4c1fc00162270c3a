#pragma once

#include "orm/ZEOQDPolyORMMesh.h"

// Finds how bars hang together: those of one element that are alike, cut by the iso-surface or not. Around a group of
// nodes that tells how matter and void meet there. One object serves many questions on one mesh.
class ZEOQDPolyORMEdgeComponents {
 public:
  using Component = std::vector<ZEOQDPolyORMEdge*>;

  explicit ZEOQDPolyORMEdgeComponents(const ZEOQDPolyORMMesh& mesh) : _Mesh(mesh) {}

  // Each bar may be given several times.
  void Find(std::span<ZEOQDPolyORMEdge* const> edges);

  // In the order of their first bars.
  std::vector<Component> cut, uncut;

 private:
  enum State : char { Free, Open };
  const ZEOQDPolyORMMesh& _Mesh;
  std::vector<char> _State;  // By the number of the bar; all free between two questions.
};

// Does the bar lie on the border of the model, or of the part of it that is optimised?
bool ZEOQDPolyORMIsBorderEdge(const ZEOQDPolyORMEdge& edge, bool ofOptimizedPart);
