#pragma once

#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyLazy.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOSysTS/ZEOExport.h"

// Identifies the cell that contains a measured or touched element. This base class has no data. Trees of exact bodies
// return a derived class, which callers find by `dynamic_cast`.
class ZEO_KERNEL_API ZEOCellId : public ZEOPolyRefCounted {
 public:
  ZEOCellId() = default;

 protected:
  ~ZEOCellId() override;
};

// Points, bars and triangles of one body in a tree of boxes (a bounding volume hierarchy), for distances, rays and
// clash.
//
// Elements are sorted in the order of the leaves, so a place passed by a descent of `GetBoxes` is the position of an
// element:
//   tree.GetBoxes().ForEach(enter, [&](int place) { const ZEOBVHTree::Element& element = tree.GetElement(place); … });
class ZEO_KERNEL_API ZEOBVHTree : public ZEOPolyRefCounted {
 public:
  enum Kind { Point, Bar, Triangle };
  struct Element {
    Kind kind;
    int index;                   // triangle number in the mesh, or rank of the bar in the curve; 0 for a point
    void* cell;                  // the `ZEOPolyCell` or `ZEOCell` that contains the element
    ZEOPolyRefCounted* support;  // its mesh or curve; null for a free point
    ZEOMathPoint p[3];           // points and bars repeat the last corner, so that all are triangles

    ZEOMathBox GetBox() const {
      ZEOMathBox box(p[0], p[1]);
      box.Add(p[2]);
      return box;
    }
  };

  using Elements = ZEOPolyRawVector<Element>;

  // `kept` holds what has to exist as long as the tree: the body, its meshes and curves.
  ZEOBVHTree(Elements elements, std::vector<ZEORef<const ZEOPolyRefCounted>> kept);

  int GetNbElements() const { return static_cast<int>(_elements.size()); }
  // Places are counted from 0.
  const Element& GetElement(int place) const { return _elements[place]; }
  std::span<const Element> GetElements() const { return _elements; }
  // Returns the position of the element, from 0, in the list given to the constructor. It decides between equal
  // results: the lowest wins.
  int GetRank(int place) const { return _ranks[place]; }
  const ZEOBoxTree& GetBoxes() const { return _boxes; }

  // The content of a tree node: an oriented box, much smaller than `Node::box` for oblique surfaces, and the lowest
  // rank.
  struct Bundle {
    ZEOSlantBox box;
    int lowestRank = 0;
  };
  // By number of the node. Computed on first use.
  std::span<const Bundle> GetBundles() const;

  // Returns an object that identifies the cell of an element, with a reference for the caller; never null.
  virtual ZEOCellId* MakeCellId(int place) const;

 protected:
  ~ZEOBVHTree() override;

 private:
  Elements _elements;
  std::vector<int> _ranks;
  ZEOBoxTree _boxes;
  ZEOPolyLazy<ZEOPolyRawVector<Bundle>> _bundles;
  std::vector<ZEORef<const ZEOPolyRefCounted>> _kept;
};
