// Determines which wires on the screen separate shadow from light.

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "QDPolyBasicOper/ZEOQDPolyDistanceBBOperand.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyRayCastingOper.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactRecognition.h"
#include "ZEOQDPolySilhouetteTopExt.h"
#include "framework/ZEOQDPolyVariables.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"

using Debug = ZEOQDPolySilhouetteDebug;

// Turns the partition of the screen into one body that holds the chosen wires. _Partition and
// _PartingEdges must already be filled, by GetProjectPartition and StorePartingEdges. Null means
// that a step failed or that no wire was chosen. The new body isn't registered for removal here;
// Process_ProjectBody does that.
ZEOBody* ZEOQDPolySilhouetteTopExt::Process_ProjOperator_CreateWireDomainsBody(
    const ZEOQDPolyPlanarProjectionTopOper& projector) {
  // Has to come first: Eval_WireShadowSide and ReportSources both look edges up in _ProjectEdges
  // and would find no source without it.
  for (const ZEODomain* wire : _Partition._L_PartitionWiresDomain) Store_ProjectEdgeInfo_on_Wire(projector, *wire);

  ZEORawCollint external, others;
  // From level 6 on, wires are sorted by their neighbours alone and _L_WireSilhFaces stays empty,
  // so nothing on that path may index it.
  if (_SuperfaceLevel >= 6) {
    Make_Lists_IdxProjWire_ByPartition(external, others);
  } else {
    if (Process_SilhFaces_Initialization() < 0) return nullptr;
    // If this step is skipped, faces that are neither a logical shadow nor reached by light stay
    // undecided. A wire between such a face and a shadow goes to the second list, which isn't used
    // in that case.
    if (!IsExternalOnly() && Process_ShadowFaces_Identification() < 0) {
      Debug::TraceFailedStep("Process_ProjOperator_CreateWireDomainsBody:Process_ShadowFaces_Identification");
      return nullptr;
    }
    if (_Debug.TracesSteps()) TraceFaces();
    Make_Lists_IdxProjWire_BySilhTypes(external, others);
  }
  if (!IsExternalOnly()) external.Append(others);

  ZEOListPtrZEOCell edges;
  ZEORawCollint orientations;
  Make_List_ProjEdges_BorderLoop(external, edges, orientations);
  // An empty choice gives no body and ends in the same failure as a refused creation. The lists
  // are parallel: an orientation belongs to the edge at the same position.
  ZEOBody* body = edges.Size() > 0 ? CreateBodyFromListOfCells(edges, &orientations) : nullptr;
  if (!body) {
    Debug::TraceFailedStep("Process_ProjOperator_CreateWireDomainsBody:ZEOCreateTopCreateDomains");
    return nullptr;
  }
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) ReportSources(*journal, *body);
  return body;
}

// ---------------------------------------------------------------------------------------------------------------------
// Edges on the screen, and their sources

void ZEOQDPolySilhouetteTopExt::Store_ProjectEdgeInfo_on_Wire(const ZEOQDPolyPlanarProjectionTopOper& projector,
                                                              const ZEODomain& wire) {
  ZEOListPtrZEOEdge sources;
  ZEORawCollint orientations;
  for (ZEOEdge* edge : wire.GetOrientedCells<ZEOEdge>()) {
    // Several parting edges may fall on the same screen edge, hence a list of sources with one
    // orientation for each.
    projector.RetrieveSourceEdgesFromImage(edge, sources, orientations, nullptr);
    // Such an edge gets no entry in _ProjectEdges. Eval_WireShadowSide then passes over it, and
    // ReportSources reports it without sources.
    if (sources.Size() == 0) continue;
    // Chooses the first one with a known orientation or, if there is none, the first of all, for the journal.
    int chosen = 1;
    while (chosen <= sources.Size() && orientations.Get(chosen) == ZEOOrientationUnknown) ++chosen;
    // No orientation was known, so the search ran past the end. With two unknown orientations,
    // chosen is 3 here and goes back to 1. The entry keeps its unknown orientation, so it serves
    // the journal but has no say about the shadow side.
    if (chosen > sources.Size()) {
      if (_Debug.TracesSteps()) ZEOKVXOutput::GetOut() << "E_" << edge->GetTag() << " : ALL_FRONTEDGES_ORI_UNKNOWN\n";
      chosen = 1;
    }
    _ProjectEdges.GetOrCreate(*edge) = {sources[chosen], static_cast<short>(orientations.Get(chosen))};
  }
}

