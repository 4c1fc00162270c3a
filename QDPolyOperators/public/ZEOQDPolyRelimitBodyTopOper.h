#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyRelimitBodyTopExt;

// Keeps the part of a body inside or outside another one, or on one side of an infinite plane. A volume can also be cut
// by a shell.
class ZEO_OPERATORS_API ZEOQDPolyRelimitBodyTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyRelimitBodyTopOper, ZEOQDPolyTopOperator, ZEOQDPolyRelimitBodyTopExt)

  // How a shell cuts a volume: as it is; as an infinite plane, if it is a single planar face; or as an infinite plane
  // only if the face alone divides nothing.
  enum RelimitVolByShellMode { KeepShell = 0, ReplaceSinglePlanarShell = 1, DoubleTry = 2 };
  void SetRelimitVolByShellMode(int mode);
  // Keeps faces that lie inside the matter.
  void DisableSimplifMode();
};

// Side 1 is the inside, or the side to which the oriented normals of a shell or plane point; -1 is the other side.
// Bodies that aren't polyhedral must have straight edges and planar faces. Returns null for other bodies.
ZEO_OPERATORS_API ZEOQDPolyRelimitBodyTopOper* ZEOCreatePolyRelimitBodyTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body,
                                                                               ZEOBody* relimiter, short side);
