#pragma once

#include <cmath>
#include <cstdint>

// A signed integer of fixed length, in two's complement; limb 0 is the lowest. Overflow isn't checked: the caller has
// to know how many bits the numbers need. A product is as long as both factors together.
template <int N>
struct ZEOPolyFixedInteger {
  std::uint64_t limb[N] = {};

  ZEOPolyFixedInteger() = default;
  ZEOPolyFixedInteger(__int128 value) {
    static_assert(N >= 2);
    limb[0] = static_cast<std::uint64_t>(value);
    limb[1] = static_cast<std::uint64_t>(value >> 64);
    for (int i = 2; i < N; ++i) limb[i] = value < 0 ? ~0ull : 0;
  }

  bool IsNegative() const { return limb[N - 1] >> 63; }
  int Sign() const {
    if (IsNegative()) return -1;
    std::uint64_t any = 0;
    for (std::uint64_t l : limb) any |= l;
    return any != 0;
  }

  ZEOPolyFixedInteger& operator+=(const ZEOPolyFixedInteger& other) {
    unsigned char carry = 0;
    for (int i = 0; i < N; ++i) carry = AddWithCarry(limb[i], other.limb[i], carry);
    return *this;
  }
  ZEOPolyFixedInteger& operator-=(const ZEOPolyFixedInteger& other) {
    unsigned char carry = 1;
    for (int i = 0; i < N; ++i) carry = AddWithCarry(limb[i], ~other.limb[i], carry);
    return *this;
  }
  ZEOPolyFixedInteger operator+(const ZEOPolyFixedInteger& other) const { return ZEOPolyFixedInteger(*this) += other; }
  ZEOPolyFixedInteger operator-(const ZEOPolyFixedInteger& other) const { return ZEOPolyFixedInteger(*this) -= other; }
  ZEOPolyFixedInteger operator-() const { return ZEOPolyFixedInteger() -= *this; }

  // Accurate enough for filters and for the final rounding: the error is a few units in the last place.
  double ToDouble() const {
    const ZEOPolyFixedInteger size = IsNegative() ? -*this : *this;
    double value = 0;
    for (int i = N - 1; i >= 0; --i) value = value * 0x1p64 + static_cast<double>(size.limb[i]);
    return IsNegative() ? -value : value;
  }

 private:
  static unsigned char AddWithCarry(std::uint64_t& a, std::uint64_t b, unsigned char carry) {
    const unsigned __int128 sum = static_cast<unsigned __int128>(a) + b + carry;
    a = static_cast<std::uint64_t>(sum);
    return static_cast<unsigned char>(sum >> 64);
  }
};

template <int A, int B>
ZEOPolyFixedInteger<A + B> operator*(const ZEOPolyFixedInteger<A>& a, const ZEOPolyFixedInteger<B>& b) {
  ZEOPolyFixedInteger<A + B> product;
  for (int i = 0; i < A; ++i) {
    std::uint64_t carry = 0;
    for (int j = 0; j < B; ++j) {
      const unsigned __int128 sum = static_cast<unsigned __int128>(a.limb[i]) * b.limb[j] + product.limb[i + j] + carry;
      product.limb[i + j] = static_cast<std::uint64_t>(sum);
      carry = static_cast<std::uint64_t>(sum >> 64);
    }
    product.limb[i + B] = carry;
  }
  // The limbs were multiplied as unsigned numbers: for a negative factor of N limbs, subtract the other factor times
  // 2^(64 N).
  auto takeOff = [&product](const auto& factor, int length, int shift) {
    unsigned char borrow = 0;
    for (int i = 0; i < length; ++i) {
      const unsigned __int128 difference =
          static_cast<unsigned __int128>(product.limb[i + shift]) - factor.limb[i] - borrow;
      product.limb[i + shift] = static_cast<std::uint64_t>(difference);
      borrow = (difference >> 64) != 0;
    }
  };
  if (a.IsNegative()) takeOff(b, B, A);
  if (b.IsNegative()) takeOff(a, A, B);
  return product;
}
