#pragma once

#include <string>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"

class ZEOGeoFactory;
class ZEOKVXJournalList;

// Options of the silhouette that are set by environment variables: variants of its steps, traces, and intermediate
// bodies that are kept or saved. Not needed in normal use.
class ZEOQDPolySilhouetteDebug {
 public:
  // Reads the variables, and writes their values to the trace output.
  ZEOQDPolySilhouetteDebug();

  // If -1, the run chooses the value.
  int _SuperfaceLevel = -1;
  int _PolyProjectionBOMode = -1;
  double _FactorBOMode = 0.1;
  int _ParallelRayCastingSIL = 0;
  // Returns whether the centre of this face has to be treated as not found.
  bool IsCenterForbidden(int face) const;

  bool TracesSteps() const { return _traceSIL; }
  bool TracesPropagation() const { return _traceFP3SIL; }
  // "_SIL_ERROR_" marks a step that failed, "_SET_ERROR_" the reason.
  static void TraceFailedStep(const char* step);
  static void TraceError(const char* label);
  void TraceJournal(const ZEOKVXJournalList* journal) const;
  // Traces the objects whose tags are listed in the environment.
  void TraceTags(const ZEOGeoFactory& factory) const;

  // Returns whether intermediate bodies are kept in the factory after a run.
  bool KeepsBodies() const { return _keepbodySIL; }
  // Names and colours the body, and saves it if requested.
  bool SavesBodies() const { return _savebodySIL || _savebodyAllBodies || _saveFP3SIL; }
  void Capture(ZEOBody* body, const char* name);
  // Saves all captured bodies together. The next run won't keep any.
  void Finish();

 private:
  bool _traceSIL = false, _traceJOU = false, _traceFP3SIL = false;
  bool _keepbodySIL, _savebodySIL, _savebodyAllBodies, _saveFP3SIL;
  std::vector<int> _tagcheckSIL;
  std::vector<int> _forceFP3KOSIL;
  bool _forcesAll = false;
  ZEOListPtrZEOBody _bodies;
};
