#pragma once

#include <type_traits>
#include <utility>

namespace support {

// Gives a variable another value until the end of the scope.
template <class T>
class Forced {
 public:
  Forced(T& variable, std::type_identity_t<T> value) : _variable(variable), _former(std::exchange(variable, value)) {}
  Forced(const Forced&) = delete;
  Forced& operator=(const Forced&) = delete;
  ~Forced() { _variable = _former; }

 private:
  T& _variable;
  T _former;
};

}  // namespace support
