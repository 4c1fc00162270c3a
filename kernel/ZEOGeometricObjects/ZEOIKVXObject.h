#pragma once

#include <utility>
#include <vector>

#include "ZEOSysTS/ZEOExport.h"

class ZEOGeoFactory;

// The classes of objects: each directly before all classes derived from it, so that a class with its derived classes
// is a range.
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

// The number by which callers ask for a class; 0 when it has none.
constexpr unsigned int ZEOKVXTypeId(ZEOKVXKind kind) {
  switch (kind) {
    case ZEOKVXKind::GeoPolyCurve:
      return 0x9100003;
    case ZEOKVXKind::GeoPolyCurveOnSurface:
      return 0x9120004;
    case ZEOKVXKind::GeoPolyMeshCurve:
      return 0x9020004;
    case ZEOKVXKind::GeoPolyCurveOnPlane:
      return 0x9140004;
    case ZEOKVXKind::Surface:
      return 0x6000002;
    case ZEOKVXKind::Plane:
      return 0x6090004;
    case ZEOKVXKind::Cylinder:
      return 0x6051005;
    case ZEOKVXKind::Sphere:
      return 0x6052005;
    case ZEOKVXKind::Cone:
      return 0x6053005;
    case ZEOKVXKind::Torus:
      return 0x6054005;
    case ZEOKVXKind::GeoPolySurface:
      return 0x9200003;
    case ZEOKVXKind::Body:
      return 0x8000004;
    case ZEOKVXKind::Cell:
      return 0x8010004;
    case ZEOKVXKind::Edge:
      return 0x8011005;
    case ZEOKVXKind::Domain:
      return 0x8100003;
    case ZEOKVXKind::VertexInFace:
      return 0x8102005;
    case ZEOKVXKind::Loop:
      return 0x8112005;
    case ZEOKVXKind::Wire:
      return 0x8113005;
    default:
      return 0;
  }
}

// A class with all classes derived from it.
struct ZEOKVXKindRange {
  ZEOKVXKind first, last;
  constexpr bool Holds(ZEOKVXKind kind) const { return first <= kind && kind <= last; }
};

// Base of everything that lives in a factory. All classes below inherit singly and not virtually, so an object has the
// same address under each of its types.
//
// An object may use others (a face its surface). What is used cannot be removed. A removed object holds nothing any
// more, but keeps address, type and tag until its factory is closed, or told to forget it.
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

  // An object that nothing uses yet is its maker's own. From now on it doesn't go along with what will have used it,
  // but only when it is removed itself. Operators do this for what their callers give them.
  void KeepForCaller() {
    if (_nbUses == 0) _isCallers = true;
  }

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
  mutable unsigned int _nbUses = 0;  // Of a factory: its references.
  ZEOKVXKind _kind;
  bool _removed = false;
  bool _isCallers = false;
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

// A use of another object of the same factory, counted there; may be empty. Whoever ends it before the factory does
// says so: the destructor changes no count, as all objects of a factory end together, in any order.
template <class T>
class ZEOKVXUse {
 public:
  ZEOKVXUse() = default;
  explicit ZEOKVXUse(T* object) { Set(object); }
  ZEOKVXUse(ZEOKVXUse&& other) noexcept : _object(std::exchange(other._object, nullptr)) {}
  ZEOKVXUse& operator=(ZEOKVXUse&& other) noexcept {
    std::swap(_object, other._object);
    return *this;
  }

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
  static unsigned int& Count(const ZEOIKVXObject* object) { return object->_nbUses; }

  T* _object = nullptr;
};
