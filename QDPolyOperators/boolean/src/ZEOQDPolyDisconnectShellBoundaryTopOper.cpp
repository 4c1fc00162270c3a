/*
 * Cuts the border of a polyhedral shell body at given vertices, and finds the border edges that
 * correspond to given edges. A sub-operator extracts the border as wires, the tool kit cuts these,
 * and the resulting journal says which edges of which faces were cut. Only those faces are
 * rebuilt; other faces, and shells without a cut, are taken over from the input. After that, each
 * input edge is followed along the cut border to find its images. The image queries read tables
 * that a run fills and Clear empties, so they have results only after a run.
 */
#include "public/ZEOQDPolyDisconnectShellBoundaryTopOper.h"

#include <algorithm>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralMathematics/ZEOPointGrid.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyDiscoFaceBoundary.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOQDPolyBoundaryTopOper.h"

namespace {

ZEOMathPoint GetPlace(const ZEOVertex& vertex) {
  ZEOMathPoint place;
  vertex.GetPoint(place);
  return place;
}

}  // namespace

// Cuts the border of the shells as a body of wires, and then puts the pieces into the faces. The images of the
// disconnecting vertices and edges are also found on this border.
class ZEOQDPolyDisconnectShellBoundaryTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyDisconnectShellBoundaryTopExt, "PolyDiscoShellBoundary")

  ZEOQDPolyDisconnectShellBoundaryTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& shell,
                                         ZEOBody& bodyOnBoundary)
      : ZEOQDPolyOperTopExt(factory, topData), _ShellBody(shell), _BodyOnBoundary(bodyOnBoundary) {}

  // Null if the vertex has no image in the result.
  ZEOVertex* GetImage(const ZEOVertex* vertex) const;
  // Listed in the direction in which the wire passes the edge. Empty if no path along the border
  // was found.
  ZEOListPtrZEOEdge GetImages(const ZEOEdge* edge) const;

  int RunOperator() override;
  void Clear() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord&) override {}
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperTopExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;

 private:
  struct CutEdge {
    ZEOEdge* edge;
    ZEOListPtrZEOEdge pieces;
  };
  // Border edges that were cut, by the only face that they bound.
  using CutFaces = std::unordered_map<const ZEOFace*, std::vector<CutEdge>>;
  // The edges of the border, by the positions of their ends.
  using Border = ZEOPointGrid<ZEOMathPoint, ZEOEdge*>;

  CutFaces CollectCutFaces(const ZEOKVXJournalList& cuts) const;
  ZEOBody* BuildResult(const CutFaces& cutFaces, ZEOQDPolyWorkingObjects& working);
  void FindImagesOfEdges(const ZEOBody& border);
  ZEOListPtrZEOEdge FindImageOfEdge(const ZEOEdge& edge, short inWire, const Border& border);

  ZEOBody& _ShellBody;
  ZEOBody& _BodyOnBoundary;

  // State of the latest run.
  ZEOListPtrZEOVertex _InputVertices;
  ZEOListPtrZEOVertex _VertexImages;  // by input vertex, or null
  // Counts from 1, for both `_InputVertices` and `_VertexImages`.
  ZEOMapOfPtrToInt _RankOfVertex;
  // Keeps the order of the wires for the dump, which the map below doesn't have.
  ZEOListPtrZEOEdge _InputEdges;
  std::unordered_map<const ZEOEdge*, ZEOListPtrZEOEdge> _EdgeImages;
};

