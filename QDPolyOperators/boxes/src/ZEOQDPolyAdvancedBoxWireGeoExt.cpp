/*
 * Encloses the wires of a topology in a series of boxes: each edge is cut into stretches of
 * points, and each stretch gets an oriented box of its own. Without a direction these boxes lie
 * freely; with one, they stand upright on a base in the plane perpendicular to it, and limits or
 * measured heights set their ends. A run cuts the edges, measures all wires if there is a
 * direction, and then makes the boxes. The stretches carry the points between these steps and are
 * dropped afterwards, while tags and ranks still lead from a box to its edge. Variables read at
 * construction can change the tuning.
 */
#include "ZEOQDPolyAdvancedBoxWireGeoExt.h"

#include "QDPolyBodyServices/ZEOQDPolyOBB2D.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathDebug.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBoxBodies.h"
#include "ZEOQDPolyWireStretches.h"
#include "boxes/ZEOQDPolyTopologyBox.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOQDPolyAdvancedBoxGeoOper.h"
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"

ZEOQDPolyAdvancedBoxWireGeoExt::ZEOQDPolyAdvancedBoxWireGeoExt(ZEOGeoPolyFactory& factory,
                                                               ZEOSoftwareConfiguration& configuration,
                                                               ZEOTopology& topology)
    : ZEOQDPolyOperGeoExt(factory, configuration), _Tolerance(factory.GetTolerance()) {
  _Inputs.topology = &topology;
  _Inputs.topData = ZEOTopData(&configuration);
  // Can replace defaults of the traces and the tuning, and even the deviation among the inputs, so
  // it has to come before the variables are traced.
  ReadVariables();
  if (_Traces.HasAny()) TraceVariables();
}

// A variable counts if it is set, even to 0. Without the debug facility, all variables read as 0.
void ZEOQDPolyAdvancedBoxWireGeoExt::ReadVariables() {
  // Serves flags, counts and factors alike, because the number is cast to the type of the field:
  // 2.5 would become 2 in an integer and true in a flag. If the variable isn't set, its text is
  // null and the field keeps its default.
  const auto read = [](const char* text, const char* name, auto& value) {
    if (!text) return;
    value = ZEOKVXDebugAvailable() ? static_cast<std::decay_t<decltype(value)>>(ZEOMathDebug::_doubleGetEnv(name)) : 0;
  };
  using Variables = ZEOQDPolyVariables;
  read(Variables::traceAR, "traceAR", _Traces.AR);
  read(Variables::traceMC, "traceMC", _Traces.MC);
  read(Variables::traceWO, "traceWO", _Traces.WO);
  read(Variables::traceSI, "traceSI", _Traces.SI);
  read(Variables::traceAO, "traceAO", _Traces.AO);
  read(Variables::traceINFLATE, "traceINFLATE", _Traces.INFLATE);
  read(Variables::traceKWE, "traceKWE", _Traces.KWE);
  read(Variables::CorrectKWE, "CorrectKWE", _Traces.correction);
  read(Variables::ApplyEdgeMatching, "ApplyEdgeMatching", _Tuning.hasOwnRanges);
  read(Variables::ComputeRecursiveOBB, "ComputeRecursiveOBB", _Tuning.isCut);
  read(Variables::ForceOBBdepth, "ForceOBBdepth", _Tuning.depth);
  read(Variables::FlatBoxFactor, "FlatBoxFactor", _Tuning.flatFactor);
  read(Variables::OBB2DFactor, "OBB2DFactor", _Tuning.baseFactor);
  read(Variables::nochordal, "nochordal", _Tuning.withoutDeviation);
  // Must be read after "nochordal", which decides what a deviation means. If both are set, they
  // contradict each other and the run will be refused; a deviation of 0 or less changes nothing.
  double deviation = 0;
  read(Variables::TestABWDeviation, "TestABWDeviation", deviation);
  if (deviation > 0 && _Tuning.withoutDeviation) _IsSpoiled = true;
  if (deviation > 0 && !_Tuning.withoutDeviation) _Inputs.deviation = deviation;
}

