#include "framework/ZEOQDPolyWorkingObjects.h"

#include <algorithm>
#include <utility>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"

namespace {

// The innermost run of this thread. Outside runs, nothing is listed, so a member of an operator may be created, used
// and destroyed on different threads.
thread_local ZEOQDPolyWorkingObjects::Run* currentRun = nullptr;

}  // namespace

ZEOQDPolyWorkingObjects::Run::Run() : _Outer(std::exchange(currentRun, this)) {}
ZEOQDPolyWorkingObjects::Run::~Run() { currentRun = _Outer; }

ZEOQDPolyWorkingObjects::~ZEOQDPolyWorkingObjects() {
  RemoveAll();
  for (Run* run = currentRun; run; run = run->_Outer) std::erase(run->_Holders, this);
}

void ZEOQDPolyWorkingObjects::Hold(ZEOIKVXObject& object) {
  _Objects.Append(&object);
  if (!currentRun) return;
  auto& holders = currentRun->_Holders;
  if (std::ranges::find(holders, this) == holders.end()) holders.push_back(this);
}

void ZEOQDPolyWorkingObjects::Forget(ZEOIKVXObject& object) {
  _Objects.Remove(&object);
  if (!currentRun) return;
  for (ZEOQDPolyWorkingObjects* holder : currentRun->_Holders) holder->_Objects.Remove(&object);
}

void ZEOQDPolyWorkingObjects::RemoveAll() {
  for (int position = _Objects.Size(); position > 0; --position) {
    ZEOIKVXObject* object = _Objects[position];
    object->GetContainer()->Remove(object);
  }
  _Objects.RemoveAll();
}
