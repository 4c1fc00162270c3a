#pragma once

#include <algorithm>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

// One value for each vertex of a mesh, T() at first. Unlike an array by vertex number it costs no more than the mesh
// has vertices, also for a small part of a large mesh, whose numbers are those of the whole.
template <class T>
class ZEOPolyVertexValues {
 public:
  explicit ZEOPolyVertexValues(const ZEOIPolyMesh& mesh) {
    constexpr int MostNumbersPerVertex = 16;
    if (mesh.GetMaxVertexId() / MostNumbersPerVertex > mesh.GetNbVertices()) {
      for (ZEOIPolyMeshVertexIterator it(&mesh); !it.End(); ++it) _sparse.push_back(it.GetVertexId());
    }
    _values.resize(_sparse.empty() ? mesh.GetMaxVertexId() + std::size_t(1) : _sparse.size());
  }

  // The number must be that of a vertex of the mesh.
  T& operator[](int vertex) {
    if (_sparse.empty()) return _values[vertex];
    return _values[std::lower_bound(_sparse.begin(), _sparse.end(), vertex) - _sparse.begin()];
  }

 private:
  std::vector<int> _sparse;  // The vertex numbers, ascending; empty when the values stand at their numbers.
  std::vector<T> _values;
};
