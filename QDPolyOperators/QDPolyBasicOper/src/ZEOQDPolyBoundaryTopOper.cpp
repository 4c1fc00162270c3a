/*
 * Computes the border of a polyhedral body, of one of its domains, or the part of it that holds a
 * given cell, and returns it as a new body of wires or vertices. A run collects the bounding
 * cells, groups them into chains, rejoins chains at vertices where borders touch, and then builds
 * a domain from each chain that the propagation mode asks for. Tangent propagation also cuts the
 * chain at corners. The map from vertices to border edges is made once from the full chains,
 * because both the cutting and the journal need edges that may not be in the result.
 */
#include "public/ZEOQDPolyBoundaryTopOper.h"

#include <algorithm>
#include <memory>
#include <unordered_map>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOQDModelInterfaces/ZEOCellIterators.h"
#include "ZEOQDModelInterfaces/ZEONonManifold.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"

// Collects the border cells, arranges them in chains, and makes a domain of each requested chain.
class ZEOQDPolyBoundaryTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBoundaryTopExt, "PolyBoundary")

  ZEOQDPolyBoundaryTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEODomain* domain,
                          ZEOCell* cell, ZEOHybPropagateMode mode)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body), _Domain(domain), _Cell(cell), _Mode(mode) {}

  int RunOperator() override;
  unsigned char AuthorizeConversionToExactResult() override { return 0; }

  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  // The product of sign and orientation tells on which side the shell lies along the chain: 1 for
  // the left, -1 for the right. An edge with sign -1 and orientation -1 therefore has the shell on
  // the left as the chain passes it. For vertices neither value is used in the result.
  struct Link {
    ZEOCell* cell;
    short sign;         // 1 if the chain runs through the edge from its start to its end, otherwise -1
    short orientation;  // 1 if the edge has its shell on the left, otherwise -1
  };
  // Connected border cells: edges in the order of the border, or a single vertex.
  using Chain = std::vector<Link>;
  // By vertex: the border edges that meet there.
  using EdgesAtVertex = std::unordered_map<const ZEOCell*, ZEOListPtrZEOGeometry>;

  // A given cell decides first, then the domain, then the body; a border is one dimension lower
  // than what it bounds. A body of dimension 2 gives 1, so wires; one of dimension 1 gives 0, so
  // vertices; one of dimension 3 gives 2, which RunOperator refuses.
  int GetDimensionOfBorder() const;
  // Returns no chains if there is no border.
  HRESULT ComputeChains(int dimension, std::vector<Chain>& chains) const;
  HRESULT ComputeBoundingCells(int dimension, ZEOListPtrZEOCell& cells, ZEOMapOfPtrToInt& orientations) const;
  std::vector<Chain> JoinTouchingChains(const std::vector<Chain>& chains) const;
  // Follows the connected faces around the vertex from this border edge, and returns the border edge at their other
  // end. Returns null if the edge isn't found there.
  const ZEOCell* GetNextBorderEdge(const ZEOCell& edge, const ZEOVertex& vertex) const;
  static const ZEOVertex* GetStart(const Chain& chain);
  static const ZEOVertex* GetEnd(const Chain& chain);
  static EdgesAtVertex GetEdgesAtVertices(const std::vector<Chain>& chains);
  ZEOBody* BuildBoundaryBody(const std::vector<Chain>& chains, const EdgesAtVertex& edgesAt) const;
  // Returns the part of the chain that continues without a corner on both sides of the edge at this position.
  static Chain CutAtCorners(const Chain& chain, int position, const EdgesAtVertex& edgesAt);
  ZEODomain* CreateDomain(const Chain& chain, const Link& reference) const;
  static void FillJournal(ZEOKVXJournalList& journal, const ZEOBody& result, const EdgesAtVertex& edgesAt);

  ZEOBody& _Body;
  ZEODomain* const _Domain;
  // Null if no cell was specified. A given cell must lie on the border, otherwise the run fails.
  ZEOCell* const _Cell;
  // Not const, because reading a record replaces the value passed to the constructor.
  ZEOHybPropagateMode _Mode;
};

