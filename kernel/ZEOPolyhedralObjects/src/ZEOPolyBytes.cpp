/*
 * Writes and reads the mathematical supports of curves and surfaces, and the contents of meshes,
 * as a compact sequence of bytes. The readers must take the values in exactly the order in which
 * the writers put them, so the two sides have to be changed together. Bad input is noted in the
 * reader, and reading may go on with useless values for a while. For that reason, a support is
 * attached to its curve or surface only after `HasFailed` has been checked. Meshes are filled
 * directly, after a check of their numbering in advance.
 */
#include "ZEOPolyhedralObjects/ZEOPolyBytes.h"

#include <utility>

#include "WQ2CLAMP/ZEOBytes.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyCurve.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathSupport.h"

namespace {

// These numbers are stored in files.
enum SupportKind : std::uint8_t { None, Line, Circle, Plane, Cylinder, Sphere, Cone, Torus };

// Takes two bytes: the kind, then a signed orientation. The kind is the position in `SupportKind`,
// from None as 0 to Torus as 7, so a new kind can only be added at the end. Placed before Cone, it
// would turn the stored 6 of existing cones into something else.
void PutHead(ZEOByteWriter& writer, SupportKind kind, int orientation) {
  writer.Put<std::uint8_t>(kind);
  writer.Put(static_cast<std::int8_t>(orientation));
}

template <class Axial>
void PutBaseAxes(ZEOByteWriter& writer, const Axial& support) {
  // This byte tells the reader whether two directions follow. It is written in both cases, as the
  // reader couldn't otherwise tell the axes from the next data.
  writer.Put<std::uint8_t>(support.HasBaseAxes());
  if (!support.HasBaseAxes()) return;
  ZEOMathDirection first, second;
  support.GetBaseAxes(first, second);
  writer.PutCoordinates(first);
  writer.PutCoordinates(second);
}

template <class Axial>
void GetBaseAxes(ZEOByteReader& reader, Axial& support) {
  // Without stored axes the support stays as its constructor made it.
  if (!reader.Get<std::uint8_t>()) return;
  const auto first = reader.GetDirection<ZEOMathDirection>();
  const auto second = reader.GetDirection<ZEOMathDirection>();
  support.SetBaseAxes(first, second);
}

// Written as a negated comparison so that NaN is refused as well as 0 and negative values. The
// value is returned even after a failure, so the caller has to check the reader before it uses the
// result.
double GetPositive(ZEOByteReader& reader) {
  const double value = reader.GetFinite();
  if (!(value > 0.0)) reader.Fail();
  return value;
}

void PutSurface(ZEOByteWriter& writer, const ZEOPolyMathSurface& surface, int orientation) {
  if (const ZEOPolyMathPlaneSurface* plane = surface.CastToPlane()) {
    PutHead(writer, Plane, orientation);
    writer.PutCoordinates(plane->GetOrigin());
    writer.PutCoordinates(plane->GetU());
    writer.PutCoordinates(plane->GetV());
    // The reader accepts no other value than 0 here.
    writer.Put<std::uint8_t>(0);
  } else if (const ZEOPolyMathCylinderSurface* cylinder = surface.CastToCylinder()) {
    PutHead(writer, Cylinder, orientation);
    writer.Put(cylinder->GetRadius());
    writer.PutCoordinates(cylinder->GetCentre());
    writer.PutCoordinates(cylinder->GetAxis());
    PutBaseAxes(writer, *cylinder);
  } else if (const ZEOPolyMathSphereSurface* sphere = surface.CastToSphere()) {
    PutHead(writer, Sphere, orientation);
    writer.Put(sphere->GetRadius());
    writer.PutCoordinates(sphere->GetCentre());
    writer.Put<std::uint8_t>(sphere->HasBaseAxes());
    // Nothing follows the flag if there are no axes. A sphere has three of them, so it can't use
    // `PutBaseAxes`, which writes two.
    if (!sphere->HasBaseAxes()) return;
    ZEOMathDirection axes[3];
    sphere->GetBaseAxes(axes[0], axes[1], axes[2]);
    for (const ZEOMathDirection& axis : axes) writer.PutCoordinates(axis);
  } else if (const ZEOPolyMathConeSurface* cone = surface.CastToCone()) {
    PutHead(writer, Cone, orientation);
    writer.PutCoordinates(cone->GetApex());
    writer.Put(cone->GetHalfAngle());
    writer.PutCoordinates(cone->GetAxis());
    writer.Put<std::uint8_t>(cone->HasBaseAxes());
    if (!cone->HasBaseAxes()) return;
    ZEOMathPoint origin;
    ZEOMathDirection first, second;
    // The axes of a cone come with an origin of their own, stored before the two directions in
    // addition to the apex.
    cone->GetBaseAxes(origin, first, second);
    writer.PutCoordinates(origin);
    writer.PutCoordinates(first);
    writer.PutCoordinates(second);
  } else if (const ZEOPolyMathTorusSurface* torus = surface.CastToTorus()) {
    PutHead(writer, Torus, orientation);
    writer.Put(torus->GetMainRadius());
    writer.Put(torus->GetSecondRadius());
    writer.PutCoordinates(torus->GetCentre());
    writer.PutCoordinates(torus->GetAxis());
    PutBaseAxes(writer, *torus);
  }
}

// Builds the surface from the data after the head. The result may be made of invalid values, or be
// null for a kind that isn't a surface, so it must be dropped if the reader has failed.
std::unique_ptr<ZEOPolyMathSurface> GetSurface(ZEOByteReader& reader, int kind) {
  switch (kind) {
    case Plane: {
      // The values are read into variables first because C++ doesn't fix the order in which
      // function arguments are evaluated. Reads placed directly in the constructor call could swap
      // the origin and the directions.
      const auto origin = reader.GetCoordinates<ZEOMathPoint>();
      const auto u = reader.GetDirection<ZEOMathDirection>();
      const auto v = reader.GetDirection<ZEOMathDirection>();
      if (reader.Get<std::uint8_t>()) reader.Fail();
      return std::make_unique<ZEOPolyMathPlaneSurface>(origin, u, v);
    }
    case Cylinder: {
      const double radius = GetPositive(reader);
      const auto centre = reader.GetCoordinates<ZEOMathPoint>();
      const auto axis = reader.GetDirection<ZEOMathDirection>();
      auto cylinder = std::make_unique<ZEOPolyMathCylinderSurface>(radius, centre, axis);
      GetBaseAxes(reader, *cylinder);
      return cylinder;
    }
    case Sphere: {
      const double radius = GetPositive(reader);
      const auto centre = reader.GetCoordinates<ZEOMathPoint>();
      auto sphere = std::make_unique<ZEOPolyMathSphereSurface>(radius, centre);
      if (!reader.Get<std::uint8_t>()) return sphere;
      ZEOMathDirection axes[3];
      for (ZEOMathDirection& axis : axes) axis = reader.GetDirection<ZEOMathDirection>();
      sphere->SetBaseAxes(axes[0], axes[1], axes[2]);
      return sphere;
    }
    case Cone: {
      const auto apex = reader.GetCoordinates<ZEOMathPoint>();
      const double halfAngle = reader.GetFinite();
      const auto axis = reader.GetDirection<ZEOMathDirection>();
      auto cone = std::make_unique<ZEOPolyMathConeSurface>(apex, halfAngle, axis);
      if (!reader.Get<std::uint8_t>()) return cone;
      const auto origin = reader.GetCoordinates<ZEOMathPoint>();
      const auto first = reader.GetDirection<ZEOMathDirection>();
      const auto second = reader.GetDirection<ZEOMathDirection>();
      cone->SetBaseAxes(origin, first, second);
      return cone;
    }
    case Torus: {
      // The declarators are evaluated from left to right, so the main radius is read first, as it
      // was written.
      const double mainRadius = GetPositive(reader), secondRadius = GetPositive(reader);
      const auto centre = reader.GetCoordinates<ZEOMathPoint>();
      const auto axis = reader.GetDirection<ZEOMathDirection>();
      auto torus = std::make_unique<ZEOPolyMathTorusSurface>(mainRadius, secondRadius, centre, axis);
      GetBaseAxes(reader, *torus);
      return torus;
    }
    default:
      reader.Fail();
      return nullptr;
  }
}

// Like `GetSurface`, returns a curve that is of use only if the reader hasn't failed. Kinds of
// surfaces are refused here, although they share the numbering.
std::unique_ptr<ZEOPolyMathCurve> GetCurve(ZEOByteReader& reader, int kind) {
  if (kind == Line) {
    const auto start = reader.GetCoordinates<ZEOMathPoint>();
    const auto end = reader.GetCoordinates<ZEOMathPoint>();
    if (reader.Get<std::uint8_t>()) reader.Fail();
    return std::make_unique<ZEOPolyMathLineCurve>(start, end);
  }
  if (kind != Circle) {
    reader.Fail();
    return nullptr;
  }
  const auto centre = reader.GetCoordinates<ZEOMathPoint>();
  const auto axis = reader.GetDirection<ZEOMathDirection>();
  // The radius of a circle is stored after the centre and the axis, unlike that of a cylinder or
  // sphere, which comes first. It is the only read among the arguments, so their order of
  // evaluation doesn't matter.
  auto circle = std::make_unique<ZEOPolyMathCircleCurve>(centre, axis, GetPositive(reader));
  GetBaseAxes(reader, *circle);
  return circle;
}

}  // namespace

