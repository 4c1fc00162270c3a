// Cells, domains and bodies in records: each function that writes is followed by the one that reads the same.

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOKVXObjectReader.h"
#include "ZEOKVXObjectWriter.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/src/ZEOTopologyCopier.h"

// The marks byte and the labels come first because MakeTopology needs them before the rest: the
// marks say which labels follow and how the object is created. The content of a cell, domain or
// body comes after them.
void ZEOKVXObjectWriter::PutTopology(const ZEOTopology& topology) {
  int geometric, topological;
  const bool hasGeometric = topology.GetLabel(ZEOTopology::GeometricLabel, geometric);
  const bool hasTopological = topology.GetLabel(ZEOTopology::TopologicalLabel, topological);
  // A frozen topology with both labels and without the polyhedral mark gives 2 + 4 + 8 = 14, and
  // two numbers follow. With marks 4 only the geometric label follows.
  _Out.Put<std::uint8_t>((topology.IsMadePolyhedral() ? MadePolyhedral : 0) | (topology.IsFrozen() ? Frozen : 0) |
                         (hasGeometric ? WithGeometricLabel : 0) | (hasTopological ? WithTopologicalLabel : 0));
  if (hasGeometric) _Out.Put<std::int32_t>(geometric);
  if (hasTopological) _Out.Put<std::int32_t>(topological);

  if (const auto* cell = ZEOKVXCast<ZEOCell>(&topology)) return PutCell(*cell);
  if (const auto* domain = ZEOKVXCast<ZEODomain>(&topology)) return PutDomain(*domain);
  PutBody(static_cast<const ZEOBody&>(topology));
}

// Reads what PutTopology wrote and creates the object in _Factory, which ReadDefinition has set to
// the factory of this definition. Null makes ReadDefinition fail; damaged content is noticed there
// through the failed state of `in`.
ZEOIKVXObject* ZEOKVXObjectReader::MakeTopology(ZEOKVXDefinition type, ZEOByteReader& in) {
  Marks marks{nullptr, in.Get<std::uint8_t>(), {0, 0}};
  if (marks.marks & WithGeometricLabel) marks.labels[0] = in.Get<std::int32_t>();
  if (marks.marks & WithTopologicalLabel) marks.labels[1] = in.Get<std::int32_t>();

  const ZEOKVXTopologyDefinition* definition = ZEOKVXFindTopologyDefinition(type);
  if (!definition) return nullptr;
  marks.topology = ZEOCreateTopology(definition->kind, marks.marks & MadePolyhedral, *_Factory);
  if (auto* cell = ZEOKVXCast<ZEOCell>(marks.topology)) {
    FillCell(*cell, in);
  } else if (auto* domain = ZEOKVXCast<ZEODomain>(marks.topology)) {
    FillDomain(*domain, in);
  } else {
    auto& body = static_cast<ZEOBody&>(*marks.topology);
    const std::size_t length = in.Get<std::uint16_t>();
    // The record holds no terminating zero, so the bytes are copied with their length before they
    // are passed on as a C string.
    if (const char* name = in.GetBytes(length)) body.SetName(std::string(name, length).c_str());
    FillHolder(body, in);
  }
  // MadePolyhedral has already been used for creation. Frozen and the labels wait until Read has
  // made the links, so marks of 1 add nothing here, while 3 or 5 do.
  if (marks.marks & ~MadePolyhedral) _Marks.push_back(marks);
  return marks.topology;
}

// What is written depends on the dimension, and FillCell branches in the same way. Supports aren't
// part of the content: they become open links, which Write puts out once the support has a
// definition too.
void ZEOKVXObjectWriter::PutCell(const ZEOCell& cell) {
  const short dimension = cell.GetDimension();
  short orientation = 1;
  const ZEOGeometry* geometry = cell.GetGeometry(&orientation);
  if (dimension < 3) Refer(geometry);
  // Vertices have no orientation in the record, and cells of dimension 3 have neither geometry nor
  // orientation.
  if (dimension == 1 || dimension == 2) _Out.Put<std::int16_t>(orientation);
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
    Refer(edge->GetStartVertex());
    Refer(edge->GetEndVertex());
  }
  if (dimension >= 2) PutDomainsOf(cell);

  ZEOListPtrZEOCell supports;
  ZEOListPtrZEOGeometry geometries;
  cell.GetSupports(supports, geometries);
  // These lists count from 1, and the geometry at k belongs to the support at k.
  for (int k = 1; k <= supports.Size(); ++k) _OpenLinks.push_back({&cell, supports[k], geometries[k]});
}

void ZEOKVXObjectReader::FillCell(ZEOCell& cell, ZEOByteReader& in) {
  switch (cell.GetDimension()) {
    case 0:
      if (auto* point = GetObject<ZEOPoint>(in)) {
        ZEOMathPoint place;
        // Only a point that can give its position is checked for reach.
        if (point->GetPoint(place) == S_OK && !IsWithinReach(place)) return in.Fail();
        cell.SetGeometry(point);
      }
      break;
    case 1: {
      auto& edge = static_cast<ZEOEdge&>(cell);
      ZEOGeometry* curve = GetCurve(in);
      // The orientation is read even if there is no curve, as PutCell writes it in either case.
      // Skipping it would shift everything that follows.
      const short orientation = GetOrientation(in);
      if (curve) edge.SetGeometry(curve, orientation);
      // Side 1 is the start vertex and -1 the end vertex, in the order of PutCell. A vertex
      // recorded as 0 leaves its side unset.
      for (short side : {1, -1}) {
        if (auto* vertex = GetObject<ZEOVertex>(in)) edge.SetVertex(*vertex, side);
      }
      break;
    }
    case 2: {
      auto* surface = GetObject<ZEOGeometry>(in);
      const short orientation = GetOrientation(in);
      if (surface && !ZEOKVXCast<ZEOSurface>(surface) && !ZEOKVXCast<ZEOGeoPolySurface>(surface)) return in.Fail();
      if (surface) cell.SetGeometry(surface, orientation);
      FillHolder(cell, in);
      const auto* polySurface = ZEOKVXCast<ZEOGeoPolySurface>(surface);
      // This has to follow FillHolder, as the check goes through the uses in the domains of the
      // face, which don't exist before.
      if (polySurface && !AreBordersOnMesh(cell, *polySurface->GetMesh())) in.Fail();
      break;
    }
    default:
      FillHolder(cell, in);
  }
}

