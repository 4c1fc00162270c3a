#pragma once

#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOTypes.h"

class ZEOBody;
class ZEOFace;
class ZEOSoftwareConfiguration;

// Finds the faces of a body that clash: whose meshes pass through each other by more than the resolution. A face can
// clash with itself.
class ZEO_KERNEL_API ZEOHybClashBodyChecker {
 public:
  // With groups, faces of different groups are tested against each other, and those inside a group only when its flag
  // is 1. Without any all are tested.
  void AddCellGroup(const ZEOListPtrZEOCell& cells, unsigned char inside);
  // 0: no face is tested against itself. 1 at first.
  void SetSelfIntersectionSearch(int on) { _withSelfIntersections = on; }

  // With contacts, faces that come nearer than the resolution clash too, beside where they join. 2: only those that lie
  // on each other, not those that touch in points or lines.
  [[nodiscard]] HRESULT Run(unsigned char contacts, unsigned char& intersecting);

  int GetNbClashes() const { return static_cast<int>(_clashes.size()); }
  // By rank from 1. The same face twice when it clashes with itself.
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

// Null for a body without faces. Deleted by the caller.
ZEO_KERNEL_API ZEOHybClashBodyChecker* ZEOCreateHybClashBodyChecker(ZEOBody* body,
                                                                    ZEOSoftwareConfiguration* configuration);
