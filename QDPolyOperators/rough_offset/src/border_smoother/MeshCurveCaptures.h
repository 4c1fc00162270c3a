#pragma once

#include <string>

#include "MeshCurves.h"

// Writes mesh curves as thin triangles, which every viewer of meshes shows, while the smoother is being debugged. The
// folder ends with a separator. What fails is lost without a word.
void SaveMeshCurvesToObj(const std::string& folder, const std::string& fileName, const MeshCurves& curves,
                         const std::vector<MeshCurve>& saved);
// What joins their points with the places on the input's border from which they come.
void SaveMCCouplingToObj(const std::string& folder, const std::string& fileName, const MeshCurves& curves,
                         const std::vector<MeshCurve>& saved);
