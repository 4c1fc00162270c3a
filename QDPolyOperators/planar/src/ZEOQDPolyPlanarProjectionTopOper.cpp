/*
 * Sets up and queries a projection of polyhedral bodies onto a plane, while the work itself is
 * done by the extension object that each call reaches through GetExtension(). The setters only
 * write to that object's options, so they have to be called before the run that should obey them.
 * The getters read what the last run left there: event counts, domains, distances, regions and
 * images. The creation functions differ in how the target plane is given, and they meet in one
 * local Create. The loader at the end also goes through Create, after sorting the inputs of a
 * stream into bodies, screen and plane.
 */
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"

#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyPlanarProjectionTopExt.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyLoader.h"

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyPlanarProjectionTopOper)

void ZEOQDPolyPlanarProjectionTopOper::SetProjectionDirection(const ZEOMathDirection& direction) {
  GetExtension().options.direction = direction;
}
// Stores the view point beside any direction set earlier; neither of the two setters resets the
// other's value.
void ZEOQDPolyPlanarProjectionTopOper::SetConicalProjection(const ZEOMathPoint& viewPoint) {
  GetExtension().options.viewPoint = viewPoint;
}
void ZEOQDPolyPlanarProjectionTopOper::SetOptimizerMode(unsigned char on) { GetExtension().options.optimizes = on; }
void ZEOQDPolyPlanarProjectionTopOper::SetMergeToleranceValue(double tolerance) {
  GetExtension().options.mergeTolerance = tolerance;
}
void ZEOQDPolyPlanarProjectionTopOper::EnableModificationJournalType() {
  GetExtension().options.journalType = ZEOKVXJournal::Modification;
}
void ZEOQDPolyPlanarProjectionTopOper::EnablePlanarModeling() { GetExtension().EnablePlanarModeling(); }
void ZEOQDPolyPlanarProjectionTopOper::SetLyingOnMode(unsigned char on) {
  GetExtension().options.liesOnReferenceFace = on;
}
void ZEOQDPolyPlanarProjectionTopOper::SetDistComputation(unsigned char on) {
  GetExtension().options.computesDistances = on;
}
// A maximum distance also switches the distance computation on, so SetDistComputation isn't needed
// as well. A later SetDistComputation(0) clears only computesDistances; the limit and its flag
// stay set.
void ZEOQDPolyPlanarProjectionTopOper::SetMaxDistanceValue(double distance) {
  GetExtension().options.hasMaxDistance = GetExtension().options.computesDistances = true;
  GetExtension().options.maxDistance = distance;
}
// The mode has no flag of its own: storing a factor turns it on, and DisableBentleyOttmannMode
// turns it off by removing the factor.
void ZEOQDPolyPlanarProjectionTopOper::EnableBentleyOttmannMode(double factor) {
  GetExtension().options.sweepFactor = factor;
}
void ZEOQDPolyPlanarProjectionTopOper::DisableBentleyOttmannMode() { GetExtension().options.sweepFactor.reset(); }
void ZEOQDPolyPlanarProjectionTopOper::EnableEventsCounter() { GetExtension().options.countsEvents = true; }
void ZEOQDPolyPlanarProjectionTopOper::EnablePartitionMode() { GetExtension().makesPartition = true; }
void ZEOQDPolyPlanarProjectionTopOper::SetNonTolerantMode(unsigned char on) {
  GetExtension().options.isNonTolerant = on;
}

// Returns the position of the added body in the list, counted from 1, or 0 if the body is refused
// and the list stays as it was. With two bodies in the list, the next one gets 3. This is the
// number that DefineFaceLoopsToProject expects.
int ZEOQDPolyPlanarProjectionTopOper::AddBody(ZEOBody* body) {
  if (!ZEOQDPolyArePolyhedral(body)) return 0;
  GetExtension().bodies.Append(body);
  return GetExtension().bodies.Size();
}

// Adds the loops of one face to those already defined. The body has to be in the list before this
// call, because its number is checked against the current size. All loops share one list of edges,
// and loopStarts tells where each begins: for a loop of four edges followed by one of three, there
// are seven edges and the starts are 1 and 5.
int ZEOQDPolyPlanarProjectionTopOper::DefineFaceLoopsToProject(int body, unsigned char isCounterClockwise,
                                                               const ZEOListPtrZEOEdge& edges,
                                                               const ZEORawCollint& orientations,
                                                               const ZEORawCollint& loopStarts) {
  if (body < 1 || body > GetExtension().bodies.Size() || edges.Size() == 0) return 0;
  // The comparison with 0 makes a real bool, as the braces don't allow an unsigned char to be
  // narrowed to one.
  GetExtension().faceLoops.push_back({body, isCounterClockwise != 0, edges, orientations, loopStarts});
  return 0;
}

