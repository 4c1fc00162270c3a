#pragma once

// Answers whether the condition holds, and reports one that does not on the trace output.
#define SKX_HOLDS(condition) ((condition) || SKXUtilities::ReportFailure(__func__, __LINE__, #condition))

namespace SKXUtilities {

// Always no.
bool ReportFailure(const char* method, int line, const char* condition);

// The names of values.
const char* StrBorderModeType_sc(int type);
const char* StrCompDirextType_sc(int type);
const char* StrFoldEdgesType_sc(int type);
const char* StrOffsetDispersionType_sc(int type);

}  // namespace SKXUtilities
