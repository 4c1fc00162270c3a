#include "WQ2CLAMP/ZEOPriorityQueue.h"

#include <algorithm>

// Standard heaps have the greatest item in front, so the comparison is reversed here.

void ZEOPriorityQueue::buildHeap(const ZEORawCollPV& items) {
  _heap = items;
  std::make_heap(_heap.begin(), _heap.end(), [this](void* a, void* b) { return IsBefore(b, a) != 0; });
}

void ZEOPriorityQueue::insert(void* item) {
  _heap.Append(item);
  std::push_heap(_heap.begin(), _heap.end(), [this](void* a, void* b) { return IsBefore(b, a) != 0; });
}

void* ZEOPriorityQueue::deleteMin() {
  if (_heap.Size() == 0) return nullptr;
  std::pop_heap(_heap.begin(), _heap.end(), [this](void* a, void* b) { return IsBefore(b, a) != 0; });
  void* first = _heap.Last();
  _heap.RemoveAt(_heap.Size());
  return first;
}
