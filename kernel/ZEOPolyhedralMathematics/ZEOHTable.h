#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOPolyhedralInterfaces/ZEOPolyRawVector.h"
#include "ZEOSysTS/ZEOExport.h"

// A key or value of a table: a number or a pointer.
class ZEOHWord {
 public:
  constexpr ZEOHWord() = default;
  constexpr ZEOHWord(int value) : _bits(static_cast<std::uint32_t>(value)) {}
  // Rotates the low bits, which alignment sets to 0, to the other end. So neighbouring objects get neighbouring
  // numbers.
  ZEOHWord(const void* pointer) : _bits(std::rotr(std::uint64_t(reinterpret_cast<std::uintptr_t>(pointer)), 4)) {}
  // 0 and -0 are the same key.
  constexpr explicit ZEOHWord(double value) : _bits(std::bit_cast<std::uint64_t>(value == 0.0 ? 0.0 : value)) {}

  constexpr int AsInt() const { return static_cast<int>(static_cast<std::uint32_t>(_bits)); }
  void* AsPtr() const { return reinterpret_cast<void*>(static_cast<std::uintptr_t>(std::rotl(_bits, 4))); }
  constexpr double AsDouble() const { return std::bit_cast<double>(_bits); }
  constexpr std::uint64_t GetBits() const { return _bits; }

  // Marks a removed entry. No int, pointer or number has these bits.
  static constexpr ZEOHWord Removed() {
    ZEOHWord word;
    word._bits = ~std::uint64_t(0);
    return word;
  }

  friend constexpr bool operator==(ZEOHWord, ZEOHWord) = default;

 private:
  std::uint64_t _bits = 0;
};

// The common implementation of all tables: entries in insertion order, and an open-addressing index to find them. An
// entry consists of its key words, followed by its data words. A removed entry stays, marked in its first key, until an
// insertion rebuilds the index. So only insertions invalidate iterators.
template <int KEYS, int DATA>
class ZEOHTableCore {
 public:
  int Size() const { return _size; }
  unsigned char IsEmpty() const { return _size == 0; }
  HRESULT RemoveAll() {
    *this = ZEOHTableCore();
    return S_OK;
  }

 protected:
  using Key = std::array<ZEOHWord, KEYS>;
  using Entry = std::array<ZEOHWord, KEYS + DATA>;

  const Entry* Find(const Key& key) const {
    if (_slots.empty()) return nullptr;
    const std::uint32_t found = _slots[FindSlot(key)];
    return found ? &_entries[found - 1] : nullptr;
  }
  // Returns the entry of the key, or a new one with data 0.
  Entry& FindOrAdd(const Key& key, bool& added);
  HRESULT RemoveKey(const Key& key);

  class Walk {
   public:
    explicit Walk(const ZEOHTableCore& table) : _table(&table) { Begin(); }
    void Begin() {
      _position = 0;
      SkipRemoved();
    }
    unsigned char End() const { return _position >= _table->_entries.size(); }

   protected:
    void Next() {
      ++_position;
      SkipRemoved();
    }
    ZEOHWord GetWord(int k) const { return _table->_entries[_position][k]; }

   private:
    void SkipRemoved() {
      while (!End() && GetWord(0) == ZEOHWord::Removed()) ++_position;
    }

    const ZEOHTableCore* _table;
    std::size_t _position;
  };

 private:
  static bool HasKey(const Entry& entry, const Key& key) {
    for (int k = 0; k < KEYS; ++k) {
      if (entry[k] != key[k]) return false;
    }
    return true;
  }
  // Single keys are their own hash: thus sequential keys, such as vertex numbers, access memory sequentially.
  static std::uint64_t Hash(const Key& key) {
    if constexpr (KEYS == 1) return key[0].GetBits();
    std::uint64_t hash = 0;
    for (const ZEOHWord word : key) {
      hash = (hash ^ word.GetBits()) * 0x9E3779B97F4A7C15u;
      hash ^= hash >> 32;
    }
    return hash;
  }
  // Returns the slot of the key, or the free slot for it. Each probe mixes in more bits of the hash, and in the end the
  // probes pass through all slots.
  std::size_t FindSlot(const Key& key) const {
    const std::size_t last = _slots.size() - 1;
    std::uint64_t hash = Hash(key);
    std::size_t slot = hash & last;
    while (_slots[slot] && !HasKey(_entries[_slots[slot] - 1], key)) {
      hash >>= 5;
      slot = (5 * slot + hash + 1) & last;
    }
    return slot;
  }
  bool IsIndexFull() const { return 2 * (_nbUsedSlots + 1) > _slots.size(); }
  void RebuildIndex();
  void DropRemoved();

  ZEOPolyRawVector<Entry> _entries;
  // 0 if free, otherwise the entry's position + 1. The size is a power of two.
  ZEOPolyRawVector<std::uint32_t> _slots;
  std::size_t _nbUsedSlots = 0;  // at most half of them
  int _size = 0;                 // number of entries that aren't removed
};

extern template class ZEO_KERNEL_API ZEOHTableCore<1, 0>;
extern template class ZEO_KERNEL_API ZEOHTableCore<1, 1>;
extern template class ZEO_KERNEL_API ZEOHTableCore<2, 1>;
extern template class ZEO_KERNEL_API ZEOHTableCore<3, 1>;

// Typed access to the keys of a table. Null pointers aren't allowed as keys; the int 0 is.
template <class Base, class K, class... More>
class ZEOHTableKeys : public Base {
 public:
  unsigned char Contains(K key, More... more) const { return this->Find(ToKey(key, more...)) != nullptr; }
  // Returns 1 if the key isn't in the table.
  HRESULT Remove(K key, More... more) { return this->RemoveKey(ToKey(key, more...)); }

