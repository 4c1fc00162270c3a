#pragma once

#include "ZEOGeometricObjects/ZEOKVXOperator.h"

class ZEOKVXTQBScaleManager;
class ZEOQDPolyOperGeoExt;

// Base of the operators that measure or check. They return numbers, points or boxes through their own getters. If a run
// fails, `Run` throws the error, or returns another value than 0.
class ZEO_OPERATORS_API ZEOQDPolyGeoOperator : public ZEOKVXOperator {
  ZEO_META_CLASS(ZEOQDPolyGeoOperator, ZEOKVXOperator)

 public:
  ~ZEOQDPolyGeoOperator() override;

  const ZEOString* GetOperatorId() override;
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const override;

  // For loaders: sets the manager that scaled the record. It then belongs to the implementation object.
  void SetKVXTQBScaleManager(ZEOKVXTQBScaleManager* manager);

  ZEOQDPolyOperGeoExt& GetPolyOperExtension() const { return _Extension; }

 protected:
  // Takes over the reference that the implementation object was created with.
  ZEOQDPolyGeoOperator(ZEOGeoFactory& factory, ZEOQDPolyOperGeoExt& extension);

  int RunOperator() override;

 private:
  ZEOQDPolyOperGeoExt& _Extension;
};

// Like ZEO_POLY_OPERATOR and ZEO_POLY_OPERATOR_SOURCE, but for geometric operators.
#define ZEO_POLY_GEO_OPERATOR(Class, Parent, Extension)                                         \
  ZEO_META_CLASS(Class, Parent)                                                                 \
 public:                                                                                        \
  using ExtensionClass = Extension;                                                             \
  static Class* New(ZEOGeoFactory& factory, Extension& extension);                              \
  static const ZEOString* GetDefaultOperatorId();                                               \
                                                                                                \
 protected:                                                                                     \
  Class(ZEOGeoFactory& factory, ZEOQDPolyOperGeoExt& extension) : Parent(factory, extension) {} \
  Extension& GetExtension() const;                                                              \
                                                                                                \
 public:

#define ZEO_POLY_GEO_OPERATOR_SOURCE(Class)                                                                      \
  Class* Class::New(ZEOGeoFactory& factory, ExtensionClass& extension) { return new Class(factory, extension); } \
  const ZEOString* Class::GetDefaultOperatorId() { return ExtensionClass::GetDefaultOperatorId(); }              \
  Class::ExtensionClass& Class::GetExtension() const { return static_cast<ExtensionClass&>(GetPolyOperExtension()); }
