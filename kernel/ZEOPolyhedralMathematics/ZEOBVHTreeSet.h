#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"
#include "ZEOSysTS/ZEOExport.h"

// Trees under numbers of the caller's. Who reads a set reads it anew each time, so trees may come and go meanwhile.
class ZEO_KERNEL_API ZEOBVHTreeSet {
 public:
  // The arguments choose between kinds of trees; there is one kind.
  ZEOBVHTreeSet(int spatialOptimisation, int volumeType, int setType = 0);

  // Takes a reference on the tree. E_FAIL for a null tree or a number in use.
  HRESULT AddTree(int id, ZEOBVHTree* tree, const ZEOMathTransformation* transformation = nullptr);
  // 1 when there is no such tree.
  HRESULT RemoveTree(int id);

  int GetNbTrees() const { return static_cast<int>(_entries.size()); }
  // Counted from 1, in the order in which the trees were added; 0 outside.
  int GetTreeId(int i) const;
  // Null for an unknown number.
  ZEOBVHTree* GetTree(int id) const;
  // Moves the tree into the model; null where there is nothing to move.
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
