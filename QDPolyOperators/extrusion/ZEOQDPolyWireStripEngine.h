#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOBody.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOKVXJournalList;

// The position of a strip in a chain of strips, and what the journal reports for it.
struct ZEOQDPolyWireStripOptions {
  bool skeletonMode = false;
  bool isFirst = false;     // its edges on the input wire are new, as that wire belongs to the caller
  bool isLast = false;      // its edges on the offset wire are the border of the chain
  int faceJournalInfo = 0;  // numbers that the journal adds to faces and side edges; 0 is none
  int sideJournalInfo = 0;
};

// The base of engines that build a strip of faces between a wire and an opposite one, the offset wire.
class ZEO_OPERATORS_API ZEOQDPolyWireStripEngine : public ZEOQDPolyBodyBasicEngine {
 public:
  ~ZEOQDPolyWireStripEngine() override;

  // The journal may be null.
  [[nodiscard]] virtual HRESULT Run(ZEOKVXJournalList* journal) = 0;

  // Sets the opposite wire if there already is one. It doesn't belong to the engine.
  void SetOffsetWire(ZEOBody& wire) { _OffsetWire = &wire; }
  ZEOBody* GetOffsetWire() const { return _OffsetWire; }

  // Results that the caller doesn't take are deleted with the engine.
  ZEOBody* TakeStrip() { return Take(_Strip); }
  ZEOBody* TakeOffsetWire() { return Take(_OffsetWire); }
  ZEOError* TakeError() { return _Error.Detach(); }

  // These return the edges of the strip on each wire, their orientations relative to the strip's direction along the
  // wire, and on which side of them the strip lies: 1 left, -1 right, 2 before a run.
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

  // Restores the state before a run.
  void ClearResults();

  // Appends the wire's edges with their orientations, multiplied by the direction. With -1, they are listed from the
  // last to the first one. Has no effect for directions other than 1 and -1.
  static void AppendWireEdges(const ZEODomain& wire, ZEOListPtrZEOCell& edges, ZEORawCollint& orientations,
                              int direction);

  ZEOQDPolyWorkingObjects _Working;  // all bodies that the engine has made and still owns
  ZEOBody* _OffsetWire = nullptr;
  ZEOBody* _Strip = nullptr;
  ZEOQDPolyErrorOfAttempt _Error;
  Boundary _OnInput, _OnOffset;

 private:
  ZEOBody* Take(ZEOBody*& body) { return _Working.Release(std::exchange(body, nullptr)); }
};
