#pragma once

#include <vector>

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"

// Squares inside the area that the loops of a polygon cover together. Nothing in them is visible in the union, but bars
// that cross there cost as much time as others. So all bars that enter a square are led through its middle, where they
// meet in one vertex.
class CoveredSquares {
 public:
  // Finds squares down to this size, and none if bars hardly cross.
  CoveredSquares(ZEOPolyPolygon2D& polygon, double smallest);

  // Outside the squares, winding numbers don't change. Inside, they stay different from 0.
  HRESULT ClearPolygon();

 private:
  struct Bar {
    ZEOPolyBar2D* bar;
    ZEOMathPoint2D start, end;
  };
  struct Square {
    ZEOMathPoint2D middle;
    double reach;                // half the length of a side
    int windingNumber = 0;       // of the middle
    std::vector<int> bars = {};  // bars that come near
    ZEOPolyVertex2D* vertex = nullptr;
  };
  // A bar lies in a square between these two fractions of its length.
  struct Passage {
    int bar, square;
    double from, to;
  };
  // A bar to be added, between the vertices with these ranks.
  struct Link {
    int start, end, weight;
  };

  std::size_t CountCrossings() const;
  Square MakeRoot() const;
  void AddQuarters(const Square& square, std::vector<Square>& squares) const;
  static bool IsNear(const Bar& bar, const Square& square);
  int GetChange(const std::vector<int>& bars, const ZEOMathPoint2D& from, const ZEOMathPoint2D& to) const;

  std::vector<Passage> FindPassages() const;
  bool AreBeside(const Passage& passage, const Passage& next) const;
  HRESULT Divide(const Bar& bar, double share, ZEOPolyBar2D*& rest);
  void AddLink(const ZEOPolyVertex2D& start, const ZEOPolyVertex2D& end, int weight);
  HRESULT MakeLinks();

  ZEOPolyPolygon2D& _Polygon;
  std::vector<Bar> _Bars;
  std::vector<Square> _Squares;
  std::vector<Link> _Links;
};