namespace {

bool IsPropagation(ZEOHybPropagateMode mode) { return mode == ZEOPropagatePoint || mode == ZEOPropagateTangent; }

const char* GetName(ZEOHybPropagateMode mode) {
  if (!IsPropagation(mode)) return "NO_CONTINUITY";
  return mode == ZEOPropagatePoint ? "POINT_CONTINUITY" : "TANGENT_CONTINUITY";
}

ZEOVertex* GetVertex(const ZEOCell& edge, bool atStart) {
  const auto& asEdge = static_cast<const ZEOEdge&>(edge);
  return atStart ? asEdge.GetStartVertex() : asEdge.GetEndVertex();
}

}  // namespace

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyBoundaryTopExt::RunOperator() {
  Clear();
  const int dimension = GetDimensionOfBorder();
  if (dimension != 0 && dimension != 1) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  std::vector<Chain> chains;
  if (ComputeChains(dimension, chains) < 0) return E_FAIL;
  if (chains.empty()) return S_OK;  // a body without border has no result, and that is no failure

  const EdgesAtVertex edgesAt = GetEdgesAtVertices(chains);
  ZEOBody* result = BuildBoundaryBody(chains, edgesAt);
  PropagateBodyCertificate(_Body, *result);
  SetResult(result);
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) FillJournal(*journal, *result, edgesAt);
  return S_OK;
}

int ZEOQDPolyBoundaryTopExt::GetDimensionOfBorder() const {
  if (_Cell) return _Cell->GetDimension();
  return (_Domain ? _Domain->GetDimension() : _Body.GetDimension()) - 1;
}

HRESULT ZEOQDPolyBoundaryTopExt::ComputeChains(int dimension, std::vector<Chain>& chains) const {
  ZEOListPtrZEOCell cells, ordered;
  ZEOMapOfPtrToInt orientations;
  const HRESULT code = ComputeBoundingCells(dimension, cells, orientations);
  // This comes before the return code is passed on: with a given cell, an empty border gives
  // S_FALSE and no orientations, and must end as a failure rather than as a run without result.
  if (_Cell && !orientations.Contains(_Cell)) return E_FAIL;
  if (code != S_OK) return code;

  ZEORawCollint sizes, signs;
  if (ZEOQDPolyDomainTools::GroupCellsIntoManifoldSets(cells, sizes, ordered, 1, &signs) < 0) return E_FAIL;
  int position = 0;
  for (const int size : sizes) {
    chains.emplace_back();
    for (int k = 0; k < size; ++k) {
      // Both lists count from 1 and run on through all groups, hence the increment before the
      // access. With sizes 3 and 2, the second chain takes positions 4 and 5.
      ZEOCell* cell = ordered[++position];
      chains.back().push_back({cell, static_cast<short>(signs[position]), static_cast<short>(orientations.Get(cell))});
    }
  }
  if (dimension == 1) chains = JoinTouchingChains(chains);
  return S_OK;
}

const ZEOVertex* ZEOQDPolyBoundaryTopExt::GetStart(const Chain& chain) {
  return GetVertex(*chain.front().cell, chain.front().sign > 0);
}
const ZEOVertex* ZEOQDPolyBoundaryTopExt::GetEnd(const Chain& chain) {
  return GetVertex(*chain.back().cell, chain.back().sign < 0);
}

