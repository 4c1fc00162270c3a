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
  Limit sag;
  // The longest chord, and the largest turn from one chord to the next.
  Limit maxStep;
  Limit maxAngle;

  int journalType = ZEOKVXJournal::Creation;

  // Exact geometry to which polyhedral cells refer. Surfaces: 0 none, 1 planes, 2 canonical ones, 3 those behind
  // procedural ones, 4 procedural ones too. Curves: 0 none, 1 all, 2 lines and circles, 3 the same, but none for
  // polylines of two points.
  int surfaceReferences = 2;
  int curveReferences = 3;

  unsigned char vertexNormals = 1;
  unsigned char vertexTangents = 0;

  // All of them, with what each value means.
  void Dump(ZEOKVXOutput& out) const;
};
