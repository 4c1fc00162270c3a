#pragma once

#include <unordered_map>
#include <vector>

#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"

// For operators that make their result in two stages, with an intermediate body. The caller's observer gets the second
// stage as if the intermediate body had never existed. All operands count from 1 here, as for observers:
//
//   FirstStage first;
//   one.BuildBody(…, between.Out(), &first);
//   SecondStage second(first, 1, observer);   // the intermediate body is operand 1 of `two`
//   two.BuildBody(…, result, &second);
namespace Arrangement {

// Records the sources of the cells of the intermediate body.
class FirstStage : public ZEOPolyBodyNaryObserver {
 public:
  // Only records sources in one operand; 0 means all. If the caller's observer has another number for that operand, it
  // is `number`.
  explicit FirstStage(int operand = 0, int number = 0) : _operand(operand), _number(number) {}

  struct Source {
    int operandNumber;
    ZEOPolyBody* operand;
    ZEOPolyCell* cell;
    int orientation;
  };
  const std::vector<Source>& GetSources(const ZEOPolyCell* cell) const;
  // Returns the cell that was copied unchanged, or null.
  const Source* GetUnedited(const ZEOPolyCell* cell) const;

  void EndCell(ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator* sources) override;
  void UneditedSurface(ZEOPolyFace& image, ZEOPolyFace& source, ZEOPolyBody& operand, int operandNumber,
                       int orientation, const ZEOMapOfIntToInt* vertexMap) override;
  void UneditedCell(ZEOPolyCell& image, ZEOPolyCell& source, ZEOPolyBody& operand, int operandNumber,
                    int orientation) override;

 private:
  int GetNumber(int operand) const { return _number ? _number : operand; }

  int _operand, _number;
  std::unordered_map<const ZEOPolyCell*, std::vector<Source>> _sources;
  std::unordered_map<const ZEOPolyCell*, Source> _unedited;
};

// Replaces cells of the intermediate body by their sources from the first stage, and passes them on to the observer.
class SecondStage : public ZEOPolyBodyNaryObserver {
 public:
  // `between` is the number of the intermediate body among the operands of the second stage.
  SecondStage(const FirstStage& first, int between, ZEOPolyBodyNaryObserver& observer)
      : SecondStage({{between, &first}}, observer) {}
  // For several intermediate bodies, each by its operand number.
  SecondStage(std::unordered_map<int, const FirstStage*> first, ZEOPolyBodyNaryObserver& observer)
      : _first(std::move(first)), _observer(observer) {}

  void EndVertex(ZEOPolyVertex* vertex, ZEOPolyBodyOperandCellIterator* sources) override;
  void EndEdge(ZEOPolyEdge* edge, ZEOPolyBodyOperandCellIterator* sources) override;
  void EndFace(ZEOPolyFace* face, ZEOPolyBodyOperandCellIterator* sources) override;
  void EndVolume(ZEOPolyVolume* volume, ZEOPolyBodyOperandCellIterator* sources) override;
  void UneditedSurface(ZEOPolyFace& image, ZEOPolyFace& source, ZEOPolyBody& operand, int operandNumber,
                       int orientation, const ZEOMapOfIntToInt* vertexMap) override;
  void UneditedCurves(ZEOPolyEdge& image, ZEOPolyEdge& source, ZEOPolyBody& operand, int operandNumber,
                      int orientation) override;
  void UneditedPoints(ZEOPolyVertex& image, ZEOPolyVertex& source, ZEOPolyBody& operand, int operandNumber) override;
  void Begins() override { _observer.Begins(); }
  void Result() override { _observer.Result(); }
  void Ends() override { _observer.Ends(); }

 private:
  // Returns null if the operand isn't an intermediate body.
  const FirstStage* GetFirstStage(int operand) const;
  ZEOPolyBodyOperandCellIterator* Translate(ZEOPolyBodyOperandCellIterator& sources);

  std::unordered_map<int, const FirstStage*> _first;  // by operand
  ZEOPolyBodyNaryObserver& _observer;
  ZEOPolyBodyOperandCellIterator _translated;
};

}  // namespace Arrangement
