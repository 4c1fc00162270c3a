#pragma once

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathTransformation.h"

class ZEOBody;
class ZEOGeoPolyFactory;
class ZEOMathOBB;
class ZEOPolyBody;
class ZEOPolyEdge;

// Creates a finite body for an infinite line: one edge that passes through a box and extends a little beyond it.
class ZEO_OPERATORS_API ZEOQDPolyLinearBodyBuilder {
 public:
  ZEOQDPolyLinearBodyBuilder(const ZEOMathLine& line, const ZEOMathBox& box, ZEOGeoPolyFactory& factory,
                             ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyLinearBodyBuilder(const ZEOMathLine& line, const ZEOMathOBB& box, ZEOGeoPolyFactory& factory,
                             ZEOSoftwareConfiguration* configuration);

  void ResetLine(const ZEOMathLine& line) { _Line = line; }

  // Returns 1 if the line misses the box.
  [[nodiscard]] HRESULT Run(ZEOBody*& body);
  // Adds the edge to the polyhedral body, or to a new one if `body` is null. With `check`, the whole body is checked,
  // and 1 is returned if its faces cross.
  [[nodiscard]] HRESULT Run(ZEOPolyBody*& body, ZEOPolyEdge*& edge, unsigned char check);

 private:
  HRESULT RelimitLineByBox(ZEOMathPoint ends[2]) const;

  ZEOMathLine _Line;
  ZEOMathBox _Box;  // in its own frame
  ZEOMathTransformation _ToFrameOfBox;
  ZEOGeoPolyFactory& _Factory;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;
};
