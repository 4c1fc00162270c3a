/*
 * Makes volumes from a body of skins by sorting its domains by kind and handing them to a
 * partition engine. The engine gets the options first, then closed and open shells, then the edges
 * where shells may meet, then wires and points. Its result becomes the result of the operator. The
 * same option fields drive the run, the registration of inputs, the dump and the record.
 */
#include "QDPolyBasicOper/ZEOQDPoly3DPartitionTopExt.h"

#include "QDPolyBasicOper/ZEOQDPoly3DPartitionEngine.h"
#include "QDPolyBodyServices/ZEOQDPolyBodyCellNeighborhood.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"

int ZEOQDPoly3DPartitionTopExt::RunOperator() {
  Clear();
  ZEOListPtrZEODomain closedShells, openShells, wires, points;
  for (int k = 1; k <= _Body.GetNbDomains(); ++k) {
    ZEODomain* domain = _Body.GetDomain(k);
    if (const auto* shell = ZEOKVXCast<ZEOShell>(domain)) {
      (shell->IsClosed() ? closedShells : openShells).Append(domain);
    } else if (ZEOKVXCast<ZEOWire>(domain)) {
      wires.Append(domain);
    } else if (domain->GetDimension() == 0) {
      points.Append(domain);
    } else {
      // A domain of another kind, for example a lump, ends the run before an engine exists.
      return E_FAIL;
    }
  }
  ZEOQDPoly3DPartitionEngine engine(_PolyFactory, GetSoftwareConfiguration());
  engine.SetVolumeFilterMode(_VolumeFilterMode);
  engine.SetSmartVolumeBodies(_SmartVolumeBodies);
  engine.SetListOfFullDomains(_FullDomains);
  engine.AddDomains(closedShells);
  engine.AddDomains(openShells);
  // The engine must know the shells on both sides of an edge, so this comes after both shell
  // lists. Without open shells no edges are passed on.
  if (openShells.Size() > 0) AddEdgeConnections(engine);
  engine.AddDomains(wires);
  engine.AddDomains(points);
  SetResult(engine.Run());
  // The engine returns null both on failure and if there is no volume, so the two cases give the
  // same code here.
  return GetResult() ? S_OK : E_FAIL;
}

void ZEOQDPoly3DPartitionTopExt::AddEdgeConnections(ZEOQDPoly3DPartitionEngine& engine) const {
  ZEOListPtrZEOCell cells;
  ZEORawCollPV vertices, edges;
  ZEOQDPolyBodyCellNeighborhood::BuildBodyCellNeighborhoods(_Body, cells, vertices, edges);
  for (void* edge : edges) engine.AddEdgeConnection(*static_cast<ZEOQDPolyBodyEdgeNeighborhood*>(edge));
  // The collections hold untyped pointers that the loop above dereferences, so they are removed
  // only after it. The vertex neighborhoods are built along with the edges and need removal too.
  ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(vertices);
  ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(edges);
}

void ZEOQDPoly3DPartitionTopExt::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(&_Body, ZEOChangedInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(_FullDomains), ZEOReadInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(_SmartVolumeBodies), ZEOFurtherInput);
}

void ZEOQDPoly3DPartitionTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 35, "#     ZEOQDPoly3DPartitionTopExt     ", GetSoftwareConfiguration());
  const char* const modes[] = {
      "  * No filter -> Keep All ",
      "  * alternative selection from the outside = outer volumes, holes, inner volumes, holes, inner volumes ",
      "  * Use input shell orientation as matter side to select parts to fill "};
  // Guards the index into the three texts: 2 picks the last one, while -1 or 3 prints the
  // fallback.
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
