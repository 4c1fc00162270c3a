// Selects the cavities that are kept, and classifies the faces that close them.

#include <algorithm>
#include <array>

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPartitionCavityEngine.h"
#include "simplification/ZEOQDPolySimplifyTools.h"

namespace {

// What a cavity touches. The lowest level that isn't 0 counts.
enum ContactLevel { NoContact, LidFace, FaceTowardsOutside, FaceBetweenVolumes };

}  // namespace

// Returns null if there is no cavity.
ZEOBody* ZEOQDPolyPartitionCavityEngine::BuildInteriorBody() {
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  out << "PolyCavityTracker nbcavfrompw " << _CavityCandidates.Size()
      << " @ ZEOQDPolyPartitionCavityEngine::GroupCavitiesIntoBody # Nb cavities extracted by PreciseWrap\n";
  // The selection also moves dropped candidates to the matter volumes in some modes.
  // ClassifyAdditionalFaces asks for those volumes, so its groups depend on whether this call came
  // first.
  const ZEOListPtrZEOCell cavities = SelectCavities();
  if (cavities.Size() == 0) {
    out << " PolyCavityExtract " << (_LidFaces.Size() > 0 ? "ERROR" : "WARNING")
        << " after PreciseWrap computation : Nb extracted cavities = 0\n";
    return nullptr;
  }
  ZEOBody* interior = _Created.Add(_Kit->CreateBodyFromVolumes(cavities, 0));
  PutNameAndColor(interior, IsOnHealingRoad() ? "PH_HealedInteriorVolume" : "PH_PWInteriorVolume", {0, 15, 15});
  return interior;
}

// Filters the candidates by the contact level that GetContactLevels finds for each of them, and
// keeps their order. Dropped candidates are traced and, where open cavities are not wanted, turned
// into matter.
ZEOListPtrZEOCell ZEOQDPolyPartitionCavityEngine::SelectCavities() {
  // This exit is more than a shortcut: the table below would still drop candidates of the level
  // FaceBetweenVolumes, while here they stay.
  if ((_OpenCavitiesWithNoLids && !_KeepOnlyLidCavities) || _CavityCandidates.Size() == 0) return _CavityCandidates;

  // Indexed by ContactLevel, so the order must match the enum. With both options off it reads
  // {true, true, false, false}: candidates at a lid or without any contact stay, and those closed
  // by nothing but new faces go.
  const std::array<bool, 4> isAllowed = {!_KeepOnlyLidCavities, true, _OpenCavitiesWithNoLids, false};
  const std::vector<int> levels = GetContactLevels();
  ZEOListPtrZEOCell cavities;
  for (int rank = 1; rank <= _CavityCandidates.Size(); ++rank) {
    ZEOCell* volume = _CavityCandidates[rank];
    if (isAllowed[levels[rank]]) {
      cavities.Append(volume);
      continue;
    }
    TraceDropped(*volume, levels[rank] == NoContact ? "it touches no lid" : "nothing but new faces closes it");
    // The list and the set must stay in step. Where open cavities are wanted, a dropped candidate
    // enters neither.
    if (!_OpenCavitiesWithNoLids) {
      _MatterVolumes.Append(volume);
      _SetOfMatterVolumes.Insert(volume);
    }
  }
  ZEOKVXOutput::GetOut() << " Nb cavities kept after selection according to lids = " << cavities.Size() << "\n";
  return cavities;
}

// Returns the levels by rank of the candidate.
std::vector<int> ZEOQDPolyPartitionCavityEngine::GetContactLevels() const {
  ZEOMapOfPtrToInt rankOfCandidate;
  // Ranks start at 1, so that 0 can stand for a volume that is no candidate. This is also why the
  // levels have an unused entry 0.
  for (int rank = 1; rank <= _CavityCandidates.Size(); ++rank) rankOfCandidate.Insert(_CavityCandidates[rank], rank);
  std::vector<int> levels(_CavityCandidates.Size() + 1, NoContact);
  // Lowers a level but never raises it, apart from the first contact, which replaces 0. A
  // candidate touched with 3, 2 and 3 ends at 2, and one that has a lid stays at 1.
  const auto touch = [&](const ZEOVolume* volume, int level) {
    const int rank = volume ? rankOfCandidate.Get(volume) : 0;
    if (rank > 0 && (levels[rank] == NoContact || level < levels[rank])) levels[rank] = level;
  };
  ZEOVolume *first = nullptr, *second = nullptr;
  for (const ZEOFace* face : _LidFaces) {
    _Kit->GetVolumesOfFace(*face, first, second);
    touch(first, LidFace);
    touch(second, LidFace);
  }
  // In this mode only the level LidFace is allowed, so the other faces can't change the selection.
  // Dropped candidates are then all traced as touching no lid.
  if (_KeepOnlyLidCavities && !_OpenCavitiesWithNoLids) return levels;
  for (const ZEOFace* face : _AdditionalFaces) {
    _Kit->GetVolumesOfFace(*face, first, second);
    const int level = first && second ? FaceBetweenVolumes : FaceTowardsOutside;
    touch(first, level);
    touch(second, level);
  }
  return levels;
}

