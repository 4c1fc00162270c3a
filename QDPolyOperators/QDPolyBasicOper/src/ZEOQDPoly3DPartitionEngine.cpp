/*
 * Partitions space into the regions that skins bound, and makes a body with volumes for the
 * selected ones. Domains must be added before the edge connections, which look up the skins of
 * their shells, and Run comes last. It divides skins that others cross, registers them, collects
 * the regions from Disconnect, and then ranks, selects and builds them. Skin numbers are positions
 * in _Skins, and the base class and _Nesting must use the same ones. Steps that return no error
 * set _HasFailed instead, which Run checks before it uses the regions. Shells, volumes and lumps
 * of the input are reused where the lookups find them.
 */
#include "ZEOQDPoly3DPartitionEngine.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <map>

#include "QDPolyBodyServices/ZEOQDPolyBodyCellNeighborhood.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolySortFacesAroundEdge.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "framework/ZEOQDPolyDump.h"

namespace {

// Numbers of regions.

constexpr int Exterior = 0;
constexpr int TraceLevelOfRegions = 2;

}  // namespace

ZEOQDPoly3DPartitionEngine::ZEOQDPoly3DPartitionEngine(ZEOGeoPolyFactory& factory,
                                                       ZEOSoftwareConfiguration* configuration)
    : ZEODisconnectEngine(configuration, factory.GetTolerance().GetResolution()),
      _Factory(factory),
      _ToolKit(factory, configuration),
      _Nesting(factory.GetTolerance().GetResolution()) {}

ZEOQDPoly3DPartitionEngine::~ZEOQDPoly3DPartitionEngine() = default;

// The number is taken before the skin is appended, so it equals the position in _Skins. A further
// call continues the numbering: after three skins, the next domain gets 3.
void ZEOQDPoly3DPartitionEngine::AddDomains(const ZEOListPtrZEODomain& domains) {
  for (ZEODomain* domain : domains) {
    _SkinOfDomain.Insert(domain, static_cast<int>(_Skins.size()));
    _Skins.push_back({domain});
  }
}

// Records how the skins meet at an edge. The lists are numbered from 1, while _Skins and the
// sheets count from 0.
void ZEOQDPoly3DPartitionEngine::AddEdgeConnection(const ZEOQDPolyBodyEdgeNeighborhood& edge) {
  ZEORawCollint sides, orientations, order, firstSides, areClear;
  ZEOListPtrZEODomain shells;
  const ZEOListPtrZEOFace faces = edge.GetBoundedFaces(&sides, &shells, &orientations);
  int sum = 0;
  bool isInOneShell = true;
  for (int k = 1; k <= faces.Size(); ++k) {
    sum += sides[k] * orientations[k];
    isInOneShell = isInOneShell && shells[k] == shells[1];
  }
  // The faces of a single shell balance here, so the shell just runs through the edge and nothing
  // else meets it. Two faces with products 1 and -1 give 0 and need no connector; a free border
  // with one face gives 1 or -1 and gets one.
  if (isInOneShell && sum == 0) return;

  // Added before the sorting, so that a failed sort leaves a connector without sheets, which
  // stands for an unknown order.
  _Connectors.push_back({edge.GetEdge(), {}});
  if (ZEOPolySortFacesAroundEdge(*edge.GetEdge(), faces, sides, shells, orientations, order, firstSides, &areClear) <
      0) {
    return;
  }
  for (int k = 1; k <= order.Size(); ++k) {
    // Faces and shells are looked up through the order, but firstSides and areClear already follow
    // it. If the order is 2, 3, 1, the first sheet has faces[2] with firstSides[1].
    _Connectors.back().sheets.push_back(
        {faces[order[k]], _SkinOfDomain.Get(shells[order[k]]), firstSides[k], areClear[k] != 0});
  }
}

