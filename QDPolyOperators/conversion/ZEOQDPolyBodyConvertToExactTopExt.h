/*
 * Converts the wires and the vertices in space of a body to exact geometry. A run can first put
 * the wires into an intermediate body with fewer points, then converts them wire by wire and edge
 * by edge into the result. One edge may become a chain of several cells, so images are kept as
 * lists. The queries for domain images, cell images and created geometries read what the run
 * recorded, so they are of use only after it.
 */
#pragma once

#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"

class ZEOQDPolyWorkingObjects;

class ZEOQDPolyBodyConvertToExactTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyConvertToExactTopExt, "PolyBodyConvertToExact")

  ZEOQDPolyBodyConvertToExactTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body) {}

  void SetJournalType(int type) { _JournalType = type; }
  ZEODomain* GetDomainImage(const ZEODomain* source) const;
  const ZEOListPtrZEOCell& GetCellImages(const ZEOCell* source) const;
  const ZEOListPtrZEOGeometry& GetCreatedGeometries() const { return _CreatedGeometries; }

  int RunOperator() override;
  void Clear() override;
  void GetResultConversionStatus(unsigned char& converted) override { converted = 1; }
  unsigned char AuthorizeConversionToExactResult() override { return 1; }
  void RequireDefinitionOfInputAndOutputObjects() override { AddInputBody(&_Body, ZEOChangedInput); }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  // A body of wires with fewer points, and which cells and wires of the input its own ones stand for. What is not in
  // the map stands for itself.
  struct OptimizedWires {
    ZEOBody* body = nullptr;
    ZEOMapOfPtrToPtr sources;

    template <class T>
    T& GetSource(T& own) const {
      // The map holds untyped pointers and the cast checks nothing, so a cell or wire must be
      // entered with a source of its own type T.
      void* source = sources.Get(&own);
      return source ? *static_cast<T*>(source) : own;
    }
  };

  HRESULT ConvertVerticesInSpace(ZEOBody& result);
  HRESULT OptimizeWires(OptimizedWires& wires, ZEOQDPolyWorkingObjects& working) const;
  HRESULT ConvertWires(const OptimizedWires& wires, ZEOBody& result);
  HRESULT ConvertWire(const OptimizedWires& wires, const ZEOWire& wire, ZEOWire& result);
  HRESULT ConvertEdge(const OptimizedWires& wires, const ZEOEdge& edge, ZEOListPtrZEOCell& chain);
  ZEOVertex& ConvertVertex(ZEOVertex& source);
  void SetImages(ZEOCell& source, const ZEOListPtrZEOCell& images);
  void Report(ZEOCell& source, const ZEOListPtrZEOCell& images);

  ZEOBody& _Body;
  int _JournalType = ZEOKVXJournal::Creation;

  ZEOMapOfPtrToPtr _DomainImages;
  // Found by position through the next map, because a position stays valid when the vector
  // reallocates and a pointer to a list wouldn't.
  std::vector<ZEOListPtrZEOCell> _CellImages;
  ZEOMapOfPtrToInt _CellImagesOf;  // position of a cell's list
  ZEOListPtrZEOGeometry _CreatedGeometries;
};
