/*
 * Offsets wires as seen along a direction and brings the result back onto a support body. Laying
 * the wires on the support first tells whether its normals point with or against the direction.
 * The wires are then offset in a plane perpendicular to the direction, and the planar parallel is
 * projected to the support. When the support is itself that plane, the planar parallel is already
 * the result. The first step also gathers the faces to which the projection is limited, so the
 * steps can't change places.
 */
#include "public/ZEOQDPolyDirectionalParallelTopOper.h"

#include "QDPolyBodyServices/ZEOQDPolyAdvancedToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySideDump.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyDirectionalProjectionTopOper.h"
#include "public/ZEOQDPolyLayDownTopOper.h"
#include "public/ZEOQDPolyPlanarParallelTopOper.h"

// The implementation object. Creates a parallel in the plane perpendicular to the direction, and projects it to the
// support.
class ZEOQDPolyDirectionalParallelTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyDirectionalParallelTopExt, "PolyDirParallel")

  ZEOQDPolyDirectionalParallelTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& wireBody,
                                     ZEOBody& support, const ZEOMathDirection& direction, bool isInSupport)
      : ZEOQDPolyOperTopExt(factory, topData), _WireBody(wireBody), _SupportBody(support), _Direction(direction) {
    options.isInSupport = isInSupport;
    // The support is tested here, not `isInSupport`: a loaded operator is built with the flag off,
    // and DescribeRecord requires this surface if the record turns it on.
    if (!ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(&support)) return;
    SetReferencePlanarSurface(static_cast<ZEOSurface&>(*support.GetCells(2)[1]->GetGeometry()));
  }

  struct Options {
    double offsetValue = 0;
    short parallelSide = ZEOSideRight;
    unsigned char roundedMode = 1;
    unsigned char lyingOnMode = 0;
    unsigned char isInSupport = 0;  // the support is the plane perpendicular to the direction
  };
  Options options;

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override {
    AddInputBody(&_WireBody, ZEOReadInput);
    AddInputBody(&_SupportBody, ZEOReadInput);
  }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  HRESULT FindSupportSide(short& side);
  short GetSideAlong(const ZEOListPtrZEOCell& edges) const;
  void FindSheet(const ZEOBody& laid, short side);
  // Both flags can be set for one face, as on a cylinder seen from the side.
  struct Views {
    bool toSide = false, away = false;
  };
  Views GetViews(const ZEOFace& face, short side) const;
  template <class Create>
  HRESULT MakeParallel(Create create, double progress, ZEOBody*& parallel);
  HRESULT Project(ZEOBody& parallel, const ZEOMathPlane& plane, short side);
  HRESULT RemoveOtherSide(ZEOBody& result, short side);

  ZEOBody& _WireBody;
  ZEOBody& _SupportBody;
  ZEOMathDirection _Direction;
  // The faces on which the wires lie, and those that continue them, seen along the direction.
  ZEOListPtrZEOFace _Sheet;
  bool _HasFacesAroundCorners = false;  // some of these faces also face away
};

int ZEOQDPolyDirectionalParallelTopExt::RunOperator() {
  Clear();
  if (!_WireBody.IsHomogeneous(1)) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  short side = 0;
  if (FindSupportSide(side) < 0) return E_FAIL;
  ZEOBody* parallel = nullptr;
  // `side` is still 0 here, as FindSupportSide stops once it knows that the wires lie on the
  // plane.
  if (options.isInSupport) {
    const auto create = [&](ZEOTopData* topData) {
      return ZEOCreatePolyPlanarParallelTopOper(&_PolyFactory, topData, &_WireBody, &_SupportBody);
    };
    if (MakeParallel(create, 100, parallel) != S_OK) return E_FAIL;
    SetResult(parallel);
    return S_OK;
  }

  // With 0, the support is edge-on to the direction somewhere along the wires or changes sides, so
  // left and right have no common meaning.
  if (side == 0) return Fail("QDPolyInPolyProfileParallel_ERR_9224");
  ZEOMathPoint centre;
  if (_ToolKit.EstimateCenterPointOnTopologicalObject(_WireBody, centre) < 0) return E_FAIL;
  // The plane's normal is turned to the side of the support's normals, so that the parallel side
  // means the same on both. With direction (0, 0, 1) and side -1, it is (0, 0, -1).
  const ZEOMathPlane plane(centre, side * _Direction);
  const auto create = [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarParallelTopOper(&_PolyFactory, topData, &_WireBody, plane);
  };
  // The lay-down has used the progress up to 20, the offset goes to 60, and Project takes the
  // rest.
  if (MakeParallel(create, 60, parallel) != S_OK) return E_FAIL;
  ZEOQDPolyWorkingObjects working;
  working.Add(parallel);
  return Project(*parallel, plane, side);
}

