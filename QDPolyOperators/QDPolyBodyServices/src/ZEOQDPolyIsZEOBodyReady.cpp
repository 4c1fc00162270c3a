/*
 * Runs a readiness check on a polyhedral body and turns the diagnosis found in the body's
 * attributes into a list of anomalies. Run sorts the answer of the check into three states, and
 * just the diagnosed one leads to parsing, topological errors first, then geometric ones. Both
 * parsers hand error words to a translator, first those of the indexed errors and then the one for
 * the whole body. The translator compares a word with a constant table and appends an anomaly per
 * match. The list holds references that Run and the destructor release, while GetErrors takes
 * further ones for the caller.
 */
#include "QDPolyBodyServices/ZEOQDPolyIsZEOBodyReady.h"

#include <span>

#include "ZEOMathStream/ZEOKVXOutput.h"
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

// An error that a diagnosis can contain. ZEOPolyBodyDiagnosisPrinter has its name.
struct Entry {
  // Bit pattern of the error, including its severity bits. A pattern of 0 would match every word,
  // so a table must not hold one.
  unsigned int error;
  const char* message;
  Anomaly::Description description = Anomaly::General;

  // All bits of the error must be set, because different errors can share severity bits. For the
  // error 0x12, the word 0x1a matches, as 0x1a & 0x12 is 0x12, but 0x0a doesn't: it shares the 2
  // and lacks the 0x10. One word can match several entries.
  bool IsIn(unsigned int word) const { return (word & error) == error; }
  // Returns the word for the severity, which is in the lowest three bits. The word for the middle one depends on the
  // table.
  const char* GetSeverity(const char* middle) const {
    // The bits are tested from the highest down, so the mildest severity wins if several are set:
    // 6 gives eWarning, 3 the middle word, 1 eFatalError, and 8, which has none of the three bits,
    // UnknownErrType.
    return error & 4 ? "eWarning" : error & 2 ? middle : error & 1 ? "eFatalError" : "UnknownErrType";
  }
};
using Table = std::span<const Entry>;

// Looked up when the error word comes with a cell. The order of the entries is also the order in
// which the anomalies of one word are appended. The message goes to the trace, while the anomaly
// carries the name from the printer.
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
// Looked up when there is no cell. These errors aren't searched for in a word that has a cell, so
// a new entry must go into the table that fits the way its error is reported.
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

// Gives 0 for a missing cell, so that the same formats serve errors with two cells, one or none.
int GetTag(const ZEOPolyCell* cell) { return cell ? cell->GetCellTag() : 0; }

ZEOUnicodeString ToHex(unsigned int word) { return ZEOUnicodeString::Format("0x%08x", word); }

}  // namespace

// Checks nothing yet and doesn't test the body for null. Run needs a body, because reading the
// diagnosis dereferences it.
ZEOQDPolyIsZEOBodyReady::ZEOQDPolyIsZEOBodyReady(ZEOPolyBody* body, const ZEOTolerance& tolerance, unsigned char force,
                                                 ZEOSoftwareConfiguration* configuration)
    : _PolyBody(body),
      _Tolerance(tolerance),
      _Force(force),
      _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

ZEOQDPolyIsZEOBodyReady::~ZEOQDPolyIsZEOBodyReady() { Anomaly::ReleaseList(_Errors); }

int ZEOQDPolyIsZEOBodyReady::Run() {
  const ZEOQDPolyTraceBlock trace("%s", "ZEOQDPolyIsZEOBodyReady::Run");
  // Gives up the anomalies of an earlier run, so that repeated runs don't add up their results.
  Anomaly::ReleaseList(_Errors);
  const HRESULT answer = ZEOPolyIsZEOBodyReady(_PolyBody, _Tolerance, _Force, _Configuration.Get(), nullptr);
  if (answer == S_OK) {
    QDPOLYTRA("ZEOPolyIsZEOBodyReady status OK\n");
    return _Status = Ready;
  }
  // S_OK is 0 and has already returned, so the else branch gets the positive codes, which report
  // findings. After a failure no diagnosis is read and the list stays empty; just the status tells
  // this from a body without errors.
  if (answer < 0) {
    QDPOLYTRA("ZEOPolyIsZEOBodyReady status E_FAIL\n");
    _Status = CheckFailed;
  } else {
    QDPOLYTRA("ZEOPolyIsZEOBodyReady status S_FALSE\n");
    _Status = Diagnosed;
    ParseDiagnoses();
  }
  // Also reached after a failed check, but not for a body that is ready.
  if (ZEOQDPolyVariables::PrintZEOPolyBodyDiagnosis) {
    ZEOKVXOutputColor::SetTextColor(15, 12);
    ZEOPolyBodyDiagnosisPrinter::PrintAllErrors(_PolyBody);
    ZEOKVXOutputColor::SetTextColor(7, 0);
  }
  return _Status;
}

void ZEOQDPolyIsZEOBodyReady::ParseDiagnoses() {
  ZEORef<ZEOPolyBodyAttributes> attributes;
  _PolyBody->GetAttributes(attributes.Out());
  // The status remains Diagnosed with an empty list here, so callers can't take an empty list as
  // proof that the body is ready.
  if (!attributes) return QDPOLYTRA("ZEOPolyIsZEOBodyReady no attributes\n");
  QDPOLYTRA("ZEOPolyIsZEOBodyReady parsing diags\n");
  // The topological anomalies come before the geometric ones in the list. Either diagnosis may be
  // missing without affecting the other.
  if (const Top* diagnosis = attributes->GetDiagnosis()) ParseTopDiag(*diagnosis);
  if (const Geo* diagnosis = attributes->GetGeoDiagnosis()) ParseGeoDiag(*diagnosis);
}

