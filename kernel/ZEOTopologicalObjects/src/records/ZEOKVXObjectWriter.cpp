/*
 * Turns a list of objects into a field that ZEOKVXObjectReader can read from front to back.
 * Starting from the requested objects, it collects everything they refer to, describes each item
 * once into a common buffer, and only then gives out numbers, so that references come before their
 * users. Until then a reference in the buffer is a gap, which is filled in after numbering.
 * Definitions and numbers outlast a call of Write, so later fields refer to what earlier ones
 * contain instead of repeating it.
 */
#include "ZEOKVXObjectWriter.h"

#include <algorithm>
#include <cstring>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// Several kinds can share one definition, such as the two kinds of points on curves. The topology
// table is searched first, so its kinds need no case below.
ZEOKVXDefinition DefinitionOf(ZEOKVXKind kind) {
  for (const ZEOKVXTopologyDefinition& definition : ZEOKVXTopologyDefinitions) {
    if (definition.kind == kind) return definition.type;
  }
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
    case ZEOKVXKind::Point:
    case ZEOKVXKind::GeoPolyPoint:
      return ZEOKVXDefinition::Point;
    default:
      // Any kind without a case ends up here, so a new kind that isn't exact geometry needs its
      // own case or a row in the topology table.
      return ZEOKVXDefinition::ExactGeometry;
  }
}

// Factories come first, then all geometry, then topology.
int GroupOf(ZEOKVXDefinition type) {
  // Parts such as meshes share group 1 with geometry; topology has 2 for vertices up to 11 for
  // bodies.
  if (const ZEOKVXTopologyDefinition* topology = ZEOKVXFindTopologyDefinition(type)) return topology->group;
  return type == ZEOKVXDefinition::Factory ? 0 : 1;
}

}  // namespace

std::string ZEOKVXObjectWriter::Write(ZEOIKVXObject* const* objects, int count) {
  // Definitions before this position were written by earlier calls and keep their numbers.
  const std::size_t firstMissing = _Definitions.size();
  for (int k = 0; k < count; ++k) {
    // Null and removed objects aren't required. If nothing else has given them a definition, they
    // are listed as 0 below, which the reader returns as null.
    if (objects[k] && !objects[k]->IsRemoved()) Require(*objects[k]);
  }
  DescribeMissing();
  // This must follow the description, as PutCell collects the open links and a support counts only
  // once it has a definition. The geometry of a complete link may be new, hence the second round
  // of describing.
  const std::vector<Link> links = TakeCompleteLinks();
  for (const Link& link : links) {
    if (link.geometry) Require(*link.geometry);
  }
  DescribeMissing();

  const std::vector<int> ordered = NumberMissing(firstMissing);
  for (const Gap& gap : _Gaps) {
    // Gaps can also lead to definitions of earlier fields, which already have numbers. The bytes
    // are copied because a gap can be at any position, aligned or not.
    std::memcpy(&_Content[gap.position], &_Definitions[gap.definition].number, sizeof(std::uint32_t));
  }

  std::string field;
  ZEOByteWriter out(field);
  out.PutCount(ordered.size());
  for (int position : ordered) {
    const Definition& definition = _Definitions[position];
    // Factories and parts are in no factory and get 0 here.
    const bool hasFactory = definition.object && definition.type != ZEOKVXDefinition::Factory;
    std::uint32_t tag = definition.object ? definition.object->GetTag() : 0;
    if (definition.type == ZEOKVXDefinition::Factory) {
      // For a factory the record holds the last tag it has given out instead of its own;
      // MakeFactory sets it on the new container.
      tag = ZEOGeoFactoryProtected::GetFactoryProtectedInterface(definition.object->GetContainer())->GetLastTag();
    }
    out.Put(static_cast<std::uint8_t>(definition.type));
    out.Put(hasFactory ? NumberOf(definition.object->GetContainer()) : 0);
    out.Put(tag);
    // With the size, the head has 1 + 4 + 4 + 8 = 17 bytes, which is DefinitionHead in the reader.
    out.Put<std::uint64_t>(definition.end - definition.start);
    out.PutBytes(&_Content[definition.start], definition.end - definition.start);
  }
  out.PutCount(links.size());
  for (const Link& link : links) {
    out.Put(NumberOf(link.cell));
    out.Put(NumberOf(link.support));
    out.Put(NumberOf(link.geometry));
  }
  out.PutCount(count);
  for (int k = 0; k < count; ++k) out.Put(NumberOf(objects[k]));

  // The positions stored in the definitions are void from here on. That does no harm, as only
  // definitions without a number are looked into again.
  _Content.clear();
  _Gaps.clear();
  return field;
}

// Returns 0 for null and for anything without a definition. Numbers are also 0 until NumberMissing
// has run.
std::uint32_t ZEOKVXObjectWriter::NumberOf(const void* object) const {
  int position = 0;
  return object && _Positions.Locate(object, position) ? _Definitions[position].number : 0;
}

