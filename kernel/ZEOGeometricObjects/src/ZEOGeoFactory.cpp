/*
 * Creates geometric objects after checking their input, and owns them until the container ends. An
 * object takes its memory from `Allocate` and its tag from `Register`, which also enters it in the
 * tag pages. Deletion has stages: `Remove` only marks and empties an object, `ForgetRemoved` takes
 * it out of the pages, and its destructor runs when `Allocate` reuses the memory or
 * `DeleteObjects` clears everything. Operators count themselves in and out, and a closed container
 * lives on until the last of them has gone.
 */
#include "ZEOGeometricObjects/ZEOGeoFactory.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <cstdint>
#include <map>

#include "ZEOGeometricObjects/ZEOCurve.h"
#include "ZEOGeometricObjects/ZEOPoint.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolyhedralMathematics/ZEOPolyArena.h"

// Objects are stored one after the other and found by their tags in pages, since recorded tags come in any order and
// with wide gaps.
struct ZEOGeoFactory::Storage {
  static constexpr unsigned int PageSize = 64;
  using Page = std::array<ZEOIKVXObject*, PageSize>;

  // Lies in the memory of a deleted use, so the list needs no storage of its own. A use block must
  // therefore be large enough to hold a pointer.
  struct FreeUse {
    FreeUse* next;
  };

  ZEOPolyArena memory;
  FreeUse* freeUses = nullptr;
  std::map<unsigned int, Page> pages;    // by tag / PageSize
  unsigned int firstRemoved = UINT_MAX;  // no removed object in the pages has a lower tag
  // By kind: objects whose memory can be reused. Each is destroyed when a new object takes its memory.
  std::array<std::vector<ZEOIKVXObject*>, static_cast<std::size_t>(ZEOKVXKind::Lump) + 1> forgotten;

  std::vector<ZEOIKVXObject*>& ForgottenOf(ZEOKVXKind kind) { return forgotten[static_cast<std::size_t>(kind)]; }

  // Creates the page if it is missing, with all its slots null. The newest page is tried first, as
  // new tags usually fall there. With 64 tags to a page, tag 130 is in page 2 at position 2.
  ZEOIKVXObject*& Slot(unsigned int tag) {
    const unsigned int number = tag / PageSize;
    if (!pages.empty() && pages.rbegin()->first == number) return pages.rbegin()->second[tag % PageSize];
    return pages[number][tag % PageSize];
  }
  // Unlike `Slot`, this never creates a page, so looking up an unknown tag leaves the storage
  // unchanged.
  ZEOIKVXObject* Find(unsigned int tag) const {
    const auto page = pages.find(tag / PageSize);
    return page == pages.end() ? nullptr : page->second[tag % PageSize];
  }
  // Visits all objects by ascending tag, including removed ones.
  template <class F>
  void ForEach(F visit) const {
    for (const auto& [number, page] : pages) {
      for (ZEOIKVXObject* object : page) {
        if (object) visit(*object);
      }
    }
  }
};

ZEOGeoFactory::ZEOGeoFactory(const ZEOTolerance& tolerance)
    : ZEOIKVXObject(*this, ZEOKVXKind::Factory), _storage(std::make_unique<Storage>()), _tolerance(tolerance) {}

ZEOGeoFactory::~ZEOGeoFactory() { DeleteObjects(); }

// Memory is reused only within a kind, and then `size` isn't looked at: all objects of one kind
// must fit the same block. The former object is destroyed only here, so until then its memory
// still holds a valid, emptied object.
void* ZEOGeoFactory::Allocate(ZEOKVXKind kind, std::size_t size) {
  std::vector<ZEOIKVXObject*>& forgotten = _storage->ForgottenOf(kind);
  if (forgotten.empty()) return _storage->memory.Allocate(size);
  ZEOIKVXObject* const former = forgotten.back();
  forgotten.pop_back();
  former->~ZEOIKVXObject();
  return former;
}

void* ZEOGeoFactory::AllocateUse() {
  Storage::FreeUse*& first = _storage->freeUses;
  return first ? std::exchange(first, first->next) : _storage->memory.Allocate(UseSize);
}

// Overwrites the use with a list entry, so nothing may read the use afterwards. The use deleted
// last is the first to be handed out again.
void ZEOGeoFactory::DeleteUse(void* use) { _storage->freeUses = new (use) Storage::FreeUse{_storage->freeUses}; }

