#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;
class ZEOPolyFace;

// Makes the edges that are missing along the borders of faces. Faces on one parent mesh get common edges and vertices
// where their borders coincide. Existing edges stay.
class ZEO_KERNEL_API ZEOPolyBodyBoundingEdgesCreator {
 public:
  class ZEO_KERNEL_API VertexCreator {
   public:
    virtual ~VertexCreator();
    virtual unsigned char IsVertexToCreate(ZEOPolyBody* body, ZEOPolyFace* face, int meshVertex) = 0;
  };

  // Edges end where not exactly two border bars meet, at existing vertices, and where the creator says so. A border
  // without any of these gets two edges. The last argument is not used.
  HRESULT Run(ZEOPolyBody* body, VertexCreator* creator = nullptr, void* = nullptr);
};
