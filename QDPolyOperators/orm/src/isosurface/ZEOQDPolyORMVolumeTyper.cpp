/*
 * Finds out which origin group and type each volume of a converted or healed body belongs to. Both
 * are packed into one tag, 6 * group + type, and the key of a face holds such a tag for its back
 * and its front. Volumes are first typed from their former volume or from their unedited faces,
 * and the rest from neighbours and borders until none is left. Only then can the face types be
 * compared with the volumes beside them, and thin volumes be collected. The steps share the map of
 * tags and the lists of untyped and changed volumes, so their order matters.
 */
#include "ZEOQDPolyORMVolumeTyper.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <string>

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyArea.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyToPolyMeshConverter.h"
#include "ZEOPolyhedralObjects/ZEOPolyBoundingVolumeCompute.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"
#include "orm/ZEOQDPolyORMHealingObserver.h"
#include "orm/src/OrmTraces.h"

namespace {

// Returns the type of a volume from that of its neighbour and of the face between them, or 0 if these don't determine
// it.
int GetTypeBehindFace(int faceType, int neighbour) {
  // A face type together with the two volume types it separates. The order of the two has no
  // meaning, as the lookup tries both.
  struct Rule {
    int faceType, first, second;
  };
  static constexpr Rule rules[] = {
      {ZEOORMFrozenFace, ZEOORMFrozenVolume, ZEOORMOutside},
      {ZEOORMBorderDesign, ZEOORMInside, ZEOORMOutsideDesignSpace},
      {ZEOORMOptimized, ZEOORMInside, ZEOORMOutside},
      {ZEOORMFrozenAndBorder, ZEOORMFrozenVolume, ZEOORMOutsideDesignSpace},
      {ZEOORMBorderOfVoid, ZEOORMOutside, ZEOORMOutsideDesignSpace},
      {ZEOORMFrozenInMatter, ZEOORMFrozenVolume, ZEOORMInside},
      {ZEOORMFrozenInFrozen, ZEOORMFrozenVolume, ZEOORMFrozenVolume},
  };
  for (const Rule& rule : rules) {
    if (rule.faceType != faceType) continue;
    // For example, an optimized face beside ZEOORMInside gives ZEOORMOutside and the reverse,
    // while beside ZEOORMFrozenVolume it gives 0.
    return neighbour == rule.first ? rule.second : neighbour == rule.second ? rule.first : 0;
  }
  return 0;
}

void WarnOfMissingKey(const char* where) {
  TraceDetail(("WARNING : a poly face is not linked to a partition id while building the map PolyVol->OriginTag" +
               std::string(where))
                  .c_str());
}

}  // namespace

HRESULT ZEOQDPolyORMVolumeTyper::Run(ZEOMapOfPtrToInt& tagOfVolume, double leastThickness,
                                     ZEOListPtrZEOPolyVolume& smallCavities) {
  smallCavities.RemoveAll();
  TypeByUneditedFaces();
  const HRESULT result = Propagate();
  // Copied before the result is checked, so that the caller also gets the tags found so far if the
  // propagation fails.
  tagOfVolume = _TagOf;
  if (result < 0) return result;
  // Needs the final tags of the volumes, hence not before Propagate.
  CorrectFaces();
  return FindSmallCavities(leastThickness, smallCavities);
}

std::vector<ZEOQDPolyORMVolumeTyper::FaceOfVolume> ZEOQDPolyORMVolumeTyper::GetFaces(const ZEOPolyVolume* volume) {
  std::vector<FaceOfVolume> faces;
  ZEOSetOfPtr met;
  for (ZEOPolyCellOrbit* shell = volume->GetFirstOrbit(); shell; shell = shell->GetNextOrbit()) {
    for (ZEOPolyCellOrbitFaceIterator it(shell); !it.End(); ++it) {
      // A face with the volume on both sides can be met twice. It is listed once, with the
      // orientation met first, so that its area isn't counted double.
      if (met.Insert(it.GetFace()) == S_OK) faces.push_back({it.GetFace(), it.GetFaceOrientation()});
    }
  }
  return faces;
}

