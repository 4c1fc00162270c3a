/*
 * Measures between two trees and finds the element of each on which the resulting point lies.
 * SetOperands comes first, then Run, which stores the points and places that the getters read.
 * Both clear `_hasResult`, so after a failed or empty run the getters return S_FALSE instead of an
 * earlier result.
 */
#include "ZEOPolyhedralBodyOperators/ZEOPolyBVHMeasureBetween.h"

#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralObjects/ZEOPolyElementPoint.h"

ZEOPolyBVHMeasureBetween::~ZEOPolyBVHMeasureBetween() = default;

HRESULT ZEOPolyBVHMeasureBetween::SetOperands(ZEOBVHTree* tree1, ZEOBVHTree* tree2, const ZEOMathTransformation* move1,
                                              const ZEOMathTransformation* move2) {
  _hasResult = false;
  const bool areUsable = tree1 && tree2 && !move1 && !move2;
  // Both references are set or both are cleared, so Run needs to test only the first.
  _tree1 = ZEORef<ZEOBVHTree>::Share(areUsable ? tree1 : nullptr);
  _tree2 = ZEORef<ZEOBVHTree>::Share(areUsable ? tree2 : nullptr);
  return areUsable ? S_OK : E_FAIL;
}

HRESULT ZEOPolyBVHMeasureBetween::Run() {
  _hasResult = false;
  if (!_tree1) return E_FAIL;
  // An empty tree is not an error: the run succeeds, but there is no result to get.
  if (_tree1->GetNbElements() == 0 || _tree2->GetNbElements() == 0) return S_OK;
  _hasResult = Measure(*_tree1, *_tree2, _result);
  if (!_hasResult) return S_OK;
  _place1 = FindLowestElement(*_tree1, _result.on1);
  _place2 = FindLowestElement(*_tree2, _result.on2);
  return S_OK;
}

// Vertices come before edges, and edges before faces, so the lowest rank is the lowest cell.
int ZEOPolyBVHMeasureBetween::FindLowestElement(const ZEOBVHTree& tree, const ZEOMathPoint& point) const {
  const double near = _tolerance.GetResolution() * _tolerance.GetResolution();
  int lowest = 0, lowestRank = tree.GetNbElements();
  // Skips boxes that are farther from the point than the resolution. If no element is near enough,
  // place 0 is returned.
  tree.GetBoxes().ForEach(
      [&](const ZEOBoxTree::Node& node) { return tree.GetBoxes().GetSquareBound(node, point) <= near; },
      [&](int place) {
        double weights[3];
        // Comparing ranks first saves the distance computation for elements that can't win.
        if (tree.GetRank(place) >= lowestRank) return;
        if (ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, tree.GetElement(place).p, weights) > near)
          return;
        lowest = place;
        lowestRank = tree.GetRank(place);
      });
  return lowest;
}

HRESULT ZEOPolyBVHMeasureBetween::GetResult(double& squareDistance, ZEOMathPoint& on1, ZEOMathPoint& on2,
                                            int& kind) const {
  if (!_hasResult) return S_FALSE;
  squareDistance = _result.squareDistance;
  on1 = _result.on1;
  on2 = _result.on2;
  // The kind is 1 if there is a gap, and 0 if the distance is zero.
  kind = squareDistance > 0;
  return S_OK;
}

// Without a result both cells become null, whereas GetResult leaves its outputs untouched.
HRESULT ZEOPolyBVHMeasureBetween::GetResultSupportCells(ZEOCellId*& cell1, ZEOCellId*& cell2) const {
  cell1 = _hasResult ? _tree1->MakeCellId(_place1) : nullptr;
  cell2 = _hasResult ? _tree2->MakeCellId(_place2) : nullptr;
  return _hasResult ? S_OK : S_FALSE;
}

HRESULT ZEOPolyBVHMeasureBetween::GetResultPolyPoints(ZEOIPolyPoint*& point1, ZEOIPolyPoint*& point2) const {
  point1 = _hasResult ? ZEOPolyCreatePointOnElement(_tree1->GetElement(_place1), _result.on1) : nullptr;
  point2 = _hasResult ? ZEOPolyCreatePointOnElement(_tree2->GetElement(_place2), _result.on2) : nullptr;
  return _hasResult ? S_OK : S_FALSE;
}
