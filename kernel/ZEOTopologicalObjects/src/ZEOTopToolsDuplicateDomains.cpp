/*
 * Adds reversed counterparts of a body's domains to a target body. The new domains refer to the
 * same cells as the source, with only their orientation and, for wires, their order changed. If no
 * domains are selected, all those of the source are taken.
 */
#include "ZEOTopologicalObjects/ZEOTopToolsDuplicateDomains.h"

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/src/ZEOTopologyCopier.h"

namespace {

// Returns the reversed orientation. That of volumes and vertices stays the same, as it can't be reversed.
short Turned(short orientation, int dimension) {
  // Orientations other than 1 and -1 are kept too, as they have no opposite.
  const bool canTurn = (dimension == 1 || dimension == 2) && (orientation == 1 || orientation == -1);
  return canTurn ? static_cast<short>(-orientation) : orientation;
}

}  // namespace

ZEOTopToolsDuplicateDomains::ZEOTopToolsDuplicateDomains(ZEOBody& source, const ZEOListPtrZEODomain& domains,
                                                         const ZEOTopData& topData, ZEOBody& target)
    : ZEOTopOperator(*target.GetContainer(), topData, 0, nullptr),
      _Source(source),
      _Domains(domains),
      _Target(target) {}

ZEOTopToolsDuplicateDomains::~ZEOTopToolsDuplicateDomains() = default;

int ZEOTopToolsDuplicateDomains::RunOperator() {
  ZEOListPtrZEODomain domains = _Domains;
  if (domains.Size() == 0) _Source.GetDomains(domains);
  int nbErrors = 0;
  for (const ZEODomain* domain : domains) {
    // A null domain or one that the source doesn't hold is counted and skipped, while the others
    // are still processed. A return value above 0 can therefore come with a partly filled target.
    if (!domain || !_Source.IsHolding(*domain)) {
      ++nbErrors;
      continue;
    }
    ZEODomain* copy = ZEOKVXCast<ZEODomain>(ZEOCreateLike(*domain, *GetFactory()));
    const int nbCells = domain->GetNbCells();
    // In a wire of three edges, rank 1 takes cell 3 and rank 3 takes cell 1; other domains keep
    // their order.
    for (int rank = 1; rank <= nbCells; ++rank) {
      short orientation = 0;
      // The edges of a reversed wire are in the opposite order.
      ZEOCell* cell = domain->GetCell(domain->GetDimension() == 1 ? nbCells + 1 - rank : rank, &orientation);
      copy->AddCell(*cell, Turned(orientation, domain->GetDimension()));
    }
    _Target.AddDomain(*copy);
  }
  // The target is the result even if some domains were skipped.
  SetResult(&_Target);
  return nbErrors;
}

ZEOTopToolsDuplicateDomains* ZEOCreateTopToolsDuplicateDomains(ZEOBody* source, int, int,
                                                               const ZEOListPtrZEODomain& domains,
                                                               const ZEOTopData& topData, ZEOBody* target, int) {
  return source && target ? new ZEOTopToolsDuplicateDomains(*source, domains, topData, *target) : nullptr;
}
