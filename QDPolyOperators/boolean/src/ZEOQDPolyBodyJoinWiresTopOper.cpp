/*
 * Joins the wires of several bodies into one polyhedral body by merging wire ends that lie closer
 * together than a tolerance. The run converts operands that aren't polyhedral, collects the wire
 * ends, groups the close ones and rebuilds the edges around one new vertex per group. The list of
 * ends and the map from old to joined vertices are shared by these steps, so their order matters.
 * Collapsed edges and ends that disappear are reported as deletions.
 */
#include "public/ZEOQDPolyBodyJoinWiresTopOper.h"

#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOBodyDuplicator.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOConverterToPolyhedralBody.h"

class ZEOQDPolyBodyJoinWiresTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyJoinWiresTopExt, "PolyBodyJoinWires")

  struct Options {
    // Ends are joined only if they are strictly closer than this, so 0 joins nothing. The default
    // is the resolution of the factory.
    double joinTolerance;
    bool isClientTolerance = false;
    bool duplicatesBodies = false;
  };

  ZEOQDPolyBodyJoinWiresTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, const ZEOListPtrZEOBody& bodies)
      : ZEOQDPolyOperTopExt(factory, topData), options{_Tolerance.GetResolution()}, _Operands(bodies) {}

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

  Options options;

 private:
  HRESULT ConvertOperands(ZEOQDPolyWorkingObjects& working);
  void CollectEnds();
  void JoinEnds(ZEOQDPolyWorkingObjects& working);
  ZEOBody* BuildResult(ZEOQDPolyWorkingObjects& working);
  ZEOEdge* MoveEdge(ZEOEdge& edge);
  ZEOBody* DuplicateResult(ZEOBody& result, ZEOQDPolyWorkingObjects& working);
  void ReportVanishedEnds(const ZEOBody& result);

  const ZEOListPtrZEOBody _Operands;

  // State of the run.
  ZEOListPtrZEOBody _PolyOperands;
  struct End {
    ZEOVertex* vertex;
    const ZEOBody* operand;  // the first one that has it
  };
  std::vector<End> _Ends;          // of all wires, each vertex once
  ZEOMapOfPtrToPtr _JoinedVertex;  // from ends that were joined to the vertex that replaces them
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyBodyJoinWiresTopExt::RunOperator() {
  Clear();
  // Has to outlive all the steps, because _PolyOperands, _Ends and _JoinedVertex keep plain
  // pointers to objects that are added here.
  ZEOQDPolyWorkingObjects working;
  if (ConvertOperands(working) < 0) return E_FAIL;
  CollectEnds();
  JoinEnds(working);
  ZEOBody* result = BuildResult(working);
  if (!result) return S_OK;
  // Comes before the duplication because it looks up the original vertices in the result, while
  // the copy has new ones in place of ends that weren't joined.
  ReportVanishedEnds(*result);
  if (options.duplicatesBodies) result = DuplicateResult(*result, working);
  SetResult(working.Release(result));
  return S_OK;
}

HRESULT ZEOQDPolyBodyJoinWiresTopExt::ConvertOperands(ZEOQDPolyWorkingObjects& working) {
  _PolyOperands.RemoveAll();
  for (ZEOBody* operand : _Operands) {
    if (ZEOQDPolyArePolyhedral(operand)) {
      _PolyOperands.Append(operand);
      continue;
    }
    ZEOQDPolySubOperator converter(MakeChildTopData(), [&](ZEOTopData* topData) {
      return ZEOCreateConverterToPolyhedralBody(&_PolyFactory, topData, operand);
    });
    if (converter) converter->SetJournalType(ZEOKVXJournal::Modification);
    // Even a success code such as S_FALSE ends the run, since the result is taken right after.
    if (RunSubOperator(converter, 0.0, 20.0) != S_OK) return E_FAIL;
    InsertJournalOf(converter);
    _PolyOperands.Append(working.Add(converter.TakeResult()));
  }
  return S_OK;
}

// A vertex at which several wires end is kept once. Kept twice, it would be at distance 0 from
// itself, and JoinEnds would replace it by a new vertex although nothing had to be joined.
void ZEOQDPolyBodyJoinWiresTopExt::CollectEnds() {
  _Ends.clear();
  ZEOSetOfPtr known;
  for (const ZEOBody* operand : _PolyOperands) {
    for (const ZEODomain* domain : operand->GetDomains(1)) {
      ZEOVertex* ends[2] = {};
      static_cast<const ZEOWire*>(domain)->GetExtremities(ends[0], ends[1]);
      for (ZEOVertex* end : ends) {
        if (end && known.Insert(end) == S_OK) _Ends.push_back({end, operand});
      }
    }
  }
}

