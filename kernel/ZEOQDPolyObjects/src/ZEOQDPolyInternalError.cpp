/*
 * Passes a number and two fixed names to the ZEOError base.
 */
#include "ZEOQDPolyObjects/ZEOQDPolyInternalError.h"

ZEOQDPolyInternalError::ZEOQDPolyInternalError(int number)
    : ZEOError(number, "QDPolyInternalError", "QDPolyOperators") {}

ZEOQDPolyInternalError::~ZEOQDPolyInternalError() = default;
