#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOPolyBody;
class ZEOPolyBodyOverlayOptions;

// Where the parts of a body come near each other. A part is what hangs together by edges.
namespace Contacts {

// A stretch of an edge, and the line on another part that follows it.
struct Piece {
  std::vector<ZEOMathPoint> onEdge, onOther;
  bool isInFace;  // else the line lies on an edge there
};

// For each part the edges of the others that lie nearer to it than the tolerance. One that only comes near and goes
// away again is left out: it is no border of a contact.
HRESULT FindEdgesNearOtherParts(const ZEOPolyBody& body, const ZEOPolyBodyOverlayOptions& options, double tolerance,
                                std::vector<Piece>& pieces);

// An edge through the points, with vertices of its own.
void AddLine(ZEOPolyBody& body, const std::vector<ZEOMathPoint>& points);

}  // namespace Contacts
