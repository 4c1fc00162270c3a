#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <memory>
#include <utility>

// A vector for lists that are nearly always short. Up to INSIDE entries are stored in the object itself, so they need
// no allocation, and are loaded together with their owner. All functions work as in std::vector.
template <class T, std::uint32_t INSIDE>
class ZEOSmallVector {
 public:
  ZEOSmallVector() {}
  ZEOSmallVector(ZEOSmallVector&& other) {
    for (T& entry : other) push_back(std::move(entry));
    other.Reset();
  }
  ZEOSmallVector& operator=(const ZEOSmallVector&) = delete;
  ~ZEOSmallVector() { Reset(); }

  std::size_t size() const { return _size; }
  bool empty() const { return _size == 0; }

  T* begin() { return _capacity == INSIDE ? _inside : _outside; }
  const T* begin() const { return _capacity == INSIDE ? _inside : _outside; }
  T* end() { return begin() + _size; }
  const T* end() const { return begin() + _size; }
  auto rbegin() { return std::reverse_iterator(end()); }
  auto rend() { return std::reverse_iterator(begin()); }

  T& operator[](std::size_t position) { return begin()[position]; }
  const T& operator[](std::size_t position) const { return begin()[position]; }
  const T& front() const { return *begin(); }
  T& back() { return end()[-1]; }

  void push_back(T value) {
    if (_size == _capacity) MoveOutside(2 * std::size_t(_capacity));
    std::construct_at(end(), std::move(value));
    ++_size;
  }
  void insert(const T* before, T value) {
    const std::ptrdiff_t position = before - begin();
    push_back(std::move(value));
    std::rotate(begin() + position, end() - 1, end());
  }
  void reserve(std::size_t capacity) {
    if (capacity > _capacity) MoveOutside(capacity);
  }
  void clear() { CutAt(begin()); }

  // Keeps the order of the other entries. Returns whether any was removed.
  template <class F>
  bool RemoveIf(F isRemoved) {
    const std::size_t formerSize = _size;
    CutAt(std::remove_if(begin(), end(), isRemoved));
    return _size != formerSize;
  }
  void Remove(T value) { CutAt(std::remove(begin(), end(), value)); }
  // Removes all entries, and frees the memory.
  void Reset() {
    clear();
    if (_capacity != INSIDE) std::allocator<T>().deallocate(_outside, _capacity);
    _capacity = INSIDE;
  }

 private:
  void CutAt(T* first) {
    std::destroy(first, end());
    _size = static_cast<std::uint32_t>(first - begin());
  }
  void MoveOutside(std::size_t capacity) {
    T* const entries = std::allocator<T>().allocate(capacity);
    const std::uint32_t size = _size;
    std::uninitialized_move(begin(), end(), entries);
    Reset();
    _outside = entries;
    _size = size;
    _capacity = static_cast<std::uint32_t>(capacity);
  }

  std::uint32_t _size = 0;
  std::uint32_t _capacity = INSIDE;
  union {
    T _inside[INSIDE];
    T* _outside;  // if the capacity is larger
  };
};
