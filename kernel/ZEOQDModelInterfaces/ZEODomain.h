#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "ZEOQDModelInterfaces/ZEOTopObject.h"

class ZEOEdge;
class ZEOMathDirection;
class ZEOVertex;

// An ordered list of connected cells of one dimension, each with its orientation.
class ZEO_KERNEL_API ZEODomain : public ZEOTopology {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Domain);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Domain, ZEOKVXKind::Lump};

  short GetDimension() const override;

  int GetNbCells() const { return static_cast<int>(_cells.size()); }
  // for (const auto& [face, orientation] : shell.GetOrientedCells<ZEOFace>())
  template <class Cell = ZEOCell>
  ZEOOrientedCells<Cell> GetOrientedCells() const {
    return {_cells.begin(), _cells.end()};
  }
  // By rank from 1; null if out of range.
  ZEOCell* GetCell(int rank, short* orientation = nullptr) const {
    if (rank < 1 || rank > GetNbCells()) return nullptr;
    if (orientation) *orientation = GetUse(rank).orientation;
    return GetUse(rank).cell.Get();
  }
  // Inserts the cell before the one with this rank; 0 appends it. Order and orientations stay as given; nothing else is
  // checked.
  HRESULT AddCell(ZEOCell& cell, short orientation, int rank = 0);
  // Returns the first rank of the cell, or 0 if it isn't in the domain.
  int Locate(const ZEOCell& cell, short* orientation = nullptr) const;

  // To be called once the domain is filled. Sorts the edges of a loop along it. Sorts the edges of a wire into one
  // chain and reverses them where needed: the first edge given keeps its orientation, and the chain starts at its free
  // end or, if it is closed, with that edge. Edges that don't form a single chain stay as they are. Other domains
  // aren't changed.
  virtual HRESULT Complete();

  // The location in the latest holder, or the value set here as long as there is none.
  void SetLocation(int location);
  int GetLocation() const;

  // All uses of the domain by bodies and cells.
  const ZEOUseList<ZEODomainUse>& GetHolders() const { return _holders; }
  const ZEOCellUse& GetUse(int rank) const { return *_cells[rank - 1]; }

 protected:
  friend class ZEOTopObject;
  friend class ZEOFace;
  using ZEOTopology::ZEOTopology;
  ~ZEODomain() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;
  void ChangeHolders(bool structure) override;

  // Puts the cells into a new order, given by their present ranks, with new orientations.
  void Rearrange(const std::vector<int>& ranks, const std::vector<short>& orientations);

 private:
  ZEOSmallVector<ZEOCellUse*, 4> _cells;
  ZEOUseList<ZEODomainUse> _holders;
  int _location = 0;
};

// Isolated vertices of a body or volume.
class ZEO_KERNEL_API ZEOVertexInVolume : public ZEODomain {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::VertexInVolume, ZEOKVXKind::VertexInVolume};

 private:
  friend class ZEOGeoFactory;
  explicit ZEOVertexInVolume(ZEOGeoFactory& factory) : ZEODomain(factory, ZEOKVXKind::VertexInVolume) {}
};

// Isolated vertex of a face.
class ZEO_KERNEL_API ZEOVertexInFace : public ZEODomain {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::VertexInFace);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::VertexInFace, ZEOKVXKind::VertexInFace};

 private:
  friend class ZEOGeoFactory;
  explicit ZEOVertexInFace(ZEOGeoFactory& factory) : ZEODomain(factory, ZEOKVXKind::VertexInFace) {}
};

// Edges in sequence: a loop or a wire.
class ZEO_KERNEL_API ZEOEdgeDomain : public ZEODomain {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::EdgeDomain, ZEOKVXKind::Wire};

  int GetNbEdges() const { return GetNbCells(); }
  ZEOEdge* GetEdge(int rank, short* orientation = nullptr) const;
  // Returns whether the edges really form a closed chain. Computed once after each change.
  unsigned char IsClosed() const;

  // Rank 0 is the vertex before the first edge, rank r the one after edge r. In a closed domain the first and the last
  // are the same.
  ZEOVertex* GetVertex(int rank) const;
  // Returns -1 if the vertex isn't in the domain, as 0 is a rank.
  int LocateVertex(const ZEOVertex& vertex) const;
  // Returns 2 for an open domain, and 0 with null vertices for a closed or empty one. Both tangents point along the
  // domain.
  int GetExtremities(ZEOVertex*& first, ZEOVertex*& last, ZEOMathDirection* tangents = nullptr) const;
  // Reverses the order and the orientations.
  void Invert();

  HRESULT Complete() override;

 protected:
  using ZEODomain::ZEODomain;

 private:
  void ChangeHolders(bool structure) override;
  bool ChainsBack() const;

  static constexpr std::int8_t Unknown = -1;
  mutable std::int8_t _isClosed = Unknown;
};

// Bounds a face, or lies inside it.
class ZEO_KERNEL_API ZEOLoop : public ZEOEdgeDomain {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Loop);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Loop, ZEOKVXKind::Loop};

 private:
  friend class ZEOGeoFactory;
  explicit ZEOLoop(ZEOGeoFactory& factory) : ZEOEdgeDomain(factory, ZEOKVXKind::Loop) {}
};

class ZEO_KERNEL_API ZEOWire : public ZEOEdgeDomain {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Wire);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Wire, ZEOKVXKind::Wire};

 private:
  friend class ZEOGeoFactory;
  explicit ZEOWire(ZEOGeoFactory& factory) : ZEOEdgeDomain(factory, ZEOKVXKind::Wire) {}
};

// A domain of faces. The oriented normal of a face is its own normal times its orientation here; in a shell of a volume
// the oriented normals point into the matter.
class ZEO_KERNEL_API ZEOShell : public ZEODomain {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Shell, ZEOKVXKind::Shell};

  // Returns whether the shell has faces, and the orientations of their uses of each edge cancel out. Edges inside a
  // face don't count.
  unsigned char IsClosed() const;

  // The boxes of its faces, in their order. Polyhedral shells keep them until they change.
  using Boxes = std::shared_ptr<const std::vector<ZEOMathBox>>;
  Boxes GetBoxesOfFaces() const;

 private:
  friend class ZEOGeoFactory;
  explicit ZEOShell(ZEOGeoFactory& factory) : ZEODomain(factory, ZEOKVXKind::Shell) {}
  void Empty(std::vector<ZEOIKVXObject*>& used) override;
  void ChangeHolders(bool structure) override;

  mutable Boxes _boxes;  // null if unknown
};

// A domain of volumes, always with orientation 1.
class ZEO_KERNEL_API ZEOLump : public ZEODomain {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Lump, ZEOKVXKind::Lump};

 private:
  friend class ZEOGeoFactory;
  explicit ZEOLump(ZEOGeoFactory& factory) : ZEODomain(factory, ZEOKVXKind::Lump) {}
};
