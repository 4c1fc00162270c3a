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

  // Creates the engine for the strip between the wires at both ends of these steps. Returns null if the steps don't
  // follow each other.
  std::unique_ptr<Engine> MakeEngineBetween(const ZEORawCollint& steps, ZEOQDPolySweepWireCoupling& coupling) const;
  HRESULT TakeFailure(Engine& engine);
  // Groups the wires whose strips may meet: wires that touch, the borders of one sheet and, with one profile for all,
  // closed wires in one plane. The groups can be built separately.
  std::vector<ZEOBody*> GroupWiresByLevel(ZEOBody& wires, const ZEOBody* sheets, bool haveOneProfile,
                                          ZEOQDPolyWorkingObjects& made) const;
  // Returns whether a shell touches or crosses itself, so that it encloses nothing there. Solids of different shells
  // may lie side by side.
  bool DoesShellTouchItself(ZEOBody& shells) const;

  const ZEOMathPlane _ProfilePlane;  // its normal is the direction along which profiles are drawn
};
