#include "framework/ZEOQDPolyErrorLocations.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

void ZEOQDPolyRemoveLocations(const ZEOError* dropped) {
  constexpr int WithBodies[] = {9216, 9217, 9218, 9233};
  const auto* error = dynamic_cast<const ZEOTopOpInError*>(dropped);
  if (!error || std::ranges::count(WithBodies, error->GetId()) == 0) return;
  for (const ZEOKVXDiagnosis* diagnosis : error->GetDiagnosisList()) {
    ZEOListPtrZEOBody bodies, second;
    diagnosis->GetLocation(bodies, second);
    bodies.Append(second);
    for (ZEOBody* body : bodies) body->GetContainer()->Remove(body);
  }
}
