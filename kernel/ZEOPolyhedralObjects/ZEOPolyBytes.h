#pragma once

#include <cstdint>

#include "ZEOSysTS/ZEOExport.h"

class ZEOByteReader;
class ZEOByteWriter;
class ZEOIPolyCurve;
class ZEOIPolyMesh;
class ZEOIPolySurface;

// Content that is common to the files of polyhedral bodies and the records of operators.

// Write and read the canonical curve or surface that a polyline or mesh approximates, or that there is none. Reading
// attaches it; invalid content makes the reader fail.
ZEO_KERNEL_API void ZEOPolyPutSupport(ZEOByteWriter& writer, const ZEOIPolyCurve& curve);
ZEO_KERNEL_API void ZEOPolyPutSupport(ZEOByteWriter& writer, const ZEOIPolySurface& surface);
ZEO_KERNEL_API void ZEOPolyGetSupport(ZEOByteReader& reader, ZEOIPolyCurve& curve);
ZEO_KERNEL_API void ZEOPolyGetSupport(ZEOByteReader& reader, ZEOIPolySurface& surface);

// Limits the gaps in the numbering of the meshes in one record. Meshes are arrays indexed by these numbers: without a
// limit, a single damaged number could make them huge.
class ZEOPolyNumberGaps {
 public:
  // Returns whether a mesh may have `count` vertices or triangles with numbers up to `highest`. Each of them allows
  // some more gaps.
  bool Take(std::uint32_t count, std::uint32_t highest) {
    constexpr std::int64_t GapsPerNumber = 16;
    _left += GapsPerNumber * count - (highest - count);
    return highest < INT32_MAX && _left >= 0;
  }

 private:
  std::int64_t _left = 1 << 22;
};

// Write and read vertices, with the layers of the mesh, and triangles, all with their numbers. Reading fills an empty
// mesh that has the same layers.
ZEO_KERNEL_API void ZEOPolyPutMesh(ZEOByteWriter& writer, const ZEOIPolyMesh& mesh);
ZEO_KERNEL_API void ZEOPolyGetMesh(ZEOByteReader& reader, ZEOIPolyMesh& mesh, ZEOPolyNumberGaps& gaps);
