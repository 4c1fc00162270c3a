#pragma once

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOPolyBody;
class ZEOPolyFace;

// Creates missing edges along the borders of faces. Faces on the same parent mesh get common edges and vertices where
// their borders coincide. Existing edges are kept.
class ZEO_KERNEL_API ZEOPolyBodyBoundingEdgesCreator {
 public:
  class ZEO_KERNEL_API VertexCreator {
   public:
    virtual ~VertexCreator();
    virtual unsigned char IsVertexToCreate(ZEOPolyBody* body, ZEOPolyFace* face, int meshVertex) = 0;
  };

  // Edges end where the number of border bars isn't 2, at existing vertices, and where the creator wants a vertex. A
  // border without any of these gets two edges. The last argument isn't used.
  HRESULT Run(ZEOPolyBody* body, VertexCreator* creator = nullptr, void* = nullptr);
};
