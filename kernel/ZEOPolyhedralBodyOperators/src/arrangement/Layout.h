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

// Returns whether several cells of the operand were merged there. The result is then a copy of none of them.
inline bool AreMerged(const ZEOPolyArrangement::Sources& sources, int operand) {
  return std::ranges::equal_range(sources, operand, {}, &ZEOPolyArrangement::Source::operand).size() > 1;
}

// Plans the faces and edges of the result from the sheets that are kept, before any cell is made.
class Layout {
 public:
  Layout(const ZEOPolyArrangement& arrangement, const ZEOPolyArrangement::Core& core,
         const ZEOPolyArrangementRule& rule, const Choice& choice);

  using Sources = ZEOPolyArrangement::Sources;
  using Uses = Choice::Uses;

  // A bar on an edge of the result.
  struct EdgeBar {
    int record;                                                // number in the core's list of bars
    short sense;                                               // direction of a free edge, otherwise 0
    bool isInside;                                             // lies inside its face
    const ZEOPolyArrangement::Core::BarMark* whole = nullptr;  // edge for which it stands as a whole, if any
  };
  // An edge of an operand that becomes an edge of the result unchanged, and its orientation there.
  struct EdgeCopy {
    int operand = -1, edge = -1, orientation = 1;
  };
  struct Edge {
    std::vector<int> vertex;  // from start to end
    int bar;                  // its first one in `edgeBars`
    bool isReversed;          // runs along that bar from b to a
    Sources sources;
    ZEOPolyEdge* cell = nullptr;
    EdgeCopy copy;                // edge that it copies, of the first operand that has one
    std::vector<BarUse> ownUses;  // at its first bar, if several edges coincide there; otherwise empty
  };
  struct Face {
    int nbTriangles = 0;
    std::array<int, 2> volume{0, 0};         // in front and behind
    RawVector<std::array<int, 3>> triangle;  // counted from 1; empty if the face copies a mesh
    std::vector<int> number;                 // of these triangles in the arrangement, if normals are needed
    Sources sources;
    ZEOPolyFace* cell = nullptr;
    int operand = -1, orientation = 1;  // of the face whose mesh it copies
    int face = -1;                      // number of that face, otherwise of the first source, in its operand
    bool isUnedited = false;
  };
  // A run of kept triangles of one sheet, with its position among the triangles of the face.
  struct Stretch {
    int sheet, first, count, position;
  };

  std::vector<Face> faces;
  std::vector<int> faceOf;  // by sheet, -1 if it is dropped
  RawVector<Stretch> stretches;
  std::vector<Edge> edges;
  std::vector<EdgeBar> edgeBars;

  int GetFace(const BarUse& use) const { return faceOf[_core.regions.GetSheet(_mesh, use.triangle)]; }
  Uses GetUses(const Edge& edge) const;
  // Returns whether a face of another layer may pass through a face that continues over the edge, see Passages.
  bool IsPassage(const Edge& edge) const {
    return _core.IsPassage(edgeBars[edge.bar].record) && GetUses(edge).size() > 1;
  }
  EdgeCopy FindCopy(const Edge& edge, int operand) const;

 private:
  // How the kept triangles meet at a bar.
  struct KeptBar {
    int nbUses = 0;
    std::array<int, 2> sheet{};  // of the first two uses
    bool isOpposed = false;      // has two uses, both in the same direction
    bool isInFace = false;       // one face continues over it
    bool isOnEdge = false;       // there is an edge of an operand all the same
    bool isCut = false;          // the rule asks for an edge inside the face
  };
  void ListStretches();
  void JoinFaces();
  KeptBar InspectBar(int record) const;
  UnionFind JoinSheets(std::span<const KeptBar> bars) const;
  using SheetNeighbours = std::vector<std::vector<int>>;  // by sheet: those in which its face continues
  SheetNeighbours GetNeighbours(std::span<const KeptBar> bars, int nbSheets) const;
  std::vector<std::pair<int, int>> FindBranches(std::span<const int> crowded, UnionFind& sets) const;
  // A face to be, with what decides its number.
  struct Piece {
    std::pair<int, int> place;  // operand and tag of the first source
    int orientation;            // of that source
    int sheet;                  // the lowest sheet of the face
    Sources sources;
    // The lowest bar at which the piece was cut: the height of its lower end, its slope, and the side on which the
    // piece lies. Known only for pieces that have the same place.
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
