#pragma once

#include <vector>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySplitter.h"

namespace Arrangement {

// The operands of an arrangement of a body with its cutter.
constexpr int Body = 0, Cutter = 1;

// Keeps what of the cutter may cut when only chosen cells are divided. For a solid these are the faces of the cutter
// inside chosen volumes, or where they meet chosen faces only; for a surface the lines on chosen faces.
class CutterPartsRule : public ZEOPolyArrangementRule {
 public:
  CutterPartsRule(const ZEOPolyArrangement& arrangement, const ZEOPolyBodySplitter::CellTest& test);

  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override;
  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override;

 private:
  bool MayCutFaces(const ZEOPolyArrangement& arrangement, int bar) const;
  void ChooseParts(const ZEOPolyArrangement& arrangement);

  const ZEOPolyBodySplitter::CellTest& _test;
  std::vector<unsigned char> _isPart;  // by patch, when a solid is cut
};

}  // namespace Arrangement
