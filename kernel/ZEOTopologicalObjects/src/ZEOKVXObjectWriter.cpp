/*
 * Turns KVX objects and all they refer to into one binary string, writing each definition once
 * over the life of the writer. Write drives the work: Require records an object, DescribeMissing
 * turns recorded objects into bytes, and Refer records what those bytes mention while leaving a
 * four-byte gap for its number. NumberMissing then hands out numbers, referred definitions first,
 * and Write fills the gaps and frames the result. Definitions, their positions, open links and the
 * last number persist between calls, so a later call writes only what is new and names older
 * things by number; _Content and _Gaps serve a single call.
 */
#include "ZEOKVXObjectWriter.h"

#include <algorithm>
#include <cstring>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBytes.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyStreamPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// Several kinds can share one definition; for Point and PointOnSurface a byte written later tells
// them apart. Kinds without a case fall to ExactGeometry, so DescribeExactGeometry has to
// recognise each of them: its last branch casts to a torus without a check.
ZEOKVXDefinition DefinitionOf(ZEOKVXKind kind) {
  switch (kind) {
    case ZEOKVXKind::Factory:
      return ZEOKVXDefinition::Factory;
    case ZEOKVXKind::MacroPoint:
      return ZEOKVXDefinition::MacroPoint;
    case ZEOKVXKind::PointOnCurve:
    case ZEOKVXKind::GeoPolyPointOnCurve:
      return ZEOKVXDefinition::PointOnCurve;
    case ZEOKVXKind::PointOnSurface:
    case ZEOKVXKind::GeoPolyPointOnSurface:
      return ZEOKVXDefinition::PointOnSurface;
    case ZEOKVXKind::EdgeCurve:
      return ZEOKVXDefinition::EdgeCurve;
    case ZEOKVXKind::CurveOnSurface:
      return ZEOKVXDefinition::CurveOnExactSurface;
    case ZEOKVXKind::GeoPolyCurve:
      return ZEOKVXDefinition::PolyCurve;
    case ZEOKVXKind::GeoPolyCurveOnSurface:
    case ZEOKVXKind::GeoPolyMeshCurve:
      return ZEOKVXDefinition::CurveOnPolySurface;
    case ZEOKVXKind::GeoPolyCurveOnPlane:
      return ZEOKVXDefinition::CurveOnPlane;
    case ZEOKVXKind::GeoPolyCouplingCurve:
      return ZEOKVXDefinition::CouplingCurve;
    case ZEOKVXKind::GeoPolySurface:
      return ZEOKVXDefinition::PolySurface;
    case ZEOKVXKind::GeoPolyBody:
      return ZEOKVXDefinition::GeoPolyBody;
    case ZEOKVXKind::Body:
      return ZEOKVXDefinition::Body;
    case ZEOKVXKind::Vertex:
      return ZEOKVXDefinition::Vertex;
    case ZEOKVXKind::Edge:
      return ZEOKVXDefinition::Edge;
    case ZEOKVXKind::Face:
      return ZEOKVXDefinition::Face;
    case ZEOKVXKind::Volume:
      return ZEOKVXDefinition::Volume;
    case ZEOKVXKind::VertexInVolume:
      return ZEOKVXDefinition::VertexDomain;
    case ZEOKVXKind::VertexInFace:
      return ZEOKVXDefinition::VertexInFace;
    case ZEOKVXKind::Loop:
      return ZEOKVXDefinition::Loop;
    case ZEOKVXKind::Wire:
      return ZEOKVXDefinition::Wire;
    case ZEOKVXKind::Shell:
      return ZEOKVXDefinition::Shell;
    case ZEOKVXKind::Lump:
      return ZEOKVXDefinition::Lump;
    case ZEOKVXKind::Point:
    case ZEOKVXKind::GeoPolyPoint:
      return ZEOKVXDefinition::Point;
    default:
      return ZEOKVXDefinition::ExactGeometry;
  }
}

