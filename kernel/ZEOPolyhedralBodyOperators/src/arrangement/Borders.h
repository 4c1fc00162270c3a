#pragma once

#include <array>
#include <utility>
#include <vector>

#include "Arrange.h"

namespace Arrangement {

// Makes borders common where they lie nearer to each other than a tolerance, which may be far above the length of their
// bars.
//
// Bars of one group never meet. A vertex comes to lie on the border of each other group at most once, and two vertices
// of a group never become one, so no line collapses. What meets goes to the lowest group.
class Borders {
 public:
  Borders(const std::vector<BorderBar>& bars, std::span<const Operand> operands, double tolerance);

  // The vertices begin where the same ones were in the end.
  void StartAt(const Borders& former);
  void Run();
  // Tells for each bar which of several closed surfaces it belongs to, if it lies on the border of one of their parts.
  // All that touches something open counts as one. Empty when no two surfaces touch.
  std::vector<int> FindClosedSurfaces(std::span<const Operand> operands) const;

  struct Vertex {
    int number;                         // among all vertices of all operands
    ZEOMathPoint origin, place;         // before and now
    int mergedInto;                     // position in the list: its own, or that of an earlier vertex
    int surface;                        // that of its own bars
    std::vector<int> groups;            // on whose borders it lies, sorted
    ZEOMathVector way, bend;            // direction of a bar of its own; sum of all such directions, long at corners
    double shortestBar;                 // of its own
    int nbBars = 0;                     // of its own
    std::vector<ZEOMathVector> ways{};  // of these bars, where more than two meet
    bool isShared = false;              // took part in something
    bool isMoved = false;
    bool isInCrowd = false;  // where thousands lie another one stands for it

    bool IsCorner() const { return nbBars != 2 || bend.Norm() > 0.5; }
  };
  const std::vector<Vertex>& GetVertices() const { return _vertex; }
  int Find(int vertex) const;

  // What became of a given bar: the vertices along it, both ends included, by position in their list.
  struct Line {
    int group, surface;
    std::vector<int> vertex;
    std::array<int, 2> ends;  // as they were given
    ZEOMathVector way;        // its direction at first
  };
  const std::vector<Line>& GetLines() const { return _line; }

 private:
  // The stretch of a line from its vertex `rank` to the next one.
  struct Stretch {
    int line, rank;
  };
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
  // With all that they were merged with. False when both lie on the border of one group, or too far from each other.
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
  void AddFeetOnPiece(int vertex, std::span<const ZEOMathVector> ways, const Stretch& piece,
                      std::vector<Foot>& feet) const;
  Foot GetFoot(int vertex, const Stretch& piece, const ZEOMathVector& direction = {0, 0, 0}) const;
  void Insert(std::vector<Foot>& feet);

  double _tolerance;
  std::vector<Vertex> _vertex;
  std::vector<Line> _line;
  std::vector<std::pair<int, int>> _further;  // surface and vertex, where surfaces of one operand touch each other
};

// A vertex inside a face, with its new place.
struct Follower {
  int number;  // among all vertices of all operands
  ZEOMathPoint place;
};
// Those near to borders go part of their way, so that the borders don't pass them.
std::vector<Follower> GetFollowers(std::span<const Operand> operands, const Borders& borders);

}  // namespace Arrangement
