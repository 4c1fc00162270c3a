#pragma once

#include <array>
#include <vector>

#include "ZEOQDPolyAdaptiveExtrusionProfile.h"

// Finds the vertices of two profiles that the guide of an adaptive extrusion reaches at the same time, and cuts the
// profiles there.
class ZEOQDPolyAdaptiveExtrusionCoupling {
 public:
  using Chains = std::array<ZEOQDPolyEdgeChain, 2>;
  using Ranks = std::array<int, 2>;

  ZEOQDPolyAdaptiveExtrusionCoupling(const ZEOQDPolyExpertToolKit& kit, ZEOGeoPolyFactory& factory,
                                     const ZEOMathDirection& direction, ZEOKVXJournalList* journal,
                                     ZEOQDPolyWorkingObjects& made)
      : _ToolKit(kit), _Factory(factory), _Direction(direction), _Journal(journal), _Made(made) {}

  // Uses the given couples. Couples that step back, or don't lie on the profiles, are ignored.
  HRESULT CoupleExplicitly(const Chains& chains, const std::array<ZEOListPtrZEOVertex, 2>& couples);
  // Couples corners of both profiles that have about the same height or length. A profile may be extended if the other
  // one continues beyond its end.
  HRESULT CoupleImplicitly(const Chains& chains, const std::array<bool, 2>& extrapolates);

  const Chains& GetChains() const { return _Chains; }
  // Returns the ranks of the coupled vertices on both chains, from start to end.
  const std::vector<Ranks>& GetCuts() const { return _Cuts; }
  // Returns whether one of the couples consists of the ends of both chains.
  bool ReachesEnds() const { return _ReachesEnds; }
  // Returns the rank at which the extension of a chain begins. This is its end if it has none.
  int GetStartOfExtension(int side) const { return _StartOfExtension[side]; }

 private:
  class March;

  HRESULT CutAtCorners(ZEOQDPolyEdgeChain& chain);
  bool IsCurved(const ZEOQDPolyEdgeChain& chain) const;
  HRESULT Cut(const std::array<ZEOListPtrZEOVertex, 2>& couples);
  HRESULT Extrapolate(int side, const Ranks& last, const Ranks& before);
  void ReportIgnored(int couple, int nbCouples, const std::array<ZEOListPtrZEOVertex, 2>& couples, const Ranks& ranks,
                     const Ranks& before) const;

  const ZEOQDPolyExpertToolKit& _ToolKit;
  ZEOGeoPolyFactory& _Factory;
  const ZEOMathDirection _Direction;
  ZEOKVXJournalList* const _Journal;
  ZEOQDPolyWorkingObjects& _Made;
  Chains _Chains;
  std::vector<Ranks> _Cuts;
  bool _ReachesEnds = false;
  Ranks _StartOfExtension{};
};
