#pragma once

#include <array>
#include <deque>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "OpenWireParallel.h"
#include "QDPolyBodyServices/ZEOQDPolyPointOnWire.h"
#include "QDPolyBodyServices/ZEOQDPolySetOfEdgePoints.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolygonalTools/ZEOPolyPolygon2D.h"
#include "ZEOPolygonalTools/ZEOPolyWindingNumbers2D.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"

class ZEOFace;
class ZEOKVXJournalList;
class ZEOSurface;

// Lists which points of offset wires correspond to which ones of the input. Lists of a pair are parallel.
struct ZEOQDPolyOffsetWireCouplings {
  ZEOListPtrZEOVertex inputVertices, offsetVertices;
  std::vector<ZEORef<ZEOQDPolySetOfEdgePtPositions>> inputEdges, offsetEdges;

  // From the vertices of closed wires that are only raised to their images, so that common vertices stay common.
  std::unordered_map<const ZEOVertex*, ZEOVertex*> raisedVertices;

  // The one or two points on the input from which an offset vertex was moved away.
  unsigned char hasFiliation = 0;
  ZEOListPtrZEOVertex vertices;
  std::vector<ZEORef<ZEOQDPolyPointOnWire>> firstPoints, secondPoints;
};

struct ZEOQDPolyOffsetWireOptions {
  short side = -1;  // 1 is left of the wires, seen from the tip of the plane's normal, -1 right
  unsigned char isRounded = 1;
  unsigned char hasSmoothBisectors = 0;  // smooth points end on their bisector instead of an arc
  unsigned char removesInnerLoops = 0;   // only the longest wire is kept
  ZEOFace* supportFace = nullptr;        // the new edges lie on it
  ZEOSurface* supportSurface = nullptr;  // the curves of the new edges are created on it
  ZEOKVXJournalList* journal = nullptr;
  int journalInfoNumber = 0;
  ZEOQDPolyOffsetWireCouplings* couplings = nullptr;  // the run adds its couplings to these
};

// Projects wires to a plane, moves them sideways there, and makes new wires of the result: one edge for each edge, and
// one around each sharp corner. The wires are moved together: where their parallels meet, they end.
//
// Sharp corners are found in `FindSharpVertices`, by `ZEOMathSharpAngle`, and inside edges in `MarkSharpPoints`.
// OpenWireParallel.h decides where the parallel of an open wire ends, if the wire is moved alone.
//
// A run has these steps, which `Run` calls. If nothing is left after one of them, it returns 1:
//  1. `FindSharpVertices` finds the corners.
//  2. `MoveWires` draws the wires in the plane, and moves them there:
//      - `DrawBars` leaves out the risers: bars that stand upright on the plane. `AddRisers` adds them to the parallel
//        where it changes from one level to another.
//      - Closed wires are outlines. `AddWayBack` makes an outline of an open wire: it leads back to the wire's start.
//      - `DrawStretches` cuts a single wire that passes over itself, like a helix, into stretches. Each of them is
//        moved separately, and `JoinStretches` joins their parallels.
//      - `OffsetPolygon` moves the outlines. `AddChains` makes chains of the result: a chain becomes a wire, and each
//        of its pieces an edge.
//  3. `PassOverFilledBays` finds bays that the offset fills, if the offset changes along the wire, and corners stay
//     sharp. Step 2 is then repeated, with straight lines over these bays.
//  4. `MoveOneSide` repeats step 2 for a single open wire if its parallel doesn't reach from end to end. It moves only
//     one side of the wire. If that fails, it moves the wire slightly less, and `Widen` adds the difference again.
//  5. `RemoveInnerLoops` keeps only the longest chain, if that is requested. `RemoveSmallPieces` removes short pieces.
//  6. `ChangeExtremities` changes the ends of open chains, if a derived engine overrides it.
//  7. `BuildWires` makes the wires, and records what they come from.
// The sources …Stretches, …Bays (step 3), …OneSide (step 4) and …Chains (steps 5 to 7) have the parts of their names.
class ZEOQDPolyOffsetWireEngine : public ZEOQDPolyBodyBasicEngine {
 public:
  ZEOQDPolyOffsetWireEngine(ZEOSoftwareConfiguration* configuration, ZEOGeoPolyFactory& factory, ZEOBody& wireBody,
                            const ZEOListPtrZEOWire& wires, const ZEOMathPlane& plane,
                            const ZEOQDPolyOffsetWireOptions& options);
  ~ZEOQDPolyOffsetWireEngine() override;

