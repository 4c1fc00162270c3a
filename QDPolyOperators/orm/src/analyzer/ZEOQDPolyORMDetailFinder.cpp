/*
 * Finds thin arms of matter in the body that an iso-surface cuts out of a mesh, and returns the
 * width of the thinnest. ClassifyNodes picks the nodes in the matter next to the surface. The
 * rings then try small groups of joined nodes as the middle of an arm, up to three inside the
 * model and two at its border. The bars that lead away from a group are sorted into connected
 * parts, cut or uncut, whose number and shape decide whether it is an arm. The iso-nodes must
 * exist beforehand, and an instance serves one run, as its lists of results only grow.
 */
#include "orm/ZEOQDPolyORMDetailFinder.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "QDPolyBodyServices/ZEOQDPolyOBB2D.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOSysTS/ZEOUnicodeString.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/src/OrmTraces.h"

namespace {

constexpr double Rounding = 1e-9;  // relative to the length of bars

// Returns the end of a bar that lies outside the group.
const ZEOQDPolyORMNode* GetFarEnd(const ZEOQDPolyORMEdge& edge, const std::vector<ZEOQDPolyORMNode*>& group) {
  // Exactly one end must lie in the group. GetEdges ensures this by leaving out bars between two
  // nodes of the group.
  return edge.GetNode(std::ranges::count(group, edge.GetNode(1)) > 0 ? 2 : 1);
}

template <class Nodes>
ZEORef<ZEOPolyBody> MakeBodyOfNodes(const Nodes& nodes) {
  ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  for (const ZEOQDPolyORMNode* node : nodes) Poly::MakeVertex(body.Get(), node->GetPosition());
  return body;
}

void AddSegment(ZEOPolyBody& body, const ZEOMathPoint& from, const ZEOMathPoint& to) {
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine({from, to}));
  ZEOPolyVertex* start = Poly::MakeVertex(&body, from);
  body.MakeEdge(line.Get(), start, Poly::MakeVertex(&body, to));
}

template <class GetPlace>
ZEOMathPoint GetMean(const std::vector<ZEOQDPolyORMEdge*>& edges, GetPlace getPlace) {
  ZEOMathPoint sum;
  // Weights each place by its share, 0.25 for four bars, so a node to which two of the bars lead
  // counts twice. An empty list never reaches the division.
  for (const ZEOQDPolyORMEdge* edge : edges) sum = sum + 1.0 / edges.size() * getPlace(*edge);
  return sum;
}

ZEOMathPoint GetMeanFarPlace(const std::vector<ZEOQDPolyORMEdge*>& edges, const std::vector<ZEOQDPolyORMNode*>& group) {
  return GetMean(edges, [&](const auto& edge) { return GetFarEnd(edge, group)->GetReferencePosition(); });
}

}  // namespace

HRESULT ZEOQDPolyORMDetailFinder::Run(double& width) {
  width = 0.0;
  const double mean = _Mesh.ComputeEdgeLengthStatistics(false);
  // Narrower details are dropped as too small for the mesh: with a mean length of 4, an arm of
  // width 1.5 doesn't count, and one of 2.5 does.
  _Threshold = 0.5 * mean;
  if (IsDebugging()) {
    Trace() << "Threshold topological details = " << _Threshold << " | meanTetraEdgeLength = " << mean << "\n";
  }
  ClassifyNodes();
  for (int nbNodes = 1; nbNodes <= 3; ++nbNodes) {
    // Only widths above the threshold are in `_Widths`, so details that were dropped don't prevent
    // ring 3. The border rings run later and have no influence on this choice.
    if (nbNodes == 3 && !_Widths.empty() && !_Rules.forcesThirdRing) {
      if (IsDebugging()) {
        Trace() << "Cancelling RING 3 as the rings below already provided valid topological details.\n";
      }
      break;
    }
    RunRing(nbNodes);
  }
  for (int nbNodes = 1; nbNodes <= 2; ++nbNodes) RunBorderRing(nbNodes);
  if (_Widths.empty()) return S_FALSE;
  const auto smallest = std::ranges::min_element(_Widths);
  width = *smallest;
  if (IsDebugging()) {
    // This number is the rank among the accepted widths. The captures use `_NbMeasured` instead,
    // which also counts the dropped ones, so the two can differ.
    Trace() << "Size of smallest topological detail = " << width
            << " | Id = " << static_cast<int>(smallest - _Widths.begin()) + 1 << "\n";
    CaptureNodesWithArm();
  }
  return S_OK;
}

