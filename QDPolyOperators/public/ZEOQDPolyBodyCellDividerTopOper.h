#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOQDPolyBodyCellDividerTopExt;

// Divides the cells of a body by a grid of planes over its box. Succeeds without result when the grid divides nothing.
class ZEO_OPERATORS_API ZEOQDPolyBodyCellDividerTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyCellDividerTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyCellDividerTopExt)

  // 1: a box along the axes of the model; 2: an oriented one; 3: the smaller one of both.
  void SetBBoxMode(int mode);
  // The longest cells that may be; ten million resolutions unless set.
  void SetStepLength(double length);
  // Where the grid would have more cells they get longer; a few more remain possible. 10 000 unless set.
  void SetMaxNPQ(int count);
  // Only so many directions are divided, the longest ones, and others of equal length. Unless set, as many as the body
  // has dimensions.
  void SetNbHighestBoxDirections(int count);
  // Volumes stay volumes; otherwise only their faces are divided.
  void EnableVolumeDivider();
  // The run only makes the grid.
  void EnablePreviewMode();

  // These are recorded, and change nothing.
  void SetNbStepInHighestDirection(int count, unsigned char adaptive);
  void SetDirection(ZEOMathDirection& direction);
  void SetDirections(ZEOMathPlane& plane);

  // The grid of the last run, which is then the caller's; null when it had one cell.
  ZEOBody* GetChipCutter();
};

// Null unless the body is polyhedral and all its domains have the same dimension, 1 or more.
ZEO_OPERATORS_API ZEOQDPolyBodyCellDividerTopOper* ZEOCreatePolyBodyCellDividerTopOper(ZEOGeoFactory* factory,
                                                                                       ZEOTopData* topData,
                                                                                       ZEOBody& body);
