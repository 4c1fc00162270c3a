/*
 * Prepares one side of a distance measurement: it tessellates a body, or selected cells, and
 * supplies the elements, the search tree over them and a polyhedral form of the body. Setting new
 * input discards what was prepared. GetReach comes before PrepareOperand, since it loads the face
 * boxes by which preparation limits itself to the cells near a place. KeepNearestTo then thins the
 * elements, until GetBVHTree fixes them. Preparing a reduced operand once more restores it to the
 * whole.
 */
#include "QDPolyBasicOper/ZEOQDPolyDistanceBBOperand.h"

#include <algorithm>
#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyUtilities/ZEOTessBodyBVHTreeBuilder.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOConverterToPolyhedralBody.h"

ZEOQDPolyDistanceBBOperand::ZEOQDPolyDistanceBBOperand(ZEOGeoFactory& factory, ZEOSoftwareConfiguration& configuration)
    : _Factory(factory), _Configuration(configuration) {}

ZEOQDPolyDistanceBBOperand::~ZEOQDPolyDistanceBBOperand() = default;

void ZEOQDPolyDistanceBBOperand::SetOperandBody(ZEOBody* body) {
  Unprepare();
  _TargetCells.RemoveAll();
  _Body = body;
}

void ZEOQDPolyDistanceBBOperand::SetListOfOperandCells(const ZEOListPtrZEOCell& cells) {
  Unprepare();
  _TargetCells = cells;
  _TargetCells.RemoveNulls();
  _TargetCells.RemoveDuplicates();
}

void ZEOQDPolyDistanceBBOperand::Unprepare() {
  // Null marks the operand as unprepared. GetBVHTree then returns null, so the old tree and
  // elements can stay until PrepareOperand replaces them.
  _WorkingBody = nullptr;
  _Faces.reset();
  _TargetCellsBody.reset();
  _Box = ZEOMathBox();
  _PolyBody.Reset();
}

ZEOBody* ZEOQDPolyDistanceBBOperand::GetMeasured() {
  if (_TargetCells.Size() == 0) return _Body;
  if (!_TargetCellsBody) {
    _TargetCellsBody = std::make_unique<ZEOQDPolyTemporaryBody>(_TargetCells, nullptr, &_Configuration);
  }
  return _TargetCellsBody->Get();
}

HRESULT ZEOQDPolyDistanceBBOperand::PrepareOperand(const ZEOMathBox& place) {
  // On a further call, a whole operand is left alone and a reduced one is rebuilt whole, with
  // `place` ignored.
  const bool servesAgain = _WorkingBody != nullptr;
  if (servesAgain && _IsWhole) return S_OK;
  _WorkingBody = nullptr;
  _Tree.Reset();
  _Elements = ZEOBVHElements();
  ZEOBody* measured = GetMeasured();
  if (!measured) return E_FAIL;

  const ZEOKVXTessellateParam parameters(_Factory.GetTolerance().LargeResolutionForLengthTest());
  const ZEORef<ZEOKVXTessBody> tessellation(ZEOKVXCreateTessBody(measured, &_Configuration, parameters, 1, 1));
  // FindCellsIn reads the face boxes, so it must run before they are released. An empty list
  // stands for the whole body.
  const ZEOListPtrZEOCell near = servesAgain ? ZEOListPtrZEOCell() : FindCellsIn(place);
  _Faces.reset();
  _IsWhole = near.Size() == 0;
  if (!tessellation || ZEOTessBodyBVHTreeBuilder::AddElements(*tessellation, _IsWhole ? nullptr : &near, _Elements) < 0)
    return E_FAIL;
  _WorkingBody = measured;
  // Building the tree now stops KeepNearestTo from reducing the elements a second time.
  if (servesAgain) GetBVHTree();
  return S_OK;
}

namespace {

// Calls `visit(face, box)` for the faces whose boxes intersect `place`.
template <class Visit>
void ForEachFaceIn(const ZEOMathBox& place, const ZEOQDPolyBodyPart& faces, Visit visit) {
  for (const ZEOQDPolyBodyPart::Shell& shell : faces.GetShells()) {
    // Boxes are numbered from 1 through all shells: if the first shell has 6 faces, the second
    // begins at 7.
    int number = shell.nbFacesBefore;
    for (const ZEOCell* face : shell.shell->GetOrientedCells()) {
      const ZEOMathBox& box = faces.GetBoxAt(++number);
      if (box.IsIntersecting(place)) visit(*face, box);
    }
  }
}

}  // namespace

