/*
 * Turns texts, numbers and geometry into text items and appends them to a target string or,
 * without one, to stderr if debugging is available. The << operators end in WriteItem, which
 * applies the pending width and writes. Precision and width are accessed atomically, while a mutex
 * guards the target of the trace output. The lock covers one item, so items of several threads can
 * mix within a chain of <<.
 */
#include "ZEOMathStream/ZEOKVXOutput.h"

#include <atomic>
#include <charconv>
#include <cstdarg>
#include <cstdio>
#include <mutex>

#include "ZEOMathematics/ZEOMathDebug.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

namespace {

// Formats like "%g" with that many significant digits, but with "." in every locale.
template <class Number>
ZEOUnicodeString TextOf(Number value, int precision) {
  constexpr int MostDigits = 400;  // enough for all digits of any number
  char text[MostDigits + 20];
  const int digits = precision < MostDigits ? precision : MostDigits;
  *std::to_chars(text, text + sizeof text - 1, value, std::chars_format::general, digits).ptr = 0;
  return text;
}

// Guards the target of the trace output, since threads write to it while a test redirects it.
std::mutex& TraceMutex() {
  // Created on first use, so that output during static initialisation finds it ready.
  static std::mutex mutex;
  return mutex;
}

}  // namespace

ZEOKVXOutput& ZEOKVXOutput::GetOut() {
  static ZEOKVXOutput trace;
  return trace;
}

// The string isn't copied, so it must live until a further call, for example with null, ends the
// redirection.
void ZEOKVXOutput::Redirect(ZEOUnicodeString* target) {
  const std::lock_guard lock(TraceMutex());
  GetOut()._target = target;
}

unsigned char ZEOKVXOutput::IsOpen() const {
  if (ZEOKVXDebugAvailable()) return 1;
  const std::lock_guard lock(TraceMutex());
  return _target != nullptr;
}

int ZEOKVXOutput::SetPrecision(int digits) { return std::atomic_ref(_precision).exchange(digits); }

// Takes the width and resets it in one step, so it pads a single item: with width 6, "2.5" gets
// three spaces in front. A longer item is written uncut.
ZEOKVXOutput& ZEOKVXOutput::WriteItem(const char* text) {
  ZEOUnicodeString item = text;
  for (int missing = std::atomic_ref(_width).exchange(0) - item.Length(); missing > 0; --missing) item = " " + item;

  std::unique_lock lock(TraceMutex(), std::defer_lock);
  if (IsTraceOutput()) lock.lock();
  if (_target) {
    *_target += item;
  } else if (ZEOKVXDebugAvailable()) {
    std::fputs(item.CStr(), stderr);
  }
  return *this;
}

// Null writes nothing and leaves the width for the next item, whereas an empty text uses it up.
ZEOKVXOutput& ZEOKVXOutput::operator<<(const char* text) { return text ? WriteItem(text) : *this; }

ZEOKVXOutput& ZEOKVXOutput::operator<<(const ZEOUnicodeString& text) { return WriteItem(text.CStr()); }

ZEOKVXOutput& ZEOKVXOutput::operator<<(char character) {
  const char text[] = {character, 0};
  return WriteItem(text);
}

ZEOKVXOutput& ZEOKVXOutput::operator<<(unsigned char flag) { return *this << static_cast<int>(flag); }

ZEOKVXOutput& ZEOKVXOutput::operator<<(short value) { return *this << static_cast<int>(value); }

ZEOKVXOutput& ZEOKVXOutput::operator<<(int value) { return *this << static_cast<long long>(value); }

// A long long holds every unsigned int, so 4294967295 isn't shown as -1.
ZEOKVXOutput& ZEOKVXOutput::operator<<(unsigned int value) { return *this << static_cast<long long>(value); }

ZEOKVXOutput& ZEOKVXOutput::operator<<(long long value) {
  return WriteItem(ZEOUnicodeString::Format("%lld", value).CStr());
}

ZEOKVXOutput& ZEOKVXOutput::operator<<(float value) { return *this << static_cast<double>(value); }

ZEOKVXOutput& ZEOKVXOutput::operator<<(double value) {
  return WriteItem(TextOf(value, std::atomic_ref(_precision)).CStr());
}

// Joins the coordinates to one item, so that the width applies to the whole text and no other
// thread writes in between.
ZEOKVXOutput& ZEOKVXOutput::WriteCoordinates(double x, double y, double z) {
  const int precision = std::atomic_ref(_precision);
  return *this << "(" + TextOf(x, precision) + ", " + TextOf(y, precision) + ", " + TextOf(z, precision) + ")";
}

ZEOKVXOutput& ZEOKVXOutput::operator<<(const ZEOMathPoint& point) {
  return WriteCoordinates(point.GetX(), point.GetY(), point.GetZ());
}

ZEOKVXOutput& ZEOKVXOutput::operator<<(const ZEOMathVector& vector) {
  return WriteCoordinates(vector.GetX(), vector.GetY(), vector.GetZ());
}

// Writes three items, so a width pads only the origin.
ZEOKVXOutput& ZEOKVXOutput::operator<<(const ZEOMathPlane& plane) {
  return *this << plane.GetOrigin() << " " << plane.GetNormal();
}

ZEOKVXOutput& ZEOKVXOutput::operator<<(kvxsetw width) {
  std::atomic_ref(_width).store(width._width);
  return *this;
}

ZEOKVXOutput& ZEOKVXOutput::Print(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  const ZEOUnicodeString text = ZEOUnicodeString::FormatList(format, arguments);
  va_end(arguments);
  return *this << text;
}

void ZEOKVXOutputColor::SetTextColor(int, int) {}
