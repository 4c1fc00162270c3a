/*
 * Writes fields into a ZEOMathStream, reads them back and checks the values as well as what
 * happens when a read doesn't fit what was written. WriteAllKinds and ReadAll form a pair: both go
 * through the fields in the same order, so a change in one needs the same change in the other.
 * Streams in memory are written, rewound and then read. Streams on files are opened with 11 for
 * writing, and destroyed before another one opens the file with 12 for reading.
 */
#include "ZEOMathStream/ZEOMathStream.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <limits>
#include <sstream>

#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathTransformation.h"

using testing::ElementsAre;

namespace {

class ZEOMathStreamFiles : public testing::Test {
 protected:
  // Several processes may run this test side by side.
  ZEOMathStreamFiles() : path((std::filesystem::temp_directory_path() / "ZEOMathStreamTest.").c_str()) {
    path += std::to_string(getpid()).c_str();
  }
  ~ZEOMathStreamFiles() override { std::filesystem::remove(path.CStr()); }

  std::string GetContent() const {
    std::ifstream file(path.CStr(), std::ios::binary);
    return (std::ostringstream() << file.rdbuf()).str();
  }
  void SetContent(const std::string& content) const {
    std::ofstream(path.CStr(), std::ios::binary).write(content.data(), content.size());
  }

  ZEOUnicodeString path;
};

// Writes one field of every kind, some of them in blocks.
void WriteAllKinds(ZEOMathStream& stream) {
  int position = 0;
  short word = 0;
  stream.OpenWriteStreamHeader(position, word, 3, "All kinds");
  // A boolean is normalised: 200 goes in and 1 comes back, while the same 200 as an unsigned char
  // is kept.
  stream.WriteBoolean("flag", 200);
  stream.WriteUnsignedChar("small", 200);
  stream.WriteShort("short", -300);
  // The numbers sit where a conversion would show: the smallest int, an unsigned value above the
  // int range (-5 becomes 4294967291), a zero with a sign, and 0.1, which has no exact binary
  // form.
  stream.WriteLong("", std::numeric_limits<int>::min());
  stream.WriteUnsignedLong("", static_cast<unsigned int>(-5));
  stream.WriteFloat("", -0.0f);
  stream.WriteDouble("", 0.1);
  stream.WriteText("text", "Größe");
  stream.OpenWriteBlock(ZEOMathStream::FrameworkInputsBlock);
  stream.WritePoint("", ZEOMathPoint(1, 2, 3));
  stream.WriteVector("", ZEOMathVector(4, 5, 6));
  stream.WritePlane("", ZEOMathPlane(ZEOMathPoint(7, 8, 9), ZEOMathVector(1, 2, 3)));
  stream.WriteMatrix("", ZEOMath3x3Matrix(ZEOMathVector(1, 1, 0), 0.3));
  stream.CloseWriteBlock();
  stream.WriteLongs("", {});
  stream.WriteFloats("", {0.5f});
  stream.WriteDoubles("", {0.1, 0.2});
  stream.WriteAdvancedBox("", ZEOMathAABB(ZEOMathBox(0, 1, 0, 2, 0, 3)));
  stream.WriteField(ZEOMathStream::TopDataField, "", "ab");
  stream.CloseWriteStreamHeader(position, word);
}

}  // namespace

