#pragma once

#include <cstdint>

#include "ZEOSysTS/ZEOExport.h"

class ZEOByteReader;
class ZEOByteWriter;
class ZEOIPolyCurve;
class ZEOIPolyMesh;
class ZEOIPolySurface;

// Content that the files of polyhedral bodies and the records of operators share.

// The canonical curve or surface on which a polyline or mesh lies, or that there is none. Reading attaches it; what
// makes no sense makes the reader fail.
ZEO_KERNEL_API void ZEOPolyPutSupport(ZEOByteWriter& writer, const ZEOIPolyCurve& curve);
ZEO_KERNEL_API void ZEOPolyPutSupport(ZEOByteWriter& writer, const ZEOIPolySurface& surface);
ZEO_KERNEL_API void ZEOPolyGetSupport(ZEOByteReader& reader, ZEOIPolyCurve& curve);
ZEO_KERNEL_API void ZEOPolyGetSupport(ZEOByteReader& reader, ZEOIPolySurface& surface);

// Numbers that the meshes of one record may leave out. Meshes are arrays by number: without a bound, one damaged number
// would make them huge.
class ZEOPolyNumberGaps {
 public:
  // May a mesh have so many vertices or triangles with numbers up to the highest one? Each of them allows some more
  // gaps.
  bool Take(std::uint32_t count, std::uint32_t highest) {
    constexpr std::int64_t GapsPerNumber = 16;
    _left += GapsPerNumber * count - (highest - count);
    return highest < INT32_MAX && _left >= 0;
  }

 private:
  std::int64_t _left = 1 << 22;
};

// Vertices with the layers that the mesh has, and triangles, all with their numbers. Reading fills an empty mesh that
// has these layers.
ZEO_KERNEL_API void ZEOPolyPutMesh(ZEOByteWriter& writer, const ZEOIPolyMesh& mesh);
ZEO_KERNEL_API void ZEOPolyGetMesh(ZEOByteReader& reader, ZEOIPolyMesh& mesh, ZEOPolyNumberGaps& gaps);
