#pragma once

#include "WQ2CLAMP/ZEOColl.h"

// A heap of objects, which it doesn't own. Derived classes decide which of two objects ranks first. The order of equal
// ones is undefined.
class ZEO_KERNEL_API ZEOPriorityQueue {
 public:
  virtual ~ZEOPriorityQueue() = default;

  void buildHeap(const ZEORawCollPV& items);  // replaces the content
  void insert(void* item);
  void* deleteMin();  // removes and returns the item that ranks first, or null if there is none

 protected:
  virtual unsigned char IsBefore(const void* a, const void* b) const = 0;

 private:
  ZEORawCollPV _heap;
};
