#pragma once

#include "WQ2CLAMP/ZEOSystem.h"

class ZEOQDPolyOperGeoExt;
class ZEOQDPolyOperTopExt;

// Traces time, objects and memory of a run, or of a step in it, from its construction to its destruction. Create it on
// the stack. It is silent unless `ZEOQDPolyVars::qdpolyperf` is on. The time for writing its lines isn't counted in the
// transactions around it.
class ZEOQDPolyTransaction {
 public:
  explicit ZEOQDPolyTransaction(ZEOQDPolyOperTopExt& run);
  explicit ZEOQDPolyTransaction(ZEOQDPolyOperGeoExt& run);
  explicit ZEOQDPolyTransaction(const char* name);
  ZEOQDPolyTransaction(const ZEOQDPolyTransaction&) = delete;
  ZEOQDPolyTransaction& operator=(const ZEOQDPolyTransaction&) = delete;
  ~ZEOQDPolyTransaction();

 private:
  ZEOQDPolyTransaction(const char* name, ZEOQDPolyOperTopExt* topRun, ZEOQDPolyOperGeoExt* geoRun);

  void Start();
  void End();
  void WriteMemoryInUse();
  // Stop and restart the timers of all transactions around this one.
  void PauseEnclosing();
  void ResumeEnclosing();

  const char* _Name;
  ZEOQDPolyOperTopExt* _TopRun;
  ZEOQDPolyOperGeoExt* _GeoRun;
  bool _Active;
  ZEOQDPolyTransaction* _Enclosing;  // on the same thread
  ZEOCGATimer _Timer;
  // In KB: total physical, virtual and paging memory, then the available amount of each.
  unsigned long long _Memory[6] = {};
  unsigned long long _AvailableAtStart[3] = {};
};
