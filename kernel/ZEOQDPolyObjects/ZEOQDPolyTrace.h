#pragma once

#include "ZEOSysTS/ZEOExport.h"

// Traces of the operators, written to the trace output. They appear if `ZEOQDPolyVars::qdpolytracesactive` is at least
// their level: 1 by default, and 0 always. Formats follow the rules of printf. Each thread has its own indentation.

// Opens a block with one line, to which the line end is added. What follows is indented by two more blanks.
ZEO_KERNEL_API void QDPOLYSTA(const char* format, ...) __attribute__((format(printf, 1, 2)));
ZEO_KERNEL_API void QDPOLYSTA(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));

// Closes the block that was opened with the same level, and then writes the line, if any.
ZEO_KERNEL_API void QDPOLYEND(int level = 1);
ZEO_KERNEL_API void QDPOLYEND(const char* format, ...) __attribute__((format(printf, 1, 2)));
ZEO_KERNEL_API void QDPOLYEND(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));

// Writes an indented text, which has to contain its line end.
ZEO_KERNEL_API void QDPOLYTRA(const char* format, ...) __attribute__((format(printf, 1, 2)));
ZEO_KERNEL_API void QDPOLYTRA(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));

// Writes a text without indentation, which continues the line.
ZEO_KERNEL_API void QDPOLYTRANI(const char* format, ...) __attribute__((format(printf, 1, 2)));
ZEO_KERNEL_API void QDPOLYTRANI(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));

// Returns the blanks of the current indentation, for lines that are written without these functions. Valid until the
// next block.
ZEO_KERNEL_API const char* QDPOLYTRAINDENT();

// A trace block that ends with its scope, even if an error is thrown.
class ZEO_KERNEL_API ZEOQDPolyTraceBlock {
 public:
  explicit ZEOQDPolyTraceBlock(const char* format, ...) __attribute__((format(printf, 2, 3)));
  ZEOQDPolyTraceBlock(const ZEOQDPolyTraceBlock&) = delete;
  ZEOQDPolyTraceBlock& operator=(const ZEOQDPolyTraceBlock&) = delete;
  ~ZEOQDPolyTraceBlock() { QDPOLYEND(); }
};
