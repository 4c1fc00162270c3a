#include "ZEOQDPolyTessCellsMap.h"

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"

const ZEOQDPolyTessCellsMap::Pair* ZEOQDPolyTessCellsMap::Find(const ZEOCell& cell) const {
  const int number = _Numbers.Get(&cell);
  return number ? &_Pairs[number - 1] : nullptr;
}

void ZEOQDPolyTessCellsMap::Insert(ZEOCell& source, ZEOCell& image) {
  _Pairs.push_back({&source, &image, nullptr, 1});
  for (const ZEOCell* cell : {&source, &image}) _Numbers.Set(cell, static_cast<int>(_Pairs.size()));
}

ZEOCell* ZEOQDPolyTessCellsMap::GetImage(const ZEOCell& cell) {
  auto* pair = const_cast<Pair*>(Find(cell));
  if (!pair) return nullptr;
  ++pair->useCount;
  return pair->GetPresentImage();
}

ZEOCell* ZEOQDPolyTessCellsMap::FindImage(const ZEOCell& cell) const {
  const Pair* pair = Find(cell);
  return pair ? pair->GetPresentImage() : nullptr;
}

ZEOCell* ZEOQDPolyTessCellsMap::GetSource(const ZEOCell& image) const {
  const Pair* pair = Find(image);
  return pair ? pair->source : nullptr;
}

void ZEOQDPolyTessCellsMap::DuplicateCell(const ZEOCell& image, ZEOCell& duplicate) {
  auto* pair = const_cast<Pair*>(Find(image));
  if (!pair) return;
  pair->duplicate = &duplicate;
  _Numbers.Set(&duplicate, static_cast<int>(pair - _Pairs.data()) + 1);
  ++_NbDuplicates;
  QDPOLYTRA("%s map %s(T%u) => %s(T%u) -- %d total %s dupes\n", "ZEOQDPolyTessCellsMap::DuplicateCell",
            image.GetTypeName(), image.GetTag(), duplicate.GetTypeName(), duplicate.GetTag(), _NbDuplicates,
            duplicate.GetTypeName());
}

void ZEOQDPolyTessCellsMap::ClearDuplicates() {
  for (Pair& pair : _Pairs) {
    if (pair.duplicate) _Numbers.Remove(pair.duplicate);
    pair.duplicate = nullptr;
  }
  _NbDuplicates = 0;
}

void ZEOQDPolyTessCellsMap::RemoveAll() {
  _Pairs.clear();
  _Numbers.RemoveAll();
  _NbDuplicates = 0;
}

HRESULT ZEOQDPolyTessCellsMap::InsertCellsFiliationInJournal(ZEOKVXJournalList& journal, int type,
                                                             unsigned char onlyUsedOnce) const {
  for (const Pair& pair : _Pairs) {
    if (pair.duplicate) {
      QDPOLYTRA("%s cell %td src %s(T%u) => img %s(T%u) => %s(T%u)\n",
                "ZEOQDPolyTessCellsMap::InsertCellsFiliationInJournal", &pair - _Pairs.data() + 1,
                pair.source->GetTypeName(), pair.source->GetTag(), pair.image->GetTypeName(), pair.image->GetTag(),
                pair.duplicate->GetTypeName(), pair.duplicate->GetTag());
    }
    if (!onlyUsedOnce || pair.useCount == 1) journal.Report(type, {pair.source}, {pair.GetPresentImage()});
  }
  return S_OK;
}
