#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

// Defined in the library of the lists, since that of the texts doesn't use them.
ZEOListValZEOUnicodeString ZEOUnicodeString::Split(const char* separators) const {
  ZEOListValZEOUnicodeString items;
  std::size_t start = 0;
  while ((start = _text.find_first_not_of(separators, start)) != std::string::npos) {
    const std::size_t end = _text.find_first_of(separators, start);
    ZEOUnicodeString item;
    item._text = _text.substr(start, end - start);
    items.Append(item);
    start = end;
    if (end == std::string::npos) break;
  }
  return items;
}
