#pragma once

#include <array>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathTransformation;

// An oriented box: centre, three unit orthogonal right-handed axes and half the lengths along them.
// It is undefined while its first half length is negative; then all that answers a result code fails.
class ZEO_KERNEL_API ZEOMathOBBBase {
 public:
  unsigned char IsDefined() const { return _halfLengths[0] >= 0; }
  double GetHalfLength(int axis) const { return _halfLengths[axis]; }
  const ZEOMathDirection& GetAxis(int axis) const { return _axes[axis]; }
  HRESULT GetCenter(ZEOMathPoint& centre) const;
  // Corner 1 + 4 * [high along axis 0] + 2 * [high along axis 1] + [high along axis 2].
  HRESULT GetCorners(ZEOListValZEOMathPoint& corners) const;
  // The box along the axes of the model around this one.
  HRESULT GetEnclosingBox(ZEOMathBox& box) const;
  // The box from minus to plus the half lengths, and the map from there to the model.
  HRESULT ConvertToBoxAndTransformation(ZEOMathBox& box, ZEOMathTransformation& transformation) const;

  // The smallest box around the points. It recognises prisms, planar and straight sets of points; a box along the axes
  // of the model keeps the order x, y, z, any other has its longest axis first. E_FAIL and undefined without a point.
  HRESULT DefineElements(const ZEOMathPoint* points, int count);
  // The box along the principal axes of the points. Repeated points weigh more.
  HRESULT DefineByInertia(const ZEOMathPoint* points, int count);
  void SetElements(const ZEOMathPoint& centre, const ZEOMathDirection axes[3], const double halfLengths[3]);
  // The smallest box around the corners of both. An undefined one adds nothing; E_FAIL when both are.
  HRESULT Add(const ZEOMathOBBBase& other);

  // Adds d to the half lengths, without a lower limit, so that the negated d takes it back, also on flat boxes.
  void Inflate(double d);
  // Negative as soon as one half length is.
  double Volume() const;

  // The border counts.
  unsigned char IsContaining(const ZEOMathPoint& point, double tolerance) const;
  // No only when a gap exceeds the tolerance.
  unsigned char IsIntersecting(const ZEOMathOBBBase& other, double tolerance) const;

 private:
  // The box of the points along the axes of the frame.
  void DefineAlong(const std::array<ZEOMathDirection, 3>& frame, const ZEOMathPoint* points, int count);
  // A length that is only rounding on this box.
  double GetRounding() const;

  ZEOMathPoint _centre;
  ZEOMathDirection _axes[3] = {ZEOMathI, ZEOMathJ, ZEOMathK};
  double _halfLengths[3] = {-ZEOMathInfinite, -ZEOMathInfinite, -ZEOMathInfinite};
};

enum ZEOMathAdvancedBoxTypeEnum {
  ZEOMathAABBType = 0,
  ZEOMathOBBType = 1,
  ZEOMathOBBCloudType = 2,
  ZEOMathOBB2DType = 3
};

// A box of any kind. Whoever receives one by pointer deletes it.
class ZEO_KERNEL_API ZEOMathAdvancedBox {
 public:
  virtual ~ZEOMathAdvancedBox() = default;
  virtual ZEOMathAdvancedBoxTypeEnum GetType() const = 0;
  virtual void Inflate(double d) = 0;
  virtual ZEOMathAdvancedBox* Duplicate() const = 0;
};

// A box along the axes of the model.
class ZEO_KERNEL_API ZEOMathAABB : public ZEOMathAdvancedBox {
 public:
  ZEOMathAABB() = default;
  explicit ZEOMathAABB(const ZEOMathBox& box) : _box(box) {}

  const ZEOMathBox& GetBox() const { return _box; }
  void SetBox(const ZEOMathBox& box) { _box = box; }

  ZEOMathAdvancedBoxTypeEnum GetType() const override { return ZEOMathAABBType; }
  void Inflate(double d) override { _box.Inflate(d); }
  ZEOMathAABB* Duplicate() const override { return new ZEOMathAABB(*this); }

 private:
  ZEOMathBox _box;
};

// A single oriented box.
class ZEO_KERNEL_API ZEOMathOBB : public ZEOMathAdvancedBox, public ZEOMathOBBBase {
 public:
  // Undefined.
  ZEOMathOBB() = default;
  // The smallest box around the points.
  ZEOMathOBB(const ZEOMathPoint* points, int count) { DefineElements(points, count); }
  // The same box with the axes of the model; undefined for an empty one.
  explicit ZEOMathOBB(const ZEOMathBox& box);

  ZEOMathAdvancedBoxTypeEnum GetType() const override { return ZEOMathOBBType; }
  void Inflate(double d) override { ZEOMathOBBBase::Inflate(d); }
  ZEOMathOBB* Duplicate() const override { return new ZEOMathOBB(*this); }
};

// Several oriented boxes that enclose a thing together.
class ZEO_KERNEL_API ZEOMathOBBCloud : public ZEOMathAdvancedBox {
 public:
  ZEOMathOBBCloud() = default;
  ZEOMathOBBCloud(const ZEOMathOBB* boxes, int count) { SetChildren(boxes, count); }

  void SetChildren(const ZEOMathOBB* boxes, int count) { _children.assign(boxes, boxes + count); }
  // An array that lives as long as the cloud; null and 0 for a cloud without children.
  HRESULT GetChildren(const ZEOMathOBB*& boxes, int& count) const;

  ZEOMathAdvancedBoxTypeEnum GetType() const override { return ZEOMathOBBCloudType; }
  void Inflate(double d) override;
  ZEOMathOBBCloud* Duplicate() const override { return new ZEOMathOBBCloud(*this); }

 private:
  std::vector<ZEOMathOBB> _children;
};
