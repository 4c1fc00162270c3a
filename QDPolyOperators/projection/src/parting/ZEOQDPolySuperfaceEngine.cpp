/*
 * Groups faces into connected superfaces and walks around their borders. Edge uses are first
 * collected into one array, linked along their loops and around their edges. Joining then links
 * uses across shared edges, the search follows these links to form superfaces, and the border walk
 * passes over the joined edges. The steps need this order, and results are appended without
 * clearing, so an engine computes once.
 */
#include "ZEOQDPolySuperfaceEngine.h"

#include <utility>

#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyVariables.h"

HRESULT ZEOQDPolySuperfaceEngine::ComputeSuperfaces() {
  CollectUses();
  if (!ZEOQDPolyVariables::PolySuperface_ForceDisassemble) JoinFaces();

  // Breadth-first search from the first face of each superface.
  std::vector<int> superfaceOf(_signs.size());
  // Zero in superfaceOf means not taken yet, as superfaces count from 1. If faces 1 and 3 of four
  // are joined, _faces becomes 1, 3, 2, 4 and _firstFaces becomes 1, 3, 4.
  for (int first = 1; first < std::ssize(_signs); ++first) {
    if (superfaceOf[first]) continue;
    _superfaceSigns.Append(_signs[first]);
    _firstFaces.Append(_faces.Size() + 1);
    const auto take = [&](int face) {
      if (superfaceOf[face]) return;
      superfaceOf[face] = _superfaceSigns.Size();
      _faces.Append(face);
    };
    take(first);
    // _faces is both the queue and the result, so its size is read again after take has appended
    // to it.
    for (int k = _firstFaces.Last(); k <= _faces.Size(); ++k) {
      const int face = _faces[k];
      for (int use = _firstUses[face]; use < _firstUses[face + 1]; ++use) {
        if (_uses[use].opposite != None) take(_uses[_uses[use].opposite].face);
      }
    }
  }
  // Needs the finished groups, and links uses within one superface, so superfaceOf stays valid.
  JoinSlits(superfaceOf);

  std::vector<bool> isTaken(_uses.size());
  for (const int firstFace : _firstFaces) AddSuperLoops(firstFace, isTaken);
  return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------------
// Uses of edges: a loop keeps its face on the left, seen from the tip of the face's own normal

void ZEOQDPolySuperfaceEngine::CollectUses() {
  _uses.reserve(2 * _parted.GetPieces().size());
  _lastUses.resize(_parted.GetPieces().size() + _parted.GetNewEdges().size(), None);
  for (const ZEOQDPolyPartedFaces::Face& face : _parted.GetFaces()) {
    if (face.parts.empty()) AddWholeFace(face);
    for (const ZEOQDPolyPartedFaces::Part& part : face.parts) AddPart(face, part);
  }
  _firstUses.push_back(static_cast<int>(_uses.size()));
}

void ZEOQDPolySuperfaceEngine::AddFace(short sign) {
  _signs.push_back(sign);
  _firstUses.push_back(static_cast<int>(_uses.size()));
}

void ZEOQDPolySuperfaceEngine::AddWholeFace(const ZEOQDPolyPartedFaces::Face& face) {
  AddFace(face.GetSign());
  for (const auto& [domain, location] : face.face->GetLocatedDomains()) {
    if (location == ZEOLocationInside || domain->GetDimension() != 1) continue;
    const int first = static_cast<int>(_uses.size());
    for (const auto& [edge, orientation] : domain->GetOrientedCells<ZEOEdge>()) {
      const int number = _parted.GetNumber(*edge);
      const int begin = _parted.GetFirstPiece(number), end = _parted.GetFirstPiece(number + 1);
      for (int k = 0; k < end - begin; ++k) {
        // A reversed edge yields its pieces backwards: pieces 5 to 7 come as 7, 6, 5.
        const int piece = orientation == -1 ? end - 1 - k : begin + k;
        AddUse(piece, _parted.GetEdgeInResult(_parted.GetPieces()[piece]), orientation * face.orientation);
      }
    }
    CloseLoop(first, face.orientation);
  }
}

// The borders of a part have it on their left, seen from the tip of the surface's normal.
void ZEOQDPolySuperfaceEngine::AddPart(const ZEOQDPolyPartedFaces::Face& face, const ZEOQDPolyPartedFaces::Part& part) {
  AddFace(part.sign);
  for (const std::vector<ZEOQDPolyPartedFaces::Stretch>& border : part.loops) {
    const int first = static_cast<int>(_uses.size()), count = static_cast<int>(border.size());
    for (int k = 0; k < count; ++k) {
      // Seen from the other side of the surface, the border would have the part on its right, so
      // it is read backwards and its directions are negated.
      const ZEOQDPolyPartedFaces::Stretch& stretch = border[face.onSurface == 1 ? k : count - 1 - k];
      const int number = stretch.number + (stretch.isNew ? static_cast<int>(_parted.GetPieces().size()) : 0);
      AddUse(number, _parted.GetEdgeInResult(stretch), stretch.direction * face.onSurface * face.orientation);
    }
    CloseLoop(first, face.orientation);
  }
}

void ZEOQDPolySuperfaceEngine::AddUse(int number, ZEOEdge& edge, int orientation) {
  const int use = static_cast<int>(_uses.size());
  // The use belongs to the face added last, so AddFace has to come first. It starts as a ring of
  // one, and CloseLoop sets its next use.
  _uses.push_back({&edge, static_cast<int>(_signs.size()) - 1, static_cast<short>(orientation), None, use});
  const int last = std::exchange(_lastUses[number], use);
  // Swapping the links splices the use into the ring of its edge. If 4 and 9 point at each other,
  // adding 12 gives 4 to 9, 9 to 12 and 12 to 4.
  if (last != None) std::swap(_uses[use].around, _uses[last].around);
}

void ZEOQDPolySuperfaceEngine::CloseLoop(int firstUse, short orientation) {
  const int count = static_cast<int>(_uses.size()) - firstUse;
  for (int rank = 0; rank < count; ++rank) {
    // For orientation -1, adding count - 1 steps back by one: in a loop of four, rank 0 leads to
    // rank 3.
    _uses[firstUse + rank].next = firstUse + (rank + (orientation == 1 ? 1 : count - 1)) % count;
  }
}

void ZEOQDPolySuperfaceEngine::JoinFaces() {
  for (int number = 0; number < std::ssize(_uses); ++number) {
    Use &use = _uses[number], &other = _uses[use.around];
    // A single use points at itself, and in a ring of three or more the second use doesn't point
    // back.
    const bool hasTwo = other.around == number && &other != &use;
    // Neighbours that both keep their face on the left run along the shared edge in opposite
    // directions.
    if (!hasTwo || use.orientation == other.orientation || _signs[use.face] != _signs[other.face]) continue;
    use.opposite = use.around;
  }
}

// An edge with the same superface on both sides isn't part of its border.
void ZEOQDPolySuperfaceEngine::JoinSlits(const std::vector<int>& superfaceOf) {
  if (ZEOQDPolyVariables::PolySuperface_ForceDisassemble) return;
  for (int number = 0; number < std::ssize(_uses); ++number) {
    Use& use = _uses[number];
    // Takes the first free partner in the ring, so an edge with four uses can end up with two
    // pairs.
    for (int other = use.around; other != number && use.opposite == None; other = _uses[other].around) {
      Use& candidate = _uses[other];
      if (candidate.opposite != None || candidate.orientation == use.orientation) continue;
      if (superfaceOf[candidate.face] != superfaceOf[use.face]) continue;
      use.opposite = other;
      candidate.opposite = number;
    }
  }
}

// Starts at an edge use on the border, and continues with the next edge in its loop. As long as the superface continues
// beyond that edge, crosses it and takes the next edge on the other side. This always leads back to the start.
void ZEOQDPolySuperfaceEngine::AddSuperLoops(int firstFace, std::vector<bool>& isTaken) {
  // The number follows from the entries stored so far, so superfaces have to be passed in order.
  const int superface = _firstLoops.Size() + 1;
  const int endFace = superface < _firstFaces.Size() ? _firstFaces[superface + 1] : _faces.Size() + 1;
  // A closed superface gets an entry too, although it adds no loops, which leaves its range empty.
  _firstLoops.Append(_firstEdges.Size() + 1);
  for (int k = firstFace; k < endFace; ++k) {
    const int face = _faces[k];
    for (int start = _firstUses[face]; start < _firstUses[face + 1]; ++start) {
      if (_uses[start].opposite != None || isTaken[start]) continue;
      _firstEdges.Append(_loopEdges.Size() + 1);
      for (int use = start; !isTaken[use];) {
        isTaken[use] = true;
        _loopEdges.Append(_uses[use].edge);
        _loopOrientations.Append(_uses[use].orientation);
        // Take triangles with uses 0, 1, 2 and 3, 4, 5, joined at 2 and 3. After 1 comes 2, which
        // is crossed to 3 and leads to 4. After 5 comes 3, which is crossed to 2 and leads back to
        // 0. The loop is 0, 1, 4, 5.
        use = _uses[use].next;
        while (_uses[use].opposite != None) use = _uses[_uses[use].opposite].next;
      }
    }
  }
}

void ZEOQDPolySuperfaceEngine::GetSuperLoops(ZEOListPtrZEOEdge& edges, ZEORawCollint& orientations,
                                             ZEORawCollint& firstEdges, ZEORawCollint& firstLoops) const {
  edges = _loopEdges;
  orientations = _loopOrientations;
  firstEdges = _firstEdges;
  firstLoops = _firstLoops;
}
