#include "ZEOQDPolyPlanarProjectFacesEngine.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolygonalTools/ZEOPolyIterators2D.h"
#include "ZEOPolygonalTools/ZEOPolyPolygonTools2D.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "planar/ZEOQDPolyWiresPolyFace2D.h"

namespace {

constexpr int Heavy = 10000;

template <class Visit>
void ForEachTriangle(const ZEOFace& face, Visit visit) {
  const ZEOGeoPolySurface* surface = face.GetPolySurface();
  if (!surface) return;
  const ZEOPolyMeshView mesh = surface->GetMesh()->GetView();
  for (int k = 0; k < mesh.count; ++k) {
    const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(k));
    visit(std::array<ZEOMathPoint, 3>{mesh.position[a], mesh.position[b], mesh.position[c]});
  }
}

// The middle of the largest triangle.
ZEOMathPoint GetInnerPoint(const ZEOFace& face) {
  ZEOMathPoint middle;
  double largest = -1;
  ForEachTriangle(face, [&](const std::array<ZEOMathPoint, 3>& corners) {
    const double size = ((corners[1] - corners[0]) ^ (corners[2] - corners[0])).SquareNorm();
    if (size <= largest) return;
    largest = size;
    middle = 1.0 / 3 * (corners[0] + corners[1] + corners[2]);
  });
  return middle;
}

}  // namespace

ZEOQDPolyPlanarProjectFacesEngine::ZEOQDPolyPlanarProjectFacesEngine(ZEOGeoPolyFactory& factory,
                                                                     const ZEOListPtrZEOBody& bodies,
                                                                     ZEOSoftwareConfiguration* configuration,
                                                                     const ZEOMathPlane& plane, Operation operation,
                                                                     bool simplifies)
    : ZEOQDPolyPlanarProjectLoopsEngine(factory, *bodies[1], configuration, plane, {}),
      _Bodies(bodies),
      _Operation(operation) {
  _OrientsWires = false;
  _KeepsInnerEdges = !simplifies;
  // The winding number counts the bodies that cover a region; of a removal the others count below 0.
  if (operation != Operation::Union) _Rule.SetRule(operation == Operation::Intersection ? bodies.Size() : 1, false);
  if (operation == Operation::Removal) _Rule.SetRule(Heavy, false);
}

HRESULT ZEOQDPolyPlanarProjectFacesEngine::Run() {
  for (int body = 1; body <= _Bodies.Size(); ++body) {
    for (ZEOCell* face : _Bodies[body]->GetCells(2)) {
      if (AddFace(static_cast<ZEOFace&>(*face), body) < 0) return E_FAIL;
    }
  }
  if (FillPolygon() < 0 || Overlay(_Polygon) < 0 || SetProgressValue(50.0) < 0) return E_FAIL;
  BuildEdges();
  const std::vector<const ResultEdge*> freeEdges = FindFreeEdges();
  SetAttributes();
  const HRESULT result = BuildFaces();
  if (result == S_OK && _Journal) FillJournal(freeEdges);
  return result;
}

// ---------------------------------------------------------------------------------------------------------------------
// The operands

HRESULT ZEOQDPolyPlanarProjectFacesEngine::AddFace(ZEOFace& face, int body) {
  int number = _NumberOfFace.Get(&face);
  if (number == 0) {
    _OperandFaces.push_back({&face, {}});
    number = static_cast<int>(_OperandFaces.size());
    _NumberOfFace.Insert(&face, number);
  }
  _OperandFaces[number - 1].bodies.Append(body);

  const int sense = GetSense(face);
  const bool isTakenAway = _Operation == Operation::Removal && body > 1;
  ZEOListPtrZEOEdge edges;
  ZEORawCollint orientations;
  for (const auto& [loop, location] : face.GetLocatedDomains()) {
    if (loop->GetDimension() != 1) continue;
    for (const auto& [edge, inLoop] : loop->GetOrientedCells<ZEOEdge>()) {
      const int orientation = location == ZEOLocationInside ? 0 : inLoop;
      edges.Append(edge);
      orientations.Append(isTakenAway ? Heavy * orientation : orientation);
      OperandEdge& operand = GetOperandEdge(*edge);
      if (orientation * sense >= 0) operand.left.AppendOnce(number);
      if (orientation * sense <= 0) operand.right.AppendOnce(number);
    }
  }
  return AddOperandFace(edges, orientations, (sense == 1) != isTakenAway);
}

