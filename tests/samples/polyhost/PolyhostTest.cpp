// Runs the sample host as its users do.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <pty.h>
#include <sys/wait.h>
#include <termios.h>

#include <algorithm>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>
#include <numbers>
#include <sstream>
#include <tuple>

#include "ZEOGeometricObjects/ZEOKVXReplay.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyMassProperties3DGeoOper.h"
#include "support/Bodies.h"
#include "support/ObjFile.h"

using namespace support;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

struct Outcome {
  // The exit code, or -1 if a signal ended the program.
  int code;
  std::string text;  // standard output and errors
};

// Gives a test a fresh folder with three boxes and runs the program there, so file names in
// arguments are relative to it. Run is Start followed by Finish; a test that has to act while the
// program works calls the two itself.
class Polyhost : public testing::Test {
 protected:
  void SetUp() override {
    std::filesystem::create_directories(folder);
    WriteObjFile(folder / "box.obj", MakeBox({0, 0, 0}, {10, 10, 10}));
    // Overlaps box.obj in a cube of edge 5, while far.obj, with a volume of 1500, is apart from
    // both.
    WriteObjFile(folder / "shifted.obj", MakeBox({5, 5, 5}, {15, 15, 15}));
    WriteObjFile(folder / "far.obj", MakeBox({50, 5, 5}, {65, 15, 15}));
  }
  void TearDown() override { std::filesystem::remove_all(folder); }

