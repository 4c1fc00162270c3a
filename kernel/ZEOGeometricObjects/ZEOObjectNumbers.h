#pragma once

#include <array>
#include <deque>
#include <memory>

#include "ZEOGeometricObjects/ZEOIKVXObject.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// A number for each object of a factory, initially 0. The numbers are stored in pages by the objects' tags, so those of
// objects that were created together are close in memory. A table by address would scatter them.
class ZEOObjectNumbers {
 public:
  int Get(const ZEOIKVXObject& object) const {
    if (object.GetContainer() != _factory) return _ofOtherFactories ? _ofOtherFactories->Get(object) : 0;
    const int page = _pageAt.Get(PlaceOfPage(object));
    return page == 0 ? 0 : _pages[page - 1][object.GetTag() % PageSize];
  }
  // The reference is valid until the next call.
  int& operator[](const ZEOIKVXObject& object) {
    if (!_factory) _factory = object.GetContainer();
    if (object.GetContainer() != _factory) {
      if (!_ofOtherFactories) _ofOtherFactories = std::make_unique<ZEOObjectNumbers>();
      return (*_ofOtherFactories)[object];
    }
    int page = _pageAt.Get(PlaceOfPage(object));
    if (page == 0) {
      _pages.emplace_back();
      page = static_cast<int>(_pages.size());
      _pageAt.Insert(PlaceOfPage(object), page);
    }
    return _pages[page - 1][object.GetTag() % PageSize];
  }

 private:
  static constexpr unsigned int PageSize = 64;
  static int PlaceOfPage(const ZEOIKVXObject& object) { return static_cast<int>(object.GetTag() / PageSize); }

  const ZEOGeoFactory* _factory = nullptr;  // of the first object; tags are only unique within a factory
  std::unique_ptr<ZEOObjectNumbers> _ofOtherFactories;
  std::deque<std::array<int, PageSize>> _pages;  // a deque, so that references stay valid when pages are added
  ZEOMapOfIntToInt _pageAt;                      // from tag / PageSize to its page, counted from 1
};
