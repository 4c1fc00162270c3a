#pragma once

#include <set>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

// Trims two surfaces by each other, and sews together what is left of them.
class ZEO_KERNEL_API ZEOPolyBodyCombine : public ZEOPolyBodyOverlayOperator {
 public:
  explicit ZEOPolyBodyCombine(const ZEOPolyBodyOverlayOptions& options);
  ~ZEOPolyBodyCombine();

  [[nodiscard]] HRESULT Run();

  // Which sides are kept, numbered as by the splitter: first the side of surface 2 on which surface 1 is kept, then the
  // side of surface 1 on which surface 2 is kept. If the two differ, the pieces of surface 2 are reversed, so that the
  // whole result faces as surface 1 does.
  enum Mode { SecondSecond = 1, SecondFirst = 2, FirstSecond = 3, FirstFirst = 4 };
  // Returns 1 and null if the surfaces don't meet, or if they end inside each other. One may end exactly on the other.
  // Parts that no cut divides or ends are left out.
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer, int mode);
  // Leaves out pieces that cuts put on both sides, and returns the operands' faces that contain them in `undecided`.
  HRESULT GetPartialResult(ZEOPolyBody*& result, int mode, ZEORawCollPV& undecided, ZEOPolyBodyNaryObserver* observer);
  // Returns whether faces of the operand coincide in a place where the result has one of them, as the walls of touching
  // boxes do.
  bool HasDoubleFaces(int operand, int mode) const;
  // Returns the operands' faces that cuts divide or end, even if nothing of them is kept.
  void GetTrimmedFaces(ZEORawCollPV& faces) const;

 private:
  bool DoCutsGoThrough();

  std::unique_ptr<ZEOPolyArrangement> _arrangement;
  bool _doTrim = false;      // the surfaces meet, and their cuts go through
  std::set<int> _ending[2];  // by operand: pieces that end on the other surface or at a common area
};