// Returns null on failure. The order of the steps matters: dividing adds skins and renumbers
// sheets, so it must be finished before the skins are registered and compared with the input
// shells.
ZEOBody* ZEOQDPoly3DPartitionEngine::Run() {
  // Marked before the skins are divided, because the parts copy the flag from the skin they come
  // from. Full domains that were never added are ignored.
  for (const ZEODomain* domain : _FullDomains) {
    int skin = 0;
    if (_SkinOfDomain.Locate(domain, skin)) _Skins[skin].isFull = true;
  }
  DivideSkins();
  RegisterSkins();
  FindSmartShells();
  CollectRegions();
  // A failure noted during registration or in a nesting test takes effect only here.
  if (_HasFailed || !ComputeLevels()) return nullptr;
  SelectRegions();
  ZEOBody* result = BuildResultBody();
  if (ZEOQDPolyVars::qdpolytracesactive >= TraceLevelOfRegions) DumpCells(ZEOKVXOutput::GetOut());
  return result;
}

// Each side of a skin must see a single region. So a shell that others cross or end on is replaced by the parts between
// those edges.
void ZEOQDPoly3DPartitionEngine::DivideSkins() {
  std::vector<std::vector<Connector*>> connectorsOf(_Skins.size());
  for (Connector& connector : _Connectors) {
    for (const Connector::Sheet& sheet : connector.sheets) {
      // A domain with a single cell can't be divided. A connector is listed once for each sheet of
      // the skin, so it can occur repeatedly; DivideSkin gives the same result then.
      if (_Skins[sheet.skin].domain->GetNbCells() > 1) connectorsOf[sheet.skin].push_back(&connector);
    }
  }
  // The loop covers the skins that existed at the start. Parts appended meanwhile are already cut
  // at all dividing edges of their skin, so they need no turn of their own.
  for (int skin = 0; skin < std::ssize(connectorsOf); ++skin) DivideSkin(skin, connectorsOf[skin]);
}

// The first part replaces the skin.
void ZEOQDPoly3DPartitionEngine::DivideSkin(int skin, const std::vector<Connector*>& connectors) {
  ZEOSetOfPtr cuts;
  for (const Connector* connector : connectors) {
    if (connector->IsDividing(skin)) cuts.Insert(connector->edge);
  }
  if (cuts.IsEmpty()) return;
  const ZEOListPtrZEOShell parts = ZEOQDPolyDomainTools::DivideShell(*_Skins[skin].domain, cuts);
  ZEOMapOfPtrToInt skinOfFace;
  for (ZEOShell* part : parts) {
    const int number = part == parts[1] ? skin : static_cast<int>(_Skins.size());
    // The copy passes on the full flag; its domain is replaced in the next line.
    if (number != skin) _Skins.push_back(_Skins[skin]);
    _Skins[number].domain = _Made.Add(part);
    for (ZEOCell* cell : part->GetOrientedCells()) skinOfFace.Insert(cell, number);
  }
  // The sheets still carry the number of the undivided skin. Their faces tell which part they
  // belong to now, so that both sides of a cut are connected as different skins.
  for (Connector* connector : connectors) {
    for (Connector::Sheet& sheet : connector->sheets) {
      if (sheet.skin == skin) skinOfFace.Locate(sheet.face, sheet.skin);
    }
  }
}

// Skins are registered in the order of _Skins, because the numbers that come back from the base
// class and those passed to _Nesting are used as indices into it.
void ZEOQDPoly3DPartitionEngine::RegisterSkins() {
  for (const Skin& skin : _Skins) {
    const int number = AddSkinCell();
    _Nesting.AddDomain(*skin.domain);
    if (skin.domain->GetDimension() < 2) AddConnection({{number, 1}});  // it has no sides
  }
  // Closed shells that only touch remain separate boundaries.
  const auto isOpen = [](const Skin& skin) {
    const auto* shell = ZEOKVXCast<ZEOShell>(skin.domain);
    return shell && !shell->IsClosed();
  };
  // Wires and vertices don't count as open, since the cast gives null for them. Without an open
  // shell, no connector is registered at all.
  if (_Connectors.empty() || std::none_of(_Skins.begin(), _Skins.end(), isOpen)) return;
  for (const Connector& connector : _Connectors) {
    Sheets sheets;
    std::vector<unsigned char> areClear;
    for (const Connector::Sheet& sheet : connector.sheets) {
      sheets.emplace_back(sheet.skin, sheet.firstSide);
      areClear.push_back(sheet.isClear);
    }
    // The remaining connectors are still added; Run gives up later.
    if (AddConnection(sheets, areClear) < 0) _HasFailed = true;
  }
}

