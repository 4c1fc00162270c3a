/*
 * Finds thin closed parts that lie completely in the band and contain a changed element. FindDust
 * looks at skins made of sheets whose patches have a sense other than 0, and returns their sheets.
 * FindVolumesToMergeInto looks at volumes, and returns for each number the volume it goes into.
 * Both first rule out what has triangles outside the band, then collect the rest as consistently
 * turned triangles in a Skin and apply the same test with the same thickness.
 */
#include "Dust.h"

#include <atomic>
#include <cmath>
#include <map>
#include <numeric>

#include "UnionFind.h"

namespace Arrangement {

namespace {

using Core = ZEOPolyArrangement::Core;

// Joins sheets where just two triangles meet. Patches can't be joined like this: a flake may have broken off from one.
UnionFind JoinSheets(const Core& core, const std::vector<int>& sense) {
  UnionFind skins(static_cast<int>(core.regions.patchOf.size()));
  ForEach(core.bar.size(), LongBlock, [&](int i) {
    int count = 0, sheet[2];
    for (const BarUse& use : core.GetUses(core.bar[i])) {
      const int number = core.regions.GetSheet(*core.mesh, use.triangle);
      // Counts on after the second sheet without storing it, so a bar with three such triangles
      // joins nothing. Triangles whose patch has sense 0 don't count.
      if (sense[core.regions.patchOf[number]] != 0 && ++count <= 2) sheet[count - 1] = number;
    }
    if (count == 2) skins.Join(sheet[0], sheet[1]);
  });
  return skins;
}

double GetThickness(const Core& core) {
  const Band& band = core.mesh->band;
  // Division by the grid step brings the resolution to the unit of the tolerance: 1e-6 with steps
  // of 1e-8 makes 100.
  return std::min(band.tolerance, core.options.GetQDTolerance().GetResolution() / band.grid.GetStep());
}

// The triangles of a skin or volume that lies completely in the band.
struct Skin {
  std::vector<std::array<int, 3>> triangles;
  bool isNew = false;

  // Returns whether the part is thinner than this. Four times the volume divided by the area is the width of a long
  // rod, and twice the thickness of a plate.
  bool IsThinner(const Band& band, double thickness) const {
    const Real3 origin = band.GetPlace(triangles[0][0]);
    double volume = 0, area = 0;
    for (const auto& corner : triangles) {
      const Real3 normal = band.GetNormal(corner);
      // The normal is twice as long as the triangle's area, hence 6 here and 2 below. The signed
      // tetrahedra add up to the volume only if the skin is closed and its triangles are turned
      // consistently.
      volume += Dot(normal, band.GetPlace(corner[0]) - origin) / 6;
      area += std::sqrt(Dot(normal, normal)) / 2;
    }
    // A plate of 10 by 10 by 0.1 has volume 10 and area 204, which makes 40 / 204, about 0.196.
    // Multiplying by the area avoids a division by zero.
    return 4 * std::fabs(volume) <= thickness * area;
  }

  // Returns whether each bar is passed equally often in both directions. An open skin has no volume.
  bool IsClosed() const {
    std::vector<std::pair<int, int>> along, against;
    for (const auto& corner : triangles)
      for (int k = 0; k < 3; ++k) {
        along.emplace_back(corner[k], corner[(k + 1) % 3]);
        against.emplace_back(corner[(k + 1) % 3], corner[k]);
      }
    SortPairs(along);
    SortPairs(against);
    // A lone triangle 1, 2, 3 fails, since nothing runs from 2 to 1. Together with its reverse 1,
    // 3, 2 it passes.
    return along == against;
  }

