/*
 * Builds the walls along the draft direction that divide a lump. The faces to minimise are
 * collected into shells, the border of each shell is turned into wires with points, normals and
 * kinds, and the wires go to the passes that place walls. The orientations of the faces and the
 * box of the lump must be set before that, since preparing edges reads the former and sizing walls
 * the latter. The walls of all shells gather in one list that is never emptied, so an object
 * serves a single lump.
 */
#include "ZEOQDPolyTrimVolumeCutters.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"

using Cutters = ZEOQDPolyTrimVolumeCutters;

// The options and the categories are references into the owner, which must therefore outlive this
// object.
Cutters::ZEOQDPolyTrimVolumeCutters(const Owner& owner, ZEOGeoPolyFactory& factory,
                                    ZEOSoftwareConfiguration* configuration)
    : ZEOQDPolyBodyBasicEngine(factory, owner.GetInputBody(), configuration),
      _Options(owner._Options),
      _CategoryOfFace(owner._CategoryOfFace),
      _Up(_Options.draftSide * _Options.draftDirection) {
  // Positions count from 1 and are also the index of the anchoring length of the face.
  for (int k = 1; k <= _Options.stopperFaces.Size(); ++k) _PositionOfStopperFace.Insert(_Options.stopperFaces[k], k);
}

// An empty result covers both a lump with nothing to cut and a failure. If one shell fails, the
// walls of earlier shells are given up as well.
std::vector<Cutters::CuttingBody> Cutters::AnalyzeLumpToMinimize(const ZEOBody& lump) {
  ZEOQDPolyOrientedCells faces;
  bool touchesStopper = false;
  for (const ZEODomain* shell : lump.GetDomains(2)) {
    for (const auto& [face, orientation] : shell->GetOrientedCells()) {
      const int category = _CategoryOfFace.Get(face);
      touchesStopper |= category == Owner::OfStopper;
      if (category != Owner::ToMinimize && category != Owner::Minim) continue;
      faces.Append(*face, orientation);
      _OrientationInLump.Insert(face, orientation);
    }
  }
  // Where stoppers are given, a lump that touches none of them is left alone.
  if (faces.Size() == 0 || (_Options.stopperFaces.Size() > 0 && !touchesStopper)) return {};
  // The plane passes through the origin, so z in the box can be compared with what GetHeight
  // returns.
  const ZEOMathTransformation intoFrame(ZEOMathPlane({}, _Options.draftDirection).GetAxis(), ZEOMathOIJK);
  constexpr unsigned char isExact = 1;
  if (_ToolKit.ComputeBodyTransfoAABB(lump, intoFrame, _Box, isExact) != S_OK) return {};

  ZEOBody* shells = _CreatedBodies.Add(_ToolKit.CreateBodyFromListOfCells(faces));
  if (!shells) return {};
  for (ZEODomain* shell : shells->GetDomains()) {
    if (CreatePlanarBodiesCuttingShell(*shells, *shell) < 0) return {};
  }
  return _CuttingBodies;
}

