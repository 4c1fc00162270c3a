#include <algorithm>
#include <string>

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
  const int width = static_cast<int>(std::to_string(GetNbEdges()).size());
  out.Print("=== SKXEngine::Trace_Map_Edge_EdgeInf : _Map_Edge_EdgeInf.Size() %d\n", GetNbEdges());
  for (int k = 0; k < GetNbEdges(); ++k) {
    const EdgeInf& edge = _Edges[k];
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

// How many copies run along their edges, and how many are twisted.
void SKXEngine::Trace_LTransitionSKX_Intersections_Type() const {
  const int width = static_cast<int>(std::to_string(GetNbEdges()).size());
  const int nbTwisted = static_cast<int>(std::ranges::count(_Edges, true, &EdgeInf::isTwisted));
  ZEOKVXOutput::GetOut().Print(
      "=== SKXEngine::Trace_LTransitionSKX_Intersections_Type : NTransitions %d : n_OKX %*d : n_TWI %*d\n",
      GetNbEdges(), width, GetNbEdges() - nbTwisted, width, nbTwisted);
}
