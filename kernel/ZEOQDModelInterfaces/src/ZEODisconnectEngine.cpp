/*
 * Divides space into the regions that skins bound. Each skin has two sides, numbered 2 * skin and
 * 2 * skin + 1, and AddConnection gathers which sides meet around an edge. Disconnect joins the
 * sides into boundaries, makes a region for each outer boundary, and adds the other boundaries to
 * the innermost region around them or to the exterior. The methods ending in CB supply the boxes,
 * volumes and enclosure tests.
 */
#include "ZEOQDModelInterfaces/ZEODisconnectEngine.h"

#include <algorithm>
#include <limits>
#include <map>

#include "DoubtfulEdges.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolyhedralMathematics/ZEOBoxNesting.h"

namespace {

// Scans the shorter list and bisects the longer one, which must be ascending. The lists of a
// boundary are, since CollectBoundaries adds skins by increasing number.
bool HaveCommonSkin(const std::vector<int>& skins, const std::vector<int>& others) {
  const auto& fewer = skins.size() < others.size() ? skins : others;
  const auto& more = skins.size() < others.size() ? others : skins;
  return std::any_of(fewer.begin(), fewer.end(),
                     [&](int skin) { return std::binary_search(more.begin(), more.end(), skin); });
}

}  // namespace

int ZEODisconnectCell::GetSkinCell(int position, int& group, int& side) const {
  group = _Skins[position].group;
  side = _Skins[position].side;
  return _Skins[position].skin;
}

ZEODisconnectEngine::ZEODisconnectEngine(ZEOSoftwareConfiguration* configuration, double tolerance)
    : _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)), _Tolerance(tolerance) {}

ZEODisconnectEngine::~ZEODisconnectEngine() = default;

HRESULT ZEODisconnectEngine::AddConnection(const Sheets& sheets, const std::vector<unsigned char>& areClear) {
  if (sheets.empty()) return E_FAIL;
  // An edge with three or more sheets, one of them not clear, waits until CollectBoundaries has
  // joined the sides at the other edges.
  if (sheets.size() > 2 && std::ranges::count(areClear, 0) > 0) {
    _DoubtfulEdges.push_back({sheets, areClear});
  } else {
    const auto joints = GetJointsAround(sheets);
    _Joints.insert(_Joints.end(), joints.begin(), joints.end());
  }
  return S_OK;
}

int ZEODisconnectEngine::Disconnect() {
  CollectBoundaries();
  _Regions.clear();
  _OuterBoundaries.clear();
  std::vector<ZEOMathBox> boxes;
  _Exterior = std::make_unique<ZEODisconnectCell>();
  const std::vector<unsigned char> areOuter = FindOuterBoundaries();
  for (std::size_t k = 0; k < _Boundaries.size(); ++k) {
    Boundary& boundary = _Boundaries[k];
    if (!areOuter[k]) continue;
    // Regions, outer boundaries and boxes grow together, so a number found by the box nesting is
    // also an index into the other two.
    _Regions.push_back(std::make_unique<ZEODisconnectCell>());
    boundary.region = _Regions.back().get();
    AddToRegion(boundary, 0, *boundary.region);
    _OuterBoundaries.push_back(&boundary);
    boxes.push_back(boundary.box);
  }
  const ZEOBoxNesting outerBoxes(std::move(boxes), _Tolerance);
  for (const Boundary& boundary : _Boundaries) {
    if (boundary.region) continue;
    ZEODisconnectCell& region = FindRegionAround(boundary, outerBoxes);
    // Group 0 is the outer boundary of a region, so the inner ones count from 1.
    AddToRegion(boundary, ++region._NbInnerBoundaries, region);
  }
  return static_cast<int>(_Regions.size());
}

