/*
 * Gathers points for an enclosure by tessellating as few cells of the exact bodies as possible.
 * The constructor separates polyhedral bodies, whose points are simply read, from exact ones,
 * whose cells are listed in `_Cells`. `AddPoints` compares the boxes of these cells in a given
 * frame and chooses those that may hold an extreme point, and `TessellateCells` turns the choice
 * into bodies for `Tessellate`. The `isTaken` flags last between calls, so successive calls with
 * different frames add only points of new cells.
 */
#include "ZEOQDPolyEnclosureEngine.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyTessBodyDriver.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyTessBodyTopOper.h"

ZEOQDPolyEnclosureEngine::ZEOQDPolyEnclosureEngine(ZEOGeoPolyFactory& factory, const ZEOListPtrZEOBody& bodies,
                                                   ZEOSoftwareConfiguration* configuration, double sag)
    : ZEOQDPolyMultiBodiesEngine(factory, bodies, configuration), _Sag(sag) {
  for (ZEOBody* body : bodies) {
    (ZEOTopTools::IsAKVXPolyhedralTopology(body) ? _PolyBodies : _ExactBodies).Append(body);
  }
  // Has to be filled before `FindCells`, which clears the flag of a body when it meets a shell
  // that isn't an outer one.
  _CanBeTakenWhole.assign(_ExactBodies.Size(), true);
  for (int body = 0; body < _ExactBodies.Size(); ++body) FindCells(body);
}

void ZEOQDPolyEnclosureEngine::AddPointsOfPolyBodies(ZEOListValZEOMathPoint& points) const {
  for (ZEOBody* body : _PolyBodies) ZEOQDPolyTopoTools::GetListOfAll3DPoints(*body, points);
}

// ---------------------------------------------------------------------------------------------------------------------
// Cells

// Uses the outer shells of volumes, because the others can't extend farther.
void ZEOQDPolyEnclosureEngine::FindCells(int body) {
  // `body` counts from 0, as in the vectors, but the list counts from 1.
  for (const ZEODomain* domain : _ExactBodies[body + 1]->GetDomains()) {
    if (domain->GetDimension() < 3) AddCells(*domain, body);
    if (domain->GetDimension() < 3) continue;
    for (const ZEOCell* volume : domain->GetOrientedCells()) {
      for (const auto& [shell, location] : volume->GetLocatedDomains()) {
        if (location == ZEOLocationOuter) AddCells(*shell, body);
        // The inner shell of a cavity is missing from `_Cells`. Tessellating the whole body would
        // include it needlessly, so such a body is always handled by single cells.
        if (location != ZEOLocationOuter) _CanBeTakenWhole[body] = false;
      }
    }
  }
}

void ZEOQDPolyEnclosureEngine::AddCells(const ZEODomain& domain, int body) {
  for (const auto& [cell, orientation] : domain.GetOrientedCells()) _Cells.push_back({cell, body, orientation});
}

// `box` is that of the cell in the frame.
ZEOQDPolyEnclosureEngine::Reach ZEOQDPolyEnclosureEngine::GetReach(const ZEOMathBox& box, int direction) {
  ZEOMathPoint low, high;
  box.GetExtremities(low, high);
  // Even directions point against an axis, odd ones along it. For a box from 2 to 5 on the second
  // axis, direction 3 gives 2 to 5, and direction 2 gives -5 to -2, so a larger value always means
  // farther out.
  if (direction < FromFirstAxis) {
    const int axis = direction / 2;
    if (direction % 2 == 0) return {-high.GetCoord(axis), -low.GetCoord(axis)};
    return {low.GetCoord(axis), high.GetCoord(axis)};
  }
  double least = 0, most = 0;  // squared
  for (int axis = 0; axis < 3; ++axis) {
    // The distance from an axis ignores the coordinate along it. For `FromOrigin` no axis matches,
    // so all three coordinates count.
    if (direction == FromFirstAxis + axis) continue;
    const double from = low.GetCoord(axis), to = high.GetCoord(axis);
    // The nearest coordinate is 0 if the range contains 0. With 3 to 5 on the second axis and -1
    // to 2 on the third, direction 6 gives a least reach of 3 and a greatest of the root of 25 +
    // 4, about 5.4.
    least += std::pow(std::max({0.0, from, -to}), 2);
    most += std::pow(std::max(-from, to), 2);
  }
  return {std::sqrt(least), std::sqrt(most)};
}

// ---------------------------------------------------------------------------------------------------------------------
// Points

HRESULT ZEOQDPolyEnclosureEngine::AddAllPoints(ZEOListValZEOMathPoint& points) {
  for (ZEOBody* body : _ExactBodies) {
    if (Tessellate(*body, points) < 0) return E_FAIL;
  }
  // Later calls that choose cells then find nothing left to tessellate.
  for (Cell& cell : _Cells) cell.isTaken = true;
  return _ExactBodies.Size() > 0 ? S_OK : S_FALSE;
}

HRESULT ZEOQDPolyEnclosureEngine::AddExtremePoints(const Frame& frame, const Ways& ways,
                                                   ZEOListValZEOMathPoint& points) {
  // The lowest possible limit leaves the choice to the boxes alone.
  return AddPoints(frame, ways, -std::numeric_limits<double>::max(), points);
}

HRESULT ZEOQDPolyEnclosureEngine::AddPointsBeyond(const Frame& frame, double radius, ZEOListValZEOMathPoint& points) {
  return AddPoints(frame, {FromFirstAxis}, radius, points);
}

