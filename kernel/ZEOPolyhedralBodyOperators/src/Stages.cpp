/*
 * Reports the result of a second stage in terms of the operands of the first. FirstStage keeps two
 * maps by the address of a cell in the intermediate body: one with all its sources, one with the
 * cell it was copied from unchanged. SecondStage looks up the sources it is given there,
 * multiplies the orientations of both stages and calls the caller's observer. It holds only
 * pointers to the first stages, so these must outlive it, with their records complete before the
 * second stage starts.
 */
#include "Stages.h"

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

namespace Arrangement {

// ---- First stage ----

const std::vector<FirstStage::Source>& FirstStage::GetSources(const ZEOPolyCell* cell) const {
  // Gives cells without a record an empty list that lives long enough to be returned by reference.
  static const std::vector<Source> none;
  const auto found = _sources.find(cell);
  return found != _sources.end() ? found->second : none;
}

// The pointer leads into the map. It stays valid when further cells are recorded, but not beyond
// the life of this object.
const FirstStage::Source* FirstStage::GetUnedited(const ZEOPolyCell* cell) const {
  const auto found = _unedited.find(cell);
  return found != _unedited.end() ? &found->second : nullptr;
}

void FirstStage::EndCell(ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator* sources) {
  // The filter compares the operator's own number, while the record gets the caller's:
  // FirstStage(1, 3) stores sources in operand 1 as operand 3 and passes over those in operand 2.
  // The iterator is used up afterwards.
  std::vector<Source>& list = _sources[cell];
  for (; !sources->End(); ++*sources)
    if (_operand == 0 || sources->GetOperandNumber() == _operand)
      list.push_back({GetNumber(sources->GetOperandNumber()), sources->GetOperand(), sources->GetCell(),
                      sources->GetOrientation()});
}

// Copies with other vertex numbers aren't recorded, because the second stage only has the vertex map of its own step.
void FirstStage::UneditedSurface(ZEOPolyFace& image, ZEOPolyFace& source, ZEOPolyBody& operand, int operandNumber,
                                 int orientation, const ZEOMapOfIntToInt* vertexMap) {
  if (!vertexMap) UneditedCell(image, source, operand, operandNumber, orientation);
}

void FirstStage::UneditedCell(ZEOPolyCell& image, ZEOPolyCell& source, ZEOPolyBody& operand, int operandNumber,
                              int orientation) {
  // There is one record for each cell, so a later report for the same image replaces the earlier
  // one.
  if (_operand == 0 || operandNumber == _operand)
    _unedited[&image] = {GetNumber(operandNumber), &operand, &source, orientation};
}

// ---- Second stage ----

const FirstStage* SecondStage::GetFirstStage(int operand) const {
  const auto found = _first.find(operand);
  return found != _first.end() ? found->second : nullptr;
}

// The result is a member that each call empties and fills again, so it must be used before the
// next call. The given iterator is run to its end.
ZEOPolyBodyOperandCellIterator* SecondStage::Translate(ZEOPolyBodyOperandCellIterator& sources) {
  _translated.RemoveAll();
  for (; !sources.End(); ++sources) {
    const FirstStage* first = GetFirstStage(sources.GetOperandNumber());
    if (!first) {
      _translated.Append(sources.GetOperandNumber(), sources.GetOperand(), sources.GetCell(), sources.GetOrientation());
      continue;
    }
    // One cell of the intermediate body may yield several sources, or none if the first stage
    // recorded none. Orientations multiply: reversed in both stages, -1 times -1, is 1 again.
    for (const FirstStage::Source& source : first->GetSources(sources.GetCell()))
      _translated.Append(source.operandNumber, source.operand, source.cell,
                         source.orientation * sources.GetOrientation());
  }
  return &_translated;
}

void SecondStage::EndVertex(ZEOPolyVertex* vertex, ZEOPolyBodyOperandCellIterator* sources) {
  _observer.EndVertex(vertex, Translate(*sources));
}
void SecondStage::EndEdge(ZEOPolyEdge* edge, ZEOPolyBodyOperandCellIterator* sources) {
  _observer.EndEdge(edge, Translate(*sources));
}
void SecondStage::EndFace(ZEOPolyFace* face, ZEOPolyBodyOperandCellIterator* sources) {
  _observer.EndFace(face, Translate(*sources));
}
void SecondStage::EndVolume(ZEOPolyVolume* volume, ZEOPolyBodyOperandCellIterator* sources) {
  _observer.EndVolume(volume, Translate(*sources));
}

// If the face comes from an intermediate body but wasn't an unchanged copy there, the observer
// isn't called. The vertex map can be passed on as it is, because the first stage only records
// surfaces whose vertex numbers stayed the same.
void SecondStage::UneditedSurface(ZEOPolyFace& image, ZEOPolyFace& source, ZEOPolyBody& operand, int operandNumber,
                                  int orientation, const ZEOMapOfIntToInt* vertexMap) {
  const FirstStage* stage = GetFirstStage(operandNumber);
  if (!stage)
    _observer.UneditedSurface(image, source, operand, operandNumber, orientation, vertexMap);
  else if (const FirstStage::Source* first = stage->GetUnedited(&source))
    _observer.UneditedSurface(image, *first->cell->CastToFace(), *first->operand, first->operandNumber,
                              orientation * first->orientation, vertexMap);
}
// As with surfaces, an edge counts as unedited only if both stages left it so; otherwise the
// observer hears nothing.
void SecondStage::UneditedCurves(ZEOPolyEdge& image, ZEOPolyEdge& source, ZEOPolyBody& operand, int operandNumber,
                                 int orientation) {
  const FirstStage* stage = GetFirstStage(operandNumber);
  if (!stage)
    _observer.UneditedCurves(image, source, operand, operandNumber, orientation);
  else if (const FirstStage::Source* first = stage->GetUnedited(&source))
    _observer.UneditedCurves(image, *first->cell->CastToEdge(), *first->operand, first->operandNumber,
                             orientation * first->orientation);
}
// Points carry no orientation, so only the source, its operand and the operand number are
// replaced.
void SecondStage::UneditedPoints(ZEOPolyVertex& image, ZEOPolyVertex& source, ZEOPolyBody& operand, int operandNumber) {
  const FirstStage* stage = GetFirstStage(operandNumber);
  if (!stage)
    _observer.UneditedPoints(image, source, operand, operandNumber);
  else if (const FirstStage::Source* first = stage->GetUnedited(&source))
    _observer.UneditedPoints(image, *first->cell->CastToVertex(), *first->operand, first->operandNumber);
}

}  // namespace Arrangement
