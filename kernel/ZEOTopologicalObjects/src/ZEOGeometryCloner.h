#pragma once

#include <unordered_map>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// Copies geometry into a factory, moved by a similarity, together with all that it refers to. Every original has one
// image, which stays known as long as it lives.
class ZEOGeometryCloner {
 public:
  ZEOGeometryCloner(ZEOGeoFactory& target, const ZEOMathTransformation& transformation);

  ZEOGeoPolyFactory& GetTarget() const { return _Target; }
  // Mirrors and shears are none.
  bool IsSimilarity() const;
  // The images stand where their originals do.
  bool IsIdentity() const { return _IsIdentity; }
  // Measured by the tolerance of its factory, the image is as large as the original: what was checked there holds here.
  bool KeepsMeasure(const ZEOIKVXObject& original) const;

  // Null when there is none, or when it was removed.
  ZEOIKVXObject* FindImage(const ZEOIKVXObject* original) const;
  // For images that were made elsewhere.
  void SetImage(const ZEOIKVXObject* original, ZEOIKVXObject* image);

  // The image, made when there is none. Null for null, and for what cannot be copied: the cloner has failed then.
  template <class T>
  T* Clone(T* original) {
    return static_cast<T*>(CloneGeometry(original));
  }

  // All images made since the last start can be taken back.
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

  // Null when nothing moves: then every number is kept as it stands.
  const ZEOMathTransformation* GetMove() const { return _IsIdentity ? nullptr : &_Transformation; }
  ZEOMathPoint Move(const ZEOMathPoint& point) const;
  // Keeps the length.
  ZEOMathVector Turn(const ZEOMathVector& vector) const;
  ZEOMathDirection Turn(const ZEOMathDirection& direction) const;
  ZEOMathPlane Move(const ZEOMathPlane& plane) const;

  // Places keep their numbers, and lengths among them grow.
  double ScaleParam(const ZEOCurve& curve, double param) const;
  ZEOCrvParam CopyParam(const ZEOCrvParam& param, const ZEOGeometry& image) const;
  ZEOSurLimits ScaleLimits(const ZEOSurface& surface, const ZEOSurLimits& limits) const;
  ZEOPolyMeshPointDef CopyPlace(const ZEOPolyMeshPointDef& place, const ZEOGeoPolySurface& surface) const;
  int CopyVertexId(int vertex, const ZEOGeoPolySurface& surface) const;

  ZEOGeoPolyFactory& _Target;
  const ZEOMathTransformation _Transformation;
  const bool _IsIdentity;
  const double _Ratio;  // Of lengths.

  ZEOMapOfPtrToPtr _Images;
  ZEOListPtrZEOIKVXObject _NewImages;
  bool _HasFailed = false;
  // By surface: the new number of each mesh vertex, where the copied mesh has other ones.
  std::unordered_map<const ZEOGeoPolySurface*, ZEOMapOfIntToInt> _VertexIds;
};
