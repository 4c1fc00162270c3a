#pragma once

#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

// Answers what depends on the level of a configuration or on the version of a record. Copies share the configuration.
class ZEO_KERNEL_API ZEOQDPolyVersioningHelp {
 public:
  explicit ZEOQDPolyVersioningHelp(ZEOSoftwareConfiguration* configuration = nullptr);
  void UpdateConfig(ZEOSoftwareConfiguration* configuration);
  // Works from now on with the shared configuration of that level and answers it.
  ZEOSoftwareConfiguration* UpdateLevel(short level);

  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration.Get(); }
  // Without a configuration the default level, which is not the newest.
  short GetLevel() const;
  unsigned char IsConfigLevelBestSoFar() const;

  // Lets a configuration variable force a feature: 0 changes nothing, below 0 clears the flag, 1 sets it at the newest
  // level only, 2 and more set it.
  void ForceUpdateActivationStatus(int forcingValue, unsigned char& flag) const;

  // Yes, unless an older record is replayed.
  static unsigned char IsKVXStreamVersionNewerThan(int version);

 private:
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
};
