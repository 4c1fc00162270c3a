#pragma once

#include <atomic>

#include "ZEOSysTS/ZEOExport.h"

// Switches of the operators. At load each takes the number of the environment variable of its own name, when the debug
// facility is available and the variable is set.
class ZEO_KERNEL_API ZEOQDPolyVars {
 public:
  static int qdpolytracesactive;  // Level of the traces.
  static int qdpolyperf;          // Trace of runs: 1 time and objects, 2 and more also memory.
  static int qdpolychkinput;      // Operators check their polyhedral inputs.

  static int qdpolyxscale;                           // Scaled replay.
  static std::atomic<int> qdpolyxscale_clone_noerr;  // 1 set by loaders, 0 by each run.

  static int qdpolychkheal;  // Healing after tessellation: 0 off, 1 for homogeneous bodies, 2 always.
  static int qdpolychkcmp;   // 1, 2: the body checker goes on after failures.
  static int qdpolychkncgm;  // Saves bodies that are not ready.
  static int qdpolyforcek2;  // Skips the body-ready level and the healing.

  static int qdpolytessedit;         // Meshes again below that level of the configuration; traces what it edits.
  static int qdpolytesssmartdup;     // 0: meshing again never gives a body.
  static int qdpolytesschkfreeze;    // No freezing.
  static int qdpolytessxfactory;     // Replay across factories.
  static int qdpolytestbodychecker;  // Traced tests of the input.

  // Facets a leaf of the trees.
  static int qdpolyfacetpernode_cellbvh;
  static int qdpolyfacetpernode_distance;
  static int qdpolyfacetpernode_intersect;

  static int qdpolyextremumboolean;  // 0: an extremum is always a vertex.

  static int qdpolywireoptimmapping;  // Wire optimizer: keeps the mapping,
  static int qdpolywireoptimedgetag;  // works on the edge with this tag only,
  static int qdpolywireoptimAAPUT;    // with a wider tolerance.

  static int qdpolycelldivpreview;  // Cell divider: preview,
  static int qdpolycelldivnpq;      // another limit than 10000.

  static int qdpoly_extrusion_contactchk;  // 1: contacts count as self-intersections.
};
