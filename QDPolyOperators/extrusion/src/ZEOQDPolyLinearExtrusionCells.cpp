// Makes the cells of the linear extrusion.

#include <algorithm>
#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactRecognition.h"
#include "ZEOQDPolyLinearExtrusionTopExt.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOTopologicalObjects/ZEOCloneManager.h"
#include "framework/ZEOQDPolyDump.h"

using Ext = ZEOQDPolyLinearExtrusionTopExt;

// The mesh of a side face, with two triangles for each bar of the edge's polyline. Its normal is the cross product of
// two directions: that of the edge in its domain, and that from copy 0 to copy 1.
struct Ext::SideMesh {
  bool isReversed;  // the curve runs against the edge in its domain
  ZEORef<ZEOPolyCompactMeshConst> mesh;
  std::array<ZEORef<ZEOPolySurfaceVertexLine>, 2> rows;   // along the curve, in copy 0 and copy 1
  std::array<ZEORef<ZEOPolySurfaceVertexLine>, 2> sides;  // up at the first and at the last vertex in the domain
  std::array<ZEOMathVector, 2> leaving;                   // directions of the edge away from these vertices
  ZEOMathPoint start;                                     // of the curve
  ZEOMathDirection normal;                                // at this point
};

// Index 0 is the copy moved by _TranslationVectors[0], index 1 the one moved by
// _TranslationVectors[1]. The copy operators have to have run before. An entry can be null, which
// the callers that build edges and faces check.
template <class T>
std::array<T*, 2> Ext::GetImages(const T& cell) const {
  return {ZEOKVXCast<T>(_CopyOperators[0]->ReadImage(&cell)), ZEOKVXCast<T>(_CopyOperators[1]->ReadImage(&cell))};
}

// ---------------------------------------------------------------------------------------------------------------------
// Domains

ZEOBody* Ext::ComputeExtrusion(ZEOBody& body) {
  const ZEOQDPolyTraceBlock block("%s", "ZEOQDPolyLinearExtrusionTopExt::ComputeExtrusion");
  if (BuildTranslatedCopies(body) < 0) return nullptr;
  ZEOBody* result = _Made.Add(_PolyFactory.CreateBody());
  HRESULT status = S_OK;
  for (ZEODomain* domain : body.GetDomains()) {
    QDPOLYTRA("Extrusion of %s(T%u)\n", domain->GetTypeName(), domain->GetTag());
    // The shared plane belongs to one domain, so it is reset before the next one.
    _ZEOPlaneDirAndTopo = nullptr;
    // A domain that is neither of dimension 0 nor a wire or a shell keeps this failure. The loop
    // goes on after a failed domain, so that anomalies of the others are recorded too, but the
    // result is then null.
    HRESULT code = E_FAIL;
    if (domain->GetDimension() == 0) code = ExtrudeVertexDomain(*domain, *result);
    if (auto* wire = ZEOKVXCast<ZEOWire>(domain)) code = ExtrudeWire(*wire, *result);
    if (auto* shell = ZEOKVXCast<ZEOShell>(domain)) code = ExtrudeShell(*shell, *result);
    if (code < 0) status = E_FAIL;
  }
  return status >= 0 ? result : nullptr;
}

// Copies the whole body twice, once for each end of the extrusion. The copy operators stay in
// _CopyOperators because GetImages later asks them for the images of single cells. A zero vector
// needs no transformation, so the body is cloned for it.
HRESULT Ext::BuildTranslatedCopies(ZEOBody& body) {
  for (int k = 0; k < 2; ++k) {
    auto& copier = _CopyOperators[k];
    if (_TranslationVectors[k].SquareNorm() > 0) {
      copier =
          std::make_unique<ZEOTransfoManager>(_TranslationVectors[k], &_PolyFactory, 10, GetSoftwareConfiguration());
    } else {
      copier = std::make_unique<ZEOCloneManager>(&_PolyFactory, 1, GetSoftwareConfiguration());
    }
    copier->Add(&body);
    if (copier->Run() != 0 || !_Made.Add(copier->ReadImage(&body))) return E_FAIL;
  }
  return S_OK;
}

