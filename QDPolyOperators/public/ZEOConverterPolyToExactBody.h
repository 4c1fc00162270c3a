#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"

// Converts a polyhedral body of wires, or of lone vertices, to an exact one. Points that carry no shape are removed
// first; then each bar becomes a straight edge. Other bodies give no result, and no error.
class ZEO_OPERATORS_API ZEOConverterPolyToExactBody : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOConverterPolyToExactBody, ZEOQDPolyTopOperator)

 public:
  // Sets how the journal reports the image of a cell: as a Creation (the default) or as a Modification.
  virtual void SetJournalType(int type) = 0;

  // The images after a run. For an object without image they are null, or an empty list. `GetCellImage` also returns
  // null for a cell that has several images.
  virtual ZEODomain* GetDomainImage(ZEODomain* source) = 0;
  virtual ZEOCell* GetCellImage(ZEOCell* source) = 0;
  virtual void GetCellImages(ZEOCell* source, ZEOListPtrZEOCell& images) = 0;
  // Returns all cells that the journal reports as created.
  virtual void GetCreatedGeometries(ZEOListPtrZEOGeometry& geometries) = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Returns null if the factory is missing, or if the body isn't polyhedral.
ZEO_OPERATORS_API ZEOConverterPolyToExactBody* ZEOCreateConverterPolyToExactBody(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* body);