void ZEOQDPoly3DPartitionEngine::FindSmartShells() {
  // Without bodies to reuse from, all smart shell numbers stay 0.
  if (_SmartVolumeBodies.Size() == 0) return;
  _SmartData.ComputeSmartData();
  for (Skin& skin : _Skins) {
    const auto* shell = ZEOKVXCast<ZEOShell>(skin.domain);
    if (shell) _SmartData.RetrieveShellsContainingSetOfFaces(*shell, skin.smartShell[1], skin.smartShell[0]);
  }
}

// Regions are numbered from 1 here but cells from 0, so region 2 is cell 1, and the vector has one
// more entry for the exterior.
void ZEOQDPoly3DPartitionEngine::CollectRegions() {
  const int nbRegions = Disconnect();
  _Regions.resize(nbRegions + 1);
  for (int number = Exterior; number <= nbRegions; ++number) {
    const ZEODisconnectCell* cell = number == Exterior ? GetExteriorDisconnectCell() : GetDisconnectCell(number - 1);
    for (int k = 0; k < cell->GetNumberOfSkinCells(); ++k) {
      int group = 0, side = 0;
      const int skin = cell->GetSkinCell(k, group, side);
      _Regions[number].uses.push_back({skin, group, side});
    }
    // Must come before the groups are copied to the skins, since it can renumber them.
    if (number != Exterior) SeparateBoundaries(_Regions[number]);
    for (const auto& [skin, group, side] : _Regions[number].uses) {
      for (const int seen : {0, 1}) {
        // A use tells which region lies on its own side only. A skin inside the region has that
        // region on both sides, so both entries are set.
        if (seen != side && group != ZEODisconnectCell::Inside) continue;
        _Skins[skin].region[seen] = number;
        _Skins[skin].group[seen] = group;
      }
    }
  }
}

// Separates boundaries that are only connected by walls inside the region.
void ZEOQDPoly3DPartitionEngine::SeparateBoundaries(Region& region) const {
  const auto isInside = [](const Region::Use& use) { return use.group == ZEODisconnectCell::Inside; };
  // Without walls, no boundaries can have been connected by them.
  if (std::ranges::none_of(region.uses, isInside)) return;
  ZEODisjointSets parts(static_cast<int>(region.uses.size()));
  std::map<std::pair<int, const ZEOCell*>, int> firstAt;  // by group and edge
  int nbGroups = 0;
  for (int k = 0; k < std::ssize(region.uses); ++k) {
    const Region::Use& use = region.uses[k];
    if (isInside(use)) continue;
    // Becomes the first unused group number: with groups 0 and 1 it ends as 2.
    nbGroups = std::max(nbGroups, use.group + 1);
    for (const ZEOCell* edge : _Skins[use.skin].domain->GetCells(1)) {
      // Joins each use with the first one of the same group at this edge. Because the key contains
      // the group, a part never extends over two groups.
      parts.Join(firstAt.try_emplace({use.group, edge}, k).first->second, k);
    }
  }
  std::map<std::pair<int, int>, ZEOQDPoly3DPartClosedSet> sets;  // by group and part
  for (int k = 0; k < std::ssize(region.uses); ++k) {
    const Region::Use& use = region.uses[k];
    if (!isInside(use)) sets[{use.group, parts.Find(k)}].push_back({use.skin, use.side == 1 ? 1 : -1});
  }
  const auto getGroup = [](const auto& entry) { return entry.first.first; };
  // The map is ordered by group first, so two parts of one group are neighbours. If there are
  // none, every group is a single part and keeps its number.
  if (std::ranges::adjacent_find(sets, {}, getGroup) == sets.end()) return;

  // The largest part of a boundary surrounds the others, if there are any inside it.
  std::map<int, std::pair<double, int>> largest;  // by group
  for (const auto& [key, set] : sets) {
    const std::pair candidate(std::abs(_Nesting.GetVolume(set)), key.second);
    const auto [known, isFirst] = largest.try_emplace(key.first, candidate);
    // Pairs compare by volume and then by part number, so equal volumes still give one definite
    // winner.
    if (!isFirst) known->second = std::max(known->second, candidate);
  }
  std::map<int, int> groupOf;  // by part
  for (const auto& [key, set] : sets) {
    // The largest part keeps the number and the others get new ones. If group 0 consists of parts
    // with volumes 8 and 1 and is the only group, the first stays 0 and remains the outer
    // boundary, while the second becomes group 1, a void.
    groupOf[key.second] = largest[key.first].second == key.second ? key.first : nbGroups++;
  }
  for (int k = 0; k < std::ssize(region.uses); ++k) {
    if (!isInside(region.uses[k])) region.uses[k].group = groupOf[parts.Find(k)];
  }
  // BuildVolume needs the uses of a group next to each other. By now nbGroups is above every
  // number given, so the skins inside come last.
  std::ranges::stable_sort(region.uses, {},
                           [&](const Region::Use& use) { return isInside(use) ? nbGroups : use.group; });
}

