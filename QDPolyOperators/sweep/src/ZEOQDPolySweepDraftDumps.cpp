// The dumps of the swept draft, and what it shows if variables of the environment ask for it.

#include "QDPolyBodyServices/ZEOQDPolyProfileBodyBuilder.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySweepDraftTopExt.h"
#include "ZEOSysTS/ZEOUnicodeString.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBisectorPlane.h"

using Ext = ZEOQDPolySweepDraftTopExt;
using Constraint = ZEOQDPolySweepDraftPlanarProfileConstraint;

// Writes the input of the operator: the guide, the plane or direction, the profiles, strips and
// constraints, and the modes. It goes by the options rather than by results, apart from the
// bisector planes, which are computed on the spot.
void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 32, "#     ZEOQDPolySweepDraft         ", GetSoftwareConfiguration());
  const auto dumpStrip = [&](const char* side, double angle, double length) {
    out << "    Side = " << side << "  Angle (radian) = " << angle << "  (degrees) = " << angle * ZEORadianToDegree
        << "  Length = " << length << "\n";
  };
  const auto dumpProfile = [&](const char* title, const Profile& profile) {
    out << title << "\n";
    for (ZEOVertex* vertex : profile.vertices) out << "    Vertex = " << ZEOQDPolyNameAndTag{vertex} << "\n";
    for (int k = 1; k <= profile.GetNbStrips(); ++k) {
      // The sign of the angle is written as a side and the angle itself without sign, so -0.1
      // appears as RIGHT with 0.1. An angle of zero counts as LEFT.
      dumpStrip(profile.angles[k] < 0 ? "RIGHT" : "LEFT", std::fabs(profile.angles[k]), profile.lengths[k]);
    }
  };
  out << "  * Guide Body  = " << ZEOQDPolyNameAndTag{&_Guide} << "\n";
  // Only a plane from the client is written in full. Without one, just the normal matters, as the
  // draft direction.
  if (options.clientPlane) {
    out << "  Reference Plane  = " << _ProfilePlane << "\n";
  } else {
    out << "  Draft Direction  = " << _ProfilePlane.GetNormal() << "\n";
  }
  out << "  Journal Info Per Strip : on Faces = " << ZEOQDPolyTrueFalse(_HasJournalInfoOnFaces)
      << "  on Side Edges = " << ZEOQDPolyTrueFalse(_HasJournalInfoOnSideEdges) << "\n"
      << "  Volume Closure = " << ZEOQDPolyTrueFalse(options.volumeClosure)
      << "  Ribbon Starting Rank = " << options.ribbonStartingRank << "\n";
  if (options.globalProfile) dumpProfile("  Global Profile", *options.globalProfile);
  for (const Profile& profile : options.localProfiles) dumpProfile("  Local Profile", profile);
  // This call does more than write: with a value above 1 it also builds bodies, so a dump then
  // adds to the model.
  if (ZEOQDPolyVariables::PolySweepDraft_ComputeBisectorPlanes > 0) DumpBisectorPlanes(out);
  if (options.bodyOfVertices) out << "  Body of Vertices = " << ZEOQDPolyNameAndTag{options.bodyOfVertices} << "\n";
  for (const auto& [side, angle, value, isUpToPlane] : options.strips) {
    out << (isUpToPlane ? "  Strip Up To Plane" : "  Strip With Length") << "\n";
    // These strips name their side themselves, so the angle keeps its sign here, unlike in the
    // profiles. The value is labelled as a length for strips up to a plane as well.
    dumpStrip(side == ZEOSideRight ? "RIGHT" : side == ZEOSideLeft ? "LEFT" : "UNEXPECTED", angle, value);
  }
  out << "  Planar Profile Mode = " << ZEOQDPolyTrueFalse(options.planarProfileMode) << "\n";
  for (const Constraint& constraint : options.constraints) {
    out << "  Planar Constraint : Wire = " << ZEOQDPolyNameAndTag{constraint.wire}
        << "  Extremity = " << constraint.extremity << "  Plane = " << constraint.plane
        << "  Deviation Angle = " << constraint.deviationAngle << "\n";
  }
  out << "  Cone Envelope = " << ZEOQDPolyTrueFalse(options.coneEnvelope)
      << "  Rounded Mode = " << ZEOQDPolyTrueFalse(options.roundedMode)
      << "  Skeleton Mode = " << ZEOQDPolyTrueFalse(options.skeletonMode) << "\n";
  // The return leaves out the rest of the dump, so output that doesn't depend on a target has to
  // be written above it.
  if (!options.target) return;
  out << "  Extrapolation beyond Target = " << ZEOQDPolyNameAndTag{options.target}
      << (options.extrapolatesByExtrusion ? "  by Extrusion" : "  by the Last Angle")
      << (options.optimizedExtrapolation ? "  Optimized" : "  Basic") << "\n";
}

