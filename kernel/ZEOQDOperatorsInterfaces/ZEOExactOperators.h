#pragma once

// Operators on exact geometry, and a few on topology for both exact and polyhedral bodies.

#include "ZEOQDOperatorsInterfaces/ZEOExactBodies.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactDistances.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactRecognition.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactWires.h"
