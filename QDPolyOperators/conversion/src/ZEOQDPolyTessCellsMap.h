#pragma once

#include <vector>

#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOCell;
class ZEOKVXJournalList;

// Maps exact cells of one dimension to the polyhedral cells that a tessellation made for them. Counts how often each
// image is used, and follows images whose body was duplicated.
class ZEO_OPERATORS_API ZEOQDPolyTessCellsMap {
 public:
  // Adds an image that is used once. Images can be looked up like their sources.
  void Insert(ZEOCell& source, ZEOCell& image);
  // Return null if there is no image. `GetImage` counts one more use: another cell or domain takes the image.
  ZEOCell* GetImage(const ZEOCell& cell);
  ZEOCell* FindImage(const ZEOCell& cell) const;
  ZEOCell* GetSource(const ZEOCell& image) const;

  // Replaces the image by its duplicate, until `ClearDuplicates`.
  void DuplicateCell(const ZEOCell& image, ZEOCell& duplicate);
  void ClearDuplicates();
  void RemoveAll();

  // Reports each pair in an item of this type, from the source to its current image.
  HRESULT InsertCellsFiliationInJournal(ZEOKVXJournalList& journal, int type, unsigned char onlyUsedOnce) const;

  struct Pair {
    ZEOCell* source;
    ZEOCell* image;
    ZEOCell* duplicate;  // may be null
    int useCount;

    ZEOCell* GetPresentImage() const { return duplicate ? duplicate : image; }
  };
  const std::vector<Pair>& GetPairs() const { return _Pairs; }

 private:
  const Pair* Find(const ZEOCell& cell) const;

  std::vector<Pair> _Pairs;
  int _NbDuplicates = 0;
  ZEOMapOfPtrToInt _Numbers;  // numbers of pairs, from 1, by source, image and duplicate
};
