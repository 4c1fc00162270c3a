/*
 * Checks whether the drawing of a sweep profile is free of overlaps, and works out in which order
 * the wire is offset to reach the nodes of the profiles. AddOffsetCandidates is called for one
 * profile after another and narrows down, in _Candidates, from which nodes each node can be
 * reached. OrderSteps then picks one predecessor for each node and turns the choices into a tree
 * that starts at the wire, which is node 0. FindPath walks through this tree and therefore needs a
 * successful OrderSteps first. Faulty drawings are built as edges and vertices in space, from
 * which an error can be made.
 */
#include "sweep/ZEOQDPolySweepProfileMaster.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolygonalTools/ZEOPolyBooleanOper2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonObserver2D.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "sweep/ZEOQDPolyDraftStripEngine.h"

using Master = ZEOQDPolySweepProfileMaster;

// _Resolution is taken from the factory once. Offsets that differ by less count as equal in the
// comparisons below.
Master::ZEOQDPolySweepProfileMaster(ZEOBody& wireBody, ZEOGeoPolyFactory& factory,
                                    ZEOSoftwareConfiguration* configuration)
    : _WireBody(wireBody),
      _Factory(factory),
      _Configuration(configuration),
      _ToolKit(factory, configuration),
      _Resolution(factory.GetTolerance().ResolutionForLengthTest()) {}

Master::~ZEOQDPolySweepProfileMaster() = default;

// The angle is measured from the negative second axis: (0, -1) gives 0, (1, 0) gives a quarter
// turn and (0, 1) a half turn. The vector (-1, 0) also gives a quarter turn, but with side -1. A
// vector shorter than the resolution has no usable direction and gets the angle 0.
ZEOQDPolySweepDraft::ZEOQDPolySweepDraft(const ZEOMathVector2D& vector, const ZEOTolerance& tolerance)
    : ZEOQDPolySweepDraft(
          vector.Norm() < tolerance.ResolutionForLengthTest() ? 0 : std::atan2(vector.GetX(), -vector.GetY()),
          vector.Norm(), tolerance) {}

// The sign of the angle moves into side, so angle itself is not negative. Near 0 or a half turn
// the sign means nothing; the angle is then set to the exact value and side becomes 2, for neither
// side.
ZEOQDPolySweepDraft::ZEOQDPolySweepDraft(double signedAngle, double length, const ZEOTolerance& tolerance)
    : angle(std::fabs(signedAngle)), length(length), side(signedAngle < 0 ? -1 : 1) {
  const double least = tolerance.LargeEpsgForRelativeTest();
  if (angle >= least && angle <= std::numbers::pi - least) return;
  angle = angle < least ? 0 : std::numbers::pi;
  side = 2;
}

// ---------------------------------------------------------------------------------------------------------------------
// The shape of a profile

namespace {

// Records what has to be changed in a polygon so that its bars only meet at common ends.
class ZEOQDPolySweepProfileObserver2D : public ZEOPolyPolygonObserver2D {
 public:
  HRESULT PrepareToRemoveVertex(ZEOPolyVertex2D*) override { return Note({}); }
  HRESULT PrepareToRemoveBar(ZEOPolyBar2D*) override { return Note({}); }
  HRESULT PrepareToMergeVertices(ZEOPolyVertex2D* kept, ZEOPolyVertex2D*) override { return Note({kept}); }
  HRESULT ReactToSplitBar(ZEOPolyBar2D*, ZEOPolyVertex2D* vertex, ZEOPolyBar2D*) override { return Note({vertex}); }
  HRESULT PrepareToMergeBars(ZEOPolyBar2D* kept, ZEOPolyBar2D*) override {
    return Note({kept->GetStart(), kept->GetEnd()});
  }

  bool isClean = true;
  Master::Points flaws;

 private:
  HRESULT Note(std::initializer_list<const ZEOPolyVertex2D*> places) {
    isClean = false;
    for (const ZEOPolyVertex2D* vertex : places) {
      const ZEOMathPoint2D place = vertex->position;
      // One vertex may take part in several changes; its place is listed once.
      if (std::ranges::find(flaws, place) == flaws.end()) flaws.push_back(place);
    }
    return S_OK;
  }
};

}  // namespace

