// Writes the record of an operand into a journal.

#include <algorithm>
#include <optional>
#include <utility>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyDump.h"

// The cells of one body, the operand or the result, that journal items may name: all faces, volumes if set, and either
// all edges and vertices or only the free ones.
struct ZEOQDPolyOperBodyJournal::NameableCells {
  const ZEOBody* body;
  bool volumes;
  bool allEdges, allVertices;
  // GetNameableCells() gives values for the members above only, so this and the next member start
  // as copies of them and must stay declared after them. They tell whether cells of the dimension
  // may be named at all, perhaps just those on a border, while the members above lift the border
  // condition.
  bool edges = allEdges;
  bool vertices = allVertices;

  // For edges, the member `edges` isn't asked; it steers AddMissingCells() and the choice of
  // parents in AddToCreatedObjects(). A vertex needs `vertices` and, unless all vertices are
  // allowed, a place on the border of the body.
  bool Contains(const ZEOCell& cell) const {
    switch (cell.GetDimension()) {
      case 0:
        return vertices && (allVertices || cell.IsOnBorder(*body));
      case 1:
        // Also in closed shells: an edge that ends inside a face has no neighbours that could be named instead.
        return allEdges || cell.IsOnBorder(*body);
      case 2:
        return true;
      default:
        return volumes;
    }
  }

  // Permissions are only added here, so what the journal modes or the cell tracker allowed stays
  // allowed.
  void AllowFreeBorders(const FreeBorders& borders) {
    edges = edges || borders.edges;
    vertices = vertices || borders.vertices;
  }
  // Allows the edges and vertices of surfaces and wires, for result cells with several sources. For these, closed
  // shells count, and volumes don't.
  void AllowCellsOfSurfacesAndWires();
};

void ZEOQDPolyOperBodyJournal::FreeBorders::Add(const ZEODomain& domain) {
  // An open shell allows edges but not vertices, a wire allows both, and a single vertex allows
  // vertices. A domain of dimension 3 changes nothing; FindFreeBorders() looks into its volumes
  // instead.
  if (const auto* shell = ZEOKVXCast<ZEOShell>(&domain)) {
    edges = edges || !shell->IsClosed();
  } else if (domain.GetDimension() == 1) {
    edges = vertices = true;
  } else if (domain.GetDimension() == 0) {
    vertices = true;
  }
}

ZEOQDPolyOperBodyJournal::FreeBorders ZEOQDPolyOperBodyJournal::FindFreeBorders(const ZEOBody* body,
                                                                                const char* message) {
  FreeBorders borders;
  // Ranks start at 1. Without a body the loop doesn't run, and nothing is allowed.
  for (int rank = 1; body && rank <= body->GetNbDomains(); ++rank) {
    // Once both are set, further domains can't change the answer.
    if (borders.edges && borders.vertices) break;
    const ZEODomain& outer = *body->GetDomain(rank);
    borders.Add(outer);
    if (outer.GetDimension() < 3) continue;
    for (const ZEOCell* volume : outer.GetOrientedCells()) {
      for (const auto& [domain, location] : volume->GetLocatedDomains()) {
        // Just the two-dimensional domains that lie inside a volume count here. They can have free
        // edges although the domain around them has none.
        if (location != ZEOLocationInside || domain->GetDimension() != 2) continue;
        ZEOKVXOutput::GetOut() << message << ZEOQDPolyNameAndTag{body} << ", " << ZEOQDPolyNameAndTag{volume} << ", "
                               << ZEOQDPolyNameAndTag{domain} << " }\n";
        borders.Add(*domain);
      }
    }
  }
  return borders;
}

ZEOQDPolyOperBodyJournal::FreeBorders ZEOQDPolyOperBodyJournal::FindFreeBordersOfResult() const {
  return FindFreeBorders(_ImageBody.Get(), " Result ZEOBODY contains OUTPUT_VOLUME_with_FULL_DOMAIN { ");
}

void ZEOQDPolyOperBodyJournal::NameableCells::AllowCellsOfSurfacesAndWires() {
  for (int rank = 1; body && rank <= body->GetNbDomains(); ++rank) {
    const int dimension = body->GetDomain(rank)->GetDimension();
    // Differs from FreeBorders::Add() for shells: a closed shell allows edges here as well. A body
    // with one wire gets both, a body with only shells gets edges but no vertices. Contains()
    // still demands the border for vertices if not all are allowed.
    edges = edges || dimension == 1 || dimension == 2;
    vertices = vertices || dimension <= 1;
  }
}

