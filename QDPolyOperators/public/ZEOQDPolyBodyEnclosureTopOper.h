#pragma once

#include "QDPolyBasicOper/ZEOQDPolyTopOperator.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"

class ZEOMathDirection;
class ZEOMathPoint;
class ZEOQDPolyBodyEnclosureTopExt;

// Encloses bodies, exact and polyhedral ones, in one exact solid: a box, a cylinder or a sphere. The run fails when the
// solid would exceed the model.
class ZEO_OPERATORS_API ZEOTopBasicEnclosureOper : public ZEOQDPolyTopOperator {
  ZEO_META_CLASS(ZEOTopBasicEnclosureOper, ZEOQDPolyTopOperator)

 public:
  // A cube, which is any box, unless set; unknown gives the smallest of the three.
  virtual void SetPrimitiveType(ZEOPrimitiveType type) = 0;
  // Up to three orthogonal, right-handed directions in place of those of the model. With one, the solid may turn around
  // it; with an empty list it may lie in any way. A cylinder follows the axis with that number, from 1; 0: the best.
  // E_FAIL, and nothing changes, for anything else.
  virtual HRESULT SetOrthonormalAxisSystem(const ZEOListValZEOMathVector& axes, int cylinderAxisNumber) = 0;
  // For cylinders and spheres, in place of the middle of the bodies.
  virtual void SetCircleCenterPoint(const ZEOMathPoint& centre) = 0;
  // Room on all sides.
  virtual void SetThicknessValue(double thickness) = 0;
  // Exact bodies are enclosed by way of a tessellation: fine or not, and with room for its sag unless that is ignored.
  virtual void SetFineAccuracyMode(unsigned char fine, unsigned char ignoreChordalDeviation) = 0;
  // The smallest cylinder along its axis, in place of one around the middle of the bodies. On unless turned off.
  virtual void SetAdvancedFittingMode(unsigned char on) = 0;

  // After a run. Without a result the type is unknown and all else 0.
  virtual ZEOPrimitiveType GetOutputPrimitiveType() const = 0;
  // Answers how many there are: 3 for a box, 1 for a cylinder, none for a sphere.
  virtual int GetOutputAxisDirections(ZEOMathDirection axes[3]) const = 0;
  virtual unsigned char GetOutputCenterPoint(ZEOMathPoint& centre) const = 0;
  virtual double GetOutputRadius() const = 0;
  virtual double GetOutputVolume() const = 0;
  virtual double GetMaxChordalDeviation() const = 0;

 protected:
  using ZEOQDPolyTopOperator::ZEOQDPolyTopOperator;
};

// The operator behind ZEOTopBasicEnclosureOper.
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

// Null without bodies.
ZEO_OPERATORS_API ZEOQDPolyBodyEnclosureTopOper* ZEOCreatePolyBodyEnclosureTopOper(ZEOGeoFactory* factory,
                                                                                   ZEOTopData* topData,
                                                                                   const ZEOListPtrZEOBody& bodies);
ZEO_OPERATORS_API ZEOTopBasicEnclosureOper* ZEOCreateTopBasicEnclosureOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           const ZEOListPtrZEOBody& bodies);
