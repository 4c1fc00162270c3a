#pragma once

#include <unordered_set>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"

// Finds the shortest way over faces from one point to another. It runs straight on where these are laid out flat. All
// it has to know of them are the bars where they meet. On a mesh FindGeodesic needs no such list, but its way may be a
// little longer.
class ZEOQDPolyWayOverFaces {
 public:
  // A point, and the numbers of the faces that hold it.
  struct Place {
    ZEOMathPoint position;
    std::vector<int> faces;
  };

  static std::vector<int> FindCommon(const std::vector<int>& faces, const std::vector<int>& others);

  void AddBar(const ZEOMathPoint& start, const ZEOMathPoint& end, const std::vector<int>& faces);

  // The places where the way passes from face to face. None when no way leads from the one to the other.
  std::vector<Place> Find(const Place& from, const Place& to) const;

 private:
  struct Bar {
    ZEOMathPoint start;
    ZEOMathVector along;
    std::vector<int> faces;
    ZEOMathPoint GetPoint(double share) const { return start + share * along; }
  };
  struct Passage {
    int bar;
    double share;  // of the bar, up to the place
  };
  struct FlatBar {
    ZEOMathPoint2D start, end;
    double side;  // 1 when the way leaves it to the left, else -1
  };
  struct Way {
    std::vector<Passage> passages;
    double length = 0;
  };

  Place GetPlace(const Passage& passage) const {
    return {_Bars[passage.bar].GetPoint(passage.share), _Bars[passage.bar].faces};
  }
  // None that is longer than `farthest`.
  Way Search(const Place& from, const Place& to, const std::unordered_set<int>& barred, double farthest) const;
  Way GoAround(const Place& from, const Place& to, const Way& way, std::size_t first) const;
  void Straighten(const ZEOMathPoint& from, const ZEOMathPoint& to, Way& way) const;
  std::vector<FlatBar> LayOut(const ZEOMathPoint& from, const ZEOMathPoint& to, const std::vector<Passage>& passages,
                              ZEOMathPoint2D& flatFrom, ZEOMathPoint2D& flatTo) const;
  static void Tighten(const std::vector<FlatBar>& flat, const ZEOMathPoint2D& from, const ZEOMathPoint2D& to,
                      std::size_t first, std::size_t last, std::vector<Passage>& passages);
  static double FindShare(const ZEOMathPoint& from, const ZEOMathPoint& to, const Bar& bar);

  std::vector<Bar> _Bars;
  std::vector<std::vector<int>> _BarsOf;  // by face
};