// The three counts tell whether the projected wires met each other or themselves.
// ZEOQDPolyUnfoldWireTopExt::Repair calls EnableEventsCounter before its run, and keeps its own
// wire if all three are 0.
int ZEOQDPolyPlanarProjectionTopOper::GetNbSplitEdges() const { return GetExtension().events.nbSplitBars; }
int ZEOQDPolyPlanarProjectionTopOper::GetNbMergedVertices() const { return GetExtension().events.nbMergedVertices; }
int ZEOQDPolyPlanarProjectionTopOper::GetNbMergedEdges() const { return GetExtension().events.nbMergedBars; }

// There are domains to return only if the run was asked for distances or for a partition.
void ZEOQDPolyPlanarProjectionTopOper::GetResultDomainsAndDistances(ZEOListPtrZEODomain& domains,
                                                                    ZEORawColldouble& distances) const {
  domains = GetExtension().domains;
  distances = GetExtension().distances;
}

// Returns S_OK with wires, S_FALSE if the partition has none, and E_FAIL if EnablePartitionMode
// wasn't called. The counts and face lists are written in all three cases, so the code has to be
// checked before they are used. The two loop lists are optional and may be null.
HRESULT ZEOQDPolyPlanarProjectionTopOper::GetFullPartitionFromResultWires(
    int& nbFaces, int& nbOutsideLoops, ZEOListPtrZEODomain& wires, ZEORawCollint& leftFaces, ZEORawCollint& rightFaces,
    ZEORawCollint* leftLoops, ZEORawCollint* rightLoops) const {
  const ZEOQDPolyPlanarProjectionTopExt& extension = GetExtension();
  const ZEOQDPolyPlanarRegions& regions = extension.regions;
  nbFaces = regions.nbFaces;
  nbOutsideLoops = regions.nbOutsideLoops;
  leftFaces = regions.leftFaces;
  rightFaces = regions.rightFaces;
  if (leftLoops) *leftLoops = regions.leftLoops;
  if (rightLoops) *rightLoops = regions.rightLoops;
  // Emptied before the check, so that a caller's old wires don't survive a failure.
  wires.RemoveAll();
  // The domains may also be filled when only distances were computed, so their presence alone
  // doesn't prove that there is a partition.
  if (!extension.makesPartition) return E_FAIL;
  wires = extension.domains;
  return wires.Size() > 0 ? S_OK : S_FALSE;
}

// For an edge that isn't a known image, the lists are emptied and the number is 0, so nothing
// remains from an earlier call. The pointer nbInFront may be null.
void ZEOQDPolyPlanarProjectionTopOper::RetrieveSourceEdgesFromImage(ZEOEdge* image, ZEOListPtrZEOEdge& sources,
                                                                    ZEORawCollint& orientations, int* nbInFront) const {
  const ZEOQDPolyPlanarImages::Image* found = GetExtension().images.Find(image);
  sources = found ? found->sources : ZEOListPtrZEOEdge();
  orientations = found ? found->orientations : ZEORawCollint();
  if (nbInFront) *nbInFront = found ? found->nbInFront : 0;
}

// The cast is unchecked and relies on each object of this base type being a
// ZEOQDPolyPlanarProjectionTopOper, as those from ZEOCreatePolyhedralPlanarProjection are. Another
// derived class would need its own solution here.
void ZEOPolyhedralPlanarProjection::RetrieveSourceEdgesFromImage(ZEOEdge* image, ZEOListPtrZEOEdge& sources,
                                                                 ZEORawCollint& orientations) const {
  static_cast<const ZEOQDPolyPlanarProjectionTopOper*>(this)->RetrieveSourceEdgesFromImage(image, sources, orientations,
                                                                                           nullptr);
}

// ---------------------------------------------------------------------------------------------------------------------
// Creation

