#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOPolyBody;
class ZEOPolyFace;

// A bar on the border of a face, in the direction of the face's triangle. The caller chooses the numbers of faces.
struct ZEOPolyBarSide {
  int start, end;
  int face;
};

// Consecutive bars that can become one edge.
struct ZEOPolyBarChain {
  // Vertices of the mesh. A closed chain repeats the first one at its end.
  ZEORawCollint vertices;
  std::vector<int> faces;  // faces along the chain; a face on both sides is repeated
  bool hasEnds;            // false for a closed chain that may begin anywhere

  bool IsClosed() const { return vertices[1] == vertices[vertices.Size()]; }
};

// Joins bars, each given with all its sides, into the longest possible chains. They end where the number of bars isn't
// 2, where the faces beside them change, and at the vertices in `chainEnds`. Each has the direction of the side given
// first.
std::vector<ZEOPolyBarChain> ZEOPolyJoinBars(const std::vector<ZEOPolyBarSide>& sides, const ZEOHTable_D& chainEnds);

// Creates edges from a chain, split at these positions in it, and adds them to the borders of the faces. Vertices are
// looked up in `vertexAt`, which also receives new ones.
void ZEOPolyMakeEdges(ZEOPolyBody& body, const ZEOPolyBarChain& chain, ZEORawCollint cuts,
                      const std::vector<ZEOPolyFace*>& faces, ZEOMapOfIntToPtr& vertexAt);
