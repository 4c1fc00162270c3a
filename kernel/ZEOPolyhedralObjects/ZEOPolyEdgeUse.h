#pragma once

#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

// Functions that read from a body the arguments with which its cells can be created again.

// Returns the curve of an edge that doesn't come from its faces, or null.
ZEOIPolyCurve* ZEOPolyGetOwnCurve(const ZEOPolyEdge& edge);
// Returns the first curve of an edge, its own or one on a face; null if there is none. All curves of an edge have the
// same direction.
ZEOIPolyCurve* ZEOPolyGetAnyCurve(const ZEOPolyEdge& edge);
// Returns the point of a vertex that doesn't come from its edges and faces, or null.
ZEOIPolyPoint* ZEOPolyGetOwnPoint(const ZEOPolyVertex& vertex);

// How a face uses an edge: either with a qualifier, or paired with a partner, which is null for the first of a new
// group.
struct ZEOPolyEdgeUse {
  bool isPaired;
  int qualifier;
  ZEOPolyFace* partner;
};

// Describes the use at the current position of an iterator over the cells of a face. `isMade(face)` returns whether
// another face will exist when the use is created again: only such faces can be partners.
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
