/*
 * Cuts a shell or volume body along a body of wires and, on request, describes what the cuts
 * separate. For shells, the base class does the split; the run then collects the cut edges with
 * their sources and groups the cells of the result into packs. For volumes, the skin goes through
 * the shell operator and the cut skin through a 3D partition. Both classes leave their lists in
 * the same structure, which the getters read, so options are set before the run and lists fetched
 * after it. The create function picks the class by the dimension of the body.
 */
#include "public/ZEOQDPolyDisconnectShellTopOper.h"

#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "QDPolyBodyServices/ZEOQDPolyCellsPackManager.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyBasicSplitShellTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPoly3DPartitionTopOper.h"
#include "public/ZEOQDPolySplitShellTopOper.h"

// Splits a shell and derives the optional results from the edges and vertices that the split
// reports. The volume class inherits the options, the record and the dump, and replaces the run.
class ZEOQDPolyDisconnectShellTopExt : public ZEOQDPolyBasicSplitShellTopExt {
  ZEO_CLASS_POOL(ZEOQDPolyDisconnectShellTopExt)
  // The operator's class returns the id of the shell split. Records and their loader use the id of this operator.
  static const ZEOString* GetDefaultOperatorId() { return ZEOQDPolySplitShellTopOper::GetDefaultOperatorId(); }
  // The volume class inherits this id, so the id in a record doesn't tell which of the two classes
  // wrote it.
  const ZEOString* GetOperatorId() override {
    static const ZEOString id("PolyDisconnectShell");
    return &id;
  }

  ZEOQDPolyDisconnectShellTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEOBody& wires)
      : ZEOQDPolyBasicSplitShellTopExt(factory, topData, body, wires, 0) {}

  // In the shell run, packSides has an effect only together with packs, because the sides are
  // computed as the last step of the packs.
  struct Requests {
    unsigned char mapping = 0, packs = 0, packSides = 0, internalEdges = 0;
  };
  Requests requests;

  // The results of the last run.
  struct Cuts {
    ZEOListPtrZEOCell resultEdges, sourceEdges;  // parallel; also vertices
    ZEOListPtrZEOCell cells;                     // pack by pack
    // The orientations run parallel to cells. With cellsPerPack 2 and 3, the first two cells form
    // pack 1 and the next three pack 2. packSides has one entry per pack, or none if the sides
    // weren't computed.
    ZEORawCollint orientations, cellsPerPack, packSides;
  };
  // Emptied at the start of each run. The volume run fills it from its inner shell operator, so
  // the getters needn't know which class they read.
  Cuts cuts;

  int RunOperator() override;
  short GetRecordVersion() const override { return 2; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  void ReportInternalEdges(const ZEOBody& result);
  HRESULT ComputePacks(ZEOBody& result);
  HRESULT ComputePackSides(const ZEOQDPolyCellsPackManager& packs);
  int GetDirection(const ZEOEdge& cut, const ZEOEdge& source) const;
};

// Doesn't call the inherited split itself. It runs a second operator on the faces of the volumes,
// so the cells in cuts are those of that inner result.
class ZEOQDPolyDisconnectVolumeTopExt : public ZEOQDPolyDisconnectShellTopExt {
 public:
  ZEO_CLASS_POOL(ZEOQDPolyDisconnectVolumeTopExt)
  using ZEOQDPolyDisconnectShellTopExt::ZEOQDPolyDisconnectShellTopExt;

  int RunOperator() override;

 private:
  ZEOListPtrZEODomain FindFullDomains(const ZEOBody& skin, const ZEOListPtrZEOCell& fullFaces,
                                      const ZEOKVXJournalList& journal) const;
};

// ---------------------------------------------------------------------------------------------------------------------
// Shells

