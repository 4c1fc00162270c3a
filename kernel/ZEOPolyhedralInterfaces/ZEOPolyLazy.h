#pragma once

#include <atomic>

// A value that is computed on first use and kept until its owner changes. Several threads may call `Get` at once: the
// first one computes the value, the others wait.
template <class T>
class ZEOPolyLazy {
 public:
  ZEOPolyLazy() = default;
  ZEOPolyLazy(const ZEOPolyLazy&) = delete;
  ZEOPolyLazy& operator=(const ZEOPolyLazy&) = delete;
  ~ZEOPolyLazy() { Reset(); }

  template <class F>
  const T& Get(F compute) const {
    if (const T* value = _value.load(std::memory_order_acquire)) return *value;
    const Lock lock(_busy);
    if (!_value.load(std::memory_order_relaxed)) _value.store(new T(compute()), std::memory_order_release);
    return *_value.load(std::memory_order_relaxed);
  }
  void Reset() {
    if (_value.load(std::memory_order_relaxed)) delete _value.exchange(nullptr, std::memory_order_relaxed);
  }

 private:
  struct Lock {
    explicit Lock(std::atomic_flag& flag) : busy(flag) {
      while (busy.test_and_set(std::memory_order_acquire)) busy.wait(true, std::memory_order_relaxed);
    }
    ~Lock() {
      busy.clear(std::memory_order_release);
      busy.notify_one();
    }
    std::atomic_flag& busy;
  };

  mutable std::atomic<T*> _value = nullptr;
  mutable std::atomic_flag _busy;
};