// Place of a definition among the others: uses are made again in this order.
int GroupOf(ZEOKVXDefinition type) {
  // Factory must stay lowest. Objects name their factory through the number that Write puts in
  // their header, not through Refer, so only this order gets a factory numbered before its
  // objects.
  switch (type) {
    case ZEOKVXDefinition::Factory:
      return 0;
    case ZEOKVXDefinition::Vertex:
      return 2;
    case ZEOKVXDefinition::Edge:
      return 3;
    case ZEOKVXDefinition::Loop:
    case ZEOKVXDefinition::VertexInFace:
      return 4;
    case ZEOKVXDefinition::Face:
      return 5;
    case ZEOKVXDefinition::Wire:
      return 6;
    case ZEOKVXDefinition::Shell:
      return 7;
    case ZEOKVXDefinition::VertexDomain:
      return 8;
    case ZEOKVXDefinition::Volume:
      return 9;
    case ZEOKVXDefinition::Lump:
      return 10;
    case ZEOKVXDefinition::Body:
      return 11;
    // Parts such as meshes and polylines land here too. NumberMissing gives them tag 0, so they
    // sort ahead of geometry that has a higher tag.
    default:
      return 1;  // Geometry.
  }
}

}  // namespace

std::string ZEOKVXObjectWriter::Write(ZEOIKVXObject* const* objects, int count) {
  // Taken before the first Require, so that NumberMissing covers every definition this call adds,
  // factories included.
  const std::size_t firstMissing = _Definitions.size();
  for (int k = 0; k < count; ++k) {
    // Null and removed objects add nothing here but keep their place in the closing list, as 0
    // unless a removed one was recorded earlier.
    if (objects[k] && !objects[k]->IsRemoved()) Require(*objects[k]);
  }
  DescribeMissing();
  // Has to follow the first DescribeMissing: by then all cells reached by this call are known, so
  // a link between two of them is complete at once. The geometry of a link is required only now,
  // hence the second DescribeMissing. That pass opens no further links, since only
  // DescribeTopology does so.
  const std::vector<Link> links = TakeCompleteLinks();
  for (const Link& link : links) {
    if (link.geometry) Require(*link.geometry);
  }
  DescribeMissing();

  const std::vector<int> ordered = NumberMissing(firstMissing);
  // Numbers exist only once the whole set is ordered, which is why references were first written
  // as zeros. A gap can also point to a definition from an earlier call, whose number is already
  // set. The copy goes through memcpy because a position in the content need not be aligned.
  for (const Gap& gap : _Gaps) {
    std::memcpy(&_Content[gap.position], &_Definitions[gap.definition].number, sizeof(std::uint32_t));
  }

  std::string field;
  ZEOByteWriter out(field);
  out.PutCount(ordered.size());
  for (int position : ordered) {
    const Definition& definition = _Definitions[position];
    // Parts and factories put 0 as their factory number. For other objects the lookup finds the
    // container, because Require adds it before the object itself.
    const bool hasFactory = definition.object && definition.type != ZEOKVXDefinition::Factory;
    std::uint32_t tag = definition.object ? definition.object->GetTag() : 0;
    if (definition.type == ZEOKVXDefinition::Factory) {
      // In the entry of a factory the tag field carries the last tag of its container instead of a
      // tag of its own.
      tag = ZEOGeoFactoryProtected::GetFactoryProtectedInterface(definition.object->GetContainer())->GetLastTag();
    }
    out.Put(static_cast<std::uint8_t>(definition.type));
    out.Put(hasFactory ? NumberOf(definition.object->GetContainer()) : 0);
    out.Put(tag);
    out.Put<std::uint64_t>(definition.end - definition.start);
    out.PutBytes(&_Content[definition.start], definition.end - definition.start);
  }
  out.PutCount(links.size());
  // Cells and supports have numbers by now: the cell was described when its link was opened, and
  // the support was found in _Positions. A link without geometry puts 0 as its third number.
  for (const Link& link : links) {
    out.Put(NumberOf(link.cell));
    out.Put(NumberOf(link.support));
    out.Put(NumberOf(link.geometry));
  }
  out.PutCount(count);
  // One number goes out per input position, in input order, so results can be matched to the
  // objects by index.
  for (int k = 0; k < count; ++k) out.Put(NumberOf(objects[k]));

  // Offsets kept in the definitions written so far lose their meaning here. Later calls don't read
  // them: Write starts from firstMissing, and NumberMissing doesn't descend into a definition that
  // already has a number.
  _Content.clear();
  _Gaps.clear();
  return field;
}

// The lookup goes by address alone, so the pointer must have the same address as the one Add
// stored. The result is 0 for null, for an object that was not recorded, and for one that has no
// number yet.
std::uint32_t ZEOKVXObjectWriter::NumberOf(const void* object) const {
  int position = 0;
  return object && _Positions.Locate(object, position) ? _Definitions[position].number : 0;
}

