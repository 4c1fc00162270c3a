#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDPolyORMFaceKeys.h"

class ZEOQDPolyORMHealingObserver;

// Finds the tag of each volume of a polyhedral body from the keys of its faces.
//
// A face that wasn't changed determines it directly. Volumes without such a face, which a healing made or changed, get
// their tag from their neighbours, from the border of the model, or finally from their largest face. After that, faces
// whose type contradicts their volumes get the right type, and volumes that are too thin to be kept are listed.
class ZEOQDPolyORMVolumeTyper {
 public:
  // If a healing replaced a body that had volumes, `tagOfFormerVolume` gives their tags, which are more reliable. With
  // 0 or no entry, the faces decide.
  ZEOQDPolyORMVolumeTyper(ZEOPolyBody& body, const ZEOQDPolyORMHealingObserver& origins,
                          const ZEOMapOfPtrToInt* tagOfFormerVolume, ZEOQDPolyORMFaceKeys& keys,
                          ZEOMapOfPtrToInt& keyOfFace)
      : _Body(body), _Origins(origins), _TagOfFormer(tagOfFormerVolume), _Keys(keys), _KeyOfFace(keyOfFace) {}

  // Returns E_FAIL if a volume has no face that determines its tag.
  [[nodiscard]] HRESULT Run(ZEOMapOfPtrToInt& tagOfVolume, double leastThickness,
                            ZEOListPtrZEOPolyVolume& smallCavities);

 private:
  struct FaceOfVolume {
    ZEOPolyFace* face;
    int orientation;
  };
  // The type and group of a volume that a face suggests.
  struct Candidate {
    int type = 0, group = 0;
  };
  enum Pass { Neighbours, Border, NeighboursOfAll, BorderOfAll };

  // Returns each face once, even if both sides belong to the volume.
  static std::vector<FaceOfVolume> GetFaces(const ZEOPolyVolume* volume);
  static const ZEOPolyVolume* GetOtherVolume(const ZEOPolyFace* face, const ZEOPolyVolume* volume);
  const ZEOQDPolyORMFaceKey& GetKey(const ZEOPolyFace* face) const { return _Keys.Get(_KeyOfFace.Get(face)); }

  int GetTagOfSource(const ZEOPolyVolume* volume) const;
  void TypeByUneditedFaces();
  HRESULT Propagate();
  bool RunPass(Pass pass);
  Candidate GetCandidate(Pass pass, const ZEOPolyVolume* volume, const FaceOfVolume& use) const;
  bool TypeLargestVolume();
  void CorrectFaces() const;
  static bool IsFlat(const ZEOPolyVolume* volume, double edgeLength);
  HRESULT FindSmallCavities(double leastThickness, ZEOListPtrZEOPolyVolume& smallCavities) const;

  ZEOPolyBody& _Body;
  const ZEOQDPolyORMHealingObserver& _Origins;
  const ZEOMapOfPtrToInt* const _TagOfFormer;  // null if there were no volumes
  ZEOQDPolyORMFaceKeys& _Keys;
  ZEOMapOfPtrToInt& _KeyOfFace;
  ZEOMapOfPtrToInt _TagOf;
  std::vector<ZEOPolyVolume*> _Untyped;  // emptied step by step
  std::vector<ZEOPolyVolume*> _Changed;  // volumes without an unchanged face
};
