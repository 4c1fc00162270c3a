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
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBoxBodies.h"
#include "ZEOQDPolyBoxRecord.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyAdvancedBoxGeoOper.h"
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
  struct Results {
    std::unique_ptr<ZEOMathAdvancedBox> box, whole;  // until they are handed over
    double leastHeight = ZEOMathInfinite, greatestHeight = -ZEOMathInfinite;
    ZEORawCollint wireTags, edgeTags, edgeRanks;
    int nbWires = 0, nbEdges = 0, nbBars = 0;
  };

  ZEOQDPolyAdvancedBoxWireGeoExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration,
                                 ZEOTopology& topology)
      : ZEOQDPolyOperGeoExt(factory, configuration), _Tolerance(factory.GetTolerance()) {
    _Inputs.topology = &topology;
    _Inputs.topData = ZEOTopData(&configuration);
  }

  Inputs& GetInputs() { return _Inputs; }
  Results& GetResults() { return _Results; }
  void SetInfiniteValue(double value) {
    _InfiniteValue = std::min(_Tolerance.ModelSize(), value * _Tolerance.GetScale());
  }
  void SetHasOwnRanges(bool on) { _HasOwnRanges = on; }
  void SetDepth(int depth) { _Depth = depth; }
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
    _IsRunDone = false;
    _Results = {};
  }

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

  HRESULT CutIntoStretches(ZEOBody& body, double deviation);
  void CutEdge(const ZEOEdge& edge, const ZEORawCollint& inputRanks, const ZEORawCollint& outputRanks);
  void MakeBoxes(double sag);
  Range MeasureWhole();
  void AddUprightBoxes(const std::vector<ZEOMathPoint>& stretch, const Range& whole, double inflation,
                       std::vector<ZEOMathOBB>& boxes);
  ZEOMathOBB MakeUprightBox(const ZEOQDPolyOBB2D& base, const Range& range) const;
  Range GetRange(const Range& measured, const Range& whole, double inflation) const;

  const ZEOTolerance& _Tolerance;
  Inputs _Inputs;
  bool _IsSpoiled = false;
  std::optional<double> _InfiniteValue;
  bool _HasOwnRanges = true;
  int _Depth = 0;

  bool _IsRunDone = false;
  Results _Results;
  ZEOMathPlane _Plane;  // Across the direction.
  std::vector<std::vector<ZEOMathPoint>> _Stretches;
};

int ZEOQDPolyAdvancedBoxWireGeoExt::RunOperator() {
  if (_IsRunDone) return _Results.nbWires > 0 ? 0 : 1;
  _IsRunDone = true;
  if (_IsSpoiled) {
    ZEOKVXOutput::GetOut() << "_ABW_BOXERROR_ : Run_Intern___User_Settings_OK\n";
    return 1;
  }
  const ZEOQDPolyBoxBodies bodies(*_Inputs.topology, _Configuration.Get());
  const double deviation = std::max(_Inputs.deviation.value_or(0), GetLeastDeviation()) - bodies.GetSag();
  _Stretches.clear();
  for (ZEOBody* body : bodies.Get()) {
    if (CutIntoStretches(*body, deviation) < 0) _Stretches.clear();
    if (_Stretches.empty()) break;
  }
  if (_Stretches.empty()) {
    _Results = {};
    return Complain("Run_Intern"), 1;
  }
  MakeBoxes(bodies.GetSag());
  return 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Stretches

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

// At the first and the last of the points that became one. An edge that did not change is cut at all its points.
void ZEOQDPolyAdvancedBoxWireGeoExt::CutEdge(const ZEOEdge& edge, const ZEORawCollint& inputRanks,
                                             const ZEORawCollint& outputRanks) {
  ZEOListValZEOMathPoint points;
  edge.GetPolyCurve()->GetPoints(&points);
  _Results.nbBars += points.Size() - 1;
  std::vector<int> cuts = {1};
  const int count = inputRanks.Size();
  for (int k = 1; k <= count; ++k) {
    const bool isInside =
        k > 1 && k < count && outputRanks[k - 1] == outputRanks[k] && outputRanks[k] == outputRanks[k + 1];
    if (!isInside && inputRanks[k] > cuts.back()) cuts.push_back(inputRanks[k]);
  }
  for (int rank = 2; count == 0 && rank <= points.Size(); ++rank) cuts.push_back(rank);
  if (cuts.back() < points.Size()) cuts.push_back(points.Size());
  for (std::size_t k = 1; k < cuts.size(); ++k) {
    _Stretches.emplace_back(points.begin() + (cuts[k - 1] - 1), points.begin() + cuts[k]);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Boxes

void ZEOQDPolyAdvancedBoxWireGeoExt::MakeBoxes(double sag) {
  const double inflation = std::max(_Inputs.inflation.value_or(0), _Tolerance.LargeResolutionForLengthTest()) + sag;
  const Range whole = _Inputs.direction ? MeasureWhole() : EmptyRange;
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
}

// Also makes the box around everything.
Range ZEOQDPolyAdvancedBoxWireGeoExt::MeasureWhole() {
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
  _Results.whole = std::make_unique<ZEOMathOBB>(MakeUprightBox(base, along[2]));
  return along[2];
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

  const Range range = GetRange(_HasOwnRanges ? measured : whole, whole, inflation);
  const Direction& direction = *_Inputs.direction;
  const bool isCut = _Depth < 0 || direction.isLowInfinite || direction.isHighInfinite;
  constexpr int MaxDepth = 10;
  const int nbPieces = isCut ? 1 << std::min(std::abs(_Depth), MaxDepth) : 1;
  const double length = (range.high - range.low) / nbPieces;
  for (int piece = 0; piece < nbPieces; ++piece) {
    const double low = range.low + piece * length;
    boxes.push_back(MakeUprightBox(base, {low, piece + 1 < nbPieces ? low + length : range.high}));
  }
  _Results.leastHeight = std::min(_Results.leastHeight, length + 2 * inflation);
  _Results.greatestHeight = std::max(_Results.greatestHeight, length + 2 * inflation);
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

  // The end of the model, less a resolution.
  const double middle = _InfiniteValue ? whole.GetMiddle() : 0;
  const double reach = _InfiniteValue.value_or(GetModelSize()) - _Tolerance.ResolutionForLengthTest() - inflation;
  return {
      direction.isLowInfinite ? middle - reach : measured.low + inflation - _Inputs.inflationBelow.value_or(inflation),
      direction.isHighInfinite ? middle + reach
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
void Oper::Set_ApplyEdgeMatching(int on) { GetExtension().SetHasOwnRanges(on != 0); }

void Oper::Set_ForceOBBdepth(int depth) { GetExtension().SetDepth(depth); }

ZEOMathAdvancedBox* Oper::Get_OrientedBodyAdvancedBox() { return GetExtension().GetResults().whole.release(); }
void Oper::Get_Measure_OBB3Ds_Height_Along_Direction(double& least, double& greatest) const {
  least = GetExtension().GetResults().leastHeight;
  greatest = GetExtension().GetResults().greatestHeight;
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
