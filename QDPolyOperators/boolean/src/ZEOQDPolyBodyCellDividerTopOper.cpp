/*
 * Divides a wire, shell or solid body into the cells of a box-shaped grid. The operator's setters
 * fill the options, and RunOperator lets ComputeGrid find the box and the number of cells along
 * each axis. It then cuts the body with the planes of one axis after the other, each cut starting
 * from the outcome of the previous one. A preview builds only the grid as a body and cuts nothing.
 * The grid of the last run is kept until the next Clear, so that it can be fetched afterwards.
 */
#include "public/ZEOQDPolyBodyCellDividerTopOper.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "QDPolyBodyServices/ZEOQDPolyChipCutterBodyBuilder.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolySplitShellTopOper.h"
#include "public/ZEOQDPolySplitVolumeTopOper.h"
#include "public/ZEOQDPolySplitWireTopOper.h"

namespace {

// The values are stored in records as numbers, so they must not change. Smaller is only a request:
// GetBox settles it as one of the other two.
enum BoxMode { AlongAxes = 1, Oriented = 2, Smaller = 3 };

// One direction of the box. If the cells together are longer than the box, it is extended by `margin`, half of it at
// each end.
struct Direction {
  // The count is a double as well, so that a tiny step can't overflow it before ComputeGrid limits
  // it.
  double length = 0, margin = 0;
  double nbCells = 0;  // set to 1 from the start if the direction isn't divided
};

// Rounds the number of cells up and spreads what they exceed the body by. A length of 10 with step
// 3 gives a ratio of 3.33, so 4 cells and a margin of 2, since 4 cells span 12. A length of 9
// gives exactly 3 cells and no margin.
void Divide(Direction& direction, double step, const ZEOTolerance& tolerance) {
  const double ratio = direction.length / step, rounding = tolerance.LargeEpsgForRelativeTest();
  // Subtracting the rounding keeps a ratio just above a whole number from adding a nearly empty
  // cell. A count of 1 is final: a later call with another step doesn't divide the direction
  // again.
  if (direction.nbCells != 1) direction.nbCells = std::max(1.0, std::ceil(ratio - rounding));
  const bool isLonger = direction.nbCells != 1 && direction.nbCells - ratio > rounding;
  // If the cells aren't longer than the body, they begin where it does.
  direction.margin = isLonger ? (direction.nbCells - ratio) * step : 0;
}

// Traces the number of cells along the longest, the middle and the shortest direction.
void TraceCells(const char* when, const Direction (&directions)[3], double step) {
  std::array<Direction, 3> byLength = std::to_array(directions);
  // Being stable, the sort leaves directions of equal length in the order of their axes.
  std::ranges::stable_sort(byLength, std::greater(), &Direction::length);
  double nbCells = 1;
  for (int k = 0; k < 3; ++k) {
    QDPOLYTRA("%s_%c=%.0f\n", when, "npq"[k], byLength[k].nbCells);
    nbCells *= byLength[k].nbCells;
  }
  QDPOLYTRA("%s_npq=%.0f\n", when, nbCells);
  QDPOLYTRA("%s_step=%f\n", when, step);
}

// Makes the cells longer if there would be more than `limit`. They get about the same length in all directions.
void KeepLimit(Direction (&directions)[3], double step, int limit, const ZEOTolerance& tolerance) {
  QDPOLYTRA("_npq=%d\n", limit);
  TraceCells("old", directions, step);
  double nbCells = 1, size = 1, power = 0;
  for (const Direction& direction : directions) {
    nbCells *= direction.nbCells;
    // Undivided directions count neither in the product nor in the root, so two divided directions
    // lead to a square root.
    if (direction.nbCells == 1) continue;
    size *= direction.length;
    ++power;
  }
  // If no direction is divided, the count is 1 and this returns before `power`, then 0, is used as
  // a divisor. That needs a limit of at least 1, which ComputeGrid checks.
  if (nbCells <= limit) return;
  step = std::pow(size / limit, 1 / power);
  nbCells = 1;
  for (const Direction& direction : directions) {
    if (direction.nbCells != 1) {
      nbCells *= std::max(1.0, std::ceil(direction.length / step - tolerance.LargeEpsgForRelativeTest()));
    }
  }
  // Rounding up has changed the count, so the step is fitted to the rounded one. The limit guides
  // the step; as Divide rounds up once more, the final count can differ from it.
  step = std::pow(size / nbCells, 1 / power);
  for (Direction& direction : directions) Divide(direction, step, tolerance);
  TraceCells("new", directions, step);
}

}  // namespace

