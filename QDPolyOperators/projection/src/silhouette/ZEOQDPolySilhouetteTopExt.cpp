/*
 * Projects the outlines of bodies onto a planar screen and returns them as wires or as faces.
 * RunSteps fixes the order: the screen and view are read, a child operator finds the parting lines
 * of each body that has faces, another projects them, and Process_ProjectBody chooses, optimizes
 * and, for faces, fills the wires. _PartingEdges, _ProjectEdges and _Partition carry the links
 * between these steps, and Clear empties them before a run. A failing step returns E_FAIL up to
 * RunOperator; only some failures also set an error.
 */
#include "ZEOQDPolySilhouetteTopExt.h"

#include <algorithm>
#include <cmath>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathConstants.h"
#include "ZEOQDModelInterfaces/ZEOTopOpInError.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyInternalError.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPolyPartingLineTopOper.h"
#include "public/ZEOQDPolyPlanarPartitionTopOper.h"
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"
#include "public/ZEOQDPolyWireOptimizerTopOper.h"

ZEOQDPolySilhouetteTopExt::ZEOQDPolySilhouetteTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData,
                                                     const ZEOListPtrZEOBody& bodies)
    : ZEOQDPolyOperTopExt(factory, topData), _Bodies(bodies) {}

// The planar body that was built for the screen is removed by the next run.
void ZEOQDPolySilhouetteTopExt::Clear() {
  ZEOQDPolyOperTopExt::Clear();
  if (_WorkingScreenBodyBody != options._InputScreenBody) _PolyFactory.Remove(_WorkingScreenBodyBody);
  // The face and plane pointers below lead into this body, so they are reset together with it.
  _WorkingScreenBodyBody = nullptr;
  _WorkingScreenBodyFace = nullptr;
  _WorkingScreenBodyZEOPlane = nullptr;
  _ReferencePlanarSurface = nullptr;
  // 0 means that no view has been set up; a successful preparation sets 1 or -1.
  _WorkingReOrientation = 0;
  _PartingEdges = {};
  _ProjectEdges = {};
  _Partition = {};
  _L_WireSilhFaces.clear();
  _Counters = {};
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolySilhouetteTopExt::RunOperator() {
  Clear();
  Run_Settings();
  // Lives until the method returns, so that the intermediate bodies are still there for TraceTags
  // and Finish.
  ZEOQDPolyWorkingObjects working;
  const HRESULT result = RunSteps(working);
  if (_Debug.TracesSteps()) {
    ZEOKVXOutput::GetOut() << "RunOperator : result " << ZEOQDPolyNameAndTag{GetResult()} << "\n";
  }
  _Debug.TraceTags(_PolyFactory);
  // Saves the captured bodies, some of which belong to _DebugBodies, so it has to come before
  // RemoveAll.
  _Debug.Finish();
  _DebugBodies.RemoveAll();
  return result < 0 ? E_FAIL : S_OK;
}

// Derives the variants of the run from the environment and the versioning level. It must run
// before RunSteps, whose steps read these three members.
void ZEOQDPolySilhouetteTopExt::Run_Settings() {
  const bool isNew = CheckVersioningLevel(ZEOKVXVersionLevel_PolySilhouette_SuperfaceMode);
  // A level from the environment wins. Otherwise the level is 6 or 0, depending on the version;
  // the levels between are reached through _Debug only.
  _SuperfaceLevel = _Debug._SuperfaceLevel >= 0 ? _Debug._SuperfaceLevel : isNew ? 6 : 0;
  _PolyProjectionBOMode = _Debug._PolyProjectionBOMode;
  // Without a value from the environment, level 6 gives mode 1 and level 0 keeps -1, which leaves
  // the sweep off like 0 does.
  if (_PolyProjectionBOMode < 0 && _SuperfaceLevel >= 4) _PolyProjectionBOMode = 1;
  // Permits the second projection in Make_ProjectBody. Level 4 therefore uses the sweep by
  // default, but has no second attempt.
  _RattrapBOModeKO = _SuperfaceLevel > 4;
  ZEOKVXOutput::GetOut() << "Run_Settings : RunOperator : _SuperfaceLevel " << _SuperfaceLevel
                         << "\nRun_Settings : RunOperator : _PolyProjectionBOMode " << _PolyProjectionBOMode
                         << "\nRun_Settings : RunOperator : _RattrapBOModeKO " << _RattrapBOModeKO
                         << "\nRunOperator : N_InputBodies " << _Bodies.Size()
                         << (_Bodies.Size() == 1 ? " _mono_body_" : " _multiple_body_") << "\n";
}

HRESULT ZEOQDPolySilhouetteTopExt::RunSteps(ZEOQDPolyWorkingObjects& working) {
  CaptureInput();
  // A failure is only traced here. The error for the caller is chosen below, when the projection
  // operator can't be created.
  if (PreparePlanarProjectionParameters() < 0) _Debug.TraceFailedStep("PreparePlanarProjectionParameters");
  ZEOQDPolySubOperator projection(MakeChildTopData(), [this](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarProjectionTopOper(&_PolyFactory, topData, ZEOListPtrZEOBody(), _WorkingScreenBodyBody);
  });
  if (!projection) {
    ZEOBody* screen = options._InputScreenBody;
    // Tells a screen of the wrong shape from a view that can't be used. Without any screen, the
    // null state is reported instead; a limited screen is reported together with its faces.
    const bool isLimited = screen && !ZEOTopBodyTools::GetInfinitePlanarBodySurface(screen);
    FailStep("Make_ProjOper");
    if (!screen && !options._Is_ClientMathPlane) return Fail("KVXNullState", "ZEOMathematics");
    return isLimited ? Fail("QDPolyInPolyBody_InvalidInput_ERR_9230", screen->GetCells(2)) : FailBesideScreen();
  }
  ZEOQDPolyPlanarProjectionTopOper& projector = *projection.operator->();
  SetProjectionOptions(projector);
  // Options and bodies have to be complete before Make_ProjectBody runs the operator.
  if (Make_PartingBodies(projector, working) < 0) return FailStep("Make_PartingBodies");
  if (Make_ProjectBody(projection, projector) < 0) {
    FailStep("ProjOper");
    // With a view point, the failure is reported as rays missing the screen. For a parallel view,
    // no error is set at this place.
    return options._Is_ClientViewPoint ? FailBesideScreen() : E_FAIL;
  }
  // Takes the body out of the operator, which itself stays alive: Process_ProjectBody still asks
  // it for the partition and for the sources of the edges.
  KeepForRun(projection.TakeResult(), "ProjectionBody", working);
  return Process_ProjectBody(projector, working);
}

// Only traces the name and sets no error. It returns E_FAIL so that callers can leave in one
// statement.
HRESULT ZEOQDPolySilhouetteTopExt::FailStep(const char* name) {
  ZEOQDPolySilhouetteDebug::TraceFailedStep(name);
  return E_FAIL;
}

// There is a ray from the viewer that doesn't reach the screen.
HRESULT ZEOQDPolySilhouetteTopExt::FailBesideScreen() {
  return Fail("TopOpInNoIntersection", "ZEOTopologicalOperators");
}

// The silhouette has few errors of its own, and drops those of its steps. Errors from outside are kept: an
// interruption, or an error that the caller's progress bar has thrown.
HRESULT ZEOQDPolySilhouetteTopExt::RunStep(ZEOQDPolySubOperatorBase& step, double start, double end) {
  // A step that reports success but has no result counts as failed.
  if (RunSubOperator(step, start, end) == S_OK && step.GetResult()) return S_OK;
  const ZEOError* error = GetPendingError();
  // A dynamic_cast of null gives null, so nothing happens if no error is pending. Errors of other
  // types stay pending, and Make_ProjectBody and Process_ProjectBody test for them before they try
  // again.
  if (dynamic_cast<const ZEOTopOpInError*>(error) || dynamic_cast<const ZEOTopOpIntError*>(error) ||
      dynamic_cast<const ZEOQDPolyInternalError*>(error)) {
    SetPendingError(nullptr);
  }
  return E_FAIL;
}

// Intermediate bodies are removed after the run, unless the environment asks to keep them.
ZEOBody* ZEOQDPolySilhouetteTopExt::KeepForRun(ZEOBody* body, const char* name, ZEOQDPolyWorkingObjects& working) {
  _Debug.Capture(body, name);
  return _Debug.KeepsBodies() ? body : working.Add(body);
}

void ZEOQDPolySilhouetteTopExt::CaptureInput() {
  // The copy serves saving only, so a normal run doesn't create it.
  if (!_Debug.SavesBodies()) return;
  ZEOBody* all = _DebugBodies.Add(_PolyFactory.CreateBody());
  for (const ZEOBody* body : _Bodies) {
    for (ZEODomain* domain : body->GetDomains()) all->AddDomain(*domain);
  }
  _Debug.Capture(all, "InputBodies");
}

void ZEOQDPolySilhouetteTopExt::CapturePoints(const ZEOListValZEOMathPoint& points, const char* name) {
  // Callers don't test this themselves; without saving, no vertex is created.
  if (!_Debug.SavesBodies()) return;
  ZEOBody* body = _DebugBodies.Add(_PolyFactory.CreateBody());
  for (const ZEOMathPoint& point : points) {
    body->AddDomain(*_PolyFactory.CreateVertexInVolume(*_ToolKit.BuildPolyVertexInSpace(point)));
  }
  _Debug.Capture(body, name);
}

// ---------------------------------------------------------------------------------------------------------------------
// Screen and view

// Leaves the screen body null if the view can't be used.
HRESULT ZEOQDPolySilhouetteTopExt::PreparePlanarProjectionParameters() {
  const int orientation = ReadScreen();
  // ReadScreen sets _WorkingMathPlane, which ReadView needs, so the order can't be swapped. An
  // orientation of 0 skips the view altogether.
  if (!orientation || !ReadView(orientation)) return E_FAIL;
  if (options._Is_ClientViewPoint) CapturePoints({options._InputViewPoint}, "InputViewPoint_Body");
  _WorkingScreenBodyBody = options._InputScreenBody;
  // No body from the caller: one is built from the plane. Clear recognizes it later by its being
  // different from the caller's body.
  if (!_WorkingScreenBodyBody) {
    ZEOPlane* plane = _PolyFactory.CreatePlane(_WorkingMathPlane);
    _ToolKit.BuildPlanarBody(*plane, _WorkingScreenBodyBody);
    if (!_WorkingScreenBodyBody) {
      // No body has taken the plane over, so it would be left behind in the factory.
      _PolyFactory.Remove(plane);
      return E_FAIL;
    }
  }
  const ZEOListPtrZEOCell faces = _WorkingScreenBodyBody->GetCells(2);
  // The later steps work with one plane, so a body with several faces or none is refused by way of
  // the null pointers.
  _WorkingScreenBodyFace = faces.Size() == 1 ? static_cast<ZEOFace*>(faces[1]) : nullptr;
  _WorkingScreenBodyZEOPlane =
      _WorkingScreenBodyFace ? ZEOKVXCast<ZEOPlane>(_WorkingScreenBodyFace->GetGeometry()) : nullptr;
  if (!_WorkingScreenBodyZEOPlane) return E_FAIL;
  SetReferencePlanarSurface(*_WorkingScreenBodyZEOPlane);
  // 1 if the normal points towards the viewer, -1 if it points away. With normal (0,0,1) and view
  // (0,0,-1), the product is -1 and the result 1. The shadow side, the direction of the border
  // edges and the final faces all depend on this sign.
  _WorkingReOrientation = _WorkingScreenBodyZEOPlane->GetPlane().GetNormal() * _WorkingViewDir > 0 ? -1 : 1;
  return S_OK;
}

// Returns 1 if the screen has the orientation of its plane, -1 if it has the opposite one, and 0 without a screen.
int ZEOQDPolySilhouetteTopExt::ReadScreen() {
  // A mathematical plane takes precedence over a screen body and has no orientation apart from its
  // normal.
  if (options._Is_ClientMathPlane) {
    _WorkingMathPlane = options._InputMathScreen;
    return 1;
  }
  const ZEOBody* body = options._InputScreenBody;
  const bool isSingle = body && body->IsUsable() && body->GetNbDomains() == 1;
  const auto* shell = isSingle ? ZEOKVXCast<ZEOShell>(body->GetDomain(1)) : nullptr;
  // The body must be a single shell with a single face.
  if (!shell || shell->GetNbCells() != 1) return 0;
  short inShell = 1, onSurface = 1;
  const auto* plane = ZEOKVXCast<ZEOPlane>(shell->GetCell(1, &inShell)->GetGeometry(&onSurface));
  if (!plane) return 0;
  _WorkingMathPlane = plane->GetPlane();
  ZEOKVXOutput::GetOut() << "PreparePlanarProjectionParameters : _InputScreenBody : PlanarInfiniteFace giving "
                            "_WorkingMathPlane \n";
  // Two reversals cancel out: -1 in the shell and -1 on the surface give 1, while a single -1
  // gives -1.
  return (inShell == 1) == (onSurface == 1) ? 1 : -1;
}

// Returns false for a view along the screen, for a view point on it, and without any view.
bool ZEOQDPolySilhouetteTopExt::ReadView(int orientation) {
  const ZEOMathVector& normal = _WorkingMathPlane.GetNormal();
  if (options._Is_ClientViewPoint) {
    // The signed distance from the plane. At 5 the view goes against the normal, at -5 along it,
    // so it leads from the view point to the screen on either side.
    const double height = (options._InputViewPoint - _WorkingMathPlane.GetOrigin()) * normal;
    _WorkingViewDir = ZEOMathDirection(-height * normal);
    // Compares squares, so the sign of the height doesn't matter.
    return height * height > _Tolerance.SquareResolutionForLengthTest();
  }
  if (options._Is_ClientViewDir) {
    _WorkingViewDir = options._InputViewDir;
    // Both vectors have unit length, so the product is the cosine of their angle; near 0 the view
    // runs along the screen.
    return std::abs(normal * _WorkingViewDir) > _Tolerance.EpsgForRelativeTest();
  }
  // The side refers to the oriented screen. A positive side looks along the normal for orientation
  // 1 and against it for -1.
  _WorkingViewDir = ZEOMathDirection((options._ScreenViewSide > 0 ? orientation : -orientation) * normal);
  return options._ScreenViewSide != 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Parting lines and their projection

void ZEOQDPolySilhouetteTopExt::SetProjectionOptions(ZEOQDPolyPlanarProjectionTopOper& projector) {
  if (options._Is_ClientViewPoint) {
    projector.SetConicalProjection(options._InputViewPoint);
  } else {
    projector.SetProjectionDirection(_WorkingViewDir);
  }
  projector.SetOptimizerMode(0);
  projector.EnablePartitionMode();
  projector.SetLyingOnMode(options._LyingOnMode);
  if (_PlanarModelingRequest) projector.EnablePlanarModeling();
  projector.SetDistComputation(1);
  // The modes -1 and 0 both leave the sweep off.
  if (_PolyProjectionBOMode > 0) projector.EnableBentleyOttmannMode(_Debug._FactorBOMode);
}

HRESULT ZEOQDPolySilhouetteTopExt::Make_PartingBodies(ZEOQDPolyPlanarProjectionTopOper& projector,
                                                      ZEOQDPolyWorkingObjects& working) {
  // The part of the progress bar for all bodies together. With three bodies, the second one runs
  // from 10 to 20.
  constexpr double Share = 30.0;
  // The parting operator takes the direction towards the viewer, the projection the opposite one.
  const ZEOMathDirection toViewer(-1.0 * _WorkingViewDir);
  // Below level 2 the superfaces aren't read, so nothing can show that a shadow is missing, and
  // one is assumed.
  bool hasFaces = false, isShadowExpected = _SuperfaceLevel < 2;
  for (int k = 1; k <= _Bodies.Size(); ++k) {
    if (_Bodies[k]->GetCells(2).Size() == 0) continue;  // wires and points cast no shadow
    hasFaces = true;
    ZEOQDPolySubOperator parting(MakeChildTopData(), [&](ZEOTopData* topData) {
      return options._Is_ClientViewPoint
                 ? ZEOCreatePolyPartingLineTopOper(&_PolyFactory, topData, _Bodies[k], options._InputViewPoint,
                                                   ZEOPIBY2)
                 : ZEOCreatePolyPartingLineTopOper(&_PolyFactory, topData, _Bodies[k], toViewer, ZEOPIBY2);
    });
    if (!parting) return E_FAIL;
    parting->EnableWireMode(0, 0);
    if (_SuperfaceLevel >= 1) parting->EnableSuperfaceMode();
    if (RunStep(parting, Share * (k - 1) / _Bodies.Size(), Share * k / _Bodies.Size()) < 0) {
      return FailStep("PartingOper");
    }
    // The number returned by AddBody connects the face loops defined next with this body.
    const int body = projector.AddBody(KeepForRun(parting.TakeResult(), "PartingBodies", working));
    // DefineFaceLoops also does work, so it has to be called for every body with faces, even if an
    // earlier one has already set the flag.
    if (_SuperfaceLevel >= 2 && DefineFaceLoops(projector, body, *parting.operator->())) isShadowExpected = true;
    // Has to happen within the loop, while the operator and its journal still exist.
    if (StorePartingEdges(*parting.operator->(), parting.GetJournal()) < 0) return E_FAIL;
  }
  // If everything is seen edge-on, the projection uses whole wires, which may enclose nothing.
  if (isShadowExpected) return S_OK;
  // Tells bodies that are all seen edge-on from an input without any face.
  return Fail(hasFaces ? "QDPolyInPolyProfileParallel_ERR_9224" : "QDPolyInPolyBody_InvalidInput_ERR_9230");
}

// Faces that are seen edge-on cover nothing. Returns false if there are no others, except in wire mode, which shows
// such a body as lines.
bool ZEOQDPolySilhouetteTopExt::DefineFaceLoops(ZEOQDPolyPlanarProjectionTopOper& projector, int body,
                                                const ZEOQDPolyPartingLineTopOper& parting) const {
  ZEORawCollint signs, orientations, firstEdges;
  ZEOListPtrZEOEdge edges;
  parting.GetOutputListOfSuperfaces(signs);
  const bool coversAny = std::ranges::any_of(signs, [](int sign) { return sign != 0; });
  if (!coversAny && options._SpecDimension != 1) return false;
  for (int superface = 1; superface <= signs.Size(); ++superface) {
    // With signs 1, 0 and -1, the first and third superface are passed on. With 0 and 0 in wire
    // mode both are, since none covers anything; in other modes the method has already returned.
    if (coversAny && signs[superface] == 0) continue;
    parting.GetOutputEdgesBoundingSuperface(superface, edges, &orientations, &firstEdges);
    // Such loops enclose nothing, so their edges are passed without a direction.
    if (!coversAny) std::ranges::fill(orientations, 0);
    projector.DefineFaceLoopsToProject(body, signs[superface] > 0, edges, orientations, firstEdges);
  }
  return true;
}

// Records, for each parting edge, the side of the shadow and the input geometry it comes from.
// Eval_WireShadowSide uses the side, ReportSources the geometry.
HRESULT ZEOQDPolySilhouetteTopExt::StorePartingEdges(const ZEOQDPolyPartingLineTopOper& parting,
                                                     const ZEOKVXJournalList* journal) {
  ZEOListPtrZEOEdge edges;
  ZEOListValShort sides;
  parting.GetOutputPartingEdges(edges, &sides);
  for (int k = 1; k <= edges.Size(); ++k) {
    ZEOQDPolySilhouettePartingEdgeInfo& info = _PartingEdges.GetOrCreate(*edges[k]);
    info.side3dOfParting = sides[k];
    // Without a journal, the sources stay empty. With one, an edge that can't be traced back ends
    // the run.
    if (journal && journal->FindFirsts(edges[k], info.sources, 1) != S_OK) return E_FAIL;
  }
  return S_OK;
}

// The coarse sweep is fast, but may fail.
HRESULT ZEOQDPolySilhouetteTopExt::Make_ProjectBody(ZEOQDPolySubOperatorBase& projection,
                                                    ZEOQDPolyPlanarProjectionTopOper& projector) {
  ZEOKVXOutput::GetOut() << "Make_ProjectBody_iProjOper_RunAndGetResult_1\n";
  // Mode 2 doesn't accept the first result even if it is good, and goes on to the second attempt.
  const bool isWanted = _PolyProjectionBOMode != 2;
  if (RunStep(projection, 30, 50) == S_OK && isWanted) return S_OK;
  // A second attempt makes sense only if the sweep was on. An error that is still pending came
  // from outside, such as an interruption, and must not be followed by more work.
  if (GetPendingError() || _PolyProjectionBOMode < 1 || !_RattrapBOModeKO) return E_FAIL;
  ZEOKVXOutput::GetOut() << "ProjOper_BentleyOttmann_ACTIVE_1_KO\n";
  // The same operator runs again with its bodies and loops; only the sweep is switched off.
  projector.DisableBentleyOttmannMode();
  ZEOKVXOutput::GetOut() << "Make_ProjectBody_iProjOper_RunAndGetResult_2\n";
  return RunStep(projection, 50, 70);
}

// ---------------------------------------------------------------------------------------------------------------------
// From the projection to the result

HRESULT ZEOQDPolySilhouetteTopExt::Process_ProjectBody(const ZEOQDPolyPlanarProjectionTopOper& projector,
                                                       ZEOQDPolyWorkingObjects& working) {
  if (GetProjectPartition(projector) < 0) return E_FAIL;
  ZEOBody* wires = Process_ProjOperator_CreateWireDomainsBody(projector);
  if (!wires) return E_FAIL;
  // Registered at once, so that each failure below leaves its removal to working.
  KeepForRun(wires, "WireDomainsBody", working);

  ZEOQDPolySubOperator optimizer(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyWireOptimizerTopOper(&_PolyFactory, topData, wires);
  });
  if (!optimizer || RunStep(optimizer, 75, 85) < 0) return FailStep("WireOptimizer");
  ZEOBody* optimized = optimizer.GetResult();  // the wires themselves if nothing changes
  // Decides about ownership: if the optimizer returns its input, working already holds that body
  // and it must not be registered again.
  const bool isOptimized = optimized != wires;
  if (isOptimized) KeepForRun(optimizer.TakeResult(), "OptimizerBody", working);
  if (_Debug.TracesSteps()) {
    ZEOKVXOutput::GetOut() << (isOptimized ? "WITH_WIRE_OPTIMIZATION\n" : "NO_WIRE_OPTIMIZATION\n");
  }
  if (options._SpecDimension != 1 && options._SpecDimension != 2) return E_FAIL;
  if (options._SpecDimension == 1) {
    if (isOptimized) InsertJournalOf(optimizer);
    // Takes the result out of the bodies to be removed, whether it is the optimized body or the
    // original wires.
    SetResult(working.Release(optimized));
    return S_OK;
  }

  // If holes are narrower than the resolution, the optimizer may make wires coincide.
  ZEOBody* faces = Process_WireOptimizerBody_PlanarPartition(*optimized, 85, 95);
  // Stands before the second attempt on purpose: faces made from the original wires must not bring
  // in the journal of the optimizer.
  if (faces && isOptimized) InsertJournalOf(optimizer);
  // Goes back to the wires before optimization, but not after an error from outside, and not if
  // they are the same wires that have just failed.
  if (!faces && !GetPendingError() && isOptimized) faces = Process_WireOptimizerBody_PlanarPartition(*wires, 95, 100);
  if (!faces) return FailStep("PlanarPartitionOper");
  _Debug.Capture(faces, "PlanarPartitionBody");
  SetResult(faces);
  Generate_Journal(*faces);
  return S_OK;
}

namespace {

// Describes how a wire lies between its faces.
const char* GetStatusName(int left, int right) {
  // Faces 0 and 0 give EXTERN, 3 and 3 give INTERN, 0 and 2 an outer loop, 1 and 2 a shared wire.
  if (left == right) return left == 0 ? "WIREPROJ_NONMANI_EXTERN" : "WIREPROJ_NONMANI_INTERN";
  return left == 0 || right == 0 ? "WIREPROJ_IN_A_OUTERLOOP" : "WIREPROJ_SHAREDBY_LOOPS";
}

}  // namespace

// Fills _Partition, on which the choice of wires rests. The trace is written before the result is
// tested, so it appears for a failed call too.
HRESULT ZEOQDPolySilhouetteTopExt::GetProjectPartition(const ZEOQDPolyPlanarProjectionTopOper& projector) {
  Partition& partition = _Partition;
  const HRESULT result = projector.GetFullPartitionFromResultWires(
      partition._NbPartitionFaces, partition._NbLoopsInsideInfiniteFace, partition._L_PartitionWiresDomain,
      partition._L_WireIndex_FaceIndexLeft, partition._L_WireIndex_FaceIndexRght, &partition._L_WireIndex_LoopIndexLeft,
      &partition._L_WireIndex_LoopIndexRght);

  ZEOUnicodeString header("GetProjectPartition");
  if (const char* name = ZEOQDPolyVariables::TQB_LOG_NAME) header += ZEOUnicodeString(" : ") + name;
  header += " : ProjectPartition_Data";
  ZEOKVXOutput& out = ZEOKVXOutput::GetOut();
  out << "\n" << header << " : _NbPartitionFaces " << partition._NbPartitionFaces << "\n";
  out << header << " : _NbLoopsInsideInfiniteFace " << partition._NbLoopsInsideInfiniteFace << "\n";
  out << header << " : _N_L_PartitionWiresDomain " << partition.GetNbWires() << "\n";
  // The condition on tracing is part of the loop, so without it no wire is listed.
  for (int wire = 1; _Debug.TracesSteps() && wire <= partition.GetNbWires(); ++wire) {
    const int left = partition._L_WireIndex_FaceIndexLeft[wire], right = partition._L_WireIndex_FaceIndexRght[wire];
    out << "W_" << partition._L_PartitionWiresDomain[wire]->GetTag() << " : " << GetStatusName(left, right)
        << " : faces " << left << " " << right << " : loops " << partition._L_WireIndex_LoopIndexLeft[wire] << " "
        << partition._L_WireIndex_LoopIndexRght[wire] << " : IsExternalWire " << int(left == 0 || right == 0) << "\n";
  }
  // A partition without wires counts as a failure, so later steps can rely on at least one.
  return result < 0 || partition.GetNbWires() == 0 ? E_FAIL : S_OK;
}

// Makes faces whose normals point to the viewer. Returns null if the wires are refused.
ZEOBody* ZEOQDPolySilhouetteTopExt::Process_WireOptimizerBody_PlanarPartition(ZEOBody& wires, double start,
                                                                              double end) {
  // Built from the configuration alone, not with MakeChildTopData like the other steps;
  // Generate_Journal writes the entries for the faces.
  ZEOQDPolySubOperator partition(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarPartitionTopOper(&_PolyFactory, topData, &wires, _WorkingScreenBodyZEOPlane);
  });
  if (!partition) return nullptr;
  partition->SetPartitionOrientation(static_cast<short>(_WorkingReOrientation));
  partition->SetFaceSelectionMode(0);
  // Relies on the wires having the shadow on the kept side, as Make_List_ProjEdges_BorderLoop
  // arranges.
  partition->SetWireSideSpecification(ZEOSideLeft);
  partition->EnableKeepEdges();
  return RunStep(partition, start, end) < 0 ? nullptr : partition.TakeResult();
}

// Faces come from the caller's screen face, if there is one.
void ZEOQDPolySilhouetteTopExt::Generate_Journal(const ZEOBody& result) {
  ZEOKVXJournalList* journal = GetWorkingJournal();
  if (!journal) return;
  ZEOListPtrZEOGeometry sources;
  // With a mathematical plane, the screen face was made by this operator and means nothing to the
  // caller, so the faces are reported without sources.
  if (!options._Is_ClientMathPlane) sources.Append(_WorkingScreenBodyFace);
  for (ZEOCell* face : result.GetCells(2)) journal->ReportCreation(sources, face);
  _Debug.TraceJournal(journal);
}
