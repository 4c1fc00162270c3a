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

// The cells of a wire body while they are laid down on a polyhedral support.

// Makes the vertex refer to the cell that is nearest to `point`, as found by `finder`. Returns false if there is none.
bool ZEOQDPolyLayOnNearestCell(ZEOVertex& vertex, const ZEOMathPoint& point, ZEOIPQDDistancePointBody& finder);

// The data that all cells of one lay-down share, and the functions that make cells refer to the support.
struct ZEOQDPolyLayDownContext {
  ZEOGeoPolyFactory& factory;
  ZEOSoftwareConfiguration* configuration;
  const ZEOQDPolyAdvancedToolKit& toolKit;
  ZEOBody& support;
  double tolerance;
  // How the journal reports where laid cells come from: as modifications of the wire's cells, or as creations. With
  // `reportsSupports`, creations also name the cells of the support.
  bool reportsModifications, reportsSupports;
  bool isCopy;  // whether the wire is a copy of the caller's

  ZEOMapOfPtrToPtr supportOf{};  // by image of a support cell: the cell
  std::unordered_map<const ZEOCell*, ZEORef<ZEOIPQDDistancePointBody>> finderOfEdge{};

  // A position on the mesh of a support cell's image. On the edge of the wire, it lies behind point `rank`, by the
  // fraction `share` of the distance to the next point.
  struct Point {
    ZEORef<ZEOIPolyPoint> onMesh;
    ZEOPolyCell* support = nullptr;
    int rank = 0;
    double share = 0;

    ZEOMathPoint GetPosition() const;
  };
  ZEOCell* GetSupport(const ZEOPolyCell* image) const { return static_cast<ZEOCell*>(supportOf.Get(image)); }
  void LayVertex(ZEOVertex& vertex, const Point& point);
  // With `isReversed`, the curve runs against that of the edge.
  HRESULT LayEdge(ZEOEdge& edge, ZEOIPolyCurve& onMesh, ZEOPolyCell& support, bool isReversed) const;
};

// A cell of the wire, with the results of the overlay for it.
class ZEOQDPolyLayDownCell {
 public:
  virtual ~ZEOQDPolyLayDownCell() = default;

  // Makes the cells of the result, which refer to the support.
  virtual void Compute(ZEOQDPolyLayDownContext& context) = 0;
  virtual void FillJournal(ZEOKVXJournalList& journal, const ZEOQDPolyLayDownContext& context,
                           bool isForCellTracker) const = 0;
};

// Has to be computed after the edges.
class ZEOQDPolyLayDownVertex : public ZEOQDPolyLayDownCell {
 public:
  explicit ZEOQDPolyLayDownVertex(ZEOVertex& source) : _Source(source) {}

  ZEOVertex& GetSource() const { return _Source; }
  bool IsLone() const { return _NbEdges == 0; }
  bool IsLaid() const { return _Point.support != nullptr; }
  void SetPoint(const ZEOQDPolyLayDownContext::Point& point) { _Point = point; }
  void CountEdge() { ++_NbEdges; }
  // A laid piece of the edge ends here, at this point.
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

// Pieces, their ends, and the ranks of points are in the order of the edge's image, which runs along the wire.
class ZEOQDPolyLayDownEdge : public ZEOQDPolyLayDownCell {
 public:
  // `start` and `end` are the vertices of the source. With orientation 1, the image has the direction of the source,
  // with -1 the opposite one.
  ZEOQDPolyLayDownEdge(ZEOEdge& source, short orientation, ZEOQDPolyLayDownVertex& start, ZEOQDPolyLayDownVertex& end);

  struct Piece {
    ZEORef<ZEOIPolyCurve> onMesh;
    ZEOPolyCell* support;
    ZEOQDPolyLayDownContext::Point ends[2];
    ZEOEdge* result = nullptr;  // the source itself if the piece covers it completely
    int stops[2] = {0, 0};
  };
  // Pieces have to be added in their order along the edge.
  void AddPiece(const Piece& piece) { _Pieces.push_back(piece); }

  void Compute(ZEOQDPolyLayDownContext& context) override;
  void FillJournal(ZEOKVXJournalList& journal, const ZEOQDPolyLayDownContext& context,
                   bool isForCellTracker) const override;

  short GetOrientation() const { return _Orientation; }
  ZEOListPtrZEOCell GetResults() const;
  bool IsUnchanged() const;
  // Returns whether the edge was laid from end to end without a gap.
  bool IsCovered() const;

 private:
  // A position where pieces may end. The list begins with the two vertices of the edge, which are followed by the cuts
  // in their order.
  struct Stop {
    ZEOVertex* vertex;
    ZEOCrvParam param;
    int rank;               // of the point of the edge at or before the position
    ZEOMathPoint position;  // for a cut, the position on the support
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
                   std::vector<bool>& isStopToReport) const;

  ZEOEdge& _Source;
  const short _Orientation;
  const ZEOGeoPolyCurve* _Curve;
  bool _RunsLikeCurve;
  ZEOQDPolyLayDownVertex* const _Ends[2];
  std::vector<Piece> _Pieces;
  std::vector<Stop> _Stops;
};
