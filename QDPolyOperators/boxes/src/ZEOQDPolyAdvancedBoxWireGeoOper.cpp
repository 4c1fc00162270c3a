#include "public/ZEOQDPolyAdvancedBoxWireGeoOper.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "QDPolyBodyServices/ZEOQDPolyOBB2D.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathDebug.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBoxBodies.h"
#include "ZEOQDPolyBoxRecord.h"
#include "ZEOQDPolyWireStretches.h"
#include "boxes/ZEOQDPolyTopologyBox.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyAdvancedBoxGeoOper.h"
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"

namespace {

// Signed distances from a plane.
struct Range {
  double low, high;
  double GetMiddle() const { return (low + high) / 2; }
  double GetHalfLength() const { return (high - low) / 2; }
  void Add(double height) {
    low = std::min(low, height);
    high = std::max(high, height);
  }
};
constexpr Range EmptyRange = {HUGE_VAL, -HUGE_VAL};

// What the boxes of one stretch were made from.
struct Definition {
  ZEOListValZEOMathPoint corners, middles;
  ZEORawCollint states;
};

}  // namespace

class ZEOQDPolyAdvancedBoxWireGeoExt : public ZEOQDPolyOperGeoExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyAdvancedBoxWireGeoExt, "PolyAdvancedBoxWire")

  struct Direction {
    ZEOMathDirection direction = ZEOMathI;
    int hasLimits = 0;  // Otherwise it is an axis of the model.
    bool isLowInfinite = false, isHighInfinite = false;
    ZEOMathPoint origin;
    std::optional<double> bottom, top;
  };
  struct Inputs {
    ZEOTopology* topology = nullptr;
    std::optional<Direction> direction;
    std::optional<double> deviation;
    std::optional<double> inflation, inflationBelow, inflationAbove;
    ZEOTopData topData;

    void DescribeRecord(ZEOQDPolyRecord& record);
  };
  // For hosts and developers; not recorded. Variables of the environment come before the defaults.
  struct Tuning {
    int hasOwnRanges = 1;
    int isCut = 1, depth = 0;
    int level = 2;
    double flatFactor = 1000, baseFactor = 0;
    int withoutDeviation = 0;
    int definitions = -1;
    int measuresHeights = 0, countsOutside = 0, sumsVolumes = 0, testsStretches = 0;
    int isShown = ZEOQDPolyVariables::showbodyBOX;
  };
  struct Results {
    std::unique_ptr<ZEOMathAdvancedBox> box, whole;    // until they are handed over
    ZEOBody *projected = nullptr, *thinned = nullptr;  // the caller's, once he has asked
    std::vector<Definition> definitions;
    double leastHeight = ZEOMathInfinite, greatestHeight = -ZEOMathInfinite;
    ZEORawCollint wireTags, edgeTags, edgeRanks;
    int nbWires = 0, nbEdges = 0, nbBars = 0, nbMerged = 0, nbDeleted = 0;
  };

  ZEOQDPolyAdvancedBoxWireGeoExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration,
                                 ZEOTopology& topology)
      : ZEOQDPolyOperGeoExt(factory, configuration), _Tolerance(factory.GetTolerance()) {
    _Inputs.topology = &topology;
    _Inputs.topData = ZEOTopData(&configuration);
    ReadVariables();
  }

  Inputs& GetInputs() { return _Inputs; }
  Tuning& GetTuning() { return _Tuning; }
  Results& GetResults() { return _Results; }
  void SetInfiniteValue(double value) {
    _InfiniteValue = std::min(_Tolerance.ModelSize(), value * _Tolerance.GetScale());
  }
  double GetLeastDeviation() const { return 1e4 * _Tolerance.ResolutionForLengthTest(); }
  double GetModelSize() const { return _Tolerance.ModelSize(); }
  // What a setter answers. Without consent, the run fails as well.
  HRESULT Accept(bool isSound, const char* setter) {
    if (isSound) return S_OK;
    _IsSpoiled = true;
    return Complain(setter);
  }

  // Computes once; further runs answer the same until Clear.
  int RunOperator() override;
  void Clear() override {
    _IsRunDone = _HasFailed = false;
    _Results = {};
  }
  // The wires as they lie on the plane across the direction, made when somebody asks; null without a direction.
  ZEOBody* GetProjectedBody(bool isThinned);

  void DescribeRecord(ZEOQDPolyRecord& record) override { _Inputs.DescribeRecord(record); }
  using ZEOQDPolyOperGeoExt::DumpExt;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperGeoExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  void WriteOutputExt(ZEOKVXStream& stream) override {
    ZEOQDPolyWriteBox(stream, GetRecordVersion(), _Results.box.get());
  }
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

 private:
  static HRESULT Complain(const char* what) {
    ZEOKVXOutput::GetOut() << "_ABW_BOXERROR_ : ZEOQDPolyAdvancedBoxWireGeoExt::" << what << " : FAILED\n";
    return E_FAIL;
  }

  void ReadVariables();
  HRESULT AdvancedRun();
  HRESULT CutIntoStretches(const ZEOQDPolyBoxBodies& bodies);
  HRESULT CutIntoStretches(ZEOBody& body, double deviation);
  double GetDeviation(double sag) const {
    return _Tuning.withoutDeviation ? 0 : std::max(_Inputs.deviation.value_or(0), GetLeastDeviation()) - sag;
  }
  void CutEdge(const ZEOEdge& edge, const ZEORawCollint& inputRanks, const ZEORawCollint& outputRanks);
  HRESULT MakeBoxes(double sag);
  HRESULT MeasureWhole(Range& height);
  void AddUprightBoxes(const std::vector<ZEOMathPoint>& stretch, const Range& whole, double inflation,
                       std::vector<ZEOMathOBB>& boxes);
  ZEOMathOBB MakeUprightBox(const ZEOQDPolyOBB2D& base, const Range& range) const;
  void RecordDefinition(const ZEOQDPolyOBB2D& base, const Range& range);
  Range GetRange(const Range& measured, const Range& whole, double inflation) const;
  void TraceCornersOutside(const std::vector<ZEOMathOBB>& boxes) const;
  void DumpSettings(double sag) const;
  void DumpStatistics(int nbBoxes) const;

  const ZEOTolerance& _Tolerance;
  Inputs _Inputs;
  bool _IsSpoiled = false;
  Tuning _Tuning;
  std::optional<double> _InfiniteValue;

  bool _IsRunDone = false, _HasFailed = false;
  Results _Results;
  ZEOMathPlane _Plane;  // Across the direction.
  std::vector<std::vector<ZEOMathPoint>> _Stretches;
};

