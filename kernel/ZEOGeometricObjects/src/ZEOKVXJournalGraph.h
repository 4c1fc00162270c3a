#pragma once

#include <memory>
#include <span>
#include <vector>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

// The items of a journal as a graph, for queries about the history of an object.
//
// A life of an object begins with the item that makes it, or with the journal, and ends with the item that replaces or
// deletes it. If the object is made again, a new life begins. Items lead from lives to lives. Lives and items are
// numbered in the order of the journal.
class ZEOKVXJournalGraph {
 public:
  static constexpr int None = -1;

  struct Life {
    ZEOGeometry* object;
    int firstLife;          // the first life of the same object
    int latestLife = None;  // the latest life of the same object; only set in its first life
    int firstUse = None;    // links to the items that name the object as a source
    int lastUse = None;
    int firstMaking = None;  // links to the items that name it as a result
    int lastMaking = None;
    int keptBy = None;    // the last item that names it as both
    bool isMade = false;  // an item makes the object, from others or from nothing
    bool hasResults = false;
    bool isReplaced = false;
    bool isDeleted = false;
    // Marks of the searches through the graph.
    bool leadsOn = false;
    int visit = None;
    int answer = None;  // only set in the first life
  };

  // A life at the end of a chain, with the item that has the last info on that chain.
  struct End {
    int life;
    const ZEOKVXJournal* informed;
  };
  struct Sources {
    std::vector<int> lives;
    const ZEOKVXJournal* informed;
    bool areParents;  // there is a creation in between: the sources didn't become the result themselves
  };

  // Items that were compacted. They needn't be processed again as long as later items don't continue from anything that
  // they made, nor replace anything from which they made something.
  struct Compacted {
    ZEOKVXJournal* last = nullptr;  // null if there are none
    ZEOSetOfPtr made;               // everything that they made
    // Objects that the items made and from which others came. Once they are removed, they are intermediate.
    std::vector<const ZEOGeometry*> parents;
    // Objects that the items didn't make, but from which others came.
    ZEOSetOfPtr sources;
  };

  ZEOKVXJournalGraph() = default;
  explicit ZEOKVXJournalGraph(const ZEOKVXJournal* firstItem) { Update(firstItem); }

  // Adds the items that follow the last one added.
  void Update(const ZEOKVXJournal* firstItem);

  int GetNbLives() const { return static_cast<int>(_Lives.size()); }
  const Life& GetLife(int life) const { return _Lives[life]; }
  int GetFirstLife(const ZEOGeometry* object) const;
  int GetLatestLife(const ZEOGeometry* object) const;
  // Returns whether the object was replaced, deleted, or removed from its factory after others came from it.
  bool IsOver(int life) const;
  // Returns whether an item made it, and its life is over.
  bool IsIntermediate(int life) const { return _Lives[life].isMade && IsOver(life); }

  std::span<const int> GetSources(int item) const;
  std::span<const int> GetResults(int item) const;

  // Finds the living ends of all chains that start with this life, in the order of the journal.
  const std::vector<End>& FindLasts(int life);
  // Finds the starts of all chains that lead to this life. A chain that starts from nothing has none.
  const Sources& FindFirsts(int life);
  // Returns the sources of an item, with intermediate objects replaced by their own sources.
  const Sources& FindLastingSources(int item);
  // Returns those of the lasting sources that became results of the item, without a creation in between.
  const Sources& FindReplacedSources(int item);
  // Returns whether a creation made it, either directly or with only intermediate objects in between.
  bool IsCreated(int life);

  // Kept until an item is changed or removed; null before the first compaction.
  std::unique_ptr<Compacted> compacted;

 private:
  struct Item {
    const ZEOKVXJournal* journal;
    int sources, results, end;  // ranges in `_Ends`: its sources, followed by its results
  };
  struct Link {
    int item;
    int next;
  };
  // A life on the current path of `FindLasts`.
  struct Step {
    int life;
    const ZEOKVXJournal* informed;
    int use;                   // the link that is being followed
    int result;                // position of the next result in `_Ends`
    bool leadsOn = false;      // whether a living end was found behind it
    bool isContinued = false;  // whether such an end lies behind a result of its own kind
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
  bool MarkAsReturned(int life);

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
