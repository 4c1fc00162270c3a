/*
 * Passes the virtual calls of an interface on to an operator behind it, so that callers need to
 * know only the interface. `Wrap` takes a newly created operator, puts a first adapter around it
 * and hands that out, while a linked adapter starts from an existing adapter instead. The
 * adapter's own state sits in `_Data`: `GetOperator` finds the operator there for the forwarded
 * calls, and the destructor learns from it what to delete. The static `_MetaClass` holds the
 * functions that make both sorts of adapters. The second template adds the calls about bodies,
 * journals and warnings to the first.
 */
#pragma once

#include <cassert>
#include <new>

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "ZEOGeometricObjects/ZEOKVXItf.h"
#include "ZEOQDOperatorsInterfaces/ZEOIPQDTopOperator.h"
#include "ZEOTopologicalObjects/ZEOExtTopOperator.h"

// An operator behind one of its published interfaces. The class is called like the interface, with "Impl" at the end:
//
//   class ZEOIPQDHighFacesImpl : public ZEOQDPolyTopAdapter<ZEOIPQDHighFacesImpl, ZEOIPQDHighFaces, ZEOHighFaces> {
//    public:
//     using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
//     static constexpr const char* Name = "ZEOIPQDHighFaces";
//
//     void SetHeight(double height) override { GetOperator().SetHeight(height); }
//   };
//
// The interface counts the references to its adapter. The last adapter deletes the operator, if the adapters own it.
template <class Impl, class Interface, class Operator>
class ZEOQDPolyAdapter : public Interface {
 public:
  // `*this` is handed over while the derived `Impl` isn't constructed yet, so a virtual call made
  // on it at this point wouldn't reach the overrides of `Impl`.
  ZEOQDPolyAdapter(ZEOKVXVirtual& wrapped, ZEOKVXItfDestrBehavior behaviour) : _Data(wrapped, behaviour, *this) {}
  explicit ZEOQDPolyAdapter(ZEOKVXVirtualItf& other) : _Data(other, *this) {}

  // Used by `Wrap` and, as a function pointer, by `_MetaClass`, so its signature must fit both.
  // The wrapped object must be an `Operator`, because `GetOperator` casts it without a check.
  // Returns null if memory runs out.
  static ZEOKVXVirtualItf* MakeRootItf(ZEOKVXVirtual& wrapped, ZEOKVXItfDestrBehavior behaviour) {
    return new (std::nothrow) Impl(wrapped, behaviour);
  }
  static ZEOKVXVirtualItf* MakeLinkedItf(ZEOKVXVirtualItf& other) { return new (std::nothrow) Impl(other); }
  // Returns the adapter for the caller of a factory function. It owns the operator.
  static Interface* Wrap(Operator* created) {
    // A failed creation passes through as null, so factory functions can nest the two calls
    // without a test of their own.
    if (!created) return nullptr;
    ZEOKVXVirtualItf* adapter = MakeRootItf(*created, 1);
    // Without an adapter nobody would own the operator, so it is deleted here. The caller then
    // gets null, just as if the creation had failed.
    if (!adapter) delete created;
    // Goes back down to the type that `MakeRootItf` has constructed. The cast keeps null as null.
    return static_cast<Impl*>(adapter);
  }

  ZEOKVXVirtualItf* QueryInterface(const char* name) override { return _Data.OwnerQueryInterface(name); }
  const ZEOKVXItfMetaClass* GetItfMetaClass() const override { return &_MetaClass; }
  // Points into this adapter, so the pointer must not be used once the adapter is gone.
  ZEOKVXItfInternalData* GetInternalData() override { return &_Data; }

  int Run() override { return GetOperator().Run(); }
  ZEOGeoFactory* GetFactory() const override { return GetOperator().GetFactory(); }
  // The cast makes the name lookup start in `ZEOKVXOperator`, so that a function of the same name
  // in a class derived from it can't hide the one wanted here.
  const ZEOString* GetOperatorId() override { return static_cast<ZEOKVXOperator&>(GetOperator()).GetOperatorId(); }
  void SetOperatorId(const ZEOString& id) override { GetOperator().SetOperatorId(id); }
  void EnableInterrupt(unsigned char on) override { GetOperator().EnableInterrupt(on); }
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const override {
    return GetOperator().GetSoftwareConfiguration();
  }
  void DefineFactory(ZEOGeoFactory* factory) override { GetOperator().DefineFactory(factory); }
  int GetSessionIdentifier() const override { return GetOperator().GetSessionIdentifier(); }
  void SetWarningMode(int mode) override { GetOperator().SetWarningMode(mode); }
  int GetWarningMode() const override { return GetOperator().GetWarningMode(); }
  int GetResultStatus() const override { return GetOperator().GetResultStatus(); }
  void SetResultStatus(int status, int value) override { GetOperator().SetResultStatus(status, value); }
  int GetNumberOfReplay() const override { return GetOperator().GetNumberOfReplay(); }
  ZEOExtGeoOperator* GetExtensible(unsigned char create) override { return GetOperator().GetExtensible(create); }
  void DumpObjects(ZEOKVXOutput& out) override { GetOperator().DumpObjects(out); }

 protected:
  // `Remove` takes this adapter out of the data and returns what is to be deleted; for null,
  // `delete` does nothing. `_Data` is still alive here, since members are destroyed after the body
  // of the destructor.
  ~ZEOQDPolyAdapter() override { delete _Data.Remove(*this); }

