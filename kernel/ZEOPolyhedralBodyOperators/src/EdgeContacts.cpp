/*
 * Finds lines of contact by laying edges onto the faces of shells that they come near. For each
 * shell, the near edges are copied into a body of wires and the faces into a body of their own,
 * and the overlay of both reports to an observer. This adds up the pieces of one edge at a time
 * and passes them on only if they are long enough together. It closes an edge when the next one
 * begins, so the last one has to be finished by the caller.
 */
#include "EdgeContacts.h"

#include <algorithm>
#include <array>
#include <unordered_map>

#include "Shells.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyEdgeOverlaying.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyEdgeUse.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"

namespace Contacts {

namespace {

Line GetPoints(const ZEOIPolyCurve& curve) {
  Line points(curve.GetNbVertices());
  for (std::size_t i = 0; i < points.size(); ++i) curve.GetVertexPosition(static_cast<int>(i) + 1, points[i]);
  return points;
}

double GetLength(const ZEOIPolyCurve& curve) { return curve.GetVertexLength(curve.GetNbVertices()); }

// Collects the lines on the support, edge by edge.
class Gathering : public ZEOPolyBodyEdgeOverlaying::Observer {
 public:
  Gathering(std::vector<Line>& lines, double tolerance, double resolution)
      : _lines(lines), _tolerance(tolerance), _resolution(resolution) {}

  HRESULT OverlayVertex(ZEOPolyCell&, const Point&) override { return S_OK; }
  HRESULT OverlayEdge(ZEOPolyCell& edge, ZEOIPolyCurve& onMesh, ZEOPolyCell& support, const Point&,
                      const Point&) override {
    // Pieces of an edge have to arrive in succession. Otherwise each run of them would be measured
    // against the limit by itself.
    if (&edge != _edge) {
      Finish();
      _edge = &edge;
    }
    // Pieces along edges of the support count for the length too, though only those inside faces
    // are collected.
    _length += GetLength(onMesh);
    if (support.GetDimension() == 2) _inFaces.push_back(GetPoints(onMesh));
    return S_OK;
  }

  void Finish() {
    const double whole = _edge ? GetLength(*ZEOPolyGetAnyCurve(*_edge->CastToEdge())) : 0.0;
    // With tolerance 0.1 and a small resolution, an edge of length 10 needs more than 0.2 on the
    // support, one of length 0.3 more than 0.15. Before the first edge both lengths are 0, so
    // nothing passes.
    if (_length > std::max(_resolution, std::min(2 * _tolerance, whole / 2))) {
      std::ranges::move(_inFaces, std::back_inserter(_lines));
    }
    _edge = nullptr;
    _length = 0.0;
    _inFaces.clear();
  }

 private:
  std::vector<Line>& _lines;
  const double _tolerance, _resolution;
  ZEOPolyCell* _edge = nullptr;  // the edge whose pieces are being received
  double _length = 0.0;          // total length of its pieces
  std::vector<Line> _inFaces;    // its pieces that don't lie on an edge of the support
};

// Makes a body of the faces, with the same meshes.
ZEORef<ZEOPolyBody> MakeShell(const std::vector<ZEOPolyFace*>& faces) {
  // Copies are looked up by their originals, so that neighbouring faces share edges and vertices
  // as before and the shell stays connected.
  ZEORef<ZEOPolyBody> shell(ZEOPolyBody::NewNative(0));
  std::unordered_map<const ZEOPolyCell*, ZEOPolyVertex*> vertices;
  std::unordered_map<const ZEOPolyCell*, ZEOPolyEdge*> edges;
  const auto getVertex = [&](const ZEOPolyVertex* vertex) {
    ZEOPolyVertex*& copy = vertices[vertex];
    return copy ? copy : copy = shell->MakeVertex();
  };
  for (const ZEOPolyFace* face : faces) {
    ZEOPolyFace* copy = shell->MakeFace(face->GetSurface());
    for (ZEOPolyFaceCellIterator it(face); it.GetEdge(); ++it) {
      ZEOPolyEdge*& edge = edges[it.GetEdge()];
      if (!edge)
        edge = shell->MakeEdge(getVertex(it.GetEdge()->GetStartVertex()), getVertex(it.GetEdge()->GetEndVertex()));
      shell->FaceAddEdge(copy, edge, it.GetSurfaceVertexLine(), 0);
    }
  }
  Poly::SetSkinType(shell.Get());
  return shell;
}

}  // namespace

// There must be at least one point. A closed line gets two vertices at the same place.
void AddLine(ZEOPolyBody& body, const Line& points) {
  const ZEORef<ZEOPolyLine> line(ZEOPolyLine::New(1, 0, 0));
  for (const ZEOMathPoint& point : points) line->AppendVertex(point);
  body.MakeEdge(line.Get(), Poly::MakeVertex(&body, points.front()), Poly::MakeVertex(&body, points.back()));
}

HRESULT FindLinesOnOtherShells(const ZEOPolyBody& body, const ZEOPolyBodyOverlayOptions& options, double tolerance,
                               std::vector<Line>& lines) {
  ZEOPolyBodyOverlayOptions overlay = options;
  overlay.SetOverlayTolerance(tolerance);
  const Arrangement::NearEdgeFinder finder(std::array{&body});
  for (const auto& [shell, faces] : finder.GetShells()) {
    const auto near = finder.FindNear(shell, tolerance);
    if (near.empty()) continue;
    const ZEORef<ZEOPolyBody> wires(ZEOPolyBody::NewNative(0));
    for (const auto* edge : near) AddLine(*wires, edge->points);
    Gathering gathering(lines, tolerance, options.GetQDTolerance().GetResolution());
    // On failure, lines from shells already done stay in `lines`.
    if (ZEOPolyBodyEdgeOverlaying(overlay).Run(MakeShell(faces).Get(), nullptr, wires.Get(), nullptr, gathering) < 0) {
      return E_FAIL;
    }
    gathering.Finish();
  }
  return S_OK;
}

}  // namespace Contacts
