/*
 * Runs the rough offset of a polyhedral body on voxel grids: the options and the body are checked,
 * the domains are grouped into subsets, and each subset is offset on a grid of its own depth.
 * RunOperator sends surfaces without envelope mode to OffsetShells and everything else to
 * OffsetVolumes, where the offset mesh is split into pieces that are healed, filtered and nested
 * into volumes. CheckBody has to come before IsOneSided is asked, because it sets _IsSurface.
 * RunFuzzyOffset notes in _Used which grids were taken, and SetReachedDeviation derives the
 * reported accuracy from that at the end.
 */
#include "ZEOQDPolyRoughOffsetTopExt.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

#include "RoughOffsetCapture.h"
#include "WQ2CLAMP/ZEOMsgCatalog.h"
#include "ZEOFuzzyPolyOper/ZEOPolyMeshOffset.h"
#include "ZEOFuzzyPolyOper/ZEOPolySubMeshInclusionTree.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralObjects/ZEOPolyCompactMeshConst.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "conversion/ZEOQDPolyMeshFromBodyConverter.h"
#include "framework/ZEOQDPolyVariables.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

using Ext = ZEOQDPolyRoughOffsetTopExt;

namespace {

constexpr const char* BadInput = "QDPolyInPolyRoughOffsetBadInput_ERR_9226";
constexpr const char* InternalError = "QDPolyInPolyRoughOffsetInternalError_ERR_9227";

void Trace(const char* text) { ZEOKVXOutput::GetOut() << text << "\n"; }

}  // namespace

// Resets only the results of the last run. The options stay, so RunOperator can begin with this
// call without losing what the caller has set.
void Ext::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  _MaxDeviation = -1;
  _ReachedLevel = 0;
  _DeviationChanged = S_OK;
  _Used = {};
}

// Returns E_FAIL in every case, so that a caller can report and leave in one statement. The
// request text is the same for all errors; only the diagnosis and the advice differ.
HRESULT Ext::FailWith(const char* messageId, const ZEOUnicodeString& diagnosis, const ZEOUnicodeString& advice) {
  auto* error = new ZEOTopOpInError(messageId, "QDPolyOperators");
  error->SetNLSRequestParams(ZEOMsgCatalog::BuildMessage("QDPolyOperators", "QDPolyInPolyBodyRoughOffset_ERR_9207"));
  error->SetNLSDiagnosticParams(diagnosis);
  error->SetNLSAdviceParams(advice);
  SetPendingError(error);
  return E_FAIL;
}

// Has to run before CheckOptions, since a variable may switch on a mode that conflicts with one
// set by the caller. The three mode variables can only switch a mode on; a zero leaves the option
// as it is.
void Ext::ForceOptions() {
  if (ZEOQDPolyVariables::PolyRoughOffset_ThickSurfaceMode) options.isThick = true;
  if (ZEOQDPolyVariables::PolyRoughOffset_EnvelopMode) options.isEnvelope = true;
  if (ZEOQDPolyVariables::PolyRoughOffset_DisableDecimation) options.isDecimationDisabled = true;
  const int addTriangles = ZEOQDPolyVariables::PolyRoughOffset_AddTrianglesOnBorder;
  // 1 allows the triangles, -1 forbids them, and any other value keeps the caller's choice.
  if (addTriangles == 1 || addTriangles == -1) options.isAddTrianglesDisabled = addTriangles == -1;
  // Tested after the modes are forced, as the envelope mode may have been switched on just above.
  // An offset of -5 becomes 5, so from here on an envelope never has a negative offset.
  if (options.offset < 0 && options.isEnvelope) {
    Trace("WARNING : offsetValue was negative with the envelopMode activated : we will be using its absolute value.");
    options.offset = -options.offset;
  }
}

