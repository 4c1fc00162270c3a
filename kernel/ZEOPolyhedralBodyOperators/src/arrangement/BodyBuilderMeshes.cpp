/*
 * Sorts the triangles of the layout by face and turns them into surfaces. Faces that match a whole
 * operand face are marked by FindCopies and share its surface, or get a flipped proxy of it. The
 * others get their triangles in vertex numbers of the arrangement, which MakeMesh replaces by
 * numbers from 1. `_meshVertex` and `_numbered` hold this numbering and still serve the edges and
 * marks of the face, until MakeFace clears them for the next one.
 */
#include <algorithm>
#include <atomic>

#include "BodyBuilder.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"

// Makes the meshes of the faces.
namespace Arrangement {

// Gives each stretch its own range in the triangles of its face, so that GatherTriangles can fill
// them on many threads. Stretches of 5 and 3 triangles in one face get positions 0 and 5, and the
// face counts 8.
void BodyBuilder::CountTriangles() {
  for (Layout::Stretch& stretch : _layout->stretches) {
    Face& face = _layout->faces[_layout->faceOf[stretch.sheet]];
    stretch.position = face.nbTriangles;
    face.nbTriangles += stretch.count;
  }
}

// Finds faces that have all triangles of an operand's face, unchanged. They take over its mesh.
void BodyBuilder::FindCopies() {
  std::vector<std::vector<int>> unchanged;  // by face: number of its unchanged triangles, -1 as soon as one has changed
  std::vector<ZEOMapOfPtrToInt> numberOf(_core.operand.size());
  for (std::size_t k = 0; k < _core.operand.size(); ++k) {
    auto& count = unchanged.emplace_back();
    for (const auto& face : _core.operand[k]->face) {
      numberOf[k].Insert(face.face, static_cast<int>(count.size()));
      count.push_back(face.view.count);
    }
    // Selected triangles are taken off first, and those that the band holds unchanged are added
    // again below. A face of 10 triangles with 3 selected starts at 7 and returns to 10 only if
    // all three come back as they were.
    for (int triangle : _mesh.selection.triangles[k])
      if (const int cell = _core.flat[k].GetCell(triangle); cell < static_cast<int>(count.size())) --count[cell];
  }
  for (const Element& element : _mesh.band.element) {
    if (element.GetNbCorners() < 3) continue;
    for (const SourceTriangle& source : _mesh.band.sources[element.sources]) {
      const auto& corner = _core.flat[source.operand].corner[source.triangle];
      const auto isInPlace = [&](int v) { return _mesh.IsInPlace(source.operand, v); };
      int& count = unchanged[source.operand][_core.flat[source.operand].GetCell(source.triangle)];
      if (count < 0) continue;
      // Rounding may reverse small triangles.
      const auto before = _mesh.GetVertices(source.operand, source.triangle), now = _mesh.GetVertices(element);
      const bool isSame = GetSorted(before) == GetSorted(now) && IsSameSense(before, now) == (source.sign > 0);
      // The corners may start at another vertex, but must be the same three, in the expected sense
      // and at their old positions. One triangle that fails, such as a piece of a divided one,
      // rules out the whole face for good.
      count = isSame && std::all_of(corner.begin(), corner.end(), isInPlace) ? count + 1 : -1;
    }
  }
  for (Face& face : _layout->faces)
    for (const auto& source : face.sources) {
      const int operand = source.operand;
      int number = 0;
      numberOf[operand].Locate(source.cell, number);
      // The number of the first source stays if no source can be copied, because AddMarks looks it
      // up in the operand of that source.
      if (face.face < 0) face.face = number;
      // A moved operand can't lend its mesh, whose points are unmoved. The two counts ensure that
      // the face has neither lost triangles of the source nor gained others.
      if (_core.operand[operand]->move || _core.operand[operand]->face[number].view.count != face.nbTriangles ||
          unchanged[operand][number] != face.nbTriangles)
        continue;
      face.operand = operand;
      face.face = number;
      face.orientation = source.orientation;
      break;
    }
}

bool BodyBuilder::HasNormals(const Face& face) const {
  return face.sources.front().cell->CastToFace()->GetSurface()->GetMesh()->HasVertexNormals();
}

void BodyBuilder::GatherTriangles() {
  for (Face& face : _layout->faces) {
    if (face.operand >= 0) continue;
    // Entry 0 is a filler, as mesh triangles count from 1. `number` has none, so number[i] belongs
    // to triangle[i + 1].
    face.triangle.resize(face.nbTriangles + 1);
    face.triangle[0] = {};
    if (HasNormals(face)) face.number.resize(face.nbTriangles);
  }
  // Aims at about LongBlock triangles per block, however long the stretches are. With 1000
  // stretches and 4 * LongBlock triangles, a block has 1000 / 5 + 1 = 201 stretches. The last 1
  // keeps it from being zero.
  const int stretchesPerBlock =
      static_cast<int>(_layout->stretches.size()) / (1 + _mesh.GetNbTriangles() / LongBlock) + 1;
  ForEach(_layout->stretches.size(), stretchesPerBlock, [&](int number) {
    const Layout::Stretch& stretch = _layout->stretches[number];
    Face& face = _layout->faces[_layout->faceOf[stretch.sheet]];
    const bool isTurned = _choice.Get(stretch.sheet).sense < 0;
    // Copied faces are skipped, since their `triangle` was never given a size.
    for (int i = 0; i < stretch.count && face.operand < 0; ++i) {
      const auto [a, b, c] = _mesh.GetVertices(stretch.first + i);
      face.triangle[stretch.position + i + 1] = {a, isTurned ? c : b, isTurned ? b : c};
      if (!face.number.empty()) face.number[stretch.position + i] = stretch.first + i;
    }
  });
}

namespace {

// Copies the support of a source to a surface that is moved, or reversed (`orientation` -1), against it.
void CopySupport(const ZEOIPolySurface& from, const ZEOMathTransformation* move, ZEOIPolySurface& to, int orientation) {
  ZEORef<ZEOPolyMathSurfaceSupport> support;
  ZEOPolyCopySupport(from, move, to);
  if (to.GetMathSupport(support.Out()) != S_OK) return;
  if (orientation < 0) support->SetOrientation(-support->GetOrientation());
  to.SetMathSupport(support.Get());
}

}  // namespace

ZEORef<ZEOIPolySurface> BodyBuilder::CopySurface(const Face& face) const {
  ZEOIPolySurface* source = _core.operand[face.operand]->face[face.face].face->GetSurface();
  if (face.orientation > 0) return ZEORef<ZEOIPolySurface>::Share(source);
  // The source surface may be shared with the operand, so it is not turned itself. The proxy is
  // another mesh, which is why TakeOverLine makes new lines for it.
  ZEORef<ZEOPolyProxyMesh> proxy(ZEOPolyProxyMesh::New(source));
  proxy->SetFlipped(1, 1);
  CopySupport(*source, nullptr, *proxy, -1);
  return ZEORef<ZEOIPolySurface>::Share(proxy.Get());
}

ZEORef<ZEOIPolySurface> BodyBuilder::MakeMesh(Face& face) {
  const auto& source = face.sources.front();
  const ZEOIPolySurface* surface = source.cell->CastToFace()->GetSurface();
  const bool hasNormals = HasNormals(face);
  face.nbTriangles > 50000 ? NumberLargeFace(face) : NumberFace(face);
  const RawVector<int>& vertices = _numbered;
  RawVector<ZEOMathPoint> positions(vertices.size() + 1);
  positions[0] = {};
  ForEach(vertices.size(), LongBlock, [&](int i) { positions[i + 1] = _mesh.GetPosition(vertices[i]); });
  ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyCompactMeshConst::New());
  mesh->Initialize(1, 0, 0, hasNormals, 0);
  if (hasNormals) {
    // Finds for each mesh vertex one triangle of the arrangement that has it, the last one met.
    // This must happen before Fill, which takes the triangles away from the face.
    std::vector<int> triangleAt(vertices.size() + 1);
    for (int i = 0; i < face.nbTriangles; ++i)
      for (int v : face.triangle[i + 1]) triangleAt[v] = face.number[i];
    mesh->Fill(std::move(positions), std::move(face.triangle));
    for (std::size_t i = 0; i < vertices.size(); ++i)
      mesh->SetVertexNormal(static_cast<int>(i) + 1, source.orientation * GetNormal(triangleAt[i + 1], vertices[i]));
  } else {
    mesh->Fill(std::move(positions), std::move(face.triangle));
  }
  const ZEOMathTransformation* move = _core.operand[source.operand]->GetMove();
  if (move) ZEOPolyMeshCopier::CopyDataLayers(*mesh, move, *mesh, nullptr);  // rotates the normals
  // If interpolation has left normals that point against the triangles, all of them are replaced
  // by normals computed from the new mesh.
  if (ZEOPolyMeshNormalComputer::ArePointingBack(*mesh, _core.options.GetQDTolerance().GetResolution())) {
    ZEOPolyMeshNormalComputer::ComputeVertexNormals(mesh.Get());
  }
  mesh->Finalize();
  CopySupport(*surface, move, *mesh, source.orientation);
  return ZEORef<ZEOIPolySurface>::Share(mesh.Get());
}

