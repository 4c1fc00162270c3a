#pragma once

#include "ZEOSysTS/ZEOExport.h"

// Traces of the operators, written to the trace output. They appear when `ZEOQDPolyVars::qdpolytracesactive` is at
// least their level: 1 when none is given, 0 always. Formats follow the rules of printf. Each thread has its own
// indentation.

// Opens a block with one line, which ends by itself. What follows is indented by two more blanks.
ZEO_KERNEL_API void QDPOLYSTA(const char* format, ...) __attribute__((format(printf, 1, 2)));
ZEO_KERNEL_API void QDPOLYSTA(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));

// Closes the block opened with the same level, then writes the line, if any.
ZEO_KERNEL_API void QDPOLYEND(int level = 1);
ZEO_KERNEL_API void QDPOLYEND(const char* format, ...) __attribute__((format(printf, 1, 2)));
ZEO_KERNEL_API void QDPOLYEND(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));

// A text behind the indentation. It brings its own line end.
ZEO_KERNEL_API void QDPOLYTRA(const char* format, ...) __attribute__((format(printf, 1, 2)));
ZEO_KERNEL_API void QDPOLYTRA(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));

// The same without indentation: goes on in the line.
ZEO_KERNEL_API void QDPOLYTRANI(const char* format, ...) __attribute__((format(printf, 1, 2)));
ZEO_KERNEL_API void QDPOLYTRANI(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));

// The blanks of the present indentation, for lines written without these functions. Good until the next block.
ZEO_KERNEL_API const char* QDPOLYTRAINDENT();

// A trace block for a scope that an error may leave.
class ZEO_KERNEL_API ZEOQDPolyTraceBlock {
 public:
  explicit ZEOQDPolyTraceBlock(const char* format, ...) __attribute__((format(printf, 2, 3)));
  ZEOQDPolyTraceBlock(const ZEOQDPolyTraceBlock&) = delete;
  ZEOQDPolyTraceBlock& operator=(const ZEOQDPolyTraceBlock&) = delete;
  ~ZEOQDPolyTraceBlock() { QDPOLYEND(); }
};
