#pragma once

#include <memory>
#include <vector>

#include "ZEOSysTS/ZEOExport.h"

class ZEOKVXOperator;
class ZEOKVXProgressBar;
class ZEOSoftwareConfiguration;

// Reports the progress of a run to a progress bar, or to a part of it. Without a bar it does nothing and never stops.
class ZEO_KERNEL_API ZEOlsoProgressBarManager {
 public:
  // Uses the bar and the part of it that were given to the operator's implementation object.
  explicit ZEOlsoProgressBarManager(ZEOKVXOperator* owner);
  // Starts without a bar.
  explicit ZEOlsoProgressBarManager(ZEOSoftwareConfiguration* configuration);
  ZEOlsoProgressBarManager(const ZEOlsoProgressBarManager&) = delete;
  ZEOlsoProgressBarManager& operator=(const ZEOlsoProgressBarManager&) = delete;
  ~ZEOlsoProgressBarManager();

  void SetProgressBar(ZEOKVXProgressBar* bar, const char* text = nullptr);

  // Returns 0 if the user wants to stop.
  unsigned char SetProgress(double value, double maximum = 100.0, int flag = 0, int index = -1,
                            const char* text = nullptr);

  // Creates a bar whose 0 to 100 is this part of the bar, in percent; null without a bar. It is valid as long as this
  // manager.
  ZEOKVXProgressBar* CreateAChildProgressBar(double start, double end);

  // Assigns to the child operator a part of the parent's own part. Returns 0 if one of them has no implementation
  // object, or the parent has no bar.
  static unsigned char CreateAChildProgressBar(ZEOKVXOperator* parent, ZEOKVXOperator* child, double start, double end);

 private:
  ZEOKVXProgressBar* _Bar = nullptr;
  double _Start = 0.0;
  double _End = 100.0;
  std::vector<std::unique_ptr<ZEOKVXProgressBar>> _Children;
};
