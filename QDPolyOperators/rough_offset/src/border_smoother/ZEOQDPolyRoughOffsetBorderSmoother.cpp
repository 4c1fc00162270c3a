#include "ZEOQDPolyRoughOffsetBorderSmoother.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOTopologicalObjects/ZEOlsoProgressBarManager.h"

using Smoother = ZEOQDPolyRoughOffsetBorderSmoother;

Smoother::ZEOQDPolyRoughOffsetBorderSmoother(const Input& input)
    : _Input(input), _Curves(input.mesh, input.offsetMesh, input.offsetValue, input.factory.GetTolerance()) {}

Smoother::~ZEOQDPolyRoughOffsetBorderSmoother() = default;

void Smoother::SetProgressBar(ZEOKVXProgressBar* bar) {
  _ProgressBarManager = std::make_unique<ZEOlsoProgressBarManager>(_Input.configuration);
  _ProgressBarManager->SetProgressBar(bar);
}

bool Smoother::SetProgress(double percent) {
  if (!_IsInterrupted && _ProgressBarManager && !_ProgressBarManager->SetProgress(percent)) _IsInterrupted = true;
  return !_IsInterrupted;
}

ZEOTopOpInError* Smoother::TakeError() { return _Error.Detach(); }