void ZEOPolyPutSupport(ZEOByteWriter& writer, const ZEOIPolyCurve& curve) {
  ZEORef<ZEOPolyMathCurveSupport> support;
  if (curve.GetMathSupport(support.Out()) != S_OK) {
    // A curve without a support still gets a head, so that the reader finds two bytes in any case.
    PutHead(writer, None, 0);
  } else if (const ZEOPolyMathLineCurve* line = support->GetCurve().CastToLine()) {
    PutHead(writer, Line, 0);
    writer.PutCoordinates(line->GetStart());
    writer.PutCoordinates(line->GetEnd());
    writer.Put<std::uint8_t>(0);
  } else if (const ZEOPolyMathCircleCurve* circle = support->GetCurve().CastToCircle()) {
    PutHead(writer, Circle, 0);
    writer.PutCoordinates(circle->GetCentre());
    writer.PutCoordinates(circle->GetAxis());
    writer.Put(circle->GetRadius());
    PutBaseAxes(writer, *circle);
  }
}

void ZEOPolyGetSupport(ZEOByteReader& reader, ZEOIPolyCurve& curve) {
  const int kind = reader.Get<std::uint8_t>();
  // The byte must be read even though it isn't used, or the support would be read from one byte
  // too early.
  reader.Get<std::int8_t>();  // only surfaces have an orientation
  if (kind == None) return;
  std::unique_ptr<ZEOPolyMathCurve> support = GetCurve(reader, kind);
  if (reader.HasFailed()) return;
  // `release` gives up the ownership of the curve, so the new support object takes the bare
  // pointer.
  curve.SetMathSupport(ZEORef(ZEOPolyMathCurveSupport::New(support.release())).Get());
}

