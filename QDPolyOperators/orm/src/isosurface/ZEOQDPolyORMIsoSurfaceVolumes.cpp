#include "QDPolyBodyServices/ZEOQDPolyBodyDebugUtilities.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyHealingWithOverlay.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyIsClosed.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyWithVolumesConvertor.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOQDPolyORMIsoSurfaceTopExt.h"
#include "ZEOQDPolyORMVolumeTyper.h"
#include "framework/ZEOQDPolyVariables.h"
#include "orm/ZEOQDPolyORMHealingObserver.h"

// The polyhedral body of the iso-surface: closed, and in the partition with its volumes. It comes out sound; only where
// iso-nodes went onto the origin body it may have to be healed.

namespace {

ZEOKVXOutput& Trace() { return ZEOKVXOutput::GetOut(); }
bool IsDebugging() { return ZEOQDPolyVariables::PolyORMModel_ActivateDbg != nullptr; }

constexpr double HealingStart = 48, HealingEnd = 87;  // Of the progress.

}  // namespace

void ZEOQDPolyORMIsoSurfaceTopExt::SaveCapture(const char* name, ZEOPolyBody* body) const {
  const char* folder = ZEOQDPolyVariables::OrmModel_FolderToCaptureIsoSurface;
  if (IsDebugging() && folder) ZEOQDPolyBodyDebugUtilities::SavePolyBodyIntoPolyFile(folder, name, body);
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::BuildVolumes() {
  const HRESULT result = _Options.partitions ? BuildPartition() : BuildSolid();
  return result >= 0 && IsDebugging() ? CheckMaps() : result;
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::CheckIfReady() const {
  const HRESULT ready = ZEOPolyIsZEOBodyReady(_PolyBody.Get(), _Tolerance, 0, GetSoftwareConfiguration(), nullptr);
  if (ready < 0) Trace() << "FAILED to check the polyBody FullResult\n";
  return ready;
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::BuildSolid() {
  SaveCapture("visu_PolyBody_Vol.poly", _PolyBody.Get());
  const HRESULT ready = CheckIfReady();
  if (ready < 0) return ready;
  if (ready > 0) {
    if (IsDebugging()) {
      Trace() << "WARNING : PolyBody manifold after the subdividor, but still not BodyReady. Heal is used.\n";
    }
    if (SetProgressionValue(HealingStart) < 0 || HealWithOverlay(false) < 0) {
      Trace() << "FAILED to heal the polyBody\n";
      return E_FAIL;
    }
  }
  if (SetProgressionValue(HealingEnd) < 0) return E_FAIL;
  if (ZEOPolyBodyIsClosed::IsBodyClosed(_PolyBody.Get()) != 0) {
    Trace() << "FAILED : the isosurface PolyBody is not closed. Should never happen.\n";
    return E_FAIL;
  }
  return SetProgressionValue(89) < 0 ? E_FAIL : S_OK;
}

// Where only the border of the frozen parts is wanted, the normal ones are no volumes.
bool ZEOQDPolyORMIsoSurfaceTopExt::IsVolumeOfResult(int tag) const {
  const int type = tag % 6;
  if (type == ZEOORMUnknownVolume || type == ZEOORMOutsideDesignSpace) return false;
  return _Options.boundaryMode != 3 || (type != ZEOORMInside && type != ZEOORMOutside);
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::BuildPartition() {
  for (int i = 1; i <= _PolyBody->GetNbFaces(); ++i) {
    ZEOPolyFace* face = _PolyBody->GetFace(i);
    if (!_KeyOfPolyFace.Get(face)) {
      Trace() << "ERROR : Face not in map between polyFace and type. Face : " << face->GetCellTag() << "\n";
      return E_FAIL;
    }
    const ZEOQDPolyORMFaceKey& key = _Keys.Get(_KeyOfPolyFace.Get(face));
    if (IsVolumeOfResult(key.behind) && IsVolumeOfResult(key.front)) face->SetRelativeOrientation(0);
  }
  SaveCapture("visu_BeforePolyVolume.poly", _PolyBody.Get());
  const HRESULT ready = CheckIfReady();
  if (ready < 0) return ready;
  if (SetProgressionValue(HealingStart) < 0) return E_FAIL;
  if (ready > 0 && IsDebugging()) {
    Trace() << "WARNING : PolyBody not BodyReady. Heal is used to generate the polyVolumes. [Case 2]\n";
  }
  if (ready > 0 || ConvertIntoVolumes() < 0) {
    if (HealWithOverlay(true) < 0) {
      Trace() << "FAILED to heal the polyBody\n";
      return E_FAIL;
    }
  }
  return SetProgressionValue(HealingEnd) < 0 ? E_FAIL : S_OK;
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::ConvertIntoVolumes() {
  // Nothing parts the kinds of elements where the border of the whole model is wanted: there the groups alone count.
  const auto getNumber = [this](int tag) {
    return !IsVolumeOfResult(tag) ? 0 : _Options.boundaryMode == 1 ? tag / 6 + 1 : tag;
  };
  ZEOMapOfPtrToInt behind, front;
  for (ZEOMapOfPtrToInt::Iterator it(_KeyOfPolyFace); !it.End(); ++it) {
    const ZEOQDPolyORMFaceKey& key = _Keys.Get(it.GetData());
    behind.Set(it.GetKey(), getNumber(key.behind));
    front.Set(it.GetKey(), getNumber(key.front));
  }
  ZEOPolyBodyWithVolumesConvertor convertor;
  convertor.SetSoftwareConfiguration(GetSoftwareConfiguration());
  convertor.SetSides(behind, front);
  ZEOQDPolyORMHealingObserver origins;
  ZEORef<ZEOPolyBody> converted;
  if (convertor.Run(_PolyBody.Get(), nullptr, converted.Out(), &origins) < 0) {
    if (IsDebugging()) Trace() << "FAILED while creating the polyVolumes\nThe healing is used as a by-pass\n";
    return E_FAIL;
  }
  _FormerPolyBody = _PolyBody;
  _PolyBody = converted;
  if (UpdateMapsAfterHealing(origins) < 0) Trace() << "FAILED to update the maps after the VolumesConvertor.\n";
  SaveCapture("visu_AfterPolyVolume.poly", _PolyBody.Get());
  return UpdateMapPolyVolToOriginTagAndType(origins);
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::HealWithOverlay(bool withVolumes) {
  ZEOPolyBodyHealingWithOverlayVolumicOptions options;
  options.SetSoftwareConfiguration(GetSoftwareConfiguration());
  options.SetQDTolerance(_Tolerance);
  options.SetOverlayTolerance(_Tolerance.GetResolution());
  options.SetContactMode(1);
  if (_Options.partitions) {
    options.SetVolumePartition(1);
    options.SetKeepDividing(2, true);
    options.SetMinSpacePartitionValue(0.0);
    options.SetMinSpacePartitionThickness(0.0);
  }
  ZEOPolyBodyHealingWithOverlay healing(options);
  ZEORef<ZEOProgressCallbackAdapter> progress =
      StartChildProgressCallback(HealingStart, HealingEnd - (HealingEnd - HealingStart) / 10.0);
  healing.SetProgressCallback(progress.Get());
  const HRESULT result = healing.Run(_PolyBody.Get(), nullptr, 0);
  if (EndChildProgressCallBack(progress) < 0) return E_FAIL;
  if (result < 0) {
    Trace() << "PolyBodyHealingWithOverlay FAILED\n";
    SaveCapture("visu_FAILED_PolyBody.poly", _PolyBody.Get());
    return result;
  }
  ZEOQDPolyORMHealingObserver origins;
  ZEORef<ZEOPolyBody> healed;
  if (healing.GetResult(healed.Out(), &origins) < 0) {
    Trace() << "FAILED to get the result of PolyBodyHealingWithOverlay\n";
    return E_FAIL;
  }
  _FormerPolyBody = _PolyBody;
  _PolyBody = healed;
  if (UpdateMapsAfterHealing(origins) < 0) {
    Trace() << "FAILED to update the maps after the healingWithOverlay.\n";
    return E_FAIL;
  }
  SaveCapture("visu_HEALED_PolyBody.poly", _PolyBody.Get());
  return withVolumes ? UpdateMapPolyVolToOriginTagAndType(origins) : S_OK;
}

// Keys go over from the old faces to the new ones; among several the strongest type wins. A face that was turned swaps
// its sides.
HRESULT ZEOQDPolyORMIsoSurfaceTopExt::UpdateMapsAfterHealing(const ZEOQDPolyORMHealingObserver& origins) {
  const ZEOMapOfPtrToInt former = _KeyOfPolyFace;
  _KeyOfPolyFace.RemoveAll();
  for (int i = 1; i <= _PolyBody->GetNbFaces(); ++i) {
    const ZEOPolyFace* face = _PolyBody->GetFace(i);
    const ZEOQDPolyORMHealingObserver::Sources* sources = origins.GetSources(face);
    if (!sources) continue;
    if (sources->empty()) {
      if (IsDebugging()) {
        Trace() << "WARNING: a face has been generated from nothing during the healing.\n   PolyFace tag = "
                << face->GetCellTag() << "\n";
      }
      _KeyOfPolyFace.Set(face, _Keys.GetNumber({0, ZEOORMOptimized, 0, 0}));
      continue;
    }
    int best = 0, orientation = 1;
    const bool isTold = IsDebugging() && sources->size() > 1;
    if (isTold) {
      Trace() << "WARNING: the healing merged at least two faces into a new one.\n   Cell Tag new face : "
              << face->GetCellTag() << "\n   Cell Tag old faces : ";
    }
    for (const auto& source : *sources) {
      const int number = former.Get(source.cell);
      if (number == 0) continue;
      const ZEOQDPolyORMFaceKey &key = _Keys.Get(number), &bestKey = _Keys.Get(best);
      const int rank = ZEOQDPolyORMGetPriorityOfType(key.type), bestRank = ZEOQDPolyORMGetPriorityOfType(bestKey.type);
      // Faces on no origin face come last.
      const auto getGroup = [](const ZEOQDPolyORMFaceKey& of) { return of.group == 0 ? INT_MAX : of.group; };
      const bool isBetter = key.type == bestKey.type ? getGroup(key) < getGroup(bestKey) : rank < bestRank;
      if (isTold) Trace() << source.cell->GetCellTag() << "(type=" << key.type << "), ";
      if (best != 0 && !isBetter) continue;
      best = number;
      orientation = source.orientation;
    }
    if (isTold) Trace() << "\n";
    if (best == 0 && sources->size() == 1) {
      Trace() << "ERROR : a polyFace is not in the map polyFace<->TypeOfFace.\n";
      return E_FAIL;
    }
    if (orientation < 0 && best != 0) best = _Keys.GetNumber(_Keys.Get(best).GetTurned());
    _KeyOfPolyFace.Set(face, best);
  }
  return S_OK;
}

HRESULT ZEOQDPolyORMIsoSurfaceTopExt::UpdateMapPolyVolToOriginTagAndType(const ZEOQDPolyORMHealingObserver& origins) {
  ZEOQDPolyORMVolumeTyper typer(*_PolyBody, origins, _Keys, _KeyOfPolyFace);
  const HRESULT result = typer.Run(_TagOfPolyVolume, 0.5 * _Mesh->ComputeEdgeLengthStatistics(false), _SmallCavities);
  if (result < 0) Trace() << "FAILED to uptade the map PolyVol->OriginTagAndType after the healing\n";
  return result;
}