// Returns E_FAIL, so that callers can log the error and fail in one statement.
HRESULT ZEOQDPolyAdvancedBoxWireGeoExt::WriteBoxError(const char* text) {
  ZEOKVXOutput::GetOut() << "_ABW_BOXERROR_ : " << text << "\n";
  return E_FAIL;
}

HRESULT ZEOQDPolyAdvancedBoxWireGeoExt::WriteFailure(const char* operation) {
  ZEOKVXOutput::GetOut() << "_ABW_BOXERROR_ : ZEOQDPolyAdvancedBoxWireGeoExt::" << operation << " : FAILED\n";
  return E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyAdvancedBoxWireGeoExt::RunOperator() {
  if (!_IsRunDone) {
    _IsRunDone = true;
    // The contradiction found while reading the variables is reported only now, by the run.
    if (_IsSpoiled) {
      WriteBoxError("Run_Intern___User_Settings_OK");
      _HasFailed = true;
    } else if (_Tuning.testsStretches) {
      // Runs the test of the stretches in place of the computation, so no box is made even if it
      // succeeds.
      _HasFailed = !ZEOQDPolyTestStretches();
    } else {
      _HasFailed = AdvancedRun() < 0;
      if (_HasFailed) WriteFailure("Run_Intern");
    }
    // A run can stop after it has already stored counts, tags or the box around all wires.
    // Resetting everything keeps callers from reading half a result.
    if (_HasFailed) _Results = {};
  }
  return _HasFailed ? 1 : 0;
}

// Checks the inputs and runs the steps in their required order. Any negative code makes
// RunOperator discard the results, even boxes that are already made.
HRESULT ZEOQDPolyAdvancedBoxWireGeoExt::AdvancedRun() {
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  const ZEOQDPolyBoxBodies bodies(*_Inputs.topology, _Configuration.Get());
  if (bodies.Get().Size() == 0) return WriteBoxError("No input body");
  // Levels other than 0, 1 and 2 are refused before any work is done; GetRange distinguishes 2
  // from the lower ones.
  if (_Tuning.level < 0 || _Tuning.level > 2) return WriteFailure("AdvancedRun : call Set_correction_KWE");
  _Results.sag = bodies.GetSag();
  if (const int depth = GetForcedDepth()) {
    out << "\nZEOQDPolyAdvancedBoxWireGeoExt::AdvancedRun : ForceOBBdepth : _Recursive_depth_toreach : " << depth
        << "\n";
  }
  if (_Traces.HasForBoxes() || ZEOQDPolyVariables::TQB_LOG_NAME) TraceSettings();

  // Has to be set before the cutting, which projects the edges onto this plane. Heights are signed
  // distances from it, so the origin of the direction lies at height 0.
  if (_Inputs.direction) _Plane = ZEOMathPlane(_Inputs.direction->origin, _Inputs.direction->direction);
  if (CutIntoStretches(bodies) < 0) return WriteFailure("AdvancedRun");
  // Without a direction this range stays as constructed, and MakeBoxes doesn't use it.
  Range whole;
  if (_Inputs.direction && MeasureWhole(whole) < 0) {
    WriteFailure("Make_Body_Box_Data");
    return WriteBoxError("AdvancedRun_Make_Body_Box_Data");
  }
  MakeBoxes(whole);
  if (_Tuning.measuresHeights) {
    out << "\n_Measure_OBB3Ds_Height_Along_Direction : _OBB3Ds_Height_Min " << _Results.leastHeight
        << " : _OBB3Ds_Height_Max " << _Results.greatestHeight << "\n";
  }
  const ZEOMathAdvancedBox& box = *_Results.box;
  ZEORawColldouble volumes;
  double volume = 0;
  if (_Tuning.sumsVolumes && ZEOQDPolyAdvancedBoxGeoOper::Compute_AdvancedBox_Volume(box, volumes, volume) < 0) {
    return E_FAIL;
  }
  ZEOQDPolyShowCuboids(*_Inputs.topology, _Configuration.Get(), box, GetDefaultOperatorId()->CStr(), _Tuning.isShown,
                       {15, 15, 0});
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Stretches

HRESULT ZEOQDPolyAdvancedBoxWireGeoExt::CutIntoStretches(const ZEOQDPolyBoxBodies& bodies) {
  // One list collects the stretches of all bodies. Its order is also that of the tags in the
  // results, so both must grow together.
  _Stretches.clear();
  for (ZEOBody* body : bodies.Get()) {
    if (CutIntoStretches(*body) < 0) return WriteFailure("MakeWireOptimizerBody");
  }
  _Results.nbStretches = static_cast<int>(_Stretches.size());
  // Bodies without wires leave no stretches and hence nothing to enclose, which counts as a
  // failure.
  return _Stretches.empty() ? E_FAIL : S_OK;
}

// Returns how far the wire optimizer may deviate from the wires; 0 means not at all.
double ZEOQDPolyAdvancedBoxWireGeoExt::ChooseDeviation() const {
  // The setting without deviation wins over any working deviation.
  const double deviation = _Tuning.withoutDeviation ? 0 : GetWorkingDeviation();
  if (_Traces.WO) {
    ZEOKVXOutput::GetOut().Print(deviation > 0 ? "%sSetChordalDeviation : %g\n" : "%sNO SetChordalDeviation\n",
                                 "MakeWireOptimizerBody : WireOptimizerTopOper ", deviation);
  }
  return deviation;
}

// The wire optimizer determines which points a single straight bar could replace. With a direction, it works on the
// wires as projected onto the plane perpendicular to it.
HRESULT ZEOQDPolyAdvancedBoxWireGeoExt::CutIntoStretches(ZEOBody& body) {
  // Holds the projected edges and their body, the input of the optimizer. It is declared before
  // the optimizer and therefore destroyed after it.
  ZEOQDPolyWorkingObjects working;
  ZEOListPtrZEOCell optimized;
  for (const ZEODomain* wire : body.GetDomains(1)) {
    for (ZEOEdge* edge : wire->GetOrientedCells<ZEOEdge>()) {
      // An edge without a polyline has no points to cut, and makes the whole body fail.
      if (!edge->GetPolyCurve()) return E_FAIL;
      // Gets exactly one entry for each edge, in the order of the wires, because the second loop
      // finds the entry of an edge by counting.
      optimized.Append(_Inputs.direction ? working.Add(ProjectEdge(*edge)) : edge);
    }
  }
  ZEOBody* wires = _Inputs.direction ? working.Add(_ToolKit.CreateBodyFromListOfCells(optimized)) : &body;
  ZEOQDPolySubOperator optimizer(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyWireOptimizerTopOper(&_PolyFactory, topData, wires);
  });
  if (!optimizer) return E_FAIL;
  // Switched on before the run, since the ranks of the points are read from this mapping
  // afterwards.
  optimizer->EnableGeometryMapping();
  if (const double deviation = ChooseDeviation(); deviation > 0) optimizer->SetChordalDeviation(deviation);
  if (optimizer.Run() != S_OK) return WriteBoxError("MakeWireOptimizerBody_WireOptimizerError");
  // Lists count from 1, hence the increment before the first access.
  int rank = 0;
  for (const ZEODomain* wire : body.GetDomains(1)) {
    ++_Results.nbWires;
    for (const ZEOEdge* edge : wire->GetOrientedCells<ZEOEdge>()) {
      ZEORawCollint inputRanks, outputRanks;
      optimizer->ReadImage(*optimized[++rank], &inputRanks, &outputRanks);
      ++_Results.nbEdges;
      // An edge along the direction shrinks to a point when projected. It gets rank 0 and doesn't
      // use up a number: if the second of three edges is such a point, the ranks are 1, 0, 2.
      const bool isPoint = static_cast<ZEOEdge&>(*optimized[rank]).GetLength() <= _Tolerance.ResolutionForLengthTest();
      _Results.ranksOnPlane.Append(isPoint ? 0 : ++_Results.nbOnPlane);
      // Cuts the original edge, not the projected one, although the ranks come from the latter.
      // This relies on both having the same number of points.
      CutEdge(*edge, inputRanks, outputRanks);
      // Repeats the tags of the edge until there is one entry for each stretch: an edge cut into
      // three stretches adds its tag three times.
      while (_Results.edgeTags.Size() < std::ssize(_Stretches)) {
        _Results.wireTags.Append(static_cast<int>(wire->GetTag()));
        _Results.edgeTags.Append(static_cast<int>(edge->GetTag()));
        _Results.edgeRanks.Append(_Results.nbEdges);
      }
    }
  }
  return S_OK;
}

// The projected edge has the same number of points.
ZEOEdge* ZEOQDPolyAdvancedBoxWireGeoExt::ProjectEdge(const ZEOEdge& edge) const {
  ZEOListValZEOMathPoint points;
  edge.GetPolyCurve()->GetPoints(&points);
  // Projects from a copy, because the result is written to the point itself.
  for (ZEOMathPoint& point : points) _Plane.Project(ZEOMathPoint(point), point);
  ZEOGeoPolyCurve* curve = _PolyFactory.CreateCurve(*ZEORef(ZEOPolyCreatePolyLine(points)));
  // The points count from 1, so these are both ends of the projected polyline.
  return _ToolKit.CreateEdge(*_ToolKit.BuildPolyVertexInSpace(points[1]),
                             *_ToolKit.BuildPolyVertexInSpace(points[points.Size()]), *curve, 1);
}

void ZEOQDPolyAdvancedBoxWireGeoExt::CutEdge(const ZEOEdge& edge, const ZEORawCollint& inputRanks,
                                             const ZEORawCollint& outputRanks) {
  ZEOListValZEOMathPoint points;
  edge.GetPolyCurve()->GetPoints(&points);
  // Bars join neighbouring points, so there is one less than there are points.
  _Results.nbBars += points.Size() - 1;
  int rank = 0;
  for (const auto& [first, last, kind] : ZEOQDPolyCutIntoStretches(points.Size(), inputRanks, outputRanks)) {
    if (_Traces.MC) {
      ZEOKVXOutput::GetOut().Print("MakeCouplesFromImage : Couple %d : sta end %d %d : %c\n", ++rank, first, last,
                                   kind);
    }
    // Both ranks count from 1 and are included: a stretch from 2 to 4 takes the points at the
    // offsets 1, 2 and 3.
    _Stretches.emplace_back(points.begin() + (first - 1), points.begin() + last);
    // The two kinds are counted differently: from 2 to 5, an 'M' counts all four points, a 'D'
    // only the two between the ends.
    if (kind == 'M') _Results.nbMerged += last - first + 1;
    if (kind == 'D') _Results.nbDeleted += last - first - 1;
  }
}

// Both bodies belong to the caller, even if only one of them is requested.
ZEOBody* ZEOQDPolyAdvancedBoxWireGeoExt::GetProjectedBody(bool isThinned) {
  // The bodies are made at the first request and then reused. Without a direction, or before a
  // successful run, the result is null.
  if (!_Results.projected && _Inputs.direction && _IsRunDone && !_HasFailed) {
    const ZEOQDPolyBoxBodies bodies(*_Inputs.topology, _Configuration.Get());
    ZEOMathPlane plane(_Inputs.direction->origin, _Inputs.direction->direction);
    ZEOQDPolySubOperator projection(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
      return ZEOCreatePolyPlanarProjectionTopOper(&_PolyFactory, topData, bodies.Get(), plane);
    });
    if (!projection) return nullptr;
    projection->SetOptimizerMode(0);
    projection->SetLyingOnMode(0);
    projection->EnablePlanarModeling();
    if (projection.Run() != S_OK) return nullptr;
    // Both names stand for the same body at first. If the optimizer fails, the thinned body
    // therefore remains the plain projection.
    _Results.projected = _Results.thinned = projection.TakeResult();
    ZEOQDPolySubOperator optimizer(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
      return ZEOCreatePolyWireOptimizerTopOper(&_PolyFactory, topData, _Results.projected);
    });
    if (const double deviation = ChooseDeviation(); optimizer && deviation > 0) {
      optimizer->SetChordalDeviation(deviation);
    }
    if (optimizer.Run() == S_OK) _Results.thinned = optimizer.TakeResult();
  }
  return isThinned ? _Results.thinned : _Results.projected;
}

