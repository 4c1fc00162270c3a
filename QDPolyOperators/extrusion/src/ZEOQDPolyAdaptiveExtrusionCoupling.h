#pragma once

#include <array>
#include <vector>

#include "ZEOQDPolyAdaptiveExtrusionProfile.h"

// Decides which vertices of two profiles the guide of an adaptive extrusion passes at once, and cuts the profiles
// there.
class ZEOQDPolyAdaptiveExtrusionCoupling {
 public:
  using Chains = std::array<ZEOQDPolyEdgeChain, 2>;
  using Ranks = std::array<int, 2>;

  ZEOQDPolyAdaptiveExtrusionCoupling(const ZEOQDPolyExpertToolKit& kit, ZEOGeoPolyFactory& factory,
                                     const ZEOMathDirection& direction, ZEOKVXJournalList* journal,
                                     ZEOQDPolyWorkingObjects& made)
      : _ToolKit(kit), _Factory(factory), _Direction(direction), _Journal(journal), _Made(made) {}

  // At the couples that were given; those that step back or lie elsewhere count for nothing.
  HRESULT CoupleExplicitly(const Chains& chains, const std::array<ZEOListPtrZEOVertex, 2>& couples);
  // Where corners of the profiles are about as far on, in height or in length. A profile may be extended when the other
  // one goes on beyond it.
  HRESULT CoupleImplicitly(const Chains& chains, const std::array<bool, 2>& extrapolates);

  const Chains& GetChains() const { return _Chains; }
  // The ranks of the vertices on both chains, from their starts to their ends.
  const std::vector<Ranks>& GetCuts() const { return _Cuts; }
  // Whether a couple holds the ends of both chains together.
  bool ReachesEnds() const { return _ReachesEnds; }
  // From that rank on a chain is an extension; beyond its end when it has none.
  int GetStartOfExtension(int side) const { return _StartOfExtension[side]; }

 private:
  class March;

  HRESULT CutAtCorners(ZEOQDPolyEdgeChain& chain);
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
