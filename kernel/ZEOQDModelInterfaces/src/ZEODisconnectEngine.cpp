#include "ZEOQDModelInterfaces/ZEODisconnectEngine.h"

#include <algorithm>

#include "WQ2CLAMP/ZEODisjointSets.h"

ZEOSkinCell* ZEODisconnectCell::GetSkinCell(int position, int& group, int& side) const {
  group = _Skins[position].group;
  side = _Skins[position].side;
  return _Skins[position].skin;
}

ZEODisconnectEngine::ZEODisconnectEngine(ZEOSoftwareConfiguration* configuration)
    : _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

ZEODisconnectEngine::~ZEODisconnectEngine() = default;

ZEOSkinCell* ZEODisconnectEngine::AddSkinCell(void* clientData) {
  _Skins.push_back(std::make_unique<ZEOSkinCell>(clientData, static_cast<int>(_Skins.size())));
  return _Skins.back().get();
}

// Behind each sheet lies the room in front of the next one.
HRESULT ZEODisconnectEngine::AddConnection(const Sheets& sheets) {
  if (sheets.empty()) return E_FAIL;
  for (std::size_t k = 0; k < sheets.size(); ++k) {
    const auto& [skin, first] = sheets[k];
    const auto& [next, firstOfNext] = sheets[(k + 1) % sheets.size()];
    _Joints.emplace_back(2 * skin->number + 1 - first, 2 * next->number + firstOfNext);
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
  for (const Boundary& boundary : _Boundaries) {
    if (boundary.region) continue;
    ZEODisconnectCell& region = FindRegionAround(boundary);
    AddToRegion(boundary, ++region._NbInnerBoundaries, region);
  }
  return static_cast<int>(_Regions.size());
}

void ZEODisconnectEngine::CollectBoundaries() {
  const int nbSides = 2 * static_cast<int>(_Skins.size());
  ZEODisjointSets sets(nbSides);
  for (const auto& [side, other] : _Joints) sets.Join(side, other);

  _Boundaries.clear();
  _BoundaryOfSide.assign(nbSides, 0);
  for (int side = 0; side < nbSides; ++side) {
    const int lowest = sets.Find(side);
    if (lowest == side) _Boundaries.emplace_back();
    _BoundaryOfSide[side] = lowest == side ? static_cast<int>(_Boundaries.size()) - 1 : _BoundaryOfSide[lowest];
  }
  for (const std::unique_ptr<ZEOSkinCell>& skin : _Skins) {
    const int side0 = _BoundaryOfSide[2 * skin->number], side1 = _BoundaryOfSide[2 * skin->number + 1];
    if (side0 == side1) {
      _Boundaries[side0].inside.push_back(skin.get());
      continue;
    }
    for (const int orientation : {-1, 1}) {
      Boundary& boundary = _Boundaries[orientation < 0 ? side0 : side1];
      boundary.skins.push_back(skin.get());
      boundary.orientations.push_back(orientation);
    }
  }
}

// Outer boundaries around this one lie in each other: the innermost counts.
ZEODisconnectCell& ZEODisconnectEngine::FindRegionAround(const Boundary& boundary) {
  const SkinCells& skins = boundary.skins.empty() ? boundary.inside : boundary.skins;
  // A region never lies on both sides of its outer boundary.
  std::vector<int> refused;
  for (const ZEOSkinCell* skin : skins) refused.insert(refused.end(), {GetBoundary(skin, 0), GetBoundary(skin, 1)});
  std::sort(refused.begin(), refused.end());
  std::vector<int> candidates;
  for (const ZEOSkinCell* skin : GetSkinCellsAroundCB(skins.front())) {
    candidates.insert(candidates.end(), {GetBoundary(skin, 0), GetBoundary(skin, 1)});
  }
  std::sort(candidates.begin(), candidates.end());
  candidates.erase(std::unique(candidates.begin(), candidates.end()), candidates.end());

  const auto isEnclosing = [this](const Boundary& outer, const SkinCells& others) {
    return IsSetEnclosingSkinCellsCB(outer.skins, outer.orientations, others) > 0;
  };
  const Boundary* innermost = nullptr;
  for (const int candidate : candidates) {
    const Boundary& outer = _Boundaries[candidate];
    if (!outer.region || std::binary_search(refused.begin(), refused.end(), candidate)) continue;
    if (!isEnclosing(outer, skins)) continue;
    if (!innermost || isEnclosing(*innermost, outer.skins)) innermost = &outer;
  }
  return innermost ? *innermost->region : *_Exterior;
}

void ZEODisconnectEngine::AddToRegion(const Boundary& boundary, int group, ZEODisconnectCell& region) {
  for (std::size_t k = 0; k < boundary.skins.size(); ++k) {
    region._Skins.push_back({boundary.skins[k], group, boundary.orientations[k] > 0 ? 1 : 0});
  }
  for (ZEOSkinCell* skin : boundary.inside) region._Skins.push_back({skin, ZEODisconnectCell::Inside, 1});
}

ZEODisconnectEngine::SkinCells ZEODisconnectEngine::GetSkinCellsAroundCB(ZEOSkinCell*) {
  SkinCells all;
  for (const std::unique_ptr<ZEOSkinCell>& skin : _Skins) all.push_back(skin.get());
  return all;
}