// 1 when the face looks where the plane's normal points.
int ZEOQDPolyPlanarProjectFacesEngine::GetSense(const ZEOFace& face) const {
  double area = 0;
  ForEachTriangle(face, [&](const std::array<ZEOMathPoint, 3>& corners) {
    area += ((corners[1] - corners[0]) ^ (corners[2] - corners[0])) * _Plane.GetNormal();
  });
  short onSurface = 1;
  face.GetPolySurface(&onSurface);
  return area * onSurface >= 0 ? 1 : -1;
}

ZEOQDPolyPlanarProjectFacesEngine::OperandEdge& ZEOQDPolyPlanarProjectFacesEngine::GetOperandEdge(ZEOEdge& edge) {
  int number = _NumberOfEdge.Get(&edge);
  if (number == 0) {
    _OperandEdges.push_back({&edge});
    number = static_cast<int>(_OperandEdges.size());
    _NumberOfEdge.Insert(&edge, number);
  }
  return _OperandEdges[number - 1];
}

// ---------------------------------------------------------------------------------------------------------------------
// The result

// Those with one face of the result.
std::vector<const ZEOQDPolyPlanarProjectFacesEngine::ResultEdge*> ZEOQDPolyPlanarProjectFacesEngine::FindFreeEdges()
    const {
  std::vector<const ResultEdge*> freeEdges;
  for (const ResultEdge& edge : _Edges) {
    ZEOPolyLoop2D* loops[2];
    ZEOPolyPolygonTools2D::GetLoops(edge.bars[0], loops[0], loops[1]);
    const ZEOPolyFace2D* faces[2];
    for (int side = 0; side < 2; ++side) {
      faces[side] = ZEOPolyPolygonTools2D::GetFace(loops[side]);
      if (_Polygon.IsHoleFace(faces[side])) faces[side] = nullptr;
    }
    if (!faces[0] || !faces[1] || faces[0] == faces[1]) freeEdges.push_back(&edge);
  }
  return freeEdges;
}

// From here on the polygon names the cells of the result in place of their sources.
void ZEOQDPolyPlanarProjectFacesEngine::SetAttributes() const {
  for (const ResultEdge& edge : _Edges) {
    ZEOCell* const cell = edge.edge;
    for (ZEOPolyBar2D* bar : edge.bars) Poly::SetAttribute(bar, cell);
    for (ZEOPolyVertex2D* vertex : edge.vertices) Poly::SetAttribute(vertex, cell);
  }
  for (const ResultEdge& edge : _Edges) {
    ZEOCell *const start = edge.edge->GetStartVertex(), *const end = edge.edge->GetEndVertex();
    Poly::SetAttribute(edge.vertices.front(), start);
    Poly::SetAttribute(edge.vertices.back(), end);
  }
}

