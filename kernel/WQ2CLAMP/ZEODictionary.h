#pragma once

#include <initializer_list>

#include "WQ2CLAMP/ZEOKVXUnknown.h"

// Describes a class of the object dictionary. `component` is the class that it extends, or "ZEONull" for an independent
// class.
class ZEO_KERNEL_API ZEOOMMetaClass {
 public:
  ZEOOMMetaClass(const char* className, const ZEOOMMetaClass* parent, const char* component)
      : _name(className), _parent(parent), _component(component) {}

  const char* GetName() const { return _name; }
  const ZEOOMMetaClass* GetParent() const { return _parent; }
  const char* GetComponent() const { return _component; }

 private:
  const char* _name;
  const ZEOOMMetaClass* _parent;
  const char* _component;
};

// Base of everything that the object dictionary creates.
class ZEO_KERNEL_API ZEOBaseUnknown : public ZEOKVXUnknown {
 public:
  // Returns the object itself if its class or a parent has that name, otherwise the implementation that is registered
  // for one of them. The caller owns a reference to it. Returns null if there is none.
  virtual ZEOBaseUnknown* QueryInterface(const char* interfaceName);

  static const ZEOOMMetaClass& StaticMetaObject();
  virtual const ZEOOMMetaClass& GetMetaObject() const;

 protected:
  ~ZEOBaseUnknown() override;
};

// Creates the implementation of an interface: an object that forwards to `object`, or a new one if that is null.
using ToCreateBOA = ZEOBaseUnknown* (*)(ZEOBaseUnknown* object);

// Creates objects by name. Libraries register their classes here while they are loaded, so callers need only the names.
class ZEO_KERNEL_API ZEOFillDictionary {
 public:
  static void RegisterFunctionCreation(const char* className, ZEOBaseUnknown* (*create)());
  // Registers the implementation for the component that the class extends, or for the class itself. A second one
  // replaces the first.
  static void Register(const ZEOOMMetaClass& implementation, const char* interfaceName, ToCreateBOA create);

  // Creates an object with one reference. Returns null if the name is unknown or the creation fails.
  static ZEOBaseUnknown* CreateObject(const char* className);
  static ZEOBaseUnknown* CreateInterface(const char* component, const char* interfaceName);
};

// Runs the registrations of a library, in order. Each library has one such global object.
class ZEO_KERNEL_API ZEOOMModule {
 public:
  ZEOOMModule(std::initializer_list<ZEOOMModule* (*)(ZEOOMModule&)> registrations);
};

// Called by each library when it is loaded. Always returns 0.
ZEO_KERNEL_API int ZEOKVXDeclareLibraryLoading(int library);

// Returns a function that the library, or otherwise the running program, exports under its plain name. Returns null if
// there is none.
ZEO_KERNEL_API void* ZEOFindFunction(const char* library, const char* function);
