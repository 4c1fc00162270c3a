#include "QDPolyBasicOper/ZEOQDPoly3DPartitionEngine.h"

#include <algorithm>
#include <deque>

#include "QDPolyBodyServices/ZEOQDPolyBodyCellNeighborhood.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolySortFacesAroundEdge.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "framework/ZEOQDPolyDump.h"

namespace {

// Volume filter modes; any other one fills all regions.
constexpr int Alternating = 1;
constexpr int MatterSide = 2;

// Locations of domains.
constexpr short Outer = 1;
constexpr short Void = -1;
constexpr short InsideMatter = 2;
constexpr int InBody = 3;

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

void ZEOQDPoly3DPartitionEngine::AddDomains(const ZEOListPtrZEODomain& domains) {
  for (ZEODomain* domain : domains) {
    const int skin = AddSkinCell();
    _SkinOfDomain.Insert(domain, skin);
    _Skins.push_back({domain});
    AddToNesting(*domain);
    if (domain->GetDimension() < 2) AddConnection({{skin, 1}});  // It has no sides.
  }
}

void ZEOQDPoly3DPartitionEngine::AddToNesting(const ZEODomain& domain) {
  _Nesting.AddSkin();
  for (int rank = 1; rank <= domain.GetNbCells(); ++rank) {
    short inDomain = 1, onSurface = 1;
    const ZEOCell* cell = domain.GetCell(rank, &inDomain);
    if (const auto* face = ZEOKVXCast<ZEOFace>(cell)) {
      const ZEOGeoPolySurface* surface = face->GetPolySurface(&onSurface);
      if (surface) _Nesting.AddMesh(*surface->GetMesh(), inDomain * onSurface > 0 ? -1 : 1);
    } else {
      ZEOMathPoint point;
      if (cell->GetInnerPoint(point) == S_OK) _Nesting.AddPoint(point);
    }
  }
}

void ZEOQDPoly3DPartitionEngine::AddEdgeConnection(const ZEOQDPolyBodyEdgeNeighborhood& edge) {
  ZEORawCollint sides, orientations, order, firstSides;
  ZEOListPtrZEODomain shells;
  const ZEOListPtrZEOFace faces = edge.GetBoundedFaces(&sides, &shells, &orientations);
  int sum = 0;
  bool isInOneShell = true;
  for (int k = 1; k <= faces.Size(); ++k) {
    sum += sides[k] * orientations[k];
    isInOneShell = isInOneShell && shells[k] == shells[1];
  }
  if (isInOneShell && sum == 0) return;

  if (ZEOPolySortFacesAroundEdge(*edge.GetEdge(), faces, sides, shells, orientations, order, firstSides) < 0) {
    _HasFailed = true;
    return;
  }
  Sheets sheets;
  for (int k = 1; k <= order.Size(); ++k) {
    sheets.emplace_back(_SkinOfDomain.Get(shells[order[k]]), firstSides[k]);
  }
  AddConnection(sheets);
}

ZEOBody* ZEOQDPoly3DPartitionEngine::Run() {
  for (const ZEODomain* domain : _FullDomains) {
    int skin = 0;
    if (_SkinOfDomain.Locate(domain, skin)) _Skins[skin].isFull = true;
  }
  FindSmartShells();
  CollectRegions();
  if (_HasFailed || !ComputeLevels()) return nullptr;
  SelectRegions();
  ZEOBody* result = BuildResultBody();
  if (ZEOQDPolyVars::qdpolytracesactive >= TraceLevelOfRegions) DumpRegions(ZEOKVXOutput::GetOut());
  return result;
}

void ZEOQDPoly3DPartitionEngine::FindSmartShells() {
  if (_SmartVolumeBodies.Size() == 0) return;
  _SmartData.ComputeSmartData();
  for (Skin& skin : _Skins) {
    const auto* shell = ZEOKVXCast<ZEOShell>(skin.domain);
    if (shell) _SmartData.RetrieveShellsContainingSetOfFaces(*shell, skin.smartShell[1], skin.smartShell[0]);
  }
}

void ZEOQDPoly3DPartitionEngine::CollectRegions() {
  const int nbRegions = Disconnect();
  _Regions.resize(nbRegions + 1);
  for (int number = Exterior; number <= nbRegions; ++number) {
    const ZEODisconnectCell* cell = number == Exterior ? GetExteriorDisconnectCell() : GetDisconnectCell(number - 1);
    for (int k = 0; k < cell->GetNumberOfSkinCells(); ++k) {
      int group = 0, side = 0;
      const int skin = cell->GetSkinCell(k, group, side);
      _Regions[number].uses.push_back({skin, group, side});
      for (const int seen : {0, 1}) {
        if (seen != side && group != ZEODisconnectCell::Inside) continue;
        _Skins[skin].region[seen] = number;
        _Skins[skin].group[seen] = group;
      }
    }
  }
}

// Full skins are no step, but from outside even they lead into the first level.
bool ZEOQDPoly3DPartitionEngine::ComputeLevels() {
  _Regions[Exterior].level = 0;
  std::deque<int> queue = {Exterior};  // by rising level
  while (!queue.empty()) {
    const int number = queue.front();
    queue.pop_front();
    for (const Region::Use& use : _Regions[number].uses) {
      const Skin& skin = _Skins[use.skin];
      const int step = skin.isFull && number != Exterior ? 0 : 1;
      const int beyond = skin.region[1 - use.side], level = _Regions[number].level + step;
      if (_Regions[beyond].level >= 0 && _Regions[beyond].level <= level) continue;
      _Regions[beyond].level = level;
      step == 0 ? queue.push_front(beyond) : queue.push_back(beyond);
    }
  }
  return std::all_of(_Regions.begin(), _Regions.end(), [](const Region& region) { return region.level >= 0; });
}

void ZEOQDPoly3DPartitionEngine::SelectRegions() {
  for (std::size_t number = 1; number < _Regions.size(); ++number) {
    Region& region = _Regions[number];
    region.isSelected = _VolumeFilterMode == Alternating  ? region.level % 2 == 1
                        : _VolumeFilterMode == MatterSide ? IsOnMatterSide(region)
                                                          : true;
  }
  for (const Skin& skin : _Skins) {
    for (const int number : skin.region) {
      if (skin.isFull && number != Exterior) _Regions[number].isSelected = true;
    }
  }
}

bool ZEOQDPoly3DPartitionEngine::IsOnMatterSide(const Region& region) const {
  for (const Region::Use& use : region.uses) {
    if (use.group != ZEODisconnectCell::Inside && use.side == 1) return true;
  }
  // All skins face away. One between the region and the exterior must be wrong: the exterior has no matter.
  for (const Region::Use& use : region.uses) {
    const Skin& skin = _Skins[use.skin];
    if (region.level != 1 || use.group != 0 || skin.region[1] != Exterior) continue;
    ZEOKVXOutput::GetOut() << "Warning in ZEOQDPoly3DPartitionTopOper : Input Shell = "
                           << ZEOQDPolyNameAndTag{skin.domain}
                           << " with inconsistent orientation to define volume to keep\n";
    return true;
  }
  return false;
}

// The selected regions, by the skins of their outer boundaries.
std::vector<int> ZEOQDPoly3DPartitionEngine::SortDiscoCells() const {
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
    const bool boundsVolume = _Regions[skin.region[0]].isSelected || _Regions[skin.region[1]].isSelected;
    if (!boundsVolume) body->AddDomain(*skin.domain, InBody);
  }
  return body;
}

