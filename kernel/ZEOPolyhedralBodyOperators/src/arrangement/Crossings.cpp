/*
 * Finds elements that pass through each other near a set of suspects. The candidates are narrowed
 * by their boxes, copied into a compact form with vertex numbers of its own, and handed to the
 * checks. Meetings refer to places in the narrowed list, so its order has to stay as it is until
 * they are turned back into elements of the band.
 */
#include "Crossings.h"

#include "BoxTree.h"
#include "Meetings.h"
#include "ZEOMathematics/ZEOTolerance.h"

namespace Arrangement {

namespace {

Box GetBox(const Band& band, const Element& element) {
  Box box;
  for (int k = 0; k < element.GetNbCorners(); ++k) {
    const Real3 place = band.GetPlace(element.vertex[k]);
    for (int axis = 0; axis < 3; ++axis) box.Add(axis, place[axis], place[axis]);
  }
  return box;
}

// Returns the candidates whose boxes meet those of the suspects, or all of them if few could be left out. Triangles
// come first.
RawVector<int> GetSurroundings(const Band& band, std::span<const int> suspects, std::span<const int> candidates) {
  // With 10 suspects, 19 candidates are all taken without a tree, while 20 are filtered.
  const bool takesAll = 2 * suspects.size() > candidates.size();
  BoxTree tree;
  if (!takesAll)
    tree.Build(suspects.size(), [&](int i) { return BoxTree::Item{GetBox(band, band.element[suspects[i]])}; });
  RawVector<int> near = Collect<int>(candidates.size(), 2 * ShortBlock, [&](int i, std::vector<int>& list) {
    if (takesAll || tree.Find(GetBox(band, band.element[candidates[i]]), [](int) { return true; }))
      list.push_back(candidates[i]);
  });
  std::ranges::stable_partition(near, [&](int i) { return band.element[i].GetNbCorners() == 3; });
  return near;
}

// Converts elements for the checks, with only the vertices that they use.
Checks::Elements GetElements(const Mesh& mesh, std::span<const int> numbers) {
  Checks::Elements elements;
  elements.first = {0, static_cast<int>(numbers.size())};
  elements.vertex.reserve(numbers.size());
  std::vector<int> numberOf(mesh.band.GetNbVertices(), -1);
  // The inner loop renumbers the new copy in `elements`, so the band keeps its own numbers.
  // Vertices count up by first use: 7, 9, 4 and then 9, 7, 2 become 0, 1, 2 and 1, 0, 3.
  for (int i : numbers)
    for (int& vertex : elements.vertex.emplace_back(mesh.band.element[i].vertex)) {
      if (vertex < 0) continue;
      if (numberOf[vertex] < 0) {
        numberOf[vertex] = static_cast<int>(elements.position.size());
        elements.position.push_back(mesh.GetPosition(mesh.GetBandVertex(vertex)));
      }
      vertex = numberOf[vertex];
    }
  return elements;
}

}  // namespace

std::vector<int> FindCrossingElements(const Mesh& mesh, std::span<const int> suspects, std::span<const int> candidates,
                                      double depth) {
  if (suspects.empty()) return {};
  const RawVector<int> near = GetSurroundings(mesh.band, suspects, candidates);
  const Checks::Elements elements = GetElements(mesh, near);
  std::vector<Checks::Meeting> meetings;
  if (20 * suspects.size() < near.size()) {
    // `isSuspect` goes by element of the band, `isAsked` by place in `near`, which is how
    // `elements` is numbered.
    std::vector<unsigned char> isSuspect(mesh.band.element.size()), isAsked;
    for (int i : suspects) isSuspect[i] = 1;
    for (int i : near) isAsked.push_back(isSuspect[i]);
    Checks::FindCrossingsOfSome(elements, ZEOTolerance(depth), isAsked, meetings);
  } else {
    Checks::FindMeetings(elements, ZEOTolerance(depth), Checks::Search::Crossings, meetings);
  }
  // Both elements of each meeting are entered, so one that takes part in several is repeated, and
  // the list is unsorted.
  std::vector<int> crossing;
  for (const Checks::Meeting& meeting : meetings)
    for (int element : meeting.element) crossing.push_back(near[element]);
  return crossing;
}

}  // namespace Arrangement
