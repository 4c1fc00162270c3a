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

  // Returns the first position of `part` from `start` on, or -1 if there is none.
  int SearchSubString(const ZEOUnicodeString& part, int start = 0) const;
  // Length -1 means "to the end". Limits outside the text are clamped.
  ZEOUnicodeString SubString(int start, int length = -1) const;
  // Returns the number of replacements. An empty part replaces nothing.
  int ReplaceAll(const ZEOUnicodeString& part, const ZEOUnicodeString& by);
  // Only changes the letters A to Z.
  void ToLower();
  // Removes every occurrence.
  void Strip(char character);
  // Splits the text at any of these characters. Empty items are left out.
  ZEOColl<ZEOUnicodeString> Split(const char* separators) const;

  // Return the number at the start of the text. Leading blanks and what follows the number are skipped. Without a
  // number, they return 0, and `*read` is 0. For a number out of range, they return the nearest limit. The decimal sign
  // is "." in every locale.
  int ToInt(unsigned char* read = nullptr) const;
  double ToDouble(unsigned char* read = nullptr) const;

  // Works like printf, for texts of any length, and always with "." as the decimal sign. Texts are passed as CStr().
  static ZEOUnicodeString Format(const char* format, ...) __attribute__((format(printf, 1, 2)));
  static ZEOUnicodeString FormatList(const char* format, std::va_list arguments);

 private:
  std::string _text;
};

using ZEOString = ZEOUnicodeString;
