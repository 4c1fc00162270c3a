#pragma once

#include <utility>

#include "ZEOSysTS/ZEOExport.h"

// Base of all reference-counted objects. An object starts with one reference, which its creator owns.
class ZEO_KERNEL_API ZEOKVXUnknown {
 public:
  ZEOKVXUnknown(const ZEOKVXUnknown&) = delete;
  ZEOKVXUnknown& operator=(const ZEOKVXUnknown&) = delete;

  // Both return the new count. At 0, the object deletes itself. Can be called from several threads.
  unsigned int AddRef() const;
  unsigned int Release() const;

 protected:
  ZEOKVXUnknown() = default;
  virtual ~ZEOKVXUnknown();

 private:
  mutable unsigned int _count = 1;
};

// Owns one reference to an object with AddRef and Release, so that it is released whichever way a function is left.
template <class T>
class ZEORef {
 public:
  // Takes over the caller's reference, for instance to a new object.
  explicit ZEORef(T* object = nullptr) : _object(object) {}
  // Adds another reference.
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

  // Passes the reference to the caller.
  T* Detach() { return std::exchange(_object, nullptr); }
  // Releases the former object, and takes over the reference to the new one.
  void Reset(T* object = nullptr) {
    if (T* former = std::exchange(_object, object)) former->Release();
  }
  // Releases the object. The pointer can then be passed as an output argument.
  T*& Out() {
    Reset();
    return _object;
  }

 private:
  T* _object;
};
