#pragma once

#include <compare>
#include <initializer_list>
#include <type_traits>
#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"

// The growable list behind all list names below. Positions run from 1 to Size(); 0 means "none". The order matters,
// entries may be null and may repeat, and a list doesn't own the objects to which its pointers lead.
template <class T>
class ZEOColl {
 public:
  // Generic code recognises containers by these names.
  using value_type = T;
  using iterator = T*;
  using const_iterator = const T*;

  ZEOColl() = default;
  ZEOColl(std::initializer_list<T> values) : _entries(values) {}

  // Copies a list whose pointers are converted implicitly, like edges to cells.
  template <class U>
  explicit ZEOColl(const ZEOColl<U>& list) {
    Append(list);
  }

  int Size() const { return static_cast<int>(_entries.size()); }

  T& operator[](int position) {
    if (!IsPosition(position)) ZEOKVXOutOfRange();
    return _entries[position - 1];
  }
  const T& operator[](int position) const {
    if (!IsPosition(position)) ZEOKVXOutOfRange();
    return _entries[position - 1];
  }

  // Returns T() outside the list. For positions from a map or record, where 0 means "none".
  T Get(int position) const { return IsPosition(position) ? _entries[position - 1] : T(); }
  T& Last() { return (*this)[Size()]; }

  HRESULT Append(const T& value) {
    _entries.push_back(value);
    return S_OK;
  }
  // Appends all entries in order. A list may be appended to itself.
  template <class U>
  HRESULT Append(const ZEOColl<U>& list) {
    static_assert(std::is_same_v<U, T> || (std::is_pointer_v<U> && std::is_pointer_v<T>));
    const int count = list.Size();
    for (int k = 0; k < count; ++k) _entries.push_back(list.Data()[k]);
    return S_OK;
  }
  // Appends the value unless there is an equal entry. Returns whether it was appended.
  unsigned char AppendOnce(const T& value) {
    if (Locate(value)) return 0;
    Append(value);
    return 1;
  }
  // Inserts before the entry at that position; Size() + 1 appends.
  HRESULT Insert(int position, const T& value) {
    if (position != Size() + 1 && !IsPosition(position)) return E_FAIL;
    _entries.insert(_entries.begin() + (position - 1), value);
    return S_OK;
  }

  HRESULT RemoveAt(int position) {
    if (!IsPosition(position)) return E_FAIL;
    _entries.erase(_entries.begin() + (position - 1));
    return S_OK;
  }
  // Removes every occurrence. Returns how many there were.
  int Remove(const T& value) {
    const T removed = value;  // `value` may be an entry of this list
    return static_cast<int>(std::erase(_entries, removed));
  }
  void RemoveAll() { _entries.clear(); }
  // Keeps the first occurrence of each value.
  void RemoveDuplicates();
  void RemoveNulls() { Remove(T()); }

  // Returns the first position of the value, or 0 if it isn't in the list.
  int Locate(const T& value) const {
    for (int k = 0; k < Size(); ++k) {
      if (_entries[k] == value) return k + 1;
    }
    return 0;
  }

  // Shortens the list, or extends it with T(). Check counts from a record before you use them here.
  void SetSize(int size) { _entries.resize(size > 0 ? size : 0); }

  void Reverse() {
    for (int low = 0, high = Size() - 1; low < high; ++low, --high) std::swap(_entries[low], _entries[high]);
  }
  void Sort() {
    Sort([](const T& a, const T& b) { return a < b ? -1 : b < a ? 1 : 0; });
  }
  // Sorts by a comparison that returns a number below 0, 0 or a number above 0. Equal entries keep their order. A
  // comparison that contradicts itself gives some order, but never reads outside the list.
  template <class F>
  void Sort(F compare);

  // Data()[0] is the entry at position 1. Addresses are valid until the list grows or shrinks.
  T* Data() { return _entries.data(); }
  const T* Data() const { return _entries.data(); }
  T* begin() { return Data(); }
  const T* begin() const { return Data(); }
  T* end() { return Data() + _entries.size(); }
  const T* end() const { return Data() + _entries.size(); }

  friend bool operator==(const ZEOColl& a, const ZEOColl& b) { return a._entries == b._entries; }

 private:
  bool IsPosition(int position) const { return position >= 1 && position <= Size(); }

  std::vector<T> _entries;
};

template <class T>
template <class F>
void ZEOColl<T>::Sort(F compare) {
  static_assert(std::is_same_v<std::invoke_result_t<F&, const T&, const T&>, int>,
                "the comparison answers below 0, 0 or above 0, not yes or no");
  // Merges neighbouring sorted runs, which are twice as long in every pass.
  const std::size_t size = _entries.size();
  std::vector<T> merged;
  merged.reserve(size);
  for (std::size_t run = 1; run < size; run *= 2) {
    merged.clear();
    for (std::size_t first = 0; first < size; first += 2 * run) {
      const std::size_t middle = first + run < size ? first + run : size;
      const std::size_t end = middle + run < size ? middle + run : size;
      std::size_t left = first, right = middle;
      while (left < middle || right < end) {
        const bool takeRight = left == middle || (right < end && compare(_entries[left], _entries[right]) > 0);
        merged.push_back(std::move(_entries[takeRight ? right++ : left++]));
      }
    }
    _entries.swap(merged);
  }
}

