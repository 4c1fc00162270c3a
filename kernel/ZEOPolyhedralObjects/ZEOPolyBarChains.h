#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOPolyBody;
class ZEOPolyFace;

// A bar as the border of a face, in the sense of the face's triangle. Faces have numbers of the caller's.
struct ZEOPolyBarSide {
  int start, end;
  int face;
};

// Bars one after the other that can become one edge.
struct ZEOPolyBarChain {
  ZEORawCollint vertices;  // Of the mesh. A closed chain repeats the first one at its end.
  std::vector<int> faces;  // Those along the chain; a face on both sides comes twice.
  bool hasEnds;            // A closed chain without ends may begin anywhere.

  bool IsClosed() const { return vertices[1] == vertices[vertices.Size()]; }
};

// Joins bars, each given with all its sides, into the longest chains. They end where not exactly two bars meet, where
// the faces beside them change, and at the vertices given. Each runs in the sense of the side that came first.
std::vector<ZEOPolyBarChain> ZEOPolyJoinBars(const std::vector<ZEOPolyBarSide>& sides, const ZEOHTable_D& chainEnds);

// Makes edges from a chain, cut at these positions in it, and adds them to the borders of the faces. Vertices are taken
// from the map, which receives new ones.
void ZEOPolyMakeEdges(ZEOPolyBody& body, const ZEOPolyBarChain& chain, ZEORawCollint cuts,
                      const std::vector<ZEOPolyFace*>& faces, ZEOMapOfIntToPtr& vertexAt);
