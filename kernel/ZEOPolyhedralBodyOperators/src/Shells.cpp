/*
 * Splits bodies into shells by spreading from face to face over common edges, and then finds the
 * edges of other shells near a given one. The constructor numbers the shells of all bodies in one
 * sequence, keeps the points and the box of each edge that has a curve, and builds a tree over
 * these boxes. FindNear searches that tree with the box around the faces of one shell.
 */
#include "Shells.h"

#include <algorithm>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyEdgeUse.h"

namespace Arrangement {

ZEOMapOfPtrToInt NumberShells(const ZEOPolyBody& body) {
  ZEOMapOfPtrToInt shellOf;  // by face and edge
  for (int i = 1; i <= body.GetNbFaces(); ++i) {
    std::vector<const ZEOPolyFace*> faces = {body.GetFace(i)};
    while (!faces.empty()) {
      const ZEOPolyFace* face = faces.back();
      faces.pop_back();
      // A face can be on the stack several times, once for each edge that leads to it. Only its
      // first visit goes on, and this ends the loop.
      if (shellOf.Insert(face, i) != S_OK) continue;
      for (ZEOPolyFaceCellIterator it(face); it.GetEdge(); ++it) {
        if (shellOf.Insert(it.GetEdge(), i) != S_OK) continue;
        for (ZEOPolyEdgeCurveIterator use(it.GetEdge()); !use.End(); ++use) {
          if (use.GetFace()) faces.push_back(use.GetFace());
        }
      }
    }
  }
  return shellOf;
}

NearEdgeFinder::NearEdgeFinder(std::span<const ZEOPolyBody* const> bodies) {
  int nbFaces = 0;  // number of faces of the previous bodies
  for (const ZEOPolyBody* body : bodies) {
    const ZEOMapOfPtrToInt numbers = NumberShells(*body);
    const auto getShell = [&](const void* cell) {
      const int number = numbers.Get(cell);
      // Shifted so that shells of different bodies get different numbers: after a body with 6
      // faces, shell 1 of the next body becomes 7. 0 isn't shifted and still means no shell.
      return number == 0 ? 0 : nbFaces + number;
    };
    for (int i = 1; i <= body->GetNbFaces(); ++i) _shells[getShell(body->GetFace(i))].push_back(body->GetFace(i));
    for (int i = 1; i <= body->GetNbEdges(); ++i) {
      const ZEOIPolyCurve* curve = ZEOPolyGetAnyCurve(*body->GetEdge(i));
      if (!curve) continue;
      Edge& edge = _edges.emplace_back(getShell(body->GetEdge(i)), std::vector<ZEOMathPoint>(curve->GetNbVertices()),
                                       body->GetEdge(i));
      ZEOMathBox& box = _boxes.emplace_back();
      for (int rank = 1; ZEOMathPoint & point : edge.points) {
        curve->GetVertexPosition(rank++, point);
        box.Add(point);
      }
    }
    nbFaces += body->GetNbFaces();
  }
  // Edges and boxes are added in pairs, so one index serves both; the tree has its own order,
  // which `_edgeAt` leads back to that index.
  _edgeAt = _tree.Build(_boxes);
}

std::vector<const NearEdgeFinder::Edge*> NearEdgeFinder::FindNear(int shell, double distance) const {
  ZEOMathBox box;
  for (const ZEOPolyFace* face : _shells.at(shell)) {
    ZEOMathBox own;
    face->GetSurface()->GetMesh()->GetBoundingBox(own);
    box.Add(own);
  }
  const auto isNear = [&](const ZEOMathBox& other) { return box.SquareDistanceTo(other) <= distance * distance; };
  std::vector<const Edge*> near;
  _tree.ForEach(isNear, [&](int place) {
    const int edge = _edgeAt[place];
    if (_edges[edge].shell != shell && isNear(_boxes[edge])) near.push_back(&_edges[edge]);
  });
  std::ranges::sort(near);  // all edges are in one array, so this restores their order
  return near;
}

}  // namespace Arrangement
