/*
 * Gives indexed access to the errors recorded for a body and prints them as text. A diagnosis
 * holds a list of records, read through `GetErrorAt` with a number that starts at 1, and
 * separately a combined error of the whole body. `PrintAllErrors` takes the topological and the
 * geometric diagnosis from the attributes of the body, prints the combined errors first and then a
 * line per record. The two kinds of diagnosis have their own tables of names, and an error must be
 * looked up in the table of its own kind.
 */
#include "ZEOPolyhedralObjects/ZEOPolyBodyDiagnosis.h"

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyDiagnosisPrinter.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoDiagnosis.h"

// Assigns `cell` in both cases, so a caller may pass an uninitialised pointer. With 3 errors,
// number 3 reads `_records[2]`, while 0 and 4 give a null cell and the error 0 instead of reading
// outside the list.
unsigned int ZEOPolyBodyDiagnosis::GetErrorAt(int i, ZEOPolyCell*& cell) const {
  const bool isThere = i >= 1 && i <= GetNbErrors();
  cell = isThere ? _records[i - 1].cell : nullptr;
  return isThere ? _records[i - 1].error : 0;
}

// Works like the topological version, but a geometric error can involve two cells. Both pointers
// are set to null when the number is out of range, so neither keeps an old value.
unsigned int ZEOPolyBodyGeoDiagnosis::GetErrorAt(int i, ZEOPolyCell*& cell, ZEOPolyCell*& other) const {
  const bool isThere = i >= 1 && i <= GetNbErrors();
  cell = isThere ? _records[i - 1].cell : nullptr;
  other = isThere ? _records[i - 1].other : nullptr;
  return isThere ? _records[i - 1].error : 0;
}

