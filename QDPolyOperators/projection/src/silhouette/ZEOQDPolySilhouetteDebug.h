#pragma once

#include <string>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"

class ZEOGeoFactory;
class ZEOKVXJournalList;

// What the environment asks of a silhouette: other variants of its steps, traces, and intermediate bodies that are kept
// or saved. None of it is needed in normal use.
class ZEOQDPolySilhouetteDebug {
 public:
  // Reads the variables and writes to the trace output what they say.
  ZEOQDPolySilhouetteDebug();

  // -1 where the run chooses by itself.
  int _SuperfaceLevel = -1;
  int _PolyProjectionBOMode = -1;
  double _FactorBOMode = 0.1;
  int _ParallelRayCastingSIL = 0;
  // The centre of that face counts as not found.
  bool IsCenterForbidden(int face) const;

  bool TracesSteps() const { return _traceSIL; }
  bool TracesPropagation() const { return _traceFP3SIL; }
  // "_SIL_ERROR_", for a step that failed; "_SET_ERROR_", for what went wrong in it.
  static void TraceFailedStep(const char* step);
  static void TraceError(const char* label);
  void TraceJournal(const ZEOKVXJournalList* journal) const;
  // The objects whose tags the environment lists.
  void TraceTags(const ZEOGeoFactory& factory) const;

  // Intermediate bodies stay in the factory when a run ends.
  bool KeepsBodies() const { return _keepbodySIL; }
  // Names the body, colours it, and saves it where that is asked for.
  bool SavesBodies() const { return _savebodySIL || _savebodyAllBodies || _saveFP3SIL; }
  void Capture(ZEOBody* body, const char* name);
  // Saves all captured bodies together. The next run keeps none.
  void Finish();

 private:
  bool _traceSIL = false, _traceJOU = false, _traceFP3SIL = false;
  bool _keepbodySIL, _savebodySIL, _savebodyAllBodies, _saveFP3SIL;
  std::vector<int> _tagcheckSIL;
  std::vector<int> _forceFP3KOSIL;
  bool _forcesAll = false;
  ZEOListPtrZEOBody _bodies;
};
