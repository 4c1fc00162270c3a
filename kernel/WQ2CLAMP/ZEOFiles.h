#pragma once

#include <iosfwd>

#include "ZEOSysTS/ZEOUnicodeString.h"

// Files serve debug captures and records only: a failure loses these, never the run.

// 0 when the file or folder exists and can be read, with mode 2 written, else -1.
ZEO_KERNEL_API int ZEOFileAccess(const ZEOUnicodeString& path, int mode = 0);

// With its parents. 0 when the folder exists afterwards, else -1.
ZEO_KERNEL_API int ZEOCreateDirectory(const ZEOUnicodeString& path);

// Opens for writing and replaces the content; creates no folder.
ZEO_KERNEL_API unsigned char ZEOOpenTextFile(const ZEOUnicodeString& path, std::ofstream& file);

// Joined with separators, empty items left out. Touches no file.
ZEO_KERNEL_API ZEOUnicodeString ZEOMakePath(const ZEOUnicodeString& folder, const ZEOUnicodeString& subFolder,
                                            const ZEOUnicodeString& fileName);

// Every character but letters, digits, "-" and "_" becomes "_". Names and texts from outside go through it before they
// become part of a file name.
ZEO_KERNEL_API ZEOUnicodeString ZEOCleanFileName(const ZEOUnicodeString& name);

// Differs at every call and between processes.
ZEO_KERNEL_API void ZEONewUniqueId(unsigned int words[3]);
