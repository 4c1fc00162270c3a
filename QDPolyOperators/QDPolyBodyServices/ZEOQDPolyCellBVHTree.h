#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

class ZEOBody;
class ZEOCell;
class ZEOKVXTessBody;
class ZEOQDPolyTemporaryBody;
class ZEOSoftwareConfiguration;

// A bounding volume hierarchy over the tessellation of a single cell, for distances to that cell alone.
class ZEO_OPERATORS_API ZEOQDPolyCellBVHTree {
 public:
  // `monoCellBody` holds nothing but the cell. If it is null, such a body is created, and lives as long as the tree.
  // `useLargeResolution` makes the tessellation coarser. Returns null if the cell can't be tessellated. The caller
  // deletes the tree.
  static ZEOQDPolyCellBVHTree* New(ZEOSoftwareConfiguration* configuration, ZEOCell& cell,
                                   ZEOBody* monoCellBody = nullptr, unsigned char useLargeResolution = 0);
  ZEOQDPolyCellBVHTree(const ZEOQDPolyCellBVHTree&) = delete;
  ZEOQDPolyCellBVHTree& operator=(const ZEOQDPolyCellBVHTree&) = delete;
  virtual ~ZEOQDPolyCellBVHTree();

  ZEOBVHTree* GetBVHTree() const { return _Tree.Get(); }
  ZEOCell& GetCell() const { return _Cell; }
  ZEOBody* GetMonoCellBody() const { return _MonoCellBody; }

 protected:
  ZEOQDPolyCellBVHTree(ZEOCell& cell, ZEOBody* monoCellBody);
  HRESULT Initialize(ZEOSoftwareConfiguration* configuration, unsigned char useLargeResolution);

 private:
  ZEOCell& _Cell;
  ZEOBody* _MonoCellBody;
  std::unique_ptr<ZEOQDPolyTemporaryBody> _MadeHere;  // the body, unless the caller gave one
  ZEORef<ZEOKVXTessBody> _TessBody;
  ZEORef<ZEOBVHTree> _Tree;
};
