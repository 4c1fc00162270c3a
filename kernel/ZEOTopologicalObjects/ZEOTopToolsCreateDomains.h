#pragma once

#include <vector>

#include "ZEOTopologicalObjects/ZEOTopOperator.h"

// Groups loose cells into domains: volumes that share a face into lumps, faces that share an edge into shells, edges
// that share a vertex into wires, each vertex alone. The cells are used, not copied.
//
// Two cells are joined across a lower cell that has exactly two uses among the listed cells; where three or more meet,
// domains end. Orientations of 1 and -1 are the caller's, every other value leaves the cell free: it follows its
// neighbours. Domains come in the order of their first listed cell, the edges of a wire in chain order.
class ZEO_KERNEL_API ZEOTopToolsCreateDomains : public ZEOTopOperator {
  ZEO_META_CLASS(ZEOTopToolsCreateDomains, ZEOTopOperator)

 public:
  ~ZEOTopToolsCreateDomains() override;

  // What to do with a given orientation that contradicts the neighbours': 0 (default) fail, 1 turn the cell, 2 end the
  // domain between them. One-sided surfaces fail, unless all their cells have orientations: then 1 parts
  // them where these contradict each other, too.
  void SetCheckOption(unsigned char option) { _CheckOption = option; }

  void GetCreatedDomains(ZEOListPtrZEODomain& domains) const;

 protected:
  int RunOperator() override;

 private:
  friend ZEO_KERNEL_API ZEOTopToolsCreateDomains* ZEOCreateNewTopCreateDomains(ZEOGeoFactory* factory,
                                                                               ZEOTopData& topData,
                                                                               const ZEOListPtrZEOCell& cells,
                                                                               const ZEORawCollint& orientations);
  friend ZEO_KERNEL_API ZEOTopToolsCreateDomains* ZEOPQDCreateTopCreateDomains(ZEOBody* target,
                                                                               const ZEOListPtrZEOCell& cells,
                                                                               const ZEORawCollint& orientations,
                                                                               ZEOListPtrZEODomain& domains,
                                                                               ZEOTopData& topData);

  ZEOTopToolsCreateDomains(ZEOGeoFactory& factory, const ZEOTopData& topData, ZEOBody* target,
                           const ZEOListPtrZEOCell& cells, const ZEORawCollint& orientations,
                           ZEOListPtrZEODomain* callersDomains);

  struct Plan;  // What domains there will be.
  void PlanDomains(Plan& plan);
  static bool FitsGivenOrientations(const Plan& plan, const std::vector<int>& group);
  bool PartAtContradictions(Plan& plan, const std::vector<int>& group) const;
  void FollowGivenOrientations(Plan& plan, const std::vector<int>& group);
  void BuildDomains(const Plan& plan, ZEOBody& body);

  ZEOBody* _Target;  // Null for a new body.
  ZEOListPtrZEOCell _Cells;
  ZEORawCollint _Orientations;
  ZEOListPtrZEODomain* _CallersDomains;
  unsigned char _CheckOption = 0;

  ZEOListPtrZEODomain _Domains;
  bool _HasTurned = false;  // a cell
  bool _IsFaulty = false;   // There is no consistent orientation.
};

// Makes a new body of the cells. Null for an empty list or fewer orientations than cells; a null cell is left out with
// its orientation. The caller deletes the operator.
ZEO_KERNEL_API ZEOTopToolsCreateDomains* ZEOCreateNewTopCreateDomains(ZEOGeoFactory* factory, ZEOTopData& topData,
                                                                      const ZEOListPtrZEOCell& cells,
                                                                      const ZEORawCollint& orientations);
// The same into an existing body. `Run` fills the list of domains.
ZEO_KERNEL_API ZEOTopToolsCreateDomains* ZEOPQDCreateTopCreateDomains(ZEOBody* target, const ZEOListPtrZEOCell& cells,
                                                                      const ZEORawCollint& orientations,
                                                                      ZEOListPtrZEODomain& domains,
                                                                      ZEOTopData& topData);
