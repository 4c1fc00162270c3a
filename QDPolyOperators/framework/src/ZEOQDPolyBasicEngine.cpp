/*
 * Gives an engine its progress reporting and lets it run other operators as steps. The progress
 * functions depend on the manager that RecordKVXProgressBar sets up, and do nothing without it.
 * Once a progress value is refused, _Interrupted stops further reports, child bars and steps.
 */
#include "framework/ZEOQDPolyBasicEngine.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOTopologicalObjects/ZEOExtTopOperator.h"
#include "ZEOTopologicalObjects/ZEOTopOperator.h"
#include "ZEOTopologicalObjects/ZEOlsoProgressBarManager.h"
#include "framework/ZEOQDPolySubOperator.h"

ZEOQDPolyBasicEngine::ZEOQDPolyBasicEngine(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration)
    : _PolyFactory(factory),
      _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)),
      _Tolerance(factory.GetTolerance()),
      _ToolKit(factory, configuration),
      _VersioningHelp(configuration) {}

ZEOQDPolyBasicEngine::~ZEOQDPolyBasicEngine() = default;

void ZEOQDPolyBasicEngine::PrepareVersioning() {}

void ZEOQDPolyBasicEngine::RecordKVXProgressBar(ZEOKVXProgressBar* bar) {
  if (!bar) return;
  _ProgressBarManager = std::make_unique<ZEOlsoProgressBarManager>(_Configuration.Get());
  _ProgressBarManager->SetProgressBar(bar);
}

HRESULT ZEOQDPolyBasicEngine::SetProgressValue(double percent) {
  // The call that notices the interruption returns E_FAIL. Later calls return S_FALSE, as they do
  // without a bar, so S_FALSE doesn't mean that the run may go on.
  if (!_ProgressBarManager || _Interrupted) return S_FALSE;
  if (_ProgressBarManager->SetProgress(percent)) return S_OK;
  _Interrupted = 1;
  return E_FAIL;
}

ZEOKVXProgressBar* ZEOQDPolyBasicEngine::CreateSubProgressBar(double start, double end) {
  return _ProgressBarManager && !_Interrupted ? _ProgressBarManager->CreateAChildProgressBar(start, end) : nullptr;
}

unsigned char ZEOQDPolyBasicEngine::PrepareTopOperProgressBar(ZEOTopOperator& child, double start, double end) {
  ZEOExtTopOperator* extension = child.GetExtensible(1);
  // The extension comes first, so that no child bar is created for an operator that can't take
  // one.
  ZEOKVXProgressBar* bar = extension ? CreateSubProgressBar(start, end) : nullptr;
  if (!bar) return 0;
  extension->SetParentProgressBar(bar, 0.0, 100.0);
  return 1;
}

HRESULT ZEOQDPolyBasicEngine::TrySubOperator(ZEOQDPolySubOperatorBase& child, double start, double end) {
  if (!child || _Interrupted) return E_FAIL;
  PrepareTopOperProgressBar(child.GetOperator(), start, end);
  const HRESULT code = child.Run();
  // Hands the interruption on to this engine. Otherwise it would look like a failed step that the
  // caller can do without.
  if (child.HasBeenInterrupted()) Interrupt();
  return code;
}
