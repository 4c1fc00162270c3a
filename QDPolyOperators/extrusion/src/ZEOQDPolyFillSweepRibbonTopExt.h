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

// Divides the shells into patches along the guide, fills the gaps between them, and joins everything.
class ZEOQDPolyFillSweepRibbonTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyFillSweepRibbonTopExt, "PolyFillSweepRibbon")

  // A shell to join, or a profile on which the fills beside it end.
  struct Sweep {
    ZEOBody* body;
    ZEOListPtrZEOCell onGuide, opposite, removed;
    bool isProfile, isValid;
    int previousTransition = 0, nextTransition = 0;
  };
  struct Transition {
    int previous, next;  // sweeps
    ZEOBody *previousBody = nullptr, *nextBody = nullptr;
    ZEOListPtrZEOVertex previousVertices = {}, nextVertices = {};
    std::optional<ZEOMathDirection> direction = {};
    ZEOBody* shape = nullptr;

    bool HasCouples() const { return previousVertices.Size() > 0 && previousVertices.Size() == nextVertices.Size(); }
    // Returns whether the fill lies on the shape. Other shapes have no effect on it.
    bool IsPlanar() const;
  };

  // A piece of the result. Its border leads along the guide, up at the end, back on the opposite side, and down.
  struct Patch {
    int sweep = 0;                               // 0 for a fill
    int transition = 0, previous = 0, next = 0;  // of a fill: its transition, and the sweeps beside it
    ZEODomain* shell = nullptr;
    bool isTurned = false;  // the shell lies on the right of the guide
    ZEOQDPolyEdgeChain guide = {}, end = {}, opposite = {}, start = {};
    int wire = 0;
    double from = 0, to = 0;  // places on the guide; the end may lie in the next turn
    bool isEmpty = false;     // a fill whose sides coincide, or lie on one line with the guide

    ZEOBody* body = nullptr;
    // The faces of the result, and its edges on both sides.
    ZEOListPtrZEOCell faces = {};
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

  // These return a number, or 0 for invalid arguments and after a run.
  int AddSweep(const Sweep& sweep);
  int AddTransition(const Transition& transition);
  const std::vector<Patch>& GetPatches() const { return _Patches; }
  // These return cells in the order along the guide.
  ZEOQDPolyEdgeChain GetBoundaryOnGuide() const;
  ZEOQDPolyEdgeChain GetOppositeBoundary() const;
  ZEOListPtrZEOCell GetFillFaces() const;
  bool IsOnPatch(const ZEOCell& guideCell, const Patch& patch) const;

  std::vector<Sweep> sweeps;
  std::vector<Transition> transitions;
  std::optional<ZEOMathDirection> direction;
  ZEOBody* target = nullptr;
  ZEOListPtrZEOIKVXObject recordedBodies, recordedObjects, recordedTargets;  // from a record

 private:
  using Chain = ZEOQDPolyEdgeChain;
  // The intermediate objects of a run.
  struct Work {
    ZEOQDPolyWorkingObjects made;
    std::unique_ptr<ZEOQDPolyCellsUVPartition> contacts;
    ZEOBody* target = nullptr;          // as a polyhedral body
    double fillStart = 0, fillEnd = 0;  // range of the progress for the current gap
    // A gap that can't be filled on the plane of its transition.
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
  int _TransitionLevel = 0;  // from the configuration, 3 at most
  bool _HasRun = false;
  std::deque<ZEOQDPolyWireLayout> _Layouts;  // of the guide's wires
  std::vector<const ZEOWire*> _Wires;
  std::vector<Patch> _Patches, _Profiles;
};
