/*
 * Gives points and vectors resizable arrays in which reads and writes of entries share one range
 * check; set the size first, because writing to a position never grows the array.
 */
#pragma once

#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"

// A plain array for batch computations. Positions run from 0, unlike those of lists.
template <class T>
class ZEOMathSet {
 public:
  explicit ZEOMathSet(int size = 0) { SetSize(size); }

  int GetSize() const { return static_cast<int>(_entries.size()); }
  // Keeps the content; new entries are default values.
  void SetSize(int size) { _entries.resize(size > 0 ? size : 0); }

 protected:
  const T& At(int position) const {
    if (position < 0 || position >= GetSize()) ZEOKVXOutOfRange();
    return _entries[position];
  }
  // The cast only removes the const added here to reuse the check above, so it is valid: the
  // object itself isn't const.
  T& At(int position) { return const_cast<T&>(std::as_const(*this).At(position)); }

 private:
  std::vector<T> _entries;
};

class ZEOMathSetOfPoints : public ZEOMathSet<ZEOMathPoint> {
 public:
  using ZEOMathSet::ZEOMathSet;
  void SetPoint(int position, const ZEOMathPoint& point) { At(position) = point; }
  // The reference points into the array, so a later SetSize that reallocates leaves it dangling.
  const ZEOMathPoint& GetPoint(int position) const { return At(position); }
};

class ZEOMathSetOfVectors : public ZEOMathSet<ZEOMathVector> {
 public:
  using ZEOMathSet::ZEOMathSet;
  void SetVector(int position, const ZEOMathVector& vector) { At(position) = vector; }
  const ZEOMathVector& GetVector(int position) const { return At(position); }
};
