#pragma once

#include "MeshCurves.h"

struct RoughOffsetCapture;

// Writes mesh curves as thin triangles, which every viewer of meshes shows, while the smoother is being debugged. What
// fails is lost without a word.
void SaveMeshCurvesToObj(const RoughOffsetCapture& file, const MeshCurves& curves, const std::vector<MeshCurve>& saved);
// What joins their points with the places on the input's border from which they come.
void SaveMCCouplingToObj(const RoughOffsetCapture& file, const MeshCurves& curves, const std::vector<MeshCurve>& saved);
// The cutting surface.
void SaveCuttingQuadsToObj(const RoughOffsetCapture& file, const MeshCurves& curves);
// The offset mesh without its crumbs.
void SaveOffsetMeshToObj(const RoughOffsetCapture& file, const MeshCurves& curves);