// Each vertex becomes a wire of its own that consists of its connecting edge.
HRESULT Ext::ExtrudeVertexDomain(const ZEODomain& domain, ZEOBody& result) {
  for (ZEOVertex* vertex : domain.GetOrientedCells<ZEOVertex>()) {
    const int position = GetVtxInfo(vertex);
    if (position < 0) return E_FAIL;
    ZEOWire* wire = _PolyFactory.CreateWire();
    wire->AddCell(*_VtxInfos[position].connectingEdge, _OffsetOrientation);
    result.AddDomain(*wire);
  }
  return S_OK;
}

HRESULT Ext::ExtrudeWire(ZEOWire& wire, ZEOBody& result) {
  _IsCoplanarDomain = _IsCoplanarBody || CheckCoplanarDirAndTopo(wire);
  // Extruded within its own plane, a closed wire would sweep over the same area twice. An open one
  // is accepted here, and its overlaps are left to IsResultSelfIntersecting.
  if (_IsCoplanarDomain && wire.IsClosed()) {
    QDPOLYTRA("E_FAIL : Closed coplanar wire\n");
    AddAnomaly(ZEOQDPolyAnomaly::CoplanarWire, &wire);
    return E_FAIL;
  }
  ZEOShell* shell = _PolyFactory.CreateShell();
  result.AddDomain(*shell);
  HRESULT status = S_OK;
  for (const auto& [edge, orientation] : wire.GetOrientedCells<ZEOEdge>()) {
    ZEOFace* face = ExtrudeOrientedEdge(*edge, orientation, false);
    if (face) shell->AddCell(*face, _OffsetOrientation);
    // The remaining edges are still extruded after a failure, which lets CheckBars record an
    // anomaly for each edge it refuses.
    if (!face) status = E_FAIL;
  }
  return status;
}

HRESULT Ext::ExtrudeShell(ZEOShell& shell, ZEOBody& result) {
  _IsCoplanarDomain = _IsCoplanarBody || CheckCoplanarDirAndTopo(shell);
  // A shell that contains the direction in its plane would make a volume without thickness. A
  // closed shell is refused further down, as it has no border from which side faces could rise.
  if (_IsCoplanarDomain) {
    QDPOLYTRA("E_FAIL : Coplanar shell\n");
    AddAnomaly(ZEOQDPolyAnomaly::ParallelToDirection, &shell);
    return E_FAIL;
  }
  if (shell.IsClosed()) {
    QDPOLYTRA("E_FAIL : Closed shell\n");
    AddAnomaly(ZEOQDPolyAnomaly::NotExtrudable, &shell);
    return E_FAIL;
  }
  ZEOListPtrZEOCell edges, faces;
  ZEORawCollint orientations;
  if (ZEOQDPolyDomainTools::GetBoundingCells(shell, edges, faces, orientations) < 0 || edges.Size() == 0) return E_FAIL;

  ZEOShell* skin = _PolyFactory.CreateShell();
  ZEOVolume* volume = _PolyFactory.CreateVolume();
  volume->AddDomain(*skin, ZEOLocationOuter);
  ZEOLump* lump = _PolyFactory.CreateLump();
  lump->AddCell(*volume, 1);
  result.AddDomain(*lump);
  // The value 2 stands for undecided. AddTranslatedFacesInVolumicShell replaces it with 1 or -1,
  // and the side faces need that value, so the copies have to be added first.
  short orientation = 2;
  HRESULT status = AddTranslatedFacesInVolumicShell(shell, *skin, orientation);
  for (int k = 1; k <= edges.Size(); ++k) {
    // The border edges are extruded in the direction they have along the shell, reduced to 1 or
    // -1. For a square that faces up along z, the edge along x gives a side normal x ^ z = -y,
    // which points outwards. The orientation is -1 in this case and turns it inwards, like the
    // copies.
    ZEOFace* face = ExtrudeOrientedEdge(static_cast<ZEOEdge&>(*edges[k]), orientations[k] > 0 ? 1 : -1, true);
    if (face) skin->AddCell(*face, orientation);
    if (!face) status = E_FAIL;
  }
  // Even if every face was made, the skin has to be closed to bound a volume.
  return status >= 0 && skin->IsClosed() ? S_OK : E_FAIL;
}

