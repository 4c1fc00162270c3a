/*
 * Extends a polyhedral skin beyond chosen edges of its border, by moving a copy of the border
 * outwards and spanning new faces between both. PreEXTRAPOL collects the edges in border order and
 * moves them, AnaEXTRAPOL repairs twisted places of the moved copy, and RunEXTRAPOL builds and
 * checks the faces. The last two call the phase before them if its result is missing, so the
 * inputs have to be set first. The phases share _Edges and _Vertices, which are rebuilt with finer
 * edges if the plain move fails.
 */
#include "skin_extrapolation/SKXEngine.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "SKXUtilities.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathStream/ZEOTraceOtherWay.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPointMap.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyMeetingFinder.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyCheckUp.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"
#include "public/ZEOQDPolyRibbonWireWireTopOper.h"

CompDirextType_t STATIC_CompDirextTypeCUR = CompDirextType_AVERAGELPERPEND;
FoldEdgesType_t STATIC_FoldEdgesTypeCUR = FoldEdgesType_NONE;
OffsetDispersionType_t STATIC_OffsetDispersionTypeCUR = OffsetDispersionType_NONE;
NormalType_t STATIC_NormalType = NormalType_NVEF;
double STATIC_CompDirextAngleMinDeg = 15.0;
double STATIC_NormalAngleRotationDegCUR = 0.0;
int STATIC_korrTangEDNBAVE = 0;
// This and the next one are read by MakeFaces at each call, so a change also affects engines that
// exist already.
int STATIC_WWR_IsoTopoCoupling = 1;
int STATIC_WWR_SkeletonMode = 0;

namespace {

constexpr char EdgesAreNoBorder[] = "QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243";
constexpr char FacesCross[] = "QDPolyInPolyRibbonWireWireIntersectionInRes_ERR_9242";

// Reads a treatment: 0 none, 1 analyse, 2 correct. Returns false for any other value. `type` isn't changed if there is
// no text.
template <class Type>
bool ReadTreatment(const char* variable, const char* text, const char* typeName, Type none, Type& type) {
  if (!text) return true;
  const int treatment = std::atoi(text);
  if (!SKX_HOLDS(0 <= treatment && treatment <= 2)) return false;
  // Needs consecutive enumerators: a treatment of 2 has to give the value two above `none`.
  type = static_cast<Type>(none + treatment);
  ZEOKVXOutput::GetOut().Print("=== SKXEngine::Set_Fields_From_Environment_Variables_Only : %s %d : %s %d\n", variable,
                               treatment, typeName, type);
  return true;
}

// Sets the flag if the text is 0 or 1. Other texts leave it as it is.
void ReadFlag(const char* text, bool& flag) {
  // -1 stands for a missing text. It is neither 0 nor 1, so the flag keeps its value.
  const int value = text ? std::atoi(text) : -1;
  if (value == 0 || value == 1) flag = value == 1;
}

}  // namespace

// The adapter is made once per engine, so a maker installed later has no effect on this one.
SKXEngine::SKXEngine(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration)
    : ZEOQDPolyBasicEngine(factory, configuration), _VisuAdapter(SKXVisuAdapterXXX::Make_SKXVisuAdapter()) {
  ReadVariables();
  ZEOKVXOutput::GetOut().Print(
      "=== SKXEngine::ENG_Set_Fields_From_GLOBAL_Variables_And_Environment_Variables_CheckNON : "
      "_Reject_TWI_Transitions %s\n",
      _Reject_TWI_Transitions ? "TRUE" : "FALSE");
}

// Stops at the first variable with an invalid value.
void SKXEngine::ReadVariables() {
  using Variables = ZEOQDPolyVariables;
  if (!ReadTreatment("SKXfold", Variables::SKXfold, "FoldEdgesType", FoldEdgesType_NONE, _ENG_FoldEdgesType)) return;
  if (!ReadTreatment("SKXdisp", Variables::SKXdisp, "OffsetDispersionType", OffsetDispersionType_NONE,
                     _ENG_OffsetDispersionType)) {
    return;
  }
  ReadFlag(Variables::SKXniou, _Build_niouBodyWireINP_ProblemXXX);
  // The variable asks to keep what the field rejects, so the value is inverted below. If the
  // variable isn't set, twisted transitions are rejected.
  bool keepsTwisted = false;
  ReadFlag(Variables::SKXkeeptwi, keepsTwisted);
  _Reject_TWI_Transitions = !keepsTwisted;
}

