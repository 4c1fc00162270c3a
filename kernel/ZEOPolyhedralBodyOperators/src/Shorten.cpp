/*
 * Removes bars of the band that are too short, by joining a vertex that the operands don't have to
 * an older one, and keeps the regions' data in step with the changed mesh. Shorten collects the
 * bars, joins their ends and merges the elements that became equal, while PatchMerger decides what
 * each merged sheet still separates. If one place would need several walls, the round is undone
 * and repeated with the vertices there held fast. Renew derives the triangles of patches and the
 * uses of bars again from the elements of the band.
 */
#include "Regions.h"

namespace Arrangement {

namespace {

// A bar to vanish with its newer end.
struct ShortBar {
  // In squared grid steps. As the first member it also leads the comparison.
  double square;
  int newer, older;
  friend auto operator<=>(const ShortBar&, const ShortBar&) = default;
};

// New is what the operands don't have in this place.
bool IsNew(const Band& band, int vertex) {
  return vertex >= static_cast<int>(band.source.size()) || band.source[vertex] < 0;
}

RawVector<ShortBar> FindShortBars(const Band& band, double length) {
  auto all = Collect<ShortBar>(band.element.size(), 4 * ShortBlock, [&](int i, std::vector<ShortBar>& bars) {
    const Element& element = band.element[i];
    for (int k = 0; k < element.GetNbCorners(); ++k) {
      int older = element.vertex[k], newer = element.vertex[(k + 1) % 3];
      if (newer < 0) continue;
      // Vertices of operands count as older than new ones, whatever their numbers; otherwise the
      // lower number is older. Of operand vertex 9 and new vertex 4, the pairs are (false, 9) and
      // (true, 4), so 4 is the one to vanish.
      if (std::pair(IsNew(band, older), older) > std::pair(IsNew(band, newer), newer)) std::swap(older, newer);
      if (!IsNew(band, newer)) continue;
      const Real3 way = band.GetPlace(newer) - band.GetPlace(older);
      if (const double square = Dot(way, way); square < length * length) bars.push_back({square, newer, older});
    }
  });
  // Squares aren't negative, and the bits of such doubles, read as unsigned integers, have the
  // same order as the values. So the shortest bars come first.
  SortByKey(all, [](const ShortBar& bar) { return std::bit_cast<std::uint64_t>(bar.square); });
  RemoveRepeats(all);
  return all;
}

// Makes patches for elements that fell together.
class PatchMerger {
 public:
  explicit PatchMerger(Regions& regions) : _regions(regions) {}

  // Whether the joined sheet still keeps regions apart. Several walls in one place would need a triangle for each: then
  // the layers between them were closed on one side only.
  enum Outcome { Nothing, Wall, SeveralWalls };
  Outcome Join(const std::vector<SheetSide>& sides, int& sheet) {
    Patch joined;
    for (const SheetSide& side : sides) {
      const int number = _regions.patchOf[side.sheet];
      const Patch& patch = _regions.patch[number];
      // Parts are kept flat: a patch that was itself joined hands on its parts, with their signs
      // turned by that of the side, instead of becoming a part.
      if (patch.parts.empty()) joined.parts.push_back({number, side.sign});
      for (const Patch::Part& part : patch.parts) joined.parts.push_back({part.patch, part.sign * side.sign});
    }
    std::vector<int> front, behind;
    for (const Patch::Part& part : joined.parts) {
      const auto& region = _regions.patch[part.patch].region;
      front.push_back(region[part.sign > 0 ? 0 : 1]);
      behind.push_back(region[part.sign > 0 ? 1 : 0]);
    }
    // Counts the regions in front that have no equal behind. Sheets with regions (1, 2) and (2, 3)
    // leave only 1 unmatched, which is one wall; (1, 2) and (2, 1) leave nothing; (1, 2) and (3,
    // 4) leave two walls.
    std::size_t walls = 0;
    for (int region : front) {
      const auto same = std::find(behind.begin(), behind.end(), region);
      if (same != behind.end())
        behind.erase(same);
      else
        ++walls;
    }
    sheet = static_cast<int>(_regions.patchOf.size());
    _regions.patchOf.push_back(static_cast<int>(_regions.patch.size()));
    _regions.patch.push_back(joined);
    return walls == 0 ? Nothing : walls == 1 ? Wall : SeveralWalls;
  }

