#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOQDModelInterfaces/ZEOBody.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOKVXJournalList;

// How a strip stands in a chain of strips.
struct ZEOQDPolyWireStripOptions {
  bool skeletonMode = false;
  bool isFirst = false;     // Its edges on the input wire are new ones: the wire is the caller's own.
  bool isLast = false;      // Its edges on the offset wire are the border of the chain.
  int faceJournalInfo = 0;  // Go with what the journal tells of faces, and of side edges, unless they are 0.
  int sideJournalInfo = 0;
};

// Base of the engines that build one strip of faces between a wire and an opposite one, the offset wire.
class ZEO_OPERATORS_API ZEOQDPolyWireStripEngine : public ZEOQDPolyBodyBasicEngine {
 public:
  ~ZEOQDPolyWireStripEngine() override;

  // Null for no journal.
  [[nodiscard]] virtual HRESULT Run(ZEOKVXJournalList* journal) = 0;

  // The opposite wire, when there is one already. It stays with its owner.
  void SetOffsetWire(ZEOBody& wire) { _OffsetWire = &wire; }
  ZEOBody* GetOffsetWire() const { return _OffsetWire; }

  // What the caller doesn't take goes with the engine.
  ZEOBody* TakeStrip() { return Take(_Strip); }
  ZEOBody* TakeOffsetWire() { return Take(_OffsetWire); }
  ZEOError* TakeError() { return _Error.Detach(); }

  // The edges of the strip on each wire, how they run against the strip's way along it, and on which side of them the
  // strip lies: 1 left, -1 right, 2 before a run.
  void GetBoundaryEdgesFromInputWire(ZEOListPtrZEOCell& edges, ZEORawCollint* orientations = nullptr,
                                     short* side = nullptr) const;
  void GetBoundaryEdgesFromOffsetWire(ZEOListPtrZEOCell& edges, ZEORawCollint* orientations = nullptr,
                                      short* side = nullptr) const;

  ZEOQDPolyWireStripOptions strip;

 protected:
  struct Boundary : ZEOQDPolyOrientedCells {
    short side = 2;
  };

  ZEOQDPolyWireStripEngine(ZEOGeoPolyFactory& factory, ZEOBody& wire, ZEOSoftwareConfiguration* configuration);

  // Back to the state before a run.
  void ClearResults();

  // With the orientations that they have in the wire, times the direction. From the last
  // to the first one for the direction -1; nothing unless it is 1 or -1.
  static void AppendWireEdges(const ZEODomain& wire, ZEOListPtrZEOCell& edges, ZEORawCollint& orientations,
                              int direction);

  ZEOQDPolyWorkingObjects _Working;  // All bodies that the engine made and still holds.
  ZEOBody* _OffsetWire = nullptr;
  ZEOBody* _Strip = nullptr;
  ZEORef<ZEOError> _Error;
  Boundary _OnInput, _OnOffset;

 private:
  ZEOBody* Take(ZEOBody*& body) { return _Working.Release(std::exchange(body, nullptr)); }
};
