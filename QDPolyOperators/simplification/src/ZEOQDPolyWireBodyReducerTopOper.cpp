/*
 * Shrinks a body of wires by merging junctions that short wires connect, so that those wires
 * vanish or are rebuilt to end at the merged points. Each pass turns the current body into a
 * graph, marks its short wires, groups the nodes they connect, and builds a new body, which is the
 * input of the next pass. If a plane is known, the new body is also projected onto it between
 * passes. The operator functions at the end fill the options, from which the run takes its
 * threshold, its number of passes and the way wires are rebuilt.
 */
#include "public/ZEOQDPolyWireBodyReducerTopOper.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "PolyWireCapture.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPlanarWiresTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"

namespace {

// The wires of a body as a graph. All numbers start at 0.
struct Network {
  struct Wire {
    ZEOWire* wire;
    // Both are the same node for a closed wire.
    int ends[2];  // nodes
    // Until FindShortWires sets it, Group has nothing to connect and no node is merged.
    bool isShort = false;
  };
  struct Node {
    ZEOVertex* vertex;
    ZEOMathPoint point;
    std::vector<int> wires;  // a closed wire is listed twice
    int joint = -1;          // to which it belongs, or -1
  };
  // Nodes that are merged into one.
  struct Joint {
    ZEOMathPoint point;
    int nbNodes;
    ZEOVertex* vertex = nullptr;  // made for the first wire that ends there
  };

  explicit Network(const ZEOBody& body);
  // Finds wires between junctions that are shorter than the threshold: along the wire, or from end to end.
  void FindShortWires(double threshold, bool isCurvilinear);
  // Needs FindShortWires first. Fills the joints and the joint number of each merged node; the
  // other nodes keep -1.
  void MergeNodes(double threshold);

  std::vector<Wire> wires;
  std::vector<Node> nodes;
  std::vector<Joint> joints;

 private:
  void Collapse(const std::vector<int>& group, double threshold);
  // Uses _RankOf as scratch space, so it can't be const.
  std::vector<std::vector<int>> Group(const std::vector<int>& members);
  ZEOMathPoint GetCentre(const std::vector<int>& members) const;

