#pragma once

#include "ZEOSysTS/ZEOExport.h"

class ZEOMapOfIntToInt;
class ZEOPolyBody;
class ZEOPolyBodyOperandCellIterator;
class ZEOPolyCell;
class ZEOPolyEdge;
class ZEOPolyFace;
class ZEOPolyVertex;
class ZEOPolyVolume;

// Learns from an algorithm on several bodies where the cells of its result come from.
//
// Before the result is handed out, every cell of it is told by its End…, with all its sources in all operands; only
// what closes or fills has none. A cell that was taken over unchanged is told by Unedited… before. Operands count
// from 1.
class ZEO_KERNEL_API ZEOPolyBodyNaryObserver {
 public:
  virtual ~ZEOPolyBodyNaryObserver();

  // The sources may have another dimension than the cell, or be none.
  virtual void EndVertex(ZEOPolyVertex* vertex, ZEOPolyBodyOperandCellIterator* sources);
  virtual void EndEdge(ZEOPolyEdge* edge, ZEOPolyBodyOperandCellIterator* sources);
  virtual void EndFace(ZEOPolyFace* face, ZEOPolyBodyOperandCellIterator* sources);
  virtual void EndVolume(ZEOPolyVolume* volume, ZEOPolyBodyOperandCellIterator* sources);

  // Orientation 1 or -1: image against source. The map leads from source to image vertices of the mesh; null when the
  // numbers are the same.
  virtual void UneditedSurface(ZEOPolyFace& image, ZEOPolyFace& source, ZEOPolyBody& operand, int operandNumber,
                               int orientation, const ZEOMapOfIntToInt* vertexMap);
  virtual void UneditedCurves(ZEOPolyEdge& image, ZEOPolyEdge& source, ZEOPolyBody& operand, int operandNumber,
                              int orientation);
  virtual void UneditedPoints(ZEOPolyVertex& image, ZEOPolyVertex& source, ZEOPolyBody& operand, int operandNumber);

  // The operand is a part, and the face meets nothing there: only the whole body tells whether it stands in the result.
  virtual void LeftOut(ZEOPolyFace& source, ZEOPolyBody& operand);

  // Frame the reports.
  virtual void Begins();
  virtual void Result();
  virtual void Ends();

  // For observers that treat all cells alike: unless they are overridden, each End… calls the first of these, and each
  // Unedited… the second one. The orientation of a vertex is 1.
  virtual void EndCell(ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator* sources);
  virtual void UneditedCell(ZEOPolyCell& image, ZEOPolyCell& source, ZEOPolyBody& operand, int operandNumber,
                            int orientation);
};
