#include "Leaves.h"

#include <algorithm>
#include <set>
#include <span>
#include <tuple>
#include <utility>

#include "UnionFind.h"

namespace Arrangement {

namespace {

// A face at an edge, and the way from there into it.
struct FaceAtEdge {
  int edge, cell;
  ZEOMathVector way;
};

ZEOMathVector GetWay(const Operand& flat, int from, int to, int beside) {
  ZEOMathVector along = flat.position[to] - flat.position[from], way = flat.position[beside] - flat.position[from];
  along.Normalize();
  way = way - (way * along) * along;
  way.Normalize();
  return way;
}

// Sorted by edge. The first bar stands for the whole edge.
std::vector<FaceAtEdge> FindFacesAtEdges(const OperandBody& operand) {
  std::vector<std::pair<std::pair<int, int>, int>> bars;
  for (int i = 0; i < std::ssize(operand.edge); ++i) {
    const std::vector<int>& vertex = operand.edge[i].vertex;
    if (operand.edge[i].nbBorders > 1) bars.emplace_back(std::minmax(vertex[0], vertex[1]), i);
  }
  std::ranges::sort(bars);
  std::vector<FaceAtEdge> faces;
  const Operand& flat = operand.flat;
  for (int triangle = 0; triangle < flat.nbTriangles && flat.corner[triangle][2] >= 0; ++triangle)
    for (int k = 0; k < 3; ++k) {
      const int from = flat.corner[triangle][k], to = flat.corner[triangle][(k + 1) % 3];
      const std::pair<int, int> bar = std::minmax(from, to);
      for (const auto& [own, edge] :
           std::ranges::equal_range(bars, bar, {}, [](const auto& each) { return each.first; }))
        faces.push_back({edge, flat.GetCell(triangle), GetWay(flat, from, to, flat.corner[triangle][(k + 2) % 3])});
    }
  std::ranges::stable_sort(faces, {}, &FaceAtEdge::edge);
  return faces;
}

// Of more than two only pairs that are nearly straight, the straightest first.
void JoinOverEdge(std::span<const FaceAtEdge> faces, UnionFind& joined) {
  constexpr double straight = -0.9;
  std::vector<std::tuple<double, int, int>> pairs;  // cosine and faces
  for (int i = 0; i < std::ssize(faces); ++i)
    for (int k = i + 1; k < std::ssize(faces); ++k)
      if (const double cosine = faces[i].way * faces[k].way; cosine < straight || faces.size() == 2)
        pairs.emplace_back(cosine, i, k);
  std::ranges::sort(pairs);
  std::vector<bool> isJoined(faces.size());
  for (const auto& [cosine, i, k] : pairs) {
    if (isJoined[i] || isJoined[k]) continue;
    isJoined[i] = isJoined[k] = true;
    joined.Join(faces[i].cell, faces[k].cell);
  }
}

}  // namespace

std::vector<int> FindLeaves(const OperandBody& operand) {
  if (std::ranges::none_of(operand.edge, [](const auto& edge) { return edge.nbBorders > 2; })) return {};
  const std::vector<FaceAtEdge> faces = FindFacesAtEdges(operand);
  const int count = static_cast<int>(operand.flat.cell.size());
  UnionFind joined(count);
  const auto visitEdges = [&faces](auto&& visit) {
    for (auto begin = faces.begin(), end = begin; begin != faces.end(); begin = end) {
      end = std::find_if(begin, faces.end(), [begin](const FaceAtEdge& face) { return face.edge != begin->edge; });
      visit(std::span(begin, end));
    }
  };
  visitEdges([&](std::span<const FaceAtEdge> around) { JoinOverEdge(around, joined); });

  // What meets along an edge may not be one leaf; what never meets may. So each takes the lowest one that is free at
  // all its edges.
  std::vector<std::vector<int>> edgesOf(count);
  for (const FaceAtEdge& face : faces) edgesOf[joined.Find(face.cell)].push_back(face.edge);
  struct Taken {
    std::set<int> leaf;
    int nbFirst = 0;  // of those without a gap from 0 on
  };
  std::vector<Taken> taken(operand.edge.size());
  std::vector<int> leaf(count, -1);
  for (int i = 0; i < count; ++i) {
    if (const int first = joined.Find(i); first != i) {
      leaf[i] = leaf[first];
      continue;
    }
    leaf[i] = 0;
    for (const int edge : edgesOf[i]) leaf[i] = std::max(leaf[i], taken[edge].nbFirst);
    while (std::ranges::any_of(edgesOf[i], [&](int edge) { return taken[edge].leaf.contains(leaf[i]); })) ++leaf[i];
    for (const int edge : edgesOf[i]) {
      Taken& own = taken[edge];
      for (own.leaf.insert(leaf[i]); own.leaf.contains(own.nbFirst);) ++own.nbFirst;
    }
  }
  return leaf;
}

}  // namespace Arrangement
