#include "ZEOTopologicalObjects/ZEOTopToolsCreateDomains.h"

#include <algorithm>
#include <vector>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

namespace {

constexpr int None = -1;

// Loose cells and how they meet. Only cells of one dimension meet each other.
class CellGraph {
 public:
  void AddCell(ZEOCell& cell);
  ZEOCell& GetCell(int cell) const { return *_Cells[cell].cell; }

  // The cells that hang together with this one, by rising number. Taking their signs as orientations they fit together;
  // the first one gets 1. No when they do not fit whatever the signs.
  bool CollectGroup(int first, std::vector<int>& group, std::vector<short>& signs) const;
  // Brings edges into the order in which they follow each other: an open chain from its free end, a closed one from the
  // first edge given.
  void SortChain(std::vector<int>& edges, const std::vector<short>& orientations) const;

 private:
  struct Cell {
    ZEOCell* cell;
    int firstUse, endOfUses;  // Its uses of lower cells stand together.
  };
  struct Use {
    int cell;
    int joint;
    short side;
  };
  // A lower cell. It joins cells when it has exactly two uses.
  struct Joint {
    int nbUses;
    int uses[2];
  };

  void AddUse(ZEOCell* lower, short side);
  int GetOtherUse(int use) const;
  int GetNeighbourAtEnd(int edge, short end) const;

  std::vector<Cell> _Cells;
  std::vector<Use> _Uses;
  std::vector<Joint> _Joints;
  ZEOMapOfPtrToInt _JointOfCell;
};

void CellGraph::AddCell(ZEOCell& cell) {
  const int firstUse = static_cast<int>(_Uses.size());
  _Cells.push_back({&cell, firstUse, firstUse});
  if (const ZEOEdge* edge = ZEOKVXCast<ZEOEdge>(&cell)) {
    AddUse(edge->GetStartVertex(), 1);
    AddUse(edge->GetEndVertex(), -1);
  }
  for (int k = 1; k <= cell.GetNbDomains(); ++k) {
    short location = 0;
    const ZEODomain* domain = cell.GetDomain(k, &location);
    if (domain->GetDimension() != cell.GetDimension() - 1) continue;
    for (int rank = 1; rank <= domain->GetNbCells(); ++rank) {
      short side = 0;
      ZEOCell* lower = domain->GetCell(rank, &side);
      AddUse(lower, side);
      if (location == 2) AddUse(lower, static_cast<short>(-side));  // The cell lies on both sides of it.
    }
  }
  _Cells.back().endOfUses = static_cast<int>(_Uses.size());
}

void CellGraph::AddUse(ZEOCell* lower, short side) {
  if (!lower) return;
  int number = static_cast<int>(_Joints.size());
  if (_JointOfCell.Insert(lower, number) == S_OK) {
    _Joints.push_back({});
  } else {
    number = _JointOfCell.Get(lower);
  }
  Joint& joint = _Joints[number];
  if (joint.nbUses < 2) joint.uses[joint.nbUses] = static_cast<int>(_Uses.size());
  ++joint.nbUses;
  _Uses.push_back({static_cast<int>(_Cells.size()) - 1, number, side});
}

int CellGraph::GetOtherUse(int use) const {
  const Joint& joint = _Joints[_Uses[use].joint];
  if (joint.nbUses != 2) return None;
  return joint.uses[0] == use ? joint.uses[1] : joint.uses[0];
}

bool CellGraph::CollectGroup(int first, std::vector<int>& group, std::vector<short>& signs) const {
  const bool haveSides = GetCell(first).GetDimension() < 3;  // Volumes always have orientation 1.
  bool fits = true;
  group = {first};
  signs[first] = 1;
  for (std::size_t k = 0; k < group.size(); ++k) {
    const int cell = group[k];
    for (int use = _Cells[cell].firstUse; use < _Cells[cell].endOfUses; ++use) {
      const int otherUse = GetOtherUse(use);
      if (otherUse == None) continue;
      // Neighbouring faces run through their edge in opposite senses; where one edge arrives the next one leaves.
      const int neighbour = _Uses[otherUse].cell;
      const int sign = haveSides ? -signs[cell] * _Uses[use].side * _Uses[otherUse].side : 1;
      if (signs[neighbour] == 0) {
        signs[neighbour] = static_cast<short>(sign);
        group.push_back(neighbour);
      } else if (signs[neighbour] != sign) {
        fits = false;
      }
    }
  }
  std::sort(group.begin(), group.end());
  return fits;
}

void CellGraph::SortChain(std::vector<int>& edges, const std::vector<short>& orientations) const {
  const auto getNext = [&](int edge) { return GetNeighbourAtEnd(edge, static_cast<short>(-orientations[edge])); };
  const auto getPrevious = [&](int edge) { return GetNeighbourAtEnd(edge, orientations[edge]); };
  const int first = edges.front();
  int start = first;
  for (int edge = getPrevious(first); edge != None; edge = getPrevious(edge)) {
    start = edge;
    if (edge == first) break;
  }
  edges.clear();
  for (int edge = start; edge != None; edge = getNext(edge)) {
    if (edge == start && !edges.empty()) break;
    edges.push_back(edge);
  }
}

// At its start (1) or end (-1).
int CellGraph::GetNeighbourAtEnd(int edge, short end) const {
  for (int use = _Cells[edge].firstUse; use < _Cells[edge].endOfUses; ++use) {
    if (_Uses[use].side != end) continue;
    const int otherUse = GetOtherUse(use);
    return otherUse == None ? None : _Uses[otherUse].cell;
  }
  return None;
}

ZEODomain* CreateDomain(ZEOGeoFactory& factory, int dimension) {
  switch (dimension) {
    case 0:
      return factory.CreateVertexInVolume();
    case 1:
      return factory.CreateWire();
    case 2:
      return factory.CreateShell();
    default:
      return factory.CreateLump();
  }
}

}  // namespace

