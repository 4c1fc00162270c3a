#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOMathDirection;
class ZEOMathPlane;
class ZEOQDPolyBodyCellDividerTopExt;

// Divides the cells of a body by a grid of planes over its bounding box. If the grid divides nothing, the run succeeds
// without a result.
class ZEO_OPERATORS_API ZEOQDPolyBodyCellDividerTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyCellDividerTopOper, ZEOQDPolyTopOperator, ZEOQDPolyBodyCellDividerTopExt)

  // Sets the box over which the grid is laid: 1 along the axes of the model (the default), 2 an oriented box, 3 the
  // smaller of both.
  void SetBBoxMode(int mode);
  // Sets the largest length of a grid cell; ten million resolutions by default.
  void SetStepLength(double length);
  // Limits the number of grid cells; 10 000 by default. If there would be more, they are made longer. There may still
  // be a few more than this.
  void SetMaxNPQ(int count);
  // Divides only this number of directions, beginning with the longest, and others of the same length. By default,
  // their number is the dimension of the body.
  void SetNbHighestBoxDirections(int count);
  // Volumes are divided into volumes. Otherwise only their faces are divided.
  void EnableVolumeDivider();
  // The run only makes the grid.
  void EnablePreviewMode();

  // These are recorded, but have no effect.
  void SetNbStepInHighestDirection(int count, unsigned char adaptive);
  void SetDirection(ZEOMathDirection& direction);
  void SetDirections(ZEOMathPlane& plane);

  // Returns the grid of the last run, which then belongs to the caller. Returns null if it had a single cell.
  ZEOBody* GetChipCutter();
};

// Returns null unless the body is polyhedral and all its domains have the same dimension, 1 or more.
ZEO_OPERATORS_API ZEOQDPolyBodyCellDividerTopOper* ZEOCreatePolyBodyCellDividerTopOper(ZEOGeoFactory* factory,
                                                                                       ZEOTopData* topData,
                                                                                       ZEOBody& body);
