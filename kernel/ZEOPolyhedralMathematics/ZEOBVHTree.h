#pragma once

#include <span>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyLazy.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOSysTS/ZEOExport.h"

// Names the cell that carries a measured or touched element. It says nothing by itself: trees of other bodies than
// polyhedral ones hand out their own kind, which callers find by dynamic_cast.
class ZEO_KERNEL_API ZEOCellId : public ZEOPolyRefCounted {
 public:
  ZEOCellId() = default;

 protected:
  ~ZEOCellId() override;
};

// Points, bars and triangles of one body under a tree of boxes, for distances, rays and clash.
//
// Elements stand in the order of the leaves, so a place handed out by a descent of GetBoxes() is an element:
//   tree.GetBoxes().ForEach(enter, [&](int place) { const ZEOBVHTree::Element& element = tree.GetElement(place); … });
class ZEO_KERNEL_API ZEOBVHTree : public ZEOPolyRefCounted {
 public:
  enum Kind { Point, Bar, Triangle };
  struct Element {
    Kind kind;
    int index;                   // triangle number in the mesh, or rank of the bar in the curve; 0 for a point
    void* cell;                  // the ZEOPolyCell or ZEOCell that carries the element
    ZEOPolyRefCounted* support;  // its mesh or curve, null for a free point
    ZEOMathPoint p[3];           // a kind with fewer repeats the last one, so that all are triangles

    ZEOMathBox GetBox() const {
      ZEOMathBox box(p[0], p[1]);
      box.Add(p[2]);
      return box;
    }
  };

  using Elements = ZEOPolyRawVector<Element>;

  // `kept` holds what must live as long as the tree: the body, its meshes and curves.
  ZEOBVHTree(Elements elements, std::vector<ZEORef<const ZEOPolyRefCounted>> kept);

  int GetNbElements() const { return static_cast<int>(_elements.size()); }
  // Places count from 0.
  const Element& GetElement(int place) const { return _elements[place]; }
  std::span<const Element> GetElements() const { return _elements; }
  // Place of the element, from 0, among those given to the constructor: lowest cells first, for ties.
  int GetRank(int place) const { return _ranks[place]; }
  const ZEOBoxTree& GetBoxes() const { return _boxes; }

  // What stands below a node of the boxes: a box that is much smaller where surfaces lie aslant, and its lowest rank.
  struct Bundle {
    ZEOSlantBox box;
    int lowestRank = 0;
  };
  // By the number of the node. Made when first asked for.
  std::span<const Bundle> GetBundles() const;

  // The cell that carries an element, with a reference for the caller; never null.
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
