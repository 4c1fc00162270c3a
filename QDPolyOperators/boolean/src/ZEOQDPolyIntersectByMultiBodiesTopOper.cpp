/*
 * Intersects one body with a list of others and joins what it finds in one result, with a journal
 * from the operands to it. Parallel planes that keep their distance are cut one by one. Otherwise
 * the others are gathered in one body, planes and exact bodies are replaced by substitutes where
 * needed, and a single sub-operator for wires or faces does the intersection. The steps share one
 * journal, from which the substitutes must be removed before it is passed on. The result can be
 * separated by other body at the end, which needs both the result and that journal.
 */
#include "public/ZEOQDPolyIntersectByMultiBodiesTopOper.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"
#include "QDPolyBodyServices/ZEOQDPolyDisassembleResultBody.h"
#include "QDPolyBodyServices/ZEOQDPolyPlanarBodyBuilder.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBodyIntersectTopExt.h"
#include "ZEOQDPolyWireCut.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOConverterToPolyhedralBody.h"
#include "public/ZEOQDPolyBodyIntersectTopOper.h"
#include "public/ZEOQDPolyBodyIntersectWireTopOper.h"

// Holds the caller's bodies by reference and pointer, so they have to outlive it. Each run starts
// with Clear, and a run in which nothing meets ends with S_OK but without a result.
class ZEOQDPolyIntersectByMultiBodiesTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyIntersectByMultiBodiesTopExt, "PolyIntersectByMultiBodies")

  ZEOQDPolyIntersectByMultiBodiesTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                        const ZEOListPtrZEOBody& others)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body), _Others(others) {}

  // Has to be set before the run, since the separation is the last step of a run that has a
  // result.
  unsigned char isTakenApart = 0;
  // Null if there was no result, if isTakenApart wasn't set or if the separation failed.
  std::unique_ptr<ZEOQDPolyDisassembleResultBody> separator;  // of the last run
  int GetNbOthers() const { return _Others.Size(); }

  int RunOperator() override;
  void Clear() override;
  unsigned char IsOperatorCellTrackerCompliant() override { return 1; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  bool ArePlanesApart() const;
  HRESULT CutIntoSlices();
  // Some of the other bodies that don't touch each other, as one body.
  struct Part {
    // Registered with the working objects of the run, so parts are for use within RunOperator
    // only.
    ZEOBody* body;
    // One box for each call of AddTo that chose this part, already widened by the margin. New
    // bodies are compared with these boxes, not with the geometry.
    std::vector<ZEOMathBox> boxes;
  };
  HRESULT GatherOthers(ZEOBody*& gathered, std::vector<Part>& parts, ZEOListPtrZEOGeometry& substitutes,
                       ZEOQDPolyWorkingObjects& working);
  void AddTo(std::vector<Part>& parts, const ZEOListPtrZEODomain& domains, ZEOQDPolyWorkingObjects& working);
  HRESULT AddFaceOnPlane(const ZEOPlane& plane, const ZEOBody& other, ZEOBody*& gathered,
                         ZEOListPtrZEOGeometry& substitutes);
  HRESULT ConvertWhereNeeded(ZEOBody*& body, ZEOBody*& other, ZEOListPtrZEOGeometry& substitutes,
                             ZEOQDPolyWorkingObjects& working);
  ZEOBody* Convert(ZEOBody& body, ZEOListPtrZEOGeometry& substitutes, ZEOQDPolyWorkingObjects& working);
  HRESULT FindLines(ZEOBody& body, ZEOListPtrZEOBody& parts, ZEOListPtrZEOGeometry& substitutes,
                    ZEOQDPolyWorkingObjects& working);
  template <class Operator>
  HRESULT Take(ZEOQDPolySubOperator<Operator>& intersect, const ZEOListPtrZEOGeometry& substitutes);
  void TakeApart(ZEOKVXJournalList& journal);

  ZEOBody& _Body;
  // A copy of the list, so later changes to the caller's list have no effect. Like the other lists
  // here, it counts from 1.
  const ZEOListPtrZEOBody _Others;
  ZEORef<ZEOKVXJournalList> _Journal;  // from the operands to the result
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

void ZEOQDPolyIntersectByMultiBodiesTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  // Otherwise GetAllSeparatedResults could still deliver the bodies of an earlier run after one
  // that found nothing.
  separator.reset();
}

