#include "QDPolyBasicOper/ZEOQDPoly3DPartitionTopExt.h"

#include <vector>

#include "QDPolyBasicOper/ZEOQDPoly3DPartitionEngine.h"
#include "QDPolyBodyServices/ZEOQDPolyBodyCellNeighborhood.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"

namespace {

constexpr int Alternating = 1;  // Volume filter mode.
constexpr int InBody = 3;

}  // namespace

int ZEOQDPoly3DPartitionTopExt::RunOperator() {
  Clear();
  Skins skins;
  if (ClassifyDomains(skins) < 0) return E_FAIL;

  const bool areShellsAlone =
      skins.closedShells.Size() == _Body.GetNbDomains() && _FullDomains.Size() == 0 && _SmartVolumeBodies.Size() == 0;
  ZEOBody* result = nullptr;
  if (areShellsAlone && _VolumeFilterMode == Alternating &&
      ZEOQDPolyVariables::ZEOQDPoly3DPartition_ForceDisconnectEngine == 0) {
    result = ComputeNestedShellVolumes(skins.closedShells);
  }
  if (!result) result = RunPartitionEngine(skins);
  SetResult(result);
  return result ? S_OK : E_FAIL;
}

HRESULT ZEOQDPoly3DPartitionTopExt::ClassifyDomains(Skins& skins) const {
  for (int k = 1; k <= _Body.GetNbDomains(); ++k) {
    ZEODomain* domain = _Body.GetDomain(k);
    if (const auto* shell = ZEOKVXCast<ZEOShell>(domain)) {
      (shell->IsClosed() ? skins.closedShells : skins.openShells).Append(domain);
    } else if (ZEOKVXCast<ZEOWire>(domain)) {
      skins.wires.Append(domain);
    } else if (domain->GetDimension() == 0) {
      skins.points.Append(domain);
    } else {
      return E_FAIL;
    }
  }
  return S_OK;
}

ZEOBody* ZEOQDPoly3DPartitionTopExt::ComputeNestedShellVolumes(const ZEOListPtrZEODomain& shells) const {
  ZEOPolySkinNesting nesting(_Tolerance.GetResolution());
  for (const ZEODomain* shell : shells) ZEOQDPoly3DPartitionEngine::AddToNesting(*shell, nesting);
  const int count = shells.Size();
  std::vector<std::vector<int>> around(count);
  for (int shell = 0; shell < count; ++shell) {
    for (const int other : nesting.GetSkinsAround(shell)) {
      const HRESULT code = other == shell ? S_FALSE : nesting.IsEnclosing({{other, 1}}, shell);
      if (code < 0) return nullptr;
      if (code == S_OK) around[shell].push_back(other);
    }
  }

  // A shell within an odd number of others is a void of the innermost one.
  const auto isVoid = [&](int shell) { return around[shell].size() % 2 == 1; };
  std::vector<ZEOVolume*> volumes(count);
  // Oriented normals point into the matter.
  const auto addTo = [&](ZEOVolume& volume, int shell, short location) {
    auto& added = *ZEOKVXCast<ZEOShell>(shells[shell + 1]);
    const bool facesInside = nesting.GetVolume({{shell, 1}}) > 0;
    volume.AddDomain(facesInside == (location == 1) ? added : *_ToolKit.CreateShellWithReverseOrientation(added),
                     location);
  };
  ZEOBody* body = _PolyFactory.CreateBody();
  for (int shell = 0; shell < count; ++shell) {
    if (isVoid(shell)) continue;
    volumes[shell] = _PolyFactory.CreateVolume();
    addTo(*volumes[shell], shell, 1);
    ZEOLump* lump = _PolyFactory.CreateLump();
    lump->AddCell(*volumes[shell], 1);
    body->AddDomain(*lump, InBody);
  }
  for (int shell = 0; shell < count; ++shell) {
    if (!isVoid(shell)) continue;
    int innermost = around[shell].front();
    for (const int other : around[shell]) {
      if (around[other].size() > around[innermost].size()) innermost = other;
    }
    addTo(*volumes[innermost], shell, -1);
  }
  return body;
}

ZEOBody* ZEOQDPoly3DPartitionTopExt::RunPartitionEngine(const Skins& skins) const {
  ZEOQDPoly3DPartitionEngine engine(_PolyFactory, GetSoftwareConfiguration());
  engine.SetVolumeFilterMode(_VolumeFilterMode);
  engine.SetSmartVolumeBodies(_SmartVolumeBodies);
  engine.SetListOfFullDomains(_FullDomains);
  engine.AddDomains(skins.closedShells);
  engine.AddDomains(skins.openShells);
  if (skins.openShells.Size() > 0) AddEdgeConnections(engine);
  engine.AddDomains(skins.wires);
  engine.AddDomains(skins.points);
  return engine.Run();
}

void ZEOQDPoly3DPartitionTopExt::AddEdgeConnections(ZEOQDPoly3DPartitionEngine& engine) const {
  ZEOListPtrZEOCell cells;
  ZEORawCollPV vertices, edges;
  ZEOQDPolyBodyCellNeighborhood::BuildBodyCellNeighborhoods(_Body, cells, vertices, edges);
  for (void* edge : edges) engine.AddEdgeConnection(*static_cast<ZEOQDPolyBodyEdgeNeighborhood*>(edge));
  ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(vertices);
  ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(edges);
}

void ZEOQDPoly3DPartitionTopExt::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(&_Body, 33);
  AddInputObjects(ZEOListPtrZEOIKVXObject(_FullDomains), 32);
  AddInputObjects(ZEOListPtrZEOIKVXObject(_SmartVolumeBodies), 34);
}

void ZEOQDPoly3DPartitionTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 35, "#     ZEOQDPoly3DPartitionTopExt     ", GetSoftwareConfiguration());
  const char* const modes[] = {
      "  * No filter -> Keep All ",
      "  * alternative selection from the outside = outer volumes, holes, inner volumes, holes, inner volumes ",
      "  * Use input shell orientation as matter side to select parts to fill "};
  const bool isKnown = _VolumeFilterMode >= 0 && _VolumeFilterMode <= 2;
  out << "  * Input surfacic body = " << ZEOQDPolyNameAndTag{&_Body} << "\n\n";
  out << "  _VolumeFilterMode = " << _VolumeFilterMode << (isKnown ? modes[_VolumeFilterMode] : "  * Unexpected value ")
      << "\n\n";
  for (int k = 1; k <= _FullDomains.Size(); ++k) {
    out << "  * Spec Full Domain [" << kvxsetw(2) << k << "] = " << ZEOQDPolyNameAndTag{_FullDomains[k]} << "\n";
  }
  for (int k = 1; k <= _SmartVolumeBodies.Size(); ++k) {
    out << "  * Smart Volume Body [" << kvxsetw(2) << k << "] = " << ZEOQDPolyNameAndTag{_SmartVolumeBodies[k]} << "\n";
  }
  out << "\n";
}

void ZEOQDPoly3DPartitionTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Long("_VolumeFilterMode", _VolumeFilterMode);
}
