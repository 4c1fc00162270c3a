/*
 * Finds neighbouring triangles from one face of one operand that can be joined across their common
 * bar, and links the lines that run across it. Find hands its input to a DiagonalFinder, whose Run
 * groups the sorted line ends by bar, keeps the groups that pass two tests, and then drops
 * diagonals that something else needs. The steps build on each other: IsQuadrangle reads the
 * elements set by DoLinesOnlyPass, and RemoveNeeded reads the corners set by IsQuadrangle. Find
 * then stores what is left in the tables behind Get, GetFirst and GetNext.
 */
#include "Quadrangles.h"

#include <algorithm>

namespace Arrangement {

namespace {

// A diagonal, and the range of the line ends on it. If lines only pass, their ends coincide in pairs.
struct Diagonal {
  Quadrangles::Quadrangle quadrangle;
  // Indices into the ends, not into the lines; endEnd is one past the last.
  int beginEnd, endEnd;

  // Meaningful only once IsQuadrangle has set the corners.
  Bar GetBar() const { return Bar(quadrangle.corner[0], quadrangle.corner[2]); }
};

// Keeps only references and spans to its input, which therefore has to outlive it.
class DiagonalFinder {
 public:
  DiagonalFinder(const Band& band, std::span<const Operand> operands, std::span<const FoundLine> lines,
                 std::span<const LineEnd> ends)
      : _band(band), _operands(operands), _lines(lines), _ends(ends) {
    // Running sums: operands with 8, 5 and 6 vertices give 0, 8, 13, 19, so vertex 2 of the second
    // operand has number 10 among all.
    for (const Operand& operand : operands) _firstVertex.push_back(_firstVertex.back() + operand.nbVertices);
  }

  // Returns the diagonals of quadrangles on which lines only pass.
  RawVector<Diagonal> Run(std::span<const std::array<int, 3>> flat) const {
    // Relies on the ends being sorted by name, which brings those on one bar together. Ends of
    // other kinds share the empty bar, and DoLinesOnlyPass rejects their runs.
    const RawVector<int> run =
        FindRuns(_ends, [](const LineEnd& a, const LineEnd& b) { return GetBar(a.name) == GetBar(b.name); });
    RawVector<Diagonal> diagonals =
        Collect<Diagonal>(run.size() - 1, ShortBlock, [&](int i, std::vector<Diagonal>& list) {
          Diagonal diagonal{{}, run[i], run[i + 1]};
          if (DoLinesOnlyPass(diagonal) && IsQuadrangle(diagonal.quadrangle)) list.push_back(diagonal);
        });
    if (!diagonals.empty()) RemoveNeeded(flat, diagonals);
    return diagonals;
  }

 private:
  // Returns the bar of a point at which a bar passes through a plane. For all others, returns no bar.
  static Bar GetBar(const PointName& name) {
    return name.kind == PointName::BarAndPlane ? Bar(name.number[0], name.number[1]) : Bar();
  }

  // Returns whether each line arrives in one triangle and continues in the other. Sets the two triangles.
  bool DoLinesOnlyPass(Diagonal& diagonal) const {
    auto& [one, two] = diagonal.quadrangle.element;
    // An even count also guarantees that the second end read below belongs to this run.
    if (GetBar(_ends[diagonal.beginEnd].name) == Bar() || (diagonal.endEnd - diagonal.beginEnd) % 2 != 0) return false;
    one = GetOwner(_ends[diagonal.beginEnd]);
    two = GetOwner(_ends[diagonal.beginEnd + 1]);
    // Ascending order lets the loop compare with minmax, whichever side a line comes from.
    if (two < one) std::swap(one, two);
    for (int i = diagonal.beginEnd; i < diagonal.endEnd; i += 2) {
      const LineEnd &from = _ends[i], &to = _ends[i + 1];
      const auto isCrossing = [&](const LineEnd& end) { return _lines[end.number / 2].line.nbPoints == 2; };
      if (from.name != to.name || !isCrossing(from) || !isCrossing(to) ||
          std::minmax(GetOwner(from), GetOwner(to)) != std::pair<const int&, const int&>(one, two))
        return false;
    }
    // With equal owners, both lines of a pair would lie in the same triangle, and none would cross
    // the bar.
    return one != two;
  }
  // Returns the element whose bar has the end of the line.
  int GetOwner(const LineEnd& end) const {
    const FoundLine& found = _lines[end.number / 2];
    // If the point is inside the first element, the bar through it must belong to the second.
    return found.element[found.line.point[end.number % 2].where[0] == CommonPoint::Inside ? 1 : 0];
  }

