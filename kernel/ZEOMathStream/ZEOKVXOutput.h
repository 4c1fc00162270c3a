#pragma once

#include "ZEOSysTS/ZEOExport.h"

class ZEOMathPlane;
class ZEOMathPoint;
class ZEOMathVector;
class ZEOUnicodeString;

// The width of only the next item of an output: `out << kvxsetw(6) << level`. Shorter items get blanks on their left.
struct kvxsetw {
  explicit kvxsetw(int width) : _width(width) {}
  int _width;
};

// A text stream for traces, dumps and reports. The same run always writes the same text: there are no addresses, and
// the decimal sign is "." in every locale. A single write isn't split by other threads, but lines of two threads may
// mix.
class ZEO_KERNEL_API ZEOKVXOutput {
 public:
  // The trace output of the process, for debugging. It leads to the standard error output if the process was started
  // with "ZEOKVXDebugFacility", otherwise nowhere. `Redirect` leads it into a text instead, until it is called with
  // null.
  static ZEOKVXOutput& GetOut();
  static void Redirect(ZEOUnicodeString* target);

  // Creates an output for dumps, which appends to the text.
  explicit ZEOKVXOutput(ZEOUnicodeString& target) : _target(&target) {}
  ZEOKVXOutput(const ZEOKVXOutput&) = delete;
  ZEOKVXOutput& operator=(const ZEOKVXOutput&) = delete;

  unsigned char IsTraceOutput() const { return this == &GetOut(); }
  // Returns whether the text is written anywhere. Test this before you measure or count something only for a trace.
  unsigned char IsOpen() const;

  ZEOKVXOutput& operator<<(const char* text);  // null writes nothing
  ZEOKVXOutput& operator<<(const ZEOUnicodeString& text);
  ZEOKVXOutput& operator<<(char character);
  ZEOKVXOutput& operator<<(unsigned char flag);  // as a number
  ZEOKVXOutput& operator<<(short value);
  ZEOKVXOutput& operator<<(int value);
  ZEOKVXOutput& operator<<(unsigned int value);
  ZEOKVXOutput& operator<<(long long value);
  ZEOKVXOutput& operator<<(float value);
  ZEOKVXOutput& operator<<(double value);
  ZEOKVXOutput& operator<<(const ZEOMathPoint& point);
  ZEOKVXOutput& operator<<(const ZEOMathVector& vector);  // directions, too
  ZEOKVXOutput& operator<<(const ZEOMathPlane& plane);    // origin and normal
  ZEOKVXOutput& operator<<(kvxsetw width);

  // Works like printf, for texts of any length.
  ZEOKVXOutput& Print(const char* format, ...) __attribute__((format(printf, 2, 3)));

  // Sets the number of significant digits of floating-point numbers, 6 by default, until the next call. Returns the
  // former value, so that a dump can restore it.
  int SetPrecision(int digits);

 private:
  ZEOKVXOutput() = default;
  ZEOKVXOutput& WriteItem(const char* text);
  ZEOKVXOutput& WriteCoordinates(double x, double y, double z);

  ZEOUnicodeString* _target = nullptr;  // null unless redirected
  // Changed atomically, since several threads share the trace output.
  int _precision = 6;
  int _width = 0;  // of the next item
};

class ZEO_KERNEL_API ZEOKVXOutputColor {
 public:
  // Does nothing, since traces have no colours.
  static void SetTextColor(int text, int background);
};