namespace {

// Pairs an error with its printable name. The names are string literals, so pointers to them stay
// valid for the whole run and must not be freed.
struct ErrorName {
  unsigned int error;
  const char* name;
};

// The order of the entries decides the order in which the errors of a body are printed. A new
// topological error needs an entry here: without one it is printed as "unknown" for a record and
// is skipped silently among the combined errors of the body.
constexpr ErrorName TopologicalErrors[] = {
    {ZEOPolyBodyDiagnosis::eBadVertex_OnEdge, "eBadVertex_OnEdge"},
    {ZEOPolyBodyDiagnosis::eBadVertex_OnVertex, "eBadVertex_OnVertex"},
    {ZEOPolyBodyDiagnosis::eBadVertex_EdgeOrientations, "eBadVertex_EdgeOrientations"},
    {ZEOPolyBodyDiagnosis::eBadEdge_NonMatchingSurfaceVertexLine, "eBadEdge_NonMatchingSurfaceVertexLine"},
    {ZEOPolyBodyDiagnosis::eBadEdge_NonMatchingGeometry, "eBadEdge_NonMatchingGeometry"},
    {ZEOPolyBodyDiagnosis::eBadEdge_NoVertexPosition, "eBadEdge_NoVertexPosition"},
    {ZEOPolyBodyDiagnosis::eBadEdge_InvalidNbVertices, "eBadEdge_InvalidNbVertices"},
    {ZEOPolyBodyDiagnosis::eBadEdge_InvalidSurfaceVertex, "eBadEdge_InvalidSurfaceVertex"},
    {ZEOPolyBodyDiagnosis::eBadEdge_SelfIntersecting, "eBadEdge_SelfIntersecting"},
    {ZEOPolyBodyDiagnosis::eBadEdge_OnVertex, "eBadEdge_OnVertex"},
    {ZEOPolyBodyDiagnosis::eBadEdge_OutsideBoundingBox, "eBadEdge_OutsideBoundingBox"},
    {ZEOPolyBodyDiagnosis::eBadEdge_FaceOrientations, "eBadEdge_FaceOrientations"},
    {ZEOPolyBodyDiagnosis::eBadFace_NonManifoldSurface, "eBadFace_NonManifoldSurface"},
    {ZEOPolyBodyDiagnosis::eBadFace_NonMatchingSurfaceVertexLine, "eBadFace_NonMatchingSurfaceVertexLine"},
    {ZEOPolyBodyDiagnosis::eBadFace_NonConsistentOrientation, "eBadFace_NonConsistentOrientation"},
    {ZEOPolyBodyDiagnosis::eBadFace_OutsideBoundingBox, "eBadFace_OutsideBoundingBox"},
    {ZEOPolyBodyDiagnosis::eBadFace_NonContiguousSurface, "eBadFace_NonContiguousSurface"},
    {ZEOPolyBodyDiagnosis::eBadFace_BadTriangles, "eBadFace_BadTriangles"},
    {ZEOPolyBodyDiagnosis::eBadFace_UnreferencedVertices, "eBadFace_UnreferencedVertices"},
    {ZEOPolyBodyDiagnosis::eBadFace_DuplicateTriangles, "eBadFace_DuplicateTriangles"},
    {ZEOPolyBodyDiagnosis::eBadFace_WithoutBoundingEdges, "eBadFace_WithoutBoundingEdges"},
    {ZEOPolyBodyDiagnosis::eBadBody_NonWatertight, "eBadBody_NonWatertight"},
};

// Kept apart from the topological table because some names occur in both, such as
// eBadEdge_SelfIntersecting, and belong to different enumerations whose values needn't agree.
constexpr ErrorName GeometricErrors[] = {
    {ZEOPolyBodyGeoDiagnosis::eBadVertex_OutsideModelSize, "eBadVertex_OutsideModelSize"},
    {ZEOPolyBodyGeoDiagnosis::eBadEdge_DegenerateBars, "eBadEdge_DegenerateBars"},
    {ZEOPolyBodyGeoDiagnosis::eBadEdge_TooSmallBars, "eBadEdge_TooSmallBars"},
    {ZEOPolyBodyGeoDiagnosis::eBadEdge_SelfIntersecting, "eBadEdge_SelfIntersecting"},
    {ZEOPolyBodyGeoDiagnosis::eBadEdge_SelfContact, "eBadEdge_SelfContact"},
    {ZEOPolyBodyGeoDiagnosis::eBadEdge_OutsideModelSize, "eBadEdge_OutsideModelSize"},
    {ZEOPolyBodyGeoDiagnosis::eBadFace_DegenerateTriangles, "eBadFace_DegenerateTriangles"},
    {ZEOPolyBodyGeoDiagnosis::eBadFace_NeedlesAndCaps, "eBadFace_NeedlesAndCaps"},
    {ZEOPolyBodyGeoDiagnosis::eBadFace_SelfIntersecting, "eBadFace_SelfIntersecting"},
    {ZEOPolyBodyGeoDiagnosis::eBadFace_SelfContact, "eBadFace_SelfContact"},
    {ZEOPolyBodyGeoDiagnosis::eBadFace_NonMatchingVertexNormals, "eBadFace_NonMatchingVertexNormals"},
    {ZEOPolyBodyGeoDiagnosis::eBadFace_OutsideModelSize, "eBadFace_OutsideModelSize"},
    {ZEOPolyBodyGeoDiagnosis::eBadVertexVertexContact, "eBadVertexVertexContact"},
    {ZEOPolyBodyGeoDiagnosis::eBadVertexEdgeContact, "eBadVertexEdgeContact"},
    {ZEOPolyBodyGeoDiagnosis::eBadVertexFaceContact, "eBadVertexFaceContact"},
    {ZEOPolyBodyGeoDiagnosis::eBadEdgeEdgeIntersection, "eBadEdgeEdgeIntersection"},
    {ZEOPolyBodyGeoDiagnosis::eBadEdgeEdgeContact, "eBadEdgeEdgeContact"},
    {ZEOPolyBodyGeoDiagnosis::eBadEdgeFaceIntersection, "eBadEdgeFaceIntersection"},
    {ZEOPolyBodyGeoDiagnosis::eBadEdgeFaceContact, "eBadEdgeFaceContact"},
    {ZEOPolyBodyGeoDiagnosis::eBadFaceFaceIntersection, "eBadFaceFaceIntersection"},
    {ZEOPolyBodyGeoDiagnosis::eBadFaceFaceContact, "eBadFaceFaceContact"},
    {ZEOPolyBodyGeoDiagnosis::eBadBody_NonGeometricallyWatertight, "eBadBody_NonGeometricallyWatertight"},
    {ZEOPolyBodyGeoDiagnosis::eBadBody_WrongOrientation, "eBadBody_WrongOrientation"},
    {ZEOPolyBodyGeoDiagnosis::eBadBody_OutsideModelSize, "eBadBody_OutsideModelSize"},
};

// Looks for an exact match, so it suits the single error of a record. A combination of several
// bits finds no name unless the table has an entry with just that value. The array is passed by
// reference so that its size is deduced and the loop covers the whole table.
template <int SIZE>
const char* FindName(const ErrorName (&errors)[SIZE], unsigned int error) {
  for (const ErrorName& known : errors) {
    if (known.error == error) return known.name;
  }
  return "unknown";
}

// The errors of the body as a whole are combined bits, so each error that they contain is printed.
template <int SIZE>
void PrintBodyErrors(ZEOKVXOutput& out, const ErrorName (&errors)[SIZE], unsigned int bodyErrors) {
  for (const ErrorName& known : errors) {
    // All the bits of an entry must be set, not just one of them. If the body has the value 6,
    // entries with the values 2 and 4 are printed, but one with the value 3 is not, because 6 & 3
    // is 2. A body error of 0 prints nothing.
    if (bodyErrors != 0 && (bodyErrors & known.error) == known.error) out << known.name << "\n";
  }
}

}  // namespace