// Callers pass either object or part and leave the other null; the address of the one given is the
// key. If Insert refuses the key, the position already stored is returned, so a vertex shared by
// two edges gets a single definition. Positions must stay fixed, because _Gaps and _Positions hold
// them as indices into _Definitions.
int ZEOKVXObjectWriter::Add(const ZEOIKVXObject* object, const ZEOPolyRefCounted* part, ZEOKVXDefinition type) {
  const void* address = object ? static_cast<const void*>(object) : part;
  const int next = static_cast<int>(_Definitions.size());
  if (_Positions.Insert(address, next) != S_OK) return _Positions.Get(address);
  _Definitions.push_back({object, part, type});
  return next;
}

// The container is recorded first. A factory is its own container, which ends the recursion, and
// objects from different factories each bring in their own.
int ZEOKVXObjectWriter::Require(const ZEOIKVXObject& object) {
  if (object.GetContainer() != &object) Require(*object.GetContainer());
  return Add(&object, nullptr, DefinitionOf(object.GetKind()));
}

int ZEOKVXObjectWriter::Require(const ZEOIPolyMesh& mesh) {
  // Tested before the sub-mesh cast, so a mesh with a proxy source counts as a proxy whatever its
  // class. DescribePart then casts it to ZEOPolyProxyMesh without a check, so only meshes of that
  // class may report a source.
  if (mesh.GetProxySource()) return Add(nullptr, &mesh, ZEOKVXDefinition::ProxyMesh);
  const bool isSubMesh = dynamic_cast<const ZEOPolySubMesh*>(&mesh);
  return Add(nullptr, &mesh, isSubMesh ? ZEOKVXDefinition::SubMesh : ZEOKVXDefinition::Mesh);
}

int ZEOKVXObjectWriter::Require(const ZEOIPolyCurve& curve) {
  // The two cast methods are called on a non-const curve, hence the const_cast. Their order
  // matters: a curve that answers to both is written as a VertexLine.
  auto& asked = const_cast<ZEOIPolyCurve&>(curve);
  if (asked.CastToSurfaceVertexLine()) return Add(nullptr, &curve, ZEOKVXDefinition::VertexLine);
  return Add(nullptr, &curve, asked.CastToMeshCurve() ? ZEOKVXDefinition::MeshCurve : ZEOKVXDefinition::PolyLine);
}

int ZEOKVXObjectWriter::Require(const ZEOPolyBody& body) { return Add(nullptr, &body, ZEOKVXDefinition::PolyBody); }

// The gap has to be noted before the zeros are put, since its position is where they will start.
// Require only appends to _Definitions and writes no content, so it can't shift that position. A
// null object gets the zeros without a gap, and they stay as the mark for no object.
template <class T>
void ZEOKVXObjectWriter::Refer(const T* object) {
  if (object) _Gaps.push_back({_Content.size(), Require(*object)});
  _Out.Put<std::uint32_t>(0);
}

void ZEOKVXObjectWriter::DescribeMissing() {
  // Describing one definition may add others at the end.
  for (; _NbDescribed < _Definitions.size(); ++_NbDescribed) {
    // Works on a copy, because Refer may append to _Definitions during Describe and move its
    // storage, which would leave a reference dangling. Require only queues an object and doesn't
    // describe it on the spot, so the bytes and gaps of one definition form unbroken ranges that
    // start and end can delimit.
    Definition definition = _Definitions[_NbDescribed];
    definition.start = _Content.size();
    definition.firstGap = _Gaps.size();
    Describe(definition);
    definition.end = _Content.size();
    definition.endGap = _Gaps.size();
    _Definitions[_NbDescribed] = definition;
  }
}

std::vector<ZEOKVXObjectWriter::Link> ZEOKVXObjectWriter::TakeCompleteLinks() {
  // Links whose support is still unknown move to the front and stay open; the rest are handed out
  // once and erased. For example, an edge whose supporting face has not been recorded keeps its
  // link waiting until a later call records that face. The stable partition keeps links in the
  // order they were opened.
  const auto firstComplete = std::stable_partition(
      _OpenLinks.begin(), _OpenLinks.end(), [this](const Link& link) { return !_Positions.Contains(link.support); });
  const std::vector<Link> complete(firstComplete, _OpenLinks.end());
  _OpenLinks.erase(firstComplete, _OpenLinks.end());
  return complete;
}

