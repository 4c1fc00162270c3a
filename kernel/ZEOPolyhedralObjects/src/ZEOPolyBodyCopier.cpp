/*
 * Copies a body, or the cells that a filter selects, into a new body. Cells are copied from
 * vertices up to volumes, because each step looks up the images of lower cells in a map from
 * source to copy; cells without an image are left out. A face either shares the surface of its
 * source or gets a mesh of its own, in which case the lines and points on it are renumbered. When
 * all cells are done, the observer is told about the images and the caller receives the map and
 * the copy.
 */
#include "ZEOPolyhedralObjects/ZEOPolyBodyCopier.h"

#include "ZEOMathematics/ZEOMathTransformation.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyUnaryObserver.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyEdgeUse.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

// Selection

ZEOPolyBodyCopier::Filter::~Filter() = default;
ZEOPolyBodyCopier::Meshes::~Meshes() = default;

namespace {

// Selects one cell, with or without the cells that bound it. The set is filled in the constructor,
// so cells linked to it later aren't selected.
class SelectionFilter : public ZEOPolyBodyCopier::Filter {
 public:
  SelectionFilter(ZEOPolyCell* cell, bool withLowerCells) {
    if (withLowerCells) {
      Select(cell);
    } else {
      _selected.Insert(cell);
    }
  }
  unsigned char IsSelected(const ZEOPolyCell& cell) const override { return _selected.Contains(&cell); }

 private:
  void Select(ZEOPolyCell* cell) {
    // Insert returns S_OK only for a new cell, so an edge between two selected faces is followed
    // once. Null is ignored.
    if (!cell || _selected.Insert(cell) != S_OK) return;
    if (const ZEOPolyEdge* edge = cell->CastToEdge()) {
      Select(edge->GetStartVertex());
      Select(edge->GetEndVertex());
    } else if (const ZEOPolyFace* face = cell->CastToFace()) {
      for (ZEOPolyFaceCellIterator it(face); !it.End(); ++it) {
        it.GetEdge() ? Select(it.GetEdge()) : Select(it.GetVertex());
      }
    } else if (cell->CastToVolume()) {
      // Goes through the orbits at all locations, so edges and vertices bound directly to the
      // volume are selected as well as its faces.
      for (ZEOPolyCellOrbit* orbit = cell->GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
        for (ZEOPolyVolumeOrbitCellIterator it(orbit); !it.End(); ++it) Select(it.GetCell());
      }
    }
  }

  ZEOSetOfPtr _selected;
};

// One copy

class BodyCopy {
 public:
  // Meshes are shared only if there is neither a transformation nor a set of other meshes, since
  // both call for a mesh that differs from the source. The copy is in volume mode if that is
  // requested or if the source is.
  BodyCopy(const ZEOPolyBody& from, const ZEOMathTransformation* transformation,
           const ZEOPolyBodyCopier::Filter* filter, const ZEOPolyBodyCopier::Meshes* meshes, bool sharesMeshes,
           bool volumeMode)
      : _from(from),
        _transformation(transformation),
        _filter(filter),
        _meshes(meshes),
        _sharesMeshes(sharesMeshes && !transformation && !meshes),
        _copy(ZEOPolyBody::NewNative(volumeMode || from.IsInVolumeMode())) {}

  // The order matters: edges need the images of their ends, faces those of edges and vertices, and
  // volumes those of all three. Only a face can fail, and the unfinished copy is then released
  // together with this object.
  HRESULT Run() {
    for (int i = 1; i <= _from.GetNbVertices(); ++i) CopyVertex(_from.GetVertex(i));
    for (int i = 1; i <= _from.GetNbEdges(); ++i) CopyEdge(_from.GetEdge(i));
    for (int i = 1; i <= _from.GetNbFaces(); ++i) {
      if (CopyFace(_from.GetFace(i)) < 0) return E_FAIL;
    }
    for (int i = 1; i <= _from.GetNbVolumes(); ++i) CopyVolume(_from.GetVolume(i));
    CopyAttributes();
    return S_OK;
  }

  // Passes ownership to the caller, so nothing may use _copy afterwards.
  ZEOPolyBody* TakeCopy() { return _copy.Detach(); }
  const ZEOMapOfPtrToPtr& GetCells() const { return _cells; }

