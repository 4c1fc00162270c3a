#include "ZEOQDPolySuperfaceEngine.h"

#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyVariables.h"

ZEOQDPolySuperfaceEngine::ZEOQDPolySuperfaceEngine(ZEOGeoPolyFactory& factory, ZEOBody& body,
                                                   ZEOSoftwareConfiguration* configuration,
                                                   const ZEOListPtrZEOFace& faces, const ZEORawCollint& orientations,
                                                   const ZEORawCollint& signs, const ZEOListPtrZEOEdge& partingEdges)
    : ZEOQDPolyBodyBasicEngine(factory, body, configuration),
      _faces(faces),
      _orientations(orientations),
      _signs(signs),
      _partingEdges(partingEdges) {}

HRESULT ZEOQDPolySuperfaceEngine::ComputeSuperfaces() {
  if (_orientations.Size() != _faces.Size() || _signs.Size() != _faces.Size()) return E_FAIL;
  CollectUses();
  if (!ZEOQDPolyVariables::PolySuperface_ForceDisassemble) JoinFaces();

  // Breadth first from the first face of each superface.
  std::vector<int> superfaceOf(_faces.Size() + 1);
  for (int first = 1; first <= _faces.Size(); ++first) {
    if (superfaceOf[first]) continue;
    _superfaceSigns.Append(_signs[first]);
    _firstFaces.Append(_positions.Size() + 1);
    const auto take = [&](int face) {
      if (superfaceOf[face]) return;
      superfaceOf[face] = _superfaceSigns.Size();
      _positions.Append(face);
    };
    take(first);
    for (int k = _firstFaces.Last(); k <= _positions.Size(); ++k) {
      const int face = _positions[k];
      _superfaceFaces.Append(_faces[face]);
      for (int use = _firstUses[face]; use < _firstUses[face + 1]; ++use) {
        if (_uses[use].opposite != None) take(_uses[_uses[use].opposite].face);
      }
    }
  }
  JoinSlits(superfaceOf);

  std::vector<bool> isTaken(_uses.size());
  for (const int firstFace : _firstFaces) AddSuperLoops(firstFace, isTaken);
  return S_OK;
}

// A loop keeps its face on the left, seen from the tip of the face's own normal.
void ZEOQDPolySuperfaceEngine::CollectUses() {
  ZEOObjectNumbers lastUseOf;  // Edge → number + 1.
  _firstUses.push_back(0);
  for (int face = 1; face <= _faces.Size(); ++face) {
    _firstUses.push_back(static_cast<int>(_uses.size()));
    const short orientation = static_cast<short>(_orientations[face]);
    for (const auto& [domain, location] : _faces[face]->GetLocatedDomains()) {
      if (location == ZEOLocationInside || domain->GetDimension() != 1) continue;
      const int first = static_cast<int>(_uses.size()), count = domain->GetNbCells();
      for (const auto& [edge, inLoop] : domain->GetOrientedCells<ZEOEdge>()) {
        const int use = static_cast<int>(_uses.size()), rank = use - first;
        const int next = first + (rank + (orientation == 1 ? 1 : count - 1)) % count;
        int& last = lastUseOf[*edge];
        _uses.push_back({edge, face, static_cast<short>(inLoop * orientation), next, use});
        if (last) std::swap(_uses[use].around, _uses[last - 1].around);
        last = use + 1;
      }
    }
  }
  _firstUses.push_back(static_cast<int>(_uses.size()));
}

void ZEOQDPolySuperfaceEngine::JoinFaces() {
  ZEOSetOfPtr partingEdges;
  for (const ZEOEdge* edge : _partingEdges) partingEdges.Insert(edge);
  for (int number = 0; number < std::ssize(_uses); ++number) {
    Use &use = _uses[number], &other = _uses[use.around];
    const bool hasTwo = other.around == number && &other != &use;
    if (!hasTwo || use.orientation == other.orientation || _signs[use.face] != _signs[other.face]) continue;
    if (!partingEdges.Contains(use.edge)) use.opposite = use.around;
  }
}

// An edge that one superface has on both sides bounds nothing.
void ZEOQDPolySuperfaceEngine::JoinSlits(const std::vector<int>& superfaceOf) {
  if (ZEOQDPolyVariables::PolySuperface_ForceDisassemble) return;
  for (int number = 0; number < std::ssize(_uses); ++number) {
    Use& use = _uses[number];
    for (int other = use.around; other != number && use.opposite == None; other = _uses[other].around) {
      Use& candidate = _uses[other];
      if (candidate.opposite != None || candidate.orientation == use.orientation) continue;
      if (superfaceOf[candidate.face] != superfaceOf[use.face]) continue;
      use.opposite = other;
      candidate.opposite = number;
    }
  }
}

// From a use on the border go to the next edge of its loop. Where the superface goes on behind that edge, cross it and
// go to the next one there. The walk comes back to its start.
void ZEOQDPolySuperfaceEngine::AddSuperLoops(int firstFace, std::vector<bool>& isTaken) {
  const int superface = _firstLoops.Size() + 1;
  const int endFace = superface < _firstFaces.Size() ? _firstFaces[superface + 1] : _positions.Size() + 1;
  _firstLoops.Append(_firstEdges.Size() + 1);
  for (int k = firstFace; k < endFace; ++k) {
    const int face = _positions[k];
    for (int start = _firstUses[face]; start < _firstUses[face + 1]; ++start) {
      if (_uses[start].opposite != None || isTaken[start]) continue;
      _firstEdges.Append(_loopEdges.Size() + 1);
      for (int use = start; !isTaken[use];) {
        isTaken[use] = true;
        _loopEdges.Append(_uses[use].edge);
        _loopOrientations.Append(_uses[use].orientation);
        use = _uses[use].next;
        while (_uses[use].opposite != None) use = _uses[_uses[use].opposite].next;
      }
    }
  }
}

void ZEOQDPolySuperfaceEngine::GetSuperfaceFaces(ZEOListPtrZEOFace& faces, ZEORawCollint& orientations,
                                                 ZEORawCollint& firstFaces) const {
  faces = _superfaceFaces;
  firstFaces = _firstFaces;
  orientations.RemoveAll();
  for (const int position : _positions) orientations.Append(_orientations[position]);
}

void ZEOQDPolySuperfaceEngine::GetSuperLoops(ZEOListPtrZEOEdge& edges, ZEORawCollint& orientations,
                                             ZEORawCollint& firstEdges, ZEORawCollint& firstLoops) const {
  edges = _loopEdges;
  orientations = _loopOrientations;
  firstEdges = _firstEdges;
  firstLoops = _firstLoops;
}