// Exactly one of object and part is given, and its address is the key. Adding the same one again
// returns its first position, so shared geometry and meshes are described once.
int ZEOKVXObjectWriter::Add(const ZEOIKVXObject* object, const ZEOPolyRefCounted* part, ZEOKVXDefinition type) {
  const void* address = object ? static_cast<const void*>(object) : part;
  const int next = static_cast<int>(_Definitions.size());
  if (_Positions.Insert(address, next) != S_OK) return _Positions.Get(address);
  _Definitions.push_back({object, part, type});
  // The reference keeps the part alive. If it were released, a new part could get the same address
  // and be taken for the old one.
  if (part) _Parts.push_back(ZEORef<const ZEOPolyRefCounted>::Share(part));
  return next;
}

int ZEOKVXObjectWriter::Require(const ZEOIKVXObject& object) {
  // The content doesn't mention the factory, only the head does, so it has to be required here. A
  // factory is its own container, which ends the recursion.
  if (object.GetContainer() != &object) Require(*object.GetContainer());
  return Add(&object, nullptr, DefinitionOf(object.GetKind()));
}

int ZEOKVXObjectWriter::Require(const ZEOIPolyMesh& mesh) {
  // Proxies are recognised first, whatever their class; only the others are told apart as submesh
  // or plain mesh.
  if (mesh.GetProxySource()) return Add(nullptr, &mesh, ZEOKVXDefinition::ProxyMesh);
  const bool isSubMesh = dynamic_cast<const ZEOPolySubMesh*>(&mesh);
  return Add(nullptr, &mesh, isSubMesh ? ZEOKVXDefinition::SubMesh : ZEOKVXDefinition::Mesh);
}

int ZEOKVXObjectWriter::Require(const ZEOIPolyCurve& curve) {
  // The casts of the curve aren't const, though they are only used as questions here.
  auto& asked = const_cast<ZEOIPolyCurve&>(curve);
  if (asked.CastToSurfaceVertexLine()) return Add(nullptr, &curve, ZEOKVXDefinition::VertexLine);
  return Add(nullptr, &curve, asked.CastToMeshCurve() ? ZEOKVXDefinition::MeshCurve : ZEOKVXDefinition::PolyLine);
}

int ZEOKVXObjectWriter::Require(const ZEOPolyBody& body) { return Add(nullptr, &body, ZEOKVXDefinition::PolyBody); }

// _NbDescribed goes on from the previous call, so no definition is described twice.
void ZEOKVXObjectWriter::DescribeMissing() {
  // Describing one definition may append others.
  for (; _NbDescribed < _Definitions.size(); ++_NbDescribed) {
    // Works on a copy, since Describe may append to _Definitions and move its elements. The copy
    // is stored back afterwards with its ranges of content and gaps, whose ends are exclusive.
    Definition definition = _Definitions[_NbDescribed];
    definition.start = _Content.size();
    definition.firstGap = _Gaps.size();
    Describe(definition);
    definition.end = _Content.size();
    definition.endGap = _Gaps.size();
    _Definitions[_NbDescribed] = definition;
  }
}

// The casts rely on the type chosen by DefinitionOf or Require; nothing is checked again here.
void ZEOKVXObjectWriter::Describe(const Definition& definition) {
  const ZEOIKVXObject* object = definition.object;
  const ZEOPolyRefCounted* part = definition.part;
  switch (definition.type) {
    case ZEOKVXDefinition::Factory:
      return PutFactory(static_cast<const ZEOGeoFactory&>(*object));
    case ZEOKVXDefinition::Mesh:
      return PutMesh(static_cast<const ZEOIPolyMesh&>(*part));
    case ZEOKVXDefinition::ProxyMesh:
      return PutProxyMesh(static_cast<const ZEOPolyProxyMesh&>(*part));
    case ZEOKVXDefinition::SubMesh:
      return PutSubMesh(static_cast<const ZEOPolySubMesh&>(*part));
    case ZEOKVXDefinition::PolyLine:
      return PutPolyLine(static_cast<const ZEOIPolyCurve&>(*part));
    case ZEOKVXDefinition::VertexLine:
      return PutVertexLine(static_cast<const ZEOPolySurfaceVertexLine&>(*part));
    case ZEOKVXDefinition::MeshCurve:
      return PutMeshCurve(static_cast<const ZEOPolyMeshCurve&>(*part));
    case ZEOKVXDefinition::PolyBody:
      return PutPolyBody(static_cast<const ZEOPolyBody&>(*part));
    case ZEOKVXDefinition::Point:
      return PutPoint(static_cast<const ZEOPoint&>(*object));
    case ZEOKVXDefinition::PointOnCurve:
      return PutPointOnCurve(static_cast<const ZEOPointOnCurve&>(*object));
    case ZEOKVXDefinition::PointOnSurface:
      return PutPointOnSurface(static_cast<const ZEOPoint&>(*object));
    case ZEOKVXDefinition::MacroPoint:
      return PutMacroPoint(static_cast<const ZEOMacroPoint&>(*object));
    case ZEOKVXDefinition::ExactGeometry:
      return PutExactGeometry(*object);
    case ZEOKVXDefinition::EdgeCurve:
      return PutEdgeCurve(static_cast<const ZEOEdgeCurve&>(*object));
    case ZEOKVXDefinition::PolyCurve:
      return PutPolyCurve(static_cast<const ZEOGeoPolyCurve&>(*object));
    case ZEOKVXDefinition::CurveOnPolySurface:
      return PutCurveOnPolySurface(static_cast<const ZEOGeoPolyCurve&>(*object));
    case ZEOKVXDefinition::CurveOnPlane:
      return PutCurveOnPlane(static_cast<const ZEOGeoPolyCurveOnPlane&>(*object));
    case ZEOKVXDefinition::CouplingCurve:
      return PutCouplingCurve(static_cast<const ZEOGeoPolyCouplingCurve&>(*object));
    case ZEOKVXDefinition::PolySurface:
      return PutPolySurface(static_cast<const ZEOGeoPolySurface&>(*object));
    case ZEOKVXDefinition::GeoPolyBody:
      return Refer(static_cast<const ZEOGeoPolyBody&>(*object).GetPolyBody());
    case ZEOKVXDefinition::CurveOnExactSurface:
      return PutCurveOnExactSurface(static_cast<const ZEOCurveOnSurface&>(*object));
    default:
      // All types of topology share this branch; PutTopology tells them apart.
      return PutTopology(static_cast<const ZEOTopology&>(*object));
  }
}

