/*
 * Records what operations did to geometries, as a chain of items with objects before and after,
 * and answers questions on their history. Reports and copies are appended through AppendNew and
 * Append. Queries go through GetGraph, which brings a cached graph up to date with the chain
 * before it is read. ForgetObjects and RemoveItem change items that the graph may have taken in
 * already, so they drop it and the next query builds it anew.
 */
#include "ZEOGeometricObjects/ZEOKVXJournal.h"

#include "ZEOGeometricObjects/ZEOGeometry.h"
#include "ZEOGeometricObjects/src/ZEOKVXJournalGraph.h"
#include "ZEOMathStream/ZEOKVXOutput.h"

namespace {

// Later code such as DumpObjects uses the objects without testing them. A null in a report is thus
// dropped, and reporting the creation of null leaves an item without results.
ZEOListPtrZEOGeometry WithoutNulls(const ZEOListPtrZEOGeometry& objects) {
  ZEOListPtrZEOGeometry kept = objects;
  kept.RemoveNulls();
  return kept;
}

void DumpObjects(ZEOKVXOutput& out, const ZEOListPtrZEOGeometry& objects) {
  for (const ZEOGeometry* object : objects) out << " " << object->GetTypeName() << "#" << object->GetTag();
}

}  // namespace

void ZEOKVXJournal::GetFirstObjs(ZEOListPtrZEOGeometry& objects) const { objects = _Firsts; }

void ZEOKVXJournal::GetLastObjs(ZEOListPtrZEOGeometry& objects) const { objects = _Lasts; }

ZEOKVXJournalList::ZEOKVXJournalList(ZEOSoftwareConfiguration*, ZEOKVXJournalList*) {}

ZEOKVXJournalList::~ZEOKVXJournalList() {
  while (_First) _First = std::move(_First->_Next);  // one by one, as each item owns the next: no deep recursion
}

// An item is owned by the one before it, or by the list if it is first; the links back are plain
// pointers.
ZEOKVXJournal& ZEOKVXJournalList::Append(std::unique_ptr<ZEOKVXJournal> item) {
  item->_Owner = this;
  item->_Previous = _Last;
  // Choosing the slot by reference covers the empty list without a separate branch. _Last may
  // change only after the slot and the link back have been set from it.
  std::unique_ptr<ZEOKVXJournal>& place = _Last ? _Last->_Next : _First;
  place = std::move(item);
  _Last = place.get();
  return *_Last;
}

ZEOKVXJournal& ZEOKVXJournalList::AppendNew(int type, const std::shared_ptr<ZEOKVXJournalInfo>& info) {
  ZEOKVXJournal& item = Append(std::make_unique<ZEOKVXJournal>());
  item._Type = type;
  item._Info = info;
  return item;
}

HRESULT ZEOKVXJournalList::Report(int type, const ZEOListPtrZEOGeometry& firsts, const ZEOListPtrZEOGeometry& lasts,
                                  ZEOKVXJournalInfo* info) {
  // Takes ownership of the info, so the same plain pointer must not be reported twice. Copied
  // items share it instead.
  ZEOKVXJournal& item = AppendNew(type, std::shared_ptr<ZEOKVXJournalInfo>(info));
  item._Firsts = WithoutNulls(firsts);
  item._Lasts = WithoutNulls(lasts);
  return S_OK;
}

HRESULT ZEOKVXJournalList::ReportCreation(const ZEOListPtrZEOGeometry& parents, ZEOGeometry* created,
                                          ZEOKVXJournalInfo* info) {
  return Report(ZEOKVXJournal::Creation, parents, {created}, info);
}

// Having the object on both sides shows that it goes on unchanged.
HRESULT ZEOKVXJournalList::ReportKeeping(ZEOGeometry* kept) { return Report(ZEOKVXJournal::Keeping, {kept}, {kept}); }

HRESULT ZEOKVXJournalList::ReportDeletion(const ZEOListPtrZEOGeometry& deleted, ZEOKVXJournalInfo* info) {
  return Report(ZEOKVXJournal::Deletion, deleted, {}, info);
}

HRESULT ZEOKVXJournalList::ReportDeletion(ZEOGeometry* deleted, ZEOKVXJournalInfo* info) {
  return Report(ZEOKVXJournal::Deletion, {deleted}, {}, info);
}

