/*
 * Gives an importer default answers about which cells it can reuse. The functions for vertices,
 * edges and faces narrow the result of RetrieveUntouchedCellToReuse to their type and give null
 * for another one. Unless a derived class knows better, orientations are unknown and no volumic
 * body is forced.
 */
#include "conversion/ZEOQDPolyImportCustomizer.h"

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOQDPolyImportCustomizer::~ZEOQDPolyImportCustomizer() = default;

ZEOVertex* ZEOQDPolyImportCustomizer::RetrieveUntouchedVertexToReuse(ZEOPolyVertex& polyVertex) const {
  return ZEOKVXCast<ZEOVertex>(RetrieveUntouchedCellToReuse(polyVertex));
}

ZEOEdge* ZEOQDPolyImportCustomizer::RetrieveUntouchedEdgeToReuse(ZEOPolyEdge& polyEdge, short* orientation) const {
  auto* edge = ZEOKVXCast<ZEOEdge>(RetrieveUntouchedCellToReuse(polyEdge));
  RetrieveOrientation(edge, orientation);
  return edge;
}

ZEOFace* ZEOQDPolyImportCustomizer::RetrieveUntouchedFaceToReuse(ZEOPolyFace& polyFace, short* orientation) const {
  auto* face = ZEOKVXCast<ZEOFace>(RetrieveUntouchedCellToReuse(polyFace));
  RetrieveOrientation(face, orientation);
  return face;
}

// The value 2 means unknown. It replaces whatever the lookup wrote if the cell is null or the
// lookup returns 0.
void ZEOQDPolyImportCustomizer::RetrieveOrientation(ZEOCell* cell, short* orientation) const {
  if (!orientation) return;
  if (!cell || !RetrieveRelativeOrientationForUntouchedCell(*cell, *orientation)) *orientation = 2;
}

unsigned char ZEOQDPolyImportCustomizer::RetrieveRelativeOrientationForUntouchedCell(ZEOCell&,
                                                                                     short& orientation) const {
  orientation = 2;
  return 0;
}

unsigned char ZEOQDPolyImportCustomizer::ForceToImportAVolumicBody(ZEOListPtrZEOBody* bodies) const {
  if (bodies) bodies->RemoveAll();
  return 0;
}
