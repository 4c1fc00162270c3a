#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"
#include "ZEOSysTS/ZEOExport.h"

// Trees, identified by numbers that the caller chooses. Users of a set read it again each time, so trees may be added
// and removed in between.
class ZEO_KERNEL_API ZEOBVHTreeSet {
 public:
  // The arguments select kinds of trees, of which there is only one.
  ZEOBVHTreeSet(int spatialOptimisation, int volumeType, int setType = 0);

  // Takes a reference to the tree. Returns E_FAIL for a null tree or a number in use.
  HRESULT AddTree(int id, ZEOBVHTree* tree, const ZEOMathTransformation* transformation = nullptr);
  // Returns 1 if there is no such tree.
  HRESULT RemoveTree(int id);

  int GetNbTrees() const { return static_cast<int>(_entries.size()); }
  // Counted from 1, in the order in which the trees were added; 0 if out of range.
  int GetTreeId(int i) const;
  // Returns null for an unknown number.
  ZEOBVHTree* GetTree(int id) const;
  // Returns the transformation from the tree into the model, or null if there is none.
  const ZEOMathTransformation* GetTransformation(int id) const;

 private:
  struct Entry {
    int id;
    ZEORef<ZEOBVHTree> tree;
    bool isMoved;
    ZEOMathTransformation transformation;
  };
  const Entry* Find(int id) const;

  std::vector<Entry> _entries;
};
