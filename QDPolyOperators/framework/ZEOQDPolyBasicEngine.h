#pragma once

#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyVersioningHelp.h"

class ZEOKVXProgressBar;
class ZEOQDPolySubOperatorBase;
class ZEOTopOperator;
class ZEOlsoProgressBarManager;

// Base of computations that operators share, but that are no operators themselves. Create one, set its options, run it
// once, read its results, destroy it. An operator gives its engine a share of the progress with
// `CreateChildProgressBar`.
class ZEO_OPERATORS_API ZEOQDPolyBasicEngine {
 public:
  ZEOQDPolyBasicEngine(const ZEOQDPolyBasicEngine&) = delete;
  ZEOQDPolyBasicEngine& operator=(const ZEOQDPolyBasicEngine&) = delete;
  virtual ~ZEOQDPolyBasicEngine();

  // Sets the flags of versioned features. Does nothing here.
  virtual void PrepareVersioning();

  // Does nothing if `bar` is null.
  void RecordKVXProgressBar(ZEOKVXProgressBar* bar);
  // Once interrupted, an engine stays interrupted.
  unsigned char HasBeenInterrupted() const { return _Interrupted; }

 protected:
  ZEOQDPolyBasicEngine(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);

  // Returns 0 if the value was accepted, 1 if there is no progress bar or the engine was interrupted before, and E_FAIL
  // if it is interrupted now. Then the run must end.
  HRESULT SetProgressValue(double percent);
  // Give a share of the progress to another engine or to an operator. Return null or false if there is no progress bar.
  ZEOKVXProgressBar* CreateSubProgressBar(double start, double end);
  unsigned char PrepareTopOperProgressBar(ZEOTopOperator& child, double start, double end);
  // Marks the engine as interrupted. For interruptions that `SetProgressValue` doesn't report.
  void Interrupt() { _Interrupted = 1; }

  // Runs an operator as a step, with this share of the progress, see ZEOQDPolySubOperator. Its error is deleted with
  // it, unless it is taken. If the user stops the step, the engine is interrupted.
  HRESULT TrySubOperator(ZEOQDPolySubOperatorBase& child, double start, double end);

  ZEOGeoPolyFactory& _PolyFactory;
  ZEORef<ZEOSoftwareConfiguration> _Configuration;  // may be null
  const ZEOTolerance& _Tolerance;
  ZEOQDPolyExpertToolKit _ToolKit;
  ZEOQDPolyVersioningHelp _VersioningHelp;

 private:
  std::unique_ptr<ZEOlsoProgressBarManager> _ProgressBarManager;
  unsigned char _Interrupted = 0;
};