// Both copies bound the volume. The one in front of which the volume lies has the orientation of the shell, the other
// one is reversed. `orientation` is that of the side faces. Fails unless all faces point to the same side.
HRESULT Ext::AddTranslatedFacesInVolumicShell(const ZEOShell& shell, ZEOShell& volumicShell, short& orientation) {
  const ZEOQDPolyTraceBlock block("%s", "ZEOQDPolyLinearExtrusionTopExt::AddTranslatedFacesInVolumicShell");
  const double epsilon = _Tolerance.LargeEpsgForRelativeTest();
  orientation = 2;
  HRESULT status = S_OK;
  for (const auto& [face, inShell] : shell.GetOrientedCells<ZEOFace>()) {
    QDPOLYTRA("curFace %s(T%u)\n", face->GetTypeName(), face->GetTag());
    const std::array<ZEOFace*, 2> images = GetImages(*face);
    ZEOMathPoint inside;
    ZEOMathDirection normal;
    if (_EvalToolKit.EvalPointAndNormalInFace(*face, inside, normal) < 0 || !images[0] || !images[1]) {
      QDPOLYTRA("E_FAIL 1 : EvalNormal Error\n");
      status = E_FAIL;
      continue;
    }
    const double product = normal * _BottomToTopVector * inShell;
    QDPOLYTRA("ScalarProductShlVsBottomToTop = %f (OriFaceVsShell %d)\n", product, inShell);
    // If the shell faces the way from copy 0 to copy 1, the product is positive and -1 is wanted.
    // Copy 0 then keeps its orientation and copy 1 is reversed, so both face into the volume.
    // Within epsilon of 0 the face is parallel to the direction and gives 2, which is an error.
    const short wanted = product > epsilon ? -1 : product < -epsilon ? 1 : 2;
    // The first face with a clear side decides for the whole shell. Later faces have to agree with
    // it, otherwise the shell would fold back over itself along the direction.
    if (orientation == 2 && wanted != 2) {
      orientation = wanted;
      QDPOLYTRA("set oOriShellVsTop = %s\n", wanted == 1 ? "ZEOOrientationPositive" : "ZEOOrientationNegative");
    }
    if (wanted == 2 || wanted != orientation) {
      QDPOLYTRA(wanted == 2    ? "E_FAIL 4 : Face normal is perpendicular to extrusion direction\n"
                : wanted == -1 ? "E_FAIL 2 : expected ZEOOrientationNegative\n"
                               : "E_FAIL 3 : expected ZEOOrientationPositive\n");
      AddAnomaly(ZEOQDPolyAnomaly::ParallelToDirection, face);
      status = E_FAIL;
      continue;
    }
    volumicShell.AddCell(*images[orientation == 1 ? 1 : 0], inShell);
    volumicShell.AddCell(*images[orientation == 1 ? 0 : 1], static_cast<short>(-inShell));
    _FaceInfos.push_back({face, images});
    // Cells of domains that lie inside a face get no side face. They are only recorded together
    // with their images.
    for (const auto& [domain, location] : face->GetLocatedDomains()) {
      if (location != ZEOLocationInside) continue;
      for (const auto& [cell, inDomain] : domain->GetOrientedCells()) _InnerInfos.push_back({cell, GetImages(*cell)});
    }
  }
  return status;
}

// ---------------------------------------------------------------------------------------------------------------------
// Connecting edges

