#pragma once

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "framework/ZEOQDPolyVariables.h"

class ZEOQDPolyBoxBodies;
class ZEOQDPolyOBB2D;

// The boxes around wires: each stretch that one straight bar could replace gets one.
class ZEOQDPolyAdvancedBoxWireGeoExt : public ZEOQDPolyOperGeoExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyAdvancedBoxWireGeoExt, "PolyAdvancedBoxWire")

  struct Direction {
    ZEOMathDirection direction = ZEOMathI;
    int hasLimits = 0;  // Otherwise it is an axis of the model.
    bool isLowInfinite = false, isHighInfinite = false;
    ZEOMathPoint origin;
    std::optional<double> bottom, top;

    Direction() {}  // Clang finds no other one before the class around it is complete.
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
  // What the boxes of one stretch were made from.
  struct Definition {
    ZEOListValZEOMathPoint corners, middles;
    ZEORawCollint states;
  };
  struct Results {
    std::unique_ptr<ZEOMathAdvancedBox> box, whole;    // until they are handed over
    ZEOBody *projected = nullptr, *thinned = nullptr;  // the caller's, once he has asked
    std::vector<Definition> definitions;
    double leastHeight = ZEOMathInfinite, greatestHeight = -ZEOMathInfinite;
    ZEORawCollint wireTags, edgeTags, edgeRanks;
    ZEORawCollint ranksOnPlane;  // Of each edge; 0 for those along the direction, which are points there.
    int nbOnPlane = 0;
    int nbWires = 0, nbEdges = 0, nbBars = 0, nbStretches = 0, nbMerged = 0, nbDeleted = 0;
    double sag = 0;  // Of the tessellation of exact wires.
  };

  ZEOQDPolyAdvancedBoxWireGeoExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration,
                                 ZEOTopology& topology);

  Inputs& GetInputs() { return _Inputs; }
  Tuning& GetTuning() { return _Tuning; }
  Results& GetResults() { return _Results; }
  // From a resolution to the size of the model: else the ends of a box could change places.
  void SetInfiniteValue(double value) {
    _InfiniteValue =
        std::max(_Tolerance.ResolutionForLengthTest(), std::min(_Tolerance.ModelSize(), value * _Tolerance.GetScale()));
  }
  double GetLeastDeviation() const { return 1e4 * _Tolerance.ResolutionForLengthTest(); }
  // Less what the tessellation has taken of it.
  double GetWorkingDeviation() const {
    return std::max(0.0, _Inputs.deviation.value_or(GetLeastDeviation()) - _Results.sag);
  }
  double GetModelSize() const { return _Tolerance.ModelSize(); }
  // What setters answer to wrong values, with or without a line for the trace. No run succeeds after that.
  HRESULT Refuse() {
    _IsSpoiled = true;
    return E_FAIL;
  }
  HRESULT Refuse(const char* setter) {
    Refuse();
    return Complain(setter);
  }
  static HRESULT WriteBoxError(const char* text);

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
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

 private:
  // Signed distances from a plane.
  struct Range {
    double low = HUGE_VAL, high = -HUGE_VAL;  // Empty.
    double GetMiddle() const { return (low + high) / 2; }
    double GetHalfLength() const { return (high - low) / 2; }
    void Add(double height) {
      low = std::min(low, height);
      high = std::max(high, height);
    }
  };
  // Levels, named like their variables.
  struct Traces {
    int AR = 0, MC = 0, WO = 0, SI = 0, AO = 0, INFLATE = 0, KWE = 0;
    int correction = 0;  // Only shown: a run corrects as its level says.
    bool HasForBoxes() const { return SI || AO || INFLATE || KWE; }
    bool HasAny() const { return AR || MC || WO || HasForBoxes(); }
  };

  static HRESULT Complain(const char* operation);
  void ReadVariables();

  HRESULT AdvancedRun();
  HRESULT CutIntoStretches(const ZEOQDPolyBoxBodies& bodies);
  HRESULT CutIntoStretches(ZEOBody& body);
  ZEOEdge* ProjectEdge(const ZEOEdge& edge) const;
  double ChooseDeviation() const;
  void CutEdge(const ZEOEdge& edge, const ZEORawCollint& inputRanks, const ZEORawCollint& outputRanks);

  double GetInflation() const {
    return std::max(_Inputs.inflation.value_or(0), _Tolerance.LargeResolutionForLengthTest()) + _Results.sag;
  }
  int GetForcedDepth() const;
  HRESULT MeasureWhole(Range& height);
  void MakeBoxes(const Range& whole);
  void AddUprightBoxes(const std::vector<ZEOMathPoint>& stretch, const Range& whole, std::vector<ZEOMathOBB>& boxes);
  ZEOMathOBB MakeUprightBox(const ZEOQDPolyOBB2D& base, const Range& range) const;
  void RecordDefinition(const ZEOQDPolyOBB2D& base, const Range& range);
  Range GetRange(const Range& measured, const Range& whole) const;

  // For developers
  void TraceVariables() const;
  void TraceSettings() const;
  void TraceStatistics(int nbBoxes) const;
  void TraceCornersOutside(const std::vector<ZEOMathOBB>& boxes) const;

  const ZEOTolerance& _Tolerance;
  Inputs _Inputs;
  bool _IsSpoiled = false;
  Tuning _Tuning;
  Traces _Traces;
  std::optional<double> _InfiniteValue;

  bool _IsRunDone = false, _HasFailed = false;
  Results _Results;
  ZEOMathPlane _Plane;  // Across the direction.
  std::vector<std::vector<ZEOMathPoint>> _Stretches;
};