// ---------------------------------------------------------------------------------------------------------------------
// Boxes

// Computes the range of all wires along the direction. Also makes the box around them, which always has a volume.
HRESULT ZEOQDPolyAdvancedBoxWireGeoExt::MeasureWhole(Range& height) {
  // The first two ranges hold coordinates within the plane, the third the height above it.
  Range along[3];
  for (const auto& stretch : _Stretches) {
    for (const ZEOMathPoint& point : stretch) {
      double u, v;
      _Plane.Project(point, u, v);
      along[0].Add(u);
      along[1].Add(v);
      along[2].Add(_Plane.GetSignedDistance(point));
    }
  }
  const ZEOMathVector2D axes[] = {{1, 0}, {0, 1}};
  // Each range is turned into a middle and a half length: 2 to 10 gives 6 and 4.
  const ZEOQDPolyOBB2D base(_Tolerance, axes, {along[0].GetHalfLength(), along[1].GetHalfLength()},
                            {along[0].GetMiddle(), along[1].GetMiddle()});
  height = along[2];
  auto whole = std::make_unique<ZEOMathOBB>(MakeUprightBox(base, height));
  // Wires that are flat or straight along an axis have no volume, so their box is enlarged by a
  // multiple of the resolution. A factor that gives no positive margin can't help and is an error.
  // The height returned stays as measured.
  if (whole->Volume() == 0) {
    const double margin = _Tuning.flatFactor * _Tolerance.ResolutionForLengthTest();
    if (!(margin > 0)) return WriteBoxError("AdvancedRun_Delta_Inflate_BodyMathBox");
    whole->Inflate(margin);
  }
  _Results.whole = std::move(whole);
  if (_Traces.SI) {
    ZEOKVXOutput::GetOut().Print("\n_SignDist_Orig_BOXLOW : %10.3f\n_SignDist_Orig_BOXHIG : %10.3f\n", height.low,
                                 height.high);
  }
  return S_OK;
}