// Only checks ranges. The UNK types pass here, but make MoveBorder fail later, in AverageSides or
// Make_VertexInf_ONE_DirextFIELD.
HRESULT SKXEngine::ENG_CheckSettings() const {
  const bool isGood =
      SKX_HOLDS(CompDirextType_UNK <= _ENG_CompDirextType && _ENG_CompDirextType <= CompDirextType_LINEPLUSEDGINC2) &&
      SKX_HOLDS(NormalType_UNK <= _NormalType && _NormalType <= NormalType_NVAV) &&
      SKX_HOLDS(0 <= _korrTangEDNBAVE && _korrTangEDNBAVE <= 1) &&
      SKX_HOLDS(FoldEdgesType_NONE <= _ENG_FoldEdgesType && _ENG_FoldEdgesType <= FoldEdgesType_KORRECT) &&
      SKX_HOLDS(OffsetDispersionType_NONE <= _ENG_OffsetDispersionType &&
                _ENG_OffsetDispersionType <= OffsetDispersionType_KORRECT);
  return isGood ? S_OK : E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Inputs

HRESULT SKXEngine::ENG_SetShellBody(ZEOBody* shell) {
  _ShellBody = shell;
  return SKX_HOLDS(_ShellBody) ? S_OK : E_FAIL;
}

HRESULT SKXEngine::ENG_SetLength(double length) {
  // Stored before the check, so a rejected length replaces the old one too. PreEXTRAPOL itself
  // only asks for more than zero.
  _ENG_ExtrapolLength = length;
  const bool isSound = length > _Tolerance.ResolutionForLengthTest() && length <= _Tolerance.ModelSize();
  return SKX_HOLDS(isSound) ? S_OK : E_FAIL;
}

HRESULT SKXEngine::ENG_Set_ENG_EdgeListINP_and_TypeSKXInput(const ZEOListPtrZEOEdge& edges) {
  if (!SKX_HOLDS(edges.Size() != 0)) return E_FAIL;
  _ENG_EdgeListINP = edges;
  // Orientations of an earlier wire would be matched by position with the new edges in TakeEdges.
  _OrientationsINP.RemoveAll();
  return S_OK;
}

// For an open wire, the orientations of the edges are ignored.
HRESULT SKXEngine::ENG_Set_ENG_WireBodyINP_and_TypeSKXInput(ZEOBody* wireBody) {
  const auto* wire = wireBody && wireBody->GetNbDomains() == 1 ? ZEOKVXCast<ZEOWire>(wireBody->GetDomain(1)) : nullptr;
  if (!SKX_HOLDS(wire)) return E_FAIL;
  ZEOListPtrZEOEdge edges;
  ZEORawCollint orientations;
  for (const auto& [edge, orientation] : wire->GetOrientedCells<ZEOEdge>()) {
    edges.Append(edge);
    orientations.Append(orientation);
  }
  if (ENG_Set_ENG_EdgeListINP_and_TypeSKXInput(edges) < 0) return E_FAIL;
  // Has to come after the call above, which clears the orientations.
  if (wire->IsClosed()) _OrientationsINP = orientations;
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

unsigned char SKXEngine::PreEXTRAPOL() {
  TraceOperator_KVXOUT(__func__);
  _WWR_WireBodyOffEnd = nullptr;
  _HasDents = _MovesEachPoint = false;
  _Reason = nullptr;
  // The order counts: MakeBorder fills _Edges, HalveClosedEdge may divide its only edge, and
  // MoveBorder makes the vertices and copies from what these two leave.
  if (ENG_CheckSettings() < 0 || !SKX_HOLDS(_ShellBody && _ENG_ExtrapolLength > 0) || !MakeBorder() ||
      !HalveClosedEdge() || !MoveBorder() || !CorrectProblemEdges()) {
    // AnaEXTRAPOL takes a filled list as a sign that this phase has succeeded, so nothing may
    // remain after a failure.
    _Edges.clear();
    return 0;
  }
  Trace_Records();
  _WWR_WireBodyWirIni = BuildWireBody(&EdgeInf::_BordurEdgeCell);
  Visu_Input_Arrows();
  Visu_WireBody(_VisuAdapter->GetSwitches().SeeWirIni, _WWR_WireBodyWirIni, "WireBodyWirIni", STATICOLOR_red);
  Visu_LBodyProf(0, static_cast<int>(_Vertices.size()) - 1, STATICOLOR_white);
  Visu_OffsetEdges(0, GetNbEdges() - 1, STATICOLOR_yellow);
  return SetProgressValue(50) >= 0;
}

// Makes the vertices, their directions and the copies of the edges anew from _Edges and
// _ENG_ExtrapolLength. So it can be repeated after either has changed, as FillSlot and
// MoveEachPoint do.
unsigned char SKXEngine::MoveBorder() {
  if (!MakeVertexInfs()) return 0;
  for (std::size_t k = 0; k < _Vertices.size(); ++k) {
    VertexInf& vertex = _Vertices[k];
    // The direction starts from the mean perpendicular that MakeSides computes, and GetLength
    // below needs both the sides and the direction.
    if (!MakeSides(static_cast<int>(k)) || !Make_VertexInf_ONE_DirextFIELD(vertex)) return 0;
    SetOffsetVI_VertexPerp(vertex, vertex._PntVI + GetLength(vertex) * vertex._DirextFIELD);
  }
  Resolve_Confusion_LVertex_OffsetVertexPerp();
  for (int edge = 0; edge < GetNbEdges(); ++edge) {
    if (!MakeOffsetEdge(edge)) return 0;
  }
  return 1;
}

unsigned char SKXEngine::AnaEXTRAPOL() {
  TraceOperator_KVXOUT(__func__);
  if (_Edges.empty() && !PreEXTRAPOL()) return 0;
  // Set in advance, so that it is in place if a step below or MakeFaces fails. MakeSides may
  // replace it with a more exact reason.
  _Reason = FacesCross;
  // Tries three ways in turn: fill a slot, cut out the twists, move each point separately. The
  // last one is also used if cutting succeeds but leaves dents.
  if (!FillSlot() && (!CutOutTwists() || _HasDents) && !MoveEachPoint()) return 0;
  if (std::ranges::any_of(_Edges, &EdgeInf::isCorrected)) Trace_LTransitionSKX_Intersections_Type();
  _WWR_WireBodyOffEnd = BuildWireBody(&EdgeInf::_OffsetEdgeCell);
  Visu_WireBody(_VisuAdapter->GetSwitches().SeeOffEnd, _WWR_WireBodyOffEnd, "WireBodyOffEnd", STATICOLOR_blue);
  return SKX_HOLDS(_WWR_WireBodyOffEnd) && SetProgressValue(60) >= 0;
}

// If only a slot is extended, and its sides are nearer to each other than twice the length, they meet halfway.
unsigned char SKXEngine::FillSlot() {
  const VertexInf &start = _Vertices.front(), &end = _Vertices.back();
  const ZEOMathDirection way = start._DirextFIELD;
  const double width = (end._PntVI - start._PntVI) * way, length = _ENG_ExtrapolLength;
  // Opposite directions add up to zero. A closed border has no two ends that could face each
  // other.
  const bool isSlot = !_WireBodyIsClosed && (way + end._DirextFIELD).Norm() <= _Tolerance.EpsgForAngleTest();
  // With a length of 5, a slot that is 6 wide is filled by moving both sides by 3. One that is 10
  // wide is left to the usual way, because its sides don't pass each other. A negative width means
  // that the ends lead away from each other.
  if (!isSlot || width <= 0 || width >= 2 * length) return 0;
  const ZEOMathPlane middle(start._PntVI + width / 2 * way, way);
  const auto isInTheMiddle = [&](const VertexInf& vertex) {
    return std::abs(middle.GetSignedDistance(vertex._PntOffsetVertexPerp)) <= _Tolerance.ResolutionForLengthTest();
  };
  // MoveBorder reads the length from this field, so it is replaced for the attempt and restored
  // right after it, whether that succeeds or not.
  _ENG_ExtrapolLength = width / 2;
  // A vertex that ends beside the middle plane shows that the border has more than the two sides
  // of a slot.
  const bool isFilled = MoveBorder() && CutOutTwists() && std::ranges::all_of(_Vertices, isInTheMiddle);
  _ENG_ExtrapolLength = length;
  // Uses the restored length, because AnaEXTRAPOL goes on with these copies.
  if (!isFilled) MoveBorder();  // there is space beside the slot
  return isFilled;
}

// Moves each point of the border separately, as if it were a vertex. Needed if points inside edges collide, or if sides
// of a flat skin pass each other without a twisted edge. Returns false if that fails, or was done before.
unsigned char SKXEngine::MoveEachPoint() {
  if (_MovesEachPoint) return 0;
  // Also makes CutOutTwists look for copies in a plane when no edge is twisted. Stays set until
  // the next PreEXTRAPOL, so the edges aren't divided again.
  _MovesEachPoint = true;
  if (!DivideEdges() || !MoveBorder() || !CutOutTwists() || !JoinPieces()) return 0;
  // Both wires have to come from the same new edges, because MakeFaces couples them edge by edge.
  _WWR_WireBodyWirIni = BuildWireBody(&EdgeInf::_BordurEdgeCell);
  _WWR_WireBodyOffEnd = BuildWireBody(&EdgeInf::_OffsetEdgeCell);
  return SKX_HOLDS(_WWR_WireBodyOffEnd);
}

unsigned char SKXEngine::CutOutTwists() {
  const int count = GetNbEdges();
  for (int edge = 0; edge < count; ++edge) _Edges[edge].isTwisted = IsTwisted(edge);
  Trace_LTransitionSKX_Intersections_Type();
  Visu_LTransitionSKX();
  const bool isAnyTwisted = std::ranges::any_of(_Edges, &EdgeInf::isTwisted);
  // AnaEXTRAPOL answers this failure with MoveEachPoint, which divides the edges first.
  if (isAnyTwisted && !AreStraight()) return 0;
  if (isAnyTwisted || _MovesEachPoint) {
    const std::vector<CopyInPlane> copies = FindCopiesInPlane();
    // MoveInPlane then decides the result alone; no rows or spikes are cut out afterwards.
    if (!copies.empty()) return MoveInPlane(copies);
  }

  const auto isLeftOut = [&](int edge) { return IsLeftOut(GetEdge(edge)); };
  // On a closed border, the walk has to begin at an edge that stays, or a row of twisted edges
  // could be split between the end and the start of the list. If edges 7, 0 and 1 of 8 are left
  // out, it runs from 2 to 9, and 7, 8 and 9 stand for that row.
  int start = 0;
  while (_WireBodyIsClosed && start < count && isLeftOut(start)) ++start;
  if (!SKX_HOLDS(start < count)) return 0;  // otherwise nothing is left of the border

  // Successive twisted edges are cut out together, including those between them whose copies are points.
  for (int first = start, last; first < start + count; first = last + 1) {
    last = first;
    if (!GetEdge(first).isTwisted) continue;
    for (int next = first + 1; next < start + count && IsOnBorder(next) && isLeftOut(next); ++next) {
      // Only a twisted edge extends the row. If 3 and 5 are twisted and 4 and 6 are points, the
      // row is 3 to 5, and the outer loop goes on at 6.
      if (GetEdge(next).isTwisted) last = next;
    }
    if (!CutOutTwistedRow(first, last)) return 0;
  }
  return CutOutSpikes();
}

// Only straight copies can be cut.
bool SKXEngine::AreStraight() const {
  // Two points are a single segment. An edge with a third point doesn't count as straight, even if
  // the points are in line.
  return std::ranges::all_of(
      _Edges, [](const EdgeInf& edge) { return edge._BordurEdgeCell->GetPolyCurve()->GetNbPoints() == 2; });
}

unsigned char SKXEngine::RunEXTRAPOL() {
  TraceOperator_KVXOUT(__func__);
  if (!_WWR_WireBodyOffEnd && !AnaEXTRAPOL()) return 0;
  // Faces that fail a check get one more attempt with separately moved points; MoveEachPoint
  // refuses a second one. After an interruption there is no new attempt, because the failure then
  // says nothing about the geometry.
  if (!MakeFaces() && (HasBeenInterrupted() || !MoveEachPoint() || !MakeFaces())) return 0;
  if (_MovesEachPoint) ZEOTraceOtherWay("each point of the border moved by itself");
  return SetProgressValue(80) >= 0;
}

unsigned char SKXEngine::MakeFaces() {
  // The new faces lie on the left of the moved border.
  ZEOQDPolySubOperator ribbon(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyRibbonWireWireTopOper(&_PolyFactory, topData, _WWR_WireBodyOffEnd, _WWR_WireBodyWirIni, 1);
  });
  if (!SKX_HOLDS(ribbon)) return 0;
  // Ties each moved point to the vertex it came from, so that the new faces follow the computed
  // directions.
  for (const VertexInf& vertex : _Vertices) ribbon->SetCouplingPoints(*vertex._OffsetVertexPerp, *vertex._vtx);
  for (const EdgeInf& edge : _Edges) {
    // Has to come before the copy is dereferenced. BuildWireBody also allows for edges without
    // one.
    if (edge.ranks.Size() == 0) continue;
    ribbon->SetCouplingCurves(*edge._OffsetEdgeCell, *edge._BordurEdgeCell, edge.ranksOfCopy, edge.ranks);
  }
  if (STATIC_WWR_IsoTopoCoupling != 0) ribbon->EnableTopologicalCouplingMode();
  if (STATIC_WWR_SkeletonMode != 0) ribbon->EnableSkeletonMode();
  // The tests below take the place of the operator's own final check.
  ribbon->DisableFinalAutoCheck();
  if (!SKX_HOLDS(ribbon.Run() == S_OK)) return 0;
  // Set before the tests, so the body is also there after a failed one. Only the return value
  // tells whether it passed.
  _ENG_ResultBody = _Working.Add(ribbon.TakeResult());
  ZEOListPtrZEOFace faces;
  ZEOListPtrZEOCell copies, edges;
  ribbon->GetRibbonFacesWithOriginCells(faces, copies, edges);
  if (!SKX_HOLDS(!IsFolded(faces, edges))) return 0;
  ZEOQDPolyCheckUp::CheckTopo(_ENG_ResultBody, 0, _Configuration.Get(), 1);
  // Sides of a bay may touch, but not pass over each other.
  return SKX_HOLDS(_ToolKit.IsZEOBodyReady(*_ENG_ResultBody)) &&
         SKX_HOLDS(!_ToolKit.IsSelfIntersecting(*_ENG_ResultBody, 2)) && SKX_HOLDS(!AreInSkin());
}

// Returns whether new faces pass through the skin or overlap it, because then they couldn't be joined with it. Only
// checks triangles of the skin near the new faces.
bool SKXEngine::AreInSkin() const {
  // New faces and nearby triangles of the skin go into one mesh, the new ones first. So a single
  // run of the finder covers both, and the number of a triangle tells where it came from.
  const ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  ZEOMathPointMap<int> vertexAt;
  const auto addVertex = [&](const ZEOMathPoint& place) {
    // Equal places share one vertex, so the new faces are connected with the skin along the old
    // border, as they will be once joined.
    const auto [known, isNew] = vertexAt.try_emplace(place);
    if (isNew) known->second = mesh->AddVertex(place);
    return known->second;
  };
  using Point = ZEOMathPoint;
  const auto add = [&](const Point& a, const Point& b, const Point& c) {
    // Separate initializers fix the order in which vertices are numbered. C++ leaves the order of
    // evaluating function arguments open.
    const int first = addVertex(a), second = addVertex(b), third = addVertex(c);
    mesh->AddTriangle(first, second, third);
  };
  const auto forEach = [](const ZEOBody& body, const auto& visit) {
    for (const ZEOCell* face : body.GetCells(2)) {
      const ZEOPolyMeshView view = static_cast<const ZEOFace*>(face)->GetPolySurface()->GetMesh()->GetView();
      for (int t = 0; t < view.count; ++t) {
        const auto [a, b, c] = view.GetVertices(view.GetTriangleId(t));
        visit(view.position[a], view.position[b], view.position[c]);
      }
    }
  };
  const auto getBox = [](const Point& a, const Point& b, const Point& c) {
    ZEOMathBox box(a, b);
    box.Add(c);
    return box;
  };
  std::vector<ZEOMathBox> boxes;
  forEach(*_ENG_ResultBody, [&](const Point& a, const Point& b, const Point& c) {
    boxes.push_back(getBox(a, b, c));
    add(a, b, c);
  });
  const int nbNew = mesh->GetNbTriangles();
  ZEOBoxTree tree;
  tree.Build(boxes);
  const Point low = tree.GetBox().GetLow(), high = tree.GetBox().GetHigh();
  // Most triangles of a large skin lie beyond one side of all new faces.
  const auto areBeyond = [&](double a, double b, double c, int axis) {
    // The three corners have to be beyond the same side. A triangle with corners beyond opposite
    // sides may still pass through the box.
    const double least = low.GetCoord(axis), most = high.GetCoord(axis);
    return (a > most && b > most && c > most) || (a < least && b < least && c < least);
  };
  forEach(*_ShellBody, [&](const Point& a, const Point& b, const Point& c) {
    if (areBeyond(a.GetX(), b.GetX(), c.GetX(), 0) || areBeyond(a.GetY(), b.GetY(), c.GetY(), 1) ||
        areBeyond(a.GetZ(), b.GetZ(), c.GetZ(), 2)) {
      return;
    }
    const ZEOMathBox box = getBox(a, b, c);
    bool isNear = false;
    // After the first hit the filter refuses further boxes, which ends the search early.
    tree.ForEach([&](const ZEOMathBox& other) { return !isNear && box.IsIntersecting(other); },
                 [&](int) { isNear = true; });
    if (isNear) add(a, b, c);
  });

  const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  body->MakeFace(mesh.Get());
  ZEOPolyMeetingFinder finder(_Tolerance);
  finder.SetWithContacts(1);
  finder.Run(*body);
  return std::ranges::any_of(finder.GetMeetings(), [nbNew](const ZEOPolyMeeting& meeting) {
    // Triangles count from 1, so with 8 new ones, a meeting of 3 and 11 is between a new face and
    // the skin. Meetings of 2 and 5, or of 9 and 11, are within one of them and don't matter here.
    // Contacts are normal along the border.
    return meeting.kind != ZEOPolyMeeting::Contact && (meeting.element[0] <= nbNew) != (meeting.element[1] <= nbNew);
  });
}

// Returns whether one of the new faces is turned over, compared with the skin's normals where its triangles start.
bool SKXEngine::IsFolded(const ZEOListPtrZEOFace& faces, const ZEOListPtrZEOCell& edges) const {
  // Leads from the border edge at which a new face starts, as given in `edges`, back to its entry
  // in _Edges.
  ZEOMapOfPtrToInt positionOf;
  for (int edge = 0; edge < GetNbEdges(); ++edge) positionOf.Insert(_Edges[edge]._BordurEdgeCell, edge);
  for (int k = 1; k <= faces.Size(); ++k) {
    const EdgeInf& edge = _Edges[positionOf.Get(edges[k])];
    // GetNormals returns an empty list if an evaluation fails. Then no corner finds a normal
    // below, and the face isn't compared.
    const std::vector<ZEOMathDirection> normals = GetNormals(edge);
    ZEOListValZEOMathPoint points;
    edge._BordurEdgeCell->GetPolyCurve()->GetPoints(&points);
    ZEOMathPointMap<ZEOMathDirection> normalAt;
    for (std::size_t rank = 0; rank < normals.size(); ++rank) {
      // The list of points counts from 1, the normals from 0.
      normalAt[points[static_cast<int>(rank) + 1]] = normals[rank];
    }
    const ZEOPolyMeshView mesh = faces[k]->GetPolySurface()->GetMesh()->GetView();
    for (int t = 0; t < mesh.count; ++t) {
      const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(t));
      const ZEOMathVector ab = mesh.position[b] - mesh.position[a], ac = mesh.position[c] - mesh.position[a];
      const double longest = std::sqrt(std::max(ab.SquareNorm(), ac.SquareNorm()));
      for (const int corner : {a, b, c}) {
        const auto start = normalAt.find(mesh.position[corner]);
        // Corners on the moved copy have no normal of the skin to compare with.
        if (start == normalAt.end()) continue;
        // The product is about the longer side times the height of the triangle, negative if it is
        // turned over. So only heights above the resolution count: with a resolution of 0.001 and
        // a side of 10, the limit is -0.01, and a turned sliver of height 0.0005 gives -0.005 and
        // passes.
        if ((ab ^ ac) * start->second < -_Tolerance.GetResolution() * longest) return true;
      }
    }
  }
  return false;
}

