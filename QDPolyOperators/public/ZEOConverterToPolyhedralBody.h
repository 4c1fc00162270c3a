#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"

// Makes a polyhedral body of an exact one, which stays as it is.
class ZEO_OPERATORS_API ZEOConverterToPolyhedralBody : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOConverterToPolyhedralBody, ZEOQDPolyTopOperator)

 public:
  // The longest distance of a chord from its arc, the longest chord, and the largest turn between chords, in radians.
  // The sag is brought into the range that suits the model. Unless they are set, the sag is chosen from that range,
  // chords are as long as they can be, and turn by 45 degrees at most.
  virtual void SetSag(double sag) = 0;
  virtual void SetMaxStep(double maxStep) = 0;
  virtual void SetMaxAngle(double maxAngle) = 0;
  // What the journal calls the way from an exact cell to its image: Creation, unless set to Modification.
  virtual void SetJournalType(ZEOKVXJournal::Type type) = 0;
  // The journal names volumes too.
  virtual void EnableVolumeJournalMode() = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Null without factory or body.
ZEO_OPERATORS_API ZEOConverterToPolyhedralBody* ZEOCreateConverterToPolyhedralBody(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData, ZEOBody* body);
