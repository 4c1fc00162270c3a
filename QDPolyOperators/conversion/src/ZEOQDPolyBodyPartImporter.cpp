/*
 * Builds the volumes of a result from the faces that the run produced and from operand faces that
 * never took part in it. Faces become entries of _Bounds, the new ones in front, and _SkinOf
 * groups these entries into connected skins by matching them along numbered edges. The skins are
 * then sorted into outer skins and voids, and topological objects are created last. The steps hand
 * their results on through _Bounds, _Edges, _Ends, _SkinOf and _Skins, so Run has to keep their
 * order. A step that can't settle a case returns false, which Run turns into E_FAIL before it
 * changes the body.
 */
#include "ZEOQDPolyBodyPartImporter.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <tuple>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralMathematics/ZEOBoxNesting.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOFetchAhead.h"
#include "ZEOTopologicalObjects/ZEOLowerUses.h"

// Keeps references, so the importer, its polyhedral body and the journals must outlive this
// object. The importer's _PolyBody is dereferenced here and must already be set.
ZEOQDPolyBodyPartImporter::ZEOQDPolyBodyPartImporter(ZEOQDPolyBodyPrivateImporter& importer,
                                                     const ZEORawCollPV& journals)
    : _Importer(importer), _PolyBody(*importer._PolyBody), _Journals(journals) {}

