#pragma once

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDPolyPartitionCavityEngine.h"

class ZEOKVXCellTracker;

// Finds the room in which something flows. The partition of the extraction, or its result when that holds more than
// cavities, is laid over the flow bodies; of the pieces those stay that lie in the flow box, on the side asked for of
// every flow side, and in no matter.
class ZEOQDPolyFlowCavityEngine : public ZEOQDPolyPartitionCavityEngine {
 public:
  using ZEOQDPolyPartitionCavityEngine::ZEOQDPolyPartitionCavityEngine;

  // Exact or polyhedral, a solid or a skin that can be closed.
  ZEOBody* _FlowBox = nullptr;
  // Bodies that divide the room. Around an exterior wrap they count only with a flow box.
  void SetFlowPartition(const ZEOListPtrZEOBody& bodies) { _FlowPartition = bodies; }
  // Bodies of one plane each. Anything else has no side on which a volume could lie.
  void SetFlowSides(const ZEOListPtrZEOBody& bodies, const ZEORawCollint& orientations) {
    _FlowSides = bodies;
    _FlowSideOrientations = orientations;
  }

 protected:
  HRESULT Compute(ZEOKVXJournalList* journal, ZEOBody*& result) override;

 private:
  // The bodies laid over each other, and what that made of their cells.
  struct Overlay {
    ZEOBody& body;
    const ZEOKVXJournalList& journal;
    const ZEOVolumePartitionBodyToolKit& kit;

    // Of the same dimension; the cell itself when nothing happened to it.
    ZEOListPtrZEOCell GetImages(ZEOCell& cell) const;
    void Follow(ZEOListPtrZEOFace& faces, ZEORawCollint* kinds = nullptr) const;
  };

  struct FlowSide {
    ZEOBody& body;
    ZEOCell& face;
    ZEOMathPlane plane;
    int sign;  // 1 where the normal of the plane points to
  };

  void PrepareFlowBodies(ZEOKVXJournalList* journal);
  void ReadFlowSide(ZEOBody* body, int sign);
  ZEOBody* PrepareFlowBody(ZEOBody& body, const char* exactName, const char* polyName, ZEOKVXJournalList* journal);
  ZEOBody* CloseFlowBox(ZEOBody& box, ZEOKVXJournalList* journal);

  ZEOBody* ComputeFlowResult(ZEOBody& room, ZEOKVXJournalList* journal);
  ZEOBody* TakeFlow(const Overlay& overlay, const ZEOListPtrZEOBody& operands, const ZEOBody& room,
                    const ZEOBody* otherMatter, ZEOKVXJournalList* journal);
  ZEOBody* GetOtherMatter();
  ZEOListPtrZEOBody GetCuttingSides(const ZEOListPtrZEOBody& bodies) const;
  ZEOBody* Enclose(const ZEOListPtrZEOBody& bodies);
  void FollowDefects(const ZEOKVXCellTracker& tracker, ZEOBody& room, ZEOBody& body);
  void FollowOutputs(const Overlay& overlay);
  ZEOBody* BuildFlowBody(const Overlay& overlay, const ZEOBody& room, const ZEOBody* otherMatter);
  ZEOMapOfPtrToInt CountFlowSides(const Overlay& overlay) const;
  ZEOListPtrZEOCell GetVolumesBeside(const FlowSide& side, const Overlay& overlay, ZEOSetOfPtr& cutLumps) const;
  ZEOBody* KeepLumpsWithLids(ZEOBody& flow);

  void ReportOverlay(const Overlay& overlay, const ZEOListPtrZEOBody& operands, ZEOKVXJournalList& journal) const;
  void ReportLostCells(const ZEOCellHashTable& result, const ZEOListPtrZEOCell& ofInputs,
                       ZEOKVXJournalList& journal) const;

  ZEOListPtrZEOBody _FlowPartition;
  ZEOListPtrZEOBody _FlowSides;
  ZEORawCollint _FlowSideOrientations;

  ZEOBody* _WorkingFlowBox = nullptr;
  ZEOListPtrZEOBody _WorkingFlowPartition;
  std::vector<FlowSide> _ReadFlowSides;         // fewer when some are no planes
  ZEOListPtrZEOFace _BoxFaces, _DividingFaces;  // of the overlay, from flow bodies
};
