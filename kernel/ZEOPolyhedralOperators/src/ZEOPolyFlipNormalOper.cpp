/*
 * Hands the reversal to the mesh itself; a null mesh gives E_FAIL.
 */
#include "ZEOPolyhedralOperators/ZEOPolyFlipNormalOper.h"

#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"

HRESULT ZEOPolyFlipNormalOper::Run(ZEOIPolyMesh* mesh) { return mesh ? mesh->Flip(1) : E_FAIL; }
