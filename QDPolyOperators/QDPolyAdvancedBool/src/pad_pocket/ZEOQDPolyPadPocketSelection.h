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

// An extruded profile, with the origins of its faces and volumes.
struct ZEOQDPolyExtrudedProfile {
  ZEOBody* body = nullptr;
  ZEOSetOfPtr sideFaces;
  ZEOSetOfPtr endFaces[2];          // at the limits
  ZEOMapOfPtrToInt domainOfVolume;  // by volume: the number of the profile's domain from which it comes, from 1
  std::vector<ZEOMathPoint> referencePoints;  // one for each domain, on its border

  bool HasFace(const void* face) const {
    return sideFaces.Contains(face) || endFaces[0].Contains(face) || endFaces[1].Contains(face);
  }
};

// Selects the pieces within the limits, after the body and the extruded profile have divided each other.
class ZEOQDPolyPadPocketSelection {
 public:
  struct Limit {
    // Direction of the search along the axis: 1 with it, -1 against it, 0 for a limit that doesn't end at the next
    // matter.
    int next = 0;
    // Leaves out pieces that reach this end of the extrusion, as it lies beyond the matter.
    bool isOpen = false;
    // The search for the next matter starts there instead of at the profile.
    std::optional<ZEOMathVector> reference;
  };
  struct Piece {
    ZEOCell* volume;
    const ZEOCell* source;  // the volume of the extruded profile in which it lies
  };

  // The journal is that of the division.
  ZEOQDPolyPadPocketSelection(const ZEOQDPolyExtrudedProfile& extruded, const ZEOKVXJournalList& journal,
                              const std::array<Limit, 2>& limits, const ZEOMathDirection& axis,
                              const ZEOTolerance& tolerance)
      : _Extruded(extruded), _Journal(journal), _Limits(limits), _Axis(axis), _Tolerance(tolerance) {}

  void Select(const std::vector<Piece>& pieces, ZEOListPtrZEOCell& kept, ZEOListPtrZEOCell& rejected) const;
  // Includes the cell itself: if it lies entirely in the other operand it isn't changed, and the journal only names the
  // cells in which it lies now.
  static ZEOListPtrZEOGeometry GetSources(const ZEOKVXJournalList& journal, ZEOCell& cell);
  bool ReachesOpenEnd(const ZEOCell& volume) const;
  // Returns whether nothing cuts the volume off between the ends of the extrusion.
  bool ReachesBothEnds(const ZEOCell& volume) const;

 private:
  // The range that connected pieces cover on the axis.
  struct Extent {
    ZEOListPtrZEOCell volumes;
    double low, high;
    bool hasEnd;  // has a face of an end of the extrusion
    // Faces that reach before the start of the search, and faces that reach behind it. Faces at the start are in both.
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
