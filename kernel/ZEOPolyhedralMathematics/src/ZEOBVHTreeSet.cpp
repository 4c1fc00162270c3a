/*
 * Keeps a list of trees, each under an id chosen by the caller and with an optional
 * transformation. Tree and transformation are looked up by id through a linear search, whereas
 * GetTreeId turns a position into an id.
 */
#include "ZEOPolyhedralMathematics/ZEOBVHTreeSet.h"

#include <algorithm>

ZEOBVHTreeSet::ZEOBVHTreeSet(int, int, int) {}

const ZEOBVHTreeSet::Entry* ZEOBVHTreeSet::Find(int id) const {
  const auto entry = std::find_if(_entries.begin(), _entries.end(), [id](const Entry& e) { return e.id == id; });
  return entry == _entries.end() ? nullptr : &*entry;
}

HRESULT ZEOBVHTreeSet::AddTree(int id, ZEOBVHTree* tree, const ZEOMathTransformation* transformation) {
  if (!tree || Find(id)) return E_FAIL;
  _entries.push_back({id, ZEORef<ZEOBVHTree>::Share(tree), transformation != nullptr,
                      transformation ? *transformation : ZEOMathTransformation()});
  return S_OK;
}

HRESULT ZEOBVHTreeSet::RemoveTree(int id) {
  return std::erase_if(_entries, [id](const Entry& entry) { return entry.id == id; }) ? S_OK : S_FALSE;
}

// Positions count from 1, so position 1 reads _entries[0]; a position out of range gives 0.
int ZEOBVHTreeSet::GetTreeId(int i) const { return i >= 1 && i <= GetNbTrees() ? _entries[i - 1].id : 0; }

ZEOBVHTree* ZEOBVHTreeSet::GetTree(int id) const {
  const Entry* entry = Find(id);
  return entry ? entry->tree.Get() : nullptr;
}

// The pointer refers into _entries, so adding or removing a tree can invalidate it. Null means an
// unknown id or a tree added without a transformation.
const ZEOMathTransformation* ZEOBVHTreeSet::GetTransformation(int id) const {
  const Entry* entry = Find(id);
  return entry && entry->isMoved ? &entry->transformation : nullptr;
}