int Ext::GetVtxInfo(ZEOVertex* vertex) {
  if (!vertex) return -1;
  // The map holds the position plus one, so that 0 can mean that the vertex is unknown. The first
  // vertex has position 0 and is stored as 1. Reusing the entry makes neighbouring side faces
  // share one connecting edge.
  if (const int known = _VtxInfoOf.Get(vertex)) return known - 1;
  const std::array<ZEOVertex*, 2> images = GetImages(*vertex);
  ZEOEdge* edge = BuildConnectingEdge(images);
  if (!edge) return -1;
  QDPOLYTRA("AddVtxInfo\n");
  _VtxInfos.push_back({vertex, images, edge});
  _VtxInfoOf.Insert(vertex, static_cast<int>(_VtxInfos.size()));
  return static_cast<int>(_VtxInfos.size()) - 1;
}

// Makes a straight edge from copy 0 to copy 1 of a vertex, so every connecting edge points up. The
// loops of the side faces rely on that. The point list counts from 1, the images from 0.
ZEOEdge* Ext::BuildConnectingEdge(const std::array<ZEOVertex*, 2>& images) {
  ZEOListValZEOMathPoint points;
  points.SetSize(2);
  for (int k = 0; k < 2; ++k) {
    if (!images[k] || images[k]->GetPoint(points[k + 1]) < 0) return nullptr;
  }
  const ZEORef line(ZEOPolyCreatePolyLine(points));
  return _Made.Add(_ToolKit.CreateEdge(*images[0], *images[1], *_PolyFactory.CreateCurve(*line), 1));
}

// ---------------------------------------------------------------------------------------------------------------------
// Side faces

ZEOFace* Ext::ExtrudeOrientedEdge(ZEOEdge& edge, short orientation, bool isBorder) {
  const ZEOQDPolyTraceBlock block("%s", "ZEOQDPolyLinearExtrusionTopExt::ExtrudeOrientedEdge");
  const std::array<ZEOEdge*, 2> images = GetImages(edge);
  // The ends are in the order of the domain: ends[0] is where the oriented edge starts. They are
  // kept as positions, not as references, because GetVtxInfo may append to _VtxInfos in between.
  const int ends[] = {GetVtxInfo(orientation == 1 ? edge.GetStartVertex() : edge.GetEndVertex()),
                      GetVtxInfo(orientation == 1 ? edge.GetEndVertex() : edge.GetStartVertex())};
  short onCurve = 1;
  const ZEOGeoPolyCurve* curve = edge.GetPolyCurve(&onCurve);
  if (!images[0] || !images[1] || ends[0] < 0 || ends[1] < 0 || !curve) return nullptr;
  SideMesh side;
  // Both orientations are relative to the edge. If the curve and the domain both run against it,
  // they agree with each other, and nothing is reversed.
  side.isReversed = onCurve != orientation;
  if (FillSideMesh(edge, *curve, side) < 0) return nullptr;

  short onSurface = 0;
  // A single bar, or an edge in one plane with the direction, gives a plane. Otherwise a cylinder
  // is tried, and if there is none, the surface has just the mesh. `onSurface` stays 0 except for
  // a cylinder whose normal could be compared.
  const bool isPlanar = _IsCoplanarDomain || curve->GetNbPoints() == 2 || CheckCoplanarDirAndTopo(edge);
  ZEOSurface* reference = isPlanar ? GetPlaneOfSide(side) : CreateCylinderOfSide(edge, side, onSurface);
  ZEOGeoPolySurface* surface = _PolyFactory.CreateSurface(*side.mesh, reference, onSurface);
  ZEOFace* face = _Made.Add(_PolyFactory.CreateFace());
  face->SetGeometry(surface);
  ZEOLoop* loop = _PolyFactory.CreateLoop();
  const auto addEdge = [&](ZEOEdge& border, int inLoop, ZEOPolySurfaceVertexLine& line) {
    face->AddEdge(border, static_cast<short>(inLoop), *loop, _PolyFactory.CreateCurveOnSurface(line, *surface));
  };
  // The loop runs along copy 0, up at the last vertex, back along copy 1 and down at the first
  // vertex. The signs follow from this, since both connecting edges point up. Seen against the
  // normal of the mesh, it turns to the left.
  addEdge(*images[0], orientation, *side.rows[0]);
  addEdge(*_VtxInfos[ends[1]].connectingEdge, 1, *side.sides[1]);
  addEdge(*images[1], -orientation, *side.rows[1]);
  addEdge(*_VtxInfos[ends[0]].connectingEdge, -1, *side.sides[0]);
  face->AddDomain(*loop, ZEOLocationOuter);

  // Both vertices record the face for HasOverlappingSides. A closed edge has the same vertex at
  // both ends, which then gets two entries for this face and counts two edges.
  for (int k = 0; k < 2; ++k) {
    ++_VtxInfos[ends[k]].nbEdges;
    _VtxInfos[ends[k]].sides.push_back({face, ZEOMathDirection(side.leaving[k])});
  }
  _EdgeInfos.push_back({isBorder, &edge, images, face});
  return face;
}

