/*
 * Creates folders, opens text files, and builds paths and names for them. Failures are reported by
 * return values, so callers have to check these before they write.
 */
#include "WQ2CLAMP/ZEOFiles.h"

#include <filesystem>
#include <fstream>
#include <locale>
#include <random>
#include <string>

#include "WQ2CLAMP/ZEOSystem.h"

int ZEOCreateDirectory(const ZEOUnicodeString& path) {
  std::error_code error;
  const std::filesystem::path folder(path.CStr());
  std::filesystem::create_directories(folder, error);
  // Checks the folder itself, because create_directories also returns false if the folder existed
  // before.
  return std::filesystem::is_directory(folder, error) ? 0 : -1;
}

unsigned char ZEOOpenTextFile(const ZEOUnicodeString& path, std::ofstream& file) {
  file.open(path.CStr());
  // Keeps numbers independent of the global locale, for instance "1.5" and never "1,5".
  file.imbue(std::locale::classic());
  return file.is_open();
}

ZEOUnicodeString ZEOMakePath(const ZEOUnicodeString& folder, const ZEOUnicodeString& subFolder,
                             const ZEOUnicodeString& fileName) {
  ZEOUnicodeString path;
  for (const ZEOUnicodeString* item : {&folder, &subFolder, &fileName}) {
    if (item->IsEmpty()) continue;
    if (!path.IsEmpty()) path += ZEOKVXIsUnderTQB::DirectorySeparator();
    path += *item;
  }
  return path;
}

ZEOUnicodeString ZEOCleanFileName(const ZEOUnicodeString& name) {
  std::string clean;
  for (const char* byte = name.CStr(); *byte; ++byte) {
    const char c = *byte;
    const bool harmless =
        (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '_';
    // Bytes of the form 10xxxxxx continue a UTF-8 character. Skipping them gives one "_" per
    // character: "é" is C3 A9, where C3 becomes "_" and A9 is dropped.
    const bool continuesCharacter = (c & 0xC0) == 0x80;
    if (!continuesCharacter) clean += harmless ? c : '_';
  }
  return clean.c_str();
}

void ZEONewUniqueId(unsigned int words[3]) {
  // The id rests on random words alone, so no counter has to be shared between threads or
  // processes.
  std::random_device random;
  for (int k = 0; k < 3; ++k) words[k] = random();
}
