#pragma once

#include <deque>
#include <vector>

#include "extrusion/ZEOQDPolyFacingWires.h"

class ZEOCloneManager;

// A sweep goes from wire to wire. This keeps what faces what in each step, and tells it for wires that are several
// steps apart.
class ZEO_OPERATORS_API ZEOQDPolySweepWireCoupling {
 public:
  // The rank of the step, from 1; 0 when the couples don't tell what faces what. The wires must live as long as this.
  int RecordCoupling(ZEOBody& from, ZEOBody& to, const std::vector<ZEOQDPolyCouple>& couples);

  // A step on which the wires part or meet: nothing is told of what faces what.
  int RecordLooseStep(ZEOBody& from, ZEOBody& to);
  // The step to a copy of the wires.
  int RecordCopy(ZEOBody& wires, ZEOBody& copy, const ZEOCloneManager& copier);
  int GetNbSteps() const { return static_cast<int>(_Records.size()); }
  // Behind that step, parts of the wires are gone.
  bool LosesParts(int rank) const { return _Records[rank - 1].losesParts; }

  // Composes these steps, each one backwards whose rank is negative.
  HRESULT ComputeCouplingFromRanks(const ZEORawCollint& ranks);

  // E_FAIL without a result. No couples behind a loose step.
  HRESULT GetCoupling(ZEOBody*& from, ZEOBody*& to, std::vector<ZEOQDPolyCouple>& couples) const;
  // Where these steps lose parts of the wires, they go backwards.
  bool LeadsBack() const { return _LeadsBack; }

 private:
  // Two wires out of two bodies.
  struct Link {
    const ZEOWire* wires[2];
    const ZEOQDPolyWireLayout* layouts[2];
    ZEOQDPolyWirePairs pairs;
  };
  struct Step {
    ZEOBody *from, *to;
    std::vector<Link> links;
    bool isLoose = false;
  };
  struct Record {
    ZEOBody *from, *to;
    std::deque<ZEOQDPolyFacingWires> facing;
    bool losesParts;
    bool isLoose = false;
  };

  static Step MakeStep(const Record& record, bool isReversed);
  static HRESULT Append(Step& step, const Step& next);
  HRESULT Compose(const std::vector<Step>& steps);

  std::deque<Record> _Records;
  Step _Result{};
  bool _LeadsBack = false;
};
