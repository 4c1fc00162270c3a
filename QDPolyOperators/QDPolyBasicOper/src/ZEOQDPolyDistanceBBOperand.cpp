#include "QDPolyBasicOper/ZEOQDPolyDistanceBBOperand.h"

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

HRESULT ZEOQDPolyDistanceBBOperand::PrepareOperand() {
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
  if (!tessellation || ZEOTessBodyBVHTreeBuilder::AddElements(*tessellation, nullptr, _Elements) < 0) return E_FAIL;
  _WorkingBody = measured;
  _IsWhole = true;
  if (servesAgain) GetBVHTree();
  return S_OK;
}

void ZEOQDPolyDistanceBBOperand::KeepNearestTo(const ZEOQDPolyDistanceBBOperand& other) {
  if (_Tree) return;
  // Cells at the same place as the nearest one, and places that are as near as it, lie within the resolution.
  const std::size_t count = _Elements.Get().size();
  _Elements.KeepNearestTo(other.GetElements(), 2 * _Factory.GetTolerance().GetResolution());
  _IsWhole = _Elements.Get().size() == count;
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

void ZEOQDPolyDistanceBBOperand::GetBoundingBox(ZEOMathBox& box) {
  if (_WorkingBody && _Box.IsEmpty()) _WorkingBody->GetBoundingBox(_Box);
  box = _Box;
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
