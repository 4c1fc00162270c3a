#pragma once

#include <atomic>

#include "ZEOSysTS/ZEOExport.h"

// Switches of the operators. When the library is loaded, each takes its value from the environment variable of the same
// name, if the debug facility is available and the variable is set.
class ZEO_KERNEL_API ZEOQDPolyVars {
 public:
  static int qdpolytracesactive;  // level of the traces
  static int qdpolyperf;          // traces runs: 1 time and objects, 2 and more also memory
  static int qdpolychkinput;      // operators check their polyhedral inputs

  static int qdpolyxscale;                           // scaled replay
  static std::atomic<int> qdpolyxscale_clone_noerr;  // set to 1 by loaders, and to 0 by each run

  static int qdpolychkheal;  // healing after tessellation: 0 off, 1 for homogeneous bodies, 2 always
  static int qdpolychkcmp;   // 1 or 2: the body checker continues after failures
  static int qdpolychkncgm;  // saves bodies that aren't ready
  static int qdpolyforcek2;  // skips the body-ready level and the healing

  static int qdpolytessedit;         // remeshes below that level of the configuration, and traces what is edited
  static int qdpolytesssmartdup;     // 0: remeshing never gives a body
  static int qdpolytesschkfreeze;    // no freezing
  static int qdpolytessxfactory;     // replay across factories
  static int qdpolytestbodychecker;  // traced tests of the input

  // Number of facets per leaf of the trees.
  static int qdpolyfacetpernode_cellbvh;
  static int qdpolyfacetpernode_distance;
  static int qdpolyfacetpernode_intersect;

  static int qdpolyextremumboolean;  // 0: an extremum is always a vertex

  static int qdpolywireoptimmapping;  // wire optimizer: keeps the mapping
  static int qdpolywireoptimedgetag;  // wire optimizer: only works on the edge with this tag
  static int qdpolywireoptimAAPUT;    // wire optimizer: uses a wider tolerance

  static int qdpolycelldivpreview;  // cell divider: creates only a preview
  static int qdpolycelldivnpq;      // cell divider: largest number of cells, 10000 if not set

  static int qdpoly_extrusion_contactchk;  // 1: contacts count as self-intersections
};
