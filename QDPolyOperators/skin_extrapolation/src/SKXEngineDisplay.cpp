/*
 * Sends arrows, annotations and whole objects to _VisuAdapter, so that the border and its
 * extension can be followed on screen. The input arrows need only the vertices, edges and faces of
 * the skin, while the later displays read the new vertex positions and copied edges, so these have
 * to be set first. Visu_Input_Arrows checks the switches for its three helpers, which draw
 * unconditionally; the displays of the extension check their own switch or get it as an argument.
 * Arrows between two points are reduced to a start, a direction and a length.
 */
#include "SKXUtilities.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "skin_extrapolation/SKXEngine.h"

// Displays the run. Nothing in this file makes or changes objects.

namespace {

// Positions of names on their arrows, as shares of the length. The names of the two edges at a vertex have to stay
// apart.
constexpr double AnchorLeft = 0.25, AnchorMean = 1 / 3.0, AnchorMiddle = 0.5, AnchorRight = 0.75;

}  // namespace

// The name is placed at a share of the length: with length 20 and anchor 0.25 it is 5 away from
// the start. With length 0 it is at the start, whatever the anchor.
void SKXEngine::Visu_Arrow(const ZEOUnicodeString& name, const ZEOMathPoint& start, const ZEOMathDirection& direction,
                           double length, const C3_t& color, double anchor) const {
  _VisuAdapter->Create_Arrow_On_ArrowData({start, direction, length, color, name, start + anchor * length * direction});
}

// Displays nothing if both points coincide.
void SKXEngine::Visu_Arrow(const ZEOUnicodeString& name, const ZEOMathPoint& start, const ZEOMathPoint& end,
                           const C3_t& color, double anchor) const {
  // Without this test, a vertex that has not moved would give a zero vector, which has no
  // direction.
  const double length = start.DistanceTo(end);
  if (length <= _Tolerance.ResolutionForLengthTest()) return;
  Visu_Arrow(name, start, ZEOMathDirection(end - start), length, color, anchor);
}

// ---------------------------------------------------------------------------------------------------------------------
// Normals and directions of the border

void SKXEngine::Visu_Input_Arrows() const {
  const SKXVisuSwitches& switches = _VisuAdapter->GetSwitches();
  if (switches.SeeFaceNormals) Visu_FaceNormals();
  if (switches.SeeVtxTangents) {
    Visu_Sides("TgtV", false, &Side::tangent, 0);
    Visu_EdgeNormals();
  }
  if (switches.SeeVtxNormalsAll) Visu_Sides("NorV", false, &Side::normal, 0);
  if (switches.SeeVtxPerpendsAll) Visu_Sides("PerV", true, &Side::perpendicular, _ENG_ExtrapolLength);
  // Only the averaged directions may follow this return; a display with another switch has to be
  // placed above it.
  if (!switches.SeeVtxPerpendsAve) return;
  for (std::size_t k = 0; k < _Vertices.size(); ++k) {
    const VertexInf& vertex = _Vertices[k];
    Visu_Arrow(ZEOUnicodeString::Format("PerVA%d", static_cast<int>(k) + 1), vertex._PntVI, vertex._DirextFIELD,
               GetLength(vertex), STATICOLOR_blue, AnchorMean);
  }
}

void SKXEngine::Visu_FaceNormals() const {
  ZEOTopMathEvalToolKit evaluation(_Tolerance, _Configuration.Get());
  for (const auto& [face, orientation] : _ShellBody->GetDomain(1)->GetOrientedCells<ZEOFace>()) {
    ZEOMathPoint point;
    ZEOMathDirection normal;
    if (!SKX_HOLDS(evaluation.EvalPointAndNormalInFace(*face, point, normal) >= 0)) return;
    // The normal follows the orientation of the face in the shell, not that of its surface.
    if (orientation == -1) normal.Reverse();
    Visu_Arrow("NoF", point, normal, 0, STATICOLOR_white, AnchorMean);
  }
}

void SKXEngine::Visu_EdgeNormals() const {
  ZEOTopMathEvalToolKit evaluation(_Tolerance, _Configuration.Get());
  for (const EdgeInf& edge : _Edges) {
    ZEOMathPoint point;
    ZEOMathDirection normal;
    // The order matters: the normal is evaluated at the point that the first call finds. A failure
    // ends the display for the remaining edges, too.
    if (!SKX_HOLDS(evaluation.EvalPointOnEdge(*edge._BordurEdgeCell, 0.5, point) >= 0) ||
        !SKX_HOLDS(evaluation.EvalNormalOnFace(*edge._faceEI, *edge.rootEdge, point, normal) >= 0)) {
      return;
    }
    if (edge.faceOrientation == -1) normal.Reverse();
    Visu_Arrow("NorE", point, normal, 0, STATICOLOR_white, AnchorMean);
  }
}

