#pragma once

#include <array>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDPolyAdaptiveExtrusionProfile.h"
#include "ZEOQDPolyMovedWire.h"
#include "extrusion/ZEOQDPolyWireStripEngine.h"

// Builds one strip of an adaptive extrusion. Two chains of edges leave the ends of its guide, a wire or a vertex, and a
// copy of the guide is moved so that it ends where they do. Beside a straight chain the strip is a ribbon, beside a
// bent one a planar face. Where there is none, all vertices of the guide follow the chains, with a face between each
// two.
class ZEOQDPolyAdaptiveExtrusionStripEngine : public ZEOQDPolyWireStripEngine {
 public:
  // The direction is kept where the guide turns. Chains may be empty, but not both.
  ZEOQDPolyAdaptiveExtrusionStripEngine(ZEOGeoPolyFactory& factory, ZEOBody& guide,
                                        const std::array<ZEOQDPolyEdgeChain, 2>& chains,
                                        const ZEOMathDirection& direction, ZEOSoftwareConfiguration* configuration);

  HRESULT Run(ZEOKVXJournalList* journal) override;

  // The strip's border along each chain, from the guide on.
  const ZEOQDPolyEdgeChain& GetLateralEdges(int side) const { return _Lateral[side]; }
  // Ribbons check themselves.
  bool IsOneRibbon() const { return _IsOneRibbon; }

  // What the journal names as the sources of the guide's edges, in their order, or of a vertex: empty for the guide's
  // own cells. Those of the first guide in a row of strips go from strip to strip, so that nothing has a long history.
  ZEOListPtrZEOCell guideSources;
  // Where a border is so bent that it encloses nothing in any plane, the face between its sides needn't be planar.
  bool allowsBentFaces = false;
  // These two are for a strip that is the first and the last one. Legs of the guide run along the chains: it may fall
  // into pieces there.
  bool hasLegsAlongChains = false;
  // Each point of the guide moves between the chains by its share of the way; no copy is turned as a whole.
  bool bendsGuide = false;

 private:
  using Chain = ZEOQDPolyEdgeChain;

  HRESULT ReadInputs();
  bool IsStraight(const Chain& chain, const ZEOMathPoint& from, const ZEOMathPoint& to) const;
  HRESULT FindMove(const ZEOMathPoint from[2], const ZEOMathPoint to[2], ZEOMathTransformation& transformation) const;
  HRESULT BuildOffsetWire();
  Chain DuplicateChain(const Chain& chain, ZEOVertex& start, int journalInfo);
  ZEOBody* MakeWire(const Chain& chain);

  bool AreChainsOnLegs() const;
  HRESULT BuildStrip();
  bool IsBesidePlanarFace(int side);
  HRESULT FindWay();
  std::vector<ZEOMathPoint> GetCorners(int side, double tolerance) const;
  ZEOQDPolyMovedWire::Lines GetMovedLines() const;
  HRESULT BuildLegByLeg();
  void FindBorder(ZEOQDPolyMovedWire& wire, const ZEOSetOfPtr& onFaces);
  HRESULT BuildRibbon();
  void DropLostEnds(const ZEOBody& ribbon);
  HRESULT Fill(int from, int to);
  ZEOBody* FillPlane(const Chain& border);
  ZEOBody* FillBetween(const Chain& side, const Chain& rest);
  Chain GetRung(int rank);
  void AppendFaces(const ZEOBody& filled, const ZEOListPtrZEOCell& parents);

  const std::array<Chain, 2> _Chains;
  const ZEOMathDirection _Direction;
  ZEOKVXJournalList* _Journal = nullptr;

  ZEOWire* _Guide = nullptr;  // Null for a vertex.
  std::array<ZEOVertex*, 2> _GuideEnds{}, _ChainEnds{};
  std::array<bool, 2> _AreStraight{};
  Chain _Input, _Offset;                   // The edges of the strip on both wires.
  std::vector<ZEOQDPolyEdgeChain> _Rungs;  // Across the strip, at each vertex of the guide.
  std::vector<char> _HasRung;
  std::vector<ZEOMathTransformation> _Way;  // Of the guide between the chains, where its vertices follow them.
  std::array<Chain, 2> _Lateral;
  ZEOQDPolyOrientedCells _Faces;
  bool _IsOneRibbon = false, _IsLegByLeg = false;
};
