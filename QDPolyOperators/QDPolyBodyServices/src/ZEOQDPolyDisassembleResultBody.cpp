/*
 * Splits the result body of an operation into one body per operand, and on request writes a
 * journal for each. Compute first lists the cells of the result, then gathers a footprint per
 * operand: the result cells that come from it, with their sources, taken from shared cells and
 * from the journal. From each footprint it builds a body, adds border cells that the journal
 * doesn't name, and reports how each cell arose. Bodies and journals are listed in the order of
 * the operands, and belong to this object until they are fetched.
 */
#include "QDPolyBodyServices/ZEOQDPolyDisassembleResultBody.h"

#include <algorithm>

#include "QDPolyBodyServices/ZEOQDPolyBasicToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"
#include "QDPolyBodyServices/ZEOQDPolyCellsUVPartition.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

namespace {

// Must differ from the orientations, since both are stored as values of the same map.
constexpr int Border = 2;  // instead of an orientation: the cell only bounds others

// Domains other than wires and shells count as not open.
bool IsOpen(const ZEODomain& domain) {
  const auto* wire = ZEOKVXCast<ZEOWire>(&domain);
  const auto* shell = ZEOKVXCast<ZEOShell>(&domain);
  return wire ? !wire->IsClosed() : shell && !shell->IsClosed();
}

// Visits the cells that bound a wire, or the faces of a shell: visit(bounding cell, bounded cell, whether the first
// lies inside the second).
template <class Visitor>
void ForEachBorderCell(const ZEODomain& domain, Visitor visit) {
  if (const auto* wire = ZEOKVXCast<ZEOWire>(&domain)) {
    const int last = wire->GetNbEdges();
    // Vertices of a wire are counted from 0 but edges from 1, so the last vertex and the last edge
    // share a number. Vertices between two edges aren't visited.
    visit(wire->GetVertex(0), wire->GetEdge(1), false);
    visit(wire->GetVertex(last), wire->GetEdge(last), false);
    return;
  }
  for (ZEOCell* cell : domain.GetOrientedCells()) {
    for (const auto& [loop, location] : cell->GetLocatedDomains()) {
      for (ZEOCell* bound : loop->GetOrientedCells()) visit(bound, cell, location == ZEOLocationInside);
    }
  }
}

// Returns the cells around the domains, each with the one cell that it bounds, or null if it bounds several. Returns
// nothing if all domains are closed.
ZEOMapOfPtrToPtr RetrieveConnectorCellsToFollow(const ZEOListPtrZEODomain& domains) {
  ZEOMapOfPtrToPtr connectors;
  bool hasOpen = false;
  for (const ZEODomain* domain : domains) {
    hasOpen = hasOpen || IsOpen(*domain);
    ForEachBorderCell(*domain, [&](const ZEOCell* connector, ZEOCell* bounded, bool) {
      // A second visit clears the entry, even if it comes from the same cell, as for an edge that
      // a face uses twice. Only cells on a free border keep their neighbour.
      if (connectors.Insert(connector, bounded) == S_FALSE) connectors.Set(connector, nullptr);
    });
  }
  return hasOpen ? connectors : ZEOMapOfPtrToPtr();
}

// Returns for each cell the position of the first body that has it.
ZEOMapOfPtrToInt MapCellsToBodies(const ZEOListPtrZEOBody& bodies) {
  ZEOMapOfPtrToInt bodyOfCell;
  for (int k = 1; k <= bodies.Size(); ++k) {
    for (const ZEOCell* cell : bodies[k]->GetCells()) bodyOfCell.Insert(cell, k);
  }
  return bodyOfCell;
}

}  // namespace

ZEOQDPolyDisassembleResultBody::ZEOQDPolyDisassembleResultBody(ZEOBody& result, const ZEOKVXJournalList& journal,
                                                               const ZEOListPtrZEOBody& operands,
                                                               unsigned char hasSharedCells,
                                                               ZEOSoftwareConfiguration* configuration)
    : _Result(result),
      _Journal(journal),
      _Operands(operands),
      _Configuration(ZEORef<ZEOSoftwareConfiguration>::Share(configuration)),
      _HasSharedCells(hasSharedCells != 0) {}

