#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

class ZEOIPolyPoint;
class ZEOMathTransformation;
class ZEOSoftwareConfiguration;

// Base of the distances between what two trees hold. Between things that touch or cross it is exactly 0. Of several
// places the one on the first cells is told, those of tree 1 before those of tree 2.
class ZEO_KERNEL_API ZEOPolyBVHMeasureBetween {
 public:
  virtual ~ZEOPolyBVHMeasureBetween();

  // No version changes a distance.
  void SetSoftwareConfiguration(ZEOSoftwareConfiguration*) {}
  // Trees stand where they were built: E_FAIL for a transformation, or a null tree.
  HRESULT SetOperands(ZEOBVHTree* tree1, ZEOBVHTree* tree2, const ZEOMathTransformation* move1 = nullptr,
                      const ZEOMathTransformation* move2 = nullptr);
  [[nodiscard]] HRESULT Run();

  // All answer 1 when there is no such distance. The kind is 0 for a contact, else 1.
  [[nodiscard]] HRESULT GetResult(double& squareDistance, ZEOMathPoint& on1, ZEOMathPoint& on2, int& kind) const;
  // The lowest cells at the two points, with references for the caller.
  HRESULT GetResultSupportCells(ZEOCellId*& cell1, ZEOCellId*& cell2) const;
  // The points on the curves or meshes of these cells, with references for the caller; null on a vertex.
  HRESULT GetResultPolyPoints(ZEOIPolyPoint*& point1, ZEOIPolyPoint*& point2) const;

 protected:
  struct Result {
    double squareDistance;
    ZEOMathPoint on1, on2;
  };

  explicit ZEOPolyBVHMeasureBetween(const ZEOTolerance& tolerance) : _tolerance(tolerance) {}

  // No when there is no such distance. The trees are not empty.
  virtual bool Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const = 0;

  const ZEOTolerance _tolerance;

 private:
  int FindLowestElement(const ZEOBVHTree& tree, const ZEOMathPoint& point) const;

  ZEORef<ZEOBVHTree> _tree1, _tree2;
  bool _hasResult = false;
  Result _result;
  int _place1 = 0, _place2 = 0;  // Of the elements that carry the points.
};
