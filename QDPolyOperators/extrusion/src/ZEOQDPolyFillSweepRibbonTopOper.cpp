/*
 * Joins shells and profiles along a guide wire into one body and gives callers access to the
 * pieces. Inputs come either through the operator's Add methods or from a record, and both ways
 * end in AddSweep and AddTransition, which refuse everything once a run has started. RunOperator
 * then cuts the sweeps into patches, looks for the gaps on each guide wire, fills them, joins all
 * patches and, on demand, extends the result to a target. The patches stay in the extension after
 * the run, and the query methods and the dump read them from there. Sweeps, transitions and
 * patches are numbered from 1, so that 0 can stand for a fill, a missing transition or a refused
 * input.
 */
#include "public/ZEOQDPolyFillSweepRibbonTopOper.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <limits>
#include <tuple>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyFillSweepRibbonTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "conversion/ZEOQDPolyOperUtil.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"

using Ext = ZEOQDPolyFillSweepRibbonTopExt;

// ---------------------------------------------------------------------------------------------------------------------
// The run

int Ext::RunOperator() {
  // Drops the wires, layouts and patches of an earlier run, which would otherwise be mixed with
  // the new ones.
  Clear();
  // From here on AddSweep and AddTransition return 0. Clear doesn't reset this flag.
  _HasRun = true;
  // The guide may hold nothing but wires, since its domains are cast to ZEOWire below.
  if (!_Guide.IsHomogeneous(1) || SetProgressionValue(5) < 0) return E_FAIL;
  for (ZEODomain* domain : _Guide.GetDomains(1)) {
    // Both lists grow together, so that the wire number in a patch is a valid index, counted from
    // 0, into either of them.
    _Wires.push_back(static_cast<ZEOWire*>(domain));
    _Layouts.emplace_back(*_Wires.back());
  }
  Work work;
  for (int number = 1; number <= std::ssize(sweeps); ++number) {
    if (CutSweep(number, work) < 0) return E_FAIL;
  }
  // The fills are kept apart from _Patches until all of them are made, so a failed run leaves no
  // fills among the patches.
  std::vector<Patch> fills;
  for (int wire = 0; wire < std::ssize(_Wires); ++wire) {
    if (FindGaps(wire, fills) < 0) return E_FAIL;
  }
  bool isFilled = true;
  // Filling takes the progress from 10 to 70 in equal steps. With three gaps the ranges are 10 to
  // 30, 30 to 50 and 50 to 70.
  work.fillEnd = 10;
  for (Patch& fill : fills) {
    work.fillStart = work.fillEnd;
    work.fillEnd += 60.0 / static_cast<double>(fills.size());
    if (SetProgressionValue(work.fillStart) < 0) return E_FAIL;
    // FillGap must stand before isFilled in this condition. In the other order the first failure
    // would skip the remaining gaps, and their misfits would not be collected for the common
    // report below.
    isFilled = FillGap(fill, work) >= 0 && isFilled;
    if (HasBeenInterrupted()) return E_FAIL;
  }
  if (!work.misfits.empty()) FailWithMisfits(work);
  // A run without any patches or gaps counts as empty too, because all_of is true for an empty
  // list.
  const bool isNothingThere = _Patches.empty() && std::ranges::all_of(fills, &Patch::isEmpty);
  if (!isFilled || isNothingThere) {
    // An error that is already pending says more than the general one, so it is kept. The general
    // error names the edges of the guide.
    return GetPendingError() ? E_FAIL : Fail("QDPolyInPolyRibbonWireWireInvalidWires_ERR_9243", _Guide.GetCells(1));
  }
  // Appended after the sweeps, the fills get the highest patch numbers.
  _Patches.insert(_Patches.end(), fills.begin(), fills.end());
  ZEOBody* result = JoinPatches(work);
  // The target is ignored without a reference direction, and also if the configuration has
  // transition level 0.
  if (target && UsesDirection()) {
    work.target = ZEOQDPolyOperUtil::GetPolyhedralBody(_PolyFactory, GetSoftwareConfiguration(), *target,
                                                       ZEOKVXJournal::Creation, nullptr, work.made);
    if (!work.target) return E_FAIL;
  }
  // Extends the result wire by wire, each time starting from the body that the previous wire gave.
  // A null result ends the loop and makes the run fail below.
  for (int wire = 0; result && work.target && wire < std::ssize(_Wires); ++wire) {
    result = ExtendToTarget(*result, wire, work);
  }
  if (!result || !IsResultZEOBodyReady(*result)) return E_FAIL;
  ReportLostBorders(*result);
  // The working objects go out of scope with the end of the run, so the result has to be released
  // from them first.
  SetResult(work.made.Release(result));
  return S_OK;
}

