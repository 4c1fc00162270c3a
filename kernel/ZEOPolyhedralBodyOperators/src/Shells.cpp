#include "Shells.h"

#include <vector>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"

namespace Arrangement {

ZEOMapOfPtrToInt NumberShells(const ZEOPolyBody& body) {
  ZEOMapOfPtrToInt shellOf;  // of faces and edges
  for (int i = 1; i <= body.GetNbFaces(); ++i) {
    std::vector<const ZEOPolyFace*> faces = {body.GetFace(i)};
    while (!faces.empty()) {
      const ZEOPolyFace* face = faces.back();
      faces.pop_back();
      if (shellOf.Insert(face, i) != S_OK) continue;
      for (ZEOPolyFaceCellIterator it(face); it.GetEdge(); ++it) {
        if (shellOf.Insert(it.GetEdge(), i) != S_OK) continue;
        for (ZEOPolyCellOrbit* orbit = it.GetEdge()->GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit())
          for (ZEOPolyEdgeOrbitCurveIterator use(orbit); !use.End(); ++use)
            if (use.GetFaceOrbit()) faces.push_back(use.GetFaceOrbit()->GetCell()->CastToFace());
      }
    }
  }
  return shellOf;
}

}  // namespace Arrangement
