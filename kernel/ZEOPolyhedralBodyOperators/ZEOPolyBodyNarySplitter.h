#pragma once

#include <map>
#include <set>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

class ZEOPolyCell;

// Cuts the volumes of a body by any number of surfaces at once, or its faces by surfaces and wires. The result holds
// the whole body; what of a cutter ends inside a volume stays as a two-sided face, and inside a face as an edge.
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

  // Hears everything when the result is fetched.
  void SetObserver(ZEOPolyBodyNaryObserver* observer) { _observer = observer; }

  // To be given before the cutters, as number 1. The cutters follow from 2 on: observers know them by these numbers.
  void SetOperandToSplit(ZEOPolyBody* body, int number);
  void AddSplitter(ZEOPolyBody* cutter, int number);
  // Faces are cut, and not volumes: where surfaces meet them, and along wires that lie on them.
  void CutFaces() { _cutsFaces = true; }
  // Once a volume or face is given, only those are cut that are, each by its own cutters. One that is given twice has
  // both lists.
  void AddCellToDivide(const ZEOPolyCell& cell, const ZEORawCollint& splitterNumbers);

  [[nodiscard]] HRESULT Run();
  // E_FAIL when there is nothing.
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result);

 private:
  struct Part;
  void LimitCutters();

  ZEOPolyBodyNaryObserver* _observer = nullptr;
  bool _cutsFaces = false;
  std::vector<ZEOPolyBody*> _splitters;
  std::map<const ZEOPolyCell*, std::set<int>> _cutters;  // by volume or face
  std::map<int, Part> _parts;                            // of cutters that reach far beyond the volumes that they cut
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
};
