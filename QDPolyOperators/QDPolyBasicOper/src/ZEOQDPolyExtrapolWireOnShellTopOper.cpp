/*
 * Lengthens wires that lie on a shell until they reach its free border. For each given end, a
 * straight segment along the tangent is projected onto the shell, the projected wire that starts
 * at the end is found, and its edges are followed up to the border. The first of these edges is
 * rebuilt to share the vertex of the old wire, so that old and new edges connect. The chains are
 * collected for all ends first, and then one body is built from all wires and their extensions.
 * Creations are reported along the way, and the replaced ends once the result exists.
 */
#include "public/ZEOQDPolyExtrapolWireOnShellTopOper.h"

#include <algorithm>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyDirectionalProjectionTopOper.h"

// Extends each wire by a segment from its end, which it projects onto the shell.
class ZEOQDPolyExtrapolWireOnShellTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyExtrapolWireOnShellTopExt, "PolyExtrapolWireOnShell")

  ZEOQDPolyExtrapolWireOnShellTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& wireBody,
                                     ZEOBody& shell, const ZEOListPtrZEOCell& vertices,
                                     const ZEOListPtrZEODomain& wires)
      : ZEOQDPolyOperTopExt(factory, topData), _WireBody(wireBody), _Shell(shell), _Vertices(vertices), _Wires(wires) {}

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  // The edges by which a wire is extended at one end, in the order and direction of the wire.
  struct Extension {
    // BuildResult compares this address with the domains of the wire body, so it has to be a wire
    // of that very body.
    const ZEODomain* wire;
    bool isAtStart;
    ZEOQDPolyOrientedCells chain;
  };

  // The new edges are working objects until the result holds them.
  HRESULT Extend(ZEOVertex& end, const ZEOWire& wire, double start, double share, ZEOQDPolyWorkingObjects& working,
                 Extension& extension);
  ZEOBody* BuildSegment(ZEOVertex& end, const ZEOMathDirection& direction) const;
  // Returns the wire that starts at the end, reversed if necessary, or null if there is none.
  ZEOWire* FindPath(const ZEOBody& projected, const ZEOVertex& end) const;
  // Replaces the first vertex of the edge by the end of the wire.
  ZEOEdge* JoinToEnd(ZEOEdge& edge, short orientation, ZEOVertex& end) const;
  void ReportCreation(ZEOCell& created, ZEOVertex& end);
  ZEOBody* BuildResult(const std::vector<Extension>& extensions) const;

  ZEOBody& _WireBody;
  ZEOBody& _Shell;
  const ZEOListPtrZEOCell _Vertices;
  // Paired with the vertices by rank. A wire that is extended at both ends is therefore listed
  // twice.
  const ZEOListPtrZEODomain _Wires;  // the wire that ends at each vertex
};

using Ext = ZEOQDPolyExtrapolWireOnShellTopExt;

int Ext::RunOperator() {
  Clear();
  // The loop reads both lists with the same rank, so their sizes must agree.
  if (_Vertices.Size() != _Wires.Size()) return E_FAIL;
  // The sub-operators share the range from 0 to 90 evenly. Three vertices get 0 to 30, 30 to 60
  // and 60 to 90. The maximum avoids a division by zero for an empty list.
  const double share = 90.0 / std::max(1, _Vertices.Size());
  // It lives outside the loop because the chains point to edges that it holds, and these are
  // needed until BuildResult has run.
  ZEOQDPolyWorkingObjects working;
  std::vector<Extension> extensions;
  for (int rank = 1; rank <= _Vertices.Size(); ++rank) {
    auto* end = ZEOKVXCast<ZEOVertex>(_Vertices[rank]);
    const auto* wire = ZEOKVXCast<ZEOWire>(_Wires[rank]);
    if (!end || !wire) return E_FAIL;
    Extension extension{.wire = wire, .isAtStart = false, .chain = {}};
    if (Extend(*end, *wire, share * (rank - 1), share, working, extension) < 0) return E_FAIL;
    extensions.push_back(std::move(extension));
  }
  ZEOBody* result = BuildResult(extensions);
  SetResult(result);
  if (!result) return E_FAIL;
  // The old ends now lie between an old edge and a new one and no longer end the wire, so they are
  // reported as deleted. This comes last, so that a run without a result doesn't report it.
  ReportDeletion(_Vertices);
  return S_OK;
}

