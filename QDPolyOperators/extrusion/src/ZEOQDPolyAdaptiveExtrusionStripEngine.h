#pragma once

#include <array>
#include <functional>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDPolyAdaptiveExtrusionProfile.h"
#include "ZEOQDPolyMovedWire.h"
#include "extrusion/ZEOQDPolyWireStripEngine.h"

// Builds one strip of an adaptive extrusion. Two chains of edges start at the ends of its guide, which is a wire or a
// vertex, and a copy of the guide is moved so that it ends where they do. Between straight chains, the strip is a
// ribbon. Beside a bent one, it is a planar face. If there is no such face, all vertices of the guide follow the
// chains, with a face between each two.
class ZEOQDPolyAdaptiveExtrusionStripEngine : public ZEOQDPolyWireStripEngine {
 public:
  // `direction` is kept where the guide is rotated. One of the chains may be empty.
  ZEOQDPolyAdaptiveExtrusionStripEngine(ZEOGeoPolyFactory& factory, ZEOBody& guide,
                                        const std::array<ZEOQDPolyEdgeChain, 2>& chains,
                                        const ZEOMathDirection& direction, ZEOSoftwareConfiguration* configuration);

  HRESULT Run(ZEOKVXJournalList* journal) override;

  // Returns the strip's border along a chain, starting at the guide.
  const ZEOQDPolyEdgeChain& GetLateralEdges(int side) const { return _Lateral[side]; }
  // Returns whether the strip is a single ribbon. It has then been checked already.
  bool IsOneRibbon() const { return _IsOneRibbon; }

  // The cells that the journal names as the sources of the guide's edges, in their order, or of a vertex. Empty if
  // these are the guide's own cells. In a row of strips, those of the first guide are passed from strip to strip, which
  // keeps the history short.
  ZEOListPtrZEOCell guideSources;
  // If a border is so bent that it encloses nothing in any plane, the face between its sides doesn't have to be planar.
  bool allowsBentFaces = false;
  // The next two options are for a strip that is the first and the last one. Legs of the guide run along the chains, so
  // the strip may have several pieces.
  bool hasLegsAlongChains = false;
  // Each point of the guide moves between the chains according to its position. No copy is rotated as a whole.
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
  bool IsInPlane(const ZEOListPtrZEOCell& edges);
  std::vector<std::array<ZEOMathPoint, 2>> FindEndsOnWay() const;
  HRESULT FindWay();
  std::vector<ZEOMathPoint> GetCorners(int side, double tolerance) const;
  ZEOQDPolyMovedWire::Lines GetMovedLines() const;
  HRESULT BuildLegByLeg();
  void FindBorder(ZEOQDPolyMovedWire& wire, const ZEOSetOfPtr& onFaces);
  HRESULT BuildRibbon();
  void DropLostEnds(const ZEOBody& ribbon);
  HRESULT Fill(int from, int to);
  ZEOBody* FillPlane(const Chain& border);
  struct Outline;
  ZEOBody* FillBetween(const Chain& side, const Chain& rest);
  ZEOBody* FillBarByBar(const Chain& border, int nbEdgesUp, const std::vector<std::vector<ZEOMathPoint>>& paths);
  ZEOBody* MakeFace(const Outline& outline, ZEOIPolyMesh& mesh, ZEOSurface* plane,
                    const std::function<int(std::size_t)>& getVertex);
  Chain GetRung(int rank);
  void AppendFaces(const ZEOBody& filled, const ZEOListPtrZEOCell& parents);

  const std::array<Chain, 2> _Chains;
  const ZEOMathDirection _Direction;
  ZEOKVXJournalList* _Journal = nullptr;

  ZEOWire* _Guide = nullptr;  // null for a vertex
  std::array<ZEOVertex*, 2> _GuideEnds{}, _ChainEnds{};
  std::array<bool, 2> _AreStraight{};
  Chain _Input, _Offset;                   // the edges of the strip on both wires
  std::vector<ZEOQDPolyEdgeChain> _Rungs;  // across the strip, at each vertex of the guide
  std::vector<char> _HasRung;
  std::vector<ZEOMathTransformation> _Way;  // moves of the guide between the chains, if its vertices follow them
  std::array<Chain, 2> _Lateral;
  ZEOQDPolyOrientedCells _Faces;
  bool _IsOneRibbon = false, _IsLegByLeg = false;
};