int Ext::RunOperator() {
  Clear();
  ForceOptions();
  // The order matters: CheckBody reads options that are final only after ForceOptions and
  // CheckOptions, and the first failure skips the remaining checks.
  if (CheckOptions() < 0 || CheckBody() < 0 || SetProgressionValue(2) == E_FAIL) return E_FAIL;

  std::vector<Subset> subsets;
  if (GenerateSubsets(subsets) < 0) {
    TraceRoughOffset("ERROR while generating the subsets");
    return E_FAIL;
  }
  RoughOffsetCapture("inputBody.poly").Save(&_Body, GetSoftwareConfiguration());
  if (IsOneSided() && CheckBorders(subsets) < 0) return E_FAIL;
  // The offset fills the progress range from 4 to 98; the values 2 and 99 mark the end of the
  // checks and of the whole run.
  constexpr double Start = 4, End = 98;
  if (SetProgressionValue(Start) == E_FAIL) return E_FAIL;

  ZEOBody* result = nullptr;
  const HRESULT code =
      IsOneSided() ? OffsetShells(subsets, Start, End, result) : OffsetVolumes(subsets, Start, End, result);
  if (code < 0) return E_FAIL;
  RoughOffsetCapture("resultBody.poly").Save(result, GetSoftwareConfiguration());
  // Success with a null body is possible: OffsetVolumes returns S_OK without a result if no piece
  // is left. That's why this test is separate from that of the code.
  if (!result) {
    Trace("PolyRoughOffset FAILED : the result of the PolyMeshOffset is empty.");
    return FailWith(InternalError, "the result of the offset is empty.",
                    "Modify the offsetValue to get a result closer to the input body.");
  }
  SetReachedDeviation();
  SetResult(result);
  return SetProgressionValue(99) == E_FAIL ? E_FAIL : S_OK;
}

HRESULT Ext::CheckOptions() {
  // An envelope surrounds the input on both sides, so it can't be combined with the thick mode.
  // Either flag may come from a variable instead of the caller.
  if (options.isEnvelope && options.isThick) return E_FAIL;
  if (ZEOQDPolyVariables::PolyRoughOffset_DecimationUnderControl) {
    Trace("Variable DecimationUnderControl is ACTIVATED");
  }
  if (options.isDecimationDisabled) Trace("The decimation is disabled");
  if (options.isAddTrianglesDisabled) TraceRoughOffset("The AddTriangles on the borders is DISABLED");
  if (options.isThick) TraceRoughOffset("ThickSurfaceMode is ACTIVATED");
  if (!options.hasOffset) {
    Trace("ERROR : the value of the offset must be set before running ZEOQDPolyRoughOffsetTopExt.");
    return FailWith(BadInput, "the offset value is not set");
  }
  // The absolute value makes the limit the same for growing and shrinking. An offset of exactly
  // the model size is still accepted.
  if (std::abs(options.offset) > _Tolerance.ModelSize()) {
    return FailWith(BadInput, "the offset value exceeds the model size");
  }
  ZEOKVXOutput::GetOut() << "OffsetValue : " << options.offset << "\n";
  // Later code relies on a level from 1 to 3: GetDepth turns these into the depths 6, 8 and 10. A
  // level of 0 or 4 becomes Medium, thus depth 8. The replacement is written into the options and
  // is still there after the run.
  if (!options.hasAccuracy || options.accuracy < Coarse || options.accuracy > Fine) {
    options.accuracy = Medium;
    options.hasAccuracy = true;
    Trace("WARNING : the minimal accuracy was not set before calling the PolyRoughOffset. It has been set to medium.");
  }
  return S_OK;
}

// Decides by dimension which way the run takes. Manifoldness is only required without envelope
// mode, while mixed dimensions are refused in each mode.
HRESULT Ext::CheckBody() {
  short dimension = 0;
  unsigned char isHomogeneous = 0, isManifold = 0;
  if (_Body.GetHighestDimension(dimension, isHomogeneous, &isManifold) != S_OK) return E_FAIL;
  if (!isManifold && !options.isEnvelope) {
    Trace(
        "FAILED in ZEOQDPolyRoughOffsetTopExt, the operator is not implemented yet on non-manifold body, EXCEPT for "
        "the envelopMode.");
    return FailWith(BadInput, "the input body is not manifold",
                    "The non-manifold inputs are forbidden except for the envelopMode.");
  }
  if (!isHomogeneous) {
    Trace("FAILED in ZEOQDPolyRoughOffsetTopExt, the operator is not implemented yet on heterogeneous body.");
    return E_FAIL;
  }
  _IsSurface = dimension == 2;
  if (options.isThick && !_IsSurface) {
    Trace("WARNING : thickSurface mode with a volumic input : the thickSurface mode is ignored.");
  }
  if (options.isEnvelope) {
    Trace("EnvelopMode is ACTIVATED");
  } else if (!_IsSurface) {
    Trace("RoughOffset on a volume");
  }
  return S_OK;
}