// Chains start and end where borders touch. There, each continues along the same faces, until it closes without passing
// a vertex twice.
std::vector<ZEOQDPolyBoundaryTopExt::Chain> ZEOQDPolyBoundaryTopExt::JoinTouchingChains(
    const std::vector<Chain>& chains) const {
  // Counts chain ends, not edges. A closed chain adds 2 at its vertex by itself, so a higher count
  // there means that another chain touches it.
  std::unordered_map<const ZEOVertex*, int> nbEndsAt;
  for (const Chain& chain : chains) {
    ++nbEndsAt[GetStart(chain)];
    ++nbEndsAt[GetEnd(chain)];
  }
  std::vector<Chain> joined;
  std::vector<Chain> touching;  // with the shell on the left
  for (const Chain& chain : chains) {
    if (GetStart(chain) == GetEnd(chain) && nbEndsAt[GetStart(chain)] == 2) {
      joined.push_back(chain);
      continue;
    }
    touching.push_back(chain);
    if (chain.front().sign * chain.front().orientation == 1) continue;
    // Reversing the order without the signs would break the path, so both change: edges a, b with
    // signs 1, 1 become b, a with signs -1, -1. After this, the end of one chain can meet the
    // start of the next along the same faces.
    std::ranges::reverse(touching.back());
    for (Link& link : touching.back()) link.sign = static_cast<short>(-link.sign);
  }
  std::unordered_map<const ZEOCell*, int> chainOfFirstEdge;
  for (int chain = 0; chain < std::ssize(touching); ++chain) chainOfFirstEdge[touching[chain].front().cell] = chain;
  const auto getNext = [&](int chain) {
    const ZEOCell* edge = GetNextBorderEdge(*touching[chain].back().cell, *GetEnd(touching[chain]));
    const auto next = chainOfFirstEdge.find(edge);
    // A chain only follows if it also starts at this vertex, since its first edge may touch the
    // vertex with its other end. A null edge isn't in the map and ends the path too.
    return next != chainOfFirstEdge.end() && GetStart(touching[next->second]) == GetEnd(touching[chain]) ? next->second
                                                                                                         : -1;
  };

  std::vector<char> isUsed(touching.size());
  for (int first = 0; first < std::ssize(touching); ++first) {
    std::vector<int> path;
    // Suppose P runs from U to V, Q from V to V, and R from V to U, each leading to the next. P
    // only opens the path. Q ends where it starts, so it is joined alone and taken off again. R
    // then ends at U, where P starts, so P and R become the second closed chain. The search goes
    // on from the chain just passed, which ends at the same vertex as the shortened path.
    for (int chain = first; chain >= 0 && !isUsed[chain]; chain = getNext(chain)) {
      isUsed[chain] = 1;
      path.push_back(chain);
      const auto loop =
          std::ranges::find(path, GetEnd(touching[chain]), [&](int passed) { return GetStart(touching[passed]); });
      if (loop == path.end()) continue;
      joined.emplace_back();
      for (auto part = loop; part != path.end(); ++part) {
        joined.back().insert(joined.back().end(), touching[*part].begin(), touching[*part].end());
      }
      path.erase(loop, path.end());
    }
    // What didn't close before the path ran out stays as separate chains.
    for (const int left : path) joined.push_back(touching[left]);
  }
  return joined;
}

const ZEOCell* ZEOQDPolyBoundaryTopExt::GetNextBorderEdge(const ZEOCell& edge, const ZEOVertex& vertex) const {
  std::vector<const ZEOCell*> around;  // edges and faces alternately, from border edge to border edge
  const std::unique_ptr<ZEOVertexNeighborhood> cells(ZEOVertexNeighborhood::New(vertex, _Body, nullptr));
  for (; !cells->IsEnd(); cells->Next()) around.push_back(cells->GetCell());
  // Edges and faces alternate within a connected fan, so two neighbours of equal dimension mark a
  // gap between fans.
  const auto goesOn = [&](std::ptrdiff_t from, std::ptrdiff_t to) {
    return to >= 0 && to < std::ssize(around) && around[from]->GetDimension() != around[to]->GetDimension();
  };
  std::ptrdiff_t at = std::ranges::find(around, &edge) - around.begin();
  if (at == std::ssize(around)) return nullptr;
  // A border edge has a face on one side only, so the walk goes forward if it can, otherwise back.
  // In e1 f1 e2 e3 f2 e4, starting from e2 leads back to e1, and starting from e3 leads on to e4.
  // An edge with no face beside it is returned itself.
  for (const int step = goesOn(at, at + 1) ? 1 : -1; goesOn(at, at + step);) at += step;
  return around[at];
}

HRESULT ZEOQDPolyBoundaryTopExt::ComputeBoundingCells(int dimension, ZEOListPtrZEOCell& cells,
                                                      ZEOMapOfPtrToInt& orientations) const {
  // Only a specified domain can be missing: a body without domains of the fitting dimension just
  // has no border.
  bool hasDomain = !_Domain;
  for (ZEODomain* domain : _Body.GetDomains()) {
    if (_Domain ? domain != _Domain : domain->GetDimension() != dimension + 1) continue;
    hasDomain = true;
    ZEOListPtrZEOCell ofDomain, bounded;
    ZEORawCollint orientationsInDomain;
    if (ZEOQDPolyDomainTools::GetBoundingCells(*domain, ofDomain, bounded, orientationsInDomain) < 0) return E_FAIL;
    for (int rank = ofDomain.Size(); rank > 0; --rank) {
      if (ZEOIsNonManifold(*ofDomain[rank], _Body)) continue;  // there is no border where more than two cells meet
      cells.Append(ofDomain[rank]);
      orientations.Set(ofDomain[rank], orientationsInDomain[rank]);
    }
  }
  if (!hasDomain) return E_FAIL;
  return cells.Size() > 0 ? S_OK : S_FALSE;
}

