#pragma once

#include <optional>

#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOCircle;
class ZEOCurve;
class ZEOEdge;
class ZEOKVXTessellateParam;
class ZEOPolyLine;

// Chords for an arc of this radius and angle, so that none leaves it by more than the sag. Half a circle has at
// least 2.
int ZEOTessCountChords(double radius, double angle, const ZEOKVXTessellateParam& parameters);

// Chords for a straight stretch.
int ZEOTessCountChords(double length, const ZEOKVXTessellateParam& parameters);

// The piece of a line or circle on which an exact edge runs.
struct ZEOTessStretch {
  // Nothing when the edge is no bounded line or arc.
  static std::optional<ZEOTessStretch> Of(const ZEOEdge& edge);

  // From 0 at the start of the edge to 1 at its end.
  ZEOMathPoint PointAt(double ratio) const;
  int CountChords(const ZEOKVXTessellateParam& parameters) const;
  // Equal chords from the start to the end vertex.
  ZEOPolyLine* CreatePolyLine(int nbChords, bool withTangents) const;

  const ZEOEdge* edge;
  const ZEOCurve* curve;
  const ZEOCircle* circle;  // Null on a line.
  double start, extent;     // Parameters of the curve; the extent is negative when the edge runs against it.
  ZEOMathPoint startPoint, endPoint;
};
