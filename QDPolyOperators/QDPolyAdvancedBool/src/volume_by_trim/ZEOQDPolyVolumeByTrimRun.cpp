// The run of the volume by trim: makes the volume from closed shells, and fills the lists that the caller has
// requested.

#include "QDPolyAdvancedBool/ZEOQDPolyTrimVolumeMinimization.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyVolumeByTrimTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyBodyBooleanTopOper.h"
#include "public/ZEOQDPolyBodyCloseTopOper.h"

using Ext = ZEOQDPolyVolumeByTrimTopExt;

void Ext::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _RunJournal.Reset();
  _Volume = nullptr;
  _Classes = {};
  _NewFaces.RemoveAll();
}

int Ext::RunSteps() {
  if (_ShellBody1.GetDimension() < 2 || _ShellBody2.GetDimension() < 2) {
    return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  }
  _RunJournal.Reset(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  const HRESULT code = BuildVolume();
  if (code >= 0 && !GetPendingError()) {
    InsertJournal(_RunJournal.Get());
    SetResult(_Working.Release(_Volume));
  }
  return code < 0 || GetPendingError() ? E_FAIL : S_OK;
}

// Shell and extension are trimmed by each other: first only the faces that are near (TakeFastPath) and, if a trim gives
// nothing, by splitting one after the other (TrimWithFallback). What they then enclose is the volume. If they nearly
// coincide, that is doubtful, and the extension becomes a solid that is cut by the shell (CombineVolume). It is no
// failure if they enclose no volume.
HRESULT Ext::BuildVolume() {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* source = &_ShellBody2;
  if (options.bodyToJoin) source = working.Add(JoinTwoBodies(_ShellBody2, *options.bodyToJoin, 0.0, 10.0));
  if (!source) return E_FAIL;
  const ZEORef<ZEOKVXJournalList> journalOfSource(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  journalOfSource->InsertCopy(*_RunJournal);
  HRESULT code = EncloseVolume(*source);
  if (IsDoubtful(*source)) {
    if (CombineVolume(*source, *journalOfSource)) {
      code = S_OK;
    } else if (IsWrong(*source)) {
      return FailWhereShellEnds(*source);
    }
  }
  if (code < 0 || HasBeenInterrupted()) return E_FAIL;
  if (!_Volume || GetPendingError()) return S_OK;

  if (options.minimizationLevel > 0) MinimizeAlongDraft();
  if (options.stopper && RemoveStopper() < 0) return E_FAIL;
  if (SetProgressionValue(95.0) < 0) return E_FAIL;
  for (const int category : {Shell, Extension, Joined}) FillResultFaces(category);
  for (int request = 0; request < std::ssize(edgeRequests); ++request) FillResultEdges(request);
  return S_OK;
}

HRESULT Ext::EncloseVolume(ZEOBody& source) {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* closed = nullptr;
  if (!TakeFastPath(source, closed) && MakeClosedShells(source, closed) < 0) return E_FAIL;
  working.Add(closed);
  return closed && !GetPendingError() ? FillShells(*closed) : S_OK;
}

HRESULT Ext::FillShells(ZEOBody& closed) {
  ZEOQDPolySubOperator close(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBodyCloseTopOper(&_PolyFactory, topData, &closed);
  });
  if (RunSubOperator(close, 60.0, 70.0) != S_OK) return E_FAIL;
  _RunJournal->InsertCopy(*close.GetJournal());
  _RunJournal->Tass();
  _Volume = _Working.Add(close.TakeResult());  // it has the faces of the shell, so their classes stay valid
  return S_OK;
}

void Ext::ReplaceResult(ZEOBody* body) {
  if (body == _Volume) return;
  if (ZEOBody* former = _Working.Release(_Volume)) _PolyFactory.Remove(former);
  _Volume = _Working.Add(body);
  _Classes = {};
  _NewFaces.RemoveAll();
}

// ---------------------------------------------------------------------------------------------------------------------
// A smaller volume

void Ext::MinimizeAlongDraft() {
  ClassifyResultFaces();
  ZEOQDPolyTrimVolumeMinimization engine(_PolyFactory, GetSoftwareConfiguration(), *_Volume, options.draftDirection,
                                         options.isDraftPositive);
  const int level = options.minimizationLevel;
  engine.SetReverseSlopeValue(_ReversesSlope);
  engine.SetDraftAngle(options.draftAngles[0]);
  if (options.minLength) engine.SetMinLength(*options.minLength);
  if (level == 2 || level == 4 || level == 7) engine.DisablePlanesInClash();
  engine.SetFullMinimizationBehavior(level >= 3, options.draftAngles[1]);
  engine.SetSpecFaces(_Classes[Extension].faces, _Classes[Joined].faces, nullptr, nullptr);
  Minimize(engine, 70.0, 75.0);
}

// Removes what lies behind the stopper.
void Ext::MinimizeAgainstStopper() {
  ClassifyResultFaces();
  const CategoryFaces& stopped = _Classes[Stopper];
  if (stopped.faces.Size() == 0) return;
  ZEORawColldouble lengths;
  for (int i = 1; i <= stopped.faces.Size(); ++i) lengths.Append(options.anchoringLength);
  ZEOSetOfPtr newFaces;
  for (const ZEOCell* face : _NewFaces) newFaces.Insert(face);
  ZEOListPtrZEOCell toMinimize;
  for (ZEOCell* face : _Classes[Joined].faces) {
    if (!newFaces.Contains(face)) toMinimize.Append(face);
  }
  ZEOQDPolyTrimVolumeMinimization engine(_PolyFactory, GetSoftwareConfiguration(), *_Volume, GetDraftBesideStopper(),
                                         options.isDraftPositive);
  engine.SetSpecFaces(_Classes[Extension].faces, toMinimize, &stopped.faces, &lengths);
  engine.SetMinimFaces(_NewFaces);
  Minimize(engine, 85.0, 95.0);
}

// Returns the draft direction. Without a connecting shape, it leads through the opening, however the part lies.
ZEOMathDirection Ext::GetDraftBesideStopper() const {
  const ZEOMathVector intoVolume = _Classes[Shell].GetAreaVector();
  if (options.hasDraft || intoVolume.Norm() <= _Tolerance.ResolutionForLengthTest()) return options.draftDirection;
  return ZEOMathDirection(options.isDraftPositive ? intoVolume : -1 * intoVolume);
}

void Ext::Minimize(ZEOQDPolyTrimVolumeMinimization& engine, double start, double end) {
  engine.RecordKVXProgressBar(CreateChildProgressBar(start, end));
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  ZEOBody* reduced = engine.Compute(journal.Get());
  if (engine.HasBeenInterrupted()) Interrupt();
  if (!reduced || reduced == _Volume) return;
  _RunJournal->InsertCopy(*journal);
  _RunJournal->Tass();
  ReplaceResult(reduced);
}

HRESULT Ext::RemoveStopper() {
  ZEOQDPolySubOperator remove(MakeReportingTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyBooleanTopOper(&_PolyFactory, topData, ZEOBoolRemoval, _Volume, options.stopper);
  });
  const HRESULT code = TryStep(remove, 75.0, 85.0);
  if (ZEOBody* rest = remove.GetResult()) {
    _RunJournal->InsertCopy(*remove.GetJournal());
    _RunJournal->Tass();
    if (rest != _Volume) ReplaceResult(remove.TakeResult());
    KeepConnectedLumps(*rest);
  } else {
    ReplaceResult(nullptr);
  }
  if (_Volume && options.minimizationLevel != 0 && !ZEOQDPolyVariables::DisableZMinimizationFromStopper) {
    MinimizeAgainstStopper();
  }
  return code < 0 ? E_FAIL : S_OK;
}

