#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOLump;

// Tells who is next to whom in a body of volumes that touch along common faces, exact or polyhedral. It shows the body
// as it was at its creation and must not outlive the body's volumes. The caller deletes it.
//
// All lists are emptied first; lists of one call run parallel. Everything comes in the order of the body: lumps,
// volumes, their shells, their faces.
class ZEO_KERNEL_API ZEOVolumePartitionBodyToolKit {
 public:
  ZEOVolumePartitionBodyToolKit(const ZEOVolumePartitionBodyToolKit&) = delete;
  ZEOVolumePartitionBodyToolKit& operator=(const ZEOVolumePartitionBodyToolKit&) = delete;

  ZEOBody& GetBody() const { return _Body; }
  ZEOSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration.Get(); }
  // Everything is ready at creation.
  HRESULT Initialize() { return S_OK; }

  // First the volume on the side to which the normal of the face's SURFACE points, second the one on the other side.
  // Null is the outside; a wall inside a volume has it on both sides.
  void GetVolumesOfFace(const ZEOFace& face, ZEOVolume*& first, ZEOVolume*& second) const;
  // Of a volume or face; null for others.
  ZEOLump* GetLump(const ZEOCell& cell) const;

  // One entry for each face that another volume shares.
  void GetNeighbours(const ZEOVolume& volume, ZEOListPtrZEOVolume& neighbours, ZEOListPtrZEOFace& faces) const;
  // With the location of their shell: 1 outer, -1 cavity, 2 wall.
  void GetFacesOfVolume(const ZEOVolume& volume, ZEOListPtrZEOFace& faces, ZEORawCollint* locations = nullptr) const;
  // Those with nothing on their other side.
  void GetSkinFacesOfVolume(const ZEOVolume& volume, ZEOListPtrZEOFace& faces) const;
  // Of the whole body, with their orientation in their volume.
  void GetSkinFaces(ZEOListPtrZEOFace& faces, ZEORawCollint& orientations) const;
  // Faces with a volume on both sides, walls included.
  void GetInternalFaces(ZEOListPtrZEOFace& faces, ZEOListPtrZEOVolume* first = nullptr,
                        ZEOListPtrZEOVolume* second = nullptr) const;

  // Volumes of one lump that hang together over common faces, and a new body with the closed shells that bound their
  // union; null for a single volume.
  struct MergeableVolumes {
    ZEOListPtrZEOCell volumes;
    ZEOBody* boundary;
  };
  // What is left when all volumes that can merge do so, and the internal faces, which disappear. The caller removes the
  // boundaries with mode 1. No, and nothing is left behind, when a boundary cannot be built.
  unsigned char GetMergeProposal(std::vector<MergeableVolumes>& parts, ZEOListPtrZEOFace& removedFaces) const;

  // A new body of the listed volumes, or with `remove` of all others; null when nothing is left. Volumes, shells and
  // faces stay the same objects. A lump that keeps all its volumes goes over as it is, others are regrouped by common
  // faces. Lost are the faces of the old body that bound no kept volume.
  ZEOBody* CreateBodyFromVolumes(const ZEOListPtrZEOCell& volumes, unsigned char remove,
                                 ZEOListPtrZEOFace* lostFaces = nullptr) const;

 private:
  friend ZEO_KERNEL_API ZEOVolumePartitionBodyToolKit* ZEOCreateVolumePartitionBodyToolKit(
      ZEOBody* body, ZEOSoftwareConfiguration* configuration);
  ZEOVolumePartitionBodyToolKit(ZEOBody& body, ZEOSoftwareConfiguration* configuration);

  // A face with the volumes on the two sides of its surface, as GetVolumesOfFace gives them.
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
  ZEOMapOfPtrToInt _NumberOfFace;    // From 1, in _Faces.
  ZEOMapOfPtrToInt _NumberOfVolume;  // From 1, in _Volumes.
};

// Null without a body or without a volume in it.
ZEO_KERNEL_API ZEOVolumePartitionBodyToolKit* ZEOCreateVolumePartitionBodyToolKit(
    ZEOBody* body, ZEOSoftwareConfiguration* configuration);

inline ZEOVolumePartitionBodyToolKit* ZEOPQDCreateVolumePartitionBodyToolKit(ZEOBody* body,
                                                                             ZEOSoftwareConfiguration* configuration) {
  return ZEOCreateVolumePartitionBodyToolKit(body, configuration);
}
