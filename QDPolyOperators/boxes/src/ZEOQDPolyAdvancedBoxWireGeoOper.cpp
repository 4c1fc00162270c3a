/*
 * Passes the calls of hosts to the extension object, which holds the inputs, the tuning values and
 * the results. Setters check and store values before a run, the run fills the results, and the
 * getters read them or hand them over. A run is computed once, so a setter called later has no
 * effect on the boxes until the extension is cleared. Creation goes through one factory function
 * that accepts only wires, and the stream loader rebuilds an operator by calling that function and
 * the same setters.
 */
#include "public/ZEOQDPolyAdvancedBoxWireGeoOper.h"

#include <algorithm>
#include <cmath>

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyAdvancedBoxWireGeoExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"
#include "public/ZEOQDPolyAdvancedBoxGeoOper.h"

ZEO_POLY_GEO_OPERATOR_SOURCE(ZEOQDPolyAdvancedBoxWireGeoOper)

using Oper = ZEOQDPolyAdvancedBoxWireGeoOper;
using Ext = ZEOQDPolyAdvancedBoxWireGeoExt;

HRESULT Oper::SetFixedMaxDeviation(double deviation) {
  // NaN must be caught here, because std::max would return it: every comparison with NaN is false.
  // Refusing also marks the extension as spoiled, and Clear doesn't lift that mark.
  if (std::isnan(deviation)) return GetExtension().Refuse("SetFixedMaxDeviation");
  // Values that are too small, including zero and negative ones, are raised to the least deviation
  // without an error.
  GetExtension().GetInputs().deviation = std::max(deviation, GetExtension().GetLeastDeviation());
  return S_OK;
}

HRESULT Oper::SetCanonicalDirection(const ZEOMathDirection& axis, unsigned char upToLowInfinite,
                                    unsigned char upToHighInfinite) {
  std::optional<Ext::Direction>& direction = GetExtension().GetInputs().direction;
  // The two direction setters share this field and only the first direction is accepted. A second
  // call spoils the operator, even if it repeats the same direction.
  if (direction) return GetExtension().Refuse();
  // The product of two unit directions is 1 only where they coincide. K passes, for example, but K
  // reversed gives -1 and is turned down. The comparison has no tolerance.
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
  // A null limit is valid and leaves that side without one.
  const auto isSound = [&](const double* limit) {
    return !limit || (std::isfinite(*limit) && *limit <= GetExtension().GetModelSize());
  };
  // The distance to the default point is finite only if each coordinate is, so a single test finds
  // NaN or infinity in any of the three.
  if (direction || !isSound(bottom) || !isSound(top) || !std::isfinite(origin.DistanceTo({}))) {
    return GetExtension().Refuse();
  }
  direction.emplace();
  direction->direction = along;
  // Set even if both limits are null. The loader relies on it to tell which of the two direction
  // setters to call again.
  direction->hasLimits = 1;
  direction->origin = origin;
  // The limits are copied, so the caller's variables needn't outlive this call.
  if (bottom) direction->bottom = *bottom;
  if (top) direction->top = *top;
  return S_OK;
}

HRESULT Oper::SetInflateValues(double value, double* bottom, double* top) {
  Ext::Inputs& inputs = GetExtension().GetInputs();
  bool areSound = true;
  // Checks and stores one value. A null pointer leaves what an earlier call stored, so bottom and
  // top can keep their values while the default changes.
  const auto set = [&](const double* given, std::optional<double>& stored, const char* name) {
    if (!given) return;
    // NaN fails both comparisons and therefore ends in the error branch. Zero is allowed.
    if (*given >= 0 && *given <= GetExtension().GetModelSize()) {
      stored = *given;
    } else {
      Ext::WriteBoxError(name);
      areSound = false;
    }
  };
  set(&value, inputs.inflation, "SetInflateValues_iDefaultInflateValue");
  set(bottom, inputs.inflationBelow, "SetInflateValues_iBottomInflateValue");
  set(top, inputs.inflationAbove, "SetInflateValues_iTopInflateValue");
  // Decided only after all three values were checked, so that each bad one is reported under its
  // own name. Sound values have been stored by then, but the refusal makes later runs fail anyway.
  return areSound ? S_OK : GetExtension().Refuse("SetInflateValues");
}

// Ownership passes to the caller. A second call returns null unless the box has been computed
// again in between.
ZEOMathAdvancedBox* Oper::GetResult() { return GetExtension().GetResults().box.release(); }
void Oper::SetInfiniteValue(double value) { GetExtension().SetInfiniteValue(value); }
// The tuning setters from here on store their values unchecked. These values aren't recorded, so a
// replay doesn't get them back.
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

// Hands over ownership like GetResult, but of a separate box: taking one leaves the other in
// place.
ZEOMathAdvancedBox* Oper::Get_OrientedBodyAdvancedBox() { return GetExtension().GetResults().whole.release(); }
// Until heights have been measured, least is plus infinity and greatest is minus infinity. A least
// value above the greatest thus means that there is no measurement.
void Oper::Get_Measure_OBB3Ds_Height_Along_Direction(double& least, double& greatest) const {
  least = GetExtension().GetResults().leastHeight;
  greatest = GetExtension().GetResults().greatestHeight;
}
ZEOBody* Oper::GetProjBodyInit() { return GetExtension().GetProjectedBody(false); }
ZEOBody* Oper::GetProjBodyOpti() { return GetExtension().GetProjectedBody(true); }