// Tries the cheap way for separate planes first, then the general one. It fails for an empty list,
// which the creating function lets through.
int ZEOQDPolyIntersectByMultiBodiesTopExt::RunOperator() {
  Clear();
  if (_Others.Size() == 0) return E_FAIL;
  _Journal = ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  // S_FALSE means that the planes can't be cut one by one, and only then does the general way
  // follow. Success, an empty result and an interruption all end the run here.
  if (const HRESULT code = ArePlanesApart() ? CutIntoSlices() : S_FALSE; code != S_FALSE) return code;
  ZEOTopData topData = MakeChildTopData();
  topData.SetJournal(_Journal.Get());
  ZEOQDPolyWorkingObjects working;
  ZEOBody *body = &_Body, *other = _Others[1];
  std::vector<Part> gathered;
  ZEOListPtrZEOGeometry substitutes;
  // A single other body is used directly, and may be an infinite plane. Several have to become one
  // body, as the sub-operators take just two operands.
  if (_Others.Size() > 1) {
    other = working.Add(_PolyFactory.CreateBody());
    if (GatherOthers(other, gathered, substitutes, working) < 0) return E_FAIL;
    if (other->GetNbDomains() == 0) return S_OK;  // planes that all miss the body
  }
  if (ConvertWhereNeeded(body, other, substitutes, working) < 0) return E_FAIL;
  // Has to follow the conversions, because the tracker needs the way from the original cells to
  // their substitutes to connect the result with the caller's operands.
  if (ZEOKVXJournalList* tracked = GetCellTrackerWorkingJournal()) tracked->InsertCopy(*_Journal);
  ZEOListPtrZEOBody parts;
  // A single part would hold the same domains as the gathered body, so the list stays empty and
  // the operator works on that body as a whole.
  if (gathered.size() > 1) {
    for (const Part& part : gathered) parts.Append(part.body);
  }
  if (_Body.IsHomogeneous(1)) {
    ZEOQDPolySubOperator intersect(topData, [&](ZEOTopData* data) {
      return ZEOCreatePolyBodyIntersectWireWireTopOper(&_PolyFactory, data, body, other);  // takes faces, too
    });
    if (intersect) ZEOQDPolySetParts(intersect.GetOperator(), parts);
    return Take(intersect, substitutes);
  }
  constexpr int Many = 30;  // with more parts, too many faces would cross each other near the body
  // With 30 parts the faces are still intersected together; from 31 on, FindLines replaces them by
  // lines first.
  const bool isByLines = parts.Size() > Many;
  if (isByLines && FindLines(*body, parts, substitutes, working) < 0) return E_FAIL;
  // FindLines drops the parts that miss the body. If none is left there is no intersection, which
  // isn't an error.
  if (isByLines && parts.Size() == 0) return S_OK;
  ZEOQDPolySubOperator intersect(
      topData, [&](ZEOTopData* data) { return ZEOCreatePolyBodyIntersectTopOper(&_PolyFactory, data, body, other); });
  if (intersect) {
    if (isByLines) intersect->SetDirectAxisSystem(1);  // the lines keep their directions
    intersect->AuthorizeNotReadyBody();
    // Not for several others: what the operator gets then is a gathered body of faces, not one
    // plane.
    if (_Others.Size() == 1) intersect->EnablePolyPlanarSection();
    static_cast<ZEOQDPolyBodyIntersectTopExt&>(intersect->GetPolyOperExtension()).SetParts(parts);
  }
  return Take(intersect, substitutes);
}