  // Iterates over the entries in insertion order. Meanwhile data may be changed and keys removed, but nothing inserted.
  class Iterator : public Base::Walk {
   public:
    explicit Iterator(const ZEOHTableKeys& table) : Base::Walk(table) {}
    Iterator& operator++() {
      this->Next();
      return *this;
    }
    // Pointers are returned as `void*`.
    auto GetKey() const { return As<K>(this->GetWord(0)); }
    auto GetKey1() const { return As<K>(this->GetWord(0)); }
    auto GetKey2() const { return As<K>(this->GetWord(1)); }
  };

 protected:
  static typename Base::Key ToKey(K key, More... more) { return {ZEOHWord(key), ZEOHWord(more)...}; }
  static bool IsKey(K key) {
    if constexpr (std::is_pointer_v<K>) return key != nullptr;
    return true;
  }
  template <class T>
  static auto As(ZEOHWord word) {
    if constexpr (std::is_same_v<T, int>) {
      return word.AsInt();
    } else if constexpr (std::is_same_v<T, double>) {
      return word.AsDouble();
    } else if constexpr (std::is_pointer_v<T>) {
      return word.AsPtr();
    } else {
      return word;
    }
  }
};

template <class Base, class K>
class ZEOHTableSet : public ZEOHTableKeys<Base, K> {
 public:
  // Returns 0 if the key was added, 1 if it was there already, E_FAIL for a null pointer.
  HRESULT Insert(K key) {
    if (!this->IsKey(key)) return E_FAIL;
    bool added;
    this->FindOrAdd(this->ToKey(key), added);
    return added ? S_OK : S_FALSE;
  }
};

template <class Base, class D, class K, class... More>
class ZEOHTableMap : public ZEOHTableKeys<Base, K, More...> {
  using Keys = ZEOHTableKeys<Base, K, More...>;

 public:
  // Returns 0 if the entry was added, 1 if the key was there already and keeps its data, E_FAIL for a null pointer.
  HRESULT Insert(K key, More... more, D data) {
    return Enter(this->ToKey(key, more...), data, Keys::IsKey(key), false);
  }
  // Adds or replaces an entry; a replaced entry keeps its position.
  HRESULT Set(K key, More... more, D data) { return Enter(this->ToKey(key, more...), data, Keys::IsKey(key), true); }

  // Returns whether there is an entry, even if its data is null or 0. Otherwise `data` isn't changed.
  unsigned char Locate(K key, More... more, D& data) const {
    const auto* entry = this->Find(this->ToKey(key, more...));
    if (entry) data = Keys::template As<D>(entry->back());
    return entry != nullptr;
  }
  template <class T>
  requires std::is_pointer_v<D>
  unsigned char Locate(K key, More... more, T*& data) const {
    const auto* entry = this->Find(this->ToKey(key, more...));
    if (entry) data = static_cast<T*>(entry->back().AsPtr());
    return entry != nullptr;
  }
  // Returns 0 or null if there is no entry.
  D Get(K key, More... more) const {
    D data{};
    Locate(key, more..., data);
    return data;
  }

  class Iterator : public Keys::Iterator {
   public:
    explicit Iterator(const ZEOHTableMap& table) : Keys::Iterator(table) {}
    D GetData() const { return Keys::template As<D>(this->GetWord(1 + sizeof...(More))); }
  };

 private:
  HRESULT Enter(const typename Base::Key& key, D data, bool isKey, bool replace) {
    if (!isKey) return E_FAIL;
    bool added;
    auto& entry = this->FindOrAdd(key, added);
    if (added || replace) entry.back() = ZEOHWord(data);
    return added || replace ? S_OK : S_FALSE;
  }
};

// Typed tables derive from untyped ones, which can read their entries. A set of ints is a `ZEOHTable_D`.
class ZEOHTable_D : public ZEOHTableSet<ZEOHTableCore<1, 0>, ZEOHWord> {};
class ZEOHTable_K_D : public ZEOHTableMap<ZEOHTableCore<1, 1>, ZEOHWord, ZEOHWord> {};
class ZEOHTable_KK_D : public ZEOHTableMap<ZEOHTableCore<2, 1>, ZEOHWord, ZEOHWord, ZEOHWord> {};

class ZEOSetOfPtr : public ZEOHTableSet<ZEOHTable_D, const void*> {};
class ZEOHTableOfPtrToPtr : public ZEOHTableMap<ZEOHTable_K_D, void*, const void*> {};
class ZEOMapOfPtrToPtr : public ZEOHTableOfPtrToPtr {};
class ZEOMapOfPtrToInt : public ZEOHTableMap<ZEOHTable_K_D, int, const void*> {};
class ZEOMapOfIntToInt : public ZEOHTableMap<ZEOHTable_K_D, int, int> {};
class ZEOMapOfIntToPtr : public ZEOHTableMap<ZEOHTable_K_D, void*, int> {};
class ZEOMapOfIntIntToInt : public ZEOHTableMap<ZEOHTable_KK_D, int, int, int> {};
class ZEOMapOfIntIntToPtr : public ZEOHTableMap<ZEOHTable_KK_D, void*, int, int> {};
class ZEOMapOf3DoublesToInt : public ZEOHTableMap<ZEOHTableCore<3, 1>, int, double, double, double> {};

// Returns the smallest prime that isn't less than n.
ZEO_KERNEL_API int Poly_UpToNiceModulo(int n);

// Returns the number of threads for intensive work: -1 requests one per processor, other numbers are clamped between 1
// and the number of processors.
ZEO_KERNEL_API int ZEOPolyGetThreadCount(int asked);