ZEOQDPolyBoundaryTopExt::EdgesAtVertex ZEOQDPolyBoundaryTopExt::GetEdgesAtVertices(const std::vector<Chain>& chains) {
  EdgesAtVertex edgesAt;
  for (const Chain& chain : chains) {
    for (const Link& link : chain) {
      if (link.cell->GetDimension() != 1) continue;
      // An edge that closes on itself is entered twice at its one vertex. CutAtCorners relies on
      // this when it compares the count with 2.
      for (const bool atStart : {true, false}) edgesAt[GetVertex(*link.cell, atStart)].Append(link.cell);
    }
  }
  return edgesAt;
}

ZEOQDPolyBoundaryTopExt::Chain ZEOQDPolyBoundaryTopExt::CutAtCorners(const Chain& chain, int position,
                                                                     const EdgesAtVertex& edgesAt) {
  const int size = static_cast<int>(chain.size());
  // In a closed chain, positions continue beyond both ends.
  const auto getLink = [&](int k) -> const Link& { return chain[(k + size) % size]; };
  const auto getEnd = [&](int k) { return GetVertex(*getLink(k).cell, getLink(k).sign < 0); };
  const auto isSmoothAfter = [&](int k) {
    const auto& edge = static_cast<const ZEOEdge&>(*getLink(k).cell);
    const auto& next = static_cast<const ZEOEdge&>(*getLink(k + 1).cell);
    return getEnd(k)->GetContinuity(edge, next, ZEOMathSharpAngle) == ZEOSmooth;
  };
  // Positions may leave the range of the chain in the second pair of loops. Take a closed chain of
  // four edges with corners after 1 and 2, starting from 0: the first loops give 0 to 1, the
  // second move first to -1, and the piece is edges 3, 0, 1. The limit of size - 1 keeps a chain
  // without corners from taking an edge twice.
  int first = position, last = position;
  while (first > 0 && isSmoothAfter(first - 1)) --first;
  while (last < size - 1 && isSmoothAfter(last)) ++last;
  // Both searches continue across the vertex where the chain closes, unless more border edges meet there.
  const ZEOVertex* start = GetStart(chain);
  if (start == GetEnd(chain) && edgesAt.at(start).Size() == 2) {
    while (last - first < size - 1 && isSmoothAfter(first - 1)) --first;
    while (last - first < size - 1 && isSmoothAfter(last)) ++last;
  }
  Chain piece;
  for (int k = first; k <= last; ++k) piece.push_back(getLink(k));
  return piece;
}

ZEOBody* ZEOQDPolyBoundaryTopExt::BuildBoundaryBody(const std::vector<Chain>& chains,
                                                    const EdgesAtVertex& edgesAt) const {
  ZEOBody* body = _PolyFactory.CreateBody();
  for (const Chain& chain : chains) {
    const auto given = std::find_if(chain.begin(), chain.end(), [&](const Link& link) { return link.cell == _Cell; });
    const bool isAsked = given != chain.end();
    // Without propagation each chain gives a domain. Otherwise only the chain with the given cell
    // does, so that without a cell the body stays empty.
    if (_Mode != ZEOPropagateNone && !isAsked) continue;
    const Link& reference = isAsked ? *given : chain.front();
    const bool endsAtCorners = _Mode == ZEOPropagateTangent && reference.cell->GetDimension() == 1;
    const Chain piece = endsAtCorners ? CutAtCorners(chain, static_cast<int>(given - chain.begin()), edgesAt) : chain;
    body->AddDomain(*CreateDomain(piece, reference));
  }
  return body;
}

// The wire is oriented so that the shell is on the left of its reference edge.
ZEODomain* ZEOQDPolyBoundaryTopExt::CreateDomain(const Chain& chain, const Link& reference) const {
  if (reference.cell->GetDimension() == 0) {
    ZEODomain* domain = _PolyFactory.CreateVertexInVolume();
    for (const Link& link : chain) domain->AddCell(*link.cell, 1);
    return domain;
  }
  ZEOWire* wire = _PolyFactory.CreateWire();
  for (const Link& link : chain) wire->AddCell(*link.cell, link.sign);
  // Inverting the whole wire keeps its edges connected, where changing single signs would not. A
  // reference with sign -1 and orientation 1 has the shell on the right, so the wire is turned.
  if (reference.sign * reference.orientation == -1) wire->Invert();
  return wire;
}

