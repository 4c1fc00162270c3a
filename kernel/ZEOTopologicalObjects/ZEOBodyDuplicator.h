#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"

// Copies a body into a new one, which shares with it what was not touched. `ZEOBody::CreateDuplicator` makes it.
//
// Touched cells (`ZEOCell::Touch`) and every cell that they bound get new cells, on the same geometry and with the same
// lying-on links. Domains that hold a new cell are new; all other cells and domains are shared.
class ZEO_KERNEL_API ZEOBodyDuplicator : public ZEOKVXUnknown {
 public:
  ZEOBodyDuplicator(ZEOBody& source, ZEOBody& target, const ZEOTopData& topData);

  // 1: every cell gets a new one.
  void SetFullDuplication(int on) { _IsFull = on; }

  // Not 0 when the copy was made, unlike the operators' codes. With a journal, each new cell is reported as a
  // modification.
  int Run();
  // A shared cell or domain is its own image; null for what the source does not hold.
  ZEOTopology* GetImage(const ZEOTopology& original) const;

 protected:
  ~ZEOBodyDuplicator() override;

 private:
  class Copier;

  ZEOBody& _Source;
  ZEOBody& _Target;
  ZEOTopData _TopData;
  int _IsFull = 0;
  std::unique_ptr<Copier> _Copier;  // Of the last run; knows the images.
};
