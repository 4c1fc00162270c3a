#include "ZEOQDModelInterfaces/ZEODisconnectEngine.h"

#include <algorithm>

#include "WQ2CLAMP/ZEODisjointSets.h"

namespace {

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

// Behind each sheet lies the room in front of the next one.
HRESULT ZEODisconnectEngine::AddConnection(const Sheets& sheets) {
  if (sheets.empty()) return E_FAIL;
  for (std::size_t k = 0; k < sheets.size(); ++k) {
    const auto& [skin, first] = sheets[k];
    const auto& [next, firstOfNext] = sheets[(k + 1) % sheets.size()];
    _Joints.emplace_back(2 * skin + 1 - first, 2 * next + firstOfNext);
  }
  return S_OK;
}

int ZEODisconnectEngine::Disconnect() {
  CollectBoundaries();
  _Regions.clear();
  _Exterior = std::make_unique<ZEODisconnectCell>();
  for (Boundary& boundary : _Boundaries) {
    if (boundary.skins.empty() || IsMatterInsideCB(boundary.skins, boundary.orientations) <= 0) continue;
    _Regions.push_back(std::make_unique<ZEODisconnectCell>());
    boundary.region = _Regions.back().get();
    AddToRegion(boundary, 0, *boundary.region);
  }
  SortOuterBoundaries();
  for (const Boundary& boundary : _Boundaries) {
    if (boundary.region) continue;
    ZEODisconnectCell& region = FindRegionAround(boundary);
    AddToRegion(boundary, ++region._NbInnerBoundaries, region);
  }
  return static_cast<int>(_Regions.size());
}

void ZEODisconnectEngine::CollectBoundaries() {
  const int nbSides = 2 * _NbSkins;
  ZEODisjointSets sets(nbSides);
  for (const auto& [side, other] : _Joints) sets.Join(side, other);

  _Boundaries.clear();
  std::vector<int> boundaryOf(nbSides);
  for (int side = 0; side < nbSides; ++side) {
    const int lowest = sets.Find(side);
    if (lowest == side) _Boundaries.emplace_back();
    boundaryOf[side] = lowest == side ? static_cast<int>(_Boundaries.size()) - 1 : boundaryOf[lowest];
  }
  for (int skin = 0; skin < _NbSkins; ++skin) {
    const int side0 = boundaryOf[2 * skin], side1 = boundaryOf[2 * skin + 1];
    for (const int side : {side0, side1}) _Boundaries[side].box.Add(GetBoxCB(skin));
    if (side0 == side1) {
      _Boundaries[side0].inside.push_back(skin);
      continue;
    }
    for (const int orientation : {-1, 1}) {
      Boundary& boundary = _Boundaries[orientation < 0 ? side0 : side1];
      boundary.skins.push_back(skin);
      boundary.orientations.push_back(orientation);
    }
  }
}

void ZEODisconnectEngine::SortOuterBoundaries() {
  const auto getSize = [](const Boundary* boundary) {
    const ZEOMathVector size = boundary->box.GetHigh() - boundary->box.GetLow();
    return size.GetX() + size.GetY() + size.GetZ();
  };
  _OuterBoundaries.clear();
  for (const Boundary& boundary : _Boundaries) {
    if (boundary.region) _OuterBoundaries.push_back(&boundary);
  }
  std::stable_sort(_OuterBoundaries.begin(), _OuterBoundaries.end(),
                   [&](const Boundary* a, const Boundary* b) { return getSize(a) < getSize(b); });
  std::vector<ZEOMathBox> boxes;
  for (const Boundary* boundary : _OuterBoundaries) boxes.push_back(boundary->box);
  _OuterAt = _OuterTree.Build(boxes);
}

// Outer boundaries around this one lie in each other. The innermost is the smallest one; others as small as that touch
// it on all sides and have to be compared. A region never lies on both sides of its outer boundary.
ZEODisconnectCell& ZEODisconnectEngine::FindRegionAround(const Boundary& boundary) {
  std::vector<int> candidates;
  const auto isAround = [&](const ZEOMathBox& box) { return box.IsContaining(boundary.box, _Tolerance); };
  _OuterTree.ForEach(isAround, [&](int place) {
    if (isAround(_OuterBoundaries[_OuterAt[place]]->box)) candidates.push_back(_OuterAt[place]);
  });
  std::sort(candidates.begin(), candidates.end());

  const auto isEnclosing = [this](const Boundary& outer, const SkinCells& others) {
    return IsSetEnclosingSkinCellsCB(outer.skins, outer.orientations, others) > 0;
  };
  const SkinCells& skins = boundary.skins.empty() ? boundary.inside : boundary.skins;
  const Boundary* innermost = nullptr;
  for (const int candidate : candidates) {
    const Boundary& outer = *_OuterBoundaries[candidate];
    if (innermost && !innermost->box.IsContaining(outer.box, _Tolerance)) continue;
    if (HaveCommonSkin(outer.skins, skins) || !isEnclosing(outer, skins)) continue;
    if (!innermost || isEnclosing(*innermost, outer.skins)) innermost = &outer;
  }
  return innermost ? *innermost->region : *_Exterior;
}

void ZEODisconnectEngine::AddToRegion(const Boundary& boundary, int group, ZEODisconnectCell& region) {
  for (std::size_t k = 0; k < boundary.skins.size(); ++k) {
    region._Skins.push_back({boundary.skins[k], group, boundary.orientations[k] > 0 ? 1 : 0});
  }
  for (const int skin : boundary.inside) region._Skins.push_back({skin, ZEODisconnectCell::Inside, 1});
}
