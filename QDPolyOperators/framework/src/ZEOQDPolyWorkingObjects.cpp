#include "framework/ZEOQDPolyWorkingObjects.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"

void ZEOQDPolyWorkingObjects::RemoveAll() {
  for (int position = _Objects.Size(); position > 0; --position) {
    ZEOIKVXObject* object = _Objects[position];
    object->GetContainer()->Remove(object);
  }
  _Objects.RemoveAll();
}
