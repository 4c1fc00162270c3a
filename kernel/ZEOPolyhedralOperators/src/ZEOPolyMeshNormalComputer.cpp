#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyVertexValues.h"
#include "ZEOPolyhedralMathematics/ZEOPolyRawVector.h"

namespace {

struct Share {
  ZEOMathVector normal;
  double angle[3];
};

Share GetShare(const ZEOMathPoint& a, const ZEOMathPoint& b, const ZEOMathPoint& c) {
  const ZEOMathVector ab = b - a, bc = c - b, ca = a - c;
  const ZEOMathVector normal = ab ^ -ca;
  const double area = normal.Norm();
  if (area == 0.0) return {};
  return {normal / area, {std::atan2(area, -(ab * ca)), std::atan2(area, -(ab * bc)), std::atan2(area, -(bc * ca))}};
}

}  // namespace

HRESULT ZEOPolyMeshNormalComputer::ComputeVertexNormals(ZEOIPolyMesh* mesh, int) {
  if (!mesh || (!mesh->HasVertexNormals() && mesh->AddVertexNormalLayer() < 0)) return E_FAIL;

  // The shares of a block stay in the cache until they are added up.
  constexpr int BlockSize = 1 << 14;
  const ZEOPolyMeshView view = mesh->GetView();
  ZEOPolyRawVector<Share> shares(std::min(view.count, BlockSize));
  ZEOPolyVertexValues<ZEOMathVector> sums(*mesh);
  for (int begin = 0; begin < view.count; begin += BlockSize) {
    const int end = std::min(begin + BlockSize, view.count);
    tbb::parallel_for(begin, end, [&](int k) {
      const auto [a, b, c] = view.GetVertices(view.GetTriangleId(k));
      shares[k - begin] = GetShare(view.position[a], view.position[b], view.position[c]);
    });
    for (int k = begin; k < end; ++k) {
      const std::array<int, 3> corners = view.GetVertices(view.GetTriangleId(k));
      const Share& share = shares[k - begin];
      for (int i = 0; i < 3; ++i) sums[corners[i]] = sums[corners[i]] + share.angle[i] * share.normal;
    }
  }
  for (ZEOIPolyMeshVertexIterator it(mesh); !it.End(); ++it) {
    const int vertex = it.GetVertexId();
    const double length = sums[vertex].Norm();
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
    if (normal.SquareNorm() < longest * width * width) continue;
    for (const int corner : corners) {
      ZEOMathVector atCorner;
      mesh.GetVertexNormal(corner, atCorner);
      if (atCorner * normal > 0) return false;
      isOneBack = isOneBack || atCorner * normal < 0;
    }
  }
  return isOneBack;
}
