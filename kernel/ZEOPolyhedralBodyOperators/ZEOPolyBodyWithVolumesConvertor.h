#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOMathTransformation;
class ZEOPolyBody;
class ZEOPolyBodyNaryObserver;
class ZEOSoftwareConfiguration;

// Adds volumes to a body whose faces divide space completely. The caller knows for each face which volumes lie on its
// two sides. Which sides bound a volume together then follows from counting the sides at each edge. Angles decide only
// where counting can't, because they are unreliable where thin layers lie on each other.
class ZEO_KERNEL_API ZEOPolyBodyWithVolumesConvertor {
 public:
  void SetSoftwareConfiguration(ZEOSoftwareConfiguration*) {}

  // Sets, for each face, the number of the volume behind it (from which the normals of its triangles point away), and
  // of the one in front of it. 0 or no entry means none. One number may stand for several volumes that aren't
  // connected.
  void SetSides(const ZEOMapOfPtrToInt& behind, const ZEOMapOfPtrToInt& front) {
    _behind = behind;
    _front = front;
  }

  // The result is a copy with volumes. Each of its faces has one source, and shares the mesh of that source unless
  // there is a transformation. Returns E_FAIL if no sides were set, or if they don't close any volume.
  [[nodiscard]] HRESULT Run(ZEOPolyBody* body, const ZEOMathTransformation* transformation, ZEOPolyBody*& result,
                            ZEOPolyBodyNaryObserver* observer);

 private:
  ZEOMapOfPtrToInt _behind, _front;
};