std::vector<int> ZEOKVXObjectWriter::NumberMissing(std::size_t firstMissing) {
  // The defaulted comparison follows the order of the members: group, then tag, then position.
  // Position settles ties, for instance between parts, which all have tag 0.
  struct Place {
    int group;
    unsigned int tag;
    int position;
    auto operator<=>(const Place&) const = default;
  };
  std::vector<Place> sorted;
  for (std::size_t position = firstMissing; position < _Definitions.size(); ++position) {
    const Definition& definition = _Definitions[position];
    const unsigned int tag = definition.object ? definition.object->GetTag() : 0;
    sorted.push_back({GroupOf(definition.type), tag, static_cast<int>(position)});
  }
  std::sort(sorted.begin(), sorted.end());

  // What a definition refers to comes before it.
  std::vector<int> ordered, waiting;
  for (const Place& place : sorted) {
    // A depth-first walk with its own stack: a definition stays there until all it refers to is
    // numbered. Say a poly surface with tag 5 refers to a surface with tag 9. Sorting reaches 5
    // first, 9 is pushed above it and numbered, then 5 gets the next number; when the turn of 9
    // comes, it is just popped. References must not form a cycle, or its members would push each
    // other without end.
    waiting.push_back(place.position);
    while (!waiting.empty()) {
      Definition& definition = _Definitions[waiting.back()];
      const std::size_t nbWaiting = waiting.size();
      // Runs from the last gap to the first, so the first reference ends up on top of the stack
      // and is numbered first. One definition can be pushed twice; the second time its number is
      // set, so its gaps are skipped and it is popped.
      for (std::size_t gap = definition.endGap; definition.number == 0 && gap-- > definition.firstGap;) {
        if (_Definitions[_Gaps[gap].definition].number == 0) waiting.push_back(_Gaps[gap].definition);
      }
      if (waiting.size() > nbWaiting) continue;
      if (definition.number == 0) {
        definition.number = ++_LastNumber;
        ordered.push_back(waiting.back());
      }
      waiting.pop_back();
    }
  }
  return ordered;
}

void ZEOKVXObjectWriter::Describe(const Definition& definition) {
  // Parts are sorted out first because their object is null. After that the order of the
  // enumerators decides: object definitions declared before Vertex are described as geometry,
  // those from Vertex on as topology. A new enumerator must be declared on the right side.
  if (definition.part) {
    DescribePart(definition);
  } else if (definition.type == ZEOKVXDefinition::Factory) {
    const ZEOTolerance& tolerance = definition.object->GetContainer()->GetTolerance();
    _Out.Put(tolerance.GetResolution());
    _Out.Put(tolerance.ModelSize());
  } else if (definition.type < ZEOKVXDefinition::Vertex) {
    DescribeGeometry(definition);
  } else {
    DescribeTopology(definition);
  }
}

void ZEOKVXObjectWriter::PutParam(const ZEOCrvParam& param) {
  _Out.Put<std::int32_t>(param.GetArcNumber());
  _Out.Put(param.GetLocalParam());
}

void ZEOKVXObjectWriter::PutMeshPoint(const ZEOPolyMeshPointDef& place) {
  for (int k = 0; k < 3; ++k) _Out.Put<std::uint32_t>(place.GetVertexId(k));
  _Out.Put<std::uint32_t>(place.GetTriangleId());
  for (int k = 0; k < 3; ++k) _Out.Put(place.GetWeight(k));
}

