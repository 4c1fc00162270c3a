#pragma once

#include "ZEOQDPolyTessCellsMap.h"

class ZEOBody;
class ZEODomain;
class ZEOQDPolyTessBodyDriver;
class ZEOTopology;

// Which object of a polyhedral body stands for which of the exact one. The driver, when there is one, is told all of
// it, and knows what other bodies have in common with this one.
class ZEOQDPolyTessImages {
 public:
  explicit ZEOQDPolyTessImages(ZEOQDPolyTessBodyDriver* driver);

  // For someone who takes the image. Null when there is none yet. What the driver knows comes with all that bounds it.
  ZEOCell* GetImage(ZEOCell& source);
  ZEODomain* GetImage(const ZEODomain& source);
  void SetImage(ZEOTopology& source, ZEOTopology& image);

  ZEOCell* FindImage(const ZEOCell& source) const { return CellsLike(source).FindImage(source); }
  ZEOCell* GetSource(const ZEOCell& image) const { return CellsLike(image).GetSource(image); }
  // From each image to its source.
  const ZEOMapOfPtrToPtr& GetSources() const { return _ImageToSource; }
  // For what is no image that others can take: loops, and bodies that replace the first one.
  void SetSource(const ZEOTopology& image, ZEOTopology& source) { _ImageToSource.Set(&image, &source); }
  int GetNbImages(int dimension) const { return static_cast<int>(GetCellsMap(dimension).GetPairs().size()); }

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
  const ZEOQDPolyTessCellsMap& GetCellsMap(int dimension) const;
  const ZEOQDPolyTessCellsMap& CellsLike(const ZEOCell& cell) const;
  ZEOQDPolyTessCellsMap& CellsLike(const ZEOCell& cell);
  void TakeImages(const ZEODomain& domain);
  void ReportFreeCells(ZEOKVXJournalList& journal, int type, const ZEOBody& source) const;

  ZEOQDPolyTessBodyDriver* _Driver;
  const bool _AdvancedMaps;  // Journals choose edges and vertices by their uses, at old levels by their domains.
  ZEOQDPolyTessCellsMap _VertexCellsMap, _EdgeCellsMap, _FaceCellsMap, _VolumeCellsMap;
  ZEOMapOfPtrToPtr _ImageToSource;
};