HRESULT Cutters::CreatePlanarBodiesCuttingShell(ZEOBody& shells, ZEODomain& shell) {
  ZEOQDPolySubOperator boundary(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, &shells, &shell, nullptr, ZEOPropagateNone);
  });
  const HRESULT result = TrySubOperator(boundary, 0.0, 100.0);
  // The caller gives up only on negative results. Any other result than S_OK just leaves this
  // shell without walls.
  if (result != S_OK) return result;

  if (IsCapturing()) {
    ZEOBody* body = _CreatedBodies.Add(_PolyFactory.CreateBody());
    body->AddDomain(shell);
    Capture(body, "ShellToMinimize", 10, 15, 10);
  }
  const bool hasStoppers = _Options.stopperFaces.Size() > 0;
  std::vector<Wire> wires;
  for (const ZEODomain* wire : boundary.GetResult()->GetDomains(1)) {
    Wire datas;
    if (PrepareBoundaryToAnalyze(*static_cast<const ZEOWire*>(wire), datas) == S_OK) {
      wires.push_back(std::move(datas));
    } else if (!hasStoppers) {
      // Without stoppers, one unusable wire stops the whole analysis. With stoppers, only that
      // wire is left out.
      return E_FAIL;
    }
  }
  if (!hasStoppers) {
    for (const Wire& wire : wires) CreatePlanarBodiesCuttingShellBoundaryFromRef(wire);
  } else if (ZEOQDPolyVariables::ForceStopperFirstMinimVersion) {
    CreatePlanarBodiesStoppingShellBoundary(wires);
  } else {
    CreatePlanarBodiesStoppingShellBoundary2(wires);
  }
  if (_DebugObjects.Size() > 0) {
    constexpr ZEOQDPolyBodyDebugUtilities::Run run = {"ZEOQDPolyTrimVolumeMinimization::CreatePlanarBodiesCuttingShell",
                                                      "ZEOQDPolyTrimVolMinim_StreamAllBodies",
                                                      "Save_PolyTrimVolumeMinim"};
    // Shared by all objects, and atomic so that runs in several threads get different numbers.
    static std::atomic<int> number = 0;
    ZEOQDPolyBodyDebugUtilities::SaveRun(run, _DebugObjects, ZEOQDPolyVariables::ZEOQDPolyTrimVolMinim_StreamAllBodies,
                                         "_AllBodies_", ++number);
  }
  return S_OK;
}

HRESULT Cutters::PrepareBoundaryToAnalyze(const ZEOWire& wire, Wire& datas) const {
  if (!wire.IsClosed()) return E_FAIL;
  for (const auto& [edge, orientation] : wire.GetOrientedCells<ZEOEdge>()) {
    Wire::Edge& added = datas.edges.emplace_back();
    if (PrepareEdge(*edge, added) != S_OK) return E_FAIL;
    added.orientation = orientation;
    // Edges against the wire are turned round, so that the first point of edge k is vertex k.
    // Points and normals must be reversed together, because a rank refers to both.
    if (orientation > 0) continue;
    std::ranges::reverse(added.points);
    std::ranges::reverse(added.normals);
  }
  return S_OK;
}

// Evaluates points and normals at the same parameters and derives the kind from the face on the
// other side. The edge must have exactly two faces, at least one of them among the faces collected
// from the lump.
HRESULT Cutters::PrepareEdge(ZEOEdge& edge, Wire::Edge& datas) const {
  constexpr int asFace = 1;
  ZEOListValZEOCrvParam params;
  ZEOListPtrZEOFace faces;
  std::vector<ZEOListValZEOMathDirection> normals;
  const HRESULT result = _ToolKit.EvalNormalsAlongEdge(edge, GetInputBody(), &params, faces, normals, asFace);
  const ZEOGeoPolyCurve* curve = edge.GetPolyCurve();
  if (result != S_OK || faces.Size() != 2 || !curve) return E_FAIL;

  datas.edge = &edge;
  for (const ZEOCrvParam& param : params) curve->EvalPoint(param, datas.points.emplace_back());
  // Faces count from 1 but the lists of normals from 0. If the own face is the second one, its
  // normals are normals[1] and the other face is faces[3 - 2].
  const int own = _OrientationInLump.Contains(faces[1]) ? 1 : 2;
  const int orientation = _OrientationInLump.Get(faces[own]);
  if (orientation == 0) return E_FAIL;
  datas.face = faces[own];
  for (const ZEOMathDirection& normal : normals[own - 1]) datas.normals.push_back(orientation > 0 ? normal : -normal);

  const ZEOFace* other = faces[3 - own];
  const int category = _CategoryOfFace.Get(other);
  // The order decides: a face to keep wins over everything, and an edge between a minim face and a
  // stopper becomes `Minim`, so it gets no anchoring length. What matches nothing stays `Free`.
  if (category == Owner::ToKeep) {
    datas.kind = Wire::Kind::Keep;
  } else if (category == Owner::Minim || _CategoryOfFace.Get(datas.face) == Owner::Minim) {
    datas.kind = Wire::Kind::Minim;
  } else if (category == Owner::OfStopper) {
    datas.kind = Wire::Kind::Stopper;
    datas.anchoringLength = _Options.anchoringLengths.Get(_PositionOfStopperFace.Get(other));
  }
  return S_OK;
}

