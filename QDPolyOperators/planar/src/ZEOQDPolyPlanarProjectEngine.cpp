/*
 * Projects points onto a plane, along its normal, along a fixed direction or away from a
 * viewpoint, and turns the lone vertices of a body into vertices on that plane. The run first
 * projects all points, then groups those whose images lie close together, drops points that are
 * too far from the plane, and creates one vertex in the middle of each remaining group. Points are
 * known by their index in a shared list throughout, which the groups and the trace output refer
 * to.
 */
#include "ZEOQDPolyPlanarProjectEngine.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "framework/ZEOQDPolyDump.h"

// Without a viewpoint or direction the base class does the projection. Otherwise the line through
// the point is cut with the plane, which fails if there is no single intersection, as for a
// direction parallel to the plane.
bool ZEOQDPolyPlanarProjectEngine::ProjectPoint2D(const ZEOMathPoint& point, ZEOMathPoint2D& image,
                                                  double* depth) const {
  if (!_Options.viewPoint && !_Options.direction) {
    return ZEOQDPolyPlanarBasicEngine::ProjectPoint2D(point, image, depth);
  }
  const ZEOMathDirection direction = GetProjectionDirection(point);
  double t, u, v;
  if (_Plane.Intersect(ZEOMathLine(point, direction), t, u, v, _Tolerance.EpsgForRelativeTest()) != 1) return false;
  if (_Options.viewPoint) {
    // The sum is the distance from the viewpoint to the image, along the line of sight. For a
    // point 5 away, t = -2 puts the image 3 in front of the viewer, while t = -6 gives -1, behind
    // the viewer, and fails.
    const double fromViewer = point.DistanceTo(*_Options.viewPoint);
    if (fromViewer == 0 || fromViewer + t <= 0) return false;
  }
  image.SetCoord(u, v);
  // Positive if the plane is reached against the projection direction: with a viewpoint, if the
  // point lies beyond the plane as seen from there.
  if (depth) *depth = -t;
  return true;
}

// A viewpoint takes precedence over a direction, and the direction over the normal. Only with a
// viewpoint does the result depend on the point.
ZEOMathDirection ZEOQDPolyPlanarProjectEngine::GetProjectionDirection(const ZEOMathPoint& point) const {
  if (_Options.viewPoint) return ZEOMathDirection(point - *_Options.viewPoint);
  return _Options.direction ? *_Options.direction : _Plane.GetNormal();
}

ZEOVertex* ZEOQDPolyPlanarProjectEngine::CreateResultVertex(const ZEOMathPoint2D& place) const {
  ZEOMathPoint position;
  _Plane.EvalPoint(place.GetX(), place.GetY(), position);
  ZEOVertex* vertex = _ToolKit.BuildPolyVertexInSpace(position);
  if (_Options.liesOnReferenceFace && _ReferenceFace) {
    // The plane coordinates serve unchanged as parameters of the face's geometry, so both must
    // have the same origin and axes. If no point can be created there, the vertex remains a plain
    // one in space.
    const ZEOSurParam param(place.GetX(), place.GetY(), _ReferenceFace->GetGeometry());
    if (ZEOGeometry* point = _PolyFactory.CreatePointOnSurface(param)) vertex->SetLyingOn(*_ReferenceFace, point);
  }
  return vertex;
}

// Takes the sources by value because it may append the reference face. The caller must have
// checked that there is a journal.
void ZEOQDPolyPlanarProjectEngine::Report(ZEOListPtrZEOGeometry sources, ZEOGeometry& image, int type,
                                          ZEOKVXJournalInfo* info) const {
  if (_Options.journalType == ZEOKVXJournal::Creation && _ReferenceFace) sources.Append(_ReferenceFace);
  _Journal->Report(type, sources, {&image}, info);
}

// ---------------------------------------------------------------------------------------------------------------------
// Lone vertices

namespace {

constexpr const char* TraceName = "ZEOQDPolyPlanarProjectPointsEngine::ProjectVertices";

}  // namespace

