#include <algorithm>

#include "ZEOPolyhedralObjects/ZEOPolyBodyGeoCheckerObserver.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyUnaryObserver.h"

ZEOPolyBodyNaryObserver::~ZEOPolyBodyNaryObserver() = default;
void ZEOPolyBodyNaryObserver::EndVertex(ZEOPolyVertex*, ZEOPolyBodyOperandCellIterator*) {}
void ZEOPolyBodyNaryObserver::EndEdge(ZEOPolyEdge*, ZEOPolyBodyOperandCellIterator*) {}
void ZEOPolyBodyNaryObserver::EndFace(ZEOPolyFace*, ZEOPolyBodyOperandCellIterator*) {}
void ZEOPolyBodyNaryObserver::EndVolume(ZEOPolyVolume*, ZEOPolyBodyOperandCellIterator*) {}
void ZEOPolyBodyNaryObserver::UneditedSurface(ZEOPolyFace&, ZEOPolyFace&, ZEOPolyBody&, int, int,
                                              const ZEOMapOfIntToInt*) {}
void ZEOPolyBodyNaryObserver::UneditedCurves(ZEOPolyEdge&, ZEOPolyEdge&, ZEOPolyBody&, int, int) {}
void ZEOPolyBodyNaryObserver::UneditedPoints(ZEOPolyVertex&, ZEOPolyVertex&, ZEOPolyBody&, int) {}
void ZEOPolyBodyNaryObserver::Begins() {}
void ZEOPolyBodyNaryObserver::Result() {}
void ZEOPolyBodyNaryObserver::Ends() {}

ZEOPolyBodyUnaryObserver::~ZEOPolyBodyUnaryObserver() = default;
void ZEOPolyBodyUnaryObserver::UneditedSurface(ZEOPolyFace&, ZEOPolyFace&, int) {}
void ZEOPolyBodyUnaryObserver::UneditedCurves(ZEOPolyEdge&, ZEOPolyEdge&, int) {}
void ZEOPolyBodyUnaryObserver::UneditedPoints(ZEOPolyVertex&, ZEOPolyVertex&) {}
void ZEOPolyBodyUnaryObserver::Image(ZEOPolyCell*, ZEOPolyCell*) {}

void ZEOPolyBodyGeoCheckerObserver::AddIntersection(ZEOPolyFace*, int, ZEOPolyFace*, int) {}
unsigned char ZEOPolyBodyGeoCheckerObserver::Progress(double) { return 1; }

void ZEOPolyBodyOperandCellIterator::Append(int operandNumber, ZEOPolyBody* operand, ZEOPolyCell* cell,
                                            int orientation) {
  const bool isThere = std::any_of(_sources.begin(), _sources.end(), [&](const Source& source) {
    return source.cell == cell && source.operandNumber == operandNumber;
  });
  if (!isThere) _sources.push_back({operandNumber, operand, cell, orientation});
}

void ZEOPolyBodyOperandCellIterator::RemoveAll() {
  _sources.clear();
  _position = 0;
}
