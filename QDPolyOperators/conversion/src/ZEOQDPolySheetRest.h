#pragma once

#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "WQ2CLAMP/ZEOColl.h"

// The faces of a sheet that weren't in a run, because the run got only the faces near the cutter. The result takes over
// the missing faces that are connected with new ones. The others are connected with faces that were removed.
class ZEOQDPolySheetRest {
 public:
  // The sheet must be a single shell.
  explicit ZEOQDPolySheetRest(const ZEOQDPolyOperBodyJournal& sheet);

  // Adds the missing faces to the new ones, which must be in the order of the polyhedral result. Afterwards, all faces
  // are in the order of their sources. Returns false if it isn't clear which ones stay.
  bool AddTo(const ZEOPolyBody& polyResult, ZEOListPtrZEOCell& newFaces, ZEORawCollint& orientations) const;

 private:
  class Pieces;
  bool IsDivided() const;
  bool IsOnOneSide(const ZEOPolyBody& polyResult) const;
  bool FindKept(const ZEOListPtrZEOCell& newFaces, std::vector<unsigned char>& isKept) const;

  const ZEOQDPolyOperBodyJournal& _Sheet;
  const ZEODomain& _Shell;
  std::vector<const ZEOCell*> _Faces;
  std::vector<unsigned char> _IsNear;  // by face: whether it was in the run
};
