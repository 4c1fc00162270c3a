#pragma once

#include <atomic>
#include <exception>

// Keeps the first error of tasks that run side by side until all have ended. If TBB saw it, it would end the loops
// within the other tasks early, without a word, and these would go on with lists that are filled in part.
class ErrorOfTasks {
 public:
  template <class Task>
  void Catch(Task&& task) {
    try {
      task();
    } catch (...) {
      if (!_isThere.exchange(true)) _error = std::current_exception();
    }
  }
  bool IsThere() const { return _isThere.load(std::memory_order_relaxed); }
  // When all have ended.
  void Throw() const {
    if (_error) std::rethrow_exception(_error);
  }

 private:
  std::atomic<bool> _isThere = false;
  std::exception_ptr _error;
};
