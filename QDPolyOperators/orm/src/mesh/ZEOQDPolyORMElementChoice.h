#pragma once

#include <algorithm>
#include <vector>

#include "ZEOQDPolyORMInnerFacets.h"
#include "ZEOQDPolyORMTetrahedra.h"
#include "orm/ZEOQDPolyORMMesh.h"

// Chooses the tetrahedra of a model that an iso-surface may need, before any of them becomes an object: those that it
// may cut, those with a facet on the border or beside an element of another kind, and all those around nodes where
// iso-nodes may be merged. The space that the others fill is matter or void as a whole. Most of the chosen ones are
// plain: they give their part of the surface without becoming objects, either.
class ZEOQDPolyORMElementChoice {
 public:
  ZEOQDPolyORMElementChoice(const ZEOKVXOrmModel& model, const ZEOQDPolyORMSurfaceNeeds& needs)
      : _Model(model), _Tetrahedra(model), _Needs(needs) {}

  // Returns false if all elements are needed to determine their orientation. They aren't needed if all name their nodes
  // in the usual order, or all are mirrored, and neighbours lie side by side.
  [[nodiscard]] bool Run();

  const ZEOQDPolyORMTetrahedra& GetTetrahedra() const { return _Tetrahedra; }
  bool IsNodeNeeded(int node) const { return _NeedOfNode[node] != NotNeeded; }
  bool IsElementNeeded(int element) const { return _StateOf[element] == Needed; }
  unsigned char GetInnerFacets(int element) const { return _InnerFacets.GetMask(element); }
  int GetSense() const { return _Sense; }

  ZEOQDPolyORMPlainCuts TakePlainCuts() { return std::move(_PlainCuts); }

 private:
  using Corners = ZEOQDPolyORMTetrahedra::Corners;
  using Node = ZEOQDPolyORMTetrahedra::Node;
  enum State : char { LeftOut, IsCut, Needed };
  enum Need : char { NotNeeded, Alone, WithAllAround };
  struct Cut {
    int element;
    unsigned int areDense;  // one bit for each corner
    Corners corners;
  };
  struct Polygon {
    std::array<int, 4> isoNodes;
    int element;
  };
  static constexpr std::array<int, 4> NoIsoNodes = {-1, -1, -1, -1};

  bool ReadTags();
  bool ReadElements();
  void MakePolygons();
  void FindNearIsoNodes();
  bool IsLeftOut(int element) const;
  bool IsInside(int element) const { return _InnerFacets.GetMask(element) == ZEOQDPolyORMInnerFacets::AllFacets; }
  bool IsAtMerged(const Corners& corners) const {
    return std::ranges::any_of(corners, [this](int node) { return _NeedOfNode[node] == WithAllAround; });
  }
  void ChooseElements();
  void NeedAllNodes();
  bool AreAllAlike() const;
  double GetVolume(const Corners& corners) const;
  bool HasTags() const;
  int AddBorderFacets(int element);

  int GetTag(int element) const { return _Tags.empty() ? 0 : _Tags[_Tetrahedra.GetRank(element) - 1]; }
  // Elements of different kinds have a face between them.
  std::uint64_t GetKind(int element) const {
    return 2 * std::uint64_t(static_cast<std::uint32_t>(GetTag(element))) + _Tetrahedra.GetData(element).isFrozen;
  }
  bool IsDense(int node) const {
    const double density = _Tetrahedra.GetNode(node).density;
    return _Needs.reverses ? density < _Needs.iso : density > _Needs.iso;
  }

  const ZEOKVXOrmModel& _Model;
  ZEOQDPolyORMTetrahedra _Tetrahedra;
  int _Sense = 1;  // -1 if all elements are mirrored
  const ZEOQDPolyORMSurfaceNeeds _Needs;
  ZEOQDPolyORMPlainCuts _PlainCuts;
  ZEOPolyRawVector<Cut> _Cuts;          // all elements that are cut, in their order
  ZEOPolyRawVector<Polygon> _Polygons;  // of the cut elements
  std::vector<int> _Tags;               // of the elements of the model; empty if there are none
  ZEOPolyRawVector<State> _StateOf;     // by element
  ZEOPolyRawVector<Need> _NeedOfNode;
  ZEOQDPolyORMInnerFacets _InnerFacets;
};