HRESULT ZEOKVXJournalList::InsertJournal(ZEOKVXJournalList* other) {
  // A journal can be inserted once; the flag set below makes another attempt answer S_FALSE.
  if (!other || other == this || other->_IsInserted) return S_FALSE;
  InsertCopy(*other);
  other->_IsInserted = 1;
  _Inserted.emplace_back(other);
  return S_OK;
}

HRESULT ZEOKVXJournalList::InsertCopy(const ZEOKVXJournalList& other) {
  const ZEOKVXJournal* last = other._Last;  // stops there, as a journal may be copied into itself
  // With three items copied into their own journal, the chain grows to six, and the walk ends at
  // the old third item instead of following the copies.
  for (const ZEOKVXJournal* item = other._First.get(); item; item = item == last ? nullptr : item->_Next.get()) {
    ZEOKVXJournal& copy = AppendNew(item->_Type, item->_Info);
    copy._Firsts = item->_Firsts;
    copy._Lasts = item->_Lasts;
  }
  return S_OK;
}

// Adds to what the target already holds; nothing there is replaced.
HRESULT ZEOKVXJournalList::Duplicate(ZEOKVXJournalList& target, int) const { return target.InsertCopy(*this); }

ZEOKVXJournalGraph& ZEOKVXJournalList::GetGraph() const {
  if (!_Graph) _Graph = std::make_unique<ZEOKVXJournalGraph>();
  // The update runs at each query, so items appended since the last one are seen. It also means
  // that const queries change the cached graph.
  _Graph->Update(_First.get());
  return *_Graph;
}

namespace {

bool AnswersItself(int request) { return request == ZEOKVXJournal::OrItself || request == 2; }

}  // namespace

ZEOListPtrZEOGeometry ZEOKVXJournalList::GetFirsts(const ZEOGeometry& object, int request) const {
  ZEOListPtrZEOGeometry firsts;
  // The status is dropped here: an empty list is the sign that nothing was found.
  FindFirsts(&object, firsts, request);
  return firsts;
}

ZEOListPtrZEOGeometry ZEOKVXJournalList::GetLasts(const ZEOGeometry& object, int request) const {
  ZEOListPtrZEOGeometry lasts;
  FindLasts(&object, lasts, request);
  return lasts;
}

HRESULT ZEOKVXJournalList::FindFirsts(const ZEOGeometry* object, ZEOListPtrZEOGeometry& firsts, int request) const {
  firsts.RemoveAll();
  if (!object) return S_FALSE;
  ZEOKVXJournalGraph& graph = GetGraph();
  // Looking back starts at the latest life of the object in the journal, whereas FindLasts looks
  // forward from its first.
  const int life = graph.GetLatestLife(object);
  const bool isMade = life != ZEOKVXJournalGraph::None && graph.GetLife(life).isMade;
  // The graph is asked only if the journal made or kept the object. Otherwise it has no origin to
  // look up.
  if (isMade || (life != ZEOKVXJournalGraph::None && graph.GetLife(life).keptBy != ZEOKVXJournalGraph::None)) {
    for (const int first : graph.FindFirsts(life).lives) firsts.Append(graph.GetLife(first).object);
  }
  // If no origin was found, ItselfWithoutOrigin answers the object in any case. The other requests
  // do so only if the journal didn't make it, so an object created without parents gives an empty
  // list for OrItself.
  const bool answersItself = request == ZEOKVXJournal::ItselfWithoutOrigin || (!isMade && AnswersItself(request));
  if (firsts.Size() == 0 && answersItself) firsts.Append(const_cast<ZEOGeometry*>(object));
  return firsts.Size() > 0 ? S_OK : S_FALSE;
}

HRESULT ZEOKVXJournalList::FindLasts(const ZEOGeometry* object, ZEOListPtrZEOGeometry& lasts, int request,
                                     ZEORawCollPV* infos) const {
  lasts.RemoveAll();
  if (infos) infos->RemoveAll();
  if (!object) return S_FALSE;
  // Both lists grow together, so entry k of infos belongs to entry k of lasts, with null where
  // there is no info.
  const auto answer = [&](ZEOGeometry* last, const ZEOKVXJournal* informed) {
    lasts.Append(last);
    if (infos) infos->Append(informed ? informed->GetInfo() : nullptr);
  };
  ZEOKVXJournalGraph& graph = GetGraph();
  const int life = graph.GetFirstLife(object);
  if (life != ZEOKVXJournalGraph::None) {
    for (const auto& end : graph.FindLasts(life)) answer(graph.GetLife(end.life).object, end.informed);
  }
  // An object unknown to the journal counts as living on. One whose latest life is over must not
  // be given as its own result.
  const bool livesOn = life == ZEOKVXJournalGraph::None || !graph.IsOver(graph.GetLatestLife(object));
  const bool answersItself = livesOn && (request == ZEOKVXJournal::ItselfWithoutOrigin || AnswersItself(request));
  if (lasts.Size() == 0 && answersItself) answer(const_cast<ZEOGeometry*>(object), nullptr);
  return lasts.Size() > 0 ? S_OK : S_FALSE;
}