// Wires may have ends where a sheet is seen edge-on. Such an end has the same sources as its edge.
void ZEOQDPolySilhouetteTopExt::ReportSources(ZEOKVXJournalList& journal, const ZEOBody& wires) const {
  // The valence of a vertex is counted over the whole body, so a vertex shared by two wires isn't
  // taken for an end.
  ZEOMapOfPtrToInt valences;
  ZEOQDPolyBasicToolKit::GetWireExtremitiesValence(wires, valences);
  for (ZEOCell* edge : wires.GetCells(1)) {
    // Two lookups lead back to the input: from the screen edge to its parting edge, and from there
    // to the sources that StorePartingEdges took from the journal of the parting step.
    const ZEOQDPolySilhouetteProjectEdgeInfo* image = _ProjectEdges.Find(*edge);
    const ZEOQDPolySilhouettePartingEdgeInfo* parting = image ? _PartingEdges.Find(*image->source) : nullptr;
    // If either lookup fails, the edge is still reported, with an empty list of sources.
    const ZEOListPtrZEOGeometry sources = parting ? parting->sources : ZEOListPtrZEOGeometry();
    journal.ReportCreation(sources, edge);
    for (ZEOCell* vertex : edge->GetCells(0)) {
      if (valences.Get(vertex) == 1) journal.ReportCreation(sources, vertex);
    }
  }
}

// Returns the side of the wire on which the shadow lies, as determined from its first edges.
short ZEOQDPolySilhouetteTopExt::Eval_WireShadowSide(int wire) const {
  // Limits the work on long wires. Edges beyond the tenth aren't looked at, even if the first ten
  // say nothing.
  constexpr int NbEdges = 10;
  const ZEODomain& domain = *_Partition._L_PartitionWiresDomain[wire];
  short side = ZEOSideUnknown;
  for (int rank = 1; rank <= std::min(domain.GetNbCells(), NbEdges) && side != ZEOSideFull; ++rank) {
    short inWire = 1;
    const ZEOQDPolySilhouetteProjectEdgeInfo* image = _ProjectEdges.Find(*domain.GetCell(rank, &inWire));
    const ZEOQDPolySilhouettePartingEdgeInfo* parting = image ? _PartingEdges.Find(*image->source) : nullptr;
    // An edge without usable information is passed over; it neither decides the side nor
    // contradicts the others.
    if (!parting || parting->side3dOfParting == ZEOSideUnknown || image->orientation == ZEOOrientationUnknown) continue;
    // Each factor is a sign that may swap the sides, so two reversals cancel out: with a
    // reorientation of -1, a side of 1, an image orientation of 1 and an edge reversed in the wire
    // (-1), the product is 1.
    const short local =
        static_cast<short>(_WorkingReOrientation * parting->side3dOfParting * image->orientation * inWire);
    // The first known edge sets the side and later ones have to agree. A contradiction gives
    // ZEOSideFull, which also ends the loop.
    side = side == ZEOSideUnknown || side == local ? local : ZEOSideFull;
  }
  if (_Debug.TracesSteps()) {
    const char* const name = side == ZEOSideUnknown ? "_UNDEFINED_WireShadowSide_"
                             : side == ZEOSideFull  ? "_FULL_WireShadowSide_"
                             : side == ZEOSideLeft  ? "_LEFT_WireShadowSide_"
                                                    : "_RIGHT_WireShadowSide_";
    ZEOKVXOutput::GetOut() << "W_" << domain.GetTag() << " : " << name << "\n";
  }
  return side;
}

// ---------------------------------------------------------------------------------------------------------------------
// The choice of wires

// All faces of the partition lie in the shadow, because the projection has only kept its outline.
void ZEOQDPolySilhouetteTopExt::Make_Lists_IdxProjWire_ByPartition(ZEORawCollint& external,
                                                                   ZEORawCollint& others) const {
  // Wires are counted from 1, and face index 0 stands for the outside. With faces 0 and 3 a wire
  // is external; with 2 and 3, or with 0 on both sides, it goes to the others.
  for (int wire = 1; wire <= _Partition.GetNbWires(); ++wire) {
    const bool isLeftOutside = _Partition._L_WireIndex_FaceIndexLeft[wire] == 0;
    const bool isRightOutside = _Partition._L_WireIndex_FaceIndexRght[wire] == 0;
    (isLeftOutside != isRightOutside ? external : others).Append(wire);
  }
}

