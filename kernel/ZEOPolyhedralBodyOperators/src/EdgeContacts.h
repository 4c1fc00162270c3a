#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOPolyBody;
class ZEOPolyBodyOverlayOptions;

// Where the parts of a body come near each other. A part is what hangs together by edges.
namespace Contacts {

using Line = std::vector<ZEOMathPoint>;

// Where edges run over the faces of another part, nearer than the tolerance. An edge that only comes near and goes away
// again is left out: it is no border of a contact.
HRESULT FindLinesOnOtherParts(const ZEOPolyBody& body, const ZEOPolyBodyOverlayOptions& options, double tolerance,
                              std::vector<Line>& lines);

// An edge through the points, with vertices of its own.
void AddLine(ZEOPolyBody& body, const Line& points);

}  // namespace Contacts