// Offsets one mesh on a grid with 2^depth voxels along each side and adds that grid to _Used.
HRESULT Ext::RunFuzzyOffset(const ZEOIPolyMesh& in, ZEOIPolyMesh& out, int depth, double start, double end) {
  // Developers can also have surfaces cut out of the envelope around them.
  const bool isEnvelope = options.isEnvelope || (_IsSurface && ZEOQDPolyVariables::PolyRoughOffset_EnvelopToSurface);
  const std::unique_ptr<ZEOPolyMeshOffset> offset(
      ZEOCreateZEOPolyMeshOffset(GetSoftwareConfiguration(), _Tolerance, &in, &out, options.offset, depth));
  double voxelSize = 0;
  if (!offset || offset->GetVoxelSize(voxelSize) < 0) return E_FAIL;
  // The grid is noted before the offset runs, so a grid whose run fails counts as well.
  _Used.largestVoxel = std::max(_Used.largestVoxel, voxelSize);
  _Used.maxDepth = std::max(_Used.maxDepth, depth);
  // 0 stands for no grid yet; without this case the minimum would stay at 0. Depths of 8, 10 and 6
  // in turn give a minimum of 6 and a maximum of 10.
  _Used.minDepth = _Used.minDepth == 0 ? depth : std::min(_Used.minDepth, depth);

  offset->SetProgressBar(CreateChildProgressBar(start, end));
  offset->SetEnvelopeMode(isEnvelope);
  offset->SetSkinMode(isEnvelope || _IsSurface);
  // The tolerance scales with the grid: voxels of 0.5 allow a decimation of 0.1.
  if (!options.isDecimationDisabled) offset->SetDecimation(Margin * voxelSize);
  // The code is kept until the end, so that an interruption is passed on to this operator first.
  // OffsetSubset needs that to tell an interruption from an error.
  const HRESULT code = offset->Run();
  if (offset->HasBeenInterrupted()) Interrupt();
  // Only reached for surfaces cut out of an envelope, because ForceOptions has made the offset
  // positive in envelope mode.
  if (isEnvelope && options.offset < 0) out.Flip(1);  // the result has to face as the surface does
  return SetProgressionValue(end) == E_FAIL ? E_FAIL : code;
}

// Volumes and envelopes

HRESULT Ext::OffsetVolumes(const std::vector<Subset>& subsets, double start, double end, ZEOBody*& result) {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* body = working.Add(_PolyFactory.CreateBody());
  // Each subset gets an equal part of the progress: from 4 to 98, two subsets take 4 to 51 and 51
  // to 98.
  const double share = (end - start) / static_cast<double>(subsets.size());
  for (const Subset& subset : subsets) {
    if (OffsetSubset(subset, start, start + share, *body) < 0) return E_FAIL;
    start += share;
  }
  if (body->GetDomains().Size() > 0) result = working.Release(body);
  return S_OK;
}

// The steps build on each other: pieces are healed before their volumes are measured, small ones
// go before the nesting is computed, and the shells must be known as references before the tree is
// generated.
HRESULT Ext::OffsetSubset(const Subset& subset, double start, double end, ZEOBody& result) {
  ZEORef<ZEOIPolyMesh> mesh;
  if (ConvertSubset(subset, mesh) < 0) return E_FAIL;
  const ZEORef<ZEOPolyMeshImpl> offset(ZEOPolyMeshImpl::New(1, 0, 0));
  // The offset takes 85% of the range and the healing the rest. For 4 to 51 the border is at
  // 43.95.
  const double offsetEnd = start + 0.85 * (end - start);
  if (RunFuzzyOffset(*mesh, *offset, subset.depth, start, offsetEnd) < 0) {
    // An interruption ends the run without an error message.
    if (HasBeenInterrupted()) return E_FAIL;
    Trace("FAILED in the fuzzyOffset");
    return FailWith(InternalError, "ERROR in the polyMeshOffset (internal offset operator).");
  }

  const std::unique_ptr<ZEOPolySubMeshInclusionTree> pieces(
      ZEOCreatePolySubMeshInclusionTree(offset.Get(), _Tolerance));
  pieces->GenerateSubmeshes();
  if (ChecksAndHealAllSubmeshes(*pieces, true, offsetEnd, end) < 0) return E_FAIL;
  RemoveSmallVolumes(*pieces, subset.voxelSize);
  // A subset that vanishes is no failure, since others may still add volumes. RunOperator reports
  // the case where nothing is left at all.
  if (pieces->GetNbSubMeshes() > 0) {
    ZEOListPtrZEODomain shells;
    if (AddShells(subset, *pieces, shells) < 0) return E_FAIL;
    pieces->GenerateInclusionTree();
    if (options.isEnvelope && !pieces->AreReferencesInside()) {
      Trace("ERROR : an input-shell is not included in any subMesh. Should never happen in envelopMode.");
      return E_FAIL;
    }
    BuildVolumes(*pieces, shells, result);
  }
  return SetProgressionValue(end) == E_FAIL ? E_FAIL : S_OK;
}

