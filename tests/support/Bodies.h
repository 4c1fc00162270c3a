#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "support/Triangles.h"

class ZEOBody;
class ZEOGeoFactory;
class ZEOPolyBody;

namespace support {

// Makes bodies of every kind from meshes, and meshes from bodies. What a mesh encloses becomes matter. Nested shells
// are matter and void in turn, whichever way their triangles face.

enum class Kind { Solid, Skin };

ZEORef<ZEOPolyBody> MakePolyBody(const Triangles& mesh, Kind kind = Kind::Solid);
// Makes one edge for each leg. A closed wire repeats its first point.
ZEORef<ZEOPolyBody> MakePolyWire(const std::vector<ZEOMathPoint>& points);

ZEOBody* MakeBody(ZEOGeoFactory& factory, const Triangles& mesh, Kind kind = Kind::Solid);
ZEOBody* MakeWire(ZEOGeoFactory& factory, const std::vector<ZEOMathPoint>& points);

// Return a mesh with one group for each face. Points are common where faces share an edge or vertex. Triangles of
// solids face out of the matter, those of shells face against the oriented normals.
Triangles GetTriangles(const ZEOPolyBody& body);
Triangles GetTriangles(const ZEOBody& body);

// Returns the total length of all edges.
double GetLength(const ZEOBody& body);
// Returns the area around which the wires run counter-clockwise, seen against the z direction. All edges have to be
// straight.
double GetEnclosedArea(const ZEOBody& wires);

// The factory of a test, which is closed at the end of its scope.
class Factory {
 public:
  // Without a model size, the model has 1e9 resolutions.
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
