/*
 * Creates objects and interfaces from nothing but their names, and looks up functions by library
 * and symbol name. The classes and the interface are entered into the dictionary by the two
 * callbacks in the static Module; the tests register nothing themselves and rely on that having
 * happened. The metaobjects name a parent class, and the lookup of interfaces follows that chain.
 */
#include "WQ2CLAMP/ZEODictionary.h"

#include <gtest/gtest.h>

namespace {

class Engine : public ZEOBaseUnknown {
 public:
  static const ZEOOMMetaClass& StaticMetaObject() {
    static const ZEOOMMetaClass metaObject("Engine", &ZEOBaseUnknown::StaticMetaObject(), "ZEONull");
    return metaObject;
  }
  const ZEOOMMetaClass& GetMetaObject() const override { return StaticMetaObject(); }
};

class Diesel : public Engine {
 public:
  const ZEOOMMetaClass& GetMetaObject() const override {
    static const ZEOOMMetaClass metaObject("Diesel", &Engine::StaticMetaObject(), "ZEONull");
    return metaObject;
  }
};

// An interface that starts an engine. `started` is null if it was created without one.
class Starter : public ZEOBaseUnknown {
 public:
  // Share adds a reference, so the starter keeps the engine alive while its creator still holds
  // its own reference.
  explicit Starter(ZEOBaseUnknown* engine) : started(ZEORef<ZEOBaseUnknown>::Share(engine)) {}
  ZEORef<ZEOBaseUnknown> started;
};

ZEOBaseUnknown* CreateStarter(ZEOBaseUnknown* engine) { return new Starter(engine); }

ZEOOMModule* RegisterEngine(ZEOOMModule& module) {
  ZEOFillDictionary::RegisterFunctionCreation("Diesel", []() -> ZEOBaseUnknown* { return new Diesel; });
  return &module;
}
ZEOOMModule* RegisterStarters(ZEOOMModule& module) {
  // The third name is the class that is extended. An interface registered for Crank is therefore
  // found under Garage and not under Crank itself.
  static const ZEOOMMetaClass extension("Crank", nullptr, "Garage");
  ZEOFillDictionary::Register(Engine::StaticMetaObject(), "Starter", CreateStarter);
  ZEOFillDictionary::Register(extension, "Starter", CreateStarter);
  return &module;
}

const ZEOOMModule Module{RegisterEngine, RegisterStarters};

}  // namespace

TEST(ZEODictionary, ObjectsAndInterfacesByName) {
  ZEORef<ZEOBaseUnknown> diesel(ZEOFillDictionary::CreateObject("Diesel"));
  ASSERT_TRUE(diesel);
  EXPECT_STREQ(diesel->GetMetaObject().GetName(), "Diesel");

  ZEORef<ZEOBaseUnknown> itself(diesel->QueryInterface("Engine"));
  EXPECT_EQ(itself.Get(), diesel.Get());

  // An interface that is registered for a class also serves the classes derived from it.
  ZEORef<ZEOBaseUnknown> starter(diesel->QueryInterface("Starter"));
  ASSERT_TRUE(starter);
  EXPECT_EQ(static_cast<Starter*>(starter.Get())->started.Get(), diesel.Get());

  // There is no object to pass here, so CreateStarter runs with null and `started` stays empty.
  ZEORef<ZEOBaseUnknown> loose(ZEOFillDictionary::CreateInterface("Garage", "Starter"));
  ASSERT_TRUE(loose);
  EXPECT_FALSE(static_cast<Starter*>(loose.Get())->started);

  EXPECT_EQ(ZEOFillDictionary::CreateObject("Steam"), nullptr);
  EXPECT_EQ(ZEOFillDictionary::CreateInterface("Crank", "Starter"), nullptr);
  EXPECT_EQ(diesel->QueryInterface("Wings"), nullptr);
}

TEST(ZEOFindFunction, LibraryThenProgram) {
  // The mangled name, because the kernel exports no function under a plain name.
  const char* name = "_Z27ZEOKVXDeclareLibraryLoadingi";
  // With a library that can't be found, the search still reaches the program itself. An unknown
  // function gives null either way.
  for (const char* library : {"ZEOKernel", "NoSuchLibrary"}) {
    EXPECT_EQ(ZEOFindFunction(library, name), reinterpret_cast<void*>(&ZEOKVXDeclareLibraryLoading)) << library;
    EXPECT_EQ(ZEOFindFunction(library, "ZEONoSuchFunction"), nullptr) << library;
  }
}