  std::vector<int> _RankOf;  // by node: its rank in the current group, -1 outside it
};

// Nodes are told apart by vertex pointer, not by position: two vertices at the same point give two
// nodes, and only a short wire between them can lead to their merge.
Network::Network(const ZEOBody& body) {
  // An unknown vertex gives 0, which is why the stored numbers start at 1 and are lowered by one
  // wherever they index the nodes.
  ZEOMapOfPtrToInt numberOf;  // by vertex: its number, from 1
  for (ZEODomain* domain : body.GetDomains(1)) {
    auto& wire = static_cast<ZEOWire&>(*domain);
    // The reference stays valid in the loop below, as only the list of nodes grows there.
    Wire& added = wires.emplace_back(Wire{&wire, {}});
    for (const int end : {0, 1}) {
      // The vertices of a wire are numbered along it from 0, so a wire of 3 edges ends at vertex
      // 3.
      ZEOVertex* vertex = wire.GetVertex(end == 0 ? 0 : wire.GetNbEdges());
      int number = numberOf.Get(vertex);
      if (number == 0) {
        nodes.push_back({vertex, {}, {}});
        vertex->GetPoint(nodes.back().point);
        number = static_cast<int>(nodes.size());
        numberOf.Insert(vertex, number);
      }
      added.ends[end] = number - 1;
      // Runs once for each end, so the size of this list is the number of wire ends at the node.
      // FindShortWires relies on that to recognise junctions.
      nodes[number - 1].wires.push_back(static_cast<int>(wires.size()) - 1);
    }
  }
}

// Marks candidates only; nothing is merged here. With a threshold of 0.1, a wire of length 5 whose
// ends are 0.05 apart is short from end to end (0.0025 < 0.01), but not along the wire.
void Network::FindShortWires(double threshold, bool isCurvilinear) {
  // Counts wire ends, so a closed wire with one more wire attached makes its node a junction. A
  // free end (1) or a mere passage from one wire to the next (2) doesn't count, and wires ending
  // there are never short.
  constexpr std::size_t Junction = 3;
  for (Wire& wire : wires) {
    const Node &start = nodes[wire.ends[0]], &end = nodes[wire.ends[1]];
    if (start.wires.size() < Junction || end.wires.size() < Junction) continue;
    if (isCurvilinear) {
      double length = 0;
      for (const ZEOEdge* edge : wire.wire->GetOrientedCells<ZEOEdge>()) length += edge->GetLength();
      wire.isShort = length < threshold;
    } else {
      // The ends of a closed wire coincide, so their distance would be 0 and every such wire would
      // be short, whatever its size. Comparing the nodes excludes them.
      wire.isShort = &start != &end && start.point.SquareDistanceTo(end.point) < threshold * threshold;
    }
  }
}

// Returns the groups of members that short wires connect, without single members.
std::vector<std::vector<int>> Network::Group(const std::vector<int>& members) {
  // Only grows the list at the first call; later calls find it at full size with all entries back
  // at -1.
  _RankOf.resize(nodes.size(), -1);
  for (std::size_t k = 0; k < members.size(); ++k) _RankOf[members[k]] = static_cast<int>(k);
  ZEODisjointSets sets(static_cast<int>(members.size()));
  for (const int node : members) {
    for (const int number : nodes[node].wires) {
      const auto& [start, end] = wires[number].ends;
      // Both ends must be members. Otherwise a node outside the group could link two members,
      // although Collapse has already dealt with it.
      if (wires[number].isShort && _RankOf[start] >= 0 && _RankOf[end] >= 0) {
        sets.Join(_RankOf[start], _RankOf[end]);
      }
    }
  }
  // Must be undone before returning, as the next call would otherwise take these nodes for its own
  // members.
  for (const int node : members) _RankOf[node] = -1;
  std::vector<std::vector<int>> groups(members.size());
  // Each member goes to the slot of its set's representative, so the other slots stay empty. With
  // members 4, 7, 9 and a short wire from 4 to 9, one slot gets {4, 9}, another {7}, and one
  // nothing; only {4, 9} is returned.
  for (std::size_t k = 0; k < members.size(); ++k) groups[sets.Find(static_cast<int>(k))].push_back(members[k]);
  std::erase_if(groups, [](const std::vector<int>& group) { return group.size() < 2; });
  return groups;
}

// Starts with the whole network as one set of members. Collapse may split a group further, so one
// group can give several joints or none.
void Network::MergeNodes(double threshold) {
  std::vector<int> all(nodes.size());
  for (std::size_t k = 0; k < all.size(); ++k) all[k] = static_cast<int>(k);
  for (const std::vector<int>& group : Group(all)) Collapse(group, threshold);
}

// The mean of the points, without weights. Members must not be empty, as the sum is divided by
// their number.
ZEOMathPoint Network::GetCentre(const std::vector<int>& members) const {
  ZEOMathVector sum;
  for (const int node : members) sum = sum + ZEOMathVector(nodes[node].point);
  return ZEOMathPoint() + sum / static_cast<double>(members.size());
}

// If a group is too wide, only the nodes near its centre are merged. The others are then grouped again.
void Network::Collapse(const std::vector<int>& group, double threshold) {
  const ZEOMathPoint centre = GetCentre(group);
  std::vector<int> near, far;
  for (const int node : group) {
    // Groups of two or three nodes are merged whole, however far the nodes are from the centre.
    const bool isNear = group.size() < 4 || nodes[node].point.SquareDistanceTo(centre) < threshold * threshold;
    (isNear ? near : far).push_back(node);
  }
  // Happens when the nodes surround an empty middle, such as a wide ring. Without this return, the
  // same group would be formed again without end.
  if (near.empty()) return;
  // A single near node has no partner, so it gets no joint and is left out of the further
  // grouping.
  if (near.size() > 1) {
    for (const int node : near) nodes[node].joint = static_cast<int>(joints.size());
    // Far nodes no longer count for the position, so the centre is computed again from the merged
    // nodes alone. The joint's number was the size of the list before this line, so the nodes must
    // be numbered first.
    joints.push_back({far.empty() ? centre : GetCentre(near), static_cast<int>(near.size())});
  }
  for (const std::vector<int>& rest : Group(far)) Collapse(rest, threshold);
}

}  // namespace

