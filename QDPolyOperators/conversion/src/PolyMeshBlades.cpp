/*
 * Finds the points of an edge that lie only in folded triangles, by comparing the triangles that
 * each face has at successive stretches of the edge. FindPoints merges two stretches whose
 * triangles coincide and asks GetStretch for the triangles at the longer one. Triangles of blades
 * stay excluded by face for the life of the object, so the edges examined earlier affect what
 * later ones see.
 */
#include "PolyMeshBlades.h"

#include <algorithm>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshTools.h"

const ZEOIPolySurfaceVertexFacetNeighborhood& PolyMeshBlades::GetNeighborhood(const ZEOIPolyMesh& mesh) {
  // The key is the mesh's address, so a mesh must stay alive and unchanged as long as this object
  // is used.
  ZEORef<ZEOIPolySurfaceVertexFacetNeighborhood>& known = _Neighborhoods[&mesh];
  if (!known) mesh.GetVertexFacetNeighborhood(known.Out());
  return *known;
}

// The two points needn't be neighbours: once the blade 0-1-2 is excluded, its side 0-2 yields the
// triangles beyond it.
PolyMeshBlades::Stretch PolyMeshBlades::GetStretch(const std::vector<Line>& lines, int from, int to) {
  Stretch stretch;
  for (const Line& line : lines) {
    ZEORawCollint around;
    ZEOPolyMeshGetFacetNeighborsOfBar(*line.mesh, GetNeighborhood(*line.mesh), line.vertices[from], line.vertices[to],
                                      around);
    const std::set<int>& excluded = _Excluded[line.face];
    Triangles& triangles = stretch.emplace_back();
    for (const int triangle : around) {
      if (!excluded.count(triangle)) triangles.push_back(triangle);
    }
    _HasFoundBranch = _HasFoundBranch || triangles.size() > 1;
  }
  return stretch;
}

// Bar k connects the points k and k + 1. If a bar has all its triangles in common with the previous one, the point
// between them is removed. Both become one stretch, which may have a blade in common with the next bar.
std::vector<bool> PolyMeshBlades::FindPoints(const std::vector<Line>& lines) {
  const int nbPoints = static_cast<int>(lines[0].vertices.size()), nbBars = nbPoints - 1;
  std::vector<bool> isBlade(nbPoints), isHandled(nbBars);
  std::vector<Stretch> stretches;
  for (int bar = 0; bar < nbBars; ++bar) stretches.push_back(GetStretch(lines, bar, bar + 1));

  for (int current = 0, bar = 1; bar < nbBars; ++bar) {
    if (isBlade[bar]) continue;
    if (isHandled[bar]) {
      current = bar;
      continue;
    }
    int nbCommon = 0, nbAll = 0;
    bool areSingle = lines.size() == 2;
    for (std::size_t j = 0; j < lines.size(); ++j) {
      const Triangles &one = stretches[current][j], &two = stretches[bar][j];
      nbAll += static_cast<int>(one.size());
      areSingle = areSingle && one.size() == 1 && two.size() == 1;
      nbCommon += static_cast<int>(std::count_if(one.begin(), one.end(), [&](int triangle) {
        return std::find(two.begin(), two.end(), triangle) != two.end();
      }));
    }
    // The count runs over all faces, so one shared triangle on each of two faces gives 2. A single
    // triangle with three corners on the edge has no counterpart and is no blade.
    if (nbCommon < 2) {
      current = bar;
      continue;
    }
    for (std::size_t j = 0; j < lines.size(); ++j) {
      for (const int triangle : stretches[current][j]) {
        const Triangles& other = stretches[bar][j];
        if (std::find(other.begin(), other.end(), triangle) != other.end()) _Excluded[lines[j].face].insert(triangle);
      }
    }
    if (areSingle || nbCommon == nbAll) {
      isBlade[bar] = true;
      stretches[current] = GetStretch(lines, current, bar + 1);
      // The longer stretch may now match an earlier one too, so the walk restarts at bar 1. It
      // ends because each restart has marked one more point.
      current = bar = 0;
    } else {
      isHandled[bar] = true;
      current = bar;
    }
  }
  return isBlade;
}
