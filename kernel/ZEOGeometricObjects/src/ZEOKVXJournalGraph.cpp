/*
 * Turns a journal's linked items into arrays addressed by index and searches them in both
 * directions. Update() feeds items to Add(), which stores each item's sources and results as a
 * range of lives in `_Ends` and links the item to those lives. FindLasts() follows uses forwards
 * with `_Way` as its stack; the other searches follow makings backwards through Trace(), with
 * `_Waiting` as theirs. All searches share the marks in the lives, which count only while they
 * equal `_Walk`, so one search must end before the next begins.
 */
#include "ZEOGeometricObjects/src/ZEOKVXJournalGraph.h"

#include <algorithm>

#include "ZEOGeometricObjects/ZEOGeometry.h"

// `firstItem` counts only while the graph is empty. Later calls go on from the last item added,
// which must therefore still exist.
void ZEOKVXJournalGraph::Update(const ZEOKVXJournal* firstItem) {
  const ZEOKVXJournal* item = _Items.empty() ? firstItem : _Items.back().journal->_Next.get();
  for (; item; item = item->_Next.get()) Add(*item);
}

// The flags that end a life are set last. So an object named on both sides of an item, if its life
// wasn't over before, has one life on both and is seen as kept; were it ended first, its result
// would start a new life.
void ZEOKVXJournalGraph::Add(const ZEOKVXJournal& journal) {
  const int item = static_cast<int>(_Items.size());
  const int sources = static_cast<int>(_Ends.size());
  for (ZEOGeometry* object : journal._Firsts) {
    const int known = GetLatestLife(object);
    const int life = known != None ? known : StartLife(object);
    AddLink(_Lives[life].firstUse, _Lives[life].lastUse, item);
    _Ends.push_back(life);
  }

  const int results = static_cast<int>(_Ends.size());
  for (ZEOGeometry* object : journal._Lasts) {
    int life = GetLatestLife(object);
    if (life == None || _Lives[life].isReplaced || _Lives[life].isDeleted) life = StartLife(object);
    const int lastUse = _Lives[life].lastUse;
    if (lastUse != None && _Links[lastUse].item == item) {
      _Lives[life].keptBy = item;
    } else {
      _Lives[life].isMade = true;
    }
    AddLink(_Lives[life].firstMaking, _Lives[life].lastMaking, item);
    _Ends.push_back(life);
  }
  const int end = static_cast<int>(_Ends.size());
  _Items.push_back({&journal, sources, results, end});

  const bool sourcesLiveOn = journal._Type == ZEOKVXJournal::Creation || journal._Type == ZEOKVXJournal::Keeping;
  for (const int source : GetSources(item)) {
    Life& life = _Lives[source];
    const bool isKept = life.keptBy == item;
    // A kept object isn't its own result: A to A leaves hasResults false (1 > 1), A to A and B
    // sets it (2 > 1).
    if (end - results > (isKept ? 1 : 0)) life.hasResults = true;
    if (isKept || sourcesLiveOn || life.isReplaced) continue;
    (journal._Type == ZEOKVXJournal::Deletion ? life.isDeleted : life.isReplaced) = true;
  }
}

int ZEOKVXJournalGraph::StartLife(ZEOGeometry* object) {
  const int life = GetNbLives();
  _FirstLives.Insert(object, life);  // keeps an existing entry
  const int firstLife = _FirstLives.Get(object);
  _Lives.push_back({.object = object, .firstLife = firstLife});
  _Lives[firstLife].latestLife = life;
  return life;
}

// Each life has one list of uses and one of makings inside `_Links`, chained by index because the
// vector moves as it grows.
void ZEOKVXJournalGraph::AddLink(int& first, int& last, int item) {
  const int link = static_cast<int>(_Links.size());
  _Links.push_back({item, None});
  (last == None ? first : _Links[last].next) = link;
  last = link;
}

int ZEOKVXJournalGraph::GetFirstLife(const ZEOGeometry* object) const {
  int life = None;
  _FirstLives.Locate(object, life);
  return life;
}

int ZEOKVXJournalGraph::GetLatestLife(const ZEOGeometry* object) const {
  const int first = GetFirstLife(object);
  return first == None ? None : _Lives[first].latestLife;
}

bool ZEOKVXJournalGraph::IsOver(int number) const {
  const Life& life = _Lives[number];
  // The object itself is asked each time, so a life can be over without a new item saying so.
  return life.isReplaced || life.isDeleted || (life.hasResults && life.object->IsRemoved());
}

std::span<const int> ZEOKVXJournalGraph::GetSources(int item) const {
  return {_Ends.data() + _Items[item].sources, _Ends.data() + _Items[item].results};
}

std::span<const int> ZEOKVXJournalGraph::GetResults(int item) const {
  return {_Ends.data() + _Items[item].results, _Ends.data() + _Items[item].end};
}

// Depth-first search with an explicit stack, as chains may be long.
const std::vector<ZEOKVXJournalGraph::End>& ZEOKVXJournalGraph::FindLasts(int start) {
  ++_Walk;
  _Lasts.clear();
  Enter(start, nullptr);
  while (!_Way.empty()) {
    Step& step = _Way.back();
    if (step.use == None) {
      Leave();
      continue;
    }
    const Item& item = _Items[_Links[step.use].item];
    // A new step has None here, so the maximum takes it to the first result. After results that
    // end at 3, an item with results from 5 takes it to 5; a second link to the same item finds it
    // at the end already and is passed over.
    step.result = std::max(step.result, item.results);  // uses and their results are in the order of the items
    if (step.result == item.end) {
      step.use = _Links[step.use].next;
      continue;
    }
    const int result = _Ends[step.result++];
    if (result == step.life) continue;
    // Each life is entered once per search, so cycles end. One that is still on the path has
    // leadsOn false and adds nothing.
    if (_Lives[result].visit == _Walk) {
      NoteResult(step, result);
    } else {
      // Enter() may move the steps in memory, so `step` must not be used after it.
      Enter(result, item.journal->_Info ? item.journal : step.informed);
    }
  }
  std::sort(_Lasts.begin(), _Lasts.end(), [](const End& a, const End& b) { return a.life < b.life; });
  std::erase_if(_Lasts, [this](const End& end) { return !MarkAsReturned(end.life); });
  return _Lasts;
}