struct ZEOTopToolsCreateDomains::Plan {
  CellGraph graph;
  std::vector<int> ranks;  // By cell: its position in the caller's list.
  std::vector<short> orientations;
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

void ZEOTopToolsCreateDomains::GetCheckReport(ZEORawCollint& turnedRanks, unsigned char& faulty) const {
  turnedRanks = _TurnedRanks;
  faulty = _IsFaulty;
}

int ZEOTopToolsCreateDomains::RunOperator() {
  SetResult(nullptr);
  _Domains.RemoveAll();
  _TurnedRanks.RemoveAll();
  _IsFaulty = 0;

  Plan plan;
  PlanDomains(plan);
  if (_IsFaulty || (_TurnedRanks.Size() > 0 && !_TurnsCells)) return E_FAIL;

  ZEOBody* body = _Target ? _Target : ZEOTopTools::CreateBodyWithTheSameTypeOf(plan.graph.GetCell(0), GetFactory());
  BuildDomains(plan, *body);
  if (GetFreezeMode()) ZEOQDPolyBodyFreeze(body, GetSoftwareConfiguration());
  if (_CallersDomains) *_CallersDomains = _Domains;
  SetResult(body);
  return S_OK;
}

// Groups and orients the cells; changes nothing in the factory.
void ZEOTopToolsCreateDomains::PlanDomains(Plan& plan) {
  ZEOSetOfPtr known;
  for (int rank = 1; rank <= _Cells.Size(); ++rank) {
    if (known.Insert(_Cells[rank]) != S_OK) continue;  // A null, or a cell that is listed again.
    plan.graph.AddCell(*_Cells[rank]);
    plan.ranks.push_back(rank);
  }
  const int nbCells = static_cast<int>(plan.ranks.size());
  plan.orientations.resize(nbCells);
  std::vector<int> group;
  for (int cell = 0; cell < nbCells; ++cell) {
    if (plan.orientations[cell] != 0) continue;
    if (!plan.graph.CollectGroup(cell, group, plan.orientations)) _IsFaulty = 1;
    const int dimension = plan.graph.GetCell(cell).GetDimension();
    if (dimension == 1 || dimension == 2) FollowGivenOrientations(plan, group);
    if (dimension == 1) plan.graph.SortChain(group, plan.orientations);
    plan.domains.push_back(group);
  }
}

// The first given orientation fixes the group; given ones that disagree are reported.
void ZEOTopToolsCreateDomains::FollowGivenOrientations(Plan& plan, const std::vector<int>& group) {
  int turn = 0;
  for (const int cell : group) {
    const int given = _Orientations[plan.ranks[cell]];
    if (given != 1 && given != -1) continue;
    if (turn == 0) turn = given * plan.orientations[cell];
    if (given != turn * plan.orientations[cell]) _TurnedRanks.Append(plan.ranks[cell]);
  }
  if (turn != -1) return;
  for (const int cell : group) plan.orientations[cell] = static_cast<short>(-plan.orientations[cell]);
}

void ZEOTopToolsCreateDomains::BuildDomains(const Plan& plan, ZEOBody& body) {
  ZEOKVXJournalList* journal = GetJournal();
  for (const std::vector<int>& cells : plan.domains) {
    ZEODomain* domain = CreateDomain(*GetFactory(), plan.graph.GetCell(cells.front()).GetDimension());
    for (const int cell : cells) {
      domain->AddCell(plan.graph.GetCell(cell), plan.orientations[cell]);
      if (journal) journal->ReportKeeping(&plan.graph.GetCell(cell));
    }
    body.AddDomain(*domain, 3);
    _Domains.Append(domain);
  }
}

ZEOTopToolsCreateDomains* ZEOCreateNewTopCreateDomains(ZEOGeoFactory* factory, ZEOTopData& topData,
                                                       const ZEOListPtrZEOCell& cells,
                                                       const ZEORawCollint& orientations) {
  ZEOListPtrZEOCell present = cells;
  present.RemoveNulls();
  if (!factory || present.Size() == 0 || orientations.Size() < cells.Size()) return nullptr;
  return new ZEOTopToolsCreateDomains(*factory, topData, nullptr, cells, orientations, nullptr);
}

ZEOTopToolsCreateDomains* ZEOPQDCreateTopCreateDomains(ZEOBody* target, const ZEOListPtrZEOCell& cells,
                                                       const ZEORawCollint& orientations, ZEOListPtrZEODomain& domains,
                                                       ZEOTopData& topData) {
  domains.RemoveAll();
  ZEOListPtrZEOCell present = cells;
  present.RemoveNulls();
  if (!target || present.Size() == 0 || orientations.Size() < cells.Size()) return nullptr;
  return new ZEOTopToolsCreateDomains(*target->GetContainer(), topData, target, cells, orientations, &domains);
}
