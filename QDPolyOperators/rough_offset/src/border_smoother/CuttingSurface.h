#pragma once

#include <functional>

#include "MeshCurves.h"

// The steps from the border of the input to closed curves on the offset mesh.

// Returns the face of the input body on which a border bar of the input mesh lies.
using FaceOfBar = std::function<const void*(int from, int to)>;

// Finds the borders of the input and builds the cutting surface: quads that stand on the borders, and extend from
// slightly below the offset to slightly above it. With `getFace`, the surface may have sharp corners between faces.
// Returns E_FAIL if a border can't be closed.
ZEO_OPERATORS_API HRESULT ComputeCuttingSurface(MeshCurves& curves, double voxelSize, const FaceOfBar& getFace = {});

// The curves along one border, in the direction of the border, and sorted by where they begin on it.
using BorderCurves = std::vector<MeshCurve>;

// Finds the lines where the cutting surface passes through the offset mesh. Most borders have one closed curve. Curves
// are open where the offset surface ends, and where other parts of the input are nearer.
ZEO_OPERATORS_API std::vector<BorderCurves> ComputeMeshCurvePoints(MeshCurves& curves);

// Joins the open curves of each border over the offset mesh to closed ones, stores them in `curves`, and removes their
// intersections.
ZEO_OPERATORS_API HRESULT HealMeshCurves(MeshCurves& curves, std::vector<BorderCurves> curvesOfBorders);
