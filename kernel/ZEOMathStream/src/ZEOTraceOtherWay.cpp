/*
 * Prints which other way gave a result after the first gave none.
 */
#include "ZEOMathStream/ZEOTraceOtherWay.h"

#include "ZEOMathStream/ZEOKVXOutput.h"

void ZEOTraceOtherWay(const char* way) {
  ZEOKVXOutput::GetOut().Print("The first way gave no result, but this one did: %s\n", way);
}
