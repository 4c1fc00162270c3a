#pragma once

#include <unordered_map>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// Copies geometry into a factory, transformed by a similarity, together with everything that it refers to. Every
// original has one image, which is kept until it is removed.
class ZEOGeometryCloner {
 public:
  ZEOGeometryCloner(ZEOGeoFactory& target, const ZEOMathTransformation& transformation);

  ZEOGeoPolyFactory& GetTarget() const { return _Target; }
  // Returns false for reflections and shears.
  bool IsSimilarity() const;
  // Returns whether the images are at the same positions as their originals.
  bool IsIdentity() const { return _IsIdentity; }
  // Returns whether the image is as large as the original, relative to the tolerance of its factory. Then the results
  // of checks are valid for the image, too.
  bool KeepsMeasure(const ZEOIKVXObject& original) const;

  // Returns null if there is no image, or if it was removed.
  ZEOIKVXObject* FindImage(const ZEOIKVXObject* original) const;
  // Stores an image that was created elsewhere.
  void SetImage(const ZEOIKVXObject* original, ZEOIKVXObject* image);

  // Returns the image, and creates it if necessary. Returns null for null, and for objects that can't be copied;
  // `HasFailed` is true then.
  template <class T>
  T* Clone(T* original) {
    return static_cast<T*>(CloneGeometry(original));
  }

  // `TakeBack` removes all images created since the last `Start`.
  void Start();
  void TakeBack();
  void Fail() { _HasFailed = true; }
  bool HasFailed() const { return _HasFailed; }

 private:
  ZEOGeometry* CloneGeometry(ZEOGeometry* original);
  ZEOGeometry* MakeImage(ZEOGeometry& original);

  ZEOGeometry* CopyFreePoint(const ZEOPoint& point);
  ZEOGeometry* CopyExactPoint(const ZEOPointOnCurve& point);
  ZEOGeometry* CopyExactPoint(const ZEOPointOnSurface& point);
  ZEOGeometry* CopyPointOnCurve(const ZEOGeoPolyPointOnCurve& point);
  ZEOGeometry* CopyPointOnSurface(const ZEOGeoPolyPointOnSurface& point);
  ZEOGeometry* CopyMacroPoint(const ZEOMacroPoint& point);
  ZEOGeometry* CopyLine(const ZEOLine& line);
  ZEOGeometry* CopyCircle(const ZEOCircle& circle);
  ZEOGeometry* CopyEdgeCurve(const ZEOEdgeCurve& curve);
  ZEOGeometry* CopyCurveOnSurface(const ZEOCurveOnSurface& curve);
  ZEOGeometry* CopyPolyCurve(const ZEOGeoPolyCurve& curve);
  ZEOGeometry* CopyPolyCurveOnSurface(const ZEOGeoPolyCurveOnSurface& curve);
  ZEOGeometry* CopyMeshCurve(const ZEOGeoPolyMeshCurve& curve);
  ZEOGeometry* CopyCurveOnPlane(const ZEOGeoPolyCurveOnPlane& curve);
  ZEOGeometry* CopyCouplingCurve(const ZEOGeoPolyCouplingCurve& curve);
  ZEOGeometry* CopyRevolutionSurface(const ZEOSurface& surface);
  ZEOGeometry* CopyPolySurface(const ZEOGeoPolySurface& surface);
  ZEOGeometry* CopyPolyBody(const ZEOGeoPolyBody& body);

  // Returns null for the identity: then all numbers are kept exactly.
  const ZEOMathTransformation* GetMove() const { return _IsIdentity ? nullptr : &_Transformation; }
  ZEOMathPoint Move(const ZEOMathPoint& point) const;
  // Rotates a vector and keeps its length.
  ZEOMathVector Turn(const ZEOMathVector& vector) const;
  ZEOMathDirection Turn(const ZEOMathDirection& direction) const;
  ZEOMathPlane Move(const ZEOMathPlane& plane) const;

  // Convert parameters and positions on curves and surfaces: only the lengths among them are scaled.
  double ScaleParam(const ZEOCurve& curve, double param) const;
  ZEOCrvParam CopyParam(const ZEOCrvParam& param, const ZEOGeometry& image) const;
  ZEOSurLimits ScaleLimits(const ZEOSurface& surface, const ZEOSurLimits& limits) const;
  ZEOPolyMeshPointDef CopyPlace(const ZEOPolyMeshPointDef& place, const ZEOGeoPolySurface& surface) const;
  int CopyVertexId(int vertex, const ZEOGeoPolySurface& surface) const;

  ZEOGeoPolyFactory& _Target;
  const ZEOMathTransformation _Transformation;
  const bool _IsIdentity;
  const double _Ratio;  // of lengths

  ZEOMapOfPtrToPtr _Images;
  ZEOListPtrZEOIKVXObject _NewImages;
  bool _HasFailed = false;
  // By surface: the new number of each mesh vertex, if the copied mesh is numbered differently.
  std::unordered_map<const ZEOGeoPolySurface*, ZEOMapOfIntToInt> _VertexIds;
};
