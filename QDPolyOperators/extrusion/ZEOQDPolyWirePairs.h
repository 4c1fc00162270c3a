#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOQDPolyWireLayout;

// Pairs of places that face each other on two wires. See ZEOQDPolyWireLayout.
class ZEO_OPERATORS_API ZEOQDPolyWirePairs {
 public:
  struct Pair {
    double reference, target;
    friend bool operator==(const Pair&, const Pair&) = default;
  };

  void Add(double reference, double target) { _Pairs.push_back({reference, target}); }

  // Sorts the pairs, and gives each vertex of both wires a partner. Pairs that cross others are removed. Between two
  // pairs, equal fractions of both lengths face each other. In topological mode, vertices face each other one by one if
  // both wires have the same number of them.
  //
  // From pair to pair, both places then increase or stay the same, but never do both stay the same, and no vertex lies
  // in between. On closed wires, the last pair is the first one, a turn later. Fails if only one wire is closed, and
  // for closed wires without a pair.
  HRESULT Complete(const ZEOQDPolyWireLayout& reference, const ZEOQDPolyWireLayout& target, unsigned char topological);

  // Removes pairs inside the edges of that wire. If there are no others, they are moved to the nearer ends. The pairs
  // have to be complete.
  void KeepToVertices(double Pair::*side, const ZEOQDPolyWireLayout& layout);

  const std::vector<Pair>& GetPairs() const { return _Pairs; }

  // Returns the pairs between the reference of this coupling and the target of the next one, whose reference is the
  // target of this one. Both have to be complete. The result isn't.
  ZEOQDPolyWirePairs Follow(const ZEOQDPolyWirePairs& next) const;
  // Exchanges reference and target.
  ZEOQDPolyWirePairs Reverse() const;

 private:
  // A place of one wire, with all places that face it, in the order along the other wire.
  struct Fan {
    double place;
    std::vector<double> others;
  };
  std::vector<Fan> GetFans(double Pair::*side, double Pair::*other) const;

  std::vector<Pair> _Pairs;
  Pair _Turn{0, 0};  // the lengths of closed wires; 0 for open ones
};
