/*
 * Finds the faces of a body near a box, a plane or wires, and tells whether shells that nothing
 * touches lie inside another body. Faces are counted through all shells: the face of rank r in a
 * shell, counted from 1, has its box at nbFacesBefore + r - 1 in _Boxes. SetPlace makes the boxes
 * and fills the near lists and _Numbers, on which CompleteShells, KeepNeighbours and
 * CollectNearFaces then work. IsEnclosing reads the boxes without making them, so a call that
 * makes them has to come first.
 */
#include "QDPolyBodyServices/ZEOQDPolyBodyPart.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <numeric>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyDump.h"

using Distance = ZEOPolyMathGeoDistanceUtil;

// Gives null unless each domain is three-dimensional with at most one volume, bounded by shells
// that are not located inside it. Shells of one lump end up next to each other, which
// FindStayingSolids relies on.
std::unique_ptr<ZEOQDPolyBodyPart> ZEOQDPolyBodyPart::New(ZEOBody& body) {
  std::unique_ptr<ZEOQDPolyBodyPart> part(new ZEOQDPolyBodyPart(body));
  for (ZEODomain* lump : body.GetDomains()) {
    if (lump->GetDimension() != 3 || lump->GetNbCells() > 1) return nullptr;
    for (ZEOVolume* volume : lump->GetOrientedCells<ZEOVolume>()) {
      for (const auto& [domain, location] : volume->GetLocatedDomains()) {
        if (domain->GetDimension() != 2 || location == ZEOLocationInside) return nullptr;
        // Stores the number of faces counted so far: shells of 6 and 4 faces get 0 and 6, and
        // _NbFaces ends at 10.
        part->_Shells.push_back({lump, volume, static_cast<ZEOShell*>(domain), location, part->_NbFaces});
        part->_NbFaces += domain->GetNbCells();
      }
    }
  }
  return part;
}

// Also takes bodies made of shells. Their lump and volume are null, so code that follows these
// pointers has to test them first.
std::unique_ptr<ZEOQDPolyBodyPart> ZEOQDPolyBodyPart::NewToRead(ZEOBody& body) {
  if (body.GetDimension() == 3) return New(body);
  std::unique_ptr<ZEOQDPolyBodyPart> part(new ZEOQDPolyBodyPart(body));
  for (ZEODomain* shell : body.GetDomains()) {
    if (shell->GetDimension() != 2) return nullptr;
    part->_Shells.push_back({nullptr, nullptr, static_cast<ZEOShell*>(shell), ZEOLocationInBody, part->_NbFaces});
    part->_NbFaces += shell->GetNbCells();
  }
  return part;
}

bool ZEOQDPolyBodyPart::HasLargeFaces() const {
  for (const Shell& shell : _Shells) {
    for (const ZEOFace* face : shell.shell->GetOrientedCells<ZEOFace>()) {
      if (ZEOQDPolyFaceExcerpt::IsLarge(*face)) return true;
    }
  }
  return false;
}

ZEOMathBox ZEOQDPolyBodyPart::GetBox() {
  MakeBoxes();
  return _Box;
}

// Returns whether boxes of different solids or shells are closer to each other than the tolerance.
static bool MayTouch(const std::vector<ZEOMathBox>& boxes, const std::vector<const ZEODomain*>& owners,
                     double tolerance) {
  ZEOBoxTree tree;
  // Leads from a place in the tree back to the index in boxes and owners.
  const std::vector<int> order = tree.Build(boxes);
  bool isAny = false;
  // After the first hit this refuses further pairs, which cuts the rest of the search short.
  const auto areNear = [&](const ZEOMathBox& one, const ZEOMathBox& two) {
    return !isAny && one.IsIntersecting(two, tolerance);
  };
  tree.ForEachOwnPair(areNear, [&](int i, int j) {
    const int one = order[i], two = order[j];
    isAny |= owners[one] != owners[two] && areNear(boxes[one], boxes[two]);
  });
  return isAny;
}

