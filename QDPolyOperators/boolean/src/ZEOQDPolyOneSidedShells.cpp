#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOTopologicalObjects/ZEOLowerUses.h"
#include "boolean/ZEOQDPolyBasicBooleanTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyDisconnectShellTopOper.h"

// Where three walls met and one went, the others can be left as a surface with one side. Its faces are in several
// shells then, so that each has two sides, but these still have edges in common at which their faces are turned against
// each other. The shells get edges of their own there, after which others may hang together.
HRESULT ZEOQDPolyBasicBooleanTopExt::PartOneSidedShells() {
  constexpr int MostRounds = 20;
  ZEOQDPolyWorkingObjects working;
  for (int round = 0; round < MostRounds; ++round) {
    const ZEOListPtrZEOCell edges = FindTurnedEdges(*GetResult());
    if (edges.Size() == 0) return S_OK;
    ZEOBody* shells = GetResult();
    const bool isCallers = shells == _Operands[0] || shells == _Operands[1];
    if (!isCallers) working.Add(shells);
    SetResult(nullptr);
    ZEOBody* cut = working.Add(CreateBodyFromListOfCells(edges));
    ZEOQDPolySubOperator disconnect(MakeChildTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolyDisconnectShellTopOper(&_PolyFactory, topData, shells, cut);
    });
    if (RunSubOperator(disconnect, 100.0 - 5.0 / (round + 1), 100.0 - 5.0 / (round + 2)) != S_OK) return E_FAIL;
    InsertJournalOf(disconnect);
    SetResult(disconnect.TakeResult());
  }
  return E_FAIL;
}

// Two faces meet there alone, and have the edge on the same side.
ZEOListPtrZEOCell ZEOQDPolyBasicBooleanTopExt::FindTurnedEdges(const ZEOBody& body) {
  ZEOListPtrZEOCell edges;
  const ZEOListPtrZEODomain shells = body.GetDomains(2);
  if (shells.Size() < 2) return edges;
  ZEOMapOfPtrToInt nbUses, sumOfSides;
  for (const ZEODomain* shell : shells) {
    ZEOForEachLowerUse(*shell, [&](ZEOCell& edge, int side, const ZEOCell&) {
      nbUses.Set(&edge, nbUses.Get(&edge) + (side == 0 ? 2 : 1));
      sumOfSides.Set(&edge, sumOfSides.Get(&edge) + side);
    });
  }
  for (ZEOCell* edge : body.GetCells(1)) {
    if (nbUses.Get(edge) == 2 && sumOfSides.Get(edge) != 0) edges.Append(edge);
  }
  return edges;
}
