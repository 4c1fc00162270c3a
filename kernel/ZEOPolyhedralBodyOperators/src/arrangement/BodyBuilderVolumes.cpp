#include <algorithm>
#include <map>
#include <set>

#include "BodyBuilder.h"
#include "Dust.h"
#include "ZEOPolyhedralBodyOperators/src/checks/MeshMeasure.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"

// Makes the volumes, each with its skins.
namespace Arrangement {

// Where bars were collapsed, a thin end of a volume may be connected to the rest only along edges. It is merged into a
// neighbour, as thin volumes are. Returns whether there was one: then the faces have to be found again.
bool BodyBuilder::MergeThinEnds() {
  if (_choice.GetNbVolumes() == 0 || !_rule.HasVolumes(_arrangement) || _core.HasParts()) return false;
  UnionFind skins = FindSkins();
  _skinOf.resize(2 * _layout->faces.size());
  std::vector<int> number(_skinOf.size()), volumeOf{0}, nbSkins(_choice.GetNbVolumes() + 1);
  for (int side = 0; side < std::ssize(_skinOf); ++side) {
    const int skin = _skinOf[side] = skins.Find(side);
    const auto& [front, behind] = _layout->faces[side / 2].volume;
    const int volume = side % 2 == 0 ? front : behind;
    if (volume == 0 || front == behind) continue;
    if (skin == side) {
      number[side] = static_cast<int>(volumeOf.size());
      volumeOf.push_back(volume);
      ++nbSkins[volume];
    }
    number[side] = number[skin];
  }
  if (std::ranges::max(nbSkins) < 2) return false;

  const auto getSkins = [&](int sheet) {
    const int face = _layout->faceOf[sheet];
    if (face < 0) return std::array{0, 0};
    const int front = number[2 * face], behind = number[2 * face + 1];
    return _choice.Get(sheet).sense < 0 ? std::array{behind, front} : std::array{front, behind};
  };
  const std::vector<int> mergedInto = FindVolumesToMergeInto(_core, getSkins, static_cast<int>(volumeOf.size()));
  if (mergedInto.empty()) return false;
  for (int sheet = 0; sheet < std::ssize(_layout->faceOf); ++sheet) {
    const int first = 2 * _layout->faceOf[sheet];
    if (first < 0 || (mergedInto[number[first]] == number[first] && mergedInto[number[first + 1]] == number[first + 1]))
      continue;
    Choice::Kept kept = _choice.Get(sheet);
    kept.volume = {volumeOf[mergedInto[number[first]]], volumeOf[mergedInto[number[first + 1]]]};
    if (kept.volume[0] == kept.volume[1]) {
      kept = {};
    } else if (kept.volume[1] == 0) {
      std::swap(kept.volume[0], kept.volume[1]);
      kept.sense = static_cast<short>(-kept.sense);
    }
    _choice.Set(sheet, kept);
  }
  return true;
}

void BodyBuilder::MakeVolumes() {
  for (std::size_t i = 0; i < _layout->faceOf.size(); ++i)
    if (_layout->faceOf[i] >= 0 && _choice.Get(static_cast<int>(i)).isTwoSided)
      _layout->faces[_layout->faceOf[i]].cell->SetRelativeOrientation(0);
  if (!_result->IsInVolumeMode()) return;
  if (_core.HasParts()) _result->SetPart();
  // The volumes are made in the order of their first faces.
  std::vector<std::vector<int>> sidesOf(_choice.GetNbVolumes() + 1);
  std::vector<int> volumes;
  for (int i = 0; i < static_cast<int>(_layout->faces.size()); ++i)
    for (int side = 0; side < 2; ++side) {
      const int v = _layout->faces[i].volume[side];
      if (v != 0 && sidesOf[v].empty()) volumes.push_back(v);
      sidesOf[v].push_back(2 * i + side);
    }
  for (const int v : volumes) {
    if (_core.HasParts()) {
      MakeOpenVolume(v, sidesOf[v]);
      continue;
    }
    const std::vector<Skin> skins = GetSkins(sidesOf[v]);
    for (const std::vector<int>& part : SeparateSkins(skins)) {
      ZEOPolyVolume* volume = _result->MakeVolume();
      _volume.push_back({volume, v});
      for (const int number : part)
        for (const int side : skins[number].sides) {
          const Skin::Location location = skins[number].location;
          _result->VolumeAddFace(volume, _layout->faces[side / 2].cell,
                                 location == Skin::Full ? 0
                                 : side % 2 == 1        ? 1
                                                        : -1,
                                 location);
        }
    }
  }
}

ZEOPolyArrangement::VolumesWithRegion BodyBuilder::GetVolumes() const {
  std::vector<int> regionOf(_choice.GetNbVolumes() + 1);
  for (int region = 1; region < _core.regions.nbRegions; ++region)
    if (!_choice.IsThin(region)) regionOf[_choice.GetVolume(region)] = region;
  ZEOPolyArrangement::VolumesWithRegion volumes;
  for (const auto& [volume, number] : _volume) volumes.emplace_back(volume, regionOf[number]);
  return volumes;
}

// Makes a volume of a part of a body. Only the missing faces would show which of its skins is the outer one, so all
// count as outer.
void BodyBuilder::MakeOpenVolume(int number, const std::vector<int>& sides) {
  ZEOPolyVolume* volume = _result->MakeVolume();
  _volume.push_back({volume, number});
  for (const int side : sides) {
    const auto& [front, behind] = _layout->faces[side / 2].volume;
    const bool isFull = front == behind, isBehind = side % 2 == 1;
    if (isFull && !isBehind) continue;
    _result->VolumeAddFace(volume, _layout->faces[side / 2].cell,
                           isFull     ? 0
                           : isBehind ? 1
                                      : -1,
                           isFull ? Skin::Full : Skin::Outer);
  }
}

// Returns the skins of one volume. A face with the volume on both sides is a skin by itself.
std::vector<BodyBuilder::Skin> BodyBuilder::GetSkins(const std::vector<int>& sides) const {
  std::vector<Skin> closed, full;
  std::map<int, std::size_t> numberOf;
  for (const int side : sides) {
    if (const auto& [front, behind] = _layout->faces[side / 2].volume; front == behind) {
      if (side % 2 == 1) full.push_back({Skin::Full, {side}});
      continue;
    }
    const auto [entry, isNew] = numberOf.try_emplace(_skinOf[side], closed.size());
    if (isNew) closed.push_back({Skin::Outer, {}});
    closed[entry->second].sides.push_back(side);
  }
  if (closed.size() > 1) {
    for (Skin& skin : closed) {
      skin.size = GetSignedVolume(skin);
      if (skin.size <= 0) skin.location = Skin::Inner;
    }
    std::ranges::max_element(closed, {}, &Skin::size)->location = Skin::Outer;
  }
  closed.insert(closed.end(), full.begin(), full.end());
  return closed;
}

// Finds the closed skins of each volume, as sets of sides. A skin continues over an edge if the volume has just two
// sides there. If it has more, it touches itself: skins that are closed without that edge are left out, until two sides
// remain. If nothing changes any more, all that remain at an edge are joined. Only counting decides, since angles say
// nothing between thin layers.
UnionFind BodyBuilder::FindSkins() const {
  struct SideUse {
    int edge, volume, side, sense;
  };
  std::vector<SideUse> open;
  for (int i = 0; i < static_cast<int>(_layout->edges.size()); ++i)
    for (const BarUse& use : _layout->GetUses(_layout->edges[i])) {
      const int face = _layout->GetFace(use);
      for (int side = 0; side < 2; ++side)
        if (const int volume = _layout->faces[face].volume[side];
            volume != 0 && volume != _layout->faces[face].volume[1 - side])
          open.push_back({i, volume, 2 * face + side, _choice.RunsReversed(use) == side ? 1 : -1});
    }
  std::ranges::stable_sort(open, {}, [](const SideUse& use) { return std::pair(use.edge, use.volume); });

  UnionFind skins(2 * static_cast<int>(_layout->faces.size()));
  for (bool isStuck = false; !open.empty();) {
    std::map<std::pair<int, int>, int> balance;  // by edge and skin: 0 if the skin is closed there
    std::vector<SideUse> touching;
    for (auto first = open.begin(), last = first; first != open.end(); first = last) {
      while (last != open.end() && last->edge == first->edge && last->volume == first->volume) ++last;
      for (const SideUse& use : std::span(first, last))
        isStuck || last - first == 2 ? skins.Join(first->side, use.side) : touching.push_back(use);
    }
    for (const SideUse& use : touching) balance[{use.edge, skins.Find(use.side)}] += use.sense;
    std::set<int> openSkins;
    for (const auto& [place, sum] : balance)
      if (sum != 0) openSkins.insert(place.second);
    std::erase_if(touching, [&](const SideUse& use) { return !openSkins.contains(skins.Find(use.side)); });
    isStuck = touching.size() == open.size();
    open = std::move(touching);
  }
  return skins;
}

// Divides a thin volume that fell apart when bars were collapsed. Each outer skin makes a volume, with the skins inside
// it.
std::vector<std::vector<int>> BodyBuilder::SeparateSkins(const std::vector<Skin>& skins) const {
  std::vector<std::vector<int>> parts;  // the outer skin first
  std::vector<int> others;
  for (int i = 0; i < static_cast<int>(skins.size()); ++i)
    skins[i].location == Skin::Outer ? parts.push_back({i}) : others.push_back(i);
  if (parts.size() == 1) parts[0].insert(parts[0].end(), others.begin(), others.end());
  if (parts.size() < 2 || others.empty()) return parts;

  ZEOPolySkinNesting nesting(_core.options.GetEffectiveTolerance());
  for (const Skin& skin : skins) {
    nesting.AddSkin();
    for (int side : skin.sides)
      nesting.AddMesh(*_layout->faces[side / 2].cell->GetSurface()->GetMesh(), side % 2 == 1 ? 1 : -1);
  }
  // Each inner skin goes to the smallest outer one around it, in doubt to the largest.
  std::ranges::stable_sort(parts, {}, [&](const std::vector<int>& part) { return skins[part[0]].size; });
  for (const int skin : others) {
    const auto isAround = [&](const auto& part) { return nesting.IsEnclosing({{part[0], 1}}, skin) == S_OK; };
    std::find_if(parts.begin(), parts.end() - 1, isAround)->push_back(skin);
  }
  return parts;
}

// The volume is measured from a point of the skin, which may be tiny and far from the origin.
double BodyBuilder::GetSignedVolume(const Skin& skin) const {
  const auto getMesh = [&](int side) -> const ZEOIPolyMesh& {
    return *_layout->faces[side / 2].cell->GetSurface()->GetMesh();
  };
  const ZEOPolyMeshView view = getMesh(skin.sides[0]).GetView();
  const ZEOMathPoint origin = view.position[view.GetVertices(view.GetTriangleId(0))[0]];
  double sum = 0;
  for (const int side : skin.sides) sum += (side % 2 == 1 ? 1 : -1) * Checks::MeasureMesh(getMesh(side), origin).volume;
  return sum;
}

void BodyBuilder::SetType() {
  if (_choice.GetNbVolumes() > 0)
    Poly::SetSolidType(_result.Get());
  else if (!_layout->faces.empty())
    Poly::SetSkinType(_result.Get());
  else if (!_layout->edges.empty())
    Poly::SetWireType(_result.Get());
  else
    Poly::SetPointType(_result.Get());
}

}  // namespace Arrangement
