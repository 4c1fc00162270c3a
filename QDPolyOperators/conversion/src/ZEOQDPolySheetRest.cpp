#include "ZEOQDPolySheetRest.h"

#include <algorithm>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOLowerUses.h"

// Faces that are connected over edges. Each piece is known by its lowest face number.
class ZEOQDPolySheetRest::Pieces {
 public:
  Pieces(const std::vector<const ZEOCell*>& faces, const std::vector<unsigned char>& areNear, bool ofNear)
      : _Sets(static_cast<int>(faces.size())) {
    for (int i = 0; i < std::ssize(faces); ++i) {
      if (areNear[i] != ofNear) continue;
      ZEOForEachLowerUse(*faces[i], [&](const ZEOCell& edge, int) {
        int& first = _FirstAt[edge];
        if (first == 0) first = i + 1;
        _Sets.Join(first - 1, i);
      });
    }
  }
  int Find(int face) { return _Sets.Find(face); }
  // Returns -1 if there is no piece.
  int FindAt(const ZEOCell& edge) { return _FirstAt.Get(edge) == 0 ? -1 : Find(_FirstAt.Get(edge) - 1); }

 private:
  ZEODisjointSets _Sets;
  ZEOObjectNumbers _FirstAt;  // by edge: a face, from 1
};

ZEOQDPolySheetRest::ZEOQDPolySheetRest(const ZEOQDPolyOperBodyJournal& sheet)
    : _Sheet(sheet), _Shell(*sheet.GetInitialBody().GetDomain(1)) {
  for (const ZEOCell* face : _Shell.GetOrientedCells()) {
    _Faces.push_back(face);
    _IsNear.push_back(sheet.GetPart()->GetPlace(*face) != 0);
  }
}

bool ZEOQDPolySheetRest::AddTo(const ZEOPolyBody& polyResult, ZEOListPtrZEOCell& newFaces,
                               ZEORawCollint& orientations) const {
  std::vector<unsigned char> isKept(_Faces.size());
  if (newFaces.Size() != polyResult.GetNbFaces() || !IsDivided() || !IsOnOneSide(polyResult)) return false;
  if (!FindKept(newFaces, isKept)) return false;
  const ZEOListPtrZEOCell ofRun = std::exchange(newFaces, {});
  const ZEORawCollint ofRunOriented = std::exchange(orientations, {});
  int next = 1;  // among the missing ones
  const auto addMissing = [&](int end) {
    for (; next < end; ++next) {
      if (!isKept[next - 1]) continue;
      short orientation = 1;
      newFaces.Append(_Shell.GetCell(next, &orientation));
      orientations.Append(orientation);
    }
  };
  for (int i = 1; i <= ofRun.Size(); ++i) {
    ZEORawCollint sources;
    _Sheet.RetrieveAllCellsJournalIDFromImagePolyCell(*polyResult.GetFace(i), sources);
    if (sources.Size() == 0) return false;
    addMissing(_Sheet.GetPart()->GetPlace(_Sheet.GetCellJournal(sources[1]).GetInitialCell()));
    newFaces.Append(ofRun[i]);
    orientations.Append(ofRunOriented[i]);
  }
  addMissing(static_cast<int>(_Faces.size()) + 1);
  return true;
}

// Returns whether a part of each piece that was in the run is in the result. Otherwise nothing is known of a piece: it
// may lie on either side, or only touch the cutter.
bool ZEOQDPolySheetRest::IsDivided() const {
  Pieces pieces(_Faces, _IsNear, true);
  std::vector<unsigned char> isTold(_Faces.size());
  for (int i = 0; i < std::ssize(_Faces); ++i) {
    const ZEOQDPolyOperCellJournal* journal = _IsNear[i] ? _Sheet.GetPolyOperCellJournal(*_Faces[i]) : nullptr;
    if (!journal) continue;
    ZEORawCollPV images;
    journal->GetImagePolyCells(images, 1, 0);
    if (images.Size() > 0) isTold[pieces.Find(i)] = 1;
  }
  for (int i = 0; i < std::ssize(_Faces); ++i) {
    if (_IsNear[i] && !isTold[pieces.Find(i)]) return false;
  }
  return true;
}

// Returns false if the result lies on both sides of a cut, since that may end where faces are missing.
bool ZEOQDPolySheetRest::IsOnOneSide(const ZEOPolyBody& polyResult) const {
  for (int i = 1; i <= polyResult.GetNbEdges(); ++i) {
    int nbFaces = 0;
    for (ZEOPolyEdgeCurveIterator it(polyResult.GetEdge(i)); !it.End(); ++it) ++nbFaces;
    ZEORawCollint sources;
    if (nbFaces > 1) _Sheet.RetrieveAllCellsJournalIDFromImagePolyCell(*polyResult.GetEdge(i), sources);
    const auto isEdge = [this](int id) { return _Sheet.GetCellJournal(id).GetInitialCell().GetDimension() == 1; };
    if (nbFaces > 1 && std::ranges::none_of(sources, isEdge)) return false;
  }
  return true;
}

// Returns false if neighbours contradict each other: then the cutter divides the sheet near it, but not as a whole.
bool ZEOQDPolySheetRest::FindKept(const ZEOListPtrZEOCell& newFaces, std::vector<unsigned char>& isKept) const {
  ZEOObjectNumbers isAtNew;  // by edge
  for (const ZEOCell* face : newFaces) {
    ZEOForEachLowerUse(*face, [&](const ZEOCell& edge, int) { isAtNew[edge] = 1; });
  }
  Pieces pieces(_Faces, _IsNear, false);
  enum : unsigned char { Stays = 1, Goes = 2 };
  std::vector<unsigned char> fate(_Faces.size());  // by piece
  for (int i = 0; i < std::ssize(_Faces); ++i) {
    if (!_IsNear[i]) continue;
    ZEOForEachLowerUse(*_Faces[i], [&](const ZEOCell& edge, int) {
      const int piece = pieces.FindAt(edge);
      if (piece >= 0) fate[piece] |= isAtNew.Get(edge) ? Stays : Goes;
    });
  }
  for (int i = 0; i < std::ssize(_Faces); ++i) {
    if (_IsNear[i]) continue;
    const unsigned char fateOfPiece = fate[pieces.Find(i)];
    if (fateOfPiece != Stays && fateOfPiece != Goes) return false;
    isKept[i] = fateOfPiece == Stays;
  }
  return true;
}
