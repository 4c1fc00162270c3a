#include "OutlineCurves.h"
#include "ZEOMathematics/ZEOMathArea.h"

#include <algorithm>
#include <utility>

using Section = MeshCurveCells::Section;

std::vector<MeshCurve> OutlineCurves::Build() {
  LinkSections();
  _IsTaken.assign(_Sections.size(), 0);
  std::vector<Made> made;
  for (int section = 0; section < std::ssize(_Sections); ++section) {
    if (_IsTaken[section]) continue;
    for (const Chain& chain : CutAtRepeatedNodes(TakeChain(section))) {
      Made next{MakeCurve(chain)};
      const bool isClosed = next.curve.size() > 1 && next.curve.front() == next.curve.back();
      if (next.curve.size() < (isClosed ? 4 : 2)) continue;
      Measure(next);
      for (const int from : chain) next.sources.insert(_Sections[from].bar.idMC);
      made.push_back(std::move(next));
    }
  }
  RemoveKnots(made);
  std::vector<MeshCurve> curves;
  for (Made& kept : made) curves.push_back(std::move(kept.curve));
  return curves;
}

void OutlineCurves::Measure(Made& made) const {
  std::vector<ZEOMathPoint> places, below;
  for (const int id : made.curve) {
    const MCPoint& point = _Curves.points[id];
    if (!places.empty()) made.length += places.back().DistanceTo(point.position);
    places.push_back(point.position);
    if (point.border >= 0) below.push_back(_Curves.GetPlaceOnBorder(point));
  }
  if (places.front().DistanceTo(places.back()) > _Curves.voxelSize) return;
  // Both sides of a curve may deviate by a voxel, so what is narrower is a knot. Where the border is ragged, its offset
  // may also turn back and cross itself: then the part of the border below such a loop encloses almost nothing.
  constexpr double LeastShareBelow = 0.25;
  const double area = ZEOMathGetArea(places).Norm();
  made.isKnot = area < _Curves.voxelSize * made.length || ZEOMathGetArea(below).Norm() < LeastShareBelow * area;
}

// Removes the small loops that are left where a curve crosses itself because the offset is rough.
void OutlineCurves::RemoveKnots(std::vector<Made>& made) {
  std::map<int, double> longest;  // by source
  for (const Made& curve : made) {
    for (const int source : curve.sources) longest[source] = std::max(longest[source], curve.length);
  }
  std::erase_if(made, [&](const Made& curve) {
    const auto isSmall = [&](int source) { return curve.length < longest[source]; };
    return curve.isKnot && std::ranges::all_of(curve.sources, isSmall);
  });
}

void OutlineCurves::LinkSections() {
  std::multimap<int, int> starts;
  for (int section = 0; section < std::ssize(_Sections); ++section) {
    starts.emplace(_Sections[section].from, section);
    ++_NbStarts[_Sections[section].from];
  }
  _Next.assign(_Sections.size(), -1);
  _Previous.assign(_Sections.size(), -1);
  for (const bool sameCurve : {true, false}) {
    for (int section = 0; section < std::ssize(_Sections); ++section) {
      if (_Next[section] >= 0) continue;
      const auto [begin, end] = starts.equal_range(_Sections[section].to);
      const auto found = std::find_if(begin, end, [&](const auto& start) {
        return _Previous[start.second] < 0 &&
               (!sameCurve || _Sections[start.second].bar.idMC == _Sections[section].bar.idMC);
      });
      if (found == end) continue;
      _Next[section] = found->second;
      _Previous[found->second] = section;
    }
  }
}

OutlineCurves::Chain OutlineCurves::TakeChain(int section) {
  int first = section;
  while (_Previous[first] >= 0 && _Previous[first] != section) first = _Previous[first];
  if (_Previous[first] >= 0) first = section;  // the chain is closed
  Chain chain;
  for (int next = first; next >= 0 && !_IsTaken[next]; next = _Next[next]) {
    _IsTaken[next] = 1;
    chain.push_back(next);
  }
  return chain;
}

std::vector<OutlineCurves::Chain> OutlineCurves::CutAtRepeatedNodes(const Chain& chain) const {
  std::vector<Chain> pieces;
  Chain open;
  std::map<int, std::size_t> lengthAt;  // by node: the length of the open chain when it was there
  for (const int section : chain) {
    lengthAt[_Sections[section].from] = open.size();
    open.push_back(section);
    const auto found = lengthAt.find(_Sections[section].to);
    if (found == lengthAt.end()) continue;
    const auto begin = open.begin() + static_cast<std::ptrdiff_t>(found->second);
    pieces.emplace_back(begin, open.end());
    for (const int closed : pieces.back()) lengthAt.erase(_Sections[closed].from);
    open.erase(begin, open.end());
  }
  if (!open.empty()) pieces.push_back(std::move(open));
  return pieces;
}

MeshCurve OutlineCurves::MakeCurve(const Chain& chain) {
  const bool isClosed = _Sections[chain.front()].from == _Sections[chain.back()].to;
  MeshCurve curve;
  for (std::size_t k = 0; k < chain.size(); ++k) {
    const int before = k > 0 ? chain[k - 1] : isClosed ? chain.back() : -1;
    if (before < 0 || !AppendPointsBetween(before, chain[k], curve)) curve.push_back(GetPoint(before, chain[k]));
  }
  if (!isClosed) {
    curve.push_back(GetPoint(chain.back(), -1));
  } else if (!curve.empty()) {
    curve.push_back(curve.front());
  }
  return curve;
}

// Adds the points that the source curve has between two of its bars, if nothing else passes there. That is mostly one
// point, several if they are within the resolution, and none if something else has divided one bar. Returns false if
// the curve doesn't continue from one section to the other.
bool OutlineCurves::AppendPointsBetween(int before, int after, MeshCurve& curve) const {
  const MCBar &last = _Sections[before].bar, &next = _Sections[after].bar;
  const int node = _Sections[after].from;
  if (last.idMC != next.idMC || _NbStarts.at(node) > 1) return false;
  if (last.idBar == next.idBar) return true;
  const MeshCurve& source = _Curves.curves[last.idMC];
  const int nbBars = static_cast<int>(source.size()) - 1;
  const bool isClosed = source.front() == source.back();
  MeshCurve between;
  for (int k = last.idBar + 1;; ++k) {
    if (k == nbBars && isClosed) k = 0;
    if (k >= nbBars || _Cells.GetNode(source[k]) != node) return false;
    between.push_back(source[k]);
    if (k == next.idBar) break;
  }
  curve.insert(curve.end(), between.begin(), between.end());
  return true;
}

// Returns the point between two sections, or at the end of one: a point that one of them has there, or a new one.
// Curves that touch share it.
int OutlineCurves::GetPoint(int before, int after) {
  const int node = after >= 0 ? _Sections[after].from : _Sections[before].to;
  if (node < _NbPoints) return node;
  const auto [found, isNew] = _PointOfNode.try_emplace(node, static_cast<int>(_Curves.points.size()));
  if (isNew) _Curves.points.push_back(_Cells.GetPoint(node));
  return found->second;
}