// MakeFactory reads these two in the same order. The last tag is in the head of the definition.
void ZEOKVXObjectWriter::PutFactory(const ZEOGeoFactory& factory) {
  _Out.Put(factory.GetTolerance().GetResolution());
  _Out.Put(factory.GetTolerance().ModelSize());
}

std::vector<ZEOKVXObjectWriter::Link> ZEOKVXObjectWriter::TakeCompleteLinks() {
  // Open links move to the front and complete ones to the end, both in their old order. With
  // supports A and C defined and B not, the order A, B, C becomes B, A, C: A and C are returned,
  // and B waits for a later field.
  const auto firstComplete = std::stable_partition(
      _OpenLinks.begin(), _OpenLinks.end(), [this](const Link& link) { return !_Positions.Contains(link.support); });
  const std::vector<Link> complete(firstComplete, _OpenLinks.end());
  _OpenLinks.erase(firstComplete, _OpenLinks.end());
  return complete;
}

// Gives numbers to the new definitions and returns their positions in that order. They are sorted
// by group, tag and position, but whatever a definition refers to is moved before it. References
// must not form a cycle, or the loop would not end; supports stay out of this because they are
// links.
std::vector<int> ZEOKVXObjectWriter::NumberMissing(std::size_t firstMissing) {
  struct Place {
    int group;
    unsigned int tag;
    int position;
    // Compares the members in the order of their declaration, so that order is the sort order. The
    // position decides between parts, which all have tag 0.
    auto operator<=>(const Place&) const = default;
  };
  std::vector<Place> sorted;
  for (std::size_t position = firstMissing; position < _Definitions.size(); ++position) {
    const Definition& definition = _Definitions[position];
    const unsigned int tag = definition.object ? definition.object->GetTag() : 0;
    sorted.push_back({GroupOf(definition.type), tag, static_cast<int>(position)});
  }
  std::sort(sorted.begin(), sorted.end());

  // Put everything to which a definition refers before it.
  std::vector<int> ordered, waiting;
  for (const Place& place : sorted) {
    waiting.push_back(place.position);
    // A stack takes the place of recursion. If a part at position 5 refers to one at 6, 5 is
    // pushed, then 6 on top; 6 gets its number and is removed, then 5 is looked at again and gets
    // the next number.
    while (!waiting.empty()) {
      Definition& definition = _Definitions[waiting.back()];
      const std::size_t nbWaiting = waiting.size();
      // Gaps are taken from last to first, so the first one ends on top of the stack and is
      // numbered first. A definition that already has a number skips this loop.
      for (std::size_t gap = definition.endGap; definition.number == 0 && gap-- > definition.firstGap;) {
        if (_Definitions[_Gaps[gap].definition].number == 0) waiting.push_back(_Gaps[gap].definition);
      }
      if (waiting.size() > nbWaiting) continue;
      // A definition may be on the stack more than once if several others refer to it. When it
      // turns up again it has its number and is just removed.
      if (definition.number == 0) {
        // Numbers start above 0, which stands for null, and match the places at which the reader
        // stores its definitions.
        definition.number = ++_LastNumber;
        ordered.push_back(waiting.back());
      }
      waiting.pop_back();
    }
  }
  return ordered;
}
