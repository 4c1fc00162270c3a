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

// How topology is used. Orientations and sides: 1, -1, or 2 for unknown and for "both sides".
inline constexpr short ZEOOrientationPositive = 1;
inline constexpr short ZEOOrientationNegative = -1;
inline constexpr short ZEOOrientationUnknown = 2;
inline constexpr short ZEOSideLeft = 1;
inline constexpr short ZEOSideRight = -1;
inline constexpr short ZEOSideFull = 0;
inline constexpr short ZEOSideUnknown = 2;
// Where a domain stands: the outer shell of a volume or outer loop of a face, a void or hole, something that lies
// inside and bounds nothing; the one location that domains have in a body.
inline constexpr short ZEOLocationOuter = 1;
inline constexpr short ZEOLocationVoid = -1;
inline constexpr short ZEOLocationInside = 2;
inline constexpr short ZEOLocationInBody = 3;

// Body, domain or cell.
//
// Cells, domains and geometry are shared when they enter a second holder, never copied. Orientation and location belong
// to the use. Everything is listed in the order in which it was added.
class ZEO_KERNEL_API ZEOTopology : public ZEOGeometry {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Topology, ZEOKVXKind::Lump};

  // Cells 0 to 3, vertex domains 0, wires and loops 1, shells 2, lumps 3; a body as its highest cell, -1 when empty.
  virtual short GetDimension() const = 0;

  // All cells of that dimension in it, bounding ones included, each once: edges of a face, vertices of a shell. A cell
  // is in itself. -1 gives all, dimension 0 first.
  void GetCells(ZEOListPtrZEOCell& cells, int dimension = -1) const;
  ZEOListPtrZEOCell GetCells(int dimension = -1) const;
  // -1: its own domains. Else all domains of that dimension, those that bound its volumes included, but no loops.
  void GetDomains(ZEOListPtrZEODomain& domains, int dimension = -1, int = 3) const;
  ZEOListPtrZEODomain GetDomains(int dimension = -1) const;

  // 1 and an empty box for an empty object; E_FAIL for an infinite one.
  HRESULT GetBoundingBox(ZEOMathBox& box) const;
  // Yes unless empty or infinite.
  unsigned char HasOrientedBox(int = 1) const;
  HRESULT GetOrientedBox(ZEOMathOBB& box) const;
  // Vertex: its point; edge: its middle by length; face: a point on it, away from its border; volume: the centre of its
  // box; domain or body: that of its first cell.
  HRESULT GetInnerPoint(ZEOMathPoint& point) const;
  // An unbounded line or plane is in it.
  unsigned char IsInfinite() const;

  // Answers of the checks, on bodies and domains: 1 good, 0 errors, or none at all. Every change of what a body or
  // domain holds, at any depth, drops its labels.
  static constexpr int GeometricLabel = 1;
  static constexpr int TopologicalLabel = 2;
  // Yes when there is one; the value is untouched without.
  unsigned char GetLabel(int kind, int& value) const;
  void SetLabel(int kind, int value);
  // A check of the topology found errors in it.
  unsigned char IsInvalid() const;

  // A mark without consequences.
  unsigned char IsFrozen() const { return _frozen; }
  void SetFrozen(unsigned char frozen) { _frozen = frozen; }

  // Made by the polyhedral view of the factory: tells the kind of topology that has no geometry yet.
  unsigned char IsMadePolyhedral() const { return _madePolyhedral; }

 protected:
  friend class ZEOGeoPolyFactory;
  using ZEOGeometry::ZEOGeometry;

  // To be called after each change of what the object holds. Everything that holds it, at any depth, loses its labels,
  // and with `structure` the bodies also their tables. Geometry is no structure.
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
  mutable std::uint64_t _visit = 0;  // The last walk over cells that came by.
};

// What holds domains: bodies and cells.
class ZEO_KERNEL_API ZEOTopObject : public ZEOTopology {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::TopObject, ZEOKVXKind::Volume};

  int GetNbDomains() const { return static_cast<int>(Domains().size()); }
  // for (const auto& [domain, location] : body.GetLocatedDomains())
  std::vector<ZEOLocatedDomain> GetLocatedDomains() const;
  // By rank from 1; null outside.
  ZEODomain* GetDomain(int rank, short* location = nullptr) const;
  // In a face, 4 and 10 mean: a border loop, the longest one is the outer one.
  // 1 when it holds the domain already.
  HRESULT AddDomain(ZEODomain& domain, int location = ZEOLocationInBody);
  // Mode 1 also removes the domain from the factory, as far as nothing else uses it. 1 when it is not held.
  HRESULT RemoveDomain(ZEODomain& domain, int mode = 0);

 protected:
  using ZEOTopology::ZEOTopology;
  ~ZEOTopObject() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;

 private:
  friend class ZEODomain;
  using DomainUses = ZEOSmallVector<ZEODomainUse*, 1>;
  // Without gaps.
  const DomainUses& Domains() const {
    if (_hasGaps) CloseGaps();
    return _domains;
  }
  void CloseGaps() const;
  int LocationOf(const ZEODomainUse& use) const;

  // A domain that is taken out leaves a gap until the next question, so that taking out many takes no longer a piece
  // than taking out one.
  mutable DomainUses _domains;
  mutable bool _hasGaps = false;
};

// Marks the body with its cells.
ZEO_KERNEL_API void ZEOQDPolyBodyFreeze(ZEOBody* body, ZEOSoftwareConfiguration* configuration);
