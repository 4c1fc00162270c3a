#include "ZEOQDPolyBodyVolumeImporter.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "simplification/ZEOQDPolySimplifyTools.h"

namespace {

constexpr short Outer = 1, Inner = -1, Full = 2;

// On which sides of the faces in an orbit the volume lies.
short GetSide(const ZEOPolyCellOrbit& orbit) {
  return orbit.GetLocation() == 3 ? Full : orbit.GetLocation() == 2 ? Inner : Outer;
}

bool IsOpen(const ZEODomain* shell) { return !static_cast<const ZEOShell*>(shell)->IsClosed(); }

// Traces what is wrong with a volume. Answers no.
bool Refuse(const ZEOPolyCell& polyVolume, const char* reason) {
  ZEOKVXOutput::GetOut() << "\n ERROR in ZEOQDPolyBodyVolumeImporter::" << reason
                         << " for PolyVolume(Tag=" << polyVolume.GetCellTag() << ")\n";
  return false;
}

}  // namespace

ZEOQDPolyBodyVolumeImporter::ZEOQDPolyBodyVolumeImporter(ZEOQDPolyBodyPrivateImporter& importer)
    : _Importer(importer), _Factory(importer._Factory) {
  if (importer._SmartVolumeBodies.Size() == 0) return;
  _SmartData = std::make_unique<ZEOQDPoly3DPartSmartData>(importer._SmartVolumeBodies);
  _SmartData->ComputeSmartData();
}

ZEOVolume* ZEOQDPolyBodyVolumeImporter::ComputeVolume(ZEOPolyVolume& polyVolume) {
  std::vector<Shell> shells;
  if (!BuildVolShells(polyVolume, shells)) {
    for (const Shell& shell : shells) _Factory.Remove(shell.domain, 0);
    return nullptr;
  }
  std::vector<ZEOPolyEdge*> innerEdges;
  std::vector<ZEOPolyVertex*> innerVertices;
  std::vector<ZEOPolyFace*> polyFaces;
  for (ZEOPolyCellOrbit* orbit = polyVolume.GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
    for (ZEOPolyVolumeOrbitCellIterator it(orbit); !it.End(); ++it) {
      ZEOPolyCell& cell = *it.GetCell();
      if (cell.CastToFace()) _Importer.UpdatePolyFaceInfoInDomain(*cell.CastToFace());
      if (cell.CastToEdge()) innerEdges.push_back(cell.CastToEdge());
      if (cell.CastToVertex()) innerVertices.push_back(cell.CastToVertex());
    }
  }
  // A volume of another body can only be taken over as it is.
  const bool hasOnlyShells = innerEdges.empty() && innerVertices.empty();
  ZEOVolume* volume = _SmartData ? TakeOverShells(shells, hasOnlyShells) : nullptr;
  if (!volume) {
    volume = _Factory.CreateVolume();
    for (const Shell& shell : shells) volume->AddDomain(*shell.domain, shell.side);
    _Importer.CreateQDWiresInTopObject(*volume, innerEdges);
    for (ZEOPolyVertex* polyVertex : innerVertices) _Importer.AddLoneVertex(*volume, *polyVertex);
  }
  _Volumes.Append(volume);
  return volume;
}

// Shells

// There must be one outer shell. Whatever was built before a failure is among the shells, too.
bool ZEOQDPolyBodyVolumeImporter::BuildVolShells(const ZEOPolyVolume& polyVolume, std::vector<Shell>& shells) const {
  for (ZEOPolyCellOrbit* orbit = polyVolume.GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
    ZEOListPtrZEOCell faces;
    ZEORawCollint orientations;
    if (!CollectFaces(*orbit, faces, orientations)) return false;
    if (faces.Size() == 0) continue;

    ZEOListPtrZEODomain domains;
    ZEOBody* body = _Importer._BasicToolKit.CreateBodyFromListOfCells(faces, &orientations, &domains, 0, 0);
    if (!body) return Refuse(polyVolume, "BuildVolShells - inconsistent orientations of bounding faces");
    _Factory.Remove(body, 0);
    const short side = GetSide(*orbit);
    const bool isSound = side == Full ? std::all_of(domains.begin(), domains.end(), IsOpen) : CloseShells(domains);
    for (ZEODomain* domain : domains) shells.push_back({domain, side});
    if (!isSound)
      return Refuse(polyVolume, side == Full ? "BuildVolShells - unexpected closed group of FULL faces"
                                             : "BuildVolShells - open group of bounding faces");
  }
  const auto nbOuter = std::count_if(shells.begin(), shells.end(), [](const Shell& s) { return s.side == Outer; });
  return nbOuter == 1 || Refuse(polyVolume, "BuildVolShells - Nb groups of OUTER faces different from 1");
}

