#include "framework/ZEOQDPolyErrorLocations.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

// Other diagnoses show bodies of the caller.
void ZEOQDPolyRemoveLocations(const ZEOError* dropped) {
  constexpr int WithOwnBodies[] = {9204, 9205, 9217, 9218, 9232, 9233, 9246};
  const auto* error = dynamic_cast<const ZEOTopOpInError*>(dropped);
  if (!error) return;
  for (const ZEOKVXDiagnosis* diagnosis : error->GetDiagnosisList()) {
    if (std::ranges::count(WithOwnBodies, diagnosis->GetId()) == 0) continue;
    ZEOListPtrZEOBody bodies, second;
    diagnosis->GetLocation(bodies, second);
    bodies.Append(second);
    for (ZEOBody* body : bodies) body->GetContainer()->Remove(body);
  }
}