  void SetOffsetValue(double value) { _OffsetValue = value; }

  // Returns 1 if the offset leaves nothing.
  [[nodiscard]] HRESULT Run();

  // The caller owns the wires.
  ZEOListPtrZEOWire TakeOffsetWires() { return std::exchange(_OffsetWires, {}); }

 protected:
  using Point = ZEOQDPolyOffsetWirePoint;
  using Source = ZEOQDPolyOffsetWireSource;
  using Step = ZEOQDPolyOffsetWireStep;

  // The point where an offset edge begins or ends.
  struct Joint {
    ZEOMathPoint point;
    ZEOListPtrZEOVertex vertices;                                         // vertices of the input from which it comes
    std::optional<ZEOMathVector> tangentBefore = {}, tangentBehind = {};  // along the wire
    // For the filiation.
    ZEORef<ZEOQDPolyPointOnWire> firstPoint = ZEORef<ZEOQDPolyPointOnWire>();
    ZEORef<ZEOQDPolyPointOnWire> secondPoint = ZEORef<ZEOQDPolyPointOnWire>();
  };
  // An offset edge that is still to be created. Its first and last points are those of its joints.
  struct Piece {
    ZEOCell* source;  // an edge, or the vertex around which the piece runs
    ZEOListValZEOMathPoint points;
    std::vector<const Source*> bars;  // one fewer than points; none on an arc to which the end of a wire was turned
    double GetLength() const;
    void Append(const Piece& rest);
  };
  // Piece k runs from joint k to the next one; the last piece of a closed chain ends at the first joint.
  struct Chain {
    std::vector<Joint> joints;
    std::vector<Piece> pieces;
    bool isClosed = false;

    const Joint& GetJointBehind(std::size_t piece) const { return joints[(piece + 1) % joints.size()]; }
    double GetLength() const;
    bool IsWhole() const;  // returns whether joints and pieces fit together
  };

  // An engine with a movement of its own overrides these. `place` is the number of edges of the wire before the point,
  // plus the share of the length of its own edge.
  virtual HRESULT PrepareLocalOffsetValues() { return S_OK; }
  virtual Point EvalPoint(double place, const ZEOMathPoint& point) const;
  // Returns the share of the way between both points at which the movement has a bend, or 0 if there is none.
  virtual double FindBend(const ZEOMathPoint&, const ZEOMathPoint&) const { return 0; }
  virtual void SetBarAngles(const std::vector<ZEOPolyBar2D*>&) const {}
  virtual void ConfigureOffsetRule(ZEOQDPolyOffsetWireEngineRule2D&, int /*sign*/, int /*orientation*/) const {}
  virtual std::optional<ZEOMathVector> MoveTangent(const ZEOMathVector& tangent, const ZEOVertex& vertex) const;
  virtual HRESULT ChangeExtremities(Chain&) const { return S_OK; }

  ZEOMathPoint2D Project(const ZEOMathPoint& point) const { return _Plane.Project(point); }
  ZEOMathPoint Raise(const ZEOMathPoint2D& place, double height) const;
  // Finds the point on the input from which a point in the plane was moved away.
  ZEORef<ZEOQDPolyPointOnWire> FindPointOnWire(const Source& source, const ZEOMathPoint2D& place) const;
  static Source& GetSource(const ZEOPolyBar2D& bar) { return *static_cast<Source*>(Poly::GetAttribute(&bar)); }

