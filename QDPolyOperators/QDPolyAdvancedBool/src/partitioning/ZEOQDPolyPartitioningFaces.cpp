// Finds out where the faces come from that a partitioning has divided.

#include <algorithm>
#include <array>
#include <functional>
#include <memory>
#include <vector>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyDividingCells.h"
#include "ZEOQDPolyPartitioningTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"

namespace {

using DividingCell = ZEOQDPolyDividingCells::Cell;

// Returns the direction of a polyline where it is nearest to a point.
ZEOMathVector GetDirectionAt(const ZEOMathPoint& place, const ZEOListValZEOMathPoint& points) {
  double nearest = ZEOMathInfinite;
  ZEOMathVector direction;
  for (int i = 1; i < points.Size(); ++i) {
    const double distance = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(place, points[i], points[i + 1], 0);
    if (distance >= nearest) continue;
    nearest = distance;
    direction = points[i + 1] - points[i];
  }
  return direction;
}

// Returns the side of a dividing body on which a face lies that has an edge from this body. The edge runs around the
// face, which lies to its left. `ofFace` is the face's orientation in its shell.
int GetSide(ZEOQDPolyDividingCells& dividing, const DividingCell& origin, const ZEOFace& face, short ofFace,
            ZEOEdge& edge, short orientation) {
  const ZEOListValZEOMathPoint points = ZEOQDPolyGetPointsAlong({&edge}, {orientation});
  const int middle = points.Size() / 2;
  const ZEOMathVector way = points[middle + 1] - points[middle];
  const ZEOMathPoint place = points[middle] + 0.5 * way;
  if (origin.cell->GetDimension() == 1) {
    const ZEOMathVector wire = GetDirectionAt(place, ZEOQDPolyGetPointsAlong({origin.cell}, {origin.orientation}));
    return (way * wire > 0) == (ofFace != -1) ? 1 : -1;
  }
  ZEOMathDirection normal;
  ZEOTopMathEvalToolKit(ZEOTolerance(), nullptr).EvalNormalOnFace(face, edge, place, normal);
  return (normal ^ way) * dividing.GetNormal(origin, place) > 0 ? 1 : -1;
}

// The pieces of faces, and the larger parts from which they were divided, as one body after the other divides them.
// Parts are numbered from 0, pieces first.
class DividedFaces {
 public:
  explicit DividedFaces(std::size_t nbPieces) : _Parts(nbPieces) {}

  // Adds an edge between two pieces. `body` is the first body from which the edge comes, and the first piece lies on
  // this side of it.
  void AddCut(int body, int first, int second, int side) { _Cuts.push_back({body, {first, second}, side}); }

  // Joins the parts that the bodies have separated, from the last body to the first one.
  void Join() {
    std::ranges::stable_sort(_Cuts, std::ranges::greater(), &Cut::body);
    std::size_t nbParts = 0;  // number of parts before the cuts of this body are joined
    for (std::size_t k = 0; k < _Cuts.size(); ++k) {
      const auto& [body, pieces, side] = _Cuts[k];
      if (k == 0 || body != _Cuts[k - 1].body) nbParts = _Parts.size();
      const int first = GetPart(pieces[0], nbParts), second = GetPart(pieces[1], nbParts);
      if (first == second) continue;  // the body ends inside the face
      SetSide(first, body, side);
      SetSide(second, body, -side);
      JoinParts(first, second);
    }
  }

  // Calls `call` for each body that separated the piece from others, from the last body to the first one.
  template <class Call>
  void VisitBodies(int piece, Call call) const {
    for (int part = piece; part >= 0; part = _Parts[part].whole) {
      if (_Parts[part].body != 0) call(_Parts[part].body, _Parts[part].side);
    }
  }

 private:
  struct Cut {
    int body;
    std::array<int, 2> pieces;
    int side;
  };
  struct Part {
    int whole = -1;          // the part from which it comes
    int body = 0, side = 0;  // what separated it from the rest of `whole`; 0 for nothing
  };

