#pragma once

#include <unordered_map>
#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOGeoFactory;

// Cuts the edges of a wire body at points that lie on it within the resolution. Cut edges are replaced by new ones in
// the same direction. A point at the end of an edge cuts the wire at that vertex.
class ZEOWireCutter {
 public:
  struct Point {
    ZEOMathPoint position;
    ZEOVertex* origin;  // may be null
  };
  // Returns false if the body has an edge that can't be cut.
  static bool Cut(ZEOGeoFactory& factory, const ZEOBody& wire, const std::vector<Point>& points, ZEOWireCutter& result);

  // Removes the new edges that aren't used by any wire.
  void RemoveLoosePieces(ZEOGeoFactory& factory) const;

  // Returns the edges that replace a cut one, from its start to its end, or null if the edge isn't cut.
  const std::vector<ZEOEdge*>* GetPieces(const ZEOEdge& edge) const;
  // Returns whether the vertex is a cut. `origin` is that of the first point there.
  bool IsCut(const ZEOVertex& vertex, ZEOVertex** origin = nullptr) const;
  const std::vector<ZEOEdge*>& GetCutEdges() const { return _CutEdges; }

  // Edges in the order of a wire, each with its orientation there.
  using Chain = std::vector<std::pair<ZEOEdge*, short>>;
  // Returns the edges of the wire, with the pieces in place of cut edges.
  Chain GetChain(const ZEOWire& wire) const;
  static ZEOVertex* GetStart(const Chain::value_type& use);
  static ZEOVertex* GetEnd(const Chain::value_type& use);

 private:
  // A cut inside an edge.
  struct Place {
    double param;
    ZEOVertex* origin;
  };
  void CutEdge(ZEOGeoFactory& factory, ZEOEdge& edge, std::vector<Place>& places, double resolution);

  std::unordered_map<const ZEOVertex*, ZEOVertex*> _OriginOfCut;
  std::unordered_map<const ZEOEdge*, std::vector<ZEOEdge*>> _PiecesOfEdge;
  std::vector<ZEOEdge*> _CutEdges;  // in the order of the body
};