// Returns a normal of the face that a bar makes.
ZEOMathVector Ext::GetWayAcross(const ZEOListValZEOMathPoint& points, int bar, const SideMesh& side) const {
  // The product binds more tightly than ^, so the direction of the bar is scaled before the cross
  // product. For a unit direction of extrusion, the length of the result is the sine of the angle
  // between the two.
  const double sense = side.isReversed ? -1 : 1;
  return sense * ZEOMathDirection(points[bar + 1] - points[bar]) ^ _BottomToTopVector;
}

// Fails if a bar has no width perpendicular to the direction, or turns back over the previous one.
HRESULT Ext::CheckBars(ZEOEdge& edge, const ZEOListValZEOMathPoint& points, const SideMesh& side) {
  const double height = _WorkingOffsets[1] - _WorkingOffsets[0];
  const double epsilon = _Tolerance.EpsgForRelativeTest(), minWidth = _Tolerance.LargeEpsgForLengthTest();
  const double squareHeight = height * height, squareMinWidth = minWidth * minWidth;
  // The first bar is compared with itself, so it can't count as a cusp.
  ZEOMathVector before = GetWayAcross(points, 1, side);
  for (int bar = 1; bar < points.Size(); ++bar) {
    const ZEOMathVector across = GetWayAcross(points, bar, side);
    const double turn = ZEOMathDirection(before) * ZEOMathDirection(across), square = across.SquareNorm();
    // Opposite normals have a product near -1, which means that the curve turns back by half a
    // turn as seen along the direction.
    const bool isCusp = turn <= epsilon - 1, isParallel = square <= epsilon;
    // The sine times the height is the width of the strip across the bar. With a height of 10 and
    // an angle of 30 degrees, the squares give 0.25 * 100 = 25, which is a width of 5.
    const bool isNarrow = square * squareHeight <= squareMinWidth;
    if (isCusp) QDPOLYTRA("E_FAIL polyprodscal = normedN1 * normedN2 = %f\n", turn);
    if (isParallel) {
      QDPOLYTRA("E_FAIL tangent and direction are colinear : discreteNormal[0].SquareNorm <= epsgfrt :: %f <= %f\n",
                square, epsilon);
    }
    if (isNarrow) QDPOLYTRA("E_FAIL width2 <= lepsgflt2 :: %f <= %f\n", square * squareHeight, squareMinWidth);
    if (isCusp || isParallel || isNarrow) {
      AddAnomaly(ZEOQDPolyAnomaly::ParallelToDirection, &edge);
      return E_FAIL;
    }
    before = across;
  }
  return S_OK;
}

