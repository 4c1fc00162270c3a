#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyPoint.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOEdge;
class ZEOGeoPolyFactory;
class ZEOKVXJournalList;
class ZEOPolyCell;
class ZEOQDPolyAdvancedToolKit;
class ZEOSoftwareConfiguration;

// The cells of a wire body on their way down to a polyhedral support.

// What one lay-down knows for all cells, and the links that it sets.
struct ZEOQDPolyLayDownContext {
  ZEOGeoPolyFactory& factory;
  ZEOSoftwareConfiguration* configuration;
  const ZEOQDPolyAdvancedToolKit& toolKit;
  ZEOBody& support;
  ZEOMapOfPtrToPtr supportOf;  // image of a support cell → the cell
  double tolerance;
  // How the journal tells where laid cells come from: as modifications of the wire's cells, or as creations, also from
  // the support's cells.
  bool reportsModifications, reportsSupports;
  bool isCopy;  // The wire is a copy of the caller's.

  // A place on the mesh of a support cell's image, and between which points of the wire's edge it is.
  struct Point {
    ZEORef<ZEOIPolyPoint> onMesh;
    ZEOPolyCell* support = nullptr;
    int rank = 0;
    double share = 0;
  };
  void LayVertex(ZEOVertex& vertex, const Point& point) const;
  // The curve runs against the edge's own when `isReversed`.
  HRESULT LayEdge(ZEOEdge& edge, ZEOIPolyCurve& onMesh, ZEOPolyCell& support, bool isReversed) const;
};

class ZEOQDPolyLayDownVertex {
 public:
  explicit ZEOQDPolyLayDownVertex(ZEOVertex& source) : _Source(source) {}

  void SetPoint(const ZEOQDPolyLayDownContext::Point& point) { _Point = point; }
  void CountEdge() { ++_NbEdges; }
  // A laid piece of the edge ends here.
  void CountPiece(ZEOEdge& edge);

  void Compute(const ZEOQDPolyLayDownContext& context);
  void FillJournal(ZEOKVXJournalList& journal, bool isForCellTracker) const;

 private:
  ZEOVertex& _Source;
  ZEOQDPolyLayDownContext::Point _Point;
  int _NbEdges = 0;
  int _NbPieces = 0;
  ZEOEdge* _FirstLaidEdge = nullptr;
};

class ZEOQDPolyLayDownEdge {
 public:
  // The ends are those of the source. Orientation 1: pieces run as the source does, -1: against it.
  ZEOQDPolyLayDownEdge(ZEOEdge& source, short orientation, ZEOQDPolyLayDownVertex& start, ZEOQDPolyLayDownVertex& end);

  // In order along the edge.
  struct Piece {
    ZEORef<ZEOIPolyCurve> onMesh;
    ZEOPolyCell* support;
    ZEOQDPolyLayDownContext::Point ends[2];
    ZEOEdge* result = nullptr;  // the source when the piece is all of it
    int cuts[2] = {-1, -1};
  };
  void AddPiece(const Piece& piece) { _Pieces.push_back(piece); }

  void Compute(const ZEOQDPolyLayDownContext& context);
  void FillJournal(ZEOKVXJournalList& journal, const ZEOQDPolyLayDownContext& context, bool isForCellTracker) const;

  short GetOrientation() const { return _Orientation; }
  ZEOListPtrZEOCell GetResults() const;
  bool IsUnchanged() const;
  // Laid from end to end without gap.
  bool IsCovered() const;

 private:
  // Where pieces end inside the edge.
  struct Cut {
    ZEOVertex* vertex;
    ZEOCrvParam param;
    int nbPieces;
  };
  // The end of a piece: a vertex of the source, 0 its start and 1 its end, or a cut.
  struct End {
    ZEOVertex* vertex = nullptr;
    ZEOCrvParam param;
    int ofSource = -1, cut = -1;
  };
  void LayPiece(const ZEOQDPolyLayDownContext& context, Piece& piece);
  End FindEnd(const ZEOQDPolyLayDownContext& context, const ZEOQDPolyLayDownContext::Point& point, int side);
  bool FindParam(const ZEOQDPolyLayDownContext::Point& point, ZEOCrvParam& param) const;
  void ReachEnd(int side);
  void ReportPiece(ZEOKVXJournalList& journal, const ZEOQDPolyLayDownContext& context, const Piece& piece,
                   std::vector<bool>& isCutToTell) const;

  ZEOEdge& _Source;
  const short _Orientation;
  ZEOQDPolyLayDownVertex* const _Ends[2];
  bool _IsReached[2] = {false, false};
  std::vector<Piece> _Pieces;
  std::vector<Cut> _Cuts;
};