void Cutters::AddCuttingBody(ZEOBody* body, bool isReentrant) {
  if (!body) return;
  _CuttingBodies.push_back({body, isReentrant});
  Capture(body, "PlanarBody", 10, 10, 10);
}

ZEOMathPlane Cutters::MakeDraftPlane(const ZEOMathPoint& origin, const ZEOMathDirection& first, int sense,
                                     double angle) const {
  const ZEOMathVector up = sense * _Up, normal = first ^ up;
  const double radians = angle * ZEODegreeToRadian;
  // The sense is in the sine as well as in `up`, so that on the way along _Up the plane leans
  // towards its normal in both senses. With x as first direction, z as _Up and 30 degrees, the
  // second direction is (0, -0.5, 0.87) for 1 and (0, -0.5, -0.87) for -1. The first direction
  // must be perpendicular to the draft direction.
  return {origin, first, std::cos(radians) * up + sense * std::sin(radians) * normal};
}

// Converts the heights of the box into positions along the tilted second direction. The rise is
// negative if that direction points down, which swaps the limits: from a foot at 10, a box from 0
// to 30 and a rise of -0.5 give 20 and -40 before sorting, without the margin. The plane must not
// be level, as the rise would be 0.
ZEOBody* Cutters::CreateWall(const ZEOMathPlane& plane, double from, double to) {
  const double foot = GetHeight(plane.GetOrigin()), rise = plane.GetSecondDirection() * _Options.draftDirection;
  const auto [low, high] = std::minmax(
      {(_Box.GetLow().GetZ() - GetMargin() - foot) / rise, (_Box.GetHigh().GetZ() + GetMargin() - foot) / rise});
  ZEOTopData topData(_Configuration.Get());
  return _CreatedBodies.Add(
      ZEOQDPolyOperUtil::CreatePolyRectangle(&_PolyFactory, topData, plane, {from, to, low, high}));
}

double Cutters::GetReach(const ZEOMathPlane& plane, const ZEOMathPoint& first, const ZEOMathPoint& second) {
  return std::max((first - plane.GetOrigin()) * plane.GetFirstDirection(),
                  (second - plane.GetOrigin()) * plane.GetFirstDirection());
}

ZEOMathVector Cutters::GetLevelPart(const ZEOMathVector& vector) const {
  // Holds only for a draft direction of length 1.
  return vector - (vector * _Options.draftDirection) * _Options.draftDirection;
}

double Cutters::GetMargin() const { return _Tolerance.LargeResolutionForLengthTest(); }

bool Cutters::IsCapturing() { return ZEOQDPolyVariables::ZEOQDPolyTrimVolMinim_StreamAllBodies != nullptr; }

void Cutters::Capture(ZEOBody* body, const char* name, int red, int green, int blue) {
  if (!body || !IsCapturing()) return;
  ZEOBodyPutName(body, name);
  ZEOKVXDebug::PutColor(body, red, green, blue);
  _DebugObjects.Append(body);
}

void Cutters::CaptureEdges(const Wire& wire, const char* name, int red, int green, int blue,
                           const std::function<bool(int)>& isMeant) {
  ZEOListPtrZEOCell edges;
  // Unless bodies are captured, the loop collects nothing and no body is created.
  for (int k = 0; k < wire.GetSize() && IsCapturing(); ++k) {
    if (isMeant(k)) edges.Append(wire.GetEdge(k).edge);
  }
  if (edges.Size() == 0) return;
  Capture(_CreatedBodies.Add(_ToolKit.CreateBodyFromListOfCells(edges)), name, red, green, blue);
}