namespace {

// Returns null if the bodies are refused as not polyhedral. Surface and screen are null unless the
// caller gave the plane in that form.
ZEOQDPolyPlanarProjectionTopOper* Create(ZEOGeoFactory* factory, ZEOTopData* topData, const ZEOListPtrZEOBody& bodies,
                                         const ZEOMathPlane& plane, ZEOPlane* surface, ZEOBody* screen) {
  if (!ZEOQDPolyArePolyhedral(bodies)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyPlanarProjectionTopOper>(factory, topData, bodies, plane, surface, screen);
}

}  // namespace

ZEOQDPolyPlanarProjectionTopOper* ZEOCreatePolyPlanarProjectionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                       const ZEOListPtrZEOBody& bodies,
                                                                       ZEOMathPlane& plane) {
  return Create(factory, topData, bodies, plane, nullptr, nullptr);
}
ZEOQDPolyPlanarProjectionTopOper* ZEOCreatePolyPlanarProjectionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                       const ZEOListPtrZEOBody& bodies,
                                                                       ZEOBody* screen) {
  // The screen is accepted only if it yields an infinite planar surface, which then supplies the
  // mathematical plane too; otherwise no operator is created.
  ZEOPlane* surface = ZEOTopBodyTools::GetInfinitePlanarBodySurface(screen);
  return surface ? Create(factory, topData, bodies, surface->GetPlane(), surface, screen) : nullptr;
}
ZEOQDPolyPlanarProjectionTopOper* ZEOCreatePolyPlanarProjectionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                       const ZEOListPtrZEOBody& bodies,
                                                                       ZEOPlane* plane) {
  return plane ? Create(factory, topData, bodies, plane->GetPlane(), plane, nullptr) : nullptr;
}
ZEOQDPolyPlanarProjectionTopOper* ZEOCreatePolyPlanarProjectionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                       ZEOBody* body, ZEOMathPlane& plane) {
  return Create(factory, topData, {body}, plane, nullptr, nullptr);
}

// These three variants create the same operator as their counterparts above, and only return it as
// its base type.
ZEOPolyhedralPlanarProjection* ZEOCreatePolyhedralPlanarProjection(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                   const ZEOListPtrZEOBody& bodies,
                                                                   ZEOMathPlane& plane) {
  return ZEOCreatePolyPlanarProjectionTopOper(factory, topData, bodies, plane);
}
ZEOPolyhedralPlanarProjection* ZEOCreatePolyhedralPlanarProjection(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                   const ZEOListPtrZEOBody& bodies, ZEOBody* screen) {
  return ZEOCreatePolyPlanarProjectionTopOper(factory, topData, bodies, screen);
}
ZEOPolyhedralPlanarProjection* ZEOCreatePolyhedralPlanarProjection(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                   const ZEOListPtrZEOBody& bodies, ZEOPlane* plane) {
  return ZEOCreatePolyPlanarProjectionTopOper(factory, topData, bodies, plane);
}

// An infinite planar body among the inputs is the screen.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyPlanarProjection(ZEOKVXStream& stream, short level,
                                                                         short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  ZEOListPtrZEOBody bodies;
  ZEOBody* screen = nullptr;
  ZEOPlane* surface = nullptr;
  for (ZEOIKVXObject* input : loader.GetReadInputs()) {
    ZEOBody* body = ZEOKVXCast<ZEOBody>(input);
    // This test has to come before the one for ordinary bodies, because the screen is a body too
    // and would otherwise be projected along with them.
    if (ZEOPlane* ofScreen = ZEOTopBodyTools::GetInfinitePlanarBodySurface(body)) {
      screen = body;
      surface = ofScreen;
    } else if (body) {
      bodies.Append(body);
    } else if (ZEOPlane* plane = ZEOKVXCast<ZEOPlane>(input)) {
      // A plane that comes without a body sets only the surface, as in an operator created from a
      // ZEOPlane; the screen stays null.
      surface = plane;
    }
  }
  auto* loaded = Create(loader.GetFactory(), &loader.GetTopData(), bodies, {}, surface, screen);
  if (loaded) {
    // The edges of all face loops arrive as one flat list among the further inputs. They are
    // handed over before Finish, since the extension needs them while its record is loaded.
    static_cast<ZEOQDPolyPlanarProjectionTopExt&>(loaded->GetPolyOperExtension()).recordedEdges =
        ZEOQDPolyTopLoader::Select<ZEOEdge>(loader.GetFurtherInputs());
  }
  return loader.Finish(loaded);
}