HRESULT ZEOQDPolyPlanarProjectFacesEngine::BuildFaces() {
  const ZEOQDPolyWiresPolyFace2D builder(_PolyFactory, _Configuration.Get(), _Polygon, true, _ReferenceSurface);
  std::vector<ZEOPolyFace2D*> regions;
  ZEOPolyFaceIter2D kept(_Polygon, 1);
  while (ZEOPolyFace2D* region = kept.Next()) regions.push_back(region);
  if (regions.empty()) return S_FALSE;

  ZEOListPtrZEOCell faces;
  for (ZEOPolyFace2D* region : regions) {
    faces.Append(builder.BuildFace(*region));
    if (!faces.Last()) break;
  }
  // They look where the first body does.
  int look = 0;
  for (const ZEODomain* shell : _Bodies[1]->GetDomains(2)) {
    for (const auto& [face, inShell] : shell->GetOrientedCells<ZEOFace>()) look += inShell * GetSense(*face);
  }
  ZEORawCollint orientations;
  while (orientations.Size() < faces.Size()) orientations.Append(look < 0 ? -1 : 1);
  if (faces.Last()) SetResult(_ToolKit.CreateBodyFromListOfCells(faces, &orientations, &_ResultDomains, 0));
  if (_Result) return S_OK;
  for (ZEOCell* face : faces) _PolyFactory.Remove(face);
  for (const ResultEdge& edge : _Edges) _PolyFactory.Remove(edge.edge);
  return E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// The journal

void ZEOQDPolyPlanarProjectFacesEngine::FillJournal(const std::vector<const ResultEdge*>& freeEdges) {
  for (const ResultEdge* edge : freeEdges) ReportEdge(*edge);
  ZEOListPtrZEOGeometry deleted;
  for (const OperandEdge& edge : _OperandEdges) {
    if (!edge.isUsed && !IsInnerEdge(edge)) deleted.Append(edge.edge);
  }
  if (deleted.Size() > 0) _Journal->ReportDeletion(deleted);

  const ZEORawCollint known = GetKnownSources();
  std::vector<std::pair<ZEOFace*, ZEORawCollint>> sources;
  std::vector<bool> isKnown(_OperandFaces.size());
  for (ZEOCell* cell : _Result->GetCells(2)) {
    auto& face = static_cast<ZEOFace&>(*cell);
    sources.emplace_back(&face, known.Size() > 0 ? known : GetSources(face));
    for (const int number : sources.back().second) isKnown[number - 1] = true;
  }
  // Faces that became one may leave some inside it that have no part in its border.
  for (int number = 1; !_KeepsInnerEdges && number <= std::ssize(_OperandFaces); ++number) {
    if (isKnown[number - 1]) continue;
    const ZEOMathPoint point = GetInnerPoint(*_OperandFaces[number - 1].face);
    for (auto& [face, numbers] : sources) {
      bool isInside = false;
      ForEachTriangle(*face, [&](const std::array<ZEOMathPoint, 3>& corners) {
        int nbLeft = 0;
        for (int k = 0; k < 3; ++k)
          nbLeft += ((corners[(k + 1) % 3] - corners[k]) ^ (point - corners[k])) * _Plane.GetNormal() >= 0;
        isInside = isInside || nbLeft % 3 == 0;
      });
      if (isInside) numbers.Append(number);
    }
  }
  for (const auto& [face, numbers] : sources) ReportFace(*face, numbers);
  deleted.RemoveAll();
  for (const OperandFace& face : _OperandFaces) {
    if (!face.isUsed) deleted.Append(face.face);
  }
  if (deleted.Size() > 0) _Journal->ReportDeletion(deleted);
}

ZEORawCollint ZEOQDPolyPlanarProjectFacesEngine::GetFacesBeside(const OperandEdge& edge) const {
  ZEORawCollint faces = edge.left;
  for (const int face : edge.right) faces.AppendOnce(face);
  return faces;
}

// Each body has several faces there, or none: the edge is no border of any.
bool ZEOQDPolyPlanarProjectFacesEngine::IsInnerEdge(const OperandEdge& edge) const {
  ZEORawCollint bodies;
  const ZEORawCollint faces = GetFacesBeside(edge);
  for (const int face : faces) bodies.Append(_OperandFaces[face - 1].bodies);
  const auto isSingle = [&](int body) { return std::ranges::count(bodies, body) == 1; };
  return faces.Size() >= 2 && std::ranges::none_of(bodies, isSingle);
}

void ZEOQDPolyPlanarProjectFacesEngine::ReportEdge(const ResultEdge& edge) {
  ZEOListPtrZEOGeometry edges, faces;
  const ZEOQDPolyPlanarImages::Image* image = images.Find(edge.edge);
  for (ZEOEdge* source : image ? image->sources : ZEOListPtrZEOEdge()) {
    OperandEdge& operand = GetOperandEdge(*source);
    operand.isUsed = true;
    if (!IsInnerEdge(operand)) {
      edges.Append(source);
    } else {
      for (const int face : GetFacesBeside(operand)) faces.AppendOnce(_OperandFaces[face - 1].face);
    }
  }
  const int type = edges.Size() == 0   ? ZEOKVXJournal::Creation
                   : edges.Size() == 1 ? ZEOKVXJournal::Modification
                                       : ZEOKVXJournal::Absorption;
  _Journal->Report(type, edges.Size() > 0 ? edges : faces, {edge.edge});
}

void ZEOQDPolyPlanarProjectFacesEngine::ReportFace(ZEOFace& face, const ZEORawCollint& numbers) {
  ZEOListPtrZEOGeometry sources;
  for (const int number : numbers) {
    _OperandFaces[number - 1].isUsed = true;
    sources.Append(_OperandFaces[number - 1].face);
  }
  const int type = sources.Size() == 0   ? ZEOKVXJournal::Creation
                   : sources.Size() == 1 ? ZEOKVXJournal::Modification
                                         : ZEOKVXJournal::Absorption;
  _Journal->Report(type, sources, {&face});
}

// Where the operation alone tells: all faces for a single face of a union, the only face of the first body for what is
// left of it, the only faces of all bodies for what they have in common.
ZEORawCollint ZEOQDPolyPlanarProjectFacesEngine::GetKnownSources() const {
  ZEORawCollint all, single;
  std::vector<int> nbFaces(_Bodies.Size() + 1);
  for (int number = 1; number <= std::ssize(_OperandFaces); ++number) {
    all.Append(number);
    for (const int body : _OperandFaces[number - 1].bodies) ++nbFaces[body];
  }
  if (_Operation == Operation::Union) return _Result->GetCells(2).Size() == 1 ? all : single;
  if (_Operation == Operation::Delta) return single;
  const int nbBodies = _Operation == Operation::Removal ? 1 : _Bodies.Size();
  for (int body = 1; body <= nbBodies; ++body) {
    if (nbFaces[body] != 1) return {};
    const auto isOfBody = [&](int number) { return _OperandFaces[number - 1].bodies.Locate(body) > 0; };
    single.AppendOnce(*std::ranges::find_if(all, isOfBody));
  }
  return single;
}

// The faces that the sources of its border have on the same side. There are none where only a face from inside another
// one has cut it out; then those that cover it.
ZEORawCollint ZEOQDPolyPlanarProjectFacesEngine::GetSources(const ZEOFace& face) {
  ZEORawCollint numbers;
  for (const auto& [loop, location] : face.GetLocatedDomains()) {
    for (const auto& [edge, inLoop] : loop->GetOrientedCells<ZEOEdge>()) {
      const ZEOQDPolyPlanarImages::Image* image = images.Find(edge);
      for (int i = 1; image && i <= image->sources.Size(); ++i) {
        const int relative = image->orientations[i];
        const int side = location == ZEOLocationInside || relative == 2 ? 0 : relative * inLoop;
        const OperandEdge& operand = GetOperandEdge(*image->sources[i]);
        for (const int number : operand.left) {
          if (side >= 0) numbers.AppendOnce(number);
        }
        for (const int number : operand.right) {
          if (side <= 0) numbers.AppendOnce(number);
        }
      }
    }
  }
  for (const int number : GetFacesAt(GetInnerPoint(face))) numbers.AppendOnce(number);
  return numbers;
}

ZEORawCollint ZEOQDPolyPlanarProjectFacesEngine::GetFacesAt(const ZEOMathPoint& point) {
  if (_Triangles.empty()) {
    std::vector<Triangle> triangles;
    std::vector<ZEOMathBox> boxes;
    for (int number = 1; number <= std::ssize(_OperandFaces); ++number) {
      ForEachTriangle(*_OperandFaces[number - 1].face, [&](const auto& corners) {
        triangles.push_back({number, corners});
        boxes.emplace_back(corners[0], corners[1]).Add(corners[2]);
      });
    }
    for (const int rank : _Tree.Build(boxes)) _Triangles.push_back(triangles[rank]);
  }
  const double tolerance = _Tolerance.ResolutionForLengthTest();
  const ZEOMathVector& up = _Plane.GetNormal();
  ZEORawCollint numbers;
  _Tree.ForEach([&](const ZEOMathBox& box) { return box.IsContaining(point, tolerance); },
                [&](int place) {
                  const auto& [face, corners] = _Triangles[place];
                  int nbLeft = 0;
                  for (int k = 0; k < 3; ++k) {
                    nbLeft += ((corners[(k + 1) % 3] - corners[k]) ^ (point - corners[k])) * up >= 0;
                  }
                  if (nbLeft % 3 == 0) numbers.AppendOnce(face);
                });
  return numbers;
}
