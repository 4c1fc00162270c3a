#pragma once

#include <memory>
#include <type_traits>

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOError.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

// What ZEOQDPolySubOperator does for operators of every class.
class ZEO_OPERATORS_API ZEOQDPolySubOperatorBase {
 public:
  ~ZEOQDPolySubOperatorBase();

  // No when its factory refused the inputs.
  explicit operator bool() const { return _Operator != nullptr; }
  ZEOQDPolyTopOperator& GetOperator() const { return *_Operator; }

  // 0 with a result, 1 without, E_FAIL with an error, also when there is no operator.
  HRESULT Run(ZEOBodyFreezeMode freezeMode = 0);

  ZEOBody* GetResult() const { return _Result; }
  // The result stays in the factory and belongs to the caller.
  ZEOBody* TakeResult() { return _Working.Release(_Result); }
  ZEOError* TakeError() { return _Error.Detach(); }
  // What the run reported. With a reference for the caller, as InsertJournal takes it over.
  const ZEOKVXJournalList& GetJournal() const { return *_TopData.GetJournal(); }
  ZEOKVXJournalList* TakeJournal();

 protected:
  explicit ZEOQDPolySubOperatorBase(ZEOSoftwareConfiguration* configuration);

  ZEOTopData _TopData;
  std::unique_ptr<ZEOQDPolyTopOperator> _Operator;

 private:
  ZEOBody* _Result = nullptr;
  ZEOQDPolyWorkingObjects _Working;  // the result, unless it is one of the inputs
  ZEORef<ZEOError> _Error;
};

// Another operator, run as a step. It reports into a journal of its own; at the end of the scope it is gone, with its
// error and, unless that was taken, its result. It is given by the call of its factory:
//
//   ZEOQDPolySubOperator close(GetSoftwareConfiguration(), [&](ZEOTopData* topData) {
//     return ZEOCreatePolyBodyClose(&_PolyFactory, topData, shell);
//   });
//   if (close) close->SetPlanar(1);
//   if (RunSubOperator(close, 20.0, 60.0) < 0) return E_FAIL;  // its error is the pending one now
//   SetResult(close.TakeResult());
template <class Operator>
class ZEOQDPolySubOperator : public ZEOQDPolySubOperatorBase {
 public:
  template <class Create>
  ZEOQDPolySubOperator(ZEOSoftwareConfiguration* configuration, Create create)
      : ZEOQDPolySubOperatorBase(configuration) {
    _Operator.reset(create(&_TopData));
  }
  Operator* operator->() const { return static_cast<Operator*>(_Operator.get()); }
};

template <class Create>
ZEOQDPolySubOperator(ZEOSoftwareConfiguration*, Create)
    -> ZEOQDPolySubOperator<std::remove_pointer_t<std::invoke_result_t<Create, ZEOTopData*>>>;
