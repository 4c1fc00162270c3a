#pragma once

class ZEOPolyBody;

namespace Arrangement {

// Adds a face for each hole in the skin of a solid, or of a body that will become one. The faces have no edges: their
// vertices coincide with those around the hole.
void FillHoles(ZEOPolyBody& body);

}  // namespace Arrangement
