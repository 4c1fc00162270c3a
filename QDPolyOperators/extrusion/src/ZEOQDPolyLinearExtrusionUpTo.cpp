/*
 * Extrudes a body of points, lines or faces along a direction until it meets one or two target
 * bodies. The offsets are first set from the range that each target covers along the direction,
 * then the input is extruded past the targets, and each target in turn splits the result and cuts
 * off what lies behind it. The two lists of end cells connect these steps: each cut uses the
 * opposite end to select the piece to keep, and then replaces both lists with the cells that the
 * split left or made. The second cut therefore works on the outcome of the first.
 */
#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyCutterSide.h"
#include "QDPolyBodyServices/ZEOQDPolyReach.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyLinearExtrusionTopExt.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyLinearExtrusionTopOper.h"
#include "public/ZEOQDPolySplitShellTopOper.h"
#include "public/ZEOQDPolySplitVolumeTopOper.h"
#include "public/ZEOQDPolySplitWireTopOper.h"

namespace {

// Returns whether the exact body consists of points, or of lines and planes.
bool CanBeConverted(ZEOSoftwareConfiguration* configuration, const ZEOBody* body) {
  unsigned char isInfinite = 0;
  // A missing body gets dimension -1 and is turned down by the next test, like a body that mixes
  // cells of several dimensions.
  const int dimension = body ? body->GetDimension() : -1;
  if (dimension < 0 || !body->IsHomogeneous(dimension)) return false;
  if (dimension == 1) {
    return ZEOTopBodyTools::IsBodyPolyLinearCompliant(configuration, body, &isInfinite) && !isInfinite;
  }
  return dimension == 0 || (dimension == 2 && ZEOTopBodyTools::IsAStraightBody(configuration, body));
}

}  // namespace

// Extrudes through the targets, then cuts off what lies beyond them.
class ZEOQDPolyLinearExtrusionUpToTopExt : public ZEOQDPolyLinearExtrusionTopExt {
 public:
  ZEO_CLASS_POOL(ZEOQDPolyLinearExtrusionUpToTopExt)
  static constexpr short DefaultLevel = 11099;

  ZEOQDPolyLinearExtrusionUpToTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                     const ZEOMathDirection& direction, const double offsets[2],
                                     ZEOBody* const targets[2])
      : ZEOQDPolyLinearExtrusionTopExt(factory, topData, body, direction, offsets), _Targets{targets[0], targets[1]} {}

  int RunOperator() override;
  std::array<ZEOBody*, 2> GetTargetBodies() const override { return _Targets; }
  // Must come before RunOperator, which reads the targets by side.
  bool SetTargetSides(const std::array<bool, 2>& hasTarget) override;

 private:
  HRESULT ComputeOffsets();
  HRESULT CutOff(ZEOBody*& body, int side, ZEOListPtrZEOCell (&ends)[2]);
  template <class Create>
  HRESULT CutOff(ZEOBody*& body, int side, ZEOListPtrZEOCell (&ends)[2], Create&& create);
  ZEOListPtrZEOCell GetEnd(int side) const;
  bool BeginsOnVolume(int side, const ZEOListPtrZEOCell& start) const;

  // By side: entry 0 limits the start offset and entry 1 the end offset. A null entry means that
  // this side keeps its plain offset.
  std::array<ZEOBody*, 2> _Targets;
};

int ZEOQDPolyLinearExtrusionUpToTopExt::RunOperator() {
  const ZEOQDPolyTraceBlock block("%s", "ZEOQDPolyLinearExtrusionUpToTopExt::RunOperator");
  Clear();
  // Must come before ExtrudeBody, since the length of the extrusion depends on the offsets set
  // here.
  if (ComputeOffsets() < 0) return E_FAIL;
  ZEOQDPolyWorkingObjects working;
  ZEOBody* input = ZEOQDPolyOperUtil::GetPolyhedralBody(_PolyFactory, GetSoftwareConfiguration(), _InputBody,
                                                        ZEOKVXJournal::Creation, GetWorkingJournal(), working);
  ZEOBody* body = input ? working.Add(ExtrudeBody(*input)) : nullptr;
  if (!body) return E_FAIL;
  // Taken once the extrusion exists, because these are the copies of the input cells at its two
  // ends. CutOff keeps them up to date from here on.
  ZEOListPtrZEOCell ends[2] = {GetEnd(0), GetEnd(1)};
  for (const int side : {0, 1}) {
    if (!_Targets[side]) continue;
    // Looks from the opposite end towards this target. When side 1 is checked after a cut at side
    // 0, that end already consists of the cells made by the first cut.
    if (BeginsOnVolume(side, ends[1 - side])) return Fail("TopOpInNoIntersection", "ZEOTopologicalOperators");
    if (CutOff(body, side, ends) < 0) return E_FAIL;
    // CutOff has put a new body into the variable. Handing it to the working objects keeps it
    // owned if the next cut fails; only the last one is released as the result.
    working.Add(body);
  }
  SetResult(working.Release(body));
  return S_OK;
}