// `side` receives 1 if the normals of the support along the wires point in the direction, -1 if they point against it,
// otherwise 0. Fails if the wires don't lie on the support.
HRESULT ZEOQDPolyDirectionalParallelTopExt::FindSupportSide(short& side) {
  ZEOQDPolySubOperator layDown(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyLayDownTopOper(&_PolyFactory, topData, &_WireBody, &_SupportBody);
  });
  if (layDown) {
    layDown->SetDuplicationMode(1);
    layDown->SetTolerance(_Tolerance.ReachOfWiresOnShells());
  }
  if (RunSubOperator(layDown, 0, 20) < 0) return E_FAIL;
  // A wire that hangs partly over the border of the support can still give a result, so the
  // coverage is checked too.
  if (!layDown.GetResult() || !layDown->IsResultFullyCoveringInitialBody()) {
    return Fail("TopOpInNoIntersection", "ZEOTopologicalOperators");
  }
  if (options.isInSupport) return S_OK;
  const ZEOBody& laid = *layDown.GetResult();
  side = GetSideAlong(laid.GetCells(1));
  // On an infinite plane `_Sheet` stays empty, and Project then doesn't limit the faces.
  if (side != 0 && !_ReferencePlanarSurface) FindSheet(laid, side);
  return S_OK;
}

// Returns a side only if all normals along the edges agree. Products of 0.9 and 0.4 give 1, while
// 0.9 and -0.2 give 0; so does an edge without normals. RunOperator fails on 0, but
// RemoveOtherSide keeps such a wire.
short ZEOQDPolyDirectionalParallelTopExt::GetSideAlong(const ZEOListPtrZEOCell& edges) const {
  short common = 0;
  for (const ZEOCell* edge : edges) {
    ZEOListValZEOMathDirection normals;
    _ToolKit.AverageNormalsOnShellAlongEdgeLyingOn(static_cast<const ZEOEdge&>(*edge), _SupportBody, nullptr, normals);
    if (normals.Size() == 0) return 0;
    for (const ZEOMathDirection& normal : normals) {
      const double along = normal * _Direction;
      // Close to perpendicular, rounding would decide the sign.
      if (std::abs(along) <= _Tolerance.EpsgForRelativeTest()) return 0;
      const short side = along > 0 ? 1 : -1;
      if (common == -side) return 0;
      common = side;
    }
  }
  return common;
}

// Starts with the faces below the wires, and adds the connected ones that face the same side somewhere.
void ZEOQDPolyDirectionalParallelTopExt::FindSheet(const ZEOBody& laid, short side) {
  _Sheet.RemoveAll();
  _HasFacesAroundCorners = false;
  // Neighbouring faces lead back to each other, so each one is examined only once. Otherwise the
  // search wouldn't end.
  ZEOSetOfPtr seen;
  const auto add = [&](ZEOCell* cell) {
    auto* face = ZEOKVXCast<ZEOFace>(cell);
    if (!face || seen.Insert(face) != S_OK) return;
    const auto [toSide, away] = GetViews(*face, side);
    // The search doesn't go on across a face that has no part towards the side. This keeps the
    // underside of a plate out.
    if (!toSide) return;
    _Sheet.Append(face);
    _HasFacesAroundCorners = _HasFacesAroundCorners || away;
  };
  const auto addAround = [&](const ZEOCell& cell) {
    ZEOListPtrZEOCell faces;
    cell.GetBoundedCells(_SupportBody, faces, 2);
    for (ZEOCell* face : faces) add(face);
  };
  for (const ZEOCell* edge : laid.GetCells(1)) {
    ZEOListPtrZEOCell supports;
    ZEOListPtrZEOGeometry geometries;
    edge->GetSupports(supports, geometries);
    // An edge of the laid wire can lie inside a face, or on a smaller cell of the support. Then
    // the faces around that cell are taken.
    for (ZEOCell* support : supports) support->GetDimension() == 2 ? add(support) : addAround(*support);
  }
  // The list grows while it is walked: `add` appends to it, and the size is read again on each
  // pass. So the sheet spreads from neighbour to neighbour until no new face qualifies.
  for (int k = 1; k <= _Sheet.Size(); ++k) {
    for (const ZEOCell* edge : _Sheet[k]->GetCells(1)) addAround(*edge);
  }
}

