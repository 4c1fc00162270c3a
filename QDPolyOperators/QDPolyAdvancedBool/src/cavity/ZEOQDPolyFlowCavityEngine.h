#pragma once

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDPolyPartitionCavityEngine.h"

class ZEOKVXCellTracker;

// Finds the space in which something flows. The partition of the extraction, or its result if that contains more than
// cavities, is overlaid with the flow bodies. The pieces that are kept lie in the flow box, on the requested side of
// every flow side, and in no matter.
class ZEOQDPolyFlowCavityEngine : public ZEOQDPolyPartitionCavityEngine {
 public:
  using ZEOQDPolyPartitionCavityEngine::ZEOQDPolyPartitionCavityEngine;

  // The flow box: exact or polyhedral, a solid or a skin that can be closed.
  ZEOBody* _FlowBox = nullptr;
  // Sets bodies that divide the space. Around an exterior wrap, they only count if there is a flow box.
  void SetFlowPartition(const ZEOListPtrZEOBody& bodies) { _FlowPartition = bodies; }
  // Sets bodies that consist of one plane each. With any other body there is no result, as it has no side on which a
  // volume could lie.
  void SetFlowSides(const ZEOListPtrZEOBody& bodies, const ZEORawCollint& orientations) {
    _FlowSides = bodies;
    _FlowSideOrientations = orientations;
  }

 protected:
  HRESULT Compute(ZEOKVXJournalList* journal, ZEOBody*& result) override;

 private:
  // The overlaid bodies, and what became of their cells.
  struct Overlay {
    ZEOBody& body;
    const ZEOKVXJournalList& journal;
    const ZEOVolumePartitionBodyToolKit& kit;

    // Returns the images of the same dimension, or the cell itself if it wasn't changed.
    ZEOListPtrZEOCell GetImages(ZEOCell& cell) const;
    void Follow(ZEOListPtrZEOFace& faces, ZEORawCollint* kinds = nullptr) const;
  };

  struct FlowSide {
    ZEOBody& body;
    ZEOCell& face;
    ZEOMathPlane plane;
    int sign;  // 1 for the side to which the normal of the plane points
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
  std::vector<FlowSide> _ReadFlowSides;         // fewer if some aren't planes
  ZEOListPtrZEOFace _BoxFaces, _DividingFaces;  // of the overlay, from flow bodies
};