// Holds the options, the input and the state of the last run. The body is only referenced, so it
// must outlive this object, and it must never get into a list of working objects.
class ZEOQDPolyBodyCellDividerTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyCellDividerTopExt, "PolyBodyCellDivider")

  ZEOQDPolyBodyCellDividerTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body) {
    // Depends on the tolerance of this object, so Options can't set it by itself.
    options.step = 1e7 * _Tolerance.GetResolution();
  }

  struct Options {
    int boxMode = AlongAxes;
    // ComputeGrid replaces such a value by the dimension, so after a run this holds the number
    // really used.
    int nbDirections = -1;  // if below 1, the dimension of the body is used
    int maxNbCells = ZEOQDPolyVars::qdpolycelldivnpq != 0 ? ZEOQDPolyVars::qdpolycelldivnpq : 10000;
    double step = 0;
    unsigned char isPreview = ZEOQDPolyVars::qdpolycelldivpreview == 1;
    unsigned char keepsVolumes = ZEOQDPolyVariables::ZEOQDPolyBodyCellDivider_ForceVolumeDivider != 0;
    // The options below have no effect.
    int nbSteps = -1;
    unsigned char isAdaptive = 1;
    std::optional<ZEOMathDirection> direction;
    std::optional<ZEOMathPlane> plane;
  };
  Options options;
  int settledBoxMode = AlongAxes;  // in the last run; never Smaller

  // Returns the grid of the last run. The caller owns it.
  ZEOBody* TakeChipCutter();

  int RunOperator() override;
  void Clear() override;
  short GetRecordVersion() const override { return 5; }
  void RequireDefinitionOfInputAndOutputObjects() override { AddInputBody(&_Body, ZEOChangedInput); }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperTopExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;

 private:
  // Without a placement, the box lies along the global axes. One cell in each direction means that
  // there is nothing to cut, which is also the state before the first run.
  struct Grid {
    ZEOMathBox box;
    std::optional<ZEOMathTransformation> placement;
    std::array<int, 3> nbCells = {1, 1, 1};

    bool IsOneCell() const { return nbCells == std::array{1, 1, 1}; }
  };
  HRESULT ComputeGrid(Grid& grid);
  HRESULT GetBox(ZEOMathBox& box, std::optional<ZEOMathTransformation>& placement);
  // Returns null if there would be too many cells.
  ZEOBody* CreateCutter(const Grid& grid);
  ZEOBody* CreatePlanesAcross(int axis, const Grid& grid);
  // Replaces `body` by what it is divided into. Returns 1 if all planes miss it.
  HRESULT Split(ZEOBody*& body, ZEOBody& planes, double start);
  template <class Create>
  HRESULT Split(ZEOBody*& body, double start, Create&& create);

  ZEOBody& _Body;

  // State of the last run.
  Grid _Grid;
  // Points to the grid body that the holder keeps; null if none has been built since the last
  // Clear.
  ZEOBody* _ChipCutter = nullptr;
  ZEOQDPolyWorkingObjects _ChipCutterHolder;
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

void ZEOQDPolyBodyCellDividerTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  // Both the grid and its body must go, or a failed run would still offer those of the run before.
  _Grid = {};
  _ChipCutterHolder.RemoveAll();
  _ChipCutter = nullptr;
}