  // Gives a modifiable operator even from a const adapter, so const functions of the interface can
  // forward to operator functions that aren't const. The assertion disappears in builds with
  // NDEBUG, where the operator must simply be there.
  Operator& GetOperator() const {
    assert(_Data.GetOperator());
    return static_cast<Operator&>(*_Data.GetOperator());
  }

 private:
  // There is one object for each combination of template arguments. `Impl` is still incomplete
  // when it derives from this class; naming `Impl::Name` works because the initializer is
  // instantiated only when the member is needed, so `Impl` must be complete by then.
  inline static const ZEOKVXItfMetaClass _MetaClass{Impl::Name, nullptr, Operator::StaticMetaClass(), &MakeRootItf,
                                                    &MakeLinkedItf};

  ZEOKVXItfInternalData _Data;
};

// The adapter for operators that create bodies.
template <class Impl, class Interface, class Operator>
class ZEOQDPolyTopAdapter : public ZEOQDPolyAdapter<Impl, Interface, Operator> {
 public:
  using ZEOQDPolyAdapter<Impl, Interface, Operator>::ZEOQDPolyAdapter;
  using ZEOQDPolyAdapter<Impl, Interface, Operator>::GetOperator;

  // Returns the adapter and not the operator's own pointer, so the caller stays behind the
  // interface. This needs an `Interface` that derives from `ZEOIPQDTopOperator`. `GetOperator` is
  // visible here through the using-declaration, since unqualified names aren't looked up in a base
  // that depends on template parameters.
  ZEOIPQDTopOperator* IsTopological() override { return GetOperator().IsTopological() ? this : nullptr; }
  // The adapter neither copies nor releases the body, so whatever the operator demands of its
  // callers holds here too.
  ZEOBody* GetResult(ZEOKVXJournalList* journal) override { return GetOperator().GetResult(journal); }
  ZEOBody* GetResult() override { return GetOperator().GetResult(); }
  void SetFreezeMode(ZEOBodyFreezeMode mode) override { GetOperator().SetFreezeMode(mode); }
  ZEOBodyFreezeMode GetFreezeMode() const override { return GetOperator().GetFreezeMode(); }
  ZEOKVXJournalList* GetJournal() const override { return GetOperator().GetJournal(); }
  void GetInputObjectsForJournal(ZEOListPtrZEOGeometry& objects) override {
    GetOperator().GetInputObjectsForJournal(objects);
  }
  unsigned char HasConsistentResult() override { return GetOperator().HasConsistentResult(); }
  const ZEOTopData& GetTopData() const override { return GetOperator().GetTopData(); }
  void SetSoftwareConfiguration(ZEOSoftwareConfiguration* configuration) override {
    GetOperator().SetSoftwareConfiguration(configuration);
  }
  const ZEOListPtrZEOKVXDiagnosis& GetWarning() const override { return GetOperator().GetWarning(); }
  void AppendWarning(ZEOKVXDiagnosis* warning) override { GetOperator().AppendWarning(warning); }
  void RemoveAllWarning() override { GetOperator().RemoveAllWarning(); }
  int BasicCheckJournal() override { return GetOperator().BasicCheckJournal(); }
  unsigned char GivesBodyAsResult() override { return GetOperator().GivesBodyAsResult(); }
  unsigned char GivesValidJournalAsResult() override { return GetOperator().GivesValidJournalAsResult(); }
  void CreateManifolds() override { GetOperator().CreateManifolds(); }
  void AppendDeclarativeManifoldAgent(void* agent) override { GetOperator().AppendDeclarativeManifoldAgent(agent); }
  ZEOBody* GetLiveResult(ZEOKVXJournalList* journal) override { return GetOperator().GetLiveResult(journal); }
  ZEOBody* GetLiveResult() override { return GetOperator().GetLiveResult(); }
  void* GetContextForFastRun() override { return GetOperator().GetContextForFastRun(); }
  void EnableCellTracker(unsigned char on) override { GetOperator().EnableCellTracker(on); }
  unsigned char IsCellTrackerEnable() const override { return GetOperator().IsCellTrackerEnable(); }
  ZEOKVXCellTracker* CreateCellTracker() override { return GetOperator().CreateCellTracker(); }
  // The adapter can't check what is behind an untyped pointer, so the caller must pass what the
  // wrapped operator expects.
  void SetVoBTool(void* tool) override { GetOperator().SetVoBTool(tool); }
  void* GetVoBResults() override { return GetOperator().GetVoBResults(); }
  void SetDRepBehavior(int behavior) override { GetOperator().SetDRepBehavior(behavior); }
  void SetFailsafeMode(int mode) override { GetOperator().SetFailsafeMode(mode); }
  int GetFailsafeMode() const override { return GetOperator().GetFailsafeMode(); }
  ZEOKVXDiagnosis* GetFailsafeDiagnosis() override { return GetOperator().GetFailsafeDiagnosis(); }
  HRESULT ReadInputBodies(ZEOListPtrZEOBody& bodies) override { return GetOperator().ReadInputBodies(bodies); }

  // Not all interfaces have this function, so it isn't marked as `override`.
  HRESULT RunAndGetResult(ZEOBody*& result, ZEOError*& error) { return GetOperator().RunAndGetResult(result, error); }
};