// Smaller pieces are artefacts of the grid.
void Ext::RemoveSmallVolumes(ZEOPolySubMeshInclusionTree& pieces, double voxelSize) const {
  // The limit is a cube whose side is the deviation of this grid: a deviation of 0.5 removes
  // pieces below 0.125.
  const double least = std::pow(GetDeviation(voxelSize), 3);
  const int count = pieces.GetNbSubMeshes();
  // Counts down, so that a removal doesn't change the ranks of the pieces still to be visited.
  for (int piece = pieces.GetNbSubMeshes() - 1; piece >= 0; --piece) {
    // Voids have a negative volume; without the absolute value each of them would be removed.
    if (std::abs(pieces.GetSubMeshVolume(piece)) < least) pieces.RemoveSubMesh(piece);
  }
  const int nbRemoved = count - pieces.GetNbSubMeshes();
  // Also true if there was no piece from the start, as both numbers are 0 then.
  if (nbRemoved == count) {
    TraceRoughOffset("WARNING : result is empty after removing the small volumes [Case 1]");
  } else if (nbRemoved > 0) {
    TraceRoughOffset("WARNING : %d volumes deleted because they were too small [Case 1].", nbRemoved);
  }
}

namespace {

// Takes ownership of the converter, which is null if it couldn't be created. `mesh` is only
// changed on success.
HRESULT Convert(ZEOQDPolyMeshFromBodyConverter* created, ZEORef<ZEOIPolyMesh>& mesh) {
  const std::unique_ptr<ZEOQDPolyMeshFromBodyConverter> converter(created);
  if (!converter) return E_FAIL;
  converter->SetMeshOrientation(-1);  // so that it faces out of the matter
  ZEORef<ZEOPolyCompactMeshConst> made;
  if (converter->Run(*&made.Out()) < 0) return E_FAIL;
  mesh.Reset(made.Detach());
  return S_OK;
}

}  // namespace

// Puts the domains of the subset into a temporary body, so that they are converted into one common
// mesh and offset together.
HRESULT Ext::ConvertSubset(const Subset& subset, ZEORef<ZEOIPolyMesh>& mesh) {
  ZEOQDPolyWorkingObjects working;
  ZEOBody* body = working.Add(_PolyFactory.CreateBody());
  for (const int domain : subset.domains) body->AddDomain(*_Body.GetDomain(domain));
  return Convert(ZEOCreateZEOQDPolyMeshFromBodyConverter(_PolyFactory, *GetSoftwareConfiguration(), *body), mesh);
}

// Appends to `shells` and to the references of `pieces` in step, so reference k, counted from 0,
// belongs to shells[k + 1]. BuildVolumes depends on this order.
HRESULT Ext::AddShells(const Subset& subset, ZEOPolySubMeshInclusionTree& pieces, ZEOListPtrZEODomain& shells) {
  for (const int rank : subset.domains) {
    ZEODomain* domain = _Body.GetDomain(rank);
    ZEOListPtrZEODomain shellsOfDomain;
    // A domain of dimension 2 is a shell itself. Others contribute all their shells, including
    // those around voids.
    if (domain->GetDimension() == 2) {
      shellsOfDomain.Append(domain);
    } else {
      shellsOfDomain = domain->GetDomains(2);
    }
    for (ZEODomain* shell : shellsOfDomain) {
      ZEORef<ZEOIPolyMesh> mesh;
      auto* converter =
          ZEOCreateZEOQDPolyMeshFromBodyConverter(_PolyFactory, *GetSoftwareConfiguration(), &_Body, *shell);
      if (Convert(converter, mesh) < 0) return E_FAIL;
      pieces.AddReferenceMesh(std::move(mesh));
      shells.Append(shell);
    }
  }
  return S_OK;
}

