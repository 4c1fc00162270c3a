#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyIntersectByMultiBodiesTopExt;

// Finds where a body meets several others, each by itself but in one run: as wires and vertices, or as vertices alone
// when it holds wires. Bodies that don't meet give no result.
class ZEO_OPERATORS_API ZEOQDPolyIntersectByMultiBodiesTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyIntersectByMultiBodiesTopOper, ZEOQDPolyTopOperator, ZEOQDPolyIntersectByMultiBodiesTopExt)

  // Also takes the result apart.
  void EnableDisassembleResult();
  // After such a run, for each of the others what it has in common with the body, and a journal of that; else null. The
  // bodies belong to the caller, the journals with one reference.
  HRESULT GetAllSeparatedResults(ZEOListPtrZEOBody& bodies, ZEOListPtrZEOKVXJournalList& journals);
};

// The bodies may also be exact, or infinite planes, but not planes alone.
ZEO_OPERATORS_API ZEOQDPolyIntersectByMultiBodiesTopOper* ZEOCreatePolyIntersectByMultiBodiesTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, ZEOListPtrZEOBody& others);