ZEOVolume* ZEOQDPoly3DPartitionEngine::BuildVolume(Region& region) {
  ZEOListPtrZEODomain domains;
  ZEORawCollint locations;
  CommonIndex volumeIndex;
  const Region::Use* const end = region.uses.data() + region.uses.size();
  for (const Region::Use* first = region.uses.data(); first != end;) {
    const Region::Use* next = first + 1;
    if (first->group == ZEODisconnectCell::Inside) {
      domains.Append(GetDomainInside(_Skins[first->skin], volumeIndex));
      locations.Append(InsideMatter);
    } else {
      while (next != end && next->group == first->group) ++next;
      domains.Append(BuildShellFromGroup(first, next, volumeIndex));
      locations.Append(first->group == 0 ? Outer : Void);
      if (!domains.Last()) return nullptr;
    }
    first = next;
  }
  if (ZEOVolume* input = _SmartData.GetInputVolume(volumeIndex.Get(), domains.Size())) {
    region.smartVolume = volumeIndex.Get();
    return input;
  }
  ZEOVolume* volume = _Made.Add(_Factory.CreateVolume());
  for (int k = 1; k <= domains.Size(); ++k) volume->AddDomain(*domains[k], locations[k]);
  return volume;
}

// The skins of one closed boundary as a shell whose oriented normals point into the region.
ZEODomain* ZEOQDPoly3DPartitionEngine::BuildShellFromGroup(const Region::Use* first, const Region::Use* end,
                                                           CommonIndex& volumeIndex) {
  int nbFaces = 0, volume = 0;
  CommonIndex shellIndex;
  for (const Region::Use* use = first; use != end; ++use) {
    nbFaces += _Skins[use->skin].domain->GetNbCells();
    shellIndex.Add(_Skins[use->skin].smartShell[use->side]);
  }
  ZEOShell* input = _SmartData.GetInputShell(shellIndex.Get(), nbFaces, first->group == 0 ? Outer : Void, &volume);
  volumeIndex.Add(volume);
  if (input) return input;
  if (end - first == 1 && first->side == 1) return _Skins[first->skin].domain;

  ZEOShell* shell = _Made.Add(_Factory.CreateShell());
  for (const Region::Use* use = first; use != end; ++use) {
    const ZEODomain& skin = *_Skins[use->skin].domain;
    for (int rank = 1; rank <= skin.GetNbCells(); ++rank) {
      short orientation = 1;
      ZEOCell* face = skin.GetCell(rank, &orientation);
      shell->AddCell(*face, use->side == 1 ? orientation : static_cast<short>(-orientation));
    }
  }
  return shell->IsClosed() ? shell : nullptr;
}

