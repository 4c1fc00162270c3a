#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"

unsigned char ZEOShell::IsClosed() const {
  ZEOObjectNumbers sums;  // by edge: sum of its orientations in the loops times those of the faces
  int nbOpenEdges = 0;    // edges whose sum isn't 0
  for (int rank = 1; rank <= GetNbCells(); ++rank) {
    short ofFace = 1;
    const ZEOCell& face = *GetCell(rank, &ofFace);
    for (const auto& [loop, location] : face.GetLocatedDomains()) {
      if (location == ZEOLocationInside) continue;
      for (const auto& [edge, inLoop] : loop->GetOrientedCells()) {
        int& sum = sums[*edge];
        if (sum != 0) --nbOpenEdges;
        sum += inLoop * ofFace;
        if (sum != 0) ++nbOpenEdges;
      }
    }
  }
  return GetNbCells() > 0 && nbOpenEdges == 0;
}
