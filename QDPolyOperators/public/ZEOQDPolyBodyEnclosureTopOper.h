#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOMathDirection;
class ZEOMathPoint;
class ZEOQDPolyBodyEnclosureTopExt;

// Encloses bodies, exact and polyhedral ones, in one exact solid: a box, a cylinder or a sphere. The run fails if the
// solid would exceed the model. GetOutputVolume returns its volume; ZEOQDPolyMassProperties3DGeoOper can't measure it,
// since it only takes polyhedral bodies.
class ZEO_OPERATORS_API ZEOTopBasicEnclosureOper : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOTopBasicEnclosureOper, ZEOQDPolyTopOperator)

 public:
  // Sets the type of the solid. The default is ZEOPrimitiveCube, which means any box; ZEOPrimitiveUnknown gives the
  // smallest of the three.
  virtual void SetPrimitiveType(ZEOPrimitiveType type) = 0;
  // Sets up to three orthogonal, right-handed axes in place of those of the model. With one axis, the solid may be
  // rotated around it; with an empty list, it may have any orientation. `cylinderAxisNumber` is the number of the axis
  // that a cylinder follows, from 1; 0 selects the best. Returns E_FAIL, and changes nothing, for other input.
  virtual HRESULT SetOrthonormalAxisSystem(const ZEOListValZEOMathVector& axes, int cylinderAxisNumber) = 0;
  // Sets the centre for cylinders and spheres. The default is the middle of the bodies.
  virtual void SetCircleCenterPoint(const ZEOMathPoint& centre) = 0;
  // Sets the margin on all sides.
  virtual void SetThicknessValue(double thickness) = 0;
  // Exact bodies are enclosed by way of a tessellation, a finer one with `fine`. Its sag is added to the margin unless
  // `ignoreChordalDeviation` is set.
  virtual void SetFineAccuracyMode(unsigned char fine, unsigned char ignoreChordalDeviation) = 0;
  // Fits the smallest cylinder along its axis, instead of one around the middle of the bodies. On by default.
  virtual void SetAdvancedFittingMode(unsigned char on) = 0;

  // The results of a run. Without a result the type is unknown, and everything else is 0.
  virtual ZEOPrimitiveType GetOutputPrimitiveType() const = 0;
  // Returns the number of axes: 3 for a box, 1 for a cylinder, 0 for a sphere.
  virtual int GetOutputAxisDirections(ZEOMathDirection axes[3]) const = 0;
  virtual unsigned char GetOutputCenterPoint(ZEOMathPoint& centre) const = 0;
  virtual double GetOutputRadius() const = 0;
  virtual double GetOutputVolume() const = 0;
  virtual double GetMaxChordalDeviation() const = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// Implements ZEOTopBasicEnclosureOper.
class ZEO_OPERATORS_API ZEOQDPolyBodyEnclosureTopOper : public ZEOTopBasicEnclosureOper {
  ZEO_POLY_OPERATOR(ZEOQDPolyBodyEnclosureTopOper, ZEOTopBasicEnclosureOper, ZEOQDPolyBodyEnclosureTopExt)

  void SetPrimitiveType(ZEOPrimitiveType type) override;
  HRESULT SetOrthonormalAxisSystem(const ZEOListValZEOMathVector& axes, int cylinderAxisNumber) override;
  void SetCircleCenterPoint(const ZEOMathPoint& centre) override;
  void SetThicknessValue(double thickness) override;
  void SetFineAccuracyMode(unsigned char fine, unsigned char ignoreChordalDeviation) override;
  void SetAdvancedFittingMode(unsigned char on) override;

  ZEOPrimitiveType GetOutputPrimitiveType() const override;
  int GetOutputAxisDirections(ZEOMathDirection axes[3]) const override;
  unsigned char GetOutputCenterPoint(ZEOMathPoint& centre) const override;
  double GetOutputRadius() const override;
  double GetOutputVolume() const override;
  double GetMaxChordalDeviation() const override;
};

// Return null if there are no bodies, or if one of them is missing.
ZEO_OPERATORS_API ZEOQDPolyBodyEnclosureTopOper* ZEOCreatePolyBodyEnclosureTopOper(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData,
                                                                                   const ZEOListPtrZEOBody& bodies);
ZEO_OPERATORS_API ZEOTopBasicEnclosureOper* ZEOCreateTopBasicEnclosureOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           const ZEOListPtrZEOBody& bodies);
