/*
 * Records which cells and poly cells correspond, in two maps that each lead from one kind to a
 * list of the other. FromJournal and FromMap empty both maps and fill them again pair by pair, and
 * RemapCells puts new cells in place of old ones. The maps store plain pointers to lists allocated
 * here, so RemoveAll has to free them; just clearing a map would leak its lists.
 */
#include "QDPolyBodyServices/ZEOQDPolyCounterparts.h"

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "framework/ZEOQDPolyWrappingOperTopExt.h"

namespace {

template <class T>
void AppendToList(const void* key, T* entry, ZEOMapOfPtrToPtr& map) {
  ZEOColl<T*>* list = nullptr;
  // The first entry for a key creates its list. Entries aren't compared, so a pair that is added
  // twice is listed twice.
  if (!map.Locate(key, list)) map.Insert(key, list = new ZEOColl<T*>);
  list->Append(entry);
}

template <class T>
void DeleteLists(ZEOMapOfPtrToPtr& map) {
  // The map knows only void pointers, so T must be the type the list was created with.
  for (ZEOMapOfPtrToPtr::Iterator it(map); !it.End(); ++it) delete static_cast<ZEOColl<T*>*>(it.GetData());
  map.RemoveAll();
}

}  // namespace

// Fills one direction only. A caller that wants both maps to agree also calls ReverseAssoc with
// the same pair.
void ZEOQDPolyCounterparts::Assoc(ZEOCell& cell, ZEOPolyCell& polyCell, ZEOMapOfPtrToPtr& cellMap) {
  QDPOLYTRA("%s %s(T%d) -> PolyCell(T%d)\n", "ZEOQDPolyCounterparts::Assoc", cell.GetTypeName(), cell.GetTag(),
            polyCell.GetCellTag());
  AppendToList(&cell, &polyCell, cellMap);
}

void ZEOQDPolyCounterparts::ReverseAssoc(ZEOPolyCell& polyCell, ZEOCell& cell, ZEOMapOfPtrToPtr& polyCellMap) {
  AppendToList(&polyCell, &cell, polyCellMap);
}

HRESULT ZEOQDPolyCounterparts::FromJournal(const ZEOQDPolyWrappingOperTopExt& wrapping, ZEOMapOfPtrToPtr& polyCellMap,
                                           ZEOMapOfPtrToPtr& cellMap) {
  // This deletes the old lists, so both maps must be empty or hold lists made here.
  RemoveAll(polyCellMap, cellMap);
  for (ZEOQDPolyWrappingOperandJournalIterator operand(wrapping); !operand.IsEnd(); operand.Next()) {
    for (ZEOQDPolyOperCellJournalIterator it(*operand.GetJournal()); !it.IsEnd(); it.Next()) {
      ZEOCell& cell = it.GetCellJournal().GetInitialCell();
      ZEORawCollPV images;
      it.GetCellJournal().GetImagePolyCells(images, 0, 0);
      QDPOLYTRA("%s %s(%d) has %d images\n", "ZEOQDPolyCounterparts::FromJournal", cell.GetTypeName(), cell.GetTag(),
                images.Size());
      for (void* image : images) {
        ReverseAssoc(*static_cast<ZEOPolyCell*>(image), cell, polyCellMap);
        Assoc(cell, *static_cast<ZEOPolyCell*>(image), cellMap);
      }
    }
  }
  return S_OK;
}

void ZEOQDPolyCounterparts::FromMap(const ZEOMapOfPtrToPtr& cells, ZEOMapOfPtrToPtr& polyCellMap,
                                    ZEOMapOfPtrToPtr& cellMap) {
  RemoveAll(polyCellMap, cellMap);
  for (ZEOMapOfPtrToPtr::Iterator it(cells); !it.End(); ++it) {
    auto* cell = ZEOKVXCast<ZEOCell>(static_cast<ZEOIKVXObject*>(it.GetData()));
    // Values that aren't cells are passed over and appear in neither map.
    if (!cell) continue;
    ReverseAssoc(*static_cast<ZEOPolyCell*>(it.GetKey()), *cell, polyCellMap);
    Assoc(*cell, *static_cast<ZEOPolyCell*>(it.GetKey()), cellMap);
  }
}

void ZEOQDPolyCounterparts::RemapCells(const ZEOMapOfPtrToPtr& newCells, ZEOMapOfPtrToPtr& polyCellMap,
                                       ZEOMapOfPtrToPtr& cellMap) {
  for (ZEOMapOfPtrToPtr::Iterator it(polyCellMap); !it.End(); ++it) {
    auto& cells = *static_cast<ZEOListPtrZEOCell*>(it.GetData());
    for (ZEOCell*& cell : cells) cell = static_cast<ZEOCell*>(newCells.Get(cell));
    cells.RemoveNulls();
  }

  // The keys change, so the lists go into a second map while the iterator still runs over the
  // first.
  ZEOMapOfPtrToPtr remapped;
  for (ZEOMapOfPtrToPtr::Iterator it(cellMap); !it.End(); ++it) {
    void* newCell = newCells.Get(it.GetKey());
    const void* cell = newCell ? newCell : it.GetKey();
    auto* polyCells = static_cast<ZEOListPtrZEOPolyCell*>(it.GetData());
    ZEOListPtrZEOPolyCell* known = nullptr;
    if (remapped.Locate(cell, known)) {
      // Several old cells may become the same new one. If a with p and b with q both turn into c,
      // then c gets p and q, and the list left over is deleted.
      known->Append(*polyCells);
      delete polyCells;
    } else {
      remapped.Insert(cell, polyCells);
    }
  }
  cellMap = remapped;
}

void ZEOQDPolyCounterparts::RemoveAll(ZEOMapOfPtrToPtr& polyCellMap, ZEOMapOfPtrToPtr& cellMap) {
  DeleteLists<ZEOCell>(polyCellMap);
  DeleteLists<ZEOPolyCell>(cellMap);
}