// Call this once per object: the members fill up on the way and are not reset.
HRESULT ZEOQDPolyBodyPartImporter::Run(ZEOBody& body) {
  // The short circuit keeps a step from reading what a failed one left incomplete. FindEnds, for
  // example, may stop before _Ends has an entry for each shell.
  if (!ReadNewFaces() || !FindEnds() || !JoinNewFaces() || !AddMissingFaces() || !JoinTouchingFaces()) return E_FAIL;
  CollectSkins();
  if (!FindVolumes()) return E_FAIL;
  // FindVolumes can still drop untouched voids, so the lost faces are complete only after it.
  ReportLostFaces();
  MakeVolumes(body);
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// New faces

// Returns false if a volume has a face on both sides.
bool ZEOQDPolyBodyPartImporter::ReadNewFaces() {
  // Sized by the tag of the last face, which relies on no other face having a higher one. A face
  // between two volumes is met twice below, but its place is looked up in the journals just once.
  std::vector<std::int64_t> places(_PolyBody.GetFace(_PolyBody.GetNbFaces())->GetCellTag() + 1);  // by tag
  for (int i = 1; i <= _PolyBody.GetNbFaces(); ++i) {
    places[_PolyBody.GetFace(i)->GetCellTag()] = GetPlace(*_PolyBody.GetFace(i), i);
  }
  for (int volume = 0; volume < _PolyBody.GetNbVolumes(); ++volume) {
    for (ZEOPolyCellOrbit* orbit = _PolyBody.GetVolume(volume + 1)->GetFirstOrbit(); orbit;
         orbit = orbit->GetNextOrbit()) {
      for (ZEOPolyVolumeOrbitCellIterator it(orbit); !it.End(); ++it) {
        ZEOPolyFace* polyFace = it.GetCell()->CastToFace();
        short meshVsFace = 2;
        ZEOFace* face = polyFace ? _Importer.GetImage(*polyFace, &meshVsFace) : nullptr;
        // meshVsFace keeps its initial 2 if GetImage sets no direction, and the product below
        // would then be no valid orientation.
        if (!face || meshVsFace == 2 || orbit->GetLocation() == 3) return false;
        // Triangles point out of the matter, oriented normals into it.
        const auto orientation = static_cast<short>(-it.GetFaceOrientation() * meshVsFace);
        // A face orientation of 1 with a mesh that runs along its face (1) gives -1 here. Volumes
        // count from 0 in a bound, although GetVolume counts from 1.
        _Bounds.push_back({places[polyFace->GetCellTag()], face, orientation, volume});
      }
    }
  }
  // From here on bounds are known by their index, so they must be sorted before _SkinOf, a Use or
  // a neighbour refers to them. The two bounds of a wall have the same place and stay in the order
  // of their volumes.
  std::ranges::stable_sort(_Bounds, {}, &Bound::place);
  _NbNew = static_cast<int>(_Bounds.size());
  return true;
}

// Packs the operand into the upper 32 bits and a rank into the lower ones, so that comparing
// places compares operands first. Rank 5 of operand 2 gives 2 * 4294967296 + 5 = 8589934597. The
// first operand with a source of the face decides; a face without any source sorts behind all
// operands.
std::int64_t ZEOQDPolyBodyPartImporter::GetPlace(const ZEOPolyFace& polyFace, int number) const {
  for (int operand = 1; operand <= _Journals.Size(); ++operand) {
    const auto& journal = *static_cast<ZEOQDPolyOperBodyJournal*>(_Journals.Get(operand));
    ZEORawCollint sources;
    journal.RetrieveAllCellsJournalIDFromImagePolyCell(polyFace, sources);
    if (sources.Size() == 0) continue;
    const Part* part = journal.GetPart();
    // The first source alone gives the rank, even if the face has several. An operand without a
    // part adds no missing faces that would have to be sorted in between, so the face's own number
    // will do.
    const int rank = part ? part->GetPlace(journal.GetCellJournal(sources[1]).GetInitialCell()) : number;
    return (std::int64_t(operand) << 32) + rank;
  }
  return (std::int64_t(_Journals.Size() + 1) << 32) + number;
}

// 0 means that the edge has no number yet. _Edges starts with one unused entry, so the first edge
// gets 1. A new entry can move the others: take references into _Edges only after this call.
int ZEOQDPolyBodyPartImporter::GetNumber(const ZEOCell& edge) {
  int& number = _NumberOf[edge];
  if (number == 0) {
    number = static_cast<int>(_Edges.size());
    _Edges.emplace_back();
  }
  return number;
}

// Finds the edges between faces that were in the run and missing ones. Where a body touches itself along an edge, all
// of its faces there must have been in the run: otherwise skins that only touch would look connected.
bool ZEOQDPolyBodyPartImporter::FindEnds() {
  for (const void* entry : _Journals) {
    const Part* part = static_cast<const ZEOQDPolyOperBodyJournal*>(entry)->GetPart();
    if (!part) continue;
    _HasVoids |= part->HasVoids();
    _IsBySurface |= part->IsBySurface();
    std::vector<std::pair<int, int>> touches;  // edges, each with the number of faces around it
    for (const Part::Shell& shell : part->GetShells()) {
      // Each shell gets an entry, even if it stays empty, because AddMissingFaces walks through
      // _Ends in step with the same loops.
      std::vector<int>& ends = _Ends.emplace_back();
      for (const int rank : shell.near) {
        short orientation = 1;
        const ZEOCell* face = shell.shell->GetCell(rank, &orientation);
        if (part->GetPlace(*face) == 0) continue;  // it met nothing
        ZEOForEachLowerUse(*face, [&](const ZEOCell& lower, int side) {
          const int number = GetNumber(lower);
          // Neighbouring faces of a closed shell run along their common edge in opposite
          // directions: 1 - 1 = 0 if both were in the run. If only one was, the sum stays 1 or -1
          // and marks an end.
          _Edges[number].sum += side * orientation;
          if (_Edges[number].nbFaces++ > 0) return;
          ends.push_back(number);
          const int nbAround = lower.GetBoundedTopObjects(&part->GetBody(), nullptr, nullptr, 0);
          if (nbAround > 2) touches.emplace_back(number, nbAround);
        });
      }
      // Has to wait until the whole shell is counted, because an edge looks like an end after its
      // first face even if the second one follows.
      std::erase_if(ends, [this](int number) { return !_Edges[number].IsEnd(); });
    }
    // Checked after all shells of the part, since the faces around an edge may belong to several
    // of them. If 4 faces meet there and only 3 were counted, the import fails.
    const auto lacksFaces = [this](const auto& touch) { return _Edges[touch.first].nbFaces < touch.second; };
    if (std::ranges::any_of(touches, lacksFaces)) return false;
  }
  return true;
}

// Joins new faces at edges where only two of them meet. Returns false if a volume is open anywhere except where the
// parts end, or if it isn't clear which new face continues the surface there.
bool ZEOQDPolyBodyPartImporter::JoinNewFaces() {
  std::vector<Use> uses;
  for (int i = 0; i < _NbNew; ++i) {
    const Bound& bound = _Bounds[i];
    ZEOForEachLowerUse(*bound.face, [&](const ZEOCell& lower, int side) {
      const int number = GetNumber(lower), sense = side * bound.orientation;
      // Without a direction the use can't balance another one, so it isn't counted.
      if (side == 0) return;
      uses.push_back({number, bound.volume, i, sense});
      ++_Edges[number].nbUses;
    });
  }
  std::ranges::stable_sort(uses, {}, [](const Use& use) { return std::pair(use.edge, use.volume); });
  _SkinOf = ZEODisjointSets(_NbNew);
  for (auto first = uses.begin(), last = first; first != uses.end(); first = last) {
    int sum = 0;
    for (; last != uses.end() && last->edge == first->edge && last->volume == first->volume; ++last) sum += last->sense;
    Edge& edge = _Edges[first->edge];
    if (edge.IsEnd()) {
      // An end can take one new face in total. A second use by the same volume shows in the size
      // of the group, one by another volume in a turn that is already set.
      if (last - first > 1 || edge.turn != 0) return false;
      // Compares the direction of the new face with that of the operand faces in the run. If
      // edge.sum is 1, a sum of 1 gives turn 1 and a sum of -1 gives turn -1. An end that no new
      // face reaches doesn't get here and keeps turn 0, so the faces beyond it are removed.
      edge.turn = static_cast<short>(sum * edge.sum);
      edge.neighbour = first->bound;
    } else if (sum != 0) {
      return false;
    } else if (edge.nbUses == 2) {
      // A sum of 0 takes at least two uses, so both of them are in this group and first[1] exists.
      _SkinOf.Join(first->bound, first[1].bound);
    } else {
      // These wait for JoinTouchingFaces, because missing faces may still connect some of the
      // skins that meet here.
      _Touches.insert(_Touches.end(), first, last);
    }
  }
  return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Missing faces

// Returns false if it isn't clear what happens to all of the missing faces.
bool ZEOQDPolyBodyPartImporter::AddMissingFaces() {
  _LostFaces.resize(_Journals.Size() + 1);
  auto ends = _Ends.begin();
  for (int operand = 1; operand <= _Journals.Size(); ++operand) {
    const Part* part = static_cast<ZEOQDPolyOperBodyJournal*>(_Journals.Get(operand))->GetPart();
    if (!part) continue;
    for (const Part::Shell& shell : part->GetShells()) {
      // Must advance before the continue statements below, or later shells would get the ends of
      // others.
      const std::vector<int>& endsOfShell = *ends++;
      // The place of the shell's first face: if 6 faces come before it in operand 1, its rank is
      // 7.
      const std::int64_t place = (std::int64_t(operand) << 32) + shell.nbFacesBefore + 1;
      const auto wasInRun = [&](int rank) { return part->GetPlace(*shell.shell->GetCell(rank)) != 0; };
      const auto nbInRun = std::ranges::count_if(shell.near, wasInRun);
      if (nbInRun == shell.shell->GetNbCells()) continue;
      if (nbInRun == 0 && !AddUntouchedShell(place, *part, shell)) return false;
      if (nbInRun == 0) continue;
      const int first = static_cast<int>(_Bounds.size());
      AddBounds(place, *part, shell);
      // Part of the shell was in the run and part wasn't, so without an end nothing tells what
      // happens to the rest.
      if (endsOfShell.empty() || !JoinMissingFaces(first, endsOfShell)) return false;
    }
  }
  return true;
}

// If the shell is a void, a surface may have cut off the matter around it. FindVolumes finds that out.
bool ZEOQDPolyBodyPartImporter::AddUntouchedShell(std::int64_t place, const Part& part, const Part::Shell& shell) {
  short turn = 1;
  const bool mayGo = part.IsBySurface() && shell.location == ZEOLocationVoid;
  // If a surface only cuts the volume's voids, nothing shows which piece has the outer skin.
  const bool hasVoids = shell.volume->GetNbDomains() > 1;
  if (part.IsBySurface() && !mayGo && hasVoids && part.IsNear(*shell.volume)) return false;
  // Skipped for a void that may go. Its turn stays 1, so it becomes a skin for now.
  if (!mayGo && !part.FindTurn(*shell.shell, turn)) return false;
  if (turn == 0) AddLostShell(place, shell);
  if (turn == 1) _Skins.push_back({place, &shell});
  if (turn >= 0) return true;
  // A reversed shell can't be reused as it is. Its faces become bounds with the opposite
  // orientation, joined to one skin without a look at their edges.
  const int first = static_cast<int>(_Bounds.size());
  AddBounds(place, part, shell);
  for (int i = first; i < std::ssize(_Bounds); ++i) {
    _SkinOf.Join(i, first);
    _Bounds[i].orientation = static_cast<short>(-_Bounds[i].orientation);
  }
  return true;
}

// Adds the faces of the shell that weren't in the run. _SkinOf grows together with _Bounds, so
// that an index means the same face in both.
void ZEOQDPolyBodyPartImporter::AddBounds(std::int64_t place, const Part& part, const Part::Shell& shell) {
  for (const auto& [face, orientation] : shell.shell->GetOrientedCells<ZEOFace>()) {
    if (part.GetPlace(*face) == 0) {
      _Bounds.push_back({place, face, orientation});
      _SkinOf.Add();
    }
    // Faces of the run are counted too, because GetBox takes the lower half of the place as the
    // rank of the face in its part.
    ++place;
  }
}

// Handles the missing faces from number `first` on. Returns false if their neighbours contradict each other.
bool ZEOQDPolyBodyPartImporter::JoinMissingFaces(int first, const std::vector<int>& ends) {
  const int count = static_cast<int>(_Bounds.size()) - first;
  const auto follow = [&](int bound, const Edge& edge) {
    // Turn -1 flips the orientation, and 0 clears it, which CollectSkins reads as removed. A
    // removed face joins no skin.
    _Bounds[bound].orientation = static_cast<short>(_Bounds[bound].orientation * edge.turn);
    if (edge.turn != 0) _SkinOf.Join(bound, edge.neighbour);
  };
  // Mostly all ends agree.
  const Edge& any = _Edges[ends[0]];
  const auto isLikeAny = [&](int number) {
    const Edge& edge = _Edges[number];
    return edge.turn == any.turn && (edge.turn == 0 || _SkinOf.Find(edge.neighbour) == _SkinOf.Find(any.neighbour));
  };
  // Then it doesn't matter which end a missing face is connected to: it gets the same turn and the
  // same skin from each of them.
  if (std::ranges::all_of(ends, isLikeAny)) {
    for (int i = 0; i < count; ++i) follow(first + i, any);
    return true;
  }

  // Otherwise the missing faces are split into connected pieces, and each piece takes its turn
  // from its own ends.
  ZEODisjointSets pieces(count);
  std::vector<int> endOf(count);  // by piece: an edge where a part ended
  std::vector<std::pair<int, int>> atEnds;
  ZEOListPtrZEOCell faces;
  for (int i = 0; i < count; ++i) faces.Append(_Bounds[first + i].face);
  for (int i = 0; i < count; ++i) {
    ZEOFetchAhead(faces, i + 1, ZEOFetched::BordersAndTheirCells);
    bool isBranched = false;
    ZEOForEachLowerUse(*_Bounds[first + i].face, [&](const ZEOCell& lower, int) {
      const int number = GetNumber(lower);
      Edge& edge = _Edges[number];
      if (edge.IsEnd()) {
        atEnds.emplace_back(i, number);
      } else if (edge.nbFaces++ == 0) {
        // Where no part ended, neighbour is free to hold the first missing face at the edge,
        // numbered within this call.
        edge.neighbour = i;
      } else if (edge.nbFaces == 2 && edge.neighbour != None) {
        // neighbour is still None if the face counted first was in the run. The second one then
        // has no missing face to join, and the case counts as branched.
        pieces.Join(edge.neighbour, i);
      } else {
        isBranched = true;
      }
    });
    if (isBranched) return false;
  }
  for (const auto& [face, number] : atEnds) {
    int& known = endOf[pieces.Find(face)];
    if (known == 0) known = number;
    const Edge &edge = _Edges[number], &other = _Edges[known];
    if (edge.turn != other.turn) return false;
    // The piece connects the new faces at its ends, so their skins become one.
    if (edge.turn != 0) _SkinOf.Join(edge.neighbour, other.neighbour);
  }
  for (int i = 0; i < count; ++i) {
    const int number = endOf[pieces.Find(i)];
    // Edge numbers start from 1, so 0 marks a piece that reaches no end, and nothing tells whether
    // to keep it.
    if (number == 0) return false;
    follow(first + i, _Edges[number]);
  }
  return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Skins

// Joins faces at edges with more than two. Two faces of a volume are connected there. Where it has more, it touches
// itself, and each of its skins must be closed.
bool ZEOQDPolyBodyPartImporter::JoinTouchingFaces() {
  // The run may have taken one volume for several, because it didn't see how missing faces connect their skins.
  ZEODisjointSets volumes(_PolyBody.GetNbVolumes());
  std::vector<int> volumeOf(_Bounds.size(), None);  // by skin
  for (int i = 0; i < _NbNew; ++i) {
    int& volume = volumeOf[_SkinOf.Find(i)];
    // The first volume found in a skin stands for it, and later ones are joined to it. If missing
    // faces connect new faces of volumes 0 and 1, both count as one volume below.
    if (volume == None) volume = _Bounds[i].volume;
    volumes.Join(volume, _Bounds[i].volume);
  }
  // This changes the sort key, so the uses have to be sorted again before they are grouped.
  for (Use& use : _Touches) use.volume = volumes.Find(use.volume);
  const auto getVolume = [](const Use& use) { return std::pair(use.edge, use.volume); };
  std::ranges::sort(_Touches, {}, getVolume);
  for (auto first = _Touches.begin(), last = first; first != _Touches.end(); first = last) {
    last = std::ranges::upper_bound(first, _Touches.end(), getVolume(*first), {}, getVolume);
    if (last - first == 2) _SkinOf.Join(first->bound, first[1].bound);
  }
  // Must follow the joins above, which can still change the skin of a bound.
  for (Use& use : _Touches) use.bound = _SkinOf.Find(use.bound);
  const auto getPlace = [](const Use& use) { return std::tuple(use.edge, use.volume, use.bound); };
  std::ranges::sort(_Touches, {}, getPlace);
  int sum = 0;
  for (std::size_t i = 0; i < _Touches.size(); ++i) {
    // The sum needs no reset, since each group must end at 0 before the next one starts, and the
    // return checks the last. Senses 1, -1 in one skin and 1, -1 in another pass, but 1, 1 and -1,
    // -1 fail at the second skin.
    if (i > 0 && getPlace(_Touches[i]) != getPlace(_Touches[i - 1]) && sum != 0) return false;
    sum += _Touches[i].sense;
  }
  return sum == 0;
}

void ZEOQDPolyBodyPartImporter::CollectSkins() {
  const int count = static_cast<int>(_Bounds.size());
  std::vector<int> order(count), skinAt(count, -1);
  const auto getPlace = [this](int bound) { return _Bounds[bound].place; };
  // A merge needs sorted halves: ReadNewFaces sorted the new faces, and AddMissingFaces added the
  // others operand by operand. Each skin thus receives its bounds in order, and its first one
  // gives its place.
  std::ranges::merge(std::views::iota(0, _NbNew), std::views::iota(_NbNew, count), order.begin(), {}, getPlace,
                     getPlace);
  for (const int i : order) {
    const Bound& bound = _Bounds[i];
    if (bound.orientation == 0) {
      _LostFaces[bound.place >> 32].Insert(bound.face);
      continue;
    }
    int& skin = skinAt[_SkinOf.Find(i)];
    if (skin < 0) {
      skin = static_cast<int>(_Skins.size());
      _Skins.push_back({bound.place});
    }
    _Skins[skin].bounds.push_back(i);
  }
  // AddUntouchedShell has already put whole shells into _Skins, and they belong in between. From
  // here on the index of a skin is fixed and can serve as a volume number.
  std::ranges::stable_sort(_Skins, {}, &Skin::place);
}

void ZEOQDPolyBodyPartImporter::AddLostShell(std::int64_t place, const Part::Shell& shell) {
  for (const ZEOCell* face : shell.shell->GetOrientedCells()) _LostFaces[place >> 32].Insert(face);
}

// Passes the lost faces to the journals, which report them as deleted.
void ZEOQDPolyBodyPartImporter::ReportLostFaces() {
  for (const Skin& skin : _Skins) {
    // Such a skin has a shell to report, because FindVolumes sets None for untouched shells only.
    if (skin.volume == None) AddLostShell(skin.place, *skin.shell);
  }
  for (int operand = 1; operand <= _Journals.Size(); ++operand) {
    // The sets are moved out, so _LostFaces must not be read afterwards.
    static_cast<ZEOQDPolyOperBodyJournal*>(_Journals.Get(operand))->SetLostFaces(std::move(_LostFaces[operand]));
  }
}

// Finds out how the skins lie inside each other.
class ZEOQDPolyBodyPartImporter::Nesting {
 public:
  explicit Nesting(const ZEOQDPolyBodyPartImporter& importer)
      : _Skins(importer._Importer._Factory.GetTolerance().GetResolution()) {
    for (const Skin& skin : importer._Skins) {
      _Skins.AddSkin();
      const auto add = [this](const ZEOFace& face, short orientation) {
        short onSurface = 1;
        const ZEOGeoPolySurface* surface = face.GetPolySurface(&onSurface);
        // Turns the orientation, whose normals point into the matter, back to that of triangles
        // pointing out of it. An outer skin then has a positive volume and a void a negative one.
        _Skins.AddMesh(*surface->GetMesh(), static_cast<short>(-orientation * onSurface));
      };
      for (const int i : skin.bounds) add(*importer._Bounds[i].face, importer._Bounds[i].orientation);
      if (!skin.shell) continue;
      for (const auto& [face, orientation] : skin.shell->shell->GetOrientedCells<ZEOFace>()) add(*face, orientation);
    }
  }
  bool IsVoid(int skin) const { return _Skins.GetVolume({{skin, 1}}) < 0; }
  bool IsAround(int skin, int other) {
    // A void is passed with the opposite sign, so that its inside counts as enclosed like that of
    // an outer skin. Any result other than S_OK means not around.
    return skin != other && _Skins.IsEnclosing({{skin, IsVoid(skin) ? -1 : 1}}, other) == S_OK;
  }

 private:
  ZEOPolySkinNesting _Skins;
};

ZEOMathBox ZEOQDPolyBodyPartImporter::GetBox(const Skin& skin) const {
  const auto getPart = [this](std::int64_t place) -> const Part& {
    return *static_cast<const ZEOQDPolyOperBodyJournal*>(_Journals.Get(static_cast<int>(place >> 32)))->GetPart();
  };
  if (skin.shell) return getPart(skin.place).GetBox(*skin.shell);
  ZEOMathBox all;
  for (const int i : skin.bounds) {
    const Bound& bound = _Bounds[i];
    ZEOMathBox box;
    if (i < _NbNew) bound.face->GetBoundingBox(box);
    // The cast cuts the place of a missing face down to its rank: (2 << 32) + 5 gives 5.
    all.Add(i < _NbNew ? box : getPart(bound.place).GetBoxAt(static_cast<int>(bound.place)));
  }
  return all;
}

// A void lies in the matter of the innermost skin around it. If the other operand is a surface, a void that wasn't in
// the run may be missing from the result.
bool ZEOQDPolyBodyPartImporter::FindVolumes() {
  const int count = static_cast<int>(_Skins.size());
  const auto isUntouchedVoid = [](const Skin& skin) { return skin.shell && skin.shell->location == ZEOLocationVoid; };
  // Settles the simple cases without boxes or meshes: if two of three skins are untouched voids,
  // the third must be the outer one. A single skin that is itself such a void leaves no outer
  // skin, and the import fails.
  if (count == 1 || (!_IsBySurface && std::ranges::count_if(_Skins, isUntouchedVoid) == count - 1)) {
    const auto outer = std::ranges::find_if_not(_Skins, isUntouchedVoid);
    for (Skin& skin : _Skins) skin.volume = static_cast<int>(outer - _Skins.begin());
    return outer != _Skins.end() && FindLumps();
  }
  std::vector<ZEOMathBox> boxes;
  for (const Skin& skin : _Skins) boxes.push_back(GetBox(skin));
  std::optional<Nesting> made;
  // Made at the first question that needs it, since it goes through the meshes of all skins.
  const auto getNesting = [&]() -> Nesting& { return made ? *made : made.emplace(*this); };
  const auto isVoid = [&](int skin) {
    const Part::Shell* shell = _Skins[skin].shell;
    return shell ? shell->location == ZEOLocationVoid : getNesting().IsVoid(skin);
  };
  const ZEOBoxNesting nesting(boxes, _Importer._Factory.GetTolerance().GetResolution());
  for (int i = 0; i < count; ++i) {
    const int around = nesting.FindInnermost(
        boxes[i], [&](int skin) { return skin != i && getNesting().IsAround(skin, i); },
        [&](int skin, int other) { return getNesting().IsAround(other, skin); });
    const bool isInMatter = around != ZEOBoxNesting::None && !isVoid(around);
    // A skin with nothing around it is taken as an outer one, without a test of its meshes, unless
    // a surface may have left a void without its matter.
    const bool mayBeVoid = around != ZEOBoxNesting::None || (_IsBySurface && _HasVoids);
    _Skins[i].volume = isInMatter ? around : i;
    if (isInMatter == (mayBeVoid && isVoid(i))) continue;
    // An outer skin in matter is a contradiction, and so is a void outside matter that has bounds.
    // An untouched void outside matter has lost its solid and is removed.
    if (isInMatter || !_Skins[i].shell) return false;
    _Skins[i].volume = None;
  }
  return FindLumps();
}

// Joins volumes with a common wall to one lump. Returns false if a volume is on both sides of a wall, which then
// divides nothing.
bool ZEOQDPolyBodyPartImporter::FindLumps() {
  _LumpOf = ZEODisjointSets(static_cast<int>(_Skins.size()));
  ZEOObjectNumbers volumeAt;  // by new face, from 1
  for (const Skin& skin : _Skins) {
    for (const int i : skin.bounds) {
      if (i >= _NbNew) continue;
      // Holds the volume number plus 1, so that 0 means not met yet. For a wall between volumes 0
      // and 2, the first visit stores 1; the second finds it, joins 0 and 2 and stores 3.
      int& other = volumeAt[*_Bounds[i].face];
      if (other == skin.volume + 1) return false;
      if (other != 0) _LumpOf.Join(other - 1, skin.volume);
      other = skin.volume + 1;
    }
  }
  return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Volumes

// Lumps and shells that the run left alone are reused.
void ZEOQDPolyBodyPartImporter::MakeVolumes(ZEOBody& body) {
  std::vector<std::vector<int>> skinsOf(_Skins.size());
  std::vector<int> order;  // of the volumes
  for (int i = 0; i < std::ssize(_Skins); ++i) {
    const int volume = _Skins[i].volume;
    if (volume == None) continue;
    if (skinsOf[volume].empty()) order.push_back(volume);
    // Puts the outer skin first even if a void has a lower index: if skin 0 is a void of skin 1,
    // the list is {0} and then {1, 0}.
    skinsOf[volume].insert(i == volume ? skinsOf[volume].begin() : skinsOf[volume].end(), i);
  }
  std::vector<ZEOVolume*> volumes(_Skins.size());
  std::vector<ZEODomain*> lumpOf(_Skins.size()), lumps;
  for (const int number : order) {
    const Part::Shell* outer = _Skins[number].shell;
    const auto isOfOuter = [&](int skin) { return _Skins[skin].shell && _Skins[skin].shell->volume == outer->volume; };
    // The old lump fits only if the volume still has exactly its own shells. A removed void lowers
    // the count, and a skin with bounds fails isOfOuter. volumes[number] stays null in this case,
    // but the last loop doesn't read it, as these skins have no bounds.
    if (outer && std::ssize(skinsOf[number]) == outer->volume->GetNbDomains() &&
        std::ranges::all_of(skinsOf[number], isOfOuter)) {
      lumps.push_back(outer->lump);
      continue;
    }
    volumes[number] = _Importer._Factory.CreateVolume();
    for (const int i : skinsOf[number]) {
      volumes[number]->AddDomain(_Skins[i].shell ? *_Skins[i].shell->shell : *MakeShell(_Skins[i]),
                                 i == number ? ZEOLocationOuter : ZEOLocationVoid);
    }
    // Volumes that FindLumps joined have the same representative, so the first of them creates the
    // lump and the others find it.
    ZEODomain*& lump = lumpOf[_LumpOf.Find(number)];
    if (!lump) lumps.push_back(lump = _Importer._Factory.CreateLump());
    lump->AddCell(*volumes[number], 1);
  }
  for (ZEODomain* lump : lumps) body.AddDomain(*lump);

  for (int i = 1; i <= _PolyBody.GetNbFaces(); ++i) _Importer.UpdatePolyFaceInfoInDomain(*_PolyBody.GetFace(i));
  for (const Skin& skin : _Skins) {
    for (const int i : skin.bounds) {
      // Several polyhedral volumes can get the same image here, if JoinTouchingFaces found them to
      // be one.
      if (i < _NbNew) _Importer.SetImage(*_PolyBody.GetVolume(_Bounds[i].volume + 1), volumes[skin.volume]);
    }
  }
}

ZEOShell* ZEOQDPolyBodyPartImporter::MakeShell(const Skin& skin) const {
  ZEOShell* shell = _Importer._Factory.CreateShell();
  // No orientation is 0 here, because CollectSkins kept removed faces out of the skins.
  for (const int i : skin.bounds) shell->AddCell(*_Bounds[i].face, _Bounds[i].orientation);
  return shell;
}
