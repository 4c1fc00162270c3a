#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"
#include "ZEOTopologicalObjects/ZEOBodyDuplicator.h"
#include "ZEOTopologicalObjects/ZEOCloneManager.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"
#include "ZEOTopologicalObjects/ZEOTopToolsCreateDomains.h"
#include "ZEOTopologicalObjects/ZEOTopToolsDuplicateDomains.h"

class ZEOGeoFactory;
class ZEOMathLine;
class ZEOPlane;
class ZEOSoftwareConfiguration;

// Distinguishes polyhedral from exact topology.
class ZEO_KERNEL_API ZEOTopTools {
 public:
  // A cell is classified by its geometry; without geometry, by the view of the factory that created it. A domain or
  // body is classified like its first cell, or if it is empty by the view that created it. Null is neither polyhedral
  // nor exact.
  static unsigned char IsAKVXPolyhedralTopology(const ZEOGeometry* topology);
  static unsigned char IsAKVXExactTopology(const ZEOGeometry* topology);

  // Creates an empty body of the same kind as `model`, by default in its factory.
  static ZEOBody* CreateBodyWithTheSameTypeOf(const ZEOTopology& model, ZEOGeoFactory* factory = nullptr, int mode = 1);
};

// Recognises bodies with simple geometry. Configurations may be null.
class ZEO_KERNEL_API ZEOTopBodyTools {
 public:
  // Returns the plane of a body that consists of a single face on an unbounded plane, otherwise null. `orientation`
  // receives that of the face's oriented normal relative to the plane's normal; it isn't changed if there is no such
  // plane.
  static ZEOPlane* GetInfinitePlanarBodySurface(const ZEOBody* body, short* orientation = nullptr);

  // Returns whether the body is exact and has only planes and lines, bounded or not.
  static unsigned char IsAStraightBody(ZEOSoftwareConfiguration* configuration, const ZEOBody* body);
  // Returns whether the body is exact and has a curved face or edge.
  static unsigned char IsACurvedBody(ZEOSoftwareConfiguration* configuration, const ZEOBody* body);
  // Returns whether the body is exact and can be represented completely by a polyhedral one: it has only points,
  // bounded straight edges and bounded planar faces. A single infinite line is also accepted; `linear` receives whether
  // the body is one.
  static unsigned char IsBodyPolyLinearCompliant(ZEOSoftwareConfiguration* configuration, const ZEOBody* body,
                                                 unsigned char* linear = nullptr);
  // Returns whether the body is a single edge on an unbounded line.
  static unsigned char IsAnInfiniteLinearBody(const ZEOBody* body, ZEOMathLine& line);
};

using ZEOPQDTopTools = ZEOTopTools;
using ZEOPQDTopBodyTools = ZEOTopBodyTools;
