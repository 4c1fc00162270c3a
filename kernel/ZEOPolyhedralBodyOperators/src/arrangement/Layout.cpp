#include "Layout.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <set>

#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"

namespace Arrangement {

Layout::Layout(const ZEOPolyArrangement& arrangement, const ZEOPolyArrangement::Core& core,
               const ZEOPolyArrangementRule& rule, const Choice& choice)
    : _arrangement(arrangement), _core(core), _rule(rule), _mesh(*core.mesh), _choice(choice) {
  ListStretches();
  JoinFaces();
  MakeEdges();
  SeparateOpposedFaces();
}

void Layout::ListStretches() {
  stretches = _mesh.CollectFromTriangles<Stretch>([&](int triangle, std::vector<Stretch>& list) {
    const int sheet = _core.regions.GetSheet(_mesh, triangle);
    if (!list.empty() && list.back().sheet == sheet && list.back().first + list.back().count == triangle)
      ++list.back().count;
    else if (_choice.Get(sheet).sense != 0)
      list.push_back({sheet, triangle, 1, 0});
  });
}

Layout::Sources Layout::GetSourcesOfFace(int patch) const {
  Sources sources = _core.sources.GetPatchSources(patch);
  std::erase_if(sources,
                [&](const auto& source) { return !_rule.IsSourceOfFace(_arrangement, patch, source.operand); });
  return sources;
}

bool Layout::AreOneFace(const BarUse& use, const BarUse& other) const {
  const Choice::Kept &one = _choice.Get(use), &two = _choice.Get(other);
  if (&one == &two) return true;
  if (one.volume != two.volume || one.isTwoSided != two.isTwoSided) return false;
  const Sources sources = GetSourcesOfFace(_core.GetPatch(use)), others = GetSourcesOfFace(_core.GetPatch(other));
  return std::equal(sources.begin(), sources.end(), others.begin(), others.end(), [&](const auto& a, const auto& b) {
    return a.cell == b.cell && a.orientation * one.sense == b.orientation * two.sense;
  });
}

// Returns whether a bar lies inside one face, which continues over it. Sets `isOnEdge` if an edge of an operand runs
// there all the same.
bool Layout::IsInFace(const ZEOPolyArrangement::Core::BarRecord& record, std::span<const BarUse> uses,
                      bool& isOnEdge) const {
  isOnEdge = false;
  if (uses.size() != 2 || _choice.RunsReversed(uses[0]) == _choice.RunsReversed(uses[1])) return false;
  const auto isWholeBorder = [&](const auto& mark) {
    return mark.isWhole && _core.operand[mark.operand]->edge[mark.edge].nbBorders > 0;
  };
  if (std::ranges::any_of(_core.GetMarks(record), isWholeBorder)) return false;
  if (!AreOneFace(uses[0], uses[1])) return false;
  if (record.endMark == record.beginMark) return true;
  bool isInFace = true;
  const Sources sources = GetSourcesOfFace(_core.GetPatch(uses[0]));
  for (const auto& mark : _core.GetMarks(record)) {
    const auto isOwn = [&](const auto& source) { return source.operand == mark.operand; };
    if (std::none_of(sources.begin(), sources.end(), isOwn)) continue;
    isOnEdge = true;
    isInFace &= _core.operand[mark.operand]->edge[mark.edge].nbBorders == 0;
  }
  return isInFace;
}

Layout::KeptBar Layout::InspectBar(int record) const {
  KeptBar bar;
  std::array<BarUse, 2> uses;
  for (const BarUse& use : _core.GetUses(_core.bar[record])) {
    if (_choice.Get(use).sense == 0 || ++bar.nbUses > 2) continue;
    uses[bar.nbUses - 1] = use;
    bar.sheet[bar.nbUses - 1] = _core.regions.GetSheet(_mesh, use.triangle);
  }
  bar.isOpposed = bar.nbUses == 2 && _choice.RunsReversed(uses[0]) == _choice.RunsReversed(uses[1]);
  bar.isInFace = bar.nbUses == 2 && !_core.IsPassage(record) && IsInFace(_core.bar[record], uses, bar.isOnEdge);
  return bar;
}

// Joins sheets with the same sources over bars where nothing else meets them. All other bars lie on edges.
void Layout::JoinFaces() {
  RawVector<KeptBar> bars = Tabulate(_core.bar.size(), 4 * ShortBlock, [&](int i) { return InspectBar(i); });
  const int count = static_cast<int>(bars.size());
  for (int i = 0; i < count; ++i) {
    const short sense = bars[i].nbUses == 0 || bars[i].isInFace ? _rule.KeepBar(_arrangement, i) : 0;
    bars[i].isCut = bars[i].isInFace && sense != 0;
    if (bars[i].nbUses == 0 && sense != 0) AddEdgeBar(i, sense, false);
  }
  UnionFind sheets = JoinSheets(bars);
  const auto onEdges = Collect<EdgeBar>(count, LongBlock, [&](int i, std::vector<EdgeBar>& list) {
    const KeptBar& bar = bars[i];
    const bool isInFace = bar.isInFace && sheets.Find(bar.sheet[0]) == sheets.Find(bar.sheet[1]);
    if (bar.nbUses > 0 && (!isInFace || bar.isOnEdge || bar.isCut)) list.push_back({i, 0, isInFace});
  });
  edgeBars.insert(edgeBars.end(), onEdges.begin(), onEdges.end());
  NumberFaces(sheets);
}

// Joins sheets into faces whose meshes neither branch nor change their orientation. A face can come back to one of its
// own bars, in operands that touch themselves and where thin layers were removed. It is divided then: two of its sheets
// that meet at such a bar grow over their neighbours, and each keeps what it reaches first.
UnionFind Layout::JoinSheets(std::span<const KeptBar> bars) const {
  const RawVector<int> crowded =
      Select(bars.size(), LongBlock, [&](int i) { return bars[i].nbUses > 2 || bars[i].isOpposed; });
  const int nbSheets = static_cast<int>(_core.regions.patchOf.size());
  std::vector<int> part(nbSheets);  // only sheets of one part are joined
  int nbParts = 1;
  for (SheetNeighbours neighbours;;) {
    UnionFind sets(nbSheets);
    ForEach(bars.size(), LongBlock, [&](int i) {
      const auto [one, two] = bars[i].sheet;
      if (bars[i].isInFace && !bars[i].isCut && part[one] == part[two]) sets.Join(one, two);
    });
    const std::vector<std::pair<int, int>> branches = FindBranches(crowded, sets);
    if (branches.empty()) return sets;
    if (neighbours.empty()) neighbours = GetNeighbours(bars, nbSheets);
    for (const auto& [one, two] : branches) {
      const int old = part[one];
      std::vector<int> reached{one, two};
      part[one] = nbParts++;
      part[two] = nbParts++;
      for (std::size_t i = 0; i < reached.size(); ++i)
        for (int next : neighbours[reached[i]])
          if (part[next] == old && sets.Find(next) == sets.Find(one)) {
            part[next] = part[reached[i]];
            reached.push_back(next);
          }
    }
  }
}

Layout::SheetNeighbours Layout::GetNeighbours(std::span<const KeptBar> bars, int nbSheets) const {
  SheetNeighbours neighbours(nbSheets);
  for (const KeptBar& bar : bars) {
    const auto [one, two] = bar.sheet;
    if (!bar.isInFace || bar.isCut || one == two) continue;
    neighbours[one].push_back(two);
    neighbours[two].push_back(one);
  }
  return neighbours;
}

// Returns one pair of sheets for each set that branches: two sheets of the set that run along a bar in the same
// direction.
std::vector<std::pair<int, int>> Layout::FindBranches(std::span<const int> crowded, UnionFind& sets) const {
  std::vector<std::pair<int, int>> branches;
  std::set<int> isFound;
  const auto getSheet = [this](const BarUse& use) { return _core.regions.GetSheet(_mesh, use.triangle); };
  const auto getSet = [&](const BarUse& use) { return sets.Find(getSheet(use)); };
  for (int record : crowded) {
    Uses uses = _choice.GetUses(_core.bar[record]);
    std::ranges::stable_sort(uses, {}, getSet);
    for (std::size_t i = 0, first = 0; i < uses.size(); ++i) {
      if (getSet(uses[i]) != getSet(uses[first])) first = i;
      for (std::size_t k = first; k < i; ++k) {
        const int one = getSheet(uses[k]), two = getSheet(uses[i]);
        if (one != two && _choice.RunsReversed(uses[i]) == _choice.RunsReversed(uses[k]) &&
            isFound.insert(getSet(uses[i])).second)
          branches.emplace_back(one, two);
      }
    }
  }
  return branches;
}

// Numbers the faces in the order of their first sources, and pieces of one source by their position. So their order
// doesn't depend on what else is in the run.
void Layout::NumberFaces(UnionFind& sheets) {
  // Sheets whose elements were all merged into those of others have no stretch left.
  const std::vector<int>& patchOf = _core.regions.patchOf;
  faceOf.assign(patchOf.size(), -1);
  for (const Stretch& stretch : stretches) faceOf[stretch.sheet] = sheets.Find(stretch.sheet);
  std::vector<Piece> pieces;
  for (int i = 0; i < std::ssize(patchOf); ++i) {
    if (faceOf[i] != i) continue;
    Sources sources = GetSourcesOfFace(patchOf[i]);
    const auto getPlace = [](const auto& source) { return std::pair(source.operand, source.cell->GetCellTag()); };
    for (auto& source : sources) source.orientation *= _choice.Get(i).sense;
    const auto& first = *std::ranges::min_element(sources, {}, getPlace);
    pieces.push_back({getPlace(first), first.orientation, i, std::move(sources)});
  }
  std::ranges::stable_sort(pieces, {}, &Piece::place);
  SortPieces(pieces);
  std::vector<int> number(patchOf.size());
  for (Piece& piece : pieces) {
    number[piece.sheet] = static_cast<int>(faces.size());
    Face& face = faces.emplace_back();
    face.volume = _choice.Get(piece.sheet).volume;
    face.sources = std::move(piece.sources);
  }
  for (int& face : faceOf)
    if (face >= 0) face = number[face];
}

// Sorts pieces of one source by the lowest bar at which each was cut, then by the side of the bar on which they lie.
// Heights are measured along an oblique direction, in which ends of bars rarely have the same height. How a cut is
// divided into bars doesn't matter, nor where the source ended: the run may have had only a part of it.
void Layout::SortPieces(std::vector<Piece>& pieces) const {
  std::vector<Piece*> pieceAt(faceOf.size());
  bool isAnyShared = false;
  for (std::size_t i = 1; i < pieces.size(); ++i) {
    if (pieces[i - 1].place != pieces[i].place) continue;
    for (Piece* piece : {&pieces[i - 1], &pieces[i]}) pieceAt[piece->sheet] = piece;
    isAnyShared = true;
  }
  if (!isAnyShared) return;
  const ZEOMathVector aslant(0.70710678, 0.57735027, 0.4472136);
  for (const EdgeBar& bar : edgeBars) {
    if (bar.isInside) continue;
    const auto& record = _core.bar[bar.record];
    const ZEOMathPoint a = _mesh.GetPosition(record.bar.a), b = _mesh.GetPosition(record.bar.b);
    const double rise = (b - a) * aslant;
    const double low = ((rise < 0 ? b : a) - ZEOMathPoint()) * aslant, slope = std::abs(rise) / (b - a).Norm();
    for (const BarUse& use : _choice.GetUses(record)) {
      Piece* piece = pieceAt[GetFace(use)];
      const auto isOfSource = [&](const auto& mark) {
        return mark.operand == piece->place.first && _core.operand[mark.operand]->edge[mark.edge].nbBorders > 0;
      };
      if (!piece || std::ranges::any_of(_core.GetMarks(record), isOfSource)) continue;
      const bool runsUp = _choice.RunsReversed(use) == (rise < 0);
      piece->cut = std::min(piece->cut, {low, slope, runsUp == (piece->orientation > 0)});
    }
  }
  std::ranges::stable_sort(pieces, {}, [](const Piece& piece) { return std::pair(piece.place, piece.cut); });
}

void Layout::AddEdgeBar(int record, short sense, bool isInside) { edgeBars.push_back({record, sense, isInside}); }

Layout::Sources Layout::GetSources(int record) const {
  Sources sources = _core.sources.GetBarSources(record);
  std::erase_if(sources, [&](const auto& source) { return !_rule.IsSourceOfEdge(record, source.operand); });
  return sources;
}

// Returns a key that is the same for all bars of one edge: they have the same sources, and the same faces around them.
std::vector<int> Layout::GetSignature(const EdgeBar& bar) const {
  const auto& record = _core.bar[bar.record];
  std::vector<int> signature{_core.IsPassage(bar.record) ? -1 - bar.record : bar.isInside, bar.sense != 0};
  for (const auto& source : GetSources(bar.record))
    signature.insert(signature.end(), {source.operand, source.cell->GetDimension(), source.cell->GetCellTag()});
  const std::size_t sources = signature.size();
  for (const BarUse& use : _choice.GetUses(record)) signature.push_back(-1 - GetFace(use));
  std::sort(signature.begin() + sources, signature.end());
  return signature;
}

// Links the bars on edges into chains. All bars of a chain have the same sources and the same faces around them. Chains
// end at vertices where not exactly two bars meet, and where closed edges of operands begin.
class Layout::Chains {
 public:
  explicit Chains(const Layout& layout)
      : _layout(layout),
        _signature(layout.edgeBars.size()),
        _next(2 * _signature.size(), -1),
        _isDone(_signature.size()) {
    std::vector<std::pair<int, int>> at(_next.size());  // vertex and edge bar
    ForEach(_signature.size(), ShortBlock, [&](int i) {
      const EdgeBar& edgeBar = layout.edgeBars[i];
      if (!edgeBar.whole) _signature[i] = layout.GetSignature(edgeBar);
      const Bar ends = layout.GetEnds(edgeBar);
      at[2 * i] = {ends.a, i};
      at[2 * i + 1] = {ends.b, i};
    });
    SortPairs(at);
    Link(at);
  }