HRESULT ZEOQDPolyPlanarProjectPointsEngine::Run() {
  if (ReadPoints() < 0) return E_FAIL;
  SetResult(_PolyFactory.CreateBody());
  int number = 0;
  for (const Class& members : FindClasses()) AddImage(members, ++number);
  // If every point was too far away, the run still succeeds, but with a null result instead of an
  // empty body.
  if (_ResultDomains.Size() == 0) SetResult(nullptr);
  return S_OK;
}

// Takes only domains that consist of a single vertex and skips others. It fails if there are none,
// or as soon as one point has no image.
HRESULT ZEOQDPolyPlanarProjectPointsEngine::ReadPoints() {
  for (const ZEODomain* domain : GetInputBody().GetDomains()) {
    ZEOVertex* vertex = domain->GetNbCells() == 1 ? ZEOKVXCast<ZEOVertex>(domain->GetCell(1)) : nullptr;
    if (!vertex) continue;
    Point& point = _Points.emplace_back();
    point.source = vertex;
    ZEOMathPoint position;
    vertex->GetPoint(position);
    if (!ProjectPoint2D(position, point.image, &point.depth)) return E_FAIL;
  }
  return _Points.empty() ? E_FAIL : S_OK;
}

// Groups points that are connected by chains of close points. Classes of several points come first, sorted by their
// first pair (i, j), followed by single points.
std::vector<ZEOQDPolyPlanarProjectPointsEngine::Class> ZEOQDPolyPlanarProjectPointsEngine::FindClasses() {
  // Even without a merge tolerance, images that coincide within the length resolution are merged.
  const double tolerance = std::max(_Options.mergeTolerance.value_or(0), _Tolerance.ResolutionForLengthTest());
  std::vector<int> byU(_Points.size());
  std::iota(byU.begin(), byU.end(), 0);
  std::ranges::sort(byU, {}, [&](int i) { return _Points[i].image.GetX(); });
  std::vector<std::pair<int, int>> pairs;
  for (std::size_t first = 0; first < byU.size(); ++first) {
    const ZEOMathPoint2D& image = _Points[byU[first]].image;
    for (std::size_t next = first + 1; next < byU.size(); ++next) {
      const ZEOMathPoint2D& other = _Points[byU[next]].image;
      // The points are sorted by u, so all later ones are too far away as well.
      if (other.GetX() > image.GetX() + tolerance) break;
      // The smaller index comes first, so that sorting the pairs makes the classes follow the
      // input order and not the order along u.
      if (image.SquareDistanceTo(other) <= tolerance * tolerance) pairs.push_back(std::minmax(byU[first], byU[next]));
    }
  }
  std::ranges::sort(pairs);
  // Counts close pairs, not points: three points that are all close to each other give 3.
  _Events.nbMergedVertices = static_cast<int>(pairs.size());

  std::vector<Class> classes;
  std::vector<int> classOf(_Points.size(), -1);
  // Closeness is passed on along chains. With tolerance 1 and images at u = 0, 0.8 and 1.6, the
  // pairs (0, 1) and (1, 2) give the class {0, 1, 2}, although its ends are 1.6 apart.
  for (const auto& [i, j] : pairs) {
    if (classOf[i] < 0 && classOf[j] < 0) {
      classOf[i] = static_cast<int>(classes.size());
      classes.push_back({i});
    }
    // From here on `grown` has a class; `joining` is a new point or brings its whole class along.
    const auto [grown, joining] = classOf[i] < 0 ? std::pair(j, i) : std::pair(i, j);
    if (classOf[joining] == classOf[grown]) continue;
    const Class added = classOf[joining] < 0 ? Class{joining} : std::move(classes[classOf[joining]]);
    // The emptied class keeps its place, since classOf holds indices into the list. Pairs (0, 3),
    // (1, 2), (2, 3) first give {0, 3} and {1, 2}, then an empty class and {1, 2, 0, 3}.
    if (classOf[joining] >= 0) classes[classOf[joining]].clear();
    for (const int point : added) {
      classes[classOf[grown]].push_back(point);
      classOf[point] = classOf[grown];
    }
  }
  // This shifts the classes, so from here only the sign of classOf can be used.
  std::erase_if(classes, [](const Class& members) { return members.empty(); });
  for (int i = 0; i < std::ssize(_Points); ++i) {
    if (classOf[i] < 0) classes.push_back({i});
  }
  return classes;
}