void ZEOQDPolyDisconnectShellBoundaryTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  // The lists and ranks belong together and are emptied together. A second run appends from rank 1
  // again.
  _InputVertices.RemoveAll();
  _VertexImages.RemoveAll();
  _RankOfVertex.RemoveAll();
  _InputEdges.RemoveAll();
  _EdgeImages.clear();
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyDisconnectShellBoundaryTopExt::RunOperator() {
  Clear();
  ZEOQDPolySubOperator boundary(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBoundaryTopOper(&_PolyFactory, topData, &_ShellBody, nullptr, nullptr, ZEOPropagateNone);
  });
  // Covers the progression from 5 to 20; cutting the wires then leads up to 50.
  if (RunSubOperator(boundary, 5.0, 20.0) < 0) return E_FAIL;
  // A closed shell has no border that could be cut.
  if (!boundary.GetResult()) return Fail("TopOpInNoIntersection", "ZEOTopologicalOperators");

  for (ZEOCell* vertex : _BodyOnBoundary.GetCells(0)) {
    _InputVertices.Append(static_cast<ZEOVertex*>(vertex));
    // Inserted after the vertex was appended, so that the size is its rank.
    _RankOfVertex.Insert(vertex, _InputVertices.Size());
  }
  const ZEORef cuts(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  ZEOQDPolyWorkingObjects working;
  ZEOBody* border = nullptr;
  // `border` is the boundary itself if no edge had to be cut, and another body otherwise. The code
  // below relies on this to tell whether anything changed.
  const HRESULT code = _ToolKit.DisconnectPolyWireBodyByVertices(*boundary.GetResult(), _InputVertices, border,
                                                                 cuts.Get(), &_VertexImages);
  // The boundary belongs to its sub-operator, so only another body is held here. This precedes the
  // test of the code, so that a failure doesn't leave the body behind.
  if (border != boundary.GetResult()) working.Add(border);
  if (code < 0) return Fail("TopOpInNoIntersection", "ZEOTopologicalOperators");
  if (SetProgressionValue(50.0) < 0) return E_FAIL;

  // Without a cut, the input body is the result, and no face is touched.
  ZEOBody* result = border == boundary.GetResult() ? &_ShellBody : BuildResult(CollectCutFaces(*cuts), working);
  if (!result) return E_FAIL;
  InsertJournal(cuts.Get());
  // A vertex can have been put on an edge that no face took over, as CollectCutFaces leaves some
  // out. It isn't in the result then. The entry is set to null instead of being removed, because
  // the ranks must stay valid.
  for (ZEOVertex*& image : _VertexImages) {
    if (image && !result->IsHolding(*image)) image = nullptr;
  }
  // Works on the cut border, which is a working object and so has to be used before this method
  // ends.
  FindImagesOfEdges(*border);
  // The input body was never a working object, so there is nothing to release for it.
  SetResult(result == &_ShellBody ? result : working.Release(result));
  return S_OK;
}

// Returns the edges that were cut, by face. Leaves out edges that don't bound exactly one.
auto ZEOQDPolyDisconnectShellBoundaryTopExt::CollectCutFaces(const ZEOKVXJournalList& cuts) const -> CutFaces {
  CutFaces cutFaces;
  for (const ZEOKVXJournal* item = cuts.Next(nullptr); item; item = cuts.Next(item)) {
    ZEOListPtrZEOGeometry sources, pieces;
    item->GetFirstObjs(sources);
    item->GetLastObjs(pieces);
    auto* edge = ZEOKVXCast<ZEOEdge>(sources[1]);
    ZEOTopObject* bounded = nullptr;
    // Fewer than two pieces means that the edge wasn't divided. An edge between several faces
    // would need all of them to be rebuilt alike, which isn't done here.
    if (!edge || pieces.Size() < 2 || edge->GetBoundedTopObjects(&_ShellBody, &bounded, nullptr, 1) != 1) continue;
    CutEdge cut{edge, {}};
    // The order of the journal is kept, and AddChain fails if it doesn't lead along the edge.
    for (ZEOGeometry* piece : pieces) cut.pieces.Append(ZEOKVXCast<ZEOEdge>(piece));
    if (const auto* face = ZEOKVXCast<ZEOFace>(bounded)) cutFaces[face].push_back(cut);
  }
  return cutFaces;
}