// Finds the nodes in the matter that have a cut bar, inside the model and at its border.
void ZEOQDPolyORMDetailFinder::ClassifyNodes() {
  _StateOf.assign(_Mesh.GetNodes().size(), Other);
  // Indexed by the id of the bar, whereas `_StateOf` is indexed by the position of the node, from
  // 0.
  _IsBorderEdge.assign(_Mesh.GetEdges().size() + 1, 0);
  for (const ZEOQDPolyORMEdge* edge : _Mesh.GetEdges()) {
    _IsBorderEdge[edge->GetId()] = ZEOQDPolyORMIsBorderEdge(*edge, true);
  }
  int nbInner = 0, nbBorder = 0;
  for (const ZEOQDPolyORMNode* node : _Mesh.GetNodes()) {
    const double density = node->GetDensity();
    // A density equal to the iso-value is matter in both directions. With 0.5 as iso-value, a node
    // of 0.7 is matter only if the surface isn't reversed.
    const bool isMatter = _Reverses ? density <= _Iso : density >= _Iso;
    // Nodes deep in the matter, without a cut bar, stay `Other` and never join a group. They are
    // where an arm leads to, not its middle.
    if (!isMatter || std::ranges::none_of(node->GetEdges(), &ZEOQDPolyORMEdge::HasIsoNodes)) continue;
    const bool isAtBorder =
        std::ranges::any_of(node->GetEdges(), [&](const auto* edge) { return _IsBorderEdge[edge->GetId()]; });
    _StateOf[node->GetPositionInMesh()] = isAtBorder ? Border : Inner;
    ++(isAtBorder ? nbBorder : nbInner);
  }
  if (IsDebugging()) Trace() << "Nb validNodes = " << nbInner << " | Nb of nodes on border = " << nbBorder << "\n";
}

void ZEOQDPolyORMDetailFinder::RunRing(int nbNodes) {
  if (IsDebugging()) Trace() << "\nBEGINNING RING " << nbNodes << "\n";
  // Seeds stay marked until the ring ends. So the pair of A and B is measured from A, and no
  // longer when B is the seed.
  _IsVisited.assign(_Mesh.GetNodes().size(), 0);
  for (ZEOQDPolyORMNode* seed : _Mesh.GetNodes()) {
    if (_StateOf[seed->GetPositionInMesh()] != Inner) continue;
    _IsVisited[seed->GetPositionInMesh()] = 1;
    Group group = {seed}, candidates;
    if (nbNodes == 1) {
      MeasureTopologicalDetail(group, false, 1);
      continue;
    }
    for (const ZEOQDPolyORMEdge* edge : seed->GetEdges()) {
      ZEOQDPolyORMNode* other = edge->GetOtherNode(seed);
      const int position = other->GetPositionInMesh();
      if (!edge->HasIsoNodes() && _StateOf[position] == Inner && !_IsVisited[position]) candidates.push_back(other);
    }
    GenerateGroupOfNodes(group, candidates, nbNodes);
  }
}

