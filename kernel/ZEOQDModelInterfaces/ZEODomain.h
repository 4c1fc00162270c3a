#pragma once

#include <cstdint>
#include <vector>

#include "ZEOQDModelInterfaces/ZEOTopObject.h"

class ZEOEdge;
class ZEOMathDirection;
class ZEOVertex;

// Connected cells of one dimension, in order, each with its orientation.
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
  // By rank from 1; null outside.
  ZEOCell* GetCell(int rank, short* orientation = nullptr) const {
    if (rank < 1 || rank > GetNbCells()) return nullptr;
    if (orientation) *orientation = GetUse(rank).orientation;
    return GetUse(rank).cell.Get();
  }
  // Before the cell of that rank; 0 appends. Order and orientations read back as added; nothing else is checked.
  HRESULT AddCell(ZEOCell& cell, short orientation, int rank = 0);
  // First rank, 0 when absent.
  int Locate(const ZEOCell& cell, short* orientation = nullptr) const;

  // To be called after filling. Sorts the edges of a loop along it, and those of a wire into one chain, turned where
  // needed: in the sense of the first edge given, from the free end or, when closed, from that edge. Edges that are no
  // single chain stay as they are. Nothing happens to other domains.
  virtual HRESULT Complete();

  // The location in its latest holder; before it has one, the value set here.
  void SetLocation(int location);
  int GetLocation() const;

  // The bodies and cells that hold the domain.
  const ZEOUseList<ZEODomainUse>& GetHolders() const { return _holders; }
  const ZEOCellUse& GetUse(int rank) const { return *_cells[rank - 1]; }

 protected:
  friend class ZEOTopObject;
  friend class ZEOFace;
  using ZEOTopology::ZEOTopology;
  ~ZEODomain() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;
  void ChangeHolders(bool structure) override;

  // Brings the cells into a new order, given by their ranks, with new orientations.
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

// Edges one after the other.
class ZEO_KERNEL_API ZEOEdgeDomain : public ZEODomain {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::EdgeDomain, ZEOKVXKind::Wire};

  int GetNbEdges() const { return GetNbCells(); }
  ZEOEdge* GetEdge(int rank, short* orientation = nullptr) const;
  // The edges really chain back to the start. Found out once after each change.
  unsigned char IsClosed() const;

  // Rank 0 before the first edge, r after edge r. Of a closed domain the first and the last are the same vertex.
  ZEOVertex* GetVertex(int rank) const;
  // -1 when absent: 0 is a rank.
  int LocateVertex(const ZEOVertex& vertex) const;
  // 2 for an open domain; 0 and nulls when closed. The two tangents run along the domain.
  int GetExtremities(ZEOVertex*& first, ZEOVertex*& last, ZEOMathDirection* tangents = nullptr) const;
  // Reverses order and orientations.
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

// Borders a face, or lies in it.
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

// Faces. The oriented normal of a face is its own normal times its orientation here; in a shell of a volume the
// oriented normals point into the matter.
class ZEO_KERNEL_API ZEOShell : public ZEODomain {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Shell, ZEOKVXKind::Shell};

  // It has faces, and around every edge their uses cancel; edges inside a face do not count.
  unsigned char IsClosed() const;

 private:
  friend class ZEOGeoFactory;
  explicit ZEOShell(ZEOGeoFactory& factory) : ZEODomain(factory, ZEOKVXKind::Shell) {}
};

// Volumes, always with orientation 1.
class ZEO_KERNEL_API ZEOLump : public ZEODomain {
 public:
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Lump, ZEOKVXKind::Lump};

 private:
  friend class ZEOGeoFactory;
  explicit ZEOLump(ZEOGeoFactory& factory) : ZEODomain(factory, ZEOKVXKind::Lump) {}
};
