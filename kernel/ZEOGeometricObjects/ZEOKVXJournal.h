#pragma once

#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOKVXOutput;
class ZEOSoftwareConfiguration;

// A number that an operator leaves with an item for those who read the journal.
class ZEO_KERNEL_API ZEOKVXJournalInfo {
 public:
  explicit ZEOKVXJournalInfo(int number) : _Number(number) {}
  int GetNumber() const { return _Number; }

 private:
  int _Number;
};

// One item of a journal: what became of its first objects (sources) and where its last objects (results) come from.
// An object that stands on both sides is kept.
class ZEO_KERNEL_API ZEOKVXJournal {
 public:
  enum Type {
    Creation = 21,      // any number, also none, to usually one; the sources live on
    Keeping = 22,       // an object stays as it is: it is first and last object
    Modification = 23,  // one becomes another
    Subdivision = 24,   // one becomes several
    Absorption = 25,    // several become one
    Deletion = 26       // has first objects only
  };

  // What a question answers for an object of which no item says where it comes from, or what it became.
  enum Request {
    OrItself = 0,            // the object itself, unless it was created from nothing; 2 is the same
    OnlyTold = 1,            // nothing
    WithInfos = 4,           // nothing; the one for infos, which come parallel to the last objects
    ItselfWithoutOrigin = 5  // the object itself, also when it was created from nothing
  };

  // The writer's type, whatever the numbers of objects are.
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

// The topological journal: what an operation made of its inputs, as a list of items in the order of events.
// An item counts for what happened before it; an object that a later item makes again is back.
class ZEO_KERNEL_API ZEOKVXJournalList : public ZEOKVXUnknown {
 public:
  // Nothing reads the parent.
  explicit ZEOKVXJournalList(ZEOSoftwareConfiguration* configuration, ZEOKVXJournalList* parent = nullptr);

  // Each writes one item at the end. Lists may have any length and are copied without their nulls; the journal deletes
  // the info.
  HRESULT Report(int type, const ZEOListPtrZEOGeometry& firsts, const ZEOListPtrZEOGeometry& lasts,
                 ZEOKVXJournalInfo* info = nullptr);
  HRESULT ReportCreation(const ZEOListPtrZEOGeometry& parents, ZEOGeometry* created, ZEOKVXJournalInfo* info = nullptr);
  HRESULT ReportKeeping(ZEOGeometry* kept);
  HRESULT ReportDeletion(const ZEOListPtrZEOGeometry& deleted, ZEOKVXJournalInfo* info = nullptr);
  HRESULT ReportDeletion(ZEOGeometry* deleted, ZEOKVXJournalInfo* info = nullptr);

  // The items of the other journal follow at the end. It now belongs to this one, which releases it at its own end:
  // until then it can be read. Null, this journal itself, or one that was inserted before: 1.
  HRESULT InsertJournal(ZEOKVXJournalList* other);
  // The same without taking the other journal over.
  HRESULT InsertCopy(const ZEOKVXJournalList& other);
  HRESULT Duplicate(ZEOKVXJournalList& target, int mode = 1) const;

  // Where an object comes from and what became of it, over chains of any length: their ends, each once.
  // Nothing that was deleted is a last object, nothing that was created from nothing a first one. The object itself is
  // an answer when it was kept; otherwise the request decides.
  ZEOListPtrZEOGeometry GetFirsts(const ZEOGeometry& object, int request = ZEOKVXJournal::OnlyTold) const;
  ZEOListPtrZEOGeometry GetLasts(const ZEOGeometry& object, int request = ZEOKVXJournal::OnlyTold) const;

  // The same for callers who ask whether there is an answer: 1 when there is none, or no object.
  // Infos: the last one on the chain to each last object, or null.
  HRESULT FindFirsts(const ZEOGeometry* object, ZEOListPtrZEOGeometry& firsts,
                     int request = ZEOKVXJournal::OnlyTold) const;
  HRESULT FindLasts(const ZEOGeometry* object, ZEOListPtrZEOGeometry& lasts, int request = ZEOKVXJournal::OnlyTold,
                    ZEORawCollPV* infos = nullptr) const;

  // It was deleted, or all that it became was. Deleting what was created from it does not count.
  unsigned char IsDeleted(const ZEOGeometry* object) const;
  // An item of type Creation made it.
  unsigned char TrackObjectCreation(const ZEOGeometry* object) const;
  // Takes the objects out of all deletions.
  void ForgetObjects(const ZEOListPtrZEOGeometry& objects);

  // Null starts, null ends.
  ZEOKVXJournal* Next(const ZEOKVXJournal* previous) const;
  // Answers the item before it, to go on from.
  ZEOKVXJournal* RemoveItem(ZEOKVXJournal* item);

  // Tells nothing twice, and of no object between sources and results: one that was made and then replaced, deleted, or
  // removed from its factory while a later item goes on from it. The answers above stay for sources and results.
  void Tass();

  // One line an item, objects as type name and tag.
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
  std::vector<ZEORef<ZEOKVXJournalList>> _Inserted;  // Journals that belong to this one.
  unsigned char _IsInserted = 0;
  // Made by the first question, extended by later ones, dropped when an item changes.
  mutable std::unique_ptr<ZEOKVXJournalGraph> _Graph;
};
