#include "QDPolyBodyServices/ZEOQDPolyIsZEOBodyReady.h"

#include <span>

#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyDiagnosisPrinter.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

using Anomaly = ZEOQDPolyAnomaly;
using Geo = ZEOPolyBodyGeoDiagnosis;
using Top = ZEOPolyBodyDiagnosis;

// An error of a diagnosis applies when all its bits are set.
struct Entry {
  unsigned int error;
  const char* message;
  Anomaly::Description description = Anomaly::General;
};

constexpr Entry GeoCellEntries[] = {
    {Geo::eBadVertex_OutsideModelSize, "Vertex (point) outside model size"},
    {Geo::eBadEdge_DegenerateBars, "Edge (wire) with degenerate bars (identical points)"},
    {Geo::eBadEdge_TooSmallBars, "Edge (wire) with too small a bar"},
    {Geo::eBadEdge_SelfIntersecting, "Edge (wire) that has self intersections"},
    {Geo::eBadEdge_SelfContact, "Edge (wire) that has self contacts"},
    {Geo::eBadEdge_OutsideModelSize, "Edge (wire) outside model size"},
    {Geo::eBadFace_DegenerateTriangles, "Face with degenerate triangles (colinear points)"},
    {Geo::eBadFace_NeedlesAndCaps, "Face with needles and caps"},
    {Geo::eBadFace_SelfIntersecting, "Face that has self intersections", Anomaly::FaceSelfIntersection},
    {Geo::eBadFace_SelfContact, "Face that has self contacts", Anomaly::FaceSelfContact},
    {Geo::eBadFace_NonMatchingVertexNormals, "Face that has non matching vertex normals"},
    {Geo::eBadFace_OutsideModelSize, "Face outside model size"},
    {Geo::eBadVertexVertexContact, "Vertex Vertex contact"},
    {Geo::eBadVertexEdgeContact, "Vertex Edge contact"},
    {Geo::eBadVertexFaceContact, "Vertex Face contact"},
    {Geo::eBadEdgeEdgeIntersection, "Edge (wire) Edge intersection"},
    {Geo::eBadEdgeEdgeContact, "Edge (wire) Edge contact"},
    {Geo::eBadEdgeFaceIntersection, "Edge (wire) Face intersection"},
    {Geo::eBadEdgeFaceContact, "Edge (wire) Face contact"},
    {Geo::eBadFaceFaceIntersection, "Face face intersection", Anomaly::FaceFaceIntersection},
    {Geo::eBadFaceFaceContact, "Face face contact"},
};
constexpr Entry GeoBodyEntries[] = {
    {Geo::eBadBody_NonGeometricallyWatertight, "Non geometrically closed body typed as volume"},
    {Geo::eBadBody_WrongOrientation, "Badly oriented body typed as volume"},
    {Geo::eBadBody_OutsideModelSize, "Body outside model size"},
};
constexpr Entry TopCellEntries[] = {
    {Top::eBadVertex_OnEdge, "Vertex cell in a middle on an edge (anomaly)"},
    {Top::eBadVertex_OnVertex, "Non manifold vertex cell (anomaly)"},
    {Top::eBadVertex_EdgeOrientations, "Vertex with adjacent edges of inconsistent orientations (anomaly)"},
    {Top::eBadEdge_NonMatchingSurfaceVertexLine,
     "The surface vertex lines from an edge have non-matching vertices (anomaly)"},
    {Top::eBadEdge_NonMatchingGeometry,
     "The surface vertex lines from an edge have inconsistent vertex positions (anomaly)"},
    {Top::eBadEdge_NoVertexPosition, "Edge referring to a vertex without geometry (anomaly)"},
    {Top::eBadEdge_InvalidNbVertices, "Edge with less than two vertices (anomaly)"},
    {Top::eBadEdge_InvalidSurfaceVertex, "Edge referring to an unreferenced surface vertex (anomaly)"},
    {Top::eBadEdge_SelfIntersecting, "Edge referring to a surface vertex multiple times (anomaly)"},
    {Top::eBadEdge_OnVertex, "Edge referring to an internal surface vertex shared by a cell vertex (anomaly)"},
    {Top::eBadEdge_OutsideBoundingBox, "Edge whose geometry is outside the bounding box (anomaly)"},
    {Top::eBadEdge_FaceOrientations, "Edge with adjacent faces of inconsistent orientations (anomaly)",
     Anomaly::FaceOrientations},
    {Top::eBadFace_NonManifoldSurface, "Face with a non manifold surface (anomaly)"},
    {Top::eBadFace_NonMatchingSurfaceVertexLine, "Face with a non matching surface vertex line (anomaly)"},
    {Top::eBadFace_NonConsistentOrientation, "Face with a non consistent orientation (anomaly)"},
    {Top::eBadFace_OutsideBoundingBox, "Face whose geometry is outside the bounding box (anomaly)"},
    {Top::eBadFace_NonContiguousSurface, "Face whose facets are non contiguous (anomaly)"},
    {Top::eBadFace_BadTriangles, "Face with bad triangles (anomaly)"},
    {Top::eBadFace_UnreferencedVertices, "Face with unreferenced vertices (anomaly)"},
    {Top::eBadFace_DuplicateTriangles, "Face with duplicate triangles (anomaly)"},
    {Top::eBadFace_WithoutBoundingEdges, "Face without bounding edges (warning)"},
};
constexpr Entry TopBodyEntries[] = {
    {Top::eBadBody_NonWatertight, "A non-watertight body typed as a solid (warning)"},
};

