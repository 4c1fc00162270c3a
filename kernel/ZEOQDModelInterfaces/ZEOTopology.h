#pragma once

// Includes the headers of bodies, domains and cells, and of the iterators around cells.

#include "ZEOQDModelInterfaces/ZEOBody.h"
#include "ZEOQDModelInterfaces/ZEOCell.h"
#include "ZEOQDModelInterfaces/ZEOCellHashTable.h"
#include "ZEOQDModelInterfaces/ZEOCellIterators.h"
#include "ZEOQDModelInterfaces/ZEODomain.h"
#include "ZEOQDModelInterfaces/ZEOTopObject.h"
