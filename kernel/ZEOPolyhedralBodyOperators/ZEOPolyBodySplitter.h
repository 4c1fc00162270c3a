#pragma once

#include <set>

#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOperator.h"

class ZEOPolyCell;
namespace Arrangement {
class FirstStage;
}

// Cuts a solid by a surface, or a surface by another one or by wires that lie on it. Side 1 lies behind the faces of
// the cutter and left of its wires, seen on the triangles of the body that is cut; what lies on the cutter belongs to
// it. Parts of a surface that touch without common edges are cut each by itself.
class ZEO_KERNEL_API ZEOPolyBodySplitter : public ZEOPolyBodyOverlayOperator {
 public:
  ZEOPolyBodySplitter();
  explicit ZEOPolyBodySplitter(const ZEOPolyBodyOverlayOptions& options);
  ~ZEOPolyBodySplitter();

  // Which cells may be cut. A face may be when it, or a volume that it bounds, passes the test; the cutter goes through
  // all others without a trace. Not owned; null: all cells.
  class ZEO_KERNEL_API CellTest {
   public:
    virtual ~CellTest();
    virtual unsigned char IsToDivide(const ZEOPolyCell& cell) const = 0;
  };
  void SetIsToDivide(const CellTest* test) { _test = test; }

  // The body to cut is the first operand, the cutter the second.
  [[nodiscard]] HRESULT Run();

  enum Side { NoSide = 0, FirstSide = 1, SecondSide = -1, AllPieces = 3 };
  enum Status { Normal = 0, DividesNothing = 2, StaysOutside = 3 };
  // Parts of the body that no cut divides are left out, whole, and not told; but those of a volume that is cut
  // elsewhere stay on either side. Of all pieces of a surface also those stay that the cutter only marks: its lines
  // become edges inside their faces. Null when nothing is left. Each side can be asked for.
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result, int& status, ZEOPolyBodyNaryObserver* observer, int side,
                                  int = 0);
  [[nodiscard]] HRESULT GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer, int side);
  // The volumes of a solid that lie on a side because they are cut, or touch others that are. Empty with a test.
  std::set<const ZEOPolyCell*> GetVolumesWithSide() const;

 private:
  HRESULT LeaveAllowedParts();

  const CellTest* _test = nullptr;
  std::unique_ptr<ZEOPolyArrangement> _arrangement;
  // Where the cells of the cutter come from when only parts of it were allowed to cut.
  std::unique_ptr<Arrangement::FirstStage> _parts;
};
