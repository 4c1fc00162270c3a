#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"

class SKXEngine;
class ZEOQDPolySkinExtrapolationTopExt;

// How a skin goes on beyond its border.
enum BorderModeType_t {
  BorderModeType_UNK = 0,
  // Corners and edges of the skin go on into the new faces. The default. At a corner between slopes of different pitch
  // neither moves farther than by the length, so that one of them moves less.
  BorderModeType_TANGEN = 1,
  // Straight across the border. At corners between slanting faces midway between both, so that the new faces may lean
  // against the skin.
  BorderModeType_NORMAL = 2
};

// Extends a skin beyond its border, or beyond a part of it, by a length. The result holds the new faces alone, one for
// each edge of the border. Notches that are narrower than twice the length are filled. The run fails where the new
// faces would pass over each other all the same, as in a hole that closes.
class ZEO_OPERATORS_API ZEOQDPolySkinExtrapolationTopOper : public ZEOQDPolyTopOperator {
  ZEO_POLY_OPERATOR(ZEOQDPolySkinExtrapolationTopOper, ZEOQDPolyTopOperator, ZEOQDPolySkinExtrapolationTopExt)

  // In place of the one with which the operator was made.
  void SetLength(double length);
  // E_FAIL for another mode; the former one stays.
  HRESULT SetBorderMode(int mode);
  // BorderModeType_UNK until it is set.
  int GetBorderMode() const;
  // The run uses this engine as it is, with its own inputs. It stays the caller's.
  void Set_External_SKXEngine(SKXEngine* engine);

  // Hosts set these for all operators that make strips of faces. They have no effect here.
  void Set_Smart_Behaviour(unsigned char) {}
  void ActivateUnion(unsigned char) {}
  void AddInformationToBoundariesFromRef(int) {}
  void AddInformationToBoundariesFromTarget(int) {}
  void AddInformationToSideBoundaries(int) {}
  void AddInformationToRibbonFaces(int) {}
  void DoKeepUntouchedRefBoundaries() {}
  void DoKeepUntouchedTargetBoundaries() {}
};

// The skin is a body of one shell. Its border is given as a body of one wire, or as edges in any order that make one
// wire: in both cases the skin's own edges, no copies of them. Both factories answer null for what is missing, not
// polyhedral, or a body with other domains.
ZEO_OPERATORS_API ZEOQDPolySkinExtrapolationTopOper* ZEOCreatePolySkinExtrapolationTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* shell, double length, ZEOBody* wire);
ZEO_OPERATORS_API ZEOQDPolySkinExtrapolationTopOper* ZEOCreatePolySkinExtrapolationTopOper(
    ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* shell, double length, const ZEOListPtrZEOEdge& edges);
