#include "Leaves.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <queue>
#include <set>
#include <span>
#include <tuple>
#include <utility>

#include "Directions.h"
#include "UnionFind.h"

namespace Arrangement {

namespace {

// A face at an edge, and the direction from the edge into it.
struct FaceAtEdge {
  int edge, cell;
  ZEOMathVector way;
};

ZEOMathVector GetWay(const Operand& flat, int from, int to, int beside) {
  ZEOMathVector height = GetHeight(flat.position[from], flat.position[to], flat.position[beside]);
  height.Normalize();
  return height;
}

// Returns the faces at all edges, sorted by edge. The first bar of an edge stands for all of it.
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
      for (const auto& [ends, edge] :
           std::ranges::equal_range(bars, bar, {}, [](const auto& each) { return each.first; }))
        faces.push_back({edge, flat.GetCell(triangle), GetWay(flat, from, to, flat.corner[triangle][(k + 2) % 3])});
    }
  std::ranges::stable_sort(faces, {}, &FaceAtEdge::edge);
  return faces;
}

// Joins the faces at an edge that continue each other. If there are more than two, only pairs that are nearly straight
// are joined, the straightest first. The faces of such a pair are neighbours in a ring of all directions modulo half a
// turn.
void JoinOverEdge(std::span<const FaceAtEdge> faces, UnionFind& joined) {
  if (faces.size() == 2) joined.Join(faces[0].cell, faces[1].cell);
  if (faces.size() < 3) return;
  const int count = static_cast<int>(faces.size());
  const ZEOMathVector& first = faces[0].way;
  const auto getSine = [&first](const FaceAtEdge& face) { return (first ^ face.way).SquareNorm(); };
  const ZEOMathVector axis = first ^ std::ranges::max_element(faces, {}, getSine)->way;
  std::vector<std::pair<double, int>> ring;
  for (int i = 0; i < count; ++i)
    ring.emplace_back(std::fmod(first.GetAngleTo(faces[i].way, axis), std::numbers::pi), i);
  std::ranges::sort(ring);

  constexpr double straight = -0.9;
  using Pair = std::tuple<double, int, int>;  // cosine and faces
  std::priority_queue<Pair, std::vector<Pair>, std::greater<>> pairs;
  const auto addPair = [&](int i, int k) {
    const double cosine = faces[i].way * faces[k].way;
    if (cosine < straight) pairs.emplace(cosine, std::min(i, k), std::max(i, k));
  };
  std::vector<int> next(count), last(count);
  for (int i = 0; i < count; ++i) {
    const int one = ring[i].second, two = ring[(i + 1) % count].second;
    next[one] = two;
    last[two] = one;
    addPair(one, two);
  }
  std::vector<bool> isJoined(count);
  for (; !pairs.empty();) {
    const auto [cosine, i, k] = pairs.top();
    pairs.pop();
    if (isJoined[i] || isJoined[k]) continue;
    joined.Join(faces[i].cell, faces[k].cell);
    for (const int gone : {i, k}) {
      isJoined[gone] = true;
      next[last[gone]] = next[gone];
      last[next[gone]] = last[gone];
      addPair(last[gone], next[gone]);
    }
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

  // Joined faces share a leaf. Others that meet along an edge must be in different leaves, and those that never meet
  // needn't. So each takes the lowest leaf that is free at all its edges.
  std::vector<std::vector<int>> edgesOf(count);
  for (const FaceAtEdge& face : faces) edgesOf[joined.Find(face.cell)].push_back(face.edge);
  struct Taken {
    std::set<int> leaf;
    int nbFirst = 0;  // number of leaves taken from 0 on, up to the first gap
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
      Taken& atEdge = taken[edge];
      for (atEdge.leaf.insert(leaf[i]); atEdge.leaf.contains(atEdge.nbFirst);) ++atEdge.nbFirst;
    }
  }
  return leaf;
}

}  // namespace Arrangement
