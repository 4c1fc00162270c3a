#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"

class ZEOError;

// A place where something is wrong, by bodies that were made to show it.
struct ZEOQDPolyErrorLocation {
  ZEOListPtrZEOBody first, second;
};

// What an error says, by ids of messages.
struct ZEOQDPolyReason {
  const char* id;
  const char* atLocations = nullptr;  // Where more is known of the places than of the whole.
  const char* operation = nullptr;    // Whose failure it is: "Sculpting failed" stands before the reason.
  const char* catalogue = "QDPolyOperators";
};

// The error shows these places; their bodies stay in the factory for whoever reads it.
ZEO_OPERATORS_API ZEOError* ZEOQDPolyCreateError(const ZEOQDPolyReason& reason,
                                                 const std::vector<ZEOQDPolyErrorLocation>& locations);
// Whether the error, or one of the places that it shows, says why something failed.
ZEO_OPERATORS_API bool ZEOQDPolyHasReason(const ZEOError* error);
// When nobody gets to see the error, they go with it.
ZEO_OPERATORS_API void ZEOQDPolyRemoveLocations(const ZEOError* dropped);

// Takes the error of a step, if there is one, and answers it in the words of the operator that the step belongs to,
// with the places that it shows. The name of an operation stands before the step's reason, another message in its
// place.
ZEO_OPERATORS_API ZEOError* ZEOQDPolyExplainError(ZEOError* ofStep, const char* messageId, const char* catalogue);