  // Returns whether the two triangles form a convex quadrangle of one face. Sets its corners.
  bool IsQuadrangle(Quadrangles::Quadrangle& quadrangle) const {
    const Element &one = _band.element[quadrangle.element[0]], &two = _band.element[quadrangle.element[1]];
    if (one.GetNbCorners() < 3 || two.GetNbCorners() < 3) return false;
    // Both searches stop at 2 without testing it: if the first two corners are common, the third
    // is the one left over.
    int i = 0, j = 0;  // the corners that aren't common
    while (i < 2 && std::ranges::count(two.vertex, one.vertex[i]) > 0) ++i;
    while (j < 2 && std::ranges::count(one.vertex, two.vertex[j]) > 0) ++j;
    // Triangles {7, 4, 9} and {4, 5, 9} give p = 7, a = 4, b = 9 and q = 5, so the corners become
    // {4, 5, 9, 7}.
    const int p = one.vertex[i], a = one.vertex[(i + 1) % 3], b = one.vertex[(i + 2) % 3], q = two.vertex[j];
    // The common bar has to run in opposite directions in the two triangles, otherwise they face
    // opposite ways.
    if (two.vertex[(j + 1) % 3] != b || two.vertex[(j + 2) % 3] != a) return false;
    const auto& place = _band.place;
    if (SideOf(place[a], place[b], place[p], place[q]) != 0 || !IsOneFace(one, two)) return false;
    quadrangle.corner = {a, q, b, p};
    // Seen along the normal of triangle a, b, p, the turn at p is positive by construction, so
    // three tests are enough. A straight corner gives 0 and is rejected too.
    const Projection on(Cross(place[b] - place[a], place[p] - place[a]));
    return Turn(on, place[p], place[a], place[q]) > 0 && Turn(on, place[a], place[q], place[b]) > 0 &&
           Turn(on, place[q], place[b], place[p]) > 0;
  }

  // Returns whether both triangles belong to one face, and are still as their operand has them.
  bool IsOneFace(const Element& one, const Element& two) const {
    // An element with several sources stands for more than one triangle, so no single face could
    // be named for it.
    const auto first = _band.sources[one.sources], second = _band.sources[two.sources];
    if (first.size() != 1 || second.size() != 1 || first[0].operand != second[0].operand) return false;
    const Operand& operand = _operands[first[0].operand];
    return IsWhole(one, first[0]) && IsWhole(two, second[0]) &&
           operand.GetCell(first[0].triangle) == operand.GetCell(second[0].triangle);
  }
  bool IsWhole(const Element& element, const SourceTriangle& source) const {
    // Corners are compared position by position, so a triangle with the same corners in another
    // order doesn't count as whole.
    const auto& corner = _operands[source.operand].corner[source.triangle];
    for (int k = 0; k < 3; ++k)
      if (GetSource(element.vertex[k]) != _firstVertex[source.operand] + corner[k]) return false;
    return !element.changed;
  }
  // Vertices past the end of the list have no counterpart in an operand, hence -1.
  int GetSource(int vertex) const { return vertex < std::ssize(_band.source) ? _band.source[vertex] : -1; }

