#pragma once

#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"
#include "framework/ZEOQDPolyWrappingOperTopExt.h"

class ZEODisjointSets;
class ZEOQDPolyCellsPackManager;

// Base of the operators that combine two bodies in one run of a polyhedral algorithm. Operands count from 0.
//
//   int ZEOQDPolyCombineTopExt::RunOperator() {
//     Clear();
//     ZEOPolyBody* first = PrepareOperand(0, ReportsDeletions, ReportsModifications);
//     ZEOPolyBody* second = PrepareOperand(1, ReportsDeletions, ReportsModifications);
//     if (!first || !second) return GetPendingError() ? E_FAIL : S_OK;
//     …  // the algorithm, with _OverlayOptions and _Observer
//     return BuildAndSetResult(*polyResult, NoSide) < 0 ? E_FAIL : S_OK;
//   }
class ZEO_OPERATORS_API ZEOQDPolyBasicBooleanTopExt : public ZEOQDPolyWrappingOperTopExt {
 public:
  // One body is polyhedral at least. The other one may also consist of planes and lines.
  static bool AreOperands(const ZEOTopData* topData, const ZEOBody* first, const ZEOBody* second);
  // The exact ones among the operands on which the result is to lie.
  static ZEOListPtrZEOBody GetExactTargets(ZEOBody* const (&operands)[2], const unsigned char (&lyingOnOperand)[2]);

  void DisableOperandsPersistency() { _PersistentOperand[0] = _PersistentOperand[1] = 0; }
  void DisableSimplifyMode() { _SimplifMode = 0; }

  void DumpExt(ZEOKVXOutput& out) override;
  unsigned char GetLyingOnTargetCxBodies(ZEOListPtrZEOBody& bodies, double& tolerance) override;
  void Clear() override;
  void DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) override;
  unsigned char GetVolumicMode() override { return _VolumicMode; }
  void GetSmartInputVolumicBodies(ZEOListPtrZEOBody& bodies) override;

  // Domains of an operand that left nothing in the result; those that stand in it cell by cell, with their copies
  // there.
  virtual void RetrieveUntouchedDomains(int operand, ZEOListPtrZEODomain& untouched, ZEOListPtrZEODomain* unchanged,
                                        ZEOListPtrZEODomain* clones);

 protected:
  static constexpr short NoSide = 2;

  ZEOQDPolyBasicBooleanTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& first, ZEOBody& second,
                              unsigned char volumicMode);

  double GetOverlayTolerance() const { return _Tolerance.GetResolution(); }
  // Null for an operand that was not prepared.
  ZEOQDPolyOperBodyJournal* GetOperandJournal(int operand) const;

  // The body that the algorithm takes. The flags say what the journal tells of the operand's cells. Null without
  // error for an infinite operand that misses the other one: it has nothing to cut; and for both when they are apart.
  ZEOPolyBody* PrepareOperand(int operand, unsigned char deletionReporting, unsigned char modificationMode);

  // The step after the algorithm: makes the result body and reports it. The side tells which untouched domains a cut by
  // an infinite plane keeps; NoSide means all.
  [[nodiscard]] HRESULT BuildAndSetResult(ZEOPolyBody& polyResult, short side);
  // The end of that step, for results that come from elsewhere: a wire is laid down on the operands on which it is to
  // lie, and loses the points that carry no shape. The final body is the result itself, or a new one.
  HRESULT CheckLayDownConsistency(ZEOBody& result, ZEOBody*& final);
  // The same when the algorithm left nothing.
  HRESULT RemoveUntouchedDomainsAndSetResult(short side);

  // The step after a split whose result is described by the selected cells: of what the split made, and of the domains
  // of the operands in use that it left out, the parts stay that hold cells to keep. Parts end at the cut.
  HRESULT BuildResultWithCellsPacks(const unsigned char (&useOperand)[2], ZEOPolyBody* polyResult);
  // The result cells that the operand cut into the other one, in parallel with the cells that they come from.
  HRESULT RetrieveCutCells(int operand, ZEOListPtrZEOCell& images, ZEOListPtrZEOCell& sources) const;

  // The domains of the result whose cells all come from the operand, those of which some do, and the others.
  void IdentifyResultDomainsByContributionLevel(int operand, ZEOListPtrZEODomain& full, ZEOListPtrZEODomain& partial,
                                                ZEOListPtrZEODomain& none) const;

  // Where an open wire of a cut ends.
  struct EndOfCut {
    ZEOMathPoint place;
    ZEODomain* wire;
  };
  // Finds the ends that lie on the operand, but not on its free border. 1 when the cut doesn't lie on it at all.
  HRESULT FindEndsInside(ZEOBody& cut, int operand, std::vector<EndOfCut>& ends);
  bool IsAmong(const std::vector<EndOfCut>& ends, const ZEOMathPoint& place) const;
  // Always E_FAIL. The error shows the wires of the ends; the name stands for what has failed. Without ends the
  // operands only touch.
  HRESULT FailWhereCutsEnd(const char* failure, const std::vector<EndOfCut>& ends);

  // The field of records that tells whether operands are persistent.
  void DescribeOperandsPersistency(ZEOQDPolyRecord& record, short since = 1);

  ZEOBody* const _Operands[2];
  unsigned char _PersistentOperand[2] = {1, 1};
  unsigned char _ExtrapolOperand[2] = {0, 0};
  // The result lies on the operand.
  unsigned char _LyingOnOperand[2] = {0, 0};
  // What becomes of the domains of each operand that nothing cuts: what the algorithm makes of them; they come into the
  // result; they go; those on the side to keep come into it, unless wires cut: then all do.
  enum class Untouched { Ignored, Stay, Go, BySide };
  Untouched _Untouched[2] = {Untouched::Ignored, Untouched::Ignored};
  // Without, faces that lie inside the matter of an operand stay.
  unsigned char _SimplifMode = 1;
  const unsigned char _VolumicMode;
  // What lies nearer than the resolution becomes common.
  const int _TolerantMode;
  ZEOPolyBodyOverlayOptions _OverlayOptions;

  // Of the latest run.
  unsigned char _KeepDividingSet = 0;
  ZEOListPtrZEOCell _FullCells[2];
  // All that nothing cut.
  ZEOListPtrZEODomain _UntouchedDomains;

 private:
  HRESULT RemoveUntouchedDomains(ZEOBody*& result, short side);
  HRESULT KeepDomainsOnSide(ZEOListPtrZEODomain& domains, short side) const;
  bool SelectPacks(const ZEOQDPolyCellsPackManager& packs, ZEODisjointSets parts, const unsigned char (&useOperand)[2],
                   ZEORawCollint& selection) const;
  void LayDownOnOperand(ZEOBody& result, int operand) const;
};
