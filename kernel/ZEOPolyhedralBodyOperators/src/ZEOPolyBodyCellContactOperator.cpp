#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyCellContactOperator.h"

#include <algorithm>
#include <map>
#include <unordered_map>
#include <vector>

#include "Shells.h"
#include "Stages.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyEdgeOverlaying.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyEdgeUse.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"

namespace {

std::vector<ZEOMathPoint> GetPoints(const ZEOIPolyCurve& curve) {
  std::vector<ZEOMathPoint> points(curve.GetNbVertices());
  for (std::size_t i = 0; i < points.size(); ++i) curve.GetVertexPosition(static_cast<int>(i) + 1, points[i]);
  return points;
}

double GetLength(const std::vector<ZEOMathPoint>& points) {
  double length = 0.0;
  for (std::size_t i = 1; i < points.size(); ++i) length += points[i].DistanceTo(points[i - 1]);
  return length;
}

ZEOMathBox GetBox(const std::vector<ZEOMathPoint>& points) {
  ZEOMathBox box;
  for (const ZEOMathPoint& point : points) box.Add(point);
  return box;
}

void AddLine(ZEOPolyBody& body, const std::vector<ZEOMathPoint>& points) {
  const ZEORef<ZEOPolyLine> line(ZEOPolyLine::New(1, 0, 0));
  for (const ZEOMathPoint& point : points) line->AppendVertex(point);
  body.MakeEdge(line.Get(), Poly::MakeVertex(&body, points.front()), Poly::MakeVertex(&body, points.back()));
}

// Gathers what lies on faces of the support. An edge that only comes near and goes away again is no border of a
// contact.
class Drawing : public ZEOPolyBodyEdgeOverlaying::Observer {
 public:
  Drawing(ZEOPolyBody& lines, double tolerance, double resolution)
      : _lines(lines), _tolerance(tolerance), _resolution(resolution) {}

  HRESULT OverlayVertex(ZEOPolyCell&, const Point&) override { return S_OK; }
  HRESULT OverlayEdge(ZEOPolyCell& edge, ZEOIPolyCurve& onMesh, ZEOPolyCell& support, const Point&,
                      const Point&) override {
    if (&edge != _edge) Finish();
    _edge = &edge;
    std::vector<ZEOMathPoint> points = GetPoints(onMesh);
    _length += GetLength(points);
    if (support.GetDimension() == 2) _pieces.push_back(std::move(points));
    return S_OK;
  }

  void Finish() {
    if (_edge) {
      const double whole = GetLength(GetPoints(*ZEOPolyGetAnyCurve(*_edge->CastToEdge())));
      if (_length > std::max(_resolution, std::min(2 * _tolerance, whole / 2))) {
        for (const auto& points : _pieces) AddLine(_lines, points);
      }
    }
    _edge = nullptr;
    _length = 0.0;
    _pieces.clear();
  }

 private:
  ZEOPolyBody& _lines;
  const double _tolerance, _resolution;
  const ZEOPolyCell* _edge = nullptr;  // the one whose pieces are coming
  double _length = 0.0;
  std::vector<std::vector<ZEOMathPoint>> _pieces;
};

// A body of some faces, which share their meshes with the old ones.
ZEORef<ZEOPolyBody> MakePart(const std::vector<ZEOPolyFace*>& faces) {
  ZEORef<ZEOPolyBody> part(ZEOPolyBody::NewNative(0));
  std::unordered_map<const ZEOPolyCell*, ZEOPolyVertex*> vertices;
  std::unordered_map<const ZEOPolyCell*, ZEOPolyEdge*> edges;
  const auto getVertex = [&](const ZEOPolyVertex* vertex) {
    ZEOPolyVertex*& copy = vertices[vertex];
    return copy ? copy : copy = part->MakeVertex();
  };
  for (const ZEOPolyFace* face : faces) {
    ZEOPolyFace* copy = part->MakeFace(face->GetSurface());
    for (ZEOPolyFaceCellIterator it(face); it.GetEdge(); ++it) {
      ZEOPolyEdge*& edge = edges[it.GetEdge()];
      if (!edge)
        edge = part->MakeEdge(getVertex(it.GetEdge()->GetStartVertex()), getVertex(it.GetEdge()->GetEndVertex()));
      part->FaceAddEdge(copy, edge, it.GetSurfaceVertexLine(), 0);
    }
  }
  Poly::SetSkinType(part.Get());
  return part;
}

// The faces of operand 1, divided by the lines of operand 2.
class ImprintRule : public ZEOPolyArrangementRule {
 public:
  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    return static_cast<short>(arrangement.GetOrientationOn(patch, 1));
  }
  short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const override {
    const auto sources = arrangement.GetBarSources(bar);
    const auto isOwn = [](const auto& source) { return source.operand == 1 && source.cell->GetDimension() == 1; };
    const auto own = std::ranges::find_if(sources, isOwn);
    if (own != sources.end()) return static_cast<short>(own->orientation);
    return std::ranges::any_of(sources, [](const auto& source) { return source.operand == 2; });
  }
  unsigned char KeepVertex(const ZEOPolyArrangement& arrangement, int vertex) const override {
    return arrangement.IsLoneVertex(vertex);
  }
  unsigned char HasVolumes(const ZEOPolyArrangement&) const override { return 0; }
};

