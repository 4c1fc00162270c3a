#include "ZEOMathematics/ZEOClassPool.h"

#include <cstdlib>

// The ordinary heap is good enough for all classes, so they share one pool.
class ZEOClassPool {};

ZEOClassPool* zeokvxinit(std::size_t, int, int, const char*, int) {
  static ZEOClassPool heap;
  return &heap;
}

void* zeokvxnew(ZEOClassPool* pool, std::size_t size) noexcept { return pool ? std::malloc(size) : nullptr; }

void zeokvxdel(ZEOClassPool*, void* object) noexcept { std::free(object); }
