// The volume by trim: makes closed shells from the shell and its extension.

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyVolumeByTrimTopExt.h"
#include "framework/ZEOQDPolyErrorLocations.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyBodyJoinTopOper.h"
#include "public/ZEOQDPolySplitShellTopOper.h"
#include "public/ZEOQDPolyTrimShellsTopOper.h"

using Ext = ZEOQDPolyVolumeByTrimTopExt;

namespace {

constexpr const char* TooShort = "QDPolyInPolyVolByTrimExtTooShort_ERR_9217";
constexpr const char* NotClosed = "QDPolyInPolyVolByTrimSurfNotClosed_ERR_9218";
constexpr int NotIntersecting = 6601;
constexpr int CutEndsInside = 9216;  // the split's own error
constexpr int TooShortNumber = 9217;

}  // namespace

ZEOBody* Ext::JoinTwoBodies(ZEOBody& first, ZEOBody& second, double start, double end) {
  ZEOQDPolySubOperator join(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyJoinTopOper(&_PolyFactory, topData, {&first, &second});
  });
  if (RunSubOperator(join, start, end) != S_OK) return nullptr;
  _RunJournal->InsertCopy(*join.GetJournal());
  return join.TakeResult();
}

// Replaces the pending error.
void Ext::FailWithDiagnosis(const char* id, const ZEOListPtrZEOBody& first, const ZEOListPtrZEOBody& second) {
  SetPendingError(ZEOQDPolyCreateError({.id = id}, {{first, second}}));
}

// ---------------------------------------------------------------------------------------------------------------------
// All steps

// `closed` stays null if the shells enclose nothing.
HRESULT Ext::MakeClosedShells(ZEOBody& source, ZEOBody*& closed) {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* trimmed = working.Add(TrimShells(source));
  if (!trimmed && options.bodyToJoin) {
    if (GetPendingError() || TrimWithFallback(source, trimmed) < 0) return E_FAIL;
    working.Add(trimmed);
  }
  if (trimmed && CheckClosedShells(*trimmed) < 0) return E_FAIL;
  if (trimmed && trimmed->GetNbDomains() > 0) closed = working.Release(trimmed);
  return S_OK;
}

// Most tools meet few faces of a large shell. If these enclose a volume with the source, it is the whole volume: with
// any other face, it would be open here. Returns false if little would be gained, or if the volume is open.
bool Ext::TakeFastPath(ZEOBody& source, ZEOBody*& closed) {
  constexpr int LeastGain = 4, LeastFaces = 100;
  const NearFaces near = FindFacesNear(source);
  if (near.others.Size() < std::max(LeastFaces, LeastGain * near.faces.Size())) return false;
  if (near.faces.Size() == 0) {
    Fail("TopOpInHybOpBodyNotIntersecting_ERR_6601", "ZEOTopologicalOperators");
    return true;
  }
  ZEOQDPolyWorkingObjects working;
  _Shell = working.Add(CreateBodyFromListOfBodyCells(_ShellBody1, near.faces));
  if (!_Shell) _Shell = &_ShellBody1;
  const ZEORef<ZEOKVXJournalList> before = _RunJournal;
  _RunJournal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  _RunJournal->InsertCopy(*before);
  _HasOpenShells = false;
  const HRESULT code = MakeClosedShells(source, closed);
  _Shell = &_ShellBody1;
  const bool isApart = GetPendingError() && GetPendingError()->GetId() == NotIntersecting;
  if (isApart || HasBeenInterrupted() || (code >= 0 && !GetPendingError() && !_HasOpenShells)) {
    _RunJournal->ReportDeletion(near.others);
    return true;
  }
  SetPendingError(nullptr);
  working.Add(std::exchange(closed, nullptr));
  _RunJournal = before;
  _Classes = {};
  _NewFaces.RemoveAll();
  return false;
}

Ext::NearFaces Ext::FindFacesNear(const ZEOBody& source) const {
  NearFaces near;
  ZEOMathBox place;
  source.GetBoundingBox(place);
  for (const ZEODomain* shell : _ShellBody1.GetDomains(2)) {
    for (const auto& [face, orientation] : shell->GetOrientedCells()) {
      ZEOMathBox box;
      face->GetBoundingBox(box);
      if (box.IsIntersecting(place, _Tolerance.LargeResolutionForLengthTest())) {
        near.faces.Append(*face, orientation);
      } else {
        near.others.Append(face);
      }
    }
  }
  return near;
}

