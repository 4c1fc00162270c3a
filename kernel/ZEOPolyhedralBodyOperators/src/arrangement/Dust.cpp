#include "Dust.h"

#include <cmath>

#include "UnionFind.h"

namespace Arrangement {

namespace {

using Core = ZEOPolyArrangement::Core;

// Patches hang together where just two of them meet.
UnionFind JoinPatches(const Core& core, const std::vector<int>& sense) {
  UnionFind skins(static_cast<int>(sense.size()));
  ForEach(core.bar.size(), LongBlock, [&](int i) {
    int count = 0, patch[2];
    for (const BarUse& use : core.GetUses(core.bar[i]))
      if (const int own = core.GetPatch(use); sense[own] != 0 && ++count <= 2) patch[count - 1] = own;
    if (count == 2) skins.Join(patch[0], patch[1]);
  });
  return skins;
}

// The triangles that a skin has in the band.
struct Skin {
  std::vector<std::array<int, 3>> triangles;
  bool isNew = false;

  // Six times the volume over the area is the side of a cube, and the height of a flat pyramid.
  bool IsThinner(const Band& band, double thickness) const {
    const Real3 origin = band.GetPlace(triangles[0][0]);
    double volume = 0, area = 0;
    for (const auto& corner : triangles) {
      const Real3 a = band.GetPlace(corner[0]);
      const Real3 normal = Cross(band.GetPlace(corner[1]) - a, band.GetPlace(corner[2]) - a);
      volume += Dot(normal, a - origin) / 6;
      area += std::sqrt(Dot(normal, normal)) / 2;
    }
    return 6 * std::fabs(volume) <= thickness * area;
  }

  bool IsClosed() const {
    std::vector<std::pair<int, int>> along, against;
    for (const auto& corner : triangles)
      for (int k = 0; k < 3; ++k) {
        along.emplace_back(corner[k], corner[(k + 1) % 3]);
        against.emplace_back(corner[(k + 1) % 3], corner[k]);
      }
    SortPairs(along);
    SortPairs(against);
    return along == against;
  }
};

}  // namespace

std::vector<int> FindDust(const Core& core, const std::vector<int>& sense) {
  const Band& band = core.mesh->band;
  const int count = static_cast<int>(sense.size());
  UnionFind sets = JoinPatches(core, sense);
  std::vector<unsigned char> leavesBand(count);
  for (int patch = 0; patch < count; ++patch)
    if (sense[patch] != 0 && !core.mesh->IsInBand(core.regions.patch[patch].triangle)) leavesBand[sets.Find(patch)] = 1;

  const auto getPatch = [&](int element) { return core.regions.patchOf[band.element[element].sheet]; };
  const auto isAsked = [&](int element) {
    return band.element[element].sheet >= 0 && sense[getPatch(element)] != 0 &&
           !leavesBand[sets.Find(getPatch(element))];
  };
  std::vector<Skin> skins(count);
  for (const int element : Select(band.element.size(), LongBlock, isAsked)) {
    Skin& skin = skins[sets.Find(getPatch(element))];
    skin.isNew |= band.element[element].changed;
    std::array<int, 3>& corner = skin.triangles.emplace_back(band.element[element].vertex);
    if (sense[getPatch(element)] < 0) std::swap(corner[1], corner[2]);
  }

  const double thickness =
      std::min(band.tolerance, core.options.GetQDTolerance().GetResolution() / band.grid.GetStep());
  std::vector<unsigned char> isDust(count);
  std::vector<int> dust;
  for (int patch = 0; patch < count; ++patch) {
    isDust[patch] = skins[patch].isNew && skins[patch].IsThinner(band, thickness) && skins[patch].IsClosed();
    if (isDust[sets.Find(patch)]) dust.push_back(patch);
  }
  return dust;
}

}  // namespace Arrangement
