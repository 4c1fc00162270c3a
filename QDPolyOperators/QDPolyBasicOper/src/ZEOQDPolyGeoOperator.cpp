/*
 * Lets an operator of the geometric framework be driven through its extension, which supplies the
 * id, the configuration and the scale manager's place and does the actual computing.
 */
#include "QDPolyBasicOper/ZEOQDPolyGeoOperator.h"

#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "framework/ZEOQDPolyTransaction.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

ZEOQDPolyGeoOperator::ZEOQDPolyGeoOperator(ZEOGeoFactory& factory, ZEOQDPolyOperGeoExt& extension)
    : ZEOKVXOperator(factory, &extension), _Extension(extension) {}

ZEOQDPolyGeoOperator::~ZEOQDPolyGeoOperator() = default;

const ZEOString* ZEOQDPolyGeoOperator::GetOperatorId() { return _Extension.GetOperatorId(); }

ZEOSoftwareConfiguration* ZEOQDPolyGeoOperator::GetSoftwareConfiguration() const {
  return &_Extension.GetSoftwareConfiguration();
}

void ZEOQDPolyGeoOperator::SetKVXTQBScaleManager(ZEOKVXTQBScaleManager* manager) {
  _Extension.SetKVXTQBScaleManager(manager);
}

int ZEOQDPolyGeoOperator::RunOperator() {
  // Both locals live until the return, so the extension's whole run happens within their scope.
  const ZEOQDPolyTransaction trace(_Extension);
  const ZEOQDPolyWorkingObjects::Run run;
  return _Extension.RunOperator();
}