// A variable that is set counts, even with 0, which is what all have without the debug facility.
void ZEOQDPolyAdvancedBoxWireGeoExt::ReadVariables() {
  const auto read = [](const char* text, const char* name, auto& value) {
    if (text)
      value =
          ZEOKVXDebugAvailable() ? static_cast<std::decay_t<decltype(value)>>(ZEOMathDebug::_doubleGetEnv(name)) : 0;
  };
  double deviation = 0;
  read(ZEOQDPolyVariables::ApplyEdgeMatching, "ApplyEdgeMatching", _Tuning.hasOwnRanges);
  read(ZEOQDPolyVariables::ComputeRecursiveOBB, "ComputeRecursiveOBB", _Tuning.isCut);
  read(ZEOQDPolyVariables::ForceOBBdepth, "ForceOBBdepth", _Tuning.depth);
  read(ZEOQDPolyVariables::FlatBoxFactor, "FlatBoxFactor", _Tuning.flatFactor);
  read(ZEOQDPolyVariables::OBB2DFactor, "OBB2DFactor", _Tuning.baseFactor);
  read(ZEOQDPolyVariables::nochordal, "nochordal", _Tuning.withoutDeviation);
  read(ZEOQDPolyVariables::TestABWDeviation, "TestABWDeviation", deviation);
  if (deviation > 0 && _Tuning.withoutDeviation) _IsSpoiled = true;
  if (deviation > 0 && !_Tuning.withoutDeviation) _Inputs.deviation = deviation;
}

int ZEOQDPolyAdvancedBoxWireGeoExt::RunOperator() {
  if (!_IsRunDone) {
    _IsRunDone = true;
    if (_IsSpoiled) {
      ZEOKVXOutput::GetOut() << "_ABW_BOXERROR_ : Run_Intern___User_Settings_OK\n";
      _HasFailed = true;
    } else if (_Tuning.testsStretches) {
      _HasFailed = !ZEOQDPolyTestStretches();
    } else {
      _HasFailed = AdvancedRun() < 0;
      if (_HasFailed) Complain("Run_Intern");
    }
    if (_HasFailed) _Results = {};
  }
  return _HasFailed ? 1 : 0;
}

