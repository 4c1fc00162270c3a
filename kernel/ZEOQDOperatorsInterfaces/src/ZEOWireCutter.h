#pragma once

#include <unordered_map>
#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPoint.h"

class ZEOGeoFactory;

// Cuts the edges of a wire body at points that lie on it within the resolution. Cut edges get new ones in their place,
// which run alike; a point at the end of an edge cuts the wire at that vertex.
class ZEOWireCutter {
 public:
  struct Point {
    ZEOMathPoint position;
    ZEOVertex* origin;  // May be null.
  };
  // No when the body holds an edge that cannot be cut.
  static bool Cut(ZEOGeoFactory& factory, const ZEOBody& wire, const std::vector<Point>& points, ZEOWireCutter& result);

  // Removes the new edges that went into no wire.
  void RemoveLoosePieces(ZEOGeoFactory& factory) const;

  // The edges in place of a cut one, from its start to its end; null for an edge that stays.
  const std::vector<ZEOEdge*>* GetPieces(const ZEOEdge& edge) const;
  // Is the vertex a cut? Its origin is that of the first point there.
  bool IsCut(const ZEOVertex& vertex, ZEOVertex** origin = nullptr) const;
  const std::vector<ZEOEdge*>& GetCutEdges() const { return _CutEdges; }

  // Edges in the order of a wire, each with its orientation there.
  using Chain = std::vector<std::pair<ZEOEdge*, short>>;
  // The wire with the pieces in place of its cut edges.
  Chain GetChain(const ZEOWire& wire) const;
  static ZEOVertex* GetStart(const Chain::value_type& use);
  static ZEOVertex* GetEnd(const Chain::value_type& use);

 private:
  // A place inside an edge.
  struct Place {
    double param;
    ZEOVertex* origin;
  };
  void CutEdge(ZEOGeoFactory& factory, ZEOEdge& edge, std::vector<Place>& places, double resolution);

  std::unordered_map<const ZEOVertex*, ZEOVertex*> _OriginOfCut;
  std::unordered_map<const ZEOEdge*, std::vector<ZEOEdge*>> _PiecesOfEdge;
  std::vector<ZEOEdge*> _CutEdges;  // In the order of the body.
};
