#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "WQ2CLAMP/ZEOBytes.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOIKVXObject.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOCrvParam;
class ZEOIPolyCurve;
class ZEOIPolyMesh;
class ZEOPolyBody;
class ZEOPolyMeshPointDef;
class ZEOPolyRefCounted;
class ZEOTopObject;

// What a definition describes. The numbers stand in records.
enum class ZEOKVXDefinition : std::uint8_t {
  Factory = 1,
  // Parts of objects: counted, without tag, in no factory.
  Mesh = 2,
  ProxyMesh = 3,
  SubMesh = 4,
  PolyLine = 5,
  VertexLine = 6,
  MeshCurve = 7,
  PolyBody = 8,
  Point = 10,
  PointOnCurve = 11,
  PointOnSurface = 12,
  MacroPoint = 13,
  ExactGeometry = 20,
  EdgeCurve = 21,
  PolyCurve = 22,
  CurveOnPolySurface = 23,
  CurveOnPlane = 24,
  CouplingCurve = 25,
  PolySurface = 26,
  GeoPolyBody = 27,
  CurveOnExactSurface = 28,
  Vertex = 40,
  Edge = 41,
  Loop = 42,
  VertexInFace = 43,
  Face = 44,
  Wire = 45,
  Shell = 46,
  VertexDomain = 47,
  Lump = 48,
  Volume = 49,
  Body = 50
};

// Kinds of exact geometry, and marks.
enum class ZEOKVXExactKind : std::uint8_t { Line = 1, Circle, Plane, Cylinder, Sphere, Cone, Torus };
enum ZEOKVXMeshMarks : std::uint8_t { WithNormals = 1, WithUVs = 2, NotEditable = 4 };
enum ZEOKVXTopologyMarks : std::uint8_t {
  MadePolyhedral = 1,
  Frozen = 2,
  WithGeometricLabel = 4,
  WithTopologicalLabel = 8
};

// Writes objects fields: first the definitions of all objects that the section does not hold yet, then the "lies on"
// links that have become complete, then the objects themselves by the numbers of their definitions.
//
// A definition refers only to those before it. So all missing ones are described first, with gaps for the numbers that
// they refer to; then they are put in order and numbered, and the gaps are filled.
class ZEOKVXObjectWriter {
 public:
  std::string Write(ZEOIKVXObject* const* objects, int count);

 private:
  struct Definition {
    const ZEOIKVXObject* object;    // Null for a part.
    const ZEOPolyRefCounted* part;  // Null for an object.
    ZEOKVXDefinition type;
    std::uint32_t number = 0;              // In the section, from 1; 0 until it has its place.
    std::size_t start = 0, end = 0;        // Of its content in _Content.
    std::size_t firstGap = 0, endGap = 0;  // Its part of _Gaps.
  };
  struct Gap {
    std::size_t position;  // In _Content.
    int definition;
  };
  struct Link {
    const ZEOCell* cell;
    const ZEOCell* support;
    const ZEOGeometry* geometry;
  };

  // The position of the definition, made when there is none.
  int Require(const ZEOIKVXObject& object);
  int Require(const ZEOIPolyMesh& mesh);
  int Require(const ZEOIPolyCurve& curve);
  int Require(const ZEOPolyBody& body);
  int Add(const ZEOIKVXObject* object, const ZEOPolyRefCounted* part, ZEOKVXDefinition type);

  void DescribeMissing();
  void Describe(const Definition& definition);
  void DescribePart(const Definition& definition);
  void DescribeGeometry(const Definition& definition);
  void DescribeExactGeometry(const ZEOIKVXObject& object);
  void DescribeTopology(const Definition& definition);
  void DescribeDomains(const ZEOTopObject& holder);
  void PutParam(const ZEOCrvParam& param);
  void PutMeshPoint(const ZEOPolyMeshPointDef& place);

  // Leaves a gap for the number of a definition; null gives 0.
  template <class T>
  void Refer(const T* object);

  std::vector<Link> TakeCompleteLinks();
  std::vector<int> NumberMissing(std::size_t firstMissing);
  std::uint32_t NumberOf(const void* object) const;

  std::vector<Definition> _Definitions;  // In the order in which they were met.
  ZEOMapOfPtrToInt _Positions;           // Object or part → position there.
  std::vector<Link> _OpenLinks;          // One end is not defined yet.
  std::uint32_t _LastNumber = 0;

  // Of the definitions of the present field.
  std::string _Content;
  ZEOByteWriter _Out{_Content};
  std::vector<Gap> _Gaps;
  std::size_t _NbDescribed = 0;
};
