#pragma once

#include <map>
#include <vector>

// Numbers the keys that occur, from 1, so that triangles and faces only store an int.
template <class Key>
class ZEOQDPolyORMKeyTable {
 public:
  int GetNumber(const Key& key) {
    if (_Last > 0 && _Keys[_Last - 1] == key) return _Last;
    const auto [entry, isNew] = _NumberOf.try_emplace(key, static_cast<int>(_Keys.size()) + 1);
    if (isNew) _Keys.push_back(key);
    return _Last = entry->second;
  }
  // The number 0 stands for a face without key.
  const Key& Get(int number) const {
    static const Key none{};
    return number > 0 ? _Keys[number - 1] : none;
  }
  int GetSize() const { return static_cast<int>(_Keys.size()); }

 private:
  std::vector<Key> _Keys;
  std::map<Key, int> _NumberOf;
  int _Last = 0;  // many consecutive triangles have the same key
};
