/*
 * Builds the polyhedral counterpart of one tessellated face, or moves an existing counterpart onto
 * a new mesh. Both paths start with ReadTessellation and then CreateSurface: the first fills
 * _Lines and _Vertices, the second _Surface and _Numbers, and the border methods rely on them. Run
 * then walks the domains of the source and creates loops and vertex domains, while Edit walks
 * those of the image and swaps the geometry of its uses. Vertex numbers read from the tessellation
 * belong to its mesh, so they need Renumber before they are used on a copy.
 */
#include "PolyTessFaceBuilder.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOPolyhedralOperators/ZEOPolyMeshNormalComputer.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyVersioningHelp.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::InstanciatePolyFace";

// Level 2 and above corrects normals for every stream version, levels 0 and 1 only for versions
// newer than 1718, and a negative level never does. FindOtherNormals reads the level too: where
// this returns false, any level but 0 still makes it compare and warn.
bool AreNormalsCorrected() {
  const int level = ZEOQDPolyVariables::ZEOQDPolyTessBody_CheckNormalsLevel;
  return level > 1 || (level >= 0 && ZEOQDPolyVersioningHelp::IsKVXStreamVersionNewerThan(1718));
}

void TraceImage(const ZEOFace& source, const ZEOFace& image, const char* what) {
  QDPOLYTRA("%s input %s(T%u) => %s(T%u) %s\n", Label, source.GetTypeName(), source.GetTag(), image.GetTypeName(),
            image.GetTag(), what);
}

}  // namespace

PolyTessFaceBuilder::PolyTessFaceBuilder(PolyTessBodyBuilder& body, ZEOFace& source)
    : _Body(body), _Source(source), _CheckNormals(AreNormalsCorrected()) {}

// If a loop fails, the face is still created: the check of the body finds what is missing.
ZEOFace* PolyTessFaceBuilder::Run() {
  // The face is created only after both steps succeed, so a missing mesh leaves no empty face in
  // the factory.
  if (!ReadTessellation() || !CreateSurface()) return nullptr;
  ZEOFace* image = _Body._OutputFactory.CreateFace();
  _Body.ReplaceGeometry(Label, *image, *_Surface, _Orientation);
  TraceImage(_Source, *image, "created");
  const int nbTriangles = _Surface->GetMesh()->GetNbTriangles();
  _Body._Stats_Tri += nbTriangles;
  // An empty mesh is only reported: the face is kept and its domains are still added.
  if (nbTriangles == 0) {
    ZEOKVXOutput::GetOut() << "ZEOQDPolyTessBodyTopExt::InstanciatePolyFace !! Mesh has 0 triangles !! Face(T"
                           << _Source.GetTag() << ") => Face(T" << image->GetTag() << ")\n";
  }
  HRESULT code = S_OK;
  // Ranks start at 1. The first domain that returns a failure code ends the loop, so the domains
  // after it are not added.
  for (int rank = 1; rank <= _Source.GetNbDomains() && code >= 0; ++rank) {
    short location = 0;
    ZEODomain& domain = *_Source.GetDomain(rank, &location);
    code = ZEOKVXCast<ZEOLoop>(&domain) ? AddLoop(domain, location, *image)
                                        : VertexInFaceManagement(domain, location, *image);
  }
  return image;
}

// Leaves the image untouched if there is no mesh or no surface. The uses are changed before the
// face's own geometry, so the former curves and points are gone before the surface they lie on is
// replaced. Unlike Run, it adds nothing to the triangle count.
void PolyTessFaceBuilder::Edit(ZEOFace& image) {
  QDPOLYTRA("set a breakpoint here for debug\n");
  if (!ReadTessellation() || !CreateSurface()) return;
  TraceImage(_Source, image, "edited");
  for (const ZEODomain* domain : image.GetDomains()) {
    for (int rank = 1; rank <= domain->GetNbCells(); ++rank) EditUse(*domain, rank, image);
  }
  _Body.ReplaceGeometry(Label, image, *_Surface, _Orientation);
}