// Returns null if there is no other volume: the face is on the border of the body, or has the same
// volume on both sides.
const ZEOPolyVolume* ZEOQDPolyORMVolumeTyper::GetOtherVolume(const ZEOPolyFace* face, const ZEOPolyVolume* volume) {
  for (ZEOPolyFaceVolumeIterator it(face); !it.End(); ++it) {
    if (it.GetVolume() != volume) return it.GetVolume();
  }
  return nullptr;
}

// Returns the tag of the volume that was there before the healing, or 0 if there were several. If there was none, the
// volume is enclosed space outside the model.
int ZEOQDPolyORMVolumeTyper::GetTagOfSource(const ZEOPolyVolume* volume) const {
  // After a mere conversion there are no former tags. The result is then 0, and the faces have to
  // decide.
  const auto* sources = _TagOfFormer ? _Origins.GetSources(volume) : nullptr;
  if (!sources || sources->size() > 1) return 0;
  // The former tag can itself be 0: HealPartition sets that for volumes with several tags, to
  // leave the choice to the faces.
  return sources->empty() ? int(ZEOORMOutsideDesignSpace) : _TagOfFormer->Get(sources->front().cell);
}

// In a healed body, a few unchanged faces may lie in the wrong volume, so the larger area decides.
void ZEOQDPolyORMVolumeTyper::TypeByUneditedFaces() {
  for (int i = 1; i <= _Body.GetNbVolumes(); ++i) {
    ZEOPolyVolume* volume = _Body.GetVolume(i);
    std::map<int, double> areaOf;  // by tag
    for (const auto& [face, orientation] : GetFaces(volume)) {
      if (!_Origins.IsUnedited(face)) continue;
      if (_KeyOfFace.Get(face) == 0) WarnOfMissingKey("");
      // Orientation 1 means that the volume lies behind the face, so the tag for that side is the
      // one that applies.
      if (const int tag = orientation == 1 ? GetKey(face).behind : GetKey(face).front) {
        areaOf[tag] += ZEOPolyBodyArea::ComputeFaceArea(face);
      } else {
        Trace() << "WARNING : a polyVolume is not linked to a volume around a face\n";
      }
    }
    // No unedited face vouches for this volume, so FindSmallCavities measures it later, even if
    // its tag is found through its source.
    if (areaOf.empty()) _Changed.push_back(volume);
    // A single known source outranks the areas.
    if (const int tag = GetTagOfSource(volume)) {
      _TagOf.Set(volume, tag);
    } else if (areaOf.empty()) {
      _Untyped.push_back(volume);
    } else {
      // With an area of 3 for tag 8 and of 1 for tag 2, the volume gets 8. If areas are equal, the
      // smaller tag wins, because the map is sorted by tag.
      _TagOf.Set(volume, std::ranges::max_element(areaOf, {}, [](const auto& entry) { return entry.second; })->first);
    }
  }
}

// The most reliable pass comes first. Whenever a pass has found something, all begin again.
HRESULT ZEOQDPolyORMVolumeTyper::Propagate() {
  while (!_Untyped.empty()) {
    // The evaluation stops at the first pass that succeeds, so a weaker pass only runs when the
    // stronger ones before it found nothing. The loop ends because each success takes at least one
    // volume off the list.
    if (RunPass(Neighbours) || RunPass(Border) || RunPass(NeighboursOfAll) || RunPass(BorderOfAll)) continue;
    TraceDetail(
        "WARNING : the valid faces are not enough to find a type for each polyVolume. We use the invalid faces.");
    // Types a single volume, from which the passes above can then spread again.
    if (TypeLargestVolume()) continue;
    TraceDetail("WARNING : impossible to find the origin and type of a PolyVolume.");
    return E_FAIL;
  }
  return S_OK;
}

