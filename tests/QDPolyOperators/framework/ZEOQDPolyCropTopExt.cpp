/*
 * Crops a polyhedral body to the faces whose inner points lie between two heights. The operator
 * forwards its options to the extension, which either crops directly or runs further crop
 * operators as steps and takes over their result and journal. Creation refuses bodies that aren't
 * polyhedral, and the loader goes through the same creation function. One description of the
 * fields serves records in both directions.
 */
#include "ZEOQDPolyCropTopExt.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyCropTopOper.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"

// The operator that callers use.

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyCropTopOper)

void ZEOQDPolyCropTopOper::SetHighest(double height) { GetExtension().SetHighest(height); }
void ZEOQDPolyCropTopOper::SetPiecewise(unsigned char piecewise) { GetExtension().SetPiecewise(piecewise); }

// The caller owns the operator. Null means that the inputs were refused, so every caller has to
// check, the steps below included.
ZEOQDPolyCropTopOper* ZEOCreatePolyCropTopOper(ZEOGeoFactory* factory, const ZEOTopData* topData, ZEOBody* body,
                                               double lowest) {
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyCropTopOper>(factory, topData, *body, lowest);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyCrop(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* body = loader.GetReadInput<ZEOBody>(1);
  // The 0.0 only fills the argument of the constructor: Lowest is a field of the record, and
  // DescribeRecord puts the recorded value in its place.
  return loader.Finish(ZEOCreatePolyCropTopOper(loader.GetFactory(), &loader.GetTopData(), body, 0.0));
}

// Its implementation.

ZEOQDPolyCropTopExt::ZEOQDPolyCropTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                         double lowest)
    : ZEOQDPolyOperTopExt(factory, topData), _Body(body), _Lowest(lowest) {}

// Clears first, so that an operator can run again after a success or a failure. Any mode other
// than 0 and 1 takes the last path.
int ZEOQDPolyCropTopExt::RunOperator() {
  Clear();
  return _Piecewise == 0 ? Crop() : _Piecewise == 1 ? CropInTwoSteps() : CropUnlessAllGoes();
}

// Judges a face by the height of one inner point, so a face that crosses a limit is kept or
// dropped whole. For a cube from -1 to 1 and the limits -0.5 and 0.5, the four sides at height 0
// stay.
HRESULT ZEOQDPolyCropTopExt::Crop() {
  ZEOListPtrZEOCell faces, kept;
  ZEORawCollint orientations;
  _Body.GetCells(faces, 2);
  for (int rank = 1; rank <= faces.Size(); ++rank) {
    // The loop uses up 90 percent and leaves the rest for the creation of the body. With six
    // faces, the first one reports 15. A negative answer means that the run must stop.
    if (SetProgressionValue(90.0 * rank / faces.Size()) < 0) return E_FAIL;
    ZEOMathPoint centre;
    faces[rank]->GetInnerPoint(centre);
    // Both limits are inclusive: a face exactly at _Lowest or _Highest stays.
    if (centre.GetZ() < _Lowest || centre.GetZ() > _Highest) continue;
    short orientation = 1;
    faces[rank]->GetOrientationInBody(_Body, orientation);
    kept.Append(faces[rank]);
    // Runs parallel to kept: the entry at a rank is the orientation of the face at that rank.
    orientations.Append(orientation);
  }
  if (kept.Size() == 0) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");

  const bool isWhole = kept.Size() == faces.Size();
  // If no face goes, the result is the input itself and not a copy. Callers have to compare the
  // two before they remove the result.
  SetResult(isWhole ? &_Body : CreateBodyFromListOfCells(kept, &orientations));
  // Either journal can be absent. Kept faces are reported even if the body is returned unchanged.
  for (ZEOKVXJournalList* journal : {GetWorkingJournal(), GetCellTrackerWorkingJournal()}) {
    if (!journal) continue;
    for (ZEOCell* face : kept) journal->ReportKeeping(face);
  }
  return SetProgressionValue(100.0) < 0 ? E_FAIL : S_OK;
}

// The steps keep the default mode 0, so they crop directly and don't split again. With -0.5 and
// 0.5, a cube loses its bottom in the first step and its top in the second: six faces, then five,
// then four.
HRESULT ZEOQDPolyCropTopExt::CropInTwoSteps() {
  ZEOQDPolySubOperator lower(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyCropTopOper(&_PolyFactory, topData, &_Body, _Lowest);
  });
  if (RunSubOperator(lower, 0.0, 50.0) != S_OK) return E_FAIL;

  ZEOQDPolySubOperator upper(MakeChildTopData(), [&](ZEOTopData* topData) {
    // GetResult leaves the intermediate body with the first step, which must therefore outlive the
    // second. Only the final body is taken out, by TakeResult.
    return ZEOCreatePolyCropTopOper(&_PolyFactory, topData, lower.GetResult(), _Lowest);
  });
  if (upper) upper->SetHighest(_Highest);
  if (RunSubOperator(upper, 50.0, 100.0) != S_OK) return E_FAIL;

  SetResult(upper.TakeResult());
  // The journal of the first step is left out, because it also reports the faces that the second
  // one removes.
  InsertJournalOf(upper);
  return S_OK;
}

HRESULT ZEOQDPolyCropTopExt::CropUnlessAllGoes() {
  ZEOQDPolySubOperator crop(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyCropTopOper(&_PolyFactory, topData, &_Body, _Lowest);
  });
  if (crop) crop->SetHighest(_Highest);
  // Trying a step, unlike running it, doesn't make its error the error of this operator, so the
  // run can still end well.
  if (TrySubOperator(crop, 0.0, 100.0) == S_OK) {
    SetResult(crop.TakeResult());
    InsertJournalOf(crop);
    return S_OK;
  }
  // Limits in the wrong order, such as 0.5 and 0.4, are an error of their own. With 0.5 and 0.8, a
  // cube has no face in between and comes back whole.
  if (_Lowest > _Highest) return Fail("QDPolyInPolyOperatorCurrentRestriction_ERR_9210");
  SetResult(&_Body);
  return S_OK;
}

void ZEOQDPolyCropTopExt::RequireDefinitionOfInputAndOutputObjects() { AddInputBody(&_Body, ZEOReadInput); }

void ZEOQDPolyCropTopExt::DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) { bodies = {&_Body}; }

void ZEOQDPolyCropTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyCrop     ", GetSoftwareConfiguration());
  out << "  Body = " << ZEOQDPolyNameAndTag{&_Body} << "\n";
  out << "  Piecewise = " << ZEOQDPolyTrueFalse(_Piecewise) << "\n";
}

// The order of the calls is the format of the record. The trailing 2 marks fields that came with
// version 2: a record of version 1 leaves them at their defaults, so no upper limit and mode 0.
void ZEOQDPolyCropTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 2);
  DescribePolyInputs(record);
  record.Length("Lowest", _Lowest);
  record.Length("Highest", _Highest, 2);
  record.Short("Piecewise", _Piecewise, 2);
  record.Require(_Piecewise <= 2);
}
