#pragma once

// The dictionary then knows the object by which those who cannot link to this library create its operators.
void ZEOQDPolyRegisterOperItfBldr();
