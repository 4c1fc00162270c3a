#pragma once

#include <vector>

class ZEOPolyArrangement;

namespace Arrangement {

// Returns the orientations in which a rule keeps the patches of surfaces. They are as wished (1 or -1), except that
// patches are reversed to agree with their neighbours. Where just two patches meet, they can only share an edge if they
// agree. Among connected patches, those of the lowest operand keep their wish. For patches that aren't part of a
// surface, `wished` is 0.
std::vector<short> GetAgreeingSenses(const ZEOPolyArrangement& arrangement, std::vector<short> wished);

// Returns how a rule keeps a bar of wires: in the direction of the first wire. Returns 0 if the bar lies beside faces,
// even if none of them is kept. Edges of faces that were lost are no wires.
short GetSenseOfWire(const ZEOPolyArrangement& arrangement, int bar);

}  // namespace Arrangement
