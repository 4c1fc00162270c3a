#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "Band.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace Arrangement {

// By region: the operands' volumes that hold it. Shortening takes the triangles of thin regions away, so this comes
// before it. False when two ways to a region disagree: winding numbers miss that at walls.
bool FindRegionSources(const ZEOPolyArrangement::Core& core, std::vector<ZEOPolyArrangement::Sources>& sources);

// Tells from which cells of the operands the patches, bars and vertices of an arrangement come.
class SourceFinder {
 public:
  explicit SourceFinder(const ZEOPolyArrangement::Core& core) : _core(core) {}

  using Sources = ZEOPolyArrangement::Sources;
  Sources GetPatchSources(int patch) const;
  int GetOrientationOfLayers(int patch, int operand) const;
  bool IsOnWall(int patch) const;
  Sources GetBarSources(int bar) const;
  Sources GetVertexSources(int vertex) const;
  std::vector<Sources> GetSourcesOfVertices(std::span<const int> vertices) const;  // the same on many threads
  Sources GetVertexCells(int vertex) const;               // only the operands' vertices among them
  bool AreVerticesMerged(int vertex, int operand) const;  // several of the operand are one here
  // Each once, in order.
  std::vector<int> GetPatchesAtVertex(int vertex) const;

 private:
  bool IsOperandsOwn(int vertex, const Sources& cells) const;
  void AddHigherSources(int vertex, Sources& sources) const;
  void SetBarsAtVertices() const;
  std::vector<int> GetBarsAtVertex(int vertex) const;

  const ZEOPolyArrangement::Core& _core;
  // Made when asked for.
  mutable RawVector<std::pair<int, int>> _barAt;  // higher vertex and bar
  mutable std::optional<ElementsAtVertices> _elementsAt;
};

}  // namespace Arrangement