// ---------------------------------------------------------------------------------------------------------------------
// Trimming both shells by each other

// Returns null without an error if the shells enclose nothing.
ZEOBody* Ext::TrimShells(ZEOBody& source) {
  ZEOQDPolySubOperator trim(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyTrimShellsTopOper(&_PolyFactory, topData, _Shell, &source, _SidesToKeep[0], _SidesToKeep[1]);
  });
  if (!trim) return nullptr;
  trim->SetUntouchedDomainsRemoveMode(1, 1);
  trim->EnablePartialResult(1);
  if (TryStep(trim, 10.0, 50.0, NotIntersecting) != S_OK) return nullptr;

  // Pieces that lie on both sides show that the source ends inside the shell.
  ZEOListPtrZEOCell ambiguous, gap;
  if (trim->GetAmbiguousCells(ambiguous) >= 0 && ambiguous.Size() > 0 &&
      CheckTrimTooShort(*trim.GetResult(), *trim.GetJournal(), gap)) {
    if (gap.Size() > 0) FailWithDiagnosis(TooShort, {CreateBodyFromListOfCells(gap)}, {});
    return nullptr;
  }
  _RunJournal->InsertCopy(*trim.GetJournal());
  return trim.TakeResult();
}

// Returns whether a border of the trimmed shell comes from a face of the extension. `gap` receives the edges that come
// from edges of the first shell.
bool Ext::CheckTrimTooShort(ZEOBody& trimmed, const ZEOKVXJournalList& journal, ZEOListPtrZEOCell& gap) {
  ZEOQDPolyWorkingObjects working;
  const ZEOBody* boundary = working.Add(ComputeBoundary(trimmed));
  if (!boundary) return false;
  bool isTooShort = false;
  for (ZEOCell* edge : boundary->GetCells(1)) {
    for (ZEOGeometry* origin : journal.GetFirsts(*edge)) {
      auto* cell = ZEOKVXCast<ZEOCell>(origin);
      const ZEOCell* source = cell ? FindOriginInBody(Extension, *cell) : nullptr;
      if (!source) continue;
      if (source->GetDimension() == 2) {
        isTooShort = true;
        break;
      }
      if (source->GetDimension() == 1 && _ShellBody1.IsHolding(*source)) gap.Append(edge);
    }
  }
  return isTooShort;
}

// ---------------------------------------------------------------------------------------------------------------------
// Trimming one after the other, if that fails

HRESULT Ext::TrimWithFallback(ZEOBody& source, ZEOBody*& trimmed) {
  ZEOQDPolyWorkingObjects working;
  ZEOBody *sourcePiece = working.Add(SplitShell(source, *_Shell, _SidesToKeep[1])), *borders = nullptr;
  if (sourcePiece) borders = working.Add(CheckSplitDomains(*sourcePiece));
  if (borders) {
    const short side = _SidesToKeep[0] == _SidesToKeep[1] ? -1 : 1;
    ZEOBody* shellPiece = working.Add(SplitShell(*_Shell, *borders, side));
    if (shellPiece) trimmed = JoinTwoBodies(*shellPiece, *sourcePiece, 50.0, 55.0);
  }
  const int error = GetPendingError() ? GetPendingError()->GetId() : 0;
  if (error == CutEndsInside) ExplainError(TooShort);
  if (!trimmed && error != CutEndsInside && error != TooShortNumber) SetPendingError(nullptr);
  return sourcePiece && !borders ? E_FAIL : S_OK;
}

// A cut that ends inside is also an error of this run, which may still have a result. Other failures only mean that
// there is no piece.
ZEOBody* Ext::SplitShell(ZEOBody& shell, ZEOBody& splitter, short side) {
  ZEOQDPolySubOperator split(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolySplitShellTopOper(&_PolyFactory, topData, &shell, &splitter, side);
  });
  if (!split) return nullptr;
  split->SetUntouchedDomainsRemoveMode(1);
  if (TryStep(split, 50.0, 55.0, CutEndsInside) != S_OK) return nullptr;
  _RunJournal->InsertCopy(*split.GetJournal());
  return split.TakeResult();
}