// ---------------------------------------------------------------------------------------------------------------------
// The border

// All edges have to lie on the same border of the skin.
unsigned char SKXEngine::MakeBorder() {
  // Follows the border from the first edge only. TakeEdges then finds out whether the other edges
  // are on it too.
  ZEOQDPolySubOperator boundary(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, _ShellBody, nullptr, _ENG_EdgeListINP.Get(1),
                                        ZEOPropagatePoint);
  });
  // Set before the steps that may fail and cleared after the last one, so it remains exactly when
  // one of them fails.
  _Reason = EdgesAreNoBorder;
  const bool hasBorder = boundary.Run() == S_OK;
  const auto* ring = hasBorder ? ZEOKVXCast<ZEOWire>(boundary.GetResult()->GetDomain(1)) : nullptr;
  if (!SKX_HOLDS(ring) || !TakeEdges(*ring)) return 0;
  _Reason = nullptr;
  return 1;
}

// Takes the edges in the order and direction of the border.
unsigned char SKXEngine::TakeEdges(const ZEOWire& ring) {
  const int nbOnRing = ring.GetNbEdges();
  ZEOMapOfPtrToInt rankOf;
  for (int rank = 1; rank <= nbOnRing; ++rank) rankOf.Insert(ring.GetEdge(rank), rank);
  std::vector<bool> isAsked(nbOnRing);
  int nbAsked = 0, sense = 0;
  for (int k = 1; k <= _ENG_EdgeListINP.Size(); ++k) {
    const int rank = rankOf.Get(_ENG_EdgeListINP[k]);
    // Ranks start at 1, so 0 is free to mean that the edge isn't on this border.
    if (!SKX_HOLDS(rank > 0)) return 0;
    if (_OrientationsINP.Size() > 0) {
      short onRing = 1;
      ring.GetEdge(rank, &onRing);
      // The product is 1 if the given wire passes the edge in the direction of the border, and -1
      // if against it. Orientations of -1 and -1 give 1. A change of sign means that the wire
      // turns back.
      if (!SKX_HOLDS(sense == 0 || sense == onRing * _OrientationsINP[k])) return 0;
      sense = onRing * _OrientationsINP[k];
    }
    // An edge that is given twice counts once, or the comparisons with the number of edges below
    // would be wrong.
    nbAsked += !isAsked[rank - 1];
    isAsked[rank - 1] = true;
  }

  const bool isClosed = ring.IsClosed();
  // If only some edges of a closed border are asked for, they are treated as an open row.
  _WireBodyIsClosed = isClosed && nbAsked == nbOnRing;
  // Goes back to the beginning of the row, on a closed border also past its start. If ranks 8, 1
  // and 2 of 8 are asked for, beginning with 1, `first` goes from 0 to 7, and the loop below takes
  // 7, 8 and 9, which are ranks 8, 1 and 2.
  int first = rankOf.Get(_ENG_EdgeListINP[1]) - 1;
  const auto getBefore = [&](int rank) { return rank > 0 ? rank - 1 : isClosed ? nbOnRing - 1 : -1; };
  while (!_WireBodyIsClosed && getBefore(first) >= 0 && isAsked[getBefore(first)]) first = getBefore(first);
  _Edges.clear();
  for (int k = first; k < first + nbAsked; ++k) {
    // Refuses rows with gaps: on an open border with positions 0, 1 and 3 asked for, it fails at
    // 2.
    if (!SKX_HOLDS((k < nbOnRing || isClosed) && isAsked[k % nbOnRing])) return 0;
    short orientation = 1;
    ZEOEdge* edge = ring.GetEdge(k % nbOnRing + 1, &orientation);
    if (!MakeEdgeInf(*edge, orientation)) return 0;
  }
  return 1;
}

