#pragma once

// Registers in the dictionary the object that creates operators for code that can't link to this library.
void ZEOQDPolyRegisterOperItfBldr();
