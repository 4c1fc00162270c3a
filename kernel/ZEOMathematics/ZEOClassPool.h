#pragma once

#include <cstddef>

#include "ZEOSysTS/ZEOExport.h"

// Memory for the objects of one class. If a pool has no memory, `new` returns null without running the constructor,
// unlike on the ordinary heap.
class ZEOClassPool;

inline constexpr int zeokvxPoolTEMP = 0;

// `size` is only a hint: objects of larger derived classes are possible, too.
ZEO_KERNEL_API ZEOClassPool* zeokvxinit(std::size_t size, int alignment, int growth, const char* className,
                                        int category);
// Returns null if there is no memory or no pool.
ZEO_KERNEL_API void* zeokvxnew(ZEOClassPool* pool, std::size_t size) noexcept;
ZEO_KERNEL_API void zeokvxdel(ZEOClassPool* pool, void* object) noexcept;

// One line in a class body. The class gets its own pool, which is created on first use. What follows in the body is
// public.
#define ZEO_CLASS_POOL(Class)                                                                   \
 public:                                                                                        \
  static void* operator new(std::size_t size) noexcept { return zeokvxnew(ClassPool(), size); } \
  static void operator delete(void* object) noexcept { zeokvxdel(ClassPool(), object); }        \
  static ZEOClassPool* ClassPool() {                                                            \
    static ZEOClassPool* const pool = zeokvxinit(sizeof(Class), 8, 3, #Class, zeokvxPoolTEMP);  \
    return pool;                                                                                \
  }