// Reports the ends of profiles that other vertices have replaced, and the free edges of faces that were left out.
void Ext::ReportLostBorders(const ZEOBody& result) {
  // Without a journal nobody receives the reports, and the search can be skipped.
  if (!GetWorkingJournal()) return;
  const auto reportIfLost = [&](ZEOCell* cell) {
    if (!result.IsHolding(*cell)) ReportDeletion(cell);
  };
  for (const Patch& profile : _Profiles) {
    // A chain of n edges has vertices with the ranks 0 to n. For three edges the ends are
    // therefore 0 and 3.
    for (const int rank : {0, profile.end.GetNbEdges()}) reportIfLost(profile.end.GetVertex(rank));
  }
  for (const Sweep& sweep : sweeps) {
    if (sweep.removed.Size() == 0) continue;
    for (ZEOCell* edge : sweep.body->GetCells(1)) {
      ZEOTopObject* face = nullptr;
      // An edge is free if it bounds a single face of the body, and that face is then the one to
      // look up. An edge between a removed face and a kept one bounds two faces and isn't
      // reported.
      const bool isFree = edge->GetBoundedTopObjects(sweep.body, &face, nullptr, 1) == 1;
      if (isFree && std::ranges::find(sweep.removed, face) != sweep.removed.end()) reportIfLost(edge);
    }
  }
}

// Removes what a run has made but keeps the inputs, so that RunOperator can call this first and
// still find its sweeps and transitions.
void Ext::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _Wires.clear();
  _Layouts.clear();
  _Patches.clear();
  _Profiles.clear();
}

// Older configurations have fewer methods to fill a gap. See FillGap.
void Ext::ManageVersioning() {
  ZEOQDPolyOperTopExt::ManageVersioning();
  _TransitionLevel = 0;
  for (const int feature : {ZEOKVXVersionLevel_PolyFillSweepRibbon_ApplyTransfoToGuide,
                            ZEOKVXVersionLevel_PolyFillSweepRibbon_TransitionLevel2,
                            ZEOKVXVersionLevel_PolyFillSweepRibbon_TransitionLevel3}) {
    // Counts the features that the configuration supports, which gives a level from 0 to 3.
    _TransitionLevel += CheckVersioningLevel(feature);
  }
  const char* forced = ZEOQDPolyVariables::PolyFillSweepRibbon_TransitionMode;
  // The variable replaces the counted level instead of adding to it, and has no effect on older
  // configurations. A text that doesn't begin with a number gives level 0.
  if (forced && _VersioningHelp.IsConfigLevelBestSoFar()) _TransitionLevel = std::atoi(forced);
}

void Ext::DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) {
  ZEOQDPolyOperTopExt::DeclareInputBodiesWithPersistentMeshes(bodies);
  for (const Sweep& sweep : sweeps) {
    // Profiles are left out because they contribute a border to the fills beside them, but no
    // faces.
    if (!sweep.isProfile) bodies.Append(sweep.body);
  }
}

// Sorts pointers, so the patches keep their numbers. The pointers become invalid as soon as
// _Patches changes.
std::vector<const Ext::Patch*> Ext::GetPatchesAlongGuide() const {
  std::vector<const Patch*> patches;
  for (const Patch& patch : _Patches) patches.push_back(&patch);
  // Sorts by wire, then by the start within the first turn, then by length. If one patch goes from
  // 3 to 3 and another from 3 to 5, the one without length comes first, which keeps the joined
  // chains in order.
  std::ranges::stable_sort(patches, {}, [this](const Patch* patch) {
    return std::tuple(patch->wire, _Layouts[patch->wire].GetInFirstTurn(patch->from), patch->to - patch->from);
  });
  return patches;
}

// Joins the guide edges of sweeps and fills alike. They already run along the guide and need no
// reversal, unlike those of the opposite side.
ZEOQDPolyEdgeChain Ext::GetBoundaryOnGuide() const {
  Chain all;
  for (const Patch* patch : GetPatchesAlongGuide()) all.Append(patch->onGuide);
  return all;
}

// The border of a patch runs back on the opposite side. Reversing each part makes the joined chain
// run in the direction of the guide.
ZEOQDPolyEdgeChain Ext::GetOppositeBoundary() const {
  Chain all;
  for (const Patch* patch : GetPatchesAlongGuide()) all.Append(patch->onOpposite.GetReversed());
  return all;
}

ZEOListPtrZEOCell Ext::GetFillFaces() const {
  ZEOListPtrZEOCell faces;
  for (const Patch* patch : GetPatchesAlongGuide()) {
    if (patch->sweep == 0) faces.Append(patch->faces);
  }
  return faces;
}

