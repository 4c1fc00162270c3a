/*
 * Builds a polyhedral copy of a body in an output factory, taking points and curves from a
 * tessellation and leaving faces to PolyTessFaceBuilder. The copy is made by recursion: a body or
 * volume has its domains copied, a domain its cells, and a volume among these starts again with
 * its own domains. The images found so far are shared state: each cell or domain is looked up
 * there first, so that what is shared in the source is shared in the copy. After a change of the
 * tessellation, EditResultBody puts new geometry into the existing images instead of building them
 * again.
 */
#include "PolyTessBodyBuilder.h"

#include <algorithm>

#include "PolyTessFaceBuilder.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactRecognition.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyVariables.h"

PolyTessBodyBuilder::PolyTessBodyBuilder(ZEORef<ZEOKVXTessBody> tessellation, const ZEOQDPolyTessOptions& options,
                                         const Target& target, ZEOQDPolyTessImages& images)
    : _Tessellation(std::move(tessellation)),
      _Options(options),
      _Target(target),
      _OutputFactory(target.factory),
      _Images(images) {}

PolyTessBodyBuilder::~PolyTessBodyBuilder() = default;

ZEOBody* PolyTessBodyBuilder::ImportKVXTessBodyIntoZEOBody(ZEOBody& source) {
  const ZEOQDPolyTraceBlock trace("%s", "ZEOQDPolyTessBodyTopExt::ImportKVXTessBodyIntoZEOBody");
  ZEOBody* image = _OutputFactory.CreateBody();
  if (AddDomains(source, *image) < 0) {
    _OutputFactory.Remove(image);
    return nullptr;
  }
  // The image is registered only once it is complete, so a body that was removed after a failure
  // is never recorded as an image.
  _Images.SetImage(source, *image);
  return image;
}

// ---------------------------------------------------------------------------------------------------------------------
// Domains

// Each new domain is added to its holder before it is filled, so that nothing is left behind after a failure.
HRESULT PolyTessBodyBuilder::AddDomains(const ZEOTopObject& source, ZEOTopObject& image) {
  for (const auto& [domain, location] : source.GetLocatedDomains()) {
    QDPOLYTRA("*             CX Domain                          * %s(T%u)\n", domain->GetTypeName(), domain->GetTag());
    // A domain that was copied before is used again, but with the location that it has in this
    // holder.
    if (ZEODomain* known = _Images.TakeImage(*domain)) {
      image.AddDomain(*known, location);
      continue;
    }
    ZEODomain& created = *_OutputFactory.CreateDomain(domain->GetDimension());
    image.AddDomain(created, location);
    if (InstanciatePolyDomain(*domain, created) < 0) return E_FAIL;
    _Images.SetImage(*domain, created);
  }
  return S_OK;
}

HRESULT PolyTessBodyBuilder::InstanciatePolyDomain(const ZEODomain& source, ZEODomain& image) {
  const auto* wire = ZEOKVXCast<ZEOWire>(&source);
  // The cast isn't checked. It relies on AddDomains having created the image with the dimension of
  // the source, which must give a wire for a wire.
  return wire ? InstanciatePolyWire(*wire, static_cast<ZEOWire&>(image)) : AddCells(source, image);
}

HRESULT PolyTessBodyBuilder::InstanciatePolyWire(const ZEOWire& source, ZEOWire& image) {
  if (AddCells(source, image) < 0) return E_FAIL;
  // An edge may come back without one of its vertices, which can leave the image of a closed wire
  // open. Such a difference is an error unless the target accepts invalid results.
  return source.IsClosed() == image.IsClosed() || _Target.allowsInvalid ? S_OK : E_FAIL;
}