// Returns whether all other bodies are planes that don't meet inside the body.
bool ZEOQDPolyIntersectByMultiBodiesTopExt::ArePlanesApart() const {
  if (_Others.Size() < 2 || _Body.GetDimension() < 2 || !ZEOTopTools::IsAKVXPolyhedralTopology(&_Body)) return false;
  ZEOMathBox box;
  _Body.GetBoundingBox(box);
  // The cross product of two unit normals has the sine of their angle as its length. Times the
  // diagonal of the box, it tells how far the planes drift apart across the body. With a diagonal
  // of 1000 and a sine of 0.00001 that is 0.01, which is too much for a resolution of 0.001.
  const double size = box.GetLow().DistanceTo(box.GetHigh()), resolution = _Tolerance.GetResolution();
  ZEOMathPlane first;
  std::vector<double> heights;
  for (const ZEOBody* other : _Others) {
    const ZEOPlane* plane = ZEOTopBodyTools::GetInfinitePlanarBodySurface(other);
    if (!plane) return false;
    const ZEOMathPlane& current = plane->GetPlane();
    if (heights.empty()) first = current;
    if (size * (current.GetNormal() ^ first.GetNormal()).Norm() > resolution) return false;
    ZEOMathPoint middle;
    box.GetBoxCenter(middle);
    // The product of the normals is about 1 or -1 and gives all heights the direction of the first
    // plane. For a middle at z = 0, the plane z = 2 facing up gives -2. The plane z = 5 facing
    // down gives 5 * -1 = -5, so the gap is 3, as it should be.
    heights.push_back(current.GetSignedDistance(middle) * (current.GetNormal() * first.GetNormal()));
  }
  std::ranges::sort(heights);
  // Once the heights are sorted, the smallest gap is between neighbours, so comparing these is
  // enough. Two equal planes have a gap of 0.
  const auto isNear = [&](double one, double next) { return next - one < ZEOQDPolyBodyPart::GetMargin(resolution); };
  return std::ranges::adjacent_find(heights, isNear) == heights.end();
}

// Cuts by one plane after the other, without an arrangement. Returns 1 if some plane needs one.
HRESULT ZEOQDPolyIntersectByMultiBodiesTopExt::CutIntoSlices() {
  // Read once and shared by all cuts, so that the body needn't be prepared again for each plane.
  const std::shared_ptr<ZEOQDPolyBodyPart> part = ZEOQDPolyBodyPart::NewToRead(_Body);
  if (!part) return S_FALSE;
  // A deque doesn't move its elements when it grows at the end. The operators have to stay alive
  // until all planes are cut, as their results and journals are read only then.
  std::deque<ZEOQDPolySubOperator<ZEOQDPolyBodyIntersectTopOper>> cuts;
  for (ZEOBody* plane : _Others) {
    ZEOTopData topData = MakeChildTopData();
    // Each cut gets a journal of its own, so that _Journal stays empty if a later plane forces the
    // general way.
    topData.SetJournal(ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration())).Get());
    auto& cut = cuts.emplace_back(topData, [&](ZEOTopData* data) {
      return ZEOCreatePolyBodyIntersectTopOper(&_PolyFactory, data, &_Body, plane);
    });
    if (!cut) return S_FALSE;
    cut->AuthorizeNotReadyBody();
    cut->EnablePolyPlanarSection();
    static_cast<ZEOQDPolyBodyIntersectTopExt&>(cut->GetPolyOperExtension()).RequireSection(part);
    // The size already includes this cut, so done is where its share ends. Three planes have 30
    // each: 0 to 30, 30 to 60 and 60 to 90.
    const double share = 90.0 / _Others.Size(), done = share * static_cast<double>(cuts.size());
    // A failure only means that the general way has to try. After an interruption it must not
    // start, hence E_FAIL.
    if (TrySubOperator(cut, done - share, done) < 0) return HasBeenInterrupted() ? E_FAIL : S_FALSE;
  }
  ZEOQDPolyWorkingObjects working;
  ZEOBody* result = nullptr;
  // From here on nothing can lead back to the general way, so the result and the journals may be
  // filled.
  for (auto& cut : cuts) {
    // This plane misses the body. If all of them do, no result body is created.
    if (!cut.GetResult()) continue;
    if (!result) result = working.Add(_PolyFactory.CreateBody());
    for (ZEODomain* wire : cut.GetResult()->GetDomains()) result->AddDomain(*wire);
    // The entries go to two places: _Journal serves the separation in TakeApart, the other call
    // passes them on to the operator's own journal.
    _Journal->InsertCopy(*cut.GetJournal());
    InsertJournalOf(cut);
  }
  if (!result) return S_OK;
  // Released from the working objects, since the result has to outlast this function.
  SetResult(working.Release(result));
  if (isTakenApart) TakeApart(*_Journal);
  return S_OK;
}