namespace {

// Writes ten edges per line.
void DumpBoundary(ZEOKVXOutput& out, const Ext::Boundary& boundary) {
  const int count = boundary.Size();
  out << count << " edges, with the result on "
      << (boundary.side == ZEOSideLeft    ? "their left"
          : boundary.side == ZEOSideRight ? "their right"
                                          : "an unknown side");
  for (int k = 1; k <= count; ++k) {
    // Edges count from 1, and a new line starts before edges 1, 11, 21 and so on: twelve edges
    // give a line of ten and a line of two. The sign shows whether the edge is used along its own
    // orientation.
    out << (k % 10 == 1 ? "\n     " : "") << (boundary.orientations[k] == 1 ? " +" : " -")
        << boundary.cells[k]->GetTag();
  }
  out << "\n";
}

}  // namespace

// Writes what is in _Outputs, so it is meaningful only after a run. The closure option chooses
// which half of the extremities is shown, the closure faces or the edges.
void Ext::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  if (options.volumeClosure) {
    for (const Extremity& extremity : _Outputs.extremities) {
      out << "  Closure Face at " << ZEOQDPolyNameAndTag{extremity.guideVertex} << " = "
          << ZEOQDPolyNameAndTag{extremity.closureFace} << "\n";
    }
  } else {
    // Without closure the result has free boundaries: one on the side of the guide's reference,
    // one opposite, and one from each extremity.
    out << "  Reference Boundary : ";
    DumpBoundary(out, _Outputs.referenceBoundary);
    out << "  Opposite Boundary : ";
    DumpBoundary(out, _Outputs.oppositeBoundary);
    for (const Extremity& extremity : _Outputs.extremities) {
      out << "  Boundary from " << ZEOQDPolyNameAndTag{extremity.guideVertex} << " : ";
      DumpBoundary(out, extremity.edges);
    }
  }
  if (!options.target) return;
  const HRESULT status = _Outputs.extrapolationStatus;
  // Negative codes share one word, while the others are written by name. The faces of the
  // extrapolation follow on the same line.
  out << "  Extrapolation Status = " << (status < 0 ? "FAILED" : ZEOQDPolyCodeName(status));
  for (const ZEOCell* face : _Outputs.extrapolationFaces) out << " " << ZEOQDPolyNameAndTag{face};
  out << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// Debug output that environment variables request

// Writes the bisector plane at each vertex with a profile of its own. If PolySweepDraft_ComputeBisectorPlanes is
// greater than 1, the planes are also kept as bodies.
void Ext::DumpBisectorPlanes(ZEOKVXOutput& out) {
  const ZEOMathDirection direction(_ProfilePlane.GetNormal());
  int rank = 0;
  for (const Profile& profile : options.localProfiles) {
    for (ZEOVertex* vertex : profile.vertices) {
      ZEOMathPlane plane;
      double halfAngle = 0;
      // A vertex whose plane can't be computed is left out without a message, and the dump goes on
      // with the next one.
      if (ZEOComputeBisectorPlaneFromQDPolyWire(GetSoftwareConfiguration(), &_Guide, vertex, direction, plane,
                                                halfAngle) < 0) {
        continue;
      }
      out << "    Bisector Plane at " << ZEOQDPolyNameAndTag{vertex} << " = " << plane
          << "  Angle (degrees) = " << halfAngle * ZEORadianToDegree << "\n";
      // Counts across all local profiles and only where a plane was found, so the names of the
      // bodies are numbered without gaps: BisectorBody_1, BisectorBody_2 and so on.
      ++rank;
      // DumpExt calls this method only for values above 0, so the test separates 1, which only
      // writes, from the values that also build bodies.
      if (ZEOQDPolyVariables::PolySweepDraft_ComputeBisectorPlanes == 1) continue;
      ZEOBody* body = nullptr;
      _ToolKit.BuildPlanarBody(*_PolyFactory.CreatePlane(plane), body);
      ZEOBodyPutName(body, ZEOUnicodeString("BisectorBody_") + ZEOUnicodeString(std::to_string(rank).c_str()));
    }
  }
}

