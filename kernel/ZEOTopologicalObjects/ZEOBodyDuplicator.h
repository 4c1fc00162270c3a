#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"

// Copies a body into a new one that shares with it everything that wasn't touched. Created by
// `ZEOBody::CreateDuplicator`.
//
// Touched cells (`ZEOCell::Touch`) and all cells that they bound are copied, with the same geometry and the same
// lying-on links. Domains that contain a copied cell are copied, too; all other cells and domains are shared.
class ZEO_KERNEL_API ZEOBodyDuplicator : public ZEOKVXUnknown {
 public:
  ZEOBodyDuplicator(ZEOBody& source, ZEOBody& target, const ZEOTopData& topData);

  // With 1, every cell is copied.
  void SetFullDuplication(int on) { _IsFull = on; }

  // Returns 1 on success and 0 on failure, unlike operators. If there is a journal, each copied cell is reported as a
  // modification.
  int Run();
  // Returns the copy of a cell or domain, the object itself if it is shared, or null if the source doesn't contain it.
  ZEOTopology* GetImage(const ZEOTopology& original) const;

 protected:
  ~ZEOBodyDuplicator() override;

 private:
  class Copier;

  ZEOBody& _Source;
  ZEOBody& _Target;
  ZEOTopData _TopData;
  int _IsFull = 0;
  std::unique_ptr<Copier> _Copier;  // of the last run; holds the images
};
