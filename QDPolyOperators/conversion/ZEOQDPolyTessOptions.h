#pragma once

#include "ZEOGeometricObjects/ZEOKVXJournal.h"

class ZEOKVXOutput;

// How closely tessellations follow the exact cells, and what they store on the polyhedral ones.
struct ZEOQDPolyTessOptions {
  struct Limit {
    double value = 0.0;
    unsigned char isGiven = 0;

    void Set(double limit) {
      value = limit;
      isGiven = 1;
    }
  };
  // The largest distance of a chord from its arc. By default, it depends on the size of the model.
  Limit _InputSAG;
  // The longest chord, and the largest angle between consecutive chords.
  Limit _MaxStep;
  Limit _MaxAngle;

  int _JournalType = ZEOKVXJournal::Creation;

  // Exact geometry to which polyhedral cells refer.
  // Surfaces: 0 none, 1 planes, 2 canonical surfaces, 3 also surfaces behind procedural ones, 4 also procedural ones.
  // Curves: 0 none, 1 all, 2 lines and circles, 3 lines and circles, but none for polylines of two points.
  int _ExactSurfRefLevel = 2;
  int _ExactCurveRefLevel = 3;

  unsigned char _EnabledVertexNormals = 1;
  unsigned char _EnabledVertexTangents = 0;

  // Writes all options, with the meaning of each value.
  void Dump(ZEOKVXOutput& out) const;
};