// A use takes 6 bytes, or 10 in a face, where the geometry on the face is added. A loop of four
// edges therefore has 40 bytes after its count.
void ZEOKVXObjectWriter::PutDomain(const ZEODomain& domain) {
  const bool inFace = ZEOKVXCast<ZEOLoop>(&domain) || ZEOKVXCast<ZEOVertexInFace>(&domain);
  _Out.PutCount(domain.GetNbCells());
  for (int rank = 1; rank <= domain.GetNbCells(); ++rank) {
    const ZEOCellUse& use = domain.GetUse(rank);
    Refer(use.cell.Get());
    _Out.Put<std::int16_t>(use.orientation);
    if (inFace) Refer(use.geometryOnFace.Get());
  }
}

void ZEOKVXObjectReader::FillDomain(ZEODomain& domain, ZEOByteReader& in) {
  const bool inFace = ZEOKVXCast<ZEOLoop>(&domain) || ZEOKVXCast<ZEOVertexInFace>(&domain);
  for (std::uint32_t left = in.GetCount(Id + Short + (inFace ? Id : 0)); left > 0; --left) {
    auto* cell = GetObject<ZEOCell>(in);
    const short orientation = GetOrientation(in);
    // The cells must have the dimension that the domain demands. GetOrientation also returns
    // values out of range, so the failed state is checked before the orientation is used.
    if (!cell || cell->GetDimension() != domain.GetDimension() || in.HasFailed()) return in.Fail();
    if (domain.AddCell(*cell, orientation) < 0) return in.Fail();
    if (!inFace) continue;
    ZEOGeometry* geometry = cell->GetDimension() == 0 ? GetObject<ZEOPoint>(in) : GetCurve(in);
    // AddCell has just made the last use of this cell, so the geometry must be set before the cell
    // is added again. A loop that has an edge twice thus gets one geometry for each side.
    cell->GetUses().GetLast()->geometryOnFace.Set(geometry);
  }
}

void ZEOKVXObjectWriter::PutBody(const ZEOBody& body) {
  // The length is stored in 16 bits, so a longer name is cut to 65535 bytes.
  const std::string_view name = std::string_view(body.GetName().CStr()).substr(0, UINT16_MAX);
  _Out.Put(static_cast<std::uint16_t>(name.size()));
  _Out.PutBytes(name.data(), name.size());
  PutDomainsOf(body);
}

void ZEOKVXObjectWriter::PutDomainsOf(const ZEOTopObject& holder) {
  _Out.PutCount(holder.GetNbDomains());
  for (int rank = 1; rank <= holder.GetNbDomains(); ++rank) {
    short location = 0;
    Refer(holder.GetDomain(rank, &location));
    _Out.Put<std::int16_t>(location);
  }
}

// Also checks that domain, holder and location fit together, before AddDomain gets them. The
// domains themselves are complete by then, since a definition can only refer to earlier ones.
void ZEOKVXObjectReader::FillHolder(ZEOTopObject& holder, ZEOByteReader& in) {
  for (std::uint32_t left = in.GetCount(Id + Short); left > 0; --left) {
    auto* domain = GetObject<ZEODomain>(in);
    const auto location = in.Get<std::int16_t>();
    if (!domain || in.HasFailed()) return in.Fail();
    const bool inFace = ZEOKVXCast<ZEOLoop>(domain) || ZEOKVXCast<ZEOVertexInFace>(domain);
    const bool isFace = ZEOKVXCast<ZEOFace>(&holder), isBody = ZEOKVXCast<ZEOBody>(&holder);
    const bool isLegal =
        isBody ? location == ZEOLocationInBody
               : location == ZEOLocationOuter || location == ZEOLocationVoid || location == ZEOLocationInside;
    // Faces take loops and vertices in faces and nothing else; other holders take neither. A loop
    // in a volume has inFace true and isFace false, so reading fails. Lumps are accepted only in
    // bodies.
    if (inFace != isFace || !isLegal || (ZEOKVXCast<ZEOLump>(domain) && !isBody)) return in.Fail();
    if (holder.AddDomain(*domain, location) != S_OK) return in.Fail();
  }
}

// Code that reads a face assumes that the vertex numbers of its curves and points are those of its own mesh.
bool ZEOKVXObjectReader::AreBordersOnMesh(const ZEOCell& face, const ZEOIPolyMesh& mesh) {
  for (const ZEODomain* domain : face.GetDomains()) {
    for (int rank = 1; rank <= domain->GetNbCells(); ++rank) {
      const ZEOGeometry* onFace = domain->GetUse(rank).geometryOnFace.Get();
      const auto* curve = ZEOKVXCast<ZEOGeoPolyCurve>(onFace);
      const auto* point = ZEOKVXCast<ZEOGeoPolyPointOnSurface>(onFace);
      // Uses without geometry, or with geometry that is neither of these two types, have no vertex
      // numbers to check here and pass.
      if (curve && !IsOnMesh(*curve->GetPolyCurve(), mesh)) return false;
      if (point && !IsOnMesh(point->GetParam().GetMeshPoint(), mesh)) return false;
    }
  }
  return true;
}
