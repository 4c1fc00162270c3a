/*
 * Writes trace texts that are indented by the nesting of blocks, if qdpolytracesactive reaches the
 * level of the text. The STA functions and ZEOQDPolyTraceBlock open a block, the END functions
 * close it, TRA writes at the current depth and TRANI without indentation. The depth belongs to
 * the thread, so a block must be closed in the thread that opened it, and with the same level.
 */
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"

#include <cstdarg>
#include <string>

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

namespace {

constexpr int DefaultLevel = 1;
constexpr int BlockIndentation = 2;

thread_local std::string Indentation;

// A switch value of 2 lets levels 1 and 2 through; 0 silences level 1 and above.
bool IsTraced(int level) { return ZEOQDPolyVars::qdpolytracesactive >= level; }

// Writes each text with a single call to the output, so that texts of several threads don't mix.
void Write(const char* before, const char* format, std::va_list arguments, const char* after = "") {
  ZEOKVXOutput::GetOut() << before + ZEOUnicodeString::FormatList(format, arguments) + after;
}

void OpenBlock(int level, const char* format, std::va_list arguments) {
  if (!IsTraced(level)) return;
  // The title is written before the indentation grows, so it stays one step left of the block's
  // contents.
  Write(Indentation.c_str(), format, arguments, "\n");
  Indentation.append(BlockIndentation, ' ');
}

void CloseBlock(int level) {
  // The length is a multiple of BlockIndentation, so a string that isn't empty can lose one step.
  // Without the test, an end without a traced start would make the unsigned size wrap around.
  if (IsTraced(level) && !Indentation.empty()) Indentation.resize(Indentation.size() - BlockIndentation);
}

void CloseBlock(int level, const char* format, std::va_list arguments) {
  // Closing first puts the final text at the depth of the title. An empty format closes the block
  // silently.
  CloseBlock(level);
  if (IsTraced(level) && *format) Write(Indentation.c_str(), format, arguments, "\n");
}

void Trace(int level, const char* before, const char* format, std::va_list arguments) {
  if (IsTraced(level)) Write(before, format, arguments);
}

}  // namespace

void QDPOLYSTA(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  OpenBlock(DefaultLevel, format, arguments);
  va_end(arguments);
}

void QDPOLYSTA(int level, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  OpenBlock(level, format, arguments);
  va_end(arguments);
}

void QDPOLYEND(int level) { CloseBlock(level); }

void QDPOLYEND(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  CloseBlock(DefaultLevel, format, arguments);
  va_end(arguments);
}

void QDPOLYEND(int level, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  CloseBlock(level, format, arguments);
  va_end(arguments);
}

void QDPOLYTRA(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  Trace(DefaultLevel, Indentation.c_str(), format, arguments);
  va_end(arguments);
}

void QDPOLYTRA(int level, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  Trace(level, Indentation.c_str(), format, arguments);
  va_end(arguments);
}

// No line break is added either, so a line can be put together from several calls.
void QDPOLYTRANI(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  Trace(DefaultLevel, "", format, arguments);
  va_end(arguments);
}

void QDPOLYTRANI(int level, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  Trace(level, "", format, arguments);
  va_end(arguments);
}

// The pointer is only good until the indentation of this thread changes.
const char* QDPOLYTRAINDENT() { return Indentation.c_str(); }

ZEOQDPolyTraceBlock::ZEOQDPolyTraceBlock(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  OpenBlock(DefaultLevel, format, arguments);
  va_end(arguments);
}