  // Returns the largest of the first `nbParts` parts that contains the piece.
  int GetPart(int piece, std::size_t nbParts) const {
    int part = piece;
    while (_Parts[part].whole >= 0 && _Parts[part].whole < static_cast<int>(nbParts)) part = _Parts[part].whole;
    return part;
  }
  void SetSide(int part, int body, int side) {
    constexpr int Both = 2;
    _Parts[part].side = _Parts[part].body == body && _Parts[part].side != side ? Both : side;
    _Parts[part].body = body;
  }
  void JoinParts(int first, int second) {
    const int ofFirst = GetPart(first, _Parts.size()), ofSecond = GetPart(second, _Parts.size());
    if (ofFirst == first && ofSecond == second) {
      _Parts[first].whole = _Parts[second].whole = static_cast<int>(_Parts.size());
      _Parts.emplace_back();
    } else if (ofFirst == first) {
      _Parts[first].whole = ofSecond;
    } else if (ofFirst != ofSecond) {
      _Parts[ofSecond].whole = ofFirst;
    }
  }

  std::vector<Part> _Parts;
  std::vector<Cut> _Cuts;
};

ZEOListPtrZEOGeometry GetOrigins(const ZEOCell& cell, const ZEOKVXJournalList& journal) {
  return journal.GetFirsts(cell, ZEOKVXJournal::ItselfWithoutOrigin);
}

}  // namespace

void ZEOQDPolyPartitioningTopExt::ComputeResultFacesFiliation(const ZEOBody& result, const ZEOKVXJournalList& journal) {
  const std::unique_ptr<ZEOCellHashTable> sources(_Body.CreateCellTable(2));
  for (ZEOCell* face : result.GetCells(2)) {
    ZEOQDPolyPartitioningCellFiliation& filiation = AddFiliation(*face);
    for (ZEOGeometry* origin : GetOrigins(*face, journal)) {
      auto* source = ZEOKVXCast<ZEOCell>(origin);
      if (source && sources->Locate(source)) filiation.sourceCell = source;
    }
  }
  FindDividingBodiesOfFaces(result, journal);
}

void ZEOQDPolyPartitioningTopExt::FindDividingBodiesOfFaces(const ZEOBody& result, const ZEOKVXJournalList& journal) {
  const ZEOListPtrZEOBody bodies = GetAllDividingBodies();
  ZEOQDPolyDividingCells dividing(bodies);
  const auto findDividingCell = [&](const ZEOEdge& edge) {
    const DividingCell* found = nullptr;
    for (const ZEOGeometry* geometry : GetOrigins(edge, journal)) {
      const DividingCell* origin = dividing.Find(geometry);
      if (origin && (!found || origin->body < found->body)) found = origin;
    }
    return found;
  };
  DividedFaces divided(_Filiations.size());
  ZEOMapOfPtrToInt pieceAtEdge;
  for (int piece = 0; piece < std::ssize(_Filiations); ++piece) {
    const auto& face = static_cast<const ZEOFace&>(*_Filiations[piece].resultCell);
    short ofFace = 1;
    face.GetOrientationInBody(result, ofFace);
    for (const auto& [loop, location] : face.GetLocatedDomains()) {
      if (location == ZEOLocationInside) continue;
      for (const auto& [edge, orientation] : loop->GetOrientedCells<ZEOEdge>()) {
        if (pieceAtEdge.Insert(edge, piece) == S_OK) continue;
        const int other = pieceAtEdge.Get(edge);
        if (_Filiations[other].sourceCell != _Filiations[piece].sourceCell) continue;
        const DividingCell* origin = findDividingCell(*edge);
        if (!origin) continue;
        divided.AddCut(origin->body, piece, other, GetSide(dividing, *origin, face, ofFace, *edge, orientation));
      }
    }
  }

  divided.Join();
  for (int piece = 0; piece < std::ssize(_Filiations); ++piece) {
    ZEOQDPolyPartitioningCellFiliation& filiation = _Filiations[piece];
    divided.VisitBodies(piece, [&](int body, int side) {
      filiation.dividingBodies.Append(bodies[body]);
      filiation.sides.Append(side);
    });
    filiation.dividingBodies.Reverse();
    filiation.sides.Reverse();
  }
}
