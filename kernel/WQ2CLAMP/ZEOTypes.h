#pragma once

#include <cstdint>

#include "ZEOSysTS/ZEOExport.h"

// Result codes: 0 is success, 1 means nothing to do or no result, below 0 is failure. A call without a result leaves
// numbers as the caller has set them, empties lists, and sets new objects to null.
using HRESULT = std::int32_t;

inline constexpr HRESULT S_OK = 0;
inline constexpr HRESULT S_FALSE = 1;
inline constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005u);
inline constexpr HRESULT E_INVALIDARG = static_cast<HRESULT>(0x80070057u);

using ZEOBoolean = unsigned char;

inline constexpr ZEOBoolean TRUE = 1;
inline constexpr ZEOBoolean FALSE = 0;

// Throws the error for a position outside a list or array.
[[noreturn]] ZEO_KERNEL_API void ZEOKVXOutOfRange();
