#pragma once

#include "Choice.h"
#include "UnionFind.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"

class ZEOIPolyCurve;
class ZEOPolyLine;
class ZEOPolySurfaceVertexLine;

namespace Arrangement {

// Makes a polyhedral body of what a rule chooses from an arrangement.
class BodyBuilder {
 public:
  BodyBuilder(const ZEOPolyArrangement& arrangement, const ZEOPolyArrangement::Core& core,
              const ZEOPolyArrangementRule& rule);

  // Adds to the result, if there is one already. 1 when the rule chooses nothing.
  HRESULT Run(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer);
  // Those of the result.
  ZEOPolyArrangement::VolumesWithRegion GetVolumes() const;

 private:
  using Sources = ZEOPolyArrangement::Sources;
  using Uses = Choice::Uses;

  // What the kept triangles make of a bar.
  struct KeptBar {
    int nbUses = 0;
    std::array<int, 2> sheet{};  // of the first two uses
    bool isOpposed = false;      // just two, which run it the same way
    bool isInFace = false;       // it only continues one face
    bool isOnEdge = false;       // which may still have an edge there
    bool isCut = false;          // or the rule wants one
  };
  // A bar on an edge of the result.
  struct EdgeBar {
    int record;                                                // in the core's list
    short sense;                                               // of a free one, else 0
    bool isInside;                                             // lies inside its face
    const ZEOPolyArrangement::Core::BarMark* whole = nullptr;  // the edge that it stands for
  };
  // An operand's edge that a result edge takes over unchanged, and its sense.
  struct EdgeCopy {
    int operand = -1, edge = -1, orientation = 1;
  };
  struct Edge {
    std::vector<int> vertex;  // from start to end
    int bar;                  // first of its edge bars
    bool isReversed;          // runs that bar from b to a
    Sources sources;
    ZEOPolyEdge* cell = nullptr;
    EdgeCopy copy;                // of the first operand that has it
    std::vector<BarUse> ownUses;  // of its first bar, where faces have several edges in one place; else empty
  };
  // An edge along a face.
  struct EdgeUse {
    enum Kind { Border, Inside, Alone, Paired };  // where more than two faces meet, two are paired that hold one matter
    int face, edge;
    Kind kind;
    int partner = -1;  // face that was there first
    friend auto operator<=>(const EdgeUse&, const EdgeUse&) = default;
  };
  struct Face {
    int nbTriangles = 0;
    std::array<int, 2> volume{0, 0};           // in front and behind
    std::vector<std::array<int, 3>> triangle;  // from 1 on, unless it is a copy
    std::vector<int> number;                   // of these triangles in the arrangement, when normals are needed
    Sources sources;
    ZEOPolyFace* cell = nullptr;
    int operand = -1, orientation = 1;  // of the face whose mesh it takes over
    int face = -1;                      // that one, else the first source, as its operand numbers it
    bool isUnedited = false;
  };
  // Kept triangles of one sheet that follow each other, and where they go in their face.
  struct Stretch {
    int sheet, first, count, position;
  };
  // The faces and edges that the kept sheets make. Each attempt begins a new one.
  struct Layout {
    RawVector<Stretch> stretch;
    std::vector<int> faceOf;  // by sheet, -1 for a dropped one
    std::vector<Face> face;
    std::vector<EdgeBar> edgeBar;
    std::vector<Edge> edge;
    std::vector<int> skinOf;  // by side of a face, see Skin
  };
  // Sides of faces that bound a volume together: side 2 * face is in front, the next behind.
  struct Skin {
    enum Location { Outer = 1, Inner = 2, Full = 3 } location;
    std::vector<int> sides;
    double size = 0;  // positive when it faces out; known only where there are several
  };
  class CopiedVertices;
  class SourceLines;

  void LayOut();
  bool GiveThinEndsAway();
  void DropVolumesWithoutFaces();

