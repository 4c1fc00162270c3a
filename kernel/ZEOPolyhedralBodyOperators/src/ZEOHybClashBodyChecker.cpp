/*
 * Finds the pairs of faces of one body whose meshes cross or touch. Run picks the faces,
 * FaceJoiner turns their meshes into one set of elements, and the search yields meetings of
 * triangles. SurfaceWay then drops contacts across which the surface itself leads. What remains is
 * reduced to pairs of faces, filtered by group and kept for GetClash, so groups must be added
 * before Run.
 */
#include "ZEOPolyhedralBodyOperators/ZEOHybClashBodyChecker.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurfaceVertexLine.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "arrangement/Meetings.h"

namespace {

// Joins the meshes of faces along the edges that they share.
class FaceJoiner {
 public:
  // The faces are only referenced, so the vector must outlive the joiner.
  explicit FaceJoiner(const std::vector<ZEOFace*>& faces) : _faces(faces), _builder(GetMeshes(faces), {}, {}) {}

  Checks::Elements Build() {
    for (std::size_t i = 0; i < _faces.size(); ++i)
      for (int k = 1; k <= _faces[i]->GetNbDomains(); ++k)
        if (const ZEOLoop* loop = ZEOKVXCast<ZEOLoop>(_faces[i]->GetDomain(k))) AddLoop(static_cast<int>(i), *loop);
    return _builder.Build();
  }

 private:
  static std::vector<const ZEOIPolyMesh*> GetMeshes(const std::vector<ZEOFace*>& faces) {
    std::vector<const ZEOIPolyMesh*> meshes;
    for (const ZEOFace* face : faces) meshes.push_back(face->GetPolySurface()->GetMesh());
    return meshes;
  }

  int GetNumber(const ZEOCell* cell) {
    // The size is taken before the insertion: the first cell gets 0, the next new one 1, and a
    // known cell keeps its number. So two faces with a common edge add to the same entry.
    return _numbers.try_emplace(cell, static_cast<int>(_numbers.size())).first->second;
  }

  void AddLoop(int face, const ZEOLoop& loop) {
    for (int i = 1; i <= loop.GetNbEdges(); ++i) {
      short side = 1, onCurve = 1;
      const ZEOEdge* edge = loop.GetEdge(i, &side);
      const auto* curve = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(edge->GetCurveOnFace(*_faces[face], side, &onCurve));
      if (!curve) continue;
      const ZEOIPolySurfaceVertexLine* line = curve->GetVertexLine();
      const bool isReversed = onCurve == -1;
      _builder.AddToEdge(GetNumber(edge), {face, line, isReversed});
      const int first = line->GetVertexId(1), last = line->GetVertexId(line->GetNbVertices());
      const auto addVertex = [&](const ZEOVertex* vertex, int meshVertex) {
        _builder.AddToVertex(GetNumber(vertex), _builder.GetFaceVertex(face, meshVertex));
      };
      // The line follows the curve, not the edge. If it runs from mesh vertex 7 to 12 and the
      // curve is reversed, the edge starts at 12 and ends at 7.
      addVertex(edge->GetStartVertex(), isReversed ? last : first);
      addVertex(edge->GetEndVertex(), isReversed ? first : last);
    }
  }

  const std::vector<ZEOFace*>& _faces;
  Checks::ElementBuilder _builder;
  std::unordered_map<const ZEOCell*, int> _numbers;  // by edge and vertex
};

// Finds out whether two triangles touch only because the surface continues from one to the other. That happens beside
// details of a surface that are no wider than the resolution.
class SurfaceWay {
 public:
  SurfaceWay(const Checks::Elements& elements, double resolution)
      : _elements(elements), _bars(elements.vertex), _resolution(resolution) {}

  // Returns whether, wherever both triangles touch, the surface leads from one to the other right there.
  bool JoinsContact(int one, int two) const {
    const Corners a = GetCorners(one), b = GetCorners(two);
    ZEOMathPoint onA, onB;
    ZEOPolyMathGeoDistanceUtil::SqDistanceMin_TriangleTriangle(a.data(), b.data(), &onA, &onB);
    // The nearest points show just one place of contact. Each of the other calls tests places on
    // the sides of its first triangle only, so both orders are needed.
    return Leads(one, two, onA) && JoinsAlongSides(one, two, a, b) && JoinsAlongSides(two, one, b, a);
  }

 private:
  using Corners = std::array<ZEOMathPoint, 3>;

  Corners GetCorners(int triangle) const {
    const auto [a, b, c] = _elements.vertex[triangle];
    return {_elements.position[a], _elements.position[b], _elements.position[c]};
  }

  // A contact may end at such a detail on both sides, so the middle of each side is checked, too.
  bool JoinsAlongSides(int one, int two, const Corners& a, const Corners& b) const {
    for (int k = 0; k < 3; ++k) {
      for (const ZEOMathPoint& place : {a[k], a[k] + 0.5 * (a[(k + 1) % 3] - a[k])}) {
        double weights[3];
        const double square = ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(place, b.data(), weights);
        // A place farther away than the resolution doesn't touch the other triangle and needs no
        // way. A single touching place without one makes the contact count.
        if (square <= _resolution * _resolution && !Leads(one, two, place)) return false;
      }
    }
    return true;
  }

