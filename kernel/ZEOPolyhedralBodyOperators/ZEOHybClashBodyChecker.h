#pragma once

#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"

class ZEOBody;
class ZEOFace;
class ZEOSoftwareConfiguration;

// Finds the faces of a body that clash, which means that their meshes pass through each other by more than the
// resolution. A face can clash with itself.
class ZEO_KERNEL_API ZEOHybClashBodyChecker {
 public:
  // Adds a group of faces. Without groups, all faces are tested against each other. With groups, faces of different
  // groups are tested against each other, faces within a group only if its flag `inside` is 1, and faces in no group
  // not at all.
  void AddCellGroup(const ZEOListPtrZEOCell& cells, unsigned char inside);
  // With 0, no face is tested against itself. The default is 1.
  void SetSelfIntersectionSearch(int on) { _withSelfIntersections = on; }

  // With `contacts` 1, faces also clash if they come nearer than the resolution, except beside places where they join.
  // With 2, only faces that overlap are added, not those that touch in points or lines.
  [[nodiscard]] HRESULT Run(unsigned char contacts, unsigned char& intersecting);

  int GetNbClashes() const { return static_cast<int>(_clashes.size()); }
  // `i` counts from 1. Returns the same face twice if it clashes with itself.
  HRESULT GetClash(int i, ZEOFace*& first, ZEOFace*& second) const;

 private:
  friend ZEO_KERNEL_API ZEOHybClashBodyChecker* ZEOCreateHybClashBodyChecker(ZEOBody*, ZEOSoftwareConfiguration*);
  explicit ZEOHybClashBodyChecker(ZEOBody& body) : _body(body) {}

  struct Group {
    std::vector<const ZEOCell*> cells;
    unsigned char inside;
  };

  ZEOBody& _body;
  std::vector<Group> _groups;
  int _withSelfIntersections = 1;
  std::vector<std::pair<ZEOFace*, ZEOFace*>> _clashes;
};

// Returns null if the body has no faces. The caller deletes the checker.
ZEO_KERNEL_API ZEOHybClashBodyChecker* ZEOCreateHybClashBodyChecker(ZEOBody* body,
                                                                    ZEOSoftwareConfiguration* configuration);
