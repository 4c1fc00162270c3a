#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOBodyDuplicator;
class ZEOTopData;

// What the operators ask of bodies and domains: answers of earlier checks, points, copies.
class ZEO_KERNEL_API ZEOQDPolyTopoTools {
 public:
  // Yes when there is a label; the value, when asked for, stays untouched without one. The geometric label tells of the
  // meshes, the topological one of the topology: 1 valid, 0 errors.
  static unsigned char HasBodyGeoLabel(const ZEOBody& body, unsigned char* value = nullptr);
  static unsigned char HasDomainGeoLabel(const ZEODomain& domain, unsigned char* value = nullptr);
  static unsigned char HasBodyTopoLabel(const ZEOBody& body, unsigned char* value = nullptr);
  static unsigned char HasDomainTopoLabel(const ZEODomain& domain, unsigned char* value = nullptr);
  static HRESULT SetBodyGeoLabel(ZEOBody& body, unsigned char value);
  // Traces them.
  static void DumpLabels(const ZEOBody& body);

  // Appends mesh vertices, polyline points and vertices of a polyhedral body. Points may come several times.
  static void GetListOfAll3DPoints(ZEOBody& body, ZEOListValZEOMathPoint& points);

  // Whether the boxes of two of the domains come as near as the tolerance; below 0, whether they overlap as far.
  static unsigned char DoBoxesMeet(const ZEOListPtrZEODomain& domains, double tolerance);

  // Whether some of it lies outside the model size.
  static unsigned char LeavesModel(const ZEOBody& body);

  // Copies the source into the new, empty target, once it is run. All modes mean the same.
  static ZEOBodyDuplicator* CreateSmartBodyDuplicator(ZEOBody& source, ZEOBody& target, const ZEOTopData& topData,
                                                      int mode);
};
