#pragma once

#include <set>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

class ZEOPolyCell;
namespace Arrangement {
class FirstStage;
}

// Cuts a solid by a surface, or a surface by another one or by wires that lie on it. Side 1 lies behind the faces of
// the cutter, or on the left of its wires, seen on the triangles of the body that is cut. What lies on the cutter
// belongs to side 1. Parts of a surface that touch without common edges are cut separately.
class ZEO_KERNEL_API ZEOPolyBodySplitter : public ZEOPolyBodyOverlayOperator {
 public:
  ZEOPolyBodySplitter();
  explicit ZEOPolyBodySplitter(const ZEOPolyBodyOverlayOptions& options);
  ~ZEOPolyBodySplitter();

  // Decides which cells may be cut. A face may be cut if it passes the test itself, or if a volume that it bounds does.
  // The cutter passes through all other cells without a trace. With null, all cells may be cut. The test isn't owned.
  class ZEO_KERNEL_API CellTest {
   public:
    virtual ~CellTest();
    virtual unsigned char IsToDivide(const ZEOPolyCell& cell) const = 0;
  };
  void SetIsToDivide(const CellTest* test) { _test = test; }

  // The first operand is the body to cut, the second one the cutter.
  [[nodiscard]] HRESULT Run();

  enum Side { NoSide = 0, FirstSide = 1, SecondSide = -1, AllPieces = 3 };
  enum Status { Normal = 0, DividesNothing = 2, StaysOutside = 3 };
  // Parts of the body that no cut divides are left out as a whole and not reported. Exception: parts of a volume that
  // is cut elsewhere are kept on either side. With `AllPieces`, parts of a surface are also kept if the cutter only
  // leaves lines on them; these become edges inside their faces. The result is null if nothing is left. Results can be
  // fetched for each side.
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result, int& status, ZEOPolyBodyNaryObserver* observer, int side,
                                  int = 0);
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer, int side);
  // Returns the volumes of a solid, or the faces of a surface, that belong to a side because they are cut, or because
  // they are connected with others that are. Empty if there is a test.
  std::set<const ZEOPolyCell*> GetDividedCells() const;

 private:
  HRESULT LeaveAllowedParts();

  const CellTest* _test = nullptr;
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
  // The sources of the cutter's cells, if only parts of the cutter were allowed to cut.
  std::unique_ptr<Arrangement::FirstStage> _parts;
};