  Bar GetBar(int i) const { return _layout._core.bar[_layout.edgeBars[i].record].bar; }
  bool IsDone(int i) const { return _isDone[i]; }
  // Returns whether a chain ends with this bar at the given vertex.
  bool IsEnd(int i, int vertex) const { return GetNext(i, vertex) < 0; }

  // Returns the bars of a chain, from vertex `start` over the bar `first` up to the next end, or round to the start.
  std::vector<int> Walk(int start, int first) {
    std::vector<int> bars{first};
    for (int vertex = start;;) {
      _isDone[bars.back()] = 1;
      const Bar bar = GetBar(bars.back());
      vertex = bar.a == vertex ? bar.b : bar.a;
      const int next = GetNext(bars.back(), vertex);
      if (vertex == start || next < 0) return bars;
      bars.push_back(next);
    }
  }

 private:
  int GetNext(int i, int vertex) const { return _next[2 * i + (GetBar(i).b == vertex)]; }
  void Link(std::span<const std::pair<int, int>> at) {
    const std::vector<int> closing = FindClosingVertices();
    const RawVector<int> run = FindRuns(at, [](const auto& one, const auto& two) { return one.first == two.first; });
    ForEach(run.size() - 1, 4 * ShortBlock, [&](int k) {
      if (run[k + 1] != run[k] + 2) return;
      const auto [vertex, one] = at[run[k]];
      const int two = at[run[k] + 1].second;
      if (_layout.edgeBars[one].whole || _signature[one] != _signature[two] ||
          std::ranges::binary_search(closing, vertex))
        return;
      _next[2 * one + (GetBar(one).b == vertex)] = two;
      _next[2 * two + (GetBar(two).b == vertex)] = one;
    });
  }