// If the faces suggest different types, the largest face decides.
bool ZEOQDPolyORMVolumeTyper::RunPass(Pass pass) {
  const std::size_t nbFormer = _Untyped.size();
  // Tags are set while the list is being walked, so a volume typed here can already serve as the
  // neighbour of a later one in the same pass.
  std::erase_if(_Untyped, [&](ZEOPolyVolume* volume) {
    Candidate best;
    double bestArea = 0.0;
    for (const FaceOfVolume& use : GetFaces(volume)) {
      const Candidate candidate = GetCandidate(pass, volume, use);
      const bool isKnown =
          best.type != 0 && candidate.type == best.type && (best.group == 0 || best.group == candidate.group);
      if (candidate.type == 0 || isKnown) continue;
      const double area = ZEOPolyBodyArea::ComputeFaceArea(use.face);
      // Faces without area never count, as `bestArea` starts at 0. If areas are equal, the earlier
      // face stays.
      if (area <= bestArea) continue;
      best = candidate;
      bestArea = area;
    }
    if (best.type == 0) return false;
    // Group 2 with type 3 gives 15, from which 15 / 6 and 15 % 6 yield both again.
    _TagOf.Set(volume, 6 * best.group + best.type);
    return true;
  });
  return _Untyped.size() < nbFormer;
}

ZEOQDPolyORMVolumeTyper::Candidate ZEOQDPolyORMVolumeTyper::GetCandidate(Pass pass, const ZEOPolyVolume* volume,
                                                                         const FaceOfVolume& use) const {
  const auto* sources = _Origins.GetSources(use.face);
  // The first two passes want faces with exactly one source. The other two also accept faces that
  // the healing made from nothing. Merged faces are refused by all four, as their key was chosen
  // among several.
  const std::size_t nbSourcesAtLeast = pass == Neighbours || pass == Border ? 1 : 0;
  if (!sources || sources->size() > 1 || sources->size() < nbSourcesAtLeast) return {};
  if (_KeyOfFace.Get(use.face) == 0) WarnOfMissingKey(" [Case 3]");
  const ZEOQDPolyORMFaceKey& key = GetKey(use.face);
  const int own = use.orientation == 1 ? key.behind : key.front, other = use.orientation == 1 ? key.front : key.behind;
  const ZEOPolyVolume* neighbour = GetOtherVolume(use.face, volume);
  if (own == 0) return {};
  if (pass == Border || pass == BorderOfAll) {
    const int type = own % 6;
    const bool isBorder = (key.type == ZEOORMBorderDesign && type == ZEOORMInside) ||
                          (key.type == ZEOORMBorderOfVoid && type == ZEOORMOutside) ||
                          (key.type == ZEOORMFrozenAndBorder && type == ZEOORMFrozenVolume);
    // On the border there is no neighbour to ask, so the key's own side is taken if it fits the
    // face type. An own tag of 13 becomes type 1 in group 2.
    return !neighbour && isBorder ? Candidate{type, own / 6} : Candidate{};
  }
  const int tag = neighbour ? _TagOf.Get(neighbour) : 0;
  // The neighbour must have a tag already, and the one that the key expects on that side.
  // Otherwise the key no longer describes what lies around the face.
  if (tag == 0 || tag != other) return {};
  const int type = GetTypeBehindFace(key.type, tag % 6);
  // Space outside the design space belongs to no origin group.
  if (type == ZEOORMOutsideDesignSpace) return {type, 0};
  // Across an optimized face the group is that of the neighbour, across other faces that of the
  // key's own side. A type of 0 makes RunPass ignore the candidate.
  return {type, key.type == ZEOORMOptimized ? tag / 6 : own / 6};
}

