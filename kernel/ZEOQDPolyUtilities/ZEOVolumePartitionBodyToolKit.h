#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOLump;

// Finds neighbours in a body of volumes that touch along common faces, exact or polyhedral. It describes the body as it
// was when this object was created, and must not be used after the body's volumes are gone. The caller deletes it.
//
// All lists are emptied first. Lists of one call are parallel. Everything is in the order of the body: lumps, volumes,
// their shells, their faces.
class ZEO_KERNEL_API ZEOVolumePartitionBodyToolKit {
 public:
  ZEOVolumePartitionBodyToolKit(const ZEOVolumePartitionBodyToolKit&) = delete;
  ZEOVolumePartitionBodyToolKit& operator=(const ZEOVolumePartitionBodyToolKit&) = delete;

  ZEOBody& GetBody() const { return _Body; }
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration.Get(); }
  // Does nothing, since everything is ready after the creation.
  HRESULT Initialize() { return S_OK; }

  // `first` is the volume on the side to which the normal of the face's SURFACE points, `second` the one on the other
  // side. Null means outside. A wall inside a volume has that volume on both sides.
  void GetVolumesOfFace(const ZEOFace& face, ZEOVolume*& first, ZEOVolume*& second) const;
  // Returns the lump of a volume or face, or null for other cells.
  ZEOLump* GetLump(const ZEOCell& cell) const;

  // Returns one entry for each face that another volume shares.
  void GetNeighbours(const ZEOVolume& volume, ZEOListPtrZEOVolume& neighbours, ZEOListPtrZEOFace& faces) const;
  // `locations` are those of the faces' shells: 1 outer, -1 cavity, 2 wall.
  void GetFacesOfVolume(const ZEOVolume& volume, ZEOListPtrZEOFace& faces, ZEORawCollint* locations = nullptr) const;
  // Returns the faces with nothing on their other side.
  void GetSkinFacesOfVolume(const ZEOVolume& volume, ZEOListPtrZEOFace& faces) const;
  // Returns the skin of the whole body. Each face has the orientation in its volume.
  void GetSkinFaces(ZEOListPtrZEOFace& faces, ZEORawCollint& orientations) const;
  // Returns the faces with a volume on both sides, including walls.
  void GetInternalFaces(ZEOListPtrZEOFace& faces, ZEOListPtrZEOVolume* first = nullptr,
                        ZEOListPtrZEOVolume* second = nullptr) const;

  // Volumes of one lump that are connected by common faces. `boundary` is a new body with the closed shells that bound
  // their union, or null for a single volume.
  struct MergeableVolumes {
    ZEOListPtrZEOCell volumes;
    ZEOBody* boundary;
  };
  // Returns what is left if all volumes that can be merged are merged, and the internal faces, which then disappear.
  // The caller removes the boundaries with mode 1. If a boundary can't be built, returns 0, and leaves nothing behind.
  unsigned char GetMergeProposal(std::vector<MergeableVolumes>& parts, ZEOListPtrZEOFace& removedFaces) const;

  // Creates a body of the listed volumes, or with `remove` of all others. Returns null if nothing is left. Volumes,
  // shells and faces stay the same objects. A lump that keeps all its volumes is used as it is; other volumes are
  // grouped again by common faces. `lostFaces` receives the faces of the old body that bound no kept volume.
  ZEOBody* CreateBodyFromVolumes(const ZEOListPtrZEOCell& volumes, unsigned char remove,
                                 ZEOListPtrZEOFace* lostFaces = nullptr) const;

 private:
  friend ZEO_KERNEL_API ZEOVolumePartitionBodyToolKit* ZEOCreateVolumePartitionBodyToolKit(
      ZEOBody* body, ZEOSoftwareConfiguration* configuration);
  ZEOVolumePartitionBodyToolKit(ZEOBody& body, ZEOSoftwareConfiguration* configuration);

  // A face with the volumes on both sides of its surface, in the order of GetVolumesOfFace.
  struct FaceSides {
    ZEOFace* face;
    ZEOVolume* volumes[2];
  };
  struct LumpVolume {
    ZEOVolume* volume;
    ZEOLump* lump;
  };
  void AddFaces(ZEOVolume& volume);
  void AddSide(ZEOFace& face, short orientation, ZEOVolume& volume);
  const FaceSides* FindSides(const ZEOCell& face) const;
  ZEOVolume* GetOtherVolume(const ZEOCell& face, const ZEOVolume& volume) const;
  void AppendSkin(const ZEOVolume& volume, ZEOListPtrZEOFace& faces, ZEORawCollint& orientations) const;
  ZEOBody* CreateBoundary(const ZEOListPtrZEOCell& volumes) const;
  void GetLostFaces(const std::vector<LumpVolume>& kept, ZEOListPtrZEOFace& faces) const;

  ZEOBody& _Body;
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  std::vector<LumpVolume> _Volumes;
  std::vector<FaceSides> _Faces;
  ZEOMapOfPtrToInt _NumberOfFace;    // from 1, in _Faces
  ZEOMapOfPtrToInt _NumberOfVolume;  // from 1, in _Volumes
};

// Returns null without a body, or if it has no volume.
ZEO_KERNEL_API ZEOVolumePartitionBodyToolKit* ZEOCreateVolumePartitionBodyToolKit(
    ZEOBody* body, ZEOSoftwareConfiguration* configuration);

inline ZEOVolumePartitionBodyToolKit* ZEOPQDCreateVolumePartitionBodyToolKit(ZEOBody* body,
                                                                             ZEOSoftwareConfiguration* configuration) {
  return ZEOCreateVolumePartitionBodyToolKit(body, configuration);
}
