#pragma once

#include <array>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOQDModelInterfaces/ZEOTopObject.h"
#include "extrusion/ZEOQDPolyFacingWires.h"
#include "extrusion/ZEOQDPolyWireStripEngine.h"
#include "sweep/ZEOQDPolySweepLengthComputer.h"

class ZEOQDPolyDraftOffsetWireTopOper;
class ZEOQDPolyPointOnWire;
class ZEOQDPolyRibbonWireWireTopOper;
class ZEOQDPolyRoofBuilder;
class ZEOQDPolySweepWireCoupling;
struct ZEOQDPolySweepDraft;

// The edges across a strip, at the ends of its open wires.
struct ZEOQDPolySideEdges {
  ZEOListPtrZEOEdge edges;
  ZEORawCollint tags;   // How the sweep's way along the edge runs against it.
  ZEORawCollint sides;  // Where the strip lies: -1 at the starts of wires, 1 at their ends.

  void Append(const ZEOQDPolySideEdges& others);
};

struct ZEOQDPolyDraftStripOptions {
  // Sets angle, length and side, everywhere or at these vertices. No when the draft leads to another side than the ones
  // before.
  bool AddDraft(const ZEOQDPolySweepDraft& draft, const ZEOListPtrZEOVertex& vertices = {});

  short draftSide = 2;  // As ZEOQDPolyDraftOffsetWireTopOper takes it.
  std::optional<double> draftAngle, offsetValue;
  bool offsetByPlane = false;  // The strip ends on the profile plane, moved by the offset value along its normal.
  bool roundedMode = true;
  bool coneEnvelope = false;
  bool smoothBisectorMode = false;
  bool innerLoopsRemoval = true;
  bool keepFiliation = false;       // Where offset vertices come from.
  bool offsetOnly = false;          // No faces.
  bool keepFinalAutoCheck = false;  // Of the faces.
  bool mayHaveGaps = false;         // Where the wire leads along the strip.
  bool isOfVolume = false;          // Strips that enclose a volume together must not cross.
  bool isCutFromStart = false;      // These are cut along the other diagonals.
  bool leadsBack = false;           // The given offset wire is the one from which the input wire was moved away.

  // At vertices of the input wire, in place of the values above. Lists of values run parallel or are empty.
  ZEOListPtrZEOVertex localVertices;
  std::vector<double> localDraftAngles, localOffsetValues;
  // In which vertices move in the profile plane, to the left of the wire.
  ZEOListPtrZEOVertex directedVertices;
  std::vector<ZEOMathVector2D> planarDirections;
  // Where ends of open wires go, see ZEOQDPolyDraftOffsetWireTopOper.
  struct Deviation {
    ZEOVertex* vertex;
    ZEOMathPoint target;
    int type;
  };
  std::vector<Deviation> deviations;

  // The strip goes on until it gets past the target.
  ZEOBody* targetBody = nullptr;
  int extrapolAccuracyLevel = 0;  // 0 everywhere by one length, 1 with angles of their own at vertices, 2 also lengths.
  int extrapolMode = 0;           // 0 by the angle of the strip, 1 straight along the normal, 2 so when that fails.
  bool extrapolatesToPlane = false;  // Where the whole wire lies before the end of the target, to a plane there.

  // Of an extension: its offset is made longer until it gets past the target.
  const ZEOBody* bodyToPass = nullptr;
};