// Frees only what GetSeparatedResultBodies hasn't handed over. Entries are null for operands that
// left nothing in the result.
ZEOQDPolyDisassembleResultBody::~ZEOQDPolyDisassembleResultBody() {
  for (ZEOBody* body : _Bodies) {
    if (body && !_AreBodiesTaken) body->GetContainer()->Remove(body);
  }
  for (ZEOKVXJournalList* journal : _Journals) {
    if (journal && !_AreJournalsTaken) journal->Release();
  }
}

// Must be called before Compute, which reads the mode while it builds the bodies.
void ZEOQDPolyDisassembleResultBody::EnableJournalMode(int type) {
  _JournalMode = true;
  _JournalType = type;
}

// Hands the bodies over to the caller, and the journals too if asked for; otherwise the destructor
// releases the journals. Call it after Compute, since the lists are empty before. A body can be
// null even if the status is good.
HRESULT ZEOQDPolyDisassembleResultBody::GetSeparatedResultBodies(ZEOListPtrZEOBody& bodies,
                                                                 ZEOListPtrZEOKVXJournalList* journals) {
  bodies = _Bodies;
  _AreBodiesTaken = true;
  if (journals) {
    *journals = _Journals;
    _AreJournalsTaken = true;
  }
  return _Status;
}

HRESULT ZEOQDPolyDisassembleResultBody::Compute() {
  // The status is S_FALSE until the work is done, so a second call returns the first outcome and
  // builds nothing twice.
  if (_Status != S_FALSE) return _Status;
  _Status = PrepareImageBody();
  if (_Status < 0) return _Status;
  // The order matters: the footprints ask which cells the result has, and reading the journal
  // needs both maps from cells to operands.
  PrepareOperandFootprints();
  PrepareOtherOperands();
  UpdateFootprintsFromJournal();
  BuildResultBodies();
  return _Status;
}

// ---------------------------------------------------------------------------------------------------------------------
// Footprints

// Lists the cells of the domains with their orientations, and the cells around open domains.
HRESULT ZEOQDPolyDisassembleResultBody::PrepareImageBody() {
  _Dimension = _Result.GetDimension();
  const auto isLone = [](const ZEODomain* domain) { return domain->GetDimension() == 0; };
  const ZEOListPtrZEODomain highest = _Result.GetDomains(_Dimension), all = _Result.GetDomains();
  // Accepts only domains of the highest dimension and single vertices. Two volumes' domains with
  // one vertex pass as 2 + 1 = 3, but an additional wire makes 4 domains in all and fails. An
  // empty result fails as well.
  if (all.Size() == 0 || highest.Size() + std::ranges::count_if(all, isLone) < all.Size()) return E_FAIL;
  for (const int dimension : {3, 2, 1, 0}) {
    for (const ZEODomain* domain : _Result.GetDomains(dimension)) {
      for (const auto& [cell, orientation] : domain->GetOrientedCells()) {
        // Insert keeps an existing entry, so a cell met in several domains keeps the value from
        // the highest dimension.
        _ImageCells.Insert(cell, orientation);
        if (dimension == 0) _LoneVertices.Insert(cell);
      }
      if (dimension != 1 && dimension != 2) continue;
      const bool isOpen = IsOpen(*domain);
      ForEachBorderCell(*domain, [&](const ZEOCell* cell, const ZEOCell*, bool isInside) {
        // Cells inside a face or an edge, or around an open domain, can be named by the journal as
        // well. They need an entry here, or UpdateFootprintsFromJournal would skip them.
        if (isInside || isOpen) _ImageCells.Insert(cell, Border);
      });
    }
  }
  return S_OK;
}

void ZEOQDPolyDisassembleResultBody::PrepareOperandFootprints() {
  _OperandOfCell = MapCellsToBodies(_Operands);
  for (ZEOBody* operand : _Operands) {
    // One footprint per operand, even if it stays empty, so that operand k is found at k - 1.
    _Footprints.push_back({operand, {}, {}});
    if (!_HasSharedCells) continue;
    for (ZEOCell* cell : operand->GetCells(_Dimension)) {
      // A shared cell that survives unchanged is its own source, whether or not the journal
      // mentions it.
      if (_ImageCells.Contains(cell)) AddImageCell(_Footprints.back(), *cell).sources.Append(cell);
    }
  }
}

void ZEOQDPolyDisassembleResultBody::PrepareOtherOperands() { _OtherOperandOfCell = MapCellsToBodies(_OtherOperands); }

