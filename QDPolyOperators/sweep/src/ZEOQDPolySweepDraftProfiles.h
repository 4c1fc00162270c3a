#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "sweep/ZEOQDPolySweepProfileMaster.h"

// A chain of strips, each with its draft angle and its length. In the plane across the wire, a strip moves the
// profile's end by its length times (sin, -cos) of its angle, across the reference direction and along it.
struct ZEOQDPolySweepDraftProfile {
  ZEOListPtrZEOVertex vertices;  // At which it holds; everywhere without any.
  ZEORawColldouble angles, lengths;

  bool IsValid() const { return angles.Size() > 0 && angles.Size() == lengths.Size(); }
  int GetNbStrips() const { return IsValid() ? angles.Size() : 0; }

  // From the wire on, across the reference direction and along it.
  std::vector<ZEOMathPoint2D> GetPoints() const;
  // Whether all strips from this one on lie in a line.
  bool IsLine(int firstStrip, const ZEOTolerance& tolerance) const;

  void Append(const ZEOQDPolySweepDraftProfile& next) {
    angles.Append(next.angles);
    lengths.Append(next.lengths);
  }
  void RemoveFirstStrip() {
    angles.RemoveAt(1);
    lengths.RemoveAt(1);
  }
  // The first one at 0, the second one at 1. None for profiles with different numbers of strips.
  static std::optional<ZEOQDPolySweepDraftProfile> CreateLinearBlend(const ZEOQDPolySweepDraftProfile& first,
                                                                     const ZEOQDPolySweepDraftProfile& second,
                                                                     double share, const ZEOListPtrZEOVertex& others);
};

// Keeps the profile at one end of an open wire in a plane.
struct ZEOQDPolySweepDraftPlanarProfileConstraint {
  ZEOWire* wire;
  ZEOVertex* vertex;
  int extremity;  // 0 the start, 1 the end.
  ZEOBody* planarBody;
  ZEOMathPlane plane;
  double deviationAngle;

  ZEOVertex* workingVertex = nullptr;  // In place of the vertex, when the wire was cut there.

  // Where the end is to be after each strip, the first one before any, and how it goes there; see
  // ZEOQDPolyDraftStripEngine.
  struct Target {
    ZEOMathPoint point;
    int type;
    double offset;
  };
  std::vector<Target> targets = {};
  int side = 0;  // Of the wire, to which the plane leans.

  const ZEOVertex& GetWorkingVertex() const { return workingVertex ? *workingVertex : *vertex; }
  HRESULT Compute(const ZEOQDPolySweepDraftProfile& profile, const ZEOMathDirection& direction, bool roundedMode);
};

// Checks the profiles of a swept draft, and finds the steps by which their strips can be built.
class ZEOQDPolySweepDraftProfileMaster : public ZEOQDPolySweepProfileMaster {
 public:
  using ZEOQDPolySweepProfileMaster::ZEOQDPolySweepProfileMaster;

  HRESULT AnalyzeProfiles(ZEOError*& error) override;

  // A strip between two nodes of the profile, with the steps that lead there.
  struct Strip {
    int from, to;
    std::vector<int> steps;
  };
  const std::vector<Strip>& GetStrips() const { return _Strips; }

  // Null when there are only some at vertices.
  const ZEOQDPolySweepDraftProfile* GetProfileEverywhere() const {
    const auto found =
        std::ranges::find_if(profiles, [](const auto* profile) { return profile->vertices.Size() == 0; });
    return found == profiles.end() ? nullptr : *found;
  }

  std::vector<const ZEOQDPolySweepDraftProfile*> profiles;
  std::vector<ZEOQDPolySweepDraftPlanarProfileConstraint>* constraints = nullptr;
  bool roundedMode = true;
  int ribbonStartingRank = 1;  // The first strip that has faces.
  bool volumeClosure = false;  // The profile is closed.
  bool ordersSteps = false;
  bool hasSpecifiedLast = true;  // The last strip is built by itself.

 private:
  HRESULT CheckProfile(const ZEOQDPolySweepDraftProfile& profile, Defects& defects);
  HRESULT LinkTargets();
  HRESULT ComputeConstraints();

  std::vector<Strip> _Strips;
};
