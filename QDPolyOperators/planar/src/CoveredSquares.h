#pragma once

#include <vector>

#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"

// Squares inside what the loops of a polygon cover together. Nothing in them shows in the union, but bars that cross
// there cost as much as others. So all bars that enter a square are led over its middle, where they meet in one vertex.
class CoveredSquares {
 public:
  // Finds squares down to this size, and none where bars hardly cross.
  CoveredSquares(ZEOPolyPolygon2D& polygon, double smallest);

  // Winding numbers stay as they are outside the squares, and different from 0 inside.
  HRESULT ClearPolygon();

 private:
  struct Bar {
    ZEOPolyBar2D* bar;
    ZEOMathPoint2D start, end;
  };
  struct Square {
    ZEOMathPoint2D middle;
    double reach;                // from the middle to the sides
    int windingNumber = 0;       // of the middle
    std::vector<int> bars = {};  // that come near
    ZEOPolyVertex2D* vertex = nullptr;
  };
  // A bar is in a square from one share of its length to another.
  struct Passage {
    int bar, square;
    double from, to;
  };
  // A bar to be, between the ranks of two vertices.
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