// Records store tags up to INT_MAX, which hosts can reach after hours of previews. After that, free tags are used
// again.
void ZEOGeoFactory::Register(ZEOIKVXObject& object) {
  // Tag 0 is never given, as counting goes on at 1 after INT_MAX. Tags of removed objects count as
  // taken until `ForgetRemoved` clears their slots.
  ZEOIKVXObject** slot;
  do {
    _lastTag = _lastTag < INT_MAX ? _lastTag + 1 : 1;
    slot = &_storage->Slot(_lastTag);
  } while (*slot);
  *slot = &object;
  object._tag = _lastTag;
  ++_nbObjects;
}

// Forgotten objects are no longer in the pages, so their destructors need a second loop. No object
// is in both places, hence none is destroyed twice. `_lastTag` is kept, so later objects don't
// start again at tag 1.
void ZEOGeoFactory::DeleteObjects() {
  _storage->ForEach([](ZEOIKVXObject& object) { object.~ZEOIKVXObject(); });
  for (const auto& forgotten : _storage->forgotten) {
    for (ZEOIKVXObject* object : forgotten) object->~ZEOIKVXObject();
  }
  _storage = std::make_unique<Storage>();
  _nbObjects = 0;
}

void ZEOGeoFactory::AddOperator() {
  AddRef();
  ++_nbOperators;
}

void ZEOGeoFactory::RemoveOperator() {
  --_nbOperators;
  // The reference from `AddOperator` is still held here. It keeps the factory alive while
  // `EndWhenClosed` gives up the container's own reference, so it must be released last.
  EndWhenClosed();
  Release();
}

void ZEOGeoFactory::EndWhenClosed() {
  if (!_isClosed || _nbOperators > 0) return;
  // Cleared first, so that the container's reference is released only once. The `Release` below
  // may delete this factory, so no member may be used after it.
  _isClosed = false;
  DeleteObjects();
  Release();
}

void ZEOGeoFactory::Empty(std::vector<ZEOIKVXObject*>&) {}

// Ends the caller's claim on an object even if it can't go yet. While others use it the result is
// S_FALSE, and it can then be removed along with its last user. With mode 0 only the object itself
// goes; otherwise the objects it used follow if nothing else needs them.
HRESULT ZEOGeoFactory::Remove(ZEOIKVXObject* object, int mode) {
  if (!object) return S_FALSE;
  if (object->_container != this) return E_FAIL;
  object->_isCallers = false;
  if (object->_removed || object->_nbUses > 0) return S_FALSE;

  std::vector<ZEOIKVXObject*> candidates{object};
  while (!candidates.empty()) {
    ZEOIKVXObject* next = candidates.back();
    candidates.pop_back();
    // An object can be listed more than once, or still have other users. A curve used by two
    // removed edges is passed over after the first edge and removed after the second. Objects that
    // the caller still claims stay even without users.
    if (next->_removed || next->_nbUses > 0 || next->_isCallers) continue;
    next->_removed = true;
    _storage->firstRemoved = std::min(_storage->firstRemoved, next->_tag);
    --_nbObjects;
    next->Empty(candidates);
    if (mode == 0) break;
  }
  return S_OK;
}

// Takes removed objects with tags above `lastKept` out of the pages and offers their memory for
// reuse. Nothing happens while an operator is active, as it could still refer to them.
HRESULT ZEOGeoFactory::ForgetRemoved(unsigned int lastKept) {
  if (_nbOperators > 0) return S_FALSE;
  auto& pages = _storage->pages;
  // Pages before this one hold nothing to forget. With a first removed tag of 200 and a last kept
  // tag of 130, the search ends at page 3, which starts at tag 192. If nothing was removed, the
  // bound is UINT_MAX and the loop doesn't run.
  const unsigned int firstPage = std::max(_storage->firstRemoved, lastKept) / Storage::PageSize;
  // Backwards, as memory is reused from the end of the lists: thus new objects are stored in the order of their
  // creation.
  for (auto page = pages.end(); page != pages.begin() && std::prev(page)->first >= firstPage;) {
    --page;
    bool isEmpty = true;
    for (auto slot = page->second.rbegin(); slot != page->second.rend(); ++slot) {
      if (*slot && (*slot)->_removed && (*slot)->_tag > lastKept) {
        _storage->ForgottenOf((*slot)->_kind).push_back(std::exchange(*slot, nullptr));
      }
      if (*slot) isEmpty = false;
    }
    // The newest page stays as a sign that there were objects, which `SetTag` checks.
    if (isEmpty && page->first != _lastTag / Storage::PageSize) page = pages.erase(page);
  }
  // All removed objects are gone from the pages if the kept range ends before the first of them.
  // Otherwise some may remain at or below `lastKept`, and the old bound still holds.
  if (lastKept < _storage->firstRemoved) _storage->firstRemoved = UINT_MAX;
  return S_OK;
}

