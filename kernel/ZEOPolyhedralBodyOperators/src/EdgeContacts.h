#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOPolyBody;
class ZEOPolyBodyOverlayOptions;

// Finds where the shells of a body come near each other. A shell consists of faces that are connected by edges.
namespace Contacts {

using Line = std::vector<ZEOMathPoint>;

// Returns the lines along which edges run over the faces of another shell, nearer than the tolerance. Edges that only
// come near and leave again are left out, because they don't bound a contact.
HRESULT FindLinesOnOtherShells(const ZEOPolyBody& body, const ZEOPolyBodyOverlayOptions& options, double tolerance,
                               std::vector<Line>& lines);

// Adds an edge through the points, with its own vertices.
void AddLine(ZEOPolyBody& body, const Line& points);

}  // namespace Contacts
