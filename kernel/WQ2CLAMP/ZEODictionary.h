#pragma once

#include <initializer_list>

#include "WQ2CLAMP/ZEOKVXUnknown.h"

// Describes a class of the object dictionary. The component is "ZEONull" for a class that stands alone, else the one
// that it extends.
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

// Base of everything that the object dictionary makes.
class ZEO_KERNEL_API ZEOBaseUnknown : public ZEOKVXUnknown {
 public:
  // The object itself when its class or one of its parents has that name, else the implementation that is registered
  // for one of them; with a reference for the caller. Null when there is none.
  virtual ZEOBaseUnknown* QueryInterface(const char* interfaceName);

  static const ZEOOMMetaClass& StaticMetaObject();
  virtual const ZEOOMMetaClass& GetMetaObject() const;

 protected:
  ~ZEOBaseUnknown() override;
};

// Makes the implementation of an interface: a forwarding object on the given object, or a new object for null.
using ToCreateBOA = ZEOBaseUnknown* (*)(ZEOBaseUnknown* object);

// Names to objects. Libraries register here while they load; whoever needs an object knows only its name.
class ZEO_KERNEL_API ZEOFillDictionary {
 public:
  static void RegisterFunctionCreation(const char* className, ZEOBaseUnknown* (*create)());
  // Filed under the component that the class extends, or under the class name. A second one replaces the first.
  static void Register(const ZEOOMMetaClass& implementation, const char* interfaceName, ToCreateBOA create);

  // A new object with one reference. Null when the name is unknown or the creation fails.
  static ZEOBaseUnknown* CreateObject(const char* className);
  static ZEOBaseUnknown* CreateInterface(const char* component, const char* interfaceName);
};

// One global per library: runs the library's registrations, in order.
class ZEO_KERNEL_API ZEOOMModule {
 public:
  ZEOOMModule(std::initializer_list<ZEOOMModule* (*)(ZEOOMModule&)> registrations);
};

// A library tells that it is loaded. Always 0.
ZEO_KERNEL_API int ZEOKVXDeclareLibraryLoading(int library);

// A function that the library, else the running program, exports under its plain name; null when there is none.
ZEO_KERNEL_API void* ZEOFindFunction(const char* library, const char* function);
