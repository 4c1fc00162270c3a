#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOQDModelInterfaces/ZEOTopologyUses.h"

class ZEOMathBox;
class ZEOMathOBB;
class ZEOMathPoint;
class ZEOSoftwareConfiguration;
class ZEOTopObject;

// How cells and domains are used. Orientations and sides are 1, -1, or 2 for "unknown" and for "both sides".
inline constexpr short ZEOOrientationPositive = 1;
inline constexpr short ZEOOrientationNegative = -1;
inline constexpr short ZEOOrientationUnknown = 2;
inline constexpr short ZEOSideLeft = 1;
inline constexpr short ZEOSideRight = -1;
inline constexpr short ZEOSideFull = 0;
inline constexpr short ZEOSideUnknown = 2;
// Where a domain lies in its holder: the outer shell of a volume or outer loop of a face; a void or hole; inside,
// without bounding anything; and the only location of domains in a body.
inline constexpr short ZEOLocationOuter = 1;
inline constexpr short ZEOLocationVoid = -1;
inline constexpr short ZEOLocationInside = 2;
inline constexpr short ZEOLocationInBody = 3;

// A body, domain or cell.
//
// Cells, domains and geometry are shared when they are added to a second holder, never copied. Orientation and location
// belong to the use, not to the object. Everything is listed in the order in which it was added.
class ZEO_KERNEL_API ZEOTopology : public ZEOGeometry {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Topology, ZEOKVXKind::Lump};

  // Cells have 0 to 3, vertex domains 0, wires and loops 1, shells 2, lumps 3. A body has that of its highest domain,
  // or -1 if it is empty.
  virtual short GetDimension() const = 0;

  // Finds all cells of this dimension in the object, each once, including bounding ones: edges of a face, vertices of a
  // shell. A cell contains itself. -1 finds all cells, by ascending dimension.
  void GetCells(ZEOListPtrZEOCell& cells, int dimension = -1) const;
  ZEOListPtrZEOCell GetCells(int dimension = -1) const;
  // -1 returns the direct domains. Otherwise all domains of this dimension are returned, including those that bound
  // volumes, but no loops.
  void GetDomains(ZEOListPtrZEODomain& domains, int dimension = -1, int = 3) const;
  ZEOListPtrZEODomain GetDomains(int dimension = -1) const;

  // Returns 1 and an empty box for an empty object, E_FAIL for an infinite one.
  HRESULT GetBoundingBox(ZEOMathBox& box) const;
  // Returns false if the object is empty or infinite.
  unsigned char HasOrientedBox(int = 1) const;
  HRESULT GetOrientedBox(ZEOMathOBB& box) const;
  // Returns the point of a vertex, the middle of an edge by length, a point on a face away from its border, or the
  // centre of a volume's bounding box. For a domain or body it is that of its first cell.
  HRESULT GetInnerPoint(ZEOMathPoint& point) const;
  // Returns whether the object contains an unbounded line or plane.
  unsigned char IsInfinite() const;

  // Labels store the results of checks on bodies and domains: 1 is valid, 0 has errors. Any change of what a body or
  // domain holds, at any depth, removes its labels.
  static constexpr int GeometricLabel = 1;
  static constexpr int TopologicalLabel = 2;
  // Returns whether there is a label; otherwise `value` isn't changed.
  unsigned char GetLabel(int kind, int& value) const;
  void SetLabel(int kind, int value);
  // Returns whether a topological check found errors.
  unsigned char IsInvalid() const;

  // A mark without any effect.
  unsigned char IsFrozen() const { return _frozen; }
  void SetFrozen(unsigned char frozen) { _frozen = frozen; }

  // Returns whether the object was created by the polyhedral view of the factory. This determines the kind of objects
  // that have no geometry yet.
  unsigned char IsMadePolyhedral() const { return _madePolyhedral; }

 protected:
  friend class ZEOGeoPolyFactory;
  using ZEOGeometry::ZEOGeometry;

  // To be called after each change of what the object holds. Removes the labels of everything that holds it, at any
  // depth, and with `structure` also the tables of the bodies. Changes of geometry aren't changes of structure.
  void Changed(bool structure);

 private:
  friend class ZEOCell;
  friend class ZEOCellCollector;
  friend class ZEODomain;
  friend class ZEOEdge;
  friend class ZEOVertex;
  virtual void ChangeHolders(bool structure) = 0;

  static constexpr std::int8_t NoLabel = -1;
  std::int8_t _labels[2] = {NoLabel, NoLabel};
  bool _frozen = false;
  bool _madePolyhedral = false;
  mutable std::uint64_t _visit = 0;  // number of the last traversal that visited this object
};

// A holder of domains: a body or a cell.
class ZEO_KERNEL_API ZEOTopObject : public ZEOTopology {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::TopObject, ZEOKVXKind::Volume};

  int GetNbDomains() const { return static_cast<int>(Domains().size()); }
  // for (const auto& [domain, location] : body.GetLocatedDomains())
  std::vector<ZEOLocatedDomain> GetLocatedDomains() const;
  // By rank from 1; null if out of range.
  ZEODomain* GetDomain(int rank, short* location = nullptr) const;
  // Returns 1 if the domain is held already. In a face, locations 4 and 10 stand for a border loop of either kind: the
  // longest one becomes the outer one.
  HRESULT AddDomain(ZEODomain& domain, int location = ZEOLocationInBody);
  // Mode 1 also removes the domain from the factory, unless something else uses it. Returns 1 if the domain isn't held.
  HRESULT RemoveDomain(ZEODomain& domain, int mode = 0);

 protected:
  using ZEOTopology::ZEOTopology;
  ~ZEOTopObject() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

 private:
  friend class ZEODomain;
  using DomainUses = ZEOSmallVector<ZEODomainUse*, 1>;
  // Returns the uses, after closing any gaps.
  const DomainUses& Domains() const {
    if (_hasGaps) CloseGaps();
    return _domains;
  }
  void CloseGaps() const;
  int LocationOf(const ZEODomainUse& use) const;

  // A domain that is removed leaves a gap until the next query. Thus removing many domains costs no more for each than
  // removing one.
  mutable DomainUses _domains;
  mutable bool _hasGaps = false;
};

// Marks the body and all its cells as frozen.
ZEO_KERNEL_API void ZEOQDPolyBodyFreeze(ZEOBody* body, ZEOSoftwareConfiguration* configuration);
