#pragma once

#include <deque>
#include <vector>

#include "extrusion/ZEOQDPolyFacingWires.h"

class ZEOCloneManager;

// Records which points of the wires face each other in each step of a sweep, and derives it for wires that are several
// steps apart.
class ZEO_OPERATORS_API ZEOQDPolySweepWireCoupling {
 public:
  // Records a step. Returns its rank, from 1, or 0 if the couples don't determine what faces what. The wires must live
  // as long as this object.
  int RecordCoupling(ZEOBody& from, ZEOBody& to, const std::vector<ZEOQDPolyCouple>& couples);

  // Records a step in which wires are split or merged: what faces what is unknown there.
  int RecordLooseStep(ZEOBody& from, ZEOBody& to);
  // Records the step to a copy of the wires.
  int RecordCopy(ZEOBody& wires, ZEOBody& copy, const ZEOCloneManager& copier);
  int GetNbSteps() const { return static_cast<int>(_Records.size()); }
  // Returns whether parts of the wires are lost in the step.
  bool LosesParts(int rank) const { return _Records[rank - 1].losesParts; }

  // Composes these steps. Steps with a negative rank are reversed.
  HRESULT ComputeCouplingFromRanks(const ZEORawCollint& ranks);

  // Returns E_FAIL if no steps were composed. There are no couples if one of the steps is loose.
  HRESULT GetCoupling(ZEOBody*& from, ZEOBody*& to, std::vector<ZEOQDPolyCouple>& couples) const;
  // Returns whether the first of the composed steps that loses parts of the wires is reversed.
  bool LeadsBack() const { return _LeadsBack; }

 private:
  // Two wires of different bodies that face each other.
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