// Makes a body with the domains of the input, in which the cut faces are exchanged. Returns null
// as soon as one face fails.
ZEOBody* ZEOQDPolyDisconnectShellBoundaryTopExt::BuildResult(const CutFaces& cutFaces,
                                                             ZEOQDPolyWorkingObjects& working) {
  ZEOBody* result = working.Add(_PolyFactory.CreateBody());
  for (ZEODomain* domain : _ShellBody.GetDomains()) {
    // Created in advance, as it isn't known yet whether a face of this domain was cut.
    ZEOShell* shell = _PolyFactory.CreateShell();
    bool isChanged = false;
    for (const auto& [face, orientation] : domain->GetOrientedCells<ZEOFace>()) {
      ZEOFace* image = face;
      if (const auto found = cutFaces.find(face); found != cutFaces.end()) {
        ZEOQDPolyDiscoFaceBoundary boundary(_PolyFactory, _ToolKit, *face);
        bool isCut = true;
        // After a failure the remaining chains aren't added, and Run isn't called either. All cuts
        // of the face go into one object, since they may meet in the same triangle.
        for (const auto& [edge, pieces] : found->second) isCut = isCut && boundary.AddChain(*edge, pieces) == S_OK;
        // Held as a working object, because a later face can still fail.
        image = isCut ? working.Add(boundary.Run()) : nullptr;
        isChanged = true;
        if (image) Report(ZEOKVXJournal::Modification, {face}, {image});
      }
      if (!image) {
        _PolyFactory.Remove(shell);
        return nullptr;
      }
      // The new face takes the orientation of the old one, as its surface keeps the same side.
      shell->AddCell(*image, orientation);
    }
    if (!isChanged) _PolyFactory.Remove(shell);
    // An unchanged domain goes into the result itself, and its prepared shell is dropped.
    result->AddDomain(isChanged ? *shell : *domain);
  }
  return result;
}

// ---------------------------------------------------------------------------------------------------------------------
// Images

ZEOVertex* ZEOQDPolyDisconnectShellBoundaryTopExt::GetImage(const ZEOVertex* vertex) const {
  // Two lookups: from the vertex to its rank, and from there to the image.
  return _VertexImages.Get(_RankOfVertex.Get(vertex));
}

ZEOListPtrZEOEdge ZEOQDPolyDisconnectShellBoundaryTopExt::GetImages(const ZEOEdge* edge) const {
  const auto found = _EdgeImages.find(edge);
  // An edge that isn't known gives the same empty list as one without a path.
  return found == _EdgeImages.end() ? ZEOListPtrZEOEdge() : found->second;
}

void ZEOQDPolyDisconnectShellBoundaryTopExt::FindImagesOfEdges(const ZEOBody& border) {
  const ZEOListPtrZEOCell edges = border.GetCells(1);
  // Two entries for each edge, one at each end, so that the walk can enter it from both sides.
  Border ends(_Tolerance.LargeResolutionForLengthTest(), 2 * edges.Size());
  for (ZEOCell* cell : edges) {
    auto* edge = static_cast<ZEOEdge*>(cell);
    for (const ZEOVertex* vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) ends.Add(GetPlace(*vertex), edge);
  }
  // Only wires are visited. For a body of vertices nothing happens here.
  for (const ZEODomain* wire : _BodyOnBoundary.GetDomains(1)) {
    for (const auto& [edge, inWire] : wire->GetOrientedCells<ZEOEdge>()) {
      _InputEdges.Append(edge);
      _EdgeImages[edge] = FindImageOfEdge(*edge, inWire, ends);
    }
  }
}