ZEOQDPolyOperBodyJournal::NameableCells ZEOQDPolyOperBodyJournal::GetNameableCells(const ZEOBody* body,
                                                                                   const ZEOPolyBody* polyBody,
                                                                                   unsigned char cellTracker) const {
  // A result that consists only of untouched domains has no polyhedral body.
  const bool hasVolumes = polyBody ? polyBody->GetNbVolumes() > 0 : body && body->GetDimension() == 3;
  // The cell tracker overrides the journal modes, but it can't make volumes nameable where the
  // body has none.
  return {body, hasVolumes && (cellTracker || _VolumeJournalMode), cellTracker || _EdgeJournalMode,
          cellTracker || _VtxJournalMode};
}

// ---------------------------------------------------------------------------------------------------------------------
// Result cells with several sources

HRESULT ZEOQDPolyOperBodyJournal::UpdateCreatedMap(ZEOMapOfPtrToPtr& createdObjects, unsigned char cellTracker) const {
  // ReportCell() looks up in the same map whether a modification has other parents, so with
  // multiParents the map has to be filled for the operands before their items are written.
  NameableCells ofOperand = GetNameableCells(_Body.Get(), _PolyBody.Get(), cellTracker);
  ofOperand.AllowCellsOfSurfacesAndWires();
  // Computed when needed: this examines the whole result, and few of many operands need it.
  std::optional<NameableCells> ofResult;

  for (ZEOQDPolyOperCellJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    ZEOListPtrZEOCell own, shared, ownOtherDimension, images;
    it.GetCellJournal().GetListsOfImageCells(own, shared, ownOtherDimension, images);
    // Without modification mode, images of the same dimension that have several sources count as
    // created, like those of another dimension. In modification mode FindChildren() takes them as
    // modifications instead.
    if (!_ModificationMode) images.Append(shared);
    if (images.Size() == 0) continue;
    if (!ofResult) {
      ofResult = GetNameableCells(_ImageBody.Get(), _ImagePolyBody.Get(), cellTracker);
      ofResult->AllowCellsOfSurfacesAndWires();
    }

    ZEOCell& source = it.GetCellJournal().GetInitialCell();
    const bool isNameable = ofOperand.Contains(source);
    ZEOListPtrZEOGeometry children;
    for (ZEOCell* image : images) {
      // A cell that is its own image isn't a creation if it can be named, or if it is a face or
      // volume. A kept edge or vertex that can't be named goes on, so that it is entered as a
      // child of the cells around it.
      if (image == &source && (isNameable || source.GetDimension() >= 2)) continue;
      if (ofResult->Contains(*image)) children.Append(image);
    }
    AddToCreatedObjects(children, source, isNameable || cellTracker, ofOperand, createdObjects);
  }
  return S_OK;
}

void ZEOQDPolyOperBodyJournal::AddToCreatedObjects(const ZEOListPtrZEOGeometry& children, ZEOCell& source,
                                                   bool isItsOwnParent, const NameableCells& ofOperand,
                                                   ZEOMapOfPtrToPtr& createdObjects) {
  if (children.Size() == 0) return;
  ZEOListPtrZEOGeometry parents = {&source};
  short dimension;
  // Replaces the source in the list by border edges or faces next to it. The dimension is an
  // output that isn't needed here.
  if (!isItsOwnParent) RetrieveIncidentCellsForReporting(source, *ofOperand.body, ofOperand.edges, parents, dimension);
  UpdateMapOfCreatedObjectsToMultiParents(children, parents, createdObjects);
}

