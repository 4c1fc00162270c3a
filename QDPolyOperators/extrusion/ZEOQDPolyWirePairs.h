#pragma once

#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOQDPolyWireLayout;

// What faces what on two wires: pairs of places, see ZEOQDPolyWireLayout.
class ZEO_OPERATORS_API ZEOQDPolyWirePairs {
 public:
  struct Pair {
    double reference, target;
    friend bool operator==(const Pair&, const Pair&) = default;
  };

  void Add(double reference, double target) { _Pairs.push_back({reference, target}); }

  // Sorts the pairs and gives each vertex of both wires a partner. Pairs that cross others go. Between two pairs equal
  // shares of both lengths face each other; in topological mode, vertices one by one where both wires have as many.
  //
  // Then both places rise or stand still from pair to pair, never both stand still, and no vertex lies in between. On
  // closed wires the last pair is the first one, a turn later. E_FAIL for a closed wire with an open one, and for
  // closed wires without a pair.
  HRESULT Complete(const ZEOQDPolyWireLayout& reference, const ZEOQDPolyWireLayout& target, unsigned char topological);

  // Once complete: pairs inside the edges of that wire go. Where there are no others, they move to the nearer ends.
  void KeepToVertices(double Pair::*side, const ZEOQDPolyWireLayout& layout);

  const std::vector<Pair>& GetPairs() const { return _Pairs; }

  // From the reference of this coupling to the target of the next one, whose reference is the target of this. Both are
  // complete; what comes out is not.
  ZEOQDPolyWirePairs Follow(const ZEOQDPolyWirePairs& next) const;
  // Reference and target exchanged.
  ZEOQDPolyWirePairs Reverse() const;

 private:
  // What faces one place of a wire in common, in the order along the other wire.
  struct Fan {
    double place;
    std::vector<double> others;
  };
  std::vector<Fan> GetFans(double Pair::*side, double Pair::*other) const;

  std::vector<Pair> _Pairs;
  Pair _Turn{0, 0};  // The lengths of closed wires; 0 for open ones.
};
