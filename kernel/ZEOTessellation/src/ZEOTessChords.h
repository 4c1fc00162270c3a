#pragma once

#include <optional>

#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOCircle;
class ZEOCurve;
class ZEOEdge;
class ZEOKVXTessellateParam;
class ZEOPolyLine;

// Returns the number of chords for an arc of this radius and angle, so that none is farther from the arc than the sag.
// Half a circle has at least 2.
int ZEOTessCountChords(double radius, double angle, const ZEOKVXTessellateParam& parameters);

// Returns the number of chords for a straight line of this length.
int ZEOTessCountChords(double length, const ZEOKVXTessellateParam& parameters);

// The part of a line or circle on which an exact edge lies.
struct ZEOTessStretch {
  // Returns nothing if the edge isn't a bounded line or arc.
  static std::optional<ZEOTessStretch> Of(const ZEOEdge& edge);

  // `ratio` runs from 0 at the start of the edge to 1 at its end.
  ZEOMathPoint PointAt(double ratio) const;
  int CountChords(const ZEOKVXTessellateParam& parameters) const;
  // Creates equal chords from the start to the end vertex.
  ZEOPolyLine* CreatePolyLine(int nbChords, bool withTangents) const;

  const ZEOEdge* edge;
  const ZEOCurve* curve;
  const ZEOCircle* circle;  // null on a line
  double start, extent;     // curve parameters; `extent` is negative if the edge runs against the curve
  ZEOMathPoint startPoint, endPoint;
};
