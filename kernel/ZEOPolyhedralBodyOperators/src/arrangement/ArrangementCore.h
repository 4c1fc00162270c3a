#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "Arrange.h"
#include "Cutters.h"
#include "Layers.h"
#include "OperandBody.h"
#include "SourceFinder.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

// The data of an arrangement, and the steps that make it.
struct ZEOPolyArrangement::Core {
  // An operand's edge on which a bar lies.
  struct BarMark {
    Arrangement::Bar bar;
    int operand, edge;
    bool isReversed;  // the edge runs from b to a
    bool isWhole;     // nothing touches the edge: this is its first bar, which stands for all of them
    friend auto operator<=>(const BarMark&, const BarMark&) = default;
  };
  struct VertexMark {
    int vertex, operand;
    ZEOPolyVertex* cell;
  };
  // A bar with its half-edges and marks, which are ranges in `regions.use` and `barMark`.
  struct BarRecord {
    Arrangement::Bar bar;
    int beginUse, endUse, beginMark, endMark;
    bool HasManyUses() const { return endUse - beginUse > 8; }
  };

  explicit Core(const ZEOPolyBodyOverlayOptions& options);
  ~Core();

  // Finds the triangles that may meet others. Their number shows how much work there is.
  HRESULT SelectBand();
  HRESULT Arrange();
  HRESULT MakeRegions();
  // Returns whether an operand is a part of a body.
  bool HasParts() const;
  // Replaces `Arrange` and `MakeRegions`: joins only the borders of surfaces, or all edges of faces.
  HRESULT JoinBorders(bool alsoInside);
  // Runs a step; on this thread alone if the bodies are small and little may meet, since waking others would take
  // longer than the work.
  HRESULT Run(const std::function<HRESULT()>& step) const;

  std::span<const Arrangement::BarUse> GetUses(const BarRecord& record) const {
    return {regions.use.data() + record.beginUse, regions.use.data() + record.endUse};
  }
  std::span<const BarMark> GetMarks(const BarRecord& record) const {
    return {barMark.data() + record.beginMark, barMark.data() + record.endMark};
  }
  // Sorts half-edges counter-clockwise, seen from the end of the bar. The first one is `first`, or what follows it if
  // `uses` doesn't have it.
  std::vector<Arrangement::BarUse> SortAroundBar(std::span<const Arrangement::BarUse> uses,
                                                 const Arrangement::BarUse& first) const;
  std::vector<Arrangement::BarUse> SortAroundBar(std::span<const Arrangement::BarUse> uses) const {
    return uses.empty() ? std::vector<Arrangement::BarUse>() : SortAroundBar(uses, uses[0]);
  }
  int GetPatch(const Arrangement::BarUse& use) const { return regions.GetPatch(*mesh, use.triangle); }
  // Returns the triangles of the operands on which a patch lies; none if nothing is left of the patch.
  std::span<const Arrangement::SourceTriangle> GetSourceTriangles(int patch, Arrangement::SourceTriangle& only) const {
    const int triangle = regions.patch[patch].triangle;
    return triangle < 0 ? std::span<const Arrangement::SourceTriangle>() : mesh->GetSources(triangle, only);
  }

  int GetRegion(int patch, int side) const;  // 0 in front, 1 behind
  double GetArea(int patch) const { return GetMeasures().area[patch]; }

  struct Measures {
    std::vector<double> area;               // by patch
    std::vector<double> volume;             // by region
    std::vector<std::vector<int>> patches;  // by region
  };
  const Measures& GetMeasures() const;

  // Marks a body made from the arrangement as checked, if it is known to be sound. `isKept` says by sheet what the body
  // has. Returns false if the operands are sound and the body isn't, or if an operand that is only a part of a body
  // isn't.
  bool Certify(ZEOPolyBody& result, const std::vector<bool>& isKept) const;

  ZEOPolyBodyOverlayOptions options;
  ZEOProgressCallbackAdapter* callback = nullptr;
  std::vector<std::shared_ptr<Arrangement::OperandBody>> operand;

  std::vector<Arrangement::Operand> flat;
  std::optional<Arrangement::Mesh> mesh;  // empty until the band is selected
  Arrangement::Regions regions;
  std::vector<Sources> regionSources;  // by region: the operands' volumes that contain it
  bool hasRegions = false;
  std::vector<BarMark> barMark;        // by bar
  std::vector<VertexMark> vertexMark;  // by vertex, then operand
  Arrangement::RawVector<BarRecord> bar;

  const Arrangement::SourceFinder sources{*this};
  const Arrangement::Cutters cutters{*this};

  // Only of a layer, see Layers.h:
  const Core* whole = nullptr;  // the arrangement that knows the pieces, if they are connected over several layers
  std::shared_ptr<Arrangement::Passages> passages;
  bool IsPassage(int record) const { return passages && passages->bars.contains(record); }

 private:
  bool MayGoOn(double share) const;
  bool StartMesh();
  std::vector<Arrangement::BorderBar> GetBorders(bool alsoInside) const;
  void TakeOverVolumes();
  void MarkCells();
  void ListBars();
  bool IsInsideOut();

  bool _isArranged = false;
  bool _isCut = true;                           // false if only borders were joined: elsewhere anything may cross
  mutable std::unique_ptr<Measures> _measures;  // computed when needed
};
