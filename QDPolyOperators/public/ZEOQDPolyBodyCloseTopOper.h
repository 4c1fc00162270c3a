#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolyBodyCloseTopExt;

// Makes volumes of shells. Planar openings are closed by faces that share the border edges; the faces of the shells are
// kept. Openings inside each other in one plane are filled together, so that the inside of a hole stays open, or keeps
// the loose face that is there. The run fails for bodies that hold anything but shells, for openings that aren't
// planar, if a new face would lie on one of the same shell (as on a planar shell alone), and if a shell stays open.
class ZEO_OPERATORS_API ZEOQDPolyBodyCloseTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyCloseTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyCloseTopExt)

  // Sets how far the border of an opening may deviate from a plane; the resolution by default.
  void SetToleranceValue(double tolerance);
  // Stores and records a Boolean operation for callers that combine the result afterwards. The run doesn't execute it,
  // and `GetBooleanResult` returns null.
  void SetBooleanOperation(ZEODynBooleanType type, ZEOBody* operand, ZEOKVXJournalList* journal);
  ZEOBody* GetBooleanResult() const;
};

// Returns null if the body is missing or not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyBodyCloseTopOper* ZEOCreatePolyBodyCloseTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* body);
