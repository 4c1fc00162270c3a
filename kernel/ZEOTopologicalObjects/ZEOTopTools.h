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

// Tells polyhedral from exact topology.
class ZEO_KERNEL_API ZEOTopTools {
 public:
  // A cell by its geometry, without geometry by the factory call that made it; a domain or body as its first cell,
  // an empty one as it was made. Null is neither polyhedral nor exact.
  static unsigned char IsAKVXPolyhedralTopology(const ZEOGeometry* topology);
  static unsigned char IsAKVXExactTopology(const ZEOGeometry* topology);

  // A new empty body, in the model's factory when none is given.
  static ZEOBody* CreateBodyWithTheSameTypeOf(const ZEOTopology& model, ZEOGeoFactory* factory = nullptr, int mode = 1);
};

// Recognises bodies of simple geometry. Configurations may be null.
class ZEO_KERNEL_API ZEOTopBodyTools {
 public:
  // The plane of a body that is one face on an unbounded plane; else null, and the orientation stays as it is.
  // The orientation is that of the face's oriented normal against the plane's.
  static ZEOPlane* GetInfinitePlanarBodySurface(const ZEOBody* body, short* orientation = nullptr);

  // Exact, with nothing but planes and lines, infinite ones too.
  static unsigned char IsAStraightBody(ZEOSoftwareConfiguration* configuration, const ZEOBody* body);
  // Exact, with a curved face or edge.
  static unsigned char IsACurvedBody(ZEOSoftwareConfiguration* configuration, const ZEOBody* body);
  // Exact, and a polyhedral body can hold all of it: points, bounded straight edges, planar faces.
  // The flag tells of a plain infinite line.
  static unsigned char IsBodyPolyLinearCompliant(ZEOSoftwareConfiguration* configuration, const ZEOBody* body,
                                                 unsigned char* linear = nullptr);
  // One edge on an unbounded line.
  static unsigned char IsAnInfiniteLinearBody(const ZEOBody* body, ZEOMathLine& line);
};

using ZEOPQDTopTools = ZEOTopTools;
using ZEOPQDTopBodyTools = ZEOTopBodyTools;
