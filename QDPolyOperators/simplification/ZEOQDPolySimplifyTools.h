#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOMapOfPtrToPtr;
class ZEOSetOfPtr;
class ZEOVolumePartitionBodyToolKit;

// Merges volumes of a body that touch along common faces, and makes closed shells from separate groups of faces.
//
// Results are in the factory of the body and belong to the caller. They are null on failure, and then nothing is left
// in the factory. The functions on volumes can also return the internal faces that were removed, and for each volume
// that was replaced the new one.
class ZEO_OPERATORS_API ZEOQDPolySimplifyTools {
 public:
  ZEOQDPolySimplifyTools(ZEOBody& body, ZEOSoftwareConfiguration* configuration);
  explicit ZEOQDPolySimplifyTools(const ZEOVolumePartitionBodyToolKit& kit);

  // Adds volumes that are merged as far as they are connected. Lists with a common volume are treated as one.
  void AddListOfVolumesToMerge(const ZEOListPtrZEOCell& volumes) { _VolumesToMerge.push_back(volumes); }
  // Returns a new body with the merged volumes after the others. Without lists, the volumes of each lump are merged.
  ZEOBody* BuildSimplifiedVolumicBody(ZEOListPtrZEOFace* removedFaces, ZEOMapOfPtrToPtr* volumeMap) const;

  // Returns a new body in which the volumes of each lump are merged.
  static ZEOBody* SimplifyVolumicBody(ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                                      ZEOListPtrZEOFace* removedFaces, ZEOMapOfPtrToPtr* volumeMap);
  static ZEOBody* SimplifyPartitionBody(const ZEOVolumePartitionBodyToolKit& kit, ZEOListPtrZEOFace* removedFaces,
                                        ZEOMapOfPtrToPtr* volumeMap);
  // Merges volumes across all faces except `keptFaces`. Kept faces that are then inside a volume stay there as walls.
  // Returns the body of the kit itself if there is nothing to merge.
  static ZEOBody* SimplifyPartitionBody(const ZEOVolumePartitionBodyToolKit& kit, const ZEOListPtrZEOFace& keptFaces,
                                        ZEOListPtrZEOFace* removedFaces, ZEOMapOfPtrToPtr* volumeMap);

  // Makes new closed shells from the faces of open ones. Fails and returns no shells if some faces can't be used.
  static HRESULT GroupIntoClosedShells(ZEOSoftwareConfiguration* configuration, const ZEOListPtrZEODomain& openShells,
                                       ZEOListPtrZEODomain& closedShells);
  // Returns a new body with one volume that has this boundary, which comes from the partition of the kit. Shells with
  // faces that bound voids there are voids here, too.
  static ZEOBody* BuildLogicalVolumicBody(ZEOSoftwareConfiguration* configuration, const ZEOBody& partitionBody,
                                          const ZEOBody& boundaryBody, const ZEOVolumePartitionBodyToolKit& kit);

 private:
  std::vector<ZEOListPtrZEOCell> CollectVolumesToMerge() const;
  void AddWalls(const ZEOVolumePartitionBodyToolKit& kit, const ZEOSetOfPtr& keptFaces,
                const ZEOMapOfPtrToPtr& volumeMap) const;
  // Returns the domains that these faces form. They don't belong to a body yet.
  ZEOListPtrZEODomain BuildDomains(const ZEOListPtrZEOCell& faces) const;

  ZEOBody& _Body;
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  std::vector<ZEOListPtrZEOCell> _VolumesToMerge;
};