// Each piece that faces outwards bounds a volume; the pieces directly inside it are the voids of that volume. The
// sources of a face are the shells from which it was offset: those on the side where there is matter, or on the other
// side if the body shrinks.
void Ext::BuildVolumes(const ZEOPolySubMeshInclusionTree& pieces, const ZEOListPtrZEODomain& shells, ZEOBody& result) {
  const bool grows = options.offset > 0;
  const auto isVoid = [&](int piece) { return pieces.GetSubMeshVolume(piece) < 0; };
  const auto makeShell = [&](int piece) -> ZEOShell& {
    ZEOFace* face = _PolyFactory.CreateFace();
    const ZEORef<ZEOPolyCompactMeshConst> mesh(ZEOPolyMeshCopier::MakeCopy(pieces.GetSubMesh(piece), nullptr, nullptr));
    face->SetGeometry(_PolyFactory.CreateSurface(*mesh, nullptr, 0));
    ZEOShell* shell = _PolyFactory.CreateShell();
    shell->AddCell(*face, -1);
    if (GetWorkingJournal()) {
      ZEOListPtrZEOGeometry parents;
      // True for the outside of a growing body and for the void of a shrinking one: there the
      // source shell lies within the piece. In the other two cases it lies around the piece.
      for (const int source : pieces.GetReferencesBeside(piece, grows != isVoid(piece))) {
        // Sources are counted from 0, the list from 1.
        for (ZEOCell* parent : shells[source + 1]->GetCells(2)) parents.Append(parent);
      }
      ReportCreation(parents, face);
    }
    return *shell;
  };

  std::vector<int> outermost;
  std::vector<std::vector<int>> inside(pieces.GetNbSubMeshes());
  for (int piece = 0; piece < pieces.GetNbSubMeshes(); ++piece) {
    // A negative rank means that no piece lies around this one.
    const int around = pieces.GetSubMeshAround(piece);
    (around < 0 ? outermost : inside[around]).push_back(piece);
  }
  // The volumes inside the voids of a volume are added before it.
  const std::function<void(int)> buildVolume = [&](int piece) {
    ZEOVolume* volume = _PolyFactory.CreateVolume();
    volume->AddDomain(makeShell(piece), ZEOLocationOuter);
    for (const int hollow : inside[piece]) {
      volume->AddDomain(makeShell(hollow), ZEOLocationVoid);
      for (const int island : inside[hollow]) buildVolume(island);
    }
    ZEOLump* lump = _PolyFactory.CreateLump();
    lump->AddCell(*volume, 1);
    result.AddDomain(*lump);
  };
  for (const int piece : outermost) {
    // An outermost piece that faces inwards bounds no matter. It's skipped together with
    // everything inside it.
    if (!isVoid(piece)) buildVolume(piece);
  }
}

// Translates the depths in _Used back into an accuracy level. The deviation comes from the largest
// voxel, as the coarsest grid limits the whole result.
void Ext::SetReachedDeviation() {
  _MaxDeviation = GetDeviation(_Used.largestVoxel);
  const int asked = GetDepth(options.accuracy);
  _ReachedLevel = options.accuracy;
  if (_Used.maxDepth > DeepestDepth) {
    _ReachedLevel = Fine + 1;
  } else if (_Used.maxDepth == DeepestDepth) {
    _ReachedLevel = Fine;
  } else if (_Used.maxDepth >= asked + DepthStep) {
    _ReachedLevel += _Used.maxDepth >= asked + 2 * DepthStep ? 2 : 1;
  } else if (_Used.minDepth < asked) {
    _ReachedLevel -= _Used.minDepth < asked - DepthStep ? 2 : 1;
  }
  // Fine asks for depth 10, but depth 12 still counts as Fine and leaves S_OK. A change is stored
  // as 1, which is S_FALSE and no failure.
  const bool isFineAsAsked = _Used.maxDepth == DeepestDepth && options.accuracy == Fine;
  _DeviationChanged = _ReachedLevel != options.accuracy || (_Used.maxDepth == DeepestDepth && !isFineAsAsked);
}
