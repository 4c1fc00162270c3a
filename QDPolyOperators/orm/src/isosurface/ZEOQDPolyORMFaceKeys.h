#pragma once

#include "orm/src/common/ZEOQDPolyORMKeyTable.h"

// The volumes on both sides of the faces of an iso-surface, and the types of faces that they determine.

// A volume tag is 6 * the group of origin volumes + one of these.
enum ZEOORMVolumeType {
  ZEOORMUnknownVolume = 0,
  ZEOORMFrozenVolume = 1,
  ZEOORMInside = 2,  // the iso-surface: matter
  ZEOORMOutside = 3,
  ZEOORMNotOptimizable = 4,
  ZEOORMOutsideDesignSpace = 5
};

enum ZEOORMFaceType {
  ZEOORMUnknownFace = 0,
  ZEOORMFrozenFace = 1,       // between a frozen part and the void
  ZEOORMBorderDesign = 2,     // where matter ends at the border of the model
  ZEOORMOptimized = 3,        // the iso-surface itself
  ZEOORMFrozenAndBorder = 4,  // where a frozen part ends at the border of the model
  ZEOORMBorderOfVolume = 5,   // between origin volumes, or at parts that are not optimizable
  ZEOORMBorderOfVoid = 6,     // where the void ends at the border of the model
  ZEOORMFrozenInMatter = 7,
  ZEOORMFrozenInFrozen = 8
};

// Everything that is known of a face. The normals of its triangles point from the volume `behind` to the volume
// `front`.
struct ZEOQDPolyORMFaceKey {
  int group = 0;  // group of the origin faces on which it lies, 0 for none
  int type = ZEOORMUnknownFace;
  int behind = 0, front = 0;  // volume tags; 0 for a face that closes a hole

  ZEOQDPolyORMFaceKey GetTurned() const { return {group, type, front, behind}; }
  friend auto operator<=>(const ZEOQDPolyORMFaceKey&, const ZEOQDPolyORMFaceKey&) = default;
};

using ZEOQDPolyORMFaceKeys = ZEOQDPolyORMKeyTable<ZEOQDPolyORMFaceKey>;

// Returns the type of a face between two volumes of these types.
int ZEOQDPolyORMGetFaceType(int first, int second);
// Returns the rank of a face type. If a face could have several types, it gets the one with the lowest rank.
int ZEOQDPolyORMGetPriorityOfType(int faceType);
