#pragma once

#include <vector>

#include "UnionFind.h"

namespace Arrangement {

// Two patches of an operand side by side at a bar.
struct Contact {
  // Beside a cutter, or at needles, one can't be sure: there only those are joined that it parts nowhere else, first
  // where they touch along the longest bars.
  enum Kind : unsigned char { Joined, Doubtful, Unknown, Parted };
  int bar, one, two;
  double length;
  Kind kind;
};

// Finds what hangs together for each of several cutters.
//
// Mostly a cutter is at few of the bars. So the cutters are halved again and again, and what none of a half touches is
// joined once for all of them (offline dynamic connectivity).
class PieceFinder {
 public:
  // The contacts of all bars as they are without cutters.
  PieceFinder(int nbPatches, int nbBars, std::vector<Contact> contacts);

  // Its contacts in place of those, at the bars where it is.
  void AddCutter(std::vector<Contact> contacts);
  UnionFind Run();

 private:
  using Contacts = std::vector<const Contact*>;
  void Divide(int beginCutter, int endCutter, Contacts open);
  void JoinUntouched(const Contacts& open);
  void CutBy(int cutter, const Contacts& open);

  // Sets of patches, whose joins can be taken back.
  int Find(int patch) const {
    while (_parent[patch] != patch) patch = _parent[patch];
    return patch;
  }
  bool AreJoined(const Contact& contact) const { return Find(contact.one) == Find(contact.two); }
  void Join(int one, int two);
  void TakeBackJoins(std::size_t count);

  std::vector<Contact> _contact;
  std::vector<std::vector<Contact>> _ofCutter;
  std::vector<unsigned char> _isParted;  // by contact: some cutter keeps its patches apart
  std::vector<int> _parent, _size;       // by patch
  std::vector<int> _joined;              // patches that got a parent, one after the other
  // The last set of cutters that touches a bar, and a set of patches.
  int _round = 0;
  std::vector<int> _roundOfBar, _roundOfPatch;
};

}  // namespace Arrangement