// Numbers the vertices of a face from 1, in the order of its triangles, and puts the numbers into these.
void BodyBuilder::NumberFace(Face& face) {
  // Needs `_meshVertex` to be 0 for all vertices. Triangles (40, 12, 7) and (12, 40, 9) become (1,
  // 2, 3) and (2, 1, 4), with 40, 12, 7, 9 in `_numbered`.
  for (int i = 1; i <= face.nbTriangles; ++i)
    for (int& v : face.triangle[i]) {
      int& number = _meshVertex[v];
      if (number == 0) {
        _numbered.push_back(v);
        number = static_cast<int>(_numbered.size());
      }
      v = number;
    }
}

// Numbers the vertices of a face on many threads, in the order of the arrangement.
void BodyBuilder::NumberLargeFace(Face& face) {
  // Triangles on different threads share vertices, so the marks are atomic. Relaxed order is
  // enough, as all write the same 1 and nothing reads it before the loop ends. Triangles (40, 12,
  // 7) and (12, 40, 9) then give `_numbered` 7, 9, 12, 40 and become (4, 3, 1) and (3, 4, 2).
  ForEach(face.nbTriangles, LongBlock, [&](int i) {
    for (int v : face.triangle[i + 1]) std::atomic_ref(_meshVertex[v]).store(1, std::memory_order_relaxed);
  });
  _numbered = Expand<int>(
      _meshVertex.size(), LongBlock, [&](int v) { return _meshVertex[v]; }, [](int v, int* entry) { *entry = v; });
  ForEach(_numbered.size(), LongBlock, [&](int i) { _meshVertex[_numbered[i]] = i + 1; });
  ForEach(face.nbTriangles, LongBlock, [&](int i) {
    for (int& v : face.triangle[i + 1]) v = _meshVertex[v];
  });
}