double ZEOQDPolyDistanceBBOperand::GetReach(const ZEOMathPoint& point) {
  const auto getReach = [&point](const ZEOMathBox& box) {
    // Distance to the centre plus half the diagonal: no point of the box is farther away. From
    // (5,0,0), a box from (0,0,0) to (2,0,0) gives 4 + 1 = 5. The smallest value over the faces is
    // enough, because one face within reach already bounds the distance to the body.
    return point.DistanceTo(0.5 * (box.GetLow() + box.GetHigh())) + 0.5 * (box.GetHigh() - box.GetLow()).Norm();
  };
  double reach = getReach(GetBox());
  if (!_WorkingBody && !_Faces && GetMeasured()) _Faces = ZEOQDPolyBodyPart::NewToRead(*GetMeasured());
  if (!_Faces) return reach;
  ForEachFaceIn(_Faces->GetBox(), *_Faces,
                [&](const ZEOCell&, const ZEOMathBox& box) { reach = std::min(reach, getReach(box)); });
  return reach;
}

// Returns the cells in the order of the whole body. Returns none if there are too many, or if the faces aren't known.
ZEOListPtrZEOCell ZEOQDPolyDistanceBBOperand::FindCellsIn(const ZEOMathBox& place) {
  if (place.IsEmpty() || !_Faces) return {};
  // Includes all faces beside these: otherwise edges and vertices wouldn't be in the order of the body.
  ZEOMathBox around;
  ForEachFaceIn(place, *_Faces, [&](const ZEOCell&, const ZEOMathBox& box) { around.Add(box); });
  int nbFaces = 0;
  ForEachFaceIn(around, *_Faces, [&](const ZEOCell&, const ZEOMathBox&) { ++nbFaces; });
  if (2 * nbFaces > _Faces->GetNbFaces()) return {};
  ZEOListPtrZEOCell cells;
  ZEOSetOfPtr known;
  for (const int dimension : {0, 1, 2}) {
    ForEachFaceIn(around, *_Faces, [&](const ZEOCell& face, const ZEOMathBox&) {
      for (ZEOCell* cell : face.GetCells(dimension)) {
        if (known.Insert(cell) == S_OK) cells.Append(cell);
      }
    });
  }
  return cells;
}

void ZEOQDPolyDistanceBBOperand::KeepNearestTo(const ZEOQDPolyDistanceBBOperand& other) {
  if (_Tree) return;
  // Cells at the same position as the nearest one, and other positions at the same distance, lie within the resolution.
  const std::size_t count = _Elements.Get().size();
  _Elements.KeepNearestTo(other.GetElements(), 2 * _Factory.GetTolerance().GetResolution());
  // Once elements are removed the operand isn't whole, which lets the next PrepareOperand rebuild
  // it.
  _IsWhole = _IsWhole && _Elements.Get().size() == count;
}

ZEOBVHTree* ZEOQDPolyDistanceBBOperand::GetBVHTree() {
  if (!_WorkingBody) return nullptr;
  if (!_Tree) _Tree.Reset(_Elements.MakeTree<ZEOTessBVHTree>());
  return _Tree.Get();
}

const ZEOMathBox& ZEOQDPolyDistanceBBOperand::GetBox() {
  if (!_Box.IsEmpty()) return _Box;
  ZEOListPtrZEOTopology measured(_TargetCells);
  if (measured.Size() == 0 && _Body) measured.Append(_Body);
  for (const ZEOTopology* part : measured) {
    ZEOMathBox box;
    // One part without a box empties the result, since a partial box would be too small. An empty
    // box doesn't count as known, so the next call computes it again.
    if (part->GetBoundingBox(box) < 0) return _Box = {};
    _Box.Add(box);
  }
  return _Box;
}

ZEOPolyBody* ZEOQDPolyDistanceBBOperand::GetPolyBody() {
  if (_WorkingBody && !_PolyBody) {
    ZEOQDPolySubOperator tessellation(ZEOTopData(&_Configuration), [&](ZEOTopData* topData) {
      const bool isPolyhedral = ZEOTopTools::IsAKVXPolyhedralTopology(_WorkingBody);
      return isPolyhedral ? nullptr : ZEOCreateConverterToPolyhedralBody(&_Factory, topData, _WorkingBody);
    });
    // A body that is already polyhedral, or whose conversion fails, goes to the adapter as it is.
    ZEOBody* polyhedral = tessellation && tessellation.Run() == S_OK ? tessellation.GetResult() : _WorkingBody;
    const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(polyhedral, &_Configuration));
    if (!adapter || adapter->Run(_PolyBody.Out(), 0) < 0) _PolyBody.Reset();
  }
  // The caller gets a reference of its own, or null if there is no polyhedral body, while
  // _PolyBody keeps its reference.
  return ZEORef(_PolyBody).Detach();
}
