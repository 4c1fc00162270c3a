#pragma once

#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"

class ZEOEdge;
class ZEOFace;

// A border wire of faces to minimise: a ring of edges, each with what lies beyond it. Edges and vertices are numbered
// from 0, and numbers continue around the ring. Edge k leads from vertex k to vertex k + 1.
struct WireDatasForStopMinim {
  // What lies beyond an edge: a face to keep, none of the given faces, or a face of a stopper. Along edges of the kind
  // `Minim`, nothing is cut.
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
  // Consecutive edges: `count` of them, from `first` on.
  struct Run {
    int first, count;
    int GetEnd() const { return first + count; }  // the vertex behind it
  };
  // A point of an edge on a path along the wire. Vertices occur twice, once with each edge.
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

  // Returns the longest runs of edges of this kind. A run that continues across the start of the wire comes first.
  std::vector<Run> FindRuns(Kind kind) const;
  // Returns the runs along faces to keep, which include gaps up to `length`.
  std::vector<Run> MergeNearbyPartsOfBoundaryFromRef(double length) const;
  bool IsWhole(const std::vector<Run>& runs) const { return !runs.empty() && runs[0].count == GetSize(); }
  // Returns the edges between this run and the next one.
  Run GetGapBehind(const std::vector<Run>& runs, int run) const;

  // Returns the path from a vertex along `nbEdges` edges: forwards with the sense 1, backwards with -1.
  std::vector<Station> GetPath(int vertex, int nbEdges, int sense) const;
  // Returns the path as a polyline, see `GetPath`.
  std::vector<ZEOMathPoint> GetPolyline(int vertex, int nbEdges, int sense) const;

  std::vector<Edge> edges;

 private:
  std::vector<Run> FindRuns(const std::vector<bool>& isMarked) const;
};

// The edges of a border wire along faces to keep, as one polyline. It measures how far along these edges a point lies.
class ReferenceWire {
 public:
  // Runs whose ends are nearer to each other than `bridgedLength` are connected.
  ReferenceWire(const WireDatasForStopMinim& wire, double bridgedLength);

  struct Projection {
    ZEOMathPoint point, foot;
    double distance = 0;  // between them
    double length = 0;    // of the wire up to the foot
  };
  Projection ProjectPointOnRefWire(const ZEOMathPoint& point) const;
  // Returns the distance from one length to another, the shorter way round if the wire is closed.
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
  std::vector<int> _LegAt;  // by position in the tree
};
