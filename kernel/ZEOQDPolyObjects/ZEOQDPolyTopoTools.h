#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOBodyDuplicator;
class ZEOTopData;

// What operators need from bodies and domains: results of earlier checks, points, copies.
class ZEO_KERNEL_API ZEOQDPolyTopoTools {
 public:
  // Return whether there is a label. Only then set `value`, which may be null. The geometric label is about the meshes,
  // the topological one about the topology: 1 valid, 0 errors.
  static unsigned char HasBodyGeoLabel(const ZEOBody& body, unsigned char* value = nullptr);
  static unsigned char HasDomainGeoLabel(const ZEODomain& domain, unsigned char* value = nullptr);
  static unsigned char HasBodyTopoLabel(const ZEOBody& body, unsigned char* value = nullptr);
  static unsigned char HasDomainTopoLabel(const ZEODomain& domain, unsigned char* value = nullptr);
  static HRESULT SetBodyGeoLabel(ZEOBody& body, unsigned char value);
  // Traces the labels.
  static void DumpLabels(const ZEOBody& body);

  // Appends the mesh vertices, polyline points and vertices of a polyhedral body. Points may be repeated.
  static void GetListOfAll3DPoints(ZEOBody& body, ZEOListValZEOMathPoint& points);

  // Returns whether the boxes of two of the domains are as close as the tolerance. A negative tolerance is the depth by
  // which they have to overlap.
  static unsigned char DoBoxesMeet(const ZEOListPtrZEODomain& domains, double tolerance);

  // Returns whether a part of the body lies outside the model size.
  static unsigned char LeavesModel(const ZEOBody& body);

  // Creates an object that copies the source into the new, empty target when it is run. `mode` has no effect.
  static ZEOBodyDuplicator* CreateSmartBodyDuplicator(ZEOBody& source, ZEOBody& target, const ZEOTopData& topData,
                                                      int mode);
};