// Overlays the drawing with nothing but itself. If the overlay has to change anything, bars cross,
// overlap or touch away from their ends, or points coincide, and the result is E_FAIL. For a clean
// drawing, the code of the overlay itself is returned, which can still be a failure.
HRESULT Master::CheckDrawing(const Drawing& drawing, const ZEOListPtrZEOVertex& vertices, Defects& defects) const {
  ZEOPolyPolygon2D polygon;
  std::vector<ZEOPolyVertex2D*> corners;
  for (const ZEOMathPoint2D& point : drawing.points) polygon.AddVertex(point, corners.emplace_back());
  for (const auto& [from, to] : drawing.segments) {
    ZEOPolyBar2D* bar = nullptr;
    polygon.AddBar(corners[from], corners[to], bar);
  }
  ZEOQDPolySweepProfileObserver2D observer;
  polygon.RegisterObserver(&observer);
  ZEOPolyPolygonOverlayOptions2D overlay;
  overlay.SetSoftwareConfiguration(_Configuration);
  overlay.SetQDTolerance(_Factory.GetTolerance());
  ZEOPolyBooleanOper2D oper(overlay);
  oper.Set(polygon, 0);
  const HRESULT code = oper.Run(0);
  // The observer is declared after the polygon and so is destroyed before it. Without this call
  // the polygon would still refer to it.
  polygon.UnregisterObserver(&observer);
  if (observer.isClean) return code;

  // A drawing without vertices of its own is shown at each vertex of the wire.
  const ZEOListPtrZEOCell places = vertices.Size() > 0 ? ZEOListPtrZEOCell(vertices) : _WireBody.GetCells(0);
  for (ZEOCell* vertex : places) Draw(drawing, observer.flaws, static_cast<ZEOVertex&>(*vertex), defects);
  return E_FAIL;
}

// Finds the direction in the plane that leads to the left of the wire.
bool Master::FindAcross(ZEOVertex& vertex, ZEOMathDirection& direction) const {
  const auto found = std::ranges::find(_Bisectors, &vertex, &ZEOQDPolyBisectorPlanesEngine::Bisector::vertex);
  if (found != _Bisectors.end() &&
      ZEOQDPolyDraftStripEngine::ComputeDirectionFromPlaneVector(_Plane, found->direction, direction)) {
    return true;
  }
  ZEOListPtrZEOEdge edges;
  ZEOListValZEOMathDirection tangents;
  ZEOMathDirection tangent;
  if (_ToolKit.EvalTangentsAtVertex(vertex, _WireBody, edges, tangents, 2) < 0 ||
      ZEOQDPolyBasicToolKit::ComputeAverageOfNormals(tangents, tangent) < 0) {
    return false;
  }
  // With the normal along z and the tangent along x, the cross product points along y, to the left
  // of the wire.
  direction = ZEOMathDirection(_Plane.GetNormal() ^ tangent);
  return true;
}

// Puts the point (x, y) at the vertex, moved by x across the wire and by y along the normal. If
// the position or the direction is not found, nothing is drawn there and the other vertices still
// are.
void Master::Draw(const Drawing& drawing, const Points& flaws, ZEOVertex& vertex, Defects& defects) const {
  ZEOMathPoint origin;
  ZEOMathDirection across;
  if (vertex.GetPoint(origin) < 0 || !FindAcross(vertex, across)) return;
  const auto place = [&](const ZEOMathPoint2D& point) {
    return _ToolKit.BuildPolyVertexInSpace(origin + (point.GetX() * across + point.GetY() * _Plane.GetNormal()));
  };
  // The corners stay parallel to the points, since the segments refer to them by index.
  std::vector<ZEOVertex*> corners;
  for (const ZEOMathPoint2D& point : drawing.points) corners.push_back(place(point));
  for (const auto& [from, to] : drawing.segments) {
    ZEOVertex* const ends[] = {corners[from], corners[to]};
    if (ZEOEdge* edge = _ToolKit.BuildLinearEdgeBetweenPolyVertices(ends)) defects.profiles.Append(edge);
  }
  for (const ZEOMathPoint2D& flaw : flaws) defects.places.Append(place(flaw));
}

// Returns null if nothing could be drawn, so callers have to expect a failed check without an
// error object.
ZEOError* Master::CreateBadProfileError(const Defects& defects) const {
  ZEOListPtrZEOBody places, profiles;
  if (defects.places.Size() > 0) places.Append(_ToolKit.CreateBodyFromListOfCells(defects.places));
  if (defects.profiles.Size() > 0) profiles.Append(_ToolKit.CreateBodyFromListOfCells(defects.profiles));
  if (places.Size() + profiles.Size() == 0) return nullptr;
  return ZEOQDPolyCreateError({.id = "QDPolyInPolyOperatorCurrentRestriction_ERR_9210",
                               .atLocations = "QDPolyInPolySweepDraftBadProfile_ERR_9232",
                               .operation = "QDPolyInPolySweepDraftOpe_ERR_9201"},
                              {{places, profiles}});
}

