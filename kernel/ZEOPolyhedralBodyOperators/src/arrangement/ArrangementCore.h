#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "Arrange.h"
#include "Layers.h"
#include "OperandBody.h"
#include "SourceFinder.h"
#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"

namespace Arrangement {
class CutSides;
class MeetingLines;
}  // namespace Arrangement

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

  // An operand wherever sides count: all of it, or one of its leaves.
  struct Cutter {
    int operand, leaf;
    Cutter(int number, int ofLeaf = -1) : operand(number), leaf(ofLeaf) {}  // leaf -1: all of it
    friend bool operator==(const Cutter&, const Cutter&) = default;
    friend auto operator<=>(const Cutter& one, const Cutter& two) {
      return std::pair(one.leaf, one.operand) <=> std::pair(two.leaf, two.operand);
    }
  };

  int GetOrientationOn(int patch, const Cutter& on) const;
  std::vector<signed char> GetOrientationsOn(int operand) const;  // by patch
  const std::vector<Cutter>& GetLeaves(int operand) const;        // only the operand itself where it has none
  std::vector<Cutter> GetLeavesAt(int bar, int operand) const;    // those that are around a bar
  // Where an operand or a leaf is: its patches, and the bars around which they lie. Wires may be at any bar.
  struct Place {
    std::vector<int> patch, bar;
    std::vector<std::pair<int, int>> use;  // bars that have many, each with those of this place
    bool hasWires = false;
    std::vector<std::pair<int, int>> end;  // vertices on its border, each with the bars of the border there
    std::vector<int> fold;                 // vertices where more than two triangles of the operand meet along a bar
    bool EndsAt(int vertex) const;
    bool EndsAlong(const Arrangement::Bar& bar, int number) const;
  };
  const Place& GetPlace(const Cutter& own) const;
  // Around a bar only those of two operands or leaves: thousands of others may be there too.
  using Uses = ZEOSmallVector<Arrangement::BarUse, 8>;
  Uses GetUsesOn(int bar, const Cutter& one, const Cutter& two) const;
  Uses GetUsesOn(int bar, const Cutter& own) const { return GetUsesOn(bar, own, own); }

  int GetRegion(int patch, int side) const;  // 0 in front, 1 behind
  double GetArea(int patch) const { return GetMeasures().area[patch]; }
  const Arrangement::CutSides& GetSides(int operand, int cutter) const;
  const Arrangement::MeetingLines& GetMeetingLines(const Cutter& own,
                                                   const Cutter& other) const;  // the same for both orders

  struct Measures {
    std::vector<double> area;               // by patch
    std::vector<double> volume;             // by region
    std::vector<std::vector<int>> patches;  // by region
  };
  const Measures& GetMeasures() const;
  // Parts of bodies don't have all patches of a region.
  const Measures& GetMeasuresOfRegions() const {
    isPartTooSmall |= HasParts();
    return GetMeasures();
  }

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
  // A rule has asked for something that a part of a body cannot tell.
  mutable bool isPartTooSmall = false;
  std::vector<BarMark> barMark;        // by bar
  std::vector<VertexMark> vertexMark;  // by vertex, then operand
  Arrangement::RawVector<BarRecord> bar;

  const Arrangement::SourceFinder sources{*this};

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
  std::vector<Place> FindPlaces(int operand) const;
  void AddBar(int bar, int operand, std::span<const std::pair<int, int>> around, std::vector<Place>& places) const;
  template <class Visit>
  void VisitPlaces(int patch, int operand, Visit&& visit) const;
  bool IsInsideOut();

  bool IsInOwnPlace(const Arrangement::Element& element) const;
  bool HasCrossings(const std::vector<bool>& isKept) const;

  bool _isArranged = false;
  bool _isCut = true;  // false when only borders were joined: elsewhere anything may cross

  struct Leaves {
    std::vector<int> ofCell;
    std::vector<Cutter> all;
  };

  // Made when asked for.
  mutable std::unique_ptr<Measures> _measures;
  mutable std::map<int, Leaves> _leaves;              // by operand
  mutable std::map<int, std::vector<Place>> _places;  // by operand: its own, then those of its leaves
  mutable std::map<std::pair<int, int>, std::unique_ptr<Arrangement::CutSides>> _sides;
  mutable std::map<std::pair<Cutter, Cutter>, std::unique_ptr<Arrangement::MeetingLines>> _meetingLines;
};
