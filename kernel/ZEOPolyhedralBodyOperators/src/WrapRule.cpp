#include "WrapRule.h"

#include <algorithm>

#include "BallInRoom.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathDebug.h"

namespace Arrangement {

// Returns the first of the operands that exists, or -1.
static int GetFirst(std::initializer_list<int> operands) {
  const auto* first = std::ranges::find_if(operands, [](int operand) { return operand >= 0; });
  return first == operands.end() ? -1 : *first;
}

WrapRule::WrapRule(const ZEOPolyArrangement& arrangement, const Options& options)
    : PartitionRule(arrangement, false, GetFirst({options.caps, options.mouths, options.hoods, options.ends})),
      _arrangement(arrangement),
      _options(options),
      _number(arrangement.GetNbRegions()),
      _isMatter(_number.size()),
      _isGap(_number.size()),
      _rooms(static_cast<int>(_number.size())),
      _reason(_number.size()) {
  // Small regions were merged with a main region, and have its number.
  for (int region = 1; region < std::ssize(_number); ++region) {
    _number[region] = PartitionRule::GetMatter(arrangement, region);
    _isMatter[region] = !arrangement.GetRegionSources(region).empty();
  }
  FindKinds();
  const auto always = [](int, int) { return true; };
  // Nooks are dropped before rooms are merged over caps, and those at mouths before all others; otherwise they would
  // count as parts of rooms. Gaps are only found in whole rooms, and stay separate from them.
  OpenSlotsUnderHoods();
  DropNooksAtMouths();
  std::ranges::replace(_kind, Hood, Cap);
  Join(Cap, always, false);
  const std::vector<char> isSlot = FindSlots();
  const auto isNoWindow = [&](int front, int behind) { return isSlot[front] == isSlot[behind]; };
  Join(Mouth, isNoWindow, false);
  DropNooks();
  const std::vector<char> isGap = FindGaps();
  const auto hasNoGap = [&](int front, int behind) {
    return !isGap[front] && !isGap[behind] && isNoWindow(front, behind);
  };
  for (const Kind closing : {Cap, Mouth, End, Widening}) Join(closing, hasNoGap);
  const std::vector<double> volume = GetVolumes(), opening = GetOpenings(true);
  const std::vector<char> isAtLid = FindRoomsAtLids();
  for (int region = 0; region < std::ssize(_number); ++region) {
    const int room = GetRoom(region);
    _isGap[region] = isGap[room];
    _number[region] = room;
    if (room == Outside) continue;
    if (_isMatter[room]) {
      if (!options.keepsMatter) _number[region] = Outside;
    } else if (isGap[room]) {
      if (!options.keepsGaps) Drop(region, "it only fills a gap");
    } else if (!isAtLid[room]) {
      Drop(region, "it touches no lid");
    } else if (volume[room] < options.minVolume) {
      Drop(region, "it is too small");
    } else if (volume[room] < options.radius / 2 * opening[room]) {
      Drop(region, "it is a nook");
    }
  }
  if (ZEOKVXDebugAvailable()) TraceDropped();
}

void WrapRule::Drop(int region, const char* reason) {
  _number[region] = Outside;
  _reason[region] = reason;
}

// Writes which cavities were left out, for those who look for a missing one.
void WrapRule::TraceDropped() {
  std::vector<ZEOMathPoint> place(_number.size());
  _arrangement.VisitTriangles([&](int patch, const ZEOPolyArrangement::Triangle& corners) {
    place[_arrangement.GetRegionInFront(patch)] = place[_arrangement.GetRegionBehind(patch)] = corners[0];
  });
  for (int region = 1; region < std::ssize(_number); ++region) {
    if (!_reason[region]) continue;
    ZEOKVXOutput::GetOut() << "No cavity of volume " << _arrangement.GetVolume(region) << " at " << place[region]
                           << ": " << _reason[region] << "\n";
  }
}

// Finds the kind of each patch. Where several things coincide, bodies take precedence, then the ends of gaps.
void WrapRule::FindKinds() {
  const auto getKind = [&](const ZEOPolyArrangement::Source& source) {
    return source.operand == _options.caps        ? Cap
           : source.operand == _options.mouths    ? Mouth
           : source.operand == _options.hoods     ? Hood
           : source.operand == _options.ends      ? End
           : source.operand == _options.widenings ? Widening
                                                  : Surface;
  };
  _kind.assign(_arrangement.GetNbPatches(), Surface);
  for (int patch = 0; patch < _arrangement.GetNbPatches(); ++patch) {
    const auto sources = _arrangement.GetPatchSources(patch);
    for (const Kind kind : {Cap, Mouth, Hood, Widening, End, Surface}) {
      if (std::ranges::find(sources, kind, getKind) != sources.end()) _kind[patch] = kind;
    }
  }
}

// Merges the rooms on both sides of patches of this kind. Matter is never merged with air, nor with the matter of
// another volume, even where a cap cuts off a splinter of it. Small regions already belong to their main region; as
// long as gaps aren't known, they would connect a room and a gap over caps (`goesThroughSmall`).
void WrapRule::Join(Kind kind, const std::function<bool(int, int)>& isAllowed, bool goesThroughSmall) {
  const auto isSmall = [&](int region) { return _number[region] != region; };
  for (int patch = 0; patch < std::ssize(_kind); ++patch) {
    if (_kind[patch] != kind) continue;
    const int regionInFront = _arrangement.GetRegionInFront(patch), regionBehind = _arrangement.GetRegionBehind(patch);
    if (!goesThroughSmall && (isSmall(regionInFront) || isSmall(regionBehind))) continue;
    const int front = GetRoom(regionInFront), behind = GetRoom(regionBehind);
    if (front == Outside || behind == Outside) continue;
    const auto getCell = &ZEOPolyArrangement::Source::cell;
    const auto &one = _arrangement.GetRegionSources(front), &other = _arrangement.GetRegionSources(behind);
    if (!std::ranges::equal(one, other, {}, getCell, getCell)) continue;
    if (_isMatter[front] || isAllowed(front, behind)) _rooms.Join(front, behind);
  }
}

// Replaces hoods by caps if the room behind them is too narrow for the ball, as between two blocks: nooks around such a
// slot belong to it.
void WrapRule::OpenSlotsUnderHoods() {
  if (_options.hoods < 0) return;
  std::vector<double> underHood(_number.size());
  const auto getRoomBehind = [&](int patch) {
    const bool isTurned = _arrangement.GetOrientationOn(patch, _options.hoods) == -1;
    return GetRoom(isTurned ? _arrangement.GetRegionInFront(patch) : _arrangement.GetRegionBehind(patch));
  };
  for (int patch = 0; patch < std::ssize(_kind); ++patch) {
    if (_kind[patch] == Hood) underHood[getRoomBehind(patch)] += _arrangement.GetArea(patch);
  }
  const std::vector<char> isNarrow = FindNarrowRooms(underHood, 2 * _options.radius);
  std::vector<char> isSlot(_kind.size());
  for (int patch = 0; patch < std::ssize(_kind); ++patch) {
    isSlot[patch] = _kind[patch] == Hood && isNarrow[getRoomBehind(patch)];
  }
  for (int patch = 0; patch < std::ssize(_kind); ++patch) {
    if (!isSlot[patch]) continue;
    _kind[patch] = Cap;
    const int front = GetRoom(_arrangement.GetRegionInFront(patch));
    const int behind = GetRoom(_arrangement.GetRegionBehind(patch));
    const bool isOpen = front != Outside && behind != Outside && !_isMatter[front] && !_isMatter[behind];
    if (isOpen) _rooms.Join(front, behind);
  }
}

// Drops nooks that extend over the mouth of a room, because they would become a part of it. Rooms behind a mouth are
// kept.
void WrapRule::DropNooksAtMouths() {
  if (_options.mouths < 0 && _options.hoods < 0) return;
  std::vector<char> isBehind(_number.size());
  for (int patch = 0; patch < std::ssize(_kind); ++patch) {
    if (_kind[patch] != Mouth && _kind[patch] != Hood) continue;
    const int closing = _kind[patch] == Mouth ? _options.mouths : _options.hoods;
    const bool isTurned = _arrangement.GetOrientationOn(patch, closing) == -1;
    isBehind[GetRoom(isTurned ? _arrangement.GetRegionInFront(patch) : _arrangement.GetRegionBehind(patch))] = true;
  }
  const std::vector<double> volume = GetVolumes(), opening = GetOpenings(true, false);
  for (int region = 1; region < std::ssize(_number); ++region) {
    const int room = GetRoom(region);
    const bool isNook = !_isMatter[room] && !isBehind[room];
    if (isNook && volume[room] < _options.radius / 2 * opening[room]) Drop(region, "it is a nook beside an opening");
  }
}

// Drops all nooks. This is repeated, because one nook may lie behind another.
void WrapRule::DropNooks() {
  for (bool isOneLess = true; isOneLess;) {
    isOneLess = false;
    const std::vector<double> volume = GetVolumes(), opening = GetOpenings(true);
    for (int region = 1; region < std::ssize(_number); ++region) {
      const int room = GetRoom(region);
      if (room == Outside || _isMatter[room] || volume[room] >= _options.radius / 2 * opening[room]) continue;
      Drop(region, "it is a nook");
      isOneLess = true;
    }
  }
}

std::vector<double> WrapRule::GetVolumes() {
  std::vector<double> volume(_number.size());
  for (int region = 1; region < std::ssize(_number); ++region) {
    volume[GetRoom(region)] += _arrangement.GetVolume(region);
  }
  return volume;
}

std::vector<double> WrapRule::GetOpenings(bool onlyOutside, bool withMouths) {
  std::vector<double> opening(_number.size());
  for (int patch = 0; patch < std::ssize(_kind); ++patch) {
    if (_kind[patch] == Surface || (_kind[patch] == Mouth && !withMouths)) continue;
    if (_kind[patch] == Hood && !withMouths) continue;
    const int front = GetRoom(_arrangement.GetRegionInFront(patch));
    const int behind = GetRoom(_arrangement.GetRegionBehind(patch));
    if (front == behind || (onlyOutside && front != Outside && behind != Outside)) continue;
    for (const int room : {front, behind}) opening[room] += _arrangement.GetArea(patch);
  }
  return opening;
}

// Returns, by room, whether it is a gap. Rooms on both sides of a curtain are merged, unless just one of them is a gap.
std::vector<char> WrapRule::FindGaps() {
  if (_options.gapSize <= 0) return std::vector<char>(_number.size());
  std::vector<char> isGap = FindNarrowRooms(GetOpenings(false), _options.gapSize);
  TakeOutCorners(isGap);
  for (const Kind curtain : {End, Widening}) {
    Join(curtain, [&](int front, int behind) { return isGap[front] == isGap[behind]; });
  }
  const std::vector<double> volume = GetVolumes(), opening = GetOpenings(false);
  for (int room = 1; room < std::ssize(_number); ++room) {
    isGap[room] = isGap[room] && volume[room] >= _options.gapSize / 16 * opening[room];
  }
  return isGap;
}

// Finds rooms that are open to the outside all along, and narrower than the ball. A room with a window to a slot is a
// separate room.
std::vector<char> WrapRule::FindSlots() {
  if (_options.mouths < 0) return std::vector<char>(_number.size());
  std::vector<char> isSlot = FindNarrowRooms(GetOpenings(true, false), 2 * _options.radius);
  for (int region = 1; region < std::ssize(_number); ++region) isSlot[region] = isSlot[GetRoom(region)];
  return isSlot;
}

// Finds rooms without matter that were open, and in which a ball of the size doesn't fit.
std::vector<char> WrapRule::FindNarrowRooms(const std::vector<double>& opening, double size) {
  std::vector<char> isNarrow(_number.size());
  for (int room = 1; room < std::ssize(_number); ++room) isNarrow[room] = !_isMatter[room] && opening[room] > 0;
  if (std::ranges::count(isNarrow, 1) == 0) return isNarrow;

  std::vector<std::vector<ZEOPolyArrangement::Triangle>> border(_number.size());
  _arrangement.VisitTriangles([&](int patch, const ZEOPolyArrangement::Triangle& corners) {
    const int front = GetRoom(_arrangement.GetRegionInFront(patch));
    const int behind = GetRoom(_arrangement.GetRegionBehind(patch));
    if (front == behind && _kind[patch] != Surface) return;
    if (isNarrow[front]) border[front].push_back(corners);
    if (isNarrow[behind]) border[behind].push_back({corners[0], corners[2], corners[1]});
  });
  for (int room = 1; room < std::ssize(_number); ++room) {
    if (isNarrow[room]) isNarrow[room] = !HoldsBall(border[room], size);
  }
  return isNarrow;
}

// Unmarks narrow rooms that are only open to another room where it widens: they are corners of that room, and no gaps.
void WrapRule::TakeOutCorners(std::vector<char>& isNarrow) {
  std::vector<char> hasEnd(_number.size()), widens(_number.size());
  for (int patch = 0; patch < std::ssize(_kind); ++patch) {
    if (_kind[patch] != End && _kind[patch] != Widening) continue;
    const int front = GetRoom(_arrangement.GetRegionInFront(patch));
    const int behind = GetRoom(_arrangement.GetRegionBehind(patch));
    if (isNarrow[front] == isNarrow[behind]) continue;
    const int narrow = isNarrow[front] ? front : behind, wide = isNarrow[front] ? behind : front;
    if (wide != Outside && !_isMatter[wide]) (_kind[patch] == End ? hasEnd : widens)[narrow] = true;
  }
  for (int room = 1; room < std::ssize(_number); ++room) isNarrow[room] &= hasEnd[room] || !widens[room];
}

std::vector<char> WrapRule::FindRoomsAtLids() {
  std::vector<char> isAtLid(_number.size(), !_options.lidFaces);
  for (int patch = 0; _options.lidFaces && patch < std::ssize(_kind); ++patch) {
    const auto sources = _arrangement.GetPatchSources(patch);
    const auto isLid = [&](const auto& source) { return _options.lidFaces->Contains(source.cell); };
    if (std::ranges::none_of(sources, isLid)) continue;
    isAtLid[GetRoom(_arrangement.GetRegionInFront(patch))] = true;
    isAtLid[GetRoom(_arrangement.GetRegionBehind(patch))] = true;
  }
  return isAtLid;
}

}  // namespace Arrangement