// ---------------------------------------------------------------------------------------------------------------------
// Inputs

bool Ext::Transition::IsPlanar() const { return shape && ZEOTopBodyTools::GetInfinitePlanarBodySurface(shape); }

// An invalid sweep is stored as well and uses up a number, although 0 is returned. If the first
// sweep is invalid, the second one still gets number 2.
int Ext::AddSweep(const Sweep& sweep) {
  if (_HasRun) return 0;
  sweeps.push_back(sweep);
  return sweep.isValid ? static_cast<int>(sweeps.size()) : 0;
}

// Both sweeps must have been added before, since their numbers are checked against the current
// count. Nothing is stored if a number is out of range.
int Ext::AddTransition(const Transition& transition) {
  const int count = static_cast<int>(sweeps.size());
  if (_HasRun || transition.previous < 1 || transition.previous > count || transition.next < 1 ||
      transition.next > count) {
    return 0;
  }
  transitions.push_back(transition);
  const int number = static_cast<int>(transitions.size());
  // The sweeps refer back to the transition by its number. A later transition on the same side of
  // a sweep replaces the number there, while the earlier one stays in the list.
  sweeps[transition.previous - 1].nextTransition = sweeps[transition.next - 1].previousTransition = number;
  return number;
}

// The order in which objects are added here is a contract with AddRecordedInputs, which hands them
// out again by position. The guide has to be the first body, and the cells of all sweeps have to
// come before the vertices of the transitions.
void Ext::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(&_Guide, ZEOReadInput);
  ZEOListPtrZEOIKVXObject cells, ofTransitions;
  for (const Sweep& sweep : sweeps) {
    AddInputBody(sweep.body, ZEOChangedInput);
    // CountInputs writes the sizes of these three lists in the same order.
    for (const ZEOListPtrZEOCell& list : {sweep.onGuide, sweep.opposite, sweep.removed}) {
      for (ZEOCell* cell : list) cells.Append(cell);
    }
  }
  for (const Transition& transition : transitions) {
    // Bodies and vertices are mixed in this list. That does no harm, as reading sorts them by kind
    // and only the order within a kind matters.
    const auto append = [&](ZEOBody* body, const ZEOListPtrZEOVertex& vertices) {
      if (body) ofTransitions.Append(body);
      ofTransitions.Append(ZEOListPtrZEOIKVXObject(vertices));
    };
    append(transition.previousBody, transition.previousVertices);
    append(transition.nextBody, transition.nextVertices);
    append(transition.shape, {});
  }
  if (cells.Size() > 0) AddInputObjects(cells, ZEOReadInput);
  if (ofTransitions.Size() > 0) AddInputObjects(ofTransitions, ZEOReadInput);
  if (target) AddInputBody(target, ZEOFurtherInput);
}

// Numbers of the recorded inputs that belong to the sweeps and to the transitions, in the same order.
struct Ext::RecordedNumbers {
  ZEORawCollint sweeps;  // for each: cells on the guide, opposite cells, faces that are left out
  // For each: both sweeps, the number of vertices on both, and 1 for a shape. The number is complemented if there also
  // is a body with these vertices.
  ZEORawCollint transitions;
  ZEORawCollint directions;  // for each transition: the rank of its direction, or 0
};

// Serves for writing and for reading. When writing, the numbers are first gathered from the
// inputs. When reading, the calls fill them, and the sweeps and transitions are rebuilt from them
// at the end.
void Ext::DescribeRecord(ZEOQDPolyRecord& record) {
  RecordedNumbers numbers;
  ZEOListValZEOMathDirection directions;
  if (!record.IsReading()) CountInputs(numbers, directions);
  int nbSweeps = static_cast<int>(sweeps.size()), nbTransitions = static_cast<int>(transitions.size());
  int nbDirections = directions.Size();
  record.Count("", nbSweeps, recordedBodies.Size());
  // Records before version 3 have no removed faces and hold two numbers for each sweep instead of
  // three.
  record.Longs("", (record.GetVersion() >= 3 ? 3 : 2) * nbSweeps, numbers.sweeps);
  // The upper limit keeps the product 5 * nbTransitions in the next line within the range of an
  // int.
  record.Count("", nbTransitions, std::numeric_limits<int>::max() / 5, 4);
  record.Longs("", 5 * nbTransitions, numbers.transitions, 4);
  record.Longs("", nbTransitions, numbers.directions, 5);
  if (record.Optional("_RefDirHasBeenSet", direction, 2)) record.Direction("_RefDraftDirection", *direction, 2);
  record.Count("NbLocalSpecDir", nbDirections, ZEOQDPolyRecord::FieldsLeft, 5);
  directions.SetSize(nbDirections);
  for (ZEOMathDirection& local : directions) record.Direction("curLocalSpecDir", local, 5);
  // Inputs are rebuilt only from a sound record, because the numbers serve as sizes and positions.
  if (!record.IsReading() || !record.IsSound()) return;
  // AddRecordedInputs takes the number of transitions from the size of this list. Records before
  // version 5 don't contain it, so it gets its size here, or their transitions would be lost.
  if (record.GetVersion() < 5) numbers.directions.SetSize(nbTransitions);
  record.Require(AddRecordedInputs(numbers, record.GetVersion() >= 3, directions));
  target = ZEOKVXCast<ZEOBody>(recordedTargets.Get(1));
}

