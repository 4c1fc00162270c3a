/*
 * Writes a polyhedral body to a compact byte string and builds it again from one. BodyWriter puts
 * meshes, vertices, edges, faces and volumes in that order, so that a cell refers to others by
 * ranks that are already known. BodyReader goes through the same order and repeats the Make and
 * Add calls on a new body, which makes the ranks match. Each Put function has a counterpart that
 * must read the same fields in the same order and width. Read errors gather in the byte reader,
 * and a body is returned only if none occurred and no bytes are left.
 */
#include "ZEOPolyhedralObjects/ZEOPolyStreamPolyBody.h"

#include <fstream>
#include <vector>

#include "WQ2CLAMP/ZEOBytes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBytes.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyEdgeUse.h"
#include "ZEOPolyhedralObjects/ZEOPolyLine.h"
#include "ZEOPolyhedralObjects/ZEOPolyPoint.h"
#include "ZEOPolyhedralObjects/ZEOPolyProxyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySubMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertex.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

// The format. All numbers are little-endian. "n x" is a u32 count followed by its entries, a point is 3 f64, and cells
// are given by their rank from 1 (0: none).
//
//   head           "POLYBDY1"; u8 native; u8 volume mode; 4 i32 domain attributes
//   n x mesh       u8 layers (1 normals, 2 UVs); vertices; triangles
//   n x vertex     n x point of its own
//   n x edge       u32 start, end; n x own curve: u8 with tangents; n x (point, its tangent); support
//   n x face       u32 mesh; u8 reversed (1 triangles, 2 normals); n x u32 triangle (none: all); i16 relative
//                  orientation; support; n x edge use; n x isolated vertex: u32 vertex, u32 mesh vertex
//     edge use     u32 edge; u8 qualifier, 255 with a partner; u32 partner; n x u32 mesh vertex; support
//   n x volume     n x (u32 face, i8 orientation, u8 qualifier); n x u32 edge inside; n x u32 vertex inside

namespace {

constexpr std::string_view Head = "POLYBDY1";
constexpr std::uint8_t Paired = 255;
constexpr std::size_t PointSize = 3 * sizeof(double), RankSize = sizeof(std::uint32_t);

// Writing

// The part of a recorded mesh that is the mesh of a face.
struct ShownMesh {
  const ZEOIPolyMesh* mesh;  // the recorded one
  bool trianglesTurned = false, normalsTurned = false;

  // Walks down through submeshes and proxies to the mesh beneath them, so faces that show parts of
  // one mesh lead to the same recorded mesh. An empty mesh is recorded as it is, wrappers
  // included.
  explicit ShownMesh(const ZEOIPolyMesh* shown) : mesh(shown) {
    if (shown->GetNbTriangles() == 0) return;  // an empty list would be read as all triangles
    for (;;) {
      if (const auto* part = dynamic_cast<const ZEOPolySubMesh*>(mesh)) {
        mesh = part->GetParent();
      } else if (const auto* proxy = dynamic_cast<const ZEOPolyProxyMesh*>(mesh)) {
        unsigned char triangles, normals;
        proxy->GetFlipped(triangles, normals);
        // Flips combine by exclusive or: two nested proxies that both turn the triangles cancel
        // out, while a single one sets the flag.
        trianglesTurned ^= triangles != 0;
        normalsTurned ^= normals != 0;
        mesh = proxy->GetProxySource();
      } else {
        return;
      }
    }
  }
};

class BodyWriter {
 public:
  BodyWriter(const ZEOPolyBody& body, std::string& content) : _body(body), _out(content) {}

  void Write() {
    PutHead();
    PutMeshes();
    PutEach(_body.GetNbVertices(), [&](int i) { PutVertex(_body.GetVertex(i), i); });
    PutEach(_body.GetNbEdges(), [&](int i) { PutEdge(_body.GetEdge(i), i); });
    PutEach(_body.GetNbFaces(), [&](int i) { PutFace(_body.GetFace(i), i); });
    PutEach(_body.GetNbVolumes(), [&](int i) { PutVolume(_body.GetVolume(i)); });
  }

