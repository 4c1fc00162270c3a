#pragma once

#include <algorithm>
#include <cassert>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

// One value for each vertex of a mesh. Unlike an array by vertex number it costs no more than the mesh
// has vertices, also for a small part of a large mesh, whose numbers are those of the whole.
template <class T>
class ZEOPolyVertexValues {
 public:
  // For no mesh.
  ZEOPolyVertexValues() = default;
  explicit ZEOPolyVertexValues(const ZEOIPolyMesh& mesh, const T& initial = T()) {
    constexpr int MostNumbersPerVertex = 16;
    if (mesh.GetMaxVertexId() / MostNumbersPerVertex > mesh.GetNbVertices()) _sparse = mesh.GetVertexIds();
    _values.resize(_sparse.empty() ? mesh.GetMaxVertexId() + std::size_t(1) : _sparse.size(), initial);
  }

  // The number must be that of a vertex of the mesh.
  T& operator[](int vertex) { return _values[GetPlace(vertex)]; }
  const T& operator[](int vertex) const { return _values[GetPlace(vertex)]; }

  // For any number: T(), or the initial value, for one that is no vertex.
  T Get(int vertex) const {
    if (_sparse.empty()) return vertex >= 0 && vertex < std::ssize(_values) ? _values[vertex] : T();
    const auto place = std::lower_bound(_sparse.begin(), _sparse.end(), vertex);
    return place != _sparse.end() && *place == vertex ? _values[place - _sparse.begin()] : T();
  }

  bool IsEmpty() const { return _values.empty(); }
  // How many vertex numbers have a value: those in gaps may have one too.
  int GetNbNumbers() const { return static_cast<int>(_sparse.empty() ? _values.size() - 1 : _sparse.size()); }
  // By rising number, with the unused values of 0 and of gaps.
  auto begin() { return _values.begin(); }
  auto end() { return _values.end(); }

 private:
  std::size_t GetPlace(int vertex) const {
    const std::size_t place =
        _sparse.empty() ? vertex : std::lower_bound(_sparse.begin(), _sparse.end(), vertex) - _sparse.begin();
    assert(place < _values.size());
    return place;
  }

  std::vector<int> _sparse;  // The vertex numbers, ascending; empty when the values stand at their numbers.
  std::vector<T> _values;
};
