#pragma once

// Operators on exact geometry, and the few on topology that serve exact and polyhedral bodies alike.

#include "ZEOQDOperatorsInterfaces/ZEOExactBodies.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactDistances.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactRecognition.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactSolids.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactWires.h"
