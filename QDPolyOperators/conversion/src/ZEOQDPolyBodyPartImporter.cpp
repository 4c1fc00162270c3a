#include "ZEOQDPolyBodyPartImporter.h"

#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOFetchAhead.h"
#include "ZEOTopologicalObjects/ZEOLowerUses.h"

ZEOQDPolyBodyPartImporter::ZEOQDPolyBodyPartImporter(ZEOQDPolyBodyPrivateImporter& importer,
                                                     const ZEORawCollPV& journals)
    : _Importer(importer), _PolyBody(*importer._PolyBody), _Journals(journals) {}

HRESULT ZEOQDPolyBodyPartImporter::Run(ZEOBody& body) {
  if (!ReadNewFaces()) return E_FAIL;
  AddMissingFaces();
  KeepVoidsInTheirVolumes();
  std::ranges::stable_sort(_Bounds, {}, &Bound::place);
  if (!JoinAlongEdges(GetDistances()) && !JoinAlongEdges(std::vector<Distance>(_Bounds.size(), Near))) return E_FAIL;
  if (!FindSkins()) return E_FAIL;
  MakeVolumes(body);
  return S_OK;
}

// No when a volume has a face on both sides.
bool ZEOQDPolyBodyPartImporter::ReadNewFaces() {
  std::vector<std::int64_t> places(_PolyBody.GetFace(_PolyBody.GetNbFaces())->GetCellTag() + 1);  // by tag
  for (int i = 1; i <= _PolyBody.GetNbFaces(); ++i) {
    places[_PolyBody.GetFace(i)->GetCellTag()] = GetPlace(*_PolyBody.GetFace(i), i);
  }
  for (_NbVolumes = 0; _NbVolumes < _PolyBody.GetNbVolumes(); ++_NbVolumes) {
    for (ZEOPolyCellOrbit* orbit = _PolyBody.GetVolume(_NbVolumes + 1)->GetFirstOrbit(); orbit;
         orbit = orbit->GetNextOrbit()) {
      for (ZEOPolyVolumeOrbitCellIterator it(orbit); !it.End(); ++it) {
        ZEOPolyFace* polyFace = it.GetCell()->CastToFace();
        short meshVsFace = 2;
        ZEOFace* face = polyFace ? _Importer.GetImage(*polyFace, &meshVsFace) : nullptr;
        if (!face || meshVsFace == 2 || orbit->GetLocation() == 3) return false;
        // Triangles point out of the matter, oriented normals into it.
        const auto orientation = static_cast<short>(-it.GetFaceOrientation() * meshVsFace);
        const short location = orbit->GetLocation() == 2 ? ZEOLocationVoid : ZEOLocationOuter;
        _Bounds.push_back({places[polyFace->GetCellTag()], face, orientation, location, _NbVolumes, New, false});
      }
    }
  }
  return true;
}

std::int64_t ZEOQDPolyBodyPartImporter::GetPlace(const ZEOPolyFace& polyFace, int number) const {
  for (int operand = 1; operand <= _Journals.Size(); ++operand) {
    const auto& journal = *static_cast<ZEOQDPolyOperBodyJournal*>(_Journals.Get(operand));
    ZEORawCollint sources;
    journal.RetrieveAllCellsJournalIDFromImagePolyCell(polyFace, sources);
    if (sources.Size() == 0) continue;
    const ZEOQDPolyBodyPart* part = journal.GetPart();
    const int rank = part ? part->GetPlace(journal.GetCellJournal(sources[1]).GetInitialCell()) : number;
    return (std::int64_t(operand) << 32) + rank;
  }
  return (std::int64_t(_Journals.Size() + 1) << 32) + number;
}

void ZEOQDPolyBodyPartImporter::AddMissingFaces() {
  for (int operand = 1; operand <= _Journals.Size(); ++operand) {
    const ZEOQDPolyBodyPart* part = static_cast<ZEOQDPolyOperBodyJournal*>(_Journals.Get(operand))->GetPart();
    if (!part || !part->IsRestKept()) continue;
    const ZEOVolume* last = nullptr;
    for (const ZEOQDPolyBodyPart::Shell& shell : part->GetShells()) {
      _NbVolumes += std::exchange(last, shell.volume) != shell.volume;
      _Shells.push_back({&shell, (std::int64_t(operand) << 32) + shell.nbFacesBefore, _NbVolumes - 1});
      auto near = shell.near.begin();
      int rank = 0;
      for (const auto& [face, orientation] : shell.shell->GetOrientedCells<ZEOFace>()) {
        if (++rank; near != shell.near.end() && *near == rank) {
          ++near;
          continue;
        }
        _Bounds.push_back({_Shells.back().place + rank, face, orientation, shell.location, _NbVolumes - 1,
                           static_cast<int>(_Shells.size()) - 1, true});
      }
    }
  }
}

