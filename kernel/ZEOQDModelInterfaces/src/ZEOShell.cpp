#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"

unsigned char ZEOShell::IsClosed() const {
  ZEOMapOfPtrToInt sums;  // Of each edge: its orientations in the loops times those of the faces.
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
        sums.Set(edge, sums.Get(edge) + inLoop * ofFace);
      }
    }
  }
  for (ZEOMapOfPtrToInt::Iterator sum(sums); !sum.End(); ++sum) {
    if (sum.GetData() != 0) return 0;
  }
  return GetNbCells() > 0;
}
