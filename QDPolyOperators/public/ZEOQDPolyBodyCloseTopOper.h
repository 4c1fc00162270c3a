#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOQDPolyBodyCloseTopExt;

// Makes volumes of shells. Planar openings get faces, which share the border edges; those that lie in each other in one
// plane are filled together: what lies in the hole of another stays open. The faces of the shells stay. The run fails
// for a body of anything but shells, for openings that are not planar, for open shells that are, and when a shell stays
// open.
class ZEO_OPERATORS_API ZEOQDPolyBodyCloseTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyCloseTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyCloseTopExt)

  // How far an opening may stand out of its plane; the resolution unless set.
  void SetToleranceValue(double tolerance);
  // Kept and recorded for callers that combine the result afterwards; the run itself doesn't, and has no such result.
  void SetBooleanOperation(ZEODynBooleanType type, ZEOBody* operand, ZEOKVXJournalList* journal);
  ZEOBody* GetBooleanResult() const;
};

// Null for a body that is missing or not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyBodyCloseTopOper* ZEOCreatePolyBodyCloseTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* body);
