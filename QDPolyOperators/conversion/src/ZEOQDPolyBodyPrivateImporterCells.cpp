// The steps of the importer that create vertices, edges and faces, and put cells into domains that are in no volume.

#include <map>
#include <utility>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyEdgeFaceOrbitUniqueIterator.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBodyFaceImporter.h"
#include "ZEOQDPolyBodyPartImporter.h"
#include "ZEOQDPolyBodyVolumeImporter.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolySheetRest.h"
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"
#include "conversion/ZEOQDPolyImportCustomizer.h"
#include "framework/ZEOQDPolyVariables.h"

bool ZEOQDPolyBodyPrivateImporter::IsEndOfExcerpt(const ZEOPolyCell& polyCell) const {
  // Such a cell is left out when vertices and edges are created. Its entry gets no image, and the
  // later steps pass over it.
  return _PolyBody->IsPart() && _Customizer && _Customizer->IsEndOfExcerpt(polyCell);
}

// ---------------------------------------------------------------------------------------------------------------------
// Vertices

void ZEOQDPolyBodyPrivateImporter::CreateQDVertices() {
  // Lives for this one pass, in which it gathers the new vertices by their source so that
  // CreateVertex can find an earlier one.
  NewVertices made;
  for (int i = 1; i <= _PolyBody->GetNbVertices(); ++i) {
    ZEOPolyVertex* polyVertex = _PolyBody->GetVertex(i);
    if (IsEndOfExcerpt(*polyVertex)) continue;
    // An untouched vertex is taken over as it is. CreateVertex isn't called for it, so the
    // position isn't applied to it either.
    ZEOVertex* vertex = _Customizer ? _Customizer->RetrieveUntouchedVertexToReuse(*polyVertex) : nullptr;
    SetImage(*polyVertex, vertex ? vertex : CreateVertex(*polyVertex, made));
  }
}

// Creates the vertex in the middle of the points that its edges and faces give it. Surfaces that shared a vertex still
// share it, even if the polyhedral body has one for each of them.
ZEOVertex* ZEOQDPolyBodyPrivateImporter::CreateVertex(const ZEOPolyVertex& polyVertex, NewVertices& made) const {
  ZEOMathBox box;
  // The middle is that of the bounding box, not the mean of the points: the coordinates 0, 0 and 3
  // give 1.5, not 1. Points whose position can't be read are left out.
  for (ZEOPolyVertexPointIterator it(&polyVertex); !it.End(); ++it) {
    ZEOMathPoint point;
    if (it.GetPoint()->GetPosition(point) == S_OK) box.Add(point);
  }
  ZEOMathPoint centre;
  // Without a centre the vertex gets no image, and the edges that end there can't be created.
  if (box.GetBoxCenter(centre) < 0) return nullptr;
  const auto create = [&] { return _BasicToolKit.BuildPolyVertexInSpace(_Position ? *_Position * centre : centre); };
  // Vertices are merged by source only if no volumes are expected. Otherwise each polyhedral
  // vertex gets its own.
  const ZEOCell* source = _Customizer && !ExpectsVolumes() ? _Customizer->RetrieveOriginalVertex(polyVertex) : nullptr;
  if (!source) return create();
  std::vector<std::pair<ZEOMathPoint, ZEOVertex*>>& others = made[source];
  for (const auto& [place, vertex] : others) {
    // Compares the centres before the movement, since these are what the list stores. Vertices of
    // one source that lie further apart than the resolution stay separate.
    if (place.DistanceTo(centre) <= _Factory.GetTolerance().GetResolution()) return vertex;
  }
  return others.emplace_back(centre, create()).second;
}

// ---------------------------------------------------------------------------------------------------------------------
// Edges

namespace {

// Polyhedral edges of one face each. Where surfaces meet that are wound against each other, like the ends of a Möbius
// strip, a polyhedral body has two such edges. The faces have to share one edge nevertheless.
class BorderEdges {
 public:
  BorderEdges(const ZEOQDPolyImportCustomizer* customizer, double resolution)
      : _Customizer(customizer), _Resolution(resolution) {}