int ZEOQDPolyDisconnectShellTopExt::RunOperator() {
  // Old results go first, so that a run that fails early doesn't leave the lists of the run before
  // it to the getters.
  Clear();
  cuts = {};
  if (Split(0) < 0) return E_FAIL;
  ZEOBody* result = GetResult();
  if (!result) return Fail("TopOpIntHybOpInvalidSplitTrimInput_ERR_7560", "ZEOTopologicalOperators");
  // Without one of these requests the lists in cuts stay empty, and so does what the getters
  // return.
  if (!(requests.mapping || requests.packs || requests.internalEdges)) return S_OK;
  // All three requests start from this pair of lists: entry i of the second is the source of entry
  // i of the first.
  if (RetrieveCutCells(1, cuts.resultEdges, cuts.sourceEdges) < 0) return E_FAIL;
  if (requests.internalEdges) ReportInternalEdges(*result);
  return requests.packs ? ComputePacks(*result) : S_OK;
}

// A new edge comes from its cutting edge and from the faces around it. Records are replayed without a journal.
void ZEOQDPolyDisconnectShellTopExt::ReportInternalEdges(const ZEOBody& result) {
  ZEOKVXJournalList* journal = GetWorkingJournal();
  if (!journal) return;
  // There is no table for a ball, which has no edges.
  const std::unique_ptr<ZEOCellHashTable> edges(_Operands[0]->CreateCellTable(1));
  for (int i = 1; i <= cuts.resultEdges.Size(); ++i) {
    ZEOCell *edge = cuts.resultEdges[i], *source = cuts.sourceEdges[i];
    // Vertices are passed over. So are edges whose source is already an edge of the input shell,
    // because they continue that edge and aren't created inside a face.
    if (edge->GetDimension() != 1 || (edges && edges->Locate(source))) continue;
    ZEOListPtrZEOGeometry sources{source};
    ZEOListPtrZEOCell faces;
    // Dimension 2 asks for the faces of the result that this edge bounds. An edge with two such
    // faces is reported with three sources, the cutting edge first.
    edge->GetBoundedCells(result, faces, 2);
    sources.Append(ZEOListPtrZEOGeometry(faces));
    journal->ReportCreation(sources, edge);
  }
  journal->Tass();
}

HRESULT ZEOQDPolyDisconnectShellTopExt::ComputePacks(ZEOBody& result) {
  ZEOQDPolyCellsPackManager packs(GetSoftwareConfiguration());
  // The cut edges go in as connector cells. ComputePackSides later asks the same manager which
  // packs lie at each of them.
  packs.AppendBody(result, cuts.resultEdges);
  if (packs.ComputePacks() < 0 || packs.GetCellsInPacks(cuts.cells, cuts.orientations, &cuts.cellsPerPack) < 0) {
    return E_FAIL;
  }
  return requests.packSides ? ComputePackSides(packs) : S_OK;
}

HRESULT ZEOQDPolyDisconnectShellTopExt::ComputePackSides(const ZEOQDPolyCellsPackManager& packs) {
  // A pack stays unknown if no cut edge with a known direction touches it.
  for (int i = 0; i < packs.GetNbPacks(); ++i) cuts.packSides.Append(ZEOSideUnknown);
  ZEOMapOfPtrToInt orientations;
  ZEOQDPolyBasicToolKit::BuildMapOfHighCellsToOriInBody(*_Operands[1], orientations);
  for (int i = 1; i <= cuts.resultEdges.Size(); ++i) {
    const auto *cut = ZEOKVXCast<ZEOEdge>(cuts.resultEdges[i]), *source = ZEOKVXCast<ZEOEdge>(cuts.sourceEdges[i]);
    if (!cut || !source) continue;
    // The manager gives sides relative to the cut edge, but they are wanted relative to the wire.
    // If the source has orientation -1 in the wires and the cut runs against it, along is -1 * -1
    // = 1 and the sides stay as they are. A 0 from either factor skips the edge.
    const int along = orientations.Get(source) * GetDirection(*cut, *source);
    ZEORawCollint ids, sides;
    if (along == 0) continue;
    if (packs.GetPacksIDFromConnectorCell(*cut, ids, &sides) < 0) return E_FAIL;
    for (int k = 1; k <= ids.Size(); ++k) {
      int& side = cuts.packSides[ids[k]];
      const int sideHere = along * sides[k];
      // The first side found holds while later edges agree with it. A pack that gets 1 from one
      // edge and -1 from the next ends up with 0, since it lies on both sides.
      side = side == ZEOSideUnknown || side == sideHere ? sideHere : 0;
    }
  }
  return S_OK;
}

