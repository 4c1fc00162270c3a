/*
 * Builds a single triangular face in a plane, large enough to cover the section of the plane with
 * a box. ComputeTriangle comes first in both forms of Run and leaves the three corners in
 * _Corners, from which one form makes vertices, edges and a face of a ZEOBody, and the other a
 * face of a ZEOPolyBody. If the plane misses the box, the result is S_FALSE and no face is made.
 */
#include "QDPolyBodyServices/ZEOQDPolyPlanarBodyBuilder.h"

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOMathematics/ZEOMathPoint2D.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyGeoChecker.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyFlatFace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "framework/ZEOQDPolyVariables.h"

// Keeps the address of the box, which must outlive the builder. Each Run inflates this box itself,
// so the caller sees it grow.
ZEOQDPolyPlanarBodyBuilder::ZEOQDPolyPlanarBodyBuilder(const ZEOMathPlane& plane, ZEOMathBox& box,
                                                       ZEOGeoPolyFactory& factory,
                                                       ZEOSoftwareConfiguration* configuration)
    : _Plane(plane),
      _Box(&box),
      _Factory(factory),
      _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

ZEOQDPolyPlanarBodyBuilder::ZEOQDPolyPlanarBodyBuilder(const ZEOMathPlane& plane, ZEOMathOBB& box,
                                                       ZEOGeoPolyFactory& factory,
                                                       ZEOSoftwareConfiguration* configuration)
    : _Plane(plane),
      _OrientedBox(&box),
      _Factory(factory),
      _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

HRESULT ZEOQDPolyPlanarBodyBuilder::Run(ZEOBody*& body, ZEOFace*& face, ZEOSurface* surface) {
  // S_FALSE also returns here, with body and face left as they were.
  const HRESULT result = ComputeTriangle();
  if (result != S_OK) return result;

  const ZEOQDPolyBasicToolKit kit(_Factory, _SoftwareConfig.Get());
  ZEOVertex* vertices[4];
  for (int i = 0; i < 3; ++i) vertices[i] = kit.BuildPolyVertexInSpace(_Corners[i]);
  // The first vertex is repeated at the end, so that each edge finds its two vertices side by
  // side, the last one at vertices[2] and vertices[3].
  vertices[3] = vertices[0];
  ZEOEdge* edges[3];
  for (int i = 0; i < 3; ++i) edges[i] = kit.BuildLinearEdgeBetweenPolyVertices(vertices + i);
  constexpr short along[3] = {1, 1, 1};
  const auto mesh = ZEOQDPolyCreateFlatMesh(_Corners, 3, _OutputOrientation * _Plane.GetNormal());
  face = ZEOQDPolyCreateFlatFace(_Factory, *mesh, edges, along, 3, surface, _OutputOrientation);
  QDPOLYTRA("%s created %s(T%u)\n", "ZEOQDPolyPlanarBodyBuilder::Run", face->GetTypeName(), face->GetTag());

  ZEOShell* shell = _Factory.CreateShell();
  shell->AddCell(*face, 1);
  // A given body is kept and receives the shell as a further domain.
  if (!body) body = _Factory.CreateBody();
  return body->AddDomain(*shell);
}

HRESULT ZEOQDPolyPlanarBodyBuilder::Run(ZEOPolyBody*& body, ZEOPolyFace*& face, unsigned char check) {
  face = nullptr;
  HRESULT result = ComputeTriangle();
  // S_FALSE goes on, because a body given by the caller can still be checked.
  if (result < 0) return result;

  // Remembers who made the body, since only one made here may be released after a failure.
  const bool isNew = !body && result == S_OK;
  if (isNew) {
    body = ZEOPolyBody::NewNative(0);
    Poly::SetSkinType(body);
  }
  if (result == S_OK) face = AddFace(*body);
  if (check && body) {
    const ZEOTolerance& tolerance = _Factory.GetTolerance();
    ZEOPolyIsZEOBodyReady(body, tolerance, 0, _SoftwareConfig.Get(), nullptr);  // writes its diagnoses to the body
    // The outcome of the check replaces the earlier result, even S_FALSE.
    result = ZEOPolyBodyGeoChecker().FullCheck(body, -1.0, tolerance);
  }
  if (result < 0 && isNew) {
    body->Release();
    body = nullptr;
    face = nullptr;
  }
  return result;
}

