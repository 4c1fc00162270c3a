#pragma once

#include <cstddef>

#include "ZEOSysTS/ZEOExport.h"

// Memory for the objects of one class. Unlike the ordinary heap, a pool without memory answers null:
// `new` then gives null without running the constructor.
class ZEOClassPool;

inline constexpr int zeokvxPoolTEMP = 0;

// The size is only a hint: larger derived classes are served too.
ZEO_KERNEL_API ZEOClassPool* zeokvxinit(std::size_t size, int alignment, int growth, const char* className,
                                        int category);
// Null when there is no memory or no pool.
ZEO_KERNEL_API void* zeokvxnew(ZEOClassPool* pool, std::size_t size) noexcept;
ZEO_KERNEL_API void zeokvxdel(ZEOClassPool* pool, void* object) noexcept;

// One line in a class body: its objects come from a pool of their own, made on first use. What follows is public.
#define ZEO_CLASS_POOL(Class)                                                                   \
 public:                                                                                        \
  static void* operator new(std::size_t size) noexcept { return zeokvxnew(ClassPool(), size); } \
  static void operator delete(void* object) noexcept { zeokvxdel(ClassPool(), object); }        \
  static ZEOClassPool* ClassPool() {                                                            \
    static ZEOClassPool* const pool = zeokvxinit(sizeof(Class), 8, 3, #Class, zeokvxPoolTEMP);  \
    return pool;                                                                                \
  }
