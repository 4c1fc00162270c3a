#pragma once

#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOSmallVector.h"
#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOGeometricObjects/ZEOIKVXObject.h"

// Base class of points, curves, surfaces and all topology.
class ZEO_KERNEL_API ZEOGeometry : public ZEOIKVXObject {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Geometry, ZEOKVXKind::Lump};

  // Returns the geometry behind a wrapper: the exact reference of polyhedral geometry (null if there is none) or the
  // basis of a trimmed curve. Otherwise returns the object itself.
  virtual ZEOGeometry* GetBaseGeometry() const;

  // Attributes are blocks of 4 or 8 bytes under a key from `ZEOGiveUniqueAttributeKey`; they are never recorded. If an
  // attribute is missing, 1 is returned and the data isn't changed.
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