ZEODomain* ZEOQDPoly3DPartitionEngine::GetDomainInside(const Skin& skin, CommonIndex& volumeIndex) const {
  int volume = 0;
  const int index = skin.smartShell[0] == skin.smartShell[1] ? skin.smartShell[0] : 0;
  ZEOShell* input = _SmartData.GetInputShell(index, skin.domain->GetNbCells(), InsideMatter, &volume);
  volumeIndex.Add(volume);
  return input ? input : skin.domain;
}

// Where all volumes of a lump are those of an input lump, that one takes its place.
void ZEOQDPoly3DPartitionEngine::TakeOverLumps(ZEOBody& body, const ZEOListPtrZEODomain& lumps) const {
  ZEOMapOfPtrToInt inputLumpOf;
  for (const Region& region : _Regions) {
    int lump = 0;
    if (_SmartData.GetInputVolume(region.smartVolume, 0, &lump)) inputLumpOf.Insert(region.volume, lump);
  }
  for (ZEODomain* lump : lumps) {
    CommonIndex index;
    for (int rank = 1; rank <= lump->GetNbCells(); ++rank) index.Add(inputLumpOf.Get(lump->GetCell(rank)));
    ZEOLump* input = _SmartData.GetInputLump(index.Get(), lump->GetNbCells());
    if (!input) continue;
    body.RemoveDomain(*lump, 1);
    body.AddDomain(*input, InBody);
  }
}

// Where the skins lie.

ZEOPolySkinNesting::Surface ZEOQDPoly3DPartitionEngine::MakeSurface(const SkinCells& set,
                                                                    const std::vector<int>& orientations) const {
  ZEOPolySkinNesting::Surface surface;
  for (std::size_t k = 0; k < set.size(); ++k) surface.push_back({set[k], orientations[k]});
  return surface;
}

