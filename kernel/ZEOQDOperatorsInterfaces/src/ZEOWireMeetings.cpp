/*
 * Computes the points where a wire meets another wire or a shell by narrowing down candidates and
 * then iterating on the exact geometry. Run splits the wire into pieces, and box trees pair these
 * with pieces or triangles of the other body. MeetWire and MeetShell turn the pairs into contacts,
 * and also note stretches or touches that can only be judged once all pairs are done. Contacts on
 * stretches are then dropped, the rest are sorted along the wire, and Merge joins close ones into
 * meetings. Merge relies on that sorting for the order of its result.
 */
#include "ZEOWireMeetings.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <unordered_map>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOExactRegion.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyUtilities/ZEOTessBodyBVHTreeBuilder.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"
#include "ZEOWirePieces.h"

namespace {

using Segment = std::pair<ZEOMathPoint, ZEOMathPoint>;

// A point where an edge of the wire meets a cell of the other body.
struct Contact {
  int rank;  // position of the wire's piece; this and the parameter on it give the order along the wire
  double param;
  ZEOMathPoint point;
  ZEOEdge* edge;
  ZEOCell* other;
};

// An end of a piece that touches a face there without crossing it.
struct Touch {
  Contact contact;
  int side;  // of the face, on which the piece lies: 1 or -1, 0 if it runs along the face
};

// Unit tangents are parallel if the sine of their angle is below this.
constexpr double Parallel = 1e-6;
// Bounds both iterations, which otherwise end when a step changes nothing or the directions are
// nearly parallel. If the limit is reached, the distance test after the loop still decides.
constexpr int MostSteps = 30;

// Serves a single run: the contacts, touches and stretches pile up in the members and are not
// cleared by Run.
class Finder {
 public:
  Finder(const ZEOBody& wire, const ZEOBody& other)
      : _wire(wire), _other(other), _resolution(wire.GetContainer()->GetTolerance().ResolutionForLengthTest()) {}

  bool Run(std::vector<ZEOWireMeeting>& meetings) {
    ZEOMathBox wireBox, otherBox;
    _wire.GetBoundingBox(wireBox);
    _other.GetBoundingBox(otherBox);
    // Each box limits the infinite lines of the other body. If one box is empty, the other serves
    // for both; if both are empty, an infinite line makes the pieces incomplete and Run returns
    // false.
    if (otherBox.IsEmpty()) otherBox = wireBox;
    const ZEOWirePieces pieces(_wire, otherBox);
    if (_other.GetDimension() == 1) {
      const ZEOWirePieces others(_other, wireBox.IsEmpty() ? otherBox : wireBox);
      if (!pieces.IsComplete() || !others.IsComplete()) return false;
      MeetWire(pieces, others);
    } else if (!pieces.IsComplete() || !MeetShell(pieces)) {
      return false;
    }
    // Has to wait until all pairs are done, since a later pair can add the stretch that covers an
    // earlier contact.
    DropContactsOnStretches();
    std::sort(_contacts.begin(), _contacts.end(), [](const Contact& a, const Contact& b) {
      return a.rank < b.rank || (a.rank == b.rank && a.param < b.param);
    });
    meetings = Merge();
    return true;
  }

 private:
  void MeetWire(const ZEOWirePieces& pieces, const ZEOWirePieces& others);
  bool RunAlong(const ZEOWirePiece& a, const ZEOWirePiece& b);
  void MeetPiece(const ZEOWirePiece& a, int rank, const ZEOWirePiece& b);

  bool MeetShell(const ZEOWirePieces& pieces);
  void MeetFace(const ZEOWirePiece& piece, int rank, const ZEOBVHTree::Element& triangle);
  void TouchFace(const ZEOWirePiece& piece, int rank, ZEOFace& face, const ZEOExactRegion& region);
  void MeetWhereSidesChange();

  void DropContactsOnStretches();
  std::vector<ZEOWireMeeting> Merge() const;
  void AppendCells(const ZEOBody& body, ZEOCell& cell, const ZEOMathPoint& point, ZEOListPtrZEOCell& cells) const;

