#pragma once

#include "ZEOQDPolySweepDraftTopExt.h"

// The implementation object of ZEOQDPolySweepDraftTopOper. In its advanced mode it first finds all wires, each as
// directly from another one as the profiles allow, and then joins them by strips. This makes planar profiles and
// volumes more exact.
class ZEOQDPolySweepDraftAdvTopExt : public ZEOQDPolySweepDraftTopExt {
 public:
  ZEO_CLASS_POOL(ZEOQDPolySweepDraftAdvTopExt)
  using ZEOQDPolySweepDraftTopExt::ZEOQDPolySweepDraftTopExt;

  int RunOperator() override;
  void ManageVersioning() override;

 private:
  // Edges of the guide that are swept together, with the profiles at both ends. A profile is null where there is none.
  struct Stretch {
    ZEOQDPolyOrientedCells edges;
    ZEOVertex* ends[2];
    const Profile* profiles[2];
  };
  int RunByEdges();
  std::vector<Stretch> FindStretches(const ZEOWire& wire, const Profile* everywhere,
                                     const std::unordered_map<const ZEOVertex*, const Profile*>& profileAt) const;
  ZEOBody* SweepStretch(ZEOBody& guide, const Stretch& stretch, double start, double end);
  ZEOBody* JoinSweptBodies(const ZEOListPtrZEOBody& bodies);

  // The wire at a node of the profiles, with the values that the next steps need there.
  struct Level {
    ZEOBody* wire = nullptr;
    Directions directions;
    std::vector<Profile> profiles;
  };

  void SetProfileMasterOptions(ZEOQDPolySweepDraftProfileMaster& master) override;
  HRESULT ComputeStrips(const ZEOQDPolySweepDraftProfileMaster& master, const std::vector<Profile>& profiles) override;

  // Returns the one strip that replaces all strips between two nodes, or nothing if the profile doesn't have both.
  std::optional<ZEOQDPolySweepDraft> FindEquivalentStrip(const Profile& profile, int from, int to) const;
  HRESULT UpdateTargetSpecification(Engine& engine, int from, int to, const std::vector<Profile>& profiles) const;
  // `last` receives the last engine if its strip has to be extended to the target.
  HRESULT ComputeOffsetWires(const ZEOQDPolySweepDraftProfileMaster& master, std::vector<Level>& levels,
                             ZEOQDPolySweepWireCoupling& coupling, std::unique_ptr<Engine>& last);
  HRESULT ComputeRibbons(const ZEOQDPolySweepDraftProfileMaster& master, const std::vector<Level>& levels,
                         ZEOQDPolySweepWireCoupling& coupling, Engine* last);
  static Way FindWay(const ZEOQDPolySweepDraftProfileMaster& master,
                     const ZEOQDPolySweepDraftProfileMaster::Strip& strip, const std::vector<Level>& levels);

  bool _IsAdvanced = false;
};
