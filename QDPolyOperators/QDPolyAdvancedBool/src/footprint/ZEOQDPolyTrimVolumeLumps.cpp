// Reduces a lump: the cutting bodies divide it, unneeded pieces are removed, and the others are merged again.

#include <algorithm>
#include <memory>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyTrimVolumeCutters.h"
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyPartitioningTopOper.h"
#include "simplification/ZEOQDPolySimplifyTools.h"

using Engine = ZEOQDPolyTrimVolumeMinimization;
using CuttingBody = ZEOQDPolyTrimVolumeCutters::CuttingBody;

// A lump that was divided into pieces.
struct Engine::Division {
  // All members but the count are references, so a division is valid only as long as the cutters,
  // the partition operator and the journal in MinimizeLump exist.
  const std::vector<CuttingBody>& cuttingBodies;
  int nbWiresWithoutRun;
  const ZEOQDPolyPartitioningTopOper& oper;  // has the bodies that bound each piece
  ZEOBody& pieces;
  const ZEOKVXJournalList& journal;
};

// Partitions the lump with its cutting bodies, selects the pieces to keep, minimises some of them
// again and merges what is left. With S_FALSE neither `domains` nor `journal` has been touched,
// and the lump counts as unchanged. With S_OK the new domains are appended, possibly none if no
// piece is needed.
HRESULT Engine::MinimizeLump(ZEOLump& lump, double start, double end, ZEOKVXJournalList* journal,
                             ZEOListPtrZEODomain& domains) {
  // The analysis expects the lump to be alone in its body.
  ZEOBody* holder = _CreatedBodies.Add(_PolyFactory.CreateBody());
  holder->AddDomain(lump);
  // Owns the cutting bodies, so it has to live until the reduction is reported.
  ZEOQDPolyTrimVolumeCutters cutters(*this, _PolyFactory, _Configuration.Get());
  const std::vector<CuttingBody> cuttingBodies = cutters.AnalyzeLumpToMinimize(*holder);
  if (cuttingBodies.empty()) return S_FALSE;
  ZEOListPtrZEOBody dividingBodies;
  for (const CuttingBody& cutting : cuttingBodies) dividingBodies.Append(cutting.body);

  const ZEORef<ZEOKVXJournalList> partitionJournal(new ZEOKVXJournalList(_Configuration.Get()));
  ZEOQDPolySubOperator partition(ZEOTopData(_Configuration.Get(), partitionJournal.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPartitioningTopOper(&_PolyFactory, topData, holder, dividingBodies);
  });
  // Has to be requested before the operator runs, because the selection of pieces asks for the
  // bodies that bound each one.
  if (partition) partition->EnableResultCellsFiliationInfoRequest();
  if (TrySubOperator(partition, start, end) != S_OK) return S_FALSE;

  const Division division{cuttingBodies, cutters.GetNbWiresWithoutRun(), *partition.operator->(),
                          *partition.GetResult(), *partitionJournal};
  ZEOListPtrZEOCell volumes = SelectVolumes(division);
  const bool isWhole = volumes.Size() == division.pieces.GetCells(3).Size();
  const ZEORef<ZEOKVXJournalList> secondJournal(new ZEOKVXJournalList(_Configuration.Get()));
  const HRESULT second = SecondMinimization(division, volumes, *secondJournal);
  // If all 4 of 4 pieces stay, only a second minimisation that changed something is worth a
  // result. If 3 of 4 stay, S_FALSE from the second one doesn't matter. A real failure gives up
  // the first reduction too.
  if (second < 0 || (isWhole && second != S_OK)) return S_FALSE;

  ZEOListPtrZEODomain reduced;
  if (volumes.Size() > 0) {
    ZEOBody* left = _CreatedBodies.Add(_ToolKit.CreateBodyFromListOfCells(volumes));
    ZEOBody* merged = left ? _CreatedBodies.Add(ZEOQDPolySimplifyTools::SimplifyVolumicBody(*left, _Configuration.Get(),
                                                                                            nullptr, nullptr))
                           : nullptr;
    if (!merged) return S_FALSE;
    reduced = merged->GetDomains();
  }
  // Comes after the last step that can fail, so that the caller's journal never describes a
  // reduction that was given up.
  if (journal) ReportReduction(division, *secondJournal, reduced, *journal);
  domains.Append(reduced);
  return S_OK;
}

