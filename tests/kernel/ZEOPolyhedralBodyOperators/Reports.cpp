/*
 * Records which operand cells an operator names as the sources of each result cell, and checks
 * these reports against the geometry. EndCell fills the map of sources while the operator runs, so
 * CheckSources must come after the run. It breaks each cell into points, segments or triangles and
 * finds by distance the operand cells it lies on. These must match the reported ones, including
 * their orientation. It also checks that exactly the cells taken over unchanged are listed as
 * unedited.
 */
#include "Reports.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"

namespace {

// The pieces of a cell: a vertex is a point, an edge consists of segments, a face of triangles.
struct Shape {
  explicit Shape(const ZEOPolyCell& cell) : dimension(cell.GetDimension()) {
    if (const ZEOPolyVertex* vertex = cell.CastToVertex()) {
      piece.resize(1);
      ZEOPolyVertexPointIterator(vertex).GetPoint()->GetPosition(piece[0].emplace_back());
    } else if (const ZEOPolyEdge* edge = cell.CastToEdge()) {
      // Any orbit with a curve will do for the positions. Curve vertices count from 1, so n of
      // them give n - 1 segments.
      const ZEOIPolyCurve& curve = *ZEOPolyEdgeOrbitCurveIterator(FindOrbit(*edge)).GetCurve();
      for (int i = 1; i < curve.GetNbVertices(); ++i) {
        auto& segment = piece.emplace_back(2);
        for (int k = 0; k < 2; ++k) curve.GetVertexPosition(i + k, segment[k]);
      }
    } else if (const ZEOPolyFace* face = cell.CastToFace()) {
      // The iterator also yields entries without an edge, which are not counted.
      for (ZEOPolyFaceCellIterator it(face); !it.End(); ++it) nbEdges += it.GetEdge() != nullptr;
      const ZEOPolyMeshView view = face->GetSurface()->GetMesh()->GetView();
      for (int i = 0; i < view.count; ++i) {
        auto& triangle = piece.emplace_back();
        for (int vertex : view.GetVertices(view.GetTriangleId(i))) triangle.push_back(view.position[vertex]);
      }
    }
  }
  // Skips orbits without a curve. The edge must have a curve on at least one orbit, as nothing
  // else ends the loop.
  static ZEOPolyCellOrbit* FindOrbit(const ZEOPolyEdge& edge) {
    ZEOPolyCellOrbit* orbit = edge.GetFirstOrbit();
    while (ZEOPolyEdgeOrbitCurveIterator(orbit).End()) orbit = orbit->GetNextOrbit();
    return orbit;
  }

  static ZEOMathPoint GetMiddle(const std::vector<ZEOMathPoint>& corners) {
    ZEOMathPoint middle(0, 0, 0);
    for (const ZEOMathPoint& corner : corners) middle = middle + (1.0 / corners.size()) * corner;
    return middle;
  }
  // Returns the vector along a segment or the normal of a triangle by its winding. It is not
  // normalized, since only the sign of a product with it is used.
  static ZEOMathVector GetDirection(const std::vector<ZEOMathPoint>& corners) {
    if (corners.size() == 1) return {0, 0, 0};
    const ZEOMathVector first = corners[1] - corners[0];
    return corners.size() == 2 ? first : first ^ (corners[2] - corners[0]);
  }

  // Returns the first piece within the tolerance, or null. The pointer leads into this shape and
  // is valid only as long as the shape is.
  const std::vector<ZEOMathPoint>* FindPiece(const ZEOMathPoint& point, double tolerance) const {
    for (const auto& corners : piece) {
      double square = 0, weights[3];
      if (corners.size() == 1) square = (corners[0] - point).SquareNorm();
      if (corners.size() == 2)
        square = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(point, corners[0], corners[1], 0);
      if (corners.size() == 3)
        square = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, corners.data(), weights);
      if (square <= tolerance * tolerance) return &corners;
    }
    return nullptr;
  }
  // Samples the corners and the middle of each piece. The middle matters where a piece takes a
  // short cut: a segment from (0, 0) to (2, 2) has both ends on the chain (0, 0), (2, 0), (2, 2),
  // but its middle (1, 1) is 1 away.
  bool IsOn(const Shape& other, double tolerance) const {
    const auto isOn = [&](const ZEOMathPoint& point) { return other.FindPiece(point, tolerance) != nullptr; };
    return std::all_of(piece.begin(), piece.end(), [&](const auto& corners) {
      return isOn(GetMiddle(corners)) && std::all_of(corners.begin(), corners.end(), isOn);
    });
  }
  // Returns 1 or -1, or 0 for vertices and if the dimensions differ.
  int GetOrientationOn(const Shape& other, double tolerance) const {
    // Needs a preceding IsOn with the same tolerance, which guarantees that a piece is found under
    // the middle. A corner would be ambiguous, as pieces of different directions may meet there.
    if (dimension != other.dimension || dimension == 0) return 0;
    const auto* under = other.FindPiece(GetMiddle(piece[0]), tolerance);
    return GetDirection(piece[0]) * GetDirection(*under) > 0 ? 1 : -1;
  }