// The last resort: takes the volume with the longest bounding box side and gives it the tag beside
// its largest face, edited or not. Returns false if no face has a usable tag, which makes
// Propagate fail.
bool ZEOQDPolyORMVolumeTyper::TypeLargestVolume() {
  const auto getExtent = [](const ZEOPolyVolume* volume) {
    ZEOMathBox box;
    for (const FaceOfVolume& use : GetFaces(volume)) {
      ZEOMathBox ofFace;
      if (use.face->GetSurface()->GetMesh()->GetBoundingBox(ofFace) == S_OK) box.Add(ofFace);
    }
    return std::max({box.GetSize(0), box.GetSize(1), box.GetSize(2)});
  };
  // Requires at least one untyped volume, which the loop in Propagate ensures. The iterator stays
  // valid until the erasure below.
  const auto largest = std::ranges::max_element(_Untyped, {}, getExtent);
  int tag = 0;
  double bestArea = 0.0;
  for (const auto& [face, orientation] : GetFaces(*largest)) {
    const int tagBeside = orientation == 1 ? GetKey(face).behind : GetKey(face).front;
    const double area = ZEOPolyBodyArea::ComputeFaceArea(face);
    if (tagBeside % 6 == 0 || area <= bestArea) continue;
    tag = tagBeside;
    bestArea = area;
  }
  if (tag == 0) return false;
  _TagOf.Set(*largest, tag);
  _Untyped.erase(largest);
  return true;
}

namespace {

// Returns the type of a face, from the number of volumes of each type beside it, and from whether it lies on the
// border. Returns the former type if these don't determine it.
int GetTypeBetween(const std::array<int, 6>& nbVolumes, bool isBorder, int former) {
  const auto has = [&](int type) { return nbVolumes[type] > 0; };
  // The border of the body counts like a volume outside the design space.
  const bool isBeyond = has(ZEOORMOutsideDesignSpace) || isBorder, isOther = has(ZEOORMNotOptimizable);
  if (isBorder && former == ZEOORMFrozenAndBorder) return former;
  // Must precede the next test, which is also true for two frozen volumes.
  if (nbVolumes[ZEOORMFrozenVolume] == 2) return ZEOORMFrozenInFrozen;
  if (has(ZEOORMFrozenVolume)) {
    if (isBeyond) return ZEOORMFrozenAndBorder;
    if (has(ZEOORMOutside) || isOther) return ZEOORMFrozenFace;
    return has(ZEOORMInside) ? ZEOORMFrozenInMatter : former;
  }
  // ZEOORMOutside is tested before ZEOORMInside. A border face with only an inside volume becomes
  // ZEOORMBorderDesign.
  if (isBeyond) return has(ZEOORMOutside) ? ZEOORMBorderOfVoid : has(ZEOORMInside) ? ZEOORMBorderDesign : former;
  return isOther ? former : ZEOORMOptimized;
}

}  // namespace

// Corrects the types of faces that now lie between other volumes than their keys say.
void ZEOQDPolyORMVolumeTyper::CorrectFaces() const {
  for (int i = 1; i <= _Body.GetNbFaces(); ++i) {
    const ZEOPolyFace* face = _Body.GetFace(i);
    ZEOQDPolyORMFaceKey key = GetKey(face);
    if (_KeyOfFace.Get(face) == 0) WarnOfMissingKey(" [Case 4]");
    // Unedited faces keep their type, except optimized ones, which are checked in any case.
    if (_KeyOfFace.Get(face) == 0 || (key.type != ZEOORMOptimized && _Origins.IsUnedited(face))) continue;
    std::array<int, 6> nbOfType = {};
    int nbVolumes = 0;
    for (ZEOPolyFaceVolumeIterator it(face); !it.End() && nbVolumes < 2; ++it) {
      const int tag = _TagOf.Get(it.GetVolume());
      if (tag == 0) continue;
      ++nbVolumes;
      ++nbOfType[tag % 6];
    }
    // Exactly one tagged volume beside the face means that it lies on the border.
    const int type = GetTypeBetween(nbOfType, nbVolumes == 1, key.type);
    if (type == key.type) continue;
    if (IsDebugging()) {
      Trace() << "The healing modified the volumes leading to a new type for a face. Face " << i
              << "\nOld type = " << key.type << " new type = " << type << "\n";
    }
    key.type = type;
    // `key` is a copy, so other faces with the former key aren't affected. Only the type changes,
    // the tags of both sides remain.
    _KeyOfFace.Set(face, _Keys.GetNumber(key));
  }
}