// Puts an edge or vertex of the image on the new mesh.
void PolyTessFaceBuilder::EditUse(const ZEODomain& domain, int rank, ZEOFace& image) {
  short orientation = ZEOOrientationUnknown;
  ZEOCell& cell = *domain.GetCell(rank, &orientation);
  // _Lines and _Vertices are keyed by cells of the source, so the lookup has to go back from the
  // image. Image and source are of the same kind, which is why the cast of the image also decides
  // how the source is cast below.
  ZEOCell& source = *_Body._Images.GetSource(cell);
  auto* edge = ZEOKVXCast<ZEOEdge>(&cell);
  // Read this before the new geometry is set, because setting it overwrites the use. The former
  // one is removed at the end, when the use no longer refers to it.
  ZEOGeometry* former = domain.GetUse(rank).geometryOnFace.Get();
  ZEOGeometry* onFace =
      edge ? CreateCurveOnFace(static_cast<ZEOEdge&>(source)) : CreatePointOnFace(static_cast<ZEOVertex&>(source));
  if (!onFace) return;
  if (edge) {
    edge->SetCurveOnFace(image, orientation, *onFace);
  } else {
    static_cast<ZEOVertex&>(cell).SetPointOnFace(image, *onFace);
  }
  QDPOLYTRA("%s SetGeometryOnCell for %s(T%u) : %s(T%u)\n", Label, cell.GetTypeName(), cell.GetTag(),
            onFace->GetTypeName(), onFace->GetTag());
  if (!former) return;
  QDPOLYTRA("%s removing old_geom_on_cell %s(T%u)\n", Label, former->GetTypeName(), former->GetTag());
  _Body._OutputFactory.Remove(former);
}

// ---------------------------------------------------------------------------------------------------------------------
// The mesh

bool PolyTessFaceBuilder::ReadTessellation() {
  // One call fills the surface, its orientation and both maps, so they all describe the same mesh.
  const HRESULT code =
      _Body._Tessellation->GetPolySurface(_Source, _TessSurface.Out(), _Orientation, _Lines, _Vertices);
  QDPOLYTRA("%s GetPolySurface for %s(T%u) returned %s\n", Label, _Source.GetTypeName(), _Source.GetTag(),
            ZEOQDPolyCodeName(code));
  return code >= 0 && _TessSurface && _TessSurface->GetMesh();
}

// With sharing on, the surface takes the tessellation's own mesh and _Numbers stays empty.
// Otherwise it gets a copy, and normals are computed on that copy if it has none, so the
// tessellation's mesh isn't modified.
bool PolyTessFaceBuilder::CreateSurface() {
  auto mesh = ZEORef<ZEOIPolyMesh>::Share(_TessSurface->GetMesh());
  if (!ZEOQDPolyVariables::ZEOQDPoly_SharePolyObjectsWithTessellation) {
    QDPOLYTRA("%s VtxNormalLayer %s\n", Label, mesh->HasVertexNormals() ? "DEFINED" : "NULL");
    // Meshes without gaps keep their vertex numbers.
    const bool isRenumbered = mesh->GetMaxVertexId() != mesh->GetNbVertices();
    // Four vertices numbered 1, 2, 3 and 5 have a highest number of 5, so the copier fills
    // _Numbers. Numbered 1 to 4, the two values agree, no map is passed, and Renumber returns its
    // argument.
    mesh.Reset(ZEOPolyMeshCopier::MakeCopy(*mesh, nullptr, isRenumbered ? &_Numbers : nullptr));
    if (!mesh) return false;
    if (!mesh->HasVertexNormals()) ZEOPolyMeshNormalComputer::ComputeVertexNormals(mesh.Get());
  }
  short orientation = 0;
  ZEOSurface* reference = GetSurfaceToReference(orientation);
  if (reference) {
    QDPOLYTRA("%s ExactSurfaceToReference %s(T%u)\n", Label, reference->GetTypeName(), reference->GetTag());
  }
  _Surface = _Body._OutputFactory.CreateSurface(*mesh, reference, orientation);
  QDPOLYTRA("%s VertexNormalConstLayer %s\n", Label, mesh->HasVertexNormals() ? "DEFINED" : "NULL");
  return _Surface != nullptr;
}

// All exact surfaces are canonical, and none is procedural. So from level 2 on, the face refers to any of them.
ZEOSurface* PolyTessFaceBuilder::GetSurfaceToReference(short& orientation) {
  const int level = _Body._Options._ExactSurfRefLevel;
  const ZEOGeometry* geometry = _Source.GetGeometry();
  auto* surface = geometry ? ZEOKVXCast<ZEOSurface>(geometry->GetBaseGeometry()) : nullptr;
  // Null means that the surface is created without a reference. At level 1 a plane is referred to,
  // but a cylinder isn't.
  if (!surface || level < 1 || (level == 1 && !ZEOKVXCast<ZEOPlane>(surface))) return nullptr;
  // The triangles of exact faces are wound with the surface's normal.
  orientation = 1;
  // A polyhedral source already has an orientation towards its reference surface, which replaces
  // the default of 1.
  if (const ZEOGeoPolySurface* surface = _Source.GetPolySurface()) surface->GetReferenceSurface(&orientation);
  return static_cast<ZEOSurface*>(_Body.CloneGeometryToReference(surface));
}

