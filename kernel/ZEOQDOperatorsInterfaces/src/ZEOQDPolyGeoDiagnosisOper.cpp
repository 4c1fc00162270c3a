/*
 * Looks for places where the polyhedral geometry of a body turns back on itself by less than 10
 * degrees. Run checks the faces for neighbouring triangles that fold onto each other, and on the
 * way collects the triangles beside each edge in _Beside. Then it checks the edges for folds at
 * their inner points, and uses _Beside to find blades, where triangles around an edge nearly
 * coincide. The finds can be read as cells with counts, or as bodies made on demand.
 */
#include "ZEOQDOperatorsInterfaces/ZEOQDPolyGeoDiagnosisOper.h"

#include <array>
#include <unordered_map>
#include <vector>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurfaceVertexLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshBars.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// Returns whether the angle between two vectors from the same point is less than 10 degrees.
bool DoFold(const ZEOMathVector& one, const ZEOMathVector& two) {
  constexpr double Cosine = 0.984807753012208;
  // Multiplying by the lengths avoids a division, and a zero vector never folds because 0 > 0 is
  // false. (1, 0, 0) and (1, 0.1, 0) fold: 1 is greater than about 0.99.
  return one * two > Cosine * one.Norm() * two.Norm();
}

using Bar = std::array<ZEOMathPoint, 2>;

// Returns the perpendicular from the bar to the point.
ZEOMathVector GetWayAcross(const Bar& bar, const ZEOMathPoint& point) {
  const ZEOMathVector along = bar[1] - bar[0], way = point - bar[0];
  // Subtracts the part along the bar. For the bar from (0, 0, 0) to (4, 0, 0) and the point (1, 2,
  // 0), this takes away 4 / 16 of the bar and leaves (0, 2, 0).
  return way - (way * along) / (along * along) * along;
}

class GeoDiagnosis : public ZEOQDPolyGeoDiagnosisOper {
 public:
  GeoDiagnosis(ZEOGeoPolyFactory& factory, ZEOBody& body) : _Factory(factory), _Body(body) {}

  int Run() override {
    // Clears the finds of an earlier run, so that they don't add up.
    _Blades = _FoldedEdges = _FoldedFaces = {};
    _Beside.clear();
    // The faces must come first, because CheckEdge reads what they put into _Beside.
    for (ZEOCell* face : _Body.GetCells(2)) CheckFace(static_cast<ZEOFace&>(*face));
    for (ZEOCell* edge : _Body.GetCells(1)) CheckEdge(static_cast<ZEOEdge&>(*edge));
    return 0;
  }

  // May also be called after Run, as the bodies are made when they are asked for.
  void EnableBodiesOfFoldElements() override { _MakesBodies = true; }
  HRESULT GetBladeEdges(ZEOListPtrZEOCell& cells, ZEORawCollint* counts) override { return _Blades.Get(cells, counts); }
  HRESULT GetFoldedEdges(ZEOListPtrZEOCell& cells, ZEORawCollint* counts) override {
    return _FoldedEdges.Get(cells, counts);
  }
  HRESULT GetFoldedFaces(ZEOListPtrZEOCell& cells, ZEORawCollint* counts) override {
    return _FoldedFaces.Get(cells, counts);
  }
  ZEOBody* GetResultBodyOfBladeBars() override { return CreateBody(_Blades); }
  ZEOBody* GetResultBodyOfFoldPoints() override { return CreateBody(_FoldedEdges); }
  ZEOBody* GetResultBodyOfFoldBars() override { return CreateBody(_FoldedFaces); }

 private:
  struct Finds {
    ZEOListPtrZEOCell cells;
    ZEORawCollint counts;
    std::vector<Bar> places;  // a point has two equal ends

    void Add(ZEOCell& cell, const std::vector<Bar>& ofCell) {
      // Cells without finds aren't listed. The counts run parallel to the cells, and places holds
      // the finds of all cells one after the other: counts 2 and 3 mean five places.
      if (ofCell.empty()) return;
      cells.Append(&cell);
      counts.Append(static_cast<int>(ofCell.size()));
      places.insert(places.end(), ofCell.begin(), ofCell.end());
    }
    HRESULT Get(ZEOListPtrZEOCell& found, ZEORawCollint* howOften) const {
      found = cells;
      if (howOften) *howOften = counts;
      return cells.Size() > 0 ? S_OK : S_FALSE;
    }
  };

  // Finds the folds inside a face, and collects the triangles beside its edges.
  void CheckFace(ZEOFace& face) {
    const ZEOGeoPolySurface* surface = face.GetPolySurface();
    if (!surface) return;
    const ZEOIPolyMesh& mesh = *surface->GetMesh();
    const ZEOPolyMeshView view = mesh.GetView();
    const ZEOPolyMeshBars bars(mesh);
    std::vector<Bar> folds;
    for (int half = 0; half < bars.GetNbHalves(); ++half) {
      const int opposite = bars.GetOpposite(half);
      // Handles a bar between two triangles once, from the half with the smaller number.
      if (opposite < half) continue;
      const Bar bar{view.position[bars.GetStart(half)], view.position[bars.GetEnd(half)]};
      const auto getWay = [&](int side) {
        // The half after this one ends at the third corner of the triangle.
        return GetWayAcross(bar, view.position[bars.GetEnd(ZEOPolyMeshBars::Next(side))]);
      };
      // In a flat mesh the two perpendiculars point in opposite directions. If they point nearly
      // the same way, one triangle lies over the other.
      if (DoFold(getWay(half), getWay(opposite))) folds.push_back(bar);
    }
    _FoldedFaces.Add(face, folds);

    for (const auto& [loop, location] : face.GetLocatedDomains()) {
      if (loop->GetDimension() != 1) continue;
      for (const auto& [edge, inLoop] : loop->GetOrientedCells<ZEOEdge>()) CollectBeside(face, *edge, inLoop);
    }
  }

