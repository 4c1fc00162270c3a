#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"

class ZEOPlane;
class ZEOQDPolyShellFromClosedWireTopExt;

// Makes the planar shell that closed wires in a plane bound. Wires that are closer to the plane than the resolution are
// moved onto it. The run fails if one is farther away.
class ZEO_OPERATORS_API ZEOQDPolyShellFromClosedWireTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolyShellFromClosedWireTopOper, ZEOQDPolyTopOperator, ZEOQDPolyShellFromClosedWireTopExt)

  // Also makes faces in the holes. Otherwise faces and holes alternate from the outside to the inside.
  void SetKeepAllFaces(unsigned char on);
  // Sets how wires are treated that cross themselves or each other. 0 (the default) and 1 refuse them; 1 also detects
  // wires that are merely closer than the resolution. 2 and 3 divide them where they cross; 3 also removes unnecessary
  // points.
  void SetInputClashMode(int mode);
  // The shell gets new edges. On by default. Otherwise it uses those of the wires.
  void SetWiresCreationMode(unsigned char on);

  // Returns a number above 0 if the wires of the last run cross or touch. It counts what was cut or merged there: one
  // crossing of two edges gives 2.
  int GetNbAutoCrossing() const;
};

// Return null unless the wires are polyhedral.
ZEO_OPERATORS_API ZEOQDPolyShellFromClosedWireTopOper* ZEOCreatePolyShellFromClosedWireTopOper(ZEOGeoFactory* factory,
                                                                                               ZEOTopData* topData,
                                                                                               ZEOBody& wire,
                                                                                               ZEOPlane& plane);
ZEO_OPERATORS_API ZEOQDPolyShellFromClosedWireTopOper* ZEOCreatePolyShellFromClosedWireTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, const ZEOListPtrZEOBody& wires, ZEOPlane& plane);
