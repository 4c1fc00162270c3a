/*
 * Records, for each cell of a healed body, the source cells it comes from with their orientations,
 * so that later queries can tell which faces were left unedited.
 */
#include "orm/ZEOQDPolyORMHealingObserver.h"

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"

void ZEOQDPolyORMHealingObserver::EndCell(ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator* sources) {
  // The entry is made even if no source is kept, so GetSources then returns an empty list and not
  // null. A face keeps only faces as sources.
  Sources& list = _SourcesOf[cell];
  for (sources->Begin(); !sources->End(); ++*sources) {
    ZEOPolyCell* source = sources->GetCell();
    if (source && (!cell->CastToFace() || source->CastToFace())) list.push_back({source, sources->GetOrientation()});
  }
}

void ZEOQDPolyORMHealingObserver::UneditedSurface(ZEOPolyFace& image, ZEOPolyFace&, ZEOPolyBody&, int, int,
                                                  const ZEOMapOfIntToInt*) {
  _Unedited[&image] = true;
}

const ZEOQDPolyORMHealingObserver::Sources* ZEOQDPolyORMHealingObserver::GetSources(const ZEOPolyCell* cell) const {
  const auto found = _SourcesOf.find(cell);
  return found != _SourcesOf.end() ? &found->second : nullptr;
}

// The mark alone is not enough: a face with two sources does not count as unedited.
bool ZEOQDPolyORMHealingObserver::IsUnedited(const ZEOPolyFace* face) const {
  const Sources* sources = GetSources(face);
  return sources && sources->size() == 1 && _Unedited.contains(face);
}