// What tells the two diagnoses apart in texts.
struct Kind {
  const char* name;
  const char* shortName;
  const char* severity;  // of all that is no warning
  const char* (*getText)(unsigned int error);
};
constexpr Kind GeoKind{"Geo", "geo", "eGeometricError", ZEOPolyBodyDiagnosisPrinter::GetStringFromGeoError};
constexpr Kind TopKind{"Top", "top", "eAnomaly", ZEOPolyBodyDiagnosisPrinter::GetStringFromError};

int GetTag(const ZEOPolyCell* cell) { return cell ? cell->GetCellTag() : 0; }

// Collects the anomalies of one diagnosis.
class Parser {
 public:
  Parser(const Kind& kind, ZEOPolyBody* body, ZEOListPtrZEOQDPolyAnomaly& anomalies)
      : _kind(kind), _body(body), _anomalies(anomalies) {}

  // Without cells the error is the body's.
  void Add(unsigned int error, std::span<const Entry> entries, ZEOPolyCell* cell = nullptr,
           ZEOPolyCell* other = nullptr) {
    for (const Entry& entry : entries) {
      if ((error & entry.error) != entry.error) continue;
      const char* text = _kind.getText(entry.error);
      QDPOLYTRA(0, "ZEOQDPolyIsZEOBodyReady::_From%sDiagnosisToAnomaly %s\n", _kind.name, text);
      _anomalies.Append(Anomaly::Offense(_body, cell, other, 2, entry.description,
                                         "ZEOPolyBodyDiagnosis (%s) %s for polycell(T%d) and polycell(T%d)",
                                         _kind.shortName, text, GetTag(cell), GetTag(other)));
      if (!cell) continue;
      QDPOLYTRA("ZEOQDPolyIsZEOBodyReady::Parse%sDiag yaerror polycell(T%d) ", _kind.name, GetTag(cell));
      if (&_kind == &GeoKind) QDPOLYTRANI("polycell(T%d) ", GetTag(other));
      QDPOLYTRANI("%s %s 0x%08x %s\n", entry.error & 4 ? "eWarning" : _kind.severity, text, entry.error, entry.message);
    }
  }
  void End(int nbErrors, unsigned int bodyErrors, std::span<const Entry> bodyEntries) {
    QDPOLYTRA("ZEOQDPolyIsZEOBodyReady::Parse%sDiag %d error(s) found in diag iterator\n", _kind.name, nbErrors);
    if (bodyErrors == 0) return;
    Add(bodyErrors, bodyEntries);
    QDPOLYTRA("ZEOQDPolyIsZEOBodyReady::Parse%sDiag iDiag.GetError = 0x%08x\n", _kind.name, bodyErrors);
  }

 private:
  const Kind& _kind;
  ZEOPolyBody* _body;
  ZEOListPtrZEOQDPolyAnomaly& _anomalies;
};

}  // namespace

ZEOQDPolyIsZEOBodyReady::ZEOQDPolyIsZEOBodyReady(ZEOPolyBody* body, const ZEOTolerance& tolerance, unsigned char force,
                                                 ZEOSoftwareConfiguration* configuration)
    : _PolyBody(body),
      _Tolerance(tolerance),
      _Force(force),
      _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

ZEOQDPolyIsZEOBodyReady::~ZEOQDPolyIsZEOBodyReady() { Anomaly::ReleaseList(_Errors); }

int ZEOQDPolyIsZEOBodyReady::Run() {
  const ZEOQDPolyTraceBlock trace("%s", "ZEOQDPolyIsZEOBodyReady::Run");
  Anomaly::ReleaseList(_Errors);
  const HRESULT answer = ZEOPolyIsZEOBodyReady(_PolyBody, _Tolerance, _Force, _Configuration.Get(), nullptr);
  QDPOLYTRA("ZEOPolyIsZEOBodyReady status %s\n", answer < 0 ? "E_FAIL" : answer == S_OK ? "OK" : "S_FALSE");
  _Status = answer < 0 ? CheckFailed : answer == S_OK ? Ready : Diagnosed;
  if (_Status == Diagnosed) ParseDiagnoses();
  if (_Status != Ready && ZEOQDPolyVariables::PrintZEOPolyBodyDiagnosis) {
    ZEOPolyBodyDiagnosisPrinter::PrintAllErrors(_PolyBody);
  }
  return _Status;
}

void ZEOQDPolyIsZEOBodyReady::ParseDiagnoses() {
  QDPOLYTRA("ZEOPolyIsZEOBodyReady parsing diags\n");
  ZEORef<ZEOPolyBodyAttributes> attributes;
  _PolyBody->GetAttributes(attributes.Out());
  ZEOPolyCell *cell, *other;
  if (const Top* diagnosis = attributes->GetDiagnosis()) {
    Parser parser(TopKind, _PolyBody, _Errors);
    for (int i = 1; i <= diagnosis->GetNbErrors(); ++i) {
      const unsigned int error = diagnosis->GetErrorAt(i, cell);
      parser.Add(error, TopCellEntries, cell);
    }
    parser.End(diagnosis->GetNbErrors(), diagnosis->GetError(), TopBodyEntries);
  }
  if (const Geo* diagnosis = attributes->GetGeoDiagnosis()) {
    Parser parser(GeoKind, _PolyBody, _Errors);
    for (int i = 1; i <= diagnosis->GetNbErrors(); ++i) {
      const unsigned int error = diagnosis->GetErrorAt(i, cell, other);
      parser.Add(error, GeoCellEntries, cell, other);
    }
    parser.End(diagnosis->GetNbErrors(), diagnosis->GetError(), GeoBodyEntries);
  }
}

void ZEOQDPolyIsZEOBodyReady::GetErrors(ZEOListPtrZEOQDPolyAnomaly& errors) const {
  Anomaly::AddRefList(_Errors);
  errors.Append(_Errors);
}