// Keeps a wire if exactly one of its sides is in the shadow, and drops it if both or neither are.
// It reads the flags in _L_WireSilhFaces, so the faces must have been classified before.
void ZEOQDPolySilhouetteTopExt::Make_Lists_IdxProjWire_BySilhTypes(ZEORawCollint& external,
                                                                   ZEORawCollint& others) const {
  for (int wire = 1; wire <= _Partition.GetNbWires(); ++wire) {
    int nbLit = 0, nbShadowed = 0;
    for (const int face : {_Partition._L_WireIndex_FaceIndexLeft[wire], _Partition._L_WireIndex_FaceIndexRght[wire]}) {
      // Faces are numbered from 1 but stored from 0. The test for 0 has to come first, because the
      // outside has no record.
      const bool isShadowed = face > 0 && _L_WireSilhFaces[face - 1].isAShadow;
      nbShadowed += isShadowed;
      // Shadow takes precedence over light. This matters after ray casting, which marks a face as
      // shadow without clearing isOutOfShadow.
      nbLit += face == 0 || (!isShadowed && _L_WireSilhFaces[face - 1].isOutOfShadow);
    }
    // Outside and face 2 in shadow: one shadowed, one lit, so external. An undecided face 1 beside
    // face 2: one shadowed, none lit, so others. The same shadowed face on both sides counts
    // twice, and the wire is dropped.
    if (nbShadowed == 1) (nbLit > 0 ? external : others).Append(wire);
  }
}

// Below superface level 6, the edges are oriented so that the faces on the side that the partition keeps are those in
// the shadow. From level 6 on, the loops of the projection already have this orientation.
void ZEOQDPolySilhouetteTopExt::Make_List_ProjEdges_BorderLoop(const ZEORawCollint& wires, ZEOListPtrZEOCell& edges,
                                                               ZEORawCollint& orientations) const {
  // May be called below level 6 only, where _L_WireSilhFaces has one record per face.
  const auto isShadow = [this](int face) { return face > 0 && _L_WireSilhFaces[face - 1].isAShadow; };
  for (const int wire : wires) {
    int turn = 1;
    if (_SuperfaceLevel < 6) {
      const int left = _Partition._L_WireIndex_FaceIndexLeft[wire], right = _Partition._L_WireIndex_FaceIndexRght[wire];
      // The left side is the default. Faces 0 and 4 give right; 3 and 0 give left; 3 and 4 give
      // right only if 4 is in the shadow and 3 isn't.
      const bool isRight = left == 0 ? right != 0 : right != 0 && !isShadow(left) && isShadow(right);
      // Has to match Process_WireOptimizerBody_PlanarPartition, which keeps the left side and
      // passes the same _WorkingReOrientation as the orientation of the partition. Changing the
      // sign in one place only would select the wrong faces.
      turn = isRight ? -_WorkingReOrientation : _WorkingReOrientation;
    }
    for (const auto& [edge, orientation] : _Partition._L_PartitionWiresDomain[wire]->GetOrientedCells()) {
      edges.Append(edge);
      orientations.Append(turn * orientation);
    }
  }
}

// ---------------------------------------------------------------------------------------------------------------------
// Faces of the partition

// The parting edges identify some of the shadows. Other faces that touch the outside are lit, and so are those that are
// reached from them.
HRESULT ZEOQDPolySilhouetteTopExt::Process_SilhFaces_Initialization() {
  const Partition& partition = _Partition;
  // One fresh record per partition face; face n is at index n - 1.
  _L_WireSilhFaces = std::vector<ZEOQDPolyWiresSilhFace>(partition._NbPartitionFaces);
  std::vector<int> outer;
  for (int wire = 1; wire <= partition.GetNbWires(); ++wire) {
    const int left = partition._L_WireIndex_FaceIndexLeft[wire], right = partition._L_WireIndex_FaceIndexRght[wire];
    // Checked before any record is touched, since both numbers are used as indices below.
    if (std::max(left, right) > partition._NbPartitionFaces) {
      Debug::TraceError("Process_SilhFaces_Initialization:FaceID_OOB");
      return E_FAIL;
    }
    const ZEODomain& domain = *partition._L_PartitionWiresDomain[wire];
    // Evaluated once per wire, as both neighbours need the same answer.
    const short shadowSide = Eval_WireShadowSide(wire);
    const auto append = [&](int face, short side) {
      if (face > 0) _L_WireSilhFaces[face - 1].AppendWireWithShadowSide(domain, side, shadowSide, wire);
    };
    // A wire with the same face on both sides is appended once, with the full side, so that the
    // face doesn't list it twice.
    append(left, left == right ? ZEOSideFull : ZEOSideLeft);
    if (left != right) append(right, ZEOSideRight);
    // Exactly one side is outside, so the larger number is the face: 0 and 5 give 5. A face with
    // several outer wires is listed repeatedly; SpreadLight removes the repeats.
    if ((left == 0) != (right == 0)) outer.push_back(std::max(left, right));
  }
  // Has to wait until the loop is done: light stops at logical shadows, and a face may be
  // recognized as one by its last wire.
  SpreadLight(outer);
  return S_OK;
}

