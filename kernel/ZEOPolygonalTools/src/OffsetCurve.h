#pragma once

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolygonalTools/ZEOPolyOffsetObserver2D.h"
#include "ZEOPolygonalTools/ZEOPolyOffsetRule2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"

namespace Planar {

// Positive distances go to the right of bars. Polygons in which they go to the left are mirrored.
inline ZEOMathPoint2D Mirrored(const ZEOMathPoint2D& p) { return {-p.GetX(), p.GetY()}; }

// A loop as the curve follows it: straight from where the first bar of a stretch starts to where its last one ends.
struct Stretch {
  const ZEOPolyHalfBar2D *first, *last;
};
using Outline = std::vector<Stretch>;

// An offset, or one of several that make it up.
struct OffsetStep {
  double distance;  // the largest one, where vertices have offsets of their own
  double gap;       // the largest sagitta of arcs
  double done = 0;  // how far the steps before went
  bool isLast = true;
  bool isInPieces = false;  // the curve would cross itself too often

  // All bars go along common tangents: between the many arcs of a step before anything else would leave teeth.
  bool UsesTangents() const { return done > 0 || !isLast; }

  // Of the vertex as an end of the bar. Smaller offsets come to their end in an earlier step.
  double GetOffset(const ZEOPolyHalfBar2D& bar, ZEOPolyVertex2D* vertex, ZEOPolyOffsetRule2D& rule) const {
    double whole = distance;
    if (rule.IsOffsetConstant()) return whole;
    if (done > 0) {
      rule.GetOffsetOnBar(bar.bar, vertex, whole);
    } else {
      rule.GetVertexOffset(vertex, whole);
    }
    const double forwards = std::copysign(whole, whole * distance), rest = forwards - std::clamp(forwards, 0.0, done);
    return std::copysign(1.0, distance) * (isLast ? rest : std::clamp(rest, 0.0, std::abs(distance)));
  }
};

// The raw offset of loops: each bar moved, with an arc or a sharp corner where the moved bars draw apart. Where they
// overlap, the curve goes back to the source vertex between them. So it winds once round everything that a moving bar
// or a turning corner passes: a positive distance adds this to the winding numbers of the source, a negative one takes
// it off. What has a positive number then is the offset area. Ways back cross each other where many short bars bend
// inwards. Most loops do without; the others are cut into pieces then, and what these pass over is united two by two.
//
// The curve of a mirrored loop is mirrored too.
class OffsetCurve {
 public:
  OffsetCurve(const OffsetStep& step, const ZEOTolerance& tolerance, ZEOPolyOffsetRule2D& rule,
              const std::vector<ZEOPolyOffsetObserver2D*>& observers, ZEOPolyPolygon2D& result)
      : _step(step),
        _distance(step.distance),
        _tolerance(tolerance),
        _rule(rule),
        _observers(observers),
        _target(&result) {}

  HRESULT AddOutlines(const std::vector<Outline>& outlines, bool isMirrored);

 private:
  // A bar of the loop and the vertex at which it starts. Both ends of the bar move in one direction, each by its
  // offset.
  struct Side {
    ZEOPolyBar2D* bar;
    ZEOPolyVertex2D* vertex;
    ZEOMathPoint2D place;
    double offset;
    double length;              // 0 when it is less than rounding
    ZEOMathVector2D way, move;  // of length 1
    double tilt;                // the angle from the bar's normal on the right to its move
    ZEOMathPoint2D from, to;    // the moved ends
  };
  // What comes between two moved bars: a bar from each vertex to the next.
  struct Corner {
    enum Kind { Inner, Sharp, Round } kind;
    std::vector<ZEOMathPoint2D> places;
    std::vector<ZEOPolyVertex2D*> vertices;
    std::vector<ZEOPolyBar2D*> bars;
  };

  using Ends = std::pair<ZEOPolyVertex2D*, ZEOPolyVertex2D*>;

  // Sides are counted on behind the last one.
  HRESULT AddOutline();
  HRESULT AddCorners(std::size_t first, std::size_t end, std::vector<Ends>& corners);
  HRESULT AddMovedBars(std::size_t first, const std::vector<Ends>& corners);

  // The loop itself and the area that its sides pass over.
  HRESULT AddPieces();
  HRESULT Unite(std::size_t first, std::size_t end, ZEOPolyPolygon2D& area);
  HRESULT AddPiece(std::size_t first, std::size_t end);
  HRESULT AddSource(std::size_t first, std::size_t end, int weight, Ends& ends);
  HRESULT AddCopy(ZEOPolyPolygon2D& area);

  void ReadSides(const Outline& outline, bool isMirrored);
  ZEOMathVector2D FindWay(int i) const;
  void MoveSide(Side& side, const Side& next, bool isMirrored);
  bool MustReturnToSource() const;
  bool CrossesItselfOften() const;

  void ShapeCorner(const Side& before, const Side& side, Corner& corner) const;
  bool IsOnArc(const Side& before, const Side& side, double turn) const;
  double GetTurn(const Side& before, const Side& side) const;
  std::vector<ZEOMathPoint2D> GetInnerCorner(const Side& before, const Side& side, double turn) const;
  std::vector<ZEOMathPoint2D> GetArc(const Side& before, const Side& side, double turn) const;
  std::vector<ZEOMathPoint2D> GetArcFromOutside(const Side& before, const Side& side, double turn) const;
  ZEOMathPoint2D GetSharpCorner(const Side& before, const Side& side, bool isSmooth) const;

  void AddElements(Corner& corner);
  HRESULT TellInnerCorner(const Side& side, const Corner& corner) const;
  HRESULT TellOuterCorner(const Side& before, const Side& side, const Corner& corner) const;
  // Answers the first refusal of an observer.
  template <class... Arguments>
  HRESULT Tell(HRESULT (ZEOPolyOffsetObserver2D::*event)(Arguments...), Arguments... arguments) const;

  const OffsetStep _step;
  const double _distance;
  const ZEOTolerance& _tolerance;
  ZEOPolyOffsetRule2D& _rule;
  const std::vector<ZEOPolyOffsetObserver2D*>& _observers;
  ZEOPolyPolygon2D* _target;  // to which everything is added
  std::vector<Side> _sides;
  bool _returnsToSource = true;
};

}  // namespace Planar
