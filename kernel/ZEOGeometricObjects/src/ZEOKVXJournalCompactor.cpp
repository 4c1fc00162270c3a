#include <algorithm>
#include <set>
#include <span>
#include <tuple>
#include <utility>
#include <vector>

#include "ZEOGeometricObjects/ZEOGeometry.h"
#include "ZEOGeometricObjects/src/ZEOKVXJournalGraph.h"

// Compacts the items of a journal that follow those compacted earlier: rewrites them in their order, without
// intermediate objects. Items that name none stay as they are, except that modifications of the same source are joined.
class ZEOKVXJournalList::Compactor {
  using Compacted = ZEOKVXJournalGraph::Compacted;

 public:
  // The items up to the last one compacted earlier stay as they are.
  Compactor(ZEOKVXJournalList& journal, std::unique_ptr<Compacted> compacted)
      : _Journal(journal),
        _Compacted(std::move(compacted)),
        _Rest(std::move(_Compacted->last ? _Compacted->last->_Next : journal._First)),
        _Graph(_Rest.get()),
        _Modifications(_Graph.GetNbLives()),
        _ModifiedFrom(_Graph.GetNbLives(), ZEOKVXJournalGraph::None),
        _IsReportedDeleted(_Graph.GetNbLives()),
        _IsFollowed(_Graph.GetNbLives()) {}

  void Run() {
    _Journal._Last = _Compacted->last;
    for (int number = 0; _Rest; ++number) {
      std::unique_ptr<ZEOKVXJournal> item = std::move(_Rest);
      _Rest = std::move(item->_Next);
      if (Stays(number, *item)) {
        _Journal.Append(std::move(item));
      } else {
        _Dropped.push_back(std::move(item));
      }
    }
    if (_HasChanged || !_Dropped.empty() || !_Journal._Graph) {
      _Journal._Graph = std::make_unique<ZEOKVXJournalGraph>();
    }
    FillCompacted();
    _Journal._Graph->compacted = std::move(_Compacted);
  }

  // Returns the state after an earlier run. If an item since then continues from its objects, returns an empty state,
  // so that everything is compacted again.
  static std::unique_ptr<Compacted> TakeCompacted(ZEOKVXJournalList& journal) {
    if (!journal._Graph || !journal._Graph->compacted) return std::make_unique<Compacted>();
    std::unique_ptr<Compacted> compacted = std::move(journal._Graph->compacted);
    const auto isMade = [&](const ZEOGeometry* object) { return compacted->made.Contains(object); };
    const auto isSource = [&](const ZEOGeometry* object) { return compacted->sources.Contains(object); };
    const auto isRemoved = [](const ZEOGeometry* object) { return object->IsRemoved(); };
    bool holds = std::ranges::none_of(compacted->parents, isRemoved);
    const ZEOKVXJournal* item = compacted->last ? compacted->last->_Next.get() : nullptr;
    for (; item && holds; item = item->_Next.get()) {
      holds = std::ranges::none_of(item->_Firsts, isMade) && std::ranges::none_of(item->_Lasts, isMade) &&
              !(IsModification(*item) && std::ranges::any_of(item->_Firsts, isSource));
    }
    return holds ? std::move(compacted) : std::make_unique<Compacted>();
  }

 private:
  using Sources = ZEOKVXJournalGraph::Sources;
  using Info = std::shared_ptr<ZEOKVXJournalInfo>;
  using Statement = std::tuple<int, std::vector<int>, std::vector<int>>;  // type, sources and results

  // Returns whether the item replaces its sources: a modification, subdivision or absorption.
  static bool IsModification(const ZEOKVXJournal& item) {
    return item._Type >= ZEOKVXJournal::Modification && item._Type <= ZEOKVXJournal::Absorption;
  }