 private:
  template <class Put>
  void PutEach(int count, Put put) {
    // The count comes first, then the entries. Ranks passed to put start at 1, as in the body.
    _out.PutCount(count);
    for (int i = 1; i <= count; ++i) put(i);
  }
  // A cell must have been put before its rank is asked for. Vertices, edges and faces share one
  // map, since it is keyed by address, but their ranks are counted separately.
  void PutRank(const ZEOPolyCell* cell) { _out.Put<std::uint32_t>(cell ? _rankOf.Get(cell) : 0); }

  void PutHead() {
    _out.PutBytes(Head.data(), Head.size());
    _out.Put<std::uint8_t>(_body.IsNative());
    _out.Put<std::uint8_t>(_body.IsInVolumeMode());
    ZEORef<ZEOPolyBodyAttributes> attributes;
    _body.GetAttributes(attributes.Out());
    for (int dimension = 0; dimension <= 3; ++dimension) _out.Put(attributes->GetDomainAttribute(dimension));
  }

  void PutMeshes() {
    std::vector<const ZEOIPolyMesh*> meshes;
    for (int i = 1; i <= _body.GetNbFaces(); ++i) {
      const ZEOIPolyMesh* mesh = ShownMesh(_body.GetFace(i)->GetSurface()->GetMesh()).mesh;
      // Insert succeeds for a mesh seen for the first time, so one used by several faces is
      // recorded once, with its place in the list plus 1 as its rank.
      if (_rankOfMesh.Insert(mesh, static_cast<int>(meshes.size()) + 1) == S_OK) meshes.push_back(mesh);
    }
    _out.PutCount(meshes.size());
    for (const ZEOIPolyMesh* mesh : meshes) {
      _out.Put<std::uint8_t>(mesh->HasVertexNormals() + 2 * mesh->HasVertexUVs());
      ZEOPolyPutMesh(_out, *mesh);
    }
  }

  void PutVertex(const ZEOPolyVertex* vertex, int rank) {
    _rankOf.Insert(vertex, rank);
    ZEOMathPoint position;
    const ZEOIPolyPoint* point = ZEOPolyGetOwnPoint(*vertex);
    const bool hasPoint = point && point->GetPosition(position) == S_OK;
    // The flag is written as a count of 0 or 1, which the reader limits to that range. A vertex
    // without a point of its own takes just these four bytes.
    _out.PutCount(hasPoint);
    if (hasPoint) _out.PutCoordinates(position);
  }

  void PutEdge(const ZEOPolyEdge* edge, int rank) {
    _rankOf.Insert(edge, rank);
    PutRank(edge->GetStartVertex());
    PutRank(edge->GetEndVertex());
    const ZEOIPolyCurve* curve = ZEOPolyGetOwnCurve(*edge);
    _out.PutCount(curve != nullptr);
    // An edge without a curve of its own ends after the count 0; the reader then makes it from its
    // two vertices alone.
    if (!curve) return;
    const bool hasTangents = curve->HasVertexTangents();
    _out.Put<std::uint8_t>(hasTangents);
    PutEach(curve->GetNbVertices(), [&](int i) {
      ZEOMathPoint position;
      ZEOMathVector tangent;
      curve->GetVertexPosition(i, position);
      _out.PutCoordinates(position);
      if (!hasTangents) return;
      curve->GetVertexTangent(i, tangent);
      _out.PutCoordinates(tangent);
    });
    ZEOPolyPutSupport(_out, *curve);
  }