// ---------------------------------------------------------------------------------------------------------------------
// The journal

// All border cells are kept. A vertex at which exactly one wire ends only became an end in the result: it is reported
// as created from the border edges that meet there.
void ZEOQDPolyBoundaryTopExt::FillJournal(ZEOKVXJournalList& journal, const ZEOBody& result,
                                          const EdgesAtVertex& edgesAt) {
  ZEOMapOfPtrToInt nbEndsAt;
  for (const ZEODomain* domain : result.GetDomains()) {
    for (ZEOCell* bound : domain->GetOrientedCells()) journal.ReportKeeping(bound);
    const auto* wire = ZEOKVXCast<ZEOWire>(domain);
    if (!wire) continue;
    // Vertex 0 and the vertex after the last edge are the ends of the wire: 0 and 3 for three
    // edges. A closed wire counts its one vertex twice, so that it isn't reported; nor is a vertex
    // where two wires end.
    for (const ZEOVertex* end : {wire->GetVertex(0), wire->GetVertex(wire->GetNbEdges())}) {
      nbEndsAt.Set(end, nbEndsAt.Get(end) + 1);
    }
  }
  for (ZEOMapOfPtrToInt::Iterator it(nbEndsAt); !it.End(); ++it) {
    auto* vertex = static_cast<ZEOVertex*>(it.GetKey());
    // The edges come from the whole border, so that after a tangent cut they include the neighbour
    // beyond the corner.
    if (it.GetData() == 1) journal.ReportCreation(edgesAt.at(vertex), vertex);
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyBoundaryTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // The body must stay first, because ZEOLoadPolyBoundary takes it by position, and the other two
  // by type.
  AddInputBody(&_Body, ZEOReadInput);
  if (_Domain) AddInputObject(_Domain, ZEOReadInput);
  if (_Cell) AddInputObject(_Cell, ZEOReadInput);
}

void ZEOQDPolyBoundaryTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 1);
  // Writing turns any mode other than the two propagations into none, while reading overwrites
  // this value and so can bring in others, which Require then checks.
  ZEOHybPropagateMode mode = IsPropagation(_Mode) ? _Mode : ZEOPropagateNone;
  record.Short("PropagateMode", mode);
  record.Require(mode == ZEOPropagateNone || IsPropagation(mode));
  if (record.IsReading()) _Mode = mode;

  // The loader has already found domain and cell among the inputs, so that this field only has to match.
  const int given = (_Domain ? 1 : 0) + (_Cell ? 2 : 0);
  int recorded = given;
  record.Short("Specs", recorded);
  record.Require(recorded == given);
}

void ZEOQDPolyBoundaryTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyBoundary     ", GetSoftwareConfiguration());
  out << "  * Input body = " << ZEOQDPolyNameAndTag{&_Body} << "\n";
  out << (_Domain ? "  * Spec Domain = " : "  * No Domain has been specified !") << ZEOQDPolyNameAndTag{_Domain}
      << "\n";
  out << (_Cell ? "  * Spec Cell = " : "  * No Cell has been specified !") << ZEOQDPolyNameAndTag{_Cell} << "\n";
  out << "  * Propagation Mode = " << GetName(_Mode) << "\n\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBoundaryTopOper)

ZEOQDPolyBoundaryTopOper* ZEOCreatePolyBoundaryTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                       ZEODomain* domain, ZEOCell* cell, ZEOHybPropagateMode mode) {
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  if (domain && !ZEOQDPolyArePolyhedral(domain)) return nullptr;
  if (cell && !ZEOQDPolyArePolyhedral(cell)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyBoundaryTopOper>(factory, topData, *body, domain, cell, mode);
}

// `Finish` reads the propagation mode into the new operator.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBoundary(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* body = loader.GetReadInput<ZEOBody>(1);
  ZEODomain* domain = loader.Select<ZEODomain>(loader.GetReadInputs()).Get(1);
  // Chosen by type, because the position isn't fixed: the cell is the second input without a
  // domain and the third with one.
  ZEOCell* cell = loader.Select<ZEOCell>(loader.GetReadInputs()).Get(1);
  return loader.Finish(
      ZEOCreatePolyBoundaryTopOper(loader.GetFactory(), &loader.GetTopData(), body, domain, cell, ZEOPropagateNone));
}
