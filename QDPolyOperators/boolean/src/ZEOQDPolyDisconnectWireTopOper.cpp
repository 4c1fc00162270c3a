/*
 * Cuts wires at given vertices and numbers the pieces between the cuts. The exact disconnect
 * operator does the cutting; if a cut falls on a vertex that the input wires already have, the
 * cells around it are then duplicated. The run next walks along each wire of the result and
 * records its cuts, pieces and alternating sides in one structure. The getters hand these out as
 * flat lists, and ZEOQDPolyGetCutWires groups them by wire again, so both need a finished run.
 */
#include "public/ZEOQDPolyDisconnectWireTopOper.h"

#include <vector>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactWires.h"
#include "ZEOQDPolyWireCut.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOQDPolyDisconnectWireByVtxTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyDisconnectWireByVtxTopExt, "PolyDisconnectWireByVtx")

  ZEOQDPolyDisconnectWireByVtxTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& wires,
                                     ZEOBody& vertices)
      : ZEOQDPolyOperTopExt(factory, topData), _Wires(wires), _Vertices(vertices) {}

  // The piece counts from 1 and is the index into sides. It is 0 only until NumberPieces has
  // assigned it.
  struct Edge {
    ZEOCell* cell;
    int orientation;
    int piece;
  };
  // The results of the last run.
  struct Pieces {
    ZEOListPtrZEODomain wires;
    // One count per wire, and the vertex indices of all wires in one row. Counts 1, 2 with indices
    // 2, 0, 3 mean that the first wire is cut at vertex 2 and the second at 0 and 3.
    ZEORawCollint cutCounts, cutIndices;
    std::vector<Edge> edges;
    ZEORawCollint sides;  // by piece
    // From each cut vertex of the result to the input vertex that caused it. NumberPieces finds
    // the cuts by looking up vertices here.
    ZEOMapOfPtrToPtr cutters;
  };
  Pieces pieces;

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  // This operator has no options, so it adds just a version to the record.
  void DescribeRecord(ZEOQDPolyRecord& record) override { record.Version("iVersion", 1); }
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  ZEOBody* Cut(ZEOQDPolyWorkingObjects& working);
  ZEOBody* SeparateVertices(ZEOBody& cut, const ZEOListPtrZEOCell& vertices);
  void NumberPieces(const ZEOWire& wire);

  // References only, so both bodies must outlive this object.
  ZEOBody &_Wires, &_Vertices;
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyDisconnectWireByVtxTopExt::RunOperator() {
  Clear();
  pieces = {};
  ZEOQDPolyWorkingObjects working;
  ZEOBody* cut = Cut(working);
  if (!cut) return E_FAIL;
  for (ZEODomain* domain : cut->GetDomains(1)) {
    // These domains belong to the final body, since Cut has already replaced the first result if a
    // copy was needed.
    pieces.wires.Append(domain);
    NumberPieces(static_cast<const ZEOWire&>(*domain));
  }
  SetResult(working.Release(cut));
  return S_OK;
}

ZEOBody* ZEOQDPolyDisconnectWireByVtxTopExt::Cut(ZEOQDPolyWorkingObjects& working) {
  // The exact operator writes into a journal of its own, whose entries are translated into reports
  // further down.
  ZEOTopData topData(GetSoftwareConfiguration(), ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration())).Get());
  const ZEORef disconnect(ZEOPQDCreateTopDisconnect(&_PolyFactory, &topData, &_Wires, &_Vertices, nullptr));
  ZEORef<ZEOError> error;
  ZEOBody* cut = nullptr;
  if (!disconnect || RunOperAndGetResult(*disconnect, cut, error.Out(), 0) < 0 || !cut) {
    // Passes the error of the inner operator on, so that the caller sees the real cause.
    if (error) SetPendingError(error.Detach());
    return nullptr;
  }
  working.Add(cut);
  ZEOListPtrZEOCell shared, origins;
  const std::unique_ptr<ZEOCellHashTable> verticesOfWires(_Wires.CreateCellTable(0));
  for (ZEOCell* vertex : cut->GetCells(0)) {
    disconnect->GetOriginCells(static_cast<ZEOVertex&>(*vertex), origins);
    // Only a vertex with an origin is a cut. If it has several, the first one stands for it.
    if (origins.Size() == 0) continue;
    pieces.cutters.Insert(vertex, origins[1]);
    // Here the result still uses a vertex of the input wires, so it has to be separated
    // afterwards.
    if (verticesOfWires->Locate(vertex)) shared.Append(vertex);
  }
  // A run in which no vertex cuts a wire is an error, not an unchanged copy.
  if (pieces.cutters.Size() == 0) {
    Fail("TopOpIntHybOpInvalidSplitTrimInput_ERR_7560", "ZEOTopologicalOperators");
    return nullptr;
  }
  for (const ZEOKVXJournal* item = topData.GetJournal()->Next(nullptr); item; item = topData.GetJournal()->Next(item)) {
    ZEOListPtrZEOGeometry edges, images;
    item->GetFirstObjs(edges);
    item->GetLastObjs(images);
    // Only entries with a single source are passed on, as a modification of that edge. This comes
    // before SeparateVertices, so the journal leads from the input to the cut body and from there
    // to the copy.
    if (edges.Size() == 1) Report(ZEOKVXJournal::Modification, {edges[1]}, images);
  }
  return shared.Size() > 0 ? working.Add(SeparateVertices(*cut, shared)) : cut;
}