// Returns the borders along which the pieces lie on the first shell. Returns null if a piece of the extension ends
// elsewhere: the extension is then too short. Other pieces that end elsewhere are removed from the split body.
ZEOBody* Ext::CheckSplitDomains(ZEOBody& split) {
  ZEOQDPolyWorkingObjects working;
  ZEOListPtrZEOBody borders, gaps;
  ZEOListPtrZEODomain loose;
  ZEOListPtrZEOGeometry deleted;
  bool isTooShort = false;
  for (ZEODomain* piece : split.GetDomains()) {
    ZEOBody* border = working.Add(ComputeBoundary(split, piece));
    if (!border) continue;
    ZEOListPtrZEOCell onShell;
    const ZEOListPtrZEOCell edges = border->GetCells(1), faces = piece->GetCells(2);
    for (ZEOCell* edge : edges) {
      if (FindOriginInBody(Shell, *edge)) onShell.Append(edge);
    }
    if (onShell.Size() == edges.Size()) {
      borders.Append(border);
    } else if (std::ranges::any_of(faces, [&](ZEOCell* face) { return FindOriginInBody(Extension, *face); })) {
      if (onShell.Size() > 0) gaps.Append(CreateBodyFromListOfCells(onShell));
      isTooShort = true;
    } else if (!isTooShort) {
      loose.Append(piece);
      deleted.Append(edges);
      deleted.Append(faces);
    }
  }
  if (isTooShort) {
    if (gaps.Size() > 0) FailWithDiagnosis(TooShort, gaps, {});
    return nullptr;
  }
  if (deleted.Size() > 0) _RunJournal->ReportDeletion(deleted);
  for (ZEODomain* piece : loose) split.RemoveDomain(*piece, 1);
  ZEOBody* all = _PolyFactory.CreateBody();
  for (const ZEOBody* border : borders) {
    for (ZEODomain* wire : border->GetDomains()) all->AddDomain(*wire);
  }
  return all;
}

// Fails because one of the bodies ends inside the other one. The error shows the border of the first shell there.
HRESULT Ext::FailWhereShellEnds(const ZEOBody& source) {
  if (GetPendingError() || HasBeenInterrupted()) return E_FAIL;
  ZEOQDPolyWorkingObjects working;
  const ZEOBody* border = working.Add(ComputeBoundary(_ShellBody1));
  ZEOMathBox place, box;
  source.GetBoundingBox(place);
  ZEOListPtrZEOCell ends;
  for (ZEOCell* edge : border ? border->GetCells(1) : ZEOListPtrZEOCell()) {
    edge->GetBoundingBox(box);
    if (box.IsIntersecting(place)) ends.Append(edge);
  }
  if (ends.Size() == 0) return Fail(TooShort);
  FailWithDiagnosis(TooShort, {CreateBodyFromListOfCells(ends)}, {});
  return E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Check of the closed shells

// Keeps the shells that can become volumes. Fails if the extension bounds an open one.
HRESULT Ext::CheckClosedShells(ZEOBody& shell) {
  Rejected rejected;
  ClassifyResultFaces(&shell, &rejected);
  const int nbKept = shell.GetNbDomains() - rejected.dropped.Size() - rejected.unclosed.Size();
  if (rejected.unclosed.Size() > 0) return FailWithOpenShells(shell, rejected.unclosed);

  ZEOListPtrZEOGeometry deleted;
  for (ZEODomain* domain : rejected.dropped) {
    _HasOpenShells = _HasOpenShells || !static_cast<const ZEOShell&>(*domain).IsClosed();
    deleted.Append(domain->GetCells(2));
    for (ZEOCell* edge : domain->GetCells(1)) {
      if (edge->IsOnBorder(shell)) deleted.Append(edge);
    }
  }
  if (nbKept > 0 && deleted.Size() > 0) _RunJournal->ReportDeletion(deleted);
  for (ZEODomain* domain : rejected.dropped) shell.RemoveDomain(*domain, 1);
  return S_OK;
}

// The error shows the open shells and their borders.
HRESULT Ext::FailWithOpenShells(ZEOBody& shell, const ZEOListPtrZEODomain& open) {
  ZEOQDPolyWorkingObjects working;
  ZEOBody *shells = _PolyFactory.CreateBody(), *borders = _PolyFactory.CreateBody();
  for (ZEODomain* domain : open) {
    shells->AddDomain(*domain);
    const ZEOBody* border = working.Add(ComputeBoundary(shell, domain));
    if (!border) continue;
    for (ZEODomain* wire : border->GetDomains()) borders->AddDomain(*wire);
  }
  FailWithDiagnosis(NotClosed, {borders}, {shells});
  return E_FAIL;
}
