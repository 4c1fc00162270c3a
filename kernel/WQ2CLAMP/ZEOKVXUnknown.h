#pragma once

#include <utility>

#include "ZEOSysTS/ZEOExport.h"

// Base of everything counted. An object starts with one reference, which belongs to whoever made it.
class ZEO_KERNEL_API ZEOKVXUnknown {
 public:
  ZEOKVXUnknown(const ZEOKVXUnknown&) = delete;
  ZEOKVXUnknown& operator=(const ZEOKVXUnknown&) = delete;

  // Both answer the new count; at 0 the object deletes itself. Safe from several threads.
  unsigned int AddRef() const;
  unsigned int Release() const;

 protected:
  ZEOKVXUnknown() = default;
  virtual ~ZEOKVXUnknown();

 private:
  mutable unsigned int _count = 1;
};

// Holds one reference on an object with AddRef and Release, so that every way out of a function releases it.
template <class T>
class ZEORef {
 public:
  // Takes over the caller's reference, as creators hand it out.
  explicit ZEORef(T* object = nullptr) : _object(object) {}
  // Adds a reference of its own.
  static ZEORef Share(T* object) {
    if (object) object->AddRef();
    return ZEORef(object);
  }

  ZEORef(const ZEORef& other) : ZEORef(Share(other._object)) {}
  ZEORef(ZEORef&& other) noexcept : _object(other.Detach()) {}
  ZEORef& operator=(ZEORef other) noexcept {
    std::swap(_object, other._object);
    return *this;
  }
  ~ZEORef() { Reset(); }

  T* Get() const { return _object; }
  T* operator->() const { return _object; }
  T& operator*() const { return *_object; }
  explicit operator bool() const { return _object != nullptr; }

  // Gives the reference away.
  T* Detach() { return std::exchange(_object, nullptr); }
  // Releases, then takes over.
  void Reset(T* object = nullptr) {
    if (T* former = std::exchange(_object, object)) former->Release();
  }
  // Releases, then receives an out argument.
  T*& Out() {
    Reset();
    return _object;
  }

 private:
  T* _object;
};