// Returns the points within the limit. A point exactly at the limit only counts if it is alone in its class.
ZEOQDPolyPlanarProjectPointsEngine::Class ZEOQDPolyPlanarProjectPointsEngine::KeepNearPoints(const Class& members,
                                                                                             int number) const {
  const double limit = _Options.maxDistance + _Tolerance.ResolutionForLengthTest();
  // The depth is signed by the side of the plane, but the limit holds for both sides.
  const auto getLength = [this](int member) { return std::abs(_Points[member].depth); };
  if (members.size() == 1) return _Options.hasMaxDistance && getLength(members[0]) > limit ? Class() : members;

  const char* const mode = ZEOQDPolyTrueFalse(_Options.hasMaxDistance);
  QDPOLYTRA("%s : FilterClass init %s\n", TraceName, mode);
  Class kept;
  int place = 0;
  for (const int member : members) {
    const double length = getLength(member);
    QDPOLYTRA("%s : nuelt %d VtxID %d : FilterVtx init %s\n", TraceName, ++place, member + 1, mode);
    if (_Options.hasMaxDistance && length >= limit) {
      QDPOLYTRA("%s : curDistance %f,     filtering this       vtx\n", TraceName, length);
      QDPOLYTRA("%s : Vtx %d     filtered : NbEltsNotFiltered %d\n", TraceName, member + 1, int(kept.size()));
      continue;
    }
    kept.push_back(member);
    if (_Options.hasMaxDistance) {
      QDPOLYTRA("%s : curDistance %f, not filtering this class/vtx\n", TraceName, length);
    }
    QDPOLYTRA("%s : Vtx %d not filtered : NbEltsNotFiltered %d\n", TraceName, member + 1, int(kept.size()));
  }
  if (kept.empty()) QDPOLYTRA("%s : class filtered %d\n", TraceName, number);
  return kept;
}

// Creates the image in the middle of the images of all points that are near enough.
void ZEOQDPolyPlanarProjectPointsEngine::AddImage(const Class& members, int number) {
  // Points beyond the limit affect neither the position, the distance nor the journal sources of
  // the vertex.
  const Class kept = KeepNearPoints(members, number);
  if (kept.empty()) return;
  ZEOListPtrZEOGeometry sources;
  ZEOMathPoint2D sum;
  double distance = 0;
  for (const int member : kept) {
    const Point& point = _Points[member];
    sources.Append(point.source);
    sum = sum + point.image;
    // Keeps the depth of the farthest point with its sign: 2 and -3 give -3.
    if (std::abs(point.depth) > std::abs(distance)) distance = point.depth;
  }

  ZEOVertex* vertex = CreateResultVertex(1.0 / sources.Size() * sum);
  ZEOVertexInVolume* domain = _PolyFactory.CreateVertexInVolume(*vertex);
  _Result->AddDomain(*domain);
  _ResultDomains.Append(domain);
  // Appended together with the domain, so that the distances run parallel to the result domains.
  if (_Options.computesDistances) _Distances.Append(distance);
  // The journal type depends on the size of the whole class, including points dropped for their
  // distance.
  if (_Journal) Report(sources, *vertex, GetJournalType(static_cast<int>(members.size())));
  for (const int member : members.size() > 1 ? kept : Class()) {
    QDPOLYTRA("%s : VtxID %d => ResultVtx(T%d)\n", TraceName, member + 1, vertex->GetTag());
  }
}
