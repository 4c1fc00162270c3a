/*
 * Tells polyhedral from exact topology and recognises simple bodies, such as a single infinite
 * plane or line or a body with only planar faces and straight edges. The distinction follows one
 * representative cell down to its geometry and doesn't compare the others, so it presumes that a
 * topology isn't mixed. The body tests build on it and reject null and polyhedral bodies before
 * they look at single cells.
 */
#include "ZEOTopologicalObjects/ZEOTopTools.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// Domains without cells are passed over, so null means that there is no cell at all. The cast
// presumes that a topology which isn't a domain is a ZEOTopObject.
const ZEOCell* GetFirstCell(const ZEOTopology& topology) {
  if (const ZEODomain* domain = ZEOKVXCast<ZEODomain>(&topology)) return domain->GetCell(1);
  const ZEOTopObject& holder = static_cast<const ZEOTopObject&>(topology);
  for (ZEODomain* held : holder.GetDomains()) {
    if (const ZEOCell* cell = held->GetCell(1)) return cell;
  }
  return nullptr;
}

// Descends until it reaches something other than topology: from a body to its first cell, and from
// there to the geometry. For a solid this goes from the volume to the first face of its shell and
// on to the surface of that face.
bool IsPolyhedral(const ZEOGeometry& geometry) {
  const ZEOTopology* topology = ZEOKVXCast<ZEOTopology>(&geometry);
  if (!topology) {
    return ZEOKVXCast<ZEOGeoPolySurface>(&geometry) || ZEOKVXCast<ZEOGeoPolyCurve>(&geometry) ||
           ZEOKVXCast<ZEOGeoPolyPoint>(&geometry) || ZEOKVXCast<ZEOGeoPolyPointOnCurve>(&geometry) ||
           ZEOKVXCast<ZEOGeoPolyPointOnSurface>(&geometry) || ZEOKVXCast<ZEOGeoPolyBody>(&geometry);
  }
  const ZEOCell* cell = ZEOKVXCast<ZEOCell>(topology);
  if (const ZEOGeometry* geometry = cell ? cell->GetGeometry() : nullptr) return IsPolyhedral(*geometry);
  const ZEOCell* first = GetFirstCell(*topology);  // also for a volume, which has no geometry of its own
  // Without any cell there is no geometry to ask, so the way the topology was made decides.
  return first ? IsPolyhedral(*first) : topology->IsMadePolyhedral();
}

// Returns the underlying geometry, not only the part that the cell uses.
template <class T>
const T* GetBase(const ZEOCell& cell) {
  const ZEOGeometry* geometry = cell.GetGeometry();
  return ZEOKVXCast<T>(geometry ? geometry->GetBaseGeometry() : nullptr);
}

bool HasStraightGeometry(const ZEOCell& cell) {
  // Every dimension other than 2 is tested for a line, so only faces and edges may be passed.
  return cell.GetDimension() == 2 ? GetBase<ZEOPlane>(cell) != nullptr : GetBase<ZEOLine>(cell) != nullptr;
}

bool IsExactWithStraightCells(const ZEOBody* body) {
  // Null ends here, which makes the access to the body below possible. An exact body without faces
  // and edges, such as a single vertex, passes both loops and counts as straight.
  if (!ZEOTopTools::IsAKVXExactTopology(body)) return false;
  for (const int dimension : {2, 1}) {
    for (const ZEOCell* cell : body->GetCells(dimension)) {
      if (!HasStraightGeometry(*cell)) return false;
    }
  }
  return true;
}

// Returns the cell if the body consists of nothing else, otherwise null.
template <class T>
const T* GetOnlyCell(const ZEOBody* body, short* orientation = nullptr) {
  const ZEODomain* domain = body && body->GetNbDomains() == 1 ? body->GetDomain(1) : nullptr;
  return domain && domain->GetNbCells() == 1 ? ZEOKVXCast<T>(domain->GetCell(1, orientation)) : nullptr;
}

}  // namespace

unsigned char ZEOTopTools::IsAKVXPolyhedralTopology(const ZEOGeometry* topology) {
  return topology && IsPolyhedral(*topology);
}

unsigned char ZEOTopTools::IsAKVXExactTopology(const ZEOGeometry* topology) {
  return topology && !IsPolyhedral(*topology);
}

ZEOBody* ZEOTopTools::CreateBodyWithTheSameTypeOf(const ZEOTopology& model, ZEOGeoFactory* factory, int) {
  if (!factory) factory = model.GetContainer();
  // The new body comes from the polyhedral factory that belongs to the given one if the model is
  // polyhedral.
  return IsPolyhedral(model) ? ZEOGeoPolyFactory::GetPolyFactory(factory)->CreateBody() : factory->CreateBody();
}

ZEOPlane* ZEOTopBodyTools::GetInfinitePlanarBodySurface(const ZEOBody* body, short* orientation) {
  short inShell = 1, onSurface = 1;
  const ZEOFace* face = GetOnlyCell<ZEOFace>(body, &inShell);
  ZEOPlane* plane = face && face->IsInfinite() ? ZEOKVXCast<ZEOPlane>(face->GetGeometry(&onSurface)) : nullptr;
  // Combines the orientation of the face in its shell with that of the surface in the face: -1 and
  // -1 give 1. Without a plane the caller's value stays as it was.
  if (plane && orientation) *orientation = static_cast<short>(inShell * onSurface);
  return plane;
}

unsigned char ZEOTopBodyTools::IsAStraightBody(ZEOSoftwareConfiguration*, const ZEOBody* body) {
  return IsExactWithStraightCells(body);
}

unsigned char ZEOTopBodyTools::IsACurvedBody(ZEOSoftwareConfiguration*, const ZEOBody* body) {
  // Not the mere opposite of IsAStraightBody: null and polyhedral bodies are neither straight nor
  // curved.
  return ZEOTopTools::IsAKVXExactTopology(body) && !IsExactWithStraightCells(body);
}

unsigned char ZEOTopBodyTools::IsBodyPolyLinearCompliant(ZEOSoftwareConfiguration*, const ZEOBody* body,
                                                         unsigned char* linear) {
  ZEOMathLine line;
  const unsigned char isLine = IsAnInfiniteLinearBody(body, line);
  if (linear) *linear = isLine;
  // A single infinite line is accepted, but any other infinite body isn't. The straightness test
  // also keeps a null body from being accessed.
  return isLine || (IsExactWithStraightCells(body) && !body->IsInfinite());
}

unsigned char ZEOTopBodyTools::IsAnInfiniteLinearBody(const ZEOBody* body, ZEOMathLine& line) {
  const ZEOEdge* edge = GetOnlyCell<ZEOEdge>(body);
  const ZEOLine* curve = edge && edge->IsInfinite() ? GetBase<ZEOLine>(*edge) : nullptr;
  if (!curve) return 0;
  line = curve->GetLine();
  return 1;
}