// Removes the lumps that have no face of the extension.
void Ext::KeepConnectedLumps(ZEOBody& body) {
  const auto isOfExtension = [&](const ZEOCell* face) {
    const ZEOListPtrZEOGeometry origins = _RunJournal->GetFirsts(*face, ZEOKVXJournal::OrItself);
    return std::ranges::any_of(origins, [&](const ZEOGeometry* origin) {
      const auto* cell = ZEOKVXCast<ZEOCell>(origin);
      return cell && LocateInMap(*cell, Unknown) == Extension;
    });
  };
  ZEOListPtrZEODomain others;
  ZEOListPtrZEOGeometry deleted;
  for (ZEODomain* domain : body.GetDomains()) {
    const ZEOListPtrZEOCell faces = domain->GetCells(2);
    if (domain->GetDimension() == 3 && std::ranges::any_of(faces, isOfExtension)) continue;
    others.Append(domain);
    if (domain->GetDimension() == 3) deleted.Append(faces);
  }
  if (others.Size() == 0) return;
  if (deleted.Size() > 0) _RunJournal->ReportDeletion(deleted);
  for (ZEODomain* domain : others) body.RemoveDomain(*domain, 1);
  if (body.GetNbDomains() == 0) ReplaceResult(nullptr);
}

// ---------------------------------------------------------------------------------------------------------------------
// Sources of faces

