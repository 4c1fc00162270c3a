#pragma once

#include <map>
#include <set>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

class ZEOPolyCell;

// Cuts the volumes of a body by any number of surfaces at once, or its faces by surfaces and wires. The result contains
// the whole body. Where a cutter ends inside a volume, it stays there as a two-sided face; inside a face, as an edge.
//
//   ZEOPolyBodyNarySplitter splitter;
//   splitter.SetOperandToSplit(body, 1);
//   splitter.AddSplitter(cutter, 2);
//   if (splitter.Run() < 0) return E_FAIL;
//   return splitter.GetResult(result);
class ZEO_KERNEL_API ZEOPolyBodyNarySplitter : public ZEOPolyBodyOverlayOperator {
 public:
  ZEOPolyBodyNarySplitter();
  ~ZEOPolyBodyNarySplitter();

  // Reports everything to the observer when the result is fetched.
  void SetObserver(ZEOPolyBodyNaryObserver* observer) { _observer = observer; }

  // The body has to be set before the cutters, with number 1. The cutters follow, numbered from 2. Observers get these
  // numbers.
  void SetOperandToSplit(ZEOPolyBody* body, int number);
  void AddSplitter(ZEOPolyBody* cutter, int number);
  // Cuts the faces instead of the volumes: where surfaces meet them, and along wires that lie on them.
  void CutFaces() { _cutsFaces = true; }
  // If this is called, only the given volumes or faces are cut, each by its own cutters. For a cell that is given
  // twice, both lists apply.
  void AddCellToDivide(const ZEOPolyCell& cell, const ZEORawCollint& splitterNumbers);

  [[nodiscard]] HRESULT Run();
  // Returns E_FAIL if there is no result.
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result);

 private:
  struct Part;
  void LimitCutters();

  ZEOPolyBodyNaryObserver* _observer = nullptr;
  bool _cutsFaces = false;
  std::vector<ZEOPolyBody*> _splitters;
  std::map<const ZEOPolyCell*, std::set<int>> _cutters;  // by volume or face
  std::map<int, Part> _parts;  // by cutter, if it reaches far beyond the volumes that it cuts: what it has near them
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
};