// The body with divided faces, and for its cells those that they come from. Volumes are made anew around their faces.
class Imprint {
 public:
  explicit Imprint(ZEOPolyBody& source) : _source(source) {}

  // Takes the divided faces, which know where they come from.
  HRESULT Make(ZEOPolyBody& faces, const Arrangement::FirstStage& sources) {
    ZEOMapOfPtrToPtr copies;
    const HRESULT code = ZEOPolyBodyCopier(4).DoCopy(&faces, _body.Out(), nullptr, nullptr, nullptr, &copies, nullptr,
                                                     _source.IsInVolumeMode());
    if (code < 0) return code;
    const auto follow = [&](int count, auto getCell) {
      for (int i = 1; i <= count; ++i) {
        ZEOPolyCell* copy = nullptr;
        copies.Locate(getCell(i), copy);
        _cells.push_back({copy, sources.GetSources(getCell(i))});
        for (const auto& from : _cells.back().sources) _images[from.cell].emplace_back(copy, from.orientation);
      }
    };
    follow(faces.GetNbVertices(), [&](int i) -> ZEOPolyCell* { return faces.GetVertex(i); });
    follow(faces.GetNbEdges(), [&](int i) -> ZEOPolyCell* { return faces.GetEdge(i); });
    follow(faces.GetNbFaces(), [&](int i) -> ZEOPolyCell* { return faces.GetFace(i); });
    for (int i = 1; i <= _source.GetNbVolumes(); ++i) MakeVolume(*_source.GetVolume(i));
    ZEORef<ZEOPolyBodyAttributes> old, own;
    _source.GetAttributes(old.Out());
    _body->GetAttributes(own.Out());
    for (int dimension = 0; dimension <= 3; ++dimension) {
      own->SetDomainAttribute(dimension, old->GetDomainAttribute(dimension));
    }
    return S_OK;
  }

  void Report(ZEOPolyBodyNaryObserver& observer) const {
    observer.Begins();
    for (const Cell& cell : _cells) {
      ZEOPolyBodyOperandCellIterator told;
      for (const auto& from : cell.sources) told.Append(1, from.operand, from.cell, from.orientation);
      switch (cell.cell->GetDimension()) {
        case 0:
          observer.EndVertex(cell.cell->CastToVertex(), &told);
          break;
        case 1:
          observer.EndEdge(cell.cell->CastToEdge(), &told);
          break;
        case 2:
          observer.EndFace(cell.cell->CastToFace(), &told);
          break;
        default:
          observer.EndVolume(cell.cell->CastToVolume(), &told);
      }
    }
    observer.Result();
    observer.Ends();
  }

  ZEOPolyBody* TakeBody() { return _body.Detach(); }

 private:
  struct Cell {
    ZEOPolyCell* cell;
    std::vector<Arrangement::FirstStage::Source> sources;
  };

  void MakeVolume(ZEOPolyVolume& source) {
    ZEOPolyVolume* volume = _body->MakeVolume();
    for (ZEOPolyCellOrbit* orbit = source.GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
      for (ZEOPolyVolumeOrbitCellIterator it(orbit); !it.End(); ++it) {
        for (const auto& [cell, orientation] : _images[it.GetCell()]) {
          if (cell->GetDimension() != it.GetCell()->GetDimension()) continue;
          if (cell->CastToFace()) {
            _body->VolumeAddFace(volume, cell->CastToFace(), orientation * it.GetFaceOrientation(),
                                 orbit->GetLocation());
          } else if (cell->CastToEdge()) {
            _body->VolumeAddEdge(volume, cell->CastToEdge(), nullptr);
          } else {
            _body->VolumeAddVertex(volume, cell->CastToVertex(), nullptr);
          }
        }
      }
    }
    _cells.push_back({volume, {{1, &_source, &source, 1}}});
  }