// Full skins don't raise the level, except from the exterior, from which they lead to level 1.
bool ZEOQDPoly3DPartitionEngine::ComputeLevels() {
  _Regions[Exterior].level = 0;
  std::deque<int> queue = {Exterior};  // by rising level
  while (!queue.empty()) {
    const int number = queue.front();
    queue.pop_front();
    for (const Region::Use& use : _Regions[number].uses) {
      const Skin& skin = _Skins[use.skin];
      // For two nested closed shells that aren't full, the region between them gets level 1 and
      // the innermost one level 2.
      const int step = skin.isFull && number != Exterior ? 0 : 1;
      // For a skin inside the region, the region beyond is the region itself, so the next check
      // skips it.
      const int beyond = skin.region[1 - use.side], level = _Regions[number].level + step;
      // A region is visited again only if a lower level turns up, so the loop ends.
      if (_Regions[beyond].level >= 0 && _Regions[beyond].level <= level) continue;
      _Regions[beyond].level = level;
      // Regions at the same level go to the front and those one level up to the back, which keeps
      // the queue sorted.
      step == 0 ? queue.push_front(beyond) : queue.push_back(beyond);
    }
  }
  // A region that can't be reached from the exterior keeps -1 and makes the run fail.
  return std::all_of(_Regions.begin(), _Regions.end(), [](const Region& region) { return region.level >= 0; });
}

// Starts at 1, so the exterior is never selected.
void ZEOQDPoly3DPartitionEngine::SelectRegions() {
  for (std::size_t number = 1; number < _Regions.size(); ++number) {
    Region& region = _Regions[number];
    region.isSelected = _VolumeFilterMode == Alternating  ? region.level % 2 == 1
                        : _VolumeFilterMode == MatterSide ? IsOnMatterSide(region)
                                                          : true;
  }
  for (const Skin& skin : _Skins) {
    for (const int number : skin.region) {
      // Both sides of a full skin are kept whatever the filter says, except for the exterior.
      if (skin.isFull && number != Exterior) _Regions[number].isSelected = true;
    }
  }
  // Comes last, so that it also drops regions without content that a full skin has selected.
  for (Region& region : _Regions) region.isSelected = region.isSelected && HasContent(region);
}

// Skins inside the region are left out, because they don't bound it. The sign gives each skin the
// orientation with its normals pointing into the region.
bool ZEOQDPoly3DPartitionEngine::HasContent(const Region& region) const {
  ZEOQDPoly3DPartClosedSet boundary;
  for (const Region::Use& use : region.uses) {
    if (use.group != ZEODisconnectCell::Inside) boundary.push_back({use.skin, use.side == 1 ? 1 : -1});
  }
  return _Nesting.HasContent(boundary);
}

