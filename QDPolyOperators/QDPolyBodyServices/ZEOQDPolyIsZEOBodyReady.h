#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOPolyBody;
class ZEOPolyBodyDiagnosis;
class ZEOPolyBodyGeoDiagnosis;
class ZEOPolyCell;
class ZEOTolerance;

// Checks whether a polyhedral body can become a valid body. If it can't, names the cells at fault.
class ZEO_OPERATORS_API ZEOQDPolyIsZEOBodyReady {
 public:
  enum Status { NotRun = -1, Ready = 0, Diagnosed = 1, CheckFailed = 3 };

  // With `force`, the body is checked even if it has a certificate.
  ZEOQDPolyIsZEOBodyReady(ZEOPolyBody* body, const ZEOTolerance& tolerance, unsigned char force,
                          ZEOSoftwareConfiguration* configuration);
  ZEOQDPolyIsZEOBodyReady(const ZEOQDPolyIsZEOBodyReady&) = delete;
  ZEOQDPolyIsZEOBodyReady& operator=(const ZEOQDPolyIsZEOBodyReady&) = delete;
  ~ZEOQDPolyIsZEOBodyReady();

  // Returns the status.
  int Run();
  // Converts the diagnoses in the body's attributes into anomalies. `Run` does this if necessary.
  void ParseDiagnoses();

  // Appends all anomalies, including warnings, each with a reference for the caller.
  void GetErrors(ZEOListPtrZEOQDPolyAnomaly& errors) const;
  // Appends nothing: everything that is found on a body that isn't ready counts as an error.
  void GetWarnings(ZEOListPtrZEOQDPolyAnomaly&) const {}

 private:
  void ParseTopDiag(const ZEOPolyBodyDiagnosis& diagnosis);
  void ParseGeoDiag(const ZEOPolyBodyGeoDiagnosis& diagnosis);
  // Add an anomaly for each table entry that is set in the error word. Without a cell, the word is that of the body.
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
