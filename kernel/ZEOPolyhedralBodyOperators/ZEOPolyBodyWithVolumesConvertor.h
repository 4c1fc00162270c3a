#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOMathTransformation;
class ZEOPolyBody;
class ZEOPolyBodyNaryObserver;
class ZEOSoftwareConfiguration;

// Gives volumes to a body of faces that part space completely: the caller knows for each face what lies on its sides,
// and which sides bound a volume together follows from counting. Angles, which tell nothing where thin layers lie on
// each other, decide only where counting cannot.
class ZEO_KERNEL_API ZEOPolyBodyWithVolumesConvertor {
 public:
  void SetSoftwareConfiguration(ZEOSoftwareConfiguration*) {}

  // The number of the volume behind each face, from which the normals of its triangles point away, and of the one in
  // front of it; 0 or no entry for none. A number may stand for several volumes that don't hang together.
  void SetSides(const ZEOMapOfPtrToInt& behind, const ZEOMapOfPtrToInt& front) {
    _behind = behind;
    _front = front;
  }

  // The result is a copy with volumes, in which every face has its one source, and its mesh unless the body is moved.
  // E_FAIL without sides and where they close no volume.
  [[nodiscard]] HRESULT Run(ZEOPolyBody* body, const ZEOMathTransformation* transformation, ZEOPolyBody*& result,
                            ZEOPolyBodyNaryObserver* observer);

 private:
  ZEOMapOfPtrToInt _behind, _front;
};