// Removed objects stay in their slots until they are forgotten, so they must be filtered out here.
ZEOIKVXObject* ZEOGeoFactory::GetObjectFromTag(unsigned int tag) const {
  ZEOIKVXObject* object = _storage->Find(tag);
  return object && !object->_removed ? object : nullptr;
}

void ZEOGeoFactory::GetObjects(ZEOListPtrZEOIKVXObject& objects) const {
  objects.RemoveAll();
  _storage->ForEach([&objects](ZEOIKVXObject& object) {
    if (!object._removed) objects.Append(&object);
  });
}

// Given the factory itself, sets the tag after which numbering goes on: 100 makes the next object
// 101. This works only while there are no pages. Given an object, moves it to a tag that must be
// free.
HRESULT ZEOGeoFactoryProtected::SetTag(ZEOIKVXObject* object, unsigned int tag) {
  if (!object || tag > INT_MAX) return E_FAIL;
  if (object == this) {
    if (!_storage->pages.empty()) return E_FAIL;
    _lastTag = tag;
    return S_OK;
  }
  if (object->_container != this || tag == 0) return E_FAIL;
  if (object->_tag == tag) return S_OK;
  // Also finds removed objects, whose tags remain taken until they are forgotten.
  if (_storage->Find(tag)) return E_FAIL;

  _storage->Slot(object->_tag) = nullptr;
  // Gives the newest number back. If the object with the last tag 8 is moved to 5, the next new
  // object gets 8 again; if it is moved to 20, the next one gets 21.
  if (object->_tag == _lastTag) --_lastTag;
  object->_tag = tag;
  _storage->Slot(tag) = object;
  _lastTag = std::max(_lastTag, tag);
  return S_OK;
}

namespace {

// NaN fails the comparison and infinity fails the second test, so a radius that passes is a usable
// number.
bool IsPositive(double value) { return value > 0 && std::isfinite(value); }

bool IsRange(double low, double high) { return low < high && std::isfinite(low) && std::isfinite(high); }

// Returns the exact curve or surface that a parameter names, or null if it was removed or is of another class.
template <class T>
T* Named(const ZEOGeometry* geometry) {
  T* named = ZEOKVXCast<T>(const_cast<ZEOGeometry*>(geometry));
  return named && !named->IsRemoved() ? named : nullptr;
}

}  // namespace

ZEOPoint* ZEOGeoFactory::CreateCartesianPoint(const ZEOMathPoint& position) {
  for (int axis = 0; axis < 3; ++axis) {
    // Written as a negated `<=` so that a NaN coordinate is refused too; `>` would let it through.
    if (!(std::abs(position.GetCoord(axis)) <= _tolerance.ModelSize())) return nullptr;
  }
  return New<ZEOPoint>(position);
}

ZEOLine* ZEOGeoFactory::CreateLine(const ZEOMathPoint& start, const ZEOMathPoint& end) {
  ZEOMathLine line;
  // The temporary line only tests whether the two points define a line. Points for which `Set`
  // doesn't return S_OK give null instead of a line without a direction.
  return line.Set(start, end) == S_OK ? New<ZEOLine>(start, end) : nullptr;
}

ZEOLine* ZEOGeoFactory::CreateLine(const ZEOMathPoint& origin, const ZEOMathDirection& direction) {
  return New<ZEOLine>(origin, direction);
}

ZEOCircle* ZEOGeoFactory::CreateCircle(const ZEOMathPlane& plane, double radius) {
  return IsPositive(radius) ? New<ZEOCircle>(plane, radius) : nullptr;
}

ZEOPlane* ZEOGeoFactory::CreatePlane(const ZEOMathPlane& plane) {
  return New<ZEOPlane>(plane, _tolerance.ModelInfinite());
}