// Follows border edges along `edge` from its start to its end, also over the borders of several faces that touch. If
// there are several paths, returns the one with the fewest edges.
ZEOListPtrZEOEdge ZEOQDPolyDisconnectShellBoundaryTopExt::FindImageOfEdge(const ZEOEdge& edge, short inWire,
                                                                          const Border& border) {
  // One border edge on a path. The steps form a tree, in which `before` is the index of the step
  // that led to this one.
  struct Step {
    int before;
    ZEOEdge* edge;
    double length;  // of all steps so far
    ZEOMathPoint end;
  };
  const double tolerance = _Tolerance.LargeResolutionForLengthTest(), length = edge.GetLength();
  // If the wire passes the edge backwards, the walk starts at its end vertex, so that the images
  // come in the order of the wire.
  const ZEOMathPoint end = GetPlace(inWire == 1 ? *edge.GetEndVertex() : *edge.GetStartVertex());
  // The first step has no edge. It only marks the start, and paths are traced back to index 0.
  std::vector<Step> steps{{0, nullptr, 0, GetPlace(inWire == 1 ? *edge.GetStartVertex() : *edge.GetEndVertex())}};
  // Border edges that are part of a path. None is taken twice, so the walk ends even where the
  // border is closed.
  std::unordered_set<const ZEOEdge*> known;
  // The steps are a queue that grows during the loop. Shorter paths are handled first, so the
  // first one to arrive has the fewest edges.
  for (int last = 0; last < std::ssize(steps); ++last) {
    // Taken out by value, because adding steps below can move the vector's memory.
    const double done = steps[last].length;
    const ZEOMathPoint place = steps[last].end;
    // Being at the end isn't enough. On a closed edge of length 10 the start is also the end, but
    // with 0 done the walk goes on; it may stop there once 5 are done.
    if (2 * done >= length && place.DistanceTo(end) <= tolerance) {
      ZEOListPtrZEOEdge run;
      // Collects the path from its last edge back to the first, so it has to be reversed.
      for (int k = last; k > 0; k = steps[k].before) run.Append(steps[k].edge);
      run.Reverse();
      return run;
    }
    border.ForEachNear(place, [&](ZEOEdge* next) {
      const double step = next->GetLength();
      const auto isAlong = [&](double along) {
        // The sum of lengths may go a little beyond the edge, hence the limit at 1.
        const double ratio = std::min(along / length, 1.0);
        ZEOMathPoint point;
        ZEOListValZEOCrvParam there;
        // The point is taken on the input edge and then looked for on the border edge. Against the
        // edge, the ratio counts from the other end.
        return _EvalToolKit.EvalPointOnEdge(edge, inWire == 1 ? ratio : 1 - ratio, point) == S_OK &&
               ZEOQDPolyBasicGeoServices::LocatePointOnPolyCurve(GetSoftwareConfiguration(), point,
                                                                 *next->GetPolyCurve(), tolerance, there);
      };
      // Half of a step may not go beyond the end: with 8 of 10 done, a step of 3 reaches 9.5 and
      // passes, one of 5 reaches 10.5 and doesn't. The middle is tested as well as the end,
      // because two edges can join the same places by different ways. The insertion comes last, so
      // that an edge rejected here can still be entered from elsewhere.
      if (done + step / 2 > length || !isAlong(done + step / 2) || !isAlong(done + step) ||
          !known.insert(next).second) {
        return;
      }
      // Goes on from the end that isn't at `place`. A closed border edge leads back to where it
      // began.
      const ZEOMathPoint start = GetPlace(*next->GetStartVertex());
      steps.push_back(
          {last, next, done + step, start.DistanceTo(place) > tolerance ? start : GetPlace(*next->GetEndVertex())});
    });
  }
  // All reachable edges were tried and none led to the end.
  return {};
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dumps

void ZEOQDPolyDisconnectShellBoundaryTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // ZEOLoadPolyDiscoShellBoundary expects one body in each of these two groups.
  AddInputBody(&_ShellBody, ZEOChangedInput);
  AddInputBody(&_BodyOnBoundary, ZEOReadInput);
}

void ZEOQDPolyDisconnectShellBoundaryTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 38, "#     ZEOQDPolyDisconnectShellBoundary      ", GetSoftwareConfiguration());
  out << "  * _ShellBody to disconnect = " << ZEOQDPolyNameAndTag{&_ShellBody}
      << "\n  *  disconnecting  _BodyOnBoundary = " << ZEOQDPolyNameAndTag{&_BodyOnBoundary} << "\n\n";
}