  // Returns the vertices at which closed edges of operands begin and end. These edges keep them.
  std::vector<int> FindClosingVertices() const {
    std::vector<int> closing;
    const auto& operands = _layout._core.operand;
    for (std::size_t k = 0; k < operands.size(); ++k)
      for (const OperandBody::Edge& edge : operands[k]->edge)
        if (edge.edge->GetStartVertex() == edge.edge->GetEndVertex() && !edge.vertex.empty())
          closing.push_back(_layout._mesh.GetOperandVertex(static_cast<int>(k), edge.vertex[0]));
    std::ranges::sort(closing);
    return closing;
  }

  const Layout& _layout;
  std::vector<std::vector<int>> _signature;  // by edge bar
  std::vector<int> _next;                    // by edge bar and end of it: the next one of the chain there, or -1
  std::vector<unsigned char> _isDone;
};

void Layout::MakeEdges() {
  const int count = static_cast<int>(edgeBars.size());
  for (EdgeBar& bar : edgeBars)
    for (const auto& mark : _core.GetMarks(_core.bar[bar.record]))
      if (mark.isWhole) bar.whole = &mark;
  Chains chains(*this);
  edges.reserve(count);
  for (int i = 0; i < count; ++i) {
    constexpr int Many = 65536;
    if (i % Many == Many - 1) ZEOBarOfRun::CheckForCancel();
    const Bar bar = chains.GetBar(i);
    if (edgeBars[i].whole) {
      AddWholeEdge(i);
    } else if (!chains.IsDone(i) && (chains.IsEnd(i, bar.a) || chains.IsEnd(i, bar.b))) {
      const int start = chains.IsEnd(i, bar.a) ? bar.a : bar.b;
      AddEdge(chains.Walk(start, i), start);
    }
  }
  // The chains that are left are closed. Each becomes two edges between two new vertices.
  for (int i = 0; i < count; ++i) {
    if (edgeBars[i].whole || chains.IsDone(i)) continue;
    const int start = chains.GetBar(i).a;
    const std::vector<int> bars = chains.Walk(start, i);
    const auto middle = bars.begin() + bars.size() / 2;
    AddEdge({middle, bars.end()}, AddEdge({bars.begin(), middle}, start));
  }
}

// Adds an edge along a chain of bars, and returns the vertex at its other end. A free edge runs as the rule says, any
// other as the operand's edge under it.
int Layout::AddEdge(const std::vector<int>& bars, int start) {
  Edge edge;
  edge.vertex.assign(1, start);
  for (int i : bars) {
    const Bar bar = _core.bar[edgeBars[i].record].bar;
    edge.vertex.push_back(bar.a == edge.vertex.back() ? bar.b : bar.a);
  }
  const int end = edge.vertex.back();
  const EdgeBar& first = edgeBars[bars[0]];
  edge.bar = bars[0];
  edge.sources = GetSources(first.record);
  const int sense = edge.vertex[0] == _core.bar[first.record].bar.a ? 1 : -1;
  int wished = first.sense;
  for (const auto& source : edge.sources)
    if (wished == 0) wished = source.orientation;
  if (wished == 0) wished = sense;
  if (wished != sense) std::reverse(edge.vertex.begin(), edge.vertex.end());
  edge.isReversed = wished < 0;
  for (auto& source : edge.sources) source.orientation *= wished;
  edge.copy = FindCopy(edge, -1);
  edges.push_back(std::move(edge));
  return end;
}

// Adds an edge of an operand that nothing touches.
void Layout::AddWholeEdge(int bar) {
  const auto& whole = *edgeBars[bar].whole;
  Edge edge;
  edge.vertex = _core.operand[whole.operand]->edge[whole.edge].vertex;
  for (int& vertex : edge.vertex) vertex += _mesh.selection.vertexOffset[whole.operand];
  edge.bar = bar;
  edge.isReversed = whole.isReversed;
  edge.sources = GetSources(edgeBars[bar].record);
  for (auto& source : edge.sources) source.orientation *= whole.isReversed ? -1 : 1;
  if (!_core.operand[whole.operand]->move) edge.copy = {whole.operand, whole.edge, 1};
  edges.push_back(std::move(edge));
}

// Returns the ends of the bar, or of the whole edge for which it stands.
Bar Layout::GetEnds(const EdgeBar& bar) const {
  if (!bar.whole) return _core.bar[bar.record].bar;
  const std::vector<int>& vertex = _core.operand[bar.whole->operand]->edge[bar.whole->edge].vertex;
  const int offset = _mesh.selection.vertexOffset[bar.whole->operand];
  return Bar(offset + vertex.front(), offset + vertex.back());
}

// Looks for an edge of the operand that has the same vertices in the same positions. If `operand` is -1, returns the
// first one that any operand has.
Layout::EdgeCopy Layout::FindCopy(const Edge& edge, int operand) const {
  int merged = -1;  // an operand of which several cells were merged here
  const int record = edgeBars[edge.bar].record;
  const std::span marks = _core.GetMarks(_core.bar[record]);
  const std::span ofOperand = std::ranges::equal_range(marks, operand, {}, &ZEOPolyArrangement::Core::BarMark::operand);
  for (const auto& mark : operand < 0 ? marks : ofOperand) {
    const OperandBody& body = *_core.operand[mark.operand];
    const std::vector<int>& vertex = body.edge[mark.edge].vertex;
    if (body.move || vertex.size() != edge.vertex.size()) continue;
    const auto isMerged = [&](int end) { return _core.sources.AreVerticesMerged(end, mark.operand); };
    if (mark.operand == merged || !_rule.IsSourceOfEdge(record, mark.operand)) continue;
    if (AreMerged(edge.sources, mark.operand) || isMerged(edge.vertex.front()) || isMerged(edge.vertex.back())) {
      merged = mark.operand;
      continue;
    }
    const auto isSame = [&](int number, int image) {
      return _mesh.GetOperandVertex(mark.operand, number) == image && _mesh.IsInPlace(mark.operand, number);
    };
    if (std::equal(vertex.begin(), vertex.end(), edge.vertex.begin(), isSame)) return {mark.operand, mark.edge, 1};
    if (std::equal(vertex.rbegin(), vertex.rend(), edge.vertex.begin(), isSame)) return {mark.operand, mark.edge, -1};
  }
  return {};
}

Layout::Uses Layout::GetUses(const Edge& edge) const {
  if (edge.ownUses.empty()) return _choice.GetUses(_core.bar[edgeBars[edge.bar].record]);
  Uses uses;
  for (const BarUse& use : edge.ownUses) uses.push_back(use);
  return uses;
}

// Two faces in the same volume, or in none, continue each other as one shell where no third such face meets them. They
// can't if their orientations are opposite: then they only touch, and the second one gets an edge of its own.
void Layout::SeparateOpposedFaces() {
  for (std::size_t i = 0; i < edges.size(); ++i) {
    Uses uses = GetUses(edges[i]);
    for (std::size_t k = uses.size(); k-- > 1;) {
      const BarUse use = uses[k];
      const std::array<int, 2> volume = _choice.Get(use).volume;
      const auto isAlike = [&](const BarUse& other) { return _choice.Get(other).volume == volume; };
      // Stops counting at three, since thousands may be alike.
      auto alike = uses | std::views::filter(isAlike) | std::views::take(3);
      if (volume[0] != volume[1] || std::ranges::distance(alike) != 2) continue;
      const BarUse first = *std::ranges::find_if(uses, isAlike);
      if (_choice.RunsReversed(first) != _choice.RunsReversed(use) || GetFace(first) == GetFace(use)) continue;
      uses.RemoveIf([&](const BarUse& other) { return other.triangle == use.triangle; });
      edges[i].ownUses.assign(uses.begin(), uses.end());
      edges[i].copy = {};
      edges.push_back(edges[i]);
      edges.back().ownUses = {use};
    }
  }
}

}  // namespace Arrangement
