#pragma once

#include <memory>
#include <vector>

#include "ZEOQDModelInterfaces/ZEOTopObject.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

class ZEOBodyDuplicator;
class ZEOCellHashTable;
class ZEOTopData;

// What operators take and give: domains of any dimension.
class ZEO_KERNEL_API ZEOBody : public ZEOTopObject {
 public:
  static constexpr unsigned int TypeId = ZEOKVXTypeId(ZEOKVXKind::Body);
  static constexpr ZEOKVXKindRange Kinds{ZEOKVXKind::Body, ZEOKVXKind::Body};

  short GetDimension() const override;
  // Homogeneous: all its domains have that dimension. Manifold: no edge with more than two faces, no vertex with more
  // than two wire edges; the others go to the list. 1 for an empty body, all outputs untouched.
  HRESULT GetHighestDimension(short& dimension, unsigned char& homogeneous, unsigned char* manifold = nullptr,
                              ZEOListPtrZEOCell* nonManifold = nullptr) const;
  // It has domains, and only of that dimension.
  unsigned char IsHomogeneous(int dimension) const;
  // Not removed, and not without domains.
  unsigned char IsUsable() const;

  // The cell or domain is in the body, at any depth.
  unsigned char IsHolding(const ZEOTopology& topology) const;
  // Entries of the body's domains, at any depth, that hold the cell.
  int GetNbUses(const ZEOCell& cell) const;
  // The one own domain of the body in which the cell lies, at any depth; null when there is none or several.
  ZEODomain* GetSingleDomain(const ZEOCell& cell) const;

  // Released by the caller; null when there is no such cell.
  ZEOCellHashTable* CreateCellTable(int dimension = -1) const;
  // Copies the source into this new, empty body.
  ZEOBodyDuplicator* CreateDuplicator(ZEOBody& source, const ZEOTopData& topData);

  // The cells that were touched for the duplication of this body.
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

  // What the body holds, at any depth, with the own domain in which it lies. Made when many questions come between two
  // changes; few questions are answered by walking up from the cell.
  struct Table;
  const Table* AskTable() const;

  mutable std::unique_ptr<Table> _table;
  mutable int _tableSize = 0;               // Of the latest table, or about that of the first one.
  mutable int _nbQuestions = 0;             // Since the latest change.
  mutable ZEOListPtrZEOCell _touchedCells;  // For its next duplication; no part of the body.
  ZEOUnicodeString _name;
};

// The name is text from outside: whoever makes a file name of it cleans it first.
ZEO_KERNEL_API void ZEOBodyPutName(ZEOBody* body, const ZEOUnicodeString& name);
ZEO_KERNEL_API ZEOUnicodeString ZEOBodyGetName(const ZEOBody* body);
