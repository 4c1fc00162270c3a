/*
 * Rebuilds containers, geometry and topology from a byte field. Read takes the definitions first,
 * then the links between cells, then sets labels and frozen states, and at last collects the
 * requested objects. ReadDefinition gives each record to a Make method, which finds earlier
 * definitions by number through GetObject and GetPart. _Factory and _Level hold the state of the
 * record being read: the container that its objects must share, and how deep it rests on others.
 * Bad input marks the byte reader as failed, and many methods leave it to the check at the end of
 * ReadDefinition to refuse the record. The reader owns the containers that it makes and closes
 * them in its destructor.
 */
#include "ZEOKVXObjectReader.h"

#include <algorithm>
#include <cmath>
#include <mutex>

#include "WQ2CLAMP/ZEOBytes.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurvePoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurveVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyStreamPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/src/ZEOTopologyCopier.h"

namespace {

// Bytes that the items of a record take, for GetCount. They must agree with what the writer puts:
// a Param has 4 + 8 = 12 bytes and a MeshPoint 16 + 24 = 40.
constexpr std::size_t Id = sizeof(std::uint32_t);
constexpr std::size_t Short = sizeof(std::int16_t);
constexpr std::size_t Coordinates = 3 * sizeof(double);
constexpr std::size_t Param = sizeof(std::int32_t) + sizeof(double);
constexpr std::size_t MeshPoint = 4 * Id + 3 * sizeof(double);
// Type, number of the factory, tag and size of the content: 1 + 8 + 8 = 17 bytes, the least that a
// definition can take.
constexpr std::size_t DefinitionHead = sizeof(std::uint8_t) + 2 * Id + sizeof(std::uint64_t);

// Objects are evaluated, copied and released through those that they rest on, one call within the other.
constexpr int MostLevels = 2000;

// The readers that may own containers.
struct Readers {
  // Guards the list and also the additions that CloseTogether makes to the containers of a reader
  // found in it.
  std::mutex mutex;
  std::vector<ZEOKVXObjectReader*> readers;
};
Readers& GetReaders() {
  // Made at the first call, which C++ guarantees to happen once even if several threads arrive
  // together.
  static Readers readers;
  return readers;
}

// Orientations and sides: 1, -1, 0 shared, 2 unknown.
short GetOrientation(ZEOByteReader& in, short lowest = -1, short highest = 2) {
  const auto orientation = in.Get<std::int16_t>();
  // The value is returned even when it is out of range, so callers must look at HasFailed before
  // they use it, or leave the record to be refused at its end.
  if (orientation < lowest || orientation > highest) in.Fail();
  return orientation;
}

// No arc is longer than a full turn; the number of its points grows with its length.
bool IsArc(double start, double end) { return std::fabs(end - start) <= 2 * ZEOPI * (1 + 1e-9); }

// Straight edges get more points, too, once they are far longer than any model. Planes without limits end within reach.
bool IsWithinReach(const ZEOMathPoint& place, const ZEOGeoFactory& factory) {
  // The largest single coordinate is compared, not the distance from the origin.
  const double reach = 10 * factory.GetTolerance().ModelInfinite();
  return std::max({std::fabs(place.GetX()), std::fabs(place.GetY()), std::fabs(place.GetZ())}) <= reach;
}

ZEOMathAxis GetAxis(ZEOByteReader& in) {
  const auto origin = in.GetCoordinates<ZEOMathPoint>();
  // Each variable is read in its own step because the order of the bytes matters. Calls written as
  // arguments of Set could run in any order.
  const auto first = in.GetCoordinates<ZEOMathVector>(), second = in.GetCoordinates<ZEOMathVector>();
  const auto third = in.GetCoordinates<ZEOMathVector>();
  ZEOMathAxis axis;
  if (axis.Set(origin, first, second, third) < 0) in.Fail();
  return axis;
}

ZEOMathPlane GetPlane(ZEOByteReader& in) {
  const auto origin = in.GetCoordinates<ZEOMathPoint>();
  const auto first = in.GetCoordinates<ZEOMathVector>(), second = in.GetCoordinates<ZEOMathVector>();
  ZEOMathPlane plane;
  // As with an axis, a refused plane still goes back to the caller, which has to check HasFailed.
  if (plane.Set(origin, first, second) < 0) in.Fail();
  return plane;
}

// GetType serves as the number of vertices that the place names, 1 for a vertex up to 3 for a
// triangle. Weights and the triangle number are not looked at.
bool IsOnMesh(const ZEOPolyMeshPointDef& place, const ZEOIPolyMesh& mesh) {
  for (int k = 0; k < place.GetType(); ++k) {
    if (!mesh.HasVertex(place.GetVertexId(k))) return false;
  }
  return true;
}

// Has the mesh the vertices through which a line or curve on a mesh runs? Yes for a free polyline.
bool IsOnMesh(ZEOIPolyCurve& curve, const ZEOIPolyMesh& mesh) {
  const ZEOPolySurfaceVertexLine* alongBars = curve.CastToSurfaceVertexLine();
  const ZEOPolyMeshCurve* across = curve.CastToMeshCurve();
  for (int rank = 1; rank <= curve.GetNbVertices(); ++rank) {
    // Starts anew for every rank. For a free polyline neither cast succeeds, so it stays as
    // constructed.
    ZEOPolyMeshPointDef place;
    if (alongBars) place.SetVertex(alongBars->GetVertexId(rank));
    if (across) across->GetMeshPoint(rank, place);
    if (!IsOnMesh(place, mesh)) return false;
  }
  return true;
}

// Those who read a face take the numbers of its curves and points for numbers of its own mesh.
bool AreBordersOnMesh(const ZEOCell& face, const ZEOIPolyMesh& mesh) {
  // Uses whose geometry on the face is neither a polyhedral curve nor a polyhedral point on a
  // surface are passed over. The domains must already be in the face, or there is nothing to
  // check.
  for (const ZEODomain* domain : face.GetDomains()) {
    for (int rank = 1; rank <= domain->GetNbCells(); ++rank) {
      const ZEOGeometry* onFace = domain->GetUse(rank).geometryOnFace.Get();
      const auto* curve = ZEOKVXCast<ZEOGeoPolyCurve>(onFace);
      const auto* point = ZEOKVXCast<ZEOGeoPolyPointOnSurface>(onFace);
      if (curve && !IsOnMesh(*curve->GetPolyCurve(), mesh)) return false;
      if (point && !IsOnMesh(point->GetParam().GetMeshPoint(), mesh)) return false;
    }
  }
  return true;
}

}  // namespace