const char* ZEOPolyBodyDiagnosisPrinter::GetStringFromError(unsigned int error) {
  return FindName(TopologicalErrors, error);
}

const char* ZEOPolyBodyDiagnosisPrinter::GetStringFromGeoError(unsigned int error) {
  return FindName(GeometricErrors, error);
}

// Writes to the common output stream. A missing body prints nothing, and a diagnosis that is
// missing is passed over without affecting the other one.
void ZEOPolyBodyDiagnosisPrinter::PrintAllErrors(const ZEOPolyBody* body) {
  if (!body) return;
  ZEORef<ZEOPolyBodyAttributes> attributes;
  body->GetAttributes(attributes.Out());
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  // Adds the tag of a cell to the current line, as in "eBadFaceFaceContact T7 T9". A null cell
  // adds nothing, so a geometric error with one cell gets a single tag.
  const auto printCell = [&out](const ZEOPolyCell* cell) {
    if (cell) out << " T" << cell->GetCellTag();
  };
  if (const ZEOPolyBodyDiagnosis* diagnosis = attributes->GetDiagnosis()) {
    PrintBodyErrors(out, TopologicalErrors, diagnosis->GetError());
    for (int i = 1; i <= diagnosis->GetNbErrors(); ++i) {
      ZEOPolyCell* cell;
      // This call also fills `cell`, so it has to be finished before the cell is printed in the
      // next statement.
      out << GetStringFromError(diagnosis->GetErrorAt(i, cell));
      printCell(cell);
      out << "\n";
    }
  }
  if (const ZEOPolyBodyGeoDiagnosis* diagnosis = attributes->GetGeoDiagnosis()) {
    PrintBodyErrors(out, GeometricErrors, diagnosis->GetError());
    for (int i = 1; i <= diagnosis->GetNbErrors(); ++i) {
      ZEOPolyCell *cell, *other;
      out << GetStringFromGeoError(diagnosis->GetErrorAt(i, cell, other));
      printCell(cell);
      printCell(other);
      out << "\n";
    }
  }
}
