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
// Each border bar lies in one loop and is run in the sense of its triangle, so the surface is on the left. Loops come
// by their lowest triangle and don't repeat their first vertex. Where several fans of triangles meet in a vertex, a
// loop leaves by the fan through which it came: a hole that touches the outer border makes one loop that passes the
// vertex twice, two parts that touch make two loops.
class ZEO_KERNEL_API ZEOPolySurfaceBorderLoopsExtractor {
 public:
  // Of all triangles of the mesh, or of those that the iterator gives. Both must live until Run.
  explicit ZEOPolySurfaceBorderLoopsExtractor(const ZEOIPolyMesh* mesh,
                                              ZEOIPolyMeshTriangleIterator* triangles = nullptr)
      : _mesh(mesh), _triangles(triangles) {}
  // Of a mesh whose bars are known already. With the part of each triangle, as they count there, it finds the loops
  // around each part; both must live until Run.
  explicit ZEOPolySurfaceBorderLoopsExtractor(const ZEOPolyMeshBars& bars, const std::vector<int>* partOf = nullptr)
      : _bars(&bars), _partOf(partOf) {}

  // Cuts loops where they pass a vertex again, so that no loop passes a vertex twice.
  void ForceManifoldLoops() { _forceManifold = true; }

  // Leaves out loops that begin at such vertices. Of the triangles along a border alone some lead only around these.
  void SkipLoopsFrom(std::function<bool(int vertex)> isUnwanted) { _isUnwanted = std::move(isUnwanted); }

  // E_FAIL when some border cannot be closed, since neighbouring triangles face opposite ways or more than two share a
  // bar; the other loops are there.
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

    // 0 without parts.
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
    // The half-bar from here on.
    int GetHalf() const { return _extractor->_passes[_position].half; }
    // Does this loop pass the vertex only here?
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

  // One of them.
  const ZEOPolyMeshBars* _bars = nullptr;
  const std::vector<int>* _partOf = nullptr;
  const ZEOIPolyMesh* _mesh = nullptr;
  ZEOIPolyMeshTriangleIterator* _triangles = nullptr;

  bool _forceManifold = false;
  std::function<bool(int vertex)> _isUnwanted;
  mutable std::vector<Pass> _passes;  // The vertices of all loops, loop by loop.
  mutable bool _areMarked = false;    // Those that come again: only when somebody asks.
  std::vector<int> _begins = {0};     // Where each loop begins in _passes; one more at the end.
  std::vector<int> _parts;            // Of each loop.
};
