/*
 * Holds the inputs of an operator that makes a body from either a body or loose faces, declares
 * the overrides that run it, and fills a journal from the result.
 */
#pragma once

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"

class ZEOQDPolyShellBodyTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyShellBodyTopExt, "PolyShellBody")

  ZEOQDPolyShellBodyTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody* body,
                           const ZEOListPtrZEOFace& faces, unsigned char keep, const ZEORawCollint& orientations = {});

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;

 private:
  void FillJournal(ZEOKVXJournalList& journal, const ZEOBody& result) const;

  // The pointer is fixed at construction, like the faces and _Keep; _Orientations alone can change
  // later.
  ZEOBody* const _Body;  // Null for loose faces.
  const ZEOListPtrZEOCell _Faces;
  const unsigned char _Keep;
  ZEORawCollint _Orientations;  // Of loose faces, where the caller gave them.
};