  ZEOPolyBody& _source;
  ZEORef<ZEOPolyBody> _body;
  std::vector<Cell> _cells;
  std::unordered_map<const ZEOPolyCell*, std::vector<std::pair<ZEOPolyCell*, int>>> _images;
};

}  // namespace

ZEOPolyBodyCellContactOperator::ZEOPolyBodyCellContactOperator(ZEOPolyBody& body,
                                                               const ZEOPolyBodyCellContactOptions& options)
    : _body(ZEORef<ZEOPolyBody>::Share(&body)), _options(options) {}
ZEOPolyBodyCellContactOperator::~ZEOPolyBodyCellContactOperator() = default;

HRESULT ZEOPolyBodyCellContactOperator::ComputeContacts() {
  _lines.Reset(ZEOPolyBody::NewNative(0));
  const double tolerance = _options.GetContactTolerance();
  const ZEOMapOfPtrToInt shellOf = Arrangement::NumberShells(*_body);
  std::map<int, std::vector<ZEOPolyFace*>> shells;
  for (int i = 1; i <= _body->GetNbFaces(); ++i) shells[shellOf.Get(_body->GetFace(i))].push_back(_body->GetFace(i));

  struct Edge {
    int shell;
    std::vector<ZEOMathPoint> points;
  };
  std::vector<Edge> edges;
  std::vector<ZEOMathBox> boxes;
  for (int i = 1; i <= _body->GetNbEdges(); ++i) {
    const ZEOIPolyCurve* curve = ZEOPolyGetAnyCurve(*_body->GetEdge(i));
    if (!curve) continue;
    edges.push_back({shellOf.Get(_body->GetEdge(i)), GetPoints(*curve)});
    boxes.push_back(GetBox(edges.back().points));
  }
  ZEOBoxTree tree;
  const std::vector<int> edgeAt = tree.Build(boxes);

  ZEOPolyBodyOverlayOptions options = _options;
  options.SetOverlayTolerance(tolerance);
  for (const auto& [shell, faces] : shells) {
    ZEOMathBox box;
    for (const ZEOPolyFace* face : faces) {
      const ZEOPolyMeshView mesh = face->GetSurface()->GetMesh()->GetView();
      for (int k = 0; k < mesh.count; ++k) {
        for (const int corner : mesh.GetVertices(mesh.GetTriangleId(k))) box.Add(mesh.position[corner]);
      }
    }
    const auto isNear = [&](const ZEOMathBox& other) { return box.SquareDistanceTo(other) <= tolerance * tolerance; };
    std::vector<int> near;
    tree.ForEach(isNear, [&](int place) {
      const int edge = edgeAt[place];
      if (edges[edge].shell != shell && isNear(boxes[edge])) near.push_back(edge);
    });
    if (near.empty()) continue;
    std::ranges::sort(near);
    const ZEORef<ZEOPolyBody> wires(ZEOPolyBody::NewNative(0));
    for (const int edge : near) AddLine(*wires, edges[edge].points);
    Drawing drawing(*_lines, tolerance, _options.GetQDTolerance().GetResolution());
    if (ZEOPolyBodyEdgeOverlaying(options).Run(MakePart(faces).Get(), nullptr, wires.Get(), nullptr, drawing) < 0) {
      return E_FAIL;
    }
    drawing.Finish();
  }
  Poly::SetWireType(_lines.Get());
  return _lines->GetNbEdges() > 0 ? S_OK : S_FALSE;
}

ZEOPolyBody* ZEOPolyBodyCellContactOperator::ComputeImprint(ZEOPolyBodyNaryObserver* observer, HRESULT& code) const {
  code = E_FAIL;
  if (!_lines) return nullptr;
  ZEOPolyArrangement arrangement(_options);
  // A line may lie on several parts, which must agree there.
  arrangement.SetInside(arrangement.AddOperand(*_body, nullptr, ZEOPolyArrangement::Skin), 1);
  arrangement.AddOperand(*_lines);
  ZEORef<ZEOPolyBody> faces;
  Arrangement::FirstStage sources(1);
  if (arrangement.MakeRegions() < 0 || arrangement.BuildBody(ImprintRule(), faces.Out(), &sources) < 0 || !faces) {
    return nullptr;
  }
  Imprint imprint(*_body);
  if (imprint.Make(*faces, sources) < 0) return nullptr;
  if (observer) imprint.Report(*observer);
  code = S_OK;
  return imprint.TakeBody();
}