void ZEOKVXObjectWriter::DescribePart(const Definition& definition) {
  switch (definition.type) {
    case ZEOKVXDefinition::Mesh: {
      const auto& mesh = static_cast<const ZEOIPolyMesh&>(*definition.part);
      // The last bit is inverted: it is set when the mesh can't be edited, so an editable mesh
      // without normals or UVs puts 0.
      _Out.Put<std::uint8_t>((mesh.HasVertexNormals() ? WithNormals : 0) | (mesh.HasVertexUVs() ? WithUVs : 0) |
                             (mesh.IsEditable() ? 0 : NotEditable));
      ZEOPolyPutSupport(_Out, mesh);
      ZEOPolyPutMesh(_Out, mesh);
      break;
    }
    case ZEOKVXDefinition::ProxyMesh: {
      const auto& mesh = static_cast<const ZEOPolyProxyMesh&>(*definition.part);
      unsigned char triangles = 0, normals = 0;
      mesh.GetFlipped(triangles, normals);
      // A proxy puts no vertices or triangles of its own, just its source, the two flipped flags
      // and its support.
      Refer(mesh.GetProxySource());
      _Out.Put(triangles);
      _Out.Put(normals);
      ZEOPolyPutSupport(_Out, mesh);
      break;
    }
    case ZEOKVXDefinition::SubMesh: {
      const auto& mesh = static_cast<const ZEOPolySubMesh&>(*definition.part);
      Refer(mesh.GetParent());
      // The count goes ahead of the ids, so the iterator has to visit exactly this many triangles
      // or the bytes that follow would be misread.
      _Out.PutCount(mesh.GetNbTriangles());
      for (ZEOIPolyMeshTriangleIterator it(&mesh); !it.End(); ++it) _Out.Put<std::uint32_t>(it.GetTriangleId());
      break;
    }
    case ZEOKVXDefinition::PolyLine: {
      const auto& line = static_cast<const ZEOIPolyCurve&>(*definition.part);
      // One flag covers the whole line, and each tangent follows its own position. Three vertices
      // with tangents thus give six coordinate triples, position and tangent in turn.
      const bool withTangents = line.HasVertexTangents();
      _Out.Put<std::uint8_t>(withTangents);
      ZEOPolyPutSupport(_Out, line);
      _Out.PutCount(line.GetNbVertices());
      for (int rank = 1; rank <= line.GetNbVertices(); ++rank) {
        ZEOMathPoint position;
        line.GetVertexPosition(rank, position);
        _Out.PutCoordinates(position);
        ZEOMathVector tangent;
        if (withTangents) line.GetVertexTangent(rank, tangent);
        if (withTangents) _Out.PutCoordinates(tangent);
      }
      break;
    }
    case ZEOKVXDefinition::VertexLine: {
      const auto& line = static_cast<const ZEOIPolySurfaceVertexLine&>(*definition.part);
      // Vertices are put as ids on this mesh, not as coordinates. Going through Refer also makes
      // NumberMissing place the mesh before the line.
      Refer(line.GetMesh());
      ZEOPolyPutSupport(_Out, line);
      _Out.PutCount(line.GetNbVertices());
      for (int rank = 1; rank <= line.GetNbVertices(); ++rank) _Out.Put<std::uint32_t>(line.GetVertexId(rank));
      break;
    }
    case ZEOKVXDefinition::MeshCurve: {
      const auto& curve = static_cast<const ZEOIPolyMeshCurve&>(*definition.part);
      Refer(curve.GetMesh());
      ZEOPolyPutSupport(_Out, curve);
      _Out.PutCount(curve.GetNbVertices());
      for (int rank = 1; rank <= curve.GetNbVertices(); ++rank) {
        ZEOPolyMeshPointDef place;
        curve.GetMeshPoint(rank, place);
        PutMeshPoint(place);
      }
      break;
    }
    default: {
      // Handles PolyBody, the one part definition without a case above. No length goes before the
      // bytes, because the size that Write puts in front of each definition already bounds them.
      auto& body = const_cast<ZEOPolyBody&>(static_cast<const ZEOPolyBody&>(*definition.part));
      std::string content;
      ZEOPolyWriteBody(body, content);
      _Out.PutBytes(content.data(), content.size());
    }
  }
}

