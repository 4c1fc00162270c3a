#pragma once

// Includes all geometry that a cell can have: points, curves and surfaces, exact and polyhedral, with their parameters.

#include "ZEOGeometricObjects/ZEOCrvParam.h"
#include "ZEOGeometricObjects/ZEOCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOGeometry.h"
#include "ZEOGeometricObjects/ZEOPoint.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