  void ListStretches();
  void JoinFaces();
  KeptBar LookAtBar(int record) const;
  UnionFind JoinSheets(std::span<const KeptBar> bars) const;
  using SheetNeighbours = std::vector<std::vector<int>>;  // by sheet: those that continue its face
  SheetNeighbours GetNeighbours(std::span<const KeptBar> bars, int nbSheets) const;
  std::vector<std::pair<int, int>> FindBranches(std::span<const int> crowded, UnionFind& sets) const;
  void NumberFaces(UnionFind& sheets);
  bool IsInFace(const ZEOPolyArrangement::Core::BarRecord& record, std::span<const BarUse> uses, bool& isOnEdge) const;
  bool AreOneFace(const BarUse& use, const BarUse& other) const;
  void AddEdgeBar(int record, short sense, bool isInside);
  class Chains;
  void MakeEdges();
  Sources GetSources(int record) const;
  std::vector<int> GetSignature(const EdgeBar& bar) const;
  int AddEdge(const std::vector<int>& bars, int start);
  EdgeCopy FindCopy(const Edge& edge, int operand) const;
  void AddWholeEdge(int bar);
  Bar GetEnds(const EdgeBar& bar) const;
  void SeparateOpposedFaces();
  void ChooseVertices();

  void CountTriangles();
  void FindCopies();
  void GatherTriangles();

  void MakeCells();
  void MakeVerticesAndEdges();
  ZEORef<ZEOPolyLine> MakeCurve(const Edge& edge) const;
  void SetSupport(const Edge& edge, ZEOIPolyCurve& curve) const;
  std::vector<EdgeUse> GetEdgeUses() const;
  void MakeFace(Face& face, std::span<const EdgeUse> uses);
  ZEORef<ZEOIPolySurface> CopySurface(const Face& face) const;
  ZEORef<ZEOIPolySurface> MakeMesh(Face& face);
  void NumberFace(Face& face);
  void NumberLargeFace(Face& face);
  bool HasNormals(const Face& face) const;
  ZEOMathVector GetNormal(int triangle, int vertex) const;
  void AddEdges(Face& face, std::span<const EdgeUse> uses, ZEOIPolyMesh& mesh);
  ZEORef<ZEOPolySurfaceVertexLine> TakeOverLine(const Face& face, const Edge& edge, SourceLines& lines,
                                                ZEOIPolyMesh& mesh) const;
  ZEORef<ZEOPolySurfaceVertexLine> MakeLine(const Edge& edge, std::vector<int> meshVertices, ZEOIPolyMesh& mesh) const;
  void AddEdgeUse(const Face& face, const EdgeUse& use, ZEOPolySurfaceVertexLine* line);
  void AddMarks(const Face& face, std::span<const EdgeUse> uses, ZEOIPolyMesh& mesh);
  void MakeVolumes();
  std::vector<bool> FindOpenVolumes() const;
  void MakeOpenVolume(int number, const std::vector<int>& sides);
  UnionFind FindSkins() const;
  std::vector<Skin> GetSkins(const std::vector<int>& sides) const;
  std::vector<std::vector<int>> SeparateSkins(const std::vector<Skin>& skins) const;
  double GetSignedVolume(const Skin& skin) const;
  void SetType();
  std::vector<bool> GetKeptSheets() const;

  void Report(ZEOPolyBodyNaryObserver& observer) const;
  void ReportVertex(ZEOPolyBodyNaryObserver& observer, int vertex, ZEOPolyVertex* cell) const;
  void ReportVolumes(ZEOPolyBodyNaryObserver& observer) const;
  ZEOPolyBodyOperandCellIterator* Tell(const Sources& sources) const;

  // What was merged from several cells of one operand is no copy of any of them.
  static bool AreMerged(const Sources& sources, int operand) {
    return std::ranges::equal_range(sources, operand, {}, &ZEOPolyArrangement::Source::operand).size() > 1;
  }
  Uses GetKeptUses(const Edge& edge) const;
  int GetFace(const BarUse& use) const { return _layout.faceOf[_core.regions.GetSheet(_mesh, use.triangle)]; }

  const ZEOPolyArrangement& _arrangement;
  const ZEOPolyArrangement::Core& _core;
  const ZEOPolyArrangementRule& _rule;
  const Mesh& _mesh;

  Choice _choice;
  Layout _layout;
  std::vector<std::pair<int, ZEOPolyVertex*>> _vertex;  // ends of edges and free vertices, by vertex
  // By vertex: its number in the mesh that is being made, else 0; and which vertices have one.
  RawVector<int> _meshVertex, _numbered;

  ZEORef<ZEOPolyBody> _result;
  std::vector<std::pair<ZEOPolyVolume*, int>> _volume;  // with their numbers
  mutable ZEOPolyBodyOperandCellIterator _told;         // the sources that the observer hears now
};

}  // namespace Arrangement