void ZEOPolyPutSupport(ZEOByteWriter& writer, const ZEOIPolySurface& surface) {
  ZEORef<ZEOPolyMathSurfaceSupport> support;
  if (surface.GetMathSupport(support.Out()) != S_OK) {
    PutHead(writer, None, 0);
  } else {
    PutSurface(writer, support->GetSurface(), support->GetOrientation());
  }
}

void ZEOPolyGetSupport(ZEOByteReader& reader, ZEOIPolySurface& surface) {
  const int kind = reader.Get<std::uint8_t>();
  const int orientation = reader.Get<std::int8_t>();
  if (kind == None) return;
  std::unique_ptr<ZEOPolyMathSurface> support = GetSurface(reader, kind);
  // Orientations other than -1, 0 and 1 are refused. The kind None has returned before, so its
  // orientation isn't checked.
  if (orientation < -1 || orientation > 1) reader.Fail();
  if (reader.HasFailed()) return;
  const ZEORef layer(ZEOPolyMathSurfaceSupport::New(support.release()));
  layer->SetOrientation(orientation);
  surface.SetMathSupport(layer.Get());
}

// Stores the vertices and then the triangles, each entry with its own number, so that gaps in the
// numbering survive. The reader requires ascending numbers. Nothing in the data says whether
// normals or UVs are present.
void ZEOPolyPutMesh(ZEOByteWriter& writer, const ZEOIPolyMesh& mesh) {
  writer.PutCount(mesh.GetNbVertices());
  for (ZEOIPolyMeshVertexIterator it(&mesh); !it.End(); ++it) {
    const int vertex = it.GetVertexId();
    ZEOMathPoint position;
    mesh.GetVertexPosition(vertex, position);
    writer.Put<std::uint32_t>(vertex);
    writer.PutCoordinates(position);
    ZEOMathVector normal;
    if (mesh.GetVertexNormal(vertex, normal) == S_OK) writer.PutCoordinates(normal);
    double uv[2];
    if (mesh.GetVertexUV(vertex, uv[0], uv[1]) == S_OK) writer.PutBytes(uv, sizeof uv);
  }
  writer.PutCount(mesh.GetNbTriangles());
  for (ZEOIPolyMeshTriangleIterator it(&mesh); !it.End(); ++it) {
    int vertices[3];
    it.GetVertices(vertices);
    writer.Put<std::uint32_t>(it.GetTriangleId());
    for (int vertex : vertices) writer.Put<std::uint32_t>(vertex);
  }
}