TEST(ZEOMathStream, EveryKindComesBackBitForBitWhateverItsLabel) {
  ZEOMathStream stream;
  WriteAllKinds(stream);
  stream.Rewind();

  int position = 0;
  short word = 0;
  // Neither the other name nor the 1 keeps the header from opening. word receives the 3 that was
  // written.
  ASSERT_EQ(stream.OpenReadStreamHeader(position, word, 1, "another name"), S_OK);
  EXPECT_EQ(word, 3);
  unsigned char flag = 0, small = 0;
  short number = 0;
  int whole = 0;
  unsigned int unsignedWhole = 0;
  float single = 1;
  double twofold = 0;
  ZEOUnicodeString text;
  EXPECT_EQ(stream.ReadBoolean("x", flag), S_OK);
  EXPECT_EQ(flag, 1);
  EXPECT_EQ(stream.ReadUnsignedChar("x", small), S_OK);
  EXPECT_EQ(small, 200);
  EXPECT_EQ(stream.ReadShort("x", number), S_OK);
  EXPECT_EQ(number, -300);
  EXPECT_EQ(stream.ReadLong("x", whole), S_OK);
  EXPECT_EQ(whole, std::numeric_limits<int>::min());
  EXPECT_EQ(stream.ReadUnsignedLong("x", unsignedWhole), S_OK);
  EXPECT_EQ(static_cast<int>(unsignedWhole), -5);
  EXPECT_EQ(stream.ReadFloat("x", single), S_OK);
  EXPECT_TRUE(single == 0 && std::signbit(single));
  EXPECT_EQ(stream.ReadDouble("x", twofold), S_OK);
  EXPECT_EQ(twofold, 0.1);
  EXPECT_EQ(stream.ReadText("x", text), S_OK);
  EXPECT_EQ(text, "Größe");

  ZEOMathPoint point;
  ZEOMathVector vector;
  ZEOMathPlane plane;
  ZEOMath3x3Matrix matrix;
  ASSERT_EQ(stream.OpenReadBlock(ZEOMathStream::FrameworkInputsBlock), S_OK);
  EXPECT_EQ(stream.ReadPoint("", point), S_OK);
  EXPECT_EQ(point, ZEOMathPoint(1, 2, 3));
  EXPECT_EQ(stream.ReadVector("", vector), S_OK);
  EXPECT_EQ(vector, ZEOMathVector(4, 5, 6));
  EXPECT_EQ(stream.ReadPlane("", plane), S_OK);
  const ZEOMathPlane writtenPlane(ZEOMathPoint(7, 8, 9), ZEOMathVector(1, 2, 3));
  EXPECT_EQ(plane.GetOrigin(), writtenPlane.GetOrigin());
  EXPECT_EQ(ZEOMathVector(plane.GetFirstDirection()), ZEOMathVector(writtenPlane.GetFirstDirection()));
  EXPECT_EQ(ZEOMathVector(plane.GetSecondDirection()), ZEOMathVector(writtenPlane.GetSecondDirection()));
  EXPECT_EQ(stream.ReadMatrix("", matrix), S_OK);
  const ZEOMath3x3Matrix writtenMatrix(ZEOMathVector(1, 1, 0), 0.3);
  EXPECT_EQ(std::memcmp(&matrix, &writtenMatrix, sizeof matrix), 0);
  EXPECT_EQ(stream.CloseReadBlock(), S_OK);

  // Starts with a 9 that must be gone afterwards: reading an empty list empties the target.
  ZEORawCollint longs{9};
  ZEOColl<float> floats;
  ZEORawColldouble doubles;
  EXPECT_EQ(stream.ReadLongs("", 0, longs), S_OK);
  EXPECT_THAT(longs, ElementsAre());
  EXPECT_EQ(stream.ReadFloats("", 1, floats), S_OK);
  EXPECT_THAT(floats, ElementsAre(0.5f));
  EXPECT_EQ(stream.ReadDoubles("", 2, doubles), S_OK);
  EXPECT_THAT(doubles, ElementsAre(0.1, 0.2));
  EXPECT_EQ(stream.CloseReadStreamHeader(position, word), S_OK);
}

