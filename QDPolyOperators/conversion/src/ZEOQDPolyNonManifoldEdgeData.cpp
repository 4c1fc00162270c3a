#include "ZEOQDPolyNonManifoldEdgeData.h"

#include <algorithm>

ZEOFace* ZEOQDPolyNonManifoldEdgeData::GetPartner(const ZEOFace& face, const ZEODomain& shell) const {
  const auto isAsked = [&](const Side& side) { return side.face == &face && side.shell == &shell; };
  const auto side = std::find_if(_Sides.begin(), _Sides.end(), isAsked);
  const int partner = side == _Sides.end() ? 0 : _Coupling[side - _Sides.begin() + 1];
  return partner > 0 ? _Sides[partner - 1].face : nullptr;
}

void ZEOQDPolyNonManifoldEdgeData::ComputeCoupling() {
  const int nbSides = static_cast<int>(_Sides.size());
  _Coupling.assign(nbSides + 1, 0);
  std::vector<int> otherSide(nbSides + 1, 0);  // by side: the side of the same face in another shell
  int nbSharedFaces = 0;
  for (int i = 1; i <= nbSides; ++i) {
    for (int j = i + 1; j <= nbSides; ++j) {
      const Side &first = _Sides[i - 1], &second = _Sides[j - 1];
      const int agreement = first.relativeOrientation * second.relativeOrientation;
      if (first.shell == second.shell) {
        if (agreement < 0) Couple(i, j);
      } else if (first.face == second.face && agreement <= 0) {
        otherSide[i] = j;
        otherSide[j] = i;
        ++nbSharedFaces;
      }
    }
  }
  std::replace(_Coupling.begin(), _Coupling.end(), Ambiguous, 0);

  // Two shells that share two faces here keep the pairs of each shell.
  if (nbSharedFaces == 0 || (nbSharedFaces == 2 && nbSides == 4)) return;

  // A face that two shells share is a single one in the image. Whatever is coupled with one side of it is coupled with
  // the partner of its other side instead.
  for (int side = 1; side < nbSides; ++side) {
    int partner = _Coupling[side];
    while (partner != 0) {
      _Coupling[side] = partner;
      _Coupling[partner] = side;
      const int behind = otherSide[partner];
      if (behind == 0) break;
      const int next = _Coupling[behind];
      _Coupling[partner] = _Coupling[behind] = 0;
      if (next == partner) break;
      partner = next;
    }
  }
}

// Couples two sides of one shell with opposite orientations, unless there are several possibilities.
void ZEOQDPolyNonManifoldEdgeData::Couple(int first, int second) {
  if (_Coupling[first] == 0 && _Coupling[second] == 0) {
    _Coupling[first] = second;
    _Coupling[second] = first;
    return;
  }
  for (const int side : {first, second}) {
    if (_Coupling[side] > 0) _Coupling[_Coupling[side]] = Ambiguous;
    _Coupling[side] = Ambiguous;
  }
}
