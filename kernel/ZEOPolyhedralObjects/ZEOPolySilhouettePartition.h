#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyTrianglePartitionDefiner.h"

// Divides a mesh by how its triangles face a viewer: 1 if towards him, -1 if away from him, 0 if seen edge-on.
class ZEO_KERNEL_API ZEOPolySilhouettePartition final : public ZEOPolyTrianglePartitionDefiner {
 public:
  // `reference` is the direction towards the viewer, of any length, or his position if `conical` is set. A triangle is
  // seen edge-on if the cosine between its normal and the direction to the viewer doesn't exceed the threshold.
  ZEOPolySilhouettePartition(const ZEOIPolyMesh& mesh, const ZEOMathVector& reference, unsigned char conical,
                             double threshold);

  // A triangle without area gets the value of a neighbour, otherwise it could split a face.
  int GetValue(int triangle) const override;
  // Returns the values of all triangles, in the order of the mesh.
  std::vector<signed char> GetValues() const;

 private:
  struct Look {
    int value;  // without regard to neighbours
    bool hasArea;
  };
  Look GetLook(int triangle) const;
  void TakeFromNeighbours() const;

  ZEORef<const ZEOIPolyMesh> _mesh;
  ZEOPolyMeshView _view;
  ZEOMathVector _reference;
  double _referenceLength;
  unsigned char _conical;
  double _threshold;
  // Values of the triangles without area, computed when the first of them is queried.
  mutable ZEOMapOfIntToInt _taken;
  mutable bool _isTaken = false;
};
