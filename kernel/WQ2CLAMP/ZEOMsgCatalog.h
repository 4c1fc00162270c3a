#pragma once

#include "ZEOSysTS/ZEOUnicodeString.h"

// The message texts of all catalogues.
class ZEO_KERNEL_API ZEOMsgCatalog {
 public:
  // Returns the text. If the catalogue or key is unknown, returns the default text, or the key if that is empty.
  static ZEOUnicodeString BuildMessage(const ZEOString& catalogue, const ZEOString& key,
                                       const ZEOUnicodeString& defaultText = {});
  // The first function returns whether the text only names the operation that failed, the second one whether it gives
  // the reason.
  static unsigned char IsOperationName(const ZEOString& catalogue, const ZEOString& key);
  static unsigned char GivesReason(const ZEOString& catalogue, const ZEOString& key);
};