// Replaces infinite planes by faces that cover the body, and converts exact bodies one by one, since they may overlap.
// The substitutes are removed from the journal afterwards. Exact bodies that meet wires aren't converted if some of
// them are round.
HRESULT ZEOQDPolyIntersectByMultiBodiesTopExt::GatherOthers(ZEOBody*& gathered, std::vector<Part>& parts,
                                                            ZEOListPtrZEOGeometry& substitutes,
                                                            ZEOQDPolyWorkingObjects& working) {
  const auto isExact = [](const ZEOBody* other) {
    return !ZEOQDPolyArePolyhedral(other) && !ZEOTopBodyTools::GetInfinitePlanarBodySurface(other);
  };
  const auto isStraight = [&](const ZEOBody* other) {
    return ZEOTopBodyTools::IsAStraightBody(GetSoftwareConfiguration(), other);
  };
  // One plane or polyhedral body among the others is enough to have the exact ones converted. For
  // a wire with a box and a cylinder, both exact, nothing is converted here; if the wire is exact
  // too, ConvertWhereNeeded turns to the wire first.
  const bool stayExact =
      _Body.IsHomogeneous(1) && std::ranges::all_of(_Others, isExact) && !std::ranges::all_of(_Others, isStraight);
  for (ZEOBody* other : _Others) {
    if (const ZEOPlane* plane = ZEOTopBodyTools::GetInfinitePlanarBodySurface(other)) {
      // A plane that misses the body adds no domain, and only the count shows this. If it goes
      // from 3 to 4, the new face is in domain 4, as domains count from 1.
      const int nbDomains = gathered->GetNbDomains();
      if (AddFaceOnPlane(*plane, *other, gathered, substitutes) < 0) return E_FAIL;
      if (gathered->GetNbDomains() > nbDomains) AddTo(parts, {gathered->GetDomain(nbDomains + 1)}, working);
      continue;
    }
    ZEOBody* added = stayExact ? other : Convert(*other, substitutes, working);
    if (!added) return E_FAIL;
    for (ZEODomain* domain : added->GetDomains()) gathered->AddDomain(*domain);
    // The domains are now in the gathered body and in a part. Exact bodies get no parts, so the
    // wire operator receives an empty list for them.
    if (!stayExact) AddTo(parts, added->GetDomains(), working);
  }
  return S_OK;
}

// Adds one of the other bodies to a part. Each part is intersected with the body separately, and contains only bodies
// that are apart from each other near it.
void ZEOQDPolyIntersectByMultiBodiesTopExt::AddTo(std::vector<Part>& parts, const ZEOListPtrZEODomain& domains,
                                                  ZEOQDPolyWorkingObjects& working) {
  const double margin = ZEOQDPolyBodyPart::GetMargin(_Tolerance.GetResolution());
  ZEOMathBox box, place;
  for (const ZEODomain* domain : domains) {
    ZEOMathBox domainBox;
    domain->GetBoundingBox(domainBox);
    box.Add(domainBox);
  }
  box.Inflate(margin);
  // Without a finite box of the body there is nothing to clip to, and the boxes are compared in
  // full.
  if (!_Body.IsInfinite() && _Body.GetBoundingBox(place) >= 0) {
    place.Inflate(margin);
    box.Clip(place);
  }
  const auto isApart = [&](const Part& part) {
    return std::ranges::none_of(part.boxes, [&](const ZEOMathBox& other) { return box.IsIntersecting(other); });
  };
  // Takes the first part that has room. If A meets B, and C meets neither, A opens part 1, B opens
  // part 2, and C joins A in part 1.
  auto part = std::ranges::find_if(parts, isApart);
  // The insertion can move the parts in memory, so the iterator must be replaced by the returned
  // one.
  if (part == parts.end()) part = parts.insert(part, {working.Add(_PolyFactory.CreateBody()), {}});
  part->boxes.push_back(box);
  for (ZEODomain* domain : domains) part->body->AddDomain(*domain);
}

// Adds a face of the plane that covers the body. Adds nothing if the plane misses it.
HRESULT ZEOQDPolyIntersectByMultiBodiesTopExt::AddFaceOnPlane(const ZEOPlane& plane, const ZEOBody& other,
                                                              ZEOBody*& gathered, ZEOListPtrZEOGeometry& substitutes) {
  ZEOMathBox box;
  _Body.GetBoundingBox(box);
  ZEOFace* face = nullptr;
  ZEOQDPolyPlanarBodyBuilder builder(plane.GetPlane(), box, _PolyFactory, GetSoftwareConfiguration());
  if (builder.Run(gathered, face, nullptr) < 0) return E_FAIL;
  if (!face) return S_OK;
  // Links the substitute to the face of the caller's plane. Without this entry the lines on it
  // couldn't be traced back to that plane.
  _Journal->ReportCreation({other.GetCells(2)[1]}, face);
  substitutes.Append(face);
  for (ZEOCell* edge : face->GetCells(1)) {
    // The border edges come from the size of the box and not from an operand, so they are reported
    // without an origin.
    _Journal->ReportCreation({}, edge);
    substitutes.Append(edge);
  }
  return S_OK;
}

