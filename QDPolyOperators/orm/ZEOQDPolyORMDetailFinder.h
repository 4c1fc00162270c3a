#pragma once

#include "orm/ZEOQDPolyORMEdgeComponents.h"

class ZEOTolerance;

// Finds the thinnest arm of the matter that an iso-surface encloses. An arm is where, around one to three nodes, the
// surface makes one ring between two parts of matter; at the border of the model, two separate cuts between two parts.
// The iso-nodes must be there.
class ZEOQDPolyORMDetailFinder {
 public:
  // In what the callers differ.
  struct Rules {
    bool growsCandidates = false;  // Groups of three may go on from the second node.
    bool comparesCuts = false;     // A lone node at the border is judged by where its cut bars lead, not the others.
    bool forcesThirdRing = false;  // Groups of three are tried although smaller ones gave something.
    int capturedDetail = 0;        // The one that is written to the capture folder, 0 for none.
  };

  ZEOQDPolyORMDetailFinder(ZEOQDPolyORMMesh& mesh, const ZEOTolerance& tolerance, double iso, bool reverses,
                           const Rules& rules)
      : _Mesh(mesh), _Tolerance(tolerance), _Iso(iso), _Reverses(reverses), _Rules(rules), _Around(mesh) {}

  // 1 and 0 when there is none wider than half a mean bar.
  [[nodiscard]] HRESULT Run(double& width);

 private:
  using Edges = std::vector<ZEOQDPolyORMEdge*>;
  using Group = std::vector<ZEOQDPolyORMNode*>;

  void ClassifyNodes();
  void RunRing(int nbNodes);
  void RunBorderRing(int nbNodes);
  void GenerateGroupOfNodes(Group& group, const Group& candidates, std::size_t nbNodes);
  void MeasureTopologicalDetail(const Group& group, bool atBorder, int ring);
  // The bars that leave the group.
  Edges GetEdges(const Group& group, bool atBorder) const;

  bool IsTunnel(const std::vector<Edges>& uncut, const Edges& cut) const;
  double ComputeInnerTunnelWidth(const Group& group, const std::vector<Edges>& uncut, const Edges& cut) const;
  bool IsBorderTunnel(const Group& group, const std::vector<Edges>& uncut, const std::vector<Edges>& cut);
  bool HasOppositeCuts(const ZEOQDPolyORMNode& first, const ZEOQDPolyORMNode& second,
                       const std::vector<Edges>& cut) const;
  bool IsClosedBeside(const Group& group, const std::vector<Edges>& uncut, const std::vector<Edges>& cut);
  static double ComputeBorderTunnelWidth(const std::vector<Edges>& cut);
  void CaptureNodesWithArm() const;
  void CaptureEdgeGroups(const Group& group, bool atBorder, int ring, const std::vector<Edges>& uncut,
                         const std::vector<Edges>& cut) const;

  ZEOQDPolyORMMesh& _Mesh;
  const ZEOTolerance& _Tolerance;
  const double _Iso;
  const bool _Reverses;
  const Rules _Rules;
  ZEOQDPolyORMEdgeComponents _Around;

  enum State : char { Other, Inner, Border };
  std::vector<char> _StateOf;       // By the position of the node in the mesh.
  std::vector<char> _IsVisited;     // The same.
  std::vector<char> _IsBorderEdge;  // By the number of the bar.
  double _Threshold = 0.0;
  int _NbMeasured = 0;
  std::vector<double> _Widths;
  std::vector<const ZEOQDPolyORMNode*> _NodesWithArm;  // The first of each group that gave one.
};