// Tests the boxes of shells first, which is fast and enough for solids side by side. The boxes of faces decide if one
// solid lies in the hollow of another.
bool ZEOQDPolyBodyPart::MaySolidsTouch(double tolerance) {
  if (_Body.GetNbDomains() < 2) return false;
  MakeBoxes();
  std::vector<ZEOMathBox> shells;
  std::vector<const ZEODomain*> ofShells, ofFaces;
  for (const Shell& shell : _Shells) {
    shells.push_back(GetBox(shell));
    ofShells.push_back(shell.lump);
    // Repeats the lump once per face, so that owners and _Boxes can be read with the same index.
    ofFaces.insert(ofFaces.end(), shell.shell->GetNbCells(), shell.lump);
  }
  return MayTouch(shells, ofShells, tolerance) && MayTouch(*_Boxes, ofFaces, tolerance);
}

// Reads _Boxes directly, so MakeBoxes must have run.
ZEOMathBox ZEOQDPolyBodyPart::GetBox(const Shell& shell) const {
  ZEOMathBox box;
  for (int i = 0; i < shell.shell->GetNbCells(); ++i) box.Add((*_Boxes)[shell.nbFacesBefore + i]);
  return box;
}

void ZEOQDPolyBodyPart::MakeBoxes() {
  if (_Boxes) return;
  if (_Shells.size() == 1) {
    _Boxes = _Shells[0].shell->GetBoxesOfFaces();
  } else {
    const auto boxes = std::make_shared<std::vector<ZEOMathBox>>();
    boxes->reserve(_NbFaces);
    for (const Shell& shell : _Shells) {
      const ZEOShell::Boxes boxesOfShell = shell.shell->GetBoxesOfFaces();
      boxes->insert(boxes->end(), boxesOfShell->begin(), boxesOfShell->end());
    }
    _Boxes = boxes;
  }
  // The early return at the top lets this run once; the boxes stay as they were first made.
  for (const ZEOMathBox& box : *_Boxes) _Box.Add(box);
}

void ZEOQDPolyBodyPart::SetPlace(const ZEOMathBox& place) {
  // Excerpts are cut for one place, so the old ones must go before IsNear stores those for the new
  // box.
  _Excerpts.clear();
  SelectFaces([&](const ZEOFace& face, const ZEOMathBox& box) { return IsNear(face, box, place); });
}

void ZEOQDPolyBodyPart::SetPlace(const ZEOMathPlane& plane, double margin) {
  _Excerpts.clear();
  const ZEOMathVector normal = plane.GetNormal();
  SelectFaces([&](const ZEOFace&, const ZEOMathBox& box) {
    double reach = margin;
    // Adds half the extent of the box along the normal. For a normal of (0.6, 0, 0.8) and a box of
    // 10 by 10 by 5, that is 3 + 0 + 2 = 5, so the box meets the plane if its centre is at most 5
    // away, plus the margin.
    for (int axis = 0; axis < 3; ++axis) reach += std::abs(normal.GetCoord(axis)) * box.GetSize(axis) / 2;
    ZEOMathPoint centre;
    return box.GetBoxCenter(centre) >= 0 && std::abs(plane.GetSignedDistance(centre)) <= reach;
  });
}

