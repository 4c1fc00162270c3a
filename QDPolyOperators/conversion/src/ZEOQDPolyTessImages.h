#pragma once

#include "ZEOQDPolyTessCellsMap.h"

class ZEOBody;
class ZEODomain;
class ZEOQDPolyTessBodyDriver;
class ZEOTopology;

// Maps the objects of an exact body to those of a polyhedral one. The driver, if there is one, is informed of all
// images, and has those of objects that other bodies share with this one.
class ZEOQDPolyTessImages {
 public:
  explicit ZEOQDPolyTessImages(ZEOQDPolyTessBodyDriver* driver);

  // Return the image for another cell or domain that uses it, or null if there is none yet. An image from the driver is
  // taken over with all that bounds it.
  ZEOCell* TakeImage(ZEOCell& source);
  ZEODomain* TakeImage(const ZEODomain& source);
  void SetImage(ZEOTopology& source, ZEOTopology& image);

  ZEOCell* FindImage(const ZEOCell& source) const { return CellsLike(source).FindImage(source); }
  ZEOCell* GetSource(const ZEOCell& image) const { return CellsLike(image).GetSource(image); }
  // Returns the map from each image to its source.
  const ZEOMapOfPtrToPtr& GetSources() const { return _ImageToSource; }
  // For images that others can't use: loops, and bodies that replace the first one.
  void SetSource(const ZEOTopology& image, ZEOTopology& source) { _ImageToSource.Set(&image, &source); }
  int GetNbImages(int dimension) const { return static_cast<int>(GetCellsMap(dimension).GetPairs().size()); }

  // Replaces a cell of the first image by one of another body, until `ClearDuplicates`.
  void SetDuplicate(ZEOCell& image, ZEOCell& duplicate);
  void ClearDuplicates();
  void RemoveAll();

  // Write items of this type. `Report` writes what a journal names of any body: faces, edges that bound at most one
  // face, vertices that bound at most one edge, and with `volumes` also volumes.
  void Report(ZEOKVXJournalList& journal, int type, const ZEOBody& source, unsigned char volumes) const;
  void ReportAll(ZEOKVXJournalList& journal, int type) const;

  // Passes the images that are in the result on to the driver.
  void Publish(ZEOBody& source, ZEOBody& result);

 private:
  const ZEOQDPolyTessCellsMap& GetCellsMap(int dimension) const;
  const ZEOQDPolyTessCellsMap& CellsLike(const ZEOCell& cell) const;
  ZEOQDPolyTessCellsMap& CellsLike(const ZEOCell& cell);
  void TakeImages(const ZEODomain& domain);
  void ReportFreeCells(ZEOKVXJournalList& journal, int type, const ZEOBody& source) const;

  ZEOQDPolyTessBodyDriver* _Driver;
  // Journals select edges and vertices by their uses. At old levels, they select them by their domains.
  const bool _AdvancedMaps;
  ZEOQDPolyTessCellsMap _VertexCellsMap, _EdgeCellsMap, _FaceCellsMap, _VolumeCellsMap;
  ZEOMapOfPtrToPtr _ImageToSource;
};