  void FillCompacted() {
    _Compacted->last = _Journal._Last;
    for (int life = 0; life < _Graph.GetNbLives(); ++life) {
      const ZEOKVXJournalGraph::Life& made = _Graph.GetLife(life);
      if (!made.isMade && made.hasResults) _Compacted->sources.Insert(made.object);
      if (!made.isMade) continue;
      _Compacted->made.Insert(made.object);
      if (made.hasResults && !_Graph.IsOver(life)) _Compacted->parents.push_back(made.object);
    }
  }

  bool Stays(int number, ZEOKVXJournal& item) {
    if (item._Type == ZEOKVXJournal::Deletion) return LeaveSources(number, item);
    if (NamesIntermediates(number)) {
      Rewrite(number);
      return false;
    }
    const bool isEmpty = item._Firsts.Size() == 0 && item._Lasts.Size() == 0;
    const auto sources = _Graph.GetSources(number), results = _Graph.GetResults(number);
    return !isEmpty && !IsRepeated(item._Type, sources, results, item._Info) && !JoinModification(number, item);
  }

  // Returns whether an earlier item says the same; otherwise stores this statement. Items with an info always stay, as
  // the last info on a chain counts.
  bool IsRepeated(int type, std::span<const int> sources, std::span<const int> results, const Info& info) {
    // An item is new if no other item names one of its results.
    const auto isNamedOnce = [this](int life) {
      return _Graph.GetLife(life).firstMaking == _Graph.GetLife(life).lastMaking;
    };
    if (info || std::ranges::any_of(results, isNamedOnce)) return false;
    const Statement statement(type, {sources.begin(), sources.end()}, {results.begin(), results.end()});
    return !_Told.insert(statement).second;
  }

  // Reduces a deletion to the objects that no item made, and whose life it ended. Returns false if none is left.
  bool LeaveSources(int number, ZEOKVXJournal& item) {
    ZEOListPtrZEOGeometry deleted;
    for (const int source : _Graph.GetSources(number)) {
      const auto& life = _Graph.GetLife(source);
      if (!life.isMade && life.isDeleted && !_IsReportedDeleted[source]) deleted.Append(life.object);
      _IsReportedDeleted[source] = true;
    }
    if (deleted.Size() < item._Firsts.Size()) _HasChanged = true;
    item._Firsts = std::move(deleted);
    return item._Firsts.Size() > 0;
  }

  bool NamesIntermediates(int number) const {
    const auto sources = _Graph.GetSources(number), results = _Graph.GetResults(number);
    return std::any_of(sources.begin(), sources.end(), [this](int life) { return _Graph.IsIntermediate(life); }) ||
           std::any_of(results.begin(), results.end(), [this](int life) { return _Graph.IsOver(life); });
  }

  // Replaces an item by new ones that lead from its lasting sources directly to each of its lasting results.
  void Rewrite(int number) {
    const Sources sources = _Graph.FindLastingSources(number);
    const Sources replaced = sources.areParents ? _Graph.FindReplacedSources(number) : Sources();
    const Info info = sources.informed ? sources.informed->_Info : nullptr;
    for (const int result : _Graph.GetResults(number)) {
      if (_Graph.IsOver(result)) continue;
      Report(sources, result, info);
      ReportReplacement(replaced, result, info);
    }
    ReportVanishedSources(number);
  }

  void Report(const Sources& sources, int result, const Info& info) {
    const bool isSingle = sources.lives.size() == 1;
    if (isSingle && _Graph.GetLife(sources.lives.front()).object == _Graph.GetLife(result).object) {
      AppendItem(ZEOKVXJournal::Keeping, sources, result, info);
    } else if (sources.areParents || AnyLivesOn(sources)) {
      AppendItem(ZEOKVXJournal::Creation, sources, result, info);
    } else if (!isSingle) {
      AppendItem(ZEOKVXJournal::Absorption, sources, result, info);
    } else if (const int source = sources.lives.front(); IsJoinable(source, info)) {
      AddToModification(source, result);
    } else {
      _Modifications[source] = AppendItem(ZEOKVXJournal::Modification, sources, result, info);
      _ModifiedFrom[result] = source;
    }
  }

