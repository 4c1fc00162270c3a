#pragma once

#include <algorithm>
#include <array>
#include <limits>
#include <tuple>
#include <utility>
#include <vector>

#include "Choice.h"
#include "UnionFind.h"

class ZEOPolyEdge;
class ZEOPolyFace;

namespace Arrangement {

// What was merged from several cells of one operand is no copy of any of them.
inline bool AreMerged(const ZEOPolyArrangement::Sources& sources, int operand) {
  return std::ranges::equal_range(sources, operand, {}, &ZEOPolyArrangement::Source::operand).size() > 1;
}

// The faces and edges that the kept sheets make, before any cell is made of them.
class Layout {
 public:
  Layout(const ZEOPolyArrangement& arrangement, const ZEOPolyArrangement::Core& core,
         const ZEOPolyArrangementRule& rule, const Choice& choice);

  using Sources = ZEOPolyArrangement::Sources;
  using Uses = Choice::Uses;

  // A bar on an edge of the result.
  struct EdgeBar {
    int record;                                                // in the core's list
    short sense;                                               // of a free one, else 0
    bool isInside;                                             // lies inside its face
    const ZEOPolyArrangement::Core::BarMark* whole = nullptr;  // the edge that it stands for
  };
  // An operand's edge that a result edge takes over unchanged, and its sense.
  struct EdgeCopy {
    int operand = -1, edge = -1, orientation = 1;
  };
  struct Edge {
    std::vector<int> vertex;  // from start to end
    int bar;                  // first of its edge bars
    bool isReversed;          // runs that bar from b to a
    Sources sources;
    ZEOPolyEdge* cell = nullptr;
    EdgeCopy copy;                // of the first operand that has it
    std::vector<BarUse> ownUses;  // of its first bar, where faces have several edges in one place; else empty
  };
  struct Face {
    int nbTriangles = 0;
    std::array<int, 2> volume{0, 0};         // in front and behind
    RawVector<std::array<int, 3>> triangle;  // from 1 on, unless it is a copy
    std::vector<int> number;                 // of these triangles in the arrangement, when normals are needed
    Sources sources;
    ZEOPolyFace* cell = nullptr;
    int operand = -1, orientation = 1;  // of the face whose mesh it takes over
    int face = -1;                      // that one, else the first source, as its operand numbers it
    bool isUnedited = false;
  };
  // Kept triangles of one sheet that follow each other, and where they go in their face.
  struct Stretch {
    int sheet, first, count, position;
  };

  std::vector<Face> faces;
  std::vector<int> faceOf;  // by sheet, -1 for a dropped one
  RawVector<Stretch> stretches;
  std::vector<Edge> edges;
  std::vector<EdgeBar> edgeBars;

  int GetFace(const BarUse& use) const { return faceOf[_core.regions.GetSheet(_mesh, use.triangle)]; }
  Uses GetUses(const Edge& edge) const;
  // Whether a face of another layer may pass through one that goes on over the edge: see the core's Passages.
  bool IsPassage(const Edge& edge) const {
    return _core.IsPassage(edgeBars[edge.bar].record) && GetUses(edge).size() > 1;
  }
  EdgeCopy FindCopy(const Edge& edge, int operand) const;

 private:
  // What the kept triangles make of a bar.
  struct KeptBar {
    int nbUses = 0;
    std::array<int, 2> sheet{};  // of the first two uses
    bool isOpposed = false;      // just two, which run it the same way
    bool isInFace = false;       // it only continues one face
    bool isOnEdge = false;       // which may still have an edge there
    bool isCut = false;          // or the rule wants one
  };
  void ListStretches();
  void JoinFaces();
  KeptBar LookAtBar(int record) const;
  UnionFind JoinSheets(std::span<const KeptBar> bars) const;
  using SheetNeighbours = std::vector<std::vector<int>>;  // by sheet: those that continue its face
  SheetNeighbours GetNeighbours(std::span<const KeptBar> bars, int nbSheets) const;
  std::vector<std::pair<int, int>> FindBranches(std::span<const int> crowded, UnionFind& sets) const;
  // What becomes a face.
  struct Piece {
    std::pair<int, int> place;  // of the first source: operand and tag
    int orientation;            // of that source
    int sheet;                  // the lowest one
    Sources sources;
    // The lowest bar at which it was cut, by its lower end and its slope, and the side there. Known only of those that
    // share a place.
    std::tuple<double, double, bool> cut{std::numeric_limits<double>::max(), 0, false};
  };
  void NumberFaces(UnionFind& sheets);
  Sources GetSourcesOfFace(int patch) const;
  void SortPieces(std::vector<Piece>& pieces) const;
  bool IsInFace(const ZEOPolyArrangement::Core::BarRecord& record, std::span<const BarUse> uses, bool& isOnEdge) const;
  bool AreOneFace(const BarUse& use, const BarUse& other) const;
  void AddEdgeBar(int record, short sense, bool isInside);
  class Chains;
  void MakeEdges();
  Sources GetSources(int record) const;
  std::vector<int> GetSignature(const EdgeBar& bar) const;
  int AddEdge(const std::vector<int>& bars, int start);
  void AddWholeEdge(int bar);
  Bar GetEnds(const EdgeBar& bar) const;
  void SeparateOpposedFaces();

  const ZEOPolyArrangement& _arrangement;
  const ZEOPolyArrangement::Core& _core;
  const ZEOPolyArrangementRule& _rule;
  const Mesh& _mesh;
  const Choice& _choice;
};

}  // namespace Arrangement
