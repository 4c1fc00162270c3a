#include "SKXUtilities.h"

#include <cstddef>

#include "ZEOMathStream/ZEOKVXOutput.h"

namespace {

// N is deduced from the list. The returned pointer stays valid after the temporary array is gone,
// because it points to a string literal.
template <std::size_t N>
const char* GetName(const char* const (&names)[N], int rank) {
  return rank >= 0 && rank < static_cast<int>(N) ? names[rank] : "??";
}

}  // namespace

bool SKXUtilities::ReportFailure(const char* method, int line, const char* condition) {
  ZEOKVXOutput::GetOut() << "_!!!_ERROR : SKXEngine::" << method << " : " << line << " : !(" << condition << ")\n";
  return false;
}

const char* SKXUtilities::StrBorderModeType_sc(int type) {
  return GetName({"BorderModeType_UNK", "BorderModeType_TANGEN", "BorderModeType_NORMAL"}, type);
}

const char* SKXUtilities::StrCompDirextType_sc(int type) {
  return GetName({"CompDirextType_UNK", "CompDirextType_AVERAGELPERPEND", "CompDirextType_LINEINTERNORMAL",
                  "CompDirextType_LINEPLUSEDGINC1", "CompDirextType_LINEPLUSEDGINC2"},
                 type);
}

// These values start at 80, so 82 becomes index 2, the KORRECT entry.
const char* SKXUtilities::StrFoldEdgesType_sc(int type) {
  return GetName({"FoldEdgesType_NONE", "FoldEdgesType_ANALYZE", "FoldEdgesType_KORRECT"}, type - 80);
}

const char* SKXUtilities::StrOffsetDispersionType_sc(int type) {
  return GetName({"OffsetDispersionType_NONE", "OffsetDispersionType_ANALYZE", "OffsetDispersionType_KORRECT"},
                 type - 70);
}
