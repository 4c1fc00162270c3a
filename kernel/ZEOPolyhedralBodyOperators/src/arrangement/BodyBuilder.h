#pragma once

#include <optional>

#include "Layout.h"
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

  // Makes the body, or adds to `result` if there is one already. Returns 1 if the rule chooses nothing.
  HRESULT Run(ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer);
  // Returns the volumes of the result, each with one of its regions.
  ZEOPolyArrangement::VolumesWithRegion GetVolumes() const;

 private:
  using Sources = ZEOPolyArrangement::Sources;
  using Edge = Layout::Edge;
  using Face = Layout::Face;

  // A half-edge of the result: an edge along a face.
  struct EdgeUse {
    // Where more than two faces meet, two with the same matter between them are paired; others are alone.
    enum Kind { Border, Inside, Alone, Paired };
    int face, edge;
    Kind kind;
    int partner = -1;  // the face of the pair that was made first
    friend auto operator<=>(const EdgeUse&, const EdgeUse&) = default;
  };
  // Connected sides of faces that bound a volume together. Side 2 * face is in front of the face, side 2 * face + 1
  // behind it.
  struct Skin {
    enum Location { Outer = 1, Inner = 2, Full = 3 } location;
    std::vector<int> sides;
    double size = 0;  // volume inside, negative if the faces look inwards; 0 if the volume has no other skin
  };
  class CopiedVertices;
  class SourceLines;

  bool MergeThinEnds();
  void ChooseVertices();
  void DropVolumesWithoutFaces();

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
  void MakeOpenVolume(int number, const std::vector<int>& sides);
  UnionFind FindSkins() const;
  std::vector<Skin> GetSkins(const std::vector<int>& sides) const;
  std::vector<std::vector<int>> SeparateSkins(const std::vector<Skin>& skins) const;
  double GetSignedVolume(const Skin& skin) const;
  void SetType();
  std::vector<bool> GetKeptSheets() const;

  void Report(ZEOPolyBodyNaryObserver& observer) const;
  void ReportVertex(ZEOPolyBodyNaryObserver& observer, int vertex, ZEOPolyVertex* cell, Sources& sources) const;
  void ReportVolumes(ZEOPolyBodyNaryObserver& observer) const;
  ZEOPolyBodyOperandCellIterator* MakeSourceIterator(const Sources& sources) const;

  const ZEOPolyArrangement& _arrangement;
  const ZEOPolyArrangement::Core& _core;
  const ZEOPolyArrangementRule& _rule;
  const Mesh& _mesh;

  Choice _choice;
  std::optional<Layout> _layout;                        // of the last attempt
  std::vector<int> _skinOf;                             // by side of a face, see Skin
  std::vector<std::pair<int, ZEOPolyVertex*>> _vertex;  // ends of edges and free vertices, with their cells
  // By vertex: its number in the mesh that is being made, or 0; and all vertices that have one.
  RawVector<int> _meshVertex, _numbered;

  ZEORef<ZEOPolyBody> _result;
  std::vector<std::pair<ZEOPolyVolume*, int>> _volume;      // with their numbers in `_choice`
  mutable ZEOPolyBodyOperandCellIterator _reportedSources;  // sources that are being reported to the observer
};

}  // namespace Arrangement
