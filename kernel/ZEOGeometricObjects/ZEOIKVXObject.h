#pragma once

#include <vector>

#include "ZEOSysTS/ZEOExport.h"

class ZEOGeoFactory;

// The classes of objects: each directly before all classes derived from it, so that a class with its derived classes
// is a range. Name and type id of each stand in one table of the source.
enum class ZEOKVXKind : unsigned char {
  Factory,
  Geometry,
  Point,
  MacroPoint,
  GeoPolyPoint,
  PointOnCurve,
  GeoPolyPointOnCurve,
  PointOnSurface,
  GeoPolyPointOnSurface,
  Curve,
  Line,
  Circle,
  EdgeCurve,
  CurveOnSurface,
  GeoPolyCurve,
  GeoPolyCurveOnSurface,
  GeoPolyMeshCurve,
  GeoPolyCurveOnPlane,
  GeoPolyCouplingCurve,
  Surface,
  Plane,
  Cylinder,
  Sphere,
  Cone,
  Torus,
  GeoPolySurface,
  GeoPolyBody,
  Topology,
  TopObject,
  Body,
  Cell,
  Vertex,
  Edge,
  Face,
  Volume,
  Domain,
  VertexInVolume,
  VertexInFace,
  EdgeDomain,
  Loop,
  Wire,
  Shell,
  Lump,
};

// A class with all classes derived from it.
struct ZEOKVXKindRange {
  ZEOKVXKind first, last;
  constexpr bool Holds(ZEOKVXKind kind) const { return first <= kind && kind <= last; }
};

// Base of everything that lives in a factory. All classes below inherit singly and not virtually, so an object has the
// same address under each of its types.
//
// An object may use others (a face its surface). What is used cannot be removed. A removed object holds nothing any
// more, but keeps address, type and tag until its factory is closed.
class ZEO_KERNEL_API ZEOIKVXObject {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Factory, ZEOKVXKind::Lump};

  ZEOIKVXObject(const ZEOIKVXObject&) = delete;
  ZEOIKVXObject& operator=(const ZEOIKVXObject&) = delete;

  // Unique in the factory, from 1, never used again.
  unsigned int GetTag() const { return _tag; }
  const char* GetTypeName() const;
  // Yes for the object's class and its bases, by the TypeId of these classes.
  unsigned char IsATypeOf(unsigned int typeId) const;
  ZEOKVXKind GetKind() const { return _kind; }

  // The factory that holds it, a factory itself; never null.
  ZEOGeoFactory* GetContainer() const { return _container; }
  unsigned char IsRemoved() const { return _removed; }

  // They prolong the life of a factory only.
  unsigned int AddRef() const;
  unsigned int Release() const;

 protected:
  ZEOIKVXObject(ZEOGeoFactory& container, ZEOKVXKind kind) : _container(&container), _kind(kind) {}
  virtual ~ZEOIKVXObject() = default;

  // Gives up all that the object holds, and appends to the list what it used.
  virtual void Empty(std::vector<ZEOIKVXObject*>& used) = 0;

 private:
  friend class ZEOGeoFactory;
  friend class ZEOGeoFactoryProtected;
  template <class T>
  friend class ZEOKVXUse;

  ZEOGeoFactory* _container;
  unsigned int _tag = 0;
  unsigned int _nbUses = 0;
  ZEOKVXKind _kind;
  bool _removed = false;
};

// The object as a T, or null when it is none; null gives null.
template <class T>
T* ZEOKVXCast(ZEOIKVXObject* object) {
  return object && T::Kinds.Holds(object->GetKind()) ? static_cast<T*>(object) : nullptr;
}
template <class T>
const T* ZEOKVXCast(const ZEOIKVXObject* object) {
  return object && T::Kinds.Holds(object->GetKind()) ? static_cast<const T*>(object) : nullptr;
}

// A use of another object of the same factory, counted there; may be empty. Its end changes no count: objects end
// together with their factory, in any order.
template <class T>
class ZEOKVXUse {
 public:
  ZEOKVXUse() = default;
  explicit ZEOKVXUse(T* object) { Set(object); }
  ZEOKVXUse(const ZEOKVXUse&) = delete;
  ZEOKVXUse& operator=(const ZEOKVXUse&) = delete;

  T* Get() const { return _object; }
  T* operator->() const { return _object; }
  explicit operator bool() const { return _object != nullptr; }

  void Set(T* object) {
    if (object) ++Count(object);
    if (_object) --Count(_object);
    _object = object;
  }

  // Ends the use and appends the object to the list.
  void GiveUp(std::vector<ZEOIKVXObject*>& used) {
    if (!_object) return;
    used.push_back(_object);
    Set(nullptr);
  }

 private:
  static unsigned int& Count(ZEOIKVXObject* object) { return object->_nbUses; }

  T* _object = nullptr;
};
