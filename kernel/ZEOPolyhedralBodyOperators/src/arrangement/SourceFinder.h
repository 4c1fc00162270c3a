#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "Band.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace Arrangement {

// Finds the operands' volumes that contain each region. Has to be called before shortening, which removes the triangles
// of thin regions. Returns false if two paths to a region disagree, which winding numbers miss at walls.
bool FindRegionSources(const ZEOPolyArrangement::Core& core, std::vector<ZEOPolyArrangement::Sources>& sources);

// Finds from which cells of the operands the patches, bars and vertices of an arrangement come.
class SourceFinder {
 public:
  explicit SourceFinder(const ZEOPolyArrangement::Core& core) : _core(core) {}

  using Sources = ZEOPolyArrangement::Sources;
  Sources GetPatchSources(int patch) const;
  int GetOrientationOfLayers(int patch, int operand) const;
  bool IsOnWall(int patch) const;
  Sources GetBarSources(int bar) const;
  Sources GetVertexSources(int vertex) const;
  std::vector<Sources> GetSourcesOfVertices(std::span<const int> vertices) const;  // on many threads
  Sources GetVertexCells(int vertex) const;                                        // only vertices of the operands
  bool AreVerticesMerged(int vertex, int operand) const;  // several vertices of the operand were merged there
  // Returns each patch once, ascending.
  std::vector<int> GetPatchesAtVertex(int vertex) const;

 private:
  bool IsOperandsOwn(int vertex, const Sources& cells) const;
  void AddHigherSources(int vertex, Sources& sources) const;
  void SetBarsAtVertices() const;
  std::vector<int> GetBarsAtVertex(int vertex) const;

  const ZEOPolyArrangement::Core& _core;
  // Made on first use.
  mutable RawVector<std::pair<int, int>> _barAt;  // the higher vertex of each bar, and the bar; sorted
  mutable std::optional<ElementsAtVertices> _elementsAt;
};

}  // namespace Arrangement