// Returns the category of a face, or `notFound`, also for edges of the bodies.
int Ext::LocateInMap(const ZEOCell& cell, int notFound) const {
  const bool isTraced = ZEOQDPolyVariables::PolyVolumeTraces != 0;
  const ZEOBody* const bodies[] = {&_ShellBody1, &_ShellBody2, options.bodyToJoin, options.stopper};
  for (const int category : {Shell, Extension, Joined, Stopper}) {
    if (cell.GetDimension() != 2 || !bodies[category] || !bodies[category]->IsHolding(cell)) continue;
    if (isTraced) {
      QDPOLYTRA("ZEOQDPolyVolumeByTrimTopExt::LocateInMap found %s(T%d) in map, associated data = %d\n",
                cell.GetTypeName(), static_cast<int>(cell.GetTag()), category);
    }
    return category;
  }
  if (isTraced) {
    QDPOLYTRA("ZEOQDPolyVolumeByTrimTopExt::LocateInMap %s(T%d) not found in map\n", cell.GetTypeName(),
              static_cast<int>(cell.GetTag()));
  }
  return notFound;
}

// Returns the first origin of the cell in this category, or null. Cells that belong to no body, and therefore edges,
// count as part of the extension.
ZEOCell* Ext::FindOriginInBody(int category, ZEOCell& cell) const {
  ZEOListPtrZEOGeometry origins;
  if (_RunJournal->FindFirsts(&cell, origins) != S_OK) origins = {&cell};
  for (ZEOGeometry* origin : origins) {
    auto* found = ZEOKVXCast<ZEOCell>(origin);
    if (found && LocateInMap(*found, Extension) == category) return found;
  }
  return nullptr;
}

void Ext::CategoryFaces::Append(ZEOCell& face, ZEOCell* origin, int orientation) {
  faces.Append(&face);
  origins.Append(origin);
  orientations.Append(orientation);
  positions.Set(&face, faces.Size());
}

void Ext::CategoryFaces::Append(const CategoryFaces& others) {
  for (int i = 1; i <= others.faces.Size(); ++i) Append(*others.faces[i], others.origins[i], others.orientations[i]);
}

// Returns the sum of the oriented normals, weighted by area.
ZEOMathVector Ext::CategoryFaces::GetAreaVector() const {
  ZEOMathVector sum;
  for (int i = 1; i <= faces.Size(); ++i) {
    short onSurface = 1;
    const ZEOPolyMeshView mesh =
        static_cast<const ZEOFace*>(faces[i])->GetPolySurface(&onSurface)->GetMesh()->GetView();
    for (int k = 0; k < mesh.count; ++k) {
      const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(k));
      const ZEOMathPoint& corner = mesh.position[a];
      sum = sum + 0.5 * orientations[i] * onSurface * ((mesh.position[b] - corner) ^ (mesh.position[c] - corner));
    }
  }
  return sum;
}

// Classifies the faces of the volume if no body is given. The classes stay valid until another volume replaces it.
void Ext::ClassifyResultFaces(const ZEOBody* body, Rejected* rejected) {
  if (!body) body = _Volume;
  if (_Classes[Shell].faces.Size() > 0 || !body) return;
  for (ZEODomain* domain : body->GetDomains(2)) {
    Classes classes;
    bool touches = false, isConnected = false, isOverlap = true;
    const int nbNewFaces = _NewFaces.Size();
    for (const auto& [face, orientation] : domain->GetOrientedCells()) {
      isConnected = ClassifyFace(*face, orientation, classes) || isConnected;
      const auto isOf = [&](Category category) { return classes[category].positions.Contains(face) != 0; };
      touches = touches || isOf(Extension);
      isOverlap = isOverlap && isOf(Shell) && (isOf(Extension) || isOf(Joined));
    }
    if (rejected) {
      const bool isIgnored = options.ignoresUnconnectedLumps && options.bodyToJoin && !isConnected;
      const bool isClosed = static_cast<const ZEOShell&>(*domain).IsClosed();
      // If both shells lie in each other, an open sheet of their common faces is left.
      const bool isUnclosed = touches && !isIgnored && !isClosed && !isOverlap;
      const bool isKept = isClosed && !isIgnored && (touches || options.keepsVolumesFromExtension);
      if (!isKept) {
        (isUnclosed ? rejected->unclosed : rejected->dropped).Append(domain);
        while (_NewFaces.Size() > nbNewFaces) _NewFaces.RemoveAt(_NewFaces.Size());
        continue;
      }
    }
    for (const int category : {Shell, Extension, Joined, Stopper}) _Classes[category].Append(classes[category]);
  }
}