  void PutFace(const ZEOPolyFace* face, int rank) {
    const ZEOIPolyMesh* mesh = face->GetSurface()->GetMesh();
    const ShownMesh shown(mesh);
    // The face gets its rank before its edge uses are written, so that it already counts as
    // written when PutUse looks for a partner.
    _rankOf.Insert(face, rank);
    _out.Put<std::uint32_t>(_rankOfMesh.Get(shown.mesh));
    _out.Put<std::uint8_t>(shown.trianglesTurned + 2 * shown.normalsTurned);
    // Equal triangle counts mean that the face shows the complete recorded mesh, which is written
    // as an empty list.
    const bool isWhole = mesh->GetNbTriangles() == shown.mesh->GetNbTriangles();
    const ZEOPolyMeshView view = mesh->GetView();
    // PutEach counts from 1 and the view from 0, hence k - 1.
    PutEach(isWhole ? 0 : view.count, [&](int k) { _out.Put<std::uint32_t>(view.GetTriangleId(k - 1)); });
    _out.Put(static_cast<std::int16_t>(face->GetRelativeOrientation()));
    ZEOPolyPutSupport(_out, *face->GetSurface());
    PutCellsOfFace(face);
  }

  void PutCellsOfFace(const ZEOPolyFace* face) {
    // The format needs each count ahead of its entries, so a first pass counts and a second one
    // writes.
    int nbUses = 0, nbVertices = 0;
    for (ZEOPolyFaceCellIterator it(face); !it.End(); ++it) ++(it.GetEdge() ? nbUses : nbVertices);
    // One iterator serves both lists and goes on from the edge uses to the isolated vertices, so
    // it has to deliver all edges of the face first.
    ZEOPolyFaceCellIterator it(face);
    PutEach(nbUses, [&](int) {
      PutUse(it, face);
      ++it;
    });
    PutEach(nbVertices, [&](int) {
      PutRank(it.GetVertex());
      _out.Put<std::uint32_t>(it.GetSurfaceVertex()->GetVertexId());
      ++it;
    });
  }

  void PutUse(const ZEOPolyFaceCellIterator& use, const ZEOPolyFace* face) {
    // The description is told which faces are already written, because the reader can name a
    // partner only among the faces it has made by then.
    const ZEOPolyEdgeUse form =
        ZEOPolyDescribeUse(use, face, [this](const ZEOPolyFace* other) { return _rankOf.Contains(other); });
    PutRank(use.GetEdge());
    // The value 255 stands in place of a qualifier and tells the reader to add the edge by its
    // partner face.
    _out.Put<std::uint8_t>(form.isPaired ? Paired : form.qualifier);
    PutRank(form.partner);
    const ZEOPolySurfaceVertexLine& line = *use.GetSurfaceVertexLine();
    PutEach(line.GetNbVertices(), [&](int rank) { _out.Put<std::uint32_t>(line.GetVertexId(rank)); });
    ZEOPolyPutSupport(_out, line);
  }

  void PutVolume(const ZEOPolyVolume* volume) {
    struct Bound {
      const ZEOPolyCell* cell;
      int orientation, qualifier;
    };
    // Cells of all orbits are gathered by dimension, as the format wants faces, then edges, then
    // vertices. Which orbit a cell came from is not written.
    std::vector<Bound> bounds[3];  // by dimension
    for (ZEOPolyCellOrbit* orbit = volume->GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit()) {
      for (ZEOPolyVolumeOrbitCellIterator it(orbit); !it.End(); ++it) {
        const ZEOPolyCell* cell = it.GetCell();
        bounds[cell->GetDimension()].push_back({cell, it.GetFaceOrientation(), orbit->GetLocation()});
      }
    }
    for (int dimension = 2; dimension >= 0; --dimension) {
      _out.PutCount(bounds[dimension].size());
      for (const Bound& bound : bounds[dimension]) {
        PutRank(bound.cell);
        // Edges and vertices inside the volume consist of their rank alone; orientation and
        // qualifier follow for faces.
        if (dimension < 2) continue;
        _out.Put(static_cast<std::int8_t>(bound.orientation));
        _out.Put(static_cast<std::uint8_t>(bound.qualifier));
      }
    }
  }

