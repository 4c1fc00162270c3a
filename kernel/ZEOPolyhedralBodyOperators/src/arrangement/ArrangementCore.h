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

// What an arrangement of bodies knows.
struct ZEOPolyArrangement::Core {
  // An operand's edge under a bar.
  struct BarMark {
    Arrangement::Bar bar;
    int operand, edge;
    bool isReversed;  // the edge runs from b to a
    bool isWhole;     // nothing touches the edge: the bar is its first one and stands for all
    friend auto operator<=>(const BarMark&, const BarMark&) = default;
  };
  struct VertexMark {
    int vertex, operand;
    ZEOPolyVertex* cell;
  };
  // The uses of a bar by triangles, and its marks.
  struct BarRecord {
    Arrangement::Bar bar;
    int beginUse, endUse, beginMark, endMark;
    bool HasManyUses() const { return endUse - beginUse > 8; }
  };

  explicit Core(const ZEOPolyBodyOverlayOptions& options);
  ~Core();

  // Finds what may meet, which tells how much there is to do.
  HRESULT SelectBand();
  HRESULT Arrange();
  HRESULT MakeRegions();
  // Some operand is a part of a body.
  bool HasParts() const;
  // In their place: only borders meet, or all edges of faces.
  HRESULT JoinBorders(bool alsoInside);
  // Runs a step. Where little may meet, and the bodies are small, waking other threads takes longer than the work.
  HRESULT Run(const std::function<HRESULT()>& step) const;

  std::span<const Arrangement::BarUse> GetUses(const BarRecord& record) const {
    return {regions.use.data() + record.beginUse, regions.use.data() + record.endUse};
  }
  std::span<const BarMark> GetMarks(const BarRecord& record) const {
    return {barMark.data() + record.beginMark, barMark.data() + record.endMark};
  }
  // Counter-clockwise seen from the end of the bar, from the first use there on.
  std::vector<Arrangement::BarUse> SortAroundBar(std::span<const Arrangement::BarUse> uses,
                                                 const Arrangement::BarUse& first) const;
  std::vector<Arrangement::BarUse> SortAroundBar(std::span<const Arrangement::BarUse> uses) const {
    return uses.empty() ? std::vector<Arrangement::BarUse>() : SortAroundBar(uses, uses[0]);
  }
  int GetPatch(const Arrangement::BarUse& use) const { return regions.GetPatch(*mesh, use.triangle); }
  // What of the operands a patch lies on. None: it has vanished.
  std::span<const Arrangement::SourceTriangle> GetSourceTriangles(int patch, Arrangement::SourceTriangle& own) const {
    const int triangle = regions.patch[patch].triangle;
    return triangle < 0 ? std::span<const Arrangement::SourceTriangle>() : mesh->GetSources(triangle, own);
  }

  int GetRegion(int patch, int side) const;  // 0 in front, 1 behind
  double GetArea(int patch) const { return GetMeasures().area[patch]; }

  struct Measures {
    std::vector<double> area;               // by patch
    std::vector<double> volume;             // by region
    std::vector<std::vector<int>> patches;  // by region
  };
  const Measures& GetMeasures() const;

  // Says of a body made from the arrangement that it needs no check, if that is known. It has the sheets that
  // are flagged. False when the operands were sound and it is not.
  bool Certify(ZEOPolyBody& result, const std::vector<bool>& isKept) const;

  ZEOPolyBodyOverlayOptions options;
  ZEOProgressCallbackAdapter* callback = nullptr;
  std::vector<std::shared_ptr<Arrangement::OperandBody>> operand;

  std::vector<Arrangement::Operand> flat;
  std::optional<Arrangement::Mesh> mesh;  // none until its band is selected
  Arrangement::Regions regions;
  std::vector<Sources> regionSources;  // by region: the operands' volumes that hold it
  bool hasRegions = false;
  std::vector<BarMark> barMark;        // by bar
  std::vector<VertexMark> vertexMark;  // by vertex, then operand
  Arrangement::RawVector<BarRecord> bar;

  const Arrangement::SourceFinder sources{*this};
  const Arrangement::Cutters cutters{*this};

  // Of a layer:
  const Core* whole = nullptr;  // what tells its pieces, if they hang together over other layers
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
  bool _isCut = true;                           // false when only borders were joined: elsewhere anything may cross
  mutable std::unique_ptr<Measures> _measures;  // made when asked for
};