void ZEOQDPolyOperBodyJournal::UpdateMapOfCreatedObjectsToMultiParents(const ZEOListPtrZEOGeometry& children,
                                                                       const ZEOListPtrZEOGeometry& parents,
                                                                       ZEOMapOfPtrToPtr& createdObjects) {
  for (const ZEOGeometry* child : children) {
    ZEOListPtrZEOGeometry* known = nullptr;
    if (createdObjects.Locate(child, known)) {
      // Parents of later calls join the list: a child entered with {A} and then with {B} ends up
      // with {A, B}. Nothing here filters duplicates.
      known->Append(parents);
    } else {
      // Each child gets a list of its own, so that appending parents to one child leaves the
      // others alone. The lists are created with new and not deleted here, so the owner of the map
      // has to release them.
      createdObjects.Insert(child, new ZEOListPtrZEOGeometry(parents));
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// The items of the operand

// The result cells of one followed cell, as far as items may name them.
struct ZEOQDPolyOperBodyJournal::Children {
  ZEOListPtrZEOGeometry modifications;
  ZEOListPtrZEOGeometry creations;
  bool isKept = false;  // whether the cell itself is in the result

  // Ignores isKept, so callers have to ask for it separately where a kept cell matters.
  bool IsEmpty() const { return modifications.Size() == 0 && creations.Size() == 0; }
};

HRESULT ZEOQDPolyOperBodyJournal::UpdateJournal(ZEOKVXJournalList& journal, ZEOMapOfPtrToPtr& createdObjects,
                                                unsigned char multiParents, unsigned char cellTracker,
                                                const FreeBorders& bordersOfResult) const {
  NameableCells ofOperand = GetNameableCells(_Body.Get(), _PolyBody.Get(), cellTracker);
  NameableCells ofResult = GetNameableCells(_ImageBody.Get(), _ImagePolyBody.Get(), cellTracker);
  ofOperand.AllowFreeBorders(
      FindFreeBorders(_Body.Get(), " Operand ZEOBODY contains INPUT_VOLUME_with_FULL_DOMAIN { "));
  ofResult.AllowFreeBorders(bordersOfResult);

  ZEOListPtrZEOGeometry deleted;
  for (ZEOQDPolyOperCellJournalIterator it(*this); !it.IsEnd(); it.Next()) {
    Children children;
    if (!FindChildren(it.GetCellJournal(), ofResult, children)) continue;
    ZEOCell& source = it.GetCellJournal().GetInitialCell();
    if (ofOperand.Contains(source)) {
      // Deletions are collected and reported as one item at the end, because AddMissingCells() may
      // still drop, add or reorder them.
      if (ReportCell(source, children, multiParents, journal, createdObjects)) deleted.Append(&source);
    } else {
      // The cells around it are named instead.
      if (children.isKept) children.modifications.Append(&source);
      children.modifications.Append(children.creations);
      AddToCreatedObjects(children.modifications, source, cellTracker, ofOperand, createdObjects);
    }
  }
  if (_Part) AddMissingCells(ofOperand, journal, deleted);
  return deleted.Size() ? journal.ReportDeletion(deleted) : S_OK;
}

// Adds the cells that weren't in the run, or that it left out. All are reported in the order in which they would have
// been followed.
void ZEOQDPolyOperBodyJournal::AddMissingCells(const NameableCells& ofOperand, ZEOKVXJournalList& journal,
                                               ZEOListPtrZEOGeometry& deleted) const {
  // Dereferences the result body, which therefore has to be set before items are written for a
  // partial run.
  const auto isHeld = [this](const ZEOTopology* object) { return _ImageBody->IsHolding(*object) != 0; };
  ZEOSetOfPtr known;
  // Takes the old list and leaves an empty one behind, which is refilled with the cells that the
  // result really lacks. A cell without images in the run can still be in the result through a
  // part that was left out.
  for (ZEOGeometry* cell : std::exchange(deleted, {})) {
    if (isHeld(static_cast<ZEOCell*>(cell))) continue;
    known.Insert(cell);
    deleted.Append(cell);
  }
  const bool isRestKept = _LostFaces && _LostFaces->IsEmpty();
  // If no face was lost, or the result holds every domain of the operand, there are no further
  // deletions to find, and the search through all cells is spared. The filtered list stays as it
  // is.
  if (_DeletionReporting && (isRestKept || std::ranges::all_of(_Body->GetDomains(), isHeld))) return;
  // The list is built anew so that known and missing cells come in one order, by dimension from
  // vertices to volumes. A known face, for example, moves behind a missing edge.
  deleted.RemoveAll();
  // Indexed by the dimension of the cells.
  const bool isNameable[] = {ofOperand.vertices, ofOperand.edges, true, ofOperand.volumes};
  for (int dimension = 0; dimension <= 3; ++dimension) {
    if (!isNameable[dimension]) continue;
    const bool areLostKnown = _DeletionReporting && _LostFaces && dimension == 2;
    for (ZEOCell* cell : _Body->GetCells(dimension)) {
      // A missing cell has no journal but can be named. For faces, the set of lost ones is asked
      // first if it exists, which rules out the rest without further tests.
      const bool isMissing =
          (!areLostKnown || _LostFaces->Contains(cell)) && !GetPolyOperCellJournal(*cell) && ofOperand.Contains(*cell);
      // With deletion reporting, missing cells that the result lacks are listed; without it, those
      // that it holds are reported as kept. Known deletions are listed in both cases.
      if (known.Contains(cell) || (isMissing && _DeletionReporting && !isHeld(cell))) {
        deleted.Append(cell);
      } else if (isMissing && !_DeletionReporting && isHeld(cell)) {
        journal.ReportKeeping(cell);
      }
    }
  }
}

// Returns false if there is nothing to report.
bool ZEOQDPolyOperBodyJournal::FindChildren(const ZEOQDPolyOperCellJournal& cellJournal, const NameableCells& ofResult,
                                            Children& children) const {
  ZEOListPtrZEOCell own, shared, ownOtherDimension, sharedOtherDimension;
  cellJournal.GetListsOfImageCells(own, shared, ownOtherDimension, sharedOtherDimension);
  const bool hasImages = own.Size() || shared.Size() || ownOtherDimension.Size() || sharedOtherDimension.Size();
  // The cell has nothing to name, but a result cell of its dimension is on record, so it must not
  // end up among the deletions.
  if (!hasImages && _DeletionReporting && cellJournal.HasResultCellWithSameDim(_GlobalKey)) return false;

  const auto add = [&](const ZEOListPtrZEOCell& images, ZEOListPtrZEOGeometry& list) {
    for (ZEOCell* image : images) {
      if (!ofResult.Contains(*image)) continue;
      if (image == &cellJournal.GetInitialCell()) {
        children.isKept = true;
      } else {
        list.Append(image);
      }
    }
  };
  // The other lists have several sources. `createdObjects` contains them.
  add(ownOtherDimension, children.creations);
  // Without modification mode, an image of the same dimension is named as a creation from its
  // source, and the list of modifications stays empty.
  add(own, _ModificationMode ? children.modifications : children.creations);
  if (_ModificationMode) add(shared, children.modifications);
  // With deletion reporting a cell without children goes on, too, since ReportCell() has to decide
  // whether it was deleted.
  return !children.IsEmpty() || children.isKept || _DeletionReporting;
}

// Returns whether the cell has to be reported as deleted.
bool ZEOQDPolyOperBodyJournal::ReportCell(ZEOCell& source, Children& children, bool multiParents,
                                          ZEOKVXJournalList& journal, ZEOMapOfPtrToPtr& createdObjects) const {
  if (children.isKept && !_DeletionReporting) journal.ReportKeeping(&source);

  // Modifications that have other parents, too, are reported as created from all of them.
  ZEOListPtrZEOGeometry modifications, ofSeveralParents;
  for (ZEOGeometry* child : children.modifications) {
    (multiParents && createdObjects.Contains(child) ? ofSeveralParents : modifications).Append(child);
  }
  if (modifications.Size()) {
    // One modification gives a Modification item, two or more give a single Subdivision item that
    // lists them all.
    journal.Report(modifications.Size() == 1 ? ZEOKVXJournal::Modification : ZEOKVXJournal::Subdivision, {&source},
                   modifications);
  }
  for (ZEOGeometry* child : children.creations) journal.ReportCreation({&source}, child);
  // These children are in the map already, so the source joins their parents there. They got no
  // item above, which would name them a second time.
  UpdateMapOfCreatedObjectsToMultiParents(ofSeveralParents, {&source}, createdObjects);

  // Creations don't count as a continuation of the source. If its sole image was merged with that
  // of another source and went to the map, the source is listed as deleted even without deletion
  // reporting, because no item says what became of it.
  return !children.isKept && modifications.Size() == 0 && (_DeletionReporting || ofSeveralParents.Size());
}

// ---------------------------------------------------------------------------------------------------------------------
// Cells that are named instead of others

void ZEOQDPolyOperBodyJournal::RetrieveIncidentCellsForReporting(const ZEOCell& cell, const ZEOBody& body,
                                                                 unsigned char edgesAllowed,
                                                                 ZEOListPtrZEOGeometry& cells, short& dimension) {
  cells.RemoveAll();
  ZEOListPtrZEOCell above;
  // For a vertex, border edges come first, and faces are the fallback. A vertex on the rim of a
  // sheet gives edges and dimension 1; an inner vertex gives the faces around it and dimension 2,
  // and so does an edge.
  if (edgesAllowed && cell.GetDimension() == 0) cell.GetBoundedCells(body, above, 1);
  for (ZEOCell* edge : above) {
    if (edge->IsOnBorder(body)) cells.Append(edge);
  }
  dimension = cells.Size() ? 1 : 2;
  if (dimension == 2) {
    cell.GetBoundedCells(body, above, 2);
    cells.Append(above);
  }
  cells.RemoveDuplicates();
  // Tells the caller that no cell was found to stand in for this one.
  if (cells.Size() == 0) dimension = -1;
}

void ZEOQDPolyOperBodyJournal::RetrieveBodyCellsForReporting(ZEOCell& cell, const ZEOBody& body,
                                                             ZEOListPtrZEOGeometry& cells, short& dimension) {
  // Volumes and cells on the border stand for themselves; others are replaced by the cells that
  // they bound.
  if (cell.GetDimension() < 3 && !cell.IsOnBorder(body)) {
    RetrieveIncidentCellsForReporting(cell, body, 1, cells, dimension);
    return;
  }
  cells = {&cell};
  dimension = cell.GetDimension();
}
