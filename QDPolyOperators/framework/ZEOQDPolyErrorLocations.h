#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOError.h"

// A location of an error, shown by bodies that were made for this.
struct ZEOQDPolyErrorLocation {
  ZEOListPtrZEOBody first, second;
};

// The text of an error, by ids of messages.
struct ZEOQDPolyReason {
  const char* id;
  const char* atLocations = nullptr;  // message for the locations; null for the one of the error
  // Name of the operation that failed, as in "Sculpting failed". It is written before the reason.
  const char* operation = nullptr;
  const char* catalogue = "QDPolyOperators";
};

// Creates an error that shows these locations. Their bodies stay in the factory for readers of the error.
ZEO_OPERATORS_API ZEOError* ZEOQDPolyCreateError(const ZEOQDPolyReason& reason,
                                                 const std::vector<ZEOQDPolyErrorLocation>& locations);
// Returns whether the error, or one of the locations that it shows, gives a reason for the failure.
ZEO_OPERATORS_API bool ZEOQDPolyHasReason(const ZEOError* error);
// Removes the bodies that show where an error is. For errors that are dropped.
ZEO_OPERATORS_API void ZEOQDPolyRemoveLocations(const ZEOError* dropped);

// Holds the error of the last attempt. Unless it is detached, the bodies that show its locations are removed with it.
class ZEOQDPolyErrorOfAttempt : private ZEORef<ZEOError> {
 public:
  ZEOQDPolyErrorOfAttempt() = default;
  ZEOQDPolyErrorOfAttempt(const ZEOQDPolyErrorOfAttempt&) = delete;
  ZEOQDPolyErrorOfAttempt& operator=(const ZEOQDPolyErrorOfAttempt&) = delete;
  ~ZEOQDPolyErrorOfAttempt() { Reset(); }

  void Reset(ZEOError* error = nullptr) {
    ZEOQDPolyRemoveLocations(Get());
    ZEORef::Reset(error);
  }
  using ZEORef::Detach;
  using ZEORef::operator->;
  using ZEORef::operator bool;
};

// Takes the error of a step, which may be null, and returns it with the message of the operator to which the step
// belongs, and with the same locations. The name of an operation is written before the step's reason. Any other message
// replaces the reason.
ZEO_OPERATORS_API ZEOError* ZEOQDPolyExplainError(ZEOError* ofStep, const char* messageId, const char* catalogue);