HRESULT ZEOQDPolyAdvancedBoxWireGeoExt::AdvancedRun() {
  if (_Tuning.level < 0 || _Tuning.level > 2) return Complain("AdvancedRun : call Set_correction_KWE");
  const ZEOQDPolyBoxBodies bodies(*_Inputs.topology, _Configuration.Get());
  using Variables = ZEOQDPolyVariables;
  if (Variables::traceSI || Variables::traceAO || Variables::traceINFLATE || Variables::traceKWE) {
    DumpSettings(bodies.GetSag());
  }
  if (CutIntoStretches(bodies) < 0 || MakeBoxes(bodies.GetSag()) < 0) return E_FAIL;
  const ZEOMathAdvancedBox& box = *_Results.box;
  ZEORawColldouble volumes;
  double volume = 0;
  if (_Tuning.sumsVolumes && ZEOQDPolyAdvancedBoxGeoOper::Compute_AdvancedBox_Volume(box, volumes, volume) < 0) {
    return E_FAIL;
  }
  ZEOQDPolyShowCuboids(*_Inputs.topology, _Configuration.Get(), box, GetDefaultOperatorId()->CStr(), _Tuning.isShown);
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Stretches

HRESULT ZEOQDPolyAdvancedBoxWireGeoExt::CutIntoStretches(const ZEOQDPolyBoxBodies& bodies) {
  _Stretches.clear();
  for (ZEOBody* body : bodies.Get()) {
    if (CutIntoStretches(*body, GetDeviation(bodies.GetSag())) < 0) return E_FAIL;
  }
  return _Stretches.empty() ? E_FAIL : S_OK;
}

// The wire optimizer tells which points one straight bar could replace.
HRESULT ZEOQDPolyAdvancedBoxWireGeoExt::CutIntoStretches(ZEOBody& body, double deviation) {
  ZEOQDPolySubOperator optimizer(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyWireOptimizerTopOper(&_PolyFactory, topData, &body);
  });
  if (!optimizer) return E_FAIL;
  optimizer->EnableGeometryMapping();
  if (deviation > 0) optimizer->SetChordalDeviation(deviation);
  if (optimizer.Run() != S_OK) return E_FAIL;
  for (const ZEODomain* wire : body.GetDomains(1)) {
    ++_Results.nbWires;
    for (const auto& [cell, orientation] : wire->GetOrientedCells()) {
      const auto& edge = static_cast<const ZEOEdge&>(*cell);
      if (!edge.GetPolyCurve()) return E_FAIL;
      ZEORawCollint inputRanks, outputRanks;
      optimizer->ReadImage(*cell, &inputRanks, &outputRanks);
      ++_Results.nbEdges;
      CutEdge(edge, inputRanks, outputRanks);
      while (_Results.edgeTags.Size() < static_cast<int>(_Stretches.size())) {
        _Results.wireTags.Append(static_cast<int>(wire->GetTag()));
        _Results.edgeTags.Append(static_cast<int>(edge.GetTag()));
        _Results.edgeRanks.Append(_Results.nbEdges);
      }
    }
  }
  return S_OK;
}

void ZEOQDPolyAdvancedBoxWireGeoExt::CutEdge(const ZEOEdge& edge, const ZEORawCollint& inputRanks,
                                             const ZEORawCollint& outputRanks) {
  ZEOListValZEOMathPoint points;
  edge.GetPolyCurve()->GetPoints(&points);
  _Results.nbBars += points.Size() - 1;
  for (const auto& [first, last, kind] : ZEOQDPolyCutIntoStretches(points.Size(), inputRanks, outputRanks)) {
    _Stretches.emplace_back(points.begin() + (first - 1), points.begin() + last);
    if (kind == 'M') _Results.nbMerged += last - first + 1;
    if (kind == 'D') _Results.nbDeleted += last - first - 1;
  }
}

// The bodies belong to the caller, who may ask for one only.
ZEOBody* ZEOQDPolyAdvancedBoxWireGeoExt::GetProjectedBody(bool isThinned) {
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
    _Results.projected = _Results.thinned = projection.TakeResult();
    ZEOQDPolySubOperator optimizer(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
      return ZEOCreatePolyWireOptimizerTopOper(&_PolyFactory, topData, _Results.projected);
    });
    if (const double deviation = GetDeviation(bodies.GetSag()); optimizer && deviation > 0) {
      optimizer->SetChordalDeviation(deviation);
    }
    if (optimizer.Run() == S_OK) _Results.thinned = optimizer.TakeResult();
  }
  return isThinned ? _Results.thinned : _Results.projected;
}

// ---------------------------------------------------------------------------------------------------------------------
// Boxes

HRESULT ZEOQDPolyAdvancedBoxWireGeoExt::MakeBoxes(double sag) {
  const double inflation = std::max(_Inputs.inflation.value_or(0), _Tolerance.LargeResolutionForLengthTest()) + sag;
  Range whole = EmptyRange;
  if (_Inputs.direction && MeasureWhole(whole) < 0) return Complain("Make_Body_Box_Data");
  std::vector<ZEOMathOBB> boxes;
  Results tags;
  for (std::size_t k = 0; k < _Stretches.size(); ++k) {
    const std::vector<ZEOMathPoint>& stretch = _Stretches[k];
    if (_Inputs.direction) {
      AddUprightBoxes(stretch, whole, inflation, boxes);
    } else {
      boxes.emplace_back(stretch.data(), static_cast<int>(stretch.size()));
    }
    while (tags.edgeTags.Size() < static_cast<int>(boxes.size())) {
      const int rank = static_cast<int>(k) + 1;
      tags.wireTags.Append(_Results.wireTags[rank]);
      tags.edgeTags.Append(_Results.edgeTags[rank]);
      tags.edgeRanks.Append(_Results.edgeRanks[rank]);
    }
  }
  _Results.wireTags = tags.wireTags;
  _Results.edgeTags = tags.edgeTags;
  _Results.edgeRanks = tags.edgeRanks;
  _Stretches.clear();
  for (ZEOMathOBB& box : boxes) box.Inflate(inflation);
  if (boxes.size() == 1) {
    _Results.box = std::make_unique<ZEOMathOBB>(boxes[0]);
  } else {
    _Results.box = std::make_unique<ZEOMathOBBCloud>(boxes.data(), static_cast<int>(boxes.size()));
  }
  if (_Tuning.countsOutside) TraceCornersOutside(boxes);
  if (ZEOQDPolyVariables::traceAR) DumpStatistics(static_cast<int>(boxes.size()));
  return S_OK;
}

