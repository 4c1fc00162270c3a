#include "WQ2CLAMP/ZEOKVXUnknown.h"

ZEOKVXUnknown::~ZEOKVXUnknown() = default;
