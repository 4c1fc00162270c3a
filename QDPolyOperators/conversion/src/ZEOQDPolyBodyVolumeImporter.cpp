#include "ZEOQDPolyBodyVolumeImporter.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "simplification/ZEOQDPolySimplifyTools.h"

namespace {

constexpr short Outer = 1, Inner = -1, Full = 2;

const char* GetName(short side) { return side == Outer ? "OUTER" : side == Inner ? "INNER" : "FULL"; }

// On which sides of the faces in an orbit the volume lies.
short GetSide(const ZEOPolyCellOrbit& orbit) {
  return orbit.GetLocation() == 3 ? Full : orbit.GetLocation() == 2 ? Inner : Outer;
}

bool IsOpen(const ZEODomain* shell) { return !static_cast<const ZEOShell*>(shell)->IsClosed(); }

ZEOKVXOutput& operator<<(ZEOKVXOutput& out, const ZEOTopology& topology) {
  return out << topology.GetTypeName() << "#" << topology.GetTag();
}

ZEOKVXOutput& WriteError(const char* step) {
  return ZEOKVXOutput::GetOut() << "\n ERROR in ZEOQDPolyBodyVolumeImporter::" << step << " - ";
}

}  // namespace

ZEOQDPolyBodyVolumeImporter::ZEOQDPolyBodyVolumeImporter(ZEOQDPolyBodyPrivateImporter& importer)
    : _Importer(importer), _Factory(importer._Factory) {
  if (importer._SmartVolumeBodies.Size() == 0) return;
  _SmartData = std::make_unique<ZEOQDPoly3DPartSmartData>(importer._SmartVolumeBodies);
  _SmartData->ComputeSmartData();
}

ZEOVolume* ZEOQDPolyBodyVolumeImporter::ComputeVolume(ZEOPolyVolume& polyVolume) {
  std::vector<Bound> bounds;
  std::vector<ZEOPolyEdge*> innerEdges;
  std::vector<ZEOPolyVertex*> innerVertices;
  for (ZEOPolyCellOrbit* orbit = polyVolume.GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
    for (ZEOPolyVolumeOrbitCellIterator it(orbit); !it.End(); ++it) {
      ZEOPolyCell& cell = *it.GetCell();
      if (cell.CastToFace() && !AddBound(*orbit, *cell.CastToFace(), it.GetFaceOrientation(), bounds)) return nullptr;
      if (cell.CastToEdge()) innerEdges.push_back(cell.CastToEdge());
      if (cell.CastToVertex()) innerVertices.push_back(cell.CastToVertex());
    }
  }
  std::vector<Shell> shells;
  if (!BuildVolShells(polyVolume, bounds, shells)) {
    for (const Shell& shell : shells) _Factory.Remove(shell.domain, 0);
    return nullptr;
  }

  for (const Bound& bound : bounds) _Importer.UpdatePolyFaceInfoInDomain(*bound.polyFace);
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

bool ZEOQDPolyBodyVolumeImporter::AddBound(const ZEOPolyCellOrbit& orbit, ZEOPolyFace& polyFace, int meshVsVolume,
                                           std::vector<Bound>& bounds) const {
  const short side = GetSide(orbit);
  short meshVsFace;
  ZEOFace* face = _Importer.GetImage(polyFace, &meshVsFace);
  if (!face) return false;
  if (meshVsVolume == 0 || meshVsFace == 2) {
    WriteError("ComputeVolume") << "unexpected NULL orientation for PolyFace(Tag=" << polyFace.GetCellTag()
                                << ") in PolyVolume(Tag=" << orbit.GetCell()->GetCellTag() << ")" << *face
                                << " declared as " << GetName(side) << "\n";
    return false;
  }
  // Triangles point out of the matter, oriented normals into it.
  bounds.push_back({&polyFace, face, -meshVsVolume * meshVsFace, side});
  return true;
}

// There must be one outer shell. Whatever was built before a failure is among the shells, too.
bool ZEOQDPolyBodyVolumeImporter::BuildVolShells(const ZEOPolyVolume& polyVolume, const std::vector<Bound>& bounds,
                                                 std::vector<Shell>& shells) const {
  const int tag = polyVolume.GetCellTag();
  int nbOuter = 0;
  for (const short side : {Outer, Inner, Full}) {
    ZEOListPtrZEOCell faces;
    ZEORawCollint orientations;
    for (const Bound& bound : bounds) {
      if (bound.side != side) continue;
      faces.Append(bound.face);
      orientations.Append(bound.orientation);
    }
    if (faces.Size() == 0) continue;

    ZEOListPtrZEODomain domains;
    if (_Importer.CreateDomains(faces, &orientations, domains) < 0) {
      WriteError("BuildVolShells") << "inconsistent orientations returned by PolyVolumeFaceIterator for PolyVolume(Tag="
                                   << tag << ")\n";
      return false;
    }
    const bool isSound = side == Full ? std::all_of(domains.begin(), domains.end(), IsOpen) : CloseShells(domains);
    for (ZEODomain* domain : domains) shells.push_back({domain, side});
    if (side == Outer) nbOuter = domains.Size();
    if (isSound) continue;
    if (side == Full) {
      WriteError("BuildVolShells") << "unexpected closed group of FULL faces for PolyVolume(Tag=" << tag << ")\n";
    } else {
      WriteError("GroupIntoClosedShells")
          << "from groups of bounding " << GetName(side) << " faces for PolyVolume(Tag=" << tag << ")\n";
    }
    DumpShells(shells, bounds);
    return false;
  }
  if (nbOuter == 1) return true;
  WriteError("BuildVolShells") << "Nb groups of OUTER faces = " << nbOuter
                               << " different from 1 for PolyVolume(Tag=" << tag << ")\n";
  DumpShells(shells, bounds);
  return false;
}

void ZEOQDPolyBodyVolumeImporter::DumpShells(const std::vector<Shell>& shells, const std::vector<Bound>& bounds) {
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  for (const Shell& shell : shells) {
    out << " Begin ZEOQDPolyBodyVolumeImporter::DumpShell " << *shell.domain
        << (IsOpen(shell.domain) ? " OPEN" : " CLOSED") << ", containing " << shell.domain->GetNbCells() << " faces\n";
    for (const Bound& bound : bounds) {
      short orientation;
      if (!shell.domain->Locate(*bound.face, &orientation)) continue;
      out << *bound.face << " built from PolyFace(Tag=" << bound.polyFace->GetCellTag() << ")";
      if (orientation != bound.orientation) {
        out << " has a propagated orientation = " << orientation
            << " different from the expected volume orientation = " << bound.orientation;
      }
      out << " with location " << GetName(bound.side) << "\n";
    }
  }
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