// Merges junctions in several passes. If the network lies on a plane, it is repaired after each pass.
class ZEOQDPolyWireBodyReducerTopExt : public ZEOQDPolyPlanarWiresTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyWireBodyReducerTopExt, "PolyWireBodyReducer")
  static constexpr short DefaultLevel = 11754;

  ZEOQDPolyWireBodyReducerTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                 unsigned char declaredPlanar)
      : ZEOQDPolyPlanarWiresTopExt(factory, topData, body, declaredPlanar) {}

  struct Options {
    std::optional<double> minimalDistance;
    unsigned char isCurvilinear = 0;
    int nbMaxIterations = 1;
    unsigned char transforms = 0;
    std::optional<double> influenceRadius;
  };
  // Read during the run, so the setters of the operator must be called before it.
  Options options;
  // Smallest radius that is worth a transformation; SetImpactLimitDistance compares with it.
  double GetLeastRadius() const { return 100 * _Tolerance.ResolutionForLengthTest(); }

  int RunOperator() override;
  short GetRecordVersion() const override { return 3; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperTopExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;

 private:
  double GetThreshold() const;
  // Builds one new body from the given one and leaves the given one as it is. The count is only
  // written if there was something to merge.
  HRESULT Reduce(ZEOBody& body, ZEOBody*& reduced, int& nbUnresolved);
  HRESULT AddWire(Network& network, const Network::Wire& wire, ZEOBody& reduced, ZEOListPtrZEOGeometry& deleted);
  bool LiesInJoint(const Network::Wire& wire, const ZEOMathPoint& joint) const;
  HRESULT RebuildWire(const ZEOWire& wire, ZEOVertex* const ends[2], ZEOBody*& reduced);
  bool Repair(ZEOBody*& body, ZEOQDPolyWorkingObjects& working);

  // Found once per run from the input body and then used for all passes, so that each pass is
  // repaired on the same plane.
  std::optional<ZEOMathPlane> _Plane;
  int _NbIterations = 0;
};

// Runs passes until nothing is left to merge, the last pass left no short wire unresolved and
// needed no repair, or the limit is reached. A failed or interrupted pass ends the run before
// SetResult.
int ZEOQDPolyWireBodyReducerTopExt::RunOperator() {
  Clear();
  PolyWireCapture(&_Body, "input_Reducer.poly", GetSoftwareConfiguration());
  _Plane = FindPlane();
  ZEOQDPolyWorkingObjects working;
  ZEOBody* body = &_Body;
  int nbUnresolved = 0;
  // At least one pass runs, even if the option is 0 or negative.
  const int nbPasses = std::max(options.nbMaxIterations, 1);
  for (_NbIterations = 1; _NbIterations <= nbPasses; ++_NbIterations) {
    ZEOBody* reduced = nullptr;
    const HRESULT code = Reduce(*body, reduced, nbUnresolved);
    // One share is kept for the time after the last pass: with 3 passes, the values are 25, 50 and
    // 75.
    if (code < 0 || SetProgressionValue(100.0 * _NbIterations / (nbPasses + 1)) < 0) return E_FAIL;
    // The body of the previous pass is the result then. The count of unresolved wires also stays
    // that of the previous pass.
    if (code == S_FALSE) break;
    body = working.Add(reduced);
    // Repair replaces the body if it changed something. The projection may create new junctions
    // and short wires, so a repaired body gets another pass even if no wire was unresolved.
    const bool isRepaired = _Plane && Repair(body, working);
    if (HasBeenInterrupted()) return E_FAIL;
    if (nbUnresolved == 0 && !isRepaired) break;
  }
  // If the loop ran to its limit, the counter is one too high: after 3 passes it stands at 4.
  _NbIterations = std::min(_NbIterations, nbPasses);
  if (nbUnresolved > 0) {
    ZEOKVXOutput::GetOut()
        << "ZEOQDPolyWireBodyReducerTopExt::ComputeIterativeReduction : Missing reduction at iteration number #"
        << _NbIterations << " with " << nbUnresolved << "unresolved wires !\n";
  }
  // Leaves the operator without a result, which DumpOutputExt has to expect.
  if (body->GetNbDomains() == 0) return S_OK;  // all wires were too short
  SetResult(working.Release(body));
  PolyWireCapture(body, "result_reducer.poly", GetSoftwareConfiguration());
  return S_OK;
}

