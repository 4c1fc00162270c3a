#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "WQ2CLAMP/ZEOBytes.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOGeometricObjects/ZEOIKVXObject.h"
#include "ZEOKVXDefinition.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOBody;
class ZEOCrvParam;
class ZEOCurveOnSurface;
class ZEOEdgeCurve;
class ZEOGeoFactory;
class ZEOGeoPolyCouplingCurve;
class ZEOGeoPolyCurve;
class ZEOGeoPolyCurveOnPlane;
class ZEOGeoPolySurface;
class ZEOIPolyCurve;
class ZEOIPolyMesh;
class ZEOMacroPoint;
class ZEOPoint;
class ZEOPointOnCurve;
class ZEOPolyBody;
class ZEOPolyMeshCurve;
class ZEOPolyMeshPointDef;
class ZEOPolyProxyMesh;
class ZEOPolySubMesh;
class ZEOPolySurfaceVertexLine;
class ZEOTopObject;

// Writes object fields: first the definitions of all objects that aren't in the section yet, then the "lies on" links
// that have become complete, and finally the objects themselves, as numbers of their definitions.
//
// A definition only refers to earlier ones. Therefore all missing definitions are described first, with gaps for the
// numbers to which they refer. Then they are sorted and numbered, and the gaps are filled.
class ZEOKVXObjectWriter {
 public:
  std::string Write(ZEOIKVXObject* const* objects, int count);

 private:
  struct Definition {
    const ZEOIKVXObject* object;    // null for a part
    const ZEOPolyRefCounted* part;  // null for an object
    ZEOKVXDefinition type;
    std::uint32_t number = 0;              // in the section, from 1; 0 until it is numbered
    std::size_t start = 0, end = 0;        // range of its content in `_Content`
    std::size_t firstGap = 0, endGap = 0;  // its range in `_Gaps`
  };
  struct Gap {
    std::size_t position;  // in `_Content`
    int definition;
  };
  struct Link {
    const ZEOCell* cell;
    const ZEOCell* support;
    const ZEOGeometry* geometry;
  };

  // Return the position of the definition, and create it if necessary.
  int Require(const ZEOIKVXObject& object);
  int Require(const ZEOIPolyMesh& mesh);
  int Require(const ZEOIPolyCurve& curve);
  int Require(const ZEOPolyBody& body);
  int Add(const ZEOIKVXObject* object, const ZEOPolyRefCounted* part, ZEOKVXDefinition type);

  void DescribeMissing();
  void Describe(const Definition& definition);

  // Write the content of each kind of definition.
  void PutFactory(const ZEOGeoFactory& factory);
  void PutMesh(const ZEOIPolyMesh& mesh);
  void PutProxyMesh(const ZEOPolyProxyMesh& mesh);
  void PutSubMesh(const ZEOPolySubMesh& mesh);
  void PutPolyLine(const ZEOIPolyCurve& line);
  void PutVertexLine(const ZEOPolySurfaceVertexLine& line);
  void PutMeshCurve(const ZEOPolyMeshCurve& curve);
  void PutPolyBody(const ZEOPolyBody& body);
  void PutPoint(const ZEOPoint& point);
  void PutPointOnCurve(const ZEOPointOnCurve& point);
  void PutPointOnSurface(const ZEOPoint& point);
  void PutMacroPoint(const ZEOMacroPoint& point);
  void PutExactGeometry(const ZEOIKVXObject& object);
  void PutEdgeCurve(const ZEOEdgeCurve& curve);
  void PutPolyCurve(const ZEOGeoPolyCurve& curve);
  void PutCurveOnPolySurface(const ZEOGeoPolyCurve& curve);
  void PutCurveOnPlane(const ZEOGeoPolyCurveOnPlane& curve);
  void PutCouplingCurve(const ZEOGeoPolyCouplingCurve& curve);
  void PutPolySurface(const ZEOGeoPolySurface& surface);
  void PutCurveOnExactSurface(const ZEOCurveOnSurface& curve);
  void PutTopology(const ZEOTopology& topology);
  void PutCell(const ZEOCell& cell);
  void PutDomain(const ZEODomain& domain);
  void PutBody(const ZEOBody& body);

  void PutDomainsOf(const ZEOTopObject& holder);
  void PutParam(const ZEOCrvParam& param);
  void PutMeshPoint(const ZEOPolyMeshPointDef& place);
  // Writes a gap for the number of a definition; 0 for null.
  template <class T>
  void Refer(const T* object) {
    if (object) _Gaps.push_back({_Content.size(), Require(*object)});
    _Out.Put<std::uint32_t>(0);
  }

  std::vector<Link> TakeCompleteLinks();
  std::vector<int> NumberMissing(std::size_t firstMissing);
  std::uint32_t NumberOf(const void* object) const;

  std::vector<Definition> _Definitions;  // in the order in which the objects were found
  ZEOMapOfPtrToInt _Positions;           // from object or part to its position there
  std::vector<Link> _OpenLinks;          // links with an end that isn't defined yet
  std::uint32_t _LastNumber = 0;
  // Keeps the parts alive: they are identified by their addresses, which must not be reused.
  std::vector<ZEORef<const ZEOPolyRefCounted>> _Parts;

  // Data of the definitions in the present field.
  std::string _Content;
  ZEOByteWriter _Out{_Content};
  std::vector<Gap> _Gaps;
  std::size_t _NbDescribed = 0;
};