// Tries each combination once: a candidate that was tried is skipped by the later ones.
void ZEOQDPolyORMDetailFinder::GenerateGroupOfNodes(Group& group, const Group& candidates, std::size_t nbNodes) {
  // For three nodes, seed S and candidates A, B, C: A is marked, and S-A-B and S-A-C are measured.
  // A stays marked while B is tried, which leaves S-B-C, and C finds nothing new. The marks are
  // removed at the end, because later seeds need these nodes again. The mark of S belongs to
  // RunRing and stays.
  Group tried;
  for (ZEOQDPolyORMNode* candidate : candidates) {
    const int position = candidate->GetPositionInMesh();
    if (_IsVisited[position]) continue;
    group.push_back(candidate);
    if (group.size() == nbNodes) {
      MeasureTopologicalDetail(group, false, static_cast<int>(nbNodes));
    } else {
      _IsVisited[position] = 1;
      tried.push_back(candidate);
      Group next = candidates;
      for (const ZEOQDPolyORMEdge* edge : candidate->GetEdges()) {
        ZEOQDPolyORMNode* other = edge->GetOtherNode(candidate);
        if (_Rules.growsCandidates && !edge->HasIsoNodes() && _StateOf[other->GetPositionInMesh()] == Inner &&
            !_IsVisited[other->GetPositionInMesh()] && std::ranges::count(next, other) == 0) {
          next.push_back(other);
        }
      }
      GenerateGroupOfNodes(group, next, nbNodes);
    }
    group.pop_back();
  }
  for (const ZEOQDPolyORMNode* node : tried) _IsVisited[node->GetPositionInMesh()] = 0;
}

void ZEOQDPolyORMDetailFinder::RunBorderRing(int nbNodes) {
  if (IsDebugging()) Trace() << "\nBEGINNING RING ON BORDER" << nbNodes << "\n";
  _IsVisited.assign(_Mesh.GetNodes().size(), 0);
  for (ZEOQDPolyORMNode* seed : _Mesh.GetNodes()) {
    if (_StateOf[seed->GetPositionInMesh()] != Border) continue;
    _IsVisited[seed->GetPositionInMesh()] = 1;
    if (nbNodes == 1) {
      MeasureTopologicalDetail({seed}, true, 1);
      continue;
    }
    for (const ZEOQDPolyORMEdge* edge : seed->GetEdges()) {
      ZEOQDPolyORMNode* other = edge->GetOtherNode(seed);
      const int position = other->GetPositionInMesh();
      // Two border nodes can also be joined by a bar through the inside of the model, so the bar
      // itself has to be at the border too.
      if (_IsBorderEdge[edge->GetId()] && !edge->HasIsoNodes() && _StateOf[position] == Border &&
          !_IsVisited[position]) {
        MeasureTopologicalDetail({seed, other}, true, 2);
      }
    }
  }
}

ZEOQDPolyORMDetailFinder::Edges ZEOQDPolyORMDetailFinder::GetEdges(const Group& group, bool atBorder) const {
  Edges edges;
  for (const ZEOQDPolyORMNode* node : group) {
    for (ZEOQDPolyORMEdge* edge : node->GetEdges()) {
      // A bar with one end in the group is met only from that end, so the list has no duplicates.
      const bool isInside = std::ranges::count(group, edge->GetOtherNode(node)) > 0;
      if (!isInside && (!atBorder || _IsBorderEdge[edge->GetId()])) edges.push_back(edge);
    }
  }
  return edges;
}

void ZEOQDPolyORMDetailFinder::MeasureTopologicalDetail(const Group& group, bool atBorder, int ring) {
  _Around.GenerateEdgeComponents(group, GetEdges(group, atBorder));
  // Inside the model, matter goes on at two ends of an arm, and one closed ring of cut bars lies
  // around it. At the border only the bars of the border are seen, as on a strip with two banks,
  // so the cut bars form two separate parts.
  if (_Around.GetNbUncut() != 2 || _Around.GetNbCut() != (atBorder ? 2 : 1)) return;
  // These must be copies: IsClosedBeside sorts other bars with the same `_Around` and replaces its
  // parts, while the width and the captures still need the ones found here.
  const std::vector<Edges> uncut = _Around.GetUncut(), cut = _Around.GetCut();
  if (atBorder ? !IsBorderTunnel(group, uncut, cut) : !IsTunnel(uncut, cut[0])) return;
  const double width = atBorder ? ComputeBorderTunnelWidth(cut) : ComputeInnerTunnelWidth(group, uncut, cut[0]);
  if (width < 0.0) return;
  ++_NbMeasured;
  if (IsDebugging()) {
    Trace() << (atBorder ? "Current width border tunnel " : "Current width tunnel ") << _NbMeasured << " = " << width
            << "\n";
  }
  CaptureEdgeGroups(group, atBorder, ring, uncut, cut);
  if (width > _Threshold) {
    _Widths.push_back(width);
    _NodesWithArm.push_back(group[0]);
  } else if (IsDebugging()) {
    // Gives 1 for a single inner node, 2 for two or three, 3 for a single border node and 4 for a
    // pair.
    const int rule = atBorder ? ring + 2 : ring == 1 ? 1 : 2;
    Trace() << "WARNING: removing a topo detail because below the threshold [case " << rule << "]:" << width << "\n";
  }
}