// A record has the targets in their order. If there is only one, it also says on which side.
bool ZEOQDPolyLinearExtrusionUpToTopExt::SetTargetSides(const std::array<bool, 2>& hasTarget) {
  // With targets {A, null} and a record {false, true}, the swap gives {null, A} and the check
  // succeeds. With {A, B} and the same record, the first slot is filled although the record has no
  // target there, and the result is false.
  if (hasTarget[1] && !hasTarget[0]) std::swap(_Targets[0], _Targets[1]);
  return hasTarget[0] == (_Targets[0] != nullptr) && hasTarget[1] == (_Targets[1] != nullptr);
}

// ---------------------------------------------------------------------------------------------------------------------
// How far to extrude

HRESULT ZEOQDPolyLinearExtrusionUpToTopExt::ComputeOffsets() {
  const double margin = _Tolerance.LargeResolutionForLengthTest();
  const ZEOQDPolyReach reach(_InputBody, GetDirection());
  // The lowest and highest offsets at which each target is met, measured along the direction. They
  // stay 0 for a side without a target, and are not read then.
  struct {
    double low = 0, high = 0;
  } ranges[2];
  for (const int side : {0, 1}) {
    // Any result other than S_OK counts as a target that the extrusion can't meet.
    if (_Targets[side] && reach.GetRange(*_Targets[side], margin, ranges[side].low, ranges[side].high) != S_OK) {
      return Fail("TopOpInNoIntersection", "ZEOTopologicalOperators");
    }
  }
  const auto& [first, second] = ranges;
  auto& [start, end] = _WorkingOffsets;
  if (_Targets[0] && _Targets[1]) {
    // Covers both targets entirely. Ranges of 2 to 3 and 10 to 12 give a start of 2 and an end of
    // 12.
    start = std::min(first.low, second.low);
    end = std::max(first.high, second.high);
    // Comparing the sums compares the middles of the ranges. If the second target lies lower, the
    // offsets change places, so that each side still faces its own target and the end may be below
    // the start.
    if (second.low + second.high < first.low + first.high) std::swap(start, end);
  } else if (_Targets[0]) {  // to the side on which most of the target lies
    // The middle of the target is compared with the fixed end. With an end of 5 and a range of 0
    // to 20, the middle is 10, so the start becomes 20, the far side of the target.
    start = first.low + first.high <= 2 * end ? first.low : first.high;
  } else {
    end = second.low + second.high >= 2 * start ? second.high : second.low;
  }
  // Extrudes a little farther, so that the diagonals of the side faces don't meet the corners of the targets.
  const double more = 0.1 * (end - start);
  // The signed length makes this work in both directions: 2 and 12 become 1 and 13, while the
  // swapped 12 and 2 become 13 and 1. A side without a target isn't moved, as its offset is the
  // exact end of the result.
  if (_Targets[0]) start -= more;
  if (_Targets[1]) end += more;
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The cuts

// Returns the copies of the cells with the highest dimension.
ZEOListPtrZEOCell ZEOQDPolyLinearExtrusionUpToTopExt::GetEnd(int side) const {
  ZEOListPtrZEOCell end;
  const auto append = [&](const auto& infos) {
    // Each record of an input cell holds its two copies, with the same numbering of sides as the
    // offsets and targets.
    for (const auto& info : infos) end.Append(info.images[side]);
  };
  const int dimension = _InputBody.GetDimension();
  if (dimension == 2) append(_FaceInfos);
  if (dimension == 1) append(_EdgeInfos);
  if (dimension == 0) append(_VtxInfos);
  return end;
}

// Returns whether the extrusion enters the target, a volume, where it begins. There is nothing between them then.
bool ZEOQDPolyLinearExtrusionUpToTopExt::BeginsOnVolume(int side, const ZEOListPtrZEOCell& start) const {
  if (_Targets[side]->GetDimension() != 3) return false;
  ZEOQDPolyWorkingObjects working;
  // The target is converted only for this test, without a journal, and the copy goes away with the
  // local working objects.
  ZEOBody* target = ZEOQDPolyOperUtil::GetPolyhedralBody(_PolyFactory, GetSoftwareConfiguration(), *_Targets[side],
                                                         ZEOKVXJournal::Creation, nullptr, working);
  if (!target) return false;
  const ZEOQDPolyCutterSide sides(*target, nullptr);
  // The step leads from the opposite end towards this side. With offsets of 1 for this side and 13
  // for the other, the sense is -1.
  const double sense = _WorkingOffsets[side] < _WorkingOffsets[1 - side] ? -1 : 1;
  const ZEOMathVector step = sense * _Tolerance.LargeResolutionForLengthTest() * GetDirection();
  // A single cell is enough. Its inner point has to lie on the border of the volume, and the point
  // one small step further inside it, so merely touching the volume from outside doesn't count.
  return std::ranges::any_of(start, [&](const ZEOCell* cell) {
    ZEOMathPoint point;
    return cell->GetInnerPoint(point) == S_OK && sides.GetSide(point) == 0 && sides.GetSide(point + step) == 1;
  });
}

HRESULT ZEOQDPolyLinearExtrusionUpToTopExt::CutOff(ZEOBody*& body, int side, ZEOListPtrZEOCell (&ends)[2]) {
  ZEOBody* target = _Targets[side];
  // The extrusion has one dimension more than the input: points give wires, lines give shells, and
  // faces give volumes. Each needs its own split operator, while the work around it is shared.
  switch (_InputBody.GetDimension()) {
    case 0:
      return CutOff(body, side, ends, [&](ZEOTopData* topData) {
        return ZEOCreatePolySplitWireTopOper(&_PolyFactory, topData, body, target, 2);
      });
    case 1:
      return CutOff(body, side, ends, [&](ZEOTopData* topData) {
        return ZEOCreatePolySplitShellTopOper(&_PolyFactory, topData, body, target, 2);
      });
    default:
      return CutOff(body, side, ends, [&](ZEOTopData* topData) {
        return ZEOCreatePolySplitVolumeTopOper(&_PolyFactory, topData, body, target, ZEOSplitBothSides);
      });
  }
}

// Keeps the piece that begins at the other end, or at the first target if this has replaced that end. A small target
// may cut out a separate piece. The extrusion therefore ends at the near side of a volume.
template <class Create>
HRESULT ZEOQDPolyLinearExtrusionUpToTopExt::CutOff(ZEOBody*& body, int side, ZEOListPtrZEOCell (&ends)[2],
                                                   Create&& create) {
  ZEOTopData topData = MakeChildTopData();
  // The search for surviving and new cells below reads the journal of the split, so one is needed
  // even if the caller didn't ask for any.
  if (!topData.GetJournal()) topData.SetJournal(ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration())).Get());
  ZEOQDPolySubOperator split(topData, create);
  ZEOListPtrZEOCell none;
  // The cells of the opposite end mark the piece to keep. This list has to be current, or the
  // split would be given cells that the body no longer has.
  if (split) split->SetSelectedCells(none, ends[1 - side]);
  // The first cut gets the progress from 40 to 70, the second one from 70 to 100.
  const HRESULT code = RunSubOperator(split, 40.0 + 30 * side, 70.0 + 30 * side);
  if (code < 0) return E_FAIL;
  // Only compiled for split operators that offer this diagnosis; the others go straight to the
  // check of the code.
  if constexpr (requires { split->GetCutVolumeDiagnosis(); }) {
    if (!split->GetCutVolumeDiagnosis()) return Fail("TopOpInNoIntersection", "ZEOTopologicalOperators");
  }
  constexpr const char *incomplete = "TopObInBoolIncompleteSplit_ERR_4500", *catalogue = "ZEOTopologicalObjects";
  // A code that is neither negative nor S_OK still means that the split isn't usable here.
  if (code != S_OK) return Fail(incomplete, catalogue);

  const int dimension = _InputBody.GetDimension();
  // Ends have the same dimension as the input, so only cells of that dimension are compared.
  const ZEOListPtrZEOCell left = split.GetResult()->GetCells(dimension);
  ZEOSetOfPtr isLeft;
  for (ZEOCell* cell : left) isLeft.Insert(cell);
  const auto findLeft = [&](const ZEOListPtrZEOCell& cells) {
    ZEOListPtrZEOCell found;
    for (const ZEOCell* cell : cells) {
      // A cell that the split didn't change has no later images, so it stands for itself. One that
      // was divided may lead to several cells, and the set drops those that aren't in the result.
      for (ZEOGeometry* image : split.GetJournal()->GetLasts(*cell, ZEOKVXJournal::OrItself)) {
        if (isLeft.Contains(image)) found.AppendOnce(static_cast<ZEOCell*>(image));
      }
    }
    return found;
  };
  const ZEOListPtrZEOCell other = findLeft(ends[1 - side]);
  // The opposite end must survive at least in part, and nothing of the end behind the target may
  // be left. Otherwise the target didn't cut all the way through.
  if (other.Size() == 0 || findLeft(ends[side]).Size() > 0) return Fail(incomplete, catalogue);
  ends[1 - side] = other;
  // The split of a wire doesn't report vertices that are removed.
  if (dimension == 0) ReportDeletion(ends[side]);
  // The new end consists of the new cells on the border. Edges between walls that were cut are new, too, and so are
  // seams.
  ZEOSetOfPtr isOld;
  // The variable still holds the body from before the split, so this must be done before it is
  // replaced below.
  for (ZEOCell* cell : body->GetCells(dimension)) isOld.Insert(cell);
  ends[side].RemoveAll();
  for (ZEOCell* cell : left) {
    const ZEOListPtrZEOGeometry sources = split.GetJournal()->GetFirsts(*cell, ZEOKVXJournal::OrItself);
    short use = 0;
    // A cell on the border bounds exactly one cell of the next dimension, and a seam bounds the
    // same one twice. Cells that go back to the old body, such as the opposite end, are sorted out
    // by their sources.
    if (cell->GetBoundedTopObjects(split.GetResult(), nullptr, &use, 1) == 1 && use != 2 &&
        std::ranges::none_of(sources, [&](ZEOGeometry* source) { return isOld.Contains(source); })) {
      ends[side].Append(cell);
    }
  }
  // The journal is taken over only after all checks, so a failed cut leaves no entries of the
  // split in it.
  InsertJournalOf(split);
  body = split.TakeResult();
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEOQDPolyLinearExtrusionTopOper* ZEOCreatePolyLinearExtrusionUpToTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                         ZEOBody* body,
                                                                         const ZEOMathDirection& direction,
                                                                         const double offsets[2],
                                                                         ZEOBody* const targets[2]) {
  if (!targets[0] && !targets[1]) {
    // Without targets, the offsets alone define the result and no cut is needed.
    return ZEOCreatePolyLinearExtrusionTopOper(factory, topData, body, direction, offsets);
  }
  ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  // Null is returned before an operator exists if the input is neither polyhedral nor simple
  // enough to be converted.
  if (!ZEOQDPolyArePolyhedral(body) && !CanBeConverted(configuration, body)) return nullptr;
  for (ZEOBody* target : {targets[0], targets[1]}) {
    // Targets may also be infinite planes, which the input may not be.
    if (target && !ZEOQDPolyArePolyhedral(target) && !ZEOTopBodyTools::GetInfinitePlanarBodySurface(target) &&
        !ZEOTopBodyTools::IsAStraightBody(configuration, target)) {
      return nullptr;
    }
  }
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyLinearExtrusionTopOper, ZEOQDPolyLinearExtrusionUpToTopExt>(
      factory, topData, *body, direction, offsets, targets);
}
