#include "framework/ZEOQDPolyWorkingObjects.h"

#include <algorithm>
#include <utility>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"

namespace {

// Those to which something was added during the innermost run of this thread. The list ends with the run, so a member
// of an operator may be made, used and destroyed on different threads.
thread_local std::vector<ZEOQDPolyWorkingObjects*> holders;

}  // namespace

ZEOQDPolyWorkingObjects::Run::Run() : _OuterHolders(std::exchange(holders, {})) {}
ZEOQDPolyWorkingObjects::Run::~Run() { holders = std::move(_OuterHolders); }

ZEOQDPolyWorkingObjects::~ZEOQDPolyWorkingObjects() {
  RemoveAll();
  std::erase(holders, this);
}

void ZEOQDPolyWorkingObjects::Hold(ZEOIKVXObject& object) {
  if (std::ranges::find(holders, this) == holders.end()) holders.push_back(this);
  _Objects.Append(&object);
}

void ZEOQDPolyWorkingObjects::ReleaseEverywhere(ZEOIKVXObject* object) {
  for (ZEOQDPolyWorkingObjects* holder : holders) holder->_Objects.Remove(object);
}

void ZEOQDPolyWorkingObjects::RemoveAll() {
  for (int position = _Objects.Size(); position > 0; --position) {
    ZEOIKVXObject* object = _Objects[position];
    object->GetContainer()->Remove(object);
  }
  _Objects.RemoveAll();
}