// Converts exact operands where needed: neither intersection accepts two exact bodies, and the one for faces accepts no
// round ones.
HRESULT ZEOQDPolyIntersectByMultiBodiesTopExt::ConvertWhereNeeded(ZEOBody*& body, ZEOBody*& other,
                                                                  ZEOListPtrZEOGeometry& substitutes,
                                                                  ZEOQDPolyWorkingObjects& working) {
  const ZEOTopData topData(GetSoftwareConfiguration());
  const auto areTaken = [&] {
    // Looks at the current operands, so the answer can change after each conversion. The choice of
    // the rule depends on the caller's body, just as the choice of the operator in RunOperator
    // does.
    return _Body.IsHomogeneous(1) ? ZEOQDPolyArePolyhedral(body) || ZEOQDPolyArePolyhedral(other)
                                  : ZEOQDPolyBasicBooleanTopExt::AreOperands(&topData, body, other);
  };
  // The body comes first and the test is repeated before each operand, so the other one stays
  // exact if converting the body was enough.
  for (ZEOBody** operand : {&body, &other}) {
    if (areTaken()) return S_OK;
    if (ZEOTopBodyTools::GetInfinitePlanarBodySurface(*operand)) continue;
    *operand = Convert(**operand, substitutes, working);
    if (!*operand) return E_FAIL;
  }
  return areTaken() ? S_OK : Fail("QDPolyInPolyOperatorCurrentRestriction_ERR_9210");
}

// Returns the body itself if it is polyhedral. Bodies may meet along edges, so the journal contains these, too.
ZEOBody* ZEOQDPolyIntersectByMultiBodiesTopExt::Convert(ZEOBody& body, ZEOListPtrZEOGeometry& substitutes,
                                                        ZEOQDPolyWorkingObjects& working) {
  if (ZEOQDPolyArePolyhedral(&body)) return &body;
  ZEOQDPolySubOperator convert(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreateConverterToPolyhedralBody(&_PolyFactory, topData, &body);
  });
  if (!convert) return nullptr;
  // Needed for the journal that is read after the run.
  convert->EnableCellTracker();
  if (body.IsHomogeneous(1)) convert->SetSag(_Tolerance.GetResolution());  // so that points on arcs lie on them
  if (RunSubOperator(convert, 0.0, 0.0) != S_OK) return nullptr;
  if (const ZEOKVXJournalList* all = convert->GetJournalForCellTracker()) _Journal->InsertCopy(*all);
  ZEOBody* converted = working.Add(convert.TakeResult());
  // Faces, edges and vertices are all noted, as each of them could otherwise remain in the journal
  // as a cell that the caller has never seen.
  for (const int dimension : {2, 1, 0}) substitutes.Append(ZEOListPtrZEOGeometry(converted->GetCells(dimension)));
  return converted;
}

// Replaces the parts by the lines in which they meet the body. Closed lines keep the vertex in which they begin.
HRESULT ZEOQDPolyIntersectByMultiBodiesTopExt::FindLines(ZEOBody& body, ZEOListPtrZEOBody& parts,
                                                         ZEOListPtrZEOGeometry& substitutes,
                                                         ZEOQDPolyWorkingObjects& working) {
  // Empties the caller's list, which is then refilled with lines. It can end up shorter than
  // before, or empty.
  const ZEOListPtrZEOBody all = std::exchange(parts, {});
  const double share = 45.0 / all.Size();
  for (int k = 1; k <= all.Size(); ++k) {
    ZEOTopData topData = MakeChildTopData();
    topData.SetJournal(ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration())).Get());
    ZEOQDPolySubOperator intersect(topData, [&](ZEOTopData* data) {
      return ZEOCreatePolyBodyIntersectTopOper(&_PolyFactory, data, &body, all[k]);
    });
    if (intersect) intersect->AuthorizeNotReadyBody();
    if (RunSubOperator(intersect, share * (k - 1), share * k) < 0) return E_FAIL;
    if (!intersect.GetResult()) continue;
    _Journal->InsertCopy(*intersect.GetJournal());
    // Null if the caller doesn't track cells, and the extra copy is skipped then.
    const ZEOKVXJournalList* tracked = GetCellTrackerWorkingJournal() ? intersect->GetJournalForCellTracker() : nullptr;
    if (tracked) GetCellTrackerWorkingJournal()->InsertCopy(*tracked);
    parts.Append(working.Add(intersect.TakeResult()));
    for (const int dimension : {1, 0}) substitutes.Append(ZEOListPtrZEOGeometry(parts.Last()->GetCells(dimension)));
  }
  return S_OK;
}