void ZEOQDPolyDisconnectShellBoundaryTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  const auto write = [&](const ZEOCell* cell) {
    if (cell) out << ZEOQDPolyNameAndTag{cell};
    if (!cell) out << "NULL";
  };
  // The two tables follow the ranks of the run, so they are empty before one.
  out << "\n";
  for (int rank = 1; rank <= _InputVertices.Size(); ++rank) {
    out << "  *  input disconnecting vertex [ " << rank << " ]= ";
    write(_InputVertices[rank]);
    out << " - Equivalent output vertex = ";
    // Null entries are those without an image in the result.
    write(_VertexImages.Get(rank));
    out << "\n";
  }
  for (int rank = 1; rank <= _InputEdges.Size(); ++rank) {
    const ZEOListPtrZEOEdge images = GetImages(_InputEdges[rank]);
    out << "  *  input disconnecting edge [ " << rank << " ]= ";
    write(_InputEdges[rank]);
    out << " - Equivalent output edge = { ";
    for (int k = 1; k <= images.Size(); ++k) {
      if (k > 1) out << ", ";
      write(images[k]);
    }
    // An edge without images is written as { NULL }.
    out << (images.Size() > 0 ? " }\n" : "NULL }\n");
  }
  out << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyDisconnectShellBoundaryTopOper)

ZEOVertex* ZEOQDPolyDisconnectShellBoundaryTopOper::GetImageOfDisconnectingVertex(ZEOVertex* vertex) {
  return GetExtension().GetImage(vertex);
}
void ZEOQDPolyDisconnectShellBoundaryTopOper::GetImageOfDisconnectingEdge(ZEOEdge* edge, ZEOListPtrZEOEdge& images) {
  // Replaces what the list held before.
  images = GetExtension().GetImages(edge);
}

// Returns null for inputs that don't fit. The shell body must be polyhedral and have only faces as
// its highest cells; the other one may be made of vertices or wires.
ZEOQDPolyDisconnectShellBoundaryTopOper* ZEOCreatePolyDisconnectShellBoundaryTopOper(ZEOGeoFactory* factory,
                                                                                     ZEOTopData* topData,
                                                                                     ZEOBody* shell,
                                                                                     ZEOBody* bodyOnBoundary) {
  if (!ZEOQDPolyArePolyhedral(shell) || !shell->IsHomogeneous(2) || !bodyOnBoundary) return nullptr;
  const short dimension = bodyOnBoundary->GetDimension();
  // Exact wires are accepted, too, as the images are found by evaluating points on the input edge,
  // not from its polyline. They must pass the test for linear geometry and be finite, since the
  // walk needs a length and two ends.
  if (dimension == 1 && ZEOTopTools::IsAKVXExactTopology(bodyOnBoundary)) {
    unsigned char isInfiniteLine = 0;
    // `topData` may be null, so it is tested before its configuration is read.
    ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
    if (!ZEOTopBodyTools::IsBodyPolyLinearCompliant(configuration, bodyOnBoundary, &isInfiniteLine) || isInfiniteLine) {
      return nullptr;
    }
  } else if ((dimension != 0 && dimension != 1) || !bodyOnBoundary->IsHomogeneous(dimension)) {
    // Faces, volumes and bodies that mix wires with single vertices are refused.
    return nullptr;
  }
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyDisconnectShellBoundaryTopOper>(factory, topData, *shell, *bodyOnBoundary);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyDiscoShellBoundary(ZEOKVXStream& stream, short level,
                                                                           short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // Checked before the inputs are read by position, which counts from 1.
  if (loader.GetChangedInputs().Size() != 1 || loader.GetReadInputs().Size() != 1) return nullptr;
  return loader.Finish(ZEOCreatePolyDisconnectShellBoundaryTopOper(
      loader.GetFactory(), &loader.GetTopData(), loader.GetChangedInput<ZEOBody>(1), loader.GetReadInput<ZEOBody>(1)));
}