// Rank 0 returns the data of all stretches.
template <class List>
static void GetDefinition(const std::vector<Ext::Definition>& definitions, int rank, List Ext::Definition::*member,
                          List& list) {
  const int count = static_cast<int>(definitions.size());
  // Without definitions or with a rank out of range, the caller's list keeps its old content. It
  // is emptied only once there is something to return.
  if (count == 0 || rank < 0 || rank > count) return;
  list.RemoveAll();
  // Ranks start at 1, the vector at 0. With three definitions, rank 2 runs k from 2 to 2 and reads
  // element 1, while rank 0 runs k from 1 to 3 and joins all the lists in order.
  for (int k = rank ? rank : 1; k <= (rank ? rank : count); ++k) list.Append(definitions[k - 1].*member);
}
void Oper::Get_OBBDefP3D(int rank, ZEOListValZEOMathPoint& corners) const {
  GetDefinition(GetExtension().GetResults().definitions, rank, &Ext::Definition::corners, corners);
}
void Oper::Get_OBBDefBAR(int rank, ZEOListValZEOMathPoint& middles) const {
  GetDefinition(GetExtension().GetResults().definitions, rank, &Ext::Definition::middles, middles);
}
void Oper::Get_OBBDefPOS(int rank, ZEORawCollint& states) const {
  GetDefinition(GetExtension().GetResults().definitions, rank, &Ext::Definition::states, states);
}
// The output runs parallel to Get_ListIdxEdge: the entry at a position belongs to the edge at the
// same position there. An entry of 0 marks an edge that shrinks to a point on the plane. Without a
// direction, or with edge matching off, the list comes back empty.
void Oper::Get_OBB3DEdgeProjAncestor(ZEORawCollint& edgeRanks) const {
  edgeRanks.RemoveAll();
  if (!GetExtension().GetInputs().direction || !GetExtension().GetTuning().hasOwnRanges) return;
  for (const int rank : Get_ListIdxEdge()) edgeRanks.Append(GetExtension().GetResults().ranksOnPlane[rank]);
}

// These three return references into the results, not copies. Clear empties the lists behind them,
// so copy what must be kept longer.
const ZEORawCollint& Oper::Get_ListTagWire() const { return GetExtension().GetResults().wireTags; }
const ZEORawCollint& Oper::Get_ListTagEdge() const { return GetExtension().GetResults().edgeTags; }
const ZEORawCollint& Oper::Get_ListIdxEdge() const { return GetExtension().GetResults().edgeRanks; }
void Oper::Get_NWire_NEdge_NBars(int& nbWires, int& nbEdges, int& nbBars) const {
  const Ext::Results& results = GetExtension().GetResults();
  nbWires = results.nbWires;
  nbEdges = results.nbEdges;
  nbBars = results.nbBars;
}
// The current deviation is what remains after subtracting the tessellation sag, but at least 0.
// With a deviation of 0.1 and a sag of 0.02 it is 0.08. It can therefore lie below the least one,
// and it can change with a run, which may find a sag.
void Oper::Get_Min_Cur_Deviation(double& least, double& current) const {
  least = GetExtension().GetLeastDeviation();
  current = GetExtension().GetWorkingDeviation();
}

unsigned char Oper::IsWireTopology(const ZEOTopology* topology) {
  if (const auto* body = ZEOKVXCast<ZEOBody>(topology)) {
    const auto isWire = [](const ZEODomain* domain) { return ZEOKVXCast<ZEOWire>(domain) != nullptr; };
    // The count is tested first because all_of is true for an empty range, which would let a body
    // without domains pass as wires.
    return body->GetNbDomains() > 0 && std::ranges::all_of(body->GetDomains(), isWire);
  }
  return ZEOKVXCast<ZEOWire>(topology) != nullptr;
}

// This and the next two functions use only their arguments and no state of this operator, so they
// also work on a box that was taken from it earlier.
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
  // Must come before the topology is dereferenced below. Callers have to expect null for a body
  // that contains anything but wires.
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
  // The scaled topology has to replace the one read from the stream before the operator is created
  // on it.
  inputs.topology = loader.GetScaled(inputs.topology);
  Oper* loaded = ZEOCreatePolyAdvancedBoxWireGeoOper(loader.GetFactory(), inputs.topData.GetSoftwareConfiguration(),
                                                     inputs.topology);
  if (!loaded) return nullptr;
  // Turns an optional into the nullable pointer that the setters expect. It points into the local
  // inputs, which is enough because the setters copy the value.
  const auto point = [](std::optional<double>& value) { return value ? &*value : nullptr; };
  if (std::optional<Ext::Direction>& given = inputs.direction) {
    if (given->hasLimits) {
      loaded->SetDirectionWithLimits(given->direction, given->origin, point(given->bottom), point(given->top));
    } else {
      loaded->SetCanonicalDirection(given->direction, given->isLowInfinite, given->isHighInfinite);
    }
  }
  if (inputs.deviation) loaded->SetFixedMaxDeviation(*inputs.deviation);
  if (inputs.inflation || inputs.inflationBelow || inputs.inflationAbove) {
    // The setter needs a default value. Passing 0 for an absent one changes nothing, since the
    // extension also falls back to 0.
    loaded->SetInflateValues(inputs.inflation.value_or(0), point(inputs.inflationBelow), point(inputs.inflationAbove));
  }
  loaded->Set_ShowBox(1);  // a replay is meant to show the boxes
  return loader.Finish(loaded);
}
