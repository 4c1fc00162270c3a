#pragma once

// Bodies, their domains and cells, and the walks around them.

#include "ZEOQDModelInterfaces/ZEOBody.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEOCellHashTable.h"
#include "ZEOQDModelInterfaces/ZEOCellIterators.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"
#include "ZEOQDModelInterfaces/ZEOTopObject.h"