void ZEOQDPolyBodyPart::SetPlace(const ZEOBody& wires, double margin) {
  _Excerpts.clear();
  std::vector<std::array<ZEOMathPoint, 2>> bars;
  std::vector<ZEOMathBox> boxes;
  const auto add = [&](const ZEOMathPoint& from, const ZEOMathPoint& to) {
    bars.push_back({from, to});
    boxes.emplace_back(from, to);
  };
  // Vertices become bars of no length, so that points without an edge select faces, too.
  for (const ZEOCell* vertex : wires.GetCells(0)) {
    ZEOMathPoint point;
    if (vertex->GetInnerPoint(point) >= 0) add(point, point);
  }
  for (const ZEOCell* edge : wires.GetCells(1)) {
    const ZEOListValZEOMathPoint points = static_cast<const ZEOEdge*>(edge)->GetPolyPoints();
    for (int i = 2; i <= points.Size(); ++i) add(points[i - 1], points[i]);
  }
  ZEOBoxTree tree;
  const std::vector<int> barAt = tree.Build(boxes);
  // The boxes alone would select too much, as the box of a slanting bar is mostly empty. So the
  // bar itself is measured against a ball around the box of the face. The ball encloses that box,
  // so no face within the margin is lost. A flat box of 6 by 8 has a half diagonal of 5, and a
  // margin of 1 gives a reach of 6.
  SelectFaces([&](const ZEOFace&, const ZEOMathBox& box) {
    const ZEOMathPoint middle = 0.5 * (box.GetLow() + box.GetHigh());
    const double reach = 0.5 * (box.GetHigh() - box.GetLow()).Norm() + margin;
    bool isNear = false;
    tree.ForEach([&](const ZEOMathBox& ofBars) { return !isNear && ofBars.IsIntersecting(box, margin); },
                 [&](int place) {
                   const auto& [from, to] = bars[barAt[place]];
                   isNear = isNear || Distance::SqDistanceMin_PointSegment(middle, from, to, 0) <= reach * reach;
                 });
    return isNear;
  });
}

// Takes whole shells instead of single faces if shells with near faces come closer to each other
// than the resolution. Otherwise the selection stays as it is.
void ZEOQDPolyBodyPart::CompleteShells() {
  std::vector<ZEOMathBox> boxes;
  std::vector<const ZEODomain*> shells;
  for (const Shell& shell : _Shells) {
    if (shell.near.empty()) continue;
    boxes.push_back(GetBox(shell));
    // The owner is the shell, not the lump, so two shells of the same solid also count as a pair.
    shells.push_back(shell.shell);
  }
  if (!MayTouch(boxes, shells, _Body.GetContainer()->GetTolerance().GetResolution())) return;
  // Whole faces are wanted from here on, so excerpts of the earlier place no longer fit.
  _Excerpts.clear();
  for (Shell& shell : _Shells) {
    // With a volume, the volume decides, so a shell without near faces of its own can be completed
    // along with the others. A shell without a volume needs a near face itself.
    if (shell.volume ? !IsNear(*shell.volume) : shell.near.empty()) continue;
    shell.near.resize(shell.shell->GetNbCells());
    std::iota(shell.near.begin(), shell.near.end(), 1);
  }
  NumberNearFaces();
}

// Drops near faces of either part that have no near face of the other within the margin. Both
// parts need a SetPlace call before, since their boxes and near lists are read here.
void ZEOQDPolyBodyPart::KeepNeighbours(ZEOQDPolyBodyPart& one, ZEOQDPolyBodyPart& other, double margin) {
  ZEOQDPolyBodyPart* const parts[] = {&one, &other};
  std::vector<int> places[2];
  std::vector<unsigned char> isNear[2];
  ZEOBoxTree trees[2];
  for (const int i : {0, 1}) {
    std::vector<ZEOMathBox> boxes;
    for (const Shell& shell : parts[i]->_Shells) {
      for (const int rank : shell.near) {
        places[i].push_back(shell.nbFacesBefore + rank - 1);
        boxes.push_back((*parts[i]->_Boxes)[places[i].back()]);
      }
    }
    std::vector<int> sorted;
    // Puts the face positions into the order of the tree, so that the places it reports can be
    // used as indices directly.
    for (const int number : trees[i].Build(boxes)) sorted.push_back(places[i][number]);
    places[i] = std::move(sorted);
    isNear[i].resize(parts[i]->_NbFaces);
  }
  const auto areNear = [margin](const ZEOMathBox& a, const ZEOMathBox& b) { return a.IsIntersecting(b, margin); };
  trees[0].ForEachPair(trees[1], areNear, [&](int a, int b) {
    unsigned char &nearOne = isNear[0][places[0][a]], &nearOther = isNear[1][places[1][b]];
    // Once both faces are known to stay, the pair can't change anything and needs no test.
    if (nearOne && nearOther) return;
    if (areNear((*one._Boxes)[places[0][a]], (*other._Boxes)[places[1][b]])) nearOne = nearOther = 1;
  });
  for (const int i : {0, 1}) {
    for (Shell& shell : parts[i]->_Shells) {
      std::erase_if(shell.near, [&](int rank) { return !isNear[i][shell.nbFacesBefore + rank - 1]; });
    }
    // The lists have shrunk, so the numbers and the count must be made again.
    parts[i]->NumberNearFaces();
  }
}

