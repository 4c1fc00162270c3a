/*
 * Projects the points or wires of a body onto a target along the normals of the target. If the
 * target is an infinite plane, the planar projection does all the work. Otherwise only points are
 * accepted: the search visits the vertices, cells and edges of the target and collects images,
 * which are positions there together with the source vertices that see them. Positions that nearly
 * coincide share an image, and each image becomes one vertex of the result. The vertices can
 * finally be laid down on the target. ZEOCreatePolyNormalProjectionTopOper chooses between the two
 * ways.
 */
#include "public/ZEOQDPolyNormalProjectionTopOper.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "PointsInSight.h"
#include "QDPolyBodyServices/ZEOQDPolyBodyCellNeighborhood.h"
#include "QDPolyBodyServices/ZEOQDPolyCellBVHTree.h"
#include "SightRegions.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMinimalDistance.h"
#include "ZEOPolyhedralMathematics/ZEOPointGrid.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBasicProjectionTopExt.h"
#include "ZEOQDPolyUtilities/ZEOExactCellId.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyLayDownTopOper.h"
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"

// Gives both kinds of projection the same record and dump. The loader can therefore create either
// of them from the inputs alone.
class ZEOQDPolyNormalProjectionTopExt : public ZEOQDPolyBasicProjectionTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyNormalProjectionTopExt, "PolyNormalProjection")

  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 protected:
  using ZEOQDPolyBasicProjectionTopExt::ZEOQDPolyBasicProjectionTopExt;
};

// Handles an infinite plane as the target, for wires as well as points, by passing its options to
// a planar projection and taking over the results.
class ZEOQDPolyNormalProjectOnPlaneTopExt : public ZEOQDPolyNormalProjectionTopExt {
 public:
  ZEOQDPolyNormalProjectOnPlaneTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                      ZEOBody& target, ZEOPlane& plane)
      : ZEOQDPolyNormalProjectionTopExt(factory, topData, body, target) {
    SetReferencePlanarSurface(plane);
  }
  int RunOperator() override;
};

// Projects points in four steps: PrepareSources, FindImages, BuildResult and, on request, LayDown.
// The steps share the list of images, which is filled during the search and then read in the order
// in which the images were found.
class ZEOQDPolyNormalProjectVtxTopExt : public ZEOQDPolyNormalProjectionTopExt {
 public:
  ZEOQDPolyNormalProjectVtxTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEOBody& target)
      : ZEOQDPolyNormalProjectionTopExt(factory, topData, body, target) {}
  int RunOperator() override;

 private:
  // The tree is built once for each vertex and serves the distance measurements to all cells of
  // the target. It makes a source movable but not copyable.
  struct Source {
    ZEOVertex* vertex;
    ZEOMathPoint point = {};
    std::unique_ptr<ZEOQDPolyCellBVHTree> tree = nullptr;
  };
  // A position on the target, and the vertices that see it.
  struct Image {
    ZEOCell* target;                     // the first cell there
    ZEOCell* latest = nullptr;           // the latest cell there
    ZEOListPtrZEOGeometry origins = {};  // the cells of the target that the journal names, and the vertices
    ZEOListValZEOMathPoint points = {};  // one for each vertex, nearly identical
    // The largest over all vertices of the image. BuildResult takes its root as the distance of
    // the image.
    double maxSquareDistance = 0;
  };

  // The numbers that points returns are indices in all, so both must have the same order.
  struct Sources {
    std::vector<Source> all = {};
    std::unique_ptr<PointsInSight> points = nullptr;
  };
  HRESULT PrepareSources(Sources& sources);
  HRESULT FindImages(const Sources& sources, ZEOBody& target);
  void FindImagesAt(const ZEOQDPolyBodyVertexNeighborhood& neighborhood, const Sources& sources);
  HRESULT FindImagesOn(ZEOCell& cell, const ZEOQDPolyBodyEdgeNeighborhood* neighborhood, const Sources& sources);
  void AddImage(ZEOCell& cell, const ZEOQDPolyBodyCellNeighborhood* neighborhood, const Source& source,
                const ZEOMathPoint& point, double squareDistance);
  Sights GetSights(const ZEOQDPolyBodyVertexNeighborhood& neighborhood);
  bool SeesAlongNormal(const ZEOQDPolyBodyEdgeNeighborhood& neighborhood, const ZEOMathPoint& point,
                       const ZEOMathDirection& direction);
  bool IsTooFar(double squareDistance) const;

  ZEOBody* BuildResult(ZEOBody& target);
  ZEOVertex* BuildVertex(const Image& image, bool isPolyhedral);
  HRESULT LayDown(ZEOBody& result, ZEOBody& target);

  SightRegions _Regions{_Tolerance, _EvalToolKit};
  // Images are only appended during a search. Removing or reordering them would break the indices
  // in the grid below.
  std::vector<Image> _Images;
  std::unique_ptr<ZEOPointGrid<ZEOMathPoint, int>> _ImageAt;  // by position of their points: indices in this list
};