// A face may carry several flags; the first match in the order below names it. "Hole" is what
// remains when no flag is set.
void ZEOQDPolySilhouetteTopExt::TraceFaces() const {
  int number = 0;
  for (const ZEOQDPolyWiresSilhFace& face : _L_WireSilhFaces) {
    ZEOKVXOutput::GetOut() << "FaceID " << ++number << " : "
                           << (face.isALogicalShadow ? "LogicalShadow"
                               : face.isAShadow      ? "ComputedShadow"
                               : face.isOutOfShadow  ? "OutOfShadow"
                                                     : "Hole")
                           << "\n";
  }
}

// The list grows while it is processed.
void ZEOQDPolySilhouetteTopExt::SpreadLight(std::vector<int> lit) {
  // Returns true only when it changes a face from unlit to lit. A face therefore enters the list
  // at most once, which is what ends the loop below.
  const auto light = [this](int face) {
    if (face == 0 || _L_WireSilhFaces[face - 1].isALogicalShadow || _L_WireSilhFaces[face - 1].isOutOfShadow) {
      return false;
    }
    return _L_WireSilhFaces[face - 1].isOutOfShadow = true;
  };
  // Lights the starting faces and drops repeats and logical shadows in one pass. From 2, 2, 5 with
  // 5 a logical shadow, only one 2 remains.
  std::erase_if(lit, [&](int face) { return !light(face); });
  // Uses an index because push_back may move the elements, which would invalidate iterators and
  // references. The face number is copied for the same reason.
  for (std::size_t k = 0; k < lit.size(); ++k) {
    const int face = lit[k];
    for (const int wire : _L_WireSilhFaces[face - 1].GetWireIndices()) {
      // One of the two sides is the face itself; it is already lit and so is refused.
      for (const int next :
           {_Partition._L_WireIndex_FaceIndexLeft[wire], _Partition._L_WireIndex_FaceIndexRght[wire]}) {
        if (light(next)) lit.push_back(next);
      }
    }
  }
}

// For faces about which the parting edges say nothing, rays decide. Where no ray can be cast, the neighbours do.
HRESULT ZEOQDPolySilhouetteTopExt::Process_ShadowFaces_Identification() {
  std::vector<int> open, pickable, failed;
  for (int face = 1; face <= _Partition._NbPartitionFaces; ++face) {
    // Faces lit by SpreadLight are included too: a ray may still find a body in front of them.
    if (!_L_WireSilhFaces[face - 1].isALogicalShadow) open.push_back(face);
  }
  // At levels 3 to 5, the parting edges have the last word: whatever isn't a logical shadow is
  // lit, no ray is cast, and no face stays undecided.
  if (_SuperfaceLevel >= 3) {
    for (const int face : open) _L_WireSilhFaces[face - 1].isOutOfShadow = true;
    return S_OK;
  }
  PrepareRays(open);
  for (const int face : open) {
    // Both S_OK, a point well inside, and S_FALSE, a point near the boundary, are good enough for
    // a ray. Only negative values count as failed.
    const HRESULT status = _L_WireSilhFaces[face - 1].ray.status;
    (status < 0 ? failed : pickable).push_back(face);
    _Counters._N_P3D_ReallyInside_ID += status == S_OK;
    _Counters._N_P3D_NearBoundary_ID += status == S_FALSE;
  }
  _Counters._N_P3D_ToTreat_ID = _Counters._N_P3D_Treated_ID = static_cast<int>(open.size());
  _Counters._N_P3D_Pickable_ID = static_cast<int>(pickable.size());
  _Counters._N_P3D_Failure_ID = static_cast<int>(failed.size());

  const char* const mode = ZEOQDPolyVariables::pickingSIL;
  // Rays are used if the variable isn't set or is 2. Other values select the pick operator, and so
  // does text that isn't a number, for which atoi returns 0.
  const bool isByRays = !mode || std::atoi(mode) == 2;
  // With nothing to pick, neither the trees nor the pick operator are built.
  const HRESULT result = pickable.empty() ? S_OK
                         : isByRays       ? Process_RayCast_SilhFaceInfo_ID(pickable)
                                          : Process_Picking_SilhFaceInfo_ID(pickable);
  if (result < 0) return E_FAIL;
  // Has to follow the rays, because it reads the shadows that they have found.
  Process_L_SilhFaceID_P3D_Failure(failed);
  return S_OK;
}

