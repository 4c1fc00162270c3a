#pragma once

#include <cstdarg>
#include <string>

#include "ZEOSysTS/ZEOExport.h"

template <class T>
class ZEOColl;

// UTF-8 text. Positions and lengths count characters; positions start at 0.
// Operations that change a text change it in place.
class ZEO_KERNEL_API ZEOUnicodeString {
 public:
  ZEOUnicodeString(const char* text = nullptr) {
    if (text) _text = text;
  }

  // Valid until the text changes.
  const char* CStr() const { return _text.c_str(); }
  int Length() const;
  unsigned char IsEmpty() const { return _text.empty(); }
  void Clear() { _text.clear(); }

  void Append(const ZEOUnicodeString& text) { _text += text._text; }
  ZEOUnicodeString& operator+=(const ZEOUnicodeString& text) {
    _text += text._text;
    return *this;
  }
  friend ZEOUnicodeString operator+(ZEOUnicodeString first, const ZEOUnicodeString& second) {
    first += second;
    return first;
  }
  friend bool operator==(const ZEOUnicodeString& first, const ZEOUnicodeString& second) {
    return first._text == second._text;
  }

  // First position of the part from start on, -1 when absent.
  int SearchSubString(const ZEOUnicodeString& part, int start = 0) const;
  // Length -1 means "to the end"; limits are clamped.
  ZEOUnicodeString SubString(int start, int length = -1) const;
  // Answers how many were replaced; an empty part replaces nothing.
  int ReplaceAll(const ZEOUnicodeString& part, const ZEOUnicodeString& by);
  // Letters a to z only.
  void ToLower();
  // Removes every occurrence.
  void Strip(char character);
  // Cuts at any of these characters; empty items are left out.
  ZEOColl<ZEOUnicodeString> Split(const char* separators) const;

  // The number at the start; leading blanks and what follows the number are skipped. Without a number: 0, and *read is
  // 0. Out of range: the nearest limit. The decimal sign is "." in every locale.
  int ToInt(unsigned char* read = nullptr) const;
  double ToDouble(unsigned char* read = nullptr) const;

  // By the rules of printf, at any length and with "." as decimal sign. Texts are passed as CStr().
  static ZEOUnicodeString Format(const char* format, ...) __attribute__((format(printf, 1, 2)));
  static ZEOUnicodeString FormatList(const char* format, std::va_list arguments);

 private:
  std::string _text;
};

using ZEOString = ZEOUnicodeString;