namespace {

// The neighbourhood of each cell of a body.
struct Neighborhoods {
  explicit Neighborhoods(ZEOBody& body) {
    ZEOQDPolyBodyCellNeighborhood::BuildBodyCellNeighborhoods(body, cells, vertices, edges);
  }
  // The lists hold bare pointers, so the neighbourhoods must be removed explicitly, on every way
  // out of the search.
  ~Neighborhoods() {
    ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(vertices);
    ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(edges);
  }
  // A copy would remove the same neighbourhoods a second time.
  Neighborhoods(const Neighborhoods&) = delete;
  Neighborhoods& operator=(const Neighborhoods&) = delete;

  ZEOListPtrZEOCell cells;
  ZEORawCollPV vertices, edges;
};

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// Onto a plane

int ZEOQDPolyNormalProjectOnPlaneTopExt::RunOperator() {
  Clear();
  ZEOQDPolySubOperator project(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarProjectionTopOper(&_PolyFactory, topData, ZEOListPtrZEOBody{&_Body}, &_TargetBody);
  });
  if (!project) return E_FAIL;
  project->SetOptimizerMode(1);
  // The sub-operator has options of its own, so each one that matters must be passed on before the
  // run.
  project->SetDistComputation(options.computesDistances);
  project->SetLyingOnMode(options.liesOnTarget);
  if (_PlanarModelingRequest) project->EnablePlanarModeling();
  if (options.hasMaxDistance) project->SetMaxDistanceValue(options.maxDistance);
  // Only negative codes are failures here; S_FALSE still leads to a result.
  if (RunSubOperator(project, 0.0, 100.0) < 0) return E_FAIL;
  // Distances and journal are fetched before the result is taken out of the sub-operator.
  if (options.computesDistances) project->GetResultDomainsAndDistances(_ResultDomains, _Distances);
  InsertJournalOf(project);
  SetResult(project.TakeResult());
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Points onto a body

int ZEOQDPolyNormalProjectVtxTopExt::RunOperator() {
  Clear();
  // This is handed to GetTargetBody and must therefore live as long as the target is in use.
  ZEOQDPolyWorkingObjects working;
  ZEOBody* target = GetTargetBody(working);
  Sources sources;
  // The order matters, since each step needs what the previous one has prepared, and the first
  // failure skips the rest.
  if (!target || PrepareSources(sources) < 0 || FindImages(sources, *target) < 0) return E_FAIL;
  // If no vertex sees the target, there is no result, but the run still succeeds.
  if (ZEOBody* result = working.Add(BuildResult(*target))) {
    // LayDown returns S_FALSE if it doesn't apply. That isn't negative, so the result is kept as
    // it is.
    if (options.liesOnTarget && LayDown(*result, *target) < 0) return E_FAIL;
    ReportExtractedCellsDeletion();
    SetResult(working.Release(result));
  }
  return S_OK;
}

HRESULT ZEOQDPolyNormalProjectVtxTopExt::PrepareSources(Sources& sources) {
  std::vector<ZEOMathPoint> points;
  for (ZEOCell* cell : _Body.GetCells(0)) {
    Source source{.vertex = static_cast<ZEOVertex*>(cell)};
    source.tree.reset(ZEOQDPolyCellBVHTree::New(GetSoftwareConfiguration(), *cell));
    if (!source.tree || source.vertex->GetPoint(source.point) < 0) return E_FAIL;
    // Both lists grow together, so that the number of a point is also the number of its source.
    points.push_back(source.point);
    sources.all.push_back(std::move(source));
  }
  sources.points = std::make_unique<PointsInSight>(points);
  // A body without vertices is a failure, unlike a body whose vertices see nothing.
  return points.empty() ? E_FAIL : S_OK;
}

// Searches at the vertices of the target first, then on its faces and wires, and finally on the edges of faces.
HRESULT ZEOQDPolyNormalProjectVtxTopExt::FindImages(const Sources& sources, ZEOBody& target) {
  _Images.clear();
  // The grid holds indices in the list of images, so both must start empty together.
  _ImageAt = std::make_unique<ZEOPointGrid<ZEOMathPoint, int>>(_Tolerance.ResolutionForLengthTest());
  const Neighborhoods around(target);
  // Of thousands of faces, only few are seen from any of the points, even if only at their borders.
  ZEOSetOfPtr hidden;
  for (const ZEOCell* cell : around.cells) {
    const auto* face = ZEOKVXCast<ZEOFace>(cell);
    // The border counts too. Otherwise a face seen only at an edge would be hidden, and the
    // searches at its edges and vertices could be skipped with it.
    if (face && sources.points->Find({_Regions.GetOfFaceWithBorder(*face)}).empty()) hidden.Insert(face);
  }
  // Edges and vertices are skipped if all their faces are hidden. An empty list must not count as
  // hidden, as all_of would have it, and a null entry, which stands for an edge without a face,
  // prevents it too. So places on wires are still searched.
  const auto areHidden = [&hidden](const ZEOListPtrZEOFace& faces) {
    return faces.Size() > 0 &&
           std::ranges::all_of(faces, [&](const ZEOFace* face) { return face && hidden.Contains(face); });
  };
  // Vertices must come first, because the first cell found at a position stays the target of the
  // image, and BuildVertex reuses the geometry of a target that is a vertex.
  for (const void* entry : around.vertices) {
    const auto& vertex = *static_cast<const ZEOQDPolyBodyVertexNeighborhood*>(entry);
    ZEOListPtrZEOFace faces;
    vertex.GetBoundedEdgesInContext(faces);
    if (!areHidden(faces)) FindImagesAt(vertex, sources);
  }
  // Spreads 80 percent over cells and edges. The 1 prevents a division by zero and keeps the end
  // below 85: with 30 cells and 49 edges, each share is 1, and the search goes from 5 to 84.
  // LayDown continues at 90.
  const double share = 80.0 / (around.cells.Size() + around.edges.Size() + 1);
  double progress = 5.0;
  for (ZEOCell* cell : around.cells) {
    // Cells of dimension 0 are left to the search at vertices. Skipped cells still advance the
    // progress.
    const bool isSeen = cell->GetDimension() > 0 && !hidden.Contains(cell);
    if (isSeen && FindImagesOn(*cell, nullptr, sources) < 0) return E_FAIL;
    if (SetProgressionValue(progress += share) < 0) return E_FAIL;
  }
  for (const void* entry : around.edges) {
    const auto& edge = *static_cast<const ZEOQDPolyBodyEdgeNeighborhood*>(entry);
    const bool isSeen = edge.GetValence() > 0 && !areHidden(edge.GetBoundedFaces());
    if (isSeen && FindImagesOn(*edge.GetEdge(), &edge, sources) < 0) return E_FAIL;
    if (SetProgressionValue(progress += share) < 0) return E_FAIL;
  }
  // A target without cells is a failure. Finding no image isn't.
  return around.cells.Size() > 0 ? S_OK : E_FAIL;
}

void ZEOQDPolyNormalProjectVtxTopExt::FindImagesAt(const ZEOQDPolyBodyVertexNeighborhood& neighborhood,
                                                   const Sources& sources) {
  ZEOMathPoint point;
  neighborhood.GetVertex()->GetPoint(point);
  const Sights sights = GetSights(neighborhood);
  // The regions only preselect the sources; the distance and the direction are checked for each
  // one below.
  for (const int number : sources.points->Find(_Regions.GetOfVertex(point, sights))) {
    const Source& source = sources.all[number];
    const double square = point.SquareDistanceTo(source.point);
    const bool isThere = square <= _Tolerance.SquareResolutionForLengthTest();
    // The test for coincidence must come first, because a source at the vertex itself has no
    // usable direction to it. Such a source is accepted whatever the sights are.
    if (!isThere && (IsTooFar(square) || !sights.Contains(ZEOMathDirection(point - source.point)))) {
      continue;
    }
    AddImage(*neighborhood.GetVertex(), &neighborhood, source, point, square);
  }
}

// Finds the nearest position for each vertex, unless it is on the border of the cell.
HRESULT ZEOQDPolyNormalProjectVtxTopExt::FindImagesOn(ZEOCell& cell, const ZEOQDPolyBodyEdgeNeighborhood* neighborhood,
                                                      const Sources& sources) {
  // One tree of the cell serves all sources. A null neighbourhood means that the cell is searched
  // as a face or an edge of a wire, otherwise as an edge between faces.
  const std::unique_ptr<ZEOQDPolyCellBVHTree> tree(ZEOQDPolyCellBVHTree::New(GetSoftwareConfiguration(), cell));
  if (!tree) return E_FAIL;
  const ZEOBVHTree& places = *tree->GetBVHTree();
  for (const int number :
       sources.points->Find(neighborhood ? _Regions.GetOfEdge(*neighborhood, places)
                                         : _Regions.GetOfCell(cell, places, static_cast<int>(sources.all.size())))) {
    const Source& source = sources.all[number];
    // Yields only the nearest position, so a source gets at most one image from each call, even on
    // a strongly curved face.
    ZEOPolyBVHMinimalDistance measure(_Tolerance);
    measure.SetOperands(source.tree->GetBVHTree(), tree->GetBVHTree());
    double square = 0;
    ZEOMathPoint onSource, point;
    int kind = 0;
    if (measure.Run() < 0 || measure.GetResult(square, onSource, point, kind) != S_OK) return E_FAIL;
    ZEORef<ZEOCellId> ids[2];
    measure.GetResultSupportCells(ids[0].Out(), ids[1].Out());
    const auto* id = dynamic_cast<const ZEOExactCellId*>(ids[1].Get());
    // The measurement names the cell that supports the nearest position. For a square face from 0
    // to 10 and a point at (12, 5, 3), that position is (10, 5, 0) on the border, so the face is
    // dropped, and it is left to the search on the edges to judge that place.
    if (!id || id->GetCell() != &cell || IsTooFar(square)) continue;
    const bool isThere = square <= _Tolerance.SquareResolutionForLengthTest();
    // The nearest position on an edge needn't be in the direction of a normal, so the faces there
    // decide. A source that lies on the edge is accepted without a direction, as at vertices.
    if (neighborhood && !isThere && !SeesAlongNormal(*neighborhood, point, ZEOMathDirection(point - source.point))) {
      continue;
    }
    AddImage(cell, neighborhood, source, point, square);
  }
  return S_OK;
}

bool ZEOQDPolyNormalProjectVtxTopExt::IsTooFar(double squareDistance) const {
  // The resolution is added so that rounding doesn't drop a point right at the limit. With a
  // resolution of 0.001 and a maximum of 10, distances up to 10.001 pass. Squares are compared to
  // save the root. Without a maximum, nothing is too far.
  const double limit = _Tolerance.GetResolution() + options.maxDistance;
  return options.hasMaxDistance && squareDistance > limit * limit;
}

Sights ZEOQDPolyNormalProjectVtxTopExt::GetSights(const ZEOQDPolyBodyVertexNeighborhood& neighborhood) {
  const ZEOVertex& vertex = *neighborhood.GetVertex();
  Sights sights;
  ZEOListPtrZEOFace faces;
  // Fills a list of faces parallel to the edges. An edge with a face contributes the normal of
  // that face at the vertex, and an edge without one its tangent.
  const ZEOListPtrZEOEdge edges = neighborhood.GetBoundedEdgesInContext(faces);
  for (int rank = 1; rank <= edges.Size(); ++rank) {
    if (!edges[rank]) continue;
    ZEOMathDirection along;
    const ZEOFace* face = faces[rank];
    const HRESULT code = face ? _EvalToolKit.EvalNormalOnFace(*face, *edges[rank], vertex, along)
                              : _EvalToolKit.EvalTangentOnEdge(*edges[rank], vertex, along);
    // A direction that can't be evaluated is left out, and the remaining ones still count.
    if (code >= 0) (face ? sights.normals : sights.tangents).push_back(along);
  }
  return sights;
}

bool ZEOQDPolyNormalProjectVtxTopExt::SeesAlongNormal(const ZEOQDPolyBodyEdgeNeighborhood& neighborhood,
                                                      const ZEOMathPoint& point, const ZEOMathDirection& direction) {
  // One face is enough. Each normal is evaluated at the position itself, since it may change along
  // the edge, and a face where this fails doesn't count.
  return std::ranges::any_of(neighborhood.GetBoundedFaces(), [&](const ZEOFace* face) {
    ZEOMathDirection normal;
    return _EvalToolKit.EvalNormalOnFace(*face, *neighborhood.GetEdge(), point, normal) >= 0 &&
           Sights{.normals = {normal}}.Contains(direction);
  });
}

// If there is already an image near this position, the vertex is added to it. Cells of several sheets may coincide.
void ZEOQDPolyNormalProjectVtxTopExt::AddImage(ZEOCell& cell, const ZEOQDPolyBodyCellNeighborhood* neighborhood,
                                               const Source& source, const ZEOMathPoint& point, double squareDistance) {
  int number = -1;
  // Several images may be near. The lowest index wins, so the result doesn't depend on the order
  // in which the grid visits them: of images 3 and 7, it is 3.
  _ImageAt->ForEachNear(point, [&](int image) { number = number < 0 ? image : std::min(number, image); });
  if (number < 0) {
    number = static_cast<int>(_Images.size());
    _Images.emplace_back(Image{.target = &cell});
  }
  // The position is added even if the image exists already, so that later ones are also compared
  // with it.
  _ImageAt->Add(point, number);
  // Must come after the insertion above, which may move the images in memory.
  Image& image = _Images[number];
  // The searches go cell by cell, so several sources in a row often hit the same cell. Its origins
  // are added once for such a row: the cells A, A, B add those of A and then those of B.
  // BuildResult removes the duplicates that remain.
  if (std::exchange(image.latest, &cell) != &cell) {
    ZEOListPtrZEOGeometry origins{&cell};
    if (neighborhood) neighborhood->GetParentsForReporting(origins);
    image.origins.Append(origins);
  }
  image.origins.Append(source.vertex);
  image.points.Append(point);
  image.maxSquareDistance = std::max(image.maxSquareDistance, squareDistance);
}

ZEOBody* ZEOQDPolyNormalProjectVtxTopExt::BuildResult(ZEOBody& target) {
  if (_Images.empty()) return nullptr;
  const bool isPolyhedral = ZEOTopTools::IsAKVXPolyhedralTopology(&target);
  ZEOBody* result = ZEOTopTools::CreateBodyWithTheSameTypeOf(target, &_PolyFactory);
  for (Image& image : _Images) {
    image.origins.RemoveDuplicates();
    ZEOVertex* vertex = BuildVertex(image, isPolyhedral);
    // The domain must come from the factory that suits the kind of the result, as the vertex does.
    ZEOVertexInVolume* domain = isPolyhedral ? _PolyFactory.CreateVertexInVolume(*vertex)
                                             : _PolyFactory.GetGeoFactory()->CreateVertexInVolume(*vertex);
    result->AddDomain(*domain);
    if (options.computesDistances) {
      // The two lists run in parallel, with one entry for each image. If vertices at distances 2
      // and 3 on both sides of a sheet share an image, the largest square is 9 and the entry is 3.
      _ResultDomains.Append(domain);
      _Distances.Append(std::sqrt(image.maxSquareDistance));
    }
    ReportCreation(image.origins, vertex);
  }
  return result;
}

ZEOVertex* ZEOQDPolyNormalProjectVtxTopExt::BuildVertex(const Image& image, bool isPolyhedral) {
  // On a vertex of the target, the new vertex shares its geometry, and the mean below isn't used.
  // On other cells, or if that vertex has no geometry, the mean is used.
  ZEOGeometry* geometry = image.target->GetDimension() == 0 ? image.target->GetGeometry() : nullptr;
  ZEOMathVector sum;
  for (const ZEOMathPoint& point : image.points) sum = sum + (point - ZEOMathPoint());
  // Points can't be added, so their vectors from the origin are averaged. The number isn't 0,
  // because AddImage adds a point to each image it creates. For x values 1.000 and 1.002, the mean
  // is 1.001.
  const ZEOMathPoint place = ZEOMathPoint() + sum / image.points.Size();
  if (isPolyhedral && !geometry) return _ToolKit.BuildPolyVertexInSpace(place);
  ZEOVertex* vertex = isPolyhedral ? _PolyFactory.CreateVertex() : _PolyFactory.GetGeoFactory()->CreateVertex();
  vertex->SetGeometry(geometry ? geometry : _PolyFactory.CreateCartesianPoint(place));
  return vertex;
}

HRESULT ZEOQDPolyNormalProjectVtxTopExt::LayDown(ZEOBody& result, ZEOBody& target) {
  // Exact results aren't laid down. S_FALSE tells the caller to go on.
  if (!ZEOTopTools::IsAKVXPolyhedralTopology(&result)) return S_FALSE;
  // The operator gets no journal. The vertices have already been reported as created by
  // BuildResult, and laying them down makes no new ones to report.
  ZEOQDPolySubOperator layDown(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyLayDownTopOper(&_PolyFactory, topData, &result, &target);
  });
  if (!layDown) return S_FALSE;
  // The vertices must be changed in place, since the domains and the journal refer to them, and
  // the result of this operator isn't taken.
  layDown->SetDuplicationMode(0);
  return RunSubOperator(layDown, 90.0, 100.0);
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyNormalProjectionTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 6);
  if (record.GetVersion() >= 3) DescribePolyInputs(record);
  record.Boolean("LyingOnMode", options.liesOnTarget, 2);
  // Must precede the field itself, which replaces the value from version 4 on. A version 3 record
  // keeps true.
  if (record.IsReading()) options.computesDistances = true;  // old records imply it
  record.Boolean("_DistComputation", options.computesDistances, 4);
  record.Switch("_PlanarModelingRequest", _PlanarModelingRequest, 5);
  record.Boolean("_MaxDistanceMode", options.hasMaxDistance, 6);
  record.Length("_MaxDistanceValue", options.maxDistance, 6);
}

void ZEOQDPolyNormalProjectionTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpTitle(out, 36, "#     ZEOQDPolyNormalProjection       ");
  out << "\n";
  ZEOQDPolyBasicProjectionTopExt::DumpExt(out);
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyNormalProjectionTopOper)

using Oper = ZEOQDPolyNormalProjectionTopOper;

void Oper::SetLyingOnMode(unsigned char on) { GetExtension().options.liesOnTarget = on; }
void Oper::SetCoveredFaces(const ZEOListPtrZEOFace& faces) { GetExtension().options.coveredFaces = faces; }
void Oper::EnablePlanarModeling() { GetExtension().EnablePlanarModeling(); }
void Oper::SetMaxDistanceValue(double distance) { GetExtension().SetMaxDistanceValue(distance); }
void Oper::SetDistComputation(unsigned char on) { GetExtension().options.computesDistances = on; }
// The lists are filled only if SetDistComputation was on during the run.
void Oper::GetResultDomainsAndDistances(ZEOListPtrZEODomain& domains, ZEORawColldouble& distances) const {
  GetExtension().GetResultDomainsAndDistances(domains, distances);
}

Oper* ZEOCreatePolyNormalProjectionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                           ZEOBody* target) {
  if (!body || !target) return nullptr;
  short dimension = 0;
  unsigned char isHomogeneous = 1;
  body->GetHighestDimension(dimension, isHomogeneous);
  const bool isOnMesh = ZEOQDPolyArePolyhedral(target);
  // The body must consist of points alone or wires alone, and at least one of the two bodies must
  // be polyhedral.
  if (!isHomogeneous || dimension > 1 || !(isOnMesh || ZEOQDPolyArePolyhedral(body))) return nullptr;
  // Tested first, because wires are accepted on a plane only. A polyhedral wire gets an operator
  // here, while the same wire and a meshed box end with null below.
  if (ZEOPlane* plane = ZEOTopBodyTools::GetInfinitePlanarBodySurface(target)) {
    return ZEOQDPolyCreateTopOperator<Oper, ZEOQDPolyNormalProjectOnPlaneTopExt>(factory, topData, *body, *target,
                                                                                 *plane);
  }
  ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  if (dimension > 0 || !(isOnMesh || ZEOTopBodyTools::IsBodyPolyLinearCompliant(configuration, target))) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper, ZEOQDPolyNormalProjectVtxTopExt>(factory, topData, *body, *target);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyNormalProjection(ZEOKVXStream& stream, short level,
                                                                         short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // These are the body and the target, in this order.
  if (loader.GetReadInputs().Size() != 2) return nullptr;
  Oper* loaded = ZEOCreatePolyNormalProjectionTopOper(loader.GetFactory(), &loader.GetTopData(),
                                                      loader.GetReadInput<ZEOBody>(1), loader.GetReadInput<ZEOBody>(2));
  // The further inputs are the covered faces. They can't be set if the bodies were refused and
  // there is no operator.
  if (loaded) loaded->SetCoveredFaces(loader.Select<ZEOFace>(loader.GetFurtherInputs()));
  return loader.Finish(loaded);
}
