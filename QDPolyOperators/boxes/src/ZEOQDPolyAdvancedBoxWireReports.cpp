/*
 * Turns the inputs, settings and results of a box operator into records for a replay, into dumps
 * and into trace lines. DescribeRecord fixes the order of the input fields, WriteOutputExt stores
 * the resulting box, and ValidateOutputExt reads such a box back and compares its kind and its
 * number of boxes with the current result. The dumps write to the stream they are given, whereas
 * the traces go to ZEOKVXOutput::GetOut(). Both draw on the shared members _Inputs, _Results,
 * _Tuning, _Traces and _Tolerance and show the state these have at the time of the call.
 */
#include <vector>

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyAdvancedBoxWireGeoExt.h"
#include "ZEOQDPolyBoxRecord.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"
#include "public/ZEOQDPolyAdvancedBoxGeoOper.h"

// Records, dumps and traces of the boxes around wires.

// ---------------------------------------------------------------------------------------------------------------------
// Records

void ZEOQDPolyAdvancedBoxWireGeoExt::Inputs::DescribeRecord(ZEOQDPolyRecord& record) {
  // The order of the calls below is the layout of the record. Moving, adding or dropping a field
  // breaks the match with records that were written before.
  ZEOQDPolyDescribeTopology(record, "ZEOLoadPolyAdvancedBoxWire", topology);
  if (record.Optional("Is_ClientSpecDir", direction)) {
    record.Direction("ClientSpecDir", direction->direction);
    record.Long("TypeDirection", direction->hasLimits);
    // Only 0 and 1 are valid, and this is required before the value selects which fields follow.
    record.Require(direction->hasLimits == 0 || direction->hasLimits == 1);
    if (direction->hasLimits) {
      // The coordinates pass through local variables because the record takes its values by
      // reference. SetCoord then stores whatever the record has put there, which on writing is
      // what the origin held already.
      double place[] = {direction->origin.GetX(), direction->origin.GetY(), direction->origin.GetZ()};
      record.Length("DWL_Origin.GetX()", place[0]);
      record.Length("DWL_Origin.GetY()", place[1]);
      record.Length("DWL_Origin.GetZ()", place[2]);
      direction->origin.SetCoord(place[0], place[1], place[2]);
    } else {
      // These two flags belong to a direction without limits. One with limits has its origin at
      // this place of the record and its distances further down.
      record.Boolean("UpToLOWInfinite", direction->isLowInfinite);
      record.Boolean("UpToHIGInfinite", direction->isHighInfinite);
    }
  }
  // Each optional length takes a flag and, only if it is present, the value itself.
  const auto describe = [&](const char* isGiven, const char* label, std::optional<double>& length) {
    if (record.Optional(isGiven, length)) record.Length(label, *length);
  };
  // The distances are measured along a direction with limits, so without one not even their flags
  // are in the record.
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

// A missing box is passed on as null. The record then holds the kind 0, for which ZEOQDPolyReadBox
// returns null.
void ZEOQDPolyAdvancedBoxWireGeoExt::WriteOutputExt(ZEOKVXStream& stream) {
  ZEOQDPolyWriteBox(stream, GetRecordVersion(), _Results.box.get());
}

// A cloud counts its children, and a box of another kind counts as one. The children are fetched
// only because GetChildren gives their number along with them.
static int CountBoxes(const ZEOMathAdvancedBox& box) {
  if (box.GetType() != ZEOMathOBBCloudType) return 1;
  const ZEOMathOBB* children;
  int count = 0;
  static_cast<const ZEOMathOBBCloud&>(box).GetChildren(children, count);
  return count;
}

// A replay must give the same number of boxes.
unsigned char ZEOQDPolyAdvancedBoxWireGeoExt::ValidateOutputExt(ZEOKVXStream& stream, ZEOKVXOutput& report,
                                                                int version) {
  const std::unique_ptr<ZEOMathAdvancedBox> reference = ZEOQDPolyReadBox(stream, version, report);
  // Without a reference or a current box there is nothing to compare. The result is 0, as for a
  // difference, but WriteFailure is not called and no verdict is added to the report.
  if (!reference || !_Results.box) return 0;
  ZEOUnicodeString text;
  // This also starts the text of the report. For equal kinds the text ends with a line break, so
  // the numbers of boxes follow on a line of their own.
  bool isSame = ZEOQDPolyCompareKinds(*reference, *_Results.box, text);
  if (isSame) {
    // Only the numbers are compared, not the positions or sizes. A cloud of 3 boxes against one of
    // 4 gives "different number of OBBs", while two single boxes give 1 and 1 and are the same.
    const int expected = CountBoxes(*reference), count = CountBoxes(*_Results.box);
    isSame = expected == count;
    text += ZEOUnicodeString::Format("NombreOBB_Ref = %d : NombreOBB_Cur %d\n%s number of OBBs", expected, count,
                                     isSame ? "same" : "different");
  }
  if (!isSame) WriteFailure("Compare_AdvancedBox_Type_NombreOBB");
  report << "ZEOQDPolyAdvancedBoxWireGeoExt" << (isSame ? " : OK\n" : " : ERROR\n") << text << "\n";
  return isSame;
}

// ---------------------------------------------------------------------------------------------------------------------
// Dumps

void ZEOQDPolyAdvancedBoxWireGeoExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpTitle(out, 39, "# ZEOQDPolyAdvancedBoxWireGeoExt::DumpExt");
  out << "\n";
  // The overload with a second argument writes its part first, and the inputs of this operator
  // follow.
  DumpExt(out, 0);
  // Writes the flag as 0 or 1 and adds the value only if there is one, so a missing value can be
  // told from a value of 0.
  const auto dump = [&](const char* name, const std::optional<double>& value) {
    out << "_Is_" << name << "_defined = " << int{value.has_value()} << "\n";
    if (value) out << "_" << name << " = " << *value << "\n";
  };
  // Generic because it serves both the direction and the origin. It needs nothing but GetX, GetY
  // and GetZ.
  const auto dumpPlace = [&](const char* name, const auto& place) {
    out << name << " = X " << place.GetX() << " : Y " << place.GetY() << " : Z " << place.GetZ() << "\n";
  };
  out << "_RefTopology = " << ZEOQDPolyNameAndTag{_Inputs.topology} << "\n"
      << "_Is_ClientSpecDir = " << int{_Inputs.direction.has_value()} << "\n";
  if (const auto& direction = _Inputs.direction) {
    dumpPlace("_ClientSpecDir", direction->direction);
    out << "_TypeDirection = " << direction->hasLimits;
    if (direction->hasLimits) {
      out << " : DirectionType_DWL : SetDirectionWithLimits\n";
      dumpPlace("_DWL_Origin", direction->origin);
      dump("DWL_SignedDistance_Bot", direction->bottom);
      dump("DWL_SignedDistance_Top", direction->top);
    } else {
      out << " : DirectionType_CAN : SetCanonicalDirection\n_UpToLOWInfinite = " << int{direction->isLowInfinite}
          << "\n_UpToHIGInfinite = " << int{direction->isHighInfinite} << "\n";
    }
  }
  // The deviation does not go through the helper above, because its value has another name than
  // its flag and the working deviation is written with it.
  out << "_Is_FixedMaxDeviation_defined = " << int{_Inputs.deviation.has_value()} << "\n";
  if (_Inputs.deviation) {
    out << "_FixedMaxDeviation_Spec = " << *_Inputs.deviation << "\n_FixedMaxDeviation_Work = " << GetWorkingDeviation()
        << "\n";
  }
  dump("InflateValue_Def", _Inputs.inflation);
  dump("InflateValue_Bot", _Inputs.inflationBelow);
  dump("InflateValue_Top", _Inputs.inflationAbove);
}