template <class Operator>
HRESULT ZEOQDPolyIntersectByMultiBodiesTopExt::Take(ZEOQDPolySubOperator<Operator>& intersect,
                                                    const ZEOListPtrZEOGeometry& substitutes) {
  if (intersect) intersect->SetLyingOnOperand(0, 1);
  if (RunSubOperator(intersect, 0.0, 90.0) < 0) return E_FAIL;
  if (!intersect.GetResult()) return S_OK;
  // Must come before the journal is passed on, so that its entries lead from the caller's cells
  // directly to the result and not to substitutes.
  _Journal->ReportDeletion(substitutes);
  InsertJournalOf(intersect);
  SetResult(intersect.TakeResult());
  if (isTakenApart) TakeApart(*_Journal);
  return S_OK;
}

void ZEOQDPolyIntersectByMultiBodiesTopExt::TakeApart(ZEOKVXJournalList& journal) {
  journal.Tass();
  // Works on the final result and the cleaned journal, so it can only follow SetResult and the
  // deletion of the substitutes.
  separator =
      std::make_unique<ZEOQDPolyDisassembleResultBody>(*GetResult(), journal, _Others, 0, GetSoftwareConfiguration());
  separator->AddOtherOperands({&_Body}, 0);
  separator->EnableJournalMode(ZEOKVXJournal::Creation);
  // A failed separation doesn't fail the run: the joint result stays, and only the separate bodies
  // are missing.
  if (separator->Compute() < 0) separator.reset();
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyIntersectByMultiBodiesTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // The body has to come first, because the loader takes the first input as the body and the
  // remaining ones as the others.
  AddInputBody(&_Body, ZEOReadInput);
  for (ZEOBody* other : _Others) AddInputBody(other, ZEOReadInput);
}

void ZEOQDPolyIntersectByMultiBodiesTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Boolean("DisassembleResult", isTakenApart);
}

void ZEOQDPolyIntersectByMultiBodiesTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpTitle(out, 32, "#     ZEOQDPolyIntersectByMultiBodies      ");
  out << " Need disassemble result : " << ZEOQDPolyTrueFalse(isTakenApart) << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyIntersectByMultiBodiesTopOper)

using Oper = ZEOQDPolyIntersectByMultiBodiesTopOper;

void Oper::EnableDisassembleResult() { GetExtension().isTakenApart = 1; }
HRESULT Oper::GetAllSeparatedResults(ZEOListPtrZEOBody& bodies, ZEOListPtrZEOKVXJournalList& journals) {
  bodies.RemoveAll();
  journals.RemoveAll();
  if (GetExtension().separator) return GetExtension().separator->GetSeparatedResultBodies(bodies, &journals);
  // Without a separation the lists still get one entry for each other body, all null, so callers
  // can go by the index but must check for null.
  for (int i = 0; i < GetExtension().GetNbOthers(); ++i) {
    bodies.Append(nullptr);
    journals.Append(nullptr);
  }
  return S_OK;
}

Oper* ZEOCreatePolyIntersectByMultiBodiesTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                 ZEOListPtrZEOBody& others) {
  // Refuses null bodies here, since the run uses the list entries unchecked.
  if (!body || others.Locate(nullptr)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *body, others);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyIntersectByMultiBodies(ZEOKVXStream& stream, short level,
                                                                               short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto others = ZEOQDPolyTopLoader::Select<ZEOBody>(loader.GetReadInputs());
  auto* body = loader.GetReadInput<ZEOBody>(1);
  // The selection contains all bodies that were read, including the one to be intersected, which
  // would otherwise be intersected with itself.
  if (body) others.Remove(body);
  return loader.Finish(
      ZEOCreatePolyIntersectByMultiBodiesTopOper(loader.GetFactory(), &loader.GetTopData(), body, others));
}