// ---------------------------------------------------------------------------------------------------------------------
// The steps

void Master::AddOffsetCandidates(const std::vector<double>& across) {
  if (across.empty()) return;
  // The first profile fixes the number of nodes. A later one with another number is ignored, and
  // so is an empty one.
  const bool isFirst = _Candidates.empty();
  if (isFirst) _Candidates.resize(across.size() + 1);
  if (_Candidates.size() != across.size() + 1) return;

  // Nodes that are equally far out belong to one group.
  std::vector<double> places{0};
  places.insert(places.end(), across.begin(), across.end());
  std::vector<int> nodes(places.size()), groupOf(places.size());
  std::iota(nodes.begin(), nodes.end(), 0);
  std::ranges::stable_sort(nodes, {}, [&](int node) { return places[node]; });
  // Sorted neighbours are compared, so a group can be wider than the resolution. For the values
  // {5, -3, 5}, node 2 is in group 0, the wire in group 1, and nodes 1 and 3 are in group 2.
  int group = 0;
  for (std::size_t k = 0; k < nodes.size(); ++k) {
    if (k > 0 && places[nodes[k]] - places[nodes[k - 1]] > _Resolution) ++group;
    groupOf[nodes[k]] = group;
  }
  for (int node = 1; node < std::ssize(places); ++node)
    RefineCandidates(node, places, groupOf, isFirst ? &nodes : nullptr);
}

// A node can be reached from all nodes that lie on the way from the wire to it, or as far out. Each candidate must suit
// all profiles.
void Master::RefineCandidates(int node, const std::vector<double>& across, const std::vector<int>& groupOf,
                              const std::vector<int>* nodes) {
  // The wire can lie in the middle, hence the ordered pair. In the example above, node 2 spans
  // groups 0 to 1 and can only start from the wire.
  const auto [low, high] = std::minmax(groupOf[0], groupOf[node]);
  const auto isOnWay = [&](int from) { return groupOf[from] >= low && groupOf[from] <= high; };
  std::vector<Candidate>& candidates = _Candidates[node];
  if (nodes) {
    for (const int from : *nodes) {
      if (from == node || !isOnWay(from)) continue;
      const bool isAbove = groupOf[from] == groupOf[node];
      candidates.push_back({from, isAbove ? Translation : ConstantOffset, isAbove ? 0 : across[node] - across[from]});
    }
    // Nodes on the negative side were listed from the farthest inwards. Reversing them puts the
    // wire first here too, which matters because ChooseCandidate reads the list from its end.
    if (groupOf[node] < groupOf[0]) std::ranges::reverse(candidates);
    return;
  }
  // A candidate that is off the way in one profile is lost for good, since a step has to work for
  // all of them.
  std::erase_if(candidates, [&](const Candidate& candidate) { return !isOnWay(candidate.from); });
  for (auto& [from, type, value] : candidates) {
    // Both nodes are equally far out in this profile. A translation remains one only if this was
    // so in every earlier profile; otherwise some places of the offset are zero.
    if (groupOf[from] == groupOf[node]) {
      if (type != Translation) type = VariableOffsetWithNullValues;
      continue;
    }
    const double offset = across[node] - across[from];
    if (type == Translation) {
      type = VariableOffsetWithNullValues;
      value = offset;
    } else if (std::fabs(value - offset) < _Resolution) {
      value = offset;
    } else {
      // An offset of 5 in one profile and 7 in the next becomes variable, and the larger value 7
      // is kept for comparing lengths. The maximum keeps the type with null values if it was
      // already set.
      type = std::max(type, VariableOffset);
      if (std::fabs(offset) > std::fabs(value)) value = offset;
    }
  }
}

// Returns a translation if there is one, otherwise the shortest offset. Of equal ones, the one from the latest node is
// chosen.
const Master::Candidate* Master::ChooseCandidate(int node) const {
  const Candidate* best = nullptr;
  for (auto candidate = _Candidates[node].rbegin(); candidate != _Candidates[node].rend(); ++candidate) {
    const auto& [from, type, value] = *candidate;
    if (type == Translation) {
      // Only a node with a lower number may be the source of a translation. Otherwise two nodes at
      // the same distance could each wait for the other. With {5, -3, 5}, node 3 is translated
      // from node 1, and node 1 is offset from the wire.
      if (from < node && (!best || best->type != Translation || from > best->from)) best = &*candidate;
    } else if (!best) {
      best = &*candidate;
    } else if (best->type == Translation) {
      continue;
    } else if (std::fabs(best->value - value) < _Resolution) {
      if (type == best->type && from > best->from) best = &*candidate;
    } else if (std::fabs(value) <= std::fabs(best->value)) {
      best = &*candidate;
    }
  }
  return best;
}

