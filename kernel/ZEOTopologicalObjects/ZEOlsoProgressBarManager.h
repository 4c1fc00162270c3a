#pragma once

#include <memory>
#include <vector>

#include "ZEOSysTS/ZEOExport.h"

class ZEOKVXOperator;
class ZEOKVXProgressBar;
class ZEOSoftwareConfiguration;

// Reports the progress of a run to a progress bar, or to a share of it. Without a bar it accepts everything.
class ZEO_KERNEL_API ZEOlsoProgressBarManager {
 public:
  // With the bar and share that were given to the operator's implementation object.
  explicit ZEOlsoProgressBarManager(ZEOKVXOperator* owner);
  // Without bar.
  explicit ZEOlsoProgressBarManager(ZEOSoftwareConfiguration* configuration);
  ZEOlsoProgressBarManager(const ZEOlsoProgressBarManager&) = delete;
  ZEOlsoProgressBarManager& operator=(const ZEOlsoProgressBarManager&) = delete;
  ~ZEOlsoProgressBarManager();

  void SetProgressBar(ZEOKVXProgressBar* bar, const char* text = nullptr);

  // No when the user wants to stop.
  unsigned char SetProgress(double value, double maximum = 100.0, int flag = 0, int index = -1,
                            const char* text = nullptr);

  // A bar whose 0 to 100 is this share, in percent; null without a bar. It lives as long as this manager.
  ZEOKVXProgressBar* CreateAChildProgressBar(double start, double end);

  // Gives the child operator this share of the parent's own share; no when one of them has no implementation object or
  // the parent no bar.
  static unsigned char CreateAChildProgressBar(ZEOKVXOperator* parent, ZEOKVXOperator* child, double start, double end);

 private:
  ZEOKVXProgressBar* _Bar = nullptr;
  double _Start = 0.0;
  double _End = 100.0;
  std::vector<std::unique_ptr<ZEOKVXProgressBar>> _Children;
};
