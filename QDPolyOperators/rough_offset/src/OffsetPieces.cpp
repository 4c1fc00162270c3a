/*
 * Splits an offset mesh into connected pieces, drops those with too little volume, and arranges
 * the rest and the offset shells in a tree, where the parent is the innermost closed surface
 * around a node. Pieces come first in the common list and shells after them, so one index serves
 * both. AddShell and then Nest have to run before the questions about neighbours, which only
 * follow the parents.
 */
#include "OffsetPieces.h"

#include <cmath>
#include <utility>

#include "ZEOPolyhedralMathematics/ZEOBoxNesting.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"

std::vector<ZEORawCollint> FindPartsOfMesh(const ZEOPolyMeshBars& bars) {
  std::vector<ZEORawCollint> parts;
  std::vector<char> isTaken(bars.GetNbTriangles(), 0);
  std::vector<int> open;
  for (int first = 0; first < bars.GetNbTriangles(); ++first) {
    if (isTaken[first]) continue;
    parts.emplace_back();
    open.push_back(first);
    isTaken[first] = 1;
    while (!open.empty()) {
      const int triangle = open.back();
      open.pop_back();
      parts.back().Append(bars.GetTriangleId(triangle));
      for (int half = 3 * triangle; half < 3 * triangle + 3; ++half) {
        const int beside = ZEOPolyMeshBars::TriangleOf(bars.GetAround(half));
        // Marking a triangle when it is pushed, not when it is popped, keeps it from entering the
        // stack twice.
        if (!std::exchange(isTaken[beside], 1)) open.push_back(beside);
      }
    }
  }
  return parts;
}

namespace {

bool IsClosed(const ZEOIPolyMesh& mesh) {
  const ZEOPolyMeshBars bars(mesh);
  for (int half = 0; half < bars.GetNbHalves(); ++half) {
    if (bars.IsBorder(half)) return false;
  }
  return true;
}

}  // namespace

OffsetPieces::OffsetPieces(const ZEOIPolyMesh& offset, double minVolume, double resolution) : _Resolution(resolution) {
  const ZEORef<ZEOIPolyMesh> whole(ZEOPolyMeshCopier::MakeCopy(offset, nullptr, nullptr));
  for (const ZEORawCollint& part : FindPartsOfMesh(ZEOPolyMeshBars(*whole))) {
    const ZEORef<ZEOPolySubMesh> view(ZEOPolySubMesh::New(whole.Get(), part));
    Node piece;
    piece.mesh.Reset(ZEOPolyMeshCopier::MakeCopy(*view, nullptr, nullptr));
    ZEOPolySkinNesting skin(resolution);
    skin.AddSkin();
    skin.AddMesh(*piece.mesh, 1);
    // The volume is negative for a cavity, as its mesh faces into it. With a minimum of 2, a
    // volume of -5 is kept and one of -1 is dropped.
    piece.volume = skin.GetVolume({{0, 1}});
    if (std::abs(piece.volume) >= minVolume) _Nodes.push_back(std::move(piece));
  }
  _NbPieces = static_cast<int>(_Nodes.size());
}

void OffsetPieces::AddShell(ZEORef<ZEOIPolyMesh> mesh) { _Nodes.push_back({std::move(mesh)}); }

void OffsetPieces::Nest() {
  ZEOPolySkinNesting skins(_Resolution);
  std::vector<ZEOMathBox> boxes;
  std::vector<char> isClosed;
  for (std::size_t k = 0; k < _Nodes.size(); ++k) {
    Node& node = _Nodes[k];
    skins.AddSkin();
    skins.AddMesh(*node.mesh, 1);
    boxes.push_back(skins.GetBox(static_cast<int>(k)));
    // An open shell can't surround anything. It keeps the volume 0 and never becomes a parent, but
    // it may have one.
    isClosed.push_back(IsPiece(static_cast<int>(k)) || IsClosed(*node.mesh));
    if (isClosed.back()) node.volume = skins.GetVolume({{static_cast<int>(k), 1}});
  }
  const auto isAround = [&](int outer, int inner) {
    if (outer == inner || !isClosed[outer]) return false;
    // A cavity is turned round for the test, so that the space it bounds counts as its inside.
    return skins.IsEnclosing({{outer, _Nodes[outer].volume < 0 ? -1 : 1}}, inner) == S_OK;
  };
  const ZEOBoxNesting nesting(boxes, _Resolution);
  for (int k = 0; k < static_cast<int>(_Nodes.size()); ++k) {
    _Nodes[k].parent = nesting.FindInnermost(
        boxes[k], [&](int surface) { return isAround(surface, k); },
        [&](int surface, int other) { return isAround(other, surface); });
  }
}

int OffsetPieces::GetPieceAround(int piece) const {
  int around = _Nodes[piece].parent;
  while (around >= 0 && !IsPiece(around)) around = _Nodes[around].parent;
  return around;
}

std::vector<int> OffsetPieces::GetShellsBeside(int piece, bool onMatterSide) const {
  // The matter of a solid piece lies inside it, that of a cavity outside. The region in question
  // is bounded from outside by `around`, or by nothing if that is -1.
  const bool isInside = onMatterSide != IsVoid(piece);
  const int around = isInside ? piece : _Nodes[piece].parent;
  std::vector<int> shells;
  // If that outer surface is a shell, it borders on the region, too. With two pieces, node 3 is
  // returned as shell 1.
  if (around >= 0 && !IsPiece(around)) shells.push_back(around - _NbPieces);
  for (int k = _NbPieces; k < static_cast<int>(_Nodes.size()); ++k) {
    if (_Nodes[k].parent == around) shells.push_back(k - _NbPieces);
  }
  return shells;
}

bool OffsetPieces::HoldsAllShells() const {
  for (int k = _NbPieces; k < static_cast<int>(_Nodes.size()); ++k) {
    if (GetPieceAround(k) < 0) return false;
  }
  return true;
}
