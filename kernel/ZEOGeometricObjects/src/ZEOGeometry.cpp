/*
 * Keeps small values on a geometry, found by key in a list that is created with the first
 * attribute. SetAttribute looks for the key before adding one, so a key occurs once at most.
 */
#include "ZEOGeometricObjects/ZEOGeometry.h"

#include <algorithm>
#include <cstring>

ZEOGeometry::~ZEOGeometry() = default;

ZEOGeometry* ZEOGeometry::GetBaseGeometry() const { return IsRemoved() ? nullptr : const_cast<ZEOGeometry*>(this); }

HRESULT ZEOGeometry::SetAttribute(unsigned int key, const void* data, int size) {
  // Key 0 is refused, and values must have 4 or 8 bytes.
  if (key == 0 || !data || (size != 4 && size != 8) || IsRemoved()) return E_FAIL;
  Attribute* attribute = FindAttribute(key);
  if (!attribute) {
    if (!_attributes) _attributes = std::make_unique<ZEOSmallVector<Attribute, 2>>();
    _attributes->push_back({key, size, {}});
    attribute = &_attributes->back();
  }
  // A new value may change the size. After 8 bytes have been set, reading 4 fails.
  attribute->size = size;
  std::memcpy(attribute->data, data, size);
  return S_OK;
}

HRESULT ZEOGeometry::GetAttribute(unsigned int key, void* data, int size) const {
  const Attribute* attribute = FindAttribute(key);
  // An absent key gives S_FALSE, while a wrong size or a null buffer gives E_FAIL.
  if (!attribute) return S_FALSE;
  if (!data || size != attribute->size) return E_FAIL;
  std::memcpy(data, attribute->data, size);
  return S_OK;
}

HRESULT ZEOGeometry::RemoveAttribute(unsigned int key) {
  const auto hasKey = [key](const Attribute& attribute) { return attribute.key == key; };
  return _attributes && _attributes->RemoveIf(hasKey) ? S_OK : S_FALSE;
}

// The pointer leads into the list and must not be kept across adding or removing an attribute.
ZEOGeometry::Attribute* ZEOGeometry::FindAttribute(unsigned int key) const {
  if (!_attributes) return nullptr;
  const auto found = std::find_if(_attributes->begin(), _attributes->end(),
                                  [key](const Attribute& attribute) { return attribute.key == key; });
  return found == _attributes->end() ? nullptr : &*found;
}

void ZEOGeometry::Empty(std::vector<ZEOIKVXObject*>&) { _attributes.reset(); }
