#pragma once

#include "ZEOGeometricObjects/ZEOKVXJournal.h"

class ZEOKVXOutput;

// How closely tessellations follow the exact cells, and what they leave on the polyhedral ones.
struct ZEOQDPolyTessOptions {
  struct Limit {
    double value = 0.0;
    unsigned char isGiven = 0;

    void Set(double limit) {
      value = limit;
      isGiven = 1;
    }
  };
  // The longest distance of a chord from its arc; when not given it suits the size of the model.
  Limit _InputSAG;
  // The longest chord, and the largest turn from one chord to the next.
  Limit _MaxStep;
  Limit _MaxAngle;

  int _JournalType = ZEOKVXJournal::Creation;

  // Exact geometry to which polyhedral cells refer. Surfaces: 0 none, 1 planes, 2 canonical ones, 3 those behind
  // procedural ones, 4 procedural ones too. Curves: 0 none, 1 all, 2 lines and circles, 3 the same, but none for
  // polylines of two points.
  int _ExactSurfRefLevel = 2;
  int _ExactCurveRefLevel = 3;

  unsigned char _EnabledVertexNormals = 1;
  unsigned char _EnabledVertexTangents = 0;

  // All of them, with what each value means.
  void Dump(ZEOKVXOutput& out) const;
};