// When a volume with voids falls apart, they may lie in any piece, also in one that has no missing faces. So the new
// faces of its shells belong to them too: a shell must remain one skin.
void ZEOQDPolyBodyPartImporter::KeepVoidsInTheirVolumes() {
  for (Bound& bound : _Bounds) {
    const auto next = std::ranges::lower_bound(_Shells, bound.place, {}, &KnownShell::place);
    if (bound.isMissing || next == _Shells.begin()) continue;
    const KnownShell& known = next[-1];
    if (known.place >> 32 != bound.place >> 32 || known.shell->volume->GetNbDomains() == 1) continue;
    bound.shell = static_cast<int>(&known - _Shells.data());
    bound.location = known.shell->location;
  }
}

std::vector<ZEOQDPolyBodyPartImporter::Distance> ZEOQDPolyBodyPartImporter::GetDistances() const {
  const double resolution = _Importer._Factory.GetTolerance().GetResolution();
  std::vector<Distance> distances;
  for (const Bound& bound : _Bounds) distances.push_back(bound.isMissing ? Far : Near);
  for (int operand = 1; operand <= _Journals.Size(); ++operand) {
    const ZEOQDPolyBodyPart* part = static_cast<ZEOQDPolyOperBodyJournal*>(_Journals.Get(operand))->GetPart();
    if (!part || !part->IsRestKept()) continue;
    ZEOMathBox reached;
    for (const ZEOQDPolyBodyPart::Shell& shell : part->GetShells()) {
      for (const int rank : shell.near) reached.Add(part->GetBoxAt(shell.nbFacesBefore + rank));
    }
    for (const Distance next : {Near, Middle}) {
      const ZEOMathBox former = reached;
      for (std::size_t i = 0; i < _Bounds.size(); ++i) {
        if (distances[i] != Far || _Bounds[i].place >> 32 != operand) continue;
        const ZEOMathBox& box = part->GetBoxAt(static_cast<int>(_Bounds[i].place));
        if (!former.IsIntersecting(box, resolution)) continue;
        distances[i] = next;
        reached.Add(box);
      }
    }
  }
  return distances;
}

// Two faces at an edge hang together. Wherever faces meet they must cancel, else something is open. Far from the cuts
// they do as before.
bool ZEOQDPolyBodyPartImporter::JoinAlongEdges(const std::vector<Distance>& distances) {
  struct Edge {
    int first = 0, last = 0, nbUses = 0, sum = 0;
    bool isNear = false;
  };
  ZEOObjectNumbers numberOf;
  std::vector<Edge> edges(1);
  std::vector<int> bounds;
  ZEOListPtrZEOCell faces;
  for (int i = 0; i < std::ssize(_Bounds); ++i) {
    if (distances[i] == Far) continue;
    bounds.push_back(i);
    faces.Append(_Bounds[i].face);
  }
  for (std::size_t k = 0; k < bounds.size(); ++k) {
    const int i = bounds[k];
    ZEOFetchAhead(faces, static_cast<int>(k) + 1, ZEOFetched::BordersAndTheirCells);
    ZEOForEachLowerUse(*_Bounds[i].face, [&](const ZEOCell& lower, int side) {
      if (side == 0) return;
      int& number = numberOf[lower];
      if (number == 0) {
        number = static_cast<int>(edges.size());
        edges.push_back({i});
      }
      Edge& edge = edges[number];
      edge.last = i;
      edge.sum += side * _Bounds[i].orientation;
      ++edge.nbUses;
      edge.isNear |= distances[i] == Near;
    });
  }
  _BoundsOfSkin = ZEODisjointSets(static_cast<int>(_Bounds.size()));
  _SameVolume = ZEODisjointSets(_NbVolumes);
  for (const Bound& bound : _Bounds) {
    if (bound.shell != New) _SameVolume.Join(bound.volume, _Shells[bound.shell].volume);
  }
  for (const Edge& edge : edges) {
    if (!edge.isNear) continue;  // Others may meet there, too.
    if (edge.sum != 0) return false;
    if (edge.nbUses != 2) continue;
    _BoundsOfSkin.Join(edge.first, edge.last);
    _SameVolume.Join(_Bounds[edge.first].volume, _Bounds[edge.last].volume);
  }
  return JoinFarFaces(distances);
}

