#pragma once

class ZEOPolyBody;

namespace Arrangement {

// Adds a face for each hole in the skin of a solid, or of what is to become one. The faces have no edges: their
// vertices lie on those around the hole.
void FillHoles(ZEOPolyBody& body);

}  // namespace Arrangement
