#pragma once

#include <functional>
#include <vector>

#include "PartitionRule.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

namespace Arrangement {

// Chooses the volumes of the precise wrap: matter, cavities and gaps.
//
// Caps, mouths and curtains are operands of the arrangement that belong to no body. Regions that only these divide form
// one room. A room without matter is a cavity, a gap, or a nook, which belongs to the outside. The words are explained
// at the beginning of ZEOMshRWTPolyPreciseWrap.cpp.
class WrapRule : public PartitionRule {
 public:
  struct Options {
    int caps = -1, mouths = -1, hoods = -1, ends = -1, widenings = -1;  // numbers of operands; -1 if there is none
    double radius = 0.0;                                                // of the ball that closes openings
    double gapSize = 0.0;                                               // what was open and is nowhere wider is a gap
    double minVolume = 0.0;                                             // of cavities
    const ZEOSetOfPtr* lidFaces = nullptr;  // if not null, only cavities at one of these faces are kept
    bool keepsMatter = true, keepsGaps = true;
  };
  WrapRule(const ZEOPolyArrangement& arrangement, const Options& options);

  bool IsGap(int region) const { return _isGap[region]; }

  int GetMatter(const ZEOPolyArrangement&, int region) const override { return _number[region]; }
  short KeepPatch(const ZEOPolyArrangement&, int) const override { return 0; }

 private:
  enum Kind : char { Surface, Cap, Mouth, Hood, End, Widening };
  static constexpr int Outside = 0;

  // Returns the room of a region, by the number of one of its regions.
  int GetRoom(int region) { return _rooms.Find(_number[region]); }
  void FindKinds();
  // Merges rooms over patches of this kind: matter with matter, and air with air where `isAllowed` permits it.
  void Join(Kind kind, const std::function<bool(int, int)>& isAllowed, bool goesThroughSmall = true);
  void OpenSlotsUnderHoods();
  void DropNooksAtMouths();
  void DropNooks();
  std::vector<double> GetVolumes();
  // Returns, by room, the area of its border that belongs to no body. With `onlyOutside`, this only counts towards the
  // outside, otherwise also towards other rooms.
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
  std::vector<const char*> _reason;  // by region: why it is outside or left out, if the rule decided so
};

}  // namespace Arrangement