// Rays start in front of all bodies, or at the view point.
void ZEOQDPolySilhouetteTopExt::PrepareRays(const std::vector<int>& faces) {
  ZEOMathBox box, ofBody;
  for (const ZEOBody* body : _Bodies) {
    // Bodies without a bounding box are left out rather than making the step fail.
    if (body->GetBoundingBox(ofBody) == S_OK) box.Add(ofBody);
  }
  const ZEOMathVector diagonal = box.GetHigh() - box.GetLow();
  const ZEOMathPoint middle = box.GetLow() + 0.5 * diagonal;
  ZEOListValZEOMathPoint centres, origins;
  for (const int number : faces) {
    ZEOQDPolyWiresSilhFace& face = _L_WireSilhFaces[number - 1];
    // The face keeps the ray status that its new record started with.
    if (_Debug.IsCenterForbidden(number)) continue;
    ZEOMathPoint centre;
    face.ray.status =
        face.EstimateCenterPoint(_WorkingScreenBodyZEOPlane->GetPlane(), _Tolerance.ResolutionForLengthTest(), centre);
    if (face.ray.status < 0) continue;
    if (options._Is_ClientViewPoint) {
      face.ray.origin = options._InputViewPoint;
      // The direction isn't normalized here; it reaches from the view point to the centre on the
      // screen.
      face.ray.direction = centre - options._InputViewPoint;
    } else {
      // No point of the box is farther than half a diagonal from its middle. With a diagonal of 20
      // and a centre 30 behind the middle, back is 50 and the ray starts 20 in front of the
      // middle, while the box reaches 10 at most. For a centre in front of the middle, max keeps
      // the full diagonal.
      const double back = std::max(0.0, (centre - middle) * _WorkingViewDir) + diagonal.Norm();
      face.ray.origin = centre - back * _WorkingViewDir;
      face.ray.direction = _WorkingViewDir;
    }
    centres.Append(centre);
    origins.Append(face.ray.origin);
  }
  CapturePoints({box.GetLow(), box.GetHigh()}, "InputBodiesBox_Body");
  CapturePoints(centres, "Picking_Body_InsideFace");
  CapturePoints(origins, "Picking_Body_ForRunOper");
}

// Builds one tree per body and casts the rays against all of them together. Every face passed in
// needs a usable ray from PrepareRays.
HRESULT ZEOQDPolySilhouetteTopExt::Process_RayCast_SilhFaceInfo_ID(const std::vector<int>& faces) {
  ZEOBVHTreeSet trees(1, 2, 0);
  ZEOQDPolyDistanceBBOperand operand(_PolyFactory, *GetSoftwareConfiguration());
  for (int k = 1; k <= _Bodies.Size(); ++k) {
    operand.SetOperandBody(_Bodies[k]);
    if (operand.PrepareOperand() < 0 || trees.AddTree(k, operand.GetBVHTree()) < 0) return E_FAIL;
  }
  // The caster is given the address of the trees, so they are declared first and outlive it.
  const ZEOPolyBodyRayCastingOper caster(&trees, -1, _Tolerance);
  if (_Debug._ParallelRayCastingSIL) return Process_RayCast_N_N(caster, faces);
  for (const int number : faces) {
    ZEOQDPolyWiresSilhFace& face = _L_WireSilhFaces[number - 1];
    ZEOPolyBodyRayCastingIntersection* hits = nullptr;
    if (caster.CastRay(face.ray.origin, face.ray.direction, hits, -1.0, 0) < 0) {
      Debug::TraceError("Process_RayCast_N_1:ioRayCastingOper::CastRay");
      return E_FAIL;
    }
    const std::unique_ptr<ZEOPolyBodyRayCastingIntersection> owner(hits);
    // One hit on any body is enough. Without a hit the flags stay as they were, so a lit face
    // stays lit.
    if (hits) face.isAShadow = true;
  }
  return S_OK;
}

