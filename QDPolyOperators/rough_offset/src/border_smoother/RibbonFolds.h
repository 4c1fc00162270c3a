#pragma once

#include <vector>

class ZEOBody;
class ZEOTolerance;

// Returns whether a ribbon folds back so sharply that it overlaps itself or, beside a common edge, one of these
// surfaces.
bool IsRibbonFolded(const ZEOBody& ribbon, const std::vector<const ZEOBody*>& surfaces, const ZEOTolerance& tolerance);
