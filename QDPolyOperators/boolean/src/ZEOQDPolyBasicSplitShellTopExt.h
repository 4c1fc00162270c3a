#pragma once

#include <optional>

#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"

// Base of the operators that cut shells by another body.
class ZEOQDPolyBasicSplitShellTopExt : public ZEOQDPolyBasicBooleanTopExt {
 public:
  struct Options {
    short side;
    std::optional<double> contactThreshold = std::nullopt;
    // The shells that nothing cuts stay, unless this is set; with an infinite plane only those on its side.
    unsigned char removesUntouchedDomains = 0;
    unsigned char keepsHalfSpace = 0;
  };
  Options options;

  void SetExtrapolationMode(unsigned char on) { _ExtrapolOperand[0] = on; }
  void SetLyingOnMode(unsigned char on) { _LyingOnOperand[1] = on; }
  void SetKeepHalfSpaceMode(unsigned char on) { options.keepsHalfSpace = on; }

  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 protected:
  ZEOQDPolyBasicSplitShellTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                 ZEOBody& splitter, short side)
      : ZEOQDPolyBasicBooleanTopExt(factory, topData, body, splitter, 0), options{.side = side} {}

  double GetContactThreshold() const { return options.contactThreshold.value_or(GetOverlayTolerance()); }

  // Cuts the body and makes the result of what lies on the side, 1 or -1; 0 keeps all pieces. With other sides the
  // selected cells alone tell what stays.
  // Without a result 1 when the splitter misses the body or only touches it, E_FAIL without error when it ends inside.
  HRESULT Split(short side);

  // Those around the matter of the body, those inside it, which are also listed, and those of its free shells.
  ZEOBody* CreateBodyOfFaces(ZEOListPtrZEOCell& innerFaces);

 private:
  HRESULT BuildResult(ZEOPolyBody* polyResult, short side);
  // Then the journal tells that all is deleted. Answers the code.
  HRESULT ReportIfNothingStays(HRESULT code);
};
