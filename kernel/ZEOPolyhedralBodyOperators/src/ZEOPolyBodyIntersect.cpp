#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIntersect.h"

#include <algorithm>

#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "arrangement/UnionFind.h"

namespace {

using PatchAtBar = ZEOPolyArrangement::PatchAtBar;

// Where the operands lie on each other. They meet along the border of such an area, and inside it where a wall of one
// of them stands on it.
class CommonAreas {
 public:
  // The bars are those at which both operands are, in order.
  CommonAreas(const ZEOPolyArrangement& arrangement, const std::vector<int>& bars) : _arrangement(arrangement) {
    const int count = arrangement.GetNbPatches() + 1;
    _isCommon.resize(count);
    for (int patch = 1; patch < count; ++patch)
      _isCommon[patch] = arrangement.GetOrientationOn(patch, 1) != 0 && arrangement.GetOrientationOn(patch, 2) != 0;
    if (std::ranges::count(_isCommon, 1) == 0) return;
    Arrangement::UnionFind areas(count);
    for (const int bar : bars) LookAt(bar, areas);
    SetSenses(areas);
  }

  // 1 or -1 as for other lines, 0 for none. Null for a bar that lies at no common area.
  const short* FindSense(int bar) const {
    const auto found = std::ranges::lower_bound(_line, bar, {}, &Line::bar);
    return found != _line.end() && found->bar == bar ? &found->sense : nullptr;
  }

 private:
  struct Line {
    int bar, patch;  // one of the common ones there
    short sense;
    bool isBorder;
    double length;
    double turn;  // of a border: its length when it has to run the other way for the normals, else less than 0 or 0
  };

  void LookAt(int bar, Arrangement::UnionFind& areas) {
    std::vector<PatchAtBar> around = _arrangement.GetPatchesAtBar(bar);
    const auto isCommon = [this](const PatchAtBar& at) { return _isCommon[at.patch] != 0; };
    std::ranges::rotate(around, std::ranges::find_if(around, isCommon));
    if (around.empty() || !isCommon(around[0])) return;
    for (const PatchAtBar& at : around)
      if (isCommon(at)) areas.Join(around[0].patch, at.patch);
    int start, end;
    _arrangement.GetBarVertices(bar, start, end);
    const double length = _arrangement.GetPosition(start).DistanceTo(_arrangement.GetPosition(end));
    if (std::ranges::count_if(around, isCommon) > 1)
      _line.push_back({bar, around[0].patch, GetSenseOfWall(around), false, length, 0});
    else
      _line.push_back({bar, around[0].patch, GetSide(around[0], 1), true, length, -length * GetSenseOfNormals(around)});
  }

  // 1 or -1 where the patch lies on the left or right of the bar, seen from the tips of the operand's normals.
  short GetSide(const PatchAtBar& at, int operand) const {
    return static_cast<short>((at.isLeft ? 1 : -1) * _arrangement.GetOrientationOn(at.patch, operand));
  }

  // Faces of one operand that lie on each other bound nothing, and those between two volumes of a solid are inside it.
  bool IsOnSkin(int patch, int operand) const {
    int nbFaces = 0;
    for (const ZEOPolyArrangement::Source& source : _arrangement.GetPatchSources(patch)) {
      if (source.operand != operand) continue;
      int nbVolumes = 0;
      for (ZEOPolyFaceVolumeIterator it(static_cast<const ZEOPolyFace*>(source.cell)); !it.End(); ++it) ++nbVolumes;
      nbFaces += nbVolumes < 2;
    }
    return nbFaces % 2 != 0;
  }

  // A wall is what goes off from a common area that goes on.
  short GetSenseOfWall(const std::vector<PatchAtBar>& around) const {
    for (const int operand : {1, 2}) {
      const auto isOnSkin = [&](const PatchAtBar& at) { return IsOnSkin(at.patch, operand); };
      if (std::ranges::count_if(around, isOnSkin) < 3) continue;
      const auto isWall = [&](const PatchAtBar& at) { return !_isCommon[at.patch] && isOnSkin(at); };
      const auto wall = std::ranges::find_if(around, isWall);
      if (wall == around.end()) continue;
      const auto next = std::find_if(wall, around.end(), [this](const auto& at) { return _isCommon[at.patch] != 0; });
      const int sense = GetSide(*wall, operand) * GetSide(next == around.end() ? around[0] : *next, 3 - operand);
      return static_cast<short>(operand == 1 ? sense : -sense);
    }
    return 0;
  }