// How far everything reaches along the direction. Also makes the box around it, which has a volume.
HRESULT ZEOQDPolyAdvancedBoxWireGeoExt::MeasureWhole(Range& height) {
  _Plane = ZEOMathPlane(_Inputs.direction->origin, _Inputs.direction->direction);
  Range along[] = {EmptyRange, EmptyRange, EmptyRange};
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
  const ZEOQDPolyOBB2D base(_Tolerance, axes, {along[0].GetHalfLength(), along[1].GetHalfLength()},
                            {along[0].GetMiddle(), along[1].GetMiddle()});
  height = along[2];
  auto whole = std::make_unique<ZEOMathOBB>(MakeUprightBox(base, height));
  if (whole->Volume() == 0) {
    const double margin = _Tuning.flatFactor * _Tolerance.ResolutionForLengthTest();
    if (!(margin > 0)) return E_FAIL;
    whole->Inflate(margin);
  }
  _Results.whole = std::move(whole);
  return S_OK;
}

void ZEOQDPolyAdvancedBoxWireGeoExt::AddUprightBoxes(const std::vector<ZEOMathPoint>& stretch, const Range& whole,
                                                     double inflation, std::vector<ZEOMathOBB>& boxes) {
  Range measured = EmptyRange;
  std::vector<ZEOMathPoint2D> places;
  for (const ZEOMathPoint& point : stretch) {
    measured.Add(_Plane.GetSignedDistance(point));
    double u, v;
    _Plane.Project(point, u, v);
    places.emplace_back(u, v);
  }
  ZEOQDPolyOBB2D base(_Tolerance);
  base.DefineOBB2D(places.data(), static_cast<int>(places.size()));
  if (!base.IsDefined()) {  // A stretch along the direction is a single place.
    const ZEOMathVector2D axes[] = {{1, 0}, {0, 1}};
    base = ZEOQDPolyOBB2D(_Tolerance, axes, {0, 0}, places[0]);
  }

  const Range range = GetRange(_Tuning.hasOwnRanges ? measured : whole, whole, inflation);
  const Direction& direction = *_Inputs.direction;
  const bool isCut = _Tuning.isCut && (_Tuning.depth < 0 || direction.isLowInfinite || direction.isHighInfinite);
  constexpr int MaxDepth = 10;
  const int nbPieces = isCut ? 1 << std::clamp(std::abs(_Tuning.depth), 0, MaxDepth) : 1;
  const double length = (range.high - range.low) / nbPieces;
  if (_Tuning.definitions >= 0) _Results.definitions.emplace_back();
  for (int piece = 0; piece < nbPieces; ++piece) {
    const double low = range.low + piece * length;
    const Range own = {low, piece + 1 < nbPieces ? low + length : range.high};
    boxes.push_back(MakeUprightBox(base, own));
    if (_Tuning.definitions >= 0) RecordDefinition(base, own);
  }
  if (_Tuning.measuresHeights && _Tuning.hasOwnRanges) {
    const double height = range.high - range.low + 2 * inflation;
    _Results.leastHeight = std::min(_Results.leastHeight, height);
    _Results.greatestHeight = std::max(_Results.greatestHeight, height);
  }
}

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
  definition.states.Append(0);  // Accepted: it stands upright.
}

ZEOMathOBB ZEOQDPolyAdvancedBoxWireGeoExt::MakeUprightBox(const ZEOQDPolyOBB2D& base, const Range& range) const {
  const ZEOMathDirection& normal = _Plane.GetNormal();
  const ZEOMathDirection first(base.UDir().GetX() * _Plane.GetFirstDirection() +
                               base.UDir().GetY() * _Plane.GetSecondDirection());
  const ZEOMathDirection axes[] = {first, ZEOMathDirection(normal ^ first), normal};
  const double halfLengths[] = {base.BoxDiagonal().GetX(), base.BoxDiagonal().GetY(), range.GetHalfLength()};
  ZEOMathPoint middle;
  _Plane.EvalPoint(base.CenterPoint().GetX(), base.CenterPoint().GetY(), middle);
  ZEOMathOBB box;
  box.SetElements(middle + range.GetMiddle() * normal, axes, halfLengths);
  return box;
}

