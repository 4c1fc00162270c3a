/*
 * Derives decisions from the level of a held configuration and from the stream version.
 * UpdateConfig and UpdateLevel replace that configuration, and later answers of GetLevel, and of
 * the methods built on it, follow the new one.
 */
#include "ZEOQDPolyUtilities/ZEOQDPolyVersioningHelp.h"

#include "ZEOGeometricObjects/ZEOKVXStream.h"

ZEOQDPolyVersioningHelp::ZEOQDPolyVersioningHelp(ZEOSoftwareConfiguration* configuration)
    : _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

void ZEOQDPolyVersioningHelp::UpdateConfig(ZEOSoftwareConfiguration* configuration) {
  _Configuration = ZEORef<ZEOSoftwareConfiguration>::Share(configuration);
}

ZEOSoftwareConfiguration* ZEOQDPolyVersioningHelp::UpdateLevel(short level) {
  _Configuration.Reset(GetKVXSoftwareConfiguration(level));
  return _Configuration.Get();
}

short ZEOQDPolyVersioningHelp::GetLevel() const {
  if (!_Configuration) return ZEOKVXDefaultLevel;
  return static_cast<short>(GetKVXLevel(_Configuration.Get(), "ZEOQDPolyVersioningHelp"));
}

unsigned char ZEOQDPolyVersioningHelp::IsConfigLevelBestSoFar() const { return GetLevel() >= GetNHVKVXLevel(); }

void ZEOQDPolyVersioningHelp::ForceUpdateActivationStatus(int forcingValue, unsigned char& flag) const {
  if (forcingValue < 0) {
    flag = 0;
  } else if (forcingValue > 1 || (forcingValue == 1 && IsConfigLevelBestSoFar())) {
    flag = 1;
  }
}

unsigned char ZEOQDPolyVersioningHelp::IsKVXStreamVersionNewerThan(int version) {
  // The comparison is strict: at stream version 5, asking for 4 gives 1 and asking for 5 gives 0.
  return ZEOKVXGetStreamVersion() > version;
}
