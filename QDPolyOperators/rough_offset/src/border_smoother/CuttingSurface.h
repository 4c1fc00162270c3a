#pragma once

#include <functional>

#include "MeshCurves.h"

// The steps from the input's border to closed curves on the offset mesh.

// The face of the input body on which a border bar of the input mesh lies.
using FaceOfBar = std::function<const void*(int from, int to)>;

// Finds the borders of the input and stands quads on them. They rise to where the offset lies, less and more a few
// voxels. The surface may have corners
// between faces. E_FAIL when a border cannot be closed.
ZEO_OPERATORS_API HRESULT ComputeCuttingSurface(MeshCurves& curves, double voxelSize, const FaceOfBar& getFace = {});

// The curves along one border, in its direction and ordered by where they begin.
using BorderCurves = std::vector<MeshCurve>;

// Finds where the cutting surface passes through the offset mesh. Most borders have one closed curve; there are open
// ones where the offset surface ends, and where other parts of the input are nearer.
ZEO_OPERATORS_API std::vector<BorderCurves> ComputeMeshCurvePoints(MeshCurves& curves);

// Joins the open curves of each border over the offset mesh, into the closed ones of `curves`, and solves their
// intersections.
ZEO_OPERATORS_API HRESULT HealMeshCurves(MeshCurves& curves, std::vector<BorderCurves> curvesOfBorders);
