#pragma once

#include <string>
#include <utility>

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

namespace support {

// Collects what the library traces until the end of the scope.
class Traces {
 public:
  Traces() { ZEOKVXOutput::Redirect(&_text); }
  Traces(const Traces&) = delete;
  Traces& operator=(const Traces&) = delete;
  ~Traces() { ZEOKVXOutput::Redirect(nullptr); }

  const char* GetText() const { return _text.CStr(); }
  // Returns the text since the last call.
  std::string Take() { return std::exchange(_text, {}).CStr(); }

 private:
  ZEOUnicodeString _text;
};

}  // namespace support