int ZEOQDPolyBodyCellDividerTopExt::RunOperator() {
  constexpr const char* RunLabel = "ZEOQDPolyBodyCellDividerTopExt::RunOperator";
  Clear();
  if (ComputeGrid(_Grid) < 0) return E_FAIL;
  QDPOLYTRA("%s _BBoxMode = %d\n", RunLabel, settledBoxMode);
  for (int axis = 0; axis < 3; ++axis) QDPOLYTRA("_dirdata[%d].n_step = %d\n", axis, _Grid.nbCells[axis]);
  // Success without a result body: the caller keeps working with the input.
  if (_Grid.IsOneCell()) {
    QDPOLYTRA("%s No chipcutter generated because no split necessary, all steps at 1\n", RunLabel);
    return S_OK;
  }
  if (options.isPreview) {
    QDPOLYTRA("%s Preview mode, not running split oper\n", RunLabel);
    _ChipCutter = _ChipCutterHolder.Add(CreateCutter(_Grid));
    return _ChipCutter ? S_OK : E_FAIL;
  }

  // The planes of one direction after the other: the cut is cleaner if the cutter's faces don't cross.
  ZEOQDPolyWorkingObjects working;
  ZEOBody* body = &_Body;
  for (int axis = 0; axis < 3; ++axis) {
    // With one cell, no plane lies across this axis.
    if (_Grid.nbCells[axis] == 1) continue;
    ZEOBody* planes = working.Add(CreatePlanesAcross(axis, _Grid));
    if (!planes) return E_FAIL;
    // In the journal, walls that come from the planes have no source.
    const ZEOListPtrZEOCell faces = planes->GetCells(2);
    // The faces are announced as created before the cut and as deleted after it, with the journal
    // of the cut in between. This is what leaves the walls without a source.
    for (ZEOCell* face : faces) ReportCreation({}, face);
    // Every axis has its own span of 30, so the three cuts run from 0 to 30, 30 to 60 and 60 to
    // 90, even if one of them is skipped.
    const HRESULT code = Split(body, *planes, 30.0 * axis);
    if (code < 0) return E_FAIL;
    ReportDeletion(faces);
    // Only a new body is added. After S_FALSE, `body` is still the input, which isn't ours, or an
    // intermediate body that `working` already holds.
    if (code == S_OK) working.Add(body);
  }
  // Only the last body is released as the result; the earlier ones stay behind in `working`. If
  // all planes missed, there is no result.
  if (body != &_Body) SetResult(working.Release(body));
  return S_OK;
}

// Only a preview has already created the grid: other runs cut with separate planes.
ZEOBody* ZEOQDPolyBodyCellDividerTopExt::TakeChipCutter() {
  if (!_ChipCutter && !_Grid.IsOneCell()) _ChipCutter = CreateCutter(_Grid);
  return _ChipCutterHolder.Release(_ChipCutter);
}

// Picks the operator by the dimension of the body. Solids go through the shell splitter unless
// volumes are to be kept. All variants ask for both sides, as no piece may get lost.
HRESULT ZEOQDPolyBodyCellDividerTopExt::Split(ZEOBody*& body, ZEOBody& planes, double start) {
  const int dimension = body->GetDimension();
  if (dimension == 1) {
    return Split(body, start, [&](ZEOTopData* topData) {
      return ZEOCreatePolySplitWireTopOper(&_PolyFactory, topData, body, &planes, 0);
    });
  }
  if (dimension == 3 && options.keepsVolumes) {
    return Split(body, start, [&](ZEOTopData* topData) {
      return ZEOCreatePolySplitVolumeTopOper(&_PolyFactory, topData, body, &planes, ZEOSplitBothSides);
    });
  }
  return Split(body, start, [&](ZEOTopData* topData) {
    return ZEOCreatePolySplitShellTopOper(&_PolyFactory, topData, body, &planes, 0);
  });
}

