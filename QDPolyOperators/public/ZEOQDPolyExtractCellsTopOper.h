#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyExtractCellsTopExt;

// Makes a body from the listed cells of another body, or from all its cells but the listed ones. The cells are shared,
// not copied. The run fails unless they all have the same dimension, and has no result when nothing is left.
class ZEO_OPERATORS_API ZEOQDPolyExtractCellsTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyExtractCellsTopOper, ZEOQDPolyTopOperator, ZEOQDPolyExtractCellsTopExt)
};

// Keeps the listed cells, with the orientations that they have in the body, or without `keep` removes them. Both
// functions return null if the body or a cell is missing or not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyExtractCellsTopOper* ZEOCreatePolyExtractCellsTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* body,
                                                                                 const ZEOListPtrZEOCell& cells,
                                                                                 unsigned char keep);
// Keeps the cells with the given orientations: 1 or -1; with any other value, a cell is oriented like its neighbours.
ZEO_OPERATORS_API ZEOQDPolyExtractCellsTopOper* ZEOCreatePolyExtractCellsTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* body,
                                                                                 const ZEOListPtrZEOCell& cells,
                                                                                 const ZEORawCollint& orientations);
