#pragma once

#include <array>
#include <deque>
#include <memory>

#include "ZEOGeometricObjects/ZEOIKVXObject.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// A number for each object of a factory, 0 at first. The numbers stand in pages by the objects' tags: objects that
// were made together are found together, while a table by address scatters those of a large body over the memory.
class ZEOObjectNumbers {
 public:
  int Get(const ZEOIKVXObject& object) const {
    if (object.GetContainer() != _factory) return _ofOtherFactories ? _ofOtherFactories->Get(object) : 0;
    const int page = _pageAt.Get(PlaceOfPage(object));
    return page == 0 ? 0 : _pages[page - 1][object.GetTag() % PageSize];
  }
  // The reference holds until the next call.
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

  const ZEOGeoFactory* _factory = nullptr;  // Of the first object: tags are unique in one factory only.
  std::unique_ptr<ZEOObjectNumbers> _ofOtherFactories;
  std::deque<std::array<int, PageSize>> _pages;  // They stay where they are while others are added.
  ZEOMapOfIntToInt _pageAt;                      // tag / PageSize → its page, from 1
};