void ZEOKVXObjectWriter::DescribeGeometry(const Definition& definition) {
  const ZEOIKVXObject& object = *definition.object;
  switch (definition.type) {
    case ZEOKVXDefinition::Point: {
      const auto& point = static_cast<const ZEOPoint&>(object);
      ZEOMathPoint position;
      point.GetPoint(position);
      // Point and GeoPolyPoint share this definition; the byte is 1 for the latter.
      _Out.Put<std::uint8_t>(object.GetKind() == ZEOKVXKind::GeoPolyPoint);
      _Out.PutCoordinates(position);
      break;
    }
    case ZEOKVXDefinition::PointOnCurve: {
      const auto& point = static_cast<const ZEOPointOnCurve&>(object);
      Refer(point.GetCurve());
      PutParam(point.GetParam());
      break;
    }
    case ZEOKVXDefinition::PointOnSurface: {
      // The byte after the surface reference tells which layout follows: 1 for a mesh point, 0 for
      // a U and V pair.
      if (const auto* onMesh = ZEOKVXCast<ZEOGeoPolyPointOnSurface>(&object)) {
        Refer(onMesh->GetSurface());
        _Out.Put<std::uint8_t>(1);
        PutMeshPoint(onMesh->GetParam().GetMeshPoint());
      } else {
        const auto& point = static_cast<const ZEOPointOnSurface&>(object);
        Refer(point.GetSurface());
        _Out.Put<std::uint8_t>(0);
        _Out.Put(point.GetParam().GetU());
        _Out.Put(point.GetParam().GetV());
      }
      break;
    }
    case ZEOKVXDefinition::MacroPoint: {
      const auto& point = static_cast<const ZEOMacroPoint&>(object);
      _Out.PutCount(point.GetNbEnds());
      for (int rank = 1; rank <= point.GetNbEnds(); ++rank) {
        // GetEnd fills this in while the argument of Refer is evaluated, so the end can only be
        // put after that call.
        short end = 0;
        Refer(point.GetEnd(rank, end));
        _Out.Put<std::int16_t>(end);
      }
      break;
    }
    case ZEOKVXDefinition::EdgeCurve: {
      const auto& curve = static_cast<const ZEOEdgeCurve&>(object);
      Refer(curve.GetCurve());
      _Out.Put(curve.GetStart());
      _Out.Put(curve.GetEnd());
      _Out.Put<std::int16_t>(curve.GetOrientation());
      break;
    }
    case ZEOKVXDefinition::PolyCurve: {
      const auto& curve = static_cast<const ZEOGeoPolyCurve&>(object);
      ZEOMathVector start, end;
      // Both vectors are put whatever this value is, which keeps the layout the same with or
      // without tangents.
      const unsigned char withTangents = curve.GetEndTangents(start, end);
      Refer(curve.GetPolyCurve());
      Refer(curve.GetReferenceCurve());
      _Out.Put(withTangents);
      _Out.PutCoordinates(start);
      _Out.PutCoordinates(end);
      break;
    }
    case ZEOKVXDefinition::CurveOnPolySurface: {
      const auto& curve = static_cast<const ZEOGeoPolyCurve&>(object);
      Refer(curve.GetPolyCurve());
      // Two kinds arrive here, and only ZEOGeoPolyCurveOnSurface is asked for end normals. A mesh
      // curve gets null for both and so puts 0 as its flags.
      const auto* onBars = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(&object);
      Refer(onBars ? onBars->GetSurface() : static_cast<const ZEOGeoPolyMeshCurve&>(object).GetSurface());
      const ZEOMathDirection* start = onBars ? onBars->GetEndNormal(1) : nullptr;
      const ZEOMathDirection* end = onBars ? onBars->GetEndNormal(-1) : nullptr;
      // Bit 1 stands for the start normal and bit 2 for the end normal, so both together give 3. A
      // default direction fills the place of an absent one to keep the size fixed.
      _Out.Put<std::uint8_t>((start ? 1 : 0) | (end ? 2 : 0));
      _Out.PutCoordinates(start ? *start : ZEOMathDirection());
      _Out.PutCoordinates(end ? *end : ZEOMathDirection());
      break;
    }
    case ZEOKVXDefinition::CurveOnPlane: {
      const auto& curve = static_cast<const ZEOGeoPolyCurveOnPlane&>(object);
      ZEOSurface* planar = nullptr;
      ZEOPlane* plane = nullptr;
      curve.GetSupports(planar, plane);
      ZEOListValZEOMathPoint2D points;
      curve.GetPoints2D(&points);
      Refer(curve.GetReferenceCurve3D());
      Refer(planar);
      _Out.PutCount(points.Size());
      for (const ZEOMathPoint2D& point : points) {
        _Out.Put(point.GetX());
        _Out.Put(point.GetY());
      }
      break;
    }
    case ZEOKVXDefinition::CouplingCurve: {
      const auto& curve = static_cast<const ZEOGeoPolyCouplingCurve&>(object);
      ZEOListValZEOCrvParam onReference, onOther;
      // Entries at the same rank belong together, and the loop is bounded by the first list alone,
      // so both lists must have equal length. Three pairs put a count of 3 and then six
      // parameters.
      curve.GetPairs(onReference, onOther);
      Refer(curve.GetReferenceCurve3D());
      Refer(curve.GetOtherCurve());
      _Out.Put<std::int16_t>(curve.GetOrientation());
      _Out.PutCount(onReference.Size());
      for (int k = 1; k <= onReference.Size(); ++k) {
        PutParam(onReference[k]);
        PutParam(onOther[k]);
      }
      break;
    }
    case ZEOKVXDefinition::PolySurface: {
      const auto& surface = static_cast<const ZEOGeoPolySurface&>(object);
      // The reference surface may be absent, in which case Refer puts 0 for it.
      short orientation = 0;
      const ZEOSurface* reference = surface.GetReferenceSurface(&orientation);
      Refer(surface.GetMesh());
      Refer(reference);
      _Out.Put<std::int16_t>(orientation);
      break;
    }
    case ZEOKVXDefinition::GeoPolyBody:
      Refer(static_cast<const ZEOGeoPolyBody&>(object).GetPolyBody());
      break;
    case ZEOKVXDefinition::CurveOnExactSurface: {
      const auto& curve = static_cast<const ZEOCurveOnSurface&>(object);
      const ZEOSurLimits& limits = curve.GetSurfaceLimits();
      Refer(curve.GetCurve());
      Refer(curve.GetSurface());
      for (double limit : {limits.umin, limits.umax, limits.vmin, limits.vmax}) _Out.Put(limit);
      break;
    }
    default:
      DescribeExactGeometry(object);
  }
}

