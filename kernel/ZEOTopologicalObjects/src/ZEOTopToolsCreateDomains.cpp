/*
 * Groups loose cells into connected domains with matching orientations and adds these to a new or
 * given body. A run first plans everything on a cell graph and creates domains only if the plan is
 * acceptable, so rejected input leaves the target body unchanged. Given orientations of 1 and -1
 * are wishes, while other values leave the choice to the graph. The check option decides whether
 * contradictions to them make the run fail, reverse cells or split groups.
 */
#include "ZEOTopologicalObjects/ZEOTopToolsCreateDomains.h"

#include <algorithm>
#include <vector>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOCellGraph.h"
#include "ZEOTopologicalObjects/ZEOFetchAhead.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

// Cells are numbered from 0 in the order in which they enter the graph. The vectors by cell share
// this index, and the domains consist of such indices.
struct ZEOTopToolsCreateDomains::Plan {
  ZEOCellGraph graph;
  std::vector<short> given;  // by cell: orientation given by the caller
  // Found by the graph; 0 marks a cell that isn't in a group yet.
  std::vector<short> orientations;
  // By cell: whether it keeps its given orientation, and is only connected with neighbours that are consistent with it.
  std::vector<unsigned char> isParted;
  std::vector<std::vector<int>> domains;
};

ZEOTopToolsCreateDomains::ZEOTopToolsCreateDomains(ZEOGeoFactory& factory, const ZEOTopData& topData, ZEOBody* target,
                                                   const ZEOListPtrZEOCell& cells, const ZEORawCollint& orientations,
                                                   ZEOListPtrZEODomain* callersDomains)
    : ZEOTopOperator(factory, topData, 0, nullptr),
      _Target(target),
      _Cells(cells),
      _Orientations(orientations),
      _CallersDomains(callersDomains) {}

ZEOTopToolsCreateDomains::~ZEOTopToolsCreateDomains() = default;

void ZEOTopToolsCreateDomains::GetCreatedDomains(ZEOListPtrZEODomain& domains) const { domains = _Domains; }

int ZEOTopToolsCreateDomains::RunOperator() {
  SetResult(nullptr);
  _Domains.RemoveAll();
  // Reset for each run, since planning only ever sets these flags.
  _HasTurned = _IsFaulty = false;

  Plan plan;
  PlanDomains(plan);
  // Reversed cells are an error only with check option 0; a faulty group is one with every option.
  if (_IsFaulty || (_HasTurned && !_CheckOption)) return E_FAIL;

  // The first cell decides whether a new body is polyhedral or exact. This needs at least one
  // cell, which the creating functions below ensure.
  ZEOBody* body = _Target ? _Target : ZEOTopTools::CreateBodyWithTheSameTypeOf(plan.graph.GetCell(0), GetFactory());
  BuildDomains(plan, *body);
  if (GetFreezeMode()) ZEOQDPolyBodyFreeze(body, GetSoftwareConfiguration());
  if (_CallersDomains) *_CallersDomains = _Domains;
  SetResult(body);
  return S_OK;
}

// Groups and orients the cells; changes nothing in the factory yet.
void ZEOTopToolsCreateDomains::PlanDomains(Plan& plan) {
  ZEOObjectNumbers nbListings;
  for (int rank = 1; rank <= _Cells.Size(); ++rank) {
    ZEOFetchAhead(_Cells, rank, ZEOFetched::BordersAndTheirCells);
    // Skips nulls and repeated cells, so ranks and graph indices may differ. The list A, null, A,
    // B gives A index 0 and B index 1, with the orientations of ranks 1 and 4.
    if (!_Cells[rank] || ++nbListings[*_Cells[rank]] > 1) continue;
    plan.graph.AddCell(*_Cells[rank]);
    plan.given.push_back(static_cast<short>(_Orientations[rank]));
  }
  const int nbCells = static_cast<int>(plan.given.size());
  plan.orientations.resize(nbCells);
  plan.isParted.resize(nbCells);
  std::vector<int> group;
  for (int cell = 0; cell < nbCells; ++cell) {
    if (plan.orientations[cell] != 0) continue;
    if (!plan.isParted[cell]) {
      const bool hasTwoSides = plan.graph.CollectGroup(cell, group, plan.orientations);
      // With option 2, a two-sided group must also match all given orientations, apart from a
      // common reversal.
      const bool isSound = hasTwoSides && (_CheckOption != 2 || FitsGivenOrientations(plan, group));
      // If parting isn't possible, only a one-sided group is faulty. One that merely contradicts
      // the given orientations is kept, and its cells are reversed later.
      if (!isSound && !PartAtContradictions(plan, group)) _IsFaulty |= !hasTwoSides;
    }
    // Also reached right after parting, which has reset the cells to 0. This collects the part
    // around the current cell; later passes of the loop pick up the rest.
    if (plan.isParted[cell]) plan.graph.CollectFittingGroup(cell, plan.given, group, plan.orientations);
    const int dimension = plan.graph.GetCell(cell).GetDimension();
    if (dimension == 1 || dimension == 2) FollowGivenOrientations(plan, group);
    // Sorted last, because the final orientations are passed to the sorting of the chain.
    if (dimension == 1) plan.graph.SortChain(group, plan.orientations);
    plan.domains.push_back(group);
  }
}

