#include "ZEOTopologicalObjects/ZEOKVXTQBScaleManager.h"

#include <algorithm>
#include <ranges>
#include <vector>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXStream.h"
#include "ZEOTopologicalObjects/ZEOCloneManager.h"

namespace {

thread_local double replayScale = 1.0;

// Copies all objects of the factory. Returns an error if that isn't possible.
ZEOError* Copy(ZEOGeoFactory& factory, ZEOTransfoManager& copier) {
  ZEOListPtrZEOIKVXObject objects;
  factory.GetObjects(objects);
  for (ZEOIKVXObject* object : objects) copier.Add(object);
  try {
    return copier.Run() == 0 ? nullptr : new ZEOError("TopOpIntNotImplemented", "ZEOTopologicalOperators");
  } catch (ZEOError* error) {
    return error;
  }
}

// Gives the copies the tags of their originals. First moves them to free tags above all others, so that none blocks
// another. The newest copy is moved last and gets its final tag first: thus the next object in the factory gets the
// lowest tag possible.
void TakeOverTags(ZEOGeoFactory& factory, ZEOGeoFactory& copies, const ZEOTransfoManager& copier) {
  ZEOGeoFactoryProtected& target = *ZEOGeoFactoryProtected::GetFactoryProtectedInterface(&copies);
  const unsigned int lastTag =
      std::max(ZEOGeoFactoryProtected::GetFactoryProtectedInterface(&factory)->GetLastTag(), target.GetLastTag());
  std::vector<std::pair<ZEOIKVXObject*, unsigned int>> moved;
  ZEOListPtrZEOIKVXObject objects;
  factory.GetObjects(objects);
  for (const ZEOIKVXObject* object : objects) {
    ZEOIKVXObject* copy = copier.ReadImage(object);
    if (copy && copy->GetTag() != object->GetTag()) moved.push_back({copy, object->GetTag()});
  }
  std::ranges::sort(moved, {}, [](const auto& entry) { return entry.first->GetTag(); });
  unsigned int free = lastTag;
  for (const auto& [copy, tag] : moved) target.SetTag(copy, ++free);
  for (const auto& [copy, tag] : moved | std::views::reverse) target.SetTag(copy, tag);
}

}  // namespace

ZEOKVXTQBScaleManager::ZEOKVXTQBScaleManager() : _Ratio(replayScale) {}
ZEOKVXTQBScaleManager::ZEOKVXTQBScaleManager(double ratio) : _Ratio(ratio) {}

ZEOKVXTQBScaleManager::~ZEOKVXTQBScaleManager() { ForgetCopy(); }

void ZEOKVXTQBScaleManager::ForgetCopy() {
  _Copier.reset();
  if (_OwnsScaledFactory) ZEOCloseKVXContainer(_ScaledFactory);
  _ScaledFactory = nullptr;
  _OwnsScaledFactory = false;
}

void ZEOKVXTQBScaleManager::SetReplayScale(double ratio) { replayScale = ratio; }

void ZEOKVXTQBScaleManager::SetFactory(ZEOGeoFactory* factory) { _Factory = factory; }

unsigned char ZEOKVXTQBScaleManager::ApplyScale(ZEOError** error) {
  if (error) *error = nullptr;
  ForgetCopy();
  if (_Ratio == 1.0 || !_Factory) return 0;

  // The tolerances are scaled with the model, so that the replay makes the same decisions.
  const ZEOTolerance& tolerance = _Factory->GetTolerance();
  const double resolution = _Ratio * tolerance.GetResolution();
  _ScaledFactory = ZEOCreateKVXContainer(resolution);
  _OwnsScaledFactory = true;
  ZEOGeoFactoryProtected::GetFactoryProtectedInterface(_ScaledFactory)
      ->SetTolerance(ZEOTolerance(resolution, _Ratio * tolerance.ModelSize()));
  _Copier =
      std::make_unique<ZEOTransfoManager>(ZEOMathTransformation(ZEOMathPoint(), _Ratio), _ScaledFactory, 10, nullptr);
  if (ZEOError* failure = Copy(*_Factory, *_Copier)) {
    ForgetCopy();
    if (!error) ZEOError::Throw(failure, __FILE__, __LINE__);
    *error = failure;
    return 0;
  }
  TakeOverTags(*_Factory, *_ScaledFactory, *_Copier);
  if (ZEOKVXStream::CloseTogether(_Factory, _ScaledFactory)) _OwnsScaledFactory = false;
  return 1;
}

HRESULT ZEOKVXTQBScaleManager::GetMathTransformation(ZEOMathTransformation& scaling) const {
  scaling = _Ratio == 1.0 ? ZEOMathTransformation() : ZEOMathTransformation(ZEOMathPoint(), _Ratio);
  return _Ratio == 1.0 ? S_FALSE : S_OK;
}

ZEOIKVXObject* ZEOKVXTQBScaleManager::ReadImage(ZEOIKVXObject* object) const {
  return _Copier && object ? _Copier->ReadImage(object) : object;
}