// The numbers that the factory takes to make the same curve or surface again.
void ZEOKVXObjectWriter::DescribeExactGeometry(const ZEOIKVXObject& object) {
  // Collected first because the count is put ahead of the values and depends on the kind: 9 for a
  // plane, 10 for a circle, 13 for a sphere, 17 for a cylinder, 18 for a cone or a torus.
  std::vector<double> numbers;
  const auto add = [&numbers](const auto& point) {
    numbers.insert(numbers.end(), {point.GetX(), point.GetY(), point.GetZ()});
  };
  const auto addPlane = [&add](const ZEOMathPlane& plane) {
    add(plane.GetOrigin());
    add(plane.GetFirstDirection());
    add(plane.GetSecondDirection());
  };
  const auto addAxis = [&add](const ZEOSurface& surface) {
    ZEOMathAxis axis;
    surface.GetAxis(axis);
    add(axis.GetOrigin());
    add(axis.GetFirstDirection());
    add(axis.GetSecondDirection());
    add(axis.GetThirdDirection());
  };
  const auto addNumbers = [&numbers](std::initializer_list<double> more) { numbers.insert(numbers.end(), more); };

  ZEOKVXExactKind kind;
  ZEOSurLimits limits;
  // Curves skip this, and their branches below don't use limits.
  if (const auto* surface = ZEOKVXCast<ZEOSurface>(&object)) surface->GetLimits(limits);
  if (const auto* line = ZEOKVXCast<ZEOLine>(&object)) {
    kind = ZEOKVXExactKind::Line;
    add(line->GetLine().GetOrigin());
    // Bounded and unbounded lines differ in their count: origin and end point give 6 numbers,
    // while origin, direction and the mark give 7.
    if (line->IsUnbounded()) {
      add(line->GetLine().GetDirection());
      numbers.push_back(1.0);  // A direction, not an end point.
    } else {
      add(line->GetEndPoint());
    }
  } else if (const auto* circle = ZEOKVXCast<ZEOCircle>(&object)) {
    kind = ZEOKVXExactKind::Circle;
    addPlane(circle->GetPlane());
    numbers.push_back(circle->GetRadius());
  } else if (const auto* plane = ZEOKVXCast<ZEOPlane>(&object)) {
    kind = ZEOKVXExactKind::Plane;
    addPlane(plane->GetPlane());
  } else if (const auto* cylinder = ZEOKVXCast<ZEOCylinder>(&object)) {
    kind = ZEOKVXExactKind::Cylinder;
    addAxis(*cylinder);
    // The V limits come before the U limits here, unlike for the cone and the torus. The order is
    // part of the format, so it must not be made uniform on this side alone.
    addNumbers({cylinder->GetRadius(), limits.vmin, limits.vmax, limits.umin, limits.umax});
  } else if (const auto* sphere = ZEOKVXCast<ZEOSphere>(&object)) {
    kind = ZEOKVXExactKind::Sphere;
    addAxis(*sphere);
    numbers.push_back(sphere->GetRadius());
  } else if (const auto* cone = ZEOKVXCast<ZEOCone>(&object)) {
    kind = ZEOKVXExactKind::Cone;
    addAxis(*cone);
    addNumbers({cone->GetRadius(), cone->GetAngle(), limits.umin, limits.umax, limits.vmin, limits.vmax});
  } else {
    // Reached by elimination, with an unchecked cast. Another exact kind needs its own branch
    // above this one.
    const auto& torus = static_cast<const ZEOTorus&>(object);
    kind = ZEOKVXExactKind::Torus;
    addAxis(torus);
    // The second radius sits between the U and the V limits, not next to the main radius.
    addNumbers({torus.GetMainRadius(), limits.umin, limits.umax, torus.GetSecondRadius(), limits.vmin, limits.vmax});
  }
  _Out.Put(static_cast<std::uint8_t>(kind));
  _Out.PutCount(numbers.size());
  _Out.PutBytes(numbers.data(), numbers.size() * sizeof(double));
}

