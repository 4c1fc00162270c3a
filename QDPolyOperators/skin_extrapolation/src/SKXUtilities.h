#pragma once

// Returns whether the condition holds. If it doesn't, that is reported on the trace output.
#define SKX_HOLDS(condition) ((condition) || SKXUtilities::ReportFailure(__func__, __LINE__, #condition))

namespace SKXUtilities {

// Always returns false.
bool ReportFailure(const char* method, int line, const char* condition);

// Return the names of enumeration values.
const char* StrBorderModeType_sc(int type);
const char* StrCompDirextType_sc(int type);
const char* StrFoldEdgesType_sc(int type);
const char* StrOffsetDispersionType_sc(int type);

}  // namespace SKXUtilities
