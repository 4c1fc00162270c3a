#pragma once

#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOEdge;
class ZEOFace;

// A border wire of faces to minimise: a ring of edges, each with what lies beyond it. Edges and vertices count from 0
// and round the ring; edge k leads from vertex k to vertex k + 1.
struct WireDatasForStopMinim {
  // The edge borders a face to keep, none of the given faces, or a face of a stopper. Or the face to minimise is one
  // along which nothing is cut.
  enum class Kind { Keep, Free, Stopper, Minim };

  struct Edge {
    ZEOEdge* edge = nullptr;
    short orientation = 1;  // in the wire
    Kind kind = Kind::Free;
    double anchoringLength = 0;
    const ZEOFace* face = nullptr;          // to minimise
    std::vector<ZEOMathPoint> points;       // along the wire, from vertex to vertex
    std::vector<ZEOMathDirection> normals;  // of the face there, into the matter
  };
  // As many edges as `count`, from `first` on.
  struct Run {
    int first, count;
    int GetEnd() const { return first + count; }  // the vertex behind it
  };
  // A point of an edge on a way along the wire. Vertices come twice, with either edge.
  struct Station {
    const Edge* edge;
    int rank;  // in the lists of the edge
    bool isFirst, isLast;
    const ZEOMathPoint& GetPoint() const { return edge->points[rank]; }
    const ZEOMathDirection& GetNormal() const { return edge->normals[rank]; }
  };

  int GetSize() const { return static_cast<int>(edges.size()); }
  const Edge& GetEdge(int k) const { return edges[(k % GetSize() + GetSize()) % GetSize()]; }
  const ZEOMathPoint& GetVertex(int k) const { return GetEdge(k).points.front(); }

  // The longest stretches of edges of a kind. One that goes on across the start of the wire comes first.
  std::vector<Run> FindRuns(Kind kind) const;
  // Those along faces to keep, where gaps up to the length belong to the runs.
  std::vector<Run> MergeNearbyPartsOfBoundaryFromRef(double length) const;
  bool IsWhole(const std::vector<Run>& runs) const { return !runs.empty() && runs[0].count == GetSize(); }
  // Between that run and the next one.
  Run GetGapBehind(const std::vector<Run>& runs, int run) const;

  // The way from a vertex over so many edges, forward with the sense 1, backward with -1.
  std::vector<Station> GetWay(int vertex, int nbEdges, int sense) const;
  // The same as a polyline.
  std::vector<ZEOMathPoint> GetPolyline(int vertex, int nbEdges, int sense) const;

  std::vector<Edge> edges;

 private:
  std::vector<Run> FindRuns(const std::vector<bool>& isMarked) const;
};

// The edges of a border wire along faces to keep as one polyline, which tells how far along them a point lies.
class ReferenceWire {
 public:
  // Runs whose ends are nearer to each other than the length hang together.
  ReferenceWire(const WireDatasForStopMinim& wire, double bridgedLength);

  struct Projection {
    ZEOMathPoint point, foot;
    double distance = 0;  // between them
    double length = 0;    // of the wire up to the foot
  };
  Projection ProjectPointOnRefWire(const ZEOMathPoint& point) const;
  // From one length to another; the shorter way when the wire is closed.
  double GetWay(double from, double to) const;

 private:
  struct Leg {
    ZEOMathPoint from, to;
    double length;  // of the wire before it
  };
  void AddLeg(const ZEOMathPoint& from, const ZEOMathPoint& to);

  std::vector<Leg> _Legs;
  double _Length = 0;
  bool _IsClosed;
  ZEOBoxTree _Tree;
  std::vector<int> _LegAt;  // at each place of the tree
};
