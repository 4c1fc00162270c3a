#pragma once

#include <memory>
#include <vector>

#include "ZEOQDModelInterfaces/ZEOTopObject.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOBodyDuplicator;
class ZEOCellHashTable;
class ZEOTopData;

// The shape that operators take and return: a list of domains of any dimension.
class ZEO_KERNEL_API ZEOBody : public ZEOTopObject {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Body);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Body, ZEOKVXKind::Body};

  short GetDimension() const override;
  // `homogeneous`: all domains have the highest dimension. `manifold`: no edge has more than two faces, and no vertex
  // more than two wire edges; `nonManifold` receives the cells that violate this. Returns 1 for an empty body and
  // leaves all outputs as they are.
  HRESULT GetHighestDimension(short& dimension, unsigned char& homogeneous, unsigned char* manifold = nullptr,
                              ZEOListPtrZEOCell* nonManifold = nullptr) const;
  // Returns whether the body has domains, all of them of this dimension.
  unsigned char IsHomogeneous(int dimension) const;
  // Returns whether the body still exists and has domains.
  unsigned char IsUsable() const;

  // Returns whether the cell or domain is in the body, at any depth.
  unsigned char IsHolding(const ZEOTopology& topology) const;
  // Returns how often domains of the body, at any depth, hold the cell.
  int GetNbUses(const ZEOCell& cell) const;
  // Returns the direct domain of the body in which the cell lies, at any depth; null if there is none or several.
  ZEODomain* GetSingleDomain(const ZEOCell& cell) const;

  // Returns a new set of the cells of this dimension (-1: of all), which the caller releases; null if there is none.
  ZEOCellHashTable* CreateCellTable(int dimension = -1) const;
  // Returns a tool that copies `source` into this new, empty body.
  ZEOBodyDuplicator* CreateDuplicator(ZEOBody& source, const ZEOTopData& topData);

  // Cells marked by `ZEOCell::Touch` for the next duplication of this body.
  const ZEOListPtrZEOCell& GetTouchedCells() const { return _touchedCells; }
  void ForgetTouchedCells() const { _touchedCells.RemoveAll(); }

  const ZEOUnicodeString& GetName() const { return _name; }
  void SetName(const ZEOUnicodeString& name) { _name = name; }

 private:
  friend class ZEOGeoFactory;
  friend class ZEOCell;
  explicit ZEOBody(ZEOGeoFactory& factory);
  ~ZEOBody() override;
  void Empty(std::vector<ZEOIKVXObject*>& used) override;
  void ChangeHolders(bool structure) override;

  // All that the body holds, at any depth, each with the direct domain in which it lies. It is built once there are
  // many queries between two changes; few queries are answered by walking up from the cell.
  struct Table;
  const Table* GetTable() const;

  mutable std::unique_ptr<Table> _table;
  mutable int _tableSize = 0;               // entries in the latest table; an estimate before the first one
  mutable int _nbQuestions = 0;             // queries since the latest change
  mutable ZEOListPtrZEOCell _touchedCells;  // for its next duplication; not part of the shape
  ZEOUnicodeString _name;
};

// The name is text from outside: clean it before using it as a file name.
ZEO_KERNEL_API void ZEOBodyPutName(ZEOBody* body, const ZEOUnicodeString& name);
ZEO_KERNEL_API ZEOUnicodeString ZEOBodyGetName(const ZEOBody* body);