ZEOCylinder* ZEOGeoFactory::CreateCylinder(const ZEOMathAxis& axis, double radius, double startHeight, double endHeight,
                                           double startAngle, double endAngle) {
  if (!IsPositive(radius) || !IsRange(startHeight, endHeight) || !IsRange(startAngle, endAngle)) return nullptr;
  // The limits take the angles first, whereas the parameters of this method start with the
  // heights.
  return New<ZEOCylinder>(axis, radius, ZEOSurLimits{startAngle, endAngle, startHeight, endHeight});
}

ZEOSphere* ZEOGeoFactory::CreateSphere(const ZEOMathAxis& axis, double radius) {
  return IsPositive(radius) ? New<ZEOSphere>(axis, radius) : nullptr;
}

ZEOCone* ZEOGeoFactory::CreateCone(const ZEOMathAxis& axis, double radius, double angle, double startAngle,
                                   double endAngle, double startLength, double endLength) {
  // A radius of zero is allowed here, unlike for the other surfaces. The angle must lie strictly
  // between its bounds, as at either of them the surface would no longer be a cone.
  const bool isCone = radius >= 0 && std::isfinite(radius) && angle > 0 && angle < ZEOPIBY2;
  if (!isCone || !IsRange(startAngle, endAngle) || !IsRange(startLength, endLength)) return nullptr;
  return New<ZEOCone>(axis, radius, angle, ZEOSurLimits{startAngle, endAngle, startLength, endLength});
}

ZEOTorus* ZEOGeoFactory::CreateTorus(const ZEOMathAxis& axis, double mainRadius, double startAngle, double endAngle,
                                     double secondRadius, double startSecondAngle, double endSecondAngle) {
  if (!IsPositive(mainRadius) || !IsPositive(secondRadius)) return nullptr;
  if (!IsRange(startAngle, endAngle) || !IsRange(startSecondAngle, endSecondAngle)) return nullptr;
  return New<ZEOTorus>(axis, mainRadius, secondRadius,
                       ZEOSurLimits{startAngle, endAngle, startSecondAngle, endSecondAngle});
}

ZEOPointOnSurface* ZEOGeoFactory::CreatePointOnSurface(const ZEOSurParam& param) {
  ZEOSurface* surface = Named<ZEOSurface>(param.GetSurface());
  ZEOMathPoint position;
  // The position is evaluated before anything is created, so a parameter that can't be evaluated
  // leaves no object behind.
  if (!surface || surface->EvalPoint(param, position) < 0) return nullptr;
  return New<ZEOPointOnSurface>(position, *surface, param);
}

ZEOPointOnCurve* ZEOGeoFactory::CreatePointOnCurve(const ZEOCrvParam& param) {
  ZEOCurve* curve = Named<ZEOCurve>(param.GetCurve());
  ZEOMathPoint position;
  if (!curve || curve->EvalPoint(param, position) < 0) return nullptr;
  return New<ZEOPointOnCurve>(position, *curve, param);
}

ZEOEdgeCurve* ZEOGeoFactory::CreateEdgeCurve(ZEOCurve& curve, const ZEOCrvLimits& limits, short orientation) {
  const double start = limits.GetStart().GetParam();
  const double end = limits.GetEnd().GetParam();
  // Equal or reversed limits give null. An edge against the direction of its curve is expressed by
  // `orientation`, not by swapping the limits.
  return start < end ? New<ZEOEdgeCurve>(curve, start, end, orientation) : nullptr;
}

ZEOMacroPoint* ZEOGeoFactory::CreateMacroPoint() { return New<ZEOMacroPoint>(); }

ZEOCurveOnSurface* ZEOCreateCurveOnSurface(ZEOGeoFactory& factory, ZEOCurve& curve, ZEOSurface& surface,
                                           const ZEOSurLimits& limits) {
  return factory.New<ZEOCurveOnSurface>(curve, surface, limits);
}

ZEOGeoFactory* ZEOCreateKVXContainer(double scale) {
  const ZEOTolerance tolerance(scale);
  // A scale that the tolerance reports as an error is replaced by the default tolerance, so the
  // caller gets a container in any case. The reference added below belongs to the container and is
  // released when it ends.
  ZEOGeoFactory* factory = new ZEOGeoPolyFactory(tolerance.GetErrorCount() == 0 ? tolerance : ZEOTolerance());
  factory->AddRef();
  return factory;
}

// With operators still active this only marks the container, and the last `RemoveOperator` deletes
// the objects. The caller must not use the factory afterwards.
void ZEOCloseKVXContainer(ZEOGeoFactory* factory) {
  if (!factory) return;
  factory->_isClosed = true;
  factory->EndWhenClosed();
}
