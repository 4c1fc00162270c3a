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

// Positive distances go to the right of bars. Polygons where they have to go to the left are mirrored.
inline ZEOMathPoint2D Mirrored(const ZEOMathPoint2D& p) { return {-p.GetX(), p.GetY()}; }

// A part of a loop that the offset curve treats as one straight bar: from the start of `first` to the end of `last`.
struct Stretch {
  const ZEOPolyHalfBar2D *first, *last;
};
using Outline = std::vector<Stretch>;

// A complete offset, or one of several steps.
struct OffsetStep {
  double distance;  // the largest distance, if vertices have their own offsets
  double gap;       // the largest sagitta of arcs
  double done = 0;  // distance covered by earlier steps
  bool isLast = true;
  bool isInPieces = false;  // whether it is built from pieces, as the curve would cross itself too often

  // Returns whether all moved bars are common tangents of the circles around their ends. Between the many arcs of an
  // earlier step, anything else would leave teeth.
  bool UsesTangents() const { return done > 0 || !isLast; }

  // Returns the part of a vertex's offset that belongs to this step, for the vertex as an end of `bar`. Smaller offsets
  // are completed in earlier steps.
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

// Builds the raw offset curves of loops. Each bar is moved; where the moved bars separate, there is an arc or a sharp
// corner between them. Where they overlap, the curve returns to the source vertex. So it winds once around everything
// that a moving bar or a turning corner sweeps over: a positive distance adds this to the winding numbers of the
// source, a negative one subtracts it. The offset area is where the result is positive.
//
// Lines back to the source cross each other if many short bars bend inwards. Most loops do without them. The others are
// split into pieces, and the areas that these sweep over are united pairwise.
//
// The curve of a mirrored loop is mirrored, too.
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
  // A bar of the loop and the vertex at which it starts. Both ends of the bar move in the same direction, each by its
  // own offset.
  struct Side {
    ZEOPolyBar2D* bar;
    ZEOPolyVertex2D* vertex;
    ZEOMathPoint2D place;
    double offset;
    double length;              // 0 if it is below rounding errors
    ZEOMathVector2D way, move;  // of length 1
    double tilt;                // angle from the bar's normal on the right to `move`
    ZEOMathPoint2D from, to;    // the moved ends
  };
  // The part of the curve between two moved bars, with a bar from each vertex to the next.
  struct Corner {
    enum Kind { Inner, Sharp, Round } kind;
    std::vector<ZEOMathPoint2D> places;
    std::vector<ZEOPolyVertex2D*> vertices;
    std::vector<ZEOPolyBar2D*> bars;
  };

  using Ends = std::pair<ZEOPolyVertex2D*, ZEOPolyVertex2D*>;

  // Numbers of sides continue after the last one with the first.
  HRESULT AddOutline();
  HRESULT AddCorners(std::size_t first, std::size_t end, std::vector<Ends>& corners);
  HRESULT AddMovedBars(std::size_t first, const std::vector<Ends>& corners);

  // Adds the loop itself, and the area that its sides sweep over.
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
  HRESULT ReportInnerCorner(const Side& side, const Corner& corner) const;
  HRESULT ReportOuterCorner(const Side& before, const Side& side, const Corner& corner) const;
  // Returns the first error of an observer.
  template <class... Arguments>
  HRESULT Notify(HRESULT (ZEOPolyOffsetObserver2D::*event)(Arguments...), Arguments... arguments) const;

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
