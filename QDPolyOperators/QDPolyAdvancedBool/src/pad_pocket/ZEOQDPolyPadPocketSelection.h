#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

class ZEOKVXJournalList;
class ZEOTolerance;

// A profile that was extruded: what its faces and volumes come from.
struct ZEOQDPolyExtrudedProfile {
  ZEOBody* body = nullptr;
  ZEOSetOfPtr sideFaces;
  ZEOSetOfPtr endFaces[2];                    // at the limits
  ZEOMapOfPtrToInt domainOfVolume;            // of the profile, from 1
  std::vector<ZEOMathPoint> referencePoints;  // One for each domain, on its border.

  bool HasFace(const void* face) const {
    return sideFaces.Contains(face) || endFaces[0].Contains(face) || endFaces[1].Contains(face);
  }
};

// The body and the extruded profile divide each other into pieces. Chooses those that the limits ask for.
class ZEOQDPolyPadPocketSelection {
 public:
  struct Limit {
    // Along the axis: 1 in its direction, -1 against it, 0 for a limit that doesn't end at the next matter.
    int next = 0;
    // Pieces that reach this end of the extrusion are left out: it lies beyond the matter.
    bool isOpen = false;
    // The search for the next matter starts there in place of the profile.
    std::optional<ZEOMathVector> reference;
  };
  struct Piece {
    ZEOCell* volume;
    const ZEOCell* source;  // the volume of the extruded profile in which it lies
  };

  // The journal tells of the division.
  ZEOQDPolyPadPocketSelection(const ZEOQDPolyExtrudedProfile& extruded, const ZEOKVXJournalList& journal,
                              const std::array<Limit, 2>& limits, const ZEOMathDirection& axis,
                              const ZEOTolerance& tolerance)
      : _Extruded(extruded), _Journal(journal), _Limits(limits), _Axis(axis), _Tolerance(tolerance) {}

  void Select(const std::vector<Piece>& pieces, ZEOListPtrZEOCell& kept, ZEOListPtrZEOCell& rejected) const;
  // The cell itself is among them: one that lies whole in the other operand stays the same, and the journal names only
  // what it came to lie in.
  static ZEOListPtrZEOGeometry GetSources(const ZEOKVXJournalList& journal, ZEOCell& cell);
  bool ReachesOpenEnd(const ZEOCell& volume) const;
  // Nothing cuts it through.
  bool ReachesBothEnds(const ZEOCell& volume) const;

 private:
  // From where to where pieces that hang together reach on the axis.
  struct Extent {
    ZEOListPtrZEOCell volumes;
    double low, high;
    bool hasEnd;  // It has a face of an end of the extrusion.
    // Faces that reach before and behind the start of the search. Those at the start are in both.
    ZEOListPtrZEOCell before = {}, behind = {};
    bool isSelected = false;
  };
  struct FaceKind {
    bool isSide = false, isEnd[2] = {};
  };

  FaceKind GetKind(ZEOCell& face) const;
  static std::vector<ZEOListPtrZEOCell> FindLumps(const std::vector<Piece>& pieces);
  std::optional<Extent> GetExtent(const ZEOListPtrZEOCell& volumes, const ZEOMathLine& line) const;
  void SelectUpToNext(const std::vector<Piece>& pieces, ZEOListPtrZEOCell& kept, ZEOListPtrZEOCell& rejected) const;
  void SelectUpToNext(std::vector<Extent>& extents) const;
  void SelectUpToNext(std::vector<Extent>& extents, int limit) const;
  void SelectFirstOnes(std::span<Extent> extents, ZEOListPtrZEOCell Extent::*facesAhead) const;

  const ZEOQDPolyExtrudedProfile& _Extruded;
  const ZEOKVXJournalList& _Journal;
  const std::array<Limit, 2> _Limits;
  const ZEOMathDirection _Axis;
  const ZEOTolerance& _Tolerance;
};