HRESULT Ext::Extend(ZEOVertex& end, const ZEOWire& wire, double start, double share, ZEOQDPolyWorkingObjects& working,
                    Extension& extension) {
  ZEOVertex* ends[2];
  ZEOMathDirection tangents[2];
  // The wire must have two ends, and the vertex must be one of them. They are compared by address,
  // so another vertex at the same place is refused.
  if (wire.GetExtremities(ends[0], ends[1], tangents) != 2 || (&end != ends[0] && &end != ends[1])) {
    return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  }
  extension.isAtStart = &end == ends[0];

  ZEOListPtrZEOFace faces;
  ZEOListValZEOMathDirection normals;
  ZEOMathDirection normal;
  // Where several faces meet at the end, each may have its own normal. Their average gives a
  // single direction for the projection.
  if (_ToolKit.RetrieveNormalsAtVertexLyingOn(end, _Shell, faces, normals, 2) < 0 ||
      ZEOQDPolyBasicToolKit::ComputeAverageOfNormals(normals, normal) < 0) {
    return Fail("TopOpInNoIntersection", "ZEOTopologicalOperators");
  }
  // Both tangents follow the direction of the wire, so the one at the start points into it and is
  // negated. For a wire from (0,0,0) to (10,0,0), the start is extended towards negative x and the
  // end towards positive x.
  ZEOBody* segment = working.Add(BuildSegment(end, extension.isAtStart ? -tangents[0] : tangents[1]));
  ZEOQDPolySubOperator project(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyDirectionalProjectionTopOper(&_PolyFactory, topData, segment, &_Shell, normal);
  });
  // This has to precede the run. JoinToEnd and ReportCreation later ask the projected edges what
  // they lie on.
  if (project) project->SetLyingOnMode(1);
  if (RunSubOperator(project, start, start + share) != S_OK) return E_FAIL;
  ZEOWire* path = FindPath(*working.Add(project.TakeResult()), end);
  if (!path) return Fail("TopOpInNoIntersection", "ZEOTopologicalOperators");

  ZEOQDPolyOrientedCells leaving;
  bool isAtBorder = false;
  for (const auto& [edge, orientation] : path->GetOrientedCells<ZEOEdge>()) {
    // Edges past the first arrival at the border are dropped, as the segment was made long enough
    // to overshoot.
    if (isAtBorder) break;
    // The path starts at a projected vertex, not at the end itself, so its first edge is replaced
    // by one that does start there. The edges after it are taken as they are.
    ZEOEdge* joined = leaving.cells.Size() == 0 ? working.Add(JoinToEnd(*edge, orientation, end)) : edge;
    if (!joined) return E_FAIL;
    leaving.Append(*joined, orientation);
    ReportCreation(*joined, end);
    // The far vertex in the direction of travel. It can be read from the original edge, because
    // JoinToEnd passes that vertex on to the new one.
    ZEOVertex& arrival = orientation == 1 ? *edge->GetEndVertex() : *edge->GetStartVertex();
    bool isTouching = false;
    isAtBorder = ZEOQDPolyExpertToolKit::LiesOnFreeBorder(arrival, _Shell, isTouching) && isTouching;
    // This vertex is the new end of the wire.
    if (isAtBorder) ReportCreation(arrival, end);
  }
  if (!isAtBorder) return Fail("TopOpInNoIntersection", "ZEOTopologicalOperators");  // with the border
  // The path leads away from the wire, but at the start the result has to run towards it. Edges a
  // and b with orientations 1 and -1 become b and a with 1 and -1: the order is reversed, and each
  // sign is flipped.
  if (extension.isAtStart) {
    leaving.cells.Reverse();
    leaving.orientations.Reverse();
    for (int& orientation : leaving.orientations) orientation = -orientation;
  }
  extension.chain = std::move(leaving);
  return S_OK;
}