// Merges ends that are connected by pairs of close ends.
void ZEOQDPolyBodyJoinWiresTopExt::JoinEnds(ZEOQDPolyWorkingObjects& working) {
  // With tolerance 0.1, ends at 0, 0.08 and 0.16 on a line become one vertex, although the outer
  // two are 0.16 apart. Only wire ends take part, so an end close to an inner vertex of another
  // wire isn't joined to it.
  _JoinedVertex.RemoveAll();
  const int nbEnds = static_cast<int>(_Ends.size());
  std::vector<ZEOMathPoint> points(nbEnds);
  std::vector<ZEOMathBox> boxes(nbEnds);
  for (int end = 0; end < nbEnds; ++end) {
    _Ends[end].vertex->GetPoint(points[end]);
    boxes[end].Add(points[end]);
  }
  ZEOBoxTree tree;
  // The pair functions below receive positions in the tree, which endAt translates into indices of
  // _Ends.
  const std::vector<int> endAt = tree.Build(boxes);
  ZEODisjointSets groups(nbEnds);
  const double tolerance = options.joinTolerance;
  tree.ForEachOwnPair(
      [&](const ZEOMathBox& a, const ZEOMathBox& b) { return a.SquareDistanceTo(b) < tolerance * tolerance; },
      [&](int a, int b) {
        if (points[endAt[a]].DistanceTo(points[endAt[b]]) < tolerance) groups.Join(endAt[a], endAt[b]);
      });

  std::vector<std::vector<int>> members(nbEnds);
  for (int end = 0; end < nbEnds; ++end) members[groups.Find(end)].push_back(end);
  for (const std::vector<int>& group : members) {
    if (group.size() < 2) continue;
    ZEOMathVector sum;
    // The mean is taken over offsets from the first point, which keeps the sum small far from the
    // origin. For 0, 0.08 and 0.16 the offsets add up to 0.24, and a third of that puts the vertex
    // at 0.08.
    for (const int end : group) sum = sum + (points[end] - points[group[0]]);
    const ZEOMathPoint mean = points[group[0]] + sum / static_cast<double>(group.size());
    ZEOVertex* joined = working.Add(_ToolKit.BuildPolyVertexInSpace(mean));
    // Ends left alone don't enter the map, and the later steps take a missing entry as not joined.
    for (const int end : group) _JoinedVertex.Insert(_Ends[end].vertex, joined);
  }
}

ZEOBody* ZEOQDPolyBodyJoinWiresTopExt::BuildResult(ZEOQDPolyWorkingObjects& working) {
  ZEOQDPolyOrientedCells edges;
  ZEOListPtrZEOGeometry vanished;
  for (const ZEOBody* operand : _PolyOperands) {
    for (const ZEODomain* wire : operand->GetDomains(1)) {
      for (const auto& [edge, orientation] : wire->GetOrientedCells<ZEOEdge>()) {
        ZEOEdge* moved = MoveEdge(*edge);
        // Null stands for a collapsed edge, but also for one that the toolkit returned no
        // duplicate of.
        if (!moved) {
          vanished.Append(edge);
          continue;
        }
        // Only new edges are handed to the working objects. An edge that wasn't moved is shared
        // with its operand.
        edges.Append(*(moved == edge ? moved : working.Add(moved)), orientation);
      }
    }
  }
  ReportDeletion(vanished);
  return working.Add(CreateBodyFromListOfCells(edges));
}

// Returns the edge itself if its ends weren't joined, or null if nothing is left of it. A long edge whose ends were
// joined to each other becomes closed.
ZEOEdge* ZEOQDPolyBodyJoinWiresTopExt::MoveEdge(ZEOEdge& edge) {
  // Both vertices are looked up, since an edge can meet a joined vertex on either side, and a wire
  // of one edge on both.
  ZEOVertex* vertices[] = {edge.GetStartVertex(), edge.GetEndVertex()};
  bool isMoved = false;
  for (ZEOVertex*& vertex : vertices) {
    auto* joined = static_cast<ZEOVertex*>(_JoinedVertex.Get(vertex));
    if (!joined) continue;
    vertex = joined;
    isMoved = true;
  }
  if (!isMoved) return &edge;
  // Equal vertices alone don't mean that the edge is gone. With tolerance 0.1, a lone edge of
  // length 0.05 gets its ends joined and vanishes, while a bent one of length 5 with ends 0.05
  // apart stays as a closed edge.
  if (vertices[0] == vertices[1] && edge.GetLength() <= options.joinTolerance) return nullptr;
  ZEOEdge* moved = _ToolKit.DuplicateEdgeBetweenPolyVertices(edge, vertices);
  if (moved) Report(ZEOKVXJournal::Modification, {&edge}, {moved});
  return moved;
}

