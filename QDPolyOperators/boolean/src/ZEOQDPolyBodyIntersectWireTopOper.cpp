/*
 * Intersects wires with a second body of curves, faces or volumes and gives the points where they
 * meet. Pairs that pass `AreOperands` go to the polyhedral intersection, others to the operator
 * for exact bodies. Curved wires are first turned into polylines if the second body is polyhedral
 * and isn't made of curves alone. Both ways end in a body of points, or in none, which then either
 * becomes exact or is laid down on the polyhedral operands. The journals of the steps are inserted
 * as they run, so that cells can be followed from the operands to the points.
 */
#include "public/ZEOQDPolyBodyIntersectWireTopOper.h"

#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactWires.h"
#include "ZEOQDPolyBodyIntersectTopExt.h"
#include "ZEOQDPolyWireCut.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOConverterPolyToExactBody.h"
#include "public/ZEOConverterToPolyhedralBody.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"
#include "public/ZEOQDPolyLayDownTopOper.h"

class ZEOQDPolyBodyIntersectWireTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyIntersectWireTopExt, "PolyIntersectWiresByShell")

  ZEOQDPolyBodyIntersectWireTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& wires,
                                   ZEOBody& second)
      : ZEOQDPolyOperTopExt(factory, topData), _Operands{&wires, &second} {}

  // Operands count from 1 here but from 0 in the array: operand 2 sets `_LyingOnOperand[1]`. Other
  // numbers are ignored.
  void SetLyingOnOperand(unsigned char on, int operand) {
    if (operand == 1 || operand == 2) _LyingOnOperand[operand - 1] = on;
  }

  // Once parts are set, `FindFacesNear` no longer selects faces, and the intersection gets the
  // whole second operand together with the parts.
  void SetParts(const ZEOListPtrZEOBody& parts) { _Parts = parts; }

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  unsigned char IsOperatorCellTrackerCompliant() override { return 1; }
  unsigned char GetLyingOnTargetCxBodies(ZEOListPtrZEOBody& bodies, double& tolerance) override;

 protected:
  // Passed to `FindPoints` of the polyhedral intersection. This is the one behaviour in which the
  // extension for two bodies of wires differs.
  virtual bool HasEndsAlongWires() const { return true; }

 private:
  ZEOBody* ConvertWires();
  std::unique_ptr<ZEOQDPolyBodyPart> FindFacesNear(const ZEOBody& wires) const;
  HRESULT Intersect(ZEOBody& wires, ZEOBody*& points);
  HRESULT IntersectExact(ZEOBody*& points);
  bool StaysExact() const;
  HRESULT SetExactResult(ZEOBody& points);
  HRESULT LayDown(ZEOBody& points);

  // The wires come first, then the body they are intersected with. The order matters: the record,
  // the loader and `StaysExact` rely on it.
  ZEOBody* const _Operands[2];
  ZEOListPtrZEOBody _Parts;  // of the second operand; each is intersected with the wires separately
  unsigned char _LyingOnOperand[2] = {1, 1};
};

class ZEOQDPolyBodyIntersectWireWireTopExt : public ZEOQDPolyBodyIntersectWireTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyIntersectWireWireTopExt, "PolyIntersectWireWire")
  using ZEOQDPolyBodyIntersectWireTopExt::ZEOQDPolyBodyIntersectWireTopExt;

 protected:
  bool HasEndsAlongWires() const override { return false; }
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyBodyIntersectWireTopExt::RunOperator() {
  Clear();
  // Serves only the `AreOperands` test. The steps that build something make their own data.
  const ZEOTopData topData(GetSoftwareConfiguration());
  ZEOQDPolyWorkingObjects working;
  ZEOBody *wires = _Operands[0], *second = _Operands[1], *points = nullptr;
  // Captures `wires` by reference, so the second call below tests the converted wires and not the
  // original ones.
  const auto isStraight = [&] { return ZEOQDPolyBasicBooleanTopExt::AreOperands(&topData, wires, second); };
  // A second body of curves alone doesn't lead to a conversion; such a pair goes to the exact
  // operator if it isn't straight.
  if (!isStraight() && ZEOQDPolyArePolyhedral(second) && !second->IsHomogeneous(1)) {
    wires = working.Add(ConvertWires());
    if (!wires) return E_FAIL;
  }
  // `IntersectExact` starts from the original operands, even if the wires were converted.
  if ((isStraight() ? Intersect(*wires, points) : IntersectExact(points)) < 0) return E_FAIL;
  // The polylines were only a step on the way, but `ConvertWires` put their cells in the journal.
  // They are reported as deleted, edges before vertices, so that the journal doesn't end at cells
  // that aren't in the result.
  if (wires != _Operands[0]) {
    for (const int dimension : {1, 0}) ReportDeletion(wires->GetCells(dimension));
  }
  // Operands that don't meet are no failure: the run succeeds without a result.
  if (!points) return S_OK;
  if (StaysExact()) return SetExactResult(*points);
  // The points become the result before they are laid down, because `LayDown` moves them in place
  // and gives no new body.
  SetResult(points);
  return LayDown(*points);
}

