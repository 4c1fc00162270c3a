#pragma once

#include <algorithm>
#include <numeric>
#include <vector>

// Sets of the numbers from 0 on, each number alone at first. A set is known by its lowest number.
class ZEODisjointSets {
 public:
  explicit ZEODisjointSets(int count) : _Lower(count) { std::iota(_Lower.begin(), _Lower.end(), 0); }

  // Answers one more number, alone at first.
  int Add() {
    _Lower.push_back(static_cast<int>(_Lower.size()));
    return _Lower.back();
  }

  int Find(int number) {
    while (_Lower[number] != number) number = _Lower[number] = _Lower[_Lower[number]];
    return number;
  }
  void Join(int a, int b) {
    if (_Lower[a] == _Lower[b]) return;  // mostly so where neighbours are joined
    a = Find(a);
    b = Find(b);
    _Lower[std::max(a, b)] = std::min(a, b);
  }

  // The set of each number, when the sets are counted from 0 by their lowest numbers.
  std::vector<int> NumberSets() const {
    std::vector<int> sets;
    sets.reserve(_Lower.size());
    for (int number = 0, count = 0; const int lower : _Lower) sets.push_back(lower == number++ ? count++ : sets[lower]);
    return sets;
  }

 private:
  std::vector<int> _Lower;  // Leads to a lower number of the same set, at last to the lowest.
};