// Inside the model, an arm has a ring of cut bars whose number fits the two parts of matter.

bool ZEOQDPolyORMDetailFinder::IsTunnel(const std::vector<Edges>& uncut, const Edges& cut) const {
  // The braces matter: with a list, minmax returns values, but with two arguments it would return
  // references to sizes that no longer exist.
  const auto [smaller, larger] = std::minmax({uncut[0].size(), uncut[1].size()});
  const std::size_t ring = cut.size();
  // Parts of 2 and 3 bars with a ring of 7 pass: 7 exceeds 6 but isn't below 6, and 3 isn't above
  // 8. Parts of 2 and 8 with the same ring fail, as 7 lies between 6 and 16. Parts of 2 and 9 fail
  // with any ring, since 9 is above 8.
  return !(ring > 3 * smaller && ring < 2 * larger) && !(smaller <= 4 && larger > 4 * smaller);
}

// Returns the smaller side of the bounding box of the iso-nodes, seen along the arm, or a negative value if they
// coincide.
double ZEOQDPolyORMDetailFinder::ComputeInnerTunnelWidth(const Group& group, const std::vector<Edges>& uncut,
                                                         const Edges& cut) const {
  ZEOMathPoint centre;
  for (const ZEOQDPolyORMNode* node : group) centre = centre + 1.0 / group.size() * node->GetReferencePosition();
  // The line between the mean far ends of both parts stands for the axis of the arm, so the
  // iso-nodes are measured in a plane across it.
  const ZEOMathPlane section(centre, GetMeanFarPlace(uncut[1], group) - GetMeanFarPlace(uncut[0], group));
  std::vector<ZEOMathPoint2D> points;
  for (const ZEOQDPolyORMEdge* edge : cut) {
    const ZEOQDPolyORMIsoNode* isoNode = edge->GetIsoNode();
    if (!isoNode) continue;
    const ZEOMathVector place = isoNode->GetPosition() - centre;
    points.push_back({place * section.GetFirstDirection(), place * section.GetSecondDirection()});
  }
  ZEOQDPolyOBB2D box(_Tolerance);
  ZEOListValZEOMathPoint2D corners;
  if (box.DefineOBB2D(points.data(), static_cast<int>(points.size())) < 0 || box.GetCorners(corners) < 0) return -1.0;
  // Corners are numbered from 1, and 2 and 4 are the neighbours of 1, so these are the two sides.
  // A box of 3 by 1 gives 1. Corner 3 would give the diagonal.
  return std::min(corners[1].DistanceTo(corners[2]), corners[1].DistanceTo(corners[4]));
}

// At the border, an arm has two cuts on opposite sides of the nodes.

bool ZEOQDPolyORMDetailFinder::IsBorderTunnel(const Group& group, const std::vector<Edges>& uncut,
                                              const std::vector<Edges>& cut) {
  if (group.size() == 2) return HasOppositeCuts(*group[0], *group[1], cut) && !IsClosedBeside(group, uncut, cut);
  const auto [smaller, larger] = std::minmax({uncut[0].size(), uncut[1].size()});
  // Parts of similar size need no test of direction: 2 and 4 bars pass here, 2 and 5 go on to it.
  if (larger <= 2 * smaller) return true;
  const std::vector<Edges>& compared = _Rules.comparesCuts ? cut : uncut;
  // Bars that lie evenly around the node have no direction, whatever rounding leaves of their sum.
  const auto getDirection = [&](const Edges& edges) {
    const ZEOMathVector way = group[0]->GetPosition() - GetMean(edges, [&](const ZEOQDPolyORMEdge& edge) {
                                return GetFarEnd(edge, group)->GetPosition();
                              });
    return ZEOMathDirection(way.Norm() > Rounding * edges[0]->GetLength() ? way : ZEOMathVector());
  };
  // The product is the cosine of the angle between both directions, so they must be more than
  // about 96 degrees apart. Opposite ones give -1 and pass, a right angle gives 0 and fails.
  return getDirection(compared[0]) * getDirection(compared[1]) <= -0.1;
}

