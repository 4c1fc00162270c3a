#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOQDPolyExtractCellsTopExt;

// Makes a body from the listed cells of another body, or from all its cells but the listed ones. The cells are shared,
// not copied. The run fails unless they all have the same dimension, and has no result when nothing is left.
class ZEO_OPERATORS_API ZEOQDPolyExtractCellsTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyExtractCellsTopOper, ZEOQDPolyTopOperator, ZEOQDPolyExtractCellsTopExt)
};

// Keeps the cells as they are oriented in the body, or removes them. Both factories answer null when the body or a cell
// is missing or not polyhedral.
ZEO_OPERATORS_API ZEOQDPolyExtractCellsTopOper* ZEOCreatePolyExtractCellsTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* body,
                                                                                 const ZEOListPtrZEOCell& cells,
                                                                                 unsigned char keep);
// Keeps the cells, each with its orientation: 1, -1, or anything else for one that follows its neighbours.
ZEO_OPERATORS_API ZEOQDPolyExtractCellsTopOper* ZEOCreatePolyExtractCellsTopOper(ZEOGeoFactory* factory,
                                                                                 ZEOTopData* topData, ZEOBody* body,
                                                                                 const ZEOListPtrZEOCell& cells,
                                                                                 const ZEORawCollint& orientations);
