/*
 * Checks text output with its formatting and redirection, and with it the software levels and the
 * progress adapter. Output goes either to a string of the caller or to the shared trace output,
 * which can be redirected into a string and is written by several threads. The last two tests
 * stand alone and use no output.
 */
#include "ZEOMathStream/ZEOKVXOutput.h"

#include <gtest/gtest.h>

#include <thread>

#include "ZEOMathStream/ZEOKVXProgressBar.h"
#include "ZEOMathStream/ZEOProgressCallbackAdapter.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

TEST(ZEOKVXOutput, WritesEveryKindOfItem) {
  ZEOUnicodeString text;
  ZEOKVXOutput out(text);
  EXPECT_FALSE(out.IsTraceOutput());
  const unsigned char flag = 1;
  // A null text writes nothing, and an unsigned char is written as a number, unlike a char.
  out << "a" << static_cast<const char*>(nullptr) << ZEOUnicodeString("ä") << 'b' << flag << true << -7 << '\n';
  out << 0.1 << " " << 1e-20 << " " << 1234567.0f << " " << ZEOMathPoint(1, 2.5, -3) << " " << ZEOMathK << '\n';
  out << ZEOMathPlane(ZEOMathPoint(1, 2, 3), ZEOMathJ);
  EXPECT_EQ(text, "aäb11-7\n0.1 1e-20 1.23457e+06 (1, 2.5, -3) (0, 0, 1)\n(1, 2, 3) (0, 1, 0)");
}

TEST(ZEOKVXOutput, WidthServesOneItemPrecisionAll) {
  ZEOUnicodeString text;
  ZEOKVXOutput out(text);
  // The width pads on the left and is used up by one item, so the second 7 has none. A longer text
  // is not cut, and "µ" counts as one character, whatever its bytes.
  out << kvxsetw(4) << 7 << 7 << kvxsetw(2) << "long" << kvxsetw(3) << "µ"
      << "|";
  const int former = out.SetPrecision(3);
  EXPECT_EQ(former, 6);
  out << 3.14159 << "|";
  EXPECT_EQ(out.SetPrecision(17), 3);
  out << 0.1;
  EXPECT_EQ(text, "   77long  µ|3.14|0.10000000000000001");
}

TEST(ZEOKVXOutput, RedirectedTracesOfSeveralThreads) {
  ZEOUnicodeString text;
  ZEOKVXOutput::Redirect(&text);
  EXPECT_TRUE(ZEOKVXOutput::GetOut().IsTraceOutput());
  const auto write = [](const char* item) {
    for (int k = 0; k < 500; ++k) ZEOKVXOutput::GetOut().Print("<%s%03d>", item, k);
  };
  std::thread other(write, "b");
  write("a");
  other.join();
  // The redirection ends after the join and before `text` goes out of scope, since the output
  // holds a pointer to it.
  ZEOKVXOutput::Redirect(nullptr);
  // Each item, such as "<a000>", has six characters. The total shows that nothing was lost, and
  // the search below that no item was torn apart by the other thread.
  EXPECT_EQ(text.Length(), 1000 * 6);
  for (int k = 0; k < 500; ++k) ASSERT_GE(text.SearchSubString(ZEOUnicodeString::Format("<b%03d>", k)), 0);
}

TEST(ZEOSoftwareConfiguration, LevelsAndSharing) {
  struct Case {
    short asked;
    int level;
  };
  // Levels below 0 become 0 and those above 11800 become 11800. Asking twice for the same level
  // gives the same object.
  for (const Case& c : {Case{-1, 0}, {0, 0}, {1, 1}, {8000, 8000}, {11800, 11800}, {32000, 11800}}) {
    ZEORef<ZEOSoftwareConfiguration> first(GetKVXSoftwareConfiguration(c.asked));
    ZEORef<ZEOSoftwareConfiguration> second(GetKVXSoftwareConfiguration(c.asked));
    EXPECT_EQ(GetKVXLevel(first.Get(), "test"), c.level) << c.asked;
    EXPECT_EQ(first.Get(), second.Get());
  }
  const ZEORef<ZEOSoftwareConfiguration> own(new ZEOSoftwareConfiguration);
  EXPECT_EQ(GetKVXLevel(own.Get(), ""), ZEOKVXDefaultLevel);
  EXPECT_LT(ZEOKVXDefaultLevel, ZEOKVXVersionLevel_PolyImportCellDivider);
}

TEST(ZEOProgressCallbackAdapter, ShowsPercentAndHandsTheRefusalOn) {
  struct Bar : ZEOKVXProgressBar {
    unsigned char SetProgress(double percent) override {
      shown = percent;
      // The bar refuses from 50 percent on: 1 of 4 is 25 and passes, 4 of 4 is 100 and does not.
      return percent < 50;
    }
    double shown = 0;
  } bar;
  const ZEORef<ZEOProgressCallbackAdapter> callback(new ZEOProgressCallbackAdapter(&bar));
  EXPECT_TRUE(callback->SetProgress(1, 4));
  EXPECT_EQ(bar.shown, 25);
  EXPECT_FALSE(callback->SetProgress(4, 4));
  // Without a bar there is nobody to refuse, so the work goes on.
  const ZEORef<ZEOProgressCallbackAdapter> silent(new ZEOProgressCallbackAdapter(nullptr));
  EXPECT_TRUE(silent->SetProgress(4, 4));
}