// Returns 1 if the cut runs like its source, -1 if it runs against it, or 0 if that can't be found out.
int ZEOQDPolyDisconnectShellTopExt::GetDirection(const ZEOEdge& cut, const ZEOEdge& source) const {
  ZEOMathPoint ends[2], sourceEnds[2];
  cut.GetStartVertex()->GetPoint(ends[0]);
  cut.GetEndVertex()->GetPoint(ends[1]);
  short onEdge = 1;
  const ZEOGeoPolyCurve* curve = source.GetPolyCurve(&onEdge);
  // Without a polycurve, the vectors from start to end are compared. A cut from (0,0,0) to (1,0,0)
  // on a source from (4,0,0) to (0,0,0) gives the product -4, so the result is -1. A product of 0
  // also counts as -1.
  if (!curve) {
    source.GetStartVertex()->GetPoint(sourceEnds[0]);
    source.GetEndVertex()->GetPoint(sourceEnds[1]);
    return (ends[1] - ends[0]) * (sourceEnds[1] - sourceEnds[0]) > 0 ? 1 : -1;
  }
  ZEOCrvParam params[2];
  int places[2];
  for (const int k : {0, 1}) {
    // An end that can't be located on the curve with the contact threshold leaves the direction
    // open, and the caller then skips this edge.
    if (!ZEOQDPolyBasicGeoServices::LocatePointOnPolyCurve(GetSoftwareConfiguration(), ends[k], *curve,
                                                           GetContactThreshold(), params[k], &places[k])) {
      return 0;
    }
  }
  // Places and parameters follow the curve, and onEdge turns the answer into the direction of the
  // edge. With places 2 and 5 the cut follows the curve, so the result is onEdge itself: -1 if the
  // edge runs against its curve.
  if (places[0] != places[1]) return places[0] < places[1] ? onEdge : -onEdge;
  const int order = ZEOQDPolyBasicToolKit::CompareTwoCrvParam(params[0], params[1], _Tolerance.GetResolution());
  // Parameters decide only if both ends have place 0. Any other shared place, or a comparison that
  // gives neither 1 nor -1, means that the direction is unknown.
  return places[0] != 0 || (order != 1 && order != -1) ? 0 : order * onEdge;
}

// ---------------------------------------------------------------------------------------------------------------------
// Volumes: their skin is cut, and then becomes volumes again.

int ZEOQDPolyDisconnectVolumeTopExt::RunOperator() {
  Clear();
  cuts = {};
  ZEOQDPolyWorkingObjects working;
  ZEOListPtrZEOCell fullFaces;
  // The call also fills fullFaces, which is needed after the cut to recognize the shells that come
  // from these faces.
  ZEOBody* skin = working.Add(CreateBodyOfFaces(fullFaces));
  if (!skin) return E_FAIL;

  ZEOTopData topData = MakeChildTopData();
  // FindFullDomains follows faces through this journal, so one is made even if the caller has
  // none.
  if (!topData.GetJournal()) topData.SetJournal(ZEORef(new ZEOKVXJournalList(GetSoftwareConfiguration())).Get());
  // The skin is made of faces, so the create function picks the shell class here and this run
  // doesn't call itself.
  ZEOQDPolySubOperator disconnect(topData, [&](ZEOTopData* data) {
    return ZEOCreatePolyDisconnectShellTopOper(&_PolyFactory, data, skin, _Operands[1]);
  });
  if (!disconnect) return E_FAIL;
  disconnect->ActivateCellPacks(requests.packs);
  if (requests.mapping) disconnect->ActivateMapping();
  if (requests.internalEdges) disconnect->ReportInternalEdges();
  if (options.contactThreshold) disconnect->SetContactThreshold(*options.contactThreshold);
  if (RunSubOperator(disconnect, 0.0, 60.0) < 0) return E_FAIL;
  ZEOBody* cut = disconnect.GetResult();
  if (!cut) return S_OK;
  // The getter appends to the lists it is given, which works here because cuts was emptied at the
  // start of the run.
  disconnect->GetAllOutputList(cuts.cells, cuts.orientations, cuts.cellsPerPack, cuts.packSides, cuts.resultEdges,
                               cuts.sourceEdges);

  ZEOQDPolySubOperator partition(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* data) {
    return ZEOCreatePoly3DPartitionTopOper(&_PolyFactory, data, cut);
  });
  if (!partition) return E_FAIL;
  partition->SetVolumeFilterMode(1);
  // The partition works on the cut skin, so the full domains must be shells of that body and not
  // of the skin before the cut.
  partition->SetListOfFullDomains(FindFullDomains(*cut, fullFaces, *disconnect.GetJournal()));
  partition->SetSmartVolumeBodies({_Operands[0]});
  if (RunSubOperator(partition, 60.0, 100.0) != S_OK) return E_FAIL;
  // Journal and result are handed over only after the partition has succeeded. A failure there
  // returns before either is set.
  InsertJournalOf(disconnect);
  SetResult(partition.TakeResult());
  return S_OK;
}