// One face answers for the whole shell: as nothing touches the shell, it can't be partly inside
// and partly outside. Without another body the shell counts as outside. False means that the test
// failed or that no turn is known.
bool ZEOQDPolyBodyPart::FindTurn(const ZEOShell& shell, short& turn) const {
  const HRESULT isInside = _Other ? _Other->IsEnclosing(*static_cast<const ZEOFace*>(shell.GetCell(1))) : S_FALSE;
  turn = isInside == S_OK ? _Turn.inside : _Turn.outside;
  ZEOKVXOutput::GetOut() << "Nothing touches " << ZEOQDPolyNameAndTag{&shell} << ", which lies "
                         << (isInside == S_OK ? "inside" : "outside") << " the other body\n";
  return isInside >= 0 && turn != Turn::Unknown;
}

bool ZEOQDPolyBodyPart::FindStayingSolids() {
  const ZEODomain* last = nullptr;
  short ofLast = 0;
  for (const Shell& shell : _Shells) {
    short turn = 0;
    // Comparing with the previous shell is enough because shells of one lump are neighbours in
    // _Shells. A solid whose shells disagree can't be decided as a whole.
    if (!FindTurn(*shell.shell, turn) || turn < 0 || (shell.lump && shell.lump == last && turn != ofLast)) return false;
    // Adds a solid once, at its first shell. Shells without a lump add nothing, since their null
    // equals the initial value of last. If a later shell ends the search with false, solids found
    // before remain in the list.
    if (turn == 1 && shell.lump != last) _StayingSolids.Append(shell.lump);
    last = shell.lump;
    ofLast = turn;
  }
  return true;
}

// Returns 0 if the face lies inside the matter, and 1 if it doesn't. The faces above it decide.
HRESULT ZEOQDPolyBodyPart::IsEnclosing(const ZEOFace& face) const {
  ZEOMathBox column;
  face.GetBoundingBox(column);
  if (!column.IsIntersecting(_Box)) return S_FALSE;
  // Stretches the box of the face upwards without end, so that it meets the boxes of the faces
  // above.
  column.Add({column.GetLow().GetX(), column.GetLow().GetY(), ZEOMathInfinite});
  ZEOPolySkinNesting skins(_Body.GetContainer()->GetTolerance().GetResolution());
  const auto add = [&](const ZEOFace& added, short orientation) {
    short onSurface = 1;
    const ZEOGeoPolySurface* surface = added.GetPolySurface(&onSurface);
    // The face's sign in its shell and the surface's sign in the face are combined, then reversed
    // for the nesting test.
    skins.AddMesh(*surface->GetMesh(), static_cast<short>(-orientation * onSurface));
  };
  const auto look = [&](int place) {
    if (!(*_Boxes)[place].IsIntersecting(column)) return;
    // Finds the last shell that starts at or before this place. With starts 0, 6 and 10, place 6
    // gives the second shell and rank 1. Of shells with equal starts it takes the last, which
    // passes over empty ones.
    const Shell& shell = *std::prev(std::ranges::upper_bound(_Shells, place, {}, &Shell::nbFacesBefore));
    short orientation = 1;
    const ZEOCell* above = shell.shell->GetCell(place - shell.nbFacesBefore + 1, &orientation);
    add(*static_cast<const ZEOFace*>(above), orientation);
  };
  // AddMesh is given no skin, so the order of calls matters: the faces around are added before the
  // second skin is opened for the tested face.
  const int around = skins.AddSkin();
  constexpr int Few = 8;
  // A few questions are answered by looking at each box; the eighth builds the tree, which later
  // ones reuse.
  if (++_NbQuestions == Few) _PlaceInTree = _Tree.Build(*_Boxes);
  if (_NbQuestions < Few) {
    for (int place = 0; place < _NbFaces; ++place) look(place);
  } else {
    _Tree.ForEach([&](const ZEOMathBox& box) { return box.IsIntersecting(column); },
                  [&](int i) { look(_PlaceInTree[i]); });
  }
  const int skinOfFace = skins.AddSkin();
  add(face, 1);
  return skins.IsEnclosing({{around, 1}}, skinOfFace);
}

