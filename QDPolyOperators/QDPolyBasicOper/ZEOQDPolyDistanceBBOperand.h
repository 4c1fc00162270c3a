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

// One operand of a distance: a body, or some cells, with the bounding volume hierarchy on which distances are measured.
// The tree is reused until the body or the cells change.
class ZEO_OPERATORS_API ZEOQDPolyDistanceBBOperand {
 public:
  ZEOQDPolyDistanceBBOperand(ZEOGeoFactory& factory, ZEOSoftwareConfiguration& configuration);
  ZEOQDPolyDistanceBBOperand(const ZEOQDPolyDistanceBBOperand&) = delete;
  ZEOQDPolyDistanceBBOperand& operator=(const ZEOQDPolyDistanceBBOperand&) = delete;
  ~ZEOQDPolyDistanceBBOperand();

  // Also clears the list of cells.
  void SetOperandBody(ZEOBody* body);
  ZEOBody* GetOperandBody() const { return _Body; }
  // Duplicates and null entries are ignored. Without cells, the body is measured.
  void SetListOfOperandCells(const ZEOListPtrZEOCell& cells);
  const ZEOListPtrZEOCell& GetTargetCells() const { return _TargetCells; }

  // Has to be called before each run. If `place` isn't empty, cells that don't reach into it may be left out.
  HRESULT PrepareOperand(const ZEOMathBox& place = {});
  // Prepares the tree for the smallest distance from `other`: if it isn't built yet, elements that are too far away are
  // left out. Both operands have to be prepared. If the operand is prepared again, more runs are likely, and the tree
  // is built with all elements.
  void KeepNearestTo(const ZEOQDPolyDistanceBBOperand& other);

  // Returns the box of what is measured; it is empty if that is infinite.
  const ZEOMathBox& GetBox();
  // Sets `box` to that of `GetBox`, or to an empty one until the operand is prepared.
  void GetBoundingBox(ZEOMathBox& box) { box = _WorkingBody ? GetBox() : ZEOMathBox(); }
  // Returns a distance from `point` within which at least one point of the operand lies.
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
  std::unique_ptr<ZEOQDPolyBodyPart> _Faces;  // with their boxes; only kept until the operand is prepared

  ZEOBody* _WorkingBody = nullptr;  // what is measured; null until prepared
  ZEOBVHElements _Elements;         // only used until the tree is built, at its first use
  ZEORef<ZEOBVHTree> _Tree;
  bool _IsWhole = true;  // whether nothing was left out
  ZEOMathBox _Box;       // like the image below, computed at its first use
  ZEORef<ZEOPolyBody> _PolyBody;
};
