/*
 * Builds vertices, edges, shells and bodies with a polyhedral factory, and joins cells of existing
 * bodies into new ones. Oriented cells become a body through a domain-creating operator, and a
 * label can be carried over from a source body. Linear bodies are built bottom up, from two
 * vertices to an edge, a wire and a body. Several of the building methods return null when they
 * can't build, so callers must test the pointer.
 */
#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"

#include <algorithm>
#include <memory>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

// The tolerance is held by address and must outlive the toolkit. The four values after it are read
// through that pointer, so the class must declare _Tolerance before them: members are initialised
// in order of declaration, not of this list.
ZEOQDPolyBasicToolKit::ZEOQDPolyBasicToolKit(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration)
    : _GeoPolyFactory(factory),
      _GeoFactory(factory.GetGeoFactory()),
      _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)),
      _EvalToolKit(factory.GetTolerance(), configuration),
      _Tolerance(&factory.GetTolerance()),
      _Resolution(_Tolerance->GetResolution()),
      _SquareResolution(_Tolerance->SquareResolutionForLengthTest()),
      _EpsgForLengthTest(_Tolerance->EpsgForLengthTest()),
      _LargeEpsgForLengthTest(_Tolerance->LargeEpsgForLengthTest()) {}

ZEOQDPolyBasicToolKit::~ZEOQDPolyBasicToolKit() = default;

void ZEOQDPolyBasicToolKit::SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration) {
  // The evaluation toolkit takes the configuration separately, so both must be set together to
  // stay in step.
  _EvalToolKit.SetSoftwareConfiguration(configuration);
  _SoftwareConfig = ZEORef<ZEOSoftwareConfiguration>::Share(configuration);
}

// orientations needs one value per cell, in the order of cells; null means 1 for each. domains is
// optional and is emptied first, so a failed build leaves no old entries in it.
ZEOBody* ZEOQDPolyBasicToolKit::CreateBodyFromListOfCells(const ZEOListPtrZEOCell& cells,
                                                          const ZEORawCollint* orientations,
                                                          ZEOListPtrZEODomain* domains, unsigned char check,
                                                          unsigned char freeze) const {
  if (domains) domains->RemoveAll();
  ZEORawCollint allPositive;
  if (!orientations) {
    allPositive.SetSize(cells.Size());
    std::fill(allPositive.begin(), allPositive.end(), 1);
    // The local list is declared before the operator, so it outlives it.
    orientations = &allPositive;
  }

  ZEOTopData topData(_SoftwareConfig.Get());
  const std::unique_ptr<ZEOTopToolsCreateDomains> create(
      ZEOCreateNewTopCreateDomains(_GeoFactory, topData, cells, *orientations));
  if (!create) return nullptr;
  create->SetFreezeMode(freeze != 0);
  create->SetCheckOption(check);
  ZEOBody* body = nullptr;
  try {
    if (create->Run() == 0) {
      body = create->GetResult();
      if (domains) create->GetCreatedDomains(*domains);
    }
  } catch (ZEOError* error) {
    // If Run threw, body is still null, so callers see the error as a failed build.
    ZEOError::Flush(error);
  }
  return body;
}

ZEOBody* ZEOQDPolyBasicToolKit::CreateBodyFromListOfBodyCells(const ZEOBody& source, const ZEOListPtrZEOCell& cells,
                                                              const ZEORawCollint* orientations,
                                                              ZEOListPtrZEODomain* domains, unsigned char check,
                                                              unsigned char freeze) const {
  ZEOBody* body = CreateBodyFromListOfCells(cells, orientations, domains, check, freeze);
  // The body is returned even if the label could not be passed on.
  if (body) PropagateBodyGeoLabel(source, *body);
  return body;
}

HRESULT ZEOQDPolyBasicToolKit::PropagateBodyGeoLabel(const ZEOBody& from, ZEOBody& to) const {
  unsigned char label = 0;  // A body with errors passes no label on.
  ZEOQDPolyTopoTools::HasBodyGeoLabel(from, &label);
  return label ? ZEOQDPolyTopoTools::SetBodyGeoLabel(to, label) : S_FALSE;
}

// Collects the cells of the bodies without repeats. Bodies with cells A, B and B, C give one body
// with A, B, C, where B keeps the orientation from the first. A list of one gives S_FALSE and
// leaves merged null. Null entries are skipped, and an empty list fails.
HRESULT ZEOQDPolyBasicToolKit::MergeBodiesSharingCells(const ZEOListPtrZEOBody& bodies, ZEOBody*& merged) const {
  merged = nullptr;
  if (bodies.Size() == 1) return S_FALSE;

  ZEOQDPolyOrientedCells cells;
  ZEOSetOfPtr known;
  bool hasPolyhedral = false, hasOther = false;
  for (ZEOBody* body : bodies) {
    if (!body) continue;
    (ZEOTopTools::IsAKVXPolyhedralTopology(body) ? hasPolyhedral : hasOther) = true;
    for (const ZEODomain* domain : body->GetDomains()) {
      for (const auto& [cell, orientation] : domain->GetOrientedCells()) {
        if (known.Insert(cell) == S_OK) cells.Append(*cell, orientation);
      }
    }
  }
  if ((hasPolyhedral && hasOther) || cells.Size() == 0) return E_FAIL;
  merged = CreateBodyFromListOfCells(cells);
  return merged ? S_OK : E_FAIL;
}

