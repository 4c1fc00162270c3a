/*
 * Builds objects again from the bytes of a field: first the definitions, then the links from cells
 * to their supports, then the delayed marks, and last the list of requested objects. A definition
 * gets its number by its place in _Definitions and is added only after it has been built, so it
 * can refer only to earlier ones. _Factory and _Level are set anew for each definition and steer
 * the lookups made while it is built. BeginSection forgets the numbers, but the containers stay
 * open until the reader is destroyed. A list of readers, shared under a mutex, lets a copied
 * container be closed with the loaded one.
 */
#include "ZEOKVXObjectReader.h"

#include <algorithm>
#include <cmath>
#include <mutex>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// Largest depth of objects that refer to each other: evaluating, copying and releasing them is recursive.
constexpr int MostLevels = 2000;

// All readers that may own containers.
struct Readers {
  std::mutex mutex;
  // Not owned: a reader adds itself when constructed and removes itself when destroyed.
  std::vector<ZEOKVXObjectReader*> readers;
};
Readers& GetReaders() {
  // Created at first use, within the constructor of the first reader, so it is destroyed after any
  // static reader.
  static Readers readers;
  return readers;
}

}  // namespace

ZEOKVXObjectReader::ZEOKVXObjectReader() {
  BeginSection();
  const std::lock_guard lock(GetReaders().mutex);
  GetReaders().readers.push_back(this);
}

ZEOKVXObjectReader::~ZEOKVXObjectReader() {
  {
    // The lock ends before the containers are closed, so closing them doesn't run under the mutex.
    // By then CloseTogether can't find this reader any more.
    const std::lock_guard lock(GetReaders().mutex);
    std::erase(GetReaders().readers, this);
  }
  for (ZEOGeoFactory* container : _Containers) ZEOCloseKVXContainer(container);
}

bool ZEOKVXObjectReader::CloseTogether(ZEOGeoFactory* loaded, ZEOGeoFactory* copy) {
  const std::lock_guard lock(GetReaders().mutex);
  for (ZEOKVXObjectReader* reader : GetReaders().readers) {
    const std::vector<ZEOGeoFactory*>& containers = reader->_Containers;
    if (std::find(containers.begin(), containers.end(), loaded) == containers.end()) continue;
    // From here on the reader owns the copy. If false is returned, the caller still has to close
    // it.
    reader->_Containers.push_back(copy);
    return true;
  }
  return false;
}

bool ZEOKVXObjectReader::Read(std::string_view field, ZEOListPtrZEOIKVXObject& objects) {
  ZEOByteReader in(field);
  for (std::uint32_t left = in.GetCount(DefinitionHead); left > 0; --left) {
    if (!ReadDefinition(in)) return false;
  }
  // A link is three numbers, 12 bytes: cell, support and geometry.
  for (std::uint32_t left = in.GetCount(3 * Id); left > 0; --left) {
    if (!ReadLink(in)) return false;
  }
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
    // Number 0 appends null, so that the list keeps the length and order given to the writer. Any
    // other number must be that of an object, not of a part.
    if (number > 0 && !object) return false;
    objects.Append(object);
  }
  return !in.HasFailed() && in.GetLeft() == 0;
}

bool ZEOKVXObjectReader::ReadDefinition(ZEOByteReader& in) {
  const auto type = static_cast<ZEOKVXDefinition>(in.Get<std::uint8_t>());
  _Factory = nullptr;  // a factory is in no other one
  _Level = 0;
  const auto* factory = GetObject<ZEOGeoFactory>(in);
  const auto tag = in.Get<std::uint32_t>();
  const auto size = in.Get<std::uint64_t>();
  const char* bytes = in.GetBytes(size);
  if (!bytes) return false;

  // The content gets a reader of its own, limited to its size, so a definition can't read into the
  // next one. It must also use up all its bytes.
  ZEOByteReader content({bytes, size});
  Definition definition;
  if (type == ZEOKVXDefinition::Factory) {
    definition.object = MakeFactory(content, tag);
  } else if (type < ZEOKVXDefinition::Point) {
    definition.part.Reset(MakePart(type, content));
  } else {
    if (!factory) return false;
    // From now on GetObject accepts only objects of this factory.
    _Factory = ZEOGeoPolyFactory::GetPolyFactory(const_cast<ZEOGeoFactory*>(factory));
    definition.object = type < ZEOKVXDefinition::Vertex ? MakeGeometry(type, content) : MakeTopology(type, content);
    if (!definition.object || _Factory->SetTag(definition.object, tag) < 0) return false;
  }
  // The level grows along references: a factory has 0, a point in it 1, a vertex at that point 2.
  // Level 2000 is still accepted, 2001 isn't.
  if ((!definition.object && !definition.part) || _Level > MostLevels) return false;
  definition.level = _Level;
  _Definitions.push_back(std::move(definition));
  return !content.HasFailed() && content.GetLeft() == 0;
}