// From where to where a box reaches along the direction, before all its sides move out by the inflation.
Range ZEOQDPolyAdvancedBoxWireGeoExt::GetRange(const Range& measured, const Range& whole, double inflation) const {
  const Direction& direction = *_Inputs.direction;
  const std::optional<double>&bottom = direction.bottom, &top = direction.top;
  if (bottom && top) return {std::min(*bottom, *top), std::max(*bottom, *top)};
  if (bottom) return {std::min(*bottom, measured.high), std::max(*bottom, measured.high)};
  if (top) return {std::min(*top, measured.low), *top};

  // The end of the model, less a resolution. What is counted from the middle of the wires may lie behind it.
  const double middle = _InfiniteValue ? whole.GetMiddle() : 0, reach = _InfiniteValue.value_or(GetModelSize());
  const double size = _Tuning.level < 2 ? GetModelSize() : HUGE_VAL;
  const double margin = _Tolerance.ResolutionForLengthTest() + inflation;
  return {
      direction.isLowInfinite ? std::max(middle - reach, -size) + margin
                              : measured.low + inflation - _Inputs.inflationBelow.value_or(inflation),
      direction.isHighInfinite ? std::min(middle + reach, size) - margin
                               : measured.high - inflation + _Inputs.inflationAbove.value_or(inflation),
  };
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dumps

void ZEOQDPolyAdvancedBoxWireGeoExt::Inputs::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Header();
  unsigned char type = 'T';
  record.UnsignedChar("Type", type);
  record.Require(type == 'T');
  record.Object("Topology", topology);
  if (record.Optional("Is_ClientSpecDir", direction)) {
    record.Direction("ClientSpecDir", direction->direction);
    record.Long("TypeDirection", direction->hasLimits);
    record.Require(direction->hasLimits == 0 || direction->hasLimits == 1);
    if (direction->hasLimits) {
      double place[] = {direction->origin.GetX(), direction->origin.GetY(), direction->origin.GetZ()};
      record.Length("DWL_Origin.GetX()", place[0]);
      record.Length("DWL_Origin.GetY()", place[1]);
      record.Length("DWL_Origin.GetZ()", place[2]);
      direction->origin.SetCoord(place[0], place[1], place[2]);
    } else {
      record.Boolean("UpToLOWInfinite", direction->isLowInfinite);
      record.Boolean("UpToHIGInfinite", direction->isHighInfinite);
    }
  }
  const auto describe = [&](const char* isGiven, const char* label, std::optional<double>& length) {
    if (record.Optional(isGiven, length)) record.Length(label, *length);
  };
  if (direction && direction->hasLimits) {
    describe("Is_DWL_SignedDistance_Bot_defined", "DWL_SignedDistance_Bot", direction->bottom);
    describe("Is_DWL_SignedDistance_Top_defined", "DWL_SignedDistance_Top", direction->top);
  }
  describe("Is_FixedMaxDeviation_defined", "FixedMaxDeviation_Spec", deviation);
  describe("Is_InflateValue_Def_defined", "InflateValue_Def", inflation);
  describe("Is_InflateValue_Bot_defined", "InflateValue_Bot", inflationBelow);
  describe("Is_InflateValue_Top_defined", "InflateValue_Top", inflationAbove);
  record.TopData(topData);
}

void ZEOQDPolyAdvancedBoxWireGeoExt::TraceCornersOutside(const std::vector<ZEOMathOBB>& boxes) const {
  const double size = GetModelSize();
  const ZEOMathBox model(-size, size, -size, size, -size, size);
  int count = 0;
  for (const ZEOMathOBB& box : boxes) {
    ZEOListValZEOMathPoint corners;
    box.GetCorners(corners);
    for (const ZEOMathPoint& corner : corners) count += !model.IsContaining(corner, _Tolerance.GetResolution());
  }
  ZEOKVXOutput::GetOut() << "\n_Check_OBB3D_Out_Points_KWE : n_ListOBB3D_Total : " << static_cast<int>(boxes.size())
                         << " : n_LP3D_KWE " << count << "\n\n";
}

void ZEOQDPolyAdvancedBoxWireGeoExt::DumpSettings(double sag) const {
  const auto dump = [](const char* name, double value) {
    ZEOKVXOutput::GetOut().Print("AdvancedRun : %s : %g\n", name, value);
  };
  ZEOKVXOutput::GetOut() << "\n";
  dump("_TessSAG", sag);
  dump("_FixedMaxDeviation_Work", GetDeviation(sag));
  dump("_InflateValue_Def", _Inputs.inflation.value_or(0));
  if (_Inputs.inflationBelow) dump("_InflateValue_Bot", *_Inputs.inflationBelow);
  if (_Inputs.inflationAbove) dump("_InflateValue_Top", *_Inputs.inflationAbove);
  dump("_Is_ClientSpecDir", _Inputs.direction.has_value());
  dump("_Tolerance.ResolutionForLengthTest()", _Tolerance.ResolutionForLengthTest());
  dump("_Tolerance.GetScale()", _Tolerance.GetScale());
  dump("_BoxTolerance", _Tolerance.LargeResolutionForLengthTest());
  dump("_ModelSize", GetModelSize());
  dump("_InfiniteValueScaled", _InfiniteValue.value_or(GetModelSize()));
  dump("_OBB2DFactor", _Tuning.baseFactor);
  dump("_FlatBoxFactor", _Tuning.flatFactor);
  dump("_ForceOBBdepth", _Tuning.depth);
  dump("_Level_correction_KWE", _Tuning.level);
}