  void Report(ZEOPolyBodyUnaryObserver& observer) const {
    // Calls Image for each source cell, with a null image if the cell wasn't copied. The calls for
    // unedited geometry come before it and are left out under a transformation, which moves the
    // geometry.
    const auto reportAll = [&](int count, auto getCell, auto unedited) {
      for (int i = 1; i <= count; ++i) {
        const auto source = getCell(i);
        const auto image = GetImage(source);
        if (image && !_transformation) unedited(*image, *source);
        observer.Image(image, source);
      }
    };
    reportAll(
        _from.GetNbVertices(), [&](int i) { return _from.GetVertex(i); },
        [&](ZEOPolyVertex& image, ZEOPolyVertex& source) { observer.UneditedPoints(image, source); });
    reportAll(
        _from.GetNbEdges(), [&](int i) { return _from.GetEdge(i); },
        [&](ZEOPolyEdge& image, ZEOPolyEdge& source) { observer.UneditedCurves(image, source, 1); });
    reportAll(
        _from.GetNbFaces(), [&](int i) { return _from.GetFace(i); },
        [&](ZEOPolyFace& image, ZEOPolyFace& source) { observer.UneditedSurface(image, source, 1); });
    reportAll(
        _from.GetNbVolumes(), [&](int i) { return _from.GetVolume(i); }, [](ZEOPolyVolume&, ZEOPolyVolume&) {});
  }

 private:
  bool IsSelected(const ZEOPolyCell* cell) const { return !_filter || _filter->IsSelected(*cell); }
  // Returns null for a cell that wasn't copied. The image has the type of its source, because each
  // entry of the map pairs two cells of the same kind.
  template <class T>
  T* GetImage(const T* cell) const {
    T* image = nullptr;
    _cells.Locate(cell, image);
    return image;
  }

  ZEOMathPoint Move(const ZEOMathPoint& point) const { return _transformation ? *_transformation * point : point; }
  // Return whether neighbouring cells are copied, from which an edge or vertex may have its position. Otherwise it
  // needs its own.
  bool HasSelectedFace(const ZEOPolyEdge& edge) const {
    for (ZEOPolyEdgeCurveIterator use(&edge); !use.End(); ++use) {
      // The edge's own curves have no face and are passed over.
      if (use.GetFace() && IsSelected(use.GetFace())) return true;
    }
    return false;
  }

  bool HasSelectedEdgeOrFace(const ZEOPolyVertex& vertex) const {
    for (ZEOPolyVertexEdgeIterator it(&vertex); !it.End(); ++it) {
      if (IsSelected(it.GetEdge())) return true;
    }
    for (ZEOPolyVertexFaceIterator it(&vertex); !it.End(); ++it) {
      if (IsSelected(it.GetFace())) return true;
    }
    return false;
  }

  void CopyVertex(ZEOPolyVertex* vertex) {
    if (!IsSelected(vertex)) return;
    ZEORef<ZEOPolyPoint> point;
    ZEOMathPoint position;
    const ZEOIPolyPoint* ownPoint = ZEOPolyGetOwnPoint(*vertex);
    const ZEOPolyVertexPointIterator any(vertex);
    // A vertex without its own point normally gets its position from copied edges or faces. If
    // none of them is selected, any point of the source is taken, or the position would be lost.
    if (!ownPoint && !any.End() && !HasSelectedEdgeOrFace(*vertex)) ownPoint = any.GetPoint();
    if (ownPoint && ownPoint->GetPosition(position) == S_OK)
      point = ZEORef<ZEOPolyPoint>(ZEOPolyPoint::New(Move(position)));
    // The point may be null here; the vertex is then made without one and receives points from its
    // neighbours.
    _cells.Insert(vertex, _copy->MakeVertex(point.Get()));
  }

  ZEORef<ZEOPolyLine> CopyCurve(const ZEOIPolyCurve& curve) const {
    ZEORef<ZEOPolyLine> copy(ZEOPolyCreatePolyLine(curve, _transformation));
    ZEOPolyCopySupport(curve, _transformation, *copy);
    return copy;
  }