template <class Create>
HRESULT ZEOQDPolyBodyCellDividerTopExt::Split(ZEOBody*& body, double start, Create&& create) {
  // `create` captures `body` by reference, so the operator must be made before `body` is replaced
  // below.
  ZEOQDPolySubOperator split(MakeChildTopData(), create);
  // Not all of the splitters have this method, so the call is compiled only for those that do.
  if constexpr (requires { split->DisableOperandsPersistency(); }) {
    if (split) split->DisableOperandsPersistency();
  }
  if (TrySubOperator(split, start, start + 30) != S_OK) {
    const ZEORef error(split.TakeError());
    // Planes that miss the body are reported as an error by the splitter. These two messages stand
    // for that case and become S_FALSE; any other error, or a failure without one, ends the run.
    const bool isBeside = error && (error->GetMsgId() == "TopOpInHybOpBodyNotIntersecting_ERR_6601" ||
                                    error->GetMsgId() == "TopOpIntHybOpInvalidSplitTrimInput_ERR_7560");
    return isBeside ? S_FALSE : E_FAIL;
  }
  // Each cut adds its own journal, so that cells can be followed from the input through all axes
  // to the result.
  InsertJournalOf(split);
  body = split.TakeResult();
  return S_OK;
}

// Turns the options and the box of the body into the grid. Directions that are too short are
// marked first, then the cells are counted and limited, and at last the box is widened to fit
// whole cells.
HRESULT ZEOQDPolyBodyCellDividerTopExt::ComputeGrid(Grid& grid) {
  ZEOMathBox box;
  // Written back to the options, so the dump of the output shows the number that was used.
  if (options.nbDirections < 1) options.nbDirections = _Body.GetDimension();
  // The step is a divisor in Divide, and a limit below 1 would break the early return in
  // KeepLimit.
  if (options.step < _Tolerance.LargeEpsgForLengthTest() || options.maxNbCells < 1 ||
      GetBox(box, grid.placement) != S_OK) {
    return E_FAIL;
  }
  double lengths[3] = {box.GetSize(0), box.GetSize(1), box.GetSize(2)};
  std::ranges::sort(lengths, std::greater());
  // The length that a direction needs to be divided. For a box of 10, 4 and 1 with two directions,
  // it is 4 less the tolerance, so the side of 1 stays whole. Equal sides are treated alike: in a
  // cube all three are divided, even if one direction is asked for. Numbers above 3 count as 3.
  const double shortest = lengths[std::min(options.nbDirections, 3) - 1] - _Tolerance.LargeEpsgForLengthTest();
  Direction directions[3];
  for (int axis = 0; axis < 3; ++axis) {
    directions[axis].length = box.GetSize(axis);
    // Must come before Divide, which takes this mark as final.
    if (directions[axis].length < shortest) directions[axis].nbCells = 1;
    Divide(directions[axis], options.step, _Tolerance);
  }
  KeepLimit(directions, options.step, options.maxNbCells, _Tolerance);

  const ZEOMathVector margin(directions[0].margin, directions[1].margin, directions[2].margin);
  // Half of the margin goes to each end, so the grid stays centred on the body. A margin of 2
  // starts it 1 before the body.
  grid.box = ZEOMathBox(box.GetLow() - 0.5 * margin, box.GetHigh() + 0.5 * margin);
  for (int axis = 0; axis < 3; ++axis) {
    // Converting a larger double to int would be undefined, so the count is capped first.
    grid.nbCells[axis] = static_cast<int>(std::min(directions[axis].nbCells, 1e9));
  }
  return S_OK;
}

// Creates the planes across an axis, each as one face of two triangles. It extends so far beyond the body that the
// whole section lies in one of them. Otherwise, at a long thin body, which has long triangles, each plane would add
// points where its diagonal passes near their bars.
ZEOBody* ZEOQDPolyBodyCellDividerTopExt::CreatePlanesAcross(int axis, const Grid& grid) {
  // In the two directions of the plane, the rectangle is 2.4 times as large as the box. The box
  // takes up about 0.54 to 0.96 of it one way and 0.04 to 0.46 the other way, so it stays on one
  // side of the diagonal where both fractions are equal. The two opposite offsets are needed for
  // that.
  constexpr double Before[] = {1.3, 0.1}, Behind[] = {0.1, 1.3};  // relative to the size of the box
  Grid planes = grid;
  ZEOMathPoint low = grid.box.GetLow(), high = grid.box.GetHigh();
  for (const int k : {0, 1}) {
    const int other = (axis + 1 + k) % 3;
    // Taken from the original grid, as `low` and `high` are changed in this loop.
    const double size = grid.box.GetSize(other);
    low.SetCoord(other, low.GetCoord(other) - Before[k] * size);
    high.SetCoord(other, high.GetCoord(other) + Behind[k] * size);
    // One cell each way leaves only the planes across `axis`, whose own range and count are
    // untouched.
    planes.nbCells[other] = 1;
  }
  planes.box = ZEOMathBox(low, high);
  return CreateCutter(planes);
}