  Outcome Run(const std::string& arguments) const { return Finish(Start(arguments)); }
  // Starts a shell that runs `commands` and then becomes the program.
  FILE* Start(const std::string& arguments, const std::string& commands = "") const {
    const std::string program = std::filesystem::canonical("/proc/self/exe").parent_path() / "polyhost";
    // exec turns the shell into the program, so the process id and the exit status are those of
    // the program. The errors are redirected ahead of the arguments, so a redirection within the
    // arguments comes later and wins.
    return popen((commands + "cd '" + folder.string() + "' && exec 2>&1 '" + program + "' " + arguments).c_str(), "r");
  }
  static Outcome Finish(FILE* output) {
    // The output is read to its end before pclose, so the program can't be stuck on a full pipe
    // while it is waited for.
    const std::string text = ReadAll(output);
    const int status = pclose(output);
    return {WIFEXITED(status) ? WEXITSTATUS(status) : -1, text};
  }
  static std::string ReadAll(FILE* file) {
    std::string text;
    for (int character; (character = std::fgetc(file)) != EOF;) text += static_cast<char>(character);
    return text;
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
  // The union is 1000 + 1000 - 125 = 1875 with the area 600 + 600 - 150. Removing a body from
  // itself gives an empty result, which is still a success with code 0.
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

TEST_F(Polyhost, ReadsWhatOtherProgramsWrite) {
  // Polygons, one of them concave; repeated points; indices counted from the end; comments, and line ends of other
  // systems.
  Write("step.obj",
        "\xEF\xBB\xBF# a step\r\nmtllib step.mtl\r\no step\r\ng all\r\n"
        "v 0 0 0\nv 2 0 0\nv 2 1 0\nv 1 1 0\nv 1 2 0\nv 0 2 0 # the floor\n"
        "v 0 0 1\nv +2 0 1\nv 2 1 1e0\nv 1 1 1\nv 1 2 1\nv 0 2 1\nv 0 0 0\nvn 0 0 1\ng all \n"
        "f 6//1 5//1 4//1 3//1 2//1 -1//1\nf 9 10 11 \\\r\n 12 7 8 # the top\n"
        "f 1 2 8 7\nf 2 3 9 8\nf 3 4 10 9\nf 4 5 11 10\nf 5 6 12 11\nf 6 1 7 12");
  // The step lies wholly inside the box, so it comes back as it is: the L of area 3 has height 1
  // and perimeter 8, hence the area 2 * 3 + 8 = 14.
  EXPECT_THAT(Run("boolean intersection step.obj box.obj").text, StartsWith("result: volume 3 area 14 faces 8 "));
}

TEST_F(Polyhost, TakesModelsOfAnySizeAndPlace) {
  for (const auto& [size, place] : {std::pair(1e-3, 0.0), {1.0, 9e5}, {4e5, -5e5}}) {
    WriteObjFile(folder / "a.obj", MakeCube(2 * size).Move(place, place, place));
    WriteObjFile(folder / "b.obj", MakeCube(2 * size).Move(place + size, place + size, place + size));
    const Outcome outcome = Run("boolean removal a.obj b.obj -o result.obj");
    ASSERT_EQ(outcome.code, 0) << size << ": " << outcome.text;
    // Dividing by size cubed makes the cases alike: a cube of 8 loses a corner of 1, which leaves
    // 7.
    EXPECT_NEAR(ReadObjFile(folder / "result.obj").GetVolume() / (size * size * size), 7.0, 1e-6);
  }
}

TEST_F(Polyhost, NestedShellsAreMatterAndVoidInTurn) {
  // The innermost box is turned inside out and comes first, so neither direction nor order may
  // decide what is matter. By depth, it is 512 - 216 + 8 = 304.
  Triangles nested = MakeBox({3, 3, 3}, {5, 5, 5}).Invert();
  nested.Append(MakeBox({1, 1, 1}, {9, 9, 9})).Append(MakeBox({2, 2, 2}, {8, 8, 8}));
  WriteObjFile(folder / "nested.obj", nested);
  EXPECT_THAT(Run("boolean intersection nested.obj box.obj").text, StartsWith("result: volume 304 area 624 "));
}

TEST_F(Polyhost, SolidsWrittenWallToWallAreOne) {
  const Triangles next = MakeCube(10), turned = MakeCube(10).Turn({1, 0, 0}, std::numbers::pi / 2);
  for (Triangles second : {next, turned}) {  // the common walls have the same diagonal, or different ones
    // Turning leaves rounding errors, and rounding removes them so that the walls meet exactly.
    // Each of the two cubes loses 125 to the box, hence 2000 - 250.
    for (ZEOMathPoint& p : second.points) p = {std::round(p.GetX()), std::round(p.GetY()), std::round(p.GetZ())};
    WriteObjFile(folder / "pair.obj", MakeCube(10).Append(second.Move(10, 0, 0)));
    EXPECT_THAT(Run("boolean removal pair.obj box.obj").text, StartsWith("result: volume 1750 "));
  }
  // Only one triangle of the common wall is the same in both solids. A sheet of no thickness hangs on them.
  std::vector<ZEOMathPoint> gable = {{0, 0, 0}, {6, 0, 0}, {6, 4, 0}, {3, 8, 0}, {0, 4, 0}};
  Triangles gables = MakePrism(gable, 1);
  std::ranges::rotate(gable, gable.begin() + 3);
  Triangles sheet = MakeSquare(4).Append(MakeSquare(4).Invert());
  std::ranges::fill(sheet.groups, 0);
  gables.Append(MakePrism(gable, 1).Move(0, 0, 1)).Append(sheet.Move(6, 0, 0));
  WriteObjFile(folder / "pair.obj", gables.Turn({1, 2, 3}, 0.6));
  EXPECT_EQ(Run("boolean union pair.obj far.obj -o result.obj").code, 0);
  // The gable end has the area 36 and the perimeter 24, so the joined prisms of depth 2 have 72 +
  // 48 = 120, plus 800 of far.obj. The common wall and the sheet add nothing.
  EXPECT_NEAR(ReadObjFile(folder / "result.obj").GetArea(), 920, 1e-6);
  // The sheet lies on a wall.
  WriteObjFile(folder / "pair.obj", MakeBox({6, 0, -5}, {10, 4, 0}).Append(sheet));
  // The sheet is still where Move put it, on the top of this box. It adds nothing to the volume 80
  // + 1500 or to the area 112 + 800.
  EXPECT_THAT(Run("boolean union pair.obj far.obj").text, StartsWith("result: volume 1580 area 912 "));
  // With six digits, the walls overlap a little.
  for (const auto& [size, digit, angle] : {std::tuple(1.0, 1e-5, 0.6), {5.0, 1e-4, 1.5}}) {
    Triangles pair = MakeBox({0, 0, 0}, {6 * size, 4 * size, 5 * size});
    pair.Append(MakeBox({2 * size, -size, size}, {3 * size, 0, 5 * size}));
    for (ZEOMathPoint& p : pair.Turn({1, 2, 3}, angle).points) {
      for (int k = 0; k < 3; ++k) p.SetCoord(k, std::round(p.GetCoord(k) / digit) * digit);
    }
    WriteObjFile(folder / "pair.obj", pair);
    EXPECT_EQ(Run("boolean union pair.obj far.obj -o result.obj").code, 0) << size;
    // The block is 6 * 4 * 5 = 120 and the post on its side 1 * 1 * 4 = 4, times size cubed.
    EXPECT_NEAR(ReadObjFile(folder / "result.obj").GetVolume(), 1500 + 124 * size * size * size, 0.1);
  }
}

// The lid touches the frame only in the edges around its opening.
TEST_F(Polyhost, ReadsItsOwnResults) {
  WriteObjFile(folder / "pocket.obj", MakeBox({2, 2, -1}, {8, 8, 11}));
  WriteObjFile(folder / "lid.obj", MakeBox({2, 2, 10}, {8, 8, 12}));
  // A pocket of 6 * 6 through the height of 10 leaves 640; the lid adds 72, and far.obj 1500.
  ASSERT_EQ(Run("boolean removal box.obj pocket.obj -o frame.obj").code, 0);
  EXPECT_THAT(Run("boolean union frame.obj lid.obj -o both.obj").text, StartsWith("result: volume 712 "));
  EXPECT_THAT(Run("boolean union both.obj far.obj").text, StartsWith("result: volume 2212 "));
}

TEST_F(Polyhost, WritesThroughLinksAndPipes) {
  std::filesystem::create_symlink("far.obj", folder / "link.obj");
  ASSERT_EQ(Run("boolean union box.obj shifted.obj -o link.obj").code, 0);
  EXPECT_TRUE(std::filesystem::is_symlink(folder / "link.obj"));
  // The first run has replaced the content of far.obj through the link, so the same union sent to
  // standard output must begin with those bytes.
  EXPECT_THAT(Run("boolean union box.obj shifted.obj -o /dev/fd/1").text, StartsWith(Read("far.obj")));
}

// The output of the terminal is stopped, so the run waits at its first progress value until the signal has arrived.
TEST_F(Polyhost, ShowsProgressAndCanBeInterrupted) {
  int keyboard = -1, terminal = -1;
  if (openpty(&keyboard, &terminal, nullptr, nullptr, nullptr) != 0) GTEST_SKIP() << "This system has no terminals.";
  tcflow(terminal, TCOOFF);
  // The later 2> sends the errors to the terminal, while the pipe still carries the number printed
  // by echo, which is also that of the program after exec.
  FILE* output =
      Start("boolean union box.obj shifted.obj -o result.obj --record run.rec 2>" + std::string(ttyname(terminal)),
            "echo $$;");
  pid_t process = 0;
  ASSERT_EQ(std::fscanf(output, "%d", &process), 1);
  // Waits about a minute for the record file, a sign that the run has got as far as its recording.
  for (int wait = 0; wait < 60'000 && !std::filesystem::exists(folder / "run.rec"); ++wait) usleep(1000);
  kill(process, SIGINT);
  // Without this, the program would stay blocked in its output and Finish would wait for ever.
  tcflow(terminal, TCOON);
  // Code 1 shows that the program ended by itself; death by the signal would give -1.
  EXPECT_EQ(Finish(output).code, 1);
  // Reading the other end comes to an end only once the terminal is closed everywhere.
  close(terminal);
  FILE* screen = fdopen(keyboard, "r");
  EXPECT_THAT(ReadAll(screen), testing::AllOf(HasSubstr(" %"), HasSubstr("nterrupt")));
  std::fclose(screen);
  EXPECT_FALSE(std::filesystem::exists(folder / "result.obj"));
}

TEST_F(Polyhost, ReplaysOtherOperators) {
  const Factory factory;
  ZEOBody* cube = MakeBody(factory, MakeCube(2));
  ZEOBody* sheet = MakeBody(factory, MakeSquare(4).Move(-2, -2, 0.5), Kind::Skin);
  // The operators are recorded without having been run. The sheet of 4 * 4 is cut to the 2 * 2
  // within the cube, which gives area 4; 24 is the surface of the cube.
  const std::pair<ZEOKVXOperator*, const char*> cases[] = {
      {ZEOCreatePolyClippingTopOper(factory.Get(), nullptr, 1, sheet, cube), "result: volume 0 area 4 faces 1 "},
      {ZEOCreatePolyMassProperties3DGeoOper(factory.Get(), nullptr, cube), "24"}};
  for (const auto& [oper, text] : cases) {
    ASSERT_EQ(ZEOKVXWriteRecord(*std::unique_ptr<ZEOKVXOperator>(oper), (folder / "run.rec").c_str()), S_OK);
    const Outcome outcome = Run("replay run.rec");
    EXPECT_EQ(outcome.code, 0);
    EXPECT_THAT(outcome.text, HasSubstr(text));
  }
}

TEST_F(Polyhost, ReplaysRecords) {
  ASSERT_EQ(Run("boolean removal box.obj shifted.obj -o first.obj --record run.rec").code, 0);
  EXPECT_EQ(Run("replay run.rec -o second.obj").code, 0);
  EXPECT_EQ(Read("first.obj"), Read("second.obj"));

  const std::string record = Read("run.rec");
  // A record that has lost just its last byte must be refused too, not replayed as far as it goes.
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
  // The second copy repeats the points too, and since equal points are joined, its polygons are
  // the same as the first ones.
  Write("twice.obj", box + box);
  Write("flat.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\nf 3 2 1\n");
  Write("picture.obj", "\x89PNG\r\n");
  WriteObjFile(folder / "huge.obj", MakeCube(1e7));
  Triangles crossing = MakeBox({0, 0, 0}, {10, 10, 10});
  crossing.Append(MakeBox({5, 5, 5}, {15, 15, 15}));
  WriteObjFile(folder / "crossing.obj", crossing);
  for (const auto& [arguments, reason] : std::vector<std::pair<const char*, const char*>>{
           {"boolean union box.obj missing.obj", "missing.obj: cannot be opened"},
           {"boolean union open.obj box.obj", "open.obj: the mesh is open from 10 "},
           {"boolean union box.obj damaged.obj", "damaged.obj: line 27: there is no point 99"},
           {"boolean union box.obj empty.obj", "empty.obj: there are no polygons in it"},
           {"boolean union crossing.obj box.obj", "crossing.obj: the mesh crosses itself near "},
           {"boolean union twice.obj box.obj", "twice.obj: a polygon is there twice at "},
           {"boolean union flat.obj box.obj", "flat.obj: the mesh encloses nothing"},
           {"boolean union picture.obj box.obj", "picture.obj: line 1: '?PNG' is no keyword"},
           {"boolean union huge.obj box.obj", "huge.obj: the mesh reaches -5000000 "},
           {"boolean union box.obj box.obj -o nowhere/result.obj", "nowhere/result.obj: cannot be written"},
           {"boolean difference box.obj box.obj", "polyhost boolean union|intersection|removal"},
           {"replay box.obj", "box.obj: is no record"}}) {
    const Outcome outcome = Run(arguments);
    // Code 2 covers bad files, bad arguments and results that can't be written alike.
    EXPECT_EQ(outcome.code, 2) << arguments;
    EXPECT_THAT(outcome.text, HasSubstr(reason));
  }
}

TEST_F(Polyhost, ShowsTheJournal) {
  EXPECT_THAT(Run("boolean intersection box.obj shifted.obj --journal").text, HasSubstr("ZEOFace#"));
}

}  // namespace