// Writes the numbers that AddRecordedInputs needs to divide the flat lists of objects again.
// Changes to the order or to the count per entry must be made in both methods.
void Ext::CountInputs(RecordedNumbers& numbers, ZEOListValZEOMathDirection& directions) const {
  for (const Sweep& sweep : sweeps) {
    for (const ZEOListPtrZEOCell* list : {&sweep.onGuide, &sweep.opposite, &sweep.removed}) {
      numbers.sweeps.Append(list->Size());
    }
  }
  for (const Transition& transition : transitions) {
    const int nbPrevious = transition.previousVertices.Size(), nbNext = transition.nextVertices.Size();
    // The complement also marks a body without vertices, as ~0 is -1, while a change of sign would
    // leave 0. For sweeps 1 and 2, a previous body with three vertices, nothing on the next side
    // and no shape, the entry is 1, 2, -4, 0, 0.
    numbers.transitions.Append(ZEORawCollint{transition.previous, transition.next,
                                             transition.previousBody ? ~nbPrevious : nbPrevious,
                                             transition.nextBody ? ~nbNext : nbNext, transition.shape != nullptr});
    if (transition.direction) directions.Append(*transition.direction);
    // The size after appending is the rank of the new direction, counted from 1. If the second of
    // three transitions has no direction, the ranks are 1, 0, 2.
    numbers.directions.Append(transition.direction ? directions.Size() : 0);
  }
}

namespace {

// Recorded objects of one kind, which are taken in their order.
template <class T>
struct Supply {
  ZEOColl<T*> objects;
  // Also the index of the object taken last, because the collection counts from 1.
  int nbTaken = 0;

  // Returns false if there aren't enough objects.
  bool Take(int count, ZEOColl<T*>& taken) {
    // Refuses negative sizes from a record. Comparing with what is left avoids the sum nbTaken +
    // count, which could overflow for a huge count.
    if (count < 0 || count > objects.Size() - nbTaken) return false;
    for (; count > 0; --count) taken.Append(objects[++nbTaken]);
    return true;
  }
  bool Take(bool isWanted, T*& taken) {
    // An object that isn't wanted is no failure: the pointer becomes null and nothing is used up.
    if (isWanted && nbTaken == objects.Size()) return false;
    taken = isWanted ? objects[++nbTaken] : nullptr;
    return true;
  }
  bool IsEmpty() const { return nbTaken == objects.Size(); }
};

}  // namespace