  bool IsDust(const Band& band, double thickness) const { return isNew && IsThinner(band, thickness) && IsClosed(); }
};

}  // namespace

std::vector<int> FindDust(const Core& core, const std::vector<int>& sense) {
  const Band& band = core.mesh->band;
  const Regions& regions = core.regions;
  UnionFind skins = JoinSheets(core, sense);
  std::vector<unsigned char> leavesBand(regions.patchOf.size());
  core.mesh->ForAllTriangles([&](int triangle) {
    if (core.mesh->IsInBand(triangle)) return;
    // Threads may write the same entry, but only ever a 1, and it is read after the loop, so
    // relaxed order is enough. Loading first spares repeated writes.
    const std::atomic_ref shared(leavesBand[skins.Find(regions.sheet[triangle])]);
    if (!shared.load(std::memory_order_relaxed)) shared.store(1, std::memory_order_relaxed);
  });
  // Skin and element.
  auto triangles = Collect<std::pair<int, int>>(band.element.size(), LongBlock, [&](int i, auto& list) {
    const int sheet = band.element[i].sheet;
    if (sheet < 0 || sense[regions.patchOf[sheet]] == 0) return;
    if (const int skin = skins.Find(sheet); !leavesBand[skin]) list.emplace_back(skin, i);
  });
  SortPairs(triangles);

  const double thickness = GetThickness(core);
  const RawVector<int> run =
      FindRuns(triangles, [](const auto& one, const auto& two) { return one.first == two.first; });
  std::vector<int> dust;
  for (std::size_t k = 1; k < run.size(); ++k) {
    const auto members = std::span(triangles).subspan(run[k - 1], run[k] - run[k - 1]);
    Skin skin;
    for (const auto& [set, element] : members) {
      skin.isNew |= band.element[element].changed;
      std::array<int, 3>& corner = skin.triangles.emplace_back(band.element[element].vertex);
      // Turns the triangles of the skin consistently, as its volume and IsClosed need.
      if (sense[regions.patchOf[band.element[element].sheet]] < 0) std::swap(corner[1], corner[2]);
    }
    if (!skin.IsDust(band, thickness)) continue;
    // A sheet is listed once for each of its elements, so the result can have repeats.
    for (const auto& [set, element] : members) dust.push_back(band.element[element].sheet);
  }
  return dust;
}

namespace {

// Returns, by volume, whether all of its triangles lie in the band.
std::vector<unsigned char> FindVolumesInBand(const Core& core, const VolumesAtSheet& volumesAt, int count) {
  std::vector<unsigned char> isInBand(count, 1);
  // Volume 0 is never a candidate, but it can still be a neighbour that others merge into.
  isInBand[0] = 0;
  const Regions& regions = core.regions;
  const auto leave = [&](int triangle) {
    for (const int volume : volumesAt(regions.GetSheet(*core.mesh, triangle)))
      if (const std::atomic_ref shared(isInBand[volume]); shared.load(std::memory_order_relaxed))
        shared.store(0, std::memory_order_relaxed);
  };
  // One triangle per patch is a quick test that often settles it. If a volume remains, all
  // triangles must be checked, since a patch can leave the band elsewhere.
  for (const Patch& patch : regions.patch)
    if (patch.triangle >= 0 && !core.mesh->IsInBand(patch.triangle)) leave(patch.triangle);
  if (std::ranges::count(isInBand, 1) == 0) return isInBand;  // mostly so
  core.mesh->ForAllTriangles([&](int triangle) {
    if (!core.mesh->IsInBand(triangle)) leave(triangle);
  });
  return isInBand;
}

struct Volume {
  Skin skin;
  // Sums of normal lengths, thus twice the area. They are only compared with each other.
  std::map<int, double> areaAt;  // by neighbour
};

// Returns all volumes that lie completely in the band, by number.
std::map<int, Volume> CollectVolumes(const Core& core, const VolumesAtSheet& volumesAt, int count) {
  std::map<int, Volume> volumes;
  const Band& band = core.mesh->band;
  const std::vector<unsigned char> isInBand = FindVolumesInBand(core, volumesAt, count);
  if (std::ranges::count(isInBand, 1) == 0) return volumes;
  for (const Element& element : band.element) {
    if (element.sheet < 0) continue;
    const std::array<int, 2> sides = volumesAt(element.sheet);
    for (int side = 0; side < 2 && sides[0] != sides[1]; ++side) {
      if (!isInBand[sides[side]]) continue;
      auto& [skin, areaAt] = volumes[sides[side]];
      const auto [a, b, c] = element.vertex;
      // The two volumes at a sheet get the triangle in opposite turns, so that the triangles of
      // one volume all face the same way, out or in.
      const Real3 normal =
          band.GetNormal(skin.triangles.emplace_back(std::array{a, side == 1 ? b : c, side == 1 ? c : b}));
      areaAt[sides[1 - side]] += std::sqrt(Dot(normal, normal));
      skin.isNew |= element.changed;
    }
  }
  return volumes;
}

}  // namespace

std::vector<int> FindVolumesToMergeInto(const Core& core, const VolumesAtSheet& volumesAt, int count) {
  std::map<int, Volume> volumes = CollectVolumes(core, volumesAt, count);
  const double thickness = GetThickness(core);
  std::erase_if(volumes, [&](const auto& entry) { return !entry.second.skin.IsDust(core.mesh->band, thickness); });
  // An empty result means that no volume merges. Otherwise there is an entry for each number, and
  // volumes that stay map to themselves.
  if (volumes.empty()) return {};
  std::vector<int> mergedInto(count);
  std::iota(mergedInto.begin(), mergedInto.end(), 0);
  for (const auto& [number, volume] : volumes) {
    mergedInto[number] = 0;
    double largest = 0;
    for (const auto& [neighbour, area] : volume.areaAt) {
      // Dust is no target for dust, so no chains arise. With areas 4 at volume 0, 9 at 3 and 12 at
      // 5, which is dust, the target is 3. At a tie the lower number wins, and with no neighbour
      // left it stays 0.
      if (area <= largest || volumes.contains(neighbour)) continue;
      largest = area;
      mergedInto[number] = neighbour;
    }
  }
  return mergedInto;
}

}  // namespace Arrangement