  // Returns the earlier edge at the same position and with the same source, if there is one.
  ZEOPolyEdge* Add(ZEOPolyEdge& polyEdge, const ZEOVertex* start, const ZEOVertex* end) {
    ZEOPolyEdgeCurveIterator it(&polyEdge);
    const ZEOIPolyCurve* curve = !it.End() && it.GetFace() ? it.GetCurve() : nullptr;
    // Takes only an edge with exactly one curve, and that one on a face. The curve is read before
    // the iterator moves on, because the step to the second curve is the test.
    if (!_Customizer || !curve || !(++it).End()) return nullptr;
    // The pair is ordered, so edges are compared only if they run from the same start to the same
    // end.
    std::vector<Border>& borders = _BordersAt[{start, end}];
    for (const Border& border : borders) {
      if (AreInOnePlace(*border.curve, *curve) && _Customizer->HaveCommonSource(*border.edge, polyEdge))
        return border.edge;
    }
    // Only the first edge at a place is stored. Later ones get this one as the answer, so three
    // edges in one place share the edge of the first.
    borders.push_back({&polyEdge, curve});
    return nullptr;
  }

 private:
  struct Border {
    ZEOPolyEdge* edge;
    const ZEOIPolyCurve* curve;
  };

  bool AreInOnePlace(const ZEOIPolyCurve& one, const ZEOIPolyCurve& other) const {
    if (one.GetNbVertices() != other.GetNbVertices()) return false;
    // The end points are equal already, because the edges were found under the same two vertices.
    // Two polylines of two points each therefore match without a comparison of points.
    for (int rank = 2; rank < one.GetNbVertices(); ++rank) {
      ZEOMathPoint point, otherPoint;
      one.GetVertexPosition(rank, point);
      other.GetVertexPosition(rank, otherPoint);
      if (point.DistanceTo(otherPoint) > _Resolution) return false;
    }
    return true;
  }

  const ZEOQDPolyImportCustomizer* _Customizer;
  const double _Resolution;
  // The keys are the addresses of the image vertices, not of the polyhedral ones. Edges can thus
  // meet here after CreateVertex has given their ends the same vertex.
  std::map<std::pair<const void*, const void*>, std::vector<Border>> _BordersAt;  // by start and end
};

}  // namespace

void ZEOQDPolyBodyPrivateImporter::CreateQDEdges() {
  BorderEdges borders(_Customizer, _Factory.GetTolerance().GetResolution());
  // If an edge is already in this set, two polyhedral edges reuse the same one, and the flag then
  // changes how CreateDomains groups the faces.
  ZEOSetOfPtr reused;
  for (int i = 1; i <= _PolyBody->GetNbEdges(); ++i) {
    ZEOPolyEdge* polyEdge = _PolyBody->GetEdge(i);
    if (IsEndOfExcerpt(*polyEdge)) continue;
    ZEOEdge* edge = RetrieveEdgeToReuse(*polyEdge);
    if (edge) {
      if (reused.Insert(edge) != S_OK) _Outcome.doSurfacesShareEdges = true;
    } else if (ZEOPolyEdge* former =
                   borders.Add(*polyEdge, GetImage(*polyEdge->GetStartVertex()), GetImage(*polyEdge->GetEndVertex()))) {
      // The former edge has a lower index, so its image has been set in an earlier pass of this
      // loop.
      edge = GetImage(*former);
      _Outcome.doSurfacesShareEdges = true;
    } else {
      edge = CreateEdge(*polyEdge);
    }
    // Edges that got no image are kept for the diagnosis, which fails if this table isn't empty.
    // CleanUnusedCells adds to the same table later.
    if (!edge) _Outcome.edgesOffMeshBoundaries.Insert(polyEdge);
    SetImage(*polyEdge, edge);
  }
}