namespace {

// Reads the number of vertices or triangles whose entries follow. Each entry begins with its number; these are in
// ascending order. All of them are checked in advance, so that a damaged number is found before the mesh is enlarged
// for it.
std::uint32_t GetCountOfNumbered(ZEOByteReader& reader, std::size_t entrySize, ZEOPolyNumberGaps& gaps) {
  const std::uint32_t count = reader.GetCount(entrySize);
  // The copy runs ahead through the entries while `reader` stays at the first one, where the
  // caller goes on.
  ZEOByteReader ahead = reader;
  std::uint32_t highest = 0;
  for (std::uint32_t k = 0; k < count; ++k) {
    const auto number = ahead.Get<std::uint32_t>();
    // Compares with the previous number and stores the new one in the same step. Starting from 0,
    // this refuses the number 0, duplicates and descending numbers: in 3, 5, 5 the last one fails
    // because 5 <= 5.
    if (number <= std::exchange(highest, number)) reader.Fail();
    ahead.GetBytes(entrySize - sizeof number);
  }
  if (!reader.HasFailed() && !gaps.Take(count, highest)) reader.Fail();
  // A count of 0 after a failure keeps the loops of the caller from running.
  return reader.HasFailed() ? 0 : count;
}

}  // namespace

// The mesh must have the same settings for normals and UVs as the one that was written, since they
// decide the layout of the entries. After a failure it may be partly filled. `gaps` is passed on
// for both the vertices and the triangles, so they draw on the same object.
void ZEOPolyGetMesh(ZEOByteReader& reader, ZEOIPolyMesh& mesh, ZEOPolyNumberGaps& gaps) {
  constexpr std::size_t NumberSize = sizeof(std::uint32_t), PointSize = 3 * sizeof(double);
  const bool hasNormals = mesh.HasVertexNormals(), hasUVs = mesh.HasVertexUVs();
  // A plain vertex takes 4 + 24 = 28 bytes, one with a normal 52, and one with a normal and UVs
  // 68.
  const std::size_t vertexSize = NumberSize + PointSize + hasNormals * PointSize + hasUVs * 2 * sizeof(double);
  for (std::uint32_t left = GetCountOfNumbered(reader, vertexSize, gaps); left > 0 && !reader.HasFailed(); --left) {
    const auto vertex = reader.Get<std::int32_t>();
    mesh.AddVertex(reader.GetCoordinates<ZEOMathPoint>(), vertex);
    if (hasNormals) mesh.SetVertexNormal(vertex, reader.GetCoordinates<ZEOMathVector>());
    if (hasUVs) {
      const double u = reader.GetFinite(), v = reader.GetFinite();
      mesh.SetVertexUV(vertex, u, v);
    }
  }
  for (std::uint32_t left = GetCountOfNumbered(reader, 4 * NumberSize, gaps); left > 0; --left) {
    const auto triangle = reader.Get<std::int32_t>();
    const int a = reader.Get<std::int32_t>(), b = reader.Get<std::int32_t>(), c = reader.Get<std::int32_t>();
    // Refusal by the mesh, for example of the corners, counts as damaged data and ends the
    // reading.
    if (mesh.AddTriangle(a, b, c, triangle) <= 0) return reader.Fail();
  }
}
