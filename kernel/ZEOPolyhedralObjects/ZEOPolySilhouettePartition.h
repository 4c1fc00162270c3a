#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyTrianglePartitionDefiner.h"

// Parts a mesh by how its triangles face a viewer: 1 towards him, -1 away from him, 0 seen edgewise.
class ZEO_KERNEL_API ZEOPolySilhouettePartition final : public ZEOPolyTrianglePartitionDefiner {
 public:
  // The reference is the direction towards the viewer, of any length, or in conical mode his eye. A triangle is seen
  // edgewise when the cosine between its normal and the way to the viewer is at most the threshold.
  ZEOPolySilhouettePartition(const ZEOIPolyMesh& mesh, const ZEOMathVector& reference, unsigned char conical,
                             double threshold);

  // A triangle without area takes the value of a neighbour: else it would cut a face in two.
  int GetValue(int triangle) const override;
  // Of all triangles, in the order of the mesh.
  std::vector<signed char> GetValues() const;

 private:
  struct Look {
    int value;  // its own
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
  // The values of the triangles without area, found when the first of them is asked for.
  mutable ZEOMapOfIntToInt _taken;
  mutable bool _isTaken = false;
};