void ZEOQDPolyDisassembleResultBody::UpdateFootprintsFromJournal() {
  for (const ZEOKVXJournal* item = _Journal.Next(nullptr); item; item = _Journal.Next(item)) {
    ZEOListPtrZEOGeometry firsts, lasts;
    item->GetFirstObjs(firsts);
    item->GetLastObjs(lasts);
    ZEOListPtrZEOCell otherSources;
    for (ZEOGeometry* first : firsts) {
      // A cell that also belongs to a main operand counts only for that one.
      if (!_OperandOfCell.Contains(first) && _OtherOperandOfCell.Contains(first)) {
        otherSources.Append(static_cast<ZEOCell*>(first));
      }
    }
    for (ZEOGeometry* last : lasts) {
      // Skips cells that an item produced but that aren't part of the result.
      if (!_ImageCells.Contains(last)) continue;
      ZEOSetOfPtr served;
      for (ZEOGeometry* first : firsts) {
        const int operand = _OperandOfCell.Get(first);
        if (!operand) continue;
        Footprint& footprint = _Footprints[operand - 1];
        Image& image = AddImageCell(footprint, *static_cast<ZEOCell*>(last));
        image.sources.Append(static_cast<ZEOCell*>(first));
        // The other sources belong to the image once per item, however many firsts the operand
        // has. With two firsts from operand 1 and one from operand 2, each of the two footprints
        // gets them once.
        if (served.Insert(&footprint) == S_OK) image.otherSources.Append(otherSources);
      }
    }
  }
}

ZEOQDPolyDisassembleResultBody::Image& ZEOQDPolyDisassembleResultBody::AddImageCell(Footprint& footprint,
                                                                                    ZEOCell& cell) {
  const int newPosition = static_cast<int>(footprint.images.size()) + 1;
  // Adds the cell only if it is new, so sources from several journal items gather in one image.
  // Positions start at 1; 0 means absent.
  if (footprint.positionOfCell.Insert(&cell, newPosition) == S_OK) footprint.images.push_back({&cell, {}, {}});
  return footprint.images[footprint.positionOfCell.Get(&cell) - 1];
}

// ---------------------------------------------------------------------------------------------------------------------
// Bodies and journals

void ZEOQDPolyDisassembleResultBody::BuildResultBodies() {
  for (Footprint& footprint : _Footprints) {
    // Keeps the journals aligned with the bodies. BuildResultBody replaces this last entry if it
    // succeeds.
    if (_JournalMode) _Journals.Append(nullptr);
    _Bodies.Append(BuildResultBody(footprint));
  }
}

ZEOBody* ZEOQDPolyDisassembleResultBody::BuildResultBody(Footprint& footprint) {
  ZEOQDPolyOrientedCells cells;
  for (const Image& image : footprint.images) {
    // Cells of lower dimension are only borders of the others and come along with them, apart from
    // single vertices, which form domains of their own.
    if (image.cell->GetDimension() != _Dimension && !_LoneVertices.Contains(image.cell)) continue;
    cells.Append(*image.cell, _ImageCells.Get(image.cell));
  }
  if (cells.Size() == 0) return nullptr;
  const ZEOQDPolyBasicToolKit toolKit(*ZEOGeoPolyFactory::GetPolyFactory(_Result.GetContainer()), _Configuration.Get());
  ZEOListPtrZEODomain domains;
  ZEOBody* body = toolKit.CreateBodyFromListOfBodyCells(_Result, cells, &domains);
  if (body && _JournalMode) {
    // Must come before FillJournal, which reports just the cells in the footprint.
    AddOrphans(footprint, domains);
    _Journals.Last() = new ZEOKVXJournalList(_Configuration.Get());
    FillJournal(footprint, *_Journals.Last());
  }
  return body;
}