ZEOBody* ZEOQDPolyBodyCellDividerTopExt::CreateCutter(const Grid& grid) {
  // A null placement makes the builder use the box as it is, along the global axes.
  ZEOQDPolyChipCutterBodyBuilder builder(_PolyFactory, grid.box, grid.placement ? &*grid.placement : nullptr,
                                         GetSoftwareConfiguration());
  builder.SetNbCellsAlongXAxis(grid.nbCells[0]);
  builder.SetNbCellsAlongYAxis(grid.nbCells[1]);
  builder.SetNbCellsAlongZAxis(grid.nbCells[2]);
  builder.SetOverhang(_Tolerance.LargeResolutionForLengthTest());
  ZEOBody* cutter = nullptr;
  return builder.Run(cutter) < 0 ? nullptr : cutter;
}

// Finds the box that is divided, and sets `settledBoxMode`. Boxes are inflated before they are compared, since flat
// ones have no volume.
HRESULT ZEOQDPolyBodyCellDividerTopExt::GetBox(ZEOMathBox& box, std::optional<ZEOMathTransformation>& placement) {
  if (_Body.GetBoundingBox(box) != S_OK) return E_FAIL;
  ZEOMathOBB oriented;
  const bool hasChoice = options.boxMode == Smaller;
  // If no oriented box can be found, the box along the axes is used without an error.
  const bool isOriented = (hasChoice || options.boxMode == Oriented) && _Body.GetOrientedBox(oriented) == S_OK;
  settledBoxMode = isOriented ? Oriented : AlongAxes;
  if (!isOriented) return S_OK;
  if (hasChoice) {
    ZEOMathBox thickBox = box;
    ZEOMathOBB thickOriented = oriented;
    thickBox.Inflate(_Tolerance.GetResolution());
    thickOriented.Inflate(_Tolerance.GetResolution());
    // The box along the axes must be smaller by more than the tolerance. With equal volumes the
    // oriented one wins.
    if (thickBox.Volume() <= thickOriented.Volume() - std::pow(_Tolerance.LargeEpsgForLengthTest(), 3)) {
      settledBoxMode = AlongAxes;
      return S_OK;
    }
  }
  // Replaces `box` by one in the local system of the oriented box. The placement is filled only
  // here, so its presence tells CreateCutter that the grid is turned.
  return oriented.ConvertToBoxAndTransformation(box, placement.emplace());
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dumps

void ZEOQDPolyBodyCellDividerTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Switch("_EnablePreviewMode", options.isPreview, 2);
  // Records before version 4 have a flag instead of the mode. It can express only two modes, so
  // Smaller doesn't occur in them.
  if (record.GetVersion() >= 4) {
    record.Long("_BBoxMode", options.boxMode);
  } else {
    bool isOriented = false;
    record.Boolean("_EnableOBBMode", isOriented);
    options.boxMode = isOriented ? Oriented : AlongAxes;
  }
  record.Boolean("_AdaptiveMode", options.isAdaptive);
  record.Switch("_VolumeDividerMode", options.keepsVolumes, 5);
  record.Long("_NbHighestBoxDirections", options.nbDirections);
  record.Long("_NbStepInHighestDir", options.nbSteps);
  record.Double("_StepLength", options.step);
  // The value follows only if the option is set. It is recorded even though the run ignores it.
  if (record.Optional("yaInputDir", options.direction)) record.Direction("_InputDirection", *options.direction);
  if (record.Optional("yaInputPlane", options.plane)) record.Plane("_InputPlane", *options.plane);
  record.Long("_npq", options.maxNbCells, 3);
}

void ZEOQDPolyBodyCellDividerTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyBodyCellDividerTopExt::DumpExt    ", GetSoftwareConfiguration());
  out << "  * Body  = " << ZEOQDPolyNameAndTag{&_Body}
      << "\n_EnablePreviewMode = " << ZEOQDPolyTrueFalse(options.isPreview)
      << "\n_AdaptiveMode = " << ZEOQDPolyTrueFalse(options.isAdaptive)
      << "\n_VolumeDividerMode = " << ZEOQDPolyTrueFalse(options.keepsVolumes)
      << "\n_NbStepInHighestDir = " << options.nbSteps << "\n\n_BBoxMode = " << options.boxMode
      << "\n_NbHighestBoxDirections = " << options.nbDirections << "\n_StepLength = " << options.step
      << "\n_npq = " << options.maxNbCells << "\n\n_InputDirection = ";
  if (options.direction) {
    out << options.direction->GetX() << " " << options.direction->GetY() << " " << options.direction->GetZ() << "\n";
  } else {
    out << "NULL\n";
  }
  out << "_InputPlane = " << (options.plane ? "DUMP NYI\n" : "NULL\n");
}

void ZEOQDPolyBodyCellDividerTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  // Shows what the request was settled as, while DumpExt shows the request itself.
  out << "\n_BBoxMode = " << settledBoxMode << "\n_NbHighestBoxDirections = " << options.nbDirections << "\n\n";
  const ZEOBody* result = GetResult();
  // There is none after a preview, with a single cell or if all planes missed the body.
  if (!result) return;
  ZEOQDPolyDumpResult(out, "ZEOQDPolyBodyCellDividerTopOper", *result);
  out << "\n\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyCellDividerTopOper)

using Oper = ZEOQDPolyBodyCellDividerTopOper;

// The setters store values unchecked. A step or limit that is too small shows up only as a failure
// of the run, in ComputeGrid.
void Oper::SetBBoxMode(int mode) { GetExtension().options.boxMode = mode; }
void Oper::SetStepLength(double length) { GetExtension().options.step = length; }
void Oper::SetMaxNPQ(int count) { GetExtension().options.maxNbCells = count; }
void Oper::SetNbHighestBoxDirections(int count) { GetExtension().options.nbDirections = count; }
// This and the preview can only be switched on here, never off.
void Oper::EnableVolumeDivider() { GetExtension().options.keepsVolumes = 1; }
void Oper::EnablePreviewMode() { GetExtension().options.isPreview = 1; }
void Oper::SetNbStepInHighestDirection(int count, unsigned char adaptive) {
  GetExtension().options.nbSteps = count;
  GetExtension().options.isAdaptive = adaptive;
}
void Oper::SetDirection(ZEOMathDirection& direction) { GetExtension().options.direction = direction; }
void Oper::SetDirections(ZEOMathPlane& plane) { GetExtension().options.plane = plane; }
ZEOBody* Oper::GetChipCutter() { return GetExtension().TakeChipCutter(); }

Oper* ZEOCreatePolyBodyCellDividerTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody& body) {
  const int dimension = body.GetDimension();
  // Split chooses one splitter for the whole body by its dimension, so bodies of mixed dimensions
  // are refused. Points alone can't be divided.
  if (!ZEOQDPolyArePolyhedral(&body) || dimension < 1 || !body.IsHomogeneous(dimension)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, body);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyCellDivider(ZEOKVXStream& stream, short level,
                                                                        short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* body = loader.GetChangedInput<ZEOBody>(1);
  // The operator declares exactly one changed input, so any other number means that the record
  // doesn't fit.
  if (!body || loader.GetChangedInputs().Size() != 1) return nullptr;
  return loader.Finish(ZEOCreatePolyBodyCellDividerTopOper(loader.GetFactory(), &loader.GetTopData(), *body));
}