unsigned char ZEOKVXJournalList::IsDeleted(const ZEOGeometry* object) const {
  ZEOKVXJournalGraph& graph = GetGraph();
  const int life = graph.GetLatestLife(object);
  if (life == ZEOKVXJournalGraph::None) return 0;
  if (graph.GetLife(life).isDeleted) return 1;
  // Being replaced amounts to deletion if nothing is left at the end: when A became B and B was
  // deleted, the graph finds no lasts for A.
  return graph.GetLife(life).isReplaced && graph.FindLasts(life).empty();
}

unsigned char ZEOKVXJournalList::TrackObjectCreation(const ZEOGeometry* object) const {
  ZEOKVXJournalGraph& graph = GetGraph();
  const int life = graph.GetLatestLife(object);
  return life != ZEOKVXJournalGraph::None && graph.IsCreated(life);
}

void ZEOKVXJournalList::ForgetObjects(const ZEOListPtrZEOGeometry& objects) {
  ZEOSetOfPtr forgotten;
  for (const ZEOGeometry* object : objects) forgotten.Insert(object);
  for (ZEOKVXJournal* item = _First.get(); item; item = item->_Next.get()) {
    // Objects are taken out of deletion items alone; other items keep theirs. A deletion item that
    // becomes empty stays in the chain.
    if (item->_Type != ZEOKVXJournal::Deletion) continue;
    ZEOListPtrZEOGeometry deleted;
    for (ZEOGeometry* object : item->_Firsts) {
      if (!forgotten.Contains(object)) deleted.Append(object);
    }
    item->_Firsts = std::move(deleted);
  }
  _Graph.reset();
}

ZEOKVXJournal* ZEOKVXJournalList::Next(const ZEOKVXJournal* previous) const {
  // Null asks for the first item. Together with the return value of RemoveItem this lets a loop go
  // on after a removal, even of the first item.
  return previous ? previous->_Next.get() : _First.get();
}

ZEOKVXJournal* ZEOKVXJournalList::RemoveItem(ZEOKVXJournal* item) {
  // An item of another journal is refused, as its links belong to a different chain.
  if (!item || item->_Owner != this) return nullptr;
  ZEOKVXJournal* previous = item->_Previous;
  std::unique_ptr<ZEOKVXJournal>& place = previous ? previous->_Next : _First;
  // Holds the item until the end of the method. Its successor is moved out first, as destroying
  // the item would otherwise destroy the rest of the chain with it.
  const std::unique_ptr<ZEOKVXJournal> removed = std::move(place);
  place = std::move(removed->_Next);
  (place ? place->_Previous : _Last) = previous;
  _Graph.reset();
  return previous;
}

void ZEOKVXJournalList::Dump(ZEOKVXOutput& out, int level) const {
  // Indexed by the distance from Creation, so the order must follow the type values. Types outside
  // the six are printed as Unknown.
  static const char* const names[] = {"Creation", "Keeping", "Modification", "Subdivision", "Absorption", "Deletion"};
  for (const ZEOKVXJournal* item = _First.get(); item; item = item->_Next.get()) {
    // Two spaces per level, then for example "Creation: ZEOLine#4 -> ZEOEdge#9 (info 2)".
    for (int k = 0; k < level; ++k) out << "  ";
    const int type = item->_Type - ZEOKVXJournal::Creation;
    out << (type >= 0 && type < 6 ? names[type] : "Unknown") << ":";
    DumpObjects(out, item->_Firsts);
    out << " ->";
    DumpObjects(out, item->_Lasts);
    if (item->_Info) out << " (info " << item->_Info->GetNumber() << ")";
    out << "\n";
  }
}
