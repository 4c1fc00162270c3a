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
  _WorkingBody = nullptr;
  _Box = ZEOMathBox();
  _PolyBody.Reset();
}

HRESULT ZEOQDPolyDistanceBBOperand::PrepareOperand(const ZEOMathBox& other) {
  const bool servesAgain = _WorkingBody != nullptr;
  if (servesAgain && _IsWhole) return S_OK;
  _WorkingBody = nullptr;
  _Tree.Reset();
  _Elements = ZEOBVHElements();
  UpdateTargetCellsBody();
  ZEOBody* measured = _TargetCellsBody ? _TargetCellsBody->Get() : _Body;
  if (!measured) return E_FAIL;

  const ZEOKVXTessellateParam parameters(_Factory.GetTolerance().LargeResolutionForLengthTest());
  const ZEORef<ZEOKVXTessBody> tessellation(ZEOKVXCreateTessBody(measured, &_Configuration, parameters, 1, 1));
  const ZEOListPtrZEOCell near = servesAgain ? ZEOListPtrZEOCell() : FindCellsNear(other, *measured);
  _IsWhole = near.Size() == 0;
  if (!tessellation || ZEOTessBodyBVHTreeBuilder::AddElements(*tessellation, _IsWhole ? nullptr : &near, _Elements) < 0)
    return E_FAIL;
  _WorkingBody = measured;
  if (servesAgain) GetBVHTree();
  return S_OK;
}

// Those that may be nearest to a much smaller body, in the order of their own. None where that isn't known.
ZEOListPtrZEOCell ZEOQDPolyDistanceBBOperand::FindCellsNear(const ZEOMathBox& other, ZEOBody& measured) {
  constexpr double MuchSmaller = 0.25;
  const auto getDiagonal = [](const ZEOMathBox& box) { return (box.GetHigh() - box.GetLow()).Norm(); };
  if (other.IsEmpty() || GetBox().IsEmpty() || getDiagonal(other) > MuchSmaller * getDiagonal(GetBox())) return {};
  const std::unique_ptr<ZEOQDPolyBodyPart> part = ZEOQDPolyBodyPart::NewToRead(measured);
  if (!part) return {};

  const auto forEachFaceIn = [&part](const ZEOMathBox& place, auto visit) {
    for (const ZEOQDPolyBodyPart::Shell& shell : part->GetShells()) {
      int number = shell.nbFacesBefore;
      for (const ZEOCell* face : shell.shell->GetOrientedCells()) {
        const ZEOMathBox& box = part->GetBoxAt(++number);
        if (box.IsIntersecting(place)) visit(*face, box);
      }
    }
  };
  // All of the nearest face lies within that of the middle.
  const ZEOMathPoint middle = 0.5 * (other.GetLow() + other.GetHigh());
  double reach = HUGE_VAL;
  forEachFaceIn(part->GetBox(), [&](const ZEOCell&, const ZEOMathBox& box) {
    reach = std::min(reach, middle.DistanceTo(0.5 * (box.GetLow() + box.GetHigh())) + 0.5 * getDiagonal(box));
  });
  ZEOMathBox place(middle, middle), around;
  place.Inflate(reach + getDiagonal(other) + 2 * _Factory.GetTolerance().GetResolution());
  // With all faces beside these, their edges and vertices come in the order in which the whole body has them.
  forEachFaceIn(place, [&](const ZEOCell&, const ZEOMathBox& box) { around.Add(box); });
  ZEOListPtrZEOCell cells;
  ZEOSetOfPtr known;
  for (const int dimension : {0, 1, 2}) {
    forEachFaceIn(around, [&](const ZEOCell& face, const ZEOMathBox&) {
      for (ZEOCell* cell : face.GetCells(dimension)) {
        if (known.Insert(cell) == S_OK) cells.Append(cell);
      }
    });
  }
  return cells;
}

void ZEOQDPolyDistanceBBOperand::KeepNearestTo(const ZEOQDPolyDistanceBBOperand& other) {
  if (_Tree) return;
  // Cells at the same place as the nearest one, and places that are as near as it, lie within the resolution.
  const std::size_t count = _Elements.Get().size();
  _Elements.KeepNearestTo(other.GetElements(), 2 * _Factory.GetTolerance().GetResolution());
  _IsWhole = _IsWhole && _Elements.Get().size() == count;
}

ZEOBVHTree* ZEOQDPolyDistanceBBOperand::GetBVHTree() {
  if (!_WorkingBody) return nullptr;
  if (!_Tree) _Tree.Reset(_Elements.MakeTree<ZEOTessBVHTree>());
  return _Tree.Get();
}

void ZEOQDPolyDistanceBBOperand::UpdateTargetCellsBody() {
  _TargetCellsBody.reset();
  if (_TargetCells.Size() == 0) return;
  _TargetCellsBody = std::make_unique<ZEOQDPolyTemporaryBody>(_TargetCells, nullptr, &_Configuration);
}

const ZEOMathBox& ZEOQDPolyDistanceBBOperand::GetBox() {
  if (!_Box.IsEmpty()) return _Box;
  ZEOListPtrZEOTopology measured(_TargetCells);
  if (measured.Size() == 0 && _Body) measured.Append(_Body);
  for (const ZEOTopology* part : measured) {
    ZEOMathBox box;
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
    ZEOBody* polyhedral = tessellation && tessellation.Run() == S_OK ? tessellation.GetResult() : _WorkingBody;
    const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(polyhedral, &_Configuration));
    if (!adapter || adapter->Run(_PolyBody.Out(), 0) < 0) _PolyBody.Reset();
  }
  return ZEORef(_PolyBody).Detach();
}