ZEOVertex* ZEOQDPolyBasicToolKit::BuildPolyVertexInSpace(const ZEOMathPoint& position) const {
  ZEOVertex* vertex = _GeoPolyFactory.CreateVertex();
  vertex->SetGeometry(_GeoPolyFactory.CreatePoint(*ZEORef<ZEOPolyPoint>(ZEOPolyPoint::New(position))));
  return vertex;
}

ZEOEdge* ZEOQDPolyBasicToolKit::BuildLinearEdgeBetweenPolyVertices(ZEOVertex* const vertices[2]) const {
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(vertices[0])) return nullptr;
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(vertices[1])) return nullptr;
  ZEOMathPoint start, end;
  if (vertices[0]->GetPoint(start) < 0 || vertices[1]->GetPoint(end) < 0) return nullptr;
  // Both sides are squares, which saves a root: points 0.003 apart give 0.000009. Points that are
  // too close would leave the edge without a usable direction.
  if (start.SquareDistanceTo(end) < _SquareResolution) return nullptr;

  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine({start, end}));
  return CreateEdge(*vertices[0], *vertices[1], *_GeoPolyFactory.CreateCurve(*line), 1);
}

HRESULT ZEOQDPolyBasicToolKit::BuildLinearBodyBetweenPolyVertices(ZEOVertex* const vertices[2], ZEOBody*& body,
                                                                  ZEOEdge** edge) const {
  body = nullptr;
  ZEOEdge* built = BuildLinearEdgeBetweenPolyVertices(vertices);
  // Written before the test, so after a failure the caller's pointer is null and not stale.
  if (edge) *edge = built;
  if (!built) return E_FAIL;
  ZEOWire* wire = _GeoPolyFactory.CreateWire();
  wire->AddCell(*built, 1);
  body = _GeoPolyFactory.CreateBody();
  return body->AddDomain(*wire);
}

HRESULT ZEOQDPolyBasicToolKit::BuildPlanarBody(ZEOPlane& plane, ZEOBody*& body) const {
  body = nullptr;
  ZEOSurLimits limits;
  plane.GetLimits(limits);
  ZEOTopData topData(_SoftwareConfig.Get());
  const ZEORef<ZEOIPQDTopOperator> skin(ZEOPQDCreateTopSkin(_GeoFactory, &topData, &plane, limits));
  if (skin && skin->Run() == 0) body = skin->GetResult();
  return S_OK;
}

// Uses the same faces with opposite orientations: 1 becomes -1, and another value becomes 1. An
// empty or non-polyhedral shell gives null, and the body method below leaves it out.
ZEOShell* ZEOQDPolyBasicToolKit::CreateShellWithReverseOrientation(const ZEOShell& shell) const {
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(&shell) || shell.GetNbCells() == 0) return nullptr;
  ZEOShell* reversed = _GeoPolyFactory.CreateShell();
  for (const auto& [face, orientation] : shell.GetOrientedCells()) {
    reversed->AddCell(*face, orientation == 1 ? -1 : 1);
  }
  return reversed;
}

ZEOBody* ZEOQDPolyBasicToolKit::CreateShellBodyWithReverseOrientation(const ZEOBody& body) const {
  const ZEOListPtrZEODomain shells = body.GetDomains(2);
  if (shells.Size() == 0) return nullptr;
  ZEOBody* reversedBody = _GeoPolyFactory.CreateBody();
  for (const ZEODomain* shell : shells) {
    // The cast relies on GetDomains(2) returning nothing but shells.
    ZEOShell* reversed = CreateShellWithReverseOrientation(static_cast<const ZEOShell&>(*shell));
    if (reversed) reversedBody->AddDomain(*reversed);
  }
  return reversedBody;
}

// Side 1 marks the start vertex and -1 the end vertex. orientation is 1 if the edge runs along
// curve, which later decides the sign of tangents and the order of parameters.
ZEOEdge* ZEOQDPolyBasicToolKit::CreateEdge(ZEOVertex& start, ZEOVertex& end, ZEOGeometry& curve,
                                           short orientation) const {
  ZEOEdge* edge = _GeoPolyFactory.CreateEdge();
  edge->SetVertex(start, 1);
  edge->SetVertex(end, -1);
  edge->SetGeometry(&curve, orientation);
  return edge;
}
