/*
 * Intersects, subdivides and splits wire bodies. The operators first collect points on the wire,
 * either where it meets the other body or from the vertices of a cutting body. Intersecting turns
 * these points into vertices. The other two operators pass them to ZEOWireCutter and build the
 * result from its chains of oriented edges: disconnecting keeps all pieces in their wire, while
 * splitting makes separate wires and keeps the chosen ones. E_FAIL means that the search or the
 * cutting failed, and 1 that the input allows no result. Changes go to the journal if there is
 * one.
 */
#include "ZEOQDOperatorsInterfaces/ZEOExactWires.h"

#include <algorithm>

#include "ZEOExactTopOperator.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOPoint.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "ZEOWireCutter.h"
#include "ZEOWireMeetings.h"

namespace {

class TopIntersect : public ZEOExactTopOperator<ZEOIPQDTopIntersect> {
 public:
  TopIntersect(ZEOGeoFactory& factory, const ZEOTopData* topData, ZEOBody& body1, ZEOBody& body2)
      : ZEOExactTopOperator(factory, topData), _Body1(body1), _Body2(body2) {}

 protected:
  int MakeResult(ZEOBody*& result) override {
    std::vector<ZEOWireMeeting> meetings;
    // The body of lower dimension plays the wire, so the bodies may come in either order. If the
    // dimensions are equal, the first body does.
    const bool isWireFirst = _Body1.GetDimension() <= _Body2.GetDimension();
    const ZEOBody& wire = isWireFirst ? _Body1 : _Body2;
    const ZEOBody& other = isWireFirst ? _Body2 : _Body1;
    if (wire.GetDimension() != 1 || !ZEOFindWireMeetings(wire, other, meetings)) return E_FAIL;
    // Returns before the body is created, so the result stays null if nothing meets.
    if (meetings.empty()) return 1;
    result = _Factory.CreateBody();
    for (const ZEOWireMeeting& meeting : meetings) {
      ZEOVertex* vertex = _Factory.CreateVertex();
      vertex->SetGeometry(_Factory.CreateCartesianPoint(meeting.point));
      // Every meeting becomes a domain of its own, and the journal names the cells that met there
      // as its origin.
      result->AddDomain(*_Factory.CreateVertexInVolume(*vertex));
      if (GetJournal()) GetJournal()->ReportCreation(ZEOListPtrZEOGeometry(meeting.cells), vertex);
    }
    return 0;
  }

 private:
  ZEOBody& _Body1;
  ZEOBody& _Body2;
};

// Finds the vertices of the cutting body, or the points where an exact wire crosses.
bool FindCuts(const ZEOBody& wire, const ZEOBody& cuttingBody, std::vector<ZEOWireCutter::Point>& points) {
  // A cutting body of dimension 0 gives its own vertices as cuts. Otherwise the cuts are computed
  // meetings.
  if (cuttingBody.GetDimension() > 0) {
    std::vector<ZEOWireMeeting> meetings;
    if (!ZEOFindWireMeetings(wire, cuttingBody, meetings)) return false;
    // The null vertex marks a cut without an origin, so later queries and journal entries name
    // none for it.
    for (const ZEOWireMeeting& meeting : meetings) points.push_back({meeting.point, nullptr});
    return true;
  }
  for (ZEOCell* cell : cuttingBody.GetCells(0)) {
    auto* vertex = ZEOKVXCast<ZEOVertex>(cell);
    ZEOMathPoint position;
    // A vertex that yields no position is skipped and doesn't make the search fail.
    if (vertex->GetPoint(position) == S_OK) points.push_back({position, vertex});
  }
  return true;
}

void AddWire(ZEOGeoFactory& factory, ZEOBody& body, const ZEOWireCutter::Chain& chain) {
  ZEOWire* wire = factory.CreateWire();
  for (const auto& [edge, orientation] : chain) wire->AddCell(*edge, orientation);
  body.AddDomain(*wire);
}

// Cuts the edges of a wire at the points found but leaves each wire in one piece, with more edges
// than before.
class TopDisconnect : public ZEOExactTopOperator<ZEOIPQDTopDisconnect> {
 public:
  TopDisconnect(ZEOGeoFactory& factory, const ZEOTopData* topData, ZEOBody& wire, ZEOBody& cuttingBody)
      : ZEOExactTopOperator(factory, topData), _Wire(wire), _CuttingBody(cuttingBody) {}