ZEOQDPolyDirectionalParallelTopExt::Views ZEOQDPolyDirectionalParallelTopExt::GetViews(const ZEOFace& face,
                                                                                       short side) const {
  short orientation = 1;
  face.GetOrientationInBody(_SupportBody, orientation);
  // Turning the direction once replaces turning each mesh normal by the face's orientation. With
  // side 1 and orientation -1, a triangle whose mesh normal points against `_Direction` counts as
  // facing the side.
  const ZEOMathVector direction = side * orientation * _Direction;
  const ZEOPolyMeshView mesh = face.GetPolySurface()->GetMesh()->GetView();
  Views views;
  for (int t = 0; t < mesh.count; ++t) {
    const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(t));
    const ZEOMathVector normal = (mesh.position[b] - mesh.position[a]) ^ (mesh.position[c] - mesh.position[a]);
    // The cross product is as long as twice the triangle's area. Scaling the limit by that length
    // makes the test depend on the tilt alone, and triangles seen edge-on set neither flag.
    const double along = normal * direction, least = _Tolerance.EpsgForRelativeTest() * normal.Norm();
    views.toSide = views.toSide || along > least;
    views.away = views.away || along < -least;
  }
  return views;
}

// Hands the body of the planar offset to the caller. A code other than S_OK is passed on, and
// `parallel` isn't set then.
template <class Create>
HRESULT ZEOQDPolyDirectionalParallelTopExt::MakeParallel(Create create, double progress, ZEOBody*& parallel) {
  ZEOQDPolySubOperator offset(MakeChildTopData(), create);
  if (!offset) return E_FAIL;
  offset->SetOffsetValue(options.offsetValue);
  offset->SetParallelSide(options.parallelSide);
  offset->SetRoundedMode(options.roundedMode);
  // These settings concern the step that makes the final body. Outside this mode that is the
  // projection, and Project passes them on.
  if (options.isInSupport) {
    offset->SetLyingOnMode(options.lyingOnMode);
    if (_PlanarModelingRequest) offset->EnablePlanarModeling();
  }
  if (const HRESULT code = RunSubOperator(offset, 20, progress); code != S_OK) return code;
  InsertJournalOf(offset);
  parallel = offset.TakeResult();
  return S_OK;
}

// Relies on `_Sheet` and `_HasFacesAroundCorners` as FindSupportSide left them.
HRESULT ZEOQDPolyDirectionalParallelTopExt::Project(ZEOBody& parallel, const ZEOMathPlane& plane, short side) {
  ZEOQDPolySubOperator project(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyDirectionalProjectionTopOper(&_PolyFactory, topData, &parallel, &_SupportBody, plane);
  });
  if (!project) return E_FAIL;
  project->SetLyingOnMode(options.lyingOnMode);
  // Without this limit, the projection could also reach faces on the far side of the support. An
  // empty sheet means that none was gathered, and a sheet with all faces would limit nothing.
  if (_Sheet.Size() > 0 && _Sheet.Size() < _SupportBody.GetCells(2).Size()) project->SetCoveredFaces(_Sheet);
  if (_PlanarModelingRequest) project->EnablePlanarModeling();
  const HRESULT code = RunSubOperator(project, 60, 95);
  // S_FALSE is told apart from a failure: the projection ran, but nothing came of it.
  if (code != S_OK) return code == S_FALSE ? Fail("QDPolyInOffsetWithoutResult") : E_FAIL;
  InsertJournalOf(project);
  // The entries of both steps have been inserted by now, but the wires of the planar parallel
  // aren't part of the result.
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) {
    ZEOQDPolyBasicToolKit::DeleteReportingWireCellsFromJournal(parallel, *journal, 0, 0);
  }
  // Each wire costs another lay-down, so this is done only if a face of the sheet looks both ways.
  // Otherwise the sheet has no far side.
  if (_HasFacesAroundCorners && RemoveOtherSide(*project.GetResult(), side) < 0) return E_FAIL;
  SetResult(project.TakeResult());
  return S_OK;
}

