#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyVertexValues.h"

class ZEOPolyMeshBars;
class ZEOPolySilhouettePartition;

// Divides the mesh of a face into connected parts that face the viewer alike. The parts are the same as those of
// `ZEOPolySurfaceSubdividor`, but this class is faster, since a face is connected, isn't branched, and has a known
// border. So bars are only examined for triangles at the borders of parts; all other triangles are connected through
// their vertices.
class ZEO_KERNEL_API ZEOPolyFaceSubdividor {
 public:
  ZEOPolyFaceSubdividor(const ZEOIPolyMesh& mesh, const ZEOPolySilhouettePartition& partition);

  // Returns whether all triangles have the same value. Then `Run` isn't needed.
  bool IsUniform() const { return _isUniform; }
  int GetFirstValue() const { return _values.empty() ? 0 : _values[0]; }

  // `borderVertices` must contain at least all mesh vertices on the border of the face. Returns E_FAIL if the border of
  // a part can't be closed, because neighbouring triangles have opposite orientations or more than two share a bar
  // there.
  HRESULT Run(const std::vector<int>& borderVertices);

  struct Part {
    int value;
    std::vector<std::vector<int>> loops = {};  // mesh vertices, each once, with the part on the left
  };
  // Sorted by their lowest triangles.
  std::vector<Part>& GetParts() { return _parts; }
  // Returns the triangles of each part, in ascending order.
  std::vector<std::vector<int>> CollectTriangles() const;
  // Returns the longest chains of mesh vertices between two parts. They end on the border of the face and where more
  // parts meet; a closed chain repeats its first vertex.
  const std::vector<ZEORawCollint>& GetSplitEdges() const { return _splitEdges; }

 private:
  void FindBorders(const std::vector<int>& borderVertices);
  // Returns whether the vertex lies on the border of the face or between parts.
  bool IsOnBorder(int vertex) const { return _labels[vertex] <= OnBorder; }
  void LabelVertices();
  std::vector<int> MakeParts(const ZEOPolyMeshBars& bars);
  HRESULT FindLoops(const ZEOPolyMeshBars& bars, const std::vector<int>& partOfNear);
  void FindSplitEdges(const ZEOPolyMeshBars& bars, const std::vector<int>& partOfNear);

  const ZEOIPolyMesh& _mesh;
  const ZEOPolyMeshView _view;
  // By triangle. In this class, triangles are counted from 0, in the order of the mesh.
  std::vector<signed char> _values;
  bool _isUniform = true;

  // Vertices inside parts have labels, which are assigned along with the triangles. Labels of the same part are united
  // in `_sets`. A vertex on a border has the value `OnBorder`, decreased by 1 each time a loop passes it.
  static constexpr int OnBorder = -2, Unlabelled = -1;
  ZEOPolyVertexValues<int> _labels;
  ZEODisjointSets _sets{0};
  std::vector<int> _firstTriangles;  // by label: its first triangle
  std::vector<int> _partOfLabel;

  std::vector<int> _near;         // triangles with a vertex on a border, in ascending order
  std::vector<int> _labelOfNear;  // labels of the triangles in `_near`

  std::vector<Part> _parts;
  std::vector<std::vector<int>> _loops;  // half-bars of all loops, in terms of the triangles in `_near`
  std::vector<ZEORawCollint> _splitEdges;
};
