#pragma once

#include <vector>

#include "ZEOTopologicalObjects/ZEOTopOperator.h"

// Groups loose cells into domains: volumes that share a face become lumps, faces that share an edge shells, edges that
// share a vertex wires, and each vertex gets its own domain. The cells are used, not copied.
//
// Two cells are connected through a lower cell that has exactly two uses among the listed cells; where three or more
// meet, domains end. Orientations of 1 and -1 are given by the caller; with any other value, the cell is oriented like
// its neighbours. Domains are in the order of their first listed cell, the edges of a wire in chain order.
class ZEO_KERNEL_API ZEOTopToolsCreateDomains : public ZEOTopOperator {
  ZEO_META_CLASS(ZEOTopToolsCreateDomains, ZEOTopOperator)

 public:
  ~ZEOTopToolsCreateDomains() override;

  // What to do if a given orientation contradicts that of the neighbours: 0 (the default) fails, 1 reverses the cell, 2
  // ends the domain between them. If some of the connected cells have no given orientation, 2 acts like 1. One-sided
  // surfaces fail, unless all their cells have given orientations: then 1, too, ends domains where these contradict
  // each other.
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

  struct Plan;  // the domains to be created
  void PlanDomains(Plan& plan);
  static bool FitsGivenOrientations(const Plan& plan, const std::vector<int>& group);
  bool PartAtContradictions(Plan& plan, const std::vector<int>& group) const;
  void FollowGivenOrientations(Plan& plan, const std::vector<int>& group);
  void BuildDomains(const Plan& plan, ZEOBody& body);

  ZEOBody* _Target;  // null for a new body
  ZEOListPtrZEOCell _Cells;
  ZEORawCollint _Orientations;
  ZEOListPtrZEODomain* _CallersDomains;
  unsigned char _CheckOption = 0;

  ZEOListPtrZEODomain _Domains;
  bool _HasTurned = false;  // whether a cell was reversed
  bool _IsFaulty = false;   // whether there is no consistent orientation
};

// Creates a new body from the cells. Returns null for an empty list, or if there are fewer orientations than cells.
// Null cells are skipped together with their orientations. The caller deletes the operator.
ZEO_KERNEL_API ZEOTopToolsCreateDomains* ZEOCreateNewTopCreateDomains(ZEOGeoFactory* factory, ZEOTopData& topData,
                                                                      const ZEOListPtrZEOCell& cells,
                                                                      const ZEORawCollint& orientations);
// Adds the domains to an existing body. `Run` fills the list of domains.
ZEO_KERNEL_API ZEOTopToolsCreateDomains* ZEOPQDCreateTopCreateDomains(ZEOBody* target, const ZEOListPtrZEOCell& cells,
                                                                      const ZEORawCollint& orientations,
                                                                      ZEOListPtrZEODomain& domains,
                                                                      ZEOTopData& topData);