bool ZEOQDPolyORMDetailFinder::HasOppositeCuts(const ZEOQDPolyORMNode& first, const ZEOQDPolyORMNode& second,
                                               const std::vector<Edges>& cut) const {
  // Each cut must belong to one of the nodes.
  const bool isTurned = !cut[0][0]->HasNode(&first);
  // The first bar of the first cut decides which node owns it, and the other node must own the
  // second cut. The loop then rejects a cut that has bars of both nodes.
  const ZEOQDPolyORMNode* owners[] = {isTurned ? &second : &first, isTurned ? &first : &second};
  // Parallel bars point to no side, whatever rounding leaves of their cross product.
  const ZEOMathVector along = second.GetPosition() - first.GetPosition();
  std::vector<ZEOMathVector> sides;
  for (int k = 0; k < 2; ++k) {
    for (const ZEOQDPolyORMEdge* edge : cut[k]) {
      if (!edge->HasNode(owners[k])) return false;
      const ZEOMathVector away = edge->GetOtherNode(owners[k])->GetPosition() - owners[k]->GetPosition();
      sides.push_back(1.0 / (along.Norm() * away.Norm()) * (along ^ away));
    }
  }
  // Each side is perpendicular to the pair, with the sine of the angle as its length. For a pair
  // along x, bars towards +y and -y give +z and -z, whose product is -1: there are cuts on
  // opposite sides. Bars that all point to +y give only positive products.
  return std::ranges::any_of(sides, [&](const ZEOMathVector& side) {
    return std::ranges::any_of(sides, [&](const ZEOMathVector& other) { return side * other < -Rounding; });
  });
}

// Returns whether both cuts become one when a third node is added, to which two bars of one part lead.
bool ZEOQDPolyORMDetailFinder::IsClosedBeside(const Group& group, const std::vector<Edges>& uncut,
                                              const std::vector<Edges>& cut) {
  for (const Edges& edges : uncut) {
    ZEOQDPolyORMNode* shared = nullptr;
    for (std::size_t k = 1; k < edges.size() && !shared; ++k) {
      const ZEOQDPolyORMNode* end = GetFarEnd(*edges[k], group);
      const auto endsThere = [&](const ZEOQDPolyORMEdge* edge) { return GetFarEnd(*edge, group) == end; };
      // Two bars of one part that end at the same node close a triangle with the pair. The first
      // such node in each part is the one tried as the third.
      if (std::any_of(edges.begin(), edges.begin() + k, endsThere)) shared = const_cast<ZEOQDPolyORMNode*>(end);
    }
    if (!shared) continue;
    Edges around;
    for (ZEOQDPolyORMEdge* edge : shared->GetEdges()) {
      if (edge->HasIsoNodes() && _IsBorderEdge[edge->GetId()]) around.push_back(edge);
    }
    if (around.empty()) continue;
    for (const Edges& edges : cut) {
      for (ZEOQDPolyORMEdge* edge : edges) {
        if (std::ranges::count(around, edge) == 0) around.push_back(edge);
      }
    }
    const Group three = {group[0], group[1], shared};
    const auto isInside = [&](const ZEOQDPolyORMEdge* edge) {
      return std::ranges::count(three, edge->GetNode(1)) > 0 && std::ranges::count(three, edge->GetNode(2)) > 0;
    };
    // The sorting works on bars that lead away from the group, so those between the three nodes
    // have to go.
    std::erase_if(around, isInside);
    _Around.GenerateEdgeComponents(three, around);
    // A single cut around the three nodes means that both cuts meet behind the third. The matter
    // ends there, so the pair isn't the middle of an arm.
    if (_Around.GetNbCut() == 1) return true;
  }
  return false;
}

