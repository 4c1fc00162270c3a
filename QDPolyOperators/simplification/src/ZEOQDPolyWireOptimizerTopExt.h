#pragma once

#include <set>
#include <utility>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"

class PolyWirePointReducer;
class PolyWirePoints;

// Removes superfluous points from one edge after the other, and makes new wires with the edges that have changed.
class ZEOQDPolyWireOptimizerTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyWireOptimizerTopExt, "PolyWireOptimizer")

  ZEOQDPolyWireOptimizerTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body) {}

  struct Options {
    double chordalDeviation = -1.0;
    bool hasHighTolerance = false;
    bool hasAngularCriterion = false;
    bool mapsGeometry = ZEOQDPolyVars::qdpolywireoptimmapping != 0;
  };
  Options options;

  ZEOCell* ReadImage(ZEOCell& cell, ZEORawCollint* inputRanks, ZEORawCollint* outputRanks) const;
  ZEOWire* ReadImage(ZEOWire& wire) const;

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperTopExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  short GetRecordVersion() const override { return 5; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

 private:
  // An edge that has lost points, with the new one that replaces it.
  struct EdgeData {
    ZEOEdge* inputEdge = nullptr;
    ZEOEdge* newEdge = nullptr;
    int nbPoints = 0;                      // of the new edge
    int nbDegenerate = 0, nbColinear = 0;  // removed points
    // For the geometry mapping: the ranks of points on the old edge, and their ranks on the new one.
    ZEORawCollint LInputGeometryIndices, LOutputGeometryIndices;
  };

  bool HasChordalDeviation() const { return options.chordalDeviation > 0; }
  // Returns a reducer with the tolerances that follow from the options.
  PolyWirePointReducer ManageChordalDeviation() const;
  ZEOBody* BuildNewBody();
  bool OptimizeEdges(ZEOWire& wire, PolyWirePointReducer& reducer);
  void RestoreCrossingEdges();
  using Pairs = std::set<std::pair<void*, void*>>;
  Pairs FindCrossingEdges(bool areThinned) const;
  void BuildNewWire(ZEOWire& wire);
  void OptimizeEdge(ZEOEdge& edge, PolyWirePointReducer& reducer);
  void BuildNewEdge(ZEOEdge& edge, const PolyWirePoints& points, int nbDegenerate, int nbColinear);
  EdgeData& CreateEdgeData(ZEOEdge& edge, ZEOEdge& newEdge);
  static void BuildGeometryMapping(const PolyWirePoints& points, EdgeData& data);
  const EdgeData* FindEdgeData(const ZEOCell& edge) const;

  void DumpLyingOn(ZEOKVXOutput& out, const char* title, ZEOEdge* EdgeData::*edge) const;
  void DumpSummary(ZEOKVXOutput& out) const;
  bool CompareWithReference(ZEOKVXStream& reference, ZEOKVXOutput& report, short version) const;
  bool CompareWithInput(ZEOKVXOutput& report);

  ZEOBody& _Body;

  // The results of the last run.
  std::vector<EdgeData> _EdgeData;
  ZEOMapOfPtrToInt _PositionOfEdge;  // in this list, from 1
  ZEOMapOfPtrToPtr _NewWires;        // by input wire
  int _LargestDegenGroup = 0, _LargestColinGroup = 0;
};