// Returns the shells that contain images of faces inside the matter.
ZEOListPtrZEODomain ZEOQDPolyDisconnectVolumeTopExt::FindFullDomains(const ZEOBody& skin,
                                                                     const ZEOListPtrZEOCell& fullFaces,
                                                                     const ZEOKVXJournalList& journal) const {
  ZEOSetOfPtr images;
  for (const ZEOCell* face : fullFaces) {
    // With OrItself, a face that the cut left alone still counts as its own image.
    for (ZEOGeometry* last : journal.GetLasts(*face, ZEOKVXJournal::OrItself)) images.Insert(last);
  }
  ZEOListPtrZEODomain domains;
  for (ZEODomain* shell : skin.GetDomains(2)) {
    for (const ZEOCell* face : shell->GetCells()) {
      // One image is enough to take the whole shell. AppendOnce keeps a shell with several images
      // from being listed more than once.
      if (images.Contains(face)) domains.AppendOnce(shell);
    }
  }
  return domains;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyDisconnectShellTopExt::RequireDefinitionOfInputAndOutputObjects() {
  // The loader fetches the body as a changed input and the wires as a read input, so the kinds
  // given here have to match it.
  AddInputBody(_Operands[0], ZEOChangedInput);
  AddInputBody(_Operands[1], ZEOReadInput);
}

void ZEOQDPolyDisconnectShellTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  // The same number as in GetRecordVersion, so a change of the record concerns both places.
  record.Version("iVersion", 2);
  record.Boolean("ActivateMapping", requests.mapping);
  record.Boolean("ActivateCellPacks", requests.packs);
  record.Boolean("ComputePackSides", requests.packSides);
  // Whether a threshold was set is recorded separately, and the length is described only if there
  // is one.
  if (record.Optional("SpecContactMode", options.contactThreshold)) {
    record.Length("ContactTol", *options.contactThreshold);
  }
  record.Boolean("ReportInternalEdges", requests.internalEdges, 2);
}

void ZEOQDPolyDisconnectShellTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyDumpTitle(out, 34, "#     ZEOQDPolyDisconnectShell      ");
  // Names the Boolean base class and not the direct one, so a DumpExt of the shell split class
  // would be bypassed.
  ZEOQDPolyBasicBooleanTopExt::DumpExt(out);
  constexpr const char* off = " <<< deactivated >>> \n";
  out << " Option *** Map of Disconnecting Edges *** " << (requests.mapping ? " >>> ACTIVATED <<< \n" : off)
      << " Option *** Cell Packs *** "
      << (!requests.packs      ? off
          : requests.packSides ? " >>> ACTIVATED WITH PACK SIDES COMPUTATION <<< \n"
                               : " >>> ACTIVATED without Pack Sides Computation <<< \n");
  ZEOQDPolyDumpContactThreshold(out, options.contactThreshold, GetContactThreshold());
  out << (requests.internalEdges ? " Report Internal edges  \n\n" : " No Report internal edges \n\n");
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyDisconnectShellTopOper)

using Oper = ZEOQDPolyDisconnectShellTopOper;

void Oper::ActivateMapping() { GetExtension().requests.mapping = 1; }
void Oper::ActivateCellPacks(bool computePackSides) {
  // Packs are turned on whatever the argument is; it decides only about the sides, and the last
  // call wins.
  GetExtension().requests.packs = 1;
  GetExtension().requests.packSides = computePackSides;
}
void Oper::ReportInternalEdges() { GetExtension().requests.internalEdges = 1; }
void Oper::SetContactThreshold(double threshold) { GetExtension().options.contactThreshold = threshold; }