// If the border consists of a single edge, divides it, so that each edge has two different ends.
unsigned char SKXEngine::HalveClosedEdge() {
  const ZEOEdge& edge = *_Edges.front()._BordurEdgeCell;
  if (edge.GetStartVertex() != edge.GetEndVertex()) return 1;
  // A closed curve with 9 points is divided at point 5, with four segments on each side.
  return Disconnect_ProblemEdges({{(edge.GetPolyCurve()->GetNbPoints() + 1) / 2}});
}

unsigned char SKXEngine::MakeEdgeInf(ZEOEdge& edge, short orientation) {
  ZEOTopObject* bounded = nullptr;
  const int nbFaces = edge.GetBoundedTopObjects(_ShellBody, &bounded, nullptr, 1);
  auto* face = ZEOKVXCast<ZEOFace>(bounded);
  short faceOrientation = 1;
  // An edge with faces on both sides is inside the skin and can't be extended.
  if (!SKX_HOLDS(nbFaces == 1 && face)) return 0;
  face->GetOrientationInBody(*_ShellBody, faceOrientation);
  // Border edge and root edge are the same at first. They differ for a piece of a divided edge,
  // whose normals are read from the root edge, counted from firstRank.
  _Edges.push_back({&edge, &edge, orientation, face, faceOrientation});
  return SKX_HOLDS(edge.GetPolyCurve());
}

