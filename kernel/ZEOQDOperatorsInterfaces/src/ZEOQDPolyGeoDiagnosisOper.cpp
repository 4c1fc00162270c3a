#include "ZEOQDOperatorsInterfaces/ZEOQDPolyGeoDiagnosisOper.h"

ZEOQDPolyGeoDiagnosisOper* ZEOCreatePolyGeoDiagnosisOper(ZEOGeoFactory*, ZEOSoftwareConfiguration*, ZEOBody*) {
  return nullptr;
}
