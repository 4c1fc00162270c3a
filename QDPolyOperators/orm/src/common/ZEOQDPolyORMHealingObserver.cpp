#include "orm/ZEOQDPolyORMHealingObserver.h"

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"

void ZEOQDPolyORMHealingObserver::Add(const ZEOPolyCell* cell, ZEOPolyBodyOperandCellIterator& sources,
                                      bool facesOnly) {
  Sources& list = _SourcesOf[cell];
  for (sources.Begin(); !sources.End(); ++sources) {
    ZEOPolyCell* source = sources.GetCell();
    if (source && (!facesOnly || source->CastToFace())) list.push_back({source, sources.GetOrientation()});
  }
}

void ZEOQDPolyORMHealingObserver::EndVertex(ZEOPolyVertex* vertex, ZEOPolyBodyOperandCellIterator* sources) {
  Add(vertex, *sources, false);
}
void ZEOQDPolyORMHealingObserver::EndEdge(ZEOPolyEdge* edge, ZEOPolyBodyOperandCellIterator* sources) {
  Add(edge, *sources, false);
}
void ZEOQDPolyORMHealingObserver::EndFace(ZEOPolyFace* face, ZEOPolyBodyOperandCellIterator* sources) {
  Add(face, *sources, true);
}
void ZEOQDPolyORMHealingObserver::EndVolume(ZEOPolyVolume* volume, ZEOPolyBodyOperandCellIterator* sources) {
  Add(volume, *sources, false);
}
void ZEOQDPolyORMHealingObserver::UneditedSurface(ZEOPolyFace& image, ZEOPolyFace&, ZEOPolyBody&, int, int,
                                                  const ZEOMapOfIntToInt*) {
  _Unedited[&image] = true;
}

const ZEOQDPolyORMHealingObserver::Sources* ZEOQDPolyORMHealingObserver::GetSources(const ZEOPolyCell* cell) const {
  const auto found = _SourcesOf.find(cell);
  return found != _SourcesOf.end() ? &found->second : nullptr;
}

bool ZEOQDPolyORMHealingObserver::IsUnedited(const ZEOPolyFace* face) const {
  const Sources* sources = GetSources(face);
  return sources && sources->size() == 1 && _Unedited.contains(face);
}