// The faces in an orbit, oriented as the volume uses them.
bool ZEOQDPolyBodyVolumeImporter::CollectFaces(ZEOPolyCellOrbit& orbit, ZEOListPtrZEOCell& faces,
                                               ZEORawCollint& orientations) const {
  for (ZEOPolyCellOrbitFaceIterator it(&orbit); !it.End(); ++it) {
    short meshVsFace;
    ZEOFace* face = _Importer.GetImage(*it.GetFace(), &meshVsFace);
    if (!face) return false;
    if (it.GetFaceOrientation() == 0 || meshVsFace == 2) {
      return Refuse(*orbit.GetCell(), "ComputeVolume - unexpected NULL orientation of a face");
    }
    faces.Append(face);
    // Triangles point out of the matter, oriented normals into it.
    orientations.Append(-it.GetFaceOrientation() * meshVsFace);
  }
  return true;
}

// Shells end where more than two faces meet. Those that are open for this reason are put together.
bool ZEOQDPolyBodyVolumeImporter::CloseShells(ZEOListPtrZEODomain& shells) const {
  ZEOListPtrZEODomain closed, open, grouped;
  for (ZEODomain* shell : shells) (IsOpen(shell) ? open : closed).Append(shell);
  if (open.Size() == 0) return true;
  ZEOSoftwareConfiguration* configuration = _Importer._VersioningHelp.GetSoftwareConfiguration();
  if (ZEOQDPolySimplifyTools::GroupIntoClosedShells(configuration, open, grouped) < 0) return false;
  for (ZEODomain* shell : open) _Factory.Remove(shell, 0);
  shells = closed;
  shells.Append(grouped);
  return true;
}

// What is there already

// Puts shells of other bodies in the place of equal ones. Answers the volume that consists of all of them, if it may.
ZEOVolume* ZEOQDPolyBodyVolumeImporter::TakeOverShells(std::vector<Shell>& shells, bool takesVolume) {
  ZEOQDPoly3DPartSmartData::CommonIndex volumeIndex;
  for (Shell& shell : shells) {
    int same, opposite, volumeOfShell = 0;
    _SmartData->RetrieveShellsContainingSetOfFaces(static_cast<ZEOShell&>(*shell.domain), same, opposite);
    ZEOShell* input = _SmartData->GetInputShell(same, shell.domain->GetNbCells(), shell.side, &volumeOfShell);
    volumeIndex.Add(input ? volumeOfShell : 0);
    if (input) _Factory.Remove(std::exchange(shell.domain, input), 0);
  }
  if (!takesVolume) return nullptr;
  int lumpIndex = 0;
  ZEOVolume* volume = _SmartData->GetInputVolume(volumeIndex.Get(), static_cast<int>(shells.size()), &lumpIndex);
  if (volume) _InputLumps.Insert(volume, lumpIndex);
  return volume;
}

ZEOLump* ZEOQDPolyBodyVolumeImporter::RetrieveInputLump(const ZEODomain& lump) const {
  if (!_SmartData) return nullptr;
  ZEOQDPoly3DPartSmartData::CommonIndex index;
  for (int rank = 1; rank <= lump.GetNbCells(); ++rank) index.Add(_InputLumps.Get(lump.GetCell(rank)));
  return _SmartData->GetInputLump(index.Get(), lump.GetNbCells());
}

HRESULT ZEOQDPolyBodyVolumeImporter::CreateLumps(ZEOBody& body) {
  if (_Volumes.Size() == 0) return S_OK;
  ZEOListPtrZEODomain lumps;
  const HRESULT status = _Importer.CreateDomains(_Volumes, nullptr, lumps);
  for (ZEODomain* lump : lumps) {
    ZEOLump* input = RetrieveInputLump(*lump);
    body.AddDomain(input ? *input : *lump, 3);
    if (input) _Factory.Remove(lump, 0);
  }
  return status;
}
