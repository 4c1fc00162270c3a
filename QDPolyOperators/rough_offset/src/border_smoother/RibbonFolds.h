#pragma once

#include <vector>

class ZEOBody;
class ZEOTolerance;

// Whether a ribbon folds back so sharply that it lies on itself or, beside a common edge, on one of these surfaces.
bool IsRibbonFolded(const ZEOBody& ribbon, const std::vector<const ZEOBody*>& surfaces, const ZEOTolerance& tolerance);