bool ZEOQDPolyBodyPart::HasVoids() const {
  return std::ranges::any_of(_Shells, [](const Shell& shell) { return shell.location == ZEOLocationVoid; });
}

template <class Test>
void ZEOQDPolyBodyPart::SelectFaces(Test isNear) {
  MakeBoxes();
  for (Shell& shell : _Shells) {
    shell.near.clear();
    int rank = 0;
    for (const ZEOFace* face : shell.shell->GetOrientedCells<ZEOFace>()) {
      // The box is read at the old rank, counted from 0, and the increased rank, counted from 1,
      // is stored. This needs the faces to come in the same order as their boxes.
      if (isNear(*face, (*_Boxes)[shell.nbFacesBefore + rank++])) shell.near.push_back(rank);
    }
  }
  NumberNearFaces();
}

// Has to follow each change of a near list. Numbers start at 1 because 0 marks an object without a
// number.
void ZEOQDPolyBodyPart::NumberNearFaces() {
  _Numbers = ZEOObjectNumbers();
  _NbNearFaces = 0;
  for (const Shell& shell : _Shells) {
    for (const int rank : shell.near) {
      int& known = _Numbers[*shell.shell->GetCell(rank)];
      // A face that occurs twice keeps its first number, while _NbNearFaces counts both
      // occurrences.
      if (known == 0) known = shell.nbFacesBefore + rank;
    }
    _NbNearFaces += static_cast<int>(shell.near.size());
    _Numbers[*shell.shell] = static_cast<int>(&shell - _Shells.data()) + 1;
    if (shell.volume && !shell.near.empty()) _Numbers[*shell.volume] = 1;
  }
}

ZEOQDPolyOrientedCells ZEOQDPolyBodyPart::CollectNearFaces() const {
  ZEOQDPolyOrientedCells faces;
  for (const Shell& shell : _Shells) {
    for (const int rank : shell.near) {
      short orientation = 1;
      ZEOCell* face = shell.shell->GetCell(rank, &orientation);
      faces.Append(*face, orientation);
    }
  }
  return faces;
}

ZEOListPtrZEOCell ZEOQDPolyBodyPart::GetNearEdges() const {
  ZEOListPtrZEOCell edges;
  for (const ZEOCell* face : CollectNearFaces().cells) edges.Append(face->GetCells(1));
  return edges;
}

bool ZEOQDPolyBodyPart::IsNear(const ZEOFace& face, const ZEOMathBox& box, const ZEOMathBox& place) {
  if (!box.IsIntersecting(place)) return false;
  std::unique_ptr<const ZEOQDPolyFaceExcerpt> excerpt = ZEOQDPolyFaceExcerpt::New(face, place);
  // Without an excerpt the face is taken whole, and _Excerpts gets no entry for it.
  if (!excerpt) return true;
  // The boxes can meet although no triangle of the face reaches the place.
  if (excerpt->GetTriangles().Size() == 0) return false;
  _Excerpts.emplace(&face, std::move(excerpt));
  return true;
}
