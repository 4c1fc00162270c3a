#include "Dust.h"

#include <atomic>
#include <cmath>

#include "UnionFind.h"

namespace Arrangement {

namespace {

using Core = ZEOPolyArrangement::Core;

// Sheets hang together where just two triangles meet. Patches don't tell: a speck may have broken off from one.
UnionFind JoinSheets(const Core& core, const std::vector<int>& sense) {
  UnionFind skins(static_cast<int>(core.regions.patchOf.size()));
  ForEach(core.bar.size(), LongBlock, [&](int i) {
    int count = 0, sheet[2];
    for (const BarUse& use : core.GetUses(core.bar[i])) {
      const int own = core.regions.GetSheet(*core.mesh, use.triangle);
      if (sense[core.regions.patchOf[own]] != 0 && ++count <= 2) sheet[count - 1] = own;
    }
    if (count == 2) skins.Join(sheet[0], sheet[1]);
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
  const Regions& regions = core.regions;
  UnionFind skins = JoinSheets(core, sense);
  std::vector<unsigned char> leavesBand(regions.patchOf.size());
  core.mesh->ForAllTriangles([&](int triangle) {
    if (core.mesh->IsInBand(triangle)) return;
    const std::atomic_ref shared(leavesBand[skins.Find(regions.sheet[triangle])]);
    if (!shared.load(std::memory_order_relaxed)) shared.store(1, std::memory_order_relaxed);
  });
  auto triangles = Collect<std::pair<int, int>>(band.element.size(), LongBlock, [&](int i, auto& list) {  // by skin
    const int sheet = band.element[i].sheet;
    if (sheet < 0 || sense[regions.patchOf[sheet]] == 0) return;
    if (const int skin = skins.Find(sheet); !leavesBand[skin]) list.emplace_back(skin, i);
  });
  SortPairs(triangles);

  const double thickness =
      std::min(band.tolerance, core.options.GetQDTolerance().GetResolution() / band.grid.GetStep());
  const RawVector<int> run =
      FindRuns(triangles, [](const auto& one, const auto& two) { return one.first == two.first; });
  std::vector<int> dust;
  for (std::size_t k = 1; k < run.size(); ++k) {
    const auto own = std::span(triangles).subspan(run[k - 1], run[k] - run[k - 1]);
    Skin skin;
    for (const auto& [set, element] : own) {
      skin.isNew |= band.element[element].changed;
      std::array<int, 3>& corner = skin.triangles.emplace_back(band.element[element].vertex);
      if (sense[regions.patchOf[band.element[element].sheet]] < 0) std::swap(corner[1], corner[2]);
    }
    if (!skin.isNew || !skin.IsThinner(band, thickness) || !skin.IsClosed()) continue;
    for (const auto& [set, element] : own) dust.push_back(band.element[element].sheet);
  }
  return dust;
}

}  // namespace Arrangement
