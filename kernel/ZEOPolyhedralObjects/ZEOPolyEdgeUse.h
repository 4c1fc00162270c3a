#pragma once

#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

// The arguments with which the cells of a body can be made anew, read back from it.

// The curve that an edge has apart from its faces, null for none.
ZEOIPolyCurve* ZEOPolyGetOwnCurve(const ZEOPolyEdge& edge);
// The first curve that an edge has, its own or on a face; null for none. All curves of an edge run alike.
ZEOIPolyCurve* ZEOPolyGetAnyCurve(const ZEOPolyEdge& edge);
// The point that a vertex has apart from its edges and faces, null for none.
ZEOIPolyPoint* ZEOPolyGetOwnPoint(const ZEOPolyVertex& vertex);

// How a face uses an edge: with a qualifier, or paired with a partner, which is null when it opens a new group.
struct ZEOPolyEdgeUse {
  bool isPaired;
  int qualifier;
  ZEOPolyFace* partner;
};

// Describes the use on which an iterator over the cells of a face stands. isMade(face) says which other faces are there
// already when the use is made again: only they can be partners.
template <class IsMade>
ZEOPolyEdgeUse ZEOPolyDescribeUse(const ZEOPolyFaceCellIterator& use, const ZEOPolyFace* face, IsMade&& isMade) {
  ZEOPolyCellOrbit* const first = use.GetEdge()->GetFirstOrbit();
  for (ZEOPolyCellOrbit* orbit = first; orbit; orbit = orbit->GetNextOrbit()) {
    const ZEOPolyCellOrbit* found = nullptr;
    ZEOPolyFace* partner = nullptr;
    for (ZEOPolyEdgeOrbitCurveIterator it(orbit); !it.End(); ++it) {
      if (!it.GetFaceOrbit()) continue;
      ZEOPolyFace* user = it.GetFaceOrbit()->GetCell()->CastToFace();
      if (user == face && it.GetCurve() == use.GetSurfaceVertexLine()) {
        found = it.GetFaceOrbit();
      } else if (!partner && (user == face ? !found : isMade(user))) {
        partner = user;
      }
    }
    if (!found) continue;
    if (orbit == first) return {false, found->GetLocation(), nullptr};
    return {true, 0, partner};
  }
  return {false, 0, nullptr};
}
