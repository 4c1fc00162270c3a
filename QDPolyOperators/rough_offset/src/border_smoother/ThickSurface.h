#pragma once

#include <functional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"
#include "ZEOQDPolyRoughOffsetBorderSmoother.h"

// Makes the volume between an open surface and its offset, whose borders are already smooth. A ribbon between the
// borders of both closes it.
class ThickSurface : public ZEOQDPolyBasicEngine {
 public:
  using Input = ZEOQDPolyRoughOffsetBorderSmoother::Input;
  // Returns the border of the input below an edge of the offset, or -1 if it isn't known.
  using FindBorder = std::function<int(const ZEOEdge& edge)>;

  ThickSurface(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration, const Input& input,
               const MeshCurves& curves, FindBorder findBorder);
  ~ThickSurface() override;

  [[nodiscard]] HRESULT Run(ZEOBody& offset, ZEOBody*& volume);
  // Returns the error of a failed run, or null if it has none of its own. The caller gets a reference.
  ZEOTopOpInError* TakeError();
  // The error for an input and an offset with different numbers of borders.
  static ZEOTopOpInError* MakeErrorOfOtherBorders();

 private:
  // These return 1 if the ribbon passes through itself or one of the surfaces.
  HRESULT Try(ZEOBody& offset, ZEOBody*& volume);
  HRESULT CreateRibbon(ZEOBody& offset, ZEOBody*& ribbon, bool& isUntouched);
  HRESULT BuildRibbonsOfTouchingBorders(ZEOBody& inputBorder, ZEOBody& offsetBorder, ZEOBody*& ribbon,
                                        bool& isUntouched);
  HRESULT BuildRibbon(ZEOBody& inputBorder, ZEOBody& offsetBorder, const std::vector<const MeshCurve*>& curves,
                      ZEOBody*& ribbon, bool& isUntouched);
  HRESULT CloseVolume(ZEOBody& input, ZEOBody& offset, ZEOBody& ribbon, bool isUntouched, ZEOBody*& volume);
  HRESULT ReportCrossing(const char* diagnosis);

  struct FacingEdges {
    ZEOListPtrZEOCell onInput, onOffset;
    std::vector<const MeshCurve*> curves;
  };
  std::vector<FacingEdges> FindFacingEdges(const ZEOBody& offsetBorder) const;
  // Two points that face each other on the two borders.
  struct Couple {
    ZEORef<ZEOQDPolyCellPoint> onInput, onOffset;
  };
  struct Facing;
  std::vector<Couple> FindCouples(const ZEOBody& inputBorder, const ZEOBody& offsetBorder,
                                  const std::vector<const MeshCurve*>& curves) const;
  std::vector<Couple> FindTightCouples(const ZEOBody& inputBorder, const ZEOBody& offsetBorder,
                                       const std::vector<const MeshCurve*>& curves) const;
  std::vector<Facing> FindFacingPoints(const MeshCurve& curve) const;
  static void FindNeededPoints(std::vector<Facing>& facing, std::size_t first, std::size_t last, double maxError);

  ZEOBody* CopyInput() const;
  void ReportOriginsOf(const ZEOBody& volume, const ZEOKVXJournalList& journal, const ZEOBody& offset);
  void Capture(const char* file, ZEOBody* body) const;
  HRESULT FailAsBordersDiffer();
  static ZEOTopOpInError* MakeError(const char* messageId, const char* diagnosis, const char* advice = nullptr);

  const Input& _Input;
  const MeshCurves& _Curves;
  const FindBorder _FindBorder;
  bool _HasLeastArea = false;          // whether the ribbon gets the least area
  ZEORef<ZEOKVXJournalList> _Journal;  // of one attempt; null if the caller has no journal
  ZEORef<ZEOTopOpInError> _Error;
};