  bool Leads(int from, int to, const ZEOMathPoint& place) const {
    const double reach = 2 * _resolution;
    std::vector<int> passed{from};
    // This is queue and record at once: it grows while it is read, and a triangle enters only
    // once, so the search also ends on closed surfaces.
    for (std::size_t i = 0; i < passed.size(); ++i) {
      const Corners corners = GetCorners(passed[i]);
      for (int k = 0; k < 3; ++k) {
        // Only bars near the place are crossed, or a long way around the body would excuse any
        // contact. With a resolution of 0.001, bars up to 0.002 away count.
        if (ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointSegment(place, corners[k], corners[(k + 1) % 3], 0) >
            reach * reach)
          continue;
        // Side 2 of triangle 4 has the number 3 * 4 + 2 = 14.
        const int half = 3 * passed[i] + k;
        for (int other = _bars.GetAround(half); other != half; other = _bars.GetAround(other)) {
          const int next = ZEOPolyMeshBars::TriangleOf(other);
          if (next == to) return true;
          if (std::find(passed.begin(), passed.end(), next) == passed.end()) passed.push_back(next);
        }
      }
    }
    return false;
  }

  const Checks::Elements& _elements;
  const ZEOPolyMeshBars _bars;
  const double _resolution;
};

}  // namespace

ZEOHybClashBodyChecker* ZEOCreateHybClashBodyChecker(ZEOBody* body, ZEOSoftwareConfiguration*) {
  if (!body) return nullptr;
  const ZEOListPtrZEOCell faces = body->GetCells(2);
  return faces.Size() > 0 ? new ZEOHybClashBodyChecker(*body) : nullptr;
}

void ZEOHybClashBodyChecker::AddCellGroup(const ZEOListPtrZEOCell& cells, unsigned char inside) {
  _groups.push_back({{cells.begin(), cells.end()}, inside});
}

HRESULT ZEOHybClashBodyChecker::Run(unsigned char contacts, unsigned char& intersecting) {
  intersecting = 0;
  _clashes.clear();
  std::unordered_map<const ZEOCell*, int> groupOf;
  // A face in several groups belongs to the first, because try_emplace keeps an existing entry.
  for (std::size_t i = 0; i < _groups.size(); ++i)
    for (const ZEOCell* cell : _groups[i].cells) groupOf.try_emplace(cell, static_cast<int>(i));

  const ZEOListPtrZEOCell cells = _body.GetCells(2);
  std::vector<ZEOFace*> faces;
  for (ZEOCell* cell : cells) {
    if (!_groups.empty() && !groupOf.contains(cell)) continue;
    faces.push_back(static_cast<ZEOFace*>(cell));
    // FaceJoiner uses the surface of each face unchecked, so this has to come before it.
    if (!faces.back()->GetPolySurface()) return E_FAIL;
  }

  const Checks::Elements elements = FaceJoiner(faces).Build();
  const Checks::Search search = contacts ? Checks::Search::AlsoContacts : Checks::Search::Crossings;
  std::vector<Checks::Meeting> meetings;
  if (!Checks::FindMeetings(elements, _body.GetContainer()->GetTolerance(), search, meetings)) return E_FAIL;

  std::optional<SurfaceWay> way;
  std::vector<std::pair<int, int>> pairs;
  for (const Checks::Meeting& meeting : meetings) {
    if (meeting.kind == ZEOPolyMeeting::Contact) {
      // With 2, contacts are searched for, too, but dropped here.
      if (contacts == 2) continue;
      if (!way) way.emplace(elements, _body.GetContainer()->GetTolerance().GetResolution());
      if (way->JoinsContact(meeting.element[0], meeting.element[1])) continue;
    }
    pairs.emplace_back(elements.GetCell(meeting.element[0]), elements.GetCell(meeting.element[1]));
  }
  // Many triangles of the same two faces may meet; sorting brings equal pairs together, so that
  // each is kept once.
  std::sort(pairs.begin(), pairs.end());
  pairs.erase(std::unique(pairs.begin(), pairs.end()), pairs.end());
  for (const auto& [i, j] : pairs) {
    if (i == j && !_withSelfIntersections) continue;
    // With A and B in a group whose `inside` is 0, and C in another one, A with B is dropped, but
    // A with C is kept.
    if (!_groups.empty() && groupOf[faces[i]] == groupOf[faces[j]] && !_groups[groupOf[faces[i]]].inside) continue;
    _clashes.emplace_back(faces[i], faces[j]);
  }
  intersecting = !_clashes.empty();
  return S_OK;
}

HRESULT ZEOHybClashBodyChecker::GetClash(int i, ZEOFace*& first, ZEOFace*& second) const {
  first = second = nullptr;
  // Clashes count from 1. For other numbers, both faces stay null.
  if (i < 1 || i > GetNbClashes()) return E_FAIL;
  std::tie(first, second) = _clashes[i - 1];
  return S_OK;
}