void ZEOKVXObjectWriter::DescribeDomains(const ZEOTopObject& holder) {
  _Out.PutCount(holder.GetNbDomains());
  for (int rank = 1; rank <= holder.GetNbDomains(); ++rank) {
    // Set by GetDomain while the argument of Refer is evaluated, so it is put after the reference.
    short location = 0;
    Refer(holder.GetDomain(rank, &location));
    _Out.Put<std::int16_t>(location);
  }
}

void ZEOKVXObjectWriter::DescribeTopology(const Definition& definition) {
  const auto& topology = static_cast<const ZEOTopology&>(*definition.object);
  // Left uninitialised on purpose of the flags below: an entry is put only if GetLabel reported
  // that label, so the flag byte also tells how many label values follow.
  int labels[2];
  const bool hasGeometric = topology.GetLabel(ZEOTopology::GeometricLabel, labels[0]);
  const bool hasTopological = topology.GetLabel(ZEOTopology::TopologicalLabel, labels[1]);
  _Out.Put<std::uint8_t>((topology.IsMadePolyhedral() ? MadePolyhedral : 0) | (topology.IsFrozen() ? Frozen : 0) |
                         (hasGeometric ? WithGeometricLabel : 0) | (hasTopological ? WithTopologicalLabel : 0));
  if (hasGeometric) _Out.Put<std::int32_t>(labels[0]);
  if (hasTopological) _Out.Put<std::int32_t>(labels[1]);

  if (const auto* domain = ZEOKVXCast<ZEODomain>(&topology)) {
    // Only uses in a loop or a vertex in a face carry a geometry on the face. No flag is put for
    // it, since the definition type in the header already tells the two layouts apart.
    const bool inFace = definition.type == ZEOKVXDefinition::Loop || definition.type == ZEOKVXDefinition::VertexInFace;
    _Out.PutCount(domain->GetNbCells());
    for (int rank = 1; rank <= domain->GetNbCells(); ++rank) {
      const ZEOCellUse& use = domain->GetUse(rank);
      Refer(use.cell.Get());
      _Out.Put<std::int16_t>(use.orientation);
      if (inFace) Refer(use.geometryOnFace.Get());
    }
    return;
  }
  if (const auto* body = ZEOKVXCast<ZEOBody>(&topology)) {
    // Cut to 65535 bytes so that the length fits its 16-bit field. Without the cut, a name of
    // 70000 bytes would put a length of 4464 in front of 70000 bytes.
    const std::string_view name = std::string_view(body->GetName().CStr()).substr(0, UINT16_MAX);
    _Out.Put(static_cast<std::uint16_t>(name.size()));
    _Out.PutBytes(name.data(), name.size());
    DescribeDomains(*body);
    return;
  }

  const auto& cell = static_cast<const ZEOCell&>(topology);
  short orientation = 1;
  const ZEOGeometry* geometry = cell.GetGeometry(&orientation);
  // A volume puts no geometry reference at all, not even a 0, so its domains follow the labels
  // directly. A vertex puts this reference and nothing after it.
  if (definition.type != ZEOKVXDefinition::Volume) Refer(geometry);
  if (const auto* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
    _Out.Put<std::int16_t>(orientation);
    Refer(edge->GetStartVertex());
    Refer(edge->GetEndVertex());
  } else if (definition.type == ZEOKVXDefinition::Face) {
    _Out.Put<std::int16_t>(orientation);
    DescribeDomains(cell);
  } else if (definition.type == ZEOKVXDefinition::Volume) {
    DescribeDomains(cell);
  }

  ZEOListPtrZEOCell supports;
  ZEOListPtrZEOGeometry geometries;
  // Supports are kept as links instead of going through Refer. A reference would pull each support
  // into the output, and a support that reaches this cell through its domains would close a cycle
  // that NumberMissing can't finish. The two lists are read in step, so they must have matching
  // ranks.
  cell.GetSupports(supports, geometries);
  for (int k = 1; k <= supports.Size(); ++k) _OpenLinks.push_back({&cell, supports[k], geometries[k]});
}
