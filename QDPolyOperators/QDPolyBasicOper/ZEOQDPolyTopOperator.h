#pragma once

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOTopologicalObjects/ZEOTopOperator.h"

class ZEOKVXProgressBar;
class ZEOQDPolyOperTopExt;

// Base of the operators that make bodies: the objects that callers create, configure, run and delete. The
// implementation object holds the state and does the work; it lives as long as the operator.
class ZEO_OPERATORS_API ZEOQDPolyTopOperator : public ZEOTopOperator {
  ZEO_META_CLASS(ZEOQDPolyTopOperator, ZEOTopOperator)

 public:
  ~ZEOQDPolyTopOperator() override;

  // Runs the operator. Returns 0 with a result, which is a body in the caller's factory, 1 without one, and E_FAIL with
  // an error, which belongs to the caller. `persistencyTransaction` allows the run to mark meshes of its inputs, see
  // ZEOQDPolyOperTopExt.
  HRESULT RunAndGetResult(ZEOBody*& result, ZEOError*& error, ZEOBodyFreezeMode freezeMode = 0,
                          unsigned char persistencyTransaction = 0);

  // Converts polyhedral results of at most this dimension to exact bodies; -1 switches that off. Returns 0 if the
  // operator doesn't support it.
  unsigned char SetConversionToExactResult(int maxDimension);
  void GetResultConversionStatus(unsigned char& converted);

  void SetPersistencyTransactionMode(unsigned char on);
  // Sets the caller's progress bar, and the share of it that this run fills, in percent.
  void SetProgressBarCB(ZEOKVXProgressBar* bar, double start, double end);

  // Copies the cell tracker's journal of the last run, to a new journal if `journal` is null. Returns 0 if there is
  // none besides the caller's own journal.
  unsigned char DuplicateJournalForCellTracker(ZEOKVXJournalList*& journal);

  ZEOQDPolyOperTopExt& GetPolyOperExtension() const { return _Extension; }

 protected:
  // Takes over the reference that the implementation object was created with.
  ZEOQDPolyTopOperator(ZEOGeoFactory& factory, const ZEOTopData& topData, ZEOQDPolyOperTopExt& extension);

  const ZEOString* GetOperatorId() override;
  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;

 private:
  ZEOQDPolyOperTopExt& _Extension;
};

// One line in the body of an operator class, and one in its source. They declare the meta class, construction, the
// default id, and `GetExtension()`, which returns the implementation object to which options are forwarded. A forward
// declaration of its class is sufficient. What follows the line is public. A base class that only declares options has
// ZEO_META_CLASS and `using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;` instead.
#define ZEO_POLY_OPERATOR(Class, Parent, Extension)                                           \
  ZEO_META_CLASS(Class, Parent)                                                               \
 public:                                                                                      \
  using ExtensionClass = Extension;                                                           \
  static Class* New(ZEOGeoFactory& factory, const ZEOTopData& topData, Extension& extension); \
  static const ZEOString* GetDefaultOperatorId();                                             \
                                                                                              \
 protected:                                                                                   \
  Class(ZEOGeoFactory& factory, const ZEOTopData& topData, ZEOQDPolyOperTopExt& extension)    \
      : Parent(factory, topData, extension) {}                                                \
  Extension& GetExtension() const;                                                            \
                                                                                              \
 public:

#define ZEO_POLY_OPERATOR_SOURCE(Class)                                                             \
  Class* Class::New(ZEOGeoFactory& factory, const ZEOTopData& topData, ExtensionClass& extension) { \
    return new Class(factory, topData, extension);                                                  \
  }                                                                                                 \
  const ZEOString* Class::GetDefaultOperatorId() { return ExtensionClass::GetDefaultOperatorId(); } \
  Class::ExtensionClass& Class::GetExtension() const { return static_cast<ExtensionClass&>(GetPolyOperExtension()); }
