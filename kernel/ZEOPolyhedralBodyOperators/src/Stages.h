#pragma once

#include <unordered_map>
#include <vector>

#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"

// For operators that make their result in two stages, with a body of their own between them. The caller's observer
// hears the second stage as if that body had never been. All operands count from 1 here, as observers do:
//
//   FirstStage first;
//   one.BuildBody(…, between.Out(), &first);
//   SecondStage second(first, 1, observer);   // the body is operand 1 of `two`
//   two.BuildBody(…, result, &second);
namespace Arrangement {

// Remembers where the cells of the body between come from.
class FirstStage : public ZEOPolyBodyNaryObserver {
 public:
  // Only what comes from one operand; 0: from all. The caller's observer may know it by another number.
  explicit FirstStage(int operand = 0, int number = 0) : _operand(operand), _number(number) {}

  struct Source {
    int operandNumber;
    ZEOPolyBody* operand;
    ZEOPolyCell* cell;
    int orientation;
  };
  const std::vector<Source>& GetSources(const ZEOPolyCell* cell) const;
  // The cell that it took over unchanged, or null.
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

// Puts the sources of the first stage in the places of the cells of the body between.
class SecondStage : public ZEOPolyBodyNaryObserver {
 public:
  // The body between is that operand of the second stage.
  SecondStage(const FirstStage& first, int between, ZEOPolyBodyNaryObserver& observer)
      : SecondStage({{between, &first}}, observer) {}
  // For several bodies between.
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
  // Null for an operand that is the caller's own.
  const FirstStage* GetFirstStage(int operand) const;
  ZEOPolyBodyOperandCellIterator* Translate(ZEOPolyBodyOperandCellIterator& sources);

  std::unordered_map<int, const FirstStage*> _first;  // by operand
  ZEOPolyBodyNaryObserver& _observer;
  ZEOPolyBodyOperandCellIterator _translated;
};

}  // namespace Arrangement
