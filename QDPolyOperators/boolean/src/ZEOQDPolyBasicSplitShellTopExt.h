#pragma once

#include <optional>

#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"

// Base of the operators that cut shells by another body.
class ZEOQDPolyBasicSplitShellTopExt : public ZEOQDPolyBasicBooleanTopExt {
 public:
  struct Options {
    short side;
    std::optional<double> contactThreshold = std::nullopt;
    // Removes shells that nothing cuts. Otherwise they are kept, or, with `keepsHalfSpace`, only those on the side to
    // keep.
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

  // Cuts the body, and builds the result from what lies on the side, 1 or -1. 0 keeps all pieces. With any other side,
  // only the selected cells decide what is kept. Without a result, returns 1 if the splitter misses the body or only
  // touches it, and E_FAIL without an error if it ends inside the body.
  HRESULT Split(short side);

  // Creates a body of all faces: those around the matter of the body, those inside it, which `innerFaces` also
  // receives, and those of its free shells.
  ZEOBody* CreateBodyOfFaces(ZEOListPtrZEOCell& innerFaces);

 private:
  HRESULT BuildResult(ZEOPolyBody* polyResult, short side);
  // Reports all cells as deleted if there is no result. Returns `code`.
  HRESULT ReportIfNothingStays(HRESULT code);
};