// Returns false if the border passes a vertex twice.
unsigned char SKXEngine::MakeVertexInfs() {
  _Vertices.clear();
  ZEOSetOfPtr passed;
  const auto add = [&](ZEOVertex* vertex) {
    VertexInf& inf = _Vertices.emplace_back();
    inf._vtx = vertex;
    vertex->GetPoint(inf._PntVI);
    return SKX_HOLDS(passed.Insert(vertex) == S_OK);
  };
  for (const EdgeInf& edge : _Edges) {
    const ZEOEdge& cell = *edge._BordurEdgeCell;
    // Takes the vertex where the edge begins along the border, so edge k leads from vertex k to
    // vertex k + 1.
    if (!add(edge._orieEI == 1 ? cell.GetStartVertex() : cell.GetEndVertex())) return 0;
  }
  const EdgeInf& last = _Edges.back();
  const ZEOEdge& cell = *last._BordurEdgeCell;
  // Three edges of an open border have four vertices. On a closed one, the last edge ends at the
  // first vertex, which is in the list already.
  return _WireBodyIsClosed || add(last._orieEI == 1 ? cell.GetEndVertex() : cell.GetStartVertex());
}

// Returns null if there are no edges.
ZEOBody* SKXEngine::BuildWireBody(ZEOEdge* EdgeInf::*member) {
  ZEOWire* wire = nullptr;
  for (const EdgeInf& edge : _Edges) {
    // Skipped edges leave no trace, and the wire is only created at the first one present, so no
    // empty wire is made.
    if (!(edge.*member)) continue;
    if (!wire) wire = _PolyFactory.CreateWire();
    wire->AddCell(*(edge.*member), edge._orieEI);
  }
  if (!wire) return nullptr;
  ZEOBody* body = _Working.Add(_PolyFactory.CreateBody());
  body->AddDomain(*wire);
  return body;
}
