#pragma once

#include <vector>

class ZEOPolyArrangement;

namespace Arrangement {

// In which sense a rule keeps the patches of surfaces, by their numbers: as wished, 1 or -1, unless they must be turned
// to agree with their neighbours. Where just two of them meet, they share the edge only then. Of what hangs together
// the patches of the lowest operand stay as wished. 0 is wished for all that is no surface.
std::vector<short> GetAgreeingSenses(const ZEOPolyArrangement& arrangement, std::vector<short> wished);

// How a rule keeps a bar of wires: as the first of them runs. 0 for one beside faces.
short GetSenseOfWire(const ZEOPolyArrangement& arrangement, int bar);

}  // namespace Arrangement
