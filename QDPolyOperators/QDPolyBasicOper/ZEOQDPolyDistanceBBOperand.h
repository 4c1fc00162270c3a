#pragma once

#include <memory>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"

class ZEOGeoFactory;
class ZEOPolyBody;
class ZEOQDPolyTemporaryBody;
class ZEOSoftwareConfiguration;

// One side of a distance: a body, or some cells, under the tree that distances are measured on. The tree is made once
// and serves until body or cells change.
class ZEO_OPERATORS_API ZEOQDPolyDistanceBBOperand {
 public:
  ZEOQDPolyDistanceBBOperand(ZEOGeoFactory& factory, ZEOSoftwareConfiguration& configuration);
  ZEOQDPolyDistanceBBOperand(const ZEOQDPolyDistanceBBOperand&) = delete;
  ZEOQDPolyDistanceBBOperand& operator=(const ZEOQDPolyDistanceBBOperand&) = delete;
  ~ZEOQDPolyDistanceBBOperand();

  // Forgets the cells.
  void SetOperandBody(ZEOBody* body);
  ZEOBody* GetOperandBody() const { return _Body; }
  // Each counts once, and null entries don't. Without cells the body is measured.
  void SetListOfOperandCells(const ZEOListPtrZEOCell& cells);
  const ZEOListPtrZEOCell& GetTargetCells() const { return _TargetCells; }

  HRESULT PrepareOperand();

  // Of what is measured. All are empty or null until the operand is prepared.
  ZEOBVHTree* GetBVHTree() const { return _WorkingBody ? _Tree.Get() : nullptr; }
  void GetBoundingBox(ZEOMathBox& box);
  // With a reference for the caller. Exact bodies are tessellated.
  ZEOPolyBody* GetPolyBody();

 private:
  void Unprepare();
  void UpdateTargetCellsBody();

  ZEOGeoFactory& _Factory;
  ZEOSoftwareConfiguration& _Configuration;
  ZEOBody* _Body = nullptr;
  ZEOListPtrZEOCell _TargetCells;
  std::unique_ptr<ZEOQDPolyTemporaryBody> _TargetCellsBody;

  ZEOBody* _WorkingBody = nullptr;  // The one that is measured; null until prepared.
  ZEORef<ZEOBVHTree> _Tree;
  ZEOMathBox _Box;  // This and the image are made when first asked for.
  ZEORef<ZEOPolyBody> _PolyBody;
};
