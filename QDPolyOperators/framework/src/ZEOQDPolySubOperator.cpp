#include "framework/ZEOQDPolySubOperator.h"

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOQDPolySubOperatorBase::ZEOQDPolySubOperatorBase(ZEOSoftwareConfiguration* configuration)
    : _TopData(configuration, ZEORef(new ZEOKVXJournalList(configuration)).Get()) {}

ZEOQDPolySubOperatorBase::~ZEOQDPolySubOperatorBase() = default;

HRESULT ZEOQDPolySubOperatorBase::Run(ZEOBodyFreezeMode freezeMode) {
  if (!_Operator) return E_FAIL;
  _Working.RemoveAll();
  const HRESULT code = _Operator->RunAndGetResult(_Result, _Error.Out(), freezeMode);
  // Some operators answer an input when there is nothing to do.
  if (_Result && !_Operator->GetInputBodies().Locate(_Result)) _Working.Add(_Result);
  return code;
}

ZEOKVXJournalList* ZEOQDPolySubOperatorBase::TakeJournal() {
  _TopData.GetJournal()->AddRef();
  return _TopData.GetJournal();
}
