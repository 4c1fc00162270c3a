#include "framework/ZEOQDPolySubOperator.h"

#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDPolyObjects/ZEOQDPolyInternalError.h"
#include "framework/ZEOQDPolyErrorLocations.h"

// Returns whether the error is one of an operator. Any other, such as one that the caller's progress bar has thrown,
// says nothing about the step.
static bool IsAnswerOfOperator(const ZEOError* error) {
  return ZEOKVXIsInterruptError(error) || dynamic_cast<const ZEOTopOpInError*>(error) ||
         dynamic_cast<const ZEOTopOpIntError*>(error) || dynamic_cast<const ZEOQDPolyInternalError*>(error);
}

ZEOQDPolySubOperatorBase::ZEOQDPolySubOperatorBase(const ZEOTopData& topData) : _TopData(topData) {}

ZEOQDPolySubOperatorBase::~ZEOQDPolySubOperatorBase() { ZEOQDPolyRemoveLocations(_Error.Get()); }

HRESULT ZEOQDPolySubOperatorBase::Run() {
  if (!_Operator) return E_FAIL;
  _Working.RemoveAll();
  ZEOQDPolyRemoveLocations(_Error.Get());
  const HRESULT code = _Operator->RunAndGetResult(_Result, _Error.Out());
  if (_Error && !IsAnswerOfOperator(_Error.Get())) ZEOError::Throw(_Error.Detach(), __FILE__, __LINE__);
  // Some operators return an input if there is nothing to do.
  if (_Result && !_Operator->GetInputBodies().Locate(_Result)) _Working.Add(_Result);
  return code;
}
