/*
 * Implements a hash table that stores its entries in one list and finds them through an index of
 * slots. A slot holds the position of an entry plus 1, or 0 if it is free. Removing a key only
 * marks its entry; marked entries are dropped when the index is full and gets rebuilt.
 */
#include "ZEOPolyhedralMathematics/ZEOHTable.h"

#include <algorithm>

#include "WQ2CLAMP/ZEOSystem.h"

template <int KEYS, int DATA>
auto ZEOHTableCore<KEYS, DATA>::FindOrAdd(const Key& key, bool& added) -> Entry& {
  std::size_t slot = _slots.empty() ? 0 : FindSlot(key);
  added = _slots.empty() || _slots[slot] == 0;
  if (!added) return _entries[_slots[slot] - 1];

  // A table without slots must count as full, too, as the rebuild creates the first ones.
  if (IsIndexFull()) {
    DropRemoved();
    // The rebuild has changed the index, so the slot found before is no longer valid.
    slot = FindSlot(key);
  }
  Entry& entry = _entries.emplace_back(Entry{});
  std::copy(key.begin(), key.end(), entry.begin());
  _slots[slot] = static_cast<std::uint32_t>(_entries.size());
  ++_nbUsedSlots;
  ++_size;
  return entry;
}

template <int KEYS, int DATA>
HRESULT ZEOHTableCore<KEYS, DATA>::RemoveKey(const Key& key) {
  const Entry* entry = Find(key);
  if (!entry) return S_FALSE;
  const_cast<Entry&>(*entry)[0] = ZEOHWord::Removed();
  // _nbUsedSlots stays as it is, because the slot refers to the marked entry until the next
  // rebuild.
  --_size;
  return S_OK;
}

template <int KEYS, int DATA>
void ZEOHTableCore<KEYS, DATA>::RebuildIndex() {
  // Ten entries give bit_ceil(46) = 64 slots.
  _slots.assign(std::bit_ceil(3 * static_cast<std::size_t>(_size) + 16), 0);
  for (std::size_t position = 0; position < _entries.size(); ++position) {
    const Entry& entry = _entries[position];
    if (entry[0] == ZEOHWord::Removed()) continue;
    Key key;
    std::copy_n(entry.begin(), KEYS, key.begin());
    _slots[FindSlot(key)] = static_cast<std::uint32_t>(position + 1);
  }
  _nbUsedSlots = _size;
}

template <int KEYS, int DATA>
void ZEOHTableCore<KEYS, DATA>::DropRemoved() {
  std::erase_if(_entries, [](const Entry& entry) { return entry[0] == ZEOHWord::Removed(); });
  RebuildIndex();
  _entries.reserve(_slots.size() / 2);  // as many entries as this index can hold
}

template class ZEOHTableCore<1, 0>;
template class ZEOHTableCore<1, 1>;
template class ZEOHTableCore<2, 1>;
template class ZEOHTableCore<3, 1>;

// Returns the smallest prime that is at least n: 8 gives 11, and anything below 2 gives 2.
int Poly_UpToNiceModulo(int n) {
  const auto isPrime = [](int p) {
    for (int divisor = 2; divisor <= p / divisor; ++divisor) {
      if (p % divisor == 0) return false;
    }
    return true;
  };
  int prime = std::max(n, 2);
  while (!isPrime(prime)) ++prime;
  return prime;
}

int ZEOPolyGetThreadCount(int asked) {
  const int processors = ZEOThreads::GetProcessorsNumber();
  return asked == -1 ? processors : std::clamp(asked, 1, processors);
}
