/*
 * Finds out whether two bodies clash and, if asked, computes the body they have in common. The run
 * stops at the first test that decides: bounding boxes, the intersection operator if a common body
 * is wanted, nearby faces, and at last the minimum distance. The boxes found by the first test are
 * read again by the face test, so that one can't run alone. The answer is kept in isClash, which
 * the operator returns as its diagnostic.
 */
#include "public/ZEOQDPolyClashTopOper.h"

#include <algorithm>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathOBB.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"
#include "public/ZEOQDPolyBodyIntersectWireTopOper.h"
#include "public/ZEOQDPolyDistanceBodyBody.h"
#include "public/ZEOQDPolyRelimitBodyTopOper.h"

class ZEOQDPolyClashTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyClashTopExt, "PolyClash")
  static constexpr short DefaultLevel = 11099;

  ZEOQDPolyClashTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& first, ZEOBody& second)
      : ZEOQDPolyOperTopExt(factory, topData), _Bodies{&first, &second} {}

  unsigned char isOnlyDiagnosis = 1;
  // If set, the face and distance tests also count a body as clashing when it lies wholly in the
  // matter of a volume.
  unsigned char testsInclusion = 0;
  unsigned char isClash = 0;  // in the last run

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperTopExt::DumpOutputExt;
  // Without the using declaration above, this override would hide the other overloads of the base
  // class.
  void DumpOutputExt(ZEOKVXOutput& out) override;

 private:
  bool AreApart();
  bool AreOrientedBoxesApart() const;
  bool DecideFromFaces();
  HRESULT ComputeClash();
  template <class Create>
  HRESULT RunAsResult(Create&& create);
  HRESULT MeasureDistance();

  ZEOBody* const _Bodies[2];
  ZEOMathBox _Boxes[2];  // empty for infinite bodies
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyClashTopExt::RunOperator() {
  const ZEOQDPolyTraceBlock block("%s", "ZEOQDPolyClashTopExt::RunOperator");
  Clear();
  isClash = 0;
  if (SetProgressionValue(5.0) < 0) return E_FAIL;
  // Oriented boxes are tried here only to spare the intersection operator. For a mere diagnosis,
  // measuring the distance is faster.
  if (AreApart() || (!isOnlyDiagnosis && AreOrientedBoxesApart())) {
    QDPOLYTRA("%s : Bounding boxes do not interesct, NO CLASH\n", "ZEOQDPolyClashTopExt::RunOperator");
    return S_OK;
  }
  // True only if neither body is polyhedral. Such a pair gets no common body, even if one was
  // asked for, only a diagnosis.
  const bool isExact = !ZEOQDPolyArePolyhedral(_Bodies[0]) && !ZEOQDPolyArePolyhedral(_Bodies[1]);
  // Only negative codes fail. S_FALSE passes, so a pair without a matching operator goes on to the
  // tests below.
  if (!isOnlyDiagnosis && !isExact && ComputeClash() < 0) return E_FAIL;
  // A common body proves the clash. Without one the bodies may still be in contact, so the later
  // tests have to run.
  isClash = GetResult() != nullptr;
  return isClash || DecideFromFaces() ? S_OK : MeasureDistance();
}

// Returns whether the bounding boxes are apart.
bool ZEOQDPolyClashTopExt::AreApart() {
  for (const int k : {0, 1}) {
    // Reset first, so that no box of an earlier run remains for a body that gives none.
    _Boxes[k] = {};
    _Bodies[k]->GetBoundingBox(_Boxes[k]);
  }
  // An empty box says nothing about where the body is, so a pair with an infinite body isn't
  // called apart.
  const bool areFinite = !_Boxes[0].IsEmpty() && !_Boxes[1].IsEmpty();
  return areFinite && !_Boxes[0].IsIntersecting(_Boxes[1], _Tolerance.GetResolution());
}

// Finding oriented boxes takes several times as long as measuring the distance.
bool ZEOQDPolyClashTopExt::AreOrientedBoxesApart() const {
  ZEOMathOBB boxes[2];
  for (const int k : {0, 1}) {
    if (_Bodies[k]->GetOrientedBox(boxes[k]) != S_OK) return false;
  }
  return !boxes[0].IsIntersecting(boxes[1], _Tolerance.GetResolution());
}