// From each of them a way over its shell leads to the cuts, so they hang together if the near ones of the shell do.
bool ZEOQDPolyBodyPartImporter::JoinFarFaces(const std::vector<Distance>& distances) {
  if (std::ranges::find(distances, Far) == distances.end()) return true;
  std::vector<int> firstOf(_Shells.size(), -1);
  for (const Distance distance : {Near, Middle, Far}) {
    for (int i = 0; i < std::ssize(_Bounds); ++i) {
      if (!_Bounds[i].isMissing || distances[i] != distance) continue;
      int& first = firstOf[_Bounds[i].shell];
      if (first < 0) first = i;
      if (distance == Near && _BoundsOfSkin.Find(i) != _BoundsOfSkin.Find(first)) return false;
      _BoundsOfSkin.Join(i, first);
    }
  }
  return true;
}

// Known shells tell whether they were outside or around a void, and a run far from them changes that only where it
// takes them apart. New skins know it only in volumes without known ones.
bool ZEOQDPolyBodyPartImporter::FindSkins() {
  std::vector<int> skinAt(_Bounds.size(), -1);  // by lowest bound
  std::vector<int> skinOf(_Shells.size(), -1);
  for (int i = 0; i < std::ssize(_Bounds); ++i) {
    const Bound& bound = _Bounds[i];
    int& number = skinAt[_BoundsOfSkin.Find(i)];
    if (number < 0) {
      number = static_cast<int>(_Skins.size());
      _Skins.push_back({{}, bound.location, _SameVolume.Find(bound.volume), New, 0});
    }
    Skin& skin = _Skins[number];
    skin.bounds.push_back(i);
    if (bound.shell == New) continue;
    skin.nbMissing += bound.isMissing;
    if (skin.shell == New || bound.location == ZEOLocationOuter) skin.location = bound.location;
    skin.shell = bound.shell;
    if (skinOf[bound.shell] >= 0 && skinOf[bound.shell] != number) return false;
    skinOf[bound.shell] = number;
  }
  struct Volume {
    int nbSkins = 0, nbOuter = 0, nbKnown = 0;
  };
  std::vector<Volume> volumes(_NbVolumes);
  for (const Skin& skin : _Skins) {
    Volume& volume = volumes[skin.volume];
    ++volume.nbSkins;
    volume.nbOuter += skin.location == ZEOLocationOuter;
    volume.nbKnown += skin.shell != New;
  }
  return std::ranges::all_of(volumes, [](const Volume& volume) {
    return volume.nbSkins == 0 || (volume.nbOuter == 1 && (volume.nbKnown == 0 || volume.nbKnown == volume.nbSkins));
  });
}

void ZEOQDPolyBodyPartImporter::MakeVolumes(ZEOBody& body) {
  std::vector<std::vector<const Skin*>> skinsOf(_NbVolumes);
  std::vector<int> order;  // of the volumes
  for (const Skin& skin : _Skins) {
    std::vector<const Skin*>& own = skinsOf[skin.volume];
    if (own.empty()) order.push_back(skin.volume);
    own.insert(skin.location == ZEOLocationOuter ? own.begin() : own.end(), &skin);
  }
  std::vector<ZEOVolume*> volumes(_NbVolumes);
  const auto isUntouched = [&](const Skin* skin) {
    const int nbBounds = static_cast<int>(skin->bounds.size());
    return nbBounds == skin->nbMissing && nbBounds == _Shells[skin->shell].shell->shell->GetNbCells();
  };
  for (const int number : order) {
    const std::vector<const Skin*>& skins = skinsOf[number];
    if (std::ranges::all_of(skins, isUntouched)) {
      body.AddDomain(*_Shells[skins[0]->shell].shell->lump);
      continue;
    }
    volumes[number] = _Importer._Factory.CreateVolume();
    for (const Skin* skin : skins) {
      volumes[number]->AddDomain(isUntouched(skin) ? *_Shells[skin->shell].shell->shell : *MakeShell(*skin),
                                 skin->location);
    }
    ZEOLump* lump = _Importer._Factory.CreateLump();
    lump->AddCell(*volumes[number], 1);
    body.AddDomain(*lump);
  }
  for (int i = 1; i <= _PolyBody.GetNbFaces(); ++i) _Importer.UpdatePolyFaceInfoInDomain(*_PolyBody.GetFace(i));
  for (int i = 0; i < _PolyBody.GetNbVolumes(); ++i) {
    _Importer.SetImage(*_PolyBody.GetVolume(i + 1), volumes[_SameVolume.Find(i)]);
  }
}

ZEOShell* ZEOQDPolyBodyPartImporter::MakeShell(const Skin& skin) const {
  ZEOShell* shell = _Importer._Factory.CreateShell();
  for (const int i : skin.bounds) shell->AddCell(*_Bounds[i].face, _Bounds[i].orientation);
  return shell;
}
