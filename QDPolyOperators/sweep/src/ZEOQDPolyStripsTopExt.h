#pragma once

#include <memory>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "sweep/ZEOQDPolyDraftStripEngine.h"

class ZEOQDPolySweepWireCoupling;
class ZEOQDPolyWorkingObjects;

// Base of the operators that build a chain of strips around wires.
class ZEOQDPolyStripsTopExt : public ZEOQDPolyOperTopExt {
 protected:
  using Engine = ZEOQDPolyDraftStripEngine;

  ZEOQDPolyStripsTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, const ZEOMathPlane& profilePlane)
      : ZEOQDPolyOperTopExt(factory, topData), _ProfilePlane(profilePlane) {}

  // For the strip between the wires at both ends of these steps. Null when the steps don't go on from each other.
  std::unique_ptr<Engine> MakeEngineBetween(const ZEORawCollint& steps, ZEOQDPolySweepWireCoupling& coupling) const;
  HRESULT TakeFailure(Engine& engine);
  // Strips of wires that touch may meet, and with one profile for all also those of wires in one plane. All others can
  // be built for themselves. The borders of one sheet stay together.
  std::vector<ZEOBody*> PartByLevel(ZEOBody& wires, const ZEOBody* sheets, bool haveOneProfile,
                                    ZEOQDPolyWorkingObjects& made) const;
  // Strips that touch or lie on each other enclose nothing there. But solids of different shells may lie side by side.
  bool DoesShellTouchItself(ZEOBody& shells) const;

  const ZEOMathPlane _ProfilePlane;  // Its normal is the direction along which profiles are drawn.
};
