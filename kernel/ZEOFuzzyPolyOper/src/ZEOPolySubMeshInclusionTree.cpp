/*
 * Splits a mesh into connected pieces and finds, for each piece and each added reference mesh, the
 * innermost closed surface around it. Pieces can be replaced or removed and references added
 * between the two steps, but not once the tree exists, because its parents are stored as positions
 * in one shared numbering: first the pieces, then the references. The queries at the end walk
 * these parents, so they need the finished tree.
 */
#include "ZEOFuzzyPolyOper/ZEOPolySubMeshInclusionTree.h"

#include <cassert>
#include <utility>

#include "ZEOPolyhedralMathematics/ZEOBoxNesting.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"

using Tree = ZEOPolySubMeshInclusionTree;

namespace {

bool IsClosed(const ZEOIPolyMesh& mesh) {
  const ZEOPolyMeshBars bars(mesh);
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    if (bars.IsBorder(half)) return false;
  }
  return true;
}

}  // namespace

Tree::ZEOPolySubMeshInclusionTree(ZEOIPolyMesh& mesh, const ZEOTolerance& tolerance)
    : _mesh(ZEORef<ZEOIPolyMesh>::Share(&mesh)), _resolution(tolerance.ResolutionForLengthTest()) {}

ZEOPolySubMeshInclusionTree* ZEOCreatePolySubMeshInclusionTree(ZEOIPolyMesh* mesh, const ZEOTolerance& tolerance, int) {
  return mesh ? new ZEOPolySubMeshInclusionTree(*mesh, tolerance) : nullptr;
}

HRESULT Tree::GenerateSubmeshes() {
  if (std::exchange(_hasPieces, true)) return E_FAIL;
  const ZEOPolyMeshBars bars(*_mesh);
  std::vector<char> isTaken(bars.GetNbTriangles(), 0);
  std::vector<int> open;
  for (int first = 0; first < bars.GetNbTriangles(); ++first) {
    if (isTaken[first]) continue;
    ZEORawCollint triangles;
    open.push_back(first);
    isTaken[first] = 1;
    while (!open.empty()) {
      const int triangle = open.back();
      open.pop_back();
      triangles.Append(bars.GetTriangleId(triangle));
      for (int half = 3 * triangle; half < 3 * triangle + 3; ++half) {
        const int beside = ZEOPolyMeshBars::TriangleOf(bars.GetAround(half));
        // Marked when pushed, not when popped, so that a triangle reached over several bars enters
        // the stack only once.
        if (!std::exchange(isTaken[beside], 1)) open.push_back(beside);
      }
    }
    _pieces.emplace_back(ZEOPolySubMesh::New(_mesh.Get(), triangles));
  }
  return S_OK;
}

double Tree::GetSubMeshVolume(int piece) const {
  ZEOPolySkinNesting skin(_resolution);
  skin.AddSkin();
  skin.AddMesh(*_pieces[piece], 1);
  return skin.GetVolume({{0, 1}});
}

void Tree::ReplaceSubMesh(int piece, ZEORef<ZEOIPolyMesh> mesh) {
  assert(!_hasTree);
  _pieces[piece] = std::move(mesh);
}

// Later pieces move down by one: after removing piece 1 of three, the former piece 2 is piece 1.
void Tree::RemoveSubMesh(int piece) {
  assert(!_hasTree);
  _pieces.erase(_pieces.begin() + piece);
}

void Tree::AddReferenceMesh(ZEORef<ZEOIPolyMesh> mesh) {
  assert(!_hasTree);
  _references.push_back(std::move(mesh));
}

HRESULT Tree::GenerateInclusionTree() {
  // Without pieces, the test stops before it sets the flag, so a later call can still succeed.
  if (!_hasPieces || std::exchange(_hasTree, true)) return E_FAIL;
  ZEOPolySkinNesting skins(_resolution);
  std::vector<ZEOMathBox> boxes;
  std::vector<int> facing;  // 1: outwards, -1: inwards, 0: open
  const auto add = [&](const ZEOIPolyMesh& mesh) {
    const int skin = skins.AddSkin();
    skins.AddMesh(mesh, 1);
    boxes.push_back(skins.GetBox(skin));
    // An open surface can lie inside others but never counts as a parent itself.
    facing.push_back(!IsClosed(mesh) ? 0 : skins.GetVolume({{skin, 1}}) < 0 ? -1 : 1);
  };
  for (const auto& piece : _pieces) add(*piece);
  for (const auto& reference : _references) add(*reference);

  const auto isAround = [&](int outer, int inner) {
    // The factor turns a surface that faces inwards, so that cavities enclose like solids. Any
    // result but S_OK counts as not around.
    return outer != inner && facing[outer] != 0 && skins.IsEnclosing({{outer, facing[outer]}}, inner) == S_OK;
  };
  const ZEOBoxNesting nesting(boxes, _resolution);
  for (int k = 0; k < static_cast<int>(boxes.size()); ++k) {
    _parents.push_back(nesting.FindInnermost(
        boxes[k], [&](int surface) { return isAround(surface, k); },
        [&](int surface, int other) { return isAround(other, surface); }));
  }
  return S_OK;
}

// Climbs past references. With 3 pieces, if the parent of piece 0 is 4 (reference 1) and that of 4
// is 2, the result is 2. A negative number means that no piece is around.
int Tree::GetPieceAround(int node) const {
  do {
    node = _parents[node];
  } while (node >= GetNbSubMeshes());
  return node;
}

int Tree::GetSubMeshAround(int piece) const { return GetPieceAround(piece); }

std::vector<int> Tree::GetReferencesBeside(int piece, bool inside) const {
  const int around = inside ? piece : _parents[piece], nbPieces = GetNbSubMeshes();
  std::vector<int> references;
  // Only possible for the outside: the surrounding surface may itself be a reference, such as
  // number 4 with 3 pieces, which is reference 1.
  if (around >= nbPieces) references.push_back(around - nbPieces);
  for (int k = 0; k < static_cast<int>(_references.size()); ++k) {
    if (_parents[nbPieces + k] == around) references.push_back(k);
  }
  return references;
}

unsigned char Tree::AreReferencesInside() const {
  for (int k = GetNbSubMeshes(); k < static_cast<int>(_parents.size()); ++k) {
    if (GetPieceAround(k) < 0) return false;
  }
  return true;
}