int ZEOQDPoly3DPartitionEngine::IsMatterInsideCB(const SkinCells& set, const std::vector<int>& orientations) {
  const double volume = _Nesting.GetVolume(MakeSurface(set, orientations));
  const double resolution = _Factory.GetTolerance().GetResolution();
  if (std::abs(volume) > resolution * resolution * resolution) return volume > 0;

  // Nobody can tell. The sides must differ, so one skin decides for both.
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  out << " >> WARNING << in ZEOQDPoly3DPartitionEngine::RetrieveBoundedPartOrientation : SkinCell Hull with Unknown "
         "computed Orientation\n";
  DumpSet(out, set, orientations);
  out << " Ref lowest SkinCell ID = " << set.front() + 1 << " with orientation = " << orientations.front() << "\n";
  return orientations.front() > 0;
}

int ZEOQDPoly3DPartitionEngine::IsSetEnclosingSkinCellsCB(const SkinCells& set, const std::vector<int>& orientations,
                                                          const SkinCells& others) {
  const ZEOPolySkinNesting::Surface surface = MakeSurface(set, orientations);
  for (const int other : others) {
    const HRESULT code = _Nesting.IsEnclosing(surface, other);
    if (code >= 0) return code == S_OK;
  }
  _HasFailed = true;
  return 0;
}

// Traces.

void ZEOQDPoly3DPartitionEngine::DumpSet(ZEOKVXOutput& out, const SkinCells& set,
                                         const std::vector<int>& orientations) const {
  const int count = static_cast<int>(set.size());
  if (count == 1) {
    out << "#SkinCell = ";
  } else {
    out << "#Set of " << count << " SkinCells = ";
  }
  for (int k = 1; k <= count; ++k) {
    if (count > 1) out << "[" << k << "] : ";
    out << "ID=" << set[k - 1] + 1 << " " << ZEOQDPolyNameAndTag{_Skins[set[k - 1]].domain}
        << (orientations[k - 1] > 0 ? "-Left" : "-Right");
    const bool endsLine = k == count || k % 5 == 3;
    out << (endsLine ? "\n" : ", ");
  }
}

void ZEOQDPoly3DPartitionEngine::DumpRegions(ZEOKVXOutput& out) const {
  for (std::size_t k = 0; k < _Skins.size(); ++k) {
    const Skin& skin = _Skins[k];
    out << " ZEOQDPoly3DPartSkinCell #ID=" << static_cast<int>(k) + 1 << " " << ZEOQDPolyNameAndTag{skin.domain}
        << " - VolShellID = {" << skin.smartShell[1] << "," << skin.smartShell[0] << "}, - DiscoCellID = {"
        << skin.region[1] << "," << skin.region[0] << "}, - GroupIndex{" << skin.group[1] << "," << skin.group[0]
        << "}\n";
  }
  for (std::size_t number = 1; number < _Regions.size(); ++number) {
    const Region& region = _Regions[number];
    out << " ZEOQDPoly3DPartDiscoCell #ID=" << static_cast<int>(number) << " - Depth = " << region.level
        << " - Selected volume = " << ZEOQDPolyTrueFalse(region.isSelected)
        << "  _SmartVolumeID = " << region.smartVolume << (region.volume ? "" : "without result volume")
        << ZEOQDPolyNameAndTag{region.volume} << "\n";
    const int count = static_cast<int>(region.uses.size());
    out << count << " SkinCells :";
    for (int k = 1; k <= count; ++k) {
      const Region::Use& use = region.uses[k - 1];
      out << " ID[" << k << "]=" << use.skin + 1 << (use.side == 1 ? " (+)" : " (-)");
      if (use.group == 0) out << " is Outer";
      if (use.group < 0) out << " is Full";
      if (use.group > 0) out << " in Inner group idx=" << use.group;
      out << (k == count || k % 5 == 0 ? "\n" : ",");
    }
  }
}