// Enters the reader in the shared list so that CloseTogether can find the owner of a container.
ZEOKVXObjectReader::ZEOKVXObjectReader() {
  BeginSection();
  const std::lock_guard lock(GetReaders().mutex);
  GetReaders().readers.push_back(this);
}

// The reader leaves the list first, so that CloseTogether can no longer add to _Containers while
// the loop runs over it. The inner block gives the mutex back before the containers are closed,
// which keeps other readers from waiting for that.
ZEOKVXObjectReader::~ZEOKVXObjectReader() {
  {
    const std::lock_guard lock(GetReaders().mutex);
    std::erase(GetReaders().readers, this);
  }
  for (ZEOGeoFactory* container : _Containers) ZEOCloseKVXContainer(container);
}

// Hands `copy` to the reader that owns `loaded`, so that the destructor of that reader closes
// both. Returns false if no living reader owns `loaded`; then nothing has changed and `copy` stays
// with the caller.
bool ZEOKVXObjectReader::CloseTogether(ZEOGeoFactory* loaded, ZEOGeoFactory* copy) {
  const std::lock_guard lock(GetReaders().mutex);
  for (ZEOKVXObjectReader* reader : GetReaders().readers) {
    const std::vector<ZEOGeoFactory*>& containers = reader->_Containers;
    if (std::find(containers.begin(), containers.end(), loaded) == containers.end()) continue;
    reader->_Containers.push_back(copy);
    return true;
  }
  return false;
}

// Returns false as soon as something does not fit. What was made until then stays in its
// containers, and those stay with the reader.
bool ZEOKVXObjectReader::Read(std::string_view field, ZEOListPtrZEOIKVXObject& objects) {
  ZEOByteReader in(field);
  for (std::uint32_t left = in.GetCount(DefinitionHead); left > 0; --left) {
    if (!ReadDefinition(in)) return false;
  }
  // A link has three numbers: cell, support and geometry. Links come after all definitions because
  // a support may be defined later than the cell that lies on it.
  for (std::uint32_t left = in.GetCount(3 * Id); left > 0; --left) {
    if (!ReadLink(in)) return false;
  }
  // This waits until the links are read, since SetLyingOn still changes cells there.
  for (const Marks& marks : _Marks) {
    marks.topology->SetFrozen((marks.marks & Frozen) != 0);
    if (marks.marks & WithGeometricLabel) marks.topology->SetLabel(ZEOTopology::GeometricLabel, marks.labels[0]);
    if (marks.marks & WithTopologicalLabel) marks.topology->SetLabel(ZEOTopology::TopologicalLabel, marks.labels[1]);
  }
  _Marks.clear();

  for (std::uint32_t left = in.GetCount(Id); left > 0; --left) {
    const auto number = in.Get<std::uint32_t>();
    if (number >= _Definitions.size()) return false;
    ZEOIKVXObject* object = _Definitions[number].object;
    // Number 0 stands for no object and puts a null pointer into the list. Any other number must
    // name an object; one that names a part is refused.
    if (number > 0 && !object) return false;
    objects.Append(object);
  }
  // Bytes left over count as an error, too.
  return !in.HasFailed() && in.GetLeft() == 0;
}

bool ZEOKVXObjectReader::ReadDefinition(ZEOByteReader& in) {
  const auto type = static_cast<ZEOKVXDefinition>(in.Get<std::uint8_t>());
  _Factory = nullptr;  // A factory is in no other one.
  _Level = 0;
  const auto* factory = GetObject<ZEOGeoFactory>(in);
  const auto tag = in.Get<std::uint32_t>();
  const auto size = in.Get<std::uint64_t>();
  const char* bytes = in.GetBytes(size);
  if (!bytes) return false;

  // The content gets a reader of its own, so a record cannot run into the next one, and `in`
  // already stands behind it whatever the Make method consumes.
  ZEOByteReader content({bytes, size});
  Definition definition;
  // The comparisons need the order of the enumeration: parts before Point, geometry from there up
  // to Vertex, topology from Vertex on. A new type has to go into its own range.
  if (type == ZEOKVXDefinition::Factory) {
    definition.object = MakeFactory(content, tag);
  } else if (type < ZEOKVXDefinition::Point) {
    definition.part.Reset(MakePart(type, content));
  } else {
    // Factories and parts do without a factory, but geometry and topology must name one. From here
    // on GetObject also refuses objects of other containers.
    if (!factory) return false;
    _Factory = ZEOGeoPolyFactory::GetPolyFactory(const_cast<ZEOGeoFactory*>(factory));
    definition.object = type < ZEOKVXDefinition::Vertex ? MakeGeometry(type, content) : MakeTopology(type, content);
    if (!definition.object || _Factory->SetTag(definition.object, tag) < 0) return false;
  }
  if ((!definition.object && !definition.part) || _Level > MostLevels) return false;
  definition.level = _Level;
  // The position in this list is the number by which later records refer to the definition, so
  // exactly one entry is added per record.
  _Definitions.push_back(std::move(definition));
  return !content.HasFailed() && content.GetLeft() == 0;
}

