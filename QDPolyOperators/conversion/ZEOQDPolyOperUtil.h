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

// Conversions and measures in one call each. Results belong to the caller; whatever goes wrong gives null.
class ZEO_OPERATORS_API ZEOQDPolyOperUtil {
 public:
  // The type is what the journal of the top data calls the way from a cell to its image. An infinite plane becomes a
  // face as large as the model.
  static ZEOBody* ConvertExactBodyToPolyBody(ZEOGeoFactory* factory, ZEOTopData& topData, ZEOBody* body,
                                             ZEOKVXJournal::Type journalType);
  // The body itself when it is polyhedral. Else what it was converted to, which the working objects hold; the journal
  // may be null.
  static ZEOBody* GetPolyhedralBody(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration, ZEOBody& body,
                                    ZEOKVXJournal::Type journalType, ZEOKVXJournalList* journal,
                                    ZEOQDPolyWorkingObjects& working);
  // A rectangle on a plane, with its limits there, that faces as the plane does.
  static ZEOBody* CreatePolyRectangle(ZEOGeoFactory* factory, ZEOTopData& topData, const ZEOMathPlane& plane,
                                      const ZEOSurLimits& limits);
  // Of wires and lone vertices. The list gets all that the journal names as new.
  static ZEOBody* ConvertPolyBodyToExactBody(ZEOGeoFactory* factory, ZEOTopData& topData, ZEOBody* body,
                                             ZEOKVXJournal::Type journalType, ZEOListPtrZEOGeometry* created = nullptr);

  // In the body's own factory when none is given.
  static ZEOGeoPolyBody* ConvertBodyToGeoPolyBody(ZEOBody* body, ZEOGeoFactory* factory,
                                                  ZEOSoftwareConfiguration* configuration);
  static ZEOGeoPolyBody* ConvertPolyBodyToGeoPolyBody(ZEOPolyBody* body, ZEOGeoFactory* factory,
                                                      ZEOSoftwareConfiguration* configuration);

  static ZEOMathAdvancedBox* ComputeTopMathAdvancedBox(ZEOSoftwareConfiguration* configuration, ZEOTopology* topology);
  // In which sense the topology turns about the direction: 1 counter-clockwise seen from its tip, -1 clockwise. 1 and
  // orientation 2 when that cannot be told, see ZEOQDPolyEvalTopoOriVsDir.
  static HRESULT EstimateTopoAreaOrientation(ZEOSoftwareConfiguration* configuration, ZEOTopology* topology,
                                             const ZEOMathDirection& direction, short& orientation);
};
