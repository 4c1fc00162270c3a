#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"

// Makes an exact body of the wires, or of the lone vertices, of a polyhedral one. Each bar becomes a straight edge;
// before, points that carry no shape are left out. Other bodies give no result, without error.
class ZEO_OPERATORS_API ZEOConverterPolyToExactBody : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOConverterPolyToExactBody, ZEOQDPolyTopOperator)

 public:
  // What the journal calls the way from a cell to its images: Creation, unless set to Modification.
  virtual void SetJournalType(int type) = 0;

  // After a run. Null, or an empty list, for what has no image; a cell with several has no single one.
  virtual ZEODomain* GetDomainImage(ZEODomain* source) = 0;
  virtual ZEOCell* GetCellImage(ZEOCell* source) = 0;
  virtual void GetCellImages(ZEOCell* source, ZEOListPtrZEOCell& images) = 0;
  // All that the journal names as new.
  virtual void GetCreatedGeometries(ZEOListPtrZEOGeometry& geometries) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Null without factory, and for a body that is not polyhedral.
ZEO_OPERATORS_API ZEOConverterPolyToExactBody* ZEOCreateConverterPolyToExactBody(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* body);
