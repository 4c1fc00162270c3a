#pragma once

#include <functional>
#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOIPolyMesh;
class ZEOIPolyMeshTriangleIterator;
class ZEOPolyMeshBars;

// Finds the loops along the free border of a mesh: the bars that have exactly one triangle.
//
// Each border bar is in one loop, in the direction of its triangle, so the surface is on the left. Loops are sorted by
// their lowest triangle and don't repeat their first vertex. If several fans of triangles meet at a vertex, a loop
// leaves it by the same fan by which it arrived: a hole that touches the outer border gives one loop that passes the
// vertex twice, while two parts that touch give two loops.
class ZEO_KERNEL_API ZEOPolySurfaceBorderLoopsExtractor {
 public:
  // For all triangles of the mesh, or only for those of the iterator. Both must exist until `Run`.
  explicit ZEOPolySurfaceBorderLoopsExtractor(const ZEOIPolyMesh* mesh,
                                              ZEOIPolyMeshTriangleIterator* triangles = nullptr)
      : _mesh(mesh), _triangles(triangles) {}
  // For a mesh whose bars are known already. If `partOf` gives the part of each triangle (numbered as in `bars`), the
  // loops around each part are found. Both must exist until `Run`.
  explicit ZEOPolySurfaceBorderLoopsExtractor(const ZEOPolyMeshBars& bars, const std::vector<int>* partOf = nullptr)
      : _bars(&bars), _partOf(partOf) {}

  // Splits loops where they pass a vertex again, so that no loop passes a vertex twice.
  void ForceManifoldLoops() { _forceManifold = true; }

  // Skips loops that begin at such vertices. If only the triangles along a border are given, they also form loops that
  // aren't wanted.
  void SkipLoopsFrom(std::function<bool(int vertex)> isUnwanted) { _isUnwanted = std::move(isUnwanted); }

  // Returns E_FAIL if a border can't be closed, because neighbouring triangles have opposite orientations or more than
  // two share a bar; the other loops are found nevertheless.
  HRESULT Run();

  int GetNbLoops() const { return static_cast<int>(_begins.size()) - 1; }

  class LoopIterator {
   public:
    explicit LoopIterator(const ZEOPolySurfaceBorderLoopsExtractor& extractor) : _extractor(&extractor) {}
    void Begin() { _loop = 0; }
    unsigned char End() const { return _loop >= _extractor->GetNbLoops(); }
    LoopIterator& operator++() {
      ++_loop;
      return *this;
    }

    // Returns 0 if there are no parts.
    int GetPart() const { return _extractor->_parts[_loop]; }

   private:
    friend class ZEOPolySurfaceBorderLoopsExtractor;
    const ZEOPolySurfaceBorderLoopsExtractor* _extractor;
    int _loop = 0;
  };

  class LoopVertexIterator {
   public:
    explicit LoopVertexIterator(const LoopIterator& loop)
        : _extractor(loop._extractor),
          _begin(loop.End() ? 0 : _extractor->_begins[loop._loop]),
          _end(loop.End() ? 0 : _extractor->_begins[loop._loop + 1]),
          _position(_begin) {}
    void Begin() { _position = _begin; }
    unsigned char End() const { return _position >= _end; }
    LoopVertexIterator& operator++() {
      ++_position;
      return *this;
    }

    int GetVertexId() const { return _extractor->_passes[_position].vertex; }
    // Returns the half-bar that starts at this position of the loop.
    int GetHalf() const { return _extractor->_passes[_position].half; }
    // Returns whether this loop passes the vertex only here.
    unsigned char IsVtxManifoldInLoop() const { return _extractor->GetMarkedPass(_position).isOnlyInLoop; }
    unsigned char IsVtxConnectedToAnotherLoop() const { return _extractor->GetMarkedPass(_position).isInOtherLoop; }

   private:
    const ZEOPolySurfaceBorderLoopsExtractor* _extractor;
    int _begin, _end, _position;
  };

 private:
  using Loop = std::vector<int>;  // half-bars
  struct Pass {
    int vertex, half;
    bool isOnlyInLoop, isInOtherLoop;
  };

  HRESULT FindLoops(const ZEOPolyMeshBars& bars);
  bool IsBorder(const ZEOPolyMeshBars& bars, int half) const;
  int FollowBorder(const ZEOPolyMeshBars& bars, int half) const;
  static std::vector<Loop> CutAtRepeatedVertices(const ZEOPolyMeshBars& bars, const Loop& loop);
  void Store(const ZEOPolyMeshBars& bars, std::vector<Loop>& loops);
  void MarkSharedVertices() const;
  const Pass& GetMarkedPass(int position) const {
    if (!_areMarked) MarkSharedVertices();
    return _passes[position];
  }

  // Only one of `_bars`, `_mesh` and `_triangles` is used.
  const ZEOPolyMeshBars* _bars = nullptr;
  const std::vector<int>* _partOf = nullptr;
  const ZEOIPolyMesh* _mesh = nullptr;
  ZEOIPolyMeshTriangleIterator* _triangles = nullptr;

  bool _forceManifold = false;
  std::function<bool(int vertex)> _isUnwanted;
  mutable std::vector<Pass> _passes;  // vertices of all loops, loop by loop
  // Whether vertices passed several times are marked. This is only done on request.
  mutable bool _areMarked = false;
  std::vector<int> _begins = {0};  // where each loop begins in `_passes`, and the end
  std::vector<int> _parts;         // by loop
};