// Keeps pieces that no cutting body bounds, pieces that stand on a face to keep and, unless the minimisation is full,
// pieces on the positive side of a cutting body.
ZEOListPtrZEOCell Engine::SelectVolumes(const Division& division) const {
  const std::unique_ptr<ZEOVolumePartitionBodyToolKit> kit(
      ZEOCreateVolumePartitionBodyToolKit(&division.pieces, _Configuration.Get()));
  const auto standsOnFaceToKeep = [&](const ZEOCell* volume) {
    ZEOListPtrZEOFace skin;
    kit->GetSkinFacesOfVolume(*static_cast<const ZEOVolume*>(volume), skin);
    return std::ranges::any_of(skin, [&](const ZEOFace* face) {
      // Categories belong to the faces of the input, so each skin face is traced back through the
      // partition. A face that wasn't divided stands for itself.
      const ZEOListPtrZEOGeometry firsts = division.journal.GetFirsts(*face, ZEOKVXJournal::OrItself);
      return std::ranges::any_of(firsts, [&](ZEOGeometry* first) { return _CategoryOfFace.Get(first) == ToKeep; });
    });
  };
  ZEOListPtrZEOCell volumes;
  for (ZEOCell* volume : division.pieces.GetCells(3)) {
    ZEOCell* source = nullptr;
    ZEOListPtrZEOBody bodies;
    ZEORawCollint sides;
    division.oper.GetFiliationInfoFromResultCell(volume, source, bodies, sides);
    const bool isInFront = std::ranges::any_of(sides, [](int side) { return side > 0; });
    // A piece in front of one cutting body and behind another counts as in front. In a full
    // minimisation that isn't enough, and it must also stand on a face to keep. The search through
    // the skin comes last because it is the costly test.
    if (bodies.Size() == 0 || (isInFront && !_Options.isFull) || standsOnFaceToKeep(volume)) volumes.Append(volume);
  }
  return volumes;
}

// Faces keep their categories. Nothing is cut along faces that come from the walls.
void Engine::PrepareSecondMinimization(const Division& division, const ZEOBody& body, const ZEOSetOfPtr& walls,
                                       ZEOQDPolyTrimVolumeMinimization& next) const {
  ZEOListPtrZEOCell toKeep, toMinimize, minim;
  for (ZEOCell* face : body.GetCells(2)) {
    // A face can have several origins and may then end up in more than one list. Those without a
    // listed origin get no category here.
    for (const ZEOGeometry* first : division.journal.GetFirsts(*face, ZEOKVXJournal::OrItself)) {
      const int category = _CategoryOfFace.Get(first);
      if (category == ToKeep) toKeep.Append(face);
      if (category == ToMinimize) toMinimize.Append(face);
      if (walls.Contains(first)) minim.Append(face);
    }
  }
  // The copy must come first, as the lines below replace single options in it.
  next._Options = _Options;
  next._Options.minimFaces.RemoveAll();
  next._Options.stopperFaces.RemoveAll();
  next._Options.hasDraftAngle = false;
  next._Options.dropsClashes = true;
  next.SetSpecFaces(toKeep, toMinimize, nullptr, nullptr);
  next.SetMinimFaces(minim);
}

// Minimises pieces once more, separately, if they are bounded by a plane that does more than end a run. The results
// replace these pieces. Returns 1 if nothing changes.
HRESULT Engine::SecondMinimization(const Division& division, ZEOListPtrZEOCell& volumes, ZEOKVXJournalList& journal) {
  // Options that already have minim faces end it here, so such a run doesn't start another pass.
  if (!_Options.isFull || _Options.minimFaces.Size() > 0) return S_FALSE;
  ZEOSetOfPtr walls, boundsAgain;
  for (const auto& [body, isReentrant] : division.cuttingBodies) {
    const ZEOListPtrZEOCell faces = body->GetCells(2);
    // Bodies of two planes are passed over. A single plane counts if a wire also passes it the
    // other way, or if some wire touches no face to keep.
    if (faces.Size() != 1 || (!isReentrant && division.nbWiresWithoutRun == 0)) continue;
    const ZEOListPtrZEOGeometry images = division.journal.GetLasts(*faces[1]);
    if (images.Size() > 0) walls.Insert(faces[1]);
    // Two or more images mean that the partition divided the plane, so it bounds pieces in several
    // places. With a single image, a plane that isn't reentrant becomes a wall for the next pass
    // but doesn't select any piece for it.
    if (images.Size() > 1 || (images.Size() == 1 && isReentrant)) boundsAgain.Insert(body);
  }
  ZEOListPtrZEOCell again, others;
  for (ZEOCell* volume : volumes) {
    ZEOCell* source = nullptr;
    ZEOListPtrZEOBody bodies;
    ZEORawCollint sides;
    division.oper.GetFiliationInfoFromResultCell(volume, source, bodies, sides);
    const auto isBound = [&](const ZEOBody* body) { return boundsAgain.Contains(body) != 0; };
    (std::ranges::any_of(bodies, isBound) ? again : others).Append(volume);
  }
  ZEOBody* body = again.Size() > 0 ? _CreatedBodies.Add(_ToolKit.CreateBodyFromListOfCells(again)) : nullptr;
  if (!body) return S_FALSE;

  ZEOQDPolyTrimVolumeMinimization next(_PolyFactory, _Configuration.Get(), *body, _Options.draftDirection,
                                       _Options.draftSide > 0);
  PrepareSecondMinimization(division, *body, walls, next);
  const ZEORef<ZEOKVXJournalList> nextJournal(new ZEOKVXJournalList(_Configuration.Get()));
  ZEOBody* reduced = next.Compute(nextJournal.Get());
  // Null is a failure and makes MinimizeLump leave the lump as it was, while getting the same body
  // back means that nothing was reduced. Only a new body is added to the created ones, since
  // `body` is there already.
  if (!reduced) return E_FAIL;
  if (reduced == body) return S_FALSE;
  _CreatedBodies.Add(reduced);
  // Checked before the journal and the volumes change, so that S_FALSE leaves both as they were.
  if (DividesCommonFaces(*body, others, *nextJournal)) return S_FALSE;
  journal.InsertCopy(*nextJournal);
  // Replaces the whole selection: pieces that weren't minimised again, followed by the results for
  // the others.
  volumes = others;
  volumes.Append(reduced->GetCells(3));
  return S_OK;
}

