#include "ZEOTopologicalObjects/ZEOKVXBodiesMapping.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// From cell to the number of its class. Indistinguishable cells have the same class, in one body and in both.
using ClassOfCell = ZEOMapOfPtrToInt;

struct Cell {
  const ZEOCell* cell = nullptr;
  double limits[6] = {0, 0, 0, 0, 0, 0};
  // Position of the box on an oblique line, for sorting. Different boxes rarely share it.
  double place = 0;
  std::vector<int> bounds;  // classes of the cells that bound it, sorted
};

std::vector<Cell> CollectCells(const ZEOBody& body, int dimension, const ClassOfCell& classes) {
  const ZEOListPtrZEOCell cells = body.GetCells(dimension);
  std::vector<Cell> collected;
  for (ZEOCell* cell : cells) {
    Cell& added = collected.emplace_back();
    added.cell = cell;
    ZEOMathBox box;
    double* l = added.limits;
    if (cell->GetBoundingBox(box) == S_OK) box.GetLimits(l[0], l[1], l[2], l[3], l[4], l[5]);
    added.place = 0.61 * (l[0] + l[1]) + 0.53 * (l[2] + l[3]) + 0.59 * (l[4] + l[5]);
    if (dimension == 0) continue;
    const ZEOListPtrZEOCell bounds = cell->GetCells(dimension - 1);
    for (const ZEOCell* bound : bounds) added.bounds.push_back(classes.Get(bound));
    std::sort(added.bounds.begin(), added.bounds.end());
  }
  return collected;
}

// Assigns a class to every cell of this dimension. Returns false if the result has more cells of a class than the
// reference.
bool Match(const ZEOBody& reference, const ZEOBody& result, int dimension, double tolerance, ClassOfCell& classes) {
  std::vector<Cell> expected = CollectCells(reference, dimension, classes);
  const std::vector<Cell> found = CollectCells(result, dimension, classes);
  if (expected.size() != found.size()) return false;
  std::sort(expected.begin(), expected.end(), [](const Cell& a, const Cell& b) { return a.place < b.place; });

  // By position: number of cells without a partner, for the class whose first cell is there.
  std::vector<int> left(expected.size(), 0);
  const double range = 4.0 * tolerance;  // how far `place` can differ between equal boxes
  const auto findClass = [&](const Cell& cell, std::size_t end) -> std::size_t {
    auto it = std::lower_bound(expected.begin(), expected.begin() + end, cell.place - range,
                               [](const Cell& a, double place) { return a.place < place; });
    for (; it != expected.begin() + end && it->place <= cell.place + range; ++it) {
      const std::size_t position = it - expected.begin();
      const bool isSameBox = std::equal(cell.limits, cell.limits + 6, it->limits,
                                        [&](double a, double b) { return std::abs(a - b) <= tolerance; });
      if (left[position] > 0 && isSameBox && cell.bounds == it->bounds) return position;
    }
    return end;
  };

  const int firstClass = classes.Size();
  for (std::size_t position = 0; position < expected.size(); ++position) {
    const std::size_t itsClass = findClass(expected[position], position);
    ++left[itsClass];
    classes.Insert(expected[position].cell, firstClass + static_cast<int>(itsClass));
  }
  for (const Cell& cell : found) {
    const std::size_t itsClass = findClass(cell, expected.size());
    if (itsClass == expected.size()) return false;
    --left[itsClass];
    classes.Insert(cell.cell, firstClass + static_cast<int>(itsClass));
  }
  return true;
}

}  // namespace

void ZEOKVXBodiesMapping::Compute() {
  _Status = 1;
  if (_Reference.GetNbDomains() != _Result.GetNbDomains()) return;
  const double tolerance = 10.0 * std::max(_Reference.GetContainer()->GetTolerance().GetResolution(),
                                           _Result.GetContainer()->GetTolerance().GetResolution());
  ClassOfCell classes;
  for (int dimension = 0; dimension <= 3; ++dimension) {
    if (!Match(_Reference, _Result, dimension, tolerance, classes)) return;
  }
  _Status = 0;
}

ZEOKVXBodiesMapping* CreateBodiesMapping(ZEOBody* reference, ZEOBody* result, int) {
  return reference && result ? new ZEOKVXBodiesMapping(*reference, *result) : nullptr;
}