HRESULT PolyTessBodyBuilder::AddCells(const ZEODomain& source, ZEODomain& image) {
  for (const auto& [cell, orientation] : source.GetOrientedCells()) {
    // One cell without an image fails the whole domain, and the error passes up to the volume or
    // body, which removes its unfinished image.
    ZEOCell* created = InstanciatePolyCell(*cell);
    if (!created) return E_FAIL;
    // The orientation is taken over as it is, so the image of a cell has to run the same way as
    // its source.
    image.AddCell(*created, orientation);
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Cells

ZEOCell* PolyTessBodyBuilder::InstanciatePolyCell(ZEOCell& source) {
  // The dimension alone decides the type for the unchecked casts, and whatever isn't 0, 1 or 2 is
  // treated as a volume.
  switch (source.GetDimension()) {
    case 0:
      return InstanciatePolyVertex(static_cast<ZEOVertex&>(source));
    case 1:
      return InstanciatePolyEdge(static_cast<ZEOEdge&>(source));
    case 2:
      return InstanciatePolyFace(static_cast<ZEOFace&>(source));
    default:
      return InstanciatePolyVolume(static_cast<ZEOVolume&>(source));
  }
}

ZEOVolume* PolyTessBodyBuilder::InstanciatePolyVolume(ZEOVolume& source) {
  if (ZEOCell* known = _Images.TakeImage(source)) return static_cast<ZEOVolume*>(known);
  ZEOVolume* image = _OutputFactory.CreateVolume();
  if (AddDomains(source, *image) < 0) {
    _OutputFactory.Remove(image);
    return nullptr;
  }
  _Images.SetImage(source, *image);
  return image;
}

ZEOFace* PolyTessBodyBuilder::InstanciatePolyFace(ZEOFace& source) {
  if (ZEOCell* known = _Images.TakeImage(source)) return static_cast<ZEOFace*>(known);
  ZEOFace* image = PolyTessFaceBuilder(*this, source).Run();
  // A face that fails isn't registered, so a later request for it tries again.
  if (image) _Images.SetImage(source, *image);
  return image;
}

// An edge that can't be tessellated, such as an infinite one, gets no curve. The check of the body finds it.
ZEOEdge* PolyTessBodyBuilder::InstanciatePolyEdge(ZEOEdge& source) {
  if (ZEOCell* known = _Images.TakeImage(source)) return static_cast<ZEOEdge*>(known);
  ZEOEdge* image = _OutputFactory.CreateEdge();
  // Side 1 is the start and -1 the end. If an edge starts and ends at the same vertex, the second
  // pass finds the image made by the first, so the copy is closed as well. A vertex that can't be
  // copied is left out, and the edge is still returned.
  for (const short side : {1, -1}) {
    ZEOVertex* vertex = side == 1 ? source.GetStartVertex() : source.GetEndVertex();
    if (ZEOVertex* end = vertex ? InstanciatePolyVertex(*vertex) : nullptr) image->SetVertex(*end, side);
  }
  SetPolyCurve(source, *image);
  _Images.SetImage(source, *image);
  return image;
}

ZEOVertex* PolyTessBodyBuilder::InstanciatePolyVertex(ZEOVertex& source) {
  if (ZEOCell* known = _Images.TakeImage(source)) return static_cast<ZEOVertex*>(known);
  ZEOVertex* image = _OutputFactory.CreateVertex();
  // Without a point there is no vertex: an edge then lacks this end, whereas a domain that holds
  // the vertex directly fails.
  if (!SetPolyPoint(source, *image)) {
    _OutputFactory.Remove(image);
    return nullptr;
  }
  _Images.SetImage(source, *image);
  return image;
}

HRESULT PolyTessBodyBuilder::SeparateFaces(const ZEOBody& source,
                                           const std::vector<std::pair<ZEOFace*, ZEOFace*>>& pairs,
                                           std::vector<ZEOCell*>& changedCells) {
  // A tessellation only records changes of cells that were requested from it. Faces with images from other bodies
  // weren't.
  for (ZEOCell* face : source.GetCells(2)) PolyTessFaceBuilder(*this, static_cast<ZEOFace&>(*face)).ReadTessellation();
  // If the pairs are refused, the update is skipped and `changedCells` stays as it was. Only
  // negative codes count as a refusal.
  const HRESULT code = _Tessellation->SetPairsToSeparate(pairs);
  QDPOLYTRA("%s %s = %s\n", "ZEOQDPolyTessBodyTopExt::chkcln_TessUpdate", "hres_setpairs", ZEOQDPolyCodeName(code));
  return code < 0 ? code : _Tessellation->Update(changedCells);
}

// Gives the images of changed cells their new geometry. The image cells themselves stay, so
// whatever refers to them remains valid. Vertices are handled first, then edges, then faces,
// whatever the order of the list. Cells without an image are passed over, and so are volumes,
// which have no geometry to replace here.
void PolyTessBodyBuilder::EditResultBody(const std::vector<ZEOCell*>& sources) {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::EditResultBody";
  constexpr const char* Titles[] = {"vtx to edit", "edg to edit", "fac to edit"};
  const ZEOQDPolyTraceBlock trace("%s with %zu cells", Label, sources.size());
  // The images are counted only if the variable asks for it; otherwise the trace shows 0 for each
  // dimension.
  const auto nbInputs = [this](int dimension) {
    return ZEOQDPolyVars::qdpolytessedit ? _Images.GetNbImages(dimension) : 0;
  };
  QDPOLYTRA("%s additional info : _InputBody has %d fac, %d edg, %d vtx\n", Label, nbInputs(2), nbInputs(1),
            nbInputs(0));
  for (const int dimension : {0, 1, 2}) {
    const auto hasDimension = [dimension](const ZEOCell* source) { return source->GetDimension() == dimension; };
    QDPOLYTRA("%s %td %s\n", Label, std::count_if(sources.begin(), sources.end(), hasDimension), Titles[dimension]);
    for (ZEOCell* source : sources) {
      ZEOCell* image = hasDimension(source) ? _Images.FindImage(*source) : nullptr;
      if (!image) continue;
      if (auto* vertex = ZEOKVXCast<ZEOVertex>(source)) SetPolyPoint(*vertex, static_cast<ZEOVertex&>(*image));
      if (auto* edge = ZEOKVXCast<ZEOEdge>(source)) SetPolyCurve(*edge, static_cast<ZEOEdge&>(*image));
      if (auto* face = ZEOKVXCast<ZEOFace>(source)) {
        PolyTessFaceBuilder(*this, *face).Edit(static_cast<ZEOFace&>(*image));
      }
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Geometry

namespace {

void TracePoints(const ZEOIPolyCurve& curve) {
  // Ranks start at 1. The trace level is part of the loop's condition, so no position is read
  // while traces are off.
  for (int rank = 1; ZEOQDPolyVars::qdpolytracesactive > 0 && rank <= curve.GetNbVertices(); ++rank) {
    ZEOMathPoint point;
    curve.GetVertexPosition(rank, point);
    QDPOLYTRA("InstanciatePolyEdge curPt %.12f %.12f %.12f\n", point.GetX(), point.GetY(), point.GetZ());
  }
}

}  // namespace

// Returns false before touching the image if the tessellation has no point for the vertex. A
// vertex that is being edited then keeps its former point.
bool PolyTessBodyBuilder::SetPolyPoint(ZEOVertex& source, ZEOVertex& image) {
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::InstanciatePolyVertex";
  ZEORef<ZEOPolyPoint> point;
  if (_Tessellation->GetPolyPoint(source, point.Out()) < 0) return false;
  // Unless objects may be shared, the image gets a point of its own at the same position,
  // independent of the one in the tessellation.
  if (!ZEOQDPolyVariables::ZEOQDPoly_SharePolyObjectsWithTessellation) {
    ZEOMathPoint position;
    point->GetPosition(position);
    QDPOLYTRA("%s Pt3d %.12f %.12f %.12f\n", Label, position.GetX(), position.GetY(), position.GetZ());
    point.Reset(ZEOPolyPoint::New(position));
  }
  ReplaceGeometry(Label, image, *_OutputFactory.CreatePoint(*point), 1);
  return true;
}

void PolyTessBodyBuilder::SetPolyCurve(ZEOEdge& source, ZEOEdge& image) {
  ZEORef<ZEOIPolyCurve> curve;
  short orientation = ZEOOrientationUnknown;
  // `orientation` tells how the curve runs relative to the edge. It is needed twice below: for the
  // direction of the tangents and when the curve is set on the image.
  if (_Tessellation->GetPolyCurve(source, curve.Out(), orientation) < 0) return;
  if (!ZEOQDPolyVariables::ZEOQDPoly_SharePolyObjectsWithTessellation) curve.Reset(ZEOPolyCreatePolyLine(*curve));

  ZEOCurve* reference = GetCurveToReference(source, curve->GetNbVertices());
  constexpr const char* Label = "ZEOQDPolyTessBodyTopExt::InstanciatePolyEdge";
  QDPOLYTRA("%s TessTangentsLayer %s\n", Label, curve->HasVertexTangents() ? "DEFINED" : "NULL");
  TracePoints(*curve);
  if (reference) {
    QDPOLYTRA("%s ExactCurveToReference %s(T%u)\n", Label, reference->GetTypeName(), reference->GetTag());
  }
  ZEOTopMathEvalToolKit evaluation(_OutputFactory.GetTolerance(), _Target.configuration);
  ZEOMathDirection start, end;
  ZEOGeoPolyCurve* geometry;
  // Tangents that come with the curve take precedence. Otherwise they are evaluated on the exact
  // edge, and are used only if both ends succeed.
  if (!curve->HasVertexTangents() && evaluation.EvalTangentOnEdge(source, short(1), start) == S_OK &&
      evaluation.EvalTangentOnEdge(source, short(-1), end) == S_OK) {
    // The tangents run along the edge, but are needed in the direction of the curve.
    if (orientation == ZEOOrientationNegative) std::tie(start, end) = std::pair(-end, -start);
    // With a negative orientation the curve begins where the edge ends. Edge tangents (1,0,0) at
    // the start and (0,1,0) at the end thus become (0,-1,0) and (-1,0,0).
    geometry = _OutputFactory.CreateCurve(*curve, start, end, reference);
  } else {
    geometry = _OutputFactory.CreateCurve(*curve, reference);
  }
  if (geometry) ReplaceGeometry(Label, image, *geometry, orientation);
}

// Level 1 takes the edge's own curve, while levels 2 and 3 look for a canonical one. Level 3 does
// so only for more than two points: a curve with 2 points gets no reference, one with 5 does if
// recognition succeeds. With other levels the result is null.
ZEOCurve* PolyTessBodyBuilder::GetCurveToReference(ZEOEdge& source, int nbPoints) {
  ZEOCurve* curve = nullptr;
  if (_Options._ExactCurveRefLevel == 1) {
    curve = ZEOKVXCast<ZEOCurve>(source.GetGeometry());
  } else if (_Options._ExactCurveRefLevel == 2 || (_Options._ExactCurveRefLevel == 3 && nbPoints > 2)) {
    const ZEORef recognition(ZEOPQDCreateEdgeToCanonic(&_OutputFactory, _Target.configuration, &source, 1));
    ZEOCrvLimits limits;
    if (recognition && recognition->Run() == 0) curve = recognition->GetCanonicalCurve(limits);
  }
  return static_cast<ZEOCurve*>(CloneGeometryToReference(curve));
}

ZEOGeometry* PolyTessBodyBuilder::CloneGeometryToReference(ZEOGeometry* geometry) {
  // Geometry that is already in the output factory can be referenced directly. Anything else has
  // to be cloned into it first.
  if (!geometry || geometry->GetContainer() == &_OutputFactory) return geometry;
  // The caller's clone manager is preferred. Without one, a manager is created at the first need
  // and kept for later calls.
  if (!_Target.clones && !_CloneManager) {
    _CloneManager = std::make_unique<ZEOCloneManager>(&_OutputFactory, 1, _Target.configuration);
  }
  ZEOCloneManager& clones = _Target.clones ? *_Target.clones : *_CloneManager;
  clones.Add(geometry);
  clones.Run();
  auto* clone = ZEOKVXCast<ZEOGeometry>(clones.ReadImage(geometry));
  QDPOLYTRA("%s ClonedGeometry %x %s(T%u)\n", "ZEOQDPolyTessBodyTopExt::CloneGeometryToReference",
            clone ? clone->GetTag() : 0, clone ? clone->GetTypeName() : "NULL", clone ? clone->GetTag() : 0);
  return clone;
}

// The former geometry is removed only after the new one is set, so the image never refers to
// something that is gone. For a cell that is just being built there is nothing to remove.
void PolyTessBodyBuilder::ReplaceGeometry(const char* label, ZEOCell& image, ZEOGeometry& geometry, short orientation) {
  ZEOGeometry* former = image.GetGeometry();
  QDPOLYTRA(former ? "%s %s(T%u) has a geometry\n" : "%s %s(T%u) has no geometry yet\n", label, image.GetTypeName(),
            image.GetTag());
  image.SetGeometry(&geometry, orientation);
  if (former) _OutputFactory.Remove(former);
}
