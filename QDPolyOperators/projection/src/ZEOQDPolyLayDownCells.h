#pragma once

#include <unordered_map>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactDistances.h"

class ZEOEdge;
class ZEOGeoPolyCurve;
class ZEOGeoPolyFactory;
class ZEOKVXJournalList;
class ZEOPolyCell;
class ZEOQDPolyAdvancedToolKit;
class ZEOSoftwareConfiguration;

// The cells of a wire body on their way down to a polyhedral support.

// Links the vertex to the cell that the finder has nearest to the point. No when there is none.
bool ZEOQDPolyLayOnNearestCell(ZEOVertex& vertex, const ZEOMathPoint& point, ZEOIPQDDistancePointBody& finder);

// What one lay-down knows for all cells, and the links that it sets.
struct ZEOQDPolyLayDownContext {
  ZEOGeoPolyFactory& factory;
  ZEOSoftwareConfiguration* configuration;
  const ZEOQDPolyAdvancedToolKit& toolKit;
  ZEOBody& support;
  double tolerance;
  // How the journal tells where laid cells come from: as modifications of the wire's cells, or as creations, also from
  // the support's cells.
  bool reportsModifications, reportsSupports;
  bool isCopy;  // The wire is a copy of the caller's.

  ZEOMapOfPtrToPtr supportOf{};  // Leads from the image of a support cell to the cell.
  std::unordered_map<const ZEOCell*, ZEORef<ZEOIPQDDistancePointBody>> finderOfEdge{};

  // A place on the mesh of a support cell's image, and between which points of the wire's edge it is.
  struct Point {
    ZEORef<ZEOIPolyPoint> onMesh;
    ZEOPolyCell* support = nullptr;
    int rank = 0;
    double share = 0;

    ZEOMathPoint GetPosition() const;
  };
  ZEOCell* GetSupport(const ZEOPolyCell* image) const { return static_cast<ZEOCell*>(supportOf.Get(image)); }
  void LayVertex(ZEOVertex& vertex, const Point& point);
  // The curve runs against the edge's own when `isReversed`.
  HRESULT LayEdge(ZEOEdge& edge, ZEOIPolyCurve& onMesh, ZEOPolyCell& support, bool isReversed) const;
};

// A cell of the wire, with what the overlay told of it.
class ZEOQDPolyLayDownCell {
 public:
  virtual ~ZEOQDPolyLayDownCell() = default;

  // Makes the cells of the result and links them to the support.
  virtual void Compute(ZEOQDPolyLayDownContext& context) = 0;
  virtual void FillJournal(ZEOKVXJournalList& journal, const ZEOQDPolyLayDownContext& context,
                           bool isForCellTracker) const = 0;
};

// To be computed after the edges.
class ZEOQDPolyLayDownVertex : public ZEOQDPolyLayDownCell {
 public:
  explicit ZEOQDPolyLayDownVertex(ZEOVertex& source) : _Source(source) {}

  ZEOVertex& GetSource() const { return _Source; }
  bool IsLone() const { return _NbEdges == 0; }
  bool IsLaid() const { return _Point.support != nullptr; }
  void SetPoint(const ZEOQDPolyLayDownContext::Point& point) { _Point = point; }
  void CountEdge() { ++_NbEdges; }
  // A laid piece of the edge ends here, at that point.
  void CountPiece(ZEOEdge& edge, const ZEOQDPolyLayDownContext::Point& point);

  void Compute(ZEOQDPolyLayDownContext& context) override;
  void FillJournal(ZEOKVXJournalList& journal, const ZEOQDPolyLayDownContext& context,
                   bool isForCellTracker) const override;

 private:
  ZEOVertex& _Source;
  ZEOQDPolyLayDownContext::Point _Point;
  int _NbEdges = 0;
  int _NbPieces = 0;
  ZEOEdge* _FirstLaidEdge = nullptr;
};

// Pieces, their ends and the ranks of points follow the image of the edge, which runs with the wire.
class ZEOQDPolyLayDownEdge : public ZEOQDPolyLayDownCell {
 public:
  // The ends are those of the source. Orientation 1: the image runs as the source does, -1: against it.
  ZEOQDPolyLayDownEdge(ZEOEdge& source, short orientation, ZEOQDPolyLayDownVertex& start, ZEOQDPolyLayDownVertex& end);

  struct Piece {
    ZEORef<ZEOIPolyCurve> onMesh;
    ZEOPolyCell* support;
    ZEOQDPolyLayDownContext::Point ends[2];
    ZEOEdge* result = nullptr;  // The source when the piece is all of it.
    int stops[2] = {0, 0};
  };
  // In order along the edge.
  void AddPiece(const Piece& piece) { _Pieces.push_back(piece); }

  void Compute(ZEOQDPolyLayDownContext& context) override;
  void FillJournal(ZEOKVXJournalList& journal, const ZEOQDPolyLayDownContext& context,
                   bool isForCellTracker) const override;

  short GetOrientation() const { return _Orientation; }
  ZEOListPtrZEOCell GetResults() const;
  bool IsUnchanged() const;
  // Laid from end to end without gap.
  bool IsCovered() const;

 private:
  // Where pieces may end: the two vertices of the edge, and behind them the cuts in their order.
  struct Stop {
    ZEOVertex* vertex;
    ZEOCrvParam param;
    int rank;               // Of the point of the edge at or before it.
    ZEOMathPoint position;  // Of a cut it is the one on the support.
    int nbPieces = 0;
  };
  static constexpr int None = -1, First = 0, Last = 1, FirstCut = 2;

  void AddEndStops();
  void LayPiece(ZEOQDPolyLayDownContext& context, Piece& piece);
  ZEOEdge* CreateEdgeBetween(const ZEOQDPolyLayDownContext& context, const Stop& from, const Stop& to) const;
  int FindStop(ZEOQDPolyLayDownContext& context, const Piece& piece, int end);
  int AddCut(ZEOQDPolyLayDownContext& context, const Piece& piece, int end);
  bool IsAt(const Stop& stop, const ZEOQDPolyLayDownContext::Point& point, double tolerance) const;
  ZEOCrvParam GetParam(int rank) const;
  ZEOMathPoint GetPoint(const ZEOCrvParam& param) const;
  void ReportPiece(ZEOKVXJournalList& journal, const ZEOQDPolyLayDownContext& context, const Piece& piece,
                   std::vector<bool>& isStopToTell) const;

  ZEOEdge& _Source;
  const short _Orientation;
  const ZEOGeoPolyCurve* _Curve;
  bool _RunsLikeCurve;
  ZEOQDPolyLayDownVertex* const _Ends[2];
  std::vector<Piece> _Pieces;
  std::vector<Stop> _Stops;
};