// If a cut lies at a vertex of the wire, the result gets a copy of that vertex, and of the edges around it.
ZEOBody* ZEOQDPolyDisconnectWireByVtxTopExt::SeparateVertices(ZEOBody& cut, const ZEOListPtrZEOCell& vertices) {
  ZEOBody* copy = ZEOTopTools::CreateBodyWithTheSameTypeOf(cut);
  const ZEORef duplicator(copy->CreateDuplicator(cut, ZEOTopData(GetSoftwareConfiguration())));
  // Touching has to come before the run, as it marks what the duplicator must copy. Other cells
  // can be their own image.
  for (ZEOCell* vertex : vertices) vertex->Touch(cut);
  duplicator->Run();
  ZEOMapOfPtrToPtr cutters;
  for (const short dimension : {1, 0}) {
    for (ZEOCell* cell : cut.GetCells(dimension)) {
      auto* image = ZEOKVXCast<ZEOCell>(duplicator->GetImage(*cell));
      if (!image) continue;
      // The copy has other vertices, so the map is rebuilt with the images as keys. With the old
      // keys, NumberPieces would miss the copied cuts. The cutter itself stays the same.
      if (void* cutter = dimension == 0 ? pieces.cutters.Get(cell) : nullptr) cutters.Insert(image, cutter);
      if (image != cell) Report(ZEOKVXJournal::Modification, {cell}, {image});
    }
  }
  pieces.cutters = cutters;
  return copy;
}

void ZEOQDPolyDisconnectWireByVtxTopExt::NumberPieces(const ZEOWire& wire) {
  // The lists go on from wire to wire, so the starting sizes are kept to find this wire's own
  // edges and cuts.
  const int nbEdges = wire.GetNbEdges(), first = static_cast<int>(pieces.edges.size()),
            nbCuts = pieces.cutIndices.Size();
  for (const auto& [edge, orientation] : wire.GetOrientedCells<ZEOEdge>()) {
    pieces.edges.push_back({edge, orientation, 0});
  }
  int side = -1, last = 0;
  // Closes the piece that ends at vertex index: stores its side and gives its number to the edges
  // from last up to index - 1. Piece numbers thus keep rising across wires.
  const auto endPiece = [&](int index, int ownSide) {
    pieces.sides.Append(ownSide);
    for (; last < index; ++last) pieces.edges[first + last].piece = pieces.sides.Size();
  };
  // An open wire has one vertex more than edges, hence the extra step. With 5 edges and a cut at
  // vertex 2, edges 0 and 1 become a piece with side -1, and edges 2 to 4 one with side 1.
  for (int index = 0; index < nbEdges + !wire.IsClosed(); ++index) {
    if (!pieces.cutters.Get(wire.GetVertex(index))) continue;
    pieces.cutIndices.Append(index);
    // A cut at vertex 0 has no edges before it. It ends no piece but still flips the side, so the
    // first piece gets 1.
    if (index > 0) endPiece(index, side);
    side = -side;
  }
  pieces.cutCounts.Append(pieces.cutIndices.Size() - nbCuts);
  // The rest of the wire is the last piece. A wire without cuts is one piece with the side 2,
  // which can't be confused with -1 or 1.
  endPiece(nbEdges, pieces.cutIndices.Size() > nbCuts ? side : 2);
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyDisconnectWireByVtxTopExt::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(&_Wires, ZEOChangedInput);
  AddInputBody(&_Vertices, ZEOReadInput);
}

void ZEOQDPolyDisconnectWireByVtxTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyDisconnectWireByVtxTopExt     ", GetSoftwareConfiguration());
  out << "  * Boolean Operand 1 = " << ZEOQDPolyNameAndTag{&_Wires}
      << "\n  * Boolean Operand 2 = " << ZEOQDPolyNameAndTag{&_Vertices} << "\n\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyDisconnectWireTopOper)

using Oper = ZEOQDPolyDisconnectWireTopOper;

void Oper::GetResultedLists(ZEOListPtrZEODomain& wires, ZEORawCollint& cutCounts, ZEORawCollint& cutIndices) const {
  const auto& pieces = GetExtension().pieces;
  wires = pieces.wires;
  cutCounts = pieces.cutCounts;
  cutIndices = pieces.cutIndices;
}
void Oper::GetMapOfNewVertices(ZEOMapOfPtrToPtr& map) const {
  const auto& cutters = GetExtension().pieces.cutters;
  // Adds to the map without clearing it, so entries from the caller remain.
  for (ZEOMapOfPtrToPtr::Iterator it(cutters); !it.End(); ++it) map.Insert(it.GetKey(), it.GetData());
}
void Oper::GetSeparateLists(ZEORawCollint& pieceNumbers, ZEORawCollint& pieceSides, ZEOListPtrZEOCell& edges,
                            ZEORawCollint& orientations) const {
  for (ZEORawCollint* list : {&pieceNumbers, &pieceSides, &orientations}) list->RemoveAll();
  edges.RemoveAll();
  const auto& pieces = GetExtension().pieces;
  for (const auto& [cell, orientation, piece] : pieces.edges) {
    edges.Append(cell);
    pieceNumbers.Append(piece);
    // Sides are stored by piece but returned by edge, so all four lists have the same length.
    pieceSides.Append(pieces.sides[piece]);
    orientations.Append(orientation);
  }
}

Oper* ZEOCreatePolyDisconnectWireByVtx(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wires, ZEOBody* vertices) {
  return ZEOQDPolyArePolyhedral(wires) ? ZEOQDPolyCreateWireCut(factory, topData, wires, vertices) : nullptr;
}
// Doesn't test whether the wires are polyhedral, and dereferences them, so the caller must not
// pass null for wires.
Oper* ZEOQDPolyCreateWireCut(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* wires, ZEOBody* vertices) {
  if (!vertices || !vertices->IsHomogeneous(0)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *wires, *vertices);
}

std::vector<ZEOQDPolyCutWire> ZEOQDPolyGetCutWires(const Oper& cut) {
  ZEOListPtrZEODomain wires;
  ZEOListPtrZEOCell edges;
  ZEORawCollint nbCuts, cuts, pieces, sides, orientations;
  cut.GetResultedLists(wires, nbCuts, cuts);
  cut.GetSeparateLists(pieces, sides, edges, orientations);
  std::vector<ZEOQDPolyCutWire> all;
  // Both cursors start at 1 and run through the flat lists of all wires, so the wires must be
  // visited in the order of the run.
  int edge = 1, firstCut = 1;
  for (int k = 1; k <= wires.Size(); ++k) {
    // The last value tells whether the wire is cut at its first vertex. The count is tested first,
    // because without cuts cuts[firstCut] would belong to a later wire or lie past the end.
    ZEOQDPolyCutWire& wire = all.emplace_back(wires[k], nbCuts[k], nbCuts[k] > 0 && cuts[firstCut] == 0);
    for (const int end = edge + wires[k]->GetNbCells(); edge < end; ++edge) {
      // The test for an empty list has to come first: at the very first edge there is no entry
      // before it to compare with.
      const bool isNew = wire.pieces.empty() || pieces[edge] != pieces[edge - 1];
      if (isNew) wire.pieces.push_back({{}, sides[edge]});
      wire.pieces.back().edges.Append(*edges[edge], orientations[edge]);
    }
    firstCut += nbCuts[k];
  }
  return all;
}

// The wires are the changed input and the vertices the read one, as declared in
// RequireDefinitionOfInputAndOutputObjects.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyDisconnectWireByVtx(ZEOKVXStream& stream, short level,
                                                                            short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  return loader.Finish(ZEOCreatePolyDisconnectWireByVtx(
      loader.GetFactory(), &loader.GetTopData(), loader.GetChangedInput<ZEOBody>(1), loader.GetReadInput<ZEOBody>(1)));
}