// Adds the points of the cells that may reach farthest out, and at least to the limit.
HRESULT ZEOQDPolyEnclosureEngine::AddPoints(const Frame& frame, const Ways& ways, double limit,
                                            ZEOListValZEOMathPoint& points) {
  std::vector<ZEOMathBox> boxes;
  // Cells already taken are included, because their reach can still rule out others.
  // `TessellateCells` drops them later. The boxes have the same order as `_Cells`.
  for (const Cell& cell : _Cells) boxes.push_back(GetBox(*cell.cell, frame));
  std::vector<bool> isChosen(_Cells.size());
  for (const int direction : ways) {
    double farthest = limit;
    // Some cell is certain to reach this far, so a cell that can't get there is irrelevant. With
    // reaches of 2 to 5 and 6 to 8, the value is 6 and the first cell is left out.
    for (const ZEOMathBox& box : boxes) farthest = std::max(farthest, GetReach(box, direction).least);
    // Without this, a flat cell across the direction would fail the strict comparison below, since
    // its least and greatest reach are equal.
    farthest -= _Tolerance.ResolutionForLengthTest();
    for (std::size_t i = 0; i < boxes.size(); ++i) {
      if (GetReach(boxes[i], direction).most > farthest) isChosen[i] = true;
    }
  }
  return TessellateCells(isChosen, points);
}

// All corners are needed because the frame may be turned against the box. The result surely
// contains the cell but may be larger than necessary, which can only lead to more cells being
// chosen.
ZEOMathBox ZEOQDPolyEnclosureEngine::GetBox(const ZEOCell& cell, const Frame& frame) {
  ZEOMathBox box, inFrame;
  ZEOListValZEOMathPoint corners;
  cell.GetBoundingBox(box);
  box.GetCorners(corners);
  for (const ZEOMathPoint& corner : corners) {
    const ZEOMathVector way = corner - frame.origin;
    inFrame.Add(ZEOMathPoint(way * frame.axes[0], way * frame.axes[1], way * frame.axes[2]));
  }
  return inFrame;
}

// If all cells of a body are chosen, tessellates the body as a whole, and otherwise single cells.
HRESULT ZEOQDPolyEnclosureEngine::TessellateCells(std::vector<bool>& isChosen, ZEOListValZEOMathPoint& points) {
  std::vector<bool> isWhole = _CanBeTakenWhole;
  for (std::size_t i = 0; i < _Cells.size(); ++i) {
    // From here on `isChosen` means chosen and not yet taken. One cell that is left out, for
    // either reason, prevents its body from being taken whole.
    isChosen[i] = isChosen[i] && !_Cells[i].isTaken;
    if (!isChosen[i]) isWhole[_Cells[i].body] = false;
  }
  ZEOQDPolyWorkingObjects working;
  ZEOListPtrZEOBody bodies;
  for (int body = 0; body < _ExactBodies.Size(); ++body) {
    if (isWhole[body]) bodies.Append(_ExactBodies[body + 1]);
  }
  // The cells come from shells or from domains of lower dimension, so dimensions 0 to 2 cover
  // them. Each dimension gets a body of its own.
  for (int dimension = 0; dimension < 3; ++dimension) {
    ZEOQDPolyOrientedCells cells;
    for (std::size_t i = 0; i < _Cells.size(); ++i) {
      const Cell& cell = _Cells[i];
      if (!isChosen[i] || isWhole[cell.body] || cell.cell->GetDimension() != dimension) continue;
      cells.Append(*cell.cell, cell.orientation);
    }
    if (cells.Size() == 0) continue;
    bodies.Append(working.Add(_ToolKit.CreateBodyFromListOfCells(cells)));
    if (!bodies.Last()) return E_FAIL;
  }
  for (std::size_t i = 0; i < _Cells.size(); ++i) _Cells[i].isTaken = _Cells[i].isTaken || isChosen[i];
  for (ZEOBody* body : bodies) {
    if (Tessellate(*body, points) < 0) return E_FAIL;
  }
  return bodies.Size() > 0 ? S_OK : S_FALSE;
}

HRESULT ZEOQDPolyEnclosureEngine::Tessellate(ZEOBody& body, ZEOListValZEOMathPoint& points) {
  ZEOQDPolyTessBodyDriver driver;
  // Only the points of the result are read, so its topology needn't be valid.
  driver.DoAllowInvalidResult();
  ZEOQDPolySubOperator tessellate(ZEOTopData(_Configuration.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyTessBodyTopOper(&_PolyFactory, topData, &body, &driver);
  });
  if (!tessellate) return E_FAIL;
  tessellate->SetSag(_Sag);
  // Each tessellation gets half of the remaining progress: 0 to 50, then 50 to 75, then 75 to
  // 87.5. Thus it always grows without reaching 100.
  const double start = std::exchange(_Progress, (_Progress + 100) / 2);  // it is unknown how many will follow
  if (TrySubOperator(tessellate, start, _Progress) != S_OK) {
    // Kept beyond the life of the operator until the caller fetches it with `TakeError`.
    _Error.Reset(tessellate.TakeError());
    return E_FAIL;
  }
  ZEOQDPolyTopoTools::GetListOfAll3DPoints(*tessellate.GetResult(), points);
  _HasTessellated = true;
  _HasCurvedBody = _HasCurvedBody || ZEOTopBodyTools::IsACurvedBody(_Configuration.Get(), &body);
  return S_OK;
}
