#pragma once

#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyOperBodyJournal.h"
#include "WQ2CLAMP/ZEOColl.h"

// What a run did not see of a sheet, because it got only the faces near the cutter. The result takes over the missing
// faces that hang together with new ones; the others hang together with what has gone.
class ZEOQDPolySheetRest {
 public:
  // The sheet is a single shell.
  explicit ZEOQDPolySheetRest(const ZEOQDPolyOperBodyJournal& sheet);

  // The new faces come in the order of the polyhedral result. Then all stand where their sources did. No when it isn't
  // clear which ones stay.
  bool AddTo(const ZEOPolyBody& polyResult, ZEOListPtrZEOCell& newFaces, ZEORawCollint& orientations) const;

 private:
  class Pieces;
  bool IsDivided() const;
  bool IsOnOneSide(const ZEOPolyBody& polyResult) const;
  bool FindKept(const ZEOListPtrZEOCell& newFaces, std::vector<unsigned char>& isKept) const;

  const ZEOQDPolyOperBodyJournal& _Sheet;
  const ZEODomain& _Shell;
  std::vector<const ZEOCell*> _Faces;
  std::vector<unsigned char> _IsNear;  // by face: it was in the run
};