// Adds cells on the border of the new body that the journal doesn't name. Their sources are found on the borders of
// their neighbours' sources.
void ZEOQDPolyDisassembleResultBody::AddOrphans(Footprint& footprint, const ZEOListPtrZEODomain& domains) {
  const ZEOMapOfPtrToPtr connectors = RetrieveConnectorCellsToFollow(domains);
  for (ZEOMapOfPtrToPtr::Iterator it(connectors); !it.End(); ++it) {
    auto& orphan = *static_cast<ZEOCell*>(it.GetKey());
    const int neighbour = footprint.positionOfCell.Get(it.GetData());
    // Passes over connectors between several cells, those whose neighbour isn't in the footprint,
    // and those that already have an image.
    if (!neighbour || footprint.positionOfCell.Contains(&orphan)) continue;
    // A copy, since adding the orphan can make the list of images grow and move its elements.
    const Image bounded = footprint.images[neighbour - 1];
    Image& image = AddImageCell(footprint, orphan);
    for (ZEOCell* source : bounded.sources) {
      image.sources.Append(RetrieveParentOfOrphanImageCell(orphan, *bounded.cell, *source, *footprint.operand));
    }
    for (ZEOCell* source : bounded.otherSources) {
      const ZEOBody& operand = *_OtherOperands[_OtherOperandOfCell.Get(source)];
      image.otherSources.Append(RetrieveParentOfOrphanImageCell(orphan, *bounded.cell, *source, operand));
    }
  }
}

// Returns the cell on the border of the source where the orphan lies, or the source itself if there is none.
ZEOCell* ZEOQDPolyDisassembleResultBody::RetrieveParentOfOrphanImageCell(ZEOCell& orphan, const ZEOCell& bounded,
                                                                         ZEOCell& source, const ZEOBody& operand) {
  // A source that isn't of higher dimension than the orphan has no border cell that could match
  // it.
  if (source.GetDimension() <= orphan.GetDimension()) return &source;
  // The neighbour was taken over unchanged, so its border cell may itself come from the operand.
  if (&bounded == &source) return operand.IsHolding(orphan) ? &orphan : &source;
  // The partition is kept per source, since several orphans often lie on the border of the same
  // one.
  std::unique_ptr<ZEOQDPolyCellsUVPartition>& border = _Borders[&source];
  if (!border) {
    border = std::make_unique<ZEOQDPolyCellsUVPartition>(source, _Configuration.Get());
    // The border is one dimension lower, for instance the edges of a face. This has to be set
    // before Compute.
    border->SetCellDimension(source.GetDimension() - 1);
    border->Compute();
  }
  ZEOMathPoint point;
  orphan.GetInnerPoint(point);
  ZEORef<ZEOQDPolyCellPoint> contact;
  return border->RetrieveAContactWith(point, &contact.Out()) ? &contact->GetCell() : &source;
}

void ZEOQDPolyDisassembleResultBody::FillJournal(const Footprint& footprint, ZEOKVXJournalList& journal) const {
  ZEOSetOfPtr kept;
  for (const auto& [cell, ownSources, otherSources] : footprint.images) {
    ZEOListPtrZEOGeometry sources(ownSources);
    sources.Append(otherSources);
    sources.RemoveDuplicates();
    // One source of another dimension is enough to make the cell a creation, as for an edge that
    // arises from a face. Each image has at least one source here, so the first can be read below.
    bool isModification = _JournalType == ZEOKVXJournal::Modification;
    for (const ZEOGeometry* source : sources) {
      const bool isSameKind = static_cast<const ZEOCell*>(source)->GetDimension() == cell->GetDimension();
      if (isSameKind) kept.Insert(source);
      isModification = isModification && isSameKind;
    }
    if (!isModification) {
      journal.ReportCreation(sources, cell);
    } else if (sources.Size() > 1) {
      // Several sources of the same dimension merged into one cell.
      journal.Report(ZEOKVXJournal::Absorption, sources, {cell});
    } else if (sources[1] != cell) {
      journal.Report(ZEOKVXJournal::Modification, sources, {cell});
    } else if (!_HasSharedCells) {
      // With shared cells, an unchanged cell goes unreported, since it is the same object in the
      // operand and the result.
      journal.ReportKeeping(cell);
    }
  }
  if (!_HasSharedCells) return;
  const ZEOListPtrZEODomain domains = footprint.operand->GetDomains();
  ZEOListPtrZEOGeometry deleted;
  const ZEOMapOfPtrToPtr connectors = RetrieveConnectorCellsToFollow(domains);
  for (ZEOMapOfPtrToPtr::Iterator it(connectors); !it.End(); ++it) {
    // A cell on the free border of the operand is gone if no image of its own dimension comes from
    // it. Connectors between several cells have no data and are left out.
    if (it.GetData() && !kept.Contains(it.GetKey())) deleted.Append(static_cast<ZEOCell*>(it.GetKey()));
  }
  if (deleted.Size() > 0) journal.ReportDeletion(deleted);
}