void ZEOQDPolyAdvancedBoxWireGeoExt::DumpOutputExt(ZEOKVXOutput& out) {
  constexpr const char* Line = "# ---------------------------------------------\n";
  ZEORawColldouble volumes;
  // Without a box the volume stays at -1, and the number of boxes below is -1 as well, which
  // neither could be for a real result.
  double volume = -1;
  if (_Results.box) ZEOQDPolyAdvancedBoxGeoOper::Compute_AdvancedBox_Volume(*_Results.box, volumes, volume);
  out << Line << "# ZEOQDPolyAdvancedBoxWireGeoExt::DumpOutputExt\n"
      << Line << "nombre d'OBBs : " << (_Results.box ? CountBoxes(*_Results.box) : -1) << "\nVolume : " << volume
      << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// Traces

namespace {

// Writes an empty line, and then a line for each value.
void Trace(const char* prefix, const std::vector<std::pair<const char*, double>>& values) {
  // All values arrive as double, so flags appear as 0 or 1. The format %g keeps six significant
  // digits: 0.001 is written as 0.001, but 1234567 as 1.23457e+06.
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  out << "\n";
  for (const auto& [name, value] : values) out.Print("%s%s : %g\n", prefix, name, value);
}

}  // namespace

// Traces the settings in four groups. Each call of Trace puts an empty line before its group, and
// the line break here adds one more at the top.
void ZEOQDPolyAdvancedBoxWireGeoExt::TraceVariables() const {
  constexpr const char* Prefix = "CTOR : ";
  ZEOKVXOutput::GetOut() << "\n";
  Trace(Prefix, {{"_traceAR", _Traces.AR},
                 {"_traceMC", _Traces.MC},
                 {"_traceWO", _Traces.WO},
                 {"_traceSI", _Traces.SI},
                 {"_traceAO", _Traces.AO},
                 {"_traceINFLATE", _Traces.INFLATE},
                 {"_traceKWE", _Traces.KWE}});
  // A deviation that was not given appears as 0, so this line does not tell it from a given 0.
  // DumpExt does.
  Trace(Prefix, {{"_TestABWDeviation", _Inputs.deviation.value_or(0)},
                 {"_nochordal", _Tuning.withoutDeviation},
                 {"_ComputeRecursiveOBB", _Tuning.isCut},
                 {"_ForceOBBdepth", _Tuning.depth},
                 {"_OBB2DFactor", _Tuning.baseFactor},
                 {"_FlatBoxFactor", _Tuning.flatFactor},
                 {"_ApplyEdgeMatching", _Tuning.hasOwnRanges}});
  // Several labels share the model size here, and the divider is the constant 1. TraceSettings
  // differs in that it shows _InfiniteValue, if set, as the scaled infinite value.
  Trace(Prefix, {{"_BoxTolerance", _Tolerance.LargeResolutionForLengthTest()},
                 {"_ModelSize", GetModelSize()},
                 {"InfiniteScaled", GetModelSize()},
                 {"InfiniteScaledDivider", 1},
                 {"_InfiniteMaxScaled", GetModelSize()},
                 {"_InfiniteValueScaled", GetModelSize()}});
  // The last entry is derived from the level: it is 1 for the levels 0 and 1, and 0 from level 2
  // on.
  Trace(Prefix, {{"_Level_correction_KWE", _Tuning.level},
                 {"_Level_code_PRNAV", _Tuning.level},
                 {"_Correct_OBB3D_Def_Points_KWE", _Traces.correction},
                 {"_Recadre_DISTANCE_ModelSize", _Tuning.level < 2}});
}

// Traces what a run works with: the kind of topology and the sag, then the inputs under the longer
// prefix, and finally the tolerances and derived values. The sag comes from _Results, so it has to
// be stored there before this call.
void ZEOQDPolyAdvancedBoxWireGeoExt::TraceSettings() const {
  constexpr const char *Prefix = "AdvancedRun : ", *OfSpec = "AdvancedRun : _Spec_ : ";
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  const bool isPoly = ZEOTopTools::IsAKVXPolyhedralTopology(_Inputs.topology);
  Trace(Prefix, {{"_Is_InputBody_Poly_int", isPoly}, {"_TessSAG", _Results.sag}});

  const std::optional<Direction>& direction = _Inputs.direction;
  // The entries are collected in a vector because some depend on the inputs. Those listed here are
  // always traced, with 0 for a missing deviation or inflation.
  std::vector<std::pair<const char*, double>> given = {
      {"_FixedMaxDeviation_Spec", _Inputs.deviation.value_or(0)},
      {"_FixedMaxDeviation_Work", GetWorkingDeviation()},
      {"_InflateValue_Def", _Inputs.inflation.value_or(0)},
  };
  // Unlike the entries above, a missing value leaves no line at all.
  const auto add = [&](const char* name, const std::optional<double>& value) {
    if (value) given.push_back({name, *value});
  };
  add("_InflateValue_Bot", _Inputs.inflationBelow);
  add("_InflateValue_Top", _Inputs.inflationAbove);
  given.push_back({"_Is_ClientSpecDir", direction.has_value()});
  // The flags for infinite sides have a meaning only for a direction without limits, so they are
  // left out for one with limits.
  if (direction && !direction->hasLimits) {
    given.push_back({"_UpToLOWInfinite", direction->isLowInfinite});
    given.push_back({"_UpToHIGInfinite", direction->isHighInfinite});
  }
  if (direction) {
    add("_DWL_SignedDistance_Bot", direction->bottom);
    add("_DWL_SignedDistance_Top", direction->top);
  }
  Trace(OfSpec, given);
  // These lines hold three numbers each and so cannot go through Trace. They follow the group
  // above without an empty line between them.
  const auto tracePlace = [&](const char* name, const auto& place) {
    out.Print("%s%s : X %10.3f : Y %10.3f : Z %10.3f\n", OfSpec, name, place.GetX(), place.GetY(), place.GetZ());
  };
  if (direction) tracePlace("_ClientSpecDir", direction->direction);
  if (direction && direction->hasLimits) tracePlace("_DWL_Origin", direction->origin);

  Trace(Prefix, {{"_Tolerance.Infinite()", _Tolerance.Infinite()},
                 {"_Tolerance.EpsilonForLengthTest()", _Tolerance.EpsilonForLengthTest()},
                 {"_Tolerance.EpsgForLengthTest()", _Tolerance.EpsgForLengthTest()},
                 {"_Tolerance.LargeEpsgForLengthTest()", _Tolerance.LargeEpsgForLengthTest()},
                 {"_Tolerance.EpsgForRelativeTest()", _Tolerance.EpsgForRelativeTest()},
                 {"_Tolerance.LargeEpsgForRelativeTest()", _Tolerance.LargeEpsgForRelativeTest()},
                 {"_Tolerance.ModelSize()", _Tolerance.ModelSize()},
                 {"_Tolerance.ModelInfinite()", _Tolerance.ModelInfinite()},
                 {"_Tolerance.ResolutionForLengthTest()", _Tolerance.ResolutionForLengthTest()},
                 {"_Tolerance.GetResolution()", _Tolerance.GetResolution()},
                 {"_Tolerance.LargeResolutionForLengthTest()", _Tolerance.LargeResolutionForLengthTest()},
                 {"_Tolerance.GetScale()", _Tolerance.GetScale()}});
  // The infinite value falls back to the model size if none was set, so the last two entries are
  // then equal.
  Trace(Prefix, {{"_BoxTolerance", _Tolerance.LargeResolutionForLengthTest()},
                 {"_ModelSize", GetModelSize()},
                 {"_InfiniteMaxScaled", GetModelSize()},
                 {"_InfiniteValueScaled", _InfiniteValue.value_or(GetModelSize())}});
  Trace(Prefix, {{"_OBB2DFactor", _Tuning.baseFactor}, {"_InflateValue_Final", GetInflation()}});
  Trace(Prefix, {{"_Level_correction_KWE", _Tuning.level}, {"_Recadre_DISTANCE_ModelSize", _Tuning.level < 2}});
}

void ZEOQDPolyAdvancedBoxWireGeoExt::TraceStatistics(int nbBoxes) const {
  const Results& results = _Results;
  // The factors 100.0 and 1.0 make both divisions floating-point ones. For 5 boxes, 40 bars and 4
  // edges, the results are 12.5 percent and 1.25, where integers would give 1 for the edges. The
  // lower bound of 1 avoids a division by zero for a wire without bars.
  const double ofBars = 100.0 * nbBoxes / std::max(results.nbBars, 1), ofEdges = 1.0 * nbBoxes / results.nbEdges;
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  out.Print("AdvancedRun : resultat_Projection = ZEOMathOBB\n\nAdvancedRun : _stat_1_ : _ModelSize : %10.3f\n",
            GetModelSize());
  out.Print(
      "AdvancedRun : _stat_1_ : n_wirToT : %d\nAdvancedRun : _stat_1_ : n_edgToT : %d\n"
      "AdvancedRun : _stat_1_ : n_couToT : %d\nAdvancedRun : _stat_1_ : n_barToT : %d\n",
      results.nbWires, results.nbEdges, results.nbStretches, results.nbBars);
  // This text has no line break at its end, so the next call continues the same line of output.
  out.Print("AdvancedRun : _stat_2_ : _FixedMaxDeviation_Spec : %10.3fAdvancedRun : _stat_2_ : ",
            _Inputs.deviation.value_or(0));
  out.Print(
      "_FixedMaxDeviation_Work : %10.3f : n_OBBTot : %5d : n_OBBTot/n_barToT %% : %4.2f %% : n_OBBTot/n_edgToT : "
      "%4.2f\n",
      GetWorkingDeviation(), nbBoxes, ofBars, ofEdges);
  out.Print("AdvancedRun : MERGED_POINTS : _n_MM_ToT : %d\nAdvancedRun : DELETED_POINTS : _n_DD_ToT : %d\n\n",
            results.nbMerged, results.nbDeleted);
}

// Counts corners, not boxes: a box that lies wholly outside adds all of its corners, and one that
// sticks out adds only those beyond the model.
void ZEOQDPolyAdvancedBoxWireGeoExt::TraceCornersOutside(const std::vector<ZEOMathOBB>& boxes) const {
  const double size = GetModelSize();
  // The model is a cube around the origin that reaches from -size to size on each axis.
  const ZEOMathBox model(-size, size, -size, size, -size, size);
  int count = 0;
  for (const ZEOMathOBB& box : boxes) {
    // The list is new for each box, so corners of an earlier box cannot be counted twice.
    ZEOListValZEOMathPoint corners;
    box.GetCorners(corners);
    // The negated test adds 1 for a corner outside and 0 for one inside, with the resolution as
    // tolerance.
    for (const ZEOMathPoint& corner : corners) count += !model.IsContaining(corner, _Tolerance.GetResolution());
  }
  ZEOKVXOutput::GetOut() << "\n_Check_OBB3D_Out_Points_KWE : n_ListOBB3D_Total : " << static_cast<int>(boxes.size())
                         << " : n_LP3D_KWE " << count << "\n\n";
}