bool ZEOQDPoly3DPartitionEngine::IsOnMatterSide(const Region& region) const {
  // Matter lies where the normals point, so one bounding skin with side 1 towards the region is
  // sufficient.
  for (const Region::Use& use : region.uses) {
    if (use.group != ZEODisconnectCell::Inside && use.side == 1) return true;
  }
  // All skins face away. One between the region and the exterior must be reversed, because the exterior has no matter.
  for (const Region::Use& use : region.uses) {
    const Skin& skin = _Skins[use.skin];
    // A single closed shell with its normals pointing outwards arrives here: its inner region has
    // level 1 and side 1 faces the exterior. The region is kept, with a warning.
    if (region.level != 1 || use.group != 0 || skin.region[1] != Exterior) continue;
    ZEOKVXOutput::GetOut() << "Warning in ZEOQDPoly3DPartitionTopOper : Input Shell = "
                           << ZEOQDPolyNameAndTag{skin.domain}
                           << " with inconsistent orientation to define volume to keep\n";
    return true;
  }
  return false;
}

// Returns the selected regions, sorted by the skins of their outer boundaries.
std::vector<int> ZEOQDPoly3DPartitionEngine::SortDiscoCells() const {
  // The order of the volumes follows the numbers of the skins rather than those of the regions. If
  // region 1 has outer skins 2 and 5, and region 2 has 0 and 7, region 2 comes first. Equal lists
  // are ordered by region number.
  std::vector<std::pair<std::vector<int>, int>> sorted;
  for (std::size_t number = 1; number < _Regions.size(); ++number) {
    if (!_Regions[number].isSelected) continue;
    std::vector<int> skins;
    for (const Region::Use& use : _Regions[number].uses) {
      if (use.group == 0) skins.push_back(use.skin);
    }
    std::sort(skins.begin(), skins.end());
    sorted.emplace_back(std::move(skins), static_cast<int>(number));
  }
  std::sort(sorted.begin(), sorted.end());
  std::vector<int> numbers;
  for (const auto& [skins, number] : sorted) numbers.push_back(number);
  return numbers;
}

// One volume that can't be built makes the whole result null.
ZEOBody* ZEOQDPoly3DPartitionEngine::BuildResultBody() {
  ZEOListPtrZEOCell volumes;
  for (const int number : SortDiscoCells()) {
    ZEOVolume* volume = _Regions[number].volume = BuildVolume(_Regions[number]);
    if (!volume) return nullptr;
    volumes.Append(volume);
  }
  ZEOListPtrZEODomain lumps;
  ZEOBody* body = _ToolKit.CreateBodyFromListOfCells(volumes, nullptr, &lumps);
  if (!body) return nullptr;
  TakeOverLumps(*body, lumps);
  for (const Skin& skin : _Skins) {
    // Skins next to or inside a selected region are already part of its volume. The others are
    // added to the body as domains of their own.
    const bool boundsVolume = _Regions[skin.region[0]].isSelected || _Regions[skin.region[1]].isSelected;
    if (!boundsVolume) body->AddDomain(*skin.domain);
  }
  return body;
}

ZEOVolume* ZEOQDPoly3DPartitionEngine::BuildVolume(Region& region) {
  ZEOListPtrZEODomain domains;
  ZEORawCollint locations;
  CommonIndex volumeIndex;
  const Region::Use* const end = region.uses.data() + region.uses.size();
  // Goes through the uses in runs. Consecutive uses of one group become one shell, while each skin
  // inside the region becomes a domain by itself.
  for (const Region::Use* first = region.uses.data(); first != end;) {
    const Region::Use* next = first + 1;
    if (first->group == ZEODisconnectCell::Inside) {
      domains.Append(GetDomainInside(_Skins[first->skin], volumeIndex));
      locations.Append(ZEOLocationInside);
    } else {
      while (next != end && next->group == first->group) ++next;
      domains.Append(BuildShellFromGroup(first, next, volumeIndex));
      locations.Append(first->group == 0 ? ZEOLocationOuter : ZEOLocationVoid);
      // The skins of this group don't form a closed shell.
      if (!domains.Last()) return nullptr;
    }
    first = next;
  }
  // The lookup gets the volume index gathered from all domains together with their number. If it
  // finds an input volume, that one is returned and no new volume is made.
  if (ZEOVolume* input = _SmartData.GetInputVolume(volumeIndex.Get(), domains.Size())) {
    region.smartVolume = volumeIndex.Get();
    return input;
  }
  ZEOVolume* volume = _Made.Add(_Factory.CreateVolume());
  for (int k = 1; k <= domains.Size(); ++k) volume->AddDomain(*domains[k], locations[k]);
  return volume;
}

