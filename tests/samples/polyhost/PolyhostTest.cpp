// Runs the sample host as its users do.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "support/ObjFile.h"

using namespace support;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

struct Outcome {
  int code;
  std::string text;  // Both outputs.
};

class Polyhost : public testing::Test {
 protected:
  void SetUp() override {
    std::filesystem::create_directories(folder);
    WriteObjFile(folder / "box.obj", MakeBox({0, 0, 0}, {10, 10, 10}));
    WriteObjFile(folder / "shifted.obj", MakeBox({5, 5, 5}, {15, 15, 15}));
    WriteObjFile(folder / "far.obj", MakeBox({50, 5, 5}, {65, 15, 15}));
  }
  void TearDown() override { std::filesystem::remove_all(folder); }

  Outcome Run(const std::string& arguments) const {
    const auto program = std::filesystem::canonical("/proc/self/exe").parent_path() / "polyhost";
    const std::string command = "cd " + folder.string() + " && " + program.string() + " " + arguments + " 2>&1";
    Outcome outcome;
    FILE* output = popen(command.c_str(), "r");
    char part[4096];
    while (const std::size_t size = std::fread(part, 1, sizeof part, output)) outcome.text.append(part, size);
    outcome.code = WEXITSTATUS(pclose(output));
    return outcome;
  }
  std::string Read(const char* name) const {
    std::ostringstream content;
    content << std::ifstream(folder / name, std::ios::binary).rdbuf();
    return content.str();
  }
  void Write(const char* name, const std::string& content) const {
    std::ofstream(folder / name, std::ios::binary) << content;
  }

  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("polyhost_test_" + std::to_string(getpid()));
};

TEST_F(Polyhost, CombinesBodies) {
  for (const auto& [arguments, line] : std::vector<std::pair<const char*, const char*>>{
           {"union box.obj shifted.obj", "result: volume 1875 area 1050 faces 12 "},
           {"intersection box.obj shifted.obj", "result: volume 125 area 150 faces 6 edges 12 vertices 8 "},
           {"removal box.obj shifted.obj", "result: volume 875 area 600 faces 9 "},
           {"union box.obj far.obj", "result: volume 2500 area 1400 faces 12 "},
           {"removal box.obj box.obj", "result: volume 0 area 0 faces 0 edges 0 vertices 0 triangles 0"}}) {
    const Outcome outcome = Run(std::string("boolean ") + arguments + " -o result.obj");
    EXPECT_EQ(outcome.code, 0) << outcome.text;
    EXPECT_THAT(outcome.text, StartsWith(line));
    const Triangles written = ReadObjFile(folder / "result.obj");
    EXPECT_TRUE(written.corners.empty() || written.IsClosed()) << arguments;
  }
}

TEST_F(Polyhost, ReplaysRecords) {
  ASSERT_EQ(Run("boolean removal box.obj shifted.obj -o first.obj --record run.rec").code, 0);
  EXPECT_EQ(Run("replay run.rec -o second.obj").code, 0);
  EXPECT_EQ(Read("first.obj"), Read("second.obj"));

  const std::string record = Read("run.rec");
  for (std::size_t size : {std::size_t{0}, std::size_t{10}, record.size() / 3, record.size() - 1}) {
    Write("cut.rec", record.substr(0, size));
    EXPECT_EQ(Run("replay cut.rec").code, 2) << size;
  }
}

TEST_F(Polyhost, SaysWhatIsWrongWithItsInput) {
  const std::string box = Read("box.obj");
  Write("open.obj", box.substr(0, box.rfind("f ")));
  Write("damaged.obj", box + "f 1 2 99\n");
  Write("empty.obj", "# nothing\n");
  Triangles crossing = MakeBox({0, 0, 0}, {10, 10, 10});
  crossing.Append(MakeBox({5, 5, 5}, {15, 15, 15}));
  WriteObjFile(folder / "crossing.obj", crossing);
  for (const auto& [arguments, reason] : std::vector<std::pair<const char*, const char*>>{
           {"boolean union box.obj missing.obj", "missing.obj: cannot be opened"},
           {"boolean union open.obj box.obj", "open.obj: the mesh is open from 10 "},
           {"boolean union box.obj damaged.obj", "damaged.obj: line 27: there is no point 99"},
           {"boolean union box.obj empty.obj", "empty.obj: there are no polygons in it"},
           {"boolean union crossing.obj box.obj", "crossing.obj: the mesh crosses itself near "},
           {"boolean difference box.obj box.obj", "polyhost boolean union|intersection|removal"},
           {"replay box.obj", "box.obj: is no record"}}) {
    const Outcome outcome = Run(arguments);
    EXPECT_EQ(outcome.code, 2) << arguments;
    EXPECT_THAT(outcome.text, HasSubstr(reason));
  }
}

TEST_F(Polyhost, ShowsTheJournal) {
  EXPECT_THAT(Run("boolean intersection box.obj shifted.obj --journal").text, HasSubstr("ZEOFace#"));
}

}  // namespace
