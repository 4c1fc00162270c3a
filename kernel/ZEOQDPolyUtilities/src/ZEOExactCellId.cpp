/*
 * Defines the destructor that the header only declares.
 */
#include "ZEOQDPolyUtilities/ZEOExactCellId.h"

ZEOExactCellId::~ZEOExactCellId() = default;
