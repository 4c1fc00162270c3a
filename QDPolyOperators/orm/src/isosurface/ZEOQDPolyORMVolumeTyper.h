#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDPolyORMFaceKeys.h"

class ZEOQDPolyORMHealingObserver;

// Finds the tag of each volume of a polyhedral body from the keys of its faces.
//
// A face that came through unchanged tells it at once. Volumes without such a face, which a healing made or changed,
// learn it from their neighbours, from the border of the model, and at last from their largest face. Then faces whose
// volumes contradict their type get the right one, and volumes that are too thin to be kept are told.
class ZEOQDPolyORMVolumeTyper {
 public:
  // Where a healing replaced a body with volumes, their tags tell more; 0 or no entry leaves it to the faces.
  ZEOQDPolyORMVolumeTyper(ZEOPolyBody& body, const ZEOQDPolyORMHealingObserver& origins,
                          const ZEOMapOfPtrToInt* tagOfFormerVolume, ZEOQDPolyORMFaceKeys& keys,
                          ZEOMapOfPtrToInt& keyOfFace)
      : _Body(body), _Origins(origins), _TagOfFormer(tagOfFormerVolume), _Keys(keys), _KeyOfFace(keyOfFace) {}

  // E_FAIL when a volume has no face that tells anything.
  [[nodiscard]] HRESULT Run(ZEOMapOfPtrToInt& tagOfVolume, double leastThickness,
                            ZEOListPtrZEOPolyVolume& smallCavities);

 private:
  struct FaceOfVolume {
    ZEOPolyFace* face;
    int orientation;
  };
  // What a face lets suppose.
  struct Candidate {
    int type = 0, group = 0;
  };
  enum Pass { Neighbours, Border, NeighboursOfAll, BorderOfAll };

  // Each once, also when both sides belong to the volume.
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
  const ZEOMapOfPtrToInt* const _TagOfFormer;  // Null: there were no volumes.
  ZEOQDPolyORMFaceKeys& _Keys;
  ZEOMapOfPtrToInt& _KeyOfFace;
  ZEOMapOfPtrToInt _TagOf;
  std::vector<ZEOPolyVolume*> _Untyped;  // Emptied step by step.
  std::vector<ZEOPolyVolume*> _Changed;  // Those that no unchanged face told.
};