// Builds a strip of a swept draft: from a wire to its draft offset, or to a wire that the caller gives.
class ZEO_OPERATORS_API ZEOQDPolyDraftStripEngine : public ZEOQDPolyWireStripEngine {
 public:
  ZEOQDPolyDraftStripEngine(ZEOGeoPolyFactory& factory, ZEOBody& wire, const ZEOMathPlane& profilePlane,
                            ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPolyDraftStripEngine() override;

  // What faces what on the input wire and the given offset wire.
  void SetCouples(const std::vector<ZEOQDPolyCouple>& couples) { _Couples = couples; }
  // Records the step from the input wire to its offset.
  void SetWireCoupling(ZEOQDPolySweepWireCoupling* coupling) { _WireCoupling = coupling; }

  HRESULT ComputeStrip(ZEOKVXJournalList* journal, ZEOQDPolySideEdges* sideEdges);
  HRESULT Run(ZEOKVXJournalList* journal) override { return ComputeStrip(journal, nullptr); }

  // The ends of the open input wires, and those of the offset wires that belong to them.
  void GetExtremityVertexPairs(ZEOListPtrZEOVertex& input, ZEOListPtrZEOVertex& offset) const;
  // An offset vertex with the one or two places on the input wire from which it was moved away.
  struct Filiation {
    ZEOVertex* vertex;
    ZEORef<ZEOQDPolyPointOnWire> sources[2];
  };
  const std::vector<Filiation>& GetOffsetVerticesFiliation() const { return _Filiation; }
  // In which the strip leaves the offset vertices, for the next strip.
  void ComputeOffsetVertexDirections(ZEOListPtrZEOVertex& vertices, std::vector<ZEOMathVector2D>& directions) const;

  // Between wires that are there already, it is no ribbon but a roof: see ZEOQDPolyRoofBuilder.
  bool IsRoof();

  // All offsets lie on each other: no room is left between the strips of different wires.
  bool DoStripsMeetEverywhere() const;

  // The rank under which the step was recorded; 0 when it was not.
  int GetCouplingRank() const { return _CouplingRank; }
  // The cells that lead on to the target. 1 when there are none, E_FAIL when they failed.
  HRESULT GetExtensionCells(ZEOListPtrZEOCell& cells) const {
    cells = _ExtensionCells;
    return _ExtensionStatus;
  }

  // A direction in the profile plane. No when it has no length there: then it stays as it is.
  bool ProjectVectorOnProfilePlane(const ZEOMathVector& vector, ZEOMathVector2D& inPlane) const;
  // No when the vector is too short for a direction.
  static bool ComputeDirectionFromPlaneVector(const ZEOMathPlane& plane, const ZEOMathVector2D& vector,
                                              ZEOMathDirection& direction);

  ZEOQDPolyDraftStripOptions options;

 private:
  // What lies between the wires and their offsets: one face for all, a slope for each bar as far as it is the lowest
  // one, or faces from each bar to what faces it.
  enum class Kind { Fill, Roof, Ribbon };
  Kind ChooseKind();
  HRESULT BuildStrip(double start, double end, ZEOQDPolySideEdges* sideEdges);

  ZEOQDPolyDraftOffsetWireTopOper* CreateOffsetOperator(ZEOTopData* topData, bool keepsLongestOnly);
  HRESULT FailAsCrossing();
  HRESULT ComputeOffsetWire(double start, double end, bool keepsLongestOnly = false);
  bool Lengthen(const ZEOBody& offsetWire);
  void ReadOffset(ZEOQDPolyDraftOffsetWireTopOper& offset);
  void PairExtremities();
  // Their strips may meet themselves and each other.
  bool IsAlongClosedWires() const;
  bool IsAlongOpenWire() const;
  bool IsEven() const;
  bool EndsElsewhere();
  bool IsFlat() const;
  bool IsUpright() const;
  // Flat, and between no others: those of a volume, or to a given wire, must fit their neighbours.
  bool IsLoneFlatStrip() const;
  // The strips lead to other wires than one for each.
  bool DoStripsMeet() const;
  HRESULT JoinOffsets(double end);
  void JoinTouchingOffsets();
  int CountWiresWithOffset() const;
  std::vector<std::vector<ZEOMathPoint2D>> DrawLoops(const ZEOBody& wires) const;
  double GetAreaWithin(const ZEOBody& wires) const;
  double GetAreaOfStrip() const;
  bool IsFolded(const ZEOBody& ribbon) const;
  void RemoveRoundParallels(ZEOBody& parallels, ZEOKVXJournalList& journal) const;
  HRESULT RaiseJoinedOffsets(double end);
  ZEOMathPlane GetStripPlane() const;
  HRESULT FillFlatStrip(double start, double end);
  std::vector<std::array<ZEOBody*, 2>> FindPairsWithOpenWires();
  HRESULT BuildRoof(ZEOQDPolySideEdges* sideEdges);
  using Copies = std::unordered_map<const ZEOCell*, ZEOEdge*>;
  ZEOBody* DuplicateWires(const ZEOBody& wires, int journalInfo, Copies* copies = nullptr);
  Boundary ReadBoundary(const ZEOBody& wires, short side) const;
  HRESULT ComputeRibbon(double start, double end, ZEOQDPolySideEdges* sideEdges);
  HRESULT ReadRibbon(const ZEOQDPolyRibbonWireWireTopOper& ribbon, ZEOQDPolySideEdges* sideEdges);
  void ReportNewEnds();
  ZEOTopData MakeTopData() const;
  bool NeedsFiliation() const {
    return options.keepFiliation ||
           (options.targetBody && (options.smoothBisectorMode || !options.localDraftAngles.empty()));
  }

  void ExtendToTarget(double start, double end, ZEOQDPolySideEdges* sideEdges);
  std::unique_ptr<ZEOQDPolyDraftStripEngine> PrepareExtension(bool isPerpendicular);
  std::optional<double> ChooseExtensionAngle(double least, double most, bool isPerpendicular) const;
  void FindOffsetVertexAngles(double common, ZEOListPtrZEOVertex& vertices, std::vector<double>& angles) const;
  static void SetVertexValues(const std::vector<ZEOQDPolySweepLengthComputer::Result>& results, bool hasAngles,
                              bool hasLengths, ZEOQDPolyDraftStripOptions& values);
  void ExtendDeviations(ZEOQDPolyDraftStripOptions& values) const;
  HRESULT MergeExtension();

  const ZEOMathPlane _Plane;
  ZEORef<ZEOKVXJournalList> _Journal;  // Of the run; null when the caller wants none.
  std::vector<ZEOQDPolyCouple> _Couples;
  ZEOQDPolySweepWireCoupling* _WireCoupling = nullptr;
  int _CouplingRank = 0;
  int _NbLengthenings = 0;
  std::vector<ZEOQDPolyRoofBuilder> _Roofs;  // Drawn, but not built yet.
  bool _HasGivenOffsetWire = false;
  std::vector<Filiation> _Filiation;
  ZEOListPtrZEOVertex _InputExtremities, _OffsetExtremities;

  // Of the extension; its strip and the wire on which that ends.
  ZEOBody *_Extension = nullptr, *_ExtensionWire = nullptr;
  ZEOListPtrZEOCell _ExtensionCells;
  HRESULT _ExtensionStatus = S_FALSE;
};
