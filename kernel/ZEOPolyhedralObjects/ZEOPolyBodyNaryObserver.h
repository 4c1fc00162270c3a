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

// Receives the sources of all cells that an algorithm on several bodies makes.
//
// Before the result is returned, the algorithm calls an End… function for each of its cells, with all sources in all
// operands; only cells that close or fill something have none. For a cell that was taken over unchanged, it calls an
// Unedited… function before that. Operands are counted from 1.
class ZEO_KERNEL_API ZEOPolyBodyNaryObserver {
 public:
  virtual ~ZEOPolyBodyNaryObserver();

  // The sources may have another dimension than the cell. There may be none.
  virtual void EndVertex(ZEOPolyVertex* vertex, ZEOPolyBodyOperandCellIterator* sources);
  virtual void EndEdge(ZEOPolyEdge* edge, ZEOPolyBodyOperandCellIterator* sources);
  virtual void EndFace(ZEOPolyFace* face, ZEOPolyBodyOperandCellIterator* sources);
  virtual void EndVolume(ZEOPolyVolume* volume, ZEOPolyBodyOperandCellIterator* sources);

  // `orientation` is 1 or -1: that of the image relative to the source. `vertexMap` maps vertices of the source mesh to
  // those of the image; null if the numbers are the same.
  virtual void UneditedSurface(ZEOPolyFace& image, ZEOPolyFace& source, ZEOPolyBody& operand, int operandNumber,
                               int orientation, const ZEOMapOfIntToInt* vertexMap);
  virtual void UneditedCurves(ZEOPolyEdge& image, ZEOPolyEdge& source, ZEOPolyBody& operand, int operandNumber,
                              int orientation);
  virtual void UneditedPoints(ZEOPolyVertex& image, ZEOPolyVertex& source, ZEOPolyBody& operand, int operandNumber);

  // Called if the operand is a part (see `ZEOPolyBody::SetPart`) and the face meets nothing there: only the whole body
  // shows whether the face is in the result.
  virtual void LeftOut(ZEOPolyFace& source, ZEOPolyBody& operand);

  // `Begins` and `Ends` enclose the reports.
  virtual void Begins();
  virtual void Result();
  virtual void Ends();

  // For observers that treat all cells alike: by default, each End… function calls `EndCell`, and each Unedited…
  // function calls `UneditedCell`. The orientation of a vertex is 1.
  virtual void EndCell(ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator* sources);
  virtual void UneditedCell(ZEOPolyCell& image, ZEOPolyCell& source, ZEOPolyBody& operand, int operandNumber,
                            int orientation);
};
