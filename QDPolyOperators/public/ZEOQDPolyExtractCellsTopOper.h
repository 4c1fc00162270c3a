#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyExtractCellsTopExt;

// Makes a body from some cells of another one, or from all others. Cells are shared, not copied.
class ZEO_OPERATORS_API ZEOQDPolyExtractCellsTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyExtractCellsTopOper, ZEOQDPolyTopOperator, ZEOQDPolyExtractCellsTopExt)
};

// Keeps the cells, which have one dimension, or removes them. Null for operands that are missing or not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyExtractCellsTopOper* ZEOCreatePolyExtractCellsTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* body,
                                                                                 const ZEOListPtrZEOCell& cells,
                                                                                 unsigned char keep);
// Keeps the cells, each with its orientation: 1, -1, or anything else for one that follows its neighbours.
ZEO_OPERATORS_API ZEOQDPolyExtractCellsTopOper* ZEOCreatePolyExtractCellsTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* body,
                                                                                 const ZEOListPtrZEOCell& cells,
                                                                                 const ZEORawCollint& orientations);