// A given distance is raised to the resolution if it is smaller, so 0 or a negative value still
// gives a positive threshold. The margin added to it makes a wire of exactly the minimal distance
// short, although the comparisons are strict.
double ZEOQDPolyWireBodyReducerTopExt::GetThreshold() const {
  const double least = options.minimalDistance
                           ? std::max(_Tolerance.ResolutionForLengthTest(), *options.minimalDistance)
                           : _Tolerance.LargeResolutionForLengthTest();
  return least + _Tolerance.LargeEpsgForLengthTest();
}

// ---------------------------------------------------------------------------------------------------------------------
// One pass

// Returns S_FALSE if there are no junctions to merge.
HRESULT ZEOQDPolyWireBodyReducerTopExt::Reduce(ZEOBody& body, ZEOBody*& reduced, int& nbUnresolved) {
  for (const ZEOCell* cell : body.GetCells(1)) {
    const auto& edge = static_cast<const ZEOEdge&>(*cell);
    // The graph is built from vertices, and AddWire takes a missing vertex as a sign that a joint
    // still has to make its own. Edges without vertices must therefore be refused before.
    if (!edge.GetStartVertex() || !edge.GetEndVertex()) return E_FAIL;
  }
  Network network(body);
  network.FindShortWires(GetThreshold(), options.isCurvilinear);
  network.MergeNodes(GetThreshold());
  if (network.joints.empty()) return S_FALSE;

  ZEOQDPolyWorkingObjects working;
  reduced = working.Add(_PolyFactory.CreateBody());
  ZEOListPtrZEOGeometry deleted;
  nbUnresolved = 0;
  for (const Network::Wire& wire : network.wires) {
    // Wires are added in the order of the old body. Joints make their vertices on the way, so the
    // network changes during this loop.
    if (AddWire(network, wire, *reduced, deleted) < 0) return E_FAIL;
    const auto isLeft = [&](int node) { return network.nodes[node].joint < 0; };
    // A short wire with one merged end isn't counted, as it is rebuilt to end at the joint and
    // measured again if there is a next pass.
    nbUnresolved += wire.isShort && isLeft(wire.ends[0]) && isLeft(wire.ends[1]);
  }
  // Reported together at the end, so a pass that fails on a wire reports no deletion.
  ReportDeletion(deleted);
  // Keeps the body from being discarded with the working objects of this pass; RunOperator adds it
  // to its own.
  working.Release(reduced);
  return S_OK;
}

// Treats a wire in one of three ways: it is taken over as it is if neither end was merged, dropped
// if it shrinks into a joint, or rebuilt between its new ends.
HRESULT ZEOQDPolyWireBodyReducerTopExt::AddWire(Network& network, const Network::Wire& wire, ZEOBody& reduced,
                                                ZEOListPtrZEOGeometry& deleted) {
  const int joints[] = {network.nodes[wire.ends[0]].joint, network.nodes[wire.ends[1]].joint};
  if (joints[0] < 0 && joints[1] < 0) return reduced.AddDomain(*wire.wire);
  // Equal numbers mean a real joint here, as two unmerged ends have already returned. A long wire
  // whose ends were merged must not be lost: it fails the second test and is rebuilt as a closed
  // wire.
  if (joints[0] == joints[1] && LiesInJoint(wire, network.joints[joints[0]].point)) {
    for (ZEOEdge* edge : wire.wire->GetOrientedCells<ZEOEdge>()) deleted.Append(edge);
    return S_OK;
  }
  ZEOVertex* ends[2];
  for (const int end : {0, 1}) {
    // A reference, so that a vertex made below is stored in the joint. Later wires that end there
    // then share it; with a copy, each would get its own vertex and the network would fall apart.
    ZEOVertex*& vertex = joints[end] < 0 ? network.nodes[wire.ends[end]].vertex : network.joints[joints[end]].vertex;
    if (!vertex) vertex = _ToolKit.BuildPolyVertexInSpace(network.joints[joints[end]].point);
    ends[end] = vertex;
  }
  // The builders take a reference to a pointer and add to the body it points to, so they need a
  // variable of their own.
  ZEOBody* body = &reduced;
  return RebuildWire(*wire.wire, ends, body);
}