// Makes a shell of the skins of one closed boundary. Its oriented normals point into the region.
ZEODomain* ZEOQDPoly3DPartitionEngine::BuildShellFromGroup(const Region::Use* first, const Region::Use* end,
                                                           CommonIndex& volumeIndex) {
  int nbFaces = 0, volume = 0;
  CommonIndex shellIndex;
  for (const Region::Use* use = first; use != end; ++use) {
    nbFaces += _Skins[use->skin].domain->GetNbCells();
    // Takes the input shell as it is seen from the region, since the two sides of a skin can
    // belong to different ones.
    shellIndex.Add(_Skins[use->skin].smartShell[use->side]);
  }
  ZEOShell* input = _SmartData.GetInputShell(shellIndex.Get(), nbFaces,
                                             first->group == 0 ? ZEOLocationOuter : ZEOLocationVoid, &volume);
  volumeIndex.Add(volume);
  if (input) return input;
  // A single skin whose normals already point into the region can serve as the shell itself.
  if (end - first == 1 && first->side == 1) return _Skins[first->skin].domain;

  ZEOShell* shell = _Made.Add(_Factory.CreateShell());
  for (const Region::Use* use = first; use != end; ++use) {
    const ZEODomain& skin = *_Skins[use->skin].domain;
    for (const auto& [face, orientation] : skin.GetOrientedCells()) {
      // Faces seen from side 0 are reversed, so orientation 1 becomes -1. Negation yields an int,
      // hence the cast.
      shell->AddCell(*face, use->side == 1 ? orientation : static_cast<short>(-orientation));
    }
  }
  // A null result stops BuildVolume, and with it the run.
  return shell->IsClosed() ? shell : nullptr;
}

ZEODomain* ZEOQDPoly3DPartitionEngine::GetDomainInside(const Skin& skin, CommonIndex& volumeIndex) const {
  int volume = 0;
  // The region is on both sides, so an input shell qualifies only if both sides name the same one;
  // otherwise the index is 0.
  const int index = skin.smartShell[0] == skin.smartShell[1] ? skin.smartShell[0] : 0;
  ZEOShell* input = _SmartData.GetInputShell(index, skin.domain->GetNbCells(), ZEOLocationInside, &volume);
  volumeIndex.Add(volume);
  return input ? input : skin.domain;
}

