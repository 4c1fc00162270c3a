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

// Encloses wires in boxes: one for each stretch that a single straight bar could replace.
class ZEOQDPolyAdvancedBoxWireGeoExt : public ZEOQDPolyOperGeoExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyAdvancedBoxWireGeoExt, "PolyAdvancedBoxWire")

  struct Direction {
    ZEOMathDirection direction = ZEOMathI;
    int hasLimits = 0;  // otherwise the direction is an axis of the model
    bool isLowInfinite = false, isHighInfinite = false;
    ZEOMathPoint origin;
    std::optional<double> bottom, top;

    Direction() {}  // Clang doesn't find the default one before the enclosing class is complete
  };
  struct Inputs {
    ZEOTopology* topology = nullptr;
    std::optional<Direction> direction;
    std::optional<double> deviation;
    std::optional<double> inflation, inflationBelow, inflationAbove;
    ZEOTopData topData;

    void DescribeRecord(ZEOQDPolyRecord& record);
  };
  // Settings for hosts and developers, which aren't recorded. Environment variables replace the defaults.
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
  // The data from which the boxes of one stretch were made.
  struct Definition {
    ZEOListValZEOMathPoint corners, middles;
    ZEORawCollint states;
  };
  struct Results {
    std::unique_ptr<ZEOMathAdvancedBox> box, whole;    // until the caller takes them
    ZEOBody *projected = nullptr, *thinned = nullptr;  // belong to the caller once requested
    std::vector<Definition> definitions;
    double leastHeight = ZEOMathInfinite, greatestHeight = -ZEOMathInfinite;
    ZEORawCollint wireTags, edgeTags, edgeRanks;
    ZEORawCollint ranksOnPlane;  // by edge; 0 for edges along the direction, which are points there
    int nbOnPlane = 0;
    int nbWires = 0, nbEdges = 0, nbBars = 0, nbStretches = 0, nbMerged = 0, nbDeleted = 0;
    double sag = 0;  // of the tessellation of exact wires
  };

  ZEOQDPolyAdvancedBoxWireGeoExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration,
                                 ZEOTopology& topology);

  Inputs& GetInputs() { return _Inputs; }
  Tuning& GetTuning() { return _Tuning; }
  Results& GetResults() { return _Results; }
  // The value is limited to the range from the resolution to the size of the model. Otherwise the ends of a box could
  // be exchanged.
  void SetInfiniteValue(double value) {
    _InfiniteValue =
        std::max(_Tolerance.ResolutionForLengthTest(), std::min(_Tolerance.ModelSize(), value * _Tolerance.GetScale()));
  }
  double GetLeastDeviation() const { return 1e4 * _Tolerance.ResolutionForLengthTest(); }
  // Returns the deviation that is left after subtracting the sag of the tessellation.
  double GetWorkingDeviation() const {
    return std::max(0.0, _Inputs.deviation.value_or(GetLeastDeviation()) - _Results.sag);
  }
  double GetModelSize() const { return _Tolerance.ModelSize(); }
  // Setters return these for invalid values, with or without a trace line. All runs fail afterwards.
  HRESULT Refuse() {
    _IsSpoiled = true;
    return E_FAIL;
  }
  HRESULT Refuse(const char* setter) {
    Refuse();
    return WriteFailure(setter);
  }
  static HRESULT WriteBoxError(const char* text);

  // Computes the boxes once. Further runs return the same until `Clear`.
  int RunOperator() override;
  void Clear() override {
    _IsRunDone = _HasFailed = false;
    _Results = {};
  }
  // Returns the wires as projected onto the plane perpendicular to the direction, or null without a direction. They are
  // made at the first request.
  ZEOBody* GetProjectedBody(bool isThinned);

  void DescribeRecord(ZEOQDPolyRecord& record) override { _Inputs.DescribeRecord(record); }
  using ZEOQDPolyOperGeoExt::DumpExt;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperGeoExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

 private:
  // A range of signed distances from a plane.
  struct Range {
    double low = HUGE_VAL, high = -HUGE_VAL;  // empty
    double GetMiddle() const { return (low + high) / 2; }
    double GetHalfLength() const { return (high - low) / 2; }
    void Add(double height) {
      low = std::min(low, height);
      high = std::max(high, height);
    }
  };
  // Trace levels, named like their environment variables.
  struct Traces {
    int AR = 0, MC = 0, WO = 0, SI = 0, AO = 0, INFLATE = 0, KWE = 0;
    int correction = 0;  // only traced; `Tuning::level` decides about corrections
    bool HasForBoxes() const { return SI || AO || INFLATE || KWE; }
    bool HasAny() const { return AR || MC || WO || HasForBoxes(); }
  };

  static HRESULT WriteFailure(const char* operation);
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
  ZEOMathPlane _Plane;  // perpendicular to the direction
  std::vector<std::vector<ZEOMathPoint>> _Stretches;
};
