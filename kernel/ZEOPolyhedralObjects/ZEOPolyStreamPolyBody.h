#pragma once

#include <cstddef>
#include <string>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;
class ZEOUnicodeString;

// Writes a ".poly" file. The last three arguments are 0, 0x2FFFFFFF and null.
ZEO_KERNEL_API HRESULT ZEOPolyStreamPolyBody(const ZEOUnicodeString& path, ZEOPolyBody& body, int flag,
                                             unsigned int contentMask, void* streamRecord);

// Write and read the content of such a file. Reading validates everything: damaged content gives E_FAIL and null. Cells
// get new tags; diagnoses and certificate aren't stored.
ZEO_KERNEL_API HRESULT ZEOPolyWriteBody(ZEOPolyBody& body, std::string& content);
ZEO_KERNEL_API HRESULT ZEOPolyReadBody(const char* content, std::size_t size, ZEOPolyBody*& body);
