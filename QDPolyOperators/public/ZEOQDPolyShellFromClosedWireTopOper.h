#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOPlane;
class ZEOQDPolyShellFromClosedWireTopExt;

// Makes the planar shell that closed wires in a plane bound. Wires within the resolution of the plane are brought onto
// it; the run fails when one is farther away.
class ZEO_OPERATORS_API ZEOQDPolyShellFromClosedWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyShellFromClosedWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyShellFromClosedWireTopExt)

  // Also those in holes; else faces and holes take turns from the outside to the inside.
  void SetKeepAllFaces(unsigned char on);
  // What becomes of wires that cross themselves or each other. 0, as at first, and 1 refuse them; 1 also looks for
  // wires that merely come nearer than the resolution. 2 and 3 divide them where they cross; 3 also removes points that
  // they don't need.
  void SetInputClashMode(int mode);
  // On by default: the shell gets new edges. Else it gets those of the wires.
  void SetWiresCreationMode(unsigned char on);

  // Above 0 when the last run found that wires cross or touch. It counts what was cut or merged there: one crossing of
  // two edges gives 2.
  int GetNbAutoCrossing() const;
};

// Null unless the wires are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyShellFromClosedWireTopOper* ZEOCreatePolyShellFromClosedWireTopOper(ZEOGeoFactory* factory,
                                                                                               ZEOTopData* topData,
                                                                                               ZEOBody& wire,
                                                                                               ZEOPlane& plane);
ZEO_OPERATORS_API ZEOQDPolyShellFromClosedWireTopOper* ZEOCreatePolyShellFromClosedWireTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, const ZEOListPtrZEOBody& wires, ZEOPlane& plane);
