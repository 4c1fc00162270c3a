#pragma once

#include <deque>
#include <vector>

#include "ZEOQDPolyCompactIntSets.h"
#include "planar/ZEOQDPolyPlanarBasicEngine.h"

class ZEOCell;
class ZEOEdge;

// The source cells of a polygon. Each vertex and bar has a set of their numbers, which count from 1.
class ZEOQDPolyPlanarSources {
 public:
  // `multiplicity` is the number of times that the polygon runs along the edge; it is negative if it runs against it.
  int Add(ZEOCell& cell, int multiplicity) {
    _Cells.push_back({&cell, multiplicity});
    return GetNbCells();
  }
  int GetNbCells() const { return static_cast<int>(_Cells.size()); }
  ZEOCell& GetCell(int number) const { return *_Cells[number - 1].cell; }
  ZEOEdge* GetEdge(int number) const;  // null for a vertex
  int& GetMultiplicity(int number) { return _Cells[number - 1].multiplicity; }
  int GetMultiplicity(int number) const { return _Cells[number - 1].multiplicity; }

  // Creates an empty set for an element without one.
  ZEOQDPolyCompactIntDepthSet& AddSet(ZEOPolyVertex2D* vertex);
  ZEOQDPolyCompactIntCountSet& AddSet(ZEOPolyBar2D* bar);
  // Returns null if there is none.
  static ZEOQDPolyCompactIntDepthSet* GetSet(const ZEOPolyVertex2D* vertex);
  static ZEOQDPolyCompactIntCountSet* GetSet(const ZEOPolyBar2D* bar);

  // Returns the depth of an edge at a vertex, even if the set only contains an end of the edge. Returns false if there
  // is neither.
  bool GetDepth(int edge, const ZEOQDPolyCompactIntDepthSet& vertex, double& depth) const;

 private:
  struct Source {
    ZEOCell* cell;
    int multiplicity;
  };
  std::vector<Source> _Cells;
  // The attributes of polygon elements point to these sets.
  std::deque<ZEOQDPolyCompactIntDepthSet> _OfVertices;
  std::deque<ZEOQDPolyCompactIntCountSet> _OfBars;
};

// Updates the sets while an overlay cuts and merges the elements of the polygon.
class ZEOQDPolyPlanarProjectObserver2D : public ZEOQDPolyPlanarEngineObserver2D {
 public:
  explicit ZEOQDPolyPlanarProjectObserver2D(ZEOQDPolyPlanarSources& sources) : _Sources(sources) {}

  HRESULT PrepareToMergeVertices(ZEOPolyVertex2D* kept, ZEOPolyVertex2D* merged) override;
  HRESULT ReactToSplitBar(ZEOPolyBar2D* bar, ZEOPolyVertex2D* cutter, ZEOPolyBar2D* newBar) override;
  HRESULT PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D* merged) override;

 private:
  double GetDepth(int edge, const ZEOPolyVertex2D* end) const;

  ZEOQDPolyPlanarSources& _Sources;
};