  // At the border of a common area, which comes first: 1 when the product of the normals with which the operands go on
  // has the area on its left on operand 1, -1 on its right, 0 where one of them ends.
  int GetSenseOfNormals(const std::vector<PatchAtBar>& around) const {
    int sum = 0;
    for (auto one = around.begin() + 1; one != around.end(); ++one) {
      if (!IsOnSkin(one->patch, 1)) continue;
      for (auto two = around.begin() + 1; two != around.end(); ++two)
        if (IsOnSkin(two->patch, 2)) sum += (one < two ? 1 : -1) * GetSide(*one, 1) * GetSide(*two, 2);
    }
    return GetSide(around[0], 1) * ((sum > 0) - (sum < 0));
  }

  // The border of an area runs one way round it, as most of its normals tell. Areas that are no wider than the
  // tolerance are none: there surfaces cross.
  void SetSenses(Arrangement::UnionFind& areas) {
    struct Area {
      double size = 0, border = 0, turn = 0;
    };
    std::vector<Area> area(areas.GetCount());
    for (int patch = 1; patch < areas.GetCount(); ++patch)
      if (_isCommon[patch]) area[areas.Find(patch)].size += _arrangement.GetArea(patch);
    for (const Line& line : _line) {
      if (!line.isBorder) continue;
      area[areas.Find(line.patch)].border += line.length;
      area[areas.Find(line.patch)].turn += line.turn;
    }
    const double width = 4 * _arrangement.GetOptions().GetEffectiveTolerance();
    std::erase_if(_line, [&](const Line& line) {
      const Area& own = area[areas.Find(line.patch)];
      return 2 * own.size < width * own.border;
    });
    constexpr double clear = 0.01;
    for (Line& line : _line)
      if (const Area& own = area[areas.Find(line.patch)]; line.isBorder && own.turn > clear * own.border)
        line.sense = static_cast<short>(-line.sense);
  }

  const ZEOPolyArrangement& _arrangement;
  std::vector<unsigned char> _isCommon;  // by patch
  std::vector<Line> _line;               // by bar
};

class MeetingRule : public ZEOPolyArrangementRule {
 public:
  explicit MeetingRule(const ZEOPolyArrangement& arrangement)
      : _isOnLine(arrangement.GetNbVertices() + 1), _areas(arrangement, FindCommonBars(arrangement)) {}

  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override {
    const short* sense = _areas.FindSense(bar);
    return sense ? *sense : static_cast<short>(arrangement.GetMeetingSense(1, 2, bar));
  }

  unsigned char KeepVertex(const ZEOPolyArrangement& arrangement, int vertex) const override {
    if (_isOnLine[vertex]) return 0;
    const auto isCommon = [&](int patch) {
      return arrangement.GetOrientationOn(patch, 1) != 0 && arrangement.GetOrientationOn(patch, 2) != 0;
    };
    const ZEOPolyArrangement::Sources sources = arrangement.GetVertexSources(vertex);
    if (sources.empty() || sources.front().operand == sources.back().operand) return 0;
    const std::vector<int> patches = arrangement.GetPatchesAtVertex(vertex);
    return std::none_of(patches.begin(), patches.end(), isCommon);
  }

 private:
  std::vector<int> FindCommonBars(const ZEOPolyArrangement& arrangement) {
    std::vector<int> bars;
    for (int bar = 1; bar <= arrangement.GetNbBars(); ++bar) {
      const ZEOPolyArrangement::Sources sources = arrangement.GetBarSources(bar);
      if (sources.empty() || sources.front().operand == sources.back().operand) continue;
      int start, end;
      arrangement.GetBarVertices(bar, start, end);
      _isOnLine[start] = _isOnLine[end] = 1;
      bars.push_back(bar);
    }
    return bars;
  }

  std::vector<unsigned char> _isOnLine;  // by vertex: the operands have a bar in common there
  const CommonAreas _areas;
};

}  // namespace

ZEOPolyBodyIntersect::ZEOPolyBodyIntersect(double tolerance) : ZEOPolyBodyOverlayOperator(tolerance) {}
ZEOPolyBodyIntersect::~ZEOPolyBodyIntersect() = default;

HRESULT ZEOPolyBodyIntersect::Run(int) {
  _arrangement = GetNbOperands() == 2 ? MakeArrangement() : nullptr;
  for (int i = 1; _arrangement && i <= GetNbOperands(); ++i) _arrangement->LetFacesMeet(i);
  if (_arrangement && _arrangement->MakeRegions() < 0) _arrangement.reset();
  return _arrangement ? S_OK : E_FAIL;
}

HRESULT ZEOPolyBodyIntersect::GetResult(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer) {
  result = nullptr;
  return _arrangement ? _arrangement->BuildBody(MeetingRule(*_arrangement), result, observer) : E_FAIL;
}
