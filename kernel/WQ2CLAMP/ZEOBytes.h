#pragma once

#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>

// The binary format of records and files: consecutive little-endian numbers, floating-point ones bit for bit.
static_assert(std::endian::native == std::endian::little, "numbers are copied as they stand in memory");

// Appends numbers to a string of bytes.
class ZEOByteWriter {
 public:
  explicit ZEOByteWriter(std::string& target) : _target(target) {}

  template <class T>
  void Put(T value) {
    static_assert(std::is_arithmetic_v<T>);
    PutBytes(&value, sizeof value);
  }
  void PutBytes(const void* bytes, std::size_t size) { _target.append(static_cast<const char*>(bytes), size); }
  void PutCount(std::size_t count) { Put(static_cast<std::uint32_t>(count)); }

  // For points and vectors.
  template <class P>
  void PutCoordinates(const P& point) {
    const double coordinates[3] = {point.GetX(), point.GetY(), point.GetZ()};
    PutBytes(coordinates, sizeof coordinates);
  }

 private:
  std::string& _target;
};

// Reads numbers from bytes that may be damaged. Numbers that are missing or refused are read as 0, and make the reader
// fail permanently: from then on, nothing is left. So callers may test once after a group of reads, but have to test
// before they use a number as an index.
class ZEOByteReader {
 public:
  explicit ZEOByteReader(std::string_view bytes) : _left(bytes) {}

  template <class T>
  T Get() {
    static_assert(std::is_arithmetic_v<T>);
    T value{};
    if (const char* bytes = GetBytes(sizeof value)) std::memcpy(&value, bytes, sizeof value);
    return value;
  }
  // Returns the next bytes, or null if there are fewer.
  const char* GetBytes(std::size_t size) {
    if (_failed || size > _left.size()) {
      Fail();
      return nullptr;
    }
    const char* bytes = _left.data();
    _left.remove_prefix(size);
    return bytes;
  }

  // Reads a number of entries. It is refused if that many entries of the smallest size can't follow, so a list may be
  // sized by it.
  std::uint32_t GetCount(std::size_t smallestEntry) {
    const std::uint32_t count = Get<std::uint32_t>();
    if (count <= _left.size() / smallestEntry) return count;
    Fail();
    return 0;
  }

  // Refuses infinite and undefined numbers.
  double GetFinite() {
    const double value = Get<double>();
    if (std::isfinite(value)) return value;
    Fail();
    return 0.0;
  }
  template <class P>
  P GetCoordinates() {
    const double x = GetFinite(), y = GetFinite(), z = GetFinite();
    return P(x, y, z);
  }
  // Reads a direction bit for bit. It is refused unless its length is 1 up to rounding.
  template <class D>
  D GetDirection() {
    const double x = GetFinite(), y = GetFinite(), z = GetFinite();
    if (!(std::abs(x * x + y * y + z * z - 1.0) < 1e-9)) Fail();
    return D::FromUnitVector({x, y, z});
  }

  std::size_t GetLeft() const { return _left.size(); }
  bool HasFailed() const { return _failed; }
  void Fail() {
    _failed = true;
    _left = {};
  }

 private:
  std::string_view _left;
  bool _failed = false;
};