// Makes one box for each stretch, or several if upright boxes are cut into pieces, and rewrites
// the tags so that they match the boxes instead of the stretches.
void ZEOQDPolyAdvancedBoxWireGeoExt::MakeBoxes(const Range& whole) {
  std::vector<ZEOMathOBB> boxes;
  Results tags;
  for (std::size_t k = 0; k < _Stretches.size(); ++k) {
    const std::vector<ZEOMathPoint>& stretch = _Stretches[k];
    if (_Inputs.direction) {
      AddUprightBoxes(stretch, whole, boxes);
    } else {
      boxes.emplace_back(stretch.data(), static_cast<int>(stretch.size()));
    }
    // Each box repeats the tags of its stretch: two stretches with edge tags 7 and 9, cut into two
    // boxes each, give 7, 7, 9, 9.
    while (tags.edgeTags.Size() < std::ssize(boxes)) {
      // Stretches count from 0, but the lists of tags from 1.
      const int rank = static_cast<int>(k) + 1;
      tags.wireTags.Append(_Results.wireTags[rank]);
      tags.edgeTags.Append(_Results.edgeTags[rank]);
      tags.edgeRanks.Append(_Results.edgeRanks[rank]);
    }
  }
  // Replaced only after the loop, which still reads the tags of the stretches.
  _Results.wireTags = tags.wireTags;
  _Results.edgeTags = tags.edgeTags;
  _Results.edgeRanks = tags.edgeRanks;
  _Stretches.clear();
  // Comes after the cutting into pieces, so a positive inflation makes neighbouring pieces overlap
  // by twice its amount. GetRange already allows for it at infinite ends.
  for (ZEOMathOBB& box : boxes) box.Inflate(GetInflation());
  // A single box is stored as it is, not as a cloud of one, so users of the result have to expect
  // both kinds.
  if (boxes.size() == 1) {
    _Results.box = std::make_unique<ZEOMathOBB>(boxes[0]);
  } else {
    _Results.box = std::make_unique<ZEOMathOBBCloud>(boxes.data(), static_cast<int>(boxes.size()));
  }
  if (_Tuning.countsOutside) TraceCornersOutside(boxes);
  if (_Traces.AR) TraceStatistics(static_cast<int>(boxes.size()));
}

