/*
 * Hands out configurations that are shared by level and counted by reference.
 * GetKVXSoftwareConfiguration creates each on first request and keeps it in a map; callers return
 * theirs with ZEOSoftwareConfigurationRelease.
 */
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace {

constexpr short NewestLevel = 11800;

}  // namespace

ZEOSoftwareConfiguration::ZEOSoftwareConfiguration() : ZEOSoftwareConfiguration(ZEOKVXDefaultLevel) {}

ZEOSoftwareConfiguration::ZEOSoftwareConfiguration(short level) : _level(level) {}

ZEOSoftwareConfiguration::~ZEOSoftwareConfiguration() = default;

int GetKVXLevel(const ZEOSoftwareConfiguration* configuration, const char*) {
  return configuration ? configuration->_level : 0;
}

ZEOSoftwareConfiguration* GetKVXSoftwareConfiguration(short level) {
  if (level < 1) return nullptr;
  static std::mutex mutex;
  static std::map<short, ZEORef<ZEOSoftwareConfiguration>> configurations;

  // Higher levels share the newest configuration: 12000 becomes 11800.
  const short known = std::min(level, NewestLevel);
  const std::lock_guard lock(mutex);
  ZEORef<ZEOSoftwareConfiguration>& shared = configurations[known];
  if (!shared) shared.Reset(new ZEOSoftwareConfiguration(known));
  // The temporary copy adds a reference, which Detach leaves to the caller. The map keeps its own.
  return ZEORef(shared).Detach();
}

short GetNHVKVXLevel() { return NewestLevel; }

void ZEOSoftwareConfigurationAddRef(ZEOSoftwareConfiguration* configuration) {
  if (configuration) configuration->AddRef();
}

void ZEOSoftwareConfigurationRelease(ZEOSoftwareConfiguration* configuration) {
  if (configuration) configuration->Release();
}
