#pragma once

#include "ZEOSysTS/ZEOExport.h"

class ZEOMathPlane;
class ZEOMathPoint;
class ZEOMathVector;
class ZEOUnicodeString;

// Width of the next item of an output only: `out << kvxsetw(6) << level`. Shorter items get blanks on their left.
struct kvxsetw {
  explicit kvxsetw(int width) : _width(width) {}
  int _width;
};

// Text stream for traces, dumps and reports. The same run writes the same text: no addresses, and "." as decimal sign
// in every locale. One write is not torn by another thread; lines of two threads may mix.
class ZEO_KERNEL_API ZEOKVXOutput {
 public:
  // The trace output of the process, for those who debug. It leads to the standard error output when the process was
  // started with "ZEOKVXDebugFacility", else nowhere, unless it is redirected into a text. Null ends that.
  static ZEOKVXOutput& GetOut();
  static void Redirect(ZEOUnicodeString* target);

  // An output of its own, for dumps: appends to the text.
  explicit ZEOKVXOutput(ZEOUnicodeString& target) : _target(&target) {}
  ZEOKVXOutput(const ZEOKVXOutput&) = delete;
  ZEOKVXOutput& operator=(const ZEOKVXOutput&) = delete;

  unsigned char IsTraceOutput() const { return this == &GetOut(); }
  // Whether the text goes anywhere. Whoever has to measure or count for a trace asks first.
  unsigned char IsOpen() const;

  ZEOKVXOutput& operator<<(const char* text);  // Null writes nothing.
  ZEOKVXOutput& operator<<(const ZEOUnicodeString& text);
  ZEOKVXOutput& operator<<(char character);
  ZEOKVXOutput& operator<<(unsigned char flag);  // As a number.
  ZEOKVXOutput& operator<<(short value);
  ZEOKVXOutput& operator<<(int value);
  ZEOKVXOutput& operator<<(unsigned int value);
  ZEOKVXOutput& operator<<(long long value);
  ZEOKVXOutput& operator<<(float value);
  ZEOKVXOutput& operator<<(double value);
  ZEOKVXOutput& operator<<(const ZEOMathPoint& point);
  ZEOKVXOutput& operator<<(const ZEOMathVector& vector);  // Directions too.
  ZEOKVXOutput& operator<<(const ZEOMathPlane& plane);    // Origin and normal.
  ZEOKVXOutput& operator<<(kvxsetw width);

  // By the rules of printf, at any length.
  ZEOKVXOutput& Print(const char* format, ...) __attribute__((format(printf, 2, 3)));

  // Significant digits of floating-point numbers until the next call, 6 at first. Answers the old value, so that a dump
  // can put it back.
  int SetPrecision(int digits);

 private:
  ZEOKVXOutput() = default;
  ZEOKVXOutput& WriteItem(const char* text);
  ZEOKVXOutput& WriteCoordinates(double x, double y, double z);

  ZEOUnicodeString* _target = nullptr;  // Null unless redirected.
  // Changed atomically, for several threads share the trace output.
  int _precision = 6;
  int _width = 0;  // Of the next item.
};

class ZEO_KERNEL_API ZEOKVXOutputColor {
 public:
  // Traces have no colours.
  static void SetTextColor(int text, int background);
};