  // Reports the sources that became the result, if others are only its parents: the creation reported for these doesn't
  // say so.
  void ReportReplacement(const Sources& replaced, int result, const Info& info) {
    if (replaced.lives.empty()) return;
    const bool isSingle = replaced.lives.size() == 1;
    AppendItem(isSingle ? ZEOKVXJournal::Modification : ZEOKVXJournal::Absorption, replaced, result, info);
  }

  // Reports sources as deleted if none of their results is left.
  void ReportVanishedSources(int number) {
    ZEOListPtrZEOGeometry vanished;
    for (const int source : _Graph.GetSources(number)) {
      const auto& life = _Graph.GetLife(source);
      if (life.isMade || !life.isReplaced || life.isDeleted || _IsReportedDeleted[source]) continue;
      if (std::exchange(_IsFollowed[source], true) || !_Graph.FindLasts(source).empty()) continue;
      vanished.Append(life.object);
      _IsReportedDeleted[source] = true;
    }
    if (vanished.Size() > 0) _Journal.ReportDeletion(vanished);
  }

  bool AnyLivesOn(const Sources& sources) const {
    return std::any_of(sources.lives.begin(), sources.lives.end(),
                       [this](int life) { return !_Graph.IsOver(_Graph.GetLatestLife(_Graph.GetLife(life).object)); });
  }

  // Returns null if an earlier item says the same.
  ZEOKVXJournal* AppendItem(int type, const Sources& sources, int result, const Info& info) {
    if (IsRepeated(type, sources.lives, {&result, 1}, info)) return nullptr;
    ZEOKVXJournal& item = _Journal.AppendNew(type, info);
    for (const int source : sources.lives) item._Firsts.Append(_Graph.GetLife(source).object);
    item._Lasts.Append(_Graph.GetLife(result).object);
    return &item;
  }

  // Adds the results of a modification of a single source to an earlier one of the same source. Returns false if there
  // is none.
  bool JoinModification(int number, ZEOKVXJournal& item) {
    const auto sources = _Graph.GetSources(number);
    if (!IsModification(item) || sources.size() != 1 || !_Graph.IsOver(sources[0])) return false;
    const bool joins = IsJoinable(sources[0], item._Info);
    if (!joins) _Modifications[sources[0]] = &item;
    for (const int result : _Graph.GetResults(number)) {
      if (joins) AddToModification(sources[0], result);
      _ModifiedFrom[result] = sources[0];
    }
    return joins;
  }

  bool IsJoinable(int source, const Info& info) const {
    return _Modifications[source] && _Modifications[source]->_Info == info;
  }

  void AddToModification(int source, int result) {
    if (_ModifiedFrom[result] == source) return;
    _ModifiedFrom[result] = source;
    ZEOKVXJournal& item = *_Modifications[source];
    item._Lasts.Append(_Graph.GetLife(result).object);
    item._Type = ZEOKVXJournal::Subdivision;
  }

  ZEOKVXJournalList& _Journal;
  std::unique_ptr<Compacted> _Compacted;
  std::unique_ptr<ZEOKVXJournal> _Rest;        // items not yet processed
  ZEOKVXJournalGraph _Graph;                   // of the items before they are rewritten
  std::vector<ZEOKVXJournal*> _Modifications;  // by life: the item that says what replaced it
  std::vector<int> _ModifiedFrom;              // by life: a source whose modification names it
  std::vector<char> _IsReportedDeleted;        // by life
  std::vector<char> _IsFollowed;               // by life: whether its results have been searched for remaining ones
  std::set<Statement> _Told;                   // by the items so far, if they can be repeated
  std::vector<std::unique_ptr<ZEOKVXJournal>> _Dropped;  // kept because the graph still reads them
  bool _HasChanged = false;
};

// Many operations write to the same journal. Compacting after each of them only costs as much as its own items, unless
// these continue from earlier objects.
void ZEOKVXJournalList::Tass() { Compactor(*this, Compactor::TakeCompacted(*this)).Run(); }