 private:
  Regions& _regions;
};

// Joins the ends of short bars, the newer one to the older, but leaves the vertices that must stay.
void JoinEnds(Band& band, std::span<const ShortBar> bars, double length, const std::vector<unsigned char>& mustStay) {
  for (const ShortBar& bar : bars) {
    // Earlier bars may have moved either end, so the vertices that now stand for them are
    // compared, and their age is determined anew.
    int older = band.Find(bar.older), newer = band.Find(bar.newer);
    if (std::pair(IsNew(band, older), older) > std::pair(IsNew(band, newer), newer)) std::swap(older, newer);
    const Real3 way = band.GetPlace(newer) - band.GetPlace(older);
    // The distance is measured again between the present ends, so that a chain of short bars can't
    // shrink without limit. With length 1 and vertices at 0, 0.8 and 1.6, from old to new, 0.8
    // joins 0, but 1.6 is then 1.6 away and stays.
    if (older == newer || !IsNew(band, newer) || mustStay[older] || mustStay[newer] || Dot(way, way) >= length * length)
      continue;
    band.mergedInto[newer] = older;
    band.shared[older] = 1;
  }
  RenameVertices(band);
}

}  // namespace

void Renew(Mesh& mesh, Regions& regions) {
  // Patches whose triangle lies outside the band keep it. The others take the first triangle of
  // the band that belongs to them, or stay at -1 if there is none.
  for (Patch& patch : regions.patch)
    if (mesh.IsInBand(patch.triangle)) patch.triangle = -1;
  for (const Element& element : mesh.band.element)
    if (element.GetNbCorners() == 3)
      if (int& triangle = regions.patch[regions.patchOf[element.sheet]].triangle; triangle < 0)
        triangle = mesh.GetNumber(element);
  const int nbOld = static_cast<int>(regions.use.size());
  // The first `nbOld` indices stand for the former uses, of which those in the band are dropped;
  // the rest stand for the elements of the band, which supply their uses afresh.
  regions.use = Collect<BarUse>(nbOld + mesh.band.element.size(), LongBlock, [&](int i, std::vector<BarUse>& uses) {
    if (i < nbOld) {
      if (!mesh.IsInBand(regions.use[i].triangle)) uses.push_back(regions.use[i]);
      return;
    }
    const Element& element = mesh.band.element[i - nbOld];
    if (element.GetNbCorners() < 3) return;
    const auto vertex = mesh.GetVertices(element);
    for (int k = 0; k < 3; ++k) {
      const int a = vertex[k], b = vertex[(k + 1) % 3];
      if (regions.isSpecial[a] && regions.isSpecial[b]) uses.push_back({Bar(a, b), mesh.GetNumber(element), a > b});
    }
  });
  SortUses(regions.use);
}

void RenameEdgeBars(const Mesh& mesh, Regions& regions) {
  const int first = mesh.selection.vertexOffset.back();
  bool isAny = false;
  for (Bar& bar : regions.edgeBar) {
    // Numbers from `first` on belong to vertices of the band: if the operands have 150 vertices,
    // 153 is band vertex 3. Looking at b alone is enough as long as a isn't the larger end.
    if (bar.b < first) continue;
    const auto rename = [&](int vertex) { return vertex < first ? vertex : mesh.GetBandVertex(vertex - first); };
    const Bar renamed(rename(bar.a), rename(bar.b));
    isAny |= renamed != bar;
    bar = renamed;
  }
  if (isAny) SortBars(regions.edgeBar);
}

// Returns whether any short bar was found, even if none of them could be joined.
bool Shorten(Mesh& mesh, Regions& regions, double length) {
  Band& band = mesh.band;
  // Places in the band are in grid steps, so the length must be too.
  length /= band.grid.GetStep();
  const RawVector<ShortBar> bars = FindShortBars(band, length);
  if (bars.empty()) return false;
  const RawVector<Element> elements = Copy(band.element);
  const std::vector<int> mergedInto = band.mergedInto;
  const std::size_t nbPatches = regions.patch.size(), nbSheets = regions.patchOf.size();
  std::vector<unsigned char> mustStay(band.GetNbVertices());
  for (bool isClean = false; !isClean;) {
    JoinEnds(band, bars, length, mustStay);
    isClean = true;
    PatchMerger merger(regions);
    MergeEqualElements(band, mesh.operands,
                       [&](const Element& element, const std::vector<SheetSide>& sides, int& sheet) {
                         const PatchMerger::Outcome outcome = merger.Join(sides, sheet);
                         if (outcome == PatchMerger::SeveralWalls) {
                           // This round is lost, but the marks outlast it: in the next one these
                           // vertices neither vanish nor take in others.
                           isClean = false;
                           for (int vertex : element.vertex) mustStay[vertex] = 1;
                         }
                         return outcome != PatchMerger::Nothing;
                       });
    if (isClean) break;
    band.element = elements;
    band.mergedInto = mergedInto;
    // Join only appends patches and sheets, so cutting both lists to their former sizes removes
    // all that the lost round added.
    regions.patch.resize(nbPatches);
    regions.patchOf.resize(nbSheets);
  }
  RenameEdgeBars(mesh, regions);
  return true;
}

}  // namespace Arrangement
