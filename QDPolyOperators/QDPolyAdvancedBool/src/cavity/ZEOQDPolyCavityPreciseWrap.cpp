// The precise wrap: closes openings and gaps up to the requested sizes, by faces that come from no operand.

#include <algorithm>
#include <cmath>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOMshRWTPolyPreciseWrap.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyCavityExtractTopExt.h"
#include "framework/ZEOQDPolyVariables.h"

using Variables = ZEOQDPolyVariables;

// Developers can get the cavities as the wrap returns them. All other options need the partition.
bool ZEOQDPolyCavityExtractTopExt::IsPartitionRequested() const {
  // A mode of -1 or more is enough by itself. Below that, the partition is still made if lid
  // cavities have to be selected, the healing has left cavities, or matter is requested.
  return Variables::ZEOQDPolyCavityExtract_FullPartitionMode >= -1 || options.keepsOnlyLidCavities ||
         _Run.healedCavities.Size() > 0 || IsMatterRequested();
}

HRESULT ZEOQDPolyCavityExtractTopExt::RunPreciseWrap(ZEOBody*& partition) {
  // Cleared first, so the caller gets null on each early return.
  partition = nullptr;
  const StepTimer timer("ZEOQDPolyCavityExtractTopExt::RunPreciseWrap");
  if (_Observer.GetNbOperands() != 1) return S_FALSE;
  ZEOMshRWTPolyPreciseWrap wrap;
  if (wrap.Init(_Observer.GetListOfInputPolyBodies(), GetSoftwareConfiguration()) < 0) return E_FAIL;
  // Sizes and lid constraints have to be set before Mesh, which computes the wrap with them.
  SetSizes(wrap);
  if (ConstrainPreciseWrap(wrap) < 0) return E_FAIL;
  ZEORef<ZEOProgressCallbackAdapter> progress = StartChildProgressCallback(10.0, 90.0);
  wrap.SetProgressCallback(progress.Get());
  HRESULT code = wrap.Mesh();
  // Checked before the result of Mesh, so a negative answer from the progress callback takes
  // precedence over it.
  if (EndChildProgressCallBack(progress) < 0) return E_FAIL;
  if (code < 0) {
    ZEOKVXOutput::GetOut() << " PreciseWrap FAILED in ZEOQDPolyCavityExtractTopExt::ComputeCavitiesByPreciseWrap\n";
    // Too many points are a consequence of the requested sizes, so this case gets an error of its
    // own instead of the general code.
    return wrap.NeedsTooManyPoints() ? Fail("QDPolyInSizesTooSmall") : code;
  }

  // Has to be known before the result is taken, as it decides what is requested from the wrap.
  _Run.hasPartition = IsPartitionRequested();
  code = TakeResultOf(wrap, partition);
  const bool mayDoWithout = Variables::ZEOQDPolyCavityExtract_FullPartitionMode == 1 && !options.exteriorWrap;
  // In mode 1 without exterior wrap, a missing partition isn't final: the same wrap is asked
  // again, for its cavities only.
  if (!partition && _Run.hasPartition && mayDoWithout) {
    _Run.hasPartition = false;
    // The first attempt has used the observer, so the operand is set again before the second one
    // records its cells.
    SetWorkingOperand(*_Run.workingOperand);
    code = TakeResultOf(wrap, partition);
  }
  // The condition covers both the partition and the progress: E_FAIL is only returned if there is
  // a partition and the progress call fails. Otherwise the code of the last attempt is kept.
  return partition && SetProgressionValue(95.0) < 0 ? E_FAIL : code;
}

