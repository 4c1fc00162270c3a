/*
 * Writes the state of the engine to the trace output: its edges and vertices, the outcome for the
 * offset copies, and the problem points. The methods are const and only read what other steps have
 * stored. Summaries are written on each call, while details depend on the global trace variables.
 * Edges and vertices are numbered from 1 in the output, although the vectors start at 0.
 */
#include <algorithm>
#include <cstdlib>
#include <string>

#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyVariables.h"
#include "skin_extrapolation/SKXEngine.h"

void SKXEngine::TraceOperator_KVXOUT(const char* method) const {
  ZEOKVXOutput::GetOut().Print("=== SKXEngine::%s : Length %+5.1f\n", method, _ENG_ExtrapolLength);
}

void SKXEngine::Trace_Records() const {
  if (!ZEOQDPolyVariables::SKXGLOBAL_traceALL) return;
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  // The width is the number of digits of the highest edge number, for example 2 for 12 edges, so
  // that the columns line up. It is a minimum, so a longer vertex number is still written in full.
  const int width = static_cast<int>(std::to_string(GetNbEdges()).size());
  out.Print("=== SKXEngine::Trace_Map_Edge_EdgeInf : _Map_Edge_EdgeInf.Size() %d\n", GetNbEdges());
  for (int k = 0; k < GetNbEdges(); ++k) {
    const EdgeInf& edge = _Edges[k];
    // Edge k runs from vertex k to vertex k + 1 in border order, so GetVertex is also called with
    // the number of edges.
    out.Print("=== SKXEngine::Trace_EdgeInf [%*d] E %6u : _orieEI %+2d : OriV : VO[0] %6u : VO[1] %6u\n", width, k + 1,
              edge._BordurEdgeCell->GetTag(), edge._orieEI, GetVertex(k)._vtx->GetTag(),
              GetVertex(k + 1)._vtx->GetTag());
  }
  const int nbVertices = static_cast<int>(_Vertices.size());
  out.Print("=== SKXEngine::Trace_Map_Vertex_VertexInf : _Map_Vertex_VertexInf.Size() %d\n", nbVertices);
  for (int k = 0; k < nbVertices; ++k) {
    const VertexInf& vertex = _Vertices[k];
    const int nbSides = static_cast<int>(vertex.sides.size());
    out.Print("VertexInf : [%*d] : _vtx %6u : NE %d : LenComp T : Len %+13.6f : N(Tang,Norm,Perp,Face) %d\n", width,
              k + 1, vertex._vtx->GetTag(), nbSides, GetLength(vertex), nbSides);
  }
  out << "\n";
}

// Writes how many copies run along their edges, how many are twisted, and how many have been corrected.
void SKXEngine::Trace_LTransitionSKX_Intersections_Type() const {
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  const char* const method = "=== SKXEngine::Trace_LTransitionSKX_Intersections_Type";
  const int width = static_cast<int>(std::to_string(GetNbEdges()).size());
  const int nbTwisted = static_cast<int>(std::ranges::count(_Edges, true, &EdgeInf::isTwisted));
  const int nbCorrected = static_cast<int>(std::ranges::count(_Edges, true, &EdgeInf::isCorrected));
  // The untroubled copies are what remains: of 12 edges with 2 twisted and 1 corrected, 9. This
  // holds only while no edge has both flags set.
  out.Print("%s : NTransitions %d : n_OKX %*d : n_TWI %*d", method, GetNbEdges(), width,
            GetNbEdges() - nbTwisted - nbCorrected, width, nbTwisted);
  if (nbCorrected > 0) out.Print(" : n_COR %*d", width, nbCorrected);
  out << "\n";
  if (!ZEOQDPolyVariables::SKXGLOBAL_traceALL) return;
  // The pointer to member lets one loop serve both flags. A type without edges gets no line.
  const auto list = [&](const char* type, int count, bool EdgeInf::*member) {
    if (count == 0) return;
    out.Print("%s : Transitions %s : %*d :", method, type, width, count);
    for (int k = 0; k < GetNbEdges(); ++k) {
      if (_Edges[k].*member) out.Print(" [%*d]", width, k + 1);
    }
    out << "\n";
  };
  list("TWI", nbTwisted, &EdgeInf::isTwisted);
  list("COR", nbCorrected, &EdgeInf::isCorrected);
}

// Always writes the number of points, but their positions only if "SKXGLOBAL_traceTUF" requests it.
void SKXEngine::Trace_ProblemEdges(const char* kind, const ProblemPnts& points) const {
  // The lists must match _Edges by index, as Eval_ProblemEdges builds them.
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  int count = 0;
  for (const ZEORawCollint& ofEdge : points) count += ofEdge.Size();
  out.Print("=== SKXEngine::Eval_ProblemEdges___%s___ : Npbpt_To_Korrect %d\n", kind, count);
  const char* const level = ZEOQDPolyVariables::SKXGLOBAL_traceTUF;
  // The variable is text and may be null, so it is tested before it is converted. Levels 1 and 2
  // request the positions, and SKXGLOBAL_traceALL does so whatever the level.
  if (!ZEOQDPolyVariables::SKXGLOBAL_traceALL && !(level && (std::atoi(level) == 1 || std::atoi(level) == 2))) return;

  // Counts on across the edges, so that each reported point has its own number.
  int id = 0;
  for (int k = 0; k < GetNbEdges(); ++k) {
    if (points[k].Size() == 0) continue;
    const ZEOEdge& edge = *_Edges[k]._BordurEdgeCell;
    ZEOListValZEOMathPoint places;
    edge.GetPolyCurve()->GetPoints(&places);
    const ZEOUnicodeString title =
        ZEOUnicodeString::Format("=== SKXEngine::Trace_ProblemEdg_ONEProblemEdg_KO_%s : idxEI [%d] : BordurEdge %6u",
                                 kind, k + 1, edge.GetTag());
    out.Print("\n%s : nPnt %d : nPnt_KO_ToKorrect_%s %d\n", title.CStr(), places.Size(), kind, points[k].Size());
    for (const int rank : points[k]) {
      const ZEOMathPoint& place = places[rank];
      out.Print("%s : PBPT_IDX %d : idxPntCrv [%d] : P_ToKorrect %+13.6f %+13.6f %+13.6f\n", title.CStr(), ++id, rank,
                place.GetX(), place.GetY(), place.GetZ());
    }
  }
  out << "\n";
}
