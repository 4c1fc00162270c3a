#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"

// Makes a polyhedral copy of an exact body, which stays as it is.
class ZEO_OPERATORS_API ZEOConverterToPolyhedralBody : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOConverterToPolyhedralBody, ZEOQDPolyTopOperator)

 public:
  // These set the largest distance between a chord and its arc (the sag), the longest chord, and the largest angle
  // between two chords, in radians. The sag is limited to the range that suits the model. By default, the sag is chosen
  // from that range, chords have no maximum length, and the angle is 45 degrees.
  virtual void SetSag(double sag) = 0;
  virtual void SetMaxStep(double maxStep) = 0;
  virtual void SetMaxAngle(double maxAngle) = 0;
  // Sets how the journal reports the image of an exact cell: as a Creation (the default) or as a Modification.
  virtual void SetJournalType(ZEOKVXJournal::Type type) = 0;
  // The journal also reports volumes.
  virtual void EnableVolumeJournalMode() = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Returns null if the factory or the body is missing.
ZEO_OPERATORS_API ZEOConverterToPolyhedralBody* ZEOCreateConverterToPolyhedralBody(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* body);
