/*
 * Cuts a line to the part inside a box and builds a linear body from it, either a topological body
 * or an edge in a polyhedral one. Both Run methods first get the two end points from
 * RelimitLineByBox and pass its result on if it isn't S_OK: S_FALSE when the line misses the box,
 * E_FAIL for an empty box or a degenerate line. An oriented box is handled as an axis-parallel one
 * in its own frame, into which the line is transformed.
 */
#include "QDPolyBodyServices/ZEOQDPolyLinearBodyBuilder.h"

#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyGeoChecker.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyCurveVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOQDPolyObjects/ZEOQDPolyCheckUp.h"

ZEOQDPolyLinearBodyBuilder::ZEOQDPolyLinearBodyBuilder(const ZEOMathLine& line, const ZEOMathBox& box,
                                                       ZEOGeoPolyFactory& factory,
                                                       ZEOSoftwareConfiguration* configuration)
    : _Line(line),
      _Box(box),
      _Factory(factory),
      _SoftwareConfig(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)) {}

ZEOQDPolyLinearBodyBuilder::ZEOQDPolyLinearBodyBuilder(const ZEOMathLine& line, const ZEOMathOBB& box,
                                                       ZEOGeoPolyFactory& factory,
                                                       ZEOSoftwareConfiguration* configuration)
    : ZEOQDPolyLinearBodyBuilder(line, ZEOMathBox(), factory, configuration) {
  // The conversion gives the transformation out of the frame of the box, and its inverse brings
  // the line into that frame.
  ZEOMathTransformation fromFrame;
  if (box.ConvertToBoxAndTransformation(_Box, fromFrame) == S_OK) fromFrame.ComputeInverse(_ToFrameOfBox);
}

HRESULT ZEOQDPolyLinearBodyBuilder::Run(ZEOBody*& body) {
  body = nullptr;
  ZEOMathPoint ends[2];
  const HRESULT result = RelimitLineByBox(ends);
  if (result != S_OK) return result;

  const ZEOQDPolyBasicToolKit kit(_Factory, _SoftwareConfig.Get());
  ZEOVertex* const vertices[2] = {kit.BuildPolyVertexInSpace(ends[0]), kit.BuildPolyVertexInSpace(ends[1])};
  if (kit.BuildLinearBodyBetweenPolyVertices(vertices, body) < 0) return E_FAIL;
  ZEOQDPolyCheckUp::CheckTopo(body, 0, _SoftwareConfig.Get());  // gives the body its label
  return S_OK;
}

HRESULT ZEOQDPolyLinearBodyBuilder::Run(ZEOPolyBody*& body, ZEOPolyEdge*& edge, unsigned char check) {
  edge = nullptr;
  ZEOMathPoint ends[2];
  HRESULT result = RelimitLineByBox(ends);
  if (result != S_OK) return result;

  // A null body is replaced by a new wire body, and a given one receives the edge in addition to
  // its content. A line that misses the box returns earlier, so it creates no body.
  const bool isNew = !body;
  if (isNew) {
    body = ZEOPolyBody::NewNative(0);
    Poly::SetWireType(body);
  }
  const ZEORef<ZEOPolyLine> line(ZEOPolyCreatePolyLine({ends[0], ends[1]}));
  const ZEORef<ZEOPolyCurveVertex> start(ZEOPolyCurveVertex::New(line.Get(), 1));
  const ZEORef<ZEOPolyCurveVertex> end(ZEOPolyCurveVertex::New(line.Get(), 2));
  edge = body->MakeEdge(line.Get(), body->MakeVertex(start.Get()), body->MakeVertex(end.Get()));
  if (check) result = ZEOPolyBodyGeoChecker().FullCheck(body, -1.0, _Factory.GetTolerance());
  // A new body is discarded if the check fails. A body of the caller is kept, including the new
  // edge, which is still returned.
  if (result < 0 && isNew) {
    body->Release();
    body = nullptr;
    edge = nullptr;
  }
  return result;
}

HRESULT ZEOQDPolyLinearBodyBuilder::RelimitLineByBox(ZEOMathPoint ends[2]) const {
  const ZEOTolerance& tolerance = _Factory.GetTolerance();
  const double scale = _Line.GetScale();
  if (_Box.IsEmpty() || scale < tolerance.EpsgForRelativeTest()) return E_FAIL;

  const double margin = tolerance.LargeResolutionForLengthTest();
  ZEOMathBox box = _Box;
  box.Inflate(margin);
  const ZEOMathLine line = _ToFrameOfBox * _Line;
  double first = ZEOMathInfinite, last = -ZEOMathInfinite;
  for (int axis = 0; axis < 3; ++axis) {
    const double slope = line.GetDirection().GetCoord(axis);
    // The line is parallel to the two planes of this axis and has no crossing to divide for.
    if (slope == 0) continue;
    for (const ZEOMathPoint& corner : {box.GetLow(), box.GetHigh()}) {
      const double t = (corner.GetCoord(axis) - line.GetOrigin().GetCoord(axis)) / slope;
      ZEOMathPoint point;
      line.EvalPoint(t, point);
      if (!box.IsContaining(point, tolerance.GetResolution())) continue;
      first = std::min(first, t);
      last = std::max(last, t);
    }
  }
  if (first > last) return S_FALSE;
  // The margin is a length, so dividing by the scale turns it into a parameter. For a box from 0
  // to 10, margin 0.1 and a line from -5 along this axis with scale 2, the inflated box is crossed
  // at 2.45 and 7.55. The ends at 2.4 and 7.6 lie at -0.2 and 10.2.
  _Line.EvalPoint(first - margin / scale, ends[0]);
  _Line.EvalPoint(last + margin / scale, ends[1]);
  return S_OK;
}