// Returns whether faces that are shared with other pieces were divided. Pieces that belong together would then no
// longer be connected.
bool Engine::DividesCommonFaces(const ZEOBody& minimized, const ZEOListPtrZEOCell& others,
                                const ZEOKVXJournalList& journal) {
  // Compares cells by address, which works because neighbouring pieces share the same face object.
  // A shared face counts as divided as soon as one of its images is another face; without images
  // it doesn't count.
  ZEOSetOfPtr isOfOthers;
  for (const ZEOCell* volume : others) {
    for (const ZEOCell* face : volume->GetCells(2)) isOfOthers.Insert(face);
  }
  return std::ranges::any_of(minimized.GetCells(2), [&](const ZEOCell* face) {
    const ZEOListPtrZEOGeometry images = journal.GetLasts(*face, ZEOKVXJournal::OrItself);
    return isOfOthers.Contains(face) && std::ranges::any_of(images, [&](ZEOGeometry* image) { return image != face; });
  });
}

// Joins the journals of both minimisations into one that leads from the lump to the reduced
// domains, then adds what was lost on the way.
void Engine::ReportReduction(const Division& division, const ZEOKVXJournalList& secondJournal,
                             const ZEOListPtrZEODomain& reduced, ZEOKVXJournalList& journal) const {
  ZEOListPtrZEOGeometry cellsOfCuttingBodies, left, lost;
  for (const CuttingBody& cutting : division.cuttingBodies) {
    for (const int dimension : {1, 2}) cellsOfCuttingBodies.Append(cutting.body->GetCells(dimension));
  }
  for (const ZEODomain* domain : reduced) left.Append(domain->GetCells());
  ZEOSetOfPtr isLeft;
  for (const ZEOGeometry* cell : left) isLeft.Insert(cell);
  // Follows a cell of the partition through the second minimisation and lists those images that
  // aren't in the result. Cells that the second pass didn't touch stand for themselves.
  const auto addLost = [&](const ZEOCell* cell) {
    for (ZEOGeometry* image : secondJournal.GetLasts(*cell, ZEOKVXJournal::OrItself)) {
      if (!isLeft.Contains(image)) lost.Append(image);
    }
  };
  for (const ZEOCell* face : division.pieces.GetCells(2)) addLost(face);
  for (const ZEOCell* edge : division.pieces.GetCells(1)) {
    if (division.journal.TrackObjectCreation(edge)) addLost(edge);  // the journal doesn't name the others
  }

  const ZEORef<ZEOKVXJournalList> reduction(new ZEOKVXJournalList(_Configuration.Get()));
  // The walls exist only within this reduction. They are reported as created before the
  // partition's entries, which can refer to them, and as deleted at the end.
  for (ZEOGeometry* cell : cellsOfCuttingBodies) reduction->ReportCreation({}, cell);
  reduction->InsertCopy(division.journal);
  reduction->InsertCopy(secondJournal);
  reduction->ForgetObjects(left);  // what one piece lost in its second minimisation may still bound another one
  reduction->ReportDeletion(lost);
  reduction->ReportDeletion(cellsOfCuttingBodies);
  reduction->Tass();
  // The entries are collected in a journal of their own, so that forgetting and deleting above
  // can't affect what the caller's journal already holds.
  journal.InsertCopy(*reduction);
}
