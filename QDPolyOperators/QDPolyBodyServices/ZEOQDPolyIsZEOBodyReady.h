#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOPolyBody;
class ZEOPolyBodyDiagnosis;
class ZEOPolyBodyGeoDiagnosis;
class ZEOPolyCell;
class ZEOTolerance;

// Tells whether a polyhedral body can become a valid body, and if not, names the cells at fault. Made on the stack.
class ZEO_OPERATORS_API ZEOQDPolyIsZEOBodyReady {
 public:
  enum Status { NotRun = -1, Ready = 0, Diagnosed = 1, CheckFailed = 3 };

  // With `force` a certificate of the body is not believed.
  ZEOQDPolyIsZEOBodyReady(ZEOPolyBody* body, const ZEOTolerance& tolerance, unsigned char force,
                          ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyIsZEOBodyReady(const ZEOQDPolyIsZEOBodyReady&) = delete;
  ZEOQDPolyIsZEOBodyReady& operator=(const ZEOQDPolyIsZEOBodyReady&) = delete;
  ~ZEOQDPolyIsZEOBodyReady();

  // Answers the status.
  int Run();
  // Turns the diagnoses that stand in the body's attributes into anomalies; a run does that when it must.
  void ParseDiagnoses();

  // Appends what was found, warnings included, with a reference for the caller on each.
  void GetErrors(ZEOListPtrZEOQDPolyAnomaly& errors) const;
  // Appends nothing: whatever is found on a body that is not ready counts as an error.
  void GetWarnings(ZEOListPtrZEOQDPolyAnomaly&) const {}

 private:
  void ParseTopDiag(const ZEOPolyBodyDiagnosis& diagnosis);
  void ParseGeoDiag(const ZEOPolyBodyGeoDiagnosis& diagnosis);
  // One anomaly for each entry of the tables that the error word holds. Without a cell the word is the body's.
  void _FromTopDiagnosisToAnomaly(unsigned int error, ZEOPolyCell* cell);
  void _FromGeoDiagnosisToAnomaly(unsigned int error, ZEOPolyCell* cell, ZEOPolyCell* other);
  void AddAnomaly(const char* table, const char* text, int description, ZEOPolyCell* cell, ZEOPolyCell* other);

  ZEOPolyBody* _PolyBody;
  const ZEOTolerance& _Tolerance;
  unsigned char _Force;
  ZEORef<ZEOSoftwareConfiguration> _Configuration;  // may be null
  Status _Status = NotRun;
  ZEOListPtrZEOQDPolyAnomaly _Errors;
};