  // Returns whether both consist of the same points and triangles, in any order.
  bool IsCopyOf(const Shape& other) const {
    const auto isIn = [](const auto& list) {
      return [&list](const auto& value) { return std::find(list.begin(), list.end(), value) != list.end(); };
    };
    // A piece matches if all its corners occur in one piece of the other shape, so a reversed cell
    // is a copy too.
    const auto isSame = [&](const auto& corners) {
      return std::any_of(other.piece.begin(), other.piece.end(), [&](const auto& candidate) {
        return std::all_of(corners.begin(), corners.end(), isIn(candidate));
      });
    };
    // The number of edges tells apart faces with equal triangles whose boundaries are divided
    // differently.
    return dimension == other.dimension && nbEdges == other.nbEdges && piece.size() == other.piece.size() &&
           std::all_of(piece.begin(), piece.end(), isSame);
  }

  int dimension, nbEdges = 0;
  std::vector<std::vector<ZEOMathPoint>> piece;
};

// Lists the cells by rising dimension, on which the search for the lowest cells in CheckSources
// relies.
std::vector<const ZEOPolyCell*> GetCells(const ZEOPolyBody& body) {
  std::vector<const ZEOPolyCell*> cells;
  for (int i = 1; i <= body.GetNbVertices(); ++i) cells.push_back(body.GetVertex(i));
  for (int i = 1; i <= body.GetNbEdges(); ++i) cells.push_back(body.GetEdge(i));
  for (int i = 1; i <= body.GetNbFaces(); ++i) cells.push_back(body.GetFace(i));
  return cells;
}

}  // namespace

// Uses up the iterator. A cell that is reported again fails the test, and its sources are added to
// the earlier ones.
void Reports::EndCell(ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator* it) {
  const auto [entry, isNew] = sources.try_emplace(cell);
  EXPECT_TRUE(isNew) << "a cell was told twice";
  for (; !it->End(); ++*it) entry->second.push_back({it->GetOperandNumber(), it->GetCell(), it->GetOrientation()});
}

// The operands must be in the order in which the operator numbers them, since source number k is
// compared with operands[k - 1].
void CheckSources(const ZEOPolyBody& result, const Reports& reports, const std::vector<const ZEOPolyBody*>& operands,
                  double tolerance) {
  for (const ZEOPolyCell* cell : GetCells(result)) {
    const Shape shape(*cell);
    const auto told = reports.sources.find(cell);
    // Must be fatal, because the entry is dereferenced below.
    ASSERT_NE(told, reports.sources.end()) << "a cell of dimension " << cell->GetDimension() << " was not told";
    bool isCopy = false, isMerged = false;
    for (int number = 1; number <= static_cast<int>(operands.size()); ++number) {
      SCOPED_TRACE("cell " + std::to_string(cell->GetCellTag()) + " of dimension " +
                   std::to_string(cell->GetDimension()) + ", operand " + std::to_string(number));
      // The lowest cells on which it lies, with its orientation on them.
      std::map<const ZEOPolyCell*, int> wanted, found;
      int lowest = 3;
      for (const ZEOPolyCell* candidate : GetCells(*operands[number - 1])) {
        // A cell cannot lie on one of lower dimension. Once a match is found, higher dimensions
        // are skipped: a result vertex on an operand vertex does not also name the edges that meet
        // there.
        if (candidate->GetDimension() < cell->GetDimension() || candidate->GetDimension() > lowest) continue;
        const Shape under(*candidate);
        isCopy |= shape.IsCopyOf(under);
        if (!shape.IsOn(under, tolerance)) continue;
        lowest = candidate->GetDimension();
        wanted[candidate] = shape.GetOrientationOn(under, tolerance);
      }
      for (const Reports::Source& source : told->second)
        if (source.operand == number) found[source.cell] = source.orientation;
      // Comparing whole maps reveals missing and surplus sources as well as wrong orientations.
      EXPECT_EQ(found, wanted);
      // Several sources within one operand mean that its cells were merged, so the result is not
      // unedited even if it equals one of them.
      isMerged |= found.size() > 1;
    }
    // A face with unchanged triangles still counts as edited if one of its edges is.
    for (ZEOPolyFaceCellIterator it(cell->CastToFace()); !it.End(); ++it)
      isCopy &= !it.GetEdge() || reports.unedited.contains(it.GetEdge());
    EXPECT_EQ(reports.unedited.contains(cell), isCopy && !isMerged)
        << "cell " << cell->GetCellTag() << " of dimension " << cell->GetDimension();
  }
}