HRESULT Ext::FillSideMesh(ZEOEdge& edge, const ZEOGeoPolyCurve& curve, SideMesh& side) {
  ZEOListValZEOMathPoint points;
  ZEOListValZEOCrvParam params;
  const int count = curve.GetPoints(&points, &params);
  // The bars are checked before anything is built, because the normals below are derived from the
  // same cross products and need a usable length.
  if (count < 2 || CheckBars(edge, points, side) < 0) return E_FAIL;

  side.start = points[1];
  side.normal = ZEOMathDirection(GetWayAcross(points, 1, side));
  side.mesh.Reset(ZEOPolyCompactMeshConst::New());
  // Every point gives a vertex in both copies, and every bar two triangles. Three points make 6
  // vertices and 4 triangles.
  side.mesh->Initialize(1, 2 * count, 2 * count - 2, 1, 0);
  for (int k = 0; k < 2; ++k) {
    side.rows[k].Reset(ZEOPolySurfaceVertexLine::New(side.mesh.Get()));
    side.sides[k].Reset(ZEOPolySurfaceVertexLine::New(side.mesh.Get()));
  }
  for (int rank = 1; rank <= count; ++rank) {
    const int bottom = side.mesh->AddVertex(points[rank] + _TranslationVectors[0]);
    const int top = side.mesh->AddVertex(points[rank] + _TranslationVectors[1]);
    ZEOMathVector derivative;
    curve.EvalFirstDerivative(params[rank], derivative);
    ZEOMathVector normal = (side.isReversed ? -1.0 : 1.0) * derivative ^ _BottomToTopVector;
    // At a cusp of a space curve, the mean of both bars may be parallel to the direction. A tangent that is stored with
    // the curve may point away from a short bar at its end.
    const ZEOMathVector across = GetWayAcross(points, std::min(rank, count - 1), side);
    // The normal of the bar replaces one that is too short or points to the other side. The last
    // point has no bar after it, so it uses the one before: with three points, rank 3 takes bar 2.
    if (normal.SquareNorm() <= _Tolerance.EpsgForRelativeTest() || normal * across <= 0) normal = across;
    if (!_Options.plane) normal = ZEOMathDirection(normal);
    for (const int vertex : {bottom, top}) side.mesh->SetVertexNormal(vertex, normal);
    side.rows[0]->Append(bottom);
    side.rows[1]->Append(top);
    if (rank == 1) continue;
    // Vertices are added bottom and top in turn, so `bottom - 2` and `top - 2` belong to the
    // previous point. The corners are ordered so that the triangles face the same way as
    // GetWayAcross. For a reversed curve this needs the opposite order.
    if (side.isReversed) {
      side.mesh->AddTriangle(bottom, bottom - 2, top);
      side.mesh->AddTriangle(top - 2, top, bottom - 2);
    } else {
      side.mesh->AddTriangle(bottom - 2, bottom, top);
      side.mesh->AddTriangle(top, top - 2, bottom - 2);
    }
  }
  side.mesh->Finalize();
  for (const bool isEnd : {false, true}) {
    // Index 0 is the first vertex in the domain, not on the curve. If the curve is reversed, its
    // start gets index 1 and its end index 0.
    const int end = isEnd ? count : 1, k = isEnd != side.isReversed ? 1 : 0;
    for (const auto& row : side.rows) side.sides[k]->Append(row->GetVertexId(end));
    const ZEOMathVector away = isEnd ? points[count - 1] - points[count] : points[2] - points[1];
    // Removes the part along the direction, so that edges can be compared as seen along it. With
    // the direction z, a bar that leaves by (3, 0, 4) is left with (3, 0, 0).
    side.leaving[k] = away - (away * _BottomToTopVector) * _BottomToTopVector;
  }
  return S_OK;
}

// The side faces of a domain that lies in one plane with the direction share this surface, unless they face the other
// side.
ZEOSurface* Ext::GetPlaneOfSide(const SideMesh& side) {
  // In such a domain the normals are either equal or opposite, so anything but a product near -1
  // can share the plane. After a change of side the new plane replaces the shared one: sides that
  // face +, +, -, + get three planes.
  if (_IsCoplanarDomain && _ZEOPlaneDirAndTopo) {
    const double product = side.normal * _ZEOPlaneDirAndTopo->GetPlane().GetNormal();
    QDPOLYTRA(" => Checking normals : planeNormal * MainNormal = %f\n", product);
    if (product > _Tolerance.EpsgForRelativeTest() - 1) return _ZEOPlaneDirAndTopo;
    QDPOLYTRA("Reorienting plane\n");
  }
  QDPOLYTRA(" => Creating planes\n");
  ZEOPlane* plane = _Made.Add(_PolyFactory.CreatePlane(ZEOMathPlane(side.start, side.normal)));
  if (_IsCoplanarDomain) _ZEOPlaneDirAndTopo = plane;
  return plane;
}