// The cell is looked up without a factory, as a link doesn't name one; the support and geometry
// must then be in the cell's factory. Only vertices and edges can have supports, and the geometry
// may be null.
bool ZEOKVXObjectReader::ReadLink(ZEOByteReader& in) {
  _Factory = nullptr;
  auto* cell = GetObject<ZEOCell>(in);
  if (!cell) return false;
  _Factory = ZEOGeoPolyFactory::GetPolyFactory(cell->GetContainer());
  auto* support = GetObject<ZEOCell>(in);
  auto* geometry = ZEOKVXCast<ZEOVertex>(cell) ? GetObject<ZEOPoint>(in) : GetCurve(in);
  return support && !in.HasFailed() && cell->GetDimension() < 2 && cell->SetLyingOn(*support, geometry) >= 0;
}

// Returns the definition with this number, or the empty one if there is none yet.
const ZEOKVXObjectReader::Definition& ZEOKVXObjectReader::UseDefinition(std::uint32_t number) {
  // Definition 0 has neither object nor part, so an unknown number makes GetObject and GetPart
  // fail.
  const Definition& definition = _Definitions[number < _Definitions.size() ? number : 0];
  _Level = std::max(_Level, definition.level + 1);
  return definition;
}

// Reads an orientation or side: 1, -1, 0 for shared, 2 for unknown.
short ZEOKVXObjectReader::GetOrientation(ZEOByteReader& in, short highest) {
  const auto orientation = in.Get<std::int16_t>();
  if (orientation < -1 || orientation > highest) in.Fail();
  return orientation;
}

// Reads the geometry of an edge, exact or polyhedral.
ZEOGeometry* ZEOKVXObjectReader::GetCurve(ZEOByteReader& in) {
  auto* geometry = GetObject<ZEOGeometry>(in);
  if (!geometry || ZEOKVXCast<ZEOCurve>(geometry) || ZEOKVXCast<ZEOGeoPolyCurve>(geometry)) return geometry;
  in.Fail();
  return nullptr;
}

ZEOIKVXObject* ZEOKVXObjectReader::MakeFactory(ZEOByteReader& in, unsigned int lastTag) {
  const double resolution = in.GetFinite(), modelSize = in.GetFinite();
  const ZEOTolerance tolerance(resolution, modelSize);
  constexpr double MostSteps = 1e15;  // most positions along a model that doubles can distinguish
  // With a resolution of 0.001 the model size may be up to 1e12. All this is checked before a
  // container exists.
  if (in.HasFailed() || tolerance.GetErrorCount() > 0 || modelSize > MostSteps * resolution) return nullptr;
  ZEOGeoFactory* container = ZEOCreateKVXContainer(resolution);
  // Stored at once, so that the container is closed even if setting the tag fails.
  _Containers.push_back(container);
  auto* factory = ZEOGeoFactoryProtected::GetFactoryProtectedInterface(container);
  factory->SetTolerance(tolerance);
  return factory->SetTag(container, lastTag) < 0 ? nullptr : container;
}

// Returns whether a position isn't far outside any model. Edges that reach farther would get more and more points, even
// straight ones, and lengths and areas would overflow. The ends of unbounded planes are within reach.
bool ZEOKVXObjectReader::IsWithinReach(const ZEOMathPoint& place) const {
  const double reach = 10 * _Factory->GetTolerance().ModelInfinite();
  // The largest coordinate counts, not the distance: if ModelInfinite is 1e6, a coordinate of 1e7
  // passes and 2e7 doesn't.
  return std::max({std::fabs(place.GetX()), std::fabs(place.GetY()), std::fabs(place.GetZ())}) <= reach;
}
