#pragma once

#include <memory>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPoly3DPartSmartData.h"
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"

class ZEOLump;
class ZEOPolyCellOrbit;

// Makes the volumes for an importer, from the faces that it has made. Shells, volumes and lumps that the result
// reproduces are taken over from the bodies that the customizer named.
class ZEOQDPolyBodyVolumeImporter {
 public:
  explicit ZEOQDPolyBodyVolumeImporter(ZEOQDPolyBodyPrivateImporter& importer);

  // Null when the faces form no sound boundary.
  ZEOVolume* ComputeVolume(ZEOPolyVolume& polyVolume);
  // Puts all volumes into the body.
  HRESULT CreateLumps(ZEOBody& body);

 private:
  struct Shell {
    ZEODomain* domain;
    short side;  // 1 outer, -1 void, 2 inside the matter
  };

  bool BuildVolShells(const ZEOPolyVolume& polyVolume, std::vector<Shell>& shells) const;
  bool CollectFaces(ZEOPolyCellOrbit& orbit, ZEOListPtrZEOCell& faces, ZEORawCollint& orientations) const;
  bool CloseShells(ZEOListPtrZEODomain& shells) const;

  ZEOVolume* TakeOverShells(std::vector<Shell>& shells, bool takesVolume);
  ZEOLump* RetrieveInputLump(const ZEODomain& lump) const;

  ZEOQDPolyBodyPrivateImporter& _Importer;
  ZEOGeoPolyFactory& _Factory;
  std::unique_ptr<ZEOQDPoly3DPartSmartData> _SmartData;  // null when nothing can be taken over
  ZEOListPtrZEOCell _Volumes;
  ZEOMapOfPtrToInt _InputLumps;  // volume that was taken over → index of its lump
};