  void CollectBeside(const ZEOFace& face, const ZEOEdge& edge, short inLoop) {
    short orientation = 1;
    const auto* curve = ZEOKVXCast<ZEOGeoPolyCurveOnSurface>(edge.GetCurveOnFace(face, inLoop, &orientation));
    const ZEOIPolySurfaceVertexLine* line = curve ? curve->GetVertexLine() : nullptr;
    if (!line) return;
    const ZEOPolyMeshView view = face.GetPolySurface()->GetMesh()->GetView();
    const int nbBars = line->GetNbVertices() - 1;
    std::vector<std::vector<ZEOMathVector>>& beside = _Beside[&edge];
    // The faces around an edge add to the same entry; resizing to the same number of bars keeps
    // what earlier faces put there.
    beside.resize(nbBars);
    ZEORawCollint sides[2];
    line->GetTriangles(&sides[0], &sides[1]);
    for (int rank = 1; rank <= nbBars; ++rank) {
      const int start = line->GetVertexId(rank), end = line->GetVertexId(rank + 1);
      for (const ZEORawCollint& side : sides) {
        // There is no triangle on this side of the bar.
        if (side[rank] <= 0) continue;
        for (const int corner : view.GetVertices(side[rank])) {
          if (corner == start || corner == end) continue;
          // Ranks follow the curve, but entries run from the start of the edge. With four bars,
          // rank 1 goes to entry 0, or to entry 3 if the curve runs backwards.
          beside[orientation == 1 ? rank - 1 : nbBars - rank].push_back(
              GetWayAcross({view.position[start], view.position[end]}, view.position[corner]));
        }
      }
    }
  }

  void CheckEdge(ZEOEdge& edge) {
    const ZEOListValZEOMathPoint points = edge.GetPolyPoints();
    if (points.Size() == 0) return;
    std::vector<Bar> folds, blades;
    // Ranks start at 1, and the two ends are left out since they have one neighbour: five points
    // are checked at 2, 3 and 4.
    for (int rank = 2; rank < points.Size(); ++rank) {
      const ZEOMathPoint& point = points[rank];
      if (DoFold(points[rank - 1] - point, points[rank + 1] - point)) folds.push_back({point, point});
    }
    _FoldedEdges.Add(edge, folds);

    const std::vector<std::vector<ZEOMathVector>>& beside = _Beside[&edge];
    for (int rank = 1; rank <= std::ssize(beside) && rank < points.Size(); ++rank) {
      const std::vector<ZEOMathVector>& ways = beside[rank - 1];
      bool isBlade = false;
      for (std::size_t i = 0; i < ways.size(); ++i) {
        // Compares all pairs, as more than two triangles can meet at a bar. The bar still counts
        // once.
        for (std::size_t k = 0; k < i; ++k) isBlade |= DoFold(ways[i], ways[k]);
      }
      if (isBlade) blades.push_back({points[rank], points[rank + 1]});
    }
    _Blades.Add(edge, blades);
  }

  // Creates an edge for each bar, or a vertex for each point.
  ZEOBody* CreateBody(const Finds& finds) {
    if (!_MakesBodies || finds.places.empty()) return nullptr;
    const auto createVertex = [&](const ZEOMathPoint& place) {
      ZEOVertex* vertex = _Factory.CreateVertex();
      vertex->SetGeometry(_Factory.CreatePoint(*ZEORef<ZEOPolyPoint>(ZEOPolyPoint::New(place))));
      return vertex;
    };
    ZEOBody* body = _Factory.CreateBody();
    for (const Bar& bar : finds.places) {
      ZEODomain* domain = nullptr;
      // Told apart by address, so the argument must be the member itself and not a copy.
      if (&finds == &_FoldedEdges) {
        domain = _Factory.CreateVertexInVolume(*createVertex(bar[0]));
      } else {
        ZEOEdge* edge = _Factory.CreateEdge();
        edge->SetVertex(*createVertex(bar[0]), 1);
        edge->SetVertex(*createVertex(bar[1]), -1);
        edge->SetGeometry(_Factory.CreateCurve(*ZEORef(ZEOPolyCreatePolyLine({bar[0], bar[1]}))), 1);
        // Each bar gets its own wire and vertices, even if it touches the next one.
        domain = _Factory.CreateWire();
        domain->AddCell(*edge, 1);
      }
      body->AddDomain(*domain);
    }
    return body;
  }

  ZEOGeoPolyFactory& _Factory;
  ZEOBody& _Body;
  bool _MakesBodies = false;
  Finds _Blades, _FoldedEdges, _FoldedFaces;
  // By edge, and by bar from its start: the perpendiculars from the bar to the triangles around it.
  std::unordered_map<const ZEOEdge*, std::vector<std::vector<ZEOMathVector>>> _Beside;
};

}  // namespace

ZEOQDPolyGeoDiagnosisOper* ZEOCreatePolyGeoDiagnosisOper(ZEOGeoFactory* factory, ZEOSoftwareConfiguration*,
                                                         ZEOBody* body) {
  // Without a polyhedral factory the caller gets null instead of an operator.
  ZEOGeoPolyFactory* polyFactory = ZEOGeoPolyFactory::GetPolyFactory(factory, 1);
  return polyFactory && body ? new GeoDiagnosis(*polyFactory, *body) : nullptr;
}
