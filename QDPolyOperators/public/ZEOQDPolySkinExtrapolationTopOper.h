#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class SKXEngine;
class ZEOQDPolySkinExtrapolationTopExt;

// How a skin continues beyond its border.
enum BorderModeType_t {
  BorderModeType_UNK = 0,
  // Extends corners and edges of the skin into the new faces. The default. At a corner between slopes of different
  // pitch, neither side moves farther than the length, so that one of them moves less.
  BorderModeType_TANGEN = 1,
  // Continues perpendicularly to the border. At corners between inclined faces the direction is midway between both, so
  // that the new faces may be inclined against the skin.
  BorderModeType_NORMAL = 2
};

// Extends a skin beyond its border, or beyond a part of it, by a length. The result holds only the new faces, one for
// each edge of the border. Notches narrower than twice the length are filled. The run fails if new faces would still
// overlap, as in a hole that closes.
class ZEO_OPERATORS_API ZEOQDPolySkinExtrapolationTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolySkinExtrapolationTopOper, ZEOQDPolyTopOperator, ZEOQDPolySkinExtrapolationTopExt)

  // Replaces the length that was given with the skin.
  void SetLength(double length);
  // Returns E_FAIL for an invalid mode, and keeps the former one.
  HRESULT SetBorderMode(int mode);
  // Returns BorderModeType_UNK until a mode is set.
  int GetBorderMode() const;
  // The run uses this engine as it is, with the engine's own inputs. The engine still belongs to the caller.
  void Set_External_SKXEngine(SKXEngine* engine);

  // Hosts call these for all operators that make strips of faces. They have no effect here.
  void Set_Smart_Behaviour(unsigned char) {}
  void ActivateUnion(unsigned char) {}
  void AddInformationToBoundariesFromRef(int) {}
  void AddInformationToBoundariesFromTarget(int) {}
  void AddInformationToSideBoundaries(int) {}
  void AddInformationToRibbonFaces(int) {}
  void DoKeepUntouchedRefBoundaries() {}
  void DoKeepUntouchedTargetBoundaries() {}
};

// The skin is a body of one shell. Its border is given as a body of one wire, or as edges in any order that form one
// wire. These must be the edges of the skin itself, not copies. Both functions return null if an argument is missing or
// not polyhedral, or if a body holds anything else.
ZEO_OPERATORS_API ZEOQDPolySkinExtrapolationTopOper* ZEOCreatePolySkinExtrapolationTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* shell, double length, ZEOBody* wire);
ZEO_OPERATORS_API ZEOQDPolySkinExtrapolationTopOper* ZEOCreatePolySkinExtrapolationTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* shell, double length, const ZEOListPtrZEOEdge& edges);