void ZEOQDPolyAdvancedBoxWireGeoExt::DumpStatistics(int nbBoxes) const {
  const Results& results = _Results;
  ZEOKVXOutput::GetOut().Print(
      "AdvancedRun : _stat_1_ : n_wirToT : %d\nAdvancedRun : _stat_1_ : n_edgToT : %d\n"
      "AdvancedRun : _stat_1_ : n_barToT : %d\nAdvancedRun : _stat_2_ : n_OBBTot : %d\n"
      "AdvancedRun : MERGED_POINTS : _n_MM_ToT : %d\nAdvancedRun : DELETED_POINTS : _n_DD_ToT : %d\n\n",
      results.nbWires, results.nbEdges, results.nbBars, nbBoxes, results.nbMerged, results.nbDeleted);
}

static int CountBoxes(const ZEOMathAdvancedBox& box) {
  if (box.GetType() != ZEOMathOBBCloudType) return 1;
  const ZEOMathOBB* children;
  int count = 0;
  static_cast<const ZEOMathOBBCloud&>(box).GetChildren(children, count);
  return count;
}

// A replay must give as many boxes.
unsigned char ZEOQDPolyAdvancedBoxWireGeoExt::ValidateOutputExt(ZEOKVXStream& stream, ZEOKVXOutput& report,
                                                                int version) {
  const std::unique_ptr<ZEOMathAdvancedBox> reference = ZEOQDPolyReadBox(stream, version, report);
  if (!reference || !_Results.box) return 0;
  const int expected = CountBoxes(*reference), count = CountBoxes(*_Results.box);
  const bool isSame = reference->GetType() == _Results.box->GetType() && expected == count;
  report << "ZEOQDPolyAdvancedBoxWireGeoExt" << (isSame ? " : OK" : " : ERROR") << "\nNombreOBB_Ref = " << expected
         << " : NombreOBB_Cur " << count << "\n";
  return isSame;
}

void ZEOQDPolyAdvancedBoxWireGeoExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpTitle(out, 39, "# ZEOQDPolyAdvancedBoxWireGeoExt::DumpExt");
  DumpExt(out, 0);
  const auto dump = [&](const char* name, const std::optional<double>& value) {
    out << "_Is_" << name << "_defined = " << int{value.has_value()} << "\n";
    if (value) out << "_" << name << " = " << *value << "\n";
  };
  out << "_RefTopology = " << ZEOQDPolyNameAndTag{_Inputs.topology} << "\n"
      << "_Is_ClientSpecDir = " << int{_Inputs.direction.has_value()} << "\n";
  if (const auto& direction = _Inputs.direction) {
    out << "_ClientSpecDir = " << direction->direction << "\n_TypeDirection = " << direction->hasLimits;
    if (direction->hasLimits) {
      out << " : DirectionType_DWL : SetDirectionWithLimits\n_DWL_Origin = " << direction->origin << "\n";
      dump("DWL_SignedDistance_Bot", direction->bottom);
      dump("DWL_SignedDistance_Top", direction->top);
    } else {
      out << " : DirectionType_CAN : SetCanonicalDirection\n_UpToLOWInfinite = " << int{direction->isLowInfinite}
          << "\n_UpToHIGInfinite = " << int{direction->isHighInfinite} << "\n";
    }
  }
  dump("FixedMaxDeviation", _Inputs.deviation);
  dump("InflateValue_Def", _Inputs.inflation);
  dump("InflateValue_Bot", _Inputs.inflationBelow);
  dump("InflateValue_Top", _Inputs.inflationAbove);
}

