#pragma once

#include <vector>

#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOCell;
class ZEOKVXJournalList;

// Which polyhedral cell a tessellation made for which exact one, for the cells of one dimension. Knows how often each
// image serves, and follows images whose body was duplicated.
class ZEO_OPERATORS_API ZEOQDPolyTessCellsMap {
 public:
  // A new image is used once. Images are found like their sources.
  void Insert(ZEOCell& source, ZEOCell& image);
  // Null when there is none. GetImage counts one more use: another cell or domain takes the image.
  ZEOCell* GetImage(const ZEOCell& cell);
  ZEOCell* FindImage(const ZEOCell& cell) const;
  ZEOCell* GetSource(const ZEOCell& image) const;

  // The duplicate takes the place of the image, until duplicates are forgotten.
  void DuplicateCell(const ZEOCell& image, ZEOCell& duplicate);
  void ClearDuplicates();
  void RemoveAll();

  // One item of the given type a pair, from the source to its present image.
  HRESULT InsertCellsFiliationInJournal(ZEOKVXJournalList& journal, int type, unsigned char onlyUsedOnce) const;

  struct Pair {
    ZEOCell* source;
    ZEOCell* image;
    ZEOCell* duplicate;  // null without
    int useCount;

    ZEOCell* GetPresentImage() const { return duplicate ? duplicate : image; }
  };
  const std::vector<Pair>& GetPairs() const { return _Pairs; }

 private:
  const Pair* Find(const ZEOCell& cell) const;

  std::vector<Pair> _Pairs;
  int _NbDuplicates = 0;
  ZEOMapOfPtrToInt _Numbers;  // Of pairs, from 1: by source, image and duplicate.
};
