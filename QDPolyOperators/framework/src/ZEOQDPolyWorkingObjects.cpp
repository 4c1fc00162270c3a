#include "framework/ZEOQDPolyWorkingObjects.h"

#include <vector>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"

namespace {

// All that live on this thread, the oldest first; those of the innermost run begin at runStart.
thread_local std::vector<ZEOQDPolyWorkingObjects*> holders;
thread_local std::size_t runStart = 0;

}  // namespace

ZEOQDPolyWorkingObjects::Run::Run() : _Outer(std::exchange(runStart, holders.size())) {}
ZEOQDPolyWorkingObjects::Run::~Run() { runStart = _Outer; }

ZEOQDPolyWorkingObjects::ZEOQDPolyWorkingObjects() { holders.push_back(this); }

ZEOQDPolyWorkingObjects::~ZEOQDPolyWorkingObjects() {
  RemoveAll();
  std::erase(holders, this);
}

void ZEOQDPolyWorkingObjects::ReleaseEverywhere(ZEOIKVXObject* object) {
  for (std::size_t k = runStart; k < holders.size(); ++k) holders[k]->_Objects.Remove(object);
}

void ZEOQDPolyWorkingObjects::RemoveAll() {
  for (int position = _Objects.Size(); position > 0; --position) {
    ZEOIKVXObject* object = _Objects[position];
    object->GetContainer()->Remove(object);
  }
  _Objects.RemoveAll();
}
