#pragma once

#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyVersioningHelp.h"

class ZEOKVXProgressBar;
class ZEOQDPolySubOperatorBase;
class ZEOTopOperator;
class ZEOlsoProgressBarManager;

// Base of the computations that operators share but that are no operators themselves: construct, set, run once, read,
// destroy. An operator gives its engine a share of the progress with CreateChildProgressBar.
class ZEO_OPERATORS_API ZEOQDPolyBasicEngine {
 public:
  ZEOQDPolyBasicEngine(const ZEOQDPolyBasicEngine&) = delete;
  ZEOQDPolyBasicEngine& operator=(const ZEOQDPolyBasicEngine&) = delete;
  virtual ~ZEOQDPolyBasicEngine();

  // Sets the flags of versioned features; none here.
  virtual void PrepareVersioning();

  // Null changes nothing.
  void RecordKVXProgressBar(ZEOKVXProgressBar* bar);
  // Once interrupted, an engine stays so.
  unsigned char HasBeenInterrupted() const { return _Interrupted; }

 protected:
  ZEOQDPolyBasicEngine(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration);

  // 0 accepted, 1 no progress bar or interrupted before, E_FAIL interrupted now: end the run.
  HRESULT SetProgressValue(double percent);
  // Shares of the progress, for another engine or for an operator. Null or no without a bar.
  ZEOKVXProgressBar* CreateSubProgressBar(double start, double end);
  unsigned char PrepareTopOperProgressBar(ZEOTopOperator& child, double start, double end);
  // For a stop of which the engine learns otherwise than by its own progress.
  void Interrupt() { _Interrupted = 1; }

  // An operator as a step, see ZEOQDPolySubOperator, over that share of the progress. Its error goes with it unless it
  // is taken; a stop by the user interrupts the engine.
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