// Returns whether a volume encloses almost nothing. That can happen where iso-nodes were moved onto the origin body.
bool ZEOQDPolyORMVolumeTyper::IsFlat(const ZEOPolyVolume* volume, double edgeLength) {
  constexpr double Rounding = 1e-6;
  constexpr int LocationOfWalls = 3;  // of faces with the volume on both sides
  ZEOPolySkinNesting skins(0.0);
  const int skin = skins.AddSkin();
  for (ZEOPolyCellOrbit* shell = volume->GetFirstOrbit(); shell; shell = shell->GetNextOrbit()) {
    // Walls enclose nothing, but would enlarge the area and so the limit below.
    if (shell->GetLocation() == LocationOfWalls) continue;
    for (ZEOPolyCellOrbitFaceIterator it(shell); !it.End(); ++it) {
      skins.AddMesh(*it.GetFace()->GetSurface()->GetMesh(), it.GetFaceOrientation());
    }
  }
  // Volume divided by area measures the thickness. For an edge length of 2 and an area of 10, up
  // to 2e-5 counts as flat. The sign is dropped, as it only depends on the orientation.
  return std::abs(skins.GetVolume({{skin, 1}})) <= Rounding * edgeLength * skins.GetArea({{skin, 1}});
}

HRESULT ZEOQDPolyORMVolumeTyper::FindSmallCavities(double leastThickness,
                                                   ZEOListPtrZEOPolyVolume& smallCavities) const {
  HRESULT result = S_OK;
  // Flatness is tested for all volumes, the costlier box below only for those without usable
  // unedited faces.
  for (int i = 1; i <= _Body.GetNbVolumes(); ++i) {
    if (IsFlat(_Body.GetVolume(i), leastThickness)) smallCavities.Append(_Body.GetVolume(i));
  }
  for (ZEOPolyVolume* volume : _Changed) {
    if (smallCavities.Locate(volume) > 0) continue;
    const ZEORef filter(ZEOPolyBodyCopier::NewSelectionFilter(volume, 1));
    ZEORef<ZEOPolyBody> copy;
    const ZEORef mesh(ZEOPolyMeshImpl::New(1, 1, 0));
    ZEOPolyOBB box;
    if (ZEOPolyBodyCopier(4).DoCopy(&_Body, copy.Out(), nullptr, nullptr, nullptr, nullptr, filter.Get()) < 0 ||
        ZEOPolyBodyToPolyMeshConverter().Run(copy.Get(), mesh.Get()) < 0 ||
        ZEOPolyBoundingVolumeCompute::ComputeOBBFromPolyMesh(*mesh, box, nullptr) < 0) {
      // A volume that can't be measured doesn't stop the others, but the caller learns of it at
      // the end.
      result = E_FAIL;
      continue;
    }
    const ZEOMathVector size = box.Diagonal();
    // The shortest side decides: 5 x 4 x 0.3 is listed for a least thickness of 0.5. A side equal
    // to the limit is listed too.
    if (std::min({size.GetX(), size.GetY(), size.GetZ()}) > leastThickness) continue;
    smallCavities.Append(volume);
    if (!IsDebugging()) continue;
    Trace() << "  Tag Small Cavity (as a PolyVolume) = " << volume->GetCellTag() << "\n";
  }
  if (smallCavities.Size() > 0 && IsDebugging()) {
    Trace() << "WARNING: the healing generated " << smallCavities.Size() << " small cavities to remove.\n";
  }
  return result;
}
