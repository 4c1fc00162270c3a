#pragma once

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOTopologicalObjects/ZEOTopOperator.h"

class ZEOKVXProgressBar;
class ZEOQDPolyOperTopExt;

// Base of the operators that make bodies: what callers create, configure, run and delete. State and work are in the
// implementation object, which lives as long as the operator.
class ZEO_OPERATORS_API ZEOQDPolyTopOperator : public ZEOTopOperator {
  ZEO_META_CLASS(ZEOQDPolyTopOperator, ZEOTopOperator)

 public:
  ~ZEOQDPolyTopOperator() override;

  // Runs the operator. 0: the result, a body in the caller's factory. 1: there is none. E_FAIL: the error, which
  // belongs to the caller. The persistency transaction lets a run mark meshes of its inputs, see ZEOQDPolyOperTopExt.
  HRESULT RunAndGetResult(ZEOBody*& result, ZEOError*& error, ZEOBodyFreezeMode freezeMode = 0,
                          unsigned char persistencyTransaction = 0);

  // A polyhedral result of at most this dimension becomes an exact body; -1 turns that off. No when the operator does
  // not do it.
  unsigned char SetConversionToExactResult(int maxDimension);
  void GetResultConversionStatus(unsigned char& converted);

  void SetPersistencyTransactionMode(unsigned char on);
  // The caller's bar, and the share of it that this run fills, in percent.
  void SetProgressBarCB(ZEOKVXProgressBar* bar, double start, double end);

  // Copies the cell-tracker journal of the last run; makes the journal when null is given. No when there is none but
  // the caller's own journal.
  unsigned char DuplicateJournalForCellTracker(ZEOKVXJournalList*& journal);

  ZEOQDPolyOperTopExt& GetPolyOperExtension() const { return _Extension; }

 protected:
  // Takes over the reference with which the implementation object was made.
  ZEOQDPolyTopOperator(ZEOGeoFactory& factory, const ZEOTopData& topData, ZEOQDPolyOperTopExt& extension);

  const ZEOString* GetOperatorId() override;
  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;

 private:
  ZEOQDPolyOperTopExt& _Extension;
};

// One line in the body of an operator class, and one in its source: meta class, construction, default id, and
// GetExtension(), the implementation object to which options are forwarded. A forward declaration of its class is
// enough. What follows the line is public.
// A base that only declares options has ZEO_META_CLASS and `using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;` instead.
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
