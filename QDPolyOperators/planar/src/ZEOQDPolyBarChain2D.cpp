/*
 * Turns a wire into parallel lists of bars and vertices, with one vertex more than bars, and can
 * rotate a closed chain.
 */
#include "ZEOQDPolyBarChain2D.h"

#include <algorithm>

#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"

ZEOQDPolyBarChain2D::ZEOQDPolyBarChain2D(const ZEOPolyWire2D& wire) {
  ZEOPolyWireBarIter2D next(&wire);
  ZEOPolyVertex2D* start;
  while (ZEOPolyBar2D* bar = next.Next(start)) {
    bars.push_back(bar);
    vertices.push_back(start);
  }
  const ZEOPolyBar2D& last = *bars.back();
  vertices.push_back(last.GetStart() == vertices.back() ? last.GetEnd() : last.GetStart());
}

bool ZEOQDPolyBarChain2D::IsBranch(const ZEOPolyVertex2D* vertex) {
  ZEOPolyVertexBarIter2D next(vertex);
  int nbBars = 0;
  while (nbBars < 3 && next.Next()) ++nbBars;
  return nbBars == 3;
}

void ZEOQDPolyBarChain2D::StartAt(int vertex) {
  // The repeated last vertex is left out of the rotation. With vertex 1, A B C A becomes B C A B.
  vertices.pop_back();
  std::ranges::rotate(bars, bars.begin() + vertex);
  std::ranges::rotate(vertices, vertices.begin() + vertex);
  vertices.push_back(vertices.front());
}
