#pragma once

#include "MeshCurves.h"

struct RoughOffsetCapture;

// Writes mesh curves, for debugging. All these files have lines as thin triangles, which every mesh viewer shows.
// Errors are ignored.
void SaveMeshCurvesToObj(const RoughOffsetCapture& file, const MeshCurves& curves, const std::vector<MeshCurve>& saved);
// Writes the lines that join the points of the curves with the positions on the input's border to which they belong.
void SaveMCCouplingToObj(const RoughOffsetCapture& file, const MeshCurves& curves, const std::vector<MeshCurve>& saved);
// Writes the cutting surface.
void SaveCuttingQuadsToObj(const RoughOffsetCapture& file, const MeshCurves& curves);
// Writes the offset mesh without its crumbs.
void SaveOffsetMeshToObj(const RoughOffsetCapture& file, const MeshCurves& curves);