  const ZEOPolyBody& _body;
  ZEOByteWriter _out;
  ZEOMapOfPtrToInt _rankOf;  // of the cells written so far
  ZEOMapOfPtrToInt _rankOfMesh;
};

// Reading

// Repeats the calls that built the body. If any of them fails, the reader fails, and nothing more is read.
class BodyReader {
 public:
  explicit BodyReader(std::string_view content) : _in(content) {}

  // Returns null if the content is damaged.
  ZEORef<ZEOPolyBody> Read() {
    const char* head = _in.GetBytes(Head.size());
    if (!head || std::string_view(head, Head.size()) != Head) return ZEORef<ZEOPolyBody>();
    const bool isNative = _in.Get<std::uint8_t>(), isInVolumeMode = _in.Get<std::uint8_t>();
    _body = ZEORef(isNative ? ZEOPolyBody::NewNative(isInVolumeMode) : ZEOPolyBody::New(isInVolumeMode));
    int domains[4];
    // The attributes stand in the head but are set only after all cells are made, so they are kept
    // here meanwhile.
    for (int& domain : domains) domain = GetWithin(_in.Get<std::int32_t>(), 0, 2);

    // Each size is a lower bound for the bytes of one entry. A volume, for example, has at least
    // its three counts, 3 * 4 = 12 bytes, even if all its lists are empty.
    GetEach(1 + 2 * RankSize, [this] { GetMesh(); });
    GetEach(RankSize, [this] { GetVertex(); });
    GetEach(3 * RankSize, [this] { GetEdge(); });
    GetEach(4 * RankSize, [this] { GetFace(); });
    GetEach(3 * RankSize, [this] { GetVolume(); });

    ZEORef<ZEOPolyBodyAttributes> attributes;
    _body->GetAttributes(attributes.Out());
    for (int dimension = 0; dimension <= 3; ++dimension) attributes->SetDomainAttribute(dimension, domains[dimension]);
    // Bytes left over count as damage, just like a failed read.
    return _in.HasFailed() || _in.GetLeft() > 0 ? ZEORef<ZEOPolyBody>() : _body;
  }

 private:
  template <class GetEntry>
  void GetEach(std::size_t smallestEntry, GetEntry getEntry) {
    const std::uint32_t count = _in.GetCount(smallestEntry);
    // Stops at the first failure, so a large count in damaged content does not keep the loop
    // running.
    for (std::uint32_t i = 0; i < count && !_in.HasFailed(); ++i) getEntry();
  }
  // A value outside the range marks the reader as failed and is replaced by the lowest one, so
  // callers go on with a number in range and need not test at once.
  int GetWithin(int value, int lowest, int highest) {
    if (value >= lowest && value <= highest) return value;
    _in.Fail();
    return lowest;
  }
  // Reads a rank, which must exist.
  int GetRank(std::size_t count) { return GetWithin(_in.Get<std::int32_t>(), 1, static_cast<int>(count)); }
  void Check(bool done) {
    if (!done) _in.Fail();
  }

  void GetMesh() {
    const int layers = GetWithin(_in.Get<std::uint8_t>(), 0, 3);
    const ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyCompactMeshConst::New());
    // Bit 1 of the layers asks for normals and bit 2 for UVs, as PutMeshes sets them: a value of 3
    // means both.
    mesh->Initialize(1, 0, 0, layers & 1, layers & 2);
    ZEOPolyGetMesh(_in, *mesh, _gaps);
    mesh->Finalize();
    _meshes.push_back({ZEORef<ZEOIPolyMesh>::Share(mesh.Get()), false});
  }

  void GetVertex() {
    ZEORef<ZEOPolyPoint> point;
    if (GetWithin(_in.GetCount(PointSize), 0, 1)) {
      point = ZEORef(ZEOPolyPoint::New(_in.GetCoordinates<ZEOMathPoint>()));
    }
    _body->MakeVertex(point.Get());
  }

