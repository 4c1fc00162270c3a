#pragma once

#include "ZEOSysTS/ZEOUnicodeString.h"

// The message texts of all catalogues.
class ZEO_KERNEL_API ZEOMsgCatalog {
 public:
  // The text. For an unknown catalogue or key the default text, or the key itself when that is empty.
  static ZEOUnicodeString BuildMessage(const ZEOString& catalogue, const ZEOString& key,
                                       const ZEOUnicodeString& defaultText = {});
  // Whether the text only tells which operation failed; and whether it tells why.
  static unsigned char IsOperationName(const ZEOString& catalogue, const ZEOString& key);
  static unsigned char TellsReason(const ZEOString& catalogue, const ZEOString& key);
};
