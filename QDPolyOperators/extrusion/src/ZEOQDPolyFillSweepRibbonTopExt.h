#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyBodyServices/ZEOQDPolyCellsUVPartition.h"
#include "QDPolyBodyServices/ZEOQDPolyWireLayout.h"
#include "ZEOQDPolyAdaptiveExtrusionProfile.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

// Cuts the shells into patches along the guide, fills the gaps between these, and joins all.
class ZEOQDPolyFillSweepRibbonTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyFillSweepRibbonTopExt, "PolyFillSweepRibbon")

  // A shell to join, or a profile to which the fills beside it reach.
  struct Sweep {
    ZEOBody* body;
    ZEOListPtrZEOCell onGuide, opposite, removed;
    bool isProfile, isValid;
    int previousTransition = 0, nextTransition = 0;
  };
  struct Transition {
    int previous, next;  // Sweeps.
    ZEOBody *previousBody = nullptr, *nextBody = nullptr;
    ZEOListPtrZEOVertex previousVertices = {}, nextVertices = {};
    std::optional<ZEOMathDirection> direction = {};
    ZEOBody* shape = nullptr;

    bool HasCouples() const { return previousVertices.Size() > 0 && previousVertices.Size() == nextVertices.Size(); }
    // The fill lies in the shape. Any other shape says nothing about the fill.
    bool IsPlanar() const;
  };

  // A piece of the result. Its border runs along the guide, up at the end, back on the opposite side, and down.
  struct Patch {
    int sweep = 0;                               // 0 for a fill.
    int transition = 0, previous = 0, next = 0;  // Of a fill; the sweeps beside it.
    ZEODomain* shell = nullptr;
    bool isTurned = false;  // The shell lies on the right of the guide.
    ZEOQDPolyEdgeChain guide = {}, end = {}, opposite = {}, start = {};
    int wire = 0;
    double from = 0, to = 0;  // On the guide; the end may lie in the next turn.
    bool isEmpty = false;     // A fill between sides that lie on each other, or on one line with the guide.

    ZEOBody* body = nullptr;
    ZEOListPtrZEOCell faces = {};  // Of the result, and its edges on both sides.
    ZEOQDPolyEdgeChain onGuide = {}, onOpposite = {};
  };

  ZEOQDPolyFillSweepRibbonTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& guide)
      : ZEOQDPolyOperTopExt(factory, topData), _Guide(guide) {}

  int RunOperator() override;
  void Clear() override;
  void ManageVersioning() override;
  void DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 5; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperTopExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;

  // These answer numbers, 0 for what is not valid, and after a run.
  int AddSweep(const Sweep& sweep);
  int AddTransition(const Transition& transition);
  const std::vector<Patch>& GetPatches() const { return _Patches; }
  // Along the guide.
  ZEOQDPolyEdgeChain GetBoundaryOnGuide() const;
  ZEOQDPolyEdgeChain GetOppositeBoundary() const;
  ZEOListPtrZEOCell GetFillFaces() const;
  bool IsOnPatch(const ZEOCell& guideCell, const Patch& patch) const;

  std::vector<Sweep> sweeps;
  std::vector<Transition> transitions;
  std::optional<ZEOMathDirection> direction;
  ZEOBody* target = nullptr;
  ZEOListPtrZEOIKVXObject recordedBodies, recordedObjects, recordedTargets;  // Of a record.

 private:
  using Chain = ZEOQDPolyEdgeChain;
  // What a run makes on its way.
  struct Work {
    ZEOQDPolyWorkingObjects made;
    std::unique_ptr<ZEOQDPolyCellsUVPartition> contacts;
    ZEOBody* target = nullptr;          // as a polyhedral body
    double fillStart = 0, fillEnd = 0;  // Of the progress, for the gap that is being filled.
    // Gaps that the plane of their transition does not fill.
    struct Misfit {
      Chain border;
      ZEOBody* plane;
    };
    std::vector<Misfit> misfits;
  };
  struct RecordedNumbers;
  void CountInputs(RecordedNumbers& numbers, ZEOListValZEOMathDirection& directions) const;
  bool AddRecordedInputs(const RecordedNumbers& numbers, bool hasRemovedFaces,
                         const ZEOListValZEOMathDirection& directions);

  std::vector<const Patch*> GetPatchesAlongGuide() const;
  HRESULT CutSweep(int number, Work& work);
  HRESULT AddProfile(int number, Work& work);
  void ReportLostBorders(const ZEOBody& result);
  HRESULT CutBorder(const ZEOWire& border, const Sweep& sweep, Patch& patch) const;
  HRESULT Locate(Patch& patch, Work& work);
  bool LocateVertex(const ZEOVertex& vertex, Work& work, int& wire, double& place) const;
  static void Turn(Patch& patch);

  HRESULT FindGaps(int wire, std::vector<Patch>& fills) const;
  bool RunTogether(const Chain& first, const Chain& second) const;
  bool UsesDirection() const { return direction && _TransitionLevel > 0; }
  bool IsOnOneLine(const Patch& fill) const;
  HRESULT FillGap(Patch& fill, Work& work);
  ZEOBody* CopyGuide(const Patch& fill, Work& work);
  HRESULT FillByExtrusion(Patch& fill, ZEOBody& guide, const Transition* transition, bool bendsGuide, Work& work);
  HRESULT FillByPlane(Patch& fill, ZEOBody* guide, const Transition* transition, bool mustBeFlat, Work& work);
  HRESULT FillByRibbon(Patch& fill, ZEOBody& guide, const ZEOMathDirection& along, Work& work);
  void FailWithMisfits(const Work& work);
  void ReportFill(const Chain& guide, const ZEOListPtrZEOCell& cells);
  bool IsFlat(const Chain& border, Work& work);
  bool IsOnPlane(const Chain& border, ZEOBody& planarBody) const;
  ZEOBody* FillBorder(const Chain& border, ZEOBody* plane, Work& work);
  ZEOBody* MakeWire(const Chain& chain, Work& work);
  ZEOBody* JoinPatches(Work& work);
  void FindOutputCells(const ZEOKVXJournalList* joining);
  struct Extension;
  ZEOBody* ExtendToTarget(ZEOBody& result, int wire, Work& work);
  void FindBorderOfFills(int wire, Extension& extension) const;
  bool FindLengths(const ZEOBody& wires, const ZEOBody& target, Extension& extension) const;
  void ExtendWire(const ZEOWire& part, const ZEOBody& result, Extension& extension, Work& work);
  void ReportCorner(ZEOVertex& corner, const ZEOBody& result);
  bool FollowStraight(const Chain& from, Chain& moved) const;
  int GetSense(const Patch& fill) const;
  bool IsAlongDirection(const ZEOEdge& edge) const;

  ZEOBody& _Guide;
  int _TransitionLevel = 0;  // Of the configuration, 3 at most.
  bool _HasRun = false;
  std::deque<ZEOQDPolyWireLayout> _Layouts;  // Of its wires.
  std::vector<const ZEOWire*> _Wires;
  std::vector<Patch> _Patches, _Profiles;
};