bool ZEOTopToolsCreateDomains::FitsGivenOrientations(const Plan& plan, const std::vector<int>& group) {
  // The product is 1 where both orientations agree and -1 where they are opposite. Given 1, -1 and
  // found -1, 1 yield -1 twice and fit; given 1, 1 and found 1, -1 yield 1 and -1 and don't.
  const auto getTurn = [&](int cell) { return plan.given[cell] * plan.orientations[cell]; };
  return std::ranges::all_of(group, [&](int cell) { return getTurn(cell) == getTurn(group.front()); });
}

// What remains of a valid shell may form a one-sided surface, connected across edges where the shell only touched
// itself. The given orientations show which edges these are. Returns false if a cell has none.
bool ZEOTopToolsCreateDomains::PartAtContradictions(Plan& plan, const std::vector<int>& group) const {
  const auto isFree = [&](int cell) { return plan.given[cell] != 1 && plan.given[cell] != -1; };
  if (_CheckOption == 0 || std::ranges::any_of(group, isFree)) return false;
  for (const int cell : group) {
    plan.isParted[cell] = 1;
    // Back to 0, so that PlanDomains regards the cell as not grouped and collects it again.
    plan.orientations[cell] = 0;
  }
  return true;
}

// The first given orientation decides for the group; cells that contradict it are reversed.
void ZEOTopToolsCreateDomains::FollowGivenOrientations(Plan& plan, const std::vector<int>& group) {
  // For given 0, -1, -1 and found 1, 1, -1, the second cell sets turn to -1. The third would need
  // 1 and sets _HasTurned. The group ends as -1, -1, 1.
  int turn = 0;
  for (const int cell : group) {
    const int given = plan.given[cell];
    if (given != 1 && given != -1) continue;
    if (turn == 0) turn = given * plan.orientations[cell];
    _HasTurned = _HasTurned || given != turn * plan.orientations[cell];
  }
  // With turn 1 the group already follows, and with 0 no cell had a wish; both keep what the graph
  // found.
  if (turn != -1) return;
  for (const int cell : group) plan.orientations[cell] = static_cast<short>(-plan.orientations[cell]);
}

void ZEOTopToolsCreateDomains::BuildDomains(const Plan& plan, ZEOBody& body) {
  ZEOKVXJournalList* journal = GetJournal();
  for (const std::vector<int>& cells : plan.domains) {
    ZEODomain* domain = GetFactory()->CreateDomain(plan.graph.GetCell(cells.front()).GetDimension());
    for (const int cell : cells) {
      domain->AddCell(plan.graph.GetCell(cell), plan.orientations[cell]);
      // The cells are used as they are, not copied, and the journal records them as kept.
      if (journal) journal->ReportKeeping(&plan.graph.GetCell(cell));
    }
    body.AddDomain(*domain);
    _Domains.Append(domain);
  }
}

ZEOTopToolsCreateDomains* ZEOCreateNewTopCreateDomains(ZEOGeoFactory* factory, ZEOTopData& topData,
                                                       const ZEOListPtrZEOCell& cells,
                                                       const ZEORawCollint& orientations) {
  ZEOListPtrZEOCell present = cells;
  present.RemoveNulls();
  // Nulls are removed only to check that a cell remains. The operator gets the original list,
  // since orientations are matched by rank, and these ranks include the nulls.
  if (!factory || present.Size() == 0 || orientations.Size() < cells.Size()) return nullptr;
  return new ZEOTopToolsCreateDomains(*factory, topData, nullptr, cells, orientations, nullptr);
}

ZEOTopToolsCreateDomains* ZEOPQDCreateTopCreateDomains(ZEOBody* target, const ZEOListPtrZEOCell& cells,
                                                       const ZEORawCollint& orientations, ZEOListPtrZEODomain& domains,
                                                       ZEOTopData& topData) {
  // Emptied even if no operator is created. The operator keeps a pointer to this list and fills it
  // in a successful run, so the list must live until then.
  domains.RemoveAll();
  ZEOListPtrZEOCell present = cells;
  present.RemoveNulls();
  if (!target || present.Size() == 0 || orientations.Size() < cells.Size()) return nullptr;
  return new ZEOTopToolsCreateDomains(*target->GetContainer(), topData, target, cells, orientations, &domains);
}