// The segment is longer than the shell.
ZEOBody* Ext::BuildSegment(ZEOVertex& end, const ZEOMathDirection& direction) const {
  ZEOMathBox box;
  ZEOMathPoint low, high, from;
  if (_Shell.GetBoundingBox(box) < 0 || box.GetExtremities(low, high) < 0 || end.GetPoint(from) < 0) return nullptr;
  // The length is the diagonal of the bounding box: corners (0,0,0) and (3,4,0) give 5. No two
  // points in the box are farther apart, so from an end on the shell the segment spans it in any
  // direction. The end itself serves as the first vertex.
  ZEOVertex* const vertices[2] = {&end, _ToolKit.BuildPolyVertexInSpace(from + low.DistanceTo(high) * direction)};
  ZEOBody* segment = nullptr;
  _ToolKit.BuildLinearBodyBetweenPolyVertices(vertices, segment);
  return segment;
}

// The projection may yield several wires, so the path is recognised by the distance of its
// extremities from the end. It is null if none is close enough, which makes the extension fail.
ZEOWire* Ext::FindPath(const ZEOBody& projected, const ZEOVertex& end) const {
  ZEOMathPoint from;
  end.GetPoint(from);
  // If the end lies on a bar of the mesh, its image may be a resolution away.
  double nearest = 2 * _Tolerance.GetResolution();
  ZEOWire* path = nullptr;
  for (ZEODomain* domain : projected.GetDomains(1)) {
    auto* wire = static_cast<ZEOWire*>(domain);
    // Vertices are numbered from 0 to the number of edges, so these two are the extremities.
    for (const int rank : {0, wire->GetNbEdges()}) {
      ZEOMathPoint place;
      wire->GetVertex(rank)->GetPoint(place);
      // Each hit lowers the limit, so the nearest wire wins. With a resolution of 0.001 the limit
      // starts at 0.002; a wire at 0.0015 is taken, then replaced by one at 0.0005. Closed wires
      // have no extremity to start from.
      if (wire->IsClosed() || place.DistanceTo(from) > nearest) continue;
      nearest = place.DistanceTo(from);
      path = wire;
    }
  }
  if (!path) return nullptr;
  ZEOMathPoint first, last;
  path->GetVertex(0)->GetPoint(first);
  path->GetVertex(path->GetNbEdges())->GetPoint(last);
  // The caller walks the path from the end outwards, so a path whose last vertex is the nearer one
  // is turned round in place.
  if (last.DistanceTo(from) < first.DistanceTo(from)) path->Invert();
  return path;
}

ZEOEdge* Ext::JoinToEnd(ZEOEdge& edge, short orientation, ZEOVertex& end) const {
  // An edge with orientation 1 leaves from its start vertex, so that one is replaced. Otherwise
  // the path runs against the edge and its end vertex is replaced. The other vertex stays, which
  // keeps the link to the next edge.
  ZEOVertex* const vertices[2] = {orientation == 1 ? &end : edge.GetStartVertex(),
                                  orientation == 1 ? edge.GetEndVertex() : &end};
  ZEOEdge* joined = _ToolKit.DuplicateEdgeBetweenPolyVertices(edge, vertices);
  ZEOListPtrZEOCell supports;
  ZEOListPtrZEOGeometry geometries;
  edge.GetSupports(supports, geometries);
  // The supports are set on the new edge explicitly, as the journal looks for its sources there.
  // If the duplication failed, the loop is skipped and the caller gets null.
  for (int rank = 1; joined && rank <= supports.Size(); ++rank) {
    joined->SetLyingOn(*supports[rank], geometries[rank]);
  }
  return joined;
}

