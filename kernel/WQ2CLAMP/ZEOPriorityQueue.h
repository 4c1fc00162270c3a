#pragma once

#include "WQ2CLAMP/ZEOColl.h"

// A heap of objects that it doesn't own. The deriving class says which of two ranks first; order among equals is free.
class ZEO_KERNEL_API ZEOPriorityQueue {
 public:
  virtual ~ZEOPriorityQueue() = default;

  void buildHeap(const ZEORawCollPV& items);  // Replaces the content.
  void insert(void* item);
  void* deleteMin();  // Takes out the item that ranks first; null when empty.

 protected:
  virtual unsigned char IsBefore(const void* a, const void* b) const = 0;

 private:
  ZEORawCollPV _heap;
};
