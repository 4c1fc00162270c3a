/*
 * Checks a string class that counts in characters, edits itself in place and reads and prints
 * numbers independently of the locale. Most expectations concern the borders: positions outside
 * the text, empty patterns, and numbers that overflow or can't be read.
 */
#include "ZEOSysTS/ZEOUnicodeString.h"

#include <gmock/gmock.h>

#include <cfloat>
#include <climits>
#include <clocale>

#include "WQ2CLAMP/ZEOColl.h"

TEST(ZEOUnicodeString, CountsCharactersNotBytes) {
  const ZEOUnicodeString text = "Größe 5 µm, Maß 7 µm";
  EXPECT_EQ(text.Length(), 20);
  EXPECT_EQ(text.SearchSubString("µm"), 8);
  EXPECT_EQ(text.SearchSubString("µm", 9), 18);
  EXPECT_EQ(text.SearchSubString("µm", 19), -1);
  // An empty pattern is found at the start position, which is first limited to the length, so 99
  // becomes 20.
  EXPECT_EQ(text.SearchSubString("", 99), 20);
  EXPECT_STREQ(text.SubString(2, 3).CStr(), "öße");
  EXPECT_STREQ(text.SubString(18).CStr(), "µm");
  // The start is raised to 0 before the two characters are counted. Counting from -4 would give an
  // empty text.
  EXPECT_STREQ(text.SubString(-4, 2).CStr(), "Gr");
  EXPECT_STREQ(text.SubString(40, 2).CStr(), "");
}

TEST(ZEOUnicodeString, ChangesInPlace) {
  ZEOUnicodeString text = "aXaXa";
  EXPECT_EQ(text.ReplaceAll("", "never"), 0);
  EXPECT_EQ(text.ReplaceAll("a", "aa"), 3);  // the inserted text isn't searched again
  EXPECT_STREQ(text.CStr(), "aaXaaXaa");
  text.Strip('X');
  text += "Ä-B";
  text.ToLower();
  EXPECT_STREQ(text.CStr(), "aaaaaaÄ-b");
  // The pattern is the string being changed, so it must stay intact until the replacement is
  // finished.
  EXPECT_EQ(text.ReplaceAll(text, "<" + text + ">"), 1);
  EXPECT_EQ(text, "<aaaaaaÄ-b>");
}

TEST(ZEOUnicodeString, SplitLeavesOutEmptyItems) {
  EXPECT_THAT(ZEOUnicodeString(";a b;;ö c;").Split("; "), testing::ElementsAre("a", "b", "ö", "c"));
  EXPECT_THAT(ZEOUnicodeString(";;").Split(";"), testing::ElementsAre());
}

TEST(ZEOUnicodeString, NumbersInEveryLocale) {
  struct Case {
    const char* text;
    int whole;
    double number;
    bool read;
  };
  const Case cases[] = {
      {"42", 42, 42, true},
      {" \t-17 mm", -17, -17, true},
      {"+3.5e2x", 3, 350, true},
      {"7abc", 7, 7, true},
      {"99999999999", INT_MAX, 99999999999.0, true},
      {"-99999999999", INT_MIN, -99999999999.0, true},
      {"1e999", 1, DBL_MAX, true},
      {"-1e999", -1, -DBL_MAX, true},
      {"1e-999", 1, 0, true},
      {"2,5", 2, 2, true},
      {"", 0, 0, false},
      {"   ", 0, 0, false},
      {"-", 0, 0, false},
      {"+-5", 0, 0, false},
      {"--5", 0, 0, false},
      {"inf", 0, 0, false},
      {"-nan", 0, 0, false},
      {"TRUE", 0, 0, false},
  };
  // A locale with a decimal comma changes nothing. It is only used where it is installed.
  const std::string former = std::setlocale(LC_ALL, nullptr);
  // The former name is kept as a std::string because a later setlocale call may overwrite the
  // buffer it came from.
  std::setlocale(LC_ALL, "de_DE.UTF-8");
  for (const Case& c : cases) {
    SCOPED_TRACE(c.text);
    // Neither 0 nor 1, so a call that leaves the flag unset is noticed.
    unsigned char read = 2;
    EXPECT_EQ(ZEOUnicodeString(c.text).ToInt(&read), c.whole);
    EXPECT_EQ(read, c.read);
    EXPECT_EQ(ZEOUnicodeString(c.text).ToDouble(&read), c.number);
    EXPECT_EQ(read, c.read);
  }
  EXPECT_EQ(ZEOUnicodeString::Format("%.2f", 2.5), "2.50");
  std::setlocale(LC_ALL, former.c_str());
}

TEST(ZEOUnicodeString, FormatHasNoLimit) {
  const std::string long_(5000, 'x');
  EXPECT_EQ(ZEOUnicodeString::Format("%s=%d", long_.c_str(), 7).Length(), 5002);
}