// The sources are the cells of the shell under the new cell, and the end that is extended.
void Ext::ReportCreation(ZEOCell& created, ZEOVertex& end) {
  ZEOKVXJournalList* journal = GetWorkingJournal();
  if (!journal) return;
  ZEOListPtrZEOCell supports;
  ZEOListPtrZEOGeometry sources{&end};
  created.IsLyingOn(_Shell, &supports);
  // Supports are translated into the cells that stand for them in reports. Several may lead to the
  // same cell, which is listed once.
  for (ZEOCell* support : supports) {
    ZEOListPtrZEOGeometry named;
    short dimension = 0;
    ZEOQDPolyOperBodyJournal::RetrieveBodyCellsForReporting(*support, _Shell, named, dimension);
    for (ZEOGeometry* cell : named) sources.AppendOnce(cell);
  }
  journal->ReportCreation(sources, &created);
}

// Goes through all wires of the body, so those without an extension are carried over unchanged. A
// wire with edges e1 and e2, chain a at its start and chain b at its end gives a, e1, e2, b. This
// relies on each chain already following the direction of its wire.
ZEOBody* Ext::BuildResult(const std::vector<Extension>& extensions) const {
  ZEOQDPolyOrientedCells all;
  for (const ZEODomain* wire : _WireBody.GetDomains(1)) {
    const auto appendExtension = [&](bool isAtStart) {
      for (const Extension& extension : extensions) {
        if (extension.wire == wire && extension.isAtStart == isAtStart) all.Append(extension.chain);
      }
    };
    appendExtension(true);
    for (const auto& [edge, orientation] : wire->GetOrientedCells<ZEOEdge>()) all.Append(*edge, orientation);
    appendExtension(false);
  }
  return CreateBodyFromListOfCells(all);
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void Ext::RequireDefinitionOfInputAndOutputObjects() {
  // The loader depends on these kinds and on this order: the wire body is the first changed input
  // and the shell the first body that is read. Vertices and wires must keep their order, since
  // they are paired by rank.
  AddInputBody(&_WireBody, ZEOChangedInput);
  AddInputBody(&_Shell, ZEOReadInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(_Vertices), ZEOReadInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(_Wires), ZEOReadInput);
}

void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 1);
  int nbVertices = _Vertices.Size();
  record.Short("NbVertices", nbVertices);
  // The vertices themselves come from the inputs. The recorded number serves as a check that as
  // many were found as were written.
  record.Require(nbVertices == _Vertices.Size());
}

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyExtrapolWireOnShell     ", GetSoftwareConfiguration());
  out << "  * WireBody to extrapol  = " << ZEOQDPolyNameAndTag{&_WireBody}
      << "\n  * Shell  = " << ZEOQDPolyNameAndTag{&_Shell} << "\n\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyExtrapolWireOnShellTopOper)

ZEOQDPolyExtrapolWireOnShellTopOper* ZEOCreatePolyExtrapolWireOnShellTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody* wire,
                                                                             ZEOBody* shell,
                                                                             const ZEOListPtrZEOCell& vertices,
                                                                             const ZEOListPtrZEODomain& wires) {
  // Both bodies are passed on as references, so null is refused here.
  if (!wire || !shell) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyExtrapolWireOnShellTopOper>(factory, topData, *wire, *shell, vertices,
                                                                         wires);
}

// The recorded inputs are the shell, the vertices, and the same number of wires.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyExtrapolWireOnShell(ZEOKVXStream& stream, short level,
                                                                            short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  const ZEOListPtrZEOIKVXObject& inputs = loader.GetReadInputs();
  // One shell, n vertices and n wires make 2n + 1 inputs, for example 5 for two vertices, so an
  // even number can't be right. An odd number with unequal lists, such as three vertices and one
  // wire, passes here but fails in RunOperator.
  if (inputs.Size() % 2 == 0) return nullptr;
  // The read inputs form one mixed list, from which the vertices and the wires are picked by type.
  return loader.Finish(ZEOCreatePolyExtrapolWireOnShellTopOper(
      loader.GetFactory(), &loader.GetTopData(), loader.GetChangedInput<ZEOBody>(1), loader.GetReadInput<ZEOBody>(1),
      loader.Select<ZEOCell>(inputs), loader.Select<ZEODomain>(inputs)));
}
