#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "sweep/ZEOQDPolySweepProfileMaster.h"

// A chain of strips, each with its draft angle and its length. In the plane across the wire, a strip moves the end of
// the profile by its length times (sin, -cos) of its angle. The coordinates lead across the reference direction and
// along it.
struct ZEOQDPolySweepDraftProfile {
  ZEOListPtrZEOVertex vertices;  // where the profile holds; everywhere if empty
  ZEORawColldouble angles, lengths;

  bool IsValid() const { return angles.Size() > 0 && angles.Size() == lengths.Size(); }
  int GetNbStrips() const { return IsValid() ? angles.Size() : 0; }

  // Returns the points of the profile, from the wire on, with coordinates across the reference direction and along it.
  std::vector<ZEOMathPoint2D> GetPoints() const;
  // Returns whether all strips from this one on lie in one line.
  bool IsLine(int firstStrip, const ZEOTolerance& tolerance) const;

  void Append(const ZEOQDPolySweepDraftProfile& next) {
    angles.Append(next.angles);
    lengths.Append(next.lengths);
  }
  void RemoveFirstStrip() {
    angles.RemoveAt(1);
    lengths.RemoveAt(1);
  }
  // Interpolates between two profiles; `share` is 0 at the first and 1 at the second. Returns nothing if they have
  // different numbers of strips.
  static std::optional<ZEOQDPolySweepDraftProfile> CreateLinearBlend(const ZEOQDPolySweepDraftProfile& first,
                                                                     const ZEOQDPolySweepDraftProfile& second,
                                                                     double share, const ZEOListPtrZEOVertex& others);
};

// Keeps the profile at one end of an open wire in a plane.
struct ZEOQDPolySweepDraftPlanarProfileConstraint {
  ZEOWire* wire;
  ZEOVertex* vertex;
  int extremity;  // 0 the start, 1 the end
  ZEOBody* planarBody;
  ZEOMathPlane plane;
  double deviationAngle;

  ZEOVertex* workingVertex = nullptr;  // replaces `vertex` if the wire was cut there

  // The position of the end after each strip, the first one before any strip, and how the offset gets there. See
  // `AppendLocalDeviation` of ZEOQDPolyDraftOffsetWireTopOper.
  struct Target {
    ZEOMathPoint point;
    int type;
    double offset;
  };
  std::vector<Target> targets = {};
  int side = 0;  // side of the wire to which the plane leans: 1 left, -1 right, 0 neither

  const ZEOVertex& GetWorkingVertex() const { return workingVertex ? *workingVertex : *vertex; }
  HRESULT Compute(const ZEOQDPolySweepDraftProfile& profile, const ZEOMathDirection& direction, bool roundedMode);
};

// Checks the profiles of a swept draft, and finds the steps by which their strips can be built.
class ZEOQDPolySweepDraftProfileMaster : public ZEOQDPolySweepProfileMaster {
 public:
  using ZEOQDPolySweepProfileMaster::ZEOQDPolySweepProfileMaster;

  HRESULT AnalyzeProfiles(ZEOError*& error) override;

  // A strip between two nodes of the profile, with the steps that lead from one to the other.
  struct Strip {
    int from, to;
    std::vector<int> steps;
  };
  const std::vector<Strip>& GetStrips() const { return _Strips; }

  // Returns null if there are only profiles at vertices.
  const ZEOQDPolySweepDraftProfile* GetProfileEverywhere() const {
    const auto found =
        std::ranges::find_if(profiles, [](const auto* profile) { return profile->vertices.Size() == 0; });
    return found == profiles.end() ? nullptr : *found;
  }

  std::vector<const ZEOQDPolySweepDraftProfile*> profiles;
  std::vector<ZEOQDPolySweepDraftPlanarProfileConstraint>* constraints = nullptr;
  bool roundedMode = true;
  int ribbonStartingRank = 1;  // first strip that has faces
  bool volumeClosure = false;  // the profile is closed
  bool ordersSteps = false;
  bool hasSpecifiedLast = true;  // the last node is only reached by the last strip, from the node before it

 private:
  HRESULT CheckProfile(const ZEOQDPolySweepDraftProfile& profile, Defects& defects);
  HRESULT LinkTargets();
  HRESULT ComputeConstraints();

  std::vector<Strip> _Strips;
};
