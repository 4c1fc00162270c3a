#pragma once

#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "framework/ZEOQDPolyVariables.h"

// Saves a body in the folder for captures if variables of the environment request it.
inline void PolyWireCapture(ZEOBody* body, const char* name, ZEOSoftwareConfiguration* configuration) {
  const char* const folder = ZEOQDPolyVariables::Skeleton_FolderToCapture;
  if (!folder || !ZEOQDPolyVariables::Skeleton_ActivateDbg) return;
  ZEOQDPolyBodyDebugUtilities::SaveBodyPHIntoPolyFile(folder, name, body, configuration);
}