TEST(ZEOMathStream, MissingFieldsLeaveTheDefaultAndTheNextOneReads) {
  ZEOMathStream stream;
  stream.WriteLong("first", 1);
  stream.WriteDoubles("list", {1, 2, 3});
  stream.WriteShort("last", 2);
  stream.Rewind();

  int first = 7;
  short last = 7;
  unsigned char absent = 7;
  int position = 0;
  short word = 7;
  ZEORawColldouble values{7};
  // The next field is a long, so asking for a boolean or a header fails without consuming it. That
  // is why ReadLong below still gets the 1.
  EXPECT_EQ(stream.ReadBoolean("first", absent), E_FAIL);
  EXPECT_EQ(stream.OpenReadStreamHeader(position, word, 1, "first"), E_FAIL);
  EXPECT_EQ(stream.CloseReadStreamHeader(position, word), E_FAIL);
  EXPECT_EQ(word, 7);
  EXPECT_EQ(stream.ReadLong("first", first), S_OK);
  // The count has to match exactly. Asking for 2 of the 3 numbers fails and empties values, but
  // the field stays in place for the call with 3.
  EXPECT_EQ(stream.ReadDoubles("list", 2, values), E_FAIL);
  EXPECT_THAT(values, ElementsAre());
  EXPECT_EQ(stream.ReadDoubles("list", -1, values), E_FAIL);
  EXPECT_EQ(stream.ReadDoubles("list", 3, values), S_OK);
  EXPECT_EQ(stream.ReadShort("last", last), S_OK);
  EXPECT_EQ(stream.ReadShort("behind the end", last), E_FAIL);
  EXPECT_EQ(first, 1);
  EXPECT_EQ(last, 2);
  EXPECT_EQ(absent, 7);
  // A field that isn't there is an ordinary answer, so E_FAIL from these reads doesn't mark the
  // stream as failed.
  EXPECT_FALSE(stream.HasFailed());
  EXPECT_EQ(stream.WriteLong("written while reading", 1), E_FAIL);
}

TEST(ZEOMathStream, ClosingPassesOverWhatWasLeftUnread) {
  // Collects the content of the fields that are skipped.
  class Stream : public ZEOMathStream {
   public:
    std::string passedOver;

   protected:
    void PassOver(Kind, std::string_view content) override { passedOver += content; }
  } stream;
  int outer = 0, inner = 0;
  short word = 0;
  stream.OpenWriteStreamHeader(outer, word, 1, "outer");
  stream.WriteField(ZEOMathStream::ObjectsField, "", "a");
  stream.OpenWriteStreamHeader(inner, word, 1, "inner");
  stream.WriteField(ZEOMathStream::ObjectsField, "", "b");
  // Neither this block nor the inner header gets a close of its own. The close with outer's
  // position ends them, so that block 91 lies behind the outer header and not inside it.
  stream.OpenWriteBlock(static_cast<ZEOMathStream::Kind>(90), "of a later version");
  stream.WriteField(ZEOMathStream::ObjectsField, "", "c");
  stream.CloseWriteStreamHeader(outer, word);  // closes the inner blocks, too
  stream.OpenWriteBlock(static_cast<ZEOMathStream::Kind>(91), "of a later version");
  stream.WriteField(ZEOMathStream::ObjectsField, "", "d");
  stream.CloseWriteBlock();
  stream.WriteLong("behind", 5);
  stream.Rewind();

  std::string_view content;
  int behind = 0;
  EXPECT_EQ(stream.OpenReadStreamHeader(outer, word, 1, ""), S_OK);
  EXPECT_EQ(stream.ReadField(ZEOMathStream::ObjectsField, content), S_OK);
  EXPECT_EQ(stream.OpenReadStreamHeader(inner, word, 1, ""), S_OK);
  // The inner header is still open. Closing with outer's position leaves both levels and hands "b"
  // and "c" to PassOver; "a" was read and isn't among them.
  EXPECT_EQ(stream.CloseReadStreamHeader(outer, word), S_OK);
  // Nothing opened block 91 in front of this long. It is stepped over as a whole, which adds "d"
  // to passedOver.
  EXPECT_EQ(stream.ReadLong("behind", behind), S_OK);
  // content is a view that is compared only now, so the bytes of a field must stay in place while
  // the stream is read on.
  EXPECT_EQ(content, "a");
  EXPECT_EQ(stream.passedOver, "bcd");
  EXPECT_EQ(behind, 5);
}

TEST(ZEOMathStream, CountsAreBoundByTheFieldsLeft) {
  ZEOMathStream stream;
  int position = 0;
  short word = 0;
  stream.OpenWriteStreamHeader(position, word, 1, "");
  for (int k = 0; k < 3; ++k) stream.WriteLong("", k);
  stream.CloseWriteStreamHeader(position, word);
  stream.WriteLong("", 9);
  stream.Rewind();
  stream.OpenReadStreamHeader(position, word, 1, "");
  // Takes one of the three longs, so two are left in the header. The 9 behind the header must not
  // count, or 3 would be sound, too. Overwriting position is possible only because the header
  // isn't closed afterwards.
  stream.ReadLong("", position);
  EXPECT_TRUE(stream.IsSoundCount(0));
  EXPECT_TRUE(stream.IsSoundCount(2));
  EXPECT_FALSE(stream.IsSoundCount(3));
  EXPECT_FALSE(stream.IsSoundCount(-1));
}