// Returns null unless the edge represents an arc perpendicular to the direction.
ZEOSurface* Ext::CreateCylinderOfSide(ZEOEdge& edge, const SideMesh& side, short& orientation) {
  const ZEORef recognition(ZEOPQDCreateEdgeToCanonic(&_PolyFactory, GetSoftwareConfiguration(), &edge, 1));
  recognition->AskForCircle();
  ZEOMathPlane plane;
  double radius = 0, startAngle = 0, endAngle = 0;
  const bool isCircular = recognition->Run() == 0 && recognition->GetCircle(plane, radius, startAngle, endAngle);
  QDPOLYTRA("%s IsEdgeCircular %s\n", "ZEOQDPolyLinearExtrusionTopExt::ExtrudeOrientedEdge",
            ZEOQDPolyTrueFalse(isCircular));
  // The arc is perpendicular to the direction if the normal of its plane is parallel to it, either
  // way round. Other arcs would not sweep a circular cylinder.
  const double epsilon = _Tolerance.EpsgForRelativeTest(), sense = plane.GetNormal() * _Options.direction;
  if (!isCircular || std::fabs(sense) < 1 - epsilon) return nullptr;

  QDPOLYTRA("Perpendicular circle extrusion detected, --must-- --create-- --cylinder--\n");
  ZEOMathAxis axis;
  axis.Set(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(), plane.GetNormal());
  // Heights are measured along the normal of the arc's plane.
  const double turn = sense > 0 ? 1 : -1;
  // If the normal points against the direction, the heights change sign and order: offsets of 0
  // and 10 become -10 and 0. The braces matter, as this form of std::minmax returns values, while
  // the one with two arguments would return references to temporaries.
  const auto [low, high] = std::minmax({turn * _WorkingOffsets[0], turn * _WorkingOffsets[1]});
  ZEOSurface* cylinder = _Made.Add(_PolyFactory.CreateCylinder(axis, radius, low, high, startAngle, endAngle));
  ZEOSurLimits limits;
  ZEOSurParam foot;
  ZEOMathDirection normal;
  // If the normal can't be evaluated, the cylinder is still used, and `orientation` keeps the
  // value of the caller.
  if (!cylinder || cylinder->GetLimits(limits) < 0 || cylinder->ProjectPoint(side.start, limits, foot) < 0 ||
      cylinder->EvalNormal(foot, normal) < 0) {
    return cylinder;
  }
  orientation = normal * side.normal > 0 ? 1 : -1;
  QDPOLYTRA("mesh_normal_vs_surf_normal %f => RelativeOrientationSurfVsMesh %d\n", normal * side.normal, orientation);
  return cylinder;
}

// ---------------------------------------------------------------------------------------------------------------------
// Tests

bool Ext::CheckCoplanarDirAndTopo(const ZEOTopology& topology) {
  const ZEOQDPolyTraceBlock block("%s for %s(T%u)", "ZEOQDPolyLinearExtrusionTopExt::CheckCoplanarDirAndTopo",
                                  topology.GetTypeName(), topology.GetTag());
  const double resolution = _Tolerance.ResolutionForLengthTest();
  ZEOMathLine line;
  ZEOMathPlane plane;
  // A body on one line counts as coplanar, since it lies in a plane with whatever direction is
  // given. This test is limited to bodies; wires, shells and edges go on to the test for a plane.
  if (topology.GetKind() == ZEOKVXKind::Body &&
      ZEOQDPolyBasicGeoServices::RetrieveEquivalentLine(GetSoftwareConfiguration(), topology, resolution, line)) {
    return true;
  }
  if (_Options.plane ||
      !ZEOQDPolyBasicGeoServices::RetrieveEquivalentPlane(GetSoftwareConfiguration(), topology, resolution, plane)) {
    return false;
  }
  // The direction lies in the plane if it is perpendicular to the normal. For a wire in the xy
  // plane, the direction x gives 0 and is coplanar, while z gives 1 and is not.
  return std::fabs(plane.GetNormal() * _Options.direction) <= _Tolerance.LargeEpsgForRelativeTest();
}