void Oper::GetBackwardMapOfDisconnectingEdges(ZEOMapOfPtrToPtr& map) const {
  const auto& cuts = GetExtension().cuts;
  map.RemoveAll();
  for (int i = 1; i <= cuts.resultEdges.Size(); ++i) {
    // The lists also hold vertices, so only pairs of two edges get into the map. The result edge
    // is the key because one source may be cut into several edges.
    if (cuts.resultEdges[i]->GetDimension() == 1 && cuts.sourceEdges[i]->GetDimension() == 1) {
      map.Insert(cuts.resultEdges[i], cuts.sourceEdges[i]);
    }
  }
}
void Oper::GetSeparateLists(ZEOListPtrZEOCell& cells, ZEORawCollint& orientations, ZEORawCollint& packs,
                            ZEORawCollint* sides) const {
  const auto& cuts = GetExtension().cuts;
  cells = cuts.cells;
  orientations = cuts.orientations;
  packs.RemoveAll();
  if (sides) sides->RemoveAll();
  // If the sides weren't computed, the sizes differ and each cell gets ZEOSideUnknown. Otherwise,
  // with 2 and 1 cells per pack and the sides 1 and 0, packs becomes 1, 1, 2 and sides becomes 1,
  // 1, 0.
  const bool hasSides = cuts.packSides.Size() == cuts.cellsPerPack.Size();
  for (int pack = 1; pack <= cuts.cellsPerPack.Size(); ++pack) {
    for (int i = 0; i < cuts.cellsPerPack[pack]; ++i) {
      packs.Append(pack);
      if (sides) sides->Append(hasSides ? cuts.packSides[pack] : ZEOSideUnknown);
    }
  }
}
void Oper::GetAllOutputList(ZEOListPtrZEOCell& cells, ZEORawCollint& orientations, ZEORawCollint& cellsPerPack,
                            ZEORawCollint& packSides, ZEOListPtrZEOCell& resultEdges,
                            ZEOListPtrZEOCell& sourceEdges) const {
  const auto& cuts = GetExtension().cuts;
  // Appends without clearing, unlike GetSeparateLists, so a caller who wants just this run passes
  // empty lists.
  cells.Append(cuts.cells);
  orientations.Append(cuts.orientations);
  cellsPerPack.Append(cuts.cellsPerPack);
  packSides.Append(cuts.packSides);
  resultEdges.Append(cuts.resultEdges);
  sourceEdges.Append(cuts.sourceEdges);
}

Oper* ZEOCreatePolyDisconnectShellTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, ZEOBody* wires) {
  // Input that doesn't fit is refused with a null pointer and no message, so callers have to test
  // the result.
  if (!ZEOQDPolyArePolyhedral(body) || !wires || !wires->IsHomogeneous(1)) return nullptr;
  ZEOSoftwareConfiguration* configuration = topData ? topData->GetSoftwareConfiguration() : nullptr;
  if (!ZEOQDPolyArePolyhedral(wires) && !ZEOTopBodyTools::IsBodyPolyLinearCompliant(configuration, wires)) {
    return nullptr;
  }
  // Faces get the default extension and volumes the one that rebuilds them; a body of any other
  // dimension is refused.
  if (body->IsHomogeneous(2)) return ZEOQDPolyCreateTopOperator<Oper>(factory, topData, *body, *wires);
  if (!body->IsHomogeneous(3)) return nullptr;
  return ZEOQDPolyCreateTopOperator<Oper, ZEOQDPolyDisconnectVolumeTopExt>(factory, topData, *body, *wires);
}

// Goes through the create function, so a replayed record gets its class from the dimension of the
// loaded body, and the same checks apply.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyDisconnectShell(ZEOKVXStream& stream, short level,
                                                                        short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  return loader.Finish(ZEOCreatePolyDisconnectShellTopOper(
      loader.GetFactory(), &loader.GetTopData(), loader.GetChangedInput<ZEOBody>(1), loader.GetReadInput<ZEOBody>(1)));
}