// Does the same as the loop over single rays, but in one call. Ray k, counted from 0, belongs to
// faces[k], and the answers are read back by that position.
HRESULT ZEOQDPolySilhouetteTopExt::Process_RayCast_N_N(const ZEOPolyBodyRayCastingOper& caster,
                                                       const std::vector<int>& faces) {
  const int count = static_cast<int>(faces.size());
  ZEOMathSetOfPoints origins(count);
  ZEOMathSetOfVectors directions(count);
  for (int k = 0; k < count; ++k) {
    origins.SetPoint(k, _L_WireSilhFaces[faces[k] - 1].ray.origin);
    directions.SetVector(k, _L_WireSilhFaces[faces[k] - 1].ray.direction);
  }
  ZEOPolyBodyRayCastingIntersections* answers = nullptr;
  if (caster.CastMultipleRays(origins, directions, answers, -1.0, -1) < 0) {
    Debug::TraceError("Process_RayCast_N_N:ioRayCastingOper::CastMultipleRays");
    return E_FAIL;
  }
  const std::unique_ptr<ZEOPolyBodyRayCastingIntersections> owner(answers);
  for (int k = 0; k < count; ++k) {
    if (answers->Get(k)) _L_WireSilhFaces[faces[k] - 1].isAShadow = true;
  }
  return S_OK;
}

HRESULT ZEOQDPolySilhouetteTopExt::Process_Picking_SilhFaceInfo_ID(const std::vector<int>& faces) {
  const ZEORef<ZEOIPQDPickOperator> picker(ZEOPQDCreatePickOperator(GetSoftwareConfiguration()));
  if (!picker) return E_FAIL;
  for (ZEOBody* body : _Bodies) {
    picker->AddBody(body, ZEOMathTransformation(), 0, _Tolerance.ResolutionForLengthTest(), ZEOMathInfinite,
                    0.25 * ZEOPI);
  }
  for (const int number : faces) {
    ZEOQDPolyWiresSilhFace& face = _L_WireSilhFaces[number - 1];
    // Unlike the checks for negative values elsewhere, any value other than 0 is a failure here.
    if (picker->Run(face.ray.origin, ZEOMathDirection(face.ray.direction)) != 0) {
      Debug::TraceError("Process_Picking_SilhFaceInfo_ID:PickOperator::Run");
      return E_FAIL;
    }
    ZEORef<ZEOKVXPickOperatorResultIterator> met;
    const HRESULT answer = picker->GetResult(met.Out());
    // S_OK has to come with an iterator, and any other success without one. A mismatch can't be
    // read as hit or miss, so it ends the step.
    if (answer < 0 || (answer == S_OK) != bool(met)) {
      Debug::TraceError("Process_Picking_SilhFaceInfo_ID:ZEOKVXPickOperatorResultIterator_behaviour_unexpected");
      return E_FAIL;
    }
    if (!met || met->IsAtEnd()) continue;
    face.isAShadow = true;
    // Clears the light that SpreadLight may have set, so that the face has one state.
    face.isOutOfShadow = false;
  }
  return S_OK;
}

// The order matters: a face that becomes a shadow here affects those after it.
void ZEOQDPolySilhouetteTopExt::Process_L_SilhFaceID_P3D_Failure(const std::vector<int>& faces) {
  _Counters._N_propagation___expected = static_cast<int>(faces.size());
  for (const int number : faces) {
    bool isBesideShadow = false;
    for (const int wire : _L_WireSilhFaces[number - 1].GetWireIndices()) {
      for (const int next :
           {_Partition._L_WireIndex_FaceIndexLeft[wire], _Partition._L_WireIndex_FaceIndexRght[wire]}) {
        // The outside and the face itself don't count as neighbours in the shadow.
        isBesideShadow |= next > 0 && next != number && _L_WireSilhFaces[next - 1].isAShadow;
      }
    }
    // Faces come in ascending order. If 4 touches shadow 2, and 5 touches only 4, both become
    // shadows. If 5 touches shadow 2, and 4 touches only 5, then 4 is handled too early and keeps
    // its state.
    if (isBesideShadow) _L_WireSilhFaces[number - 1].isAShadow = true;
    ++(isBesideShadow ? _Counters._N_propagation_shadowed_1 : _Counters._N_propagation_shadowed_0);
    if (_Debug.TracesPropagation()) {
      ZEOKVXOutput::GetOut() << "P3DInside_KO : FaceID " << number << " : shadow " << int(isBesideShadow) << "\n";
    }
  }
  _Counters._N_propagation__performed = _Counters._N_propagation_shadowed_1 + _Counters._N_propagation_shadowed_0;
}
