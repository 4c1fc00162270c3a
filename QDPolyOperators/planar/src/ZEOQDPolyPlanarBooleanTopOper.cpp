/*
 * Combines bodies whose faces lie in a common plane. The creating functions check the bodies, the
 * setters fill the options, and RunOperator then looks for the plane and hands everything to the
 * faces engine, whose result it takes over. A plane that already supports one of the bodies is
 * preferred to a new one. The loader creates the operator through the same function as other
 * callers, so the same checks apply to bodies from a stream.
 */
#include "public/ZEOQDPolyPlanarBooleanTopOper.h"

#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPlanarProjectFacesEngine.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"

namespace {

// Returns the plane on which all edges of the face were made, or null if there is none.
ZEOPlane* FindPlaneOfEdges(const ZEOFace& face) {
  ZEOPlane* common = nullptr;
  for (const ZEODomain* loop : face.GetDomains(1)) {
    for (int i = 1; i <= loop->GetNbCells(); ++i) {
      const auto* curve = ZEOKVXCast<ZEOGeoPolyCurveOnPlane>(loop->GetCell(i)->GetGeometry());
      // A single edge with another kind of curve rules out the whole face.
      if (!curve) return nullptr;
      ZEOSurface* planar = nullptr;
      ZEOPlane* plane = nullptr;
      curve->GetSupports(planar, plane);
      // Planes are compared as objects: two edges on equal but separate planes have no common one.
      if (!plane || (common && plane != common)) return nullptr;
      common = plane;
    }
  }
  return common;
}

}  // namespace

// The implementation object: finds the common plane, and leaves the rest to the faces engine.
class ZEOQDPolyPlanarBooleanTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyPlanarBooleanTopExt, "PolyPlanarBoolean")

  ZEOQDPolyPlanarBooleanTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, const ZEOListPtrZEOBody& bodies)
      : ZEOQDPolyOperTopExt(factory, topData), _Bodies(bodies) {}

  struct {
    ZEODynBooleanType type = ZEOBoolUnion;
    // Has an effect only if the type is neither union, intersection nor removal.
    bool isDelta = false;
    bool simplifies = false;
  } options;

  int RunOperator() override;

  void RequireDefinitionOfInputAndOutputObjects() override {
    for (ZEOBody* body : _Bodies) AddInputBody(body, ZEOChangedInput);
  }
  void DescribeRecord(ZEOQDPolyRecord& record) override {
    DescribePolyInputs(record);
    record.Long("_BooleanType", options.type);
    record.Boolean("_DeltaMode", options.isDelta);
    record.Boolean("_SimplifMode", options.simplifies);
  }
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override {
    ZEOQDPolyOperTopExt::DumpOutputExt(out);
    if (GetResult()) out << " ------------------------------------------------------------------------\n";
  }

 private:
  using Engine = ZEOQDPolyPlanarProjectFacesEngine;

  Engine::Operation GetOperation() const;
  static ZEOPlane* FindSupport(const ZEOBody& body);
  HRESULT FindPlane(const ZEOBody& body, const ZEOPlane* support, ZEOMathPlane& plane) const;
  HRESULT FindCommonPlane(ZEOMathPlane& plane, ZEOPlane*& surface);

  const ZEOListPtrZEOBody _Bodies;
};

int ZEOQDPolyPlanarBooleanTopExt::RunOperator() {
  Clear();
  ZEOMathPlane plane;
  ZEOPlane* surface = nullptr;
  if (FindCommonPlane(plane, surface) < 0) return E_FAIL;
  ZEOQDPolyWorkingObjects working;  // removes a new plane unless the result lies on it
  // A surface found at an input isn't added to the working objects, because it isn't ours to
  // remove.
  if (!surface) surface = working.Add(_PolyFactory.CreatePlane(plane));

  Engine engine(_PolyFactory, _Bodies, GetSoftwareConfiguration(), plane, GetOperation(), options.simplifies);
  engine.SetJournal(GetWorkingJournal());
  engine.SetReferenceSurface(surface);
  engine.RecordKVXProgressBar(CreateChildProgressBar(0.0, 100.0));
  const HRESULT result = engine.Run();
  if (engine.HasBeenInterrupted()) Interrupt();
  // The result is fetched even after a failure or an interruption, so that the engine no longer
  // holds it.
  SetResult(engine.TakeResult());
  // Only a union passes S_FALSE on to the caller. For the other operations it counts as success.
  return result == S_FALSE && GetOperation() != Engine::Operation::Union ? S_OK : result;
}