// Returns whether the result has exact points: it does where exact wires meet faces.
bool ZEOQDPolyBodyIntersectWireTopExt::StaysExact() const {
  // Against other wires (dimension 1) the points are polyhedral even if the wires are exact, and
  // so they are for infinite wires.
  return ZEOTopTools::IsAKVXExactTopology(_Operands[0]) && !_Operands[0]->IsInfinite() &&
         _Operands[1]->GetDimension() > 1;
}

// Takes over `points`: they either become the result or are held by `working` while their exact
// copy is made.
HRESULT ZEOQDPolyBodyIntersectWireTopExt::SetExactResult(ZEOBody& points) {
  if (ZEOTopTools::IsAKVXExactTopology(&points)) {
    SetResult(&points);
    return S_OK;
  }
  ZEOQDPolyWorkingObjects working;
  working.Add(&points);
  ZEOQDPolySubOperator convert(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreateConverterPolyToExactBody(&_PolyFactory, topData, &points);
  });
  // The points are already in the journal, so the conversion only has to tell which exact point
  // replaces which.
  if (convert) convert->SetJournalType(ZEOKVXJournal::Modification);
  if (RunSubOperator(convert, 80.0, 100.0) != S_OK) return E_FAIL;
  InsertJournalOf(convert);
  SetResult(convert.TakeResult());
  return S_OK;
}

// Converts the wires to polylines within a resolution of their arcs. Points may lie where two edges join, so the
// journal contains all vertices.
ZEOBody* ZEOQDPolyBodyIntersectWireTopExt::ConvertWires() {
  ZEOQDPolySubOperator convert(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreateConverterToPolyhedralBody(&_PolyFactory, topData, _Operands[0]);
  });
  if (convert) {
    // The sag bounds the distance between an arc and its chords, so the polylines leave the curves
    // by no more than the resolution.
    convert->SetSag(_Tolerance.GetResolution());
    convert->SetJournalType(ZEOKVXJournal::Creation);
    convert->EnableCellTracker();
  }
  if (RunSubOperator(convert, 0.0, 10.0) != S_OK) return nullptr;
  InsertJournal(convert->GetJournalForCellTracker());
  return convert.TakeResult();
}

// Selects the faces near the wires, if the other body has many faces. Returns null if all are used.
std::unique_ptr<ZEOQDPolyBodyPart> ZEOQDPolyBodyIntersectWireTopExt::FindFacesNear(const ZEOBody& wires) const {
  // With 99 faces the whole body is used; from 100 on, selecting faces comes first.
  constexpr int ManyFaces = 100;
  // The selection needs polyhedral bodies on both sides, and isn't made where the caller has
  // already divided the second operand into parts.
  if (_Parts.Size() > 0 || !ZEOQDPolyArePolyhedral(&wires) || !ZEOQDPolyArePolyhedral(_Operands[1])) return nullptr;
  std::unique_ptr<ZEOQDPolyBodyPart> part = ZEOQDPolyBodyPart::NewToRead(*_Operands[1]);
  if (!part || part->GetNbFaces() < ManyFaces) return nullptr;
  // The margin grows with the resolution, so that faces which the wires only reach within
  // tolerance are kept.
  part->SetPlace(wires, ZEOQDPolyBodyPart::GetMargin(_Tolerance.GetResolution()));
  return part;
}

