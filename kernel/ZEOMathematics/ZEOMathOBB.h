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

// An oriented box: a centre, three orthogonal unit axes (right-handed), and half the lengths along them. It is
// undefined if its first half length is negative. Then all functions that return a result code fail.
class ZEO_KERNEL_API ZEOMathOBBBase {
 public:
  unsigned char IsDefined() const { return _halfLengths[0] >= 0; }
  double GetHalfLength(int axis) const { return _halfLengths[axis]; }
  const ZEOMathDirection& GetAxis(int axis) const { return _axes[axis]; }
  HRESULT GetCenter(ZEOMathPoint& centre) const;
  // The position of a corner is 1 + 4 * [high along axis 0] + 2 * [high along axis 1] + [high along axis 2].
  HRESULT GetCorners(ZEOListValZEOMathPoint& corners) const;
  // Returns the box along the axes of the model around this one.
  HRESULT GetEnclosingBox(ZEOMathBox& box) const;
  // Returns the box from minus to plus the half lengths, and the map from there to the model.
  HRESULT ConvertToBoxAndTransformation(ZEOMathBox& box, ZEOMathTransformation& transformation) const;

  // Computes the smallest box around the points. Recognises prisms, and points in a plane or on a line. A box along the
  // axes of the model keeps the order x, y, z; any other has its longest axis first. Without a point, the box is
  // undefined, and the result is E_FAIL.
  HRESULT DefineElements(const ZEOMathPoint* points, int count);
  // Computes the box along the principal axes of the points. Repeated points weigh more.
  HRESULT DefineByInertia(const ZEOMathPoint* points, int count);
  void SetElements(const ZEOMathPoint& centre, const ZEOMathDirection axes[3], const double halfLengths[3]);
  // Computes the smallest box around the corners of both. An undefined box adds nothing. Returns E_FAIL if both are
  // undefined.
  HRESULT Add(const ZEOMathOBBBase& other);

  // Adds d to the half lengths, without a lower limit, so that -d undoes it, even for flat boxes.
  void Inflate(double d);
  // Returns a negative number if any half length is negative.
  double Volume() const;

  // The border belongs to the box.
  unsigned char IsContaining(const ZEOMathPoint& point, double tolerance) const;
  // Returns 0 only if there is a gap larger than the tolerance, or if a box is undefined.
  unsigned char IsIntersecting(const ZEOMathOBBBase& other, double tolerance) const;

 private:
  // Computes the box of the points along the axes of the frame.
  void DefineAlong(const std::array<ZEOMathDirection, 3>& frame, const ZEOMathPoint* points, int count);
  // Returns the length up to which differences are rounding errors for this box.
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

// A box of any kind. A caller that receives a new one by pointer has to delete it.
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
  // Creates an undefined box.
  ZEOMathOBB() = default;
  // Computes the smallest box around the points.
  ZEOMathOBB(const ZEOMathPoint* points, int count) { DefineElements(points, count); }
  // Creates the same box, with the axes of the model. Undefined for an empty box.
  explicit ZEOMathOBB(const ZEOMathBox& box);

  ZEOMathAdvancedBoxTypeEnum GetType() const override { return ZEOMathOBBType; }
  void Inflate(double d) override { ZEOMathOBBBase::Inflate(d); }
  ZEOMathOBB* Duplicate() const override { return new ZEOMathOBB(*this); }
};

// Several oriented boxes that enclose an object together.
class ZEO_KERNEL_API ZEOMathOBBCloud : public ZEOMathAdvancedBox {
 public:
  ZEOMathOBBCloud() = default;
  ZEOMathOBBCloud(const ZEOMathOBB* boxes, int count) { SetChildren(boxes, count); }

  void SetChildren(const ZEOMathOBB* boxes, int count) { _children.assign(boxes, boxes + count); }
  // Returns an array that exists as long as the cloud, or null and 0 for a cloud without children.
  HRESULT GetChildren(const ZEOMathOBB*& boxes, int& count) const;

  ZEOMathAdvancedBoxTypeEnum GetType() const override { return ZEOMathOBBCloudType; }
  void Inflate(double d) override;
  ZEOMathOBBCloud* Duplicate() const override { return new ZEOMathOBBCloud(*this); }

 private:
  std::vector<ZEOMathOBB> _children;
};