// Removal and intersection take precedence over the delta mode. Any other type gives a delta if
// the mode is on and a union if it is off, so ZEOBoolNone alone means union.
ZEOQDPolyPlanarProjectFacesEngine::Operation ZEOQDPolyPlanarBooleanTopExt::GetOperation() const {
  if (options.type == ZEOBoolRemoval) return Engine::Operation::Removal;
  if (options.type == ZEOBoolIntersection) return Engine::Operation::Intersection;
  return options.type != ZEOBoolUnion && options.isDelta ? Engine::Operation::Delta : Engine::Operation::Union;
}

// Returns the plane that a mesh of the body represents, or on which a face was made, or null if there is none.
ZEOPlane* ZEOQDPolyPlanarBooleanTopExt::FindSupport(const ZEOBody& body) {
  // The first face that yields a plane decides, and for each face the mesh is asked before the
  // edges. Whether the whole body lies on that plane is left to FindPlane.
  for (ZEOCell* cell : body.GetCells(2)) {
    const auto& face = static_cast<const ZEOFace&>(*cell);
    const ZEOGeoPolySurface* mesh = face.GetPolySurface();
    if (ZEOPlane* plane = mesh ? ZEOKVXCast<ZEOPlane>(mesh->GetBaseGeometry()) : nullptr) return plane;
    if (ZEOPlane* plane = FindPlaneOfEdges(face)) return plane;
  }
  return nullptr;
}

HRESULT ZEOQDPolyPlanarBooleanTopExt::FindPlane(const ZEOBody& body, const ZEOPlane* support,
                                                ZEOMathPlane& plane) const {
  // The support is only a candidate. If the body leaves it by more than the large resolution, the
  // plane is computed from the body itself.
  if (support &&
      ZEOQDPolyBasicGeoServices::IsTopologyOnPlane(GetSoftwareConfiguration(), body,
                                                   _Tolerance.LargeResolutionForLengthTest(), support->GetPlane())) {
    plane = support->GetPlane();
    return S_OK;
  }
  // Any dimension but 2 is refused: the body is then not flat within the resolution, or has no
  // extent that determines a plane.
  const int dimension = ZEOQDPolyBasicGeoServices::ComputeMinimalTopoBoxDimension(
      GetSoftwareConfiguration(), body, _Tolerance.ResolutionForLengthTest(), nullptr, nullptr, &plane);
  return dimension == 2 ? S_OK : E_FAIL;
}

// Finds the first surface that belongs to one of the bodies, or else the plane of the first body. All others have to
// lie in it.
HRESULT ZEOQDPolyPlanarBooleanTopExt::FindCommonPlane(ZEOMathPlane& plane, ZEOPlane*& surface) {
  // Reports the faces of the body that doesn't fit.
  const auto refuse = [this](const ZEOBody& body) {
    return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230", body.GetCells(2));
  };
  if (_Bodies.Size() == 0) return E_FAIL;
  surface = FindSupport(*_Bodies[1]);
  // The first body has to be planar even if the plane is later taken from another one.
  if (FindPlane(*_Bodies[1], surface, plane) < 0) return refuse(*_Bodies[1]);
  // Lists count from 1, and body 1 has been searched already. The loop ends at the first surface
  // found.
  for (int body = 2; body <= _Bodies.Size() && !surface; ++body) surface = FindSupport(*_Bodies[body]);
  // The surface may come from a later body and replace the plane of the first, so the check below
  // includes the first body again.
  if (surface) plane = surface->GetPlane();
  constexpr double Rounding = 1e-3;  // in resolutions
  for (const ZEOBody* body : _Bodies) {
    // The quick test is much stricter than the resolution. Bodies that fail it may still pass the
    // comparison of planes below.
    if (ZEOQDPolyBasicGeoServices::IsTopologyOnPlane(GetSoftwareConfiguration(), *body,
                                                     Rounding * _Tolerance.ResolutionForLengthTest(), plane)) {
      continue;  // its own plane needn't be computed
    }
    ZEOMathPlane other;
    if (FindPlane(*body, FindSupport(*body), other) < 0) return refuse(*body);
    // The absolute value lets planes with opposite normals match: a cosine of -1 counts like 1.
    // Parallel planes can still lie apart, which the gap detects.
    const double cosine = std::abs(other.GetNormal() * plane.GetNormal());
    const double gap = std::abs(plane.GetSignedDistance(other.GetOrigin()));
    if (cosine < 1 - _Tolerance.EpsgForRelativeTest() || gap > _Tolerance.ResolutionForLengthTest())
      return refuse(*body);
  }
  return S_OK;
}

void ZEOQDPolyPlanarBooleanTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyPlanarBoolean      ", GetSoftwareConfiguration());
  for (int rank = 1; rank <= _Bodies.Size(); ++rank) {
    out << "  * Input Planar Body [" << rank << "] = " << ZEOQDPolyNameAndTag{_Bodies[rank]} << "\n";
  }
  out << "\n 2D-Boolean operation TYPE = ";
  // Relies on union, intersection and removal having consecutive values in this order, as the
  // names are found by their distance from union.
  if (options.type >= ZEOBoolUnion && options.type <= ZEOBoolRemoval) {
    constexpr const char* Names[] = {" UNION ", " INTERSECTION ", " REMOVAL "};
    out << Names[options.type - ZEOBoolUnion];
  } else if (options.isDelta) {
    // Has to be tested before ZEOBoolNone, because EnableDeltaMode sets that type, too.
    out << " DELTA ";
  } else if (options.type == ZEOBoolNone) {
    out << " NONE ";
  } else {
    out << options.type << " (Unexpected value)";
  }
  out << "\n\n  Simplification Mode = " << ZEOQDPolyTrueFalse(options.simplifies) << "\n\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyPlanarBooleanTopOper)

void ZEOQDPolyPlanarBooleanTopOper::SetBooleanType(ZEODynBooleanType type) { GetExtension().options.type = type; }
// The type is reset because GetOperation would otherwise prefer it to the delta mode. A later call
// of SetBooleanType with union, intersection or removal wins again, although the mode stays on.
void ZEOQDPolyPlanarBooleanTopOper::EnableDeltaMode() {
  GetExtension().options.type = ZEOBoolNone;
  GetExtension().options.isDelta = true;
}
void ZEOQDPolyPlanarBooleanTopOper::EnableSimplificationMode() { GetExtension().options.simplifies = true; }

ZEOQDPolyPlanarBooleanTopOper* ZEOCreatePolyPlanarBooleanTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                 const ZEOListPtrZEOBody& bodies) {
  if (!ZEOQDPolyArePolyhedral(bodies)) return nullptr;
  for (const ZEOBody* body : bodies) {
    // One body that isn't made up of faces alone is enough to get no operator.
    if (!body->IsHomogeneous(2)) return nullptr;
  }
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyPlanarBooleanTopOper>(factory, topData, bodies);
}
ZEOQDPolyPlanarBooleanTopOper* ZEOCreatePolyPlanarBooleanTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                 ZEOBody* first, ZEOBody* second) {
  ZEOListPtrZEOBody bodies{first, second};
  // Either body may be null; the operator then works on the other one alone.
  bodies.RemoveNulls();
  return ZEOCreatePolyPlanarBooleanTopOper(factory, topData, bodies);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyPlanarBoolean(ZEOKVXStream& stream, short level,
                                                                      short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const ZEOListPtrZEOBody bodies = ZEOQDPolyTopLoader::Select<ZEOBody>(loader.GetChangedInputs());
  return loader.Finish(ZEOCreatePolyPlanarBooleanTopOper(loader.GetFactory(), &loader.GetTopData(), bodies));
}
