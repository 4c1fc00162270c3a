#include "ZEOSysTS/ZEOUnicodeString.h"

#include <locale.h>

#include <charconv>
#include <cstdarg>
#include <cstdio>
#include <limits>
#include <locale>
#include <sstream>
#include <string_view>

namespace {

// Returns where the next character starts: at the next byte that isn't a continuation byte (10xxxxxx).
std::size_t NextCharacter(const std::string& text, std::size_t byte) {
  do ++byte;
  while (byte < text.size() && (text[byte] & 0xC0) == 0x80);
  return byte;
}

int CountCharacters(const std::string& text, std::size_t from, std::size_t to) {
  int count = 0;
  for (std::size_t byte = from; byte < to; byte = NextCharacter(text, byte)) ++count;
  return count;
}

// Returns the byte where the character at that position starts, or the end of the text for positions behind it.
std::size_t ByteOfCharacter(const std::string& text, int position, std::size_t from = 0) {
  std::size_t byte = from;
  for (; position > 0 && byte < text.size(); --position) byte = NextCharacter(text, byte);
  return byte;
}

// Returns the text without leading blanks, and without a "+", which std::from_chars doesn't accept.
std::string_view StartOfNumber(const std::string& text) {
  const std::size_t start = text.find_first_not_of(" \t\r\n\f\v");
  if (start == std::string::npos) return {};
  std::string_view number = std::string_view(text).substr(start);
  const bool plusBeforeNumber = number.size() > 1 && number[0] == '+' && number[1] != '-';
  return plusBeforeNumber ? number.substr(1) : number;
}

// As long as this object exists, the thread formats numbers by the rules of the locale "C", whatever the host has
// chosen.
class PlainLocale {
 public:
  PlainLocale() : _former(uselocale(Plain())) {}
  ~PlainLocale() { uselocale(_former); }

 private:
  static locale_t Plain() {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    return plain;
  }
  locale_t _former;
};

}  // namespace

int ZEOUnicodeString::Length() const { return CountCharacters(_text, 0, _text.size()); }

int ZEOUnicodeString::SearchSubString(const ZEOUnicodeString& part, int start) const {
  const std::size_t found = _text.find(part._text, ByteOfCharacter(_text, start));
  return found == std::string::npos ? -1 : CountCharacters(_text, 0, found);
}

ZEOUnicodeString ZEOUnicodeString::SubString(int start, int length) const {
  const std::size_t first = ByteOfCharacter(_text, start);
  const std::size_t end = length < 0 ? _text.size() : ByteOfCharacter(_text, length, first);
  ZEOUnicodeString part;
  part._text = _text.substr(first, end - first);
  return part;
}

int ZEOUnicodeString::ReplaceAll(const ZEOUnicodeString& part, const ZEOUnicodeString& by) {
  if (part.IsEmpty()) return 0;
  int count = 0;
  std::string replaced;
  std::size_t rest = 0;
  for (std::size_t found; (found = _text.find(part._text, rest)) != std::string::npos; ++count) {
    replaced.append(_text, rest, found - rest).append(by._text);
    rest = found + part._text.size();
  }
  replaced.append(_text, rest);
  _text.swap(replaced);
  return count;
}

void ZEOUnicodeString::ToLower() {
  for (char& letter : _text) {
    if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
  }
}

void ZEOUnicodeString::Strip(char character) { std::erase(_text, character); }

int ZEOUnicodeString::ToInt(unsigned char* read) const {
  const std::string_view number = StartOfNumber(_text);
  int value = 0;
  const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), value);
  if (read) *read = error != std::errc::invalid_argument;
  if (error != std::errc::result_out_of_range) return value;
  return number[0] == '-' ? std::numeric_limits<int>::min() : std::numeric_limits<int>::max();
}

double ZEOUnicodeString::ToDouble(unsigned char* read) const {
  const std::string_view number = StartOfNumber(_text);
  // "inf" and "nan" aren't accepted as numbers.
  const std::size_t first = number.find_first_not_of('-');
  const bool startsWithDigit = first <= 1 && std::string_view("0123456789.").find(number[first]) != std::string::npos;
  double value = 0;
  std::from_chars_result result{number.data(), std::errc::invalid_argument};
  if (startsWithDigit) result = std::from_chars(number.data(), number.data() + number.size(), value);
  if (read) *read = result.ec != std::errc::invalid_argument;
  if (result.ec == std::errc::result_out_of_range) {
    // A stream distinguishes too large numbers from too small ones: it returns the largest number or 0.
    std::istringstream stream(std::string(number.data(), result.ptr));
    stream.imbue(std::locale::classic());
    stream >> value;
  }
  return value;
}

ZEOUnicodeString ZEOUnicodeString::Format(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  ZEOUnicodeString text = FormatList(format, arguments);
  va_end(arguments);
  return text;
}

ZEOUnicodeString ZEOUnicodeString::FormatList(const char* format, std::va_list arguments) {
  const PlainLocale plainLocale;
  std::va_list again;
  va_copy(again, arguments);
  ZEOUnicodeString text;
  const int length = std::vsnprintf(nullptr, 0, format, arguments);
  if (length > 0) {
    text._text.resize(length);
    std::vsnprintf(text._text.data(), length + 1, format, again);
  }
  va_end(again);
  return text;
}