TEST(ZEOMathStream, AdvancedBoxes) {
  const ZEOMathPoint points[] = {{0, 0, 0}, {3, 1, 0}, {-1, 3, 0}, {0, 0, 1}};
  const ZEOMathOBB boxes[] = {ZEOMathOBB(points, 4), ZEOMathOBB(), ZEOMathOBB(points, 2)};
  ZEOMathStream stream;
  stream.WriteAdvancedBox("", ZEOMathAABB());
  stream.WriteAdvancedBox("", boxes[0]);
  stream.WriteAdvancedBox("", boxes[1]);
  stream.WriteAdvancedBox("", ZEOMathOBBCloud(boxes, 3));
  stream.Rewind();

  // aligned and undefined start with the opposite of what is read into them, so a read that
  // reports success without changing its target would be noticed.
  ZEOMathAABB aligned(ZEOMathBox(0, 1, 0, 1, 0, 1));
  ZEOMathOBB oriented, undefined(points, 4);
  ZEOMathOBBCloud cloud;
  EXPECT_EQ(stream.ReadAdvancedBox(oriented, ""), E_FAIL);  // the first box is of another type
  EXPECT_EQ(stream.ReadAdvancedBox(aligned, ""), S_OK);
  EXPECT_TRUE(aligned.GetBox().IsEmpty());
  EXPECT_EQ(stream.ReadAdvancedBox(oriented, ""), S_OK);
  EXPECT_EQ(stream.ReadAdvancedBox(undefined, ""), S_OK);
  EXPECT_FALSE(undefined.IsDefined());
  ASSERT_EQ(stream.ReadAdvancedBox(cloud, ""), S_OK);
  const ZEOMathOBB* children = nullptr;
  int count = 0;
  cloud.GetChildren(children, count);
  ASSERT_EQ(count, 3);
  for (int axis = 0; axis < 3; ++axis) {
    EXPECT_EQ(oriented.GetHalfLength(axis), boxes[0].GetHalfLength(axis));
    EXPECT_EQ(ZEOMathVector(oriented.GetAxis(axis)), ZEOMathVector(boxes[0].GetAxis(axis)));
    EXPECT_EQ(children[2].GetHalfLength(axis), boxes[2].GetHalfLength(axis));
  }
}

TEST_F(ZEOMathStreamFiles, SavedPartsAreCompleteWhateverFollows) {
  std::string halfway;
  {
    ZEOMathStream stream(path, 11);
    stream.WriteLong("", 1);
    EXPECT_EQ(stream.Save(), S_OK);
    halfway = GetContent();
    // No Save follows. The destructor at the end of the block has to write this long, as the first
    // read() expects 1 and 2.
    stream.WriteLong("", 2);
  }
  const auto read = [&] {
    ZEOMathStream stream(path, 12);
    ZEORawCollint numbers;
    for (int number = 0; stream.ReadLong("", number) == S_OK;) numbers.Append(number);
    EXPECT_FALSE(stream.HasFailed());
    return numbers;
  };
  EXPECT_THAT(read(), ElementsAre(1, 2));
  // Bytes behind the last saved part are ignored: the reader gets the 1, and HasFailed stays
  // false.
  SetContent(halfway + "a write that was cut off");
  EXPECT_THAT(read(), ElementsAre(1));
}

TEST_F(ZEOMathStreamFiles, FilesThatCannotBeOpened) {
  // In turn: a file that doesn't exist, a directory that doesn't exist, a directory in place of a
  // file, and a mode that isn't accepted. A constructor can't return a code, so HasFailed reports
  // it.
  EXPECT_TRUE(ZEOMathStream(path, 12).HasFailed());
  EXPECT_TRUE(ZEOMathStream(path + "/file", 11).HasFailed());
  EXPECT_TRUE(ZEOMathStream(std::filesystem::temp_directory_path().c_str(), 12).HasFailed());
  EXPECT_TRUE(ZEOMathStream(path, 13).HasFailed());
}