// Draws the profiles at the vertices where they hold, and the paths of ends that stay in planes. If
// ZEOQDPolySweepDraft_CreateDbgProfileBody is greater than 2, the bodies are kept, otherwise until the next run.
void Ext::BuildDebugBodies(const ZEOQDPolySweepDraftProfileMaster& master) {
  ZEOQDPolyProfileBodyBuilder builder(master.GetWireBody(), ZEOMathDirection(_ProfilePlane.GetNormal()), _PolyFactory,
                                      GetSoftwareConfiguration());
  // Holds the direction of the bisector at each vertex where one could be derived from its vector.
  // Other vertices are missing, and addProfile passes null for them.
  std::unordered_map<const ZEOVertex*, ZEOMathDirection> directionAt;
  for (const Bisector& bisector : master.GetBisectors()) {
    ZEOMathDirection direction;
    if (Engine::ComputeDirectionFromPlaneVector(_ProfilePlane, bisector.direction, direction))
      directionAt[bisector.vertex] = direction;
  }
  const auto addProfile = [&](ZEOVertex& vertex, const Profile& profile) {
    const auto found = directionAt.find(&vertex);
    // The builder gets a pointer into the map, so directionAt must stay alive and unchanged until
    // the builder has run.
    builder.AppendVertexProfile(vertex, profile.angles, profile.lengths,
                                found == directionAt.end() ? nullptr : &found->second);
  };
  for (const Profile& profile : _Profiles.toShow) {
    for (ZEOVertex* vertex : profile.vertices) addProfile(*vertex, profile);
  }
  // A profile without vertices of its own can't be placed by the loop above. It is drawn at each
  // vertex that has a bisector, but only if there are no other profiles to show.
  if (_Profiles.toShow.empty() && _Profiles.everywhere) {
    for (const Bisector& bisector : master.GetBisectors()) addProfile(*bisector.vertex, *_Profiles.everywhere);
  }
  const auto hold = [this](ZEOBody* body) {
    // Only bodies added to _DebugBodies are under its control. With a value above 2 they are left
    // out of it and so stay in the model.
    if (ZEOQDPolyVariables::ZEOQDPolySweepDraft_CreateDbgProfileBody <= 2) _DebugBodies.Add(body);
  };
  ZEOBody* profiles = nullptr;
  if (builder.Run(profiles) == S_OK) hold(profiles);

  for (const Constraint& constraint : options.constraints) {
    ZEOListPtrZEOCell edges;
    ZEOVertex* before = nullptr;
    for (const Constraint::Target& target : constraint.targets) {
      // Each edge starts at the vertex where the one before ended, so the polyline is connected.
      // The first target only supplies a vertex: a profile of two strips has three targets and
      // gives two edges.
      ZEOVertex* const ends[] = {before, _ToolKit.BuildPolyVertexInSpace(target.point)};
      if (before) edges.Append(_ToolKit.BuildLinearEdgeBetweenPolyVertices(ends));
      before = ends[1];
    }
    // A constraint that has no targets, for example because its vertex lies on no wire of the
    // master, has no edges and gets no body.
    ZEOBody* polyline = edges.Size() > 0 ? CreateBodyFromListOfCells(edges) : nullptr;
    ZEOKVXDebug::PutColor(polyline, 0, 0, 15);
    hold(polyline);
  }
}