// Returns false if the objects don't match the numbers.
bool Ext::AddRecordedInputs(const RecordedNumbers& numbers, bool hasRemovedFaces,
                            const ZEOListValZEOMathDirection& directions) {
  const int nbLists = hasRemovedFaces ? 3 : 2;
  // Each recorded body must have its full set of numbers. The pointer arithmetic on the sizes
  // below relies on this.
  if (numbers.sweeps.Size() != nbLists * recordedBodies.Size()) return false;
  // The sum has 64 bits since the single sizes come from the record and may be large.
  std::int64_t nbCells = 0;
  for (int k = 1; k <= numbers.sweeps.Size(); ++k) {
    // Every third number counts removed faces, which are supplied separately. The sizes 2, 1, 4
    // and 1, 1, 0 of two sweeps give 5 cells.
    nbCells += k % nbLists == 0 && hasRemovedFaces ? 0 : numbers.sweeps[k];
  }
  Supply<ZEOBody> bodies;
  Supply<ZEOCell> cells, faces;
  Supply<ZEOVertex> vertices;
  for (ZEOIKVXObject* object : recordedObjects) {
    if (auto* body = ZEOKVXCast<ZEOBody>(object)) {
      bodies.objects.Append(body);
    } else if (auto* face = ZEOKVXCast<ZEOFace>(object)) {
      // With bodies and faces sorted out, edges and vertices remain. A profile has vertices as its
      // cells, so the type can't tell them from the vertices of transitions. Their position does:
      // the first nbCells belong to the sweeps.
      faces.objects.Append(face);
    } else if (auto* cell = ZEOKVXCast<ZEOCell>(object); cell && cells.objects.Size() < nbCells) {
      cells.objects.Append(cell);
    } else if (auto* vertex = ZEOKVXCast<ZEOVertex>(object)) {
      vertices.objects.Append(vertex);
    }
  }
  ZEOBody* guide = nullptr;  // the operator already has it
  // Takes the guide away from the front, or the first transition with a body would get it.
  if (!bodies.Take(true, guide)) return false;
  for (int k = 0; k < recordedBodies.Size(); ++k) {
    // Data() counts from 0, unlike the collections. The sizes of sweep k therefore begin at k *
    // nbLists.
    const int* const sizes = numbers.sweeps.Data() + k * nbLists;
    Sweep sweep{ZEOKVXCast<ZEOBody>(recordedBodies[k + 1]), {}, {}, {}, false, false};
    if (!sweep.body || !cells.Take(sizes[0], sweep.onGuide) || !cells.Take(sizes[1], sweep.opposite) ||
        !faces.Take(hasRemovedFaces ? sizes[2] : 0, sweep.removed)) {
      return false;
    }
    // Neither flag is recorded. Both follow from the body and the lists: an invalid profile was
    // stored with empty lists and becomes invalid again.
    sweep.isProfile = sweep.body->IsHomogeneous(1);
    sweep.isValid = sweep.onGuide.Size() > 0 && sweep.opposite.Size() > 0;
    // The returned number is ignored on purpose. It is 0 for an invalid sweep, which must still be
    // stored so that the numbers in the transitions fit.
    AddSweep(sweep);
  }
  for (int k = 0; k < numbers.directions.Size(); ++k) {
    const int* const entry = numbers.transitions.Data() + 5 * k;
    // Undoes the complement from CountInputs, so that -4 becomes 3 and -1 becomes 0.
    const auto getSize = [](int number) { return number < 0 ? ~number : number; };
    Transition transition{entry[0], entry[1]};
    const int rank = numbers.directions[k + 1];
    // The bodies are taken in the order in which they were added: previous, next, shape. The sign
    // of an entry tells whether there is a body to take.
    if (!bodies.Take(entry[2] < 0, transition.previousBody) || !bodies.Take(entry[3] < 0, transition.nextBody) ||
        !bodies.Take(entry[4] != 0, transition.shape) ||
        !vertices.Take(getSize(entry[2]), transition.previousVertices) ||
        !vertices.Take(getSize(entry[3]), transition.nextVertices) || rank < 0 || rank > directions.Size()) {
      return false;
    }
    if (rank > 0) transition.direction = directions[rank];
    // Also rejects a record whose transition refers to a sweep that doesn't exist.
    if (AddTransition(transition) == 0) return false;
  }
  // Objects left over show that the numbers and the lists don't belong together, even if each
  // single step has succeeded.
  return bodies.IsEmpty() && cells.IsEmpty() && faces.IsEmpty() && vertices.IsEmpty();
}