// A pair with a volume is relimited, two surfaces are intersected as bodies, and the remaining
// pairs contain a wire. Dimensions 3 and 1 are swapped, so that low has 1 and high has 3. Two
// volumes are swapped as well, which makes the second body low and the first one high.
HRESULT ZEOQDPolyClashTopExt::ComputeClash() {
  ZEOBody *low = _Bodies[0], *high = _Bodies[1];
  if (low->GetDimension() == 3 || low->GetDimension() > high->GetDimension()) std::swap(low, high);
  if (high->GetDimension() == 3) {
    return RunAsResult(
        [&](ZEOTopData* topData) { return ZEOCreatePolyRelimitBodyTopOper(&_PolyFactory, topData, low, high, 1); });
  }
  if (low->GetDimension() == 2) {
    return RunAsResult([&](ZEOTopData* topData) {
      return ZEOCreatePolyBodyIntersectTopOper(&_PolyFactory, topData, _Bodies[0], _Bodies[1]);
    });
  }
  return RunAsResult(
      [&](ZEOTopData* topData) { return ZEOCreatePolyBodyIntersectWireTopOper(&_PolyFactory, topData, low, high); });
}

// Returns 1 if no such operator exists for the bodies. Then only their distance is measured.
template <class Create>
HRESULT ZEOQDPolyClashTopExt::RunAsResult(Create&& create) {
  ZEOQDPolySubOperator clash(MakeChildTopData(), create);
  if (!clash) return S_FALSE;
  const HRESULT code = RunSubOperator(clash, 5.0, 90.0);
  if (code != S_OK) return code;
  InsertJournalOf(clash);
  SetResult(clash.TakeResult());
  return S_OK;
}

// If no face of one body is near the box of the other one, they only clash if one lies in the matter of the other. That
// is found faster than their distance: from the middle of a body, all its faces are about equally far away. Returns
// false if this doesn't decide it.
bool ZEOQDPolyClashTopExt::DecideFromFaces() {
  if (_Boxes[0].IsEmpty() || _Boxes[1].IsEmpty() || !ZEOQDPolyArePolyhedral(_Bodies[0], _Bodies[1])) return false;
  std::unique_ptr<ZEOQDPolyBodyPart> parts[2];
  bool isAway = false;
  for (const int k : {0, 1}) {
    parts[k] = ZEOQDPolyBodyPart::NewToRead(*_Bodies[k]);
    if (!parts[k]) return false;
    // The box is enlarged by the contact length, so that faces in mere contact count as near and
    // leave the decision to the distance.
    ZEOMathBox place = _Boxes[1 - k];
    place.Inflate(_Tolerance.LargeResolutionForLengthTest());
    parts[k]->SetPlace(place);
    // One body without near faces is enough, but the loop goes on, because the second loop needs
    // both parts.
    isAway = isAway || parts[k]->GetNbNearFaces() == 0;
  }
  if (!isAway) return false;
  for (const int k : {0, 1}) {
    // Only a volume has matter to lie in. Without the inclusion test this loop does nothing, and a
    // body in the middle of another one ends as no clash.
    if (!testsInclusion || _Bodies[1 - k]->GetDimension() < 3) continue;
    parts[k]->SetTurn({0, 1}, parts[1 - k].get());
    // As no faces meet, a shell can't cross the boundary of the other body, and one answer holds
    // for all of it. Different shells can get different answers, and a single one inside makes a
    // clash.
    for (const ZEOQDPolyBodyPart::Shell& shell : parts[k]->GetShells()) {
      short isInside = 0;
      // If this fails, the caller measures the distance, which sets isClash anew whatever earlier
      // shells gave.
      if (!parts[k]->FindTurn(*shell.shell, isInside)) return false;
      isClash = isClash || isInside;
    }
  }
  QDPOLYTRA("No face comes near the other body, %s\n", isClash ? "which lies inside: CLASH" : "NO CLASH");
  return true;
}