// Returns whether the wire's inner points are no farther from the joint than the threshold.
bool ZEOQDPolyWireBodyReducerTopExt::LiesInJoint(const Network::Wire& wire, const ZEOMathPoint& joint) const {
  const double threshold = GetThreshold();
  int rank = 0;
  for (const auto& [edge, inWire] : wire.wire->GetOrientedCells<ZEOEdge>()) {
    ++rank;
    const ZEOListValZEOMathPoint points = edge->GetPolyPoints(inWire);
    // Leaves out the first and last point of the wire, as both ends move to the joint anyway. A
    // wire with a single bar has 2 points, so k would run from 2 to 1: nothing is tested and the
    // wire lies in the joint, whatever its length.
    const int first = rank == 1 ? 2 : 1, last = points.Size() - (rank == wire.wire->GetNbEdges() ? 1 : 0);
    for (int k = first; k <= last; ++k) {
      if (points[k].SquareDistanceTo(joint) > threshold * threshold) return false;
    }
  }
  return true;
}

// Tries to bend the wire to its new ends if the options ask for it, and otherwise, or if that
// fails, builds it without a transformation.
HRESULT ZEOQDPolyWireBodyReducerTopExt::RebuildWire(const ZEOWire& wire, ZEOVertex* const ends[2], ZEOBody*& reduced) {
  ZEOQDPolyOrientedCells all;
  all.Append(wire);
  const auto& [edges, orientations] = all;
  ZEOListPtrZEOCell made;
  // A null pointer stands for no limit of influence, as set by SetTransfoModeNoLimit.
  const double* radius = options.influenceRadius ? &*options.influenceRadius : nullptr;
  // Closed edges can't be transformed, as no shape fits both their ends.
  const bool isBent =
      options.transforms && _ToolKit.TransformAndBuildWireBodyBetweenPolyVertices(
                                edges, orientations, ends, reduced, 1, radius, _Plane ? &*_Plane : nullptr, &made) >= 0;
  if (!isBent && _ToolKit.BuildWireBodyBetweenPolyVertices(edges, orientations, ends, nullptr, 0, reduced, &made) < 0) {
    return E_FAIL;
  }
  // Old and new edges are paired by position, which only makes sense if there are equally many.
  // Otherwise no modification is reported. Edges that were reused are skipped.
  for (int k = 1; made.Size() == edges.Size() && k <= edges.Size(); ++k) {
    if (made[k] != edges[k]) Report(ZEOKVXJournal::Modification, {edges[k]}, {made[k]});
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Between passes

// Replaces wires that now cross or cover each other on the plane by their projection, which is a clean graph. If the
// projection fails, nothing changes. Returns whether the body has changed.
bool ZEOQDPolyWireBodyReducerTopExt::Repair(ZEOBody*& body, ZEOQDPolyWorkingObjects& working) {
  ZEOQDPolySubOperator project(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarProjectionTopOper(&_PolyFactory, topData, body, *_Plane);
  });
  if (!project) return false;
  project->SetOptimizerMode(0);
  project->EnableEventsCounter();
  project->EnableModificationJournalType();
  // The body is only replaced further down, so the caller keeps a valid one on failure.
  if (TrySubOperator(project, 90, 95) != S_OK) return false;
  // Without merges or splits the projection found nothing to repair. Returning true would cost
  // RunOperator another pass for nothing.
  if (project->GetNbMergedVertices() + project->GetNbMergedEdges() + project->GetNbSplitEdges() == 0) return false;
  // Links the edges of the pass to those of the projection, so that the journal leads on to the
  // new body.
  InsertJournalOf(project);
  body = working.Add(project.TakeResult());
  return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dumps

void ZEOQDPolyWireBodyReducerTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  // The order of these calls is the order of the fields in the record, so moving one changes the
  // format.
  record.Boolean("_InputBodyDeclaredAsPlanar", _IsDeclaredPlanar);
  const bool hasDistance = record.Optional("_InputMinDistHasBeenSet", options.minimalDistance);
  const bool hasPlane = record.Optional("_InputMathPlaneHasBeenSet", _GivenPlane);
  // The mode is only recorded along with a distance, although it is also used with the default
  // threshold.
  if (hasDistance) {
    record.Boolean("_CurvilinearMode", options.isCurvilinear, 2);
    record.Length("_MinimalDistance", *options.minimalDistance);
  }
  record.Long("_NbMaxIterations", options.nbMaxIterations, 2);
  if (hasPlane) record.Plane("_RefMathPlane", *_GivenPlane);
  record.Boolean("TransformationMode", options.transforms, 3);
  if (record.Optional("WithInfluenceRadius", options.influenceRadius, 3)) {
    record.Double("InfluenceRadius", *options.influenceRadius, 3);
  }
}

void ZEOQDPolyWireBodyReducerTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  const char* const mode = options.isCurvilinear ? " Curvilinear" : " Euclidian";
  DumpWires(out, "#   ZEOQDPolyWireBodyReducer   ");
  if (options.minimalDistance) {
    out << "  * Input Minimal Distance = " << *options.minimalDistance << " in" << mode << " distance Mode \n";
  } else {
    out << "  * Minimal Distance not set, default value = " << _Tolerance.LargeResolutionForLengthTest()
        << ", in default distance mode:" << mode << "\n";
  }
  out << "  * Nb max iterations = " << options.nbMaxIterations << "\n";
  if (options.transforms) {
    out << "  * TransformationMode is ACTIVATED.";
    if (options.influenceRadius) {
      out << " With an influence radius = " << *options.influenceRadius << "\n";
    } else {
      out << " Without and influence radius.\n";
    }
  }
  out << "# -----------------------------\n\n";
}

void ZEOQDPolyWireBodyReducerTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  out << " ZEOQDPolyWireBodyReducerTopExt::DumpOutput\n\n";
  // There is no result after a failure or if all wires vanished.
  if (!GetResult()) return;
  const int nbInput = _Body.GetNbDomains(), nbOutput = GetResult()->GetNbDomains();
  out << " Number of output wires = " << kvxsetw(4) << nbOutput << " compared to " << kvxsetw(4) << nbInput
      << " input wires, diff = " << kvxsetw(4) << nbInput - nbOutput << "\n\n Number of iterations = " << kvxsetw(4)
      << _NbIterations << "\n\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyWireBodyReducerTopOper)

using Oper = ZEOQDPolyWireBodyReducerTopOper;

void Oper::SetMinimalDistance(double distance, unsigned char curvilinear) {
  GetExtension().options.minimalDistance = distance;
  GetExtension().options.isCurvilinear = curvilinear;
}
void Oper::SetRefMathPlane(const ZEOMathPlane& plane) { GetExtension().SetRefMathPlane(plane); }
void Oper::SetNbMaxIterations(int count) { GetExtension().options.nbMaxIterations = count; }
// A radius that isn't above the least one turns transformations off altogether, rather than
// bending wires within a tiny range. It also overrides an earlier SetTransfoModeNoLimit.
void Oper::SetImpactLimitDistance(const double& radius) {
  const bool isLarge = radius > GetExtension().GetLeastRadius();
  GetExtension().options.transforms = isLarge;
  GetExtension().options.influenceRadius = isLarge ? std::optional(radius) : std::nullopt;
}
void Oper::SetTransfoModeNoLimit() {
  GetExtension().options.transforms = 1;
  GetExtension().options.influenceRadius.reset();
}

Oper* ZEOCreatePolyWireBodyReducerTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                          unsigned char declaredPlanar) {
  // Refuses unsuitable bodies before an operator exists, so callers must expect null.
  if (!ZEOQDPolyWireBodyReducerTopExt::IsOperand(body)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *body, declaredPlanar);
}
ZEOPolyhedralWireBodyReducer* ZEOCreatePolyhedralWireBodyReducer(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                 ZEOBody* body, unsigned char declaredPlanar) {
  return ZEOCreatePolyWireBodyReducerTopOper(factory, topData, body, declaredPlanar);
}
ZEOPolyhedralWireBodyReducer* ZEOCreatePlanarPolyWireBodyReducer(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                 ZEOBody* body) {
  return ZEOCreatePolyWireBodyReducerTopOper(factory, topData, body, 1);
}

// Creates the operator from the stream's input body. The planar flag is passed as 0 here, as it is
// itself a field of the record.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyWireBodyReducer(ZEOKVXStream& stream, short level,
                                                                        short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  return loader.Finish(ZEOCreatePolyWireBodyReducerTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                           loader.GetChangedInput<ZEOBody>(1), 0));
}
