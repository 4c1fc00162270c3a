#pragma once

#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOPolyBody;

namespace Arrangement {

// By face and edge, a number from 1 for the faces that hang together by edges: that of the first of them.
ZEOMapOfPtrToInt NumberShells(const ZEOPolyBody& body);

}  // namespace Arrangement
