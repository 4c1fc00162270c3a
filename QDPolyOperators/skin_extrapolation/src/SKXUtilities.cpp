#include "SKXUtilities.h"

#include "ZEOMathStream/ZEOKVXOutput.h"

bool SKXUtilities::ReportFailure(const char* method, int line, const char* condition) {
  ZEOKVXOutput::GetOut() << "_!!!_ERROR : SKXEngine::" << method << " : " << line << " : !(" << condition << ")\n";
  return false;
}
