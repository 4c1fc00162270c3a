#pragma once

#include <iosfwd>

#include "ZEOSysTS/ZEOUnicodeString.h"

// Files are only used for debug captures and records. If access to them fails, these are lost, but the run continues.

// Returns 0 if the file or folder exists and can be read, or written with mode 2, otherwise -1.
ZEO_KERNEL_API int ZEOFileAccess(const ZEOUnicodeString& path, int mode = 0);

// Creates the folder and its parents. Returns 0 if the folder exists afterwards, otherwise -1.
ZEO_KERNEL_API int ZEOCreateDirectory(const ZEOUnicodeString& path);

// Opens the file for writing, and replaces its content. Creates no folder.
ZEO_KERNEL_API unsigned char ZEOOpenTextFile(const ZEOUnicodeString& path, std::ofstream& file);

// Joins the items with separators, without empty ones. Doesn't access any file.
ZEO_KERNEL_API ZEOUnicodeString ZEOMakePath(const ZEOUnicodeString& folder, const ZEOUnicodeString& subFolder,
                                            const ZEOUnicodeString& fileName);

// Replaces every character except letters, digits, "-" and "_" by "_". Needed for names and texts from outside before
// they become part of a file name.
ZEO_KERNEL_API ZEOUnicodeString ZEOCleanFileName(const ZEOUnicodeString& name);

// Returns a different id at every call, and in every process.
ZEO_KERNEL_API void ZEONewUniqueId(unsigned int words[3]);
