#pragma once

#include <set>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

// Trims two surfaces by each other and sews what is left of them.
class ZEO_KERNEL_API ZEOPolyBodyCombine : public ZEOPolyBodyOverlayOperator {
 public:
  explicit ZEOPolyBodyCombine(const ZEOPolyBodyOverlayOptions& options);
  ~ZEOPolyBodyCombine();

  [[nodiscard]] HRESULT Run();

  // Which sides stay, as the splitter has them: the piece of surface 1 on a side of surface 2, then the piece of 2 on a
  // side of 1. With different sides the latter is turned round, so that the result faces as surface 1 does.
  enum Mode { SecondSecond = 1, SecondFirst = 2, FirstSecond = 3, FirstFirst = 4 };
  // 1 and null when the surfaces don't meet, or when they end inside each other. One may end on the other one. Parts
  // that no cut divides or ends are left out.
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer, int mode);
  // Leaves out the pieces that cuts put on both sides and hands out the operands' faces that hold them.
  HRESULT GetPartialResult(ZEOPolyBody*& result, int mode, ZEORawCollPV& undecided, ZEOPolyBodyNaryObserver* observer);
  // Whether faces of that surface lie on each other where the result has one of them, as the walls of boxes that touch.
  bool HasDoubleFaces(int operand, int mode) const;
  // The operands' faces that cuts divide or end, also where nothing of them stays.
  void GetTrimmedFaces(ZEORawCollPV& faces) const;

 private:
  bool DoCutsGoThrough();

  std::unique_ptr<ZEOPolyArrangement> _arrangement;
  bool _doTrim = false;      // the surfaces meet, and their cuts go through
  std::set<int> _ending[2];  // by operand: pieces with a border on the other one or at a common area
};
