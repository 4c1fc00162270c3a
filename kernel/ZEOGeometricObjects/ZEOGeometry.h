#pragma once

#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOSmallVector.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOGeometricObjects/ZEOIKVXObject.h"

// Base of points, curves, surfaces and all topology.
class ZEO_KERNEL_API ZEOGeometry : public ZEOIKVXObject {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Geometry, ZEOKVXKind::Lump};

  // The geometry behind a wrapping one: the exact reference of polyhedral geometry (null when none), the basis of a
  // trimmed curve; else the object itself.
  virtual ZEOGeometry* GetBaseGeometry() const;

  // Small blocks of 4 or 8 bytes under a key of ZEOGiveUniqueAttributeKey; never recorded.
  // An absent attribute answers 1 and leaves the data untouched.
  HRESULT SetAttribute(unsigned int key, const void* data, int size);
  HRESULT GetAttribute(unsigned int key, void* data, int size) const;
  HRESULT RemoveAttribute(unsigned int key);

 protected:
  using ZEOIKVXObject::ZEOIKVXObject;
  ~ZEOGeometry() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

 private:
  struct Attribute {
    unsigned int key;
    int size;
    unsigned char data[8];
  };
  Attribute* FindAttribute(unsigned int key) const;

  std::unique_ptr<ZEOSmallVector<Attribute, 2>> _attributes;
};
