#pragma once

#include <vector>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodySplitter.h"

namespace Arrangement {

// Numbers of the operands in an arrangement of a body with its cutter.
constexpr int Body = 0, Cutter = 1;

// Keeps the part of the cutter that may cut, if only selected cells are to be divided. For a solid, these are the faces
// of the cutter inside selected volumes, and those that meet no other faces than selected ones. For a surface, they are
// the lines on selected faces.
class CutterPartsRule : public ZEOPolyArrangementRule {
 public:
  CutterPartsRule(const ZEOPolyArrangement& arrangement, const ZEOPolyBodySplitter::CellTest& test);

  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override;
  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override;

 private:
  bool MayCutFaces(const ZEOPolyArrangement& arrangement, int bar) const;
  void ChooseParts(const ZEOPolyArrangement& arrangement);

  const ZEOPolyBodySplitter::CellTest& _test;
  std::vector<unsigned char> _isPart;  // by patch, if a solid is cut
};

}  // namespace Arrangement