// The cell may come from any container, as _Factory is null at first. Its own container then
// becomes the one that support and geometry must belong to. Only vertices and edges can lie on
// something; the geometry may be missing, the support may not.
bool ZEOKVXObjectReader::ReadLink(ZEOByteReader& in) {
  _Factory = nullptr;
  auto* cell = GetObject<ZEOCell>(in);
  if (!cell) return false;
  _Factory = ZEOGeoPolyFactory::GetPolyFactory(cell->GetContainer());
  auto* support = GetObject<ZEOCell>(in);
  auto* geometry = ZEOKVXCast<ZEOVertex>(cell) ? GetObject<ZEOPoint>(in) : GetCurve(in);
  return support && !in.HasFailed() && cell->GetDimension() < 2 && cell->SetLyingOn(*support, geometry) >= 0;
}

// The empty definition for a number that names none yet.
const ZEOKVXObjectReader::Definition& ZEOKVXObjectReader::RestOn(std::uint32_t number) {
  const Definition& definition = _Definitions[number < _Definitions.size() ? number : 0];
  // One more than the highest level among all the references of this record. The returned
  // definition is valid only until the next one is added to the list.
  _Level = std::max(_Level, definition.level + 1);
  return definition;
}

// Number 0 gives null without an error. An undefined number, a wrong class or a foreign container
// gives null and marks the reader as failed. Callers that need the object must therefore test the
// pointer, while for an optional one HasFailed is enough.
template <class T>
T* ZEOKVXObjectReader::GetObject(ZEOByteReader& in) {
  const auto number = in.Get<std::uint32_t>();
  if (number == 0) return nullptr;
  T* object = ZEOKVXCast<T>(RestOn(number).object);
  if (object && (!_Factory || object->GetContainer() == _Factory)) return object;
  in.Fail();
  return nullptr;
}

// Unlike GetObject this takes 0 for an error, as no part has that number. A null result always
// comes with a failed reader, so callers may dereference the part once HasFailed is false.
template <class T>
T* ZEOKVXObjectReader::GetPart(ZEOByteReader& in) {
  T* part = dynamic_cast<T*>(RestOn(in.Get<std::uint32_t>()).part.Get());
  if (!part) in.Fail();
  return part;
}

// The geometry of an edge, exact or polyhedral.
ZEOGeometry* ZEOKVXObjectReader::GetCurve(ZEOByteReader& in) {
  auto* geometry = GetObject<ZEOGeometry>(in);
  // Null passes, so an edge may go without a curve.
  if (!geometry || ZEOKVXCast<ZEOCurve>(geometry) || ZEOKVXCast<ZEOGeoPolyCurve>(geometry)) return geometry;
  in.Fail();
  return nullptr;
}

ZEOCrvParam ZEOKVXObjectReader::GetParam(ZEOByteReader& in, const ZEOGeometry& curve) {
  const auto arc = in.Get<std::int32_t>();
  const double local = in.GetFinite();
  const auto* polyCurve = ZEOKVXCast<ZEOGeoPolyCurve>(&curve);
  // An exact curve has the single arc 1 and may have negative parameters. On a polyhedral curve
  // the arc is the rank of the point where it starts, so a curve with 5 points takes 1 to 5.
  if (arc < 1 || arc > (polyCurve ? polyCurve->GetNbPoints() : 1) || (polyCurve && local < 0.0)) in.Fail();
  return in.HasFailed() ? ZEOCrvParam() : ZEOCrvParam(&curve, arc, local);
}

ZEOPolyMeshPointDef ZEOKVXObjectReader::GetMeshPoint(ZEOByteReader& in, const ZEOIPolyMesh& mesh) {
  int vertices[3];
  for (int& vertex : vertices) vertex = in.Get<std::int32_t>();
  const auto triangle = in.Get<std::int32_t>();
  double weights[3];
  for (double& weight : weights) weight = in.GetFinite();

  ZEOPolyMeshPointDef place;
  // The first zero tells the case: vertices 4, 9, 0 with weights 0.25 and 0.75 make a place on the
  // bar from 4 to 9, and 4, 0, 0 makes vertex 4.
  if (vertices[2] != 0) {
    place.SetTriangle(triangle, vertices, weights);
  } else if (vertices[1] != 0) {
    place.SetBar(vertices[0], vertices[1], weights[0], weights[1]);
  } else {
    place.SetVertex(vertices[0]);
  }
  // SetBar and SetVertex are not given the triangle, so it is set afterwards for all three cases.
  place.SetTriangleId(triangle);
  // A mesh point tells whether the place is on the mesh.
  const ZEORef<ZEOPolyMeshPoint> test(ZEOPolyMeshPoint::New(const_cast<ZEOIPolyMesh*>(&mesh)));
  if (!in.HasFailed() && test->SetDef(place) < 0) in.Fail();
  return place;
}

