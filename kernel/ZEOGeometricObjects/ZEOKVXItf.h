#pragma once

#include <memory>

#include "ZEOSysTS/ZEOExport.h"

class ZEOKVXItfInternalData;
class ZEOKVXItfMetaClass;
class ZEOKVXVirtual;
class ZEOKVXVirtualMetaClass;

// 1: the operator dies with its last interface; 0: it stays.
using ZEOKVXItfDestrBehavior = int;

// Base of the published interfaces. An adapter wraps an operator as a counted interface object; an operator that is an
// interface itself leaves the last three operations as they are.
class ZEO_KERNEL_API ZEOKVXVirtualItf {
 public:
  virtual ~ZEOKVXVirtualItf();

  // Plain counts: one thread at a time.
  virtual unsigned int AddRef() = 0;
  virtual unsigned int Release() = 0;

  virtual ZEOKVXVirtualItf* QueryInterface(const char* interfaceName);
  virtual const ZEOKVXItfMetaClass* GetItfMetaClass() const;
  virtual ZEOKVXItfInternalData* GetInternalData();
};

// Binds an interface to a class of operators. One global per adapter class, known from its construction at load to its
// destruction.
class ZEO_KERNEL_API ZEOKVXItfMetaClass {
 public:
  using RootMaker = ZEOKVXVirtualItf* (*)(ZEOKVXVirtual& wrapped, ZEOKVXItfDestrBehavior behaviour);
  using LinkedMaker = ZEOKVXVirtualItf* (*)(ZEOKVXVirtualItf& other);

  ZEOKVXItfMetaClass(const char* interfaceName, const ZEOKVXItfMetaClass* base,
                     const ZEOKVXVirtualMetaClass& operatorClass, RootMaker makeRoot, LinkedMaker makeLinked);
  ZEOKVXItfMetaClass(const ZEOKVXItfMetaClass&) = delete;
  ZEOKVXItfMetaClass& operator=(const ZEOKVXItfMetaClass&) = delete;
  ~ZEOKVXItfMetaClass();

  // The binding for the operator's class or the nearest one that it descends from, or null.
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

// First field of every adapter: the wrapped operator, and the other adapters on it.
class ZEO_KERNEL_API ZEOKVXItfInternalData {
 public:
  // The first adapter of an operator.
  ZEOKVXItfInternalData(ZEOKVXVirtual& wrapped, ZEOKVXItfDestrBehavior behaviour, ZEOKVXVirtualItf& self);
  // One more adapter on the operator that the other one wraps.
  ZEOKVXItfInternalData(ZEOKVXVirtualItf& other, ZEOKVXVirtualItf& self);

  ZEOKVXVirtual* GetOperator() const;

  // The operator's adapter of that name with one more reference, made when there is none; null when the operator has no
  // such interface.
  ZEOKVXVirtualItf* OwnerQueryInterface(const char* interfaceName);

  // Called by the adapter's destructor. Answers the operator when it has to be deleted now.
  ZEOKVXVirtual* Remove(ZEOKVXVirtualItf& self);

 private:
  struct Adapters;
  std::shared_ptr<Adapters> _Adapters;  // shared by all adapters of the operator
};
