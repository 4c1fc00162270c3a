#pragma once

#include <utility>
#include <vector>

#include "ZEOSysTS/ZEOExport.h"

class ZEOGeoFactory;

// The classes of objects. Each comes directly before all classes derived from it, so that a class and its derived
// classes form a range.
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

// Returns the number by which callers refer to a class, or 0 if it has none.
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

// A class and all classes derived from it.
struct ZEOKVXKindRange {
  ZEOKVXKind first, last;
  constexpr bool Holds(ZEOKVXKind kind) const { return first <= kind && kind <= last; }
};

// Base class of everything in a factory. All derived classes use single, non-virtual inheritance, so an object has the
// same address under each of its types.
//
// An object may use others, as a face uses its surface. An object in use can't be removed. A removed object no longer
// holds anything, but keeps its address, type and tag until its factory is closed or told to forget it.
class ZEO_KERNEL_API ZEOIKVXObject {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Factory, ZEOKVXKind::Lump};

  ZEOIKVXObject(const ZEOIKVXObject&) = delete;
  ZEOIKVXObject& operator=(const ZEOIKVXObject&) = delete;

  // Unique in the factory, from 1. A tag is only used again once its object is forgotten and INT_MAX has been reached.
  unsigned int GetTag() const { return _tag; }
  const char* GetTypeName() const;
  // Returns whether the object is of the class with this `TypeId`, or of one derived from it.
  unsigned char IsATypeOf(unsigned int typeId) const;
  ZEOKVXKind GetKind() const { return _kind; }

  // Returns the factory that holds the object; for a factory, itself. Never null.
  ZEOGeoFactory* GetContainer() const { return _container; }
  unsigned char IsRemoved() const { return _removed; }

  // Protects an object that nothing uses yet: from now on it isn't removed along with its last user, but only by a call
  // for itself. Operators do this with what their callers pass to them.
  void KeepForCaller() {
    if (_nbUses == 0) _isCallers = true;
  }

  // Only factories are counted; other objects ignore these calls.
  unsigned int AddRef() const;
  unsigned int Release() const;

 protected:
  ZEOIKVXObject(ZEOGeoFactory& container, ZEOKVXKind kind) : _container(&container), _kind(kind) {}
  virtual ~ZEOIKVXObject() = default;

  // Ends all uses of other objects, and appends those objects to the list.
  virtual void Empty(std::vector<ZEOIKVXObject*>& used) = 0;

 private:
  friend class ZEOGeoFactory;
  friend class ZEOGeoFactoryProtected;
  template <class T>
  friend class ZEOKVXUse;

  ZEOGeoFactory* _container;
  unsigned int _tag = 0;
  mutable unsigned int _nbUses = 0;  // for a factory: its references
  ZEOKVXKind _kind;
  bool _removed = false;
  bool _isCallers = false;
};

// Returns the object as a T, or null if it isn't one or is null.
template <class T>
T* ZEOKVXCast(ZEOIKVXObject* object) {
  return object && T::Kinds.Holds(object->GetKind()) ? static_cast<T*>(object) : nullptr;
}
template <class T>
const T* ZEOKVXCast(const ZEOIKVXObject* object) {
  return object && T::Kinds.Holds(object->GetKind()) ? static_cast<const T*>(object) : nullptr;
}

// A counted use of another object of the same factory; may be empty. To end it before the factory is deleted, call
// `Set` or `GiveUp`. The destructor doesn't change the count, as all objects of a factory are deleted together, in any
// order.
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
