/*
 * Derives vertex normals from the triangles, and compares existing normals with them. A mesh
 * without a normal layer receives one through a callback; otherwise the normals are replaced
 * vertex by vertex. Both ways rely on the same summation, which gives a flat mesh one common
 * normal and otherwise adds up weighted triangle normals. The sums have no fixed length, so they
 * are normalized afterwards.
 */
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyVertexValues.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

namespace {

// What one triangle contributes: its unit normal and the angles at its corners, in vertex order.
// All zeros for a triangle without area, which thus adds nothing.
struct Share {
  ZEOMathVector normal;
  double angle[3];
};

Share GetShare(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c) {
  const ZEOMathVector ab = b - a, bc = c - b, ca = a - c;
  const ZEOMathVector normal = ab ^ -ca;
  const double area = normal.Norm();
  if (area == 0.0) return {};
  // At each corner, the cross product of its two bars has the length `area`, so atan2 with their
  // dot product gives the angle. The minus signs make both bars start at the corner. For (0,0,0),
  // (1,0,0), (0,1,0), `area` is 1 and the dot products are 0, 1, 1: 90, 45 and 45 degrees.
  return {normal / area, {std::atan2(area, -(ab * ca)), std::atan2(area, -(ab * bc)), std::atan2(area, -(bc * ca))}};
}

// Returns the normal of a triangle, with a length of twice its area.
ZEOMathVector GetAreaVector(const ZEOPolyMeshView& mesh, int k) {
  const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(k));
  return (mesh.position[b] - mesh.position[a]) ^ (mesh.position[c] - mesh.position[a]);
}

// Returns the common normal of coplanar triangles with the same orientation, or a null vector for other triangles.
ZEOMathVector FindCommonNormal(const ZEOPolyMeshView& mesh) {
  if (mesh.count == 0) return {};
  const ZEOMathVector first = GetAreaVector(mesh, 0), middle = GetAreaVector(mesh, mesh.count / 2);
  // Rejects most curved meshes after two triangles: the squared sine of the angle between them may
  // not exceed 1e-6, so the sine not 0.001.
  if ((first ^ middle).SquareNorm() > 1e-6 * first.SquareNorm() * middle.SquareNorm()) return {};

  ZEOMathVector sum;
  for (int k = 0; k < mesh.count; ++k) sum = sum + GetAreaVector(mesh, k);
  if (sum.SquareNorm() == 0.0) return {};
  const ZEOMathVector normal = sum / sum.Norm();
  const ZEOMathPoint& origin = mesh.position[mesh.GetVertices(mesh.GetTriangleId(0))[0]];
  for (int k = 0; k < mesh.count; ++k) {
    if (GetAreaVector(mesh, k) * normal < 0.0) return {};
    for (const int corner : mesh.GetVertices(mesh.GetTriangleId(k))) {
      const ZEOMathPoint& place = mesh.position[corner];
      const double size = std::abs(place.GetX()) + std::abs(place.GetY()) + std::abs(place.GetZ());
      constexpr double Rounding = 1e-15;
      // The tolerance grows with the coordinates, as their rounding errors do: 1e-12 at a size of
      // 1000.
      if (std::abs((place - origin) * normal) > Rounding * size) return {};
    }
  }
  return normal;
}

// Computes vectors by vertex number whose directions are the normals.
template <class Sums>
void SumNormals(const ZEOPolyMeshView& mesh, Sums& sums) {
  if (const ZEOMathVector normal = FindCommonNormal(mesh); normal.SquareNorm() > 0.0) {
    for (int k = 0; k < mesh.count; ++k) {
      for (const int corner : mesh.GetVertices(mesh.GetTriangleId(k))) sums[corner] = normal;
    }
    return;
  }
  // The shares of a block stay in the cache until they are added up.
  constexpr int BlockSize = 1 << 14;
  // Only the shares are computed in parallel. They are added serially because triangles have
  // common vertices, which also keeps the order of summation fixed.
  ZEOPolyRawVector<Share> shares(std::min(mesh.count, BlockSize));
  for (int begin = 0; begin < mesh.count; begin += BlockSize) {
    const int end = std::min(begin + BlockSize, mesh.count);
    Parallel::ForEach(end - begin, Parallel::ShortBlock, [&](int k) {
      const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(begin + k));
      shares[k] = GetShare(mesh.position[a], mesh.position[b], mesh.position[c]);
    });
    for (int k = begin; k < end; ++k) {
      const std::array<int, 3> corners = mesh.GetVertices(mesh.GetTriangleId(k));
      const Share& share = shares[k - begin];
      for (int i = 0; i < 3; ++i) sums[corners[i]] = sums[corners[i]] + share.angle[i] * share.normal;
    }
  }
}

std::vector<ZEOMathVector> ComputeNormals(const ZEOPolyMeshView& mesh, std::size_t size) {
  std::vector<ZEOMathVector> normals(size);
  SumNormals(mesh, normals);
  for (ZEOMathVector& normal : normals) {
    // Vertices without a direction keep the null vector.
    if (const double length = normal.Norm(); length > 0.0) normal = normal / length;
  }
  return normals;
}

}  // namespace

HRESULT ZEOPolyMeshNormalComputer::ComputeVertexNormals(ZEOIPolyMesh* mesh, int) {
  if (!mesh) return E_FAIL;
  if (!mesh->HasVertexNormals()) return mesh->AddVertexNormalLayer(&ComputeNormals);
  ZEOPolyVertexValues<ZEOMathVector> sums(*mesh);
  SumNormals(mesh->GetView(), sums);
  for (ZEOIPolyMeshVertexIterator it(mesh); !it.End(); ++it) {
    const int vertex = it.GetVertexId();
    const double length = sums[vertex].Norm();
    // If setting a normal fails, the vertices before it already have their new ones.
    if (length > 0.0 && mesh->SetVertexNormal(vertex, sums[vertex] / length) < 0) return E_FAIL;
  }
  return S_OK;
}

bool ZEOPolyMeshNormalComputer::ArePointingBack(const ZEOIPolyMesh& mesh, double width) {
  if (!mesh.HasVertexNormals()) return false;
  bool isOneBack = false;
  const ZEOPolyMeshView view = mesh.GetView();
  for (int k = 0; k < view.count; ++k) {
    const std::array<int, 3> corners = view.GetVertices(view.GetTriangleId(k));
    const ZEOMathPoint &a = view.position[corners[0]], &b = view.position[corners[1]], &c = view.position[corners[2]];
    const ZEOMathVector normal = (b - a) ^ (c - a);
    const double longest = std::max({(b - a).SquareNorm(), (c - a).SquareNorm(), (c - b).SquareNorm()});
    // The normal's length is the longest bar times the height on it, so this compares that height
    // with `width`, without roots. Bars of 3, 4 and 5 give 144 against 25 * width * width: ignored
    // above a width of 2.4.
    if (normal.SquareNorm() < longest * width * width) continue;
    for (const int corner : corners) {
      ZEOMathVector atCorner;
      mesh.GetVertexNormal(corner, atCorner);
      if (atCorner * normal > 0) return false;
      isOneBack = isOneBack || atCorner * normal < 0;
    }
  }
  // False too if all triangles were ignored or all normals were perpendicular.
  return isOneBack;
}
