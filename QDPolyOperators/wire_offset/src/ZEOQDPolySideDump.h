#pragma once

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopObject.h"

// Writes a side as the dumps of wire offsets show it.
inline void ZEOQDPolyDumpSide(ZEOKVXOutput& out, short side) {
  if (side == ZEOSideRight) {
    out << " ZEOSideRight ";
  } else if (side == ZEOSideLeft) {
    out << " ZEOSideLeft ";
  } else if (side == ZEOSideFull) {
    out << " ZEOSideFull ";
  } else if (side == ZEOSideUnknown) {
    out << " ZEOSideUnknown ";
  } else {
    out << " Unexpected value = " << kvxsetw(4) << side;
  }
}