void ZEOKVXJournalGraph::Enter(int life, const ZEOKVXJournal* informed) {
  _Lives[life].visit = _Walk;
  _Lives[life].leadsOn = false;
  _Way.push_back({life, informed, _Lives[life].firstUse, None});
}

// A living object is an end of the chain if it was kept, or if no object of its own kind came from it: an edge created
// on a face doesn't replace the face.
void ZEOKVXJournalGraph::Leave() {
  const Step step = _Way.back();
  _Way.pop_back();
  Life& life = _Lives[step.life];
  // The start is returned only if it was kept, so the answer is empty if nothing living came from
  // it.
  const bool isStart = _Way.empty();
  const bool isEnd = !IsOver(step.life) && (life.keptBy != None || (!isStart && !step.isContinued));
  if (isEnd) _Lasts.push_back({step.life, step.informed});
  life.leadsOn = isEnd || step.leadsOn;
  if (!isStart) NoteResult(_Way.back(), step.life);
}

void ZEOKVXJournalGraph::NoteResult(Step& step, int result) const {
  if (!_Lives[result].leadsOn) return;
  step.leadsOn = true;
  if (_Lives[result].object->GetKind() == _Lives[step.life].object->GetKind()) step.isContinued = true;
}

// The three methods that return Sources share `_Firsts`, and the next backward search, IsCreated()
// included, overwrites it. Copy it to keep it.
const ZEOKVXJournalGraph::Sources& ZEOKVXJournalGraph::FindFirsts(int life) {
  StartTracing();
  _Waiting.push_back(life);
  Trace(true);
  return _Firsts;
}

// If one item modifies A to B and the next B to C, B is intermediate, so the lasting source of the
// second item is A.
const ZEOKVXJournalGraph::Sources& ZEOKVXJournalGraph::FindLastingSources(int item) {
  StartTracing();
  AddSources(item);
  std::reverse(_Waiting.begin(), _Waiting.end());
  Trace(false);
  return _Firsts;
}

const ZEOKVXJournalGraph::Sources& ZEOKVXJournalGraph::FindReplacedSources(int item) {
  StartTracing();
  if (!IsCreation(item)) AddSources(item);
  std::reverse(_Waiting.begin(), _Waiting.end());
  Trace(false, false);
  std::erase_if(_Firsts.lives, [this](int life) { return !_Lives[life].isReplaced; });
  return _Firsts;
}

// Begins with the makings, as Trace() wouldn't go on from a life that isn't over. An item without
// sources counts as a creation too.
bool ZEOKVXJournalGraph::IsCreated(int life) {
  StartTracing();
  _Lives[life].visit = _Walk;
  AddMakings(life, true);
  Trace(false);
  return _Firsts.areParents;
}

void ZEOKVXJournalGraph::StartTracing() {
  ++_Walk;
  _Firsts = {std::move(_Firsts.lives), nullptr, false};
  _Firsts.lives.clear();
}

// Searches backwards from the waiting lives, depth first: through all objects, or only through intermediate ones.
void ZEOKVXJournalGraph::Trace(bool throughLiving, bool throughCreations) {
  while (!_Waiting.empty()) {
    const int life = _Waiting.back();
    _Waiting.pop_back();
    if (_Lives[life].visit == _Walk) continue;
    _Lives[life].visit = _Walk;
    const bool goesOn = throughLiving || IsIntermediate(life);
    // A search through living objects stops only at lives that no item made; the other also
    // returns made ones that still live.
    if ((!goesOn || !_Lives[life].isMade) && MarkAsReturned(life)) _Firsts.lives.push_back(life);
    if (goesOn) AddMakings(life, throughCreations);
  }
}

void ZEOKVXJournalGraph::AddMakings(int life, bool throughCreations) {
  const auto size = static_cast<std::ptrdiff_t>(_Waiting.size());
  for (int making = _Lives[life].firstMaking; making != None; making = _Links[making].next) {
    if (throughCreations || !IsCreation(_Links[making].item)) AddSources(_Links[making].item);
  }
  std::reverse(_Waiting.begin() + size, _Waiting.end());  // so that the first one is processed first
}

void ZEOKVXJournalGraph::AddSources(int item) {
  const ZEOKVXJournal* journal = _Items[item].journal;
  const std::span<const int> sources = GetSources(item);
  // The search goes backwards, so the first info met is the last one on its chain.
  if (!_Firsts.informed && journal->_Info) _Firsts.informed = journal;
  if (journal->_Type == ZEOKVXJournal::Creation || sources.empty()) _Firsts.areParents = true;
  _Waiting.insert(_Waiting.end(), sources.begin(), sources.end());
}

// Returns whether the object hasn't been returned by this search yet, whatever its lives, and marks it as returned.
bool ZEOKVXJournalGraph::MarkAsReturned(int life) {
  Life& first = _Lives[_Lives[life].firstLife];
  if (first.answer == _Walk) return false;
  first.answer = _Walk;
  return true;
}
