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

// Makes a finite body of an infinite line: one edge through a box and a little beyond it.
class ZEO_OPERATORS_API ZEOQDPolyLinearBodyBuilder {
 public:
  ZEOQDPolyLinearBodyBuilder(const ZEOMathLine& line, const ZEOMathBox& box, ZEOGeoPolyFactory& factory,
                             ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyLinearBodyBuilder(const ZEOMathLine& line, const ZEOMathOBB& box, ZEOGeoPolyFactory& factory,
                             ZEOSoftwareConfiguration* configuration);

  void ResetLine(const ZEOMathLine& line) { _Line = line; }

  // 1 when the line misses the box.
  [[nodiscard]] HRESULT Run(ZEOBody*& body);
  // Adds the edge to the polyhedral body, or to a new one when there is none yet. With `check` the answer is that of a
  // check of the whole body: 1 when its faces cross.
  [[nodiscard]] HRESULT Run(ZEOPolyBody*& body, ZEOPolyEdge*& edge, unsigned char check);

 private:
  HRESULT RelimitLineByBox(ZEOMathPoint ends[2]) const;

  ZEOMathLine _Line;
  ZEOMathBox _Box;  // In its own frame.
  ZEOMathTransformation _ToFrameOfBox;
  ZEOGeoPolyFactory& _Factory;
  ZEORef<ZEOSoftwareConfiguration> _SoftwareConfig;
};
