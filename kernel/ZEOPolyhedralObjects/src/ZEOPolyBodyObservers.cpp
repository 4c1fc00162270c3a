/*
 * Supplies the default behaviour of the observers, most of which does nothing, and keeps the list
 * of source cells that is passed to the n-ary one. In the n-ary observer the callbacks for a
 * particular type of cell forward to `EndCell` or `UneditedCell`. A derived class can therefore
 * handle all types in one place or override the callback of one type, which then no longer reaches
 * the general method unless it calls it.
 */
#include <algorithm>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoCheckerObserver.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyUnaryObserver.h"

ZEOPolyBodyNaryObserver::~ZEOPolyBodyNaryObserver() = default;
void ZEOPolyBodyNaryObserver::EndVertex(ZEOPolyVertex* vertex, ZEOPolyBodyOperandCellIterator* sources) {
  EndCell(vertex, sources);
}
void ZEOPolyBodyNaryObserver::EndEdge(ZEOPolyEdge* edge, ZEOPolyBodyOperandCellIterator* sources) {
  EndCell(edge, sources);
}
void ZEOPolyBodyNaryObserver::EndFace(ZEOPolyFace* face, ZEOPolyBodyOperandCellIterator* sources) {
  EndCell(face, sources);
}
void ZEOPolyBodyNaryObserver::EndVolume(ZEOPolyVolume* volume, ZEOPolyBodyOperandCellIterator* sources) {
  EndCell(volume, sources);
}
void ZEOPolyBodyNaryObserver::EndCell(ZEOPolyCell*, ZEOPolyBodyOperandCellIterator*) {}
void ZEOPolyBodyNaryObserver::UneditedSurface(ZEOPolyFace& image, ZEOPolyFace& source, ZEOPolyBody& operand,
                                              int operandNumber, int orientation, const ZEOMapOfIntToInt*) {
  // The map isn't forwarded, so an observer that needs it must override this method and not
  // `UneditedCell`.
  UneditedCell(image, source, operand, operandNumber, orientation);
}
void ZEOPolyBodyNaryObserver::UneditedCurves(ZEOPolyEdge& image, ZEOPolyEdge& source, ZEOPolyBody& operand,
                                             int operandNumber, int orientation) {
  UneditedCell(image, source, operand, operandNumber, orientation);
}
void ZEOPolyBodyNaryObserver::UneditedPoints(ZEOPolyVertex& image, ZEOPolyVertex& source, ZEOPolyBody& operand,
                                             int operandNumber) {
  // Points come without an orientation, so the general method receives 1.
  UneditedCell(image, source, operand, operandNumber, 1);
}
void ZEOPolyBodyNaryObserver::UneditedCell(ZEOPolyCell&, ZEOPolyCell&, ZEOPolyBody&, int, int) {}
void ZEOPolyBodyNaryObserver::LeftOut(ZEOPolyFace&, ZEOPolyBody&) {}
void ZEOPolyBodyNaryObserver::Begins() {}
void ZEOPolyBodyNaryObserver::Result() {}
void ZEOPolyBodyNaryObserver::Ends() {}

ZEOPolyBodyUnaryObserver::~ZEOPolyBodyUnaryObserver() = default;
void ZEOPolyBodyUnaryObserver::UneditedSurface(ZEOPolyFace&, ZEOPolyFace&, int) {}
void ZEOPolyBodyUnaryObserver::UneditedCurves(ZEOPolyEdge&, ZEOPolyEdge&, int) {}
void ZEOPolyBodyUnaryObserver::UneditedPoints(ZEOPolyVertex&, ZEOPolyVertex&) {}
void ZEOPolyBodyUnaryObserver::Image(ZEOPolyCell*, ZEOPolyCell*) {}

void ZEOPolyBodyGeoCheckerObserver::AddIntersection(ZEOPolyFace*, int, ZEOPolyFace*, int) {}
// Returns 1 whatever progress is reported.
unsigned char ZEOPolyBodyGeoCheckerObserver::Progress(double) { return 1; }

void ZEOPolyBodyOperandCellIterator::Append(int operandNumber, ZEOPolyBody* operand, ZEOPolyCell* cell,
                                            int orientation) {
  // A source is identified by its cell and operand number together. The same cell is accepted
  // again for another operand, but a repetition for the same operand is ignored even if its
  // orientation differs: after orientation 1, a second call with -1 leaves 1 in place.
  const bool isThere = std::any_of(_sources.begin(), _sources.end(), [&](const Source& source) {
    return source.cell == cell && source.operandNumber == operandNumber;
  });
  if (!isThere) _sources.push_back({operandNumber, operand, cell, orientation});
}

void ZEOPolyBodyOperandCellIterator::RemoveAll() {
  _sources.clear();
  // The position must go back together with the list, or a refilled list would be read from the
  // middle.
  _position = 0;
}