// Of the boundaries that are connected by common skins, exactly one is seen from outside: the one with the least volume
// inside. Measured one by one, several flat boundaries could seem to be it.
std::vector<unsigned char> ZEODisconnectEngine::FindOuterBoundaries() {
  const int count = static_cast<int>(_Boundaries.size());
  ZEODisjointSets sets(count);
  std::vector<int> firstAt(_NbSkins, -1);
  for (int k = 0; k < count; ++k) {
    for (const int skin : _Boundaries[k].skins) {
      if (firstAt[skin] < 0) firstAt[skin] = k;
      sets.Join(firstAt[skin], k);
    }
  }
  std::map<int, std::vector<int>> parts;
  // Boundaries without skins have only inside skins. They join no part, keep 0 and are later
  // placed like inner boundaries.
  for (int k = 0; k < count; ++k)
    if (!_Boundaries[k].skins.empty()) parts[sets.Find(k)].push_back(k);

  std::vector<unsigned char> areOuter(count);
  for (const auto& [lowest, part] : parts) {
    // A part has at least two boundaries, since a listed skin has a different one on either side.
    // With exactly two, each is judged by itself; with more, all start as outer and one is
    // deselected below.
    const bool isOneSkin = part.size() == 2;
    std::pair<double, int> least(std::numeric_limits<double>::max(), part[0]);
    for (const int k : part) {
      const Boundary& boundary = _Boundaries[k];
      areOuter[k] = !isOneSkin || IsMatterInsideCB(boundary.skins, boundary.orientations) > 0;
      // For volumes 2, 3 and -5, the boundary with -5 is deselected. Equal volumes are decided by
      // the lower index.
      if (!isOneSkin) least = std::min(least, {GetVolumeInsideCB(boundary.skins, boundary.orientations), k});
    }
    if (!isOneSkin) areOuter[least.second] = 0;
  }
  return areOuter;
}

void ZEODisconnectEngine::CollectBoundaries() {
  const int nbSides = 2 * _NbSkins;
  ZEODisjointSets sets(nbSides);
  for (const auto& [side, other] : _Joints) sets.Join(side, other);
  JoinAtDoubtfulEdges(_DoubtfulEdges, _NbSkins, sets);

  _Boundaries.clear();
  std::vector<int> boundaryOf(nbSides);
  for (int side = 0; side < nbSides; ++side) {
    const int lowest = sets.Find(side);
    // This relies on Find returning the lowest side of a set: that side comes first, so its
    // boundary exists before the other sides look it up.
    if (lowest == side) _Boundaries.emplace_back();
    boundaryOf[side] = lowest == side ? static_cast<int>(_Boundaries.size()) - 1 : boundaryOf[lowest];
  }
  for (int skin = 0; skin < _NbSkins; ++skin) {
    const int side0 = boundaryOf[2 * skin], side1 = boundaryOf[2 * skin + 1];
    for (const int side : {side0, side1}) _Boundaries[side].box.Add(GetBoxCB(skin));
    // With the same boundary on both sides, the skin separates nothing and is kept as an inside
    // skin.
    if (side0 == side1) {
      _Boundaries[side0].inside.push_back(skin);
      continue;
    }
    // The even side gets orientation -1 and the odd one 1; for skin 3 these are sides 6 and 7.
    for (const int orientation : {-1, 1}) {
      Boundary& boundary = _Boundaries[orientation < 0 ? side0 : side1];
      boundary.skins.push_back(skin);
      boundary.orientations.push_back(orientation);
    }
  }
}

// The outer boundaries around this one are nested, and the innermost one bounds the region. A region never lies on both
// sides of its outer boundary.
ZEODisconnectCell& ZEODisconnectEngine::FindRegionAround(const Boundary& boundary, const ZEOBoxNesting& outerBoxes) {
  const auto isEnclosing = [this](int number, const SkinCells& others) {
    const Boundary& outer = *_OuterBoundaries[number];
    // Boundaries with a common skin touch each other and don't count as nested, so the enclosure
    // test is skipped for them.
    return !HaveCommonSkin(outer.skins, others) &&
           IsSetEnclosingSkinCellsCB(outer.skins, outer.orientations, others) > 0;
  };
  const SkinCells& skins = boundary.skins.empty() ? boundary.inside : boundary.skins;
  // The first predicate asks whether an outer boundary encloses this one, the second whether other
  // encloses outer, which puts the candidates in order.
  const int innermost = outerBoxes.FindInnermost(
      boundary.box, [&](int outer) { return isEnclosing(outer, skins); },
      [&](int outer, int other) { return isEnclosing(other, _OuterBoundaries[outer]->skins); });
  return innermost == ZEOBoxNesting::None ? *_Exterior : *_Regions[innermost];
}

void ZEODisconnectEngine::AddToRegion(const Boundary& boundary, int group, ZEODisconnectCell& region) {
  for (std::size_t k = 0; k < boundary.skins.size(); ++k) {
    region._Skins.push_back({boundary.skins[k], group, boundary.orientations[k] > 0 ? 1 : 0});
  }
  // One entry with side 1 stands for both sides of an inside skin, and the group Inside replaces a
  // boundary number.
  for (const int skin : boundary.inside) region._Skins.push_back({skin, ZEODisconnectCell::Inside, 1});
}
