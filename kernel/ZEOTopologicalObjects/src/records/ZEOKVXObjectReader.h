#pragma once

#include <string_view>
#include <vector>

#include "WQ2CLAMP/ZEOBytes.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOKVXDefinition.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"
#include "ZEOPolyhedralObjects/ZEOPolyBytes.h"

class ZEOGeoFactory;
class ZEOGeoPolyFactory;
class ZEOIKVXObject;
class ZEOPolyMeshPointDef;
class ZEOTopObject;

// Creates the objects stored in object fields, in a new container for each recorded factory, and owns these containers.
// Nothing in a field is trusted: invalid data makes reading fail before it is used as a size or an index.
class ZEOKVXObjectReader {
 public:
  ZEOKVXObjectReader();
  ZEOKVXObjectReader(const ZEOKVXObjectReader&) = delete;
  ZEOKVXObjectReader& operator=(const ZEOKVXObjectReader&) = delete;
  ~ZEOKVXObjectReader();

  // Restarts the numbering of definitions from 1.
  void BeginSection() { _Definitions.assign(1, {}); }

  // Reads the definitions and links of a field and appends its objects. Returns false if the field is damaged.
  bool Read(std::string_view field, ZEOListPtrZEOIKVXObject& objects);

  // Closes the copy together with the container `loaded`. Returns false if no reader created that.
  static bool CloseTogether(ZEOGeoFactory* loaded, ZEOGeoFactory* copy);

 private:
  // Sizes in bytes.
  static constexpr std::size_t Id = sizeof(std::uint32_t);
  static constexpr std::size_t Short = sizeof(std::int16_t);
  static constexpr std::size_t Coordinates = 3 * sizeof(double);
  static constexpr std::size_t Param = sizeof(std::int32_t) + sizeof(double);
  static constexpr std::size_t MeshPoint = 4 * Id + 3 * sizeof(double);
  static constexpr std::size_t DefinitionHead = sizeof(std::uint8_t) + 2 * Id + sizeof(std::uint64_t);

  struct Definition {
    ZEOIKVXObject* object = nullptr;  // null for a part
    ZEORef<ZEOPolyRefCounted> part{};
    int level = 0;  // one more than the highest level to which it refers
  };
  struct Marks {
    ZEOTopology* topology;
    std::uint8_t marks;
    int labels[2];
  };

  bool ReadDefinition(ZEOByteReader& in);
  bool ReadLink(ZEOByteReader& in);

  // Each function creates the object of one definition, or returns null. Valid content is read to its end. The
  // functions are next to those that write the same, in the sources Recorded….cpp.
  ZEOIKVXObject* MakeFactory(ZEOByteReader& in, unsigned int lastTag);
  ZEOPolyRefCounted* MakePart(ZEOKVXDefinition type, ZEOByteReader& in);
  ZEOPolyRefCounted* MakeMesh(ZEOByteReader& in);
  ZEOPolyRefCounted* MakeProxyMesh(ZEOByteReader& in);
  ZEOPolyRefCounted* MakeSubMesh(ZEOByteReader& in);
  ZEOPolyRefCounted* MakePolyLine(ZEOByteReader& in);
  ZEOPolyRefCounted* MakeVertexLine(ZEOByteReader& in);
  ZEOPolyRefCounted* MakeMeshCurve(ZEOByteReader& in);
  ZEOPolyRefCounted* MakePolyBody(ZEOByteReader& in);
  ZEOIKVXObject* MakeGeometry(ZEOKVXDefinition type, ZEOByteReader& in);
  ZEOIKVXObject* MakePoint(ZEOByteReader& in);
  ZEOIKVXObject* MakePointOnCurve(ZEOByteReader& in);
  ZEOIKVXObject* MakePointOnSurface(ZEOByteReader& in);
  ZEOIKVXObject* MakeMacroPoint(ZEOByteReader& in);
  ZEOIKVXObject* MakeExactGeometry(ZEOByteReader& in);
  ZEOIKVXObject* MakeEdgeCurve(ZEOByteReader& in);
  ZEOIKVXObject* MakePolyCurve(ZEOByteReader& in);
  ZEOIKVXObject* MakeCurveOnPolySurface(ZEOByteReader& in);
  ZEOIKVXObject* MakeCurveOnPlane(ZEOByteReader& in);
  ZEOIKVXObject* MakeCouplingCurve(ZEOByteReader& in);
  ZEOIKVXObject* MakePolySurface(ZEOByteReader& in);
  ZEOIKVXObject* MakeCurveOnExactSurface(ZEOByteReader& in);
  ZEOIKVXObject* MakeTopology(ZEOKVXDefinition type, ZEOByteReader& in);
  void FillCell(ZEOCell& cell, ZEOByteReader& in);
  void FillDomain(ZEODomain& domain, ZEOByteReader& in);
  void FillHolder(ZEOTopObject& holder, ZEOByteReader& in);

  const Definition& UseDefinition(std::uint32_t number);
  // Reads a number and returns the object with that number; null for 0. Reading fails if the object has another type or
  // is in another factory.
  template <class T>
  T* GetObject(ZEOByteReader& in);
  template <class T>
  T* GetPart(ZEOByteReader& in);
  static short GetOrientation(ZEOByteReader& in, short highest = 2);
  ZEOGeometry* GetCurve(ZEOByteReader& in);
  ZEOCrvParam GetParam(ZEOByteReader& in, const ZEOGeometry& curve);
  ZEOPolyMeshPointDef GetMeshPoint(ZEOByteReader& in, const ZEOIPolyMesh& mesh);

  bool IsWithinReach(const ZEOMathPoint& place) const;
  // Returns whether the mesh has the vertices between which the position lies.
  static bool IsOnMesh(const ZEOPolyMeshPointDef& place, const ZEOIPolyMesh& mesh);
  // Checks all positions of a line or curve on a mesh. Returns true for a free polyline.
  static bool IsOnMesh(ZEOIPolyCurve& curve, const ZEOIPolyMesh& mesh);
  static bool AreBordersOnMesh(const ZEOCell& face, const ZEOIPolyMesh& mesh);

  std::vector<Definition> _Definitions;  // by number in the section
  std::vector<ZEOGeoFactory*> _Containers;
  ZEOGeoPolyFactory* _Factory = nullptr;  // of the object that is being created
  int _Level = 0;                         // of that object, so far
  std::vector<Marks> _Marks;              // of the present field; set at the end, as building removes labels
  ZEOPolyNumberGaps _Gaps;
};

template <class T>
T* ZEOKVXObjectReader::GetObject(ZEOByteReader& in) {
  const auto number = in.Get<std::uint32_t>();
  if (number == 0) return nullptr;
  T* object = ZEOKVXCast<T>(UseDefinition(number).object);
  if (object && (!_Factory || object->GetContainer() == _Factory)) return object;
  in.Fail();
  return nullptr;
}

template <class T>
T* ZEOKVXObjectReader::GetPart(ZEOByteReader& in) {
  T* part = dynamic_cast<T*>(UseDefinition(in.Get<std::uint32_t>()).part.Get());
  if (!part) in.Fail();
  return part;
}
