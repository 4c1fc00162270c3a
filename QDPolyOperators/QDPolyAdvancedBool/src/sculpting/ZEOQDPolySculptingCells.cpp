// Sculpting: bodies put together, and cells collected for the journals.

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySculptingTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyCompatibleTopOper.h"

using Ext = ZEOQDPolySculptingTopExt;

// All in one. Volumes that touch become one, too, unless they stay apart.
ZEOBody* Ext::MakeBodiesCompatible(const ZEOListPtrZEOBody& bodies, ZEOKVXJournalList& journal, bool staysApart,
                                   double tolerance) {
  ZEOQDPolySubOperator combine(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyCompatibleTopOper(&_PolyFactory, topData, bodies, nullptr);
  });
  if (combine && !staysApart) combine->EnableVolumicSimplifMode();
  if (combine && tolerance > 0.0) combine->SetTolerance(tolerance);
  if (RunStep(combine, 5.0) != S_OK) return nullptr;
  journal.InsertCopy(*combine.GetJournal());
  return _Working.Add(combine.TakeResult());
}

ZEOListPtrZEOCell Ext::GetBorderEdges(ZEOBody& body) {
  const ZEOBody* border = _Working.Add(ComputeBoundary(body));
  return border ? border->GetCells(1) : ZEOListPtrZEOCell();
}

// The body to sculpt comes first.
ZEOListPtrZEOBody Ext::GetInputs() const {
  ZEOListPtrZEOBody inputs = {_Body};
  for (const BodyToSew& sewn : _BodiesToSew) {
    for (ZEOBody* body : {sewn.body, sewn.connecting[Cut], sewn.connecting[Fill]}) inputs.Append(body);
  }
  for (const SideOptions& side : options.sides) {
    for (const ImprintBody& imprint : side.imprints) inputs.Append(imprint.body);
  }
  for (const StopperBody& stopper : options.stoppers) inputs.Append(stopper.body);
  inputs.RemoveNulls();
  return inputs;
}

// What journals tell of a body: its faces, and of a skin its border edges.
ZEOListPtrZEOGeometry Ext::CollectCells(ZEOBody& body) {
  ZEOListPtrZEOGeometry cells(body.GetCells(2));
  if (body.GetDimension() == 2) cells.Append(GetBorderEdges(body));
  return cells;
}

Ext::Journals Ext::GetJournals(bool isInResult) {
  Journals journals;
  if (isInResult) journals.push_back(_RunJournal.Get());
  if (_MatterJournal) journals.push_back(_MatterJournal.Get());
  return journals;
}

Ext::Journals Ext::GetSkinJournals() {
  Journals journals = GetJournals(!SplitsSkin());
  if (_ScarJournal) journals.push_back(_ScarJournal.Get());
  return journals;
}