// Edge i runs from vertex i to the next one, and the modulo closes the triangle: 0-1, 1-2, 2-0.
ZEOPolyFace* ZEOQDPolyPlanarBodyBuilder::AddFace(ZEOPolyBody& body) const {
  const auto mesh = ZEOQDPolyCreateFlatMesh(_Corners, 3, _OutputOrientation * _Plane.GetNormal());
  ZEOPolyFace* face = body.MakeFace(mesh.Get());
  ZEOPolyVertex* const vertices[3] = {body.MakeVertex(), body.MakeVertex(), body.MakeVertex()};
  for (int i = 0; i < 3; ++i) {
    body.MakeFaceEdge(face, ZEOQDPolyCreateFlatSide(*mesh, i, 3).Get(), vertices[i], vertices[(i + 1) % 3]);
  }
  return face;
}

// Finds the rectangle in the plane that contains its section with the box, and a triangle around it.
HRESULT ZEOQDPolyPlanarBodyBuilder::ComputeTriangle() {
  const ZEOTolerance& tolerance = _Factory.GetTolerance();
  const double margin = tolerance.LargeResolutionForLengthTest();
  ZEOMathBox box;
  ZEOListValZEOMathPoint corners;
  if (_Box) {
    _Box->Inflate(margin);
    _Box->GetCorners(corners);
    box = *_Box;
  } else {
    _OrientedBox->Inflate(margin);
    _OrientedBox->GetCorners(corners);
    _OrientedBox->GetEnclosingBox(box);
  }
  // For an oriented box this tests the larger enclosing box. A plane can pass here and still miss
  // the box itself; the section then holds only (0, 0), and the test on `side` returns S_FALSE.
  if (!_Plane.IsIntersecting(box)) return S_FALSE;

  // An edge of the box joins two corners whose numbers, from 0, differ in one bit.
  const double beyond = ZEOQDPolyVariables::ZEOQDPolyPlanarBodyBuilder_CALLGetParamsOnPlane ? 0 : margin;
  // The section starts with the origin of the plane, so the triangle covers that point too, even
  // if it lies far from the box.
  ZEOMathBox2D section;
  section.Add(ZEOMathPoint2D(0, 0));
  for (int start = 0; start < 8; ++start) {
    for (int step = 1; step < 8; step *= 2) {
      // Takes each edge once, from the corner whose bit is 0. From start 1, step 1 is skipped,
      // while steps 2 and 4 lead to 3 and 5. The list counts from 1, hence the + 1.
      if (start & step) continue;
      const ZEOMathVector edge = corners[start + step + 1] - corners[start + 1];
      const ZEOMathLine line(corners[start + 1], ZEOMathDirection(edge));
      double t, u, v;
      if (_Plane.Intersect(line, t, u, v, tolerance.EpsgForRelativeTest()) != 1) continue;
      // The direction of the line has unit length, so t can be compared with the length of the
      // edge.
      if (t >= -beyond && t <= edge.Norm() + beyond) section.Add(ZEOMathPoint2D(u, v));
    }
  }
  const ZEOMathPoint2D low = section.GetLow(), high = section.GetHigh();
  // A right triangle whose two legs equal width plus height contains the rectangle. For 4 by 3 the
  // legs are 7, and the far corner (4, 3) lies just on the long side, where x + y = 7.
  const double side = (high.GetX() - low.GetX()) + (high.GetY() - low.GetY());
  if (side < tolerance.GetResolution()) return S_FALSE;  // the plane meets only the margin
  _Plane.EvalPoint(low.GetX(), low.GetY(), _Corners[0]);
  // For an output orientation other than 1 the last two corners change places, so the triangle
  // runs the other way round, in keeping with the reversed normal given to the mesh.
  _Plane.EvalPoint(low.GetX() + side, low.GetY(), _Corners[_OutputOrientation == 1 ? 1 : 2]);
  _Plane.EvalPoint(low.GetX(), low.GetY() + side, _Corners[_OutputOrientation == 1 ? 2 : 1]);
  return S_OK;
}