namespace {

// Returns the barycentric coordinates of a point's projection onto a triangle. They are negative beyond a side.
std::array<double, 3> GetWeights(const Operand& operand, int triangle, const ZEOMathPoint& place) {
  const auto& corner = operand.corner[triangle];
  const ZEOMathPoint &a = operand.position[corner[0]], &b = operand.position[corner[1]],
                     &c = operand.position[corner[2]];
  const ZEOMathVector area = (b - a) ^ (c - a);
  const double square = area.SquareNorm();
  // A triangle without area, or with undefined coordinates, gives all weight to its first corner
  // instead of dividing by zero.
  if (!(square > 0)) return {1, 0, 0};
  // Each weight is the signed area opposite the corner over the whole. For a = (0, 0), b = (4, 0),
  // c = (0, 4) and the place (1, 2), they are 0.25, 0.25 and 0.5.
  const double ofB = ((place - a) ^ (c - a)) * area / square, ofC = ((b - a) ^ (place - a)) * area / square;
  return {1 - ofB - ofC, ofB, ofC};
}

}  // namespace

// Interpolates the normal that the source of a triangle has at a vertex, before the operand was moved.
ZEOMathVector BodyBuilder::GetNormal(int triangle, int vertex) const {
  SourceTriangle only;
  SourceTriangle source = _mesh.GetSources(triangle, only).front();
  const OperandBody& operand = *_core.operand[source.operand];
  const ZEOMathPoint place = _mesh.GetPosition(vertex);
  std::array<double, 3> weight = GetWeights(operand.flat, source.triangle, place);
  // Of the two halves, the one whose smallest weight is larger holds the vertex, or is closer to
  // holding it. Weights (-0.2, 0.5, 0.7) here lose to (0.1, 0.3, 0.6) there.
  if (const int other = _mesh.band.GetOtherHalf(source); other >= 0)
    if (const auto there = GetWeights(operand.flat, other, place); std::ranges::min(there) > std::ranges::min(weight)) {
      source.triangle = other;
      weight = there;
    }
  const OperandBody::Face& face = operand.face[_core.flat[source.operand].GetCell(source.triangle)];
  auto corner = face.view.GetVertices(face.view.GetTriangleId(source.triangle - face.begin));
  // The weights follow the corners of `flat`, so the mesh corners of a mirrored operand are
  // swapped to match them.
  if (operand.IsMirrored()) std::swap(corner[1], corner[2]);
  ZEOMathVector sum(0, 0, 0);
  for (int k = 0; k < 3; ++k) {
    ZEOMathVector normal;
    face.face->GetSurface()->GetMesh()->GetVertexNormal(corner[k], normal);
    // Clamping keeps a vertex slightly outside from extrapolating: -0.2, 0.5, 0.7 count as 0, 0.5,
    // 0.7. The sum needn't be 1, as the result is normalized.
    sum = sum + std::clamp(weight[k], 0.0, 1.0) * normal;
  }
  sum.Normalize();
  return sum;
}

}  // namespace Arrangement
