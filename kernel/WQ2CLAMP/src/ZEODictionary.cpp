/*
 * Keeps two tables of creation functions that the whole process shares, one by class name and one
 * by component and interface name, and creates objects from them. Registrations fill the tables,
 * normally while libraries load. CreateObject, CreateInterface and QueryInterface look a function
 * up under the mutex, but call it only after the lock is released. A name has to be registered
 * before it is requested, otherwise the result is null.
 */
#include "WQ2CLAMP/ZEODictionary.h"

#include <cstring>
#include <map>
#include <mutex>
#include <string>

namespace {

struct Dictionary {
  // Guards both maps, for registration as well as lookup.
  std::mutex mutex;
  std::map<std::string, ZEOBaseUnknown* (*)()> objects;
  // The keys are copies of the names, so the caller's strings needn't outlive the registration.
  std::map<std::pair<std::string, std::string>, ToCreateBOA> implementations;  // by component or class, and interface
};

Dictionary& GetDictionary() {
  // Built at the first call, so a global object of any library can register its classes, whatever
  // the order of initialization.
  static Dictionary dictionary;
  return dictionary;
}

// Returns the function that creates an implementation, or null. Callers run it after the lock is released, since it may
// create further objects.
ToCreateBOA FindImplementation(const char* component, const char* interfaceName) {
  Dictionary& dictionary = GetDictionary();
  const std::lock_guard lock(dictionary.mutex);
  const auto found = dictionary.implementations.find({component, interfaceName});
  return found == dictionary.implementations.end() ? nullptr : found->second;
}

// Returns the name for which the implementations of a class are registered.
const char* GetHeading(const ZEOOMMetaClass& metaClass) {
  // With component "ZEONull", class "A" gives "A". An extension whose component is "A" gives "A"
  // too, so QueryInterface on an "A" finds what the extension has registered.
  const bool standsAlone = std::strcmp(metaClass.GetComponent(), "ZEONull") == 0;
  return standsAlone ? metaClass.GetName() : metaClass.GetComponent();
}

}  // namespace

ZEOBaseUnknown::~ZEOBaseUnknown() = default;

const ZEOOMMetaClass& ZEOBaseUnknown::StaticMetaObject() {
  static const ZEOOMMetaClass metaObject("ZEOBaseUnknown", nullptr, "ZEONull");
  return metaObject;
}

const ZEOOMMetaClass& ZEOBaseUnknown::GetMetaObject() const { return StaticMetaObject(); }

ZEOBaseUnknown* ZEOBaseUnknown::QueryInterface(const char* interfaceName) {
  // Goes from the object's own class up to its parents, so the implementation for the nearest
  // class wins.
  for (const ZEOOMMetaClass* metaClass = &GetMetaObject(); metaClass; metaClass = metaClass->GetParent()) {
    if (std::strcmp(metaClass->GetName(), interfaceName) == 0) {
      // The caller releases the result in the same way, whether it is this object or another one.
      AddRef();
      return this;
    }
    // The first function found decides: if it returns null, the parents are not tried.
    if (const ToCreateBOA create = FindImplementation(GetHeading(*metaClass), interfaceName)) return create(this);
  }
  return nullptr;
}

void ZEOFillDictionary::RegisterFunctionCreation(const char* className, ZEOBaseUnknown* (*create)()) {
  Dictionary& dictionary = GetDictionary();
  const std::lock_guard lock(dictionary.mutex);
  dictionary.objects[className] = create;
}

void ZEOFillDictionary::Register(const ZEOOMMetaClass& implementation, const char* interfaceName, ToCreateBOA create) {
  Dictionary& dictionary = GetDictionary();
  const std::lock_guard lock(dictionary.mutex);
  dictionary.implementations[{GetHeading(implementation), interfaceName}] = create;
}

ZEOBaseUnknown* ZEOFillDictionary::CreateObject(const char* className) {
  // Copied out of the map, because the creation may call the dictionary again, and the mutex can't
  // be locked twice by one thread.
  ZEOBaseUnknown* (*create)() = nullptr;
  {
    Dictionary& dictionary = GetDictionary();
    const std::lock_guard lock(dictionary.mutex);
    const auto found = dictionary.objects.find(className);
    if (found != dictionary.objects.end()) create = found->second;
  }
  return create ? create() : nullptr;
}

ZEOBaseUnknown* ZEOFillDictionary::CreateInterface(const char* component, const char* interfaceName) {
  const ToCreateBOA create = FindImplementation(component, interfaceName);
  return create ? create(nullptr) : nullptr;
}

ZEOOMModule::ZEOOMModule(std::initializer_list<ZEOOMModule* (*)(ZEOOMModule&)> registrations) {
  for (const auto registration : registrations) registration(*this);
}

int ZEOKVXDeclareLibraryLoading(int) { return 0; }