// If the volumes of a lump are exactly those of an input lump, that lump replaces it.
void ZEOQDPoly3DPartitionEngine::TakeOverLumps(ZEOBody& body, const ZEOListPtrZEODomain& lumps) const {
  // Maps the reused volumes to the lumps they come from.
  ZEOMapOfPtrToInt inputLumpOf;
  for (const Region& region : _Regions) {
    int lump = 0;
    if (_SmartData.GetInputVolume(region.smartVolume, 0, &lump)) inputLumpOf.Insert(region.volume, lump);
  }
  // Iterates over the separate list, because the domains of the body change in the loop.
  for (ZEODomain* lump : lumps) {
    CommonIndex index;
    for (ZEOCell* cell : lump->GetOrientedCells()) index.Add(inputLumpOf.Get(cell));
    ZEOLump* input = _SmartData.GetInputLump(index.Get(), lump->GetNbCells());
    if (!input) continue;
    body.RemoveDomain(*lump, 1);
    body.AddDomain(*input);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Nesting of the skins

int ZEOQDPoly3DPartitionEngine::IsMatterInsideCB(const SkinCells& set, const std::vector<int>& orientations) {
  return RetrieveBoundedPartOrientation(MakeClosedSet(set, orientations)) == 1;
}

double ZEOQDPoly3DPartitionEngine::GetVolumeInsideCB(const SkinCells& set, const std::vector<int>& orientations) {
  return _Nesting.GetVolume(MakeClosedSet(set, orientations));
}

int ZEOQDPoly3DPartitionEngine::IsSetEnclosingSkinCellsCB(const SkinCells& set, const std::vector<int>& orientations,
                                                          const SkinCells& others) {
  return IsClosedSetEnclosingSkins(MakeClosedSet(set, orientations), others);
}

// Pairs the two lists by position, so there must be an orientation for each skin.
auto ZEOQDPoly3DPartitionEngine::MakeClosedSet(const SkinCells& skins, const std::vector<int>& orientations)
    -> ZEOQDPoly3DPartClosedSet {
  ZEOQDPoly3DPartClosedSet set;
  for (std::size_t k = 0; k < skins.size(); ++k) set.push_back({skins[k], orientations[k]});
  return set;
}

int ZEOQDPoly3DPartitionEngine::RetrieveBoundedPartOrientation(const ZEOQDPoly3DPartClosedSet& set) const {
  // The sign of the volume tells the orientation. If the set has no content, the sign means
  // nothing and the first skin is used, so the set must not be empty.
  if (_Nesting.HasContent(set)) return _Nesting.GetVolume(set) > 0 ? 1 : -1;

  // The orientation is unknown. The two sides must differ, so one skin decides for both.
  const auto& [lowest, orientation] = set.front();
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  out << " >> WARNING << in ZEOQDPoly3DPartitionEngine::RetrieveBoundedPartOrientation : SkinCell Hull with Unknown "
         "computed Orientation\n";
  DumpSet(out, set);
  out << " Ref lowest SkinCell ID = " << lowest + 1 << " with orientation = " << orientation << "\n";
  return orientation;
}

// The skins are connected, so the first one that doesn't lie on the set decides for all. Tiny skins may lie on it
// completely, within the resolution; these are compared exactly.
bool ZEOQDPoly3DPartitionEngine::IsClosedSetEnclosingSkins(const ZEOQDPoly3DPartClosedSet& set,
                                                           const SkinCells& skins) {
  for (const auto isEnclosing : {&ZEOPolySkinNesting::IsEnclosing, &ZEOPolySkinNesting::IsEnclosingExactly}) {
    for (const int skin : skins) {
      // A negative code means that this skin decides nothing, and the next one is tried. S_OK
      // means enclosed, and other codes that aren't negative mean not enclosed.
      const HRESULT code = (_Nesting.*isEnclosing)(set, skin);
      if (code >= 0) return code == S_OK;
    }
  }
  // No skin gave an answer in either pass, or there were none. The false result only lets the
  // caller go on until Run sees the failure.
  _HasFailed = true;
  return false;
}

// ---------------------------------------------------------------------------------------------------------------------
// Traces

void ZEOQDPoly3DPartitionEngine::DumpSet(ZEOKVXOutput& out, const ZEOQDPoly3DPartClosedSet& set) const {
  const int count = static_cast<int>(set.size());
  if (count == 1) {
    out << "#SkinCell = ";
  } else {
    out << "#Set of " << count << " SkinCells = ";
  }
  for (int k = 1; k <= count; ++k) {
    const auto& [skin, orientation] = set[k - 1];
    if (count > 1) out << "[" << k << "] : ";
    out << "ID=" << skin + 1 << " " << ZEOQDPolyNameAndTag{_Skins[skin].domain}
        << (orientation > 0 ? "-Left" : "-Right");
    // Breaks after the third entry and then after every fifth, so a set of ten is printed as lines
    // of three, five and two.
    const bool endsLine = k == count || k % 5 == 3;
    out << (endsLine ? "\n" : ", ");
  }
}

// Skins and connectors are shifted by one to count from 1. Regions already do, and the exterior is
// left out.
void ZEOQDPoly3DPartitionEngine::DumpCells(ZEOKVXOutput& out) const {
  for (int k = 0; k < std::ssize(_Skins); ++k) _Skins[k].Dump(out, k + 1);
  for (int k = 0; k < std::ssize(_Connectors); ++k) _Connectors[k].Dump(out, k + 1);
  for (int k = 1; k < std::ssize(_Regions); ++k) _Regions[k].Dump(out, k);
}
