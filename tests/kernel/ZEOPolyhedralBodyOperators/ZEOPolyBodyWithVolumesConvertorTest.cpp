/*
 * Builds the walls between randomly labelled cubes of a grid, lets the convertor turn them into
 * volumes, and compares these with the volumes known from the grid. The convertor learns of the
 * regions through two maps, which give the label behind and in front of each wall face, with 0 for
 * the outside. The volumes are measured from the triangles of the result.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyWithVolumesConvertor.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "support/Bodies.h"
#include "support/Grid.h"

namespace {

using namespace support;

double GetVolume(const ZEOPolyVolume& volume) {
  double sum = 0;
  for (ZEOPolyCellOrbit* shell = volume.GetFirstOrbit(); shell; shell = shell->GetNextOrbit()) {
    for (ZEOPolyCellOrbitFaceIterator it(shell); !it.End(); ++it) {
      if (shell->GetLocation() == 3) continue;
      const ZEOPolyMeshView view = it.GetFace()->GetSurface()->GetMesh()->GetView();
      for (int k = 0; k < view.count; ++k) {
        const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
        const ZEOMathVector va(view.position[a]), vb(view.position[b]), vc(view.position[c]);
        // This is the signed tetrahedron between the origin and the triangle; over a closed shell,
        // the parts outside cancel out. The orientation turns the sign where the volume lies on
        // the other side of the face, as for one of the two volumes at a common wall.
        sum += it.GetFaceOrientation() * (va * (vb ^ vc)) / 6;
      }
    }
  }
  return sum;
}

// Regions of cubes that touch in every way: along faces, edges and at corners, and around each other.
TEST(ZEOPolyBodyWithVolumesConvertor, FindsTheRegionsBetweenWalls) {
  for (int seed = 1; seed <= 60; ++seed) {
    std::mt19937 random(seed);
    std::map<Grid::Cell, int> labels;
    const int nbLabels = 1 + seed % 4;
    const auto getLabel = [&](Grid::Cell cell) {
      // A label is drawn when a cell is first asked for and then stays, so that the walls and the
      // later lookups agree.
      return labels.try_emplace(cell, 1 + static_cast<int>(random() % nbLabels)).first->second;
    };
    const Grid grid(getLabel);
    const ZEORef<ZEOPolyBody> walls = MakePolyBody(grid.MakeWalls(random), Kind::Skin);
    ZEOMapOfPtrToInt behind, front;
    for (int i = 1; i <= walls->GetNbFaces(); ++i) {
      const ZEOPolyMeshView view = walls->GetFace(i)->GetSurface()->GetMesh()->GetView();
      const auto [a, b, c] = view.GetVertices(view.GetTriangleId(0));
      const ZEOMathPoint &pa = view.position[a], &pb = view.position[b], &pc = view.position[c];
      const ZEOMathPoint middle = 1.0 / 3 * (pa + pb + pc);
      const auto getLabelAt = [&](double side) {
        // The cross product is twice as long as the triangle's area. For half a unit square that
        // is 1, so the point lies 0.1 off the wall, within the neighbouring cell.
        const ZEOMathPoint p = middle + side * ((pb - pa) ^ (pc - pa));
        const auto found =
            labels.find({int(std::floor(p.GetX())), int(std::floor(p.GetY())), int(std::floor(p.GetZ()))});
        return found != labels.end() ? found->second : 0;
      };
      behind.Set(walls->GetFace(i), getLabelAt(-0.1));
      front.Set(walls->GetFace(i), getLabelAt(0.1));
      if (getLabelAt(-0.1) > 0 && getLabelAt(0.1) > 0) walls->GetFace(i)->SetRelativeOrientation(0);
    }
    ZEOPolyBodyWithVolumesConvertor convertor;
    ZEORef<ZEOPolyBody> result;
    // Without the sides the convertor has to fail, and the same object must work once they are
    // set.
    EXPECT_EQ(convertor.Run(walls.Get(), nullptr, result.Out(), nullptr), E_FAIL);
    convertor.SetSides(behind, front);
    ASSERT_EQ(convertor.Run(walls.Get(), nullptr, result.Out(), nullptr), S_OK) << seed;
    std::vector<double> volumes;
    for (int i = 1; i <= result->GetNbVolumes(); ++i) volumes.push_back(GetVolume(*result->GetVolume(i)));
    std::ranges::sort(volumes);
    EXPECT_THAT(volumes, testing::Pointwise(testing::DoubleNear(1e-9), grid.GetVolumes())) << seed;
    EXPECT_EQ(ZEOPolyIsZEOBodyReady(result.Get(), ZEOTolerance(), 0, nullptr, nullptr), S_OK) << seed;
  }
}

}  // namespace