ZEOEdge* ZEOQDPolyBodyPrivateImporter::RetrieveEdgeToReuse(ZEOPolyEdge& polyEdge) const {
  ZEOEdge* edge = _Customizer ? _Customizer->RetrieveUntouchedEdgeToReuse(polyEdge, nullptr) : nullptr;
  // The ends are compared only at level 2 or higher of the variable. Below that the customizer's
  // answer is taken as it is.
  if (!edge || ZEOQDPolyVariables::ZEOQDPolyBodyImporter_WithoutFailure < 2) return edge;

  const ZEOVertex* start = _Customizer->RetrieveUntouchedVertexToReuse(*polyEdge.GetStartVertex());
  const ZEOVertex* end = _Customizer->RetrieveUntouchedVertexToReuse(*polyEdge.GetEndVertex());
  // The edge may run either way, as long as both of its ends are the vertices that the customizer
  // names for the polyhedral edge.
  const bool isAlong = start == edge->GetStartVertex() && end == edge->GetEndVertex();
  const bool isAgainst = start == edge->GetEndVertex() && end == edge->GetStartVertex();
  if (isAlong || isAgainst) return edge;
  ZEOKVXOutput::GetOut() << " Invalid information of unedition for edge Tag = " << kvxsetw(6) << edge->GetTag() << "\n";
  // Null isn't a failure here: CreateQDEdges goes on as for an edge that can't be reused and
  // creates a new one.
  return nullptr;
}

// Uses the edge's curve on a face if there is one, otherwise its own polyline.
ZEOEdge* ZEOQDPolyBodyPrivateImporter::CreateEdge(ZEOPolyEdge& polyEdge) const {
  const ZEOQDPolyEdgeFaceOrbitUniqueIterator onFace(&polyEdge);
  const ZEOQDPolyEdgeCurveIterator any(&polyEdge);
  ZEOVertex* start = GetImage(*polyEdge.GetStartVertex());
  ZEOVertex* end = GetImage(*polyEdge.GetEndVertex());
  // An edge needs a curve and images for both ends. The caller records a null result as an error.
  if (any.End() || !start || !end) return nullptr;

  ZEOIPolyCurve* polyCurve = onFace.End() ? any.GetCurve() : onFace.GetCurve();
  // The polyline itself is used only if it belongs to no face and nothing is moved. In the other
  // cases a copy is made, which also takes up the transformation.
  const bool isShared = _SharesPolylines && onFace.End() && !_Position;
  const ZEORef<ZEOIPolyCurve> line = isShared ? ZEORef<ZEOIPolyCurve>::Share(polyCurve)
                                              : ZEORef<ZEOIPolyCurve>(ZEOPolyCreatePolyLine(*polyCurve, GetMatrix()));
  if (!line) return nullptr;
  ZEOCurve* reference = GetReferenceCurve(polyEdge, *polyCurve, *line);
  ZEOMathVector tangents[2];
  const bool hasTangents = _Customizer && _Customizer->RetrieveTangentsAtEdgeExtremities(polyEdge, *line, start, end,
                                                                                         tangents[0], tangents[1]);
  // The tangents are passed only if the customizer supplied them, otherwise they would be unset
  // vectors.
  ZEOGeoPolyCurve* curve = hasTangents ? _Factory.CreateCurve(*line, tangents[0], tangents[1], reference)
                                       : _Factory.CreateCurve(*line, reference);
  return _BasicToolKit.CreateEdge(*start, *end, *curve, 1);
}

ZEOCurve* ZEOQDPolyBodyPrivateImporter::GetReferenceCurve(ZEOPolyEdge& polyEdge, const ZEOIPolyCurve& polyCurve,
                                                          const ZEOIPolyCurve& line) const {
  auto* reference = _Customizer ? ZEOKVXCast<ZEOCurve>(_Customizer->RetrieveGeometryToReference(polyEdge)) : nullptr;
  // The customizer's geometry comes first. For a moved body no canonical curve is created: its
  // support would be read from the input curve at the old position, while the line has already
  // been moved.
  if (reference || !_CreatesCanonicalGeometry || _Position) return reference;
  const ZEORef support(_CanonicalToolKit.RetrieveMathSupportAssociatedToPolyCurve(polyCurve, nullptr));
  return _CanonicalToolKit.CreateKVXCurveFromPolyMathCurveLayer(support.Get(), &line);
}

// ---------------------------------------------------------------------------------------------------------------------
// Faces