void ZEOQDPolyIsZEOBodyReady::ParseTopDiag(const Top& diagnosis) {
  // The errors are numbered from 1. The cell is reset to null for each of them, so that none is
  // carried over from the error before.
  for (int i = 1; i <= diagnosis.GetNbErrors(); ++i) {
    ZEOPolyCell* cell = nullptr;
    const unsigned int error = diagnosis.GetErrorAt(i, cell);
    _FromTopDiagnosisToAnomaly(error, cell);
  }
  QDPOLYTRA("ZEOQDPolyIsZEOBodyReady::ParseTopDiag %d error(s) found in diag iterator\n", diagnosis.GetNbErrors());
  // The word for the whole body is kept apart from the numbered errors, and 0 means that it has
  // none. The null cell passed below selects the body table.
  if (diagnosis.GetError() == 0) return;
  _FromTopDiagnosisToAnomaly(diagnosis.GetError(), nullptr);
  QDPOLYTRA("ZEOQDPolyIsZEOBodyReady::ParseTopDiag iDiag.GetError = %s\n", ToHex(diagnosis.GetError()).CStr());
}

void ZEOQDPolyIsZEOBodyReady::ParseGeoDiag(const Geo& diagnosis) {
  for (int i = 1; i <= diagnosis.GetNbErrors(); ++i) {
    ZEOPolyCell *cell = nullptr, *other = nullptr;
    // A geometric error can involve two cells, such as two faces in contact. The first one decides
    // which table is used; the other just goes into the anomaly and the trace.
    const unsigned int error = diagnosis.GetErrorAt(i, cell, other);
    _FromGeoDiagnosisToAnomaly(error, cell, other);
  }
  QDPOLYTRA("ZEOQDPolyIsZEOBodyReady::ParseGeoDiag %d error(s) found in diag iterator\n", diagnosis.GetNbErrors());
  if (diagnosis.GetError() == 0) return;
  _FromGeoDiagnosisToAnomaly(diagnosis.GetError(), nullptr, nullptr);
  QDPOLYTRA("ZEOQDPolyIsZEOBodyReady::ParseGeoDiag iDiag.GetError = %s\n", ToHex(diagnosis.GetError()).CStr());
}

void ZEOQDPolyIsZEOBodyReady::_FromTopDiagnosisToAnomaly(unsigned int error, ZEOPolyCell* cell) {
  // The two arrays differ in length and thus in type, so both are turned into spans to give the
  // conditional expression one common type.
  for (const Entry& entry : cell ? Table(TopCellEntries) : Table(TopBodyEntries)) {
    if (!entry.IsIn(error)) continue;
    const char* name = ZEOPolyBodyDiagnosisPrinter::GetStringFromError(entry.error);
    QDPOLYTRA(0, "%s %s\n", "ZEOQDPolyIsZEOBodyReady::_FromTopDiagnosisToAnomaly", name);
    // This comes before the test of the cell, so errors of the whole body reach the list too and
    // just lack the detailed trace line.
    AddAnomaly("top", name, entry.description, cell, nullptr);
    if (!cell) continue;
    QDPOLYTRA("ZEOQDPolyIsZEOBodyReady::ParseTopDiag yaerror polycell(T%d) %s %s %s %s\n", GetTag(cell),
              entry.GetSeverity("eAnomaly"), name, ToHex(entry.error).CStr(), entry.message);
  }
}

void ZEOQDPolyIsZEOBodyReady::_FromGeoDiagnosisToAnomaly(unsigned int error, ZEOPolyCell* cell, ZEOPolyCell* other) {
  for (const Entry& entry : cell ? Table(GeoCellEntries) : Table(GeoBodyEntries)) {
    // A word with two known errors gives two anomalies for the same cells, and a word that matches
    // no entry gives none.
    if (!entry.IsIn(error)) continue;
    const char* name = ZEOPolyBodyDiagnosisPrinter::GetStringFromGeoError(entry.error);
    QDPOLYTRA(0, "%s %s\n", "ZEOQDPolyIsZEOBodyReady::_FromGeoDiagnosisToAnomaly", name);
    AddAnomaly("geo", name, entry.description, cell, other);
    if (!cell) continue;
    QDPOLYTRA("ZEOQDPolyIsZEOBodyReady::ParseGeoDiag yaerror polycell(T%d) polycell(T%d) %s %s %s %s\n", GetTag(cell),
              GetTag(other), entry.GetSeverity("eGeometricError"), name, ToHex(entry.error).CStr(), entry.message);
  }
}

void ZEOQDPolyIsZEOBodyReady::AddAnomaly(const char* table, const char* text, int description, ZEOPolyCell* cell,
                                         ZEOPolyCell* other) {
  constexpr int FoundByBodyReadyCheck = 2;
  // The list takes over the reference to the new anomaly and gives it up through ReleaseList.
  _Errors.Append(Anomaly::Offense(_PolyBody, cell, other, FoundByBodyReadyCheck, description,
                                  "ZEOPolyBodyDiagnosis (%s) %s for polycell(T%d) and polycell(T%d)", table, text,
                                  GetTag(cell), GetTag(other)));
}

void ZEOQDPolyIsZEOBodyReady::GetErrors(ZEOListPtrZEOQDPolyAnomaly& errors) const {
  // The caller gets references of its own and must release them, which lets the anomalies outlive
  // this object and its next run. They are added behind whatever the caller's list already holds.
  Anomaly::AddRefList(_Errors);
  errors.Append(_Errors);
}
