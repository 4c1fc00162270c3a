#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "support/Triangles.h"

class ZEOBody;
class ZEOGeoFactory;
class ZEOPolyBody;

namespace support {

// Bodies of every kind from meshes, and meshes from bodies. What a mesh encloses becomes matter: shells that lie in
// each other are matter and void in turn, whichever way their triangles face.

enum class Kind { Solid, Skin };

ZEORef<ZEOPolyBody> MakePolyBody(const Triangles& mesh, Kind kind = Kind::Solid);
// One edge a leg; a closed wire repeats its first point.
ZEORef<ZEOPolyBody> MakePolyWire(const std::vector<ZEOMathPoint>& points);

ZEOBody* MakeBody(ZEOGeoFactory& factory, const Triangles& mesh, Kind kind = Kind::Solid);
ZEOBody* MakeWire(ZEOGeoFactory& factory, const std::vector<ZEOMathPoint>& points);

// One group a face. Points are common where faces share an edge or vertex. Triangles of solids point out of the matter,
// those of shells against the oriented normals.
Triangles GetTriangles(const ZEOPolyBody& body);
Triangles GetTriangles(const ZEOBody& body);

// Of all its edges.
double GetLength(const ZEOBody& body);
// The area around which its wires run counter-clockwise, seen against z, of wires with straight edges.
double GetEnclosedArea(const ZEOBody& wires);

// The factory of a test, closed at its end.
class Factory {
 public:
  // Without a model size, the model is 1e9 resolutions large.
  explicit Factory(double resolution = 0.001, double modelSize = 0.0);
  ~Factory();
  Factory(const Factory&) = delete;
  Factory& operator=(const Factory&) = delete;
  operator ZEOGeoFactory&() const { return *_factory; }
  ZEOGeoFactory* operator->() const { return _factory; }
  ZEOGeoFactory* Get() const { return _factory; }

 private:
  ZEOGeoFactory* _factory;
};

}  // namespace support