// Copies the ends that weren't joined, and the edges that meet there.
ZEOBody* ZEOQDPolyBodyJoinWiresTopExt::DuplicateResult(ZEOBody& result, ZEOQDPolyWorkingObjects& working) {
  for (const End& end : _Ends) {
    // Joined ends are new vertices already. The others have to be touched before the duplicator
    // runs on the result.
    if (!_JoinedVertex.Contains(end.vertex)) end.vertex->Touch(result);
  }
  ZEOBody* copy = working.Add(_PolyFactory.CreateBody());
  const ZEORef duplicator(copy->CreateDuplicator(result, ZEOTopData(GetSoftwareConfiguration(), GetWorkingJournal())));
  // If Run returns 0, the result itself is used and the copy just stays with the working objects.
  return duplicator->Run() != 0 ? copy : &result;
}

// Reports ends that aren't ends of the result any more. Journals only contain vertices at which wires end.
void ZEOQDPolyBodyJoinWiresTopExt::ReportVanishedEnds(const ZEOBody& result) {
  ZEOListPtrZEOGeometry vanished;
  for (const auto& [vertex, operand] : _Ends) {
    // An end can vanish without being joined: if two operands share it from the start, it lies
    // between two edges of the result and is no longer on the border.
    const bool isEnd = result.IsHolding(*vertex) && vertex->IsOnBorder(result);
    // A vertex where two wires of the same operand meet may not have been on its border before, so
    // the operand is asked too.
    if (!isEnd && vertex->IsOnBorder(*operand)) vanished.Append(vertex);
  }
  ReportDeletion(vanished);
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyBodyJoinWiresTopExt::RequireDefinitionOfInputAndOutputObjects() {
  for (ZEOBody* operand : _Operands) AddInputBody(operand, ZEOChangedInput);
}

void ZEOQDPolyBodyJoinWiresTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 1);
  record.Short("ClientSpecTol", options.isClientTolerance);
  double tolerance = options.joinTolerance;
  record.Length("JoinTolerance", tolerance);
  // A recorded default isn't taken over, so the resolution of the current factory stays in force.
  if (options.isClientTolerance) options.joinTolerance = tolerance;
  short duplicates = options.duplicatesBodies;
  record.Short("DuplicateBodies", duplicates);
  options.duplicatesBodies = duplicates == 1;
}

void ZEOQDPolyBodyJoinWiresTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyBodyJoinWires     ", GetSoftwareConfiguration());
  for (int rank = 1; rank <= _Operands.Size(); ++rank) {
    out << "  * Operand " << kvxsetw(2) << rank << " = " << ZEOQDPolyNameAndTag{_Operands[rank]} << "\n";
  }
  out << "\n  JoinWires Tolerance = " << kvxsetw(6) << options.joinTolerance
      << (options.isClientTolerance ? " specified by the caller of ZEOQDPolyBodyJoinWiresTopOper.\n"
                                    : " default value equals to the resolution of the input ZEOGeoFactory\n")
      << (options.duplicatesBodies ? " DuplicateBodies = TRUE\n" : " DuplicateBodies = FALSE\n");
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyJoinWiresTopOper)

void ZEOQDPolyBodyJoinWiresTopOper::SetTolerance(double tolerance) {
  GetExtension().options.joinTolerance = tolerance;
  GetExtension().options.isClientTolerance = true;
}
void ZEOQDPolyBodyJoinWiresTopOper::SetDuplication(unsigned char on) { GetExtension().options.duplicatesBodies = on; }

// Returns null unless at least one body is polyhedral and each of the others is compliant and no
// infinite line. So a polyhedral body with a compliant exact one is accepted, while two exact
// bodies or an empty list are refused.
ZEOQDPolyBodyJoinWiresTopOper* ZEOCreatePolyBodyJoinWiresTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                 const ZEOListPtrZEOBody& bodies) {
  bool hasPolyhedral = false;
  for (const ZEOBody* body : bodies) {
    unsigned char isInfiniteLine = 0;
    ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
    if (ZEOQDPolyArePolyhedral(body)) {
      hasPolyhedral = true;
    } else if (!ZEOTopBodyTools::IsBodyPolyLinearCompliant(configuration, body, &isInfiniteLine) || isInfiniteLine) {
      return nullptr;
    }
  }
  if (!hasPolyhedral) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyBodyJoinWiresTopOper>(factory, topData, bodies);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyJoinWires(ZEOKVXStream& stream, short level,
                                                                      short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  return loader.Finish(ZEOCreatePolyBodyJoinWiresTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                         loader.Select<ZEOBody>(loader.GetChangedInputs())));
}
