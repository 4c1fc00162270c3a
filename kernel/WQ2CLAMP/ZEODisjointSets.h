#pragma once

#include <algorithm>
#include <numeric>
#include <vector>

// Disjoint sets of the numbers from 0 on (union-find). Each number is first a set of its own. A set is identified by
// its lowest number.
class ZEODisjointSets {
 public:
  explicit ZEODisjointSets(int count) : _Lower(count) { std::iota(_Lower.begin(), _Lower.end(), 0); }

  // Adds a number as a set of its own, and returns it.
  int Add() {
    _Lower.push_back(static_cast<int>(_Lower.size()));
    return _Lower.back();
  }

  int Find(int number) {
    while (_Lower[number] != number) number = _Lower[number] = _Lower[_Lower[number]];
    return number;
  }
  void Join(int a, int b) {
    if (_Lower[a] == _Lower[b]) return;  // the usual case if neighbours are joined
    a = Find(a);
    b = Find(b);
    _Lower[std::max(a, b)] = std::min(a, b);
  }

  // Returns the set of each number. The sets are numbered from 0, in the order of their lowest numbers.
  std::vector<int> NumberSets() const {
    std::vector<int> sets;
    sets.reserve(_Lower.size());
    for (int number = 0, count = 0; const int lower : _Lower) sets.push_back(lower == number++ ? count++ : sets[lower]);
    return sets;
  }

 private:
  std::vector<int> _Lower;  // by number: a lower one of the same set; the lowest leads to itself
};
