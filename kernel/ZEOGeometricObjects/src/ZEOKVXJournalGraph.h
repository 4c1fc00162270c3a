#pragma once

#include <memory>
#include <span>
#include <vector>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// The items of a journal as a graph, for questions about the history of an object.
//
// An object lives from the item that makes it, or from the start, to the item that replaces or deletes it; made again,
// it starts another life. Items lead from lives to lives. Lives and items are numbered in the order of the journal.
class ZEOKVXJournalGraph {
 public:
  static constexpr int None = -1;

  struct Life {
    ZEOGeometry* object;
    int firstLife;          // Of the same object.
    int latestLife = None;  // Of the same object; only the first life knows it.
    int firstUse = None;    // Links to the items that name the object as a source,
    int lastUse = None;
    int firstMaking = None;  // and to those that name it as a result.
    int lastMaking = None;
    int keptBy = None;    // The last item that names it as both.
    bool isMade = false;  // From other objects or from nothing.
    bool hasResults = false;
    bool isReplaced = false;
    bool isDeleted = false;
    // Marks of the walks through the graph.
    bool leadsOn = false;
    int visit = None;
    int answer = None;  // Only in the first life.
  };

  // A life at the end of a chain, with the item that carries the last info on the chain.
  struct End {
    int life;
    const ZEOKVXJournal* informed;
  };
  struct Sources {
    std::vector<int> lives;
    const ZEOKVXJournal* informed;
    bool areParents;  // A creation lies on the way: they did not become the result themselves.
  };

  // Items that were compacted. They need not be looked at again as long as nothing that they made goes on, and nothing
  // from which they made something is replaced.
  struct Compacted {
    ZEOKVXJournal* last = nullptr;            // Null: none.
    ZEOSetOfPtr made;                         // All that they made,
    std::vector<const ZEOGeometry*> parents;  // and of that what others came from: intermediate once it is removed.
    ZEOSetOfPtr sources;                      // What they did not make, but something came from.
  };

  ZEOKVXJournalGraph() = default;
  explicit ZEOKVXJournalGraph(const ZEOKVXJournal* firstItem) { Update(firstItem); }

  // Takes in the items that follow the last one taken in.
  void Update(const ZEOKVXJournal* firstItem);

  int GetNbLives() const { return static_cast<int>(_Lives.size()); }
  const Life& GetLife(int life) const { return _Lives[life]; }
  int GetFirstLife(const ZEOGeometry* object) const;
  int GetLatestLife(const ZEOGeometry* object) const;
  // Replaced, deleted, or gone from its factory after others came from it.
  bool IsOver(int life) const;
  // An item made it, and it is over.
  bool IsIntermediate(int life) const { return _Lives[life].isMade && IsOver(life); }

  std::span<const int> GetSources(int item) const;
  std::span<const int> GetResults(int item) const;

  // The living ends of all chains that start with the life, in the order of the journal.
  const std::vector<End>& FindLasts(int life);
  // The starts of all chains to the life; a chain from nothing has none.
  const Sources& FindFirsts(int life);
  // The sources of an item, with those of intermediate objects in their place.
  const Sources& FindLastingSources(int item);
  // Those of them that became its results, without a creation on the way.
  const Sources& FindReplacedSources(int item);
  // Made by a creation, or from what a creation made when only intermediate objects lie between.
  bool IsCreated(int life);

  // Stays until an item is changed or removed; null before the first time.
  std::unique_ptr<Compacted> compacted;

 private:
  struct Item {
    const ZEOKVXJournal* journal;
    int sources, results, end;  // Where its lives stand in _Ends: first the sources, then the results.
  };
  struct Link {
    int item;
    int next;
  };
  // A life on the way of a walk to the lasts.
  struct Step {
    int life;
    const ZEOKVXJournal* informed;
    int use;                   // The link that the walk follows now,
    int result;                // and the place of the next result in _Ends.
    bool leadsOn = false;      // There is a living end behind it,
    bool isContinued = false;  // behind a result of its own kind.
  };

  void Add(const ZEOKVXJournal& journal);
  int StartLife(ZEOGeometry* object);
  void AddLink(int& first, int& last, int item);

  void Enter(int life, const ZEOKVXJournal* informed);
  void Leave();
  void NoteResult(Step& step, int result) const;

  bool IsCreation(int item) const { return _Items[item].journal->_Type == ZEOKVXJournal::Creation; }
  void StartTracing();
  void Trace(bool throughLiving, bool throughCreations = true);
  void AddMakings(int life, bool throughCreations);
  void AddSources(int item);
  bool Answer(int life);

  std::vector<Life> _Lives;
  std::vector<Item> _Items;
  std::vector<int> _Ends;
  std::vector<Link> _Links;
  ZEOMapOfPtrToInt _FirstLives;

  int _Walk = 0;
  std::vector<Step> _Way;
  std::vector<End> _Lasts;
  std::vector<int> _Waiting;
  Sources _Firsts;
};
