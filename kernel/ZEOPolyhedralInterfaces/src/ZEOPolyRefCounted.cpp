/*
 * Gives the destructor of the reference-counted base class its single definition.
 */
#include "ZEOPolyhedralInterfaces/ZEOPolyRefCounted.h"

ZEOPolyRefCounted::~ZEOPolyRefCounted() = default;