bool Ext::IsResultSelfIntersecting(ZEOBody& body, ZEOBody& result) {
  const ZEOQDPolyTraceBlock block("%s", "ZEOQDPolyLinearExtrusionTopExt::IsResultSelfIntersecting");
  if (_Options.plane) return false;
  // Sides that meet at a vertex are compared first. This needs just the directions stored with
  // them, and an overlap found here ends the function before the result as a whole is tested.
  for (const VtxInfo& info : _VtxInfos) {
    if (info.sides.size() > 1 && HasOverlappingSides(info)) return true;
  }
  // The faces are split into those of copy 0, those of copy 1 and the side faces. The flags ask
  // for a comparison within the group of side faces alone, since both copies are merely translated
  // from the input.
  ZEOListPtrZEOCell groups[3];
  for (const FaceInfo& info : _FaceInfos) {
    groups[0].Append(info.images[0]);
    groups[1].Append(info.images[1]);
  }
  for (const EdgeInfo& info : _EdgeInfos) groups[2].Append(info.face);
  const unsigned char areComparedWithin[] = {0, 0, 1}, countsContacts = ZEOQDPolyVars::qdpoly_extrusion_contactchk == 1;
  if (!_ToolKit.IsSelfIntersecting(result, countsContacts, 3, groups, areComparedWithin) &&
      !HasOverlappingVolumes(result)) {
    return false;
  }
  ZEOKVXOutput::GetOut() << "ZEOQDPolyLinearExtrusionTopExt::IsResultSelfIntersecting"
                         << " *** WARNING *** INTERSECTION DETECTED\n";
  if (body.GetDimension() == 1) {
    Fail("TopOpInShellFromClosedWireOperator_ERR_6880", "ZEOTopologicalOperators");
  } else {
    Fail("QDPolyInPolySculptingOpInconsistentOperand_ERR_9213", body.GetCells(body.GetDimension()));
  }
  return true;
}

// Volumes that overlap without crossing have ends or sides in common.
bool Ext::HasOverlappingVolumes(ZEOBody& result) const {
  // Overlapping volumes need at least two of them, so the test of the body is left out for a
  // single one.
  return result.GetDomains(3).Size() > 1 && !_ToolKit.IsZEOBodyReady(result);
}

// Returns whether planar sides leave the connecting edge in the same direction.
bool Ext::HasOverlappingSides(const VtxInfo& info) {
  QDPOLYTRA("CheckResultForSelfIntersections NbSharedFaces %d\n", static_cast<int>(info.sides.size()));
  const auto isPlanar = [](const Side& side) {
    return ZEOKVXCast<ZEOPlane>(side.face->GetPolySurface()->GetReferenceSurface()) != nullptr;
  };
  for (std::size_t a = 0; a < info.sides.size(); ++a) {
    for (std::size_t b = a + 1; b < info.sides.size(); ++b) {
      // The directions are perpendicular to the extrusion, so a product near 1 means that both
      // sides start on the same half plane. Two edges that continue each other give -1 and a right
      // angle gives 0, which are both accepted.
      const double product = info.sides[a].leaving * info.sides[b].leaving;
      if (product < 1 - _Tolerance.LargeEpsgForRelativeTest()) continue;
      // Curved sides may touch at the connecting edge and part from there, so equal directions
      // prove an overlap only for two planes.
      if (!isPlanar(info.sides[a]) || !isPlanar(info.sides[b])) continue;
      QDPOLYTRA("E_FAIL : %s : Faces tags %u %u prodscal %f\n", "CheckNormalsIfPlanarFaces",
                info.sides[a].face->GetTag(), info.sides[b].face->GetTag(), -product);
      QDPOLYTRA("E_FAIL : vertex shared by two faces with opposite normals\n");
      AddAnomaly(ZEOQDPolyAnomaly::ParallelToDirection, info.vertex);
      return true;
    }
  }
  return false;
}
