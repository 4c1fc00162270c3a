/*
 * Keeps the operands' triangles and the band's elements in one numbering. The constructor lays out
 * only the offsets, before the selection and the band have content. SetTouched then sizes and
 * fills the marks that passes over the triangles read, so it comes before LeaveOutDegenerate,
 * which adds to them. GetChain replays the divisions of the band to find what became of an
 * operand's bar.
 */
#include "Mesh.h"

#include "Directions.h"

namespace Arrangement {

Mesh::Mesh(std::span<const Operand> operands) : operands(operands) {
  for (const Operand& operand : operands) {
    // Each offset is the sum of the counts before it: operands with 10 and 4 triangles give 0, 10,
    // 14. The last one is where the band begins.
    _triangleOffset.push_back(_triangleOffset.back() + operand.nbTriangles);
    _nodeOffset.push_back(_nodeOffset.back() + (operand.node ? operand.nbNodes : operand.nbVertices));
  }
}

void Mesh::SetTouched() {
  _isLeftOut.assign(GetNbOperandTriangles(), 0);
  for (std::size_t k = 0; k < operands.size(); ++k) {
    unsigned char* isLeftOut = _isLeftOut.data() + _triangleOffset[k];
    for (int triangle : selection.triangles[k]) isLeftOut[triangle] = 1;
    // Bars and points have a negative third corner and stand at the end of the list, so the loop
    // stops at the first real triangle from the back.
    for (int i = operands[k].nbTriangles - 1; i >= 0 && operands[k].corner[i][2] < 0; --i) isLeftOut[i] = 1;
  }
  _isTouched.assign(selection.vertexOffset.back(), 0);
  for (int vertex : band.source) _isTouched[vertex] = 1;
}

// A triangle outside the band may have two corners that larger triangles bring into the band. If these corners differ
// only by a rounding error, they are merged there.
void Mesh::LeaveOutDegenerate() {
  ForAllTriangles([&](int triangle) {
    // The marks cover only the operands' triangles, so a number in the band would write past their
    // end.
    if (IsInBand(triangle)) return;
    const auto [a, b, c] = GetVertices(triangle);
    if (a == b || b == c || c == a) _isLeftOut[triangle] = 1;
  });
}

ZEOMathVector Mesh::GetHeight(int triangle, Bar bar) const {
  const auto isOpposite = [&bar](int vertex) { return vertex != bar.a && vertex != bar.b; };
  const std::array<int, 3> vertex = GetVertices(triangle);
  const auto opposite = std::ranges::find_if(vertex, isOpposite);
  if (opposite == vertex.end()) return {};  // two corners were merged
  return Arrangement::GetHeight(GetPosition(bar.a), GetPosition(bar.b), GetPosition(*opposite));
}

void Mesh::GetChain(int operand, int from, int to, std::vector<int>& chain) const {
  const int first = selection.bandVertex[selection.vertexOffset[operand] + from];
  const int last = selection.bandVertex[selection.vertexOffset[operand] + to];
  if (first < 0 || last < 0) {
    chain = {GetOperandVertex(operand, from), GetOperandVertex(operand, to)};
    return;
  }
  std::vector<int> whole{first, last}, finer, piece;
  // Translates the chain to the numbers before a pass, then replaces each bar by its pieces. A
  // piece repeats the vertex that the chain ends with, so its first entry is dropped: 1-5 and 5-9,
  // divided at 3 and 7, give 1, 3, 5, 7, 9.
  const auto divide = [&](const BarDivisions& divisions, const std::vector<int>& before) {
    finer.assign(1, before[whole[0]]);
    for (std::size_t i = 1; i < whole.size(); ++i) {
      const int a = before[whole[i - 1]], b = before[whole[i]];
      if (a == b) continue;
      divisions.GetChain(a, b, piece);
      finer.insert(finer.end(), piece.begin() + 1, piece.end());
    }
    std::swap(whole, finer);
  };
  const bool isSnappedTwice = !band.beforeSecondPass.empty();
  divide(isSnappedTwice ? band.firstSnapped : band.snapped, band.joined);
  if (isSnappedTwice) divide(band.snapped, band.beforeSecondPass);
  divide(band.cut, band.beforeCut);
  // The divisions of the cut refer to the vertices as snapping left them. Shortening has merged some since.
  chain.assign(1, GetBandVertex(first));
  for (int vertex : whole)
    if (const int now = GetBandVertex(vertex); now != chain.back()) chain.push_back(now);
}

}  // namespace Arrangement
