#pragma once

#include <algorithm>
#include <cassert>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

// One value for each vertex of a mesh. Unlike an array indexed by vertex number, its size depends on the number of
// vertices, even for a small part of a large mesh, which has the vertex numbers of the whole mesh.
template <class T>
class ZEOPolyVertexValues {
 public:
  // Without a mesh.
  ZEOPolyVertexValues() = default;
  explicit ZEOPolyVertexValues(const ZEOIPolyMesh& mesh, const T& initial = T()) {
    constexpr int MostNumbersPerVertex = 16;
    if (mesh.GetMaxVertexId() / MostNumbersPerVertex > mesh.GetNbVertices()) _sparse = mesh.GetVertexIds();
    _values.resize(_sparse.empty() ? mesh.GetMaxVertexId() + std::size_t(1) : _sparse.size(), initial);
  }

  // `vertex` must be a vertex of the mesh.
  T& operator[](int vertex) { return _values[GetPlace(vertex)]; }
  const T& operator[](int vertex) const { return _values[GetPlace(vertex)]; }

  // Accepts any number. Returns T() or the initial value if it isn't a vertex.
  T Get(int vertex) const {
    if (_sparse.empty()) return vertex >= 0 && vertex < std::ssize(_values) ? _values[vertex] : T();
    const auto place = std::lower_bound(_sparse.begin(), _sparse.end(), vertex);
    return place != _sparse.end() && *place == vertex ? _values[place - _sparse.begin()] : T();
  }

  bool IsEmpty() const { return _values.empty(); }
  // Returns how many vertex numbers have a value, which may include unused ones in gaps.
  int GetNbNumbers() const { return static_cast<int>(_sparse.empty() ? _values.size() - 1 : _sparse.size()); }
  // Iterate over the values in ascending order of vertices, including unused ones for 0 and for gaps.
  auto begin() { return _values.begin(); }
  auto end() { return _values.end(); }

 private:
  std::size_t GetPlace(int vertex) const {
    const std::size_t place =
        _sparse.empty() ? vertex : std::lower_bound(_sparse.begin(), _sparse.end(), vertex) - _sparse.begin();
    assert(place < _values.size());
    return place;
  }

  std::vector<int> _sparse;  // vertex numbers in ascending order; empty if the values are indexed by vertex number
  std::vector<T> _values;
};