// A suffix in the name shows whether the edge ends at the vertex ("_R") or starts there ("_L").
void SKXEngine::Visu_Sides(const char* name, bool isNumbered, ZEOMathDirection Side::*direction, double length) const {
  for (int k = 0; k < std::ssize(_Vertices); ++k) {
    const VertexInf& vertex = _Vertices[k];
    const ZEOUnicodeString ofVertex = isNumbered ? ZEOUnicodeString::Format("%s%d", name, k + 1) : name;
    for (const Side& side : vertex.sides) {
      // The first side belongs to the edge that ends at the vertex, if there is one. At the start
      // of an open border there is none, so the first side gets "_L". The test compares addresses,
      // so the loop must not copy the sides.
      const bool isRight = IsOnBorder(k - 1) && &side == &vertex.sides.front();
      Visu_Arrow(ofVertex + (isRight ? "_R" : "_L"), vertex._PntVI, side.*direction, length, STATICOLOR_white,
                 isRight ? AnchorRight : AnchorLeft);
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The extension

void SKXEngine::Visu_WireBody(bool isSeen, ZEOBody* wire, const char* name, const C3_t& color) const {
  if (isSeen && wire) _VisuAdapter->Visu_Object(*wire, name, color);
}

// An open border has no edges beyond its ends.
void SKXEngine::Visu_OffsetEdges(int first, int last, const C3_t& color) const {
  if (!_VisuAdapter->GetSwitches().SeeOffIni) return;
  for (int edge = first; edge <= last; ++edge) {
    // MakeOffsetEdge leaves no copy where both ends of an edge have merged into one vertex.
    ZEOEdge* copy = IsOnBorder(edge) ? GetEdge(edge)._OffsetEdgeCell : nullptr;
    if (copy) _VisuAdapter->Visu_Object(*copy, "OffsetEdge", color);
  }
}

void SKXEngine::Visu_LBodyProf(int first, int last, const C3_t& color) const {
  if (!_VisuAdapter->GetSwitches().SeeProfiles) return;
  const int count = static_cast<int>(_Vertices.size());
  for (int k = first; k <= last; ++k) {
    const VertexInf& vertex = GetVertex(k);
    // CutOut may pass positions beyond either end of a closed border, so the number is wrapped:
    // with 8 vertices, -1 gives "BP_8" and 8 gives "BP_1". Positions below -count would give wrong
    // numbers.
    Visu_Arrow(ZEOUnicodeString::Format("BP_%d", (k + count) % count + 1), vertex._PntVI, vertex._PntOffsetVertexPerp,
               color, AnchorMean);
  }
}

void SKXEngine::Visu_LTransitionSKX() const {
  if (!_VisuAdapter->GetSwitches().VisuTransitions) return;
  for (int edge = 0; edge < GetNbEdges(); ++edge) {
    // Edges removed by JoinCopies get no arrow, as both of their ends are at the same new
    // position.
    Visu_Arrow(ZEOUnicodeString::Format("TRend_%d", edge + 1), GetVertex(edge)._PntOffsetVertexPerp,
               GetVertex(edge + 1)._PntOffsetVertexPerp, GetEdge(edge).isTwisted ? STATICOLOR_red : STATICOLOR_blue,
               AnchorMiddle);
  }
}

// If the copies of the points are wrong, their movement is displayed, too.
void SKXEngine::Visu_LProblemPnt(const ProblemPnts& folds, const ProblemPnts& dispersion) const {
  // Both lists have one entry per edge, with ranks that count from 1 along the polyline. Edge
  // numbers count from 0 and are raised for the name: edge 2, rank 5 gives "DISP_E3P5".
  const SKXVisuSwitches& switches = _VisuAdapter->GetSwitches();
  const auto show = [&](int edge, const char* kind, int rank, const ZEOListValZEOMathPoint& points) {
    const ZEOUnicodeString name = ZEOUnicodeString::Format("%s_E%dP%d", kind, edge + 1, rank);
    _VisuAdapter->Make_Annot({points[rank], name, STATICOLOR_black});
    return name;
  };
  for (int edge = 0; edge < GetNbEdges(); ++edge) {
    const bool hasFolds = switches.SeeFoldEdges && folds[edge].Size() > 0;
    const bool hasDispersion = switches.SeeOffsetDispersion && dispersion[edge].Size() > 0;
    if (!hasFolds && !hasDispersion) continue;
    ZEOListValZEOMathPoint points, copies;
    GetEdge(edge)._BordurEdgeCell->GetPolyCurve()->GetPoints(&points);
    if (hasFolds) {
      for (const int rank : folds[edge]) show(edge, "FOLD", rank, points);
    }
    if (!hasDispersion) continue;
    // An edge with dispersion must have a copy with as many points as the edge itself, because the
    // same rank is used in both lists.
    GetEdge(edge)._OffsetEdgeCell->GetPolyCurve()->GetPoints(&copies);
    const bool isToCorrect = _ENG_OffsetDispersionType == OffsetDispersionType_KORRECT;
    for (const int rank : dispersion[edge]) {
      Visu_Arrow(show(edge, "DISP", rank, points), points[rank], copies[rank],
                 isToCorrect ? STATICOLOR_cyan : STATICOLOR_red, AnchorMean);
    }
  }
}
