#pragma once

#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

// Decides what depends on the level of a configuration, or on the version of a record. Copies share the configuration.
class ZEO_KERNEL_API ZEOQDPolyVersioningHelp {
 public:
  explicit ZEOQDPolyVersioningHelp(ZEOSoftwareConfiguration* configuration = nullptr);
  void UpdateConfig(ZEOSoftwareConfiguration* configuration);
  // Uses the shared configuration of that level from now on, and returns it.
  ZEOSoftwareConfiguration* UpdateLevel(short level);

  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration.Get(); }
  // Without a configuration, returns the default level, which isn't the newest.
  short GetLevel() const;
  unsigned char IsConfigLevelBestSoFar() const;

  // Lets a configuration variable force a feature: 0 changes nothing, below 0 clears the flag, 1 sets it only at the
  // newest level, and 2 or more always set it.
  void ForceUpdateActivationStatus(int forcingValue, unsigned char& flag) const;

  // Returns 1 unless an older record is replayed.
  static unsigned char IsKVXStreamVersionNewerThan(int version);

 private:
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
};
