#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOSysTS/ZEOUnicodeString.h"
#include "support/Bodies.h"

using namespace testing;
using namespace support;

// A body is captured into the given folder only, whatever its name tries.
TEST(ZEOQDPolyDebugTools, CapturesIntoAFolder) {
  const std::filesystem::path folder = std::filesystem::path(TempDir()) / "captures";
  std::filesystem::remove_all(folder);
  std::filesystem::create_directory(folder);
  const ZEORef<ZEOPolyBody> body = MakePolyBody(MakeCube(1));
  ZEOQDPolyDebugTools::CapturePolyBody(body.Get(), nullptr, nullptr, "Oper", "nowhere");
  ZEOQDPolyDebugTools::CapturePolyBody(body.Get(), nullptr, folder.c_str(), "Oper", "../x/NotReady");
  std::vector<std::string> files;
  for (const auto& file : std::filesystem::directory_iterator(folder)) files.push_back(file.path().filename());
  EXPECT_THAT(files, ElementsAre("Oper____x_NotReady.poly"));
  std::filesystem::remove_all(folder);
}
