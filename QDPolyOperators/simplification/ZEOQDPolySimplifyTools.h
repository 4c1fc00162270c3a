#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOMathStream/ZEOSoftwareConfiguration.h"

class ZEOMapOfPtrToPtr;
class ZEOSetOfPtr;
class ZEOVolumePartitionBodyToolKit;

// Merges volumes of a body whose volumes touch along common faces, and closes shells from loose groups of faces.
//
// Results are in the factory of the body and belong to the caller; null is a failure, of which nothing is left behind.
// Every operation on volumes also tells, where asked for, the internal faces that disappeared, and for each volume that
// was replaced the one in its place.
class ZEO_OPERATORS_API ZEOQDPolySimplifyTools {
 public:
  ZEOQDPolySimplifyTools(ZEOBody& body, ZEOSoftwareConfiguration* configuration);
  explicit ZEOQDPolySimplifyTools(const ZEOVolumePartitionBodyToolKit& kit);

  // These volumes become one, as far as they hang together, with all those of other lists that share one of them.
  void AddListOfVolumesToMerge(const ZEOListPtrZEOCell& volumes) { _VolumesToMerge.push_back(volumes); }
  // A new body with the merged volumes behind the others; without lists the volumes of each lump become one.
  ZEOBody* BuildSimplifiedVolumicBody(ZEOListPtrZEOFace* removedFaces, ZEOMapOfPtrToPtr* volumeMap) const;

  // A new body in which the volumes of each lump became one.
  static ZEOBody* SimplifyVolumicBody(ZEOBody& body, ZEOSoftwareConfiguration* configuration,
                                      ZEOListPtrZEOFace* removedFaces, ZEOMapOfPtrToPtr* volumeMap);
  static ZEOBody* SimplifyPartitionBody(const ZEOVolumePartitionBodyToolKit& kit, ZEOListPtrZEOFace* removedFaces,
                                        ZEOMapOfPtrToPtr* volumeMap);
  // Volumes merge across all faces but the ones to keep. Of these, the ones that end up inside a volume stay there as
  // walls. Answers the body of the kit itself when there is nothing to merge.
  static ZEOBody* SimplifyPartitionBody(const ZEOVolumePartitionBodyToolKit& kit, const ZEOListPtrZEOFace& keptFaces,
                                        ZEOListPtrZEOFace* removedFaces, ZEOMapOfPtrToPtr* volumeMap);

  // New closed shells from the faces of open ones. E_FAIL and an empty list unless all faces find their place.
  static HRESULT GroupIntoClosedShells(ZEOSoftwareConfiguration* configuration, const ZEOListPtrZEODomain& openShells,
                                       ZEOListPtrZEODomain& closedShells);
  // A new body of one volume with this boundary, which was taken from the partition of the kit: shells with faces that
  // bound voids there are voids here.
  static ZEOBody* BuildLogicalVolumicBody(ZEOSoftwareConfiguration* configuration, const ZEOBody& partitionBody,
                                          const ZEOBody& boundaryBody, const ZEOVolumePartitionBodyToolKit& kit);

 private:
  std::vector<ZEOListPtrZEOCell> CollectVolumesToMerge() const;
  void AddWalls(const ZEOVolumePartitionBodyToolKit& kit, const ZEOSetOfPtr& keptFaces,
                const ZEOMapOfPtrToPtr& volumeMap) const;
  // The domains that these faces form, in no body yet.
  ZEOListPtrZEODomain BuildDomains(const ZEOListPtrZEOCell& faces) const;

  ZEOBody& _Body;
  ZEORef<ZEOSoftwareConfiguration> _Configuration;
  std::vector<ZEOListPtrZEOCell> _VolumesToMerge;
};