// Returns how many times boxes that reach to the end of the model are cut in half. Other boxes are only cut if the
// depth is negative.
int ZEOQDPolyAdvancedBoxWireGeoExt::GetForcedDepth() const {
  constexpr int MaxDepth = 10;
  const std::optional<Direction>& direction = _Inputs.direction;
  if (!direction || !_Tuning.isCut) return 0;
  const bool isInfinite = direction->isLowInfinite || direction->isHighInfinite;
  // The sign only decides whether finite boxes are cut as well; the amount is limited to 10, which
  // means 1024 pieces. With an infinite end, 3 and -3 both give 3 and 25 gives 10; with finite
  // ends, 3 gives 0.
  return _Tuning.depth < 0 || isInfinite ? std::clamp(std::abs(_Tuning.depth), 0, MaxDepth) : 0;
}

void ZEOQDPolyAdvancedBoxWireGeoExt::AddUprightBoxes(const std::vector<ZEOMathPoint>& stretch, const Range& whole,
                                                     std::vector<ZEOMathOBB>& boxes) {
  // Splits each point into its height, which goes into the range, and its place in the plane, from
  // which the base is made.
  Range measured;
  std::vector<ZEOMathPoint2D> places;
  for (const ZEOMathPoint& point : stretch) {
    measured.Add(_Plane.GetSignedDistance(point));
    places.push_back(_Plane.Project(point));
  }
  ZEOQDPolyOBB2D base(_Tolerance);
  base.DefineOBB2D(places.data(), static_cast<int>(places.size()));
  if (!base.IsDefined()) {  // a stretch along the direction is projected to a point
    const ZEOMathVector2D axes[] = {{1, 0}, {0, 1}};
    // This base has no extent, so the box gets its width from the inflation in MakeBoxes.
    base = ZEOQDPolyOBB2D(_Tolerance, axes, {0, 0}, places[0]);
  }

  // With ranges of their own, boxes follow the heights of their stretch; otherwise they share that
  // of all wires. The whole range is passed in both cases, since infinite ends may be measured
  // from its middle.
  const Range range = GetRange(_Tuning.hasOwnRanges ? measured : whole, whole);
  // Each level doubles the number of pieces: at depth 2, a range from 0 to 10 is cut into four
  // pieces of 2.5.
  const int nbPieces = 1 << GetForcedDepth();
  const double length = (range.high - range.low) / nbPieces;
  // Opens one definition for the whole stretch; its pieces are then added to it.
  if (_Tuning.definitions >= 0) _Results.definitions.emplace_back();
  for (int piece = 0; piece < nbPieces; ++piece) {
    const double low = range.low + piece * length;
    // The last piece takes the end of the range itself rather than a sum, so that rounding can't
    // leave a gap at the top.
    const Range pieceRange = {low, piece + 1 < nbPieces ? low + length : range.high};
    boxes.push_back(MakeUprightBox(base, pieceRange));
    if (_Tuning.definitions >= 0) RecordDefinition(base, pieceRange);
  }
  if (_Tuning.measuresHeights && _Tuning.hasOwnRanges) {
    // This is the height of the uncut range, including the inflation that MakeBoxes adds at both
    // ends later.
    const double height = range.high - range.low + 2 * GetInflation();
    _Results.leastHeight = std::min(_Results.leastHeight, height);
    _Results.greatestHeight = std::max(_Results.greatestHeight, height);
  }
}