// Reads one field of every kind, whatever the stream contains. Returns whether all of it was sound.
static bool ReadAll(ZEOMathStream& stream) {
  // The results of the reads are dropped and nothing returns early, so that damaged bytes reach
  // the later readers, too. The verdict is that of the closing call alone, which also fails if no
  // header was opened.
  int position = 0;
  short word = 0;
  unsigned char byte = 0;
  short number = 0;
  int whole = 0;
  unsigned int unsignedWhole = 0;
  float single = 0;
  double twofold = 0;
  ZEOUnicodeString text;
  ZEOMathPoint point;
  ZEOMathVector vector;
  ZEOMathPlane plane;
  ZEOMath3x3Matrix matrix;
  ZEORawCollint longs;
  ZEOColl<float> floats;
  ZEORawColldouble doubles;
  ZEOMathAABB box;
  std::string_view content;
  stream.OpenReadStreamHeader(position, word, 1, "");
  stream.ReadBoolean("", byte);
  stream.ReadUnsignedChar("", byte);
  stream.ReadShort("", number);
  stream.ReadLong("", whole);
  stream.ReadUnsignedLong("", unsignedWhole);
  stream.ReadFloat("", single);
  stream.ReadDouble("", twofold);
  stream.ReadText("", text);
  stream.OpenReadBlock(ZEOMathStream::FrameworkInputsBlock);
  stream.ReadPoint("", point);
  stream.ReadVector("", vector);
  stream.ReadPlane("", plane);
  stream.ReadMatrix("", matrix);
  stream.CloseReadBlock();
  stream.ReadLongs("", 0, longs);
  stream.ReadFloats("", 1, floats);
  stream.ReadDoubles("", 2, doubles);
  stream.ReadAdvancedBox(box, "");
  stream.ReadField(ZEOMathStream::TopDataField, content);
  return stream.CloseReadStreamHeader(position, word) == S_OK;
}

TEST_F(ZEOMathStreamFiles, DamageIsFoundOrHarmless) {
  {
    ZEOMathStream stream(path, 11);
    WriteAllKinds(stream);
  }
  const std::string sound = GetContent();
  {
    ZEOMathStream stream(path, 12);
    EXPECT_TRUE(ReadAll(stream));
  }
  int found = 0;
  std::fstream file(path.CStr(), std::ios::binary | std::ios::in | std::ios::out);
  for (std::size_t place = 0; place < sound.size(); ++place) {
    // Flips seven bits at even places and one bit at odd ones. Both masks are nonzero, so the byte
    // always differs: 0x61 becomes 0x1E or 0x60.
    const char damage = place % 2 ? 0x01 : 0x7F;
    // The stream under test opens the file by its path, so the byte has to leave the buffer of
    // file first.
    file.seekp(place).put(sound[place] ^ damage).flush();
    {
      ZEOMathStream stream(path, 12);
      found += !ReadAll(stream);
    }
    // Restores the byte, so that exactly one is wrong in every round and the file is whole again
    // for the shortening below.
    file.seekp(place).put(sound[place]).flush();
  }
  EXPECT_GT(found, 100);
  // Runs from size - 1 down to 0, the empty file included. The order matters, because resize_file
  // must only cut here: growing would fill the file up with zeros.
  for (std::size_t length = sound.size(); length-- > 0;) {
    std::filesystem::resize_file(path.CStr(), length);
    EXPECT_TRUE(ZEOMathStream(path, 12).HasFailed()) << length;
  }
}

TEST(ZEOMathStream, BlocksHaveABottom) {
  ZEOMathStream stream;
  int opened = 0;
  while (stream.OpenWriteBlock(ZEOMathStream::InputBlock) == S_OK) ++opened;
  // Block number 33 is refused. Unlike a read that finds no fitting field, this marks the stream
  // as failed.
  EXPECT_EQ(opened, 32);
  EXPECT_TRUE(stream.HasFailed());
}