// ---------------------------------------------------------------------------------------------------------------------
// The border

HRESULT PolyTessFaceBuilder::AddLoop(ZEODomain& source, short location, ZEOFace& image) {
  ZEOLoop& loop = *_Body._OutputFactory.CreateLoop();
  image.AddDomain(loop, location);
  // The loop is attached to the face and registered with its source before any edge is added. On a
  // failure below, it stays there with the edges added so far.
  _Body._Images.SetSource(loop, source);
  for (const auto& [cell, orientation] : source.GetOrientedCells()) {
    auto* edge = ZEOKVXCast<ZEOEdge>(cell);
    if (!edge) return E_FAIL;
    // An edge without a line on the mesh is left out of the loop, and no image is requested for
    // it.
    if (!_Lines.Get(edge)) continue;
    ZEOEdge* edgeImage = _Body.InstanciatePolyEdge(*edge);
    image.AddEdge(*edgeImage, orientation, loop, CreateCurveOnFace(*edge));
  }
  return S_OK;
}

ZEOGeometry* PolyTessFaceBuilder::CreateCurveOnFace(const ZEOEdge& edge) const {
  ZEOPolySurfaceVertexLine* ofTessellation = _Lines.Get(&edge);
  if (!ofTessellation) return nullptr;
  auto line = ZEORef<ZEOPolySurfaceVertexLine>::Share(ofTessellation);
  if (_Surface->GetMesh() != ofTessellation->GetMesh()) {
    line.Reset(ZEOPolySurfaceVertexLine::New(_Surface->GetMesh()));
    for (int rank = 1; rank <= ofTessellation->GetNbVertices(); ++rank) {
      line->Append(Renumber(ofTessellation->GetVertexId(rank)));
    }
  }
  ZEOMathDirection normals[2];
  // Normals are stored as a pair: if one end differs from the mesh, the exact normals of both ends
  // are passed.
  if (!FindOtherNormals(edge, *line, normals)) return _Body._OutputFactory.CreateCurveOnSurface(*line, *_Surface);
  ZEOGeometry* curve = _Body._OutputFactory.CreateCurveOnSurface(*line, *_Surface, &normals[0], &normals[1]);
  if (curve) {
    QDPOLYTRA("%s %s(T%u) => CreateGeoPolyCurveOnSurfWithNormals %s(T%u)\n", Label, edge.GetTypeName(), edge.GetTag(),
              curve->GetTypeName(), curve->GetTag());
  }
  return curve;
}

// Accepts only a domain with exactly one cell that is a vertex. The domain is created after the
// point and the vertex image are known, so a failure adds no empty domain to the face.
HRESULT PolyTessFaceBuilder::VertexInFaceManagement(ZEODomain& source, short location, ZEOFace& image) {
  auto* vertex = source.GetNbCells() == 1 ? ZEOKVXCast<ZEOVertex>(source.GetCell(1)) : nullptr;
  ZEOGeometry* point = vertex ? CreatePointOnFace(*vertex) : nullptr;
  ZEOVertex* vertexImage = point ? _Body.InstanciatePolyVertex(*vertex) : nullptr;
  if (!vertexImage) return E_FAIL;
  ZEOVertexInFace& domain = *_Body._OutputFactory.CreateVertexInFace();
  image.AddDomain(domain, location);
  _Body._Images.SetSource(domain, source);
  return image.AddVertex(*vertexImage, domain, point);
}

