// Sculpting: bodies put together, and cells collected for the journals.

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySculptingTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolyCompatibleTopOper.h"

using Ext = ZEOQDPolySculptingTopExt;

// All in one, with a solid where they close.
HRESULT Ext::MakeBodiesCompatible(const ZEOListPtrZEOBody& bodies, ZEOBody*& combined, ZEOKVXJournalList& journal) {
  ZEOQDPolySubOperator combine(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyCompatibleTopOper(&_PolyFactory, topData, bodies, nullptr);
  });
  if (combine) combine->EnableVolumicSimplifMode();
  const HRESULT code = RunStep(combine, 5.0);
  if (code != S_OK) return code;
  journal.InsertCopy(*combine.GetJournal());
  combined = _Working.Add(combine.TakeResult());
  return S_OK;
}

ZEOListPtrZEOCell Ext::GetBorderEdges(ZEOBody& body) {
  const ZEOBody* border = _Working.Add(ComputeBoundary(body));
  return border ? border->GetCells(1) : ZEOListPtrZEOCell();
}

// What journals tell of a body: its faces, and of a skin its border edges.
ZEOListPtrZEOGeometry Ext::CollectCells(ZEOBody& body) {
  ZEOListPtrZEOGeometry cells(body.GetCells(2));
  if (body.GetDimension() == 2) cells.Append(GetBorderEdges(body));
  return cells;
}

Ext::FaceRole Ext::GetFaceRole(const ZEOCell& face) const {
  const auto isIn = [&](const ZEOBody* body) { return body && body->IsHolding(face); };
  if (isIn(_Skin)) return FaceRole::Skin;
  for (const StopperBody& stopper : options.stoppers) {
    if (isIn(stopper.body)) return FaceRole::Stopper;
  }
  return isIn(_Sides[Cut].imprintVolume) || isIn(_Sides[Fill].imprintVolume) ? FaceRole::Imprint : FaceRole::None;
}

// They follow the cells of the result. When only matter bodies are split, the skin has a journal of its own.
std::vector<ZEOKVXJournalList*> Ext::GetRunJournals() {
  std::vector<ZEOKVXJournalList*> journals = {GetWorkingJournal(1)};
  if (_MatterJournal) journals.push_back(_MatterJournal.Get());
  return journals;
}

// The same for the new skin, of which a split result has nothing.
std::vector<ZEOKVXJournalList*> Ext::GetSkinJournals() {
  std::vector<ZEOKVXJournalList*> journals = GetRunJournals();
  if (SplitsSkin()) journals.erase(journals.begin());
  return journals;
}
