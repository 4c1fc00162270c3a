// Sculpting: the new skin takes the place of a part of the old one.

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySculptingTopExt.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolyDisconnectShellTopOper.h"
#include "public/ZEOQDPolySplitShellTopOper.h"

using Ext = ZEOQDPolySculptingTopExt;

// Those with connecting bodies on both sides, as one body that is turned as the first of them. Of the others, the faces
// that are needed are among those of the sides.
HRESULT Ext::JoinBodiesToSew() {
  ZEOListPtrZEOBody bodies;
  for (const BodyToSew& sewn : _BodiesToSew) {
    if (!sewn.connecting[Cut] || !sewn.connecting[Fill]) continue;
    const bool isTurned = sewn.orientation != GetOutwardOrientation();
    bodies.Append(isTurned ? _Working.Add(_ToolKit.CreateShellBodyWithReverseOrientation(*sewn.body)) : sewn.body);
    if (!bodies.Last()) return E_FAIL;
  }
  if (bodies.Size() == 1) _BodyToSew = bodies[1];
  if (bodies.Size() < 2) return S_OK;
  ZEOQDPolySubOperator join(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, topData, bodies);
  });
  if (RunStep(join, 5.0) != S_OK) return E_FAIL;
  for (ZEOKVXJournalList* journal : GetRunJournals()) journal->InsertCopy(*join.GetJournal());
  _BodyToSew = _Working.Add(join.TakeResult());
  return S_OK;
}

HRESULT Ext::BuildResultBody() {
  ZEOBody *sewn = nullptr, *seam = nullptr;
  if (JoinScarPieces(sewn, seam) < 0 || !sewn || !seam) return E_FAIL;
  ZEOBody* rest = SplitSkin(*seam);
  if (!rest) return E_FAIL;
  ZEOQDPolySubOperator join(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, topData, {rest, sewn});
  });
  if (join && _IsVolumic) join->SetVolumeCreationMode(1, 1);
  if (RunStep(join, 5.0) != S_OK) return E_FAIL;
  for (ZEOKVXJournalList* journal : GetRunJournals()) journal->InsertCopy(*join.GetJournal());
  _SculptedBody = _Working.Add(join.TakeResult());
  if (options.scar.isMade) _Scar = seam;
  if (_DeletedCells.Size() > 0) GetWorkingJournal(1)->ReportDeletion(_DeletedCells);
  return S_OK;
}

HRESULT Ext::JoinScarPieces(ZEOBody*& sewn, ZEOBody*& seam) {
  ZEOListPtrZEOBody pieces = {_BodyToSew, _Sides[Cut].scarPiece, _Sides[Fill].scarPiece};
  pieces.RemoveNulls();
  sewn = pieces.Get(1);
  if (pieces.Size() > 1) {
    ZEOQDPolySubOperator join(MakeReportingTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, topData, pieces);
    });
    if (RunStep(join, 5.0) != S_OK) return E_FAIL;
    for (ZEOKVXJournalList* journal : GetRunJournals()) journal->InsertCopy(*join.GetJournal());
    sewn = _Working.Add(join.TakeResult());
  }
  if (sewn) seam = _Working.Add(ComputeBoundary(*sewn));
  return S_OK;
}

// What of the skin lies outside the seam.
ZEOBody* Ext::SplitSkin(ZEOBody& seam) {
  const short skinOrientation = _IsVolumic ? -1 : 1;
  const short side = GetOutwardOrientation() == 1 ? -skinOrientation : skinOrientation;
  ZEOQDPolySubOperator split(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolySplitShellTopOper(&_PolyFactory, topData, _Skin, &seam, side);
  });
  if (TryStep(split, _Progress, _Progress) != S_OK) return nullptr;
  for (ZEOKVXJournalList* journal : GetRunJournals()) journal->InsertCopy(*split.GetJournal());
  return _Working.Add(split.TakeResult());
}
