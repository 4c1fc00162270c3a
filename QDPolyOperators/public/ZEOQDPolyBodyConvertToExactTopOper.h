/*
 * Lets callers convert a polyhedral body to an exact one through the base interface, and look up
 * what became of its cells and domains.
 */
#pragma once

#include "public/ZEOConverterPolyToExactBody.h"

class ZEOQDPolyBodyConvertToExactTopExt;

// Implements ZEOConverterPolyToExactBody.
class ZEO_OPERATORS_API ZEOQDPolyBodyConvertToExactTopOper : public ZEOConverterPolyToExactBody {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyConvertToExactTopOper, ZEOConverterPolyToExactBody, ZEOQDPolyBodyConvertToExactTopExt)

  void SetJournalType(int type) override;
  ZEODomain* GetDomainImage(ZEODomain* source) override;
  ZEOCell* GetCellImage(ZEOCell* source) override;
  // Fills the caller's list, for a source cell with several images.
  void GetCellImages(ZEOCell* source, ZEOListPtrZEOCell& images) override;
  void GetCreatedGeometries(ZEOListPtrZEOGeometry& geometries) override;
};
