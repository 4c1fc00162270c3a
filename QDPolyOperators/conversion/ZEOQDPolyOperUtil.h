#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"

class ZEOGeoFactory;
class ZEOGeoPolyBody;
class ZEOGeoPolyFactory;
class ZEOMathAdvancedBox;
class ZEOMathDirection;
class ZEOMathPlane;
class ZEOPolyBody;
class ZEOQDPolyWorkingObjects;
class ZEOSoftwareConfiguration;
class ZEOTopData;
struct ZEOSurLimits;

// Conversions and measures in one call each. Results belong to the caller. Any failure returns null.
class ZEO_OPERATORS_API ZEOQDPolyOperUtil {
 public:
  // `journalType` is the type of the journal items that lead from a cell to its image. An infinite plane becomes a face
  // as large as the model.
  static ZEOBody* ConvertExactBodyToPolyBody(ZEOGeoFactory* factory, ZEOTopData& topData, ZEOBody* body,
                                             ZEOKVXJournal::Type journalType);
  // Returns the body itself if it is polyhedral. Otherwise returns the converted body, which `working` owns. `journal`
  // may be null.
  static ZEOBody* GetPolyhedralBody(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration, ZEOBody& body,
                                    ZEOKVXJournal::Type journalType, ZEOKVXJournalList* journal,
                                    ZEOQDPolyWorkingObjects& working);
  // Creates a rectangle on a plane, with the given limits and the orientation of the plane.
  static ZEOBody* CreatePolyRectangle(ZEOGeoFactory* factory, ZEOTopData& topData, const ZEOMathPlane& plane,
                                      const ZEOSurLimits& limits);
  // Converts wires and single vertices. `created` receives all objects that the journal names as new.
  static ZEOBody* ConvertPolyBodyToExactBody(ZEOGeoFactory* factory, ZEOTopData& topData, ZEOBody* body,
                                             ZEOKVXJournal::Type journalType, ZEOListPtrZEOGeometry* created = nullptr);

  // Without `factory`, the body's own factory is used.
  static ZEOGeoPolyBody* ConvertBodyToGeoPolyBody(ZEOBody* body, ZEOGeoFactory* factory,
                                                  ZEOSoftwareConfiguration* configuration);
  static ZEOGeoPolyBody* ConvertPolyBodyToGeoPolyBody(ZEOPolyBody* body, ZEOGeoFactory* factory,
                                                      ZEOSoftwareConfiguration* configuration);

  static ZEOMathAdvancedBox* ComputeTopMathAdvancedBox(ZEOSoftwareConfiguration* configuration, ZEOTopology* topology);
  // Finds in which sense the topology turns about the direction: 1 counter-clockwise, seen from its tip, -1 clockwise.
  // Returns 1 and orientation 2 if that can't be determined, see ZEOQDPolyEvalTopoOriVsDir.
  static HRESULT EstimateTopoAreaOrientation(ZEOSoftwareConfiguration* configuration, ZEOTopology* topology,
                                             const ZEOMathDirection& direction, short& orientation);
};