  // Answers from the cutter that the last run filled, so Run must come first. The list stays empty
  // if the vertex is no cut, or if the cut was computed and has no origin.
  void GetOriginCells(ZEOVertex& vertex, ZEOListPtrZEOCell& cells) const override {
    cells.RemoveAll();
    ZEOVertex* origin = nullptr;
    if (_Cutter.IsCut(vertex, &origin) && origin) cells.Append(origin);
  }

 protected:
  int MakeResult(ZEOBody*& result) override {
    std::vector<ZEOWireCutter::Point> points;
    if (_Wire.IsInfinite()) return 1;
    if (!FindCuts(_Wire, _CuttingBody, points)) return E_FAIL;
    if (!ZEOWireCutter::Cut(_Factory, _Wire, points, _Cutter)) return E_FAIL;
    result = ZEOTopTools::CreateBodyWithTheSameTypeOf(_Wire, &_Factory);
    for (ZEODomain* domain : _Wire.GetDomains()) {
      const auto* wire = ZEOKVXCast<ZEOWire>(domain);
      const ZEOWireCutter::Chain chain = wire ? _Cutter.GetChain(*wire) : ZEOWireCutter::Chain();
      // A longer chain means that at least one edge was cut. A wire of three edges with one cut
      // inside an edge has a chain of four and is rebuilt; if the chain still has three, the
      // domain itself is reused.
      if (wire && static_cast<int>(chain.size()) > wire->GetNbEdges()) {
        AddWire(_Factory, *result, chain);
      } else {
        result->AddDomain(*domain);
      }
    }
    for (ZEOEdge* edge : _Cutter.GetCutEdges()) {
      if (!GetJournal()) break;
      ZEOListPtrZEOGeometry pieces;
      for (ZEOEdge* piece : *_Cutter.GetPieces(*edge)) pieces.Append(piece);
      GetJournal()->Report(ZEOKVXJournal::Subdivision, {edge}, pieces);
    }
    return 0;
  }

 private:
  ZEOBody& _Wire;
  ZEOBody& _CuttingBody;
  // Kept after the run for GetOriginCells.
  ZEOWireCutter _Cutter;
};

// Splits the wires of a body at the cuts and keeps pieces either by side or by selected cells.
// Sides have no geometric meaning here: they alternate between 1 and -1 along the wire.
class TopSplit : public ZEOExactTopOperator<ZEOIPQDTopSplit> {
 public:
  // Side 0 keeps both.
  TopSplit(ZEOGeoFactory& factory, const ZEOTopData* topData, ZEOBody& wire, short side, ZEOBody& cuttingBody)
      : ZEOExactTopOperator(factory, topData), _Wire(wire), _Side(side), _CuttingBody(cuttingBody) {}

  // The lists count only for side 0; for another side, Select ignores them.
  void SetSelectedCells(const ZEOListPtrZEOCell& toRemove, const ZEOListPtrZEOCell& toKeep) override {
    _ToRemove = toRemove;
    _ToKeep = toKeep;
  }

 protected:
  int MakeResult(ZEOBody*& result) override {
    std::vector<ZEOWireCutter::Point> points;
    ZEOWireCutter cutter;
    if (_Wire.IsInfinite()) return 1;
    if (!FindCuts(_Wire, _CuttingBody, points) || !ZEOWireCutter::Cut(_Factory, _Wire, points, cutter)) return E_FAIL;
    const int status = KeepPieces(cutter, result);
    // Has to wait until the result holds the pieces it keeps, and runs even if KeepPieces fails,
    // since the cutter has then already made pieces.
    cutter.RemoveLoosePieces(_Factory);
    return status;
  }

 private:
  struct Piece {
    ZEOWireCutter::Chain chain;
    short side;
    ZEOWire* whole;  // the wire itself if nothing cuts it
  };

  int KeepPieces(const ZEOWireCutter& cutter, ZEOBody*& result) {
    std::vector<Piece> pieces;
    for (ZEODomain* domain : _Wire.GetDomains()) {
      auto* wire = ZEOKVXCast<ZEOWire>(domain);
      if (wire && !AppendPieces(*wire, cutter, pieces)) return 1;
    }
    // The result body isn't created yet, so it stays null if the selection is ambiguous or leaves
    // nothing.
    if (!Select(cutter, pieces) || pieces.empty()) return 1;

    result = ZEOTopTools::CreateBodyWithTheSameTypeOf(_Wire, &_Factory);
    for (const Piece& piece : pieces) {
      if (piece.whole) {
        result->AddDomain(*piece.whole);
      } else {
        AddWire(_Factory, *result, piece.chain);
      }
    }
    // The journal comes last because ReportEnds compares the borders of the finished result with
    // those of the wire.
    if (GetJournal()) {
      ReportEdges(cutter, pieces, *GetJournal());
      ReportEnds(cutter, *result, *GetJournal());
    }
    return 0;
  }