// Adds a box to the definition opened last, so there must be one. The corners at the lower end
// come first, then those at the upper end, all without the inflation.
void ZEOQDPolyAdvancedBoxWireGeoExt::RecordDefinition(const ZEOQDPolyOBB2D& base, const Range& range) {
  Definition& definition = _Results.definitions.back();
  ZEOListValZEOMathPoint2D corners;
  base.GetCorners(corners);
  ZEOMathPoint corner, middle;
  for (const double height : {range.low, range.high}) {
    for (const ZEOMathPoint2D& place : corners) {
      _Plane.EvalPoint(place.GetX(), place.GetY(), corner);
      definition.corners.Append(corner + height * _Plane.GetNormal());
    }
  }
  _Plane.EvalPoint(base.CenterPoint().GetX(), base.CenterPoint().GetY(), middle);
  definition.middles.Append(middle + range.GetMiddle() * _Plane.GetNormal());
  definition.states.Append(0);  // accepted: the box stands upright
}

// Carries a base from the plane into space and gives it a height. The base is described by its
// middle and half lengths, and so is the range.
ZEOMathOBB ZEOQDPolyAdvancedBoxWireGeoExt::MakeUprightBox(const ZEOQDPolyOBB2D& base, const Range& range) const {
  const ZEOMathDirection& normal = _Plane.GetNormal();
  const ZEOMathDirection first(base.UDir().GetX() * _Plane.GetFirstDirection() +
                               base.UDir().GetY() * _Plane.GetSecondDirection());
  // The second axis is the cross product of the normal and the first, which makes the three axes a
  // right-handed frame.
  const ZEOMathDirection axes[] = {first, ZEOMathDirection(normal ^ first), normal};
  const double halfLengths[] = {base.BoxDiagonal().GetX(), base.BoxDiagonal().GetY(), range.GetHalfLength()};
  ZEOMathPoint middle;
  _Plane.EvalPoint(base.CenterPoint().GetX(), base.CenterPoint().GetY(), middle);
  ZEOMathOBB box;
  box.SetElements(middle + range.GetMiddle() * normal, axes, halfLengths);
  return box;
}