  void GetEdge() {
    ZEOPolyVertex* start = _body->GetVertex(GetRank(_body->GetNbVertices()));
    ZEOPolyVertex* end = _body->GetVertex(GetRank(_body->GetNbVertices()));
    if (!GetWithin(_in.GetCount(1), 0, 1)) return Check(_body->MakeEdge(start, end));
    const bool hasTangents = _in.Get<std::uint8_t>();
    const ZEORef<ZEOPolyLine> curve(ZEOPolyLine::New(1, 0, hasTangents));
    GetEach(PointSize, [&] {
      curve->AppendVertex(_in.GetCoordinates<ZEOMathPoint>());
      // The tangent goes to the vertex just appended, whose rank is the current number of
      // vertices.
      if (hasTangents) curve->SetVertexTangent(curve->GetNbVertices(), _in.GetCoordinates<ZEOMathVector>());
    });
    ZEOPolyGetSupport(_in, *curve);
    Check(_body->MakeEdge(curve.Get(), start, end));
  }

  // Reads what a face shows of a mesh. The first face that uses a complete mesh in its own orientation gets the mesh
  // itself.
  ZEORef<ZEOIPolyMesh> GetShownMesh() {
    const int rank = GetRank(_meshes.size()), turned = GetWithin(_in.Get<std::uint8_t>(), 0, 3);
    ZEORawCollint triangles;
    GetEach(RankSize, [&] { triangles.Append(_in.Get<std::int32_t>()); });
    // This test must come before the lookup below: with no recorded meshes, a refused rank comes
    // back as 1, which would be outside the list.
    if (_in.HasFailed()) return ZEORef<ZEOIPolyMesh>();

    auto& [mesh, isTaken] = _meshes[rank - 1];
    // A mesh already given whole to one face is wrapped in a proxy for the next, so the two do not
    // share one mesh object. If faces 1 and 2 both show all of mesh 1 unturned, face 1 gets the
    // mesh and face 2 a proxy of it.
    if (turned || (isTaken && triangles.Size() == 0)) {
      const ZEORef<ZEOPolyProxyMesh> proxy(ZEOPolyProxyMesh::New(mesh.Get()));
      proxy->SetFlipped(turned & 1, turned & 2);
      if (triangles.Size() == 0) return ZEORef<ZEOIPolyMesh>::Share(proxy.Get());
      // The part is cut from the proxy, so it shows the flips as well.
      return ZEORef<ZEOIPolyMesh>(ZEOPolySubMesh::New(proxy.Get(), triangles));
    }
    if (triangles.Size() > 0) return ZEORef<ZEOIPolyMesh>(ZEOPolySubMesh::New(mesh.Get(), triangles));
    // Set through the reference into the list, so later faces see it. A face that shows just a
    // part does not take the mesh.
    isTaken = true;
    return mesh;
  }

  void GetFace() {
    const ZEORef<ZEOIPolyMesh> mesh = GetShownMesh();
    const int orientation = GetWithin(_in.Get<std::int16_t>(), -1, 1);
    if (!mesh || _in.HasFailed()) return _in.Fail();
    // The support follows the orientation in the content, so it is read here, before the edge
    // uses.
    ZEOPolyGetSupport(_in, *mesh);
    ZEOPolyFace* face = _body->MakeFace(mesh.Get());
    face->SetRelativeOrientation(static_cast<short>(orientation));
    GetEach(4 * RankSize, [&] { GetUse(face); });
    GetEach(2 * RankSize, [&] {
      ZEOPolyVertex* vertex = _body->GetVertex(GetRank(_body->GetNbVertices()));
      const ZEORef<ZEOPolySurfaceVertex> point(ZEOPolySurfaceVertex::New(mesh.Get(), GetMeshVertex(*mesh)));
      Check(_body->FaceAddVertex(face, vertex, point.Get()) == S_OK);
    });
  }