  // Removes the diagonals on which something else lies or ends: a third element, an edge, or a point with another name.
  void RemoveNeeded(std::span<const std::array<int, 3>> flat, RawVector<Diagonal>& diagonals) const {
    // Operand edges know only their own vertices, so band vertices are translated to the common
    // numbering too. Diagonals always have such a key, since IsWhole has matched all their
    // corners.
    BarMap<int> numberOf(diagonals.size());  // by the operands' vertices
    for (std::size_t i = 0; i < diagonals.size(); ++i)
      numberOf[GetSources(diagonals[i].GetBar())] = static_cast<int>(i);
    const auto find = [&](Bar sources) {
      const int* number = sources == Bar() ? nullptr : numberOf.Find(sources);
      return number ? *number : -1;
    };
    // Flags rather than a list, as one diagonal may be reported many times.
    std::vector<unsigned char> isNeeded(diagonals.size());
    const auto need = [&](std::span<const int> numbers) {
      for (const int number : numbers) isNeeded[number] = 1;
    };

    // The two triangles of the quadrangle have the diagonal as a bar themselves and must not
    // count.
    need(Collect<int>(_band.element.size(), LongBlock / 4, [&](int i, std::vector<int>& list) {
      VisitBars(_band.element[i].vertex, [&](Bar bar) {
        const int number = find(GetSources(bar));
        if (number >= 0 && std::ranges::count(diagonals[number].quadrangle.element, i) == 0) list.push_back(number);
      });
    }));
    // Triangles without area are no longer elements, so the pass above doesn't see them.
    for (const auto& vertex : flat)
      VisitBars(vertex, [&](Bar bar) {
        if (const int number = find(GetSources(bar)); number >= 0) isNeeded[number] = 1;
      });
    for (std::size_t k = 0; k < _operands.size(); ++k) {
      const auto& edges = _operands[k].edge;
      // An edge is a chain of vertices: 2, 5, 6 in an operand whose first number is 10 gives the
      // bars 12-15 and 15-16.
      need(Collect<int>(edges.size(), ShortBlock / 8, [&](int i, std::vector<int>& list) {
        for (std::size_t j = 1; j < edges[i].size(); ++j)
          if (const int number = find(Bar(_firstVertex[k] + edges[i][j - 1], _firstVertex[k] + edges[i][j]));
              number >= 0)
            list.push_back(number);
      }));
    }
    need(Collect<int>(_lines.size(), LongBlock / 4, [&](int i, std::vector<int>& list) {
      const auto add = [&](int element, int k) {
        const auto& corner = _band.element[element].vertex;
        if (const int number = find(GetSources(Bar(corner[k], corner[(k + 1) % 3]))); number >= 0)
          list.push_back(number);
      };
      const FoundLine& found = _lines[i];
      // A line along the diagonal needs it as a boundary.
      if (found.bar >= 0) add(found.element[found.owner], found.bar);
      // Points named by bar and plane are left out, because DoLinesOnlyPass has already checked
      // them in pairs.
      for (const CommonPoint& point : std::span(found.line.point, found.line.nbPoints))
        for (int e = 0; e < 2; ++e)
          if (const int k = point.where[e] - CommonPoint::OnBar;
              k >= 0 && k < 3 && point.name.kind != PointName::BarAndPlane)
            add(found.element[e], k);
    }));
    RemoveIf(diagonals, [&](int i) { return isNeeded[i]; });
  }
  Bar GetSources(Bar bar) const {
    // One end without a source is enough to give the empty bar, which matches no diagonal.
    const int a = GetSource(bar.a), b = GetSource(bar.b);
    return a < 0 || b < 0 ? Bar() : Bar(a, b);
  }
  template <class Visit>
  static void VisitBars(const std::array<int, 3>& vertex, Visit&& visit) {
    // Negative entries mark absent corners, so bars that touch them are skipped.
    for (int k = 0; k < 3; ++k)
      if (vertex[k] >= 0 && vertex[(k + 1) % 3] >= 0) visit(Bar(vertex[k], vertex[(k + 1) % 3]));
  }

  const Band& _band;
  std::span<const Operand> _operands;
  std::span<const FoundLine> _lines;
  std::span<const LineEnd> _ends;
  std::vector<int> _firstVertex{0};  // by operand: the number of its first vertex among all vertices
};

}  // namespace

void Quadrangles::Find(const Band& band, std::span<const Operand> operands, std::span<const FoundLine> lines,
                       std::span<const LineEnd> ends, std::span<const std::array<int, 3>> flat) {
  const RawVector<Diagonal> diagonals = DiagonalFinder(band, operands, lines, ends).Run(flat);
  // The tables stay unfilled here; Get and GetNext test whether _all is empty before they index
  // them.
  if (diagonals.empty()) return;
  _numberOf = Repeat(band.element.size(), -1);
  _next = Repeat(2 * lines.size(), -1);
  for (const auto& [quadrangle, begin, end] : diagonals) {
    const auto [one, two] = quadrangle.element;
    // A triangle can join only one quadrangle, so the earlier diagonal wins. Ends on a skipped
    // diagonal keep -1 in _next, and their lines end there.
    if (_numberOf[one] >= 0 || _numberOf[two] >= 0) continue;
    _numberOf[one] = _numberOf[two] = static_cast<int>(_all.size());
    _all.push_back(quadrangle);
    for (int i = begin; i < end; i += 2) {
      _next[ends[i].number] = ends[i + 1].number;
      _next[ends[i + 1].number] = ends[i].number;
    }
  }
}

}  // namespace Arrangement