void ZEOQDPolyCavityExtractTopExt::SetSizes(ZEOMshRWTPolyPreciseWrap& wrap) const {
  // Returns the value it prints, so that the trace shows exactly what the wrap gets.
  const auto trace = [](const char* setting, double value) {
    ZEOKVXOutput::GetOut() << "PolyCavityTracker " << setting << " " << value
                           << " @ ZEOQDPolyCavityExtractTopExt::RunPreciseWrap\n";
    return value;
  };
  double internalGap = options.internalGapSize.value_or(0.0), externalGap = _Sag;
  // Outside gaps are normally closed only up to the sag. With a sag of 0.1 and an internal gap of
  // 2, the external gap is 0.1, but 2 in these cases.
  if (IsExteriorWrapRequested() || Variables::ZEOQDPolyCavityExtract_FullPartitionMode >= 0) {
    externalGap = std::max(_Sag, internalGap);
  }
  // From level 2 on, the healing has already closed the gaps.
  if (_Run.healedOperand && Variables::ZEOQDPolyCavityExtract_BooleanHealingLevel >= 2) {
    // Leaves only a small multiple of the resolution: 0.001 gives 0.01 for both gaps.
    internalGap = externalGap = 10.0 * _Tolerance.GetResolution();
  }
  // Comes last on purpose of the order: it takes the internal gap as it is after the reduction
  // above, and overrides the lower limit by the sag.
  if (_OpenCavitiesWithNoLids) externalGap = internalGap;
  wrap.SetNumericalResolution(_Tolerance.GetResolution());
  wrap.SetHoleSize(trace("setholesize", GetHoleSize()));
  wrap.SetExternalGapSize(trace("setegapsize", externalGap));
  wrap.SetInternalGapSize(trace("setigapsize", internalGap));
  wrap.SetChordalError(trace("setchorderr", _Sag));
  // The threshold is a volume, hence the cube of a length: 0.01 gives 0.000001.
  wrap.SetNruExtractCavitiesVolumeThreshold(std::pow(_Tolerance.CoarseResolutionForLengthTest(), 3));
}

// Takes the partition of space, or only the cavities, from the wrap.
HRESULT ZEOQDPolyCavityExtractTopExt::TakeResultOf(ZEOMshRWTPolyPreciseWrap& wrap, ZEOBody*& partition) {
  constexpr char step[] = "ComputeCavitiesByPreciseWrap";
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  HRESULT code = S_OK;
  // Matter is only requested if an option needs it; otherwise a partition consists of cavities and
  // filled gaps.
  const auto content = !_Run.hasPartition    ? ZEOMshRWTPolyPreciseWrap::Cavities
                       : IsMatterRequested() ? ZEOMshRWTPolyPreciseWrap::AllVolumes
                                             : ZEOMshRWTPolyPreciseWrap::CavitiesAndGaps;
  const ZEORef<ZEOPolyBody> polyResult(wrap.GetPolyBody(&_Observer, code, content));
  // With a partition requested, this is traced as an error, otherwise as a warning. RunPreciseWrap
  // may still try again after the first case.
  if (!polyResult) {
    out << (_Run.hasPartition ? "ERROR" : "WARNING") << " in ZEOQDPolyCavityExtractTopExt::" << step
        << " : PreciseWrap returns NULL ZEOPolyBody* as " << (_Run.hasPartition ? "Full Partition" : "extracted Cavity")
        << " \n";
    return code;
  }
  partition = ImportPartition(*polyResult, step);
  if (!partition) return E_FAIL;
  // Created cells and their polyhedral counterparts are parallel lists, so the rank of a cell also
  // finds the object that the wrap can be asked about. Faces in this list are the filling faces.
  for (int rank = 1; rank <= _CreatedCells.Size(); ++rank) {
    ZEOCell* cell = _CreatedCells[rank];
    if (auto* face = ZEOKVXCast<ZEOFace>(cell)) _Answers.additionalFaces.Append(face);
    if (wrap.IsFromGapFill(*static_cast<ZEOPolyCell*>(_CreatedPolyCells[rank]))) _Run.gapFillingVolumes.Append(cell);
  }
  if (_Answers.additionalFaces.Size() > 0) {
    out << " ** " << _Answers.additionalFaces.Size()
        << " FILLING faces added by PRECISE WRAP in the Polyhedral CavityExtract Operator\n";
  }
  ManageJournaling(*partition);
  return S_OK;
}

// Takes the cavities as the wrap returns them.
void ZEOQDPolyCavityExtractTopExt::TakeCavities(ZEOBody& cavities, ZEOBody*& result) {
  // If cleaning fails, the result is left untouched, and the cavities stay among the temporary
  // objects.
  if (CleanResult(cavities) < 0) return;
  // The body has to leave the temporary objects, since it now belongs to the result.
  result = _Temporary.Release(&cavities);
  // Gives each additional face a type, so that both lists have the same length, as
  // DumpAdditionalFaces requires for printing types.
  for (int rank = 1; rank <= _Answers.additionalFaces.Size(); ++rank) _Answers.additionalFaceTypes.Append(0);
}
