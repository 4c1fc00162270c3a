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

// The content of such a file. Reading takes nothing on trust: damaged content gives E_FAIL and null. Tags are new,
// diagnoses and certificate are not kept.
ZEO_KERNEL_API HRESULT ZEOPolyWriteBody(ZEOPolyBody& body, std::string& content);
ZEO_KERNEL_API HRESULT ZEOPolyReadBody(const char* content, std::size_t size, ZEOPolyBody*& body);