  void CopyEdge(ZEOPolyEdge* edge) {
    ZEOPolyVertex *start = GetImage(edge->GetStartVertex()), *end = GetImage(edge->GetEndVertex());
    // An edge can't exist without both ends, so it is also dropped if the filter leaves out one of
    // its vertices.
    if (!IsSelected(edge) || !start || !end) return;
    // A selected face brings its line to the edge, so then only the edge's own curve has to be
    // copied. Without such a face, any curve will do, even the line of a face that stays behind.
    const ZEOIPolyCurve* curve = HasSelectedFace(*edge) ? ZEOPolyGetOwnCurve(*edge) : ZEOPolyGetAnyCurve(*edge);
    if (_meshes && HasSelectedFace(*edge)) curve = nullptr;  // it would keep points that the faces no longer have
    _cells.Insert(edge, curve ? _copy->MakeEdge(CopyCurve(*curve).Get(), start, end) : _copy->MakeEdge(start, end));
  }

  HRESULT CopyFace(ZEOPolyFace* face) {
    if (!IsSelected(face)) return S_OK;
    if (_sharesMeshes) return ShareFace(face);
    const ZEOIPolyMesh* other = _meshes ? _meshes->GetMesh(*face) : nullptr;
    const ZEOIPolyMesh& mesh = other ? *other : *face->GetSurface()->GetMesh();
    // Leads from vertex numbers of the old mesh to those of the copy, and gives 0 for a vertex
    // that the copy doesn't have.
    ZEOMapOfIntToInt vertexMap;
    const ZEORef<ZEOPolyCompactMeshConst> copy(ZEOPolyMeshCopier::MakeCopy(mesh, _transformation, &vertexMap));
    if (!copy) return E_FAIL;
    ZEOPolyCopySupport(*face->GetSurface(), _transformation, *copy);

    ZEOPolyFace* image = _copy->MakeFace(copy.Get());
    image->SetRelativeOrientation(face->GetRelativeOrientation());
    // Entered before the cells of the face are copied, so that a use whose partner is the face
    // itself finds an image.
    _cells.Insert(face, image);
    for (ZEOPolyFaceCellIterator it(face); !it.End(); ++it) {
      if (it.GetEdge()) {
        // Edges and isolated vertices come from the same iterator; those without an image are
        // skipped.
        CopyUse(it, face, image, vertexMap);
      } else if (ZEOPolyVertex* vertex = GetImage(it.GetVertex())) {
        const int number = vertexMap.Get(it.GetSurfaceVertex()->GetVertexId());
        _copy->FaceAddVertex(image, vertex, ZEORef(ZEOPolySurfaceVertex::New(copy.Get(), number)).Get());
      }
    }
    return S_OK;
  }

  // The mesh is the same, so vertex numbers stay valid, and lines and points are passed on without
  // a map.
  HRESULT ShareFace(ZEOPolyFace* face) {
    ZEOPolyFace* image = _copy->MakeFace(face->GetSurface());
    image->SetRelativeOrientation(face->GetRelativeOrientation());
    _cells.Insert(face, image);
    for (ZEOPolyFaceCellIterator it(face); !it.End(); ++it) {
      if (it.GetEdge()) {
        AddUse(it, face, image, *it.GetSurfaceVertexLine());
      } else if (ZEOPolyVertex* vertex = GetImage(it.GetVertex())) {
        _copy->FaceAddVertex(image, vertex, it.GetSurfaceVertex());
      }
    }
    return S_OK;
  }

  void CopyUse(const ZEOPolyFaceCellIterator& use, ZEOPolyFace* face, ZEOPolyFace* image,
               const ZEOMapOfIntToInt& vertexMap) {
    const ZEOPolySurfaceVertexLine& from = *use.GetSurfaceVertexLine();
    const ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(image->GetSurface()->GetMesh()));
    for (int rank = 1; rank <= from.GetNbVertices(); ++rank) {
      // Vertices missing from the copied mesh are dropped: 4, 7, 9 without an image for 7 leaves a
      // line of two vertices. The body refuses a line with fewer than two.
      if (const int vertex = vertexMap.Get(from.GetVertexId(rank))) line->Append(vertex);
    }
    ZEOPolyCopySupport(from, _transformation, *line);
    AddUse(use, face, image, *line);
  }