// Removes wires that lie on the far side of a face that runs around the support.
HRESULT ZEOQDPolyDirectionalParallelTopExt::RemoveOtherSide(ZEOBody& result, short side) {
  ZEOListPtrZEODomain removed;
  for (ZEODomain* wire : result.GetDomains(1)) {
    const ZEOQDPolyTemporaryBody body(*wire);
    ZEOQDPolySubOperator layDown(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
      return ZEOCreatePolyLayDownTopOper(&_PolyFactory, topData, body.Get(), &_SupportBody);
    });
    if (layDown) layDown->SetDuplicationMode(1);
    if (RunSubOperator(layDown, 95, 100) != S_OK) return E_FAIL;
    // Only a clear contradiction counts: with side 1, a wire that gives -1 is removed, while those
    // with 0 and 1 stay.
    if (GetSideAlong(layDown.GetResult()->GetCells(1)) == -side) removed.Append(wire);
  }
  // If a wire were removed while a temporary body holds it, it would stay in the factory.
  for (ZEODomain* wire : removed) result.RemoveDomain(*wire, 1);
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyDirectionalParallelTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  // Serves reading as well as writing, since a reader fills the variables passed to it. So the
  // names belong to the stored form.
  record.Version("iVersion", 3);
  double x = _Direction.GetX(), y = _Direction.GetY(), z = _Direction.GetZ();
  record.Double("ParallelDirectionX", x);
  record.Double("ParallelDirectionY", y);
  record.Double("ParallelDirectionZ", z);
  // Puts back the components that were copied out above, which matters when they have just been
  // read.
  _Direction = ZEOMathDirection(ZEOMathVector(x, y, z));
  record.Length("OffsetValue", options.offsetValue);
  record.Short("ParallelSide", options.parallelSide);
  record.Boolean("RoundedMode", options.roundedMode);
  record.Boolean("LyingOnMode", options.lyingOnMode, 2);
  record.Boolean("_PlanarParallelMode", options.isInSupport, 3);
  record.Require(!options.isInSupport || _ReferencePlanarSurface);
  record.Switch("_PlanarModelingRequest", _PlanarModelingRequest, 3);
}

// Writes inputs and settings as text, after those of the base class. The direction is marked as
// implicit if the plane's normal supplied it.
void ZEOQDPolyDirectionalParallelTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 36, "#     ZEOQDPolyDirectionalParallel      ", GetSoftwareConfiguration());
  out << "  * Wire Body  = " << ZEOQDPolyNameAndTag{&_WireBody}
      << "\n  * Support Body = " << ZEOQDPolyNameAndTag{&_SupportBody} << "\n  Parallel Direction = " << _Direction
      << (options.isInSupport ? " = IMPLICIT Direction normal to the input infinite planar Body !\n" : "\n")
      << "  Offset Value   = " << kvxsetw(6) << options.offsetValue << "\n  Parallel Side  = ";
  ZEOQDPolyDumpSide(out, options.parallelSide);
  out << "\n  Parallel Mode  =  " << (options.roundedMode ? " ROUNDED \n" : " SHARP \n");
  DumpPlanarModeling(out);
  out << "  LyingOnMode Mode = " << (options.lyingOnMode ? " TRUE \n" : " FALSE \n");
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyDirectionalParallelTopOper)

using Oper = ZEOQDPolyDirectionalParallelTopOper;

// The setters store values as given. RunOperator reads them when it runs, so they must be set
// before.
void Oper::SetOffsetValue(double value) { GetExtension().options.offsetValue = value; }
void Oper::SetParallelSide(short side) { GetExtension().options.parallelSide = side; }
void Oper::SetRoundedMode(unsigned char on) { GetExtension().options.roundedMode = on; }
void Oper::SetLyingOnMode(unsigned char on) { GetExtension().options.lyingOnMode = on; }
void Oper::EnablePlanarModeling() { GetExtension().EnablePlanarModeling(); }

// Returns null if the wires aren't polyhedral or the support isn't an infinite plane. No
// projection follows for an operator made here.
Oper* ZEOCreatePolyDirectionalParallelTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody,
                                              ZEOBody* infinitePlanarBody) {
  ZEOMathPlane plane;
  int orientation = 1;
  if (!ZEOQDPolyArePolyhedral(wireBody)) return nullptr;
  if (!ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(infinitePlanarBody, &plane, &orientation)) return nullptr;
  // The orientation turns the plane's normal to that of the body: (0, 0, 1) with orientation -1
  // gives (0, 0, -1).
  const ZEOMathDirection direction(orientation * plane.GetNormal());
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *wireBody, *infinitePlanarBody, direction, true);
}

// An infinite plane is accepted here too, but handled like other supports: the parallel is
// projected to it, and the direction needn't be its normal.
Oper* ZEOCreatePolyDirectionalParallelTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wireBody,
                                              ZEOBody* support, const ZEOMathDirection& direction) {
  if (!ZEOQDPolyArePolyhedral(wireBody)) return nullptr;
  if (!ZEOQDPolyArePolyhedral(support) && !ZEOQDPolyBasicToolKit::IsInfinitePlanarSurface(support)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *wireBody, *support, direction, false);
}

// The direction passed here is replaced when DescribeRecord reads the record, and so is the
// in-plane flag, which this overload turns off. Inputs 1 and 2 are the wires and the support, in
// the order in which the extension adds them.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyDirParallel(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  return loader.Finish(ZEOCreatePolyDirectionalParallelTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                               loader.GetReadInput<ZEOBody>(1),
                                                               loader.GetReadInput<ZEOBody>(2), ZEOMathDirection()));
}