void ZEOQDPolyAdvancedBoxWireGeoExt::DumpOutputExt(ZEOKVXOutput& out) {
  constexpr const char* Line = "# ---------------------------------------------\n";
  ZEORawColldouble volumes;
  double volume = -1;
  if (_Results.box) ZEOQDPolyAdvancedBoxGeoOper::Compute_AdvancedBox_Volume(*_Results.box, volumes, volume);
  out << Line << "# ZEOQDPolyAdvancedBoxWireGeoExt::DumpOutputExt\n"
      << Line << "nombre d'OBBs : " << (_Results.box ? CountBoxes(*_Results.box) : -1) << "\nVolume : " << volume
      << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_GEO_OPERATOR_SOURCE(ZEOQDPolyAdvancedBoxWireGeoOper)

using Oper = ZEOQDPolyAdvancedBoxWireGeoOper;
using Ext = ZEOQDPolyAdvancedBoxWireGeoExt;

HRESULT Oper::SetFixedMaxDeviation(double deviation) {
  if (!std::isnan(deviation))
    GetExtension().GetInputs().deviation = std::max(deviation, GetExtension().GetLeastDeviation());
  return GetExtension().Accept(!std::isnan(deviation), "SetFixedMaxDeviation");
}

HRESULT Oper::SetCanonicalDirection(const ZEOMathDirection& axis, unsigned char upToLowInfinite,
                                    unsigned char upToHighInfinite) {
  std::optional<Ext::Direction>& direction = GetExtension().GetInputs().direction;
  if (direction) return GetExtension().Accept(false, "SetCanonicalDirection");
  if (axis * ZEOMathI != 1 && axis * ZEOMathJ != 1 && axis * ZEOMathK != 1) return E_FAIL;
  direction.emplace();
  direction->direction = axis;
  direction->isLowInfinite = upToLowInfinite;
  direction->isHighInfinite = upToHighInfinite;
  return S_OK;
}

HRESULT Oper::SetDirectionWithLimits(const ZEOMathDirection& along, const ZEOMathPoint& origin, double* bottom,
                                     double* top) {
  std::optional<Ext::Direction>& direction = GetExtension().GetInputs().direction;
  const auto isSound = [&](const double* limit) { return !limit || *limit <= GetExtension().GetModelSize(); };
  if (direction || !isSound(bottom) || !isSound(top)) {
    return GetExtension().Accept(false, "SetDirectionWithLimits");
  }
  direction.emplace();
  direction->direction = along;
  direction->hasLimits = 1;
  direction->origin = origin;
  if (bottom) direction->bottom = *bottom;
  if (top) direction->top = *top;
  return S_OK;
}

HRESULT Oper::SetInflateValues(double value, double* bottom, double* top) {
  Ext::Inputs& inputs = GetExtension().GetInputs();
  bool areSound = true;
  const auto set = [&](const double* given, std::optional<double>& stored, const char* name) {
    if (!given) return;
    if (*given >= 0 && *given <= GetExtension().GetModelSize()) {
      stored = *given;
    } else {
      ZEOKVXOutput::GetOut() << "_ABW_BOXERROR_ : " << name << "\n";
      areSound = false;
    }
  };
  set(&value, inputs.inflation, "SetInflateValues_iDefaultInflateValue");
  set(bottom, inputs.inflationBelow, "SetInflateValues_iBottomInflateValue");
  set(top, inputs.inflationAbove, "SetInflateValues_iTopInflateValue");
  return GetExtension().Accept(areSound, "SetInflateValues");
}

ZEOMathAdvancedBox* Oper::GetResult() { return GetExtension().GetResults().box.release(); }
void Oper::SetInfiniteValue(double value) { GetExtension().SetInfiniteValue(value); }
void Oper::Set_ApplyEdgeMatching(int on) { GetExtension().GetTuning().hasOwnRanges = on; }
void Oper::Set_ComputeRecursive(int on) { GetExtension().GetTuning().isCut = on; }
void Oper::Set_ForceOBBdepth(int depth) { GetExtension().GetTuning().depth = depth; }
void Oper::Set_Level_correction_KWE(int level) { GetExtension().GetTuning().level = level; }
void Oper::Set_FlatBoxFactor(double factor) { GetExtension().GetTuning().flatFactor = factor; }
void Oper::Set_OBB2DFactor(double factor) { GetExtension().GetTuning().baseFactor = factor; }
void Oper::Set_OBBDefXXX(int rank) { GetExtension().GetTuning().definitions = rank; }
void Oper::Set_Measure_OBB3Ds_Height_Along_Direction(int on) { GetExtension().GetTuning().measuresHeights = on; }
void Oper::Set_Check_OBB3D_Out_Points_KWE(int on) { GetExtension().GetTuning().countsOutside = on; }
void Oper::Set_ComputeVolumeTotal(int on) { GetExtension().GetTuning().sumsVolumes = on; }
void Oper::Set_ShowBox(int on) { GetExtension().GetTuning().isShown = on; }
void Oper::Set_test_ReadImage_MakeCouplesFromImage(int on) { GetExtension().GetTuning().testsStretches = on; }

ZEOMathAdvancedBox* Oper::Get_OrientedBodyAdvancedBox() { return GetExtension().GetResults().whole.release(); }
void Oper::Get_Measure_OBB3Ds_Height_Along_Direction(double& least, double& greatest) const {
  least = GetExtension().GetResults().leastHeight;
  greatest = GetExtension().GetResults().greatestHeight;
}
ZEOBody* Oper::GetProjBodyInit() { return GetExtension().GetProjectedBody(false); }
ZEOBody* Oper::GetProjBodyOpti() { return GetExtension().GetProjectedBody(true); }

// Rank 0 stands for all.
template <class List>
static void GetDefinition(const std::vector<Definition>& definitions, int rank, List Definition::*member, List& list) {
  const int count = static_cast<int>(definitions.size());
  if (count == 0 || rank < 0 || rank > count) return;
  list.RemoveAll();
  for (int k = rank ? rank : 1; k <= (rank ? rank : count); ++k) list.Append(definitions[k - 1].*member);
}
void Oper::Get_OBBDefP3D(int rank, ZEOListValZEOMathPoint& corners) const {
  GetDefinition(GetExtension().GetResults().definitions, rank, &Definition::corners, corners);
}
void Oper::Get_OBBDefBAR(int rank, ZEOListValZEOMathPoint& middles) const {
  GetDefinition(GetExtension().GetResults().definitions, rank, &Definition::middles, middles);
}
void Oper::Get_OBBDefPOS(int rank, ZEORawCollint& states) const {
  GetDefinition(GetExtension().GetResults().definitions, rank, &Definition::states, states);
}
void Oper::Get_OBB3DEdgeProjAncestor(ZEORawCollint& edgeRanks) const {
  edgeRanks.RemoveAll();
  const bool hasRanges = GetExtension().GetInputs().direction && GetExtension().GetTuning().hasOwnRanges;
  if (hasRanges) edgeRanks.Append(Get_ListIdxEdge());
}

const ZEORawCollint& Oper::Get_ListTagWire() const { return GetExtension().GetResults().wireTags; }
const ZEORawCollint& Oper::Get_ListTagEdge() const { return GetExtension().GetResults().edgeTags; }
const ZEORawCollint& Oper::Get_ListIdxEdge() const { return GetExtension().GetResults().edgeRanks; }
void Oper::Get_NWire_NEdge_NBars(int& nbWires, int& nbEdges, int& nbBars) const {
  const Ext::Results& results = GetExtension().GetResults();
  nbWires = results.nbWires;
  nbEdges = results.nbEdges;
  nbBars = results.nbBars;
}
void Oper::Get_Min_Cur_Deviation(double& least, double& current) const {
  least = GetExtension().GetLeastDeviation();
  current = GetExtension().GetInputs().deviation.value_or(least);
}

unsigned char Oper::IsWireTopology(const ZEOTopology* topology) {
  if (const auto* body = ZEOKVXCast<ZEOBody>(topology)) {
    return body->GetNbDomains() > 0 && body->GetDomains(1).Size() == body->GetNbDomains();
  }
  return ZEOKVXCast<ZEOWire>(topology) != nullptr;
}

HRESULT Oper::Compute_AdvancedBox_Volume(const ZEOMathAdvancedBox& box, ZEORawColldouble& volumes, double& total) {
  return ZEOQDPolyAdvancedBoxGeoOper::Compute_AdvancedBox_Volume(box, volumes, total);
}
HRESULT Oper::CreateCuboidsFromAdvancedBox(ZEOGeoFactory& factory, ZEOSoftwareConfiguration& configuration,
                                           const ZEOMathAdvancedBox& box, ZEOListPtrZEOBody& cuboids, double* volume) {
  return ZEOQDPolyAdvancedBoxGeoOper::CreateCuboidsFromAdvancedBox(factory, configuration, box, cuboids, volume);
}
ZEOBody* Oper::CreateCuboidsBodyFromAdvancedBox(ZEOGeoFactory& factory, ZEOSoftwareConfiguration& configuration,
                                                const ZEOMathAdvancedBox& box, double* volume) {
  return ZEOQDPolyAdvancedBoxGeoOper::CreateCuboidsBodyFromAdvancedBox(factory, configuration, box, volume);
}

Oper* ZEOCreatePolyAdvancedBoxWireGeoOper(ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration,
                                          ZEOTopology* topology) {
  if (!Oper::IsWireTopology(topology)) return nullptr;
  return ZEOQDPolyCreateGeoOperator<Oper>(factory, configuration, *topology);
}

ZEOAdvancedBoundingBoxWireOper* ZEOCreateAdvancedBoundingBoxWireOper(ZEOGeoFactory* factory,
                                                                     ZEOSoftwareConfiguration* configuration,
                                                                     ZEOBody* body) {
  return ZEOCreatePolyAdvancedBoxWireGeoOper(factory, configuration, body);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyAdvancedBoxWire(ZEOKVXStream& stream, short level,
                                                                        short version) {
  ZEOQDPolyGeoLoader loader(stream, level, version, 1);
  Ext::Inputs inputs;
  if (!loader.ReadFields(inputs)) return nullptr;
  inputs.topology = loader.GetScaled(inputs.topology);
  Oper* loaded = ZEOCreatePolyAdvancedBoxWireGeoOper(loader.GetFactory(), inputs.topData.GetSoftwareConfiguration(),
                                                     inputs.topology);
  if (loaded) static_cast<Ext&>(loaded->GetPolyOperExtension()).GetInputs() = inputs;
  return loader.Finish(loaded);
}
