#pragma once

#include <array>
#include <utility>
#include <vector>

#include "Arrange.h"

namespace Arrangement {

// Joins borders that are nearer to each other than a tolerance, which may be far above the length of their bars.
//
// Bars of one group never meet. A vertex gets onto the border of another group at most once, and two vertices of one
// group are never merged, so no line collapses. Whatever meets takes the position that the lowest group has.
class Borders {
 public:
  Borders(const std::vector<BorderBar>& bars, std::span<const Operand> operands, double tolerance);

  // Begins with the positions that the same vertices had at the end of `former`.
  void StartAt(const Borders& former);
  void Run();
  // If the borders belong to several closed surfaces that touch, returns the surface of each bar. Everything that
  // touches an open surface counts as one. Returns an empty list if no two surfaces touch.
  std::vector<int> FindClosedSurfaces(std::span<const Operand> operands) const;

  struct Vertex {
    int number;                     // among all vertices of all operands
    ZEOMathPoint origin, place;     // original and current position
    int mergedInto;                 // index in the list: its own, or that of the vertex that it was merged into
    int surface;                    // surface of its first bar; for other surfaces see `_further`
    std::vector<int> groups;        // the groups on whose borders it lies, sorted
    ZEOMathVector direction, bend;  // direction of one of its bars; sum of the directions of all, long at corners
    double shortestBar;             // length of its shortest bar
    int nbBars = 0;
    std::vector<ZEOMathVector> directions{};  // directions of its bars, if there are more than two
    bool isShared = false;                    // something was joined or moved there
    bool isMoved = false;
    bool isInCrowd = false;  // one of thousands nearby stands for it

    bool IsCorner() const { return nbBars != 2 || bend.Norm() > 0.5; }
  };
  const std::vector<Vertex>& GetVertices() const { return _vertex; }
  int Find(int vertex) const;

  // A given bar, and all vertices that lie on it now, both ends included. Vertices are indices in their list.
  struct Line {
    int group, surface;
    std::vector<int> vertex;
    std::array<int, 2> ends;  // as they were given
    ZEOMathVector direction;  // its original direction
  };
  const std::vector<Line>& GetLines() const { return _line; }

 private:
  // The part of a line from its vertex `rank` to the next one.
  struct Stretch {
    int line, rank;
  };
  // The place on a piece that is nearest to a vertex: the share of the piece before it, and the squared distance.
  struct Foot {
    int vertex;
    Stretch piece;
    double share, square;
  };

  void SetVertices(const std::vector<BorderBar>& bars, std::span<const Operand> operands);
  enum class Merging { Corners, Others };
  struct Pair {
    double square;
    int one, two;
    auto operator<=>(const Pair&) const = default;
  };
  void AddPairs(std::span<const int> vertices, Merging which, std::vector<Pair>& pairs) const;
  void MergeVertices(Merging which);
  bool MayMerge(int i, int j, Merging which) const;
  void MergeCrowds(Merging which);
  void MergeCrowd(std::span<const int> vertices, Merging which);
  // Merges two vertices, each with all that it was merged with before. Returns false if both lie on the border of one
  // group, or if they are too far from each other.
  bool Merge(int one, int two);
  void FollowCorners();
  bool AreBeside(const Vertex& one, const Vertex& two) const;
  bool DoRunAlong(const Vertex& one, const Vertex& two) const;
  bool DivideLines();
  class DetourFinder;
  bool CloseGaps();

  std::vector<Stretch> GetPieces() const;
  std::vector<Stretch> GetOpenPieces() const;
  int GetEnd(const Stretch& piece, int k) const { return _line[piece.line].vertex[piece.rank + k]; }
  int GetGroup(const Stretch& piece) const { return _line[piece.line].group; }
  bool MayMeet(const Stretch& one, const Stretch& two) const {
    return GetGroup(one) != GetGroup(two) && _line[one.line].surface == _line[two.line].surface;
  }
  std::vector<Foot> FindFeet() const;
  void AddFeet(std::span<const Stretch> pieces, std::vector<Foot>& feet) const;
  void AddFeetOnPiece(int vertex, std::span<const ZEOMathVector> directions, const Stretch& piece,
                      std::vector<Foot>& feet) const;
  Foot GetFoot(int vertex, const Stretch& piece, const ZEOMathVector& direction = {0, 0, 0}) const;
  void Insert(std::vector<Foot>& feet);

  double _tolerance;
  std::vector<Vertex> _vertex;
  std::vector<Line> _line;
  std::vector<std::pair<int, int>> _further;  // surface and vertex: other surfaces that touch at a vertex
};

// A vertex inside a face, with its new position.
struct Follower {
  int number;  // among all vertices of all operands
  ZEOMathPoint place;
};
// Returns the vertices near borders that were moved. They are moved along with the borders, the less the farther away
// they are, so that the borders don't pass them.
std::vector<Follower> GetFollowers(std::span<const Operand> operands, const Borders& borders);

}  // namespace Arrangement