HRESULT ZEOQDPolyClashTopExt::MeasureDistance() {
  const ZEOQDPolyTraceBlock block("%s", "ZEOQDPolyClashTopExt::ComputeMinDistance");
  const std::unique_ptr<ZEOQDPolyDistanceBodyBody> distance(
      ZEOCreateQDPolyDistanceBodyBodyOp(&_PolyFactory, GetSoftwareConfiguration(), _Bodies[0], _Bodies[1]));
  distance->SetDistanceType(ZEODistanceMinimum);
  distance->SetDistanceMode(ZEODistanceGeneral);
  const bool isVolumic = std::max(_Bodies[0]->GetDimension(), _Bodies[1]->GetDimension()) == 3;
  if (isVolumic && testsInclusion) distance->ActivateVolumeContainmentCheck(1);
  const int answer = distance->Run();
  const HRESULT code = answer == 0 ? S_OK : E_FAIL;
  QDPOLYTRA("After Distance Run : rc=%d, hr=%s\n", answer, ZEOQDPolyCodeName(code));
  if (code < 0) return code;
  // Two limits apply. If the resolution were 0.001 and the contact length 0.1, a distance of
  // 0.0005 would be a clash at once, 0.05 only if the oriented boxes aren't apart, and 0.2 none.
  // The costly boxes are thus found only between the limits.
  const double minDist = distance->GetDistance(), clash = _Tolerance.GetResolution(),
               contact = _Tolerance.LargeResolutionForLengthTest();
  // Bodies whose oriented boxes are apart aren't in contact.
  isClash = minDist < clash || (minDist < contact && !AreOrientedBoxesApart());
  QDPOLYTRA("MinDist = %f\n", minDist);
  if (minDist < clash) {
    QDPOLYTRA("   CLASH DETECTED -- MinDist %f < %f\n", minDist, clash);
  } else if (isClash) {
    QDPOLYTRA(" CONTACT DETECTED -- MinDist %f < %f\n", minDist, contact);
  } else {
    QDPOLYTRA("NO CLASH DETECTED -- MinDist %f\n", minDist);
  }
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dumps

void ZEOQDPolyClashTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // The order matters, since the loader gets the bodies back as read inputs 1 and 2.
  for (ZEOBody* body : _Bodies) AddInputBody(body, ZEOReadInput);
}

void ZEOQDPolyClashTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  DescribePolyInputs(record);
  record.Boolean("_OnlyDiagRequired", isOnlyDiagnosis);
  record.Boolean("_TestVolumeInclusion", testsInclusion);
}

void ZEOQDPolyClashTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyClash           ", GetSoftwareConfiguration());
  out << "  _Body1 " << ZEOQDPolyNameAndTagInBrackets{_Bodies[0]} << "\n  _Body2 "
      << ZEOQDPolyNameAndTagInBrackets{_Bodies[1]} << "\n _OnlyDiagRequired " << ZEOQDPolyTrueFalse(isOnlyDiagnosis)
      << "\n _TestVolumeInclusion " << ZEOQDPolyTrueFalse(testsInclusion) << "\n";
}

void ZEOQDPolyClashTopExt::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  out << "ZEOQDPolyClashTopExt::DumpOutputExt onlydiag " << kvxsetw(5) << ZEOQDPolyTrueFalse(isOnlyDiagnosis)
      << " testvol " << kvxsetw(5) << ZEOQDPolyTrueFalse(testsInclusion) << " diag " << kvxsetw(5)
      << ZEOQDPolyTrueFalse(isClash) << " result ";
  // Clashes found by the face or distance test have no result, so NULL can go with a positive
  // diagnosis.
  if (const ZEOBody* result = GetResult()) {
    const int dimension = result->GetDimension();
    out << ZEOQDPolyNameAndTagInBrackets{result} << " dim " << dimension << " "
        << (result->IsHomogeneous(dimension) ? "HOM" : "HET") << "\n";
  } else {
    out << "NULL\n";
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyClashTopOper)

void ZEOQDPolyClashTopOper::SetOnlyDiagnosticRequired(unsigned char on) { GetExtension().isOnlyDiagnosis = on; }
void ZEOQDPolyClashTopOper::SetTestVolumeInclusion(unsigned char on) { GetExtension().testsInclusion = on; }
unsigned char ZEOQDPolyClashTopOper::GetDiagnostic() const { return GetExtension().isClash; }

// Returns null for inhomogeneous bodies and for unsuitable dimensions: 0 with 3 and 1 with 1 are
// accepted, 0 with 2 isn't. ComputeClash relies on this when it takes the remaining pairs as
// containing a wire.
ZEOQDPolyClashTopOper* ZEOCreatePolyClashTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody& first,
                                                 ZEOBody& second) {
  const int dimensions[] = {first.GetDimension(), second.GetDimension()};
  if (!first.IsHomogeneous(dimensions[0]) || !second.IsHomogeneous(dimensions[1])) return nullptr;
  // std::minmax returns references, which stay valid here because they refer to elements of the
  // array. With temporaries as arguments they would dangle.
  const auto [low, high] = std::minmax(dimensions[0], dimensions[1]);
  if (low < 0 || (low == 0 && high < 3)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyClashTopOper>(factory, topData, first, second);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyClash(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto *first = loader.GetReadInput<ZEOBody>(1), *second = loader.GetReadInput<ZEOBody>(2);
  if (!first || !second) return nullptr;
  return loader.Finish(ZEOCreatePolyClashTopOper(loader.GetFactory(), &loader.GetTopData(), *first, *second));
}