  void AddUse(const ZEOPolyFaceCellIterator& use, ZEOPolyFace* face, ZEOPolyFace* image,
              ZEOPolySurfaceVertexLine& line) {
    ZEOPolyEdge* edge = GetImage(use.GetEdge());
    if (!edge) return;
    // Describes the use with regard to copied faces only. Faces are copied one after another, so
    // the test accepts those done so far and the current one; when the later of two neighbours is
    // copied, the earlier one already has its use on the edge.
    const ZEOPolyEdgeUse form =
        ZEOPolyDescribeUse(use, face, [this](const ZEOPolyFace* other) { return GetImage(other) != nullptr; });
    if (form.isPaired) {
      // FaceAddEdge looks for the orbit of the partner's image, so that both faces meet in one
      // orbit as in the source.
      _copy->FaceAddEdge(image, edge, &line, GetImage(form.partner));
    } else {
      _copy->FaceAddEdge(image, edge, &line, form.qualifier);
    }
  }

  void CopyVolume(ZEOPolyVolume* volume) {
    if (!IsSelected(volume)) return;
    // MakeVolume needs volume mode, which the constructor takes over from the source.
    ZEOPolyVolume* image = _copy->MakeVolume();
    for (ZEOPolyCellOrbit* orbit = volume->GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
      for (ZEOPolyVolumeOrbitCellIterator it(orbit); !it.End(); ++it) {
        ZEOPolyCell* cell = GetImage(it.GetCell());
        // A bound that wasn't copied is left out, and the volume is still made from the others.
        if (!cell) continue;
        if (cell->CastToFace()) {
          _copy->VolumeAddFace(image, cell->CastToFace(), it.GetFaceOrientation(), orbit->GetLocation());
        } else if (cell->CastToEdge()) {
          // The edge got its curves when it was copied, so none is passed here; the same goes for
          // the points of vertices below.
          _copy->VolumeAddEdge(image, cell->CastToEdge(), nullptr);
        } else {
          _copy->VolumeAddVertex(image, cell->CastToVertex(), nullptr);
        }
      }
    }
    _cells.Insert(volume, image);
  }

  // Has to run after the cells are copied, because MakeVolume sets the attribute of dimension 3
  // and would override the value from the source. The certificate isn't taken over.
  void CopyAttributes() {
    ZEORef<ZEOPolyBodyAttributes> from, to;
    _from.GetAttributes(from.Out());
    _copy->GetAttributes(to.Out());
    for (int dimension = 0; dimension <= 3; ++dimension) {
      to->SetDomainAttribute(dimension, from->GetDomainAttribute(dimension));
    }
  }

  // The source, transformation, filter and meshes are borrowed and have to outlive this object.
  const ZEOPolyBody& _from;
  const ZEOMathTransformation* _transformation;
  const ZEOPolyBodyCopier::Filter* _filter;
  const ZEOPolyBodyCopier::Meshes* _meshes;
  const bool _sharesMeshes;
  ZEORef<ZEOPolyBody> _copy;
  ZEOMapOfPtrToPtr _cells;  // from source cell to copy
};

}  // namespace

// The caller gets a new object and stays in charge of it; DoCopy doesn't delete the filter it is
// given.
ZEOPolyBodyCopier::Filter* ZEOPolyBodyCopier::NewSelectionFilter(ZEOPolyCell* cell, unsigned char withLowerCells) {
  return new SelectionFilter(cell, withLowerCells);
}

ZEOPolyBodyCopier::ZEOPolyBodyCopier(int) {}

HRESULT ZEOPolyBodyCopier::DoCopy(ZEOPolyBody* from, ZEOPolyBody*& copy, const ZEOMathTransformation* transformation,
                                  ZEOPolyLayerCopier*, ZEOPolyBodyUnaryObserver* observer, ZEOMapOfPtrToPtr* cells,
                                  Filter* filter, unsigned char volumeMode) {
  // Set first, so that the caller finds null after any failure.
  copy = nullptr;
  if (!from) return E_FAIL;
  BodyCopy run(*from, transformation, filter, _meshes, _sharesMeshes, volumeMode);
  if (run.Run() < 0) return E_FAIL;
  // The observer and the map are served only after a complete copy, so a failed call leaves both
  // untouched.
  if (observer) run.Report(*observer);
  if (cells) *cells = run.GetCells();
  copy = run.TakeCopy();
  return S_OK;
}
