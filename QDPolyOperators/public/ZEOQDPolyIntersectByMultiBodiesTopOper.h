#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyIntersectByMultiBodiesTopExt;

// Finds where a body meets several others, each one separately but in one run. The result consists of wires and
// vertices, or of vertices alone if the body holds wires. Bodies that don't meet give no result.
class ZEO_OPERATORS_API ZEOQDPolyIntersectByMultiBodiesTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyIntersectByMultiBodiesTopOper, ZEOQDPolyTopOperator, ZEOQDPolyIntersectByMultiBodiesTopExt)

  // Also divides the result by body, for `GetAllSeparatedResults`.
  void EnableDisassembleResult();
  // After a run with a divided result, returns for each of the others what it has in common with the body, and a
  // journal of that; null if there is nothing. The bodies belong to the caller, and so does one reference on each
  // journal.
  HRESULT GetAllSeparatedResults(ZEOListPtrZEOBody& bodies, ZEOListPtrZEOKVXJournalList& journals);
};

// The bodies may also be exact, or infinite planes, but not all of them planes.
ZEO_OPERATORS_API ZEOQDPolyIntersectByMultiBodiesTopOper* ZEOCreatePolyIntersectByMultiBodiesTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, ZEOListPtrZEOBody& others);