namespace {

// Writes the tags of the cells. Planar faces are marked.
void DumpTags(ZEOKVXOutput& out, const ZEOListPtrZEOCell& cells) {
  // The caller writes the opening brace, and the closing one is written here.
  for (int k = 1; k <= cells.Size(); ++k) {
    out << (k > 1 ? ", " : "") << cells[k]->GetTag();
    const auto* face = ZEOKVXCast<ZEOFace>(cells[k]);
    const ZEOGeoPolySurface* surface = face ? face->GetPolySurface() : nullptr;
    if (surface && ZEOKVXCast<ZEOPlane>(surface->GetReferenceSurface())) out << " [pln] ";
  }
  out << " }\n";
}

// The name must begin with a space, since it directly follows either the count or the word "No".
void DumpCells(ZEOKVXOutput& out, const ZEOListPtrZEOCell& cells, const char* name) {
  if (cells.Size() == 0) {
    out << "   - No" << name << "\n";
    return;
  }
  out << "   - " << cells.Size() << name << ", Tags = { ";
  DumpTags(out, cells);
}

}  // namespace

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 34, "#       ZEOQDPolyFillSweepRibbon         ", GetSoftwareConfiguration());
  out << "  * Guide Wire Body  = " << ZEOQDPolyNameAndTag{&_Guide} << "\n";
  if (direction) out << " Reference Draft Direction has been specified as input : " << *direction << "\n";
  if (target) out << " *** Extrapolation has been demanded *** Target Body  = " << ZEOQDPolyNameAndTag{target} << "\n";
  out << "  This PolyFillSweepRibbon operation defines " << kvxsetw(2) << static_cast<int>(sweeps.size())
      << " Sweep bodies to join by Fill \n";
  int rank = 0;
  for (const Sweep& sweep : sweeps) {
    ++rank;
    // An invalid sweep shows its rank but has 0 as its operand ID, the same number that AddSweep
    // returned for it.
    out << "  Sweep" << (sweep.isProfile ? "  Profile" : "") << " Body [" << rank
        << "], Operand ID = " << (sweep.isValid ? rank : 0) << ", " << ZEOQDPolyNameAndTag{sweep.body} << "\n";
    DumpCells(out, sweep.onGuide, " free cells on guide");
    DumpCells(out, sweep.opposite, " opposite cells from guide");
    if (sweep.removed.Size() > 0) DumpCells(out, sweep.removed, " faces to remove");
  }
  out << "  This PolyFillSweepRibbon operation defines " << kvxsetw(2) << static_cast<int>(transitions.size())
      << " specified transitions to connect successive sweep bodies\n";
  rank = 0;
  for (const Transition& transition : transitions) {
    ++rank;
    out << (transition.IsPlanar() ? "  Planar"
            : transition.shape    ? "  Shape"
                                  : "  Sweep")
        << " Transition [ " << rank << "], Operand ID = " << rank << " between Sweep Bodies ID = { "
        << transition.previous << ", " << transition.next << " }\n";
    if (transition.shape) {
      out << " Spec body defining the local shape : " << ZEOQDPolyNameAndTag{transition.shape} << "\n";
      // With a shape, the direction and the coupled vertices are left out of the dump.
      continue;
    }
    if (transition.direction) out << " with a local spec direction = " << *transition.direction << "\n";
    for (const auto& [name, body] : {std::pair("prev", transition.previousBody), {"next", transition.nextBody}}) {
      if (!body) continue;
      out << " Spec body containing " << name << " coupling vertices : " << ZEOQDPolyNameAndTag{body} << "\n";
    }
    if (transition.previousVertices.Size() + transition.nextVertices.Size() == 0) {
      out << " without any vertex coupling\n";
    } else {
      ZEOQDPolyDumpCouples(out, {transition.previousVertices, transition.nextVertices},
                           {" previous vertices and ", " next vertices"});
    }
  }
}

void Ext::DumpOutputExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpOutputExt(out);
  const auto isSweep = [](const Patch& patch) { return patch.sweep > 0; };
  const int nbPatches = static_cast<int>(_Patches.size()),
            nbSweeps = static_cast<int>(std::ranges::count_if(_Patches, isSweep));
  out << "   -  Nb Input Sweep bodies = " << static_cast<int>(sweeps.size())
      << "\n\n   -  Nb Ouput patches = " << nbPatches << "\n\n   -  Nb Ouput Sweep patches = " << nbSweeps
      << "\n\n   -  Nb Ouput Fill patches = " << nbPatches - nbSweeps << "\n\n";
  int rank = 0;
  for (const Patch& patch : _Patches) {  // the fills come last
    out << "   - Output Patch number " << ++rank;
    if (isSweep(patch)) {
      out << "   - SWEEP PATCH coming from input body number " << patch.sweep << "\n";
    } else {
      out << "   - FILL PATCH";
      if (patch.transition > 0) {
        out << " from spec Transition ID = " << patch.transition;
      } else {
        out << " from no spec Transition";
      }
      out << " - between input bodies number { " << patch.previous << ", " << patch.next << " }\n";
    }
    // Pointers in the pairs avoid copies of the lists.
    for (const auto& [cells, name] : {std::pair(&patch.faces, " faces"),
                                      {&patch.onGuide.cells, " edges on Guide"},
                                      {&patch.onOpposite.cells, " opposite edges from Guide"}}) {
      out << " - patch containing " << cells->Size() << name << ", Tags = { ";
      DumpTags(out, *cells);
    }
  }
  DumpCells(out, GetFillFaces(), " output Fill face");
  out << "   - Output Boundary Edges On Guide with Ribbon on left side";
  GetBoundaryOnGuide().Dump(out);
  out << "   - Output Opposite Boundary Edges with Ribbon on right side";
  GetOppositeBoundary().Dump(out);
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyFillSweepRibbonTopOper)

using Oper = ZEOQDPolyFillSweepRibbonTopOper;