  const ZEOBody& _wire;
  const ZEOBody& _other;
  const double _resolution;
  std::vector<Contact> _contacts;
  std::vector<Touch> _touches;
  std::vector<Segment> _stretches;
  std::unordered_map<const void*, std::unique_ptr<ZEOExactRegion>> _regions;  // by face
};

void Finder::MeetWire(const ZEOWirePieces& pieces, const ZEOWirePieces& others) {
  // Chords stray from their curves by up to the sag on either side. With a resolution of 0.001 and
  // a sag of 0.01 for each wire, chords up to 0.021 apart can belong to curves that meet.
  const double reach = _resolution + pieces.GetSag() + others.GetSag();
  const ZEOBoxTree &boxes = pieces.GetBoxes(), &otherBoxes = others.GetBoxes();
  boxes.ForEachPair(
      otherBoxes,
      [&](const ZEOBoxTree::Node& a, const ZEOBoxTree::Node& b) {
        return boxes.GetSquareBound(a, otherBoxes, b) <= reach * reach;
      },
      [&](int k, int m) {
        const ZEOWirePiece &a = pieces.GetPiece(k), &b = others.GetPiece(m);
        // Pieces that overlap have no single closest point, so the iteration runs only for the
        // others.
        if (!RunAlong(a, b)) MeetPiece(a, pieces.GetRank(k), b);
      });
}

// Returns whether the pieces run along each other. They do if they have two common points that are apart.
bool Finder::RunAlong(const ZEOWirePiece& a, const ZEOWirePiece& b) {
  // Both pieces add at most their two ends, so four places suffice.
  ZEOMathPoint common[4];
  int count = 0;
  const auto addEnds = [&](const ZEOWirePiece& piece, const ZEOWirePiece& other) {
    for (const ZEOMathPoint& end : {piece.from, piece.to}) {
      if (other.PointAt(other.FootOf(end)).DistanceTo(end) <= _resolution) common[count++] = end;
    }
  };
  addEnds(a, b);
  addEnds(b, a);
  for (int k = 1; k < count; ++k) {
    // Pieces joined end to end find the joint twice, once from each piece. The two points are
    // close together and must not count as a stretch.
    if (common[0].DistanceTo(common[k]) <= 3 * _resolution) continue;
    _stretches.emplace_back(common[0], common[k]);
    return true;
  }
  return false;
}

// Moves to the points where the tangents are closest to each other, until these stay the same.
void Finder::MeetPiece(const ZEOWirePiece& a, int rank, const ZEOWirePiece& b) {
  ZEOMathPoint onA, onB;
  // The nearest points of the chords are only a first guess, which FootOf carries over to the
  // curves.
  ZEOPolyMathGeoDistanceUtil::SqDistanceMin_SegmentSegment(a.from, a.to, b.from, b.to, 0, &onA, &onB);
  double s = a.FootOf(onA), t = b.FootOf(onB);
  for (int step = 0; step < MostSteps; ++step) {
    const ZEOMathVector gap = b.PointAt(t) - a.PointAt(s), u = a.DerivativeAt(s), v = b.DerivativeAt(t);
    const double uu = u * u, vv = v * v, uv = u * v, determinant = uu * vv - uv * uv;
    // The determinant is the product of the squared speeds and the squared sine of the angle,
    // hence the squared limit. Leaving here also avoids the division below, and the current points
    // still go through the distance test.
    if (determinant <= Parallel * Parallel * uu * vv) break;
    // Goes to the point of a's tangent that is nearest to b's tangent. With u = (1, 0), v = (0, 1)
    // and a gap of (3, 2), the determinant is 1 and s grows by 3. Clamping keeps the point on this
    // piece.
    const double nextS = std::clamp(s + ((gap * u) * vv - (gap * v) * uv) / determinant, a.fromParam, a.toParam);
    const double nextT = b.FootOf(a.PointAt(nextS));
    const bool isThere = a.PointAt(nextS) == a.PointAt(s) && nextT == t;
    s = nextS;
    t = nextT;
    if (isThere) break;
  }
  // The reach in MeetWire only selects candidates; this test on the curves themselves decides.
  if (a.PointAt(s).DistanceTo(b.PointAt(t)) > _resolution) return;
  _contacts.push_back({rank, s, a.PointAt(s), a.edge, b.edge});
}

bool Finder::MeetShell(const ZEOWirePieces& pieces) {
  const ZEOListPtrZEOCell faces = _other.GetCells(2);
  // A single face without an exact surface makes the whole search fail, before any contact is
  // collected.
  for (const ZEOCell* face : faces) {
    if (!ZEOKVXCast<ZEOSurface>(face->GetGeometry())) return false;
  }
  const ZEORef<ZEOKVXTessBody> tessellation(ZEOKVXCreateTessBody(faces, ZEOKVXTessellateParam(pieces.GetSag())));
  ZEORef<ZEOBVHTree> tree;
  if (!tessellation || ZEOTessBodyBVHTreeBuilder(1, 4).Run(tessellation.Get(), 0, tree.Out(), 1, &faces) < 0) {
    return false;
  }
  // The sag counts twice, because the wire and the faces are both tessellated with it.
  const double reach = _resolution + 2 * pieces.GetSag();
  const ZEOBoxTree &boxes = pieces.GetBoxes(), &otherBoxes = tree->GetBoxes();
  boxes.ForEachPair(
      otherBoxes,
      [&](const ZEOBoxTree::Node& a, const ZEOBoxTree::Node& b) {
        return boxes.GetSquareBound(a, otherBoxes, b) <= reach * reach;
      },
      [&](int k, int place) {
        const ZEOWirePiece& piece = pieces.GetPiece(k);
        const ZEOBVHTree::Element& triangle = tree->GetElement(place);
        // The boxes are coarser than what they hold, so this distance spares many pairs the
        // iteration in MeetFace.
        const double squareDistance = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_SegmentTriangle(
            piece.from, piece.to, triangle.p[0], triangle.p[1], triangle.p[2], 0, 0);
        if (squareDistance <= reach * reach) MeetFace(piece, pieces.GetRank(k), triangle);
      });
  // Compares touches of different pieces, so it can't run before the last pair is done.
  MeetWhereSidesChange();
  return true;
}

// Moves to the point where the tangent crosses the tangent plane at the nearest point of the surface, until it stays
// the same.
void Finder::MeetFace(const ZEOWirePiece& piece, int rank, const ZEOBVHTree::Element& triangle) {
  auto* face = ZEOKVXCast<ZEOFace>(static_cast<ZEOCell*>(triangle.cell));
  // Built once for each face and kept, as many triangles and pieces lead to the same one.
  std::unique_ptr<ZEOExactRegion>& region = _regions[face];
  if (!region) region = std::make_unique<ZEOExactRegion>(*face);

  const ZEOMathVector chord = piece.to - piece.from;
  const ZEOMathVector normal = (triangle.p[1] - triangle.p[0]) ^ (triangle.p[2] - triangle.p[0]);
  const double along = chord * normal;
  // Starts where the chord crosses the plane of the triangle. From height 3 to height -1 the ratio
  // is -3 / -4 = 0.75; the length of the normal cancels out. A chord parallel to the plane starts
  // in its middle, which avoids a division by zero.
  const double ratio = along == 0 ? 0.5 : std::clamp((triangle.p[0] - piece.from) * normal / along, 0.0, 1.0);
  double param = piece.FootOf(piece.from + ratio * chord);
  ZEOMathPoint point, foot;
  for (int step = 0; step < MostSteps; ++step) {
    point = piece.PointAt(param);
    const ZEOMathVector tangent = piece.DerivativeAt(param);
    const ZEOMathDirection surfaceNormal = region->FindSurfacePoint(point, foot);
    const double speed = tangent * surfaceNormal;
    // Near a tangential position the step below would explode, so the ends of the piece are
    // examined instead.
    if (std::abs(speed) <= Parallel * tangent.Norm()) return TouchFace(piece, rank, *face, *region);
    // Divides the distance left along the normal by the speed towards the surface: 0.2 at a speed
    // of 0.5 moves the parameter by 0.4. A crossing beyond the piece is clamped to its end, where
    // the distance test rejects it unless it is within the resolution.
    const double next = std::clamp(param + (foot - point) * surfaceNormal / speed, piece.fromParam, piece.toParam);
    if (next == param) break;
    param = next;
  }
  // The foot lies on the surface, which may extend beyond the face, so the region has to be asked
  // as well.
  if (point.DistanceTo(foot) > _resolution || !region->IsNear(foot, _resolution)) return;
  // Several triangles of one face can lead to the same point; Merge joins these contacts.
  _contacts.push_back({rank, param, point, piece.edge, face});
}

// Records touches rather than contacts, since one piece alone can't tell whether the wire changes
// sides there.
void Finder::TouchFace(const ZEOWirePiece& piece, int rank, ZEOFace& face, const ZEOExactRegion& region) {
  ZEOMathPoint foot;
  const auto getSide = [&](const ZEOMathPoint& point) {
    const ZEOMathDirection normal = region.FindSurfacePoint(point, foot);
    return point.DistanceTo(foot) <= _resolution ? 0 : (point - foot) * normal > 0 ? 1 : -1;
  };
  // The middle of the piece stands for its side, as the ends may lie on the surface.
  const int side = getSide(piece.PointAt((piece.fromParam + piece.toParam) / 2));
  for (const double param : {piece.fromParam, piece.toParam}) {
    const ZEOMathPoint point = piece.PointAt(param);
    // The order matters: getSide also sets the foot that IsNear then tests.
    if (getSide(point) != 0 || !region.IsNear(foot, _resolution)) continue;
    _touches.push_back({{rank, param, point, piece.edge, &face}, side});
  }
}

// If the wire leaves a face smoothly, or continues behind it, no piece crosses the face.
void Finder::MeetWhereSidesChange() {
  for (const auto& [touch, side] : _touches) {
    // Looks for another touch of the same face at the same point but on a different side. Sides 1
    // and -1 add both touches, which Merge joins; 1 and 0 add only the first; 1 and 1 add none, as
    // the wire just grazes the face.
    if (side != 0 && std::ranges::any_of(_touches, [&](const Touch& other) {
          return other.side != side && other.contact.other == touch.other &&
                 other.contact.point.DistanceTo(touch.point) <= _resolution;
        })) {
      _contacts.push_back(touch);
    }
  }
}

void Finder::DropContactsOnStretches() {
  if (_stretches.empty()) return;
  std::vector<ZEOMathBox> boxes;
  for (const auto& [from, to] : _stretches) boxes.emplace_back(from, to);
  ZEOBoxTree tree;
  // The tree arranges the boxes in its own order, so this maps a place in it back to the index of
  // the stretch.
  const std::vector<int> ranks = tree.Build(boxes);
  // An arc deviates by the sag from the line between the ends of its stretch.
  const double tolerance = 12 * _resolution;
  std::erase_if(_contacts, [&](const Contact& contact) {
    bool isOnStretch = false;
    // Turns false for all boxes once a stretch is found, which cuts the rest of the search short.
    tree.ForEach([&](const ZEOMathBox& box) { return !isOnStretch && box.IsContaining(contact.point, tolerance); },
                 [&](int place) {
                   const auto& [from, to] = _stretches[ranks[place]];
                   const double distance =
                       ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(contact.point, from, to, 0);
                   if (distance <= tolerance * tolerance) isOnStretch = true;
                 });
    return isOnStretch;
  });
}

std::vector<ZEOWireMeeting> Finder::Merge() const {
  const int count = static_cast<int>(_contacts.size());
  std::vector<ZEOMathBox> boxes;
  for (const Contact& contact : _contacts) boxes.emplace_back(contact.point, contact.point);
  ZEOBoxTree tree;
  const std::vector<int> numbers = tree.Build(boxes);
  ZEODisjointSets places(count);  // each is identified by its first contact
  // Closeness carries over from contact to contact: at 0, 0.8 and 1.6 with a resolution of 1, all
  // three become one meeting, at the point of the first.
  tree.ForEachOwnPair([this](const ZEOMathBox& a, const ZEOMathBox& b) { return a.IsIntersecting(b, _resolution); },
                      [&](int k, int m) {
                        const int a = numbers[k], b = numbers[m];
                        if (_contacts[a].point.DistanceTo(_contacts[b].point) <= _resolution) places.Join(a, b);
                      });
  std::vector<ZEOWireMeeting> meetings;
  std::vector<int> meetingOf(count);
  std::vector<ZEOListPtrZEOCell> others;
  for (int k = 0; k < count; ++k) {
    const Contact& contact = _contacts[k];
    const int leader = places.Find(k);
    // The leader is the first contact of its set, so its meeting exists before the others look it
    // up, and the meetings come out in the order of the wire.
    if (leader == k) {
      meetingOf[k] = static_cast<int>(meetings.size());
      meetings.push_back({contact.point, {}});
      others.emplace_back();
    }
    const int meeting = meetingOf[leader];
    AppendCells(_wire, *contact.edge, contact.point, meetings[meeting].cells);
    // Kept apart until the end, because a later contact of the same meeting may still add cells of
    // the wire, which have to come first.
    AppendCells(_other, *contact.other, contact.point, others[meeting]);
  }
  for (std::size_t k = 0; k < meetings.size(); ++k) {
    for (ZEOCell* cell : others[k]) meetings[k].cells.AppendOnce(cell);
  }
  return meetings;
}

void Finder::AppendCells(const ZEOBody& body, ZEOCell& cell, const ZEOMathPoint& point,
                         ZEOListPtrZEOCell& cells) const {
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
    for (ZEOVertex* vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      ZEOMathPoint end;
      // Passes over an end without a vertex or a readable position, as well as one too far from
      // the point.
      if (!vertex || vertex->GetPoint(end) < 0 || end.DistanceTo(point) > _resolution) continue;
      ZEOListPtrZEOCell around;
      // A vertex with one edge in the body is a free end and stands for itself. With two or more,
      // those edges are listed instead, including ones that had no contact of their own.
      if (vertex->GetBoundedCells(body, around, 1) == 1) {
        cells.AppendOnce(vertex);
      } else {
        for (ZEOCell* neighbour : around) cells.AppendOnce(neighbour);
      }
      return;
    }
  }
  cells.AppendOnce(&cell);
}

}  // namespace

bool ZEOFindWireMeetings(const ZEOBody& wire, const ZEOBody& other, std::vector<ZEOWireMeeting>& meetings) {
  return Finder(wire, other).Run(meetings);
}
