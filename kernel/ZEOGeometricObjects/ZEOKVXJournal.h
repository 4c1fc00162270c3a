#pragma once

#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOKVXOutput;
class ZEOSoftwareConfiguration;

// A number that an operator attaches to an item, for readers of the journal.
class ZEO_KERNEL_API ZEOKVXJournalInfo {
 public:
  explicit ZEOKVXJournalInfo(int number) : _Number(number) {}
  int GetNumber() const { return _Number; }

 private:
  int _Number;
};

// One item of a journal: what became of its first objects (sources), and where its last objects (results) come from. An
// object on both sides is kept.
class ZEO_KERNEL_API ZEOKVXJournal {
 public:
  enum Type {
    // Creates usually one result from any number of sources, even none; the sources remain.
    Creation = 21,
    Keeping = 22,       // an object stays unchanged: it is first and last object
    Modification = 23,  // one becomes another
    Subdivision = 24,   // one becomes several
    Absorption = 25,    // several become one
    Deletion = 26       // has only first objects
  };

  // What a query returns for an object if no item reports its origin, or what it became.
  enum Request {
    OrItself = 0,            // the object itself, unless it was created from nothing; 2 is the same
    OnlyTold = 1,            // nothing
    WithInfos = 4,           // nothing; for queries with infos, which are parallel to the last objects
    ItselfWithoutOrigin = 5  // the object itself, even if it was created from nothing
  };

  // The type as given by the writer, whatever the numbers of objects.
  int GetType() const { return _Type; }

  void GetFirstObjs(ZEOListPtrZEOGeometry& objects) const;
  void GetLastObjs(ZEOListPtrZEOGeometry& objects) const;
  ZEOKVXJournalInfo* GetInfo() const { return _Info.get(); }

 private:
  friend class ZEOKVXJournalList;
  friend class ZEOKVXJournalGraph;

  ZEOKVXJournalList* _Owner = nullptr;
  ZEOKVXJournal* _Previous = nullptr;
  std::unique_ptr<ZEOKVXJournal> _Next;
  int _Type = Creation;
  ZEOListPtrZEOGeometry _Firsts;
  ZEOListPtrZEOGeometry _Lasts;
  std::shared_ptr<ZEOKVXJournalInfo> _Info;
};

class ZEOKVXJournalGraph;

// The topological journal: what an operation made of its inputs, as a list of items in chronological order. An item
// refers to the state before it: an object that was deleted exists again if a later item makes it.
class ZEO_KERNEL_API ZEOKVXJournalList : public ZEOKVXUnknown {
 public:
  // `parent` isn't used.
  explicit ZEOKVXJournalList(ZEOSoftwareConfiguration* configuration, ZEOKVXJournalList* parent = nullptr);

  // Each function appends one item. Lists may have any length; null entries are left out. The journal deletes the info.
  HRESULT Report(int type, const ZEOListPtrZEOGeometry& firsts, const ZEOListPtrZEOGeometry& lasts,
                 ZEOKVXJournalInfo* info = nullptr);
  HRESULT ReportCreation(const ZEOListPtrZEOGeometry& parents, ZEOGeometry* created, ZEOKVXJournalInfo* info = nullptr);
  HRESULT ReportKeeping(ZEOGeometry* kept);
  HRESULT ReportDeletion(const ZEOListPtrZEOGeometry& deleted, ZEOKVXJournalInfo* info = nullptr);
  HRESULT ReportDeletion(ZEOGeometry* deleted, ZEOKVXJournalInfo* info = nullptr);

  // Appends the items of another journal and takes that journal over: it can still be read until this one is deleted.
  // Returns 1 for null, for this journal itself, and for a journal that was inserted before.
  HRESULT InsertJournal(ZEOKVXJournalList* other);
  // Appends the items of another journal without taking it over.
  HRESULT InsertCopy(const ZEOKVXJournalList& other);
  HRESULT Duplicate(ZEOKVXJournalList& target, int mode = 1) const;

  // Return the origin of an object (`GetFirsts`), and what became of it (`GetLasts`): the ends of chains of any length,
  // each once. Deleted objects are no last objects, and objects created from nothing are no first ones. The object
  // itself is returned if it was kept; otherwise `request` decides.
  ZEOListPtrZEOGeometry GetFirsts(const ZEOGeometry& object, int request = ZEOKVXJournal::OnlyTold) const;
  ZEOListPtrZEOGeometry GetLasts(const ZEOGeometry& object, int request = ZEOKVXJournal::OnlyTold) const;

  // `FindFirsts` and `FindLasts` make the same queries, but return a code: 1 if nothing was found, or `object` is null.
  // `infos` receives for each last object the last info on its chain, or null.
  HRESULT FindFirsts(const ZEOGeometry* object, ZEOListPtrZEOGeometry& firsts,
                     int request = ZEOKVXJournal::OnlyTold) const;
  HRESULT FindLasts(const ZEOGeometry* object, ZEOListPtrZEOGeometry& lasts, int request = ZEOKVXJournal::OnlyTold,
                    ZEORawCollPV* infos = nullptr) const;

  // Returns whether the object was deleted, or everything that it became. Objects created from it don't count.
  unsigned char IsDeleted(const ZEOGeometry* object) const;
  // Returns whether an item of type `Creation` made the object.
  unsigned char TrackObjectCreation(const ZEOGeometry* object) const;
  // Removes the objects from all deletions.
  void ForgetObjects(const ZEOListPtrZEOGeometry& objects);

  // Iterates over the items: null returns the first one, and null is returned after the last.
  ZEOKVXJournal* Next(const ZEOKVXJournal* previous) const;
  // Returns the previous item, from which to continue.
  ZEOKVXJournal* RemoveItem(ZEOKVXJournal* item);

  // Compacts the journal: removes repeated statements and all intermediate objects, which were made and later replaced,
  // deleted, or removed from their factory after others came from them. The queries above still give the same results
  // for the remaining sources and results.
  void Tass();

  // Writes one line per item; objects appear as type name and tag.
  void Dump(ZEOKVXOutput& out, int level = 0) const;

 protected:
  ~ZEOKVXJournalList() override;

 private:
  friend class ZEOKVXJournal;
  class Compactor;

  ZEOKVXJournal& Append(std::unique_ptr<ZEOKVXJournal> item);
  ZEOKVXJournal& AppendNew(int type, const std::shared_ptr<ZEOKVXJournalInfo>& info);
  ZEOKVXJournalGraph& GetGraph() const;

  std::unique_ptr<ZEOKVXJournal> _First;
  ZEOKVXJournal* _Last = nullptr;
  std::vector<ZEORef<ZEOKVXJournalList>> _Inserted;  // journals that were taken over
  unsigned char _IsInserted = 0;
  // Built by the first query, extended by later ones, and deleted when an item changes.
  mutable std::unique_ptr<ZEOKVXJournalGraph> _Graph;
};