  bool AppendPieces(ZEOWire& wire, const ZEOWireCutter& cutter, std::vector<Piece>& pieces) const;
  bool Select(const ZEOWireCutter& cutter, std::vector<Piece>& pieces) const;
  void ReportEdges(const ZEOWireCutter& cutter, const std::vector<Piece>& pieces, ZEOKVXJournalList& journal) const;
  void ReportEnds(const ZEOWireCutter& cutter, const ZEOBody& result, ZEOKVXJournalList& journal) const;

  ZEOBody& _Wire;
  const short _Side;
  ZEOBody& _CuttingBody;
  ZEOListPtrZEOCell _ToRemove, _ToKeep;
};

// Returns false for a closed wire whose pieces can't change sides at each cut.
bool TopSplit::AppendPieces(ZEOWire& wire, const ZEOWireCutter& cutter, std::vector<Piece>& pieces) const {
  const ZEOWireCutter::Chain chain = cutter.GetChain(wire);
  if (chain.empty()) return true;
  // Closed means that the last edge ends at the very vertex where the first one starts; positions
  // aren't compared.
  const bool isClosed = ZEOWireCutter::GetEnd(chain.back()) == ZEOWireCutter::GetStart(chain.front());
  const bool startsAtCut = cutter.IsCut(*ZEOWireCutter::GetStart(chain.front()));
  const std::size_t first = pieces.size();
  // A wire that starts at a cut begins with side -1, as if side 1 lay before that cut.
  pieces.push_back({{}, static_cast<short>(startsAtCut ? -1 : 1), nullptr});
  for (std::size_t k = 0; k < chain.size(); ++k) {
    pieces.back().chain.push_back(chain[k]);
    const bool isLast = k + 1 == chain.size();
    // A cut at the end of the last edge opens no new piece, as no edge would follow.
    if (isLast || !cutter.IsCut(*ZEOWireCutter::GetEnd(chain[k]))) continue;
    pieces.push_back({{}, static_cast<short>(-pieces.back().side), nullptr});
  }

  const std::size_t count = pieces.size() - first;
  // For a closed wire, a cut at the start counts as well. Otherwise the first and last piece
  // belong together, so three pieces come from two cuts.
  const std::size_t nbCuts = startsAtCut ? count : count - 1;
  // Sides alternate around a closed wire only if the number of cuts is even. With three cuts, the
  // last piece would have to join a first piece of the other side. Side 0 ignores sides and allows
  // any number.
  if (isClosed && _Side != 0 && nbCuts % 2 != 0) return false;
  if (count == 1) {
    pieces.back().whole = &wire;
    const bool isCut = startsAtCut || cutter.IsCut(*ZEOWireCutter::GetEnd(chain.back()));
    // A wire that no cut touches takes the wanted side, so it is always kept.
    if (!isCut) pieces.back().side = _Side;
  } else if (isClosed && !startsAtCut) {
    // The last piece continues with the first one.
    ZEOWireCutter::Chain& last = pieces.back().chain;
    // With cuts after e1 and e3, the pieces {e1}, {e2, e3}, {e4} become {e4, e1}, {e2, e3}. The
    // joined chain stays in order and replaces the first piece, whose side it keeps.
    last.insert(last.end(), pieces[first].chain.begin(), pieces[first].chain.end());
    pieces[first].chain = std::move(last);
    pieces.pop_back();
  }
  return true;
}

// Removes the pieces that weren't selected. Returns false if a selected edge was cut into several pieces.
bool TopSplit::Select(const ZEOWireCutter& cutter, std::vector<Piece>& pieces) const {
  if (_Side != 0) {
    std::erase_if(pieces, [this](const Piece& piece) { return piece.side != _Side; });
    return true;
  }
  ZEOSetOfPtr cellsToRemove, cellsToKeep;
  const auto fill = [&cutter](ZEOSetOfPtr& set, const ZEOListPtrZEOCell& cells) {
    return std::all_of(cells.begin(), cells.end(), [&](const ZEOCell* cell) {
      set.Insert(cell);
      const auto* edge = ZEOKVXCast<ZEOEdge>(cell);
      // After the cutting, such an edge stands for several pieces, so it can't tell which one was
      // meant.
      return !edge || !cutter.GetPieces(*edge);
    });
  };
  if (!fill(cellsToRemove, _ToRemove) || !fill(cellsToKeep, _ToKeep)) return false;
  const auto holdsOneOf = [](const Piece& piece, const ZEOSetOfPtr& cells) {
    return std::any_of(piece.chain.begin(), piece.chain.end(), [&cells](const auto& use) {
      const ZEOEdge* edge = use.first;
      // A piece is also chosen by a vertex at either end of one of its edges.
      return cells.Contains(edge) || cells.Contains(edge->GetStartVertex()) || cells.Contains(edge->GetEndVertex());
    });
  };
  const auto isHeld = [&](const ZEOSetOfPtr& cells) {
    return std::any_of(pieces.begin(), pieces.end(), [&](const Piece& piece) { return holdsOneOf(piece, cells); });
  };
  const bool hasPieceToKeep = isHeld(cellsToKeep);
  // Cells were selected, but no piece holds any of them. Clearing the pieces makes KeepPieces
  // return 1, whereas two empty lists keep everything.
  if (!hasPieceToKeep && !isHeld(cellsToRemove) && _ToRemove.Size() + _ToKeep.Size() > 0) pieces.clear();
  std::erase_if(pieces, [&](const Piece& piece) {
    // Cells to keep take precedence: once a piece holds one, pieces without any are dropped and
    // the cells to remove no longer matter.
    return hasPieceToKeep ? !holdsOneOf(piece, cellsToKeep) : holdsOneOf(piece, cellsToRemove);
  });
  return true;
}

void TopSplit::ReportEdges(const ZEOWireCutter& cutter, const std::vector<Piece>& pieces,
                           ZEOKVXJournalList& journal) const {
  ZEOSetOfPtr kept;
  for (const Piece& piece : pieces) {
    for (const auto& use : piece.chain) kept.Insert(use.first);
  }
  for (ZEOCell* edge : _Wire.GetCells(1)) {
    if (kept.Contains(edge)) continue;
    ZEOListPtrZEOGeometry images;
    if (const std::vector<ZEOEdge*>* cut = cutter.GetPieces(*ZEOKVXCast<ZEOEdge>(edge))) {
      for (ZEOEdge* image : *cut) {
        if (kept.Contains(image)) images.Append(image);
      }
    }
    if (images.Size() == 0) {
      journal.ReportDeletion(edge);
    } else {
      // One surviving piece modifies the edge, several subdivide it. If an edge is cut into three
      // and the middle piece goes, two images remain and it is a subdivision.
      journal.Report(images.Size() == 1 ? ZEOKVXJournal::Modification : ZEOKVXJournal::Subdivision, {edge}, images);
    }
  }
}

// New ends come from vertices of the cutting body.
void TopSplit::ReportEnds(const ZEOWireCutter& cutter, const ZEOBody& result, ZEOKVXJournalList& journal) const {
  for (ZEOCell* vertex : _Wire.GetCells(0)) {
    if (vertex->IsOnBorder(_Wire) && !result.IsHolding(*vertex)) journal.ReportDeletion(vertex);
  }
  for (ZEOCell* vertex : result.GetCells(0)) {
    ZEOVertex* origin = nullptr;
    const bool isNew = vertex->IsOnBorder(result) && !_Wire.IsHolding(*vertex);
    // A computed cut has no origin, so its new end isn't reported.
    if (isNew && cutter.IsCut(static_cast<ZEOVertex&>(*vertex), &origin) && origin) {
      journal.ReportCreation({origin}, vertex);
    }
  }
}

}  // namespace

ZEOIPQDTopIntersect* ZEOPQDCreateTopIntersect(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body1,
                                              ZEOBody* body2) {
  return factory && body1 && body2 ? new TopIntersect(*factory, topData, *body1, *body2) : nullptr;
}

ZEOIPQDTopDisconnect* ZEOPQDCreateTopDisconnect(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire,
                                                ZEOBody* cuttingBody, ZEOBody*) {
  return factory && wire && cuttingBody ? new TopDisconnect(*factory, topData, *wire, *cuttingBody) : nullptr;
}

ZEOIPQDTopSplit* ZEOPQDCreateTopSplit(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire, ZEOBody* cuttingBody,
                                      ZEOBody* support) {
  return ZEOPQDCreateTopSplit(factory, topData, wire, ZEOSideFull, cuttingBody, support);
}

// Gives null if the factory or one of the two bodies is missing. The operator refers to the
// bodies, so they must exist until it has run.
ZEOIPQDTopSplit* ZEOPQDCreateTopSplit(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wire, short side,
                                      ZEOBody* cuttingBody, ZEOBody*) {
  return factory && wire && cuttingBody ? new TopSplit(*factory, topData, *wire, side, *cuttingBody) : nullptr;
}
