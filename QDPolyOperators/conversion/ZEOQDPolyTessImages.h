#pragma once

#include "conversion/ZEOQDPolyTessCellsMap.h"

class ZEOBody;
class ZEODomain;
class ZEOQDPolyTessBodyDriver;
class ZEOTopology;

// Which object of a polyhedral body stands for which of the exact one. The driver, when there is one, is told all of
// it, and knows what other bodies have in common with this one.
class ZEOQDPolyTessImages {
 public:
  explicit ZEOQDPolyTessImages(ZEOQDPolyTessBodyDriver* driver) : _Driver(driver) {}

  // For someone who takes the image. Null when there is none yet. What the driver knows comes with all that bounds it.
  ZEOCell* GetImage(ZEOCell& source);
  ZEODomain* GetImage(const ZEODomain& source);
  void SetImage(ZEOTopology& source, ZEOTopology& image);

  ZEOCell* FindImage(const ZEOCell& source) const { return CellsLike(source).FindImage(source); }
  ZEOCell* GetSource(const ZEOCell& image) const { return CellsLike(image).GetSource(image); }
  // From each image to its source.
  const ZEOMapOfPtrToPtr& GetSources() const { return _Sources; }

  // Another body takes the place of the first image, cell by cell, until its cells are forgotten.
  void SetDuplicate(ZEOCell& image, ZEOCell& duplicate);
  void ClearDuplicates();
  void RemoveAll();

  // Writes items of the given type. The short form names what a journal names of any body: faces, edges that bound no
  // more than one face, vertices that bound no more than one edge, and volumes on demand.
  void Report(ZEOKVXJournalList& journal, int type, const ZEOBody& source, unsigned char volumes) const;
  void ReportAll(ZEOKVXJournalList& journal, int type) const;

  // Hands over to the driver what got into the result.
  void Publish(ZEOBody& source, ZEOBody& result);

 private:
  const ZEOQDPolyTessCellsMap& CellsLike(const ZEOCell& cell) const;
  ZEOQDPolyTessCellsMap& CellsLike(const ZEOCell& cell);
  void TakeImages(const ZEODomain& domain);
  void ReportFreeEdges(ZEOKVXJournalList& journal, int type, const ZEOBody& source) const;

  ZEOQDPolyTessBodyDriver* _Driver;
  ZEOQDPolyTessCellsMap _Cells[4];  // By dimension.
  ZEOMapOfPtrToPtr _Sources;
};