// Returns the range of a box along the direction, before it is inflated on all sides.
ZEOQDPolyAdvancedBoxWireGeoExt::Range ZEOQDPolyAdvancedBoxWireGeoExt::GetRange(const Range& measured,
                                                                               const Range& whole) const {
  // Needs a direction: the optional is dereferenced without a test.
  const Direction& direction = *_Inputs.direction;
  const std::optional<double>&bottom = direction.bottom, &top = direction.top;
  // Limits that are set win over infinite ends and measured heights. They may come in either
  // order: 8 and 3 give the range from 3 to 8.
  if (bottom && top) return {std::min(*bottom, *top), std::max(*bottom, *top)};
  // The upper end is measured here. If the wires lie wholly below the bottom, the ends change
  // places, so a bottom of 10 and a highest point of 4 give 4 to 10.
  if (bottom) return {std::min(*bottom, measured.high), std::max(*bottom, measured.high)};
  if (top) return {std::min(*top, measured.low), *top};

  // Infinite sides end one resolution before the end of the model. If "infinite" is measured from the middle of the
  // wires, they may lie beyond it.
  const double middle = _InfiniteValue ? whole.GetMiddle() : 0, reach = _InfiniteValue.value_or(GetModelSize());
  // Level 2 lifts the bound at the size of the model: with HUGE_VAL, the comparisons below leave
  // the reach as it is.
  const double size = _Tuning.level < 2 ? GetModelSize() : HUGE_VAL, inflation = GetInflation();
  // Includes the inflation that follows later. For a model size of 1000, a resolution of 0.001 and
  // an inflation of 2, the low end is put at -997.999 and reaches -999.999 once inflated.
  const double margin = _Tolerance.ResolutionForLengthTest() + inflation;
  // Returns by how much more than the others the side at this end is moved. An inflation of 0 counts as not set.
  const auto getMore = [&](const std::optional<double>& inflationHere) {
    // MakeBoxes inflates all sides by the common amount, so only the difference is added here.
    // With a common inflation of 2, a value of 5 moves this side by 3 in advance, and a value of 1
    // moves it inwards by 1.
    return inflationHere.value_or(0) > 0 ? *inflationHere - inflation : 0;
  };
  return {
      direction.isLowInfinite ? std::max(middle - reach, -size) + margin
                              : measured.low - getMore(_Inputs.inflationBelow),
      direction.isHighInfinite ? std::min(middle + reach, size) - margin
                               : measured.high + getMore(_Inputs.inflationAbove),
  };
}
