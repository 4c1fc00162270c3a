#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"

unsigned char ZEOShell::IsClosed() const {
  ZEOObjectNumbers sums;  // Of each edge: its orientations in the loops times those of the faces.
  int nbOpenEdges = 0;    // Those whose sum is not 0.
  for (int rank = 1; rank <= GetNbCells(); ++rank) {
    short ofFace = 1;
    const ZEOCell& face = *GetCell(rank, &ofFace);
    for (int k = 1; k <= face.GetNbDomains(); ++k) {
      short location = 0;
      const ZEODomain& loop = *face.GetDomain(k, &location);
      if (location == 2) continue;
      for (int position = 1; position <= loop.GetNbCells(); ++position) {
        short inLoop = 1;
        const ZEOCell* edge = loop.GetCell(position, &inLoop);
        int& sum = sums[*edge];
        if (sum != 0) --nbOpenEdges;
        sum += inLoop * ofFace;
        if (sum != 0) ++nbOpenEdges;
      }
    }
  }
  return GetNbCells() > 0 && nbOpenEdges == 0;
}
