/*
 * Copies the domains of one body into another body of the same factory, duplicating only the cells
 * that have to differ and sharing the rest. A run first gathers the cells to copy: all of them in
 * full mode, otherwise the touched ones and what they bound. The copier then decides for each cell
 * or domain whether its image is a new copy or the original itself. It is kept after the run,
 * because later queries for images read its map.
 */
#include "ZEOTopologicalObjects/ZEOBodyDuplicator.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/src/ZEOTopologyCopier.h"

// Copies the cells of a list; shares all other cells and all geometry.
class ZEOBodyDuplicator::Copier final : public ZEOTopologyCopier {
 public:
  Copier(ZEOGeoFactory& target, const ZEOListPtrZEOCell& cells) : ZEOTopologyCopier(target) {
    for (const ZEOCell* cell : cells) _Cells.Insert(cell);
  }

  // A copy takes precedence over sharing. Null means that the object must be copied but has no
  // copy yet.
  ZEOTopology* FindImage(ZEOTopology& original) override {
    if (void* copy = _Copies.Get(&original)) return static_cast<ZEOTopology*>(copy);
    return IsShared(original) ? &original : nullptr;
  }

 private:
  void SetImage(ZEOTopology& original, ZEOTopology& image) override {
    _Copies.Insert(&original, &image);
    // For a domain the lists of supports stay empty, so the cast of the image below is reached
    // only for cells. The copy lies on the original's supports themselves, not on their images.
    const ZEOCell* cell = ZEOKVXCast<ZEOCell>(&original);
    ZEOListPtrZEOCell supports;
    ZEOListPtrZEOGeometry places;
    if (cell) cell->GetSupports(supports, places);
    for (int k = 1; k <= supports.Size(); ++k) static_cast<ZEOCell&>(image).SetLyingOn(*supports[k], places[k]);
  }
  ZEOGeometry* CopyGeometry(ZEOGeometry* geometry) override { return geometry; }

  bool IsShared(const ZEOTopology& original) const {
    const ZEODomain* domain = ZEOKVXCast<ZEODomain>(&original);
    if (!domain) return !_Cells.Contains(&original);
    // One cell to be copied is enough to copy the domain: of a shell with six faces, one of them
    // listed, the shell is new and five faces are shared.
    for (ZEOCell* bound : domain->GetOrientedCells()) {
      if (_Cells.Contains(bound)) return false;
    }
    return true;
  }

  ZEOSetOfPtr _Cells;
  ZEOMapOfPtrToPtr _Copies;
};

namespace {

// Returns the touched cells of a body and all cells that they bound, vertices first.
ZEOListPtrZEOCell CollectTouchedCells(const ZEOBody& body) {
  ZEOSetOfPtr touched;
  for (const ZEOCell* cell : body.GetTouchedCells()) {
    if (!body.IsHolding(*cell) || touched.Insert(cell) != S_OK) continue;
    // A bounded cell can't be shared, because it would still refer to the old boundary. For an
    // edge this adds faces and volumes; for a volume the loop doesn't run.
    for (int dimension = cell->GetDimension() + 1; dimension <= 3; ++dimension) {
      ZEOListPtrZEOCell bounded;
      cell->GetBoundedCells(body, bounded, dimension);
      for (const ZEOCell* upper : bounded) touched.Insert(upper);
    }
  }
  ZEOListPtrZEOCell all, cells;
  body.GetCells(all);
  for (ZEOCell* cell : all) {
    if (touched.Contains(cell)) cells.Append(cell);
  }
  return cells;
}

}  // namespace

ZEOBodyDuplicator* ZEOBody::CreateDuplicator(ZEOBody& source, const ZEOTopData& topData) {
  return new ZEOBodyDuplicator(source, *this, topData);
}

ZEOBodyDuplicator::ZEOBodyDuplicator(ZEOBody& source, ZEOBody& target, const ZEOTopData& topData)
    : _Source(source), _Target(target), _TopData(topData) {}

ZEOBodyDuplicator::~ZEOBodyDuplicator() = default;

int ZEOBodyDuplicator::Run() {
  _Copier.reset();
  if (!_Source.IsUsable() || _Target.GetContainer() != _Source.GetContainer()) return 0;
  ZEOListPtrZEOCell cells;
  if (_IsFull) {
    _Source.GetCells(cells);
  } else {
    cells = CollectTouchedCells(_Source);
  }
  // Must follow the collection above, which reads these marks. A later partial run then starts
  // from cells touched since.
  _Source.ForgetTouchedCells();

  _Copier = std::make_unique<Copier>(*_Target.GetContainer(), cells);
  // Has to be read before the domains are added; a target that already had domains keeps its own
  // labels.
  const bool wasEmpty = _Target.GetNbDomains() == 0;
  _Copier->CopyDomains(_Source, _Target);
  if (wasEmpty) ZEOCopyLabels(_Source, _Target);
  if (ZEOKVXJournalList* journal = _TopData.GetJournal()) {
    for (ZEOCell* cell : cells) journal->Report(ZEOKVXJournal::Modification, {cell}, {_Copier->FindImage(*cell)});
  }
  return 1;
}

ZEOTopology* ZEOBodyDuplicator::GetImage(const ZEOTopology& original) const {
  // Null before a successful run and for objects outside the source; a shared object is its own
  // image.
  if (!_Copier || !_Source.IsHolding(original)) return nullptr;
  return _Copier->FindImage(const_cast<ZEOTopology&>(original));
}
