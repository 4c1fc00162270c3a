// Meshes, polylines and polyhedral bodies in records: each function that writes is followed by the one that reads the
// same.

#include "ZEOKVXObjectReader.h"
#include "ZEOKVXObjectWriter.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBytes.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCurve.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyStreamPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"

// Writes the same seven values for a vertex, a bar or a triangle: three vertex ids, the triangle
// id and three weights. The fixed size lets the reader derive the number of positions from the
// space they take.
void ZEOKVXObjectWriter::PutMeshPoint(const ZEOPolyMeshPointDef& place) {
  for (int k = 0; k < 3; ++k) _Out.Put<std::uint32_t>(place.GetVertexId(k));
  _Out.Put<std::uint32_t>(place.GetTriangleId());
  for (int k = 0; k < 3; ++k) _Out.Put(place.GetWeight(k));
}

ZEOPolyMeshPointDef ZEOKVXObjectReader::GetMeshPoint(ZEOByteReader& in, const ZEOIPolyMesh& mesh) {
  int vertices[3];
  for (int& vertex : vertices) vertex = in.Get<std::int32_t>();
  const auto triangle = in.Get<std::int32_t>();
  double weights[3];
  for (double& weight : weights) weight = in.GetFinite();

  ZEOPolyMeshPointDef place;
  // The ids tell how many vertices count, as an unused place holds 0. The ids 5, 8, 0 thus give a
  // bar from 5 to 8 with the first two weights, and 5, 0, 0 give vertex 5, whose weight is
  // dropped.
  if (vertices[2] != 0) {
    place.SetTriangle(triangle, vertices, weights);
  } else if (vertices[1] != 0) {
    place.SetBar(vertices[0], vertices[1], weights[0], weights[1]);
  } else {
    place.SetVertex(vertices[0]);
  }
  // SetBar and SetVertex don't receive the triangle, so it is set afterwards for all three forms.
  place.SetTriangleId(triangle);
  // `SetDef` checks whether the position is on the mesh.
  const ZEORef<ZEOPolyMeshPoint> test(ZEOPolyMeshPoint::New(const_cast<ZEOIPolyMesh*>(&mesh)));
  // The point exists just for this check and is released on return. The position is returned even
  // if it was refused, so the caller must look at HasFailed.
  if (!in.HasFailed() && test->SetDef(place) < 0) in.Fail();
  return place;
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakePart(ZEOKVXDefinition type, ZEOByteReader& in) {
  switch (type) {
    case ZEOKVXDefinition::Mesh:
      return MakeMesh(in);
    case ZEOKVXDefinition::ProxyMesh:
      return MakeProxyMesh(in);
    case ZEOKVXDefinition::SubMesh:
      return MakeSubMesh(in);
    case ZEOKVXDefinition::PolyLine:
      return MakePolyLine(in);
    case ZEOKVXDefinition::VertexLine:
      return MakeVertexLine(in);
    case ZEOKVXDefinition::MeshCurve:
      return MakeMeshCurve(in);
    case ZEOKVXDefinition::PolyBody:
      return MakePolyBody(in);
    default:
      return nullptr;
  }
}

void ZEOKVXObjectWriter::PutMesh(const ZEOIPolyMesh& mesh) {
  // The third mark is inverted: it is set if the mesh can't be edited. The reader uses it to
  // choose the class of the mesh, so this property survives the round trip.
  _Out.Put<std::uint8_t>((mesh.HasVertexNormals() ? WithNormals : 0) | (mesh.HasVertexUVs() ? WithUVs : 0) |
                         (mesh.IsEditable() ? 0 : NotEditable));
  ZEOPolyPutSupport(_Out, mesh);
  ZEOPolyPutMesh(_Out, mesh);
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakeMesh(ZEOByteReader& in) {
  const auto marks = in.Get<std::uint8_t>();
  const unsigned char normals = (marks & WithNormals) != 0, uvs = (marks & WithUVs) != 0;
  if (!(marks & NotEditable)) {
    // The marks have to be read first, because the mesh must know when it is created whether its
    // vertices carry normals and UVs.
    ZEOPolyMeshImpl* mesh = ZEOPolyMeshImpl::New(1, normals, uvs);
    ZEOPolyGetSupport(in, *mesh);
    ZEOPolyGetMesh(in, *mesh, _Gaps);
    return mesh;
  }
  ZEOPolyCompactMeshConst* mesh = ZEOPolyCompactMeshConst::New();
  mesh->Initialize(1, 0, 0, normals, uvs);
  ZEOPolyGetSupport(in, *mesh);
  ZEOPolyGetMesh(in, *mesh, _Gaps);
  // The compact mesh is filled between Initialize and Finalize, so Finalize has to come after the
  // last triangle has been read.
  mesh->Finalize();
  return mesh;
}

void ZEOKVXObjectWriter::PutProxyMesh(const ZEOPolyProxyMesh& mesh) {
  unsigned char triangles = 0, normals = 0;
  mesh.GetFlipped(triangles, normals);
  // A proxy stores no vertices or triangles of its own: the source is a separate part, and this
  // record adds what differs, namely the two flips and the support.
  Refer(mesh.GetProxySource());
  _Out.Put(triangles);
  _Out.Put(normals);
  ZEOPolyPutSupport(_Out, mesh);
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakeProxyMesh(ZEOByteReader& in) {
  auto* source = GetPart<ZEOIPolyMesh>(in);
  const auto triangles = in.Get<std::uint8_t>(), normals = in.Get<std::uint8_t>();
  ZEOPolyProxyMesh* mesh = source ? ZEOPolyProxyMesh::New(source) : nullptr;
  // Without its source the proxy can't exist, so the support is left unread and the record gives
  // null.
  if (!mesh) return nullptr;
  mesh->SetFlipped(triangles != 0, normals != 0);
  ZEOPolyGetSupport(in, *mesh);
  return mesh;
}

void ZEOKVXObjectWriter::PutSubMesh(const ZEOPolySubMesh& mesh) {
  Refer(mesh.GetParent());
  _Out.PutCount(mesh.GetNbTriangles());
  // The ids are passed to ZEOPolySubMesh::New together with the parent, so they select triangles
  // of the parent; no geometry is stored here.
  for (ZEOIPolyMeshTriangleIterator it(&mesh); !it.End(); ++it) _Out.Put<std::uint32_t>(it.GetTriangleId());
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakeSubMesh(ZEOByteReader& in) {
  auto* parent = GetPart<ZEOIPolyMesh>(in);
  ZEORawCollint triangles;
  // The list gets its full size first and is then filled in place, in the order in which the
  // iterator delivered the ids.
  triangles.SetSize(static_cast<int>(in.GetCount(Id)));
  for (int& triangle : triangles) triangle = in.Get<std::int32_t>();
  return parent ? ZEOPolySubMesh::New(parent, triangles) : nullptr;
}

void ZEOKVXObjectWriter::PutPolyLine(const ZEOIPolyCurve& line) {
  const bool withTangents = line.HasVertexTangents();
  _Out.Put<std::uint8_t>(withTangents);
  ZEOPolyPutSupport(_Out, line);
  _Out.PutCount(line.GetNbVertices());
  for (int rank = 1; rank <= line.GetNbVertices(); ++rank) {
    ZEOMathPoint position;
    line.GetVertexPosition(rank, position);
    _Out.PutCoordinates(position);
    // A vertex takes one triple of coordinates, or two if the line has tangents. The mark at the
    // start applies to the whole line, so the reader can work out the size of an entry.
    if (!withTangents) continue;
    ZEOMathVector tangent;
    line.GetVertexTangent(rank, tangent);
    _Out.PutCoordinates(tangent);
  }
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakePolyLine(ZEOByteReader& in) {
  const bool withTangents = in.Get<std::uint8_t>() != 0;
  ZEOPolyLine* line = ZEOPolyLine::New(1, 0, withTangents);
  ZEOPolyGetSupport(in, *line);
  const std::uint32_t count = in.GetCount(Coordinates * (withTangents ? 2 : 1));
  for (std::uint32_t rank = 1; rank <= count; ++rank) {
    line->AppendVertex(in.GetCoordinates<ZEOMathPoint>());
    // The tangent is set by rank, so its vertex must have been appended before. Ranks start at 1,
    // and thus the loop variable is also the rank of the vertex just added.
    if (withTangents) line->SetVertexTangent(rank, in.GetCoordinates<ZEOMathVector>());
  }
  return line;
}

void ZEOKVXObjectWriter::PutVertexLine(const ZEOPolySurfaceVertexLine& line) {
  Refer(line.GetMesh());
  ZEOPolyPutSupport(_Out, line);
  _Out.PutCount(line.GetNbVertices());
  // Ids are enough, since the positions belong to the mesh.
  for (int rank = 1; rank <= line.GetNbVertices(); ++rank) _Out.Put<std::uint32_t>(line.GetVertexId(rank));
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakeVertexLine(ZEOByteReader& in) {
  auto* mesh = GetPart<ZEOIPolyMesh>(in);
  if (!mesh) return nullptr;
  ZEOPolySurfaceVertexLine* line = ZEOPolySurfaceVertexLine::New(mesh);
  ZEOPolyGetSupport(in, *line);
  for (std::uint32_t left = in.GetCount(Id); left > 0; --left) {
    const auto vertex = in.Get<std::int32_t>();
    ZEOMathPoint position;
    // The position itself isn't used: asking for it shows whether the mesh has this vertex. A
    // failure doesn't end the loop but is recorded in the reader, so the returned line must not be
    // used without a look at HasFailed.
    if (mesh->GetVertexPosition(vertex, position) < 0 || line->Append(vertex) < 0) in.Fail();
  }
  return line;
}

void ZEOKVXObjectWriter::PutMeshCurve(const ZEOPolyMeshCurve& curve) {
  Refer(curve.GetMesh());
  ZEOPolyPutSupport(_Out, curve);
  _Out.PutCount(curve.GetNbVertices());
  for (int rank = 1; rank <= curve.GetNbVertices(); ++rank) {
    ZEOPolyMeshPointDef place;
    curve.GetMeshPoint(rank, place);
    PutMeshPoint(place);
  }
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakeMeshCurve(ZEOByteReader& in) {
  auto* mesh = GetPart<ZEOIPolyMesh>(in);
  if (!mesh) return nullptr;
  ZEOPolyMeshCurve* curve = ZEOPolyMeshCurve::New(mesh);
  ZEOPolyGetSupport(in, *curve);
  // GetMeshPoint checks each position against the mesh and marks the reader as failed if one
  // doesn't fit.
  for (std::uint32_t left = in.GetCount(MeshPoint); left > 0; --left) curve->Append(GetMeshPoint(in, *mesh));
  return curve;
}

void ZEOKVXObjectWriter::PutPolyBody(const ZEOPolyBody& body) {
  std::string content;
  ZEOPolyWriteBody(const_cast<ZEOPolyBody&>(body), content);
  // No size is written in front, because the content fills the rest of the record. Anything added
  // to this record has to go before it, and the reader has to take it first.
  _Out.PutBytes(content.data(), content.size());
}

ZEOPolyRefCounted* ZEOKVXObjectReader::MakePolyBody(ZEOByteReader& in) {
  const std::size_t size = in.GetLeft();
  ZEOPolyBody* body = nullptr;
  // A negative result means that the content couldn't be read, and then the record gives null.
  return ZEOPolyReadBody(in.GetBytes(size), size, body) < 0 ? nullptr : body;
}

bool ZEOKVXObjectReader::IsOnMesh(const ZEOPolyMeshPointDef& place, const ZEOIPolyMesh& mesh) {
  // The type is the number of vertices in use, so a bar has two ids looked up and a triangle
  // three. The weights and the triangle id aren't tested here.
  for (int k = 0; k < place.GetType(); ++k) {
    if (!mesh.HasVertex(place.GetVertexId(k))) return false;
  }
  return true;
}

bool ZEOKVXObjectReader::IsOnMesh(ZEOIPolyCurve& curve, const ZEOIPolyMesh& mesh) {
  const ZEOPolySurfaceVertexLine* alongBars = curve.CastToSurfaceVertexLine();
  const ZEOPolyMeshCurve* across = curve.CastToMeshCurve();
  for (int rank = 1; rank <= curve.GetNbVertices(); ++rank) {
    ZEOPolyMeshPointDef place;
    // A vertex of a line along bars is turned into a position with a single vertex, so the same
    // test serves both types of curve. One position off the mesh is enough to refuse the curve.
    if (alongBars) place.SetVertex(alongBars->GetVertexId(rank));
    if (across) across->GetMeshPoint(rank, place);
    if (!IsOnMesh(place, mesh)) return false;
  }
  return true;
}
