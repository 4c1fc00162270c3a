#pragma once

#include <unordered_set>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"

// Finds the shortest path over faces from one point to another, which is straight where the faces are unfolded into a
// plane. It only needs the bars where faces meet. On a mesh, FindGeodesic works without such a list, but its path may
// be slightly longer.
class ZEOQDPolyWayOverFaces {
 public:
  // A point and the numbers of the faces that contain it.
  struct Place {
    ZEOMathPoint position;
    std::vector<int> faces;
  };

  static std::vector<int> FindCommon(const std::vector<int>& faces, const std::vector<int>& others);

  void AddBar(const ZEOMathPoint& start, const ZEOMathPoint& end, const std::vector<int>& faces);

  // Returns the places where the path crosses from one face to the next, or none if the points aren't connected.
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
    double share;  // position on the bar: 0 at its start, 1 at its end
  };
  struct FlatBar {
    ZEOMathPoint2D start, end;
    double side;  // 1 if the path leaves it to the left, otherwise -1
  };
  struct Way {
    std::vector<Passage> passages;
    double length = 0;
  };

  Place GetPlace(const Passage& passage) const {
    return {_Bars[passage.bar].GetPoint(passage.share), _Bars[passage.bar].faces};
  }
  // Returns an empty path if there is none up to the length `farthest`.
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