  const ZEOListPtrZEOWire _Wires;
  const ZEOMathPlane _Plane;
  const ZEOQDPolyOffsetWireOptions _Options;

 private:
  // The area that closed wires enclose, for finding where open ones lie.
  struct Region {
    ZEOPolyPolygon2D& polygon;
    ZEOPolyWindingNumbers2D around;
    ZEOPolyPolygon2D* otherSide = nullptr;  // for open wires that cross it
  };

  // The part of a bar that is left in the offset.
  struct Trace {
    const Source* source;
    ZEOMathPoint2D from, to;
  };
  using Traces = std::unordered_map<const ZEOCell*, std::vector<Trace>>;

  HRESULT MoveWires(const ZEOListPtrZEOWire& closed, const ZEOListPtrZEOWire& open);
  HRESULT MoveOneSide(const ZEOListPtrZEOWire& open);
  void Widen(const std::vector<Step>& steps) const;
  bool FindOneSidedParallel();
  bool HasWholeParallel() const;
  bool IsWithoutSpace(const Chain& room) const;
  Point GetEndOfWire(bool isLast) const;
  bool EndsBesideWire(const Chain& parallel, bool isLast) const;
  bool CutAtEndOfWire(Chain& chain, bool isLast) const;
  struct Bar {
    std::size_t piece;
    int number;  // the number of the point at which the bar starts
  };
  void CutBefore(Chain& chain, const Bar& bar, const ZEOMathPoint& point) const;
  void CutBehind(Chain& chain, const Bar& bar, const ZEOMathPoint& point) const;
  bool CrossesWire(const Chain& parallel);
  bool IsInModel(const ZEOMathPoint& point) const;
  void FindSharpVertices(const ZEOWire& wire);
  ZEOMathVector2D GetDirectionAtVertex(const ZEOWire& wire, int rank, int step) const;
  HRESULT DrawClosedWires(const ZEOListPtrZEOWire& wires);
  void RemoveFilledLoops(ZEOPolyPolygon2D& first, ZEOPolyPolygon2D& second) const;
  ZEOListPtrZEOWire FindWiresThereAndBack(const ZEOListPtrZEOWire& closed);
  bool DrawClosedStretches(ZEOWire& wire);
  void DrawOpenWire(ZEOWire& wire, ZEOPolyPolygon2D& polygon);
  void AddWayBack(std::vector<ZEOPolyBar2D*> bars, ZEOPolyPolygon2D& polygon);
  bool DrawStretches(std::vector<ZEOPolyBar2D*> bars);
  std::vector<std::size_t> FindCuts(const std::vector<ZEOPolyBar2D*>& bars) const;
  static bool RunAgainstEachOther(const ZEOPolyBar2D& a, const ZEOPolyBar2D& b);
  static bool LieOverEachOther(const ZEOPolyBar2D& a, const ZEOPolyBar2D& b, double least);
  void JoinStretches();
  bool Continues(const Chain& before, const Chain& behind) const;
  static void Append(Chain& chain, Chain&& rest);
  std::vector<ZEOPolyPolygon2D*> FindPolygons(const ZEOWire& wire);
  ZEOPolyWindingNumbers2D::Sides GetSides(const ZEOWire& wire, const ZEOPolyWindingNumbers2D& around) const;
  ZEOPolyPolygon2D& DrawOtherSide(const ZEOPolyPolygon2D& polygon);
  int GetSign(const ZEOPolyPolygon2D& polygon) const;
  std::vector<ZEOPolyBar2D*> DrawBars(ZEOWire& wire, ZEOPolyPolygon2D& polygon, bool drawsJumps);
  bool HasJumps() const;
  bool HasOneOffset(const Source& bar) const;
  bool OnlyRises() const;
  bool IsPartedAtTouch(ZEOPolyPolygon2D& polygon, const ZEOListPtrZEOWire& wires) const;
  void DrawWhole(const ZEOListPtrZEOWire& wires);
  static void AddLoop(const std::vector<ZEOPolyBar2D*>& bars, ZEOPolyPolygon2D& polygon);
  void MarkSharpPoints(const std::vector<ZEOPolyBar2D*>& bars) const;
  struct Pen;
  void DrawEdge(int rank, ZEOPolyVertex2D* end, Pen& pen);
  bool IsRiser(const Source& bar, double length, const Pen& pen) const;
  void FinishRisers(ZEOPolyVertex2D* first, Pen& pen);
  void DrawMouth(int rank, int nextRank, ZEOPolyVertex2D* end, Pen& pen);
  int FindFirstRank(const ZEOWire& wire) const;
  std::array<Source*, 3> MakeMouth(const Source& last, ZEOWire& wire, int nextRank, const Point& end);
  bool PassOverFilledBays();
  bool IsBesideSource(const Trace& trace) const;
  bool LeavesOnlyLines(const ZEOListPtrZEOEdge& edges, Traces& traces) const;
  bool IsInLine(const ZEOWire& wire, int before, int behind) const;
  ZEOPolyVertex2D* AddVertex(ZEOPolyPolygon2D& polygon, const Source& source, const Point& point);
  Source MakeVertexSource(ZEOWire& wire, int rank) const;