  int GetMeshVertex(const ZEOIPolyMesh& mesh) {
    const int vertex = _in.Get<std::int32_t>();
    Check(mesh.HasVertex(vertex));
    // Any earlier failure also gives 0, for which ZEOPolySurfaceVertex::New returns null.
    return _in.HasFailed() ? 0 : vertex;
  }

  void GetUse(ZEOPolyFace* face) {
    ZEOPolyEdge* edge = _body->GetEdge(GetRank(_body->GetNbEdges()));
    const std::uint8_t qualifier = _in.Get<std::uint8_t>();
    // The face itself is already in the body and may therefore be its own partner.
    const int partner = GetWithin(_in.Get<std::int32_t>(), 0, _body->GetNbFaces());
    ZEOIPolyMesh& mesh = *face->GetSurface()->GetMesh();
    const ZEORef<ZEOPolySurfaceVertexLine> line(ZEOPolySurfaceVertexLine::New(&mesh));
    GetEach(RankSize, [&] { line->Append(GetMeshVertex(mesh)); });
    ZEOPolyGetSupport(_in, *line);
    // Leaves before the edge is added, so an incomplete line does not reach the body.
    if (_in.HasFailed()) return;
    const HRESULT result = qualifier == Paired
                               ? _body->FaceAddEdge(face, edge, line.Get(), _body->GetFace(partner))
                               : _body->FaceAddEdge(face, edge, line.Get(), static_cast<int>(qualifier));
    Check(result == S_OK);
  }

  void GetVolume() {
    ZEOPolyVolume* volume = _body->MakeVolume();
    GetEach(RankSize + 2, [&] {
      ZEOPolyFace* face = _body->GetFace(GetRank(_body->GetNbFaces()));
      // Orientation is read in a statement of its own because the order in which call arguments
      // are evaluated is not fixed, and the qualifier must be read after it.
      const int orientation = GetWithin(_in.Get<std::int8_t>(), -1, 1);
      Check(_body->VolumeAddFace(volume, face, orientation, _in.Get<std::uint8_t>()) == S_OK);
    });
    GetEach(RankSize, [&] {
      Check(_body->VolumeAddEdge(volume, _body->GetEdge(GetRank(_body->GetNbEdges())), nullptr) == S_OK);
    });
    GetEach(RankSize, [&] {
      Check(_body->VolumeAddVertex(volume, _body->GetVertex(GetRank(_body->GetNbVertices())), nullptr) == S_OK);
    });
    Check(volume);
  }

  struct RecordedMesh {
    ZEORef<ZEOIPolyMesh> mesh;
    bool isTaken;  // whether a face uses it
  };
  ZEOByteReader _in;
  ZEORef<ZEOPolyBody> _body;
  std::vector<RecordedMesh> _meshes;
  ZEOPolyNumberGaps _gaps;
};

}  // namespace

// Replaces whatever content held before.
HRESULT ZEOPolyWriteBody(ZEOPolyBody& body, std::string& content) {
  content.clear();
  BodyWriter(body, content).Write();
  return S_OK;
}

HRESULT ZEOPolyReadBody(const char* content, std::size_t size, ZEOPolyBody*& body) {
  // Detach hands the reference over to the caller, who must release it. On failure body is null.
  body = BodyReader({content, size}).Read().Detach();
  return body ? S_OK : E_FAIL;
}

HRESULT ZEOPolyStreamPolyBody(const ZEOUnicodeString& path, ZEOPolyBody& body, int, unsigned int, void*) {
  std::string content;
  ZEOPolyWriteBody(body, content);
  std::ofstream file(path.CStr(), std::ios::binary);
  file.write(content.data(), static_cast<std::streamsize>(content.size()));
  // Closing before the test lets a failure to flush the last bytes show in the result. A file that
  // could not be opened also ends in E_FAIL.
  file.close();
  return file ? S_OK : E_FAIL;
}
