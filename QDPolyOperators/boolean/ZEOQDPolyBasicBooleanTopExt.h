#pragma once

#include <set>
#include <vector>

#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"
#include "framework/ZEOQDPolyWrappingOperTopExt.h"

class ZEODisjointSets;
class ZEOQDPolyCellsPackManager;
class ZEOQDPolyWorkingObjects;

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
  // At least one of the bodies has to be polyhedral. The other one may also consist of planes and lines.
  static bool AreOperands(const ZEOTopData* topData, const ZEOBody* first, const ZEOBody* second);
  // Returns the exact bodies among the operands on which the result has to lie.
  static ZEOListPtrZEOBody GetExactTargets(ZEOBody* const (&operands)[2], const unsigned char (&lyingOnOperand)[2]);

  void DisableOperandsPersistency() { _PersistentOperand[0] = _PersistentOperand[1] = 0; }
  void DisableSimplifyMode() { _SimplifMode = 0; }

  void DumpExt(ZEOKVXOutput& out) override;
  unsigned char GetLyingOnTargetCxBodies(ZEOListPtrZEOBody& bodies, double& tolerance) override;
  void Clear() override;
  void DeclareInputBodiesWithPersistentMeshes(ZEOListPtrZEOBody& bodies) override;
  unsigned char GetVolumicMode() override { return _VolumicMode; }
  void GetSmartInputVolumicBodies(ZEOListPtrZEOBody& bodies) override;

  // `untouched` receives the domains of the operand that left nothing in the result, `unchanged` those that the result
  // contains cell by cell, and `clones` their copies there.
  virtual void RetrieveUntouchedDomains(int operand, ZEOListPtrZEODomain& untouched, ZEOListPtrZEODomain* unchanged,
                                        ZEOListPtrZEODomain* clones);

 protected:
  static constexpr short NoSide = 2;

  ZEOQDPolyBasicBooleanTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& first, ZEOBody& second,
                              unsigned char volumicMode);

  double GetOverlayTolerance() const { return _Tolerance.GetResolution(); }
  // Returns null for an operand that wasn't prepared.
  ZEOQDPolyOperBodyJournal* GetOperandJournal(int operand) const;

  // Returns the operand in the form that the algorithm needs. The flags determine what the journal records about its
  // cells. Returns null without an error for an infinite operand that misses the other one, since it cuts nothing, and
  // for both operands if they are apart.
  ZEOPolyBody* PrepareOperand(int operand, unsigned char deletionReporting, unsigned char modificationMode);

  // Builds the result body from the algorithm's result, and reports it. For `side`, see `Untouched`.
  [[nodiscard]] HRESULT BuildAndSetResult(ZEOPolyBody& polyResult, short side);
  // Lays a wire down on the operands on which it has to lie, and removes the points that don't affect its shape.
  // `final` is the result itself or a new body. `BuildAndSetResult` ends with this; results that were built in another
  // way need it, too.
  HRESULT CheckLayDownConsistency(ZEOBody& result, ZEOBody*& final);
  // Builds the result from untouched domains alone, if the algorithm left nothing.
  HRESULT RemoveUntouchedDomainsAndSetResult(short side);
  // Keeps only those domains in the list that lie on this side of the second operand, which must not cut them.
  HRESULT KeepDomainsOnSide(ZEOListPtrZEODomain& domains, short side) const;

  // Builds the result of a split from the selected cells. Parts of the split's result, and of the untouched domains of
  // the operands in use, are kept if they contain cells to keep. Parts end at the cut.
  HRESULT BuildResultWithCellsPacks(const unsigned char (&useOperand)[2], ZEOPolyBody* polyResult);
  // Returns the result cells where the operand cut the other one, and, in parallel, the cells from which they come.
  HRESULT RetrieveCutCells(int operand, ZEOListPtrZEOCell& images, ZEOListPtrZEOCell& sources) const;

  // Sorts the domains of the result by whether all of their cells come from the operand, some, or none.
  void IdentifyResultDomainsByContributionLevel(int operand, ZEOListPtrZEODomain& full, ZEOListPtrZEODomain& partial,
                                                ZEOListPtrZEODomain& none) const;

  // An end of an open wire of a cut.
  struct EndOfCut {
    ZEOMathPoint place;
    ZEODomain* wire;
  };
  // Finds the ends of the cut that lie on the operand, but not on its free border. Returns 1 if the cut doesn't lie on
  // the operand at all.
  HRESULT FindEndsInside(ZEOBody& cut, int operand, std::vector<EndOfCut>& ends);
  bool IsAmong(const std::vector<EndOfCut>& ends, const ZEOMathPoint& place) const;
  // Always returns E_FAIL. The error shows the wires of the ends, and `failure` names what has failed. Without ends,
  // the operands only touch.
  HRESULT FailWhereCutsEnd(const char* failure, const std::vector<EndOfCut>& ends);

  // Describes the field of records that says whether operands are persistent.
  void DescribeOperandsPersistency(ZEOQDPolyRecord& record, short since = 1);

  ZEOBody* const _Operands[2];
  unsigned char _PersistentOperand[2] = {1, 1};
  unsigned char _ExtrapolOperand[2] = {0, 0};
  // By operand: whether the result has to lie on it.
  unsigned char _LyingOnOperand[2] = {0, 0};
  // What happens to the domains of an operand that nothing cuts. Ignored: the algorithm decides. Stay: they are added
  // to the result. Go: they are removed. BySide: those on the side to keep are added, or all with NoSide or if wires
  // cut.
  enum class Untouched { Ignored, Stay, Go, BySide };
  Untouched _Untouched[2] = {Untouched::Ignored, Untouched::Ignored};
  // If not set, faces inside the matter of an operand are kept.
  unsigned char _SimplifMode = 1;
  const unsigned char _VolumicMode;
  // Cells that are closer than the resolution are merged.
  const int _TolerantMode;
  ZEOPolyBodyOverlayOptions _OverlayOptions;

  // A result is put together from
  //  - what the algorithm made: `BuildResultBody` makes a body of it;
  //  - what the algorithm wasn't given, because it is far from the other operand: faces, and in Booleans of two solids
  //    also whole solids. `BuildResultBody` adds them, see "Runs on parts of large bodies" in README.md;
  //  - domains that nothing cuts: `RemoveUntouchedDomains` adds them, or removes the algorithm's copies of them.
  // If this leaves nothing on a side, Booleans and splits of volumes succeed without a result. Splits of shells fail,
  // unless they keep the half space of an infinite plane.
  //
  //   state of a run     meaning                                       set by                  read by
  //   _Untouched         what happens to domains that nothing cuts     each operator           RemoveUntouchedDomains
  //   _DividedCells      volumes or faces of the first operand in      Booleans by surfaces, RetrieveUntouchedDomains,
  //                      parts that are cut. Domains without them are  and splits              splits
  //                      untouched. If it is empty, the untouched ones
  //                      are those that left nothing in the result
  //   _UntouchedDomains  domains that nothing cuts, kept or not        RemoveUntouchedDomains  splits of volumes
  //   _KeepDividingSet   an operand has walls inside, which are kept   PrepareOperand          Booleans

  unsigned char _KeepDividingSet = 0;
  std::set<const ZEOPolyCell*> _DividedCells;
  ZEOListPtrZEODomain _UntouchedDomains;

 private:
  HRESULT RemoveUntouchedDomains(ZEOBody*& result, short side);
  HRESULT ConvertExactDomains(int operand, ZEOListPtrZEODomain& domains, ZEOQDPolyWorkingObjects& working);
  bool SelectPacks(const ZEOQDPolyCellsPackManager& packs, ZEODisjointSets parts, const unsigned char (&useOperand)[2],
                   ZEORawCollint& selection) const;
  void LayDownOnOperand(ZEOBody& result, int operand) const;
};
