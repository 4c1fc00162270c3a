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
  ZEORawCollint orientations;  // 1 if the sweep runs along the edge, -1 if it runs against it
  ZEORawCollint sides;         // side of the edge on which the strip lies: -1 at the starts of wires, 1 at their ends

  void Append(const ZEOQDPolySideEdges& others);
};

struct ZEOQDPolyDraftStripOptions {
  // Sets angle, length and side, for the whole wire or only at these vertices. Returns false if the draft leads to
  // another side than the ones before.
  bool AddDraft(const ZEOQDPolySweepDraft& draft, const ZEOListPtrZEOVertex& vertices = {});

  short draftSide = 2;  // ZEOSideLeft or ZEOSideRight, or 2 as long as it is unknown
  std::optional<double> draftAngle, offsetValue;
  bool offsetByPlane = false;  // the strip ends on the profile plane, moved by `offsetValue` along its normal
  bool roundedMode = true;
  bool coneEnvelope = false;
  bool smoothBisectorMode = false;
  bool innerLoopsRemoval = true;
  bool keepFiliation = false;       // whether the sources of offset vertices are recorded
  bool offsetOnly = false;          // builds no faces
  bool keepFinalAutoCheck = false;  // checks the faces
  bool mayHaveGaps = false;         // the strip is interrupted where the wire runs in its direction
  bool isOfVolume = false;          // the strip encloses a volume with others, which it must not cross
  bool isCutFromStart = false;      // with `isOfVolume`: quadrilaterals are divided along the other diagonal
  bool leadsBack = false;           // the given offset wire is the one from which the input wire was offset

  // Values at vertices of the input wire, in place of the values above. Each list of values is either parallel to the
  // vertices or empty.
  ZEOListPtrZEOVertex localVertices;
  std::vector<double> localDraftAngles, localOffsetValues;
  // The directions in which vertices are moved in the profile plane, to the left of the wire.
  ZEOListPtrZEOVertex directedVertices;
  std::vector<ZEOMathVector2D> planarDirections;
  // New positions for ends of open wires, see `AppendLocalDeviation` of ZEOQDPolyDraftOffsetWireTopOper.
  struct Deviation {
    ZEOVertex* vertex;
    ZEOMathPoint target;
    int type;
  };
  std::vector<Deviation> deviations;

  // For wires that are swept separately, as their profiles differ: all of them, and those along which this strip runs.
  // A flat strip without an offset fills the space inside its wires, unless other wires lie there. `allWires` is null
  // if no other strip can have an offset, since a sweep needs one.
  const ZEOBody *allWires = nullptr, *ownWires = nullptr;

  // The body that the strip has to pass: it is extended until it does. Null for none.
  ZEOBody* targetBody = nullptr;
  int extrapolAccuracyLevel = 0;  // 0: one length everywhere, 1: separate angles at vertices, 2: separate lengths, too
  int extrapolMode = 0;  // 0: at the angle of the strip, 1: straight along the normal, 2: straight if the angle fails
  bool extrapolatesToPlane = false;  // extends to a plane if the whole wire lies before the end of the target

  // Set for the engine that builds an extension: it lengthens its offset until this body is passed.
  const ZEOBody* bodyToPass = nullptr;
};

