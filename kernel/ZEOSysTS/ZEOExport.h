#pragma once

// Marks what a shared library exports. Everything else is hidden.
#define ZEO_KERNEL_API __attribute__((visibility("default")))
#define ZEO_OPERATORS_API __attribute__((visibility("default")))