  HRESULT OffsetPolygon(ZEOPolyPolygon2D& polygon);
  void ReadLoops(const ZEOPolyPolygon2D& polygon, bool outerOnly);
  void AddChains(std::vector<Step> steps, bool hasHoles);
  std::vector<Step> AddRisers(const std::vector<Step>& steps);
  void AddRisersBetween(const Step& before, const Step& behind, std::vector<Step>& steps);
  static std::optional<ZEOMathPoint2D> FindCommonPlace(const Step& before, const Step& behind);
  ZEOMathPoint ComputeOffsetPoint(const Step& before, const Step& behind) const;
  Joint MakeJoint(const Step& before, const Step& behind) const;
  std::optional<ZEOMathVector> ComputeTangent(const Source* source, const ZEOVertex& vertex, short end, bool any) const;
  void FindOrigin(const Source* before, const Source* behind, const Source* vertex, const ZEOMathPoint2D& place,
                  Joint& joint) const;

  void RemoveInnerLoops();
  HRESULT RemoveSmallPieces();
  int RemoveSmallPieces(Chain& chain) const;
  void HalveSinglePiece(Chain& chain) const;

  void BuildWires();
  ZEOEdge& BuildEdge(const Chain& chain, std::size_t number, ZEOVertex& start, ZEOVertex& end) const;
  void CoupleVertex(const Joint& joint, ZEOVertex& vertex) const;
  void CoupleEdge(const Piece& piece, ZEOEdge& edge) const;
  void Report(const ZEOListPtrZEOCell& sources, ZEOGeometry& created) const;

  double _OffsetValue = 0;
  short _Side = _Options.side;
  ZEOSetOfPtr _SharpVertices;
  ZEOSetOfPtr _FilledEdges;  // edges of bays that the wires cross in a straight line
  bool _HasVertexOffsets = false;
  // Whether an open wire is moved to both sides. Otherwise the outline leads back along the wire itself.
  bool _MovesBothSides = true;
  double _Narrowing = 0;  // by how much the strip of an open wire is narrower at present
  std::deque<Source> _Sources;
  // By wire: bars parallel to the plane's normal, like the risers of stairs. They aren't drawn. The parallel gets them
  // back where it changes from one level to another.
  std::unordered_map<const ZEOWire*, std::vector<const Source*>> _Risers;
  std::deque<ZEOPolyPolygon2D> _Polygons;
  std::vector<Region> _Regions;               // if there are open wires, too
  ZEOPolyPolygon2D* _OpenWires = nullptr;     // open wires that lie apart from closed ones
  std::optional<OpenWireParallel> _OpenWire;  // if it is moved alone, or as a stretch
  std::vector<Chain> _Chains;
  ZEOListPtrZEOWire _OffsetWires;
};
