/*
 * Finds adapters that give an operator a further interface. Metaclass objects enter themselves in
 * a common list while they exist, each binding an interface name to an operator class. A query
 * first looks among the adapters already around the same operator, then in that list, and has a
 * new adapter made and linked if a binding is found. Linked adapters share one record of the
 * operator and of each other.
 */
#include "ZEOGeometricObjects/ZEOKVXItf.h"

#include <cstring>
#include <vector>

#include "ZEOMathematics/ZEOKVXVirtual.h"

ZEOKVXVirtualItf::~ZEOKVXVirtualItf() = default;
ZEOKVXVirtualItf* ZEOKVXVirtualItf::QueryInterface(const char*) { return nullptr; }
const ZEOKVXItfMetaClass* ZEOKVXVirtualItf::GetItfMetaClass() const { return nullptr; }
ZEOKVXItfInternalData* ZEOKVXVirtualItf::GetInternalData() { return nullptr; }

namespace {
std::vector<const ZEOKVXItfMetaClass*>& Bindings() {
  // Created at the first use, so metaclass objects with static lifetime can register in whatever
  // order they are constructed.
  static std::vector<const ZEOKVXItfMetaClass*> bindings;
  return bindings;
}
}  // namespace

ZEOKVXItfMetaClass::ZEOKVXItfMetaClass(const char* interfaceName, const ZEOKVXItfMetaClass* base,
                                       const ZEOKVXVirtualMetaClass& operatorClass, RootMaker makeRoot,
                                       LinkedMaker makeLinked)
    : _Name(interfaceName), _Base(base), _OperatorClass(operatorClass), _MakeRoot(makeRoot), _MakeLinked(makeLinked) {
  Bindings().push_back(this);
}

ZEOKVXItfMetaClass::~ZEOKVXItfMetaClass() { std::erase(Bindings(), this); }

const ZEOKVXItfMetaClass* ZEOKVXItfMetaClass::Find(const char* interfaceName,
                                                   const ZEOKVXVirtualMetaClass& operatorClass) {
  // Climbing the classes in the outer loop makes the binding of the nearest class win over one for
  // an ancestor, whatever the order of registration. Names are compared by text, so equal classes
  // need not share an address.
  for (const ZEOKVXVirtualMetaClass* ancestor = &operatorClass; ancestor; ancestor = ancestor->GetParent()) {
    for (const ZEOKVXItfMetaClass* binding : Bindings()) {
      if (std::strcmp(binding->_Name, interfaceName) == 0 &&
          std::strcmp(binding->_OperatorClass.GetName(), ancestor->GetName()) == 0) {
        return binding;
      }
    }
  }
  return nullptr;
}

// Shared by the adapters around one operator. The list holds plain pointers and owns none of them,
// so an adapter has to leave through Remove before it goes.
struct ZEOKVXItfInternalData::Adapters {
  ZEOKVXVirtual* wrapped;
  ZEOKVXItfDestrBehavior behaviour;
  std::vector<ZEOKVXVirtualItf*> adapters;
};

ZEOKVXItfInternalData::ZEOKVXItfInternalData(ZEOKVXVirtual& wrapped, ZEOKVXItfDestrBehavior behaviour,
                                             ZEOKVXVirtualItf& self)
    : _Adapters(std::make_shared<Adapters>(Adapters{&wrapped, behaviour, {&self}})) {}

ZEOKVXItfInternalData::ZEOKVXItfInternalData(ZEOKVXVirtualItf& other, ZEOKVXVirtualItf& self)
    : _Adapters(other.GetInternalData()->_Adapters) {
  _Adapters->adapters.push_back(&self);
}

ZEOKVXVirtual* ZEOKVXItfInternalData::GetOperator() const { return _Adapters->wrapped; }

ZEOKVXVirtualItf* ZEOKVXItfInternalData::OwnerQueryInterface(const char* interfaceName) {
  if (!interfaceName) return nullptr;
  for (ZEOKVXVirtualItf* adapter : _Adapters->adapters) {
    if (std::strcmp(adapter->GetItfMetaClass()->GetName(), interfaceName) != 0) continue;
    // The caller receives a reference of its own to the adapter that already exists.
    adapter->AddRef();
    return adapter;
  }
  const ZEOKVXItfMetaClass* binding = ZEOKVXItfMetaClass::Find(interfaceName, _Adapters->wrapped->GetMetaClass());
  return binding ? binding->MakeLinked(*_Adapters->adapters.front()) : nullptr;
}

ZEOKVXVirtual* ZEOKVXItfInternalData::Remove(ZEOKVXVirtualItf& self) {
  std::erase(_Adapters->adapters, &self);
  // The operator is handed back only when the last adapter leaves and the behaviour is 1. Null
  // means that there is nothing for the caller to take over.
  return _Adapters->adapters.empty() && _Adapters->behaviour == 1 ? _Adapters->wrapped : nullptr;
}
