#include "ZEOPolyhedralMathematics/ZEOHTable.h"

#include <algorithm>

#include "WQ2CLAMP/ZEOSystem.h"

template <int KEYS, int DATA>
auto ZEOHTableCore<KEYS, DATA>::FindOrAdd(const Key& key, bool& added) -> Entry& {
  const Entry* found = Find(key);
  added = !found;
  if (found) return const_cast<Entry&>(*found);

  if (_entries.size() >= 2 * static_cast<std::size_t>(_size) + 8) DropRemoved();
  Entry& entry = _entries.emplace_back();
  std::copy(key.begin(), key.end(), entry.begin());
  ++_size;
  AddSlot(key, _entries.size() - 1);
  return entry;
}

template <int KEYS, int DATA>
HRESULT ZEOHTableCore<KEYS, DATA>::RemoveKey(const Key& key) {
  const Entry* entry = Find(key);
  if (!entry) return S_FALSE;
  const_cast<Entry&>(*entry)[0] = ZEOHWord::Removed();
  --_size;
  return S_OK;
}

template <int KEYS, int DATA>
HRESULT ZEOHTableCore<KEYS, DATA>::MoveKey(const Key& from, const Key& to) {
  const Entry* entry = Find(from);
  if (!entry) return S_FALSE;
  if (const Entry* other = Find(to)) return other == entry ? S_OK : E_FAIL;

  // The slot of the old key still leads to the entry; a search passes it because the key differs.
  std::copy(to.begin(), to.end(), const_cast<Entry&>(*entry).begin());
  AddSlot(to, entry - _entries.data());
  return S_OK;
}

template <int KEYS, int DATA>
void ZEOHTableCore<KEYS, DATA>::AddSlot(const Key& key, std::size_t position) {
  if (2 * (_nbUsedSlots + 1) > _slots.size()) return RebuildIndex();
  const std::size_t last = _slots.size() - 1;
  std::size_t slot = Hash(key) & last;
  while (_slots[slot]) slot = (slot + 1) & last;
  _slots[slot] = static_cast<std::uint32_t>(position + 1);
  ++_nbUsedSlots;
}

template <int KEYS, int DATA>
void ZEOHTableCore<KEYS, DATA>::RebuildIndex() {
  _slots.assign(std::bit_ceil(3 * static_cast<std::size_t>(_size) + 8), 0);
  _nbUsedSlots = 0;
  for (std::size_t position = 0; position < _entries.size(); ++position) {
    const Entry& entry = _entries[position];
    if (entry[0] == ZEOHWord::Removed()) continue;
    Key key;
    std::copy_n(entry.begin(), KEYS, key.begin());
    AddSlot(key, position);
  }
}

template <int KEYS, int DATA>
void ZEOHTableCore<KEYS, DATA>::DropRemoved() {
  std::erase_if(_entries, [](const Entry& entry) { return entry[0] == ZEOHWord::Removed(); });
  RebuildIndex();
}

template class ZEOHTableCore<1, 0>;
template class ZEOHTableCore<1, 1>;
template class ZEOHTableCore<2, 1>;
template class ZEOHTableCore<3, 1>;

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
