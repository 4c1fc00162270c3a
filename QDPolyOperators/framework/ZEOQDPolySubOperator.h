#pragma once

#include <memory>
#include <type_traits>

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

// The part of ZEOQDPolySubOperator that doesn't depend on the operator's class.
class ZEO_OPERATORS_API ZEOQDPolySubOperatorBase {
 public:
  ~ZEOQDPolySubOperatorBase();

  // Returns whether there is an operator: its factory function may have refused the inputs.
  explicit operator bool() const { return _Operator != nullptr; }
  ZEOQDPolyTopOperator& GetOperator() const { return *_Operator; }

  // Returns 0 with a result, 1 without one, and E_FAIL with an error, or if there is no operator. Only errors of
  // operators are handled like this. Others are thrown again.
  HRESULT Run();

  ZEOBody* GetResult() const { return _Result; }
  // The result stays in the factory, and belongs to the caller.
  ZEOBody* TakeResult() { return _Working.Release(_Result); }
  ZEOError* TakeError() { return _Error.Detach(); }
  bool HasBeenInterrupted() const { return ZEOKVXIsInterruptError(_Error.Get()) != 0; }
  // Returns what the run reported, or null if its top data had no journal.
  ZEOKVXJournalList* GetJournal() const { return _TopData.GetJournal(); }

 protected:
  explicit ZEOQDPolySubOperatorBase(const ZEOTopData& topData);

  ZEOTopData _TopData;
  std::unique_ptr<ZEOQDPolyTopOperator> _Operator;

 private:
  ZEOBody* _Result = nullptr;
  ZEOQDPolyWorkingObjects _Working;  // the result, unless it is one of the inputs
  ZEORef<ZEOError> _Error;
};

// Another operator that runs as a step of this one. At the end of the scope it is deleted, together with its result and
// its error, unless these were taken. It is created from its top data and a call of its factory function. In an
// implementation object:
//
//   ZEOQDPolySubOperator close(MakeChildTopData(), [&](ZEOTopData* topData) {
//     return ZEOCreatePolyBodyClose(&_PolyFactory, topData, shell);
//   });
//   if (close) close->SetPlanar(1);
//   if (RunSubOperator(close, 20.0, 60.0) < 0) return E_FAIL;  // its error is the pending one now
//   InsertJournalOf(close);
//   SetResult(close.TakeResult());
//
// If the run can do without the step, use `TrySubOperator` instead of `RunSubOperator`, also in engines:
//
//   if (TrySubOperator(close, 20.0, 60.0) == S_OK) shell = working.Add(close.TakeResult());
//
// Geometric operators need none of this: keep them in a std::unique_ptr.
template <class Operator>
class ZEOQDPolySubOperator : public ZEOQDPolySubOperatorBase {
 public:
  template <class Create>
  ZEOQDPolySubOperator(const ZEOTopData& topData, Create create) : ZEOQDPolySubOperatorBase(topData) {
    _Operator.reset(create(&_TopData));
  }
  Operator* operator->() const { return static_cast<Operator*>(_Operator.get()); }
};

template <class Create>
ZEOQDPolySubOperator(const ZEOTopData&, Create)
    -> ZEOQDPolySubOperator<std::remove_pointer_t<std::invoke_result_t<Create, ZEOTopData*>>>;