void ZEOQDPolyBodyPrivateImporter::CreateQDFaces() {
  for (int i = 1; i <= _PolyBody->GetNbFaces(); ++i) {
    ZEOPolyFace* polyFace = _PolyBody->GetFace(i);
    ZEOFace* face = _Customizer ? _Customizer->RetrieveUntouchedFaceToReuse(*polyFace, nullptr) : nullptr;
    // If this gives no face, the null is stored as well, and CreateQDShells passes over the entry.
    if (!face) face = ZEOQDPolyBodyFaceImporter(*this, *polyFace).Run();
    SetImage(*polyFace, face);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Domains

// Groups the cells into domains that are in no body yet.
HRESULT ZEOQDPolyBodyPrivateImporter::CreateDomains(const ZEOListPtrZEOCell& cells, const ZEORawCollint* orientations,
                                                    ZEOListPtrZEODomain& domains) const {
  // Surfaces that share edges select mode 2 whatever the variable says. Otherwise the mode is 1 if
  // the variable is positive and 0 if not. The flag is set in CreateQDEdges, which has to run
  // before.
  const unsigned char partsCells = 2, turnsCells = ZEOQDPolyVariables::ZEOQDPolyBodyImporter_ToolKitReady > 0;
  ZEOBody* body = _BasicToolKit.CreateBodyFromListOfCells(cells, orientations, &domains,
                                                          _Outcome.doSurfacesShareEdges ? partsCells : turnsCells, 0);
  // The body served only to form the domains. It is removed so that the caller can add them to the
  // body it is building.
  return body ? _Factory.Remove(body, 0) : E_FAIL;
}

HRESULT ZEOQDPolyBodyPrivateImporter::CreateQDVolumes(ZEOQDPolyBodyVolumeImporter& volumes) {
  HRESULT status = S_OK;
  for (int i = 1; i <= _PolyBody->GetNbVolumes(); ++i) {
    ZEOPolyVolume* polyVolume = _PolyBody->GetVolume(i);
    ZEOVolume* volume = volumes.ComputeVolume(*polyVolume);
    // One failed volume doesn't end the loop. The others are still computed, and the failure is
    // kept in the status.
    if (!volume) status = FailUnlessTolerated();
    SetImage(*polyVolume, volume);
  }
  return status;
}

HRESULT ZEOQDPolyBodyPrivateImporter::CreateQDLumps(ZEOBody& body) {
  // An excerpt of a solid is joined to the rest by the journals of the operands, and without them
  // it can't be imported. An excerpt of a sheet takes the usual way, and CreateQDShells completes
  // it.
  if (_PolyBody->IsPart() && !IsPartOfSheet()) {
    const ZEORawCollPV* journals = _Customizer ? _Customizer->GetOperandJournals() : nullptr;
    return journals ? ZEOQDPolyBodyPartImporter(*this, *journals).Run(body) : E_FAIL;
  }
  ZEOQDPolyBodyVolumeImporter volumes(*this);
  const HRESULT status = CreateQDVolumes(volumes);
  // The lumps are made even if a volume failed, and that failure is still returned if the lumps
  // succeed.
  return volumes.CreateLumps(body) < 0 ? E_FAIL : status;
}

// The cells that bound the face are placed in the same domain.
void ZEOQDPolyBodyPrivateImporter::UpdatePolyFaceInfoInDomain(ZEOPolyFace& polyFace) {
  // Expects that the face has an image, which CreateQDShells makes sure of. The marks keep the
  // later steps from making wires or lone vertices of these cells.
  Place(polyFace);
  const ZEOFace* face = GetImage(polyFace);
  for (ZEOPolyFaceCellIterator it(&polyFace); !it.End(); ++it) {
    if (ZEOPolyEdge* polyEdge = it.GetEdge()) {
      Place(*polyEdge);
      Place(*polyEdge->GetStartVertex());
      Place(*polyEdge->GetEndVertex());
    } else {
      const ZEOVertex* vertex = GetImage(*it.GetVertex());
      short side;
      // A vertex that doesn't bound the new face stays unplaced, so that CreateQDVerticesInDomain
      // can still give it a domain of its own.
      if (vertex && vertex->IsBounding(*face, side)) Place(*it.GetVertex());
    }
  }
}

HRESULT ZEOQDPolyBodyPrivateImporter::CreateQDShells(ZEOBody& body) {
  QDPOLYTRA("ZEOQDPolyBodyPrivateImporter::CreateQDShells start\n");
  // If volumes are expected, the shells are turned against the meshes whatever orientation was
  // set. The setting counts only for surfaces.
  const short shellVsMesh = ExpectsVolumes() ? -1 : _ShellOrientationVsMesh;
  ZEOListPtrZEOCell faces;
  ZEORawCollint orientations;
  for (int i = 1; i <= _PolyBody->GetNbFaces(); ++i) {
    ZEOPolyFace& polyFace = *_PolyBody->GetFace(i);
    short meshVsFace;
    ZEOFace* face = GetImage(polyFace, &meshVsFace);
    // Faces that are in a volume were placed when the lumps were made. Here only the remaining
    // ones are gathered.
    if (!face || IsPlaced(polyFace)) continue;
    // A two-sided face has 0 and counts as not turned. With a relative orientation of -1, a shell
    // orientation of -1 and a face that follows its mesh, the product is 1.
    const int turn = polyFace.GetRelativeOrientation() < 0 ? -1 : 1;
    faces.Append(face);
    // A face with an unknown orientation follows its neighbours.
    orientations.Append(meshVsFace == 2 ? 2 : turn * shellVsMesh * meshVsFace);
    UpdatePolyFaceInfoInDomain(polyFace);
  }
  if (IsPartOfSheet()) {
    const auto& sheet = *static_cast<const ZEOQDPolyOperBodyJournal*>(_Customizer->GetOperandJournals()->Get(1));
    // This may extend both lists, so it has to come before the faces are grouped into shells.
    if (!ZEOQDPolySheetRest(sheet).AddTo(*_PolyBody, faces, orientations)) return E_FAIL;
  }
  ZEOListPtrZEODomain shells;
  // Having no faces isn't a failure, since a body may consist of wires or vertices alone.
  const bool areGrouped = faces.Size() == 0 || CreateDomains(faces, &orientations, shells) >= 0;
  for (ZEODomain* shell : shells) body.AddDomain(*shell);
  QDPOLYTRA("ZEOQDPolyBodyPrivateImporter::CreateQDShells end\n");
  return areGrouped ? S_OK : FailUnlessTolerated();
}

void ZEOQDPolyBodyPrivateImporter::CreateQDWires(ZEOBody& body) {
  std::vector<ZEOPolyEdge*> polyEdges;
  for (int i = 1; i <= _PolyBody->GetNbEdges(); ++i) polyEdges.push_back(_PolyBody->GetEdge(i));
  CreateQDWiresInTopObject(body, polyEdges);
}

namespace {

// Returns the only other free edge at a vertex. Returns null if there are several, or if it is closed: wires end there.
ZEOPolyEdge* GetNextEdge(const ZEOPolyVertex& polyVertex, const ZEOPolyEdge& polyEdge, const ZEOSetOfPtr& free) {
  // With one other free edge at the vertex the wire goes on along it. With two others the second
  // one makes the result null, so a wire doesn't choose a branch.
  ZEOPolyEdge* next = nullptr;
  for (ZEOPolyVertexEdgeIterator it(&polyVertex); !it.End(); ++it) {
    ZEOPolyEdge* other = it.GetEdge();
    if (other == &polyEdge || !free.Contains(other)) continue;
    if (next || other->GetStartVertex() == other->GetEndVertex()) return nullptr;
    next = other;
  }
  return next;
}

}  // namespace

void ZEOQDPolyBodyPrivateImporter::CreateQDWiresInTopObject(ZEOTopObject& holder,
                                                            const std::vector<ZEOPolyEdge*>& polyEdges) {
  ZEOSetOfPtr free;
  for (ZEOPolyEdge* polyEdge : polyEdges) {
    // The set isn't reduced while wires grow. Branches are therefore judged by the edges that were
    // free at the start, whatever the order in which the wires are made.
    if (GetImage(*polyEdge) && !IsPlaced(*polyEdge)) free.Insert(polyEdge);
  }
  struct Step {
    ZEOPolyEdge* polyEdge;
    int orientation;  // in the wire
  };
  for (ZEOPolyEdge* first : polyEdges) {
    // Place both asks and marks: it fails for an edge that an earlier wire has taken, so no edge
    // starts a second wire.
    if (!free.Contains(first) || !Place(*first)) continue;
    ZEOWire* wire = _Factory.CreateWire();
    std::vector<Step> steps{{first, _WireOrientationVsPolyEdge}};
    // The list grows inside the loop, so it is walked by index. The step is copied because an
    // append can move the elements.
    for (std::size_t i = 0; i < steps.size(); ++i) {
      const auto [polyEdge, orientation] = steps[i];
      short edgeVsImage;
      ZEOEdge* edge = GetImage(*polyEdge, &edgeVsImage);
      // An edge that is reused the other way round gets the opposite sign. An unknown orientation
      // of 2 is treated like 1.
      wire->AddCell(*edge, edgeVsImage == -1 ? -orientation : orientation);
      const ZEOPolyVertex *start = polyEdge->GetStartVertex(), *end = polyEdge->GetEndVertex();
      // Both ends are followed, so the wire grows in both directions from its first edge. The
      // vertex through which an edge was reached is placed already and doesn't lead back.
      for (const ZEOPolyVertex* polyVertex : {start, end}) {
        // A vertex that is in another domain ends the wire.
        if (!Place(*polyVertex) || start == end) continue;
        ZEOPolyEdge* next = GetNextEdge(*polyVertex, *polyEdge, free);
        // This also closes loops: in a triangle the first edge brings in both others, and at the
        // last vertex the next edge is already placed, so the wire ends.
        if (!next || !Place(*next)) continue;
        // If the next edge starts where this one ends, false is compared with true and the
        // orientation stays. If both start at the vertex, they run apart and the next one is
        // turned.
        const bool isTurned = (polyVertex == start) == (polyVertex == next->GetStartVertex());
        steps.push_back({next, isTurned ? -orientation : orientation});
      }
    }
    wire->Complete();
    holder.AddDomain(*wire, holder.GetKind() == ZEOKVXKind::Body ? 3 : 2);
  }
}

void ZEOQDPolyBodyPrivateImporter::CreateQDVerticesInDomain(ZEOBody& body) {
  // Runs after volumes, shells and wires, so what is still unplaced here is a vertex that none of
  // them uses.
  for (int i = 1; i <= _PolyBody->GetNbVertices(); ++i) AddLoneVertex(body, *_PolyBody->GetVertex(i));
}

// Does nothing if the vertex is in a domain already.
void ZEOQDPolyBodyPrivateImporter::AddLoneVertex(ZEOTopObject& holder, ZEOPolyVertex& polyVertex) {
  ZEOVertex* vertex = GetImage(polyVertex);
  // Place marks the vertex as well as testing it, so a second call for the same vertex adds
  // nothing.
  if (!vertex || !Place(polyVertex)) return;
  holder.AddDomain(*_Factory.CreateVertexInVolume(*vertex), holder.GetKind() == ZEOKVXKind::Body ? 3 : 2);
}

// Removes the cells that are in no domain. Cells that other bodies use stay.
void ZEOQDPolyBodyPrivateImporter::CleanUnusedCells() {
  // The dimensions go down because a cell still in use stays: an edge can go only after the unused
  // face that it bounds, and a vertex only after its edges.
  for (const int dimension : {2, 1, 0}) {
    for (Import& import : _Outcome.imports) {
      if (!import.image || import.image->GetDimension() != dimension) continue;
      const bool isUnused = _Factory.Remove(import.image) == S_OK;
      // An edge that could be removed found its place neither on a face nor in a wire. Recording
      // it makes the diagnosis fail.
      if (isUnused && dimension == 1) _Outcome.edgesOffMeshBoundaries.Insert(import.polyCell);
      // Clears the pointer of a removed cell so that GetImage doesn't return it. A cell that stays
      // in use keeps its entry.
      if (import.image->IsRemoved()) import.image = nullptr;
    }
  }
}
