#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOQDPolyRelimitBodyTopExt;

// Keeps what of a body lies inside another one or outside it, or on a side of an infinite plane; of a volume also what
// lies on a side of a shell.
class ZEO_OPERATORS_API ZEOQDPolyRelimitBodyTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyRelimitBodyTopOper, ZEOQDPolyTopOperator, ZEOQDPolyRelimitBodyTopExt)

  // How a shell cuts a volume: as it is; as the whole plane, when it is one flat face; or so only when the face alone
  // divides nothing.
  enum RelimitVolByShellMode { KeepShell = 0, ReplaceSinglePlanarShell = 1, DoubleTry = 2 };
  void SetRelimitVolByShellMode(int mode);
  // Faces that lie inside the matter stay.
  void DisableSimplifMode();
};

// Side 1 is the inside, or where the oriented normals of a shell or plane point; -1 is the other one. Bodies that are
// not polyhedral must be straight. Null otherwise.
ZEO_OPERATORS_API ZEOQDPolyRelimitBodyTopOper* ZEOCreatePolyRelimitBodyTopOper(ZEOGeoFactory* factory,
                                                                               ZEOTopData* topData, ZEOBody* body,
                                                                               ZEOBody* relimiter, short side);