double ZEOQDPolyORMDetailFinder::ComputeBorderTunnelWidth(const std::vector<Edges>& cut) {
  double smallest = std::numeric_limits<double>::max();
  for (const ZEOQDPolyORMEdge* first : cut[0]) {
    for (const ZEOQDPolyORMEdge* second : cut[1]) {
      if (!first->GetIsoNode() || !second->GetIsoNode()) continue;
      // Squares are compared and the root is taken once at the end: pairs with 9 and 4 give a
      // width of 2. If no pair has iso-nodes, the result is -1, which the caller takes as no
      // detail.
      smallest =
          std::min(smallest, first->GetIsoNode()->GetPosition().SquareDistanceTo(second->GetIsoNode()->GetPosition()));
    }
  }
  return smallest < std::numeric_limits<double>::max() ? std::sqrt(smallest) : -1.0;
}

void ZEOQDPolyORMDetailFinder::CaptureNodesWithArm() const {
  const char* folder = ZEOQDPolyVariables::OrmModel_FolderToCaptureIsoSurface;
  if (!folder) return;
  ZEOQDPolyBodyDebugUtilities::SavePolyBodyIntoPolyFile(folder, "visu_NodesWithArm.poly",
                                                        MakeBodyOfNodes(_NodesWithArm).Get());
}

// For debugging: saves the nodes of every detail, and the bars around the one in `capturedDetail`.
void ZEOQDPolyORMDetailFinder::CaptureEdgeGroups(const Group& group, bool atBorder, int ring,
                                                 const std::vector<Edges>& uncut, const std::vector<Edges>& cut) const {
  const char* folder = ZEOQDPolyVariables::OrmModel_FolderToCaptureIsoSurface;
  // Details are numbered from 1, so 0 selects none and turns these captures off altogether.
  if (!folder || _Rules.capturedDetail == 0) return;
  const ZEORef<ZEOPolyBody> nodes = MakeBodyOfNodes(group);
  ZEOUnicodeString path;
  const ZEOUnicodeString name = ZEOUnicodeString::Format(atBorder ? "borderRing%d" : "ring%d", ring);
  if (ZEOQDPolyBodyDebugUtilities::ConcatenateDbgFolders(folder, {name}, path)) {
    ZEOQDPolyBodyDebugUtilities::SavePolyBodyIntoPolyFile(path, ZEOUnicodeString::Format("tunnel_%d.poly", _NbMeasured),
                                                          nodes.Get());
  }
  if (_NbMeasured != _Rules.capturedDetail) return;
  if (!atBorder) {
    const ZEORef<ZEOPolyBody> axis(ZEOPolyBody::NewNative(0));
    AddSegment(*axis, GetMeanFarPlace(uncut[0], group), GetMeanFarPlace(uncut[1], group));
    ZEOQDPolyBodyDebugUtilities::SavePolyBodyIntoPolyFile(folder, "visu_AxisHoles_dbg.poly", axis.Get());
  }
  if (!IsDebugging()) return;
  const auto save = [&](const std::vector<Edges>& groups, const char* text, const char* file) {
    Trace() << text;
    int number = 0;
    for (const Edges& edges : groups) {
      Trace() << static_cast<int>(edges.size()) << " ";
      const ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
      for (const ZEOQDPolyORMEdge* edge : edges) {
        AddSegment(*body, edge->GetNode(1)->GetPosition(), edge->GetNode(2)->GetPosition());
      }
      ZEOQDPolyBodyDebugUtilities::SavePolyBodyIntoPolyFile(folder, ZEOUnicodeString::Format(file, ++number),
                                                            body.Get());
    }
    Trace() << "\n";
  };
  save(uncut, "NbEdges Holes : ", "visu_GrpHole_%d.poly");
  save(cut, "NbEdges surfaces : ", "visu_GrpSurface_%d.poly");
}