// Sorts the chosen steps so that each one starts from a node that is already reached. For {5, -3,
// 5} the steps are 0 to 1, 0 to 2 and 1 to 3.
HRESULT Master::OrderSteps(bool hasSpecifiedLast) {
  _Steps.clear();
  const int nbNodes = std::max(static_cast<int>(_Candidates.size()) - 1, 0);
  std::vector<std::vector<Step>> next(nbNodes + 1);
  for (int node = 1; node <= nbNodes; ++node) {
    const Candidate* chosen = ChooseCandidate(node);
    if (!chosen) {
      QDPOLYTRA(" Ref NodeID#%d Best Previous NodeID# ERROR  = not found\n", GetNodeID(node));
      return E_FAIL;
    }
    next[chosen->from].push_back({chosen->from, node, chosen->type});
  }
  // Breadth first from the wire. Nodes that only lead to each other are never reached.
  _Steps = next[0];
  // The list grows while it is read, so it is read by index; iterators would not survive the
  // insertions.
  for (std::size_t k = 0; k < _Steps.size(); ++k) {
    const std::vector<Step>& followers = next[_Steps[k].to];
    _Steps.insert(_Steps.end(), followers.begin(), followers.end());
  }
  // Fewer steps than nodes means that some nodes form a ring without a link to the wire.
  if (std::ssize(_Steps) != nbNodes) return E_FAIL;
  // The additional step starts at the last node and leads to a node beyond the candidates, so it
  // is appended after the count was checked.
  if (hasSpecifiedLast) _Steps.push_back({nbNodes, nbNodes + 1, VariableOffset});

  // Two more entries than nodes make room for the wire and that additional node. The wire keeps
  // step 0, which is lower than any real step.
  _StepOf.assign(nbNodes + 2, 0);
  _Previous.assign(nbNodes + 2, 0);
  for (std::size_t k = 0; k < _Steps.size(); ++k) {
    _StepOf[_Steps[k].to] = static_cast<int>(k) + 1;
    _Previous[_Steps[k].to] = _Steps[k].from;
  }
  TraceSteps(hasSpecifiedLast);
  return S_OK;
}

// The names are indexed by the type of the step and must follow the order of its enumerators.
void Master::TraceSteps(bool hasSpecifiedLast) const {
  constexpr const char* names[] = {" TRANSLATION", " Constant OFFSET", " Variable OFFSET",
                                   " Variable OFFSET with null values"};
  QDPOLYTRA(" Ordered offset operations from the origin :\n");
  for (int k = 1; k <= std::ssize(_Steps); ++k) {
    const auto& [from, to, type] = _Steps[k - 1];
    if (hasSpecifiedLast && k == std::ssize(_Steps)) {
      QDPOLYTRA(" DraftOffset#%d from Target#%d to Target#%d by  Specified OFFSET\n", k, from, to);
    } else {
      QDPOLYTRA(" DraftOffset#%d from Ref NodeID#%d to Target NodeID#%d by %s\n", k, GetNodeID(from), GetNodeID(to),
                names[type]);
    }
  }
}

// The path leads through the last node that both ends have in common. Steps are numbered from the wire outwards.
std::vector<int> Master::FindPath(int from, int to) const {
  // The end with the higher step goes back first, because its predecessor was always reached
  // earlier; so neither end can pass the common node. From node 3 to node 2 in the example, steps
  // 3 and 1 are undone and step 2 is done, which gives {-3, -1, 2}. Equal ends give an empty path.
  std::vector<int> undone, done;
  while (from != to) {
    int& last = _StepOf[from] > _StepOf[to] ? from : to;
    (&last == &from ? undone : done).push_back(&last == &from ? -_StepOf[last] : _StepOf[last]);
    last = _Previous[last];
  }
  // The steps to do were collected backwards from the target, so they are appended in reverse.
  undone.insert(undone.end(), done.rbegin(), done.rend());
  for (const int step : undone) QDPOLYTRANI(" (%c)DraftOffset#%d", step > 0 ? '+' : '-', std::abs(step));
  QDPOLYTRANI("\n");
  return undone;
}
