/*
 * Checks the file names under which polyhedral bodies are captured, by listing a fresh temporary
 * folder afterwards.
 */
#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOSysTS/ZEOUnicodeString.h"
#include "support/Bodies.h"

using namespace testing;
using namespace support;

// Bodies are only written to the given folder, even if their names contain paths, and no file is overwritten.
TEST(ZEOQDPolyDebugTools, CapturesIntoAFolder) {
  const std::filesystem::path folder = std::filesystem::path(TempDir()) / "captures";
  std::filesystem::remove_all(folder);
  std::filesystem::create_directory(folder);
  const ZEORef<ZEOPolyBody> body = MakePolyBody(MakeCube(1));
  // Without a folder nothing may be written, so "nowhere" must not appear among the files.
  ZEOQDPolyDebugTools::CapturePolyBody(body.Get(), nullptr, nullptr, "Oper", "nowhere");
  for (const char* name : {"../x/NotReady", "../x/NotReady", ""}) {
    ZEOQDPolyDebugTools::CapturePolyBody(body.Get(), nullptr, folder.c_str(), "Oper", name);
  }
  std::vector<std::string> files;
  for (const auto& file : std::filesystem::directory_iterator(folder)) files.push_back(file.path().filename());
  // The dots and slashes turn into underscores. The same name is captured twice, and the number at
  // its end keeps the two files apart; an empty name leaves just the operator and the number.
  EXPECT_THAT(files, UnorderedElementsAre(MatchesRegex("Oper____x_NotReady_[0-9]+\\.poly"),
                                          MatchesRegex("Oper____x_NotReady_[0-9]+\\.poly"),
                                          MatchesRegex("Oper_[0-9]+\\.poly")));
  std::filesystem::remove_all(folder);
}
