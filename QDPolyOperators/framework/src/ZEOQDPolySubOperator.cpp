#include "framework/ZEOQDPolySubOperator.h"

ZEOQDPolySubOperatorBase::ZEOQDPolySubOperatorBase(const ZEOTopData& topData) : _TopData(topData) {}

ZEOQDPolySubOperatorBase::~ZEOQDPolySubOperatorBase() = default;

HRESULT ZEOQDPolySubOperatorBase::Run() {
  if (!_Operator) return E_FAIL;
  _Working.RemoveAll();
  const HRESULT code = _Operator->RunAndGetResult(_Result, _Error.Out());
  // Some operators answer an input when there is nothing to do.
  if (_Result && !_Operator->GetInputBodies().Locate(_Result)) _Working.Add(_Result);
  return code;
}
