#include "ZEOQDModelInterfaces/ZEODisconnectEngine.h"

#include <algorithm>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolyhedralMathematics/ZEOBoxNesting.h"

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
  _OuterBoundaries.clear();
  std::vector<ZEOMathBox> boxes;
  _Exterior = std::make_unique<ZEODisconnectCell>();
  for (Boundary& boundary : _Boundaries) {
    if (boundary.skins.empty() || IsMatterInsideCB(boundary.skins, boundary.orientations) <= 0) continue;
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

// Outer boundaries around this one lie in each other. A region never lies on both sides of its outer boundary.
ZEODisconnectCell& ZEODisconnectEngine::FindRegionAround(const Boundary& boundary, const ZEOBoxNesting& outerBoxes) {
  const auto isEnclosing = [this](int number, const SkinCells& others) {
    const Boundary& outer = *_OuterBoundaries[number];
    return !HaveCommonSkin(outer.skins, others) &&
           IsSetEnclosingSkinCellsCB(outer.skins, outer.orientations, others) > 0;
  };
  const SkinCells& skins = boundary.skins.empty() ? boundary.inside : boundary.skins;
  const int innermost = outerBoxes.FindInnermost(
      boundary.box, [&](int outer) { return isEnclosing(outer, skins); },
      [&](int outer, int other) { return isEnclosing(other, _OuterBoundaries[outer]->skins); });
  return innermost == ZEOBoxNesting::None ? *_Exterior : *_Regions[innermost];
}

void ZEODisconnectEngine::AddToRegion(const Boundary& boundary, int group, ZEODisconnectCell& region) {
  for (std::size_t k = 0; k < boundary.skins.size(); ++k) {
    region._Skins.push_back({boundary.skins[k], group, boundary.orientations[k] > 0 ? 1 : 0});
  }
  for (const int skin : boundary.inside) region._Skins.push_back({skin, ZEODisconnectCell::Inside, 1});
}
