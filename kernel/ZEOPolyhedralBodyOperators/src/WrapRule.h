#pragma once

#include <functional>
#include <vector>

#include "PartitionRule.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

namespace Arrangement {

// The volumes of the precise wrap: matter, cavities and gaps.
//
// Caps, mouths and curtains are operands of the arrangement that belong to no body. Regions between which there are
// only these are one room. Where it holds no matter it is a cavity, a gap, or a nook, which belongs to the outside. The
// map in ZEOMshRWTPolyPreciseWrap.cpp has the words.
class WrapRule : public PartitionRule {
 public:
  struct Options {
    int caps = -1, mouths = -1, hoods = -1, ends = -1, widenings = -1;  // numbers of operands; -1 none
    double radius = 0.0;                                                // of the ball that closes openings
    double gapSize = 0.0;                                               // what was open and is nowhere wider is a gap
    double minVolume = 0.0;                                             // of cavities
    const ZEOSetOfPtr* lidFaces = nullptr;                              // a cavity has one of them; null: or none
    bool keepsMatter = true, keepsGaps = true;
  };
  WrapRule(const ZEOPolyArrangement& arrangement, const Options& options);

  bool IsGap(int region) const { return _isGap[region]; }

  int GetMatter(const ZEOPolyArrangement&, int region) const override { return _number[region]; }
  short KeepPatch(const ZEOPolyArrangement&, int) const override { return 0; }

 private:
  enum Kind : char { Surface, Cap, Mouth, Hood, End, Widening };
  static constexpr int Outside = 0;

  // Sets of regions have the number of one of them.
  int GetRoom(int region) { return _rooms.Find(_number[region]); }
  void FindKinds();
  // Over patches of the kind, air with air where the rule allows that, and matter with matter.
  void Join(Kind kind, const std::function<bool(int, int)>& isAllowed, bool goesThroughSmall = true);
  void OpenSlotsUnderHoods();
  void DropNooksAtMouths();
  void DropNooks();
  std::vector<double> GetVolumes();
  // The area of what no body has around each room; only towards the outside, or towards other rooms too.
  std::vector<double> GetOpenings(bool onlyOutside, bool withMouths = true);
  std::vector<char> FindGaps();
  std::vector<char> FindSlots();
  std::vector<char> FindNarrowRooms(const std::vector<double>& opening, double size);
  void TakeOutCorners(std::vector<char>& isNarrow);
  std::vector<char> FindRoomsAtLids();
  void Drop(int region, const char* reason);
  void TraceDropped();

  const ZEOPolyArrangement& _arrangement;
  const Options _options;
  std::vector<int> _number;     // by region
  std::vector<char> _isMatter;  // by region
  std::vector<char> _isGap;     // by region
  std::vector<Kind> _kind;      // by patch
  ZEODisjointSets _rooms;
  std::vector<const char*> _reason;  // by region, why it is outside or left out, where the rule says so
};

}  // namespace Arrangement
