#pragma once

#include <optional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "ZEOMathematics/ZEOMathPoint.h"

// Creates small polylines at vertices of a wire body, each in the plane perpendicular to the wire, as one wire body.
//
// Each segment starts at the end of the previous one, and the first one at the vertex. Its angle, in radians, is
// measured from the opposite of the builder's direction, counter-clockwise for an observer towards whom the wire runs.
class ZEO_OPERATORS_API ZEOQDPolyProfileBodyBuilder {
 public:
  ZEOQDPolyProfileBodyBuilder(const ZEOBody& guide, const ZEOMathDirection& direction, ZEOGeoPolyFactory& factory,
                              ZEOSoftwareConfiguration* configuration);

  // With `direction`, the profile lies in the plane of both directions, and positive angles turn towards this one.
  void AppendVertexProfile(ZEOVertex& vertex, const double& angle, const double& length,
                           const ZEOMathDirection* direction = nullptr);
  void AppendVertexProfile(ZEOVertex& vertex, const ZEORawColldouble& angles, const ZEORawColldouble& lengths,
                           const ZEOMathDirection* direction = nullptr);

  // Connects the end of each profile to the start of the segment with this rank. By default (0), profiles stay open.
  void CloseProfileAtRank(int rank) { _ClosingRank = rank; }

  // Segments shorter than the resolution get no edges. Returns 1 if there are no edges at all.
  [[nodiscard]] HRESULT Run(ZEOBody*& body);

 private:
  struct Profile {
    ZEOVertex* vertex;
    ZEORawColldouble angles, lengths;
    std::optional<ZEOMathDirection> direction;
  };

  HRESULT ComputeTangent(const Profile& profile, ZEOMathDirection& tangent);
  HRESULT GetTangentsOfGuide(const ZEOVertex& vertex, ZEOListValZEOMathDirection& tangents);
  HRESULT BuildProfile(const Profile& profile, const ZEOMathDirection& tangent, ZEOListPtrZEOCell& edges);

  const ZEOBody& _Guide;
  ZEOMathDirection _Direction;
  ZEOQDPolyBasicToolKit _ToolKit;
  double _SquareResolution;
  ZEOTopMathEvalToolKit _EvalToolKit;
  int _ClosingRank = 0;
  std::vector<Profile> _Profiles;
};