// Builds a strip of a swept draft: from a wire to its draft offset, or to a wire that the caller gives.
class ZEO_OPERATORS_API ZEOQDPolyDraftStripEngine : public ZEOQDPolyWireStripEngine {
 public:
  ZEOQDPolyDraftStripEngine(ZEOGeoPolyFactory& factory, ZEOBody& wire, const ZEOMathPlane& profilePlane,
                            ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPolyDraftStripEngine() override;

  // Sets which points of the input wire and of the given offset wire face each other.
  void SetCouples(const std::vector<ZEOQDPolyCouple>& couples) { _Couples = couples; }
  // Records the step from the input wire to its offset.
  void SetWireCoupling(ZEOQDPolySweepWireCoupling* coupling) { _WireCoupling = coupling; }

  HRESULT ComputeStrip(ZEOKVXJournalList* journal, ZEOQDPolySideEdges* sideEdges);
  HRESULT Run(ZEOKVXJournalList* journal) override { return ComputeStrip(journal, nullptr); }

  // Returns the ends of the open input wires and the corresponding ends of the offset wires, as parallel lists.
  void GetExtremityVertexPairs(ZEOListPtrZEOVertex& input, ZEOListPtrZEOVertex& offset) const;
  // An offset vertex with the one or two points of the input wire from which it was moved.
  struct Filiation {
    ZEOVertex* vertex;
    ZEORef<ZEOQDPolyPointOnWire> sources[2];
  };
  const std::vector<Filiation>& GetOffsetVerticesFiliation() const { return _Filiation; }
  // Computes the directions in which the next strip moves the offset vertices.
  void ComputeOffsetVertexDirections(ZEOListPtrZEOVertex& vertices, std::vector<ZEOMathVector2D>& directions) const;

  // Returns whether the strip between the input wire and its offset, which must exist, is a roof instead of a ribbon.
  // See ZEOQDPolyRoofBuilder.
  bool IsRoof();

  // Returns whether all offsets coincide, so that no space is left between the strips of different wires.
  bool DoStripsMeetEverywhere() const;

  // Returns the rank under which the step was recorded, or 0 if it wasn't.
  int GetCouplingRank() const { return _CouplingRank; }
  // Returns the cells of the extension to the target. The return value is 1 if nothing was extended, and E_FAIL if the
  // extension failed.
  HRESULT GetExtensionCells(ZEOListPtrZEOCell& cells) const {
    cells = _ExtensionCells;
    return _ExtensionStatus;
  }

  // Computes the direction of a vector in the profile plane. Returns false if its projection is too short; `inPlane` is
  // then the projection itself.
  bool ProjectVectorOnProfilePlane(const ZEOMathVector& vector, ZEOMathVector2D& inPlane) const;
  // Converts a vector in the plane to a direction in space. Returns false if the vector is too short.
  static bool ComputeDirectionFromPlaneVector(const ZEOMathPlane& plane, const ZEOMathVector2D& vector,
                                              ZEOMathDirection& direction);

  ZEOQDPolyDraftStripOptions options;

 private:
  // What lies between the wires and their offsets. Fill: one face for everything. Roof: a slope for each bar, as far as
  // it is the lowest one. Ribbon: faces from each bar to the part of the offset that faces it.
  enum class Kind { Fill, Roof, Ribbon };
  Kind ChooseKind();
  HRESULT BuildStrip(double start, double end, ZEOQDPolySideEdges* sideEdges);

  ZEOQDPolyDraftOffsetWireTopOper* CreateOffsetOperator(ZEOTopData* topData, bool keepsLongestOnly);
  HRESULT FailAsCrossing();
  HRESULT ComputeOffsetWire(double start, double end, bool keepsLongestOnly = false);
  bool FillsSpace() const;
  bool Lengthen(const ZEOBody& offsetWire);
  void ReadOffset(ZEOQDPolyDraftOffsetWireTopOper& offset);
  void PairExtremities();
  // These return whether strips may meet themselves or each other: even ones along closed wires, or along one open
  // wire.
  bool IsAlongClosedWires() const;
  bool IsAlongOpenWire() const;
  bool IsEven() const;
  bool EndsElsewhere();
  bool IsFlat() const;
  bool IsUpright() const;
  // Returns whether the strip is flat and has no neighbours that it must fit, as strips of volumes and strips to a
  // given wire do.
  bool IsLoneFlatStrip() const;
  // Returns whether offsets were merged, split or lost, so that the strips lead to other wires than one for each.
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
  ZEORef<ZEOKVXJournalList> _Journal;  // of the run; null if the caller wants no journal
  std::vector<ZEOQDPolyCouple> _Couples;
  ZEOQDPolySweepWireCoupling* _WireCoupling = nullptr;
  int _CouplingRank = 0;
  int _NbLengthenings = 0;
  std::vector<ZEOQDPolyRoofBuilder> _Roofs;  // drawn, but not built yet
  bool _HasGivenOffsetWire = false;
  std::vector<Filiation> _Filiation;
  ZEOListPtrZEOVertex _InputExtremities, _OffsetExtremities;

  // The strip of the extension, and the wire on which it ends.
  ZEOBody *_Extension = nullptr, *_ExtensionWire = nullptr;
  ZEOListPtrZEOCell _ExtensionCells;
  HRESULT _ExtensionStatus = S_FALSE;
};
