#pragma once

#include <atomic>
#include <exception>

// Stores the first error of parallel tasks until all of them have ended. If TBB saw the error, it would silently cancel
// the loops inside the other tasks, and these would continue with partly filled lists.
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
  // To be called after all tasks have ended.
  void Throw() const {
    if (_error) std::rethrow_exception(_error);
  }

 private:
  std::atomic<bool> _isThere = false;
  std::exception_ptr _error;
};
