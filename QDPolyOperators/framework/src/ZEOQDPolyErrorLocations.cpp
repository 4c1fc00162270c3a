#include "framework/ZEOQDPolyErrorLocations.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOKVXDiagnosis.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

void ZEOQDPolyRemoveLocations(const ZEOError* dropped) {
  constexpr int First = 9216, Last = 9218;
  const auto* error = dynamic_cast<const ZEOTopOpInError*>(dropped);
  if (!error || error->GetId() < First || error->GetId() > Last) return;
  for (const ZEOKVXDiagnosis* diagnosis : error->GetDiagnosisList()) {
    ZEOListPtrZEOBody bodies, second;
    diagnosis->GetLocation(bodies, second);
    bodies.Append(second);
    for (ZEOBody* body : bodies) body->GetContainer()->Remove(body);
  }
}
