#pragma once

#include <memory>
#include <span>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOBVHTree.h"
#include "ZEOPolyhedralObjects/ZEOBVHElements.h"

class ZEOGeoFactory;
class ZEOPolyBody;
class ZEOQDPolyBodyPart;
class ZEOQDPolyTemporaryBody;
class ZEOSoftwareConfiguration;

// One side of a distance: a body, or some cells, under the tree that distances are measured on. The tree serves until
// body or cells change.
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

  // Before each run. Cells that don't come into the place may be left out, if there is one.
  HRESULT PrepareOperand(const ZEOMathBox& place = {});
  // Before the least distance from the other operand, when both are prepared: a tree that isn't made yet leaves out
  // what is too far away. When it is to serve again, many runs may follow, and it becomes whole.
  void KeepNearestTo(const ZEOQDPolyDistanceBBOperand& other);

  // Of what is measured; empty when that is infinite.
  const ZEOMathBox& GetBox();
  // Writes this box, and an empty one until the operand is prepared.
  void GetBoundingBox(ZEOMathBox& box) { box = _WorkingBody ? GetBox() : ZEOMathBox(); }
  // Some of it is no farther from the point than this.
  double GetReach(const ZEOMathPoint& point);
  // Returns null until the operand is prepared.
  ZEOBVHTree* GetBVHTree();
  // Returns null until the operand is prepared, then a reference for the caller. Exact bodies are tessellated.
  ZEOPolyBody* GetPolyBody();

 private:
  void Unprepare();
  ZEOBody* GetMeasured();
  ZEOListPtrZEOCell FindCellsIn(const ZEOMathBox& place);
  std::span<const ZEOBVHTree::Element> GetElements() const { return _Tree ? _Tree->GetElements() : _Elements.Get(); }

  ZEOGeoFactory& _Factory;
  ZEOSoftwareConfiguration& _Configuration;
  ZEOBody* _Body = nullptr;
  ZEOListPtrZEOCell _TargetCells;
  std::unique_ptr<ZEOQDPolyTemporaryBody> _TargetCellsBody;
  std::unique_ptr<ZEOQDPolyBodyPart> _Faces;  // with their boxes, while these are asked for

  ZEOBody* _WorkingBody = nullptr;  // The one that is measured; null until prepared.
  ZEOBVHElements _Elements;         // Until they are in the tree, which is made when first asked for.
  ZEORef<ZEOBVHTree> _Tree;
  bool _IsWhole = true;  // Nothing was left out.
  ZEOMathBox _Box;       // This and the image are made when first asked for.
  ZEORef<ZEOPolyBody> _PolyBody;
};
