#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

class ZEOIPolyPoint;
class ZEOMathTransformation;
class ZEOSoftwareConfiguration;

// Base of the distances between what two trees hold. The distance is exactly 0 between things that touch or cross. If
// several places have the same distance, the result is the one on the first cells, where those of tree 1 count before
// those of tree 2.
class ZEO_KERNEL_API ZEOPolyBVHMeasureBetween {
 public:
  virtual ~ZEOPolyBVHMeasureBetween();

  // Does nothing: distances are the same in all versions.
  void SetSoftwareConfiguration(ZEOSoftwareConfiguration*) {}
  // Trees can't be moved: returns E_FAIL if there is a transformation, or a tree is null.
  HRESULT SetOperands(ZEOBVHTree* tree1, ZEOBVHTree* tree2, const ZEOMathTransformation* move1 = nullptr,
                      const ZEOMathTransformation* move2 = nullptr);
  [[nodiscard]] HRESULT Run();

  // The getters return 1 if there is no such distance. `kind` is 0 for a contact, otherwise 1.
  [[nodiscard]] HRESULT GetResult(double& squareDistance, ZEOMathPoint& on1, ZEOMathPoint& on2, int& kind) const;
  // Returns the lowest cells at the two points. The caller gets a reference to each.
  HRESULT GetResultSupportCells(ZEOCellId*& cell1, ZEOCellId*& cell2) const;
  // Returns the points on the curves or meshes of these cells; null on a vertex. The caller gets a reference to each.
  HRESULT GetResultPolyPoints(ZEOIPolyPoint*& point1, ZEOIPolyPoint*& point2) const;

 protected:
  struct Result {
    double squareDistance;
    ZEOMathPoint on1, on2;
  };

  explicit ZEOPolyBVHMeasureBetween(const ZEOTolerance& tolerance) : _tolerance(tolerance) {}

  // Returns false if there is no such distance. The trees are never empty.
  virtual bool Measure(const ZEOBVHTree& tree1, const ZEOBVHTree& tree2, Result& result) const = 0;

  const ZEOTolerance _tolerance;

 private:
  int FindLowestElement(const ZEOBVHTree& tree, const ZEOMathPoint& point) const;

  ZEORef<ZEOBVHTree> _tree1, _tree2;
  bool _hasResult = false;
  Result _result;
  int _place1 = 0, _place2 = 0;  // the elements that hold the points
};
