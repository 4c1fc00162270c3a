/*
 * Records for each face tag up to two sides, taken from the volumes first and then, for faces in
 * no volume, from the face's own orientation.
 */
#include "FaceSides.h"

#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"

namespace Checks {

FaceSides::FaceSides(const ZEOPolyBody& body) : _hasVolumes(body.GetNbVolumes() > 0) {
  const int nbFaces = body.GetNbFaces();
  // Tags are used as indexes, which relies on the last face having the highest tag.
  if (nbFaces > 0) _sides.resize(body.GetFace(nbFaces)->GetCellTag() + 1, {});
  for (int i = 1; i <= body.GetNbVolumes(); ++i) {
    const ZEOPolyVolume* volume = body.GetVolume(i);
    for (ZEOPolyCellOrbit* orbit = volume->GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit())
      if (orbit->GetLocation() != 3)
        for (ZEOPolyCellOrbitFaceIterator it(orbit); !it.End(); ++it)
          Add(*it.GetFace(), {volume, it.GetFaceOrientation()});
  }
  for (int i = 1; i <= nbFaces; ++i) {
    const ZEOPolyFace& face = *body.GetFace(i);
    if (ZEOPolyFaceVolumeIterator(&face).End()) Add(face, {nullptr, face.GetRelativeOrientation()});
  }
}

void FaceSides::Add(const ZEOPolyFace& face, const Side& side) {
  std::array<Side, 2>& sides = _sides[face.GetCellTag()];
  // An orientation of 0 marks a free slot, so the second side goes to index 1.
  sides[sides[0].orientation != 0] = side;
}

int FaceSides::GetOrientation(int face) const {
  // A face between two volumes gives 1 - 1 = 0.
  int sum = 0;
  for (const Side& side : _sides[face])
    if (IsMatter(side)) sum += side.orientation;
  return sum;
}

}  // namespace Checks