HRESULT ZEOQDPolyBodyIntersectWireTopExt::Intersect(ZEOBody& wires, ZEOBody*& points) {
  // Declared before the operator that reads it, so that it is destroyed after it.
  std::unique_ptr<ZEOQDPolyTemporaryBody> near;
  if (const std::unique_ptr<ZEOQDPolyBodyPart> part = FindFacesNear(wires)) {
    const ZEOQDPolyOrientedCells faces = part->CollectNearFaces();
    // No face is near the wires, so there can't be any points. `points` stays null, which the
    // caller takes as an empty result.
    if (faces.Size() == 0) return S_OK;
    near = std::make_unique<ZEOQDPolyTemporaryBody>(faces.cells, &faces.orientations, GetSoftwareConfiguration());
  }
  ZEOQDPolySubOperator intersect(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyIntersectTopOper(&_PolyFactory, topData, &wires, near ? near->Get() : _Operands[1]);
  });
  if (intersect) {
    // The cast relies on the operator from `ZEOCreatePolyBodyIntersectTopOper` having this
    // extension.
    auto& extension = static_cast<ZEOQDPolyBodyIntersectTopExt&>(intersect->GetPolyOperExtension());
    extension.SetCellsJournalExpected(0, 1, 1);
    extension.FindPoints(HasEndsAlongWires());
    extension.SetParts(_Parts);
  }
  if (RunSubOperator(intersect, 10.0, 80.0) < 0) return E_FAIL;
  // Operands that don't meet give no body. This has to be told from a failure, which the line
  // above has already returned.
  if (!intersect.GetResult()) return S_OK;
  InsertJournalOf(intersect);
  points = intersect.TakeResult();
  return S_OK;
}

// Uses the operator for exact bodies. Only needed for curved wires, shells and volumes.
HRESULT ZEOQDPolyBodyIntersectWireTopExt::IntersectExact(ZEOBody*& points) {
  // Has to outlive the run, as the journal is read from it afterwards.
  ZEOTopData topData = MakeChildTopData();
  const ZEORef intersect(ZEOPQDCreateTopIntersect(&_PolyFactory, &topData, _Operands[0], _Operands[1]));
  ZEORef<ZEOError> error;
  ZEOQDPolyWorkingObjects working;
  ZEOBody* exact = nullptr;
  if (!intersect || RunOperAndGetResult(*intersect, exact, error.Out(), 0) < 0) {
    SetPendingError(error.Detach());
    return E_FAIL;
  }
  // Held before the result is looked at, so that a body that turns out to be unusable is also
  // released.
  working.Add(exact);
  // Only points count. If the exact operator gives curves, for instance, the run goes on as if
  // nothing was found, and nothing enters the journal.
  if (!exact || exact->GetDimension() != 0) return S_OK;
  InsertJournal(topData.GetJournal());
  if (StaysExact()) {
    // Without the release, `working` would still own the points at the end of this method.
    points = working.Release(exact);
    return S_OK;
  }
  // The points aren't to stay exact, so they become polyhedral, as `LayDown` and the result
  // expect.
  ZEOQDPolySubOperator convert(MakeChildTopData(), [&](ZEOTopData* data) {
    return ZEOCreateConverterToPolyhedralBody(&_PolyFactory, data, exact);
  });
  if (convert) convert->SetJournalType(ZEOKVXJournal::Modification);
  if (RunSubOperator(convert, 60.0, 80.0) < 0) return E_FAIL;
  InsertJournalOf(convert);
  points = convert.TakeResult();
  return S_OK;
}

// Moves the points onto the polyhedral operands whose flag is set. The second operand comes last,
// so its position prevails where the two differ.
HRESULT ZEOQDPolyBodyIntersectWireTopExt::LayDown(ZEOBody& points) {
  for (const int operand : {0, 1}) {
    if (!_LyingOnOperand[operand] || !ZEOTopTools::IsAKVXPolyhedralTopology(_Operands[operand])) continue;
    ZEOQDPolySubOperator layDown(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
      return ZEOCreatePolyLayDownTopOper(&_PolyFactory, topData, &points, _Operands[operand]);
    });
    if (!layDown) continue;
    // The result of this operator isn't taken. It has to change `points` itself, which are already
    // the result of the run.
    layDown->SetDuplicationMode(0);
    layDown->SetJournalType(ZEOKVXJournal::Modification);
    // The first operand takes the progress from 80 to 90, the second from 90 to 100.
    if (RunSubOperator(layDown, 80.0 + 10 * operand, 90.0 + 10 * operand) < 0) return E_FAIL;
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

unsigned char ZEOQDPolyBodyIntersectWireTopExt::GetLyingOnTargetCxBodies(ZEOListPtrZEOBody& bodies, double& tolerance) {
  bodies = ZEOQDPolyBasicBooleanTopExt::GetExactTargets(_Operands, _LyingOnOperand);
  // The tolerance is the resolution if there are targets, and 0 if there are none.
  tolerance = bodies.Size() > 0 ? _Tolerance.GetResolution() : 0.0;
  return bodies.Size() > 0;
}

void ZEOQDPolyBodyIntersectWireTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // The loader fetches the wires as read input 1 and the second body as read input 2, so this
  // order has to stay.
  for (ZEOBody* operand : _Operands) AddInputBody(operand, ZEOReadInput);
}

void ZEOQDPolyBodyIntersectWireTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 2);
  // Older records have no description of the inputs, so the version must be known before this
  // line.
  if (record.GetVersion() >= 2) DescribePolyInputs(record);
  record.Boolean("LyingOnOperand0", _LyingOnOperand[0]);
  record.Boolean("LyingOnOperand1", _LyingOnOperand[1]);
}

void ZEOQDPolyBodyIntersectWireTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyIntersectWire      ", GetSoftwareConfiguration());
  out << "  * Boolean Operand 1 = " << ZEOQDPolyNameAndTag{_Operands[0]}
      << "\n  * Boolean Operand 2 = " << ZEOQDPolyNameAndTag{_Operands[1]} << "\n\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyIntersectWireTopOper)

using Oper = ZEOQDPolyBodyIntersectWireTopOper;

void Oper::SetLyingOnOperand(unsigned char on, int operand) { GetExtension().SetLyingOnOperand(on, operand); }

namespace {

template <class Extension>
Oper* Create(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wires, ZEOBody* second) {
  // One polyhedral operand is enough, as the run can convert the wires or use the exact operator.
  // Without any, there is nothing to do for this operator.
  if (!wires || !second || !(ZEOQDPolyArePolyhedral(wires) || ZEOQDPolyArePolyhedral(second))) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper, Extension>(factory, topData, *wires, *second);
}

}  // namespace

// Chooses the extension by the dimension of the second body: 1 gives wires with wires, 2 and 3
// give wires with faces, and 0 gives null. A body of mixed dimensions is refused. Whether `wires`
// is null is left to `Create`.
Oper* ZEOCreatePolyBodyIntersectWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wires,
                                            ZEOBody* second) {
  short dimension = 0;
  unsigned char isHomogeneous = 0;
  if (!second || second->GetHighestDimension(dimension, isHomogeneous) < 0 || !isHomogeneous) return nullptr;
  return dimension == 1   ? ZEOCreatePolyBodyIntersectWireWireTopOper(factory, topData, wires, second)
         : dimension >= 2 ? ZEOCreatePolyBodyIntersectWiresByShellTopOper(factory, topData, wires, second)
                          : nullptr;
}
Oper* ZEOCreatePolyBodyIntersectWireWireTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wires,
                                                ZEOBody* others) {
  return Create<ZEOQDPolyBodyIntersectWireWireTopExt>(factory, topData, wires, others);
}
Oper* ZEOCreatePolyBodyIntersectWiresByShellTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wires,
                                                    ZEOBody* shell) {
  return Create<ZEOQDPolyBodyIntersectWireTopExt>(factory, topData, wires, shell);
}
// Goes straight to the extension for faces without the tests of `Create`, so both bodies must
// exist.
Oper* ZEOQDPolyCreateWireIntersection(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wires, ZEOBody* shell) {
  return ZEOQDPolyCreateTopOperator<Oper, ZEOQDPolyBodyIntersectWireTopExt>(factory, topData, *wires, *shell);
}
void ZEOQDPolySetParts(ZEOQDPolyTopOperator& intersection, const ZEOListPtrZEOBody& parts) {
  // The operator must come from one of the creators above. The cast also holds for two bodies of
  // wires, whose extension derives from this one.
  static_cast<ZEOQDPolyBodyIntersectWireTopExt&>(intersection.GetPolyOperExtension()).SetParts(parts);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyIntersectWiresByShell(ZEOKVXStream& stream, short level,
                                                                              short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // A record without exactly two read inputs can't be run again.
  if (loader.GetReadInputs().Size() != 2) return nullptr;
  return loader.Finish(ZEOCreatePolyBodyIntersectWireTopOper(
      loader.GetFactory(), &loader.GetTopData(), loader.GetReadInput<ZEOBody>(1), loader.GetReadInput<ZEOBody>(2)));
}
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyIntersectWireWire(ZEOKVXStream& stream, short level,
                                                                          short version) {
  // The dimension of the second input chooses the extension again, so one loader serves both
  // records.
  return ZEOLoadPolyIntersectWiresByShell(stream, level, version);
}
