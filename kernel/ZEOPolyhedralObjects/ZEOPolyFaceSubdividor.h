#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyVertexValues.h"

class ZEOPolyMeshBars;
class ZEOPolySilhouettePartition;

// Cuts the mesh of a face into parts that hang together and face the viewer alike. They are those that
// ZEOPolySurfaceSubdividor finds, but a face hangs together, does not branch, and has a known border. So only triangles
// beside the borders of parts have their bars looked at; all others hang together over their vertices.
class ZEO_KERNEL_API ZEOPolyFaceSubdividor {
 public:
  ZEOPolyFaceSubdividor(const ZEOIPolyMesh& mesh, const ZEOPolySilhouettePartition& partition);

  // All triangles have the value of the first one. Then there is nothing to run.
  bool IsUniform() const { return _isUniform; }
  int GetFirstValue() const { return _values.empty() ? 0 : _values[0]; }

  // Needs at least all mesh vertices on the border of the face. E_FAIL when the border of some part cannot be closed,
  // since neighbouring triangles face opposite ways, or when more than two share a bar there.
  HRESULT Run(const std::vector<int>& borderVertices);

  struct Part {
    int value;
    std::vector<std::vector<int>> loops = {};  // Mesh vertices, each once, with the part on the left.
  };
  // By their lowest triangles.
  std::vector<Part>& GetParts() { return _parts; }
  // Those of each part, ascending.
  std::vector<std::vector<int>> CollectTriangles() const;
  // The longest chains of mesh vertices between two parts. They end on the border of the face and where more parts
  // meet; a closed one repeats its first vertex.
  const std::vector<ZEORawCollint>& GetSplitEdges() const { return _splitEdges; }

 private:
  void FindBorders(const std::vector<int>& borderVertices);
  // Of the face or between parts.
  bool IsOnBorder(int vertex) const { return _labels[vertex] <= OnBorder; }
  void LabelVertices();
  std::vector<int> MakeParts(const ZEOPolyMeshBars& bars);
  HRESULT FindLoops(const ZEOPolyMeshBars& bars, const std::vector<int>& partOfNear);
  void FindSplitEdges(const ZEOPolyMeshBars& bars, const std::vector<int>& partOfNear);

  const ZEOIPolyMesh& _mesh;
  const ZEOPolyMeshView _view;
  std::vector<signed char> _values;  // Of the triangles, which count from 0 here, in the order of the mesh.
  bool _isUniform = true;

  // Vertices inside parts have labels, which come with the triangles. Those of one part become one set. On borders
  // stands OnBorder less how often loops pass.
  static constexpr int OnBorder = -2, Unlabelled = -1;
  ZEOPolyVertexValues<int> _labels;
  ZEODisjointSets _sets{0};
  std::vector<int> _firstTriangles;  // Of the labels.
  std::vector<int> _partOfLabel;

  std::vector<int> _near;         // The triangles with a vertex on a border, ascending,
  std::vector<int> _labelOfNear;  // and theirs.

  std::vector<Part> _parts;
  std::vector<std::vector<int>> _loops;  // Half-bars of all loops, of triangles near borders.
  std::vector<ZEORawCollint> _splitEdges;
};