int Oper::AddSweepBody(ZEOBody* body, const ZEOListPtrZEOCell& freeCellsOnGuide, const ZEOListPtrZEOCell& oppositeCells,
                       const ZEOListPtrZEOCell* facesToRemove) {
  if (!body) return 0;
  // A wire with a single vertex on the guide is treated as a profile. The opposite cells are
  // ignored in this case, because the other end of the wire takes their place.
  if (body->IsHomogeneous(1) && freeCellsOnGuide.Size() == 1) {
    if (auto* vertex = ZEOKVXCast<ZEOVertex>(freeCellsOnGuide[1])) return AddSweepProfileBody(body, vertex);
  }
  // Without cells on both sides the body is stored as invalid, and the caller gets 0.
  return GetExtension().AddSweep({body, freeCellsOnGuide, oppositeCells,
                                  facesToRemove ? *facesToRemove : ZEOListPtrZEOCell(), false,
                                  freeCellsOnGuide.Size() > 0 && oppositeCells.Size() > 0});
}
int Oper::AddSweepProfileBody(ZEOBody* wireBody, ZEOVertex* vertexOnGuide) {
  if (!wireBody) return 0;
  const auto* wire = wireBody->GetDomains().Size() == 1 ? ZEOKVXCast<ZEOWire>(wireBody->GetDomains()[1]) : nullptr;
  ZEOVertex* ends[2] = {};
  // Two extremities mean that the wire is open. A closed wire has no end that could lie opposite
  // the guide.
  const bool isOpen = wire && wire->GetExtremities(ends[0], ends[1]) == 2;
  const bool isValid = isOpen && vertexOnGuide && (ends[0] == vertexOnGuide || ends[1] == vertexOnGuide);
  // Stored without cells, so the bad profile still counts as an input body and appears in the
  // dump.
  if (!isValid) return GetExtension().AddSweep({wireBody, {}, {}, {}, true, false});
  // The end that isn't on the guide becomes the opposite cell, whichever way the wire runs.
  return GetExtension().AddSweep(
      {wireBody, {vertexOnGuide}, {ends[0] == vertexOnGuide ? ends[1] : ends[0]}, {}, true, true});
}
// Bodies and vertex lists may be null. Different numbers of vertices are accepted here too, but
// HasCouples is false for them.
int Oper::AddSweepTransition(int previous, int next, ZEOBody* previousBody, ZEOBody* nextBody,
                             const ZEOListPtrZEOVertex* previousVertices, const ZEOListPtrZEOVertex* nextVertices) {
  Ext::Transition transition{previous, next, previousBody, nextBody};
  if (previousVertices) transition.previousVertices = *previousVertices;
  if (nextVertices) transition.nextVertices = *nextVertices;
  return GetExtension().AddTransition(transition);
}
int Oper::AddShapeTransition(int previous, int next, ZEOBody* shape, unsigned char planarOnly) {
  Ext::Transition transition{previous, next};
  transition.shape = shape;
  // A null shape is always refused, a shape that isn't planar only on request. Otherwise the
  // latter is stored like any transition.
  if (!shape || (planarOnly && !transition.IsPlanar())) return 0;
  return GetExtension().AddTransition(transition);
}
int Oper::AddSweepTransition(int previous, int next, const ZEOMathDirection& direction) {
  Ext::Transition transition{previous, next};
  transition.direction = direction;
  return GetExtension().AddTransition(transition);
}
void Oper::SetRefDraftDirection(const ZEOMathDirection& direction) { GetExtension().direction = direction; }
// Works together with SetRefDraftDirection, as the target has no effect alone. The two may be
// called in either order before the run.
void Oper::EnableExtrapolationBeyondTarget(ZEOBody* target) { GetExtension().target = target; }