// Sorts each additional face by what lies on its two sides and, if that leaves it open, by its
// area. Faces and their numbers go out in two parallel lists, the bodies for each group only into
// the trace.
void ZEOQDPolyPartitionCavityEngine::ClassifyAdditionalFaces() {
  constexpr double LargeFace = 1000.0;  // in squares of the largest size that is closed
  enum Group { Stopper, Exterior, InternalGap, ExternalGap, FillHole, NbGroups };
  struct Kind {
    int number;
    const char* name;
    Color color;
  };
  // Indexed by Group, so the rows must keep the order of the enum. Several groups share a number,
  // so the output is coarser than the trace.
  constexpr Kind kinds[NbGroups] = {{0, "PH_WarningStopperFacesBody", {15, 0, 0}},
                                    {0, "PH_WarningExteriorFacesBody", {15, 8, 15}},
                                    {2, "PH_InternalGapFacesBody", {15, 12, 0}},
                                    {2, "PH_ExternalGapFacesBody", {15, 15, 0}},
                                    {1, "PH_FillHoleFacesBody", {0, 15, 0}}};
  // The area limit grows with the square of this size: 0.5 gives 1000 * 0.25 = 250. If both values
  // are 0, any face with a positive area counts as large.
  const double size = std::max(_ChordalError, _InternalGapSize);

  ZEOSetOfPtr gaps;
  for (const ZEOCell* volume : _GapFillingVolumes) gaps.Insert(volume);
  const auto classify = [&](ZEOFace* face) {
    // The order matters, because the two sides are sorted by it and the tests below rely on which
    // one is lower.
    enum Side { Outside, Air, Gap, Matter };
    const auto sideOf = [&](const ZEOVolume* volume) {
      if (!volume) return Outside;
      return _SetOfMatterVolumes.Contains(volume) ? Matter : gaps.Contains(volume) ? Gap : Air;
    };
    ZEOVolume *first = nullptr, *second = nullptr;
    _Kit->GetVolumesOfFace(*face, first, second);
    // The braces matter: std::minmax returns copies for a list, but references to its arguments,
    // here temporaries, for two values.
    const auto [low, high] = std::minmax({sideOf(first), sideOf(second)});
    if (high == Air || (low == Outside && high == Gap)) return FillHole;
    // With a limit of 250, a face of area 300 between air and matter is a Stopper, and between the
    // outside and matter an Exterior. With an area of 100 they become InternalGap and ExternalGap.
    if (GetFaceArea(face) > LargeFace * size * size) return low == Outside ? Exterior : Stopper;
    return low == Air || low == Gap ? InternalGap : ExternalGap;
  };
  ZEOListPtrZEOFace groups[NbGroups];
  for (ZEOFace* face : _AdditionalFaces) {
    const Group group = classify(face);
    groups[group].Append(face);
    _OutputAdditionalFaces.Append(face);
    _OutputAdditionalKinds.Append(kinds[group].number);
  }
  for (int group = 0; group < NbGroups; ++group) TraceCells(kinds[group].name, groups[group], kinds[group].color);
}

// Merges the cavities of a flow that are separated only by faces that come from no operand. Returns the body itself if
// there are none.
ZEOBody* ZEOQDPolyPartitionCavityEngine::MergeCavitiesSharingNewFaces(ZEOBody& interior) {
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(
      ZEOCreateVolumePartitionBodyToolKit(&interior, _Configuration.Get()));
  // Each way out without a merge hands back the given body, so a caller can tell by comparing
  // pointers.
  if (!kit) return &interior;
  ZEOSetOfPtr newFaces;
  for (const ZEOFace* face : _AdditionalFaces) newFaces.Insert(face);
  ZEOListPtrZEOFace shared, separating;
  kit->GetInternalFaces(shared);
  for (ZEOFace* face : shared) {
    if (!newFaces.Contains(face)) separating.Append(face);
  }
  // What remains is the number of new faces: 5 shared faces, 3 of them separating, leave 2.
  const int nbMerging = shared.Size() - separating.Size();
  if (nbMerging == 0) return &interior;

  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  out << " PolyCavityExtract WARNING : Nb unexpected new faces shared by cavities = " << nbMerging << "\n";
  ZEOBody* merged = ZEOQDPolySimplifyTools::SimplifyPartitionBody(*kit, separating, nullptr, nullptr);
  // Must come before the naming below, or the unchanged body would get the name and colour of a
  // merged one.
  if (!merged || merged == &interior) return &interior;
  out << " Nb cavities simplified after merge = " << merged->GetCells(3).Size() << "\n";
  PutNameAndColor(merged, "PH_SimplifInteriorVolume", {0, 10, 15});
  return _Created.Add(merged);
}