// Returns whether the face connects the extension: it is new, or belongs to the body to join but not to the extension.
bool Ext::ClassifyFace(ZEOCell& face, int orientation, Classes& classes) {
  const ZEOListPtrZEOGeometry origins = _RunJournal->GetFirsts(face, ZEOKVXJournal::OrItself);
  bool isKnown = false;
  for (ZEOGeometry* origin : origins) {
    auto* cell = ZEOKVXCast<ZEOCell>(origin);
    const int category = cell ? LocateInMap(*cell, Unknown) : Unknown;
    if (category == Unknown) continue;
    classes[category].Append(face, cell, orientation);
    isKnown = true;
  }
  if (!isKnown) {
    classes[Joined].Append(face, nullptr, orientation);
    _NewFaces.Append(&face);
  }
  return classes[Joined].positions.Contains(&face) && !classes[Extension].positions.Contains(&face);
}

// ---------------------------------------------------------------------------------------------------------------------
// The requested lists

// Faces of the stopper count as faces of the body to join.
void Ext::FillResultFaces(int category) {
  const FaceRequest& request = faceRequests[category];
  if (!request.originFaces || !request.resultFaces || !request.orientations) return;
  ClassifyResultFaces();
  const auto append = [&](const CategoryFaces& answer) {
    request.originFaces->Append(answer.origins);
    request.resultFaces->Append(answer.faces);
    request.orientations->Append(answer.orientations);
  };
  append(_Classes[category]);
  if (category == Joined) append(_Classes[Stopper]);
}

void Ext::FillResultEdges(int number) {
  const EdgeRequest& request = edgeRequests[number];
  if (!request.origins1 || !request.origins2 || !request.resultEdges || !request.orientations || !_Volume) return;
  ClassifyResultFaces();
  // The edges are found from the faces of one body.
  Category walked = EdgePairs[number][0], other = EdgePairs[number][1];
  const bool isTurned = _Classes[walked].faces.Size() == 0;
  if (isTurned) std::swap(walked, other);
  if (_Classes[walked].faces.Size() == 0) {
    if (ZEOQDPolyVariables::PolyVolumeTraces) {
      QDPOLYTRA(
          "ZEOQDPolyVolumeByTrimTopExt::FillResultEdges Uh oh, big problem, we should have a request on faces before "
          "we get here\n");
    }
    return;
  }
  AddResultEdges(_Classes[walked], other, isTurned, request);
  if (walked == Joined) AddResultEdges(_Classes[Stopper], other, isTurned, request);
}

// Adds the edges between these faces and faces of the other category. With `isTurned`, the request names the other
// category first.
void Ext::AddResultEdges(const CategoryFaces& faces, Category other, bool isTurned, const EdgeRequest& request) const {
  const auto findOrigin = [&](const ZEOCell* face, ZEOCell*& origin) {
    const CategoryFaces* category = &_Classes[other];
    if (other == Joined && !category->positions.Contains(face)) category = &_Classes[Stopper];
    const int position = category->positions.Get(face);
    origin = category->origins.Get(position);
    return position > 0;
  };
  for (int i = 1; i <= faces.faces.Size(); ++i) {
    for (const ZEODomain* loop : faces.faces[i]->GetDomains()) {
      for (const auto& [edge, orientation] : loop->GetOrientedCells<ZEOCell>()) {
        if (edge->GetDimension() != 1) continue;
        ZEOListPtrZEOCell neighbours;
        edge->GetBoundedCells(*_Volume, neighbours, 2);
        neighbours.Remove(faces.faces[i]);
        ZEOCell* origin = nullptr;
        if (neighbours.Size() == 0 || !findOrigin(neighbours[1], origin)) continue;
        request.origins1->Append(isTurned ? origin : faces.origins[i]);
        request.origins2->Append(isTurned ? faces.origins[i] : origin);
        request.resultEdges->Append(edge);
        request.orientations->Append(faces.orientations[i] * orientation * (isTurned ? -1 : 1));
      }
    }
  }
}