template <class T>
void ZEOColl<T>::RemoveDuplicates() {
  ZEOColl<T> kept;
  if constexpr (std::is_scalar_v<T>) {
    // Among the positions sorted by value, equal entries are neighbours, and their first occurrence comes first.
    ZEOColl<int> positions;
    for (int k = 0; k < Size(); ++k) positions.Append(k);
    positions.Sort([this](int a, int b) {
      const auto order = std::weak_order(_entries[a], _entries[b]);
      return order < 0 ? -1 : order > 0 ? 1 : 0;
    });
    std::vector<char> repeated(_entries.size());
    for (int k = 1; k < Size(); ++k) {
      const int position = positions.Data()[k];
      repeated[position] = _entries[position] == _entries[positions.Data()[k - 1]];
    }
    for (int k = 0; k < Size(); ++k) {
      if (!repeated[k]) kept.Append(_entries[k]);
    }
  } else {
    for (const T& entry : _entries) kept.AppendOnce(entry);
  }
  *this = std::move(kept);
}

class ZEOUnicodeString;
class ZEOMathPoint;
class ZEOMathPoint2D;
class ZEOMathVector;
class ZEOMathVector2D;
class ZEOMathDirection;
class ZEOMathDirection2D;
class ZEOCrvParam;
class ZEOPolySurfParam;
class ZEOBody;
class ZEOCell;
class ZEOVolume;
class ZEOFace;
class ZEOEdge;
class ZEOVertex;
class ZEODomain;
class ZEOShell;
class ZEOWire;
class ZEOTopology;
class ZEOGeometry;
class ZEOIKVXObject;
class ZEOPolyCell;
class ZEOPolyFace;
class ZEOPolyVolume;
class ZEOKVXDiagnosis;
class ZEOQDPolyAnomaly;
class ZEOKVXJournalList;

using ZEORawCollint = ZEOColl<int>;
using ZEORawColldouble = ZEOColl<double>;
using ZEORawCollPV = ZEOColl<void*>;  // cast an entry back to exactly the pointer type that was stored
using ZEOListPtrKVXVoidP = ZEORawCollPV;

using ZEOListValShort = ZEOColl<short>;
using ZEOListValZEOBoolean = ZEOColl<ZEOBoolean>;
using ZEOListValZEOUnicodeString = ZEOColl<ZEOUnicodeString>;
using ZEOListValZEOString = ZEOListValZEOUnicodeString;
using ZEOListValZEOMathPoint = ZEOColl<ZEOMathPoint>;
using ZEOListValZEOMathPoint2D = ZEOColl<ZEOMathPoint2D>;
using ZEOListValZEOMathVector = ZEOColl<ZEOMathVector>;
using ZEOListValZEOMathVector2D = ZEOColl<ZEOMathVector2D>;
using ZEOListValZEOMathDirection = ZEOColl<ZEOMathDirection>;
using ZEOListValZEOMathDirection2D = ZEOColl<ZEOMathDirection2D>;
using ZEOListValZEOCrvParam = ZEOColl<ZEOCrvParam>;
using ZEOListValZEOPolySurfParam = ZEOColl<ZEOPolySurfParam>;

using ZEOListPtrZEOBody = ZEOColl<ZEOBody*>;
using ZEOListPtrZEOCell = ZEOColl<ZEOCell*>;
using ZEOListPtrZEOVolume = ZEOColl<ZEOVolume*>;
using ZEOListPtrZEOFace = ZEOColl<ZEOFace*>;
using ZEOListPtrZEOEdge = ZEOColl<ZEOEdge*>;
using ZEOListPtrZEOVertex = ZEOColl<ZEOVertex*>;
using ZEOListPtrZEODomain = ZEOColl<ZEODomain*>;
using ZEOListPtrZEOShell = ZEOColl<ZEOShell*>;
using ZEOListPtrZEOWire = ZEOColl<ZEOWire*>;
using ZEOListPtrZEOTopology = ZEOColl<ZEOTopology*>;
using ZEOListPtrZEOGeometry = ZEOColl<ZEOGeometry*>;
using ZEOListPtrZEOIKVXObject = ZEOColl<ZEOIKVXObject*>;
using ZEOListPtrZEOPolyCell = ZEOColl<ZEOPolyCell*>;
using ZEOListPtrZEOPolyFace = ZEOColl<ZEOPolyFace*>;
using ZEOListPtrZEOPolyVolume = ZEOColl<ZEOPolyVolume*>;
using ZEOListPtrZEOKVXDiagnosis = ZEOColl<ZEOKVXDiagnosis*>;
using ZEOListPtrZEOQDPolyAnomaly = ZEOColl<ZEOQDPolyAnomaly*>;
using ZEOListPtrZEOKVXJournalList = ZEOColl<ZEOKVXJournalList*>;
using ZEOListPtrZEOKVXJournal = ZEOListPtrZEOKVXJournalList;
