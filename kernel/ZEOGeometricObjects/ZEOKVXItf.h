#pragma once

#include <memory>

#include "ZEOSysTS/ZEOExport.h"

class ZEOKVXItfInternalData;
class ZEOKVXItfMetaClass;
class ZEOKVXVirtual;
class ZEOKVXVirtualMetaClass;

// 1: the operator is deleted with its last interface; 0: it stays.
using ZEOKVXItfDestrBehavior = int;

// Base class of the published interfaces. An adapter wraps an operator as a counted interface object. Operators that
// are interfaces themselves don't override the last three functions.
class ZEO_KERNEL_API ZEOKVXVirtualItf {
 public:
  virtual ~ZEOKVXVirtualItf();

  // The counts aren't atomic: one thread at a time.
  virtual unsigned int AddRef() = 0;
  virtual unsigned int Release() = 0;

  virtual ZEOKVXVirtualItf* QueryInterface(const char* interfaceName);
  virtual const ZEOKVXItfMetaClass* GetItfMetaClass() const;
  virtual ZEOKVXItfInternalData* GetInternalData();
};

// Binds an interface to a class of operators. There is one global object per adapter class; it is registered from its
// construction, when the library is loaded, to its destruction.
class ZEO_KERNEL_API ZEOKVXItfMetaClass {
 public:
  using RootMaker = ZEOKVXVirtualItf* (*)(ZEOKVXVirtual& wrapped, ZEOKVXItfDestrBehavior behaviour);
  using LinkedMaker = ZEOKVXVirtualItf* (*)(ZEOKVXVirtualItf& other);

  ZEOKVXItfMetaClass(const char* interfaceName, const ZEOKVXItfMetaClass* base,
                     const ZEOKVXVirtualMetaClass& operatorClass, RootMaker makeRoot, LinkedMaker makeLinked);
  ZEOKVXItfMetaClass(const ZEOKVXItfMetaClass&) = delete;
  ZEOKVXItfMetaClass& operator=(const ZEOKVXItfMetaClass&) = delete;
  ~ZEOKVXItfMetaClass();

  // Returns the binding for the operator's class, or for its nearest base class that has one; null if there is none.
  static const ZEOKVXItfMetaClass* Find(const char* interfaceName, const ZEOKVXVirtualMetaClass& operatorClass);

  const char* GetName() const { return _Name; }
  const ZEOKVXItfMetaClass* GetBase() const { return _Base; }
  ZEOKVXVirtualItf* MakeRoot(ZEOKVXVirtual& wrapped, ZEOKVXItfDestrBehavior behaviour) const {
    return _MakeRoot(wrapped, behaviour);
  }
  ZEOKVXVirtualItf* MakeLinked(ZEOKVXVirtualItf& other) const { return _MakeLinked(other); }

 private:
  const char* _Name;
  const ZEOKVXItfMetaClass* _Base;
  const ZEOKVXVirtualMetaClass& _OperatorClass;
  RootMaker _MakeRoot;
  LinkedMaker _MakeLinked;
};

// First field of every adapter: holds the wrapped operator and the other adapters of it.
class ZEO_KERNEL_API ZEOKVXItfInternalData {
 public:
  // For the first adapter of an operator.
  ZEOKVXItfInternalData(ZEOKVXVirtual& wrapped, ZEOKVXItfDestrBehavior behaviour, ZEOKVXVirtualItf& self);
  // For a further adapter of the operator that `other` wraps.
  ZEOKVXItfInternalData(ZEOKVXVirtualItf& other, ZEOKVXVirtualItf& self);

  ZEOKVXVirtual* GetOperator() const;

  // Returns the operator's adapter with this name, with one more reference; creates it if necessary. Null if the
  // operator has no such interface.
  ZEOKVXVirtualItf* OwnerQueryInterface(const char* interfaceName);

  // Called by the adapter's destructor. Returns the operator if it has to be deleted now, otherwise null.
  ZEOKVXVirtual* Remove(ZEOKVXVirtualItf& self);

 private:
  struct Adapters;
  std::shared_ptr<Adapters> _Adapters;  // shared by all adapters of the operator
};
