#pragma once

#include <memory>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPoly3DPartSmartData.h"
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"

class ZEOLump;
class ZEOPolyCellOrbit;

// Creates the volumes for an importer, from the faces that it has made. Shells, volumes and lumps that the result would
// only reproduce are reused from the bodies that the customizer named.
class ZEOQDPolyBodyVolumeImporter {
 public:
  explicit ZEOQDPolyBodyVolumeImporter(ZEOQDPolyBodyPrivateImporter& importer);

  // Returns null if the faces form no valid boundary.
  ZEOVolume* ComputeVolume(ZEOPolyVolume& polyVolume);
  // Adds all volumes to the body.
  HRESULT CreateLumps(ZEOBody& body);

 private:
  // A face as the volume uses it.
  struct Bound {
    ZEOPolyFace* polyFace;
    ZEOFace* face;
    int orientation;
    short side;  // 1 outer, -1 void, 2 inside the matter
  };
  // The contents of a polyhedral volume.
  struct Content {
    const ZEOPolyVolume& polyVolume;
    std::vector<Bound> bounds;
    std::vector<ZEOPolyEdge*> innerEdges;
    std::vector<ZEOPolyVertex*> innerVertices;
  };
  struct Shell {
    ZEODomain* domain;
    short side;
  };

  bool AddBound(const ZEOPolyCellOrbit& orbit, ZEOPolyFace& polyFace, int meshVsVolume,
                std::vector<Bound>& bounds) const;
  ZEOVolume* BuildVolume(const Content& input);

  // Return false after a failure, which they write to the trace output.
  bool BuildVolShells(const Content& input, std::vector<Shell>& shells) const;
  bool GroupFaces(const Content& input, short side, ZEOListPtrZEODomain& groups) const;
  bool CloseShells(const Content& input, short side, ZEOListPtrZEODomain& shells) const;
  void JoinTouchingShells(ZEOListPtrZEODomain& shells) const;
  static bool CheckShells(const Content& input, short side, const ZEOListPtrZEODomain& shells);
  static void DumpShells(const ZEOListPtrZEODomain& shells, const std::vector<Bound>& bounds);

  ZEOVolume* TakeOverShells(std::vector<Shell>& shells, bool takesVolume);
  ZEOLump* RetrieveInputLump(const ZEODomain& lump) const;

  ZEOQDPolyBodyPrivateImporter& _Importer;
  ZEOGeoPolyFactory& _Factory;
  std::unique_ptr<ZEOQDPoly3DPartSmartData> _SmartData;  // null if nothing can be reused
  ZEOListPtrZEOCell _Volumes;
  ZEOMapOfPtrToInt _InputLumps;  // reused volume → index of its lump
};