void Oper::GetOutputBoundaryEdgesOnGuide(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) {
  const ZEOQDPolyEdgeChain all = GetExtension().GetBoundaryOnGuide();
  edges = all.cells;
  orientations = all.orientations;
  // The ribbon lies on the left of these edges, which is given as 1. The value 2 means that there
  // are no edges.
  if (side) *side = edges.Size() > 0 ? 1 : 2;
}
void Oper::GetOutputOppositeBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) {
  const ZEOQDPolyEdgeChain all = GetExtension().GetOppositeBoundary();
  edges = all.cells;
  orientations = all.orientations;
  // Seen along the guide, the ribbon is on the right of the opposite edges, hence -1 here.
  if (side) *side = edges.Size() > 0 ? -1 : 2;
}
void Oper::GetAllOutputFillFaces(ZEOListPtrZEOCell& faces) { faces = GetExtension().GetFillFaces(); }
int Oper::GetNbInputSweepBodies() { return static_cast<int>(GetExtension().sweeps.size()); }
int Oper::GetNbOutputPatches() { return static_cast<int>(GetExtension().GetPatches().size()); }
// Entries at the same place in both lists belong together. A body occurs several times if it was
// cut into several patches.
int Oper::GetOutputSweepPatches(ZEORawCollint& patches, ZEORawCollint* bodies) {
  patches.RemoveAll();
  if (bodies) bodies->RemoveAll();
  int number = 0;
  for (const Ext::Patch& patch : GetExtension().GetPatches()) {
    ++number;
    if (patch.sweep == 0) continue;
    patches.Append(number);
    if (bodies) bodies->Append(patch.sweep);
  }
  return patches.Size();
}
// The optional lists run parallel to the patches. A fill without a specified transition has 0 in
// the list of transitions.
int Oper::GetOutputFillPatches(ZEORawCollint& patches, ZEORawCollint* transitions, ZEORawCollint* previousBodies,
                               ZEORawCollint* nextBodies) {
  patches.RemoveAll();
  for (ZEORawCollint* list : {transitions, previousBodies, nextBodies}) {
    if (list) list->RemoveAll();
  }
  int number = 0;
  for (const Ext::Patch& patch : GetExtension().GetPatches()) {
    ++number;
    if (patch.sweep != 0) continue;
    patches.Append(number);
    if (transitions) transitions->Append(patch.transition);
    if (previousBodies) previousBodies->Append(patch.previous);
    if (nextBodies) nextBodies->Append(patch.next);
  }
  return patches.Size();
}
void Oper::GetOutputPatchCells(int patch, ZEOListPtrZEOCell& faces, ZEOListPtrZEOCell& edgesOnGuide,
                               ZEOListPtrZEOCell& oppositeEdges) {
  // The lists are emptied before the check, so an unknown patch number gives empty lists and not
  // the contents of an earlier call.
  for (ZEOListPtrZEOCell* list : {&faces, &edgesOnGuide, &oppositeEdges}) list->RemoveAll();
  if (patch < 1 || patch > GetNbOutputPatches()) return;
  const Ext::Patch& found = GetExtension().GetPatches()[patch - 1];
  faces = found.faces;
  edgesOnGuide = found.onGuide.cells;
  oppositeEdges = found.onOpposite.cells;
}
int Oper::RetrieveInputBodyIDFromPatch(int patch) {
  // Returns 0 for an unknown patch as well as for a fill.
  return patch < 1 || patch > GetNbOutputPatches() ? 0 : GetExtension().GetPatches()[patch - 1].sweep;
}
// A cell can lie on more than one patch, hence a list of numbers. For a null cell it stays empty.
int Oper::RetrievePatchesFromGuideCell(ZEOCell* guideCell, ZEORawCollint& patches, unsigned char fillOnly) {
  patches.RemoveAll();
  int number = 0;
  for (const Ext::Patch& patch : GetExtension().GetPatches()) {
    ++number;
    if (guideCell && (patch.sweep == 0 || !fillOnly) && GetExtension().IsOnPatch(*guideCell, patch)) {
      patches.Append(number);
    }
  }
  return patches.Size();
}

ZEOQDPolyFillSweepRibbonTopOper* ZEOCreatePolyFillSweepRibbonTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                     ZEOBody* guide) {
  // Returns null instead of an operator if the guide isn't polyhedral, so callers have to check
  // the result.
  if (!ZEOQDPolyArePolyhedral(guide)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyFillSweepRibbonTopOper>(factory, topData, *guide);
}

ZEOPolyhedralFillSweepRibbon* ZEOCreatePolyhedralFillSweepRibbon(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                 ZEOBody* guide) {
  return ZEOCreatePolyFillSweepRibbonTopOper(factory, topData, guide);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyFillSweepRibbon(ZEOKVXStream& stream, short level,
                                                                        short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // The guide is the first read input because RequireDefinitionOfInputAndOutputObjects adds it
  // before all others.
  ZEOQDPolyFillSweepRibbonTopOper* loaded =
      ZEOCreatePolyFillSweepRibbonTopOper(loader.GetFactory(), &loader.GetTopData(), loader.GetReadInput<ZEOBody>(1));
  // Creation fails for an unsuitable guide. The loader is finished in that case too, with a null
  // operator.
  if (loaded) {
    auto& extension = static_cast<ZEOQDPolyFillSweepRibbonTopExt&>(loaded->GetPolyOperExtension());
    // The three lists match the kinds under which the inputs were declared: changed for the sweep
    // bodies, read for the guide, cells and transitions, further for the target. DescribeRecord
    // rebuilds the inputs from them.
    extension.recordedBodies = loader.GetChangedInputs();
    extension.recordedObjects = loader.GetReadInputs();
    extension.recordedTargets = loader.GetFurtherInputs();
  }
  return loader.Finish(loaded);
}