// The tolerance is checked before a container exists, so wrong values leave nothing behind.
ZEOIKVXObject* ZEOKVXObjectReader::MakeFactory(ZEOByteReader& in, unsigned int lastTag) {
  const double resolution = in.GetFinite(), modelSize = in.GetFinite();
  const ZEOTolerance tolerance(resolution, modelSize);
  if (in.HasFailed() || tolerance.GetErrorCount() > 0) return nullptr;
  ZEOGeoFactory* container = ZEOCreateKVXContainer(resolution);
  // Entered before anything else can go wrong, so that the destructor closes the container even if
  // its tag is refused.
  _Containers.push_back(container);
  auto* factory = ZEOGeoFactoryProtected::GetFactoryProtectedInterface(container);
  factory->SetTolerance(tolerance);
  return factory->SetTag(container, lastTag) < 0 ? nullptr : container;
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakePart(ZEOKVXDefinition type, ZEOByteReader& in) {
  switch (type) {
    case ZEOKVXDefinition::Mesh:
      return MakeMesh(in);
    case ZEOKVXDefinition::ProxyMesh:
      return MakeProxyMesh(in);
    case ZEOKVXDefinition::SubMesh:
      return MakeSubMesh(in);
    case ZEOKVXDefinition::PolyLine:
      return MakePolyLine(in);
    case ZEOKVXDefinition::VertexLine:
      return MakeVertexLine(in);
    case ZEOKVXDefinition::MeshCurve:
      return MakeMeshCurve(in);
    case ZEOKVXDefinition::PolyBody:
      return MakePolyBody(in);
    default:
      return nullptr;
  }
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakeMesh(ZEOByteReader& in) {
  const auto marks = in.Get<std::uint8_t>();
  const unsigned char normals = (marks & WithNormals) != 0, uvs = (marks & WithUVs) != 0;
  // The mark picks the class of the mesh. A failure while reading does not show in the result; the
  // mesh is returned and ReadDefinition refuses the record.
  if (!(marks & NotEditable)) {
    ZEOPolyMeshImpl* mesh = ZEOPolyMeshImpl::New(1, normals, uvs);
    ZEOPolyGetSupport(in, *mesh);
    ZEOPolyGetMesh(in, *mesh, _Gaps);
    return mesh;
  }
  ZEOPolyCompactMeshConst* mesh = ZEOPolyCompactMeshConst::New();
  // This mesh is filled between Initialize and Finalize, so support and content must be read
  // before the latter.
  mesh->Initialize(1, 0, 0, normals, uvs);
  ZEOPolyGetSupport(in, *mesh);
  ZEOPolyGetMesh(in, *mesh, _Gaps);
  mesh->Finalize();
  return mesh;
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakeProxyMesh(ZEOByteReader& in) {
  auto* source = GetPart<ZEOIPolyMesh>(in);
  const auto triangles = in.Get<std::uint8_t>(), normals = in.Get<std::uint8_t>();
  // Without a source there is nothing to wrap, and the null result makes ReadDefinition refuse the
  // record.
  ZEOPolyProxyMesh* mesh = source ? ZEOPolyProxyMesh::New(source) : nullptr;
  if (!mesh) return nullptr;
  mesh->SetFlipped(triangles != 0, normals != 0);
  ZEOPolyGetSupport(in, *mesh);
  return mesh;
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakeSubMesh(ZEOByteReader& in) {
  auto* parent = GetPart<ZEOIPolyMesh>(in);
  ZEORawCollint triangles;
  // The numbers are those of triangles in the parent mesh, as the writer's iterator gave them.
  triangles.SetSize(static_cast<int>(in.GetCount(Id)));
  for (int& triangle : triangles) triangle = in.Get<std::int32_t>();
  return parent ? ZEOPolySubMesh::New(parent, triangles) : nullptr;
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakePolyLine(ZEOByteReader& in) {
  const bool withTangents = in.Get<std::uint8_t>() != 0;
  ZEOPolyLine* line = ZEOPolyLine::New(1, 0, withTangents);
  ZEOPolyGetSupport(in, *line);
  const std::uint32_t count = in.GetCount(Coordinates * (withTangents ? 2 : 1));
  for (std::uint32_t rank = 1; rank <= count; ++rank) {
    line->AppendVertex(in.GetCoordinates<ZEOMathPoint>());
    // Ranks count from 1, and the vertex has to be appended before its tangent can be set.
    if (withTangents) line->SetVertexTangent(rank, in.GetCoordinates<ZEOMathVector>());
  }
  return line;
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakeVertexLine(ZEOByteReader& in) {
  auto* mesh = GetPart<ZEOIPolyMesh>(in);
  if (!mesh) return nullptr;
  ZEOPolySurfaceVertexLine* line = ZEOPolySurfaceVertexLine::New(mesh);
  ZEOPolyGetSupport(in, *line);
  for (std::uint32_t left = in.GetCount(Id); left > 0; --left) {
    const auto vertex = in.Get<std::int32_t>();
    ZEOMathPoint position;
    // Only the result of GetVertexPosition matters here: it shows whether the mesh has the vertex
    // before the line takes its number.
    if (mesh->GetVertexPosition(vertex, position) < 0 || line->Append(vertex) < 0) in.Fail();
  }
  return line;
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakeMeshCurve(ZEOByteReader& in) {
  auto* mesh = GetPart<ZEOIPolyMesh>(in);
  if (!mesh) return nullptr;
  ZEOPolyMeshCurve* curve = ZEOPolyMeshCurve::New(mesh);
  ZEOPolyGetSupport(in, *curve);
  // GetMeshPoint has tested each place against the same mesh before it is appended, and marks the
  // reader as failed if the place does not fit.
  for (std::uint32_t left = in.GetCount(MeshPoint); left > 0; --left) curve->Append(GetMeshPoint(in, *mesh));
  return curve;
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakePolyBody(ZEOByteReader& in) {
  // The record has no length of its own, so everything left in it belongs to the body.
  const std::size_t size = in.GetLeft();
  ZEOPolyBody* body = nullptr;
  return ZEOPolyReadBody(in.GetBytes(size), size, body) < 0 ? nullptr : body;
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeGeometry(ZEOKVXDefinition type, ZEOByteReader& in) {
  switch (type) {
    case ZEOKVXDefinition::Point:
      return MakePoint(in);
    case ZEOKVXDefinition::PointOnCurve:
      return MakePointOnCurve(in);
    case ZEOKVXDefinition::PointOnSurface:
      return MakePointOnSurface(in);
    case ZEOKVXDefinition::MacroPoint:
      return MakeMacroPoint(in);
    case ZEOKVXDefinition::ExactGeometry:
      return MakeExactGeometry(in);
    case ZEOKVXDefinition::EdgeCurve:
      return MakeEdgeCurve(in);
    case ZEOKVXDefinition::PolyCurve:
      return MakePolyCurve(in);
    case ZEOKVXDefinition::CurveOnPolySurface:
      return MakeCurveOnPolySurface(in);
    case ZEOKVXDefinition::CurveOnPlane:
      return MakeCurveOnPlane(in);
    case ZEOKVXDefinition::CouplingCurve:
      return MakeCouplingCurve(in);
    case ZEOKVXDefinition::PolySurface:
      return MakePolySurface(in);
    case ZEOKVXDefinition::GeoPolyBody: {
      auto* body = GetPart<ZEOPolyBody>(in);
      return body ? _Factory->CreateGeoPolyBody(*body) : nullptr;
    }
    case ZEOKVXDefinition::CurveOnExactSurface:
      return MakeCurveOnExactSurface(in);
    default:
      return nullptr;
  }
}

ZEOIKVXObject* ZEOKVXObjectReader::MakePoint(ZEOByteReader& in) {
  const bool isPolyhedral = in.Get<std::uint8_t>() != 0;
  const auto position = in.GetCoordinates<ZEOMathPoint>();
  if (in.HasFailed()) return nullptr;
  if (!isPolyhedral) return _Factory->CreateCartesianPoint(position);
  // The temporary ZEORef lasts until the end of the statement and so keeps the point alive during
  // the call.
  return _Factory->CreatePoint(*ZEORef(ZEOPolyPoint::New(position)));
}

ZEOIKVXObject* ZEOKVXObjectReader::MakePointOnCurve(ZEOByteReader& in) {
  ZEOGeometry* curve = GetCurve(in);
  if (!curve) return nullptr;
  const ZEOCrvParam param = GetParam(in, *curve);
  if (in.HasFailed()) return nullptr;
  auto* polyCurve = ZEOKVXCast<ZEOGeoPolyCurve>(curve);
  // An exact curve needs no more than the parameter. For a polyhedral one the matching point on
  // the polyline has to be made as well.
  if (!polyCurve) return _Factory->CreatePointOnCurve(param);

  ZEOIPolyCurve& line = *polyCurve->GetPolyCurve();
  const int rank = param.GetArcNumber();
  // A place exactly on a point of the curve becomes a vertex. This also covers the last point, for
  // which the code below would ask for the length at a point beyond the end.
  if (param.GetLocalParam() == 0.0) {
    return _Factory->CreatePointOnCurve(*ZEORef(ZEOPolyCurveVertex::New(&line, rank)), *polyCurve, param);
  }
  const ZEORef<ZEOPolyCurvePoint> point(ZEOPolyCurvePoint::New(&line));
  // The local parameter is a length along the arc, while SetCurvePoint takes the weight of its
  // first end. If the arc runs from length 10 to 14 and the parameter is 1, the weight is (4 - 1)
  // / 4 = 0.75.
  const double length = line.GetVertexLength(rank + 1) - line.GetVertexLength(rank);
  if (point->SetCurvePoint(rank, (length - param.GetLocalParam()) / length) < 0) return nullptr;
  return _Factory->CreatePointOnCurve(*point, *polyCurve, param);
}

ZEOIKVXObject* ZEOKVXObjectReader::MakePointOnSurface(ZEOByteReader& in) {
  auto* surface = GetObject<ZEOGeometry>(in);
  const bool isOnMesh = in.Get<std::uint8_t>() != 0;
  if (!isOnMesh) {
    const double u = in.GetFinite(), v = in.GetFinite();
    return in.HasFailed() ? nullptr : _Factory->CreatePointOnSurface(ZEOSurParam(u, v, surface));
  }
  auto* polySurface = ZEOKVXCast<ZEOGeoPolySurface>(surface);
  if (!polySurface) return nullptr;
  ZEOIPolyMesh& mesh = *polySurface->GetMesh();
  const ZEOPolyMeshPointDef place = GetMeshPoint(in, mesh);
  if (in.HasFailed()) return nullptr;
  // A place that names a single vertex becomes a surface vertex; bars and triangles need a mesh
  // point with weights.
  if (place.GetType() == 1) {
    return _Factory->CreatePointOnSurface(*ZEORef(ZEOPolySurfaceVertex::New(&mesh, place.GetVertexId(0))),
                                          *polySurface);
  }
  const ZEORef<ZEOPolyMeshPoint> point(ZEOPolyMeshPoint::New(&mesh));
  return point->SetDef(place) < 0 ? nullptr : _Factory->CreatePointOnSurface(*point, *polySurface);
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeMacroPoint(ZEOByteReader& in) {
  ZEOMacroPoint* point = _Factory->CreateMacroPoint();
  for (std::uint32_t left = in.GetCount(Id + Short); left > 0; --left) {
    auto* curve = GetObject<ZEOEdgeCurve>(in);
    const short end = in.Get<std::int16_t>();
    // An end without an edge curve is refused even though number 0 by itself is no error. A count
    // of 0 gives a macro point without ends.
    if (!curve || point->AddEnd(*curve, end) < 0) return nullptr;
  }
  return point;
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeExactGeometry(ZEOByteReader& in) {
  const auto kind = static_cast<ZEOKVXExactKind>(in.Get<std::uint8_t>());
  const std::uint32_t count = in.GetCount(sizeof(double));
  // The numbers must fill the rest of the record exactly. If a kind then reads fewer than there
  // are, the bytes left over make ReadDefinition refuse it.
  if (in.GetLeft() != count * sizeof(double)) return nullptr;
  const auto next = [&in] { return in.GetFinite(); };
  switch (kind) {
    case ZEOKVXExactKind::Line: {
      const auto origin = in.GetCoordinates<ZEOMathPoint>();
      // Seven numbers mean an unbounded line with a direction. The last one only marks this form,
      // but it has to be read so that nothing is left over.
      if (count == 7) {
        const auto direction = in.GetDirection<ZEOMathDirection>();
        next();
        return in.HasFailed() ? nullptr : _Factory->CreateLine(origin, direction);
      }
      const auto end = in.GetCoordinates<ZEOMathPoint>();
      return in.HasFailed() ? nullptr : _Factory->CreateLine(origin, end);
    }
    case ZEOKVXExactKind::Circle: {
      const ZEOMathPlane plane = GetPlane(in);
      const double radius = next();
      return in.HasFailed() ? nullptr : _Factory->CreateCircle(plane, radius);
    }
    case ZEOKVXExactKind::Plane: {
      const ZEOMathPlane plane = GetPlane(in);
      return in.HasFailed() ? nullptr : _Factory->CreatePlane(plane);
    }
    case ZEOKVXExactKind::Cylinder: {
      const ZEOMathAxis axis = GetAxis(in);
      // Heights come before angles here, while the cone has its angles first. Declarations in one
      // statement are evaluated from left to right, so the order of the names is the order of the
      // bytes.
      const double radius = next(), h0 = next(), h1 = next(), a0 = next(), a1 = next();
      return in.HasFailed() || !IsArc(a0, a1) ? nullptr : _Factory->CreateCylinder(axis, radius, h0, h1, a0, a1);
    }
    case ZEOKVXExactKind::Sphere: {
      const ZEOMathAxis axis = GetAxis(in);
      const double radius = next();
      return in.HasFailed() ? nullptr : _Factory->CreateSphere(axis, radius);
    }
    case ZEOKVXExactKind::Cone: {
      const ZEOMathAxis axis = GetAxis(in);
      const double radius = next(), angle = next(), a0 = next(), a1 = next(), h0 = next(), h1 = next();
      return in.HasFailed() || !IsArc(a0, a1) ? nullptr : _Factory->CreateCone(axis, radius, angle, a0, a1, h0, h1);
    }
    case ZEOKVXExactKind::Torus: {
      const ZEOMathAxis axis = GetAxis(in);
      const double r1 = next(), a0 = next(), a1 = next(), r2 = next(), b0 = next(), b1 = next();
      // Both pairs of limits are angles on a torus, so both must pass.
      if (in.HasFailed() || !IsArc(a0, a1) || !IsArc(b0, b1)) return nullptr;
      return _Factory->CreateTorus(axis, r1, a0, a1, r2, b0, b1);
    }
  }
  // Reached by a kind that is none of the above.
  return nullptr;
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeEdgeCurve(ZEOByteReader& in) {
  auto* curve = GetObject<ZEOCurve>(in);
  const double start = in.GetFinite(), end = in.GetFinite();
  const short orientation = GetOrientation(in, -1, 1);
  if (!curve || in.HasFailed()) return nullptr;
  // The base geometry is asked, so that a circle is recognized even if `curve` is itself built on
  // one. For other curves the parameters may lie as far apart as they like, as long as both ends
  // are within reach.
  if (ZEOKVXCast<ZEOCircle>(curve->GetBaseGeometry()) && !IsArc(start, end)) return nullptr;
  for (const double param : {start, end}) {
    if (!IsWithinReach(curve->PointAt(param), *_Factory)) return nullptr;
  }
  // Exact curves have one arc only, hence the 1.
  const ZEOCrvLimits limits(ZEOCrvParam(curve, 1, start), ZEOCrvParam(curve, 1, end));
  return _Factory->CreateEdgeCurve(*curve, limits, orientation);
}

ZEOIKVXObject* ZEOKVXObjectReader::MakePolyCurve(ZEOByteReader& in) {
  auto* line = GetPart<ZEOIPolyCurve>(in);
  auto* reference = GetObject<ZEOCurve>(in);
  const bool withTangents = in.Get<std::uint8_t>() != 0;
  const auto start = in.GetCoordinates<ZEOMathVector>(), end = in.GetCoordinates<ZEOMathVector>();
  // The part needs no test of its own because GetPart has marked the reader as failed if it is
  // null. The reference curve may be missing.
  if (in.HasFailed()) return nullptr;
  return withTangents ? _Factory->CreateCurve(*line, start, end, reference) : _Factory->CreateCurve(*line, reference);
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeCurveOnPolySurface(ZEOByteReader& in) {
  auto* line = GetPart<ZEOIPolyCurve>(in);
  auto* surface = GetObject<ZEOGeoPolySurface>(in);
  const auto marks = in.Get<std::uint8_t>();
  const auto start = in.GetDirection<ZEOMathDirection>(), end = in.GetDirection<ZEOMathDirection>();
  // The first two tests must stay in front, since IsOnMesh gets both pointers dereferenced.
  if (!surface || in.HasFailed() || !IsOnMesh(*line, *surface->GetMesh())) return nullptr;
  if (ZEOPolySurfaceVertexLine* onBars = line->CastToSurfaceVertexLine()) {
    // Both directions are always read, but one counts only if its bit is set; otherwise the
    // factory gets null for that end.
    return _Factory->CreateCurveOnSurface(*onBars, *surface, marks & 1 ? &start : nullptr, marks & 2 ? &end : nullptr);
  }
  ZEOPolyMeshCurve* across = line->CastToMeshCurve();
  // A free polyline passes IsOnMesh, yet it is neither of the two kinds and ends here with null.
  return across ? _Factory->CreateCurveOnSurface(*across, *surface) : nullptr;
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeCurveOnPlane(ZEOByteReader& in) {
  auto* reference = GetObject<ZEOGeoPolyCurve>(in);
  auto* planar = GetObject<ZEOSurface>(in);
  ZEOListValZEOMathPoint2D points;
  for (std::uint32_t left = in.GetCount(2 * sizeof(double)); left > 0; --left) {
    const double u = in.GetFinite(), v = in.GetFinite();
    points.Append(ZEOMathPoint2D(u, v));
  }
  return reference && planar && !in.HasFailed() ? _Factory->CreateCurveOnPlane(*reference, *planar, points) : nullptr;
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeCouplingCurve(ZEOByteReader& in) {
  auto* reference = GetObject<ZEOGeoPolyCurve>(in);
  auto* other = GetObject<ZEOGeoPolyCurve>(in);
  const short orientation = GetOrientation(in, -1, 1);
  // Has to come before the loop, as GetParam takes the curves by reference to check the arc
  // numbers.
  if (!reference || !other) return nullptr;
  ZEOListValZEOCrvParam onReference, onOther;
  for (std::uint32_t left = in.GetCount(2 * Param); left > 0; --left) {
    onReference.Append(GetParam(in, *reference));
    onOther.Append(GetParam(in, *other));
  }
  if (in.HasFailed()) return nullptr;
  return _Factory->CreateCouplingCurve(*reference, *other, orientation, onReference, onOther);
}

ZEOIKVXObject* ZEOKVXObjectReader::MakePolySurface(ZEOByteReader& in) {
  auto* mesh = GetPart<ZEOIPolyMesh>(in);
  auto* reference = GetObject<ZEOSurface>(in);
  const short orientation = GetOrientation(in, -1, 1);
  // The reference surface is optional, but the mesh is not: without it GetPart has already made
  // the reader fail.
  return in.HasFailed() ? nullptr : _Factory->CreateSurface(*mesh, reference, orientation);
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeCurveOnExactSurface(ZEOByteReader& in) {
  auto* curve = GetObject<ZEOCurve>(in);
  auto* surface = GetObject<ZEOSurface>(in);
  ZEOSurLimits limits;
  for (double* limit : {&limits.umin, &limits.umax, &limits.vmin, &limits.vmax}) *limit = in.GetFinite();
  if (!curve || !surface || in.HasFailed()) return nullptr;
  // On the other surfaces u is an angle, as in the records of cylinder, cone and torus. On a plane
  // it is not, so there its range is left alone.
  if (!ZEOKVXCast<ZEOPlane>(surface) && !IsArc(limits.umin, limits.umax)) return nullptr;
  return ZEOCreateCurveOnSurface(*_Factory, *curve, *surface, limits);
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeTopology(ZEOKVXDefinition type, ZEOByteReader& in) {
  // Only the marks are known at this point. A label whose mark is missing stays 0 and is not
  // applied later.
  Marks marks{nullptr, in.Get<std::uint8_t>(), {0, 0}};
  if (marks.marks & WithGeometricLabel) marks.labels[0] = in.Get<std::int32_t>();
  if (marks.marks & WithTopologicalLabel) marks.labels[1] = in.Get<std::int32_t>();

  const ZEOKVXTopologyDefinition* definition = ZEOKVXFindTopologyDefinition(type);
  if (!definition) return nullptr;
  // Whether the topology is polyhedral is settled when it is made. All other marks wait in _Marks
  // until Read has taken the links.
  marks.topology = ZEOCreateTopology(definition->kind, marks.marks & MadePolyhedral, *_Factory);
  if (auto* cell = ZEOKVXCast<ZEOCell>(marks.topology)) {
    FillCell(*cell, in);
  } else if (auto* domain = ZEOKVXCast<ZEODomain>(marks.topology)) {
    FillDomain(*domain, in);
  } else {
    auto& body = static_cast<ZEOBody&>(*marks.topology);
    const std::size_t length = in.Get<std::uint16_t>();
    // The name has no closing zero in the record, so it goes through a string of the given length.
    if (const char* name = in.GetBytes(length)) body.SetName(std::string(name, length).c_str());
    FillHolder(body, in);
  }
  // Topology without a label that is not frozen needs no entry.
  if (marks.marks & ~MadePolyhedral) _Marks.push_back(marks);
  return marks.topology;
}

void ZEOKVXObjectReader::FillCell(ZEOCell& cell, ZEOByteReader& in) {
  switch (cell.GetDimension()) {
    case 0:
      if (auto* point = GetObject<ZEOPoint>(in)) {
        ZEOMathPoint place;
        // A point that cannot give its position is accepted without this test. A vertex may also
        // have no point at all.
        if (point->GetPoint(place) == S_OK && !IsWithinReach(place, *_Factory)) return in.Fail();
        cell.SetGeometry(point);
      }
      break;
    case 1: {
      auto& edge = static_cast<ZEOEdge&>(cell);
      ZEOGeometry* curve = GetCurve(in);
      const short orientation = GetOrientation(in);
      // The orientation is in the record even when there is no curve, so it is read first and then
      // dropped.
      if (curve) edge.SetGeometry(curve, orientation);
      // Side 1 is the start and -1 the end, in the order in which the writer puts them. Either
      // vertex may be missing.
      for (short side : {1, -1}) {
        if (auto* vertex = GetObject<ZEOVertex>(in)) edge.SetVertex(*vertex, side);
      }
      break;
    }
    case 2: {
      auto* surface = GetObject<ZEOGeometry>(in);
      const short orientation = GetOrientation(in);
      // GetObject has let any geometry through, because the two kinds of surface are tested for
      // one by one here.
      if (surface && !ZEOKVXCast<ZEOSurface>(surface) && !ZEOKVXCast<ZEOGeoPolySurface>(surface)) return in.Fail();
      if (surface) cell.SetGeometry(surface, orientation);
      FillHolder(cell, in);
      const auto* polySurface = ZEOKVXCast<ZEOGeoPolySurface>(surface);
      // Comes after FillHolder, as the curves and points to check are reached through the domains
      // of the face.
      if (polySurface && !AreBordersOnMesh(cell, *polySurface->GetMesh())) in.Fail();
      break;
    }
    default:
      FillHolder(cell, in);
  }
}

void ZEOKVXObjectReader::FillDomain(ZEODomain& domain, ZEOByteReader& in) {
  const bool inFace = ZEOKVXCast<ZEOLoop>(&domain) || ZEOKVXCast<ZEOVertexInFace>(&domain);
  // A use takes 4 + 2 = 6 bytes, or 10 with the geometry on the face. The test for this must be
  // the same as in PutDomain.
  for (std::uint32_t left = in.GetCount(Id + Short + (inFace ? Id : 0)); left > 0; --left) {
    auto* cell = GetObject<ZEOCell>(in);
    const short orientation = GetOrientation(in);
    // A domain holds cells of its own dimension only, for example edges in a loop.
    if (!cell || cell->GetDimension() != domain.GetDimension() || in.HasFailed()) return in.Fail();
    if (domain.AddCell(*cell, orientation) < 0) return in.Fail();
    if (!inFace) continue;
    ZEOGeometry* geometry = cell->GetDimension() == 0 ? GetObject<ZEOPoint>(in) : GetCurve(in);
    // AddCell has just put the new use at the end of the cell's list, so this must follow before
    // the cell is used again. The geometry may be null.
    cell->GetUses().GetLast()->geometryOnFace.Set(geometry);
  }
}

void ZEOKVXObjectReader::FillHolder(ZEOTopObject& holder, ZEOByteReader& in) {
  for (std::uint32_t left = in.GetCount(Id + Short); left > 0; --left) {
    auto* domain = GetObject<ZEODomain>(in);
    const auto location = in.Get<std::int16_t>();
    if (!domain || in.HasFailed()) return in.Fail();
    const bool inFace = ZEOKVXCast<ZEOLoop>(domain) || ZEOKVXCast<ZEOVertexInFace>(domain);
    const bool isFace = ZEOKVXCast<ZEOFace>(&holder), isBody = ZEOKVXCast<ZEOBody>(&holder);
    // A body knows a single location for its domains; faces and volumes have the choice of three.
    const bool isLegal =
        isBody ? location == ZEOLocationInBody
               : location == ZEOLocationOuter || location == ZEOLocationVoid || location == ZEOLocationInside;
    // Loops and vertices in a face belong in faces, and faces take nothing else. Lumps belong in
    // bodies only.
    if (inFace != isFace || !isLegal || (ZEOKVXCast<ZEOLump>(domain) && !isBody)) return in.Fail();
    // Stricter than the tests for negative results elsewhere: any answer other than S_OK makes the
    // record fail.
    if (holder.AddDomain(*domain, location) != S_OK) return in.Fail();
  }
}