// Prefers the mesh vertex that the tessellation recorded. Without one, it projects the vertex onto
// the surface and accepts the foot only within the length tolerance.
ZEOGeometry* PolyTessFaceBuilder::CreatePointOnFace(const ZEOVertex& vertex) const {
  ZEOIPolyMesh* mesh = _Surface->GetMesh();
  if (const ZEOPolySurfaceVertex* known = _Vertices.Get(&vertex)) {
    QDPOLYTRA("%s vertex_full found in map\n", Label);
    return _Body._OutputFactory.CreatePointOnSurface(
        *ZEORef(ZEOPolySurfaceVertex::New(mesh, Renumber(known->GetVertexId()))), *_Surface);
  }
  // The vertex lies somewhere on a triangle.
  QDPOLYTRA("%s vertex_full NOT found in map, rattrap by PointMeshDistance\n", Label);
  ZEOMathPoint position, foot;
  ZEOPolySurfParam param;
  if (vertex.GetPoint(position) < 0 || _Surface->ProjectPoint(position, param) < 0) return nullptr;
  _Surface->EvalPoint(param, foot);
  const double square = position.SquareDistanceTo(foot);
  const double largestSquare = _Body._OutputFactory.GetTolerance().SquareResolutionForLengthTest();
  // Both sides are squares, which avoids a root: with a tolerance of 0.001, a distance of 0.002
  // compares 0.000004 with 0.000001 and is refused.
  if (square > largestSquare) {
    QDPOLYTRA("%s Vertex full failure : SquareDistance %.12f > SquareEPSG %.12f\n", Label, square, largestSquare);
    return nullptr;
  }
  const ZEORef point(ZEOPolyMeshPoint::New(mesh));
  return point->SetDef(param.GetMeshPoint()) < 0 ? nullptr
                                                 : _Body._OutputFactory.CreatePointOnSurface(*point, *_Surface);
}

// ---------------------------------------------------------------------------------------------------------------------
// Normals

bool PolyTessFaceBuilder::FindOtherNormals(const ZEOEdge& edge, const ZEOPolySurfaceVertexLine& line,
                                           ZEOMathDirection normals[2]) const {
  const bool isChecked = _CheckNormals || ZEOQDPolyVariables::ZEOQDPolyTessBody_CheckNormalsLevel != 0;
  const ZEOIPolyMesh& mesh = *_Surface->GetMesh();
  // A source that is itself polyhedral has no exact normals to compare with, and a mesh without
  // vertex normals offers nothing to compare.
  if (!isChecked || _Source.GetPolySurface() || !mesh.HasVertexNormals()) return false;

  const ZEOTolerance& tolerance = _Body._OutputFactory.GetTolerance();
  ZEOTopMathEvalToolKit evaluation(tolerance, _Body._Target.configuration);
  bool differ = false;
  for (const int end : {0, 1}) {
    const ZEOVertex* vertex = end == 0 ? edge.GetStartVertex() : edge.GetEndVertex();
    ZEOMathVector ofMesh;
    // Line ranks start at 1, so the start vertex is at rank 1 and the end vertex at the last rank.
    // If either normal can't be had, the whole comparison is dropped, since the curve needs both.
    if (!vertex || mesh.GetVertexNormal(line.GetVertexId(end == 0 ? 1 : line.GetNbVertices()), ofMesh) < 0 ||
        evaluation.EvalNormalOnFace(_Source, edge, *vertex, normals[end]) < 0) {
      return false;
    }
    // The exact normal follows the face. It is reversed for a negative orientation so that both
    // normals point to the same side; otherwise equal directions would differ by 180 degrees.
    if (_Orientation == ZEOOrientationNegative) normals[end].Reverse();
    if (normals[end].GetAngleTo(ofMesh) <= tolerance.LargeEpsgForAngleTest()) continue;
    differ = true;
    WarnOfNormal(edge, vertex, normals[end], ofMesh);
  }
  if (!differ) {
    QDPOLYTRA("%s %s(T%u) => DiffFromExact FALSE, creating regular GeoPolyCurveOnSurface\n", Label, edge.GetTypeName(),
              edge.GetTag());
  }
  // When normals are checked but not corrected, a difference has only produced the warning, and
  // the caller creates a regular curve.
  return differ && _CheckNormals;
}

void PolyTessFaceBuilder::WarnOfNormal(const ZEOEdge& edge, const ZEOVertex* vertex, const ZEOMathVector& exact,
                                       const ZEOMathVector& ofMesh) const {
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  const auto write = [&out](const ZEOMathVector& v) { out << v.GetX() << " " << v.GetY() << " " << v.GetZ() << "\n"; };
  out << "\n Warning checking Normals in ZEOQDPolyTessBodyTopExt::InstanciatePolyFace\n evaluation of exact Normal = ";
  write(exact);
  out << " different from mesh Normal = ";
  write(ofMesh);
  out << " on vertex " << ZEOQDPolyNameAndTag{vertex} << " on edge " << ZEOQDPolyNameAndTag{&edge} << " on face "
      << ZEOQDPolyNameAndTag{&_Source} << "\n on surface " << ZEOQDPolyNameAndTag{_Source.GetGeometry()} << "\n\n";
}
