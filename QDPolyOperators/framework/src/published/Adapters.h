/*
 * Connects the published interfaces to the operators that do the work, so that a caller who holds
 * an interface reaches the operator through a virtual call. Each concrete class hands itself, its
 * interface and its operator to an adapter base, whose constructors it inherits and whose
 * GetOperator() gives the target of the calls. The classes declare no data members except a static
 * name, so settings, results and the valid order of calls are the operator's business. Three
 * templates hold the forwarding code that two interfaces share. As the functions are marked
 * override, a signature that changes in an interface stops the build here.
 */
#pragma once

#include "OperatorAdapter.h"
#include "ZEOQDOperatorsInterfaces/ZEOPublishedInterfaces.h"
#include "public/ZEOAdvancedBoundingBoxWireOper.h"
#include "public/ZEOConverterPolyToExactBody.h"
#include "public/ZEOConverterToGeoPolyBody.h"
#include "public/ZEOConverterToPolyhedralBody.h"
#include "public/ZEOPolyhedralBodyDecimator.h"
#include "public/ZEOPolyhedralFillSweepRibbon.h"
#include "public/ZEOPolyhedralORMAnalyzer.h"
#include "public/ZEOPolyhedralORMIsoCurves.h"
#include "public/ZEOPolyhedralORMIsoSurface.h"
#include "public/ZEOPolyhedralORMModelEditor.h"
#include "public/ZEOPolyhedralPlanarProjection.h"
#include "public/ZEOPolyhedralRoughOffset.h"
#include "public/ZEOPolyhedralSculptingOper.h"
#include "public/ZEOPolyhedralSweepDraft.h"
#include "public/ZEOPolyhedralSweepPadPartition.h"
#include "public/ZEOPolyhedralWireBodyReducer.h"
#include "public/ZEOPolyhedralWireSmoother.h"
#include "public/ZEOQDPolyBodyEnclosureTopOper.h"

// The operators behind their published interfaces. Each function calls the operator's function of the same name.

class ZEOIPQDPolyTopOperatorImpl
    : public ZEOQDPolyTopAdapter<ZEOIPQDPolyTopOperatorImpl, ZEOIPQDPolyTopOperator, ZEOQDPolyTopOperator> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  // The text is the name of the interface, without the Impl ending of this class. Being static, it
  // can be read from the type alone, which the base receives as its first template argument.
  static constexpr const char* Name = "ZEOIPQDPolyTopOperator";
};

// Has the same operator type as ZEOIPQDPolyTopOperatorImpl under another interface. Neither class
// adds a function, so what they offer comes from the adapter base.
class ZEOIKVXPolyTopOperatorImpl
    : public ZEOQDPolyTopAdapter<ZEOIKVXPolyTopOperatorImpl, ZEOIKVXPolyTopOperator, ZEOQDPolyTopOperator> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  static constexpr const char* Name = "ZEOIKVXPolyTopOperator";
};

// Besides the journal type, this class forwards only queries that follow a source to its images or
// list what was created.
class ZEOIPQDConverterPolyToExactBodyImpl
    : public ZEOQDPolyTopAdapter<ZEOIPQDConverterPolyToExactBodyImpl, ZEOIPQDConverterPolyToExactBody,
                                 ZEOConverterPolyToExactBody> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  static constexpr const char* Name = "ZEOIPQDConverterPolyToExactBody";

  // The type is a plain int here, whereas ZEOIPQDConverterToPolyhedralBodyImpl takes a
  // ZEOKVXJournal::Type. No conversion or range check happens on the way.
  void SetJournalType(int type) override { GetOperator().SetJournalType(type); }
  ZEODomain* GetDomainImage(ZEODomain* source) override { return GetOperator().GetDomainImage(source); }
  ZEOCell* GetCellImage(ZEOCell* source) override { return GetOperator().GetCellImage(source); }
  // A list has room for several images. When a source cell has three, the single pointer returned
  // by GetCellImage can name only one of them.
  void GetCellImages(ZEOCell* source, ZEOListPtrZEOCell& images) override {
    GetOperator().GetCellImages(source, images);
  }
  // The list belongs to the caller and isn't emptied at this level before the operator gets it.
  void GetCreatedGeometries(ZEOListPtrZEOGeometry& geometries) override {
    GetOperator().GetCreatedGeometries(geometries);
  }
};

// The sag, step and angle limits travel in separate calls, and no combination of them is checked
// here.
class ZEOIPQDConverterToPolyhedralBodyImpl
    : public ZEOQDPolyTopAdapter<ZEOIPQDConverterToPolyhedralBodyImpl, ZEOIPQDConverterToPolyhedralBody,
                                 ZEOConverterToPolyhedralBody> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  static constexpr const char* Name = "ZEOIPQDConverterToPolyhedralBody";

  void SetSag(double sag) override { GetOperator().SetSag(sag); }
  void SetMaxStep(double step) override { GetOperator().SetMaxStep(step); }
  void SetMaxAngle(double angle) override { GetOperator().SetMaxAngle(angle); }
  void SetJournalType(ZEOKVXJournal::Type type) override { GetOperator().SetJournalType(type); }
  // Takes no flag, and this class has no call that turns the mode off again.
  void EnableVolumeJournalMode() override { GetOperator().EnableVolumeJournalMode(); }
};

// Offers the same three limits as ZEOIPQDConverterToPolyhedralBodyImpl, and adds limits for chosen
// faces. The outcome is read as a whole body or cell by cell.
class ZEOIPQDConverterToGeoPolyBodyImpl
    : public ZEOQDPolyTopAdapter<ZEOIPQDConverterToGeoPolyBodyImpl, ZEOIPQDConverterToGeoPolyBody,
                                 ZEOConverterToGeoPolyBody> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  static constexpr const char* Name = "ZEOIPQDConverterToGeoPolyBody";

  // The interface takes an int, so that its callers need not know the operator's enum. The cast
  // doesn't test whether the number is one of the enumerators, so a valid level is the caller's
  // duty.
  void SetAccuracyLevel(int level) override {
    GetOperator().SetAccuracyLevel(static_cast<ZEOQDTessAccuracyLevel>(level));
  }
  void SetSag(double sag) override { GetOperator().SetSag(sag); }
  void SetMaxStep(double step) override { GetOperator().SetMaxStep(step); }
  void SetMaxAngle(double angle) override { GetOperator().SetMaxAngle(angle); }
  void EnableCanonicityTransfer() override { GetOperator().EnableCanonicityTransfer(); }
  // The limits are non-const references, so the caller must pass variables: a literal such as 0.1
  // doesn't compile. Their order is sag, angle, step, while the setters above are declared as sag,
  // step, angle.
  void AddListOfSpecFaces(ZEOListPtrZEOFace& faces, double& sag, double& angle, double& step) override {
    GetOperator().AddListOfSpecFaces(faces, sag, angle, step);
  }
  // Returns the operator's raw pointer. This class neither copies nor releases the body.
  ZEOGeoPolyBody* GetGeoPolyBody() override { return GetOperator().GetGeoPolyBody(); }
  // The images go into the caller's list, and the HRESULT is the operator's own, so failure is
  // reported apart from an empty list.
  HRESULT GetImage(ZEOCell& cell, ZEOListPtrZEOPolyCell& images, unsigned char sameDimension) override {
    return GetOperator().GetImage(cell, images, sameDimension);
  }
};

// Holds the forwarding for both decimator interfaces. The functions are marked override, so one
// added here must be virtual with the same signature in the bases of both concrete classes. The
// base depends on template parameters, so its constructors and GetOperator() are named in using
// declarations. Without the second one, the plain calls to GetOperator() would not be looked up in
// that base.
template <class Impl, class Interface>
class BodyDecimatorAdapter : public ZEOQDPolyTopAdapter<Impl, Interface, ZEOPolyhedralBodyDecimator> {
 public:
  using ZEOQDPolyTopAdapter<Impl, Interface, ZEOPolyhedralBodyDecimator>::ZEOQDPolyTopAdapter;
  using ZEOQDPolyTopAdapter<Impl, Interface, ZEOPolyhedralBodyDecimator>::GetOperator;

  void SetChordalDeviation(double deviation) override { GetOperator().SetChordalDeviation(deviation); }
  // The value for faces comes first. Both are doubles, so swapped arguments compile: 0.2, 0.05
  // gives 0.2 to the faces and 0.05 to the edges.
  void SetChordalDeviations(double ofFaces, double ofEdges) override {
    GetOperator().SetChordalDeviations(ofFaces, ofEdges);
  }
  // The flag goes on as it came, without being reduced to 0 or 1.
  void DoFreezeBoundaryBars(unsigned char freeze) override { GetOperator().DoFreezeBoundaryBars(freeze); }
  void SetEdgeBarAngleLimiter(double angle) override { GetOperator().SetEdgeBarAngleLimiter(angle); }
};
// Adds only the name. The forwarding comes from the template, and the constructors pass through it
// from the adapter base.
class ZEOIPQDPolyhedralBodyDecimatorImpl
    : public BodyDecimatorAdapter<ZEOIPQDPolyhedralBodyDecimatorImpl, ZEOIPQDPolyhedralBodyDecimator> {
 public:
  using BodyDecimatorAdapter::BodyDecimatorAdapter;
  static constexpr const char* Name = "ZEOIPQDPolyhedralBodyDecimator";
};
// Differs from the class above in interface and name only, so a change to the forwarding belongs
// in the template, where it reaches both.
class ZEOIKVXPolyhedralBodyDecimatorImpl
    : public BodyDecimatorAdapter<ZEOIKVXPolyhedralBodyDecimatorImpl, ZEOIKVXPolyhedralBodyDecimator> {
 public:
  using BodyDecimatorAdapter::BodyDecimatorAdapter;
  static constexpr const char* Name = "ZEOIKVXPolyhedralBodyDecimator";
};

// Shares the forwarding for the two rough offset interfaces in the same way as
// BodyDecimatorAdapter. The first functions set up the operation, and the last four ask for
// estimates and deviations, which come back through parameters beside an HRESULT.
template <class Impl, class Interface>
class RoughOffsetAdapter : public ZEOQDPolyTopAdapter<Impl, Interface, ZEOPolyhedralRoughOffset> {
 public:
  using ZEOQDPolyTopAdapter<Impl, Interface, ZEOPolyhedralRoughOffset>::ZEOQDPolyTopAdapter;
  using ZEOQDPolyTopAdapter<Impl, Interface, ZEOPolyhedralRoughOffset>::GetOperator;

  void SetOffsetValue(double value) override { GetOperator().SetOffsetValue(value); }
  // The operator takes this level as an int, so no cast to an enum is needed, unlike in
  // ZEOIPQDConverterToGeoPolyBodyImpl.
  void SetMinimumAccuracyLevel(int level) override { GetOperator().SetMinimumAccuracyLevel(level); }
  void EnableEnvelopMode() override { GetOperator().EnableEnvelopMode(); }
  void EnableThickSurfaceMode() override { GetOperator().EnableThickSurfaceMode(); }
  // Works in one direction, like the two Enable calls above. AllowExtraFineMode takes a flag
  // instead, so a later call can send the other value.
  void DisableDecimation() override { GetOperator().DisableDecimation(); }
  void AllowExtraFineMode(unsigned char allow) override { GetOperator().AllowExtraFineMode(allow); }
  // The value is an output. Test the HRESULT before using it, because nothing here gives it a
  // default.
  HRESULT GetApproximationOfMinOffsetValue(double& value) override {
    return GetOperator().GetApproximationOfMinOffsetValue(value);
  }
  // `level` and `diagnosis` are both int references, so the compiler won't notice if they are
  // swapped.
  HRESULT GetAccuracyFromDeviation(double deviation, int& level, int& diagnosis) override {
    return GetOperator().GetAccuracyFromDeviation(deviation, level, diagnosis);
  }
  HRESULT GetApproximationOfMinMaxDeviation(double& deviation) override {
    return GetOperator().GetApproximationOfMinMaxDeviation(deviation);
  }
  // The deviation needs a variable, while the accuracy level is a pointer. It is forwarded without
  // a test for null.
  HRESULT GetMaxDeviation(double& deviation, int* accuracyLevel) override {
    return GetOperator().GetMaxDeviation(deviation, accuracyLevel);
  }
};
// Binds the shared forwarding to one of the two interfaces. The template receives this class as
// Impl, so the adapter base sees the concrete type and not the template.
class ZEOIPQDPolyhedralRoughOffsetImpl
    : public RoughOffsetAdapter<ZEOIPQDPolyhedralRoughOffsetImpl, ZEOIPQDPolyhedralRoughOffset> {
 public:
  using RoughOffsetAdapter::RoughOffsetAdapter;
  static constexpr const char* Name = "ZEOIPQDPolyhedralRoughOffset";
};
// A class apart from the one above, although both drive the same operator type, because an adapter
// takes a single interface.
class ZEOIKVXPolyhedralRoughOffsetImpl
    : public RoughOffsetAdapter<ZEOIKVXPolyhedralRoughOffsetImpl, ZEOIKVXPolyhedralRoughOffset> {
 public:
  using RoughOffsetAdapter::RoughOffsetAdapter;
  static constexpr const char* Name = "ZEOIKVXPolyhedralRoughOffset";
};

// Shares the forwarding for the two sweep draft interfaces. Profiles can be given for the whole
// sweep, for chosen vertices or strip by strip, and the queries at the end give the edges and
// faces of the output. How the kinds of profile combine is left to the operator.
template <class Impl, class Interface>
class SweepDraftAdapter : public ZEOQDPolyTopAdapter<Impl, Interface, ZEOPolyhedralSweepDraft> {
 public:
  using ZEOQDPolyTopAdapter<Impl, Interface, ZEOPolyhedralSweepDraft>::ZEOQDPolyTopAdapter;
  using ZEOQDPolyTopAdapter<Impl, Interface, ZEOPolyhedralSweepDraft>::GetOperator;

  // Angles come before lengths here and in the two local variants. Both collections have the same
  // type, so the compiler can't detect a swap.
  HRESULT SetGlobalProfile(const ZEORawColldouble& angles, const ZEORawColldouble& lengths) override {
    return GetOperator().SetGlobalProfile(angles, lengths);
  }
  void SetBodyOfVerticesWithLocalProfiles(ZEOBody* body) override {
    GetOperator().SetBodyOfVerticesWithLocalProfiles(body);
  }
  HRESULT SetLocalProfileAtVertex(ZEOVertex* vertex, const ZEORawColldouble& angles,
                                  const ZEORawColldouble& lengths) override {
    return GetOperator().SetLocalProfileAtVertex(vertex, angles, lengths);
  }
  // Sends the whole list in one call, so there is one HRESULT for all its vertices and not one for
  // each.
  HRESULT SetLocalProfileAtVertices(const ZEOListPtrZEOVertex& vertices, const ZEORawColldouble& angles,
                                    const ZEORawColldouble& lengths) override {
    return GetOperator().SetLocalProfileAtVertices(vertices, angles, lengths);
  }
  // Has the same parameter types as AddStripUpToPlane. Only the function's name tells whether the
  // last number is a length or an offset, so changing one call into the other also changes the
  // meaning of that number.
  int AddStripWithLength(short side, double angle, double length) override {
    return GetOperator().AddStripWithLength(side, angle, length);
  }
  int AddStripUpToPlane(short side, double angle, double offset) override {
    return GetOperator().AddStripUpToPlane(side, angle, offset);
  }
  void EnablePlanarProfileBehavior() override { GetOperator().EnablePlanarProfileBehavior(); }
  // The HRESULT is the only sign of a refused constraint, so a caller that drops it won't learn of
  // the refusal.
  HRESULT ConstraintPlanarProfileAtWireExtremity(ZEOWire* wire, int extremity, ZEOBody* planarBody,
                                                 double deviationAngle) override {
    return GetOperator().ConstraintPlanarProfileAtWireExtremity(wire, extremity, planarBody, deviationAngle);
  }
  void StartRibbonFromRank(int rank) override { GetOperator().StartRibbonFromRank(rank); }
  void SetRoundedMode(unsigned char rounded) override { GetOperator().SetRoundedMode(rounded); }
  // `optimised` and `byExtrusion` are neighbouring flags of one type, so their order matters. The
  // fill ribbon has a function of the same name that takes the target alone.
  void EnableExtrapolationBeyondTarget(ZEOBody* target, unsigned char optimised, unsigned char byExtrusion) override {
    GetOperator().EnableExtrapolationBeyondTarget(target, optimised, byExtrusion);
  }
  void EnableVolumeClosure() override { GetOperator().EnableVolumeClosure(); }
  // Edges and orientations come back in two collections of the caller, and the side through a
  // pointer that isn't tested here.
  void GetOutputReferenceBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) override {
    GetOperator().GetOutputReferenceBoundaryEdges(edges, orientations, side);
  }
  void GetOutputOppositeBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) override {
    GetOperator().GetOutputOppositeBoundaryEdges(edges, orientations, side);
  }
  // `first` and `last` are addresses of the caller's own vertex pointers, which lets the operator
  // hand back vertices without copying them.
  void GetOutputBoundaryEdgesFromInputVertex(ZEOVertex* vertex, ZEOListPtrZEOCell& edges, ZEORawCollint& orientations,
                                             ZEOVertex** first, ZEOVertex** last, short* side) override {
    GetOperator().GetOutputBoundaryEdgesFromInputVertex(vertex, edges, orientations, first, last, side);
  }
  // The faces arrive in a list of general cells, whereas the next query fills a list typed for
  // faces. The two lists can't be exchanged without converting their elements.
  HRESULT GetOutputExtrapolationFaces(ZEOListPtrZEOCell& faces) override {
    return GetOperator().GetOutputExtrapolationFaces(faces);
  }
  HRESULT GetOutputClosureFacesFromGuideExtremities(ZEOListPtrZEOVertex& vertices, ZEOListPtrZEOFace& faces,
                                                    ZEORawCollint* kinds) override {
    return GetOperator().GetOutputClosureFacesFromGuideExtremities(vertices, faces, kinds);
  }
};
// The class to extend for a function that exists only in this interface. Put in the template, its
// override would fail to compile for the other one.
class ZEOIPQDPolyhedralSweepDraftImpl
    : public SweepDraftAdapter<ZEOIPQDPolyhedralSweepDraftImpl, ZEOIPQDPolyhedralSweepDraft> {
 public:
  using SweepDraftAdapter::SweepDraftAdapter;
  static constexpr const char* Name = "ZEOIPQDPolyhedralSweepDraft";
};
// Inherits constructors through the template, so a new constructor in the adapter base becomes
// available here without a change.
class ZEOIKVXPolyhedralSweepDraftImpl
    : public SweepDraftAdapter<ZEOIKVXPolyhedralSweepDraftImpl, ZEOIKVXPolyhedralSweepDraft> {
 public:
  using SweepDraftAdapter::SweepDraftAdapter;
  static constexpr const char* Name = "ZEOIKVXPolyhedralSweepDraft";
};

// Inputs are bodies, profiles and the transitions between them, and outputs are grouped in
// patches. Bodies, transitions and patches are numbered with plain ints, so the compiler can't
// tell one kind of number from another.
class ZEOIPQDPolyhedralFillSweepRibbonImpl
    : public ZEOQDPolyTopAdapter<ZEOIPQDPolyhedralFillSweepRibbonImpl, ZEOIPQDPolyhedralFillSweepRibbon,
                                 ZEOPolyhedralFillSweepRibbon> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  static constexpr const char* Name = "ZEOIPQDPolyhedralFillSweepRibbon";

  // The first two lists are references and must exist. `facesToRemove` is a pointer, so a call can
  // be written without such a list.
  int AddSweepBody(ZEOBody* body, const ZEOListPtrZEOCell& freeCellsOnGuide, const ZEOListPtrZEOCell& oppositeCells,
                   const ZEOListPtrZEOCell* facesToRemove) override {
    return GetOperator().AddSweepBody(body, freeCellsOnGuide, oppositeCells, facesToRemove);
  }
  int AddSweepProfileBody(ZEOBody* profile, ZEOVertex* guideVertex) override {
    return GetOperator().AddSweepProfileBody(profile, guideVertex);
  }
  // The neighbours are given both as numbers and as bodies. That the two agree isn't checked here.
  int AddSweepTransition(int previous, int next, ZEOBody* previousBody, ZEOBody* nextBody,
                         const ZEOListPtrZEOVertex* previousVertices,
                         const ZEOListPtrZEOVertex* nextVertices) override {
    return GetOperator().AddSweepTransition(previous, next, previousBody, nextBody, previousVertices, nextVertices);
  }
  // Takes one shape in place of the bodies and vertex lists of AddSweepTransition, but starts with
  // the same pair of numbers.
  int AddShapeTransition(int previous, int next, ZEOBody* shape, unsigned char planarOnly) override {
    return GetOperator().AddShapeTransition(previous, next, shape, planarOnly);
  }
  void SetRefDraftDirection(const ZEOMathDirection& direction) override {
    GetOperator().SetRefDraftDirection(direction);
  }
  // Takes no flags, unlike the sweep draft's function of this name, so the two calls can't be
  // exchanged.
  void EnableExtrapolationBeyondTarget(ZEOBody* target) override {
    GetOperator().EnableExtrapolationBeyondTarget(target);
  }
  void GetOutputBoundaryEdgesOnGuide(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) override {
    GetOperator().GetOutputBoundaryEdgesOnGuide(edges, orientations, side);
  }
  void GetOutputOppositeBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) override {
    GetOperator().GetOutputOppositeBoundaryEdges(edges, orientations, side);
  }
  void GetAllOutputFillFaces(ZEOListPtrZEOCell& faces) override { GetOperator().GetAllOutputFillFaces(faces); }
  int GetNbInputSweepBodies() override { return GetOperator().GetNbInputSweepBodies(); }
  int GetNbOutputPatches() override { return GetOperator().GetNbOutputPatches(); }
  // The patches fill the caller's collection, and the returned int is the operator's own. `bodies`
  // is a pointer that is passed on untested.
  int GetOutputSweepPatches(ZEORawCollint& patches, ZEORawCollint* bodies) override {
    return GetOperator().GetOutputSweepPatches(patches, bodies);
  }
  // The three collections after `patches` are pointers of one type, so their order, transitions,
  // previous bodies, next bodies, is the only thing that tells them apart.
  int GetOutputFillPatches(ZEORawCollint& patches, ZEORawCollint* transitions, ZEORawCollint* previousBodies,
                           ZEORawCollint* nextBodies) override {
    return GetOperator().GetOutputFillPatches(patches, transitions, previousBodies, nextBodies);
  }
  // Faces, guide edges and opposite edges all use the general cell list. A swap compiles and puts
  // edges where the caller expects faces.
  void GetOutputPatchCells(int patch, ZEOListPtrZEOCell& faces, ZEOListPtrZEOCell& guideEdges,
                           ZEOListPtrZEOCell& oppositeEdges) override {
    GetOperator().GetOutputPatchCells(patch, faces, guideEdges, oppositeEdges);
  }
  // Leads from a patch back to an input. The next function starts from a guide cell instead and
  // can fill in several patches.
  int RetrieveInputBodyIDFromPatch(int patch) override { return GetOperator().RetrieveInputBodyIDFromPatch(patch); }
  int RetrievePatchesFromGuideCell(ZEOCell* guideCell, ZEORawCollint& patches, unsigned char fillOnly) override {
    return GetOperator().RetrievePatchesFromGuideCell(guideCell, patches, fillOnly);
  }
};

// Translations, sketches and layers are given in separate calls, and a result is asked for layer
// by layer. This class doesn't record which layers were added.
class ZEOIPQDPolyhedralSweepPadPartitionImpl
    : public ZEOQDPolyTopAdapter<ZEOIPQDPolyhedralSweepPadPartitionImpl, ZEOIPQDPolyhedralSweepPadPartition,
                                 ZEOPolyhedralSweepPadPartition> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  static constexpr const char* Name = "ZEOIPQDPolyhedralSweepPadPartition";

  void SetTranslationValues(const ZEORawColldouble& values) override { GetOperator().SetTranslationValues(values); }
  void SetGlobalSketch(const ZEOListValZEOMathPoint2D& dots) override { GetOperator().SetGlobalSketch(dots); }
  void SetBodyOfVerticesWithLocalSketches(ZEOBody* body) override {
    GetOperator().SetBodyOfVerticesWithLocalSketches(body);
  }
  // Returns an int, unlike SetGlobalSketch, which returns nothing. The list variant below also
  // returns a single int, however many vertices it receives.
  int AddLocalSketchAtVertex(ZEOVertex* vertex, const ZEOListValZEOMathPoint2D& dots) override {
    return GetOperator().AddLocalSketchAtVertex(vertex, dots);
  }
  int AddLocalSketchAtVertices(const ZEOListPtrZEOVertex& vertices, const ZEOListValZEOMathPoint2D& dots) override {
    return GetOperator().AddLocalSketchAtVertices(vertices, dots);
  }
  // The two translations are ints, while SetTranslationValues takes doubles. A distance such as
  // 2.5 passed here would be cut to 2 by the implicit conversion, so these arguments can't carry a
  // fractional length.
  int AddLayerProfile(int startTranslation, const ZEORawCollint& dots, int endTranslation,
                      ZEOKVXJournalList* journal) override {
    return GetOperator().AddLayerProfile(startTranslation, dots, endTranslation, journal);
  }
  void SetRoundedMode(unsigned char rounded) override { GetOperator().SetRoundedMode(rounded); }
  // Hands back one body as a raw pointer, without an HRESULT beside it.
  ZEOBody* GetLayerProfileResult(int layer) override { return GetOperator().GetLayerProfileResult(layer); }
};

// Bodies to sew, cut, fill, imprint or stop go in by separate calls. Further results have a
// request function and a getter, and this class doesn't track whether the request was made before
// the getter is used.
class ZEOIPQDPolyhedralSculptingOperImpl
    : public ZEOQDPolyTopAdapter<ZEOIPQDPolyhedralSculptingOperImpl, ZEOIPQDPolyhedralSculptingOper,
                                 ZEOPolyhedralSculptingOper> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  static constexpr const char* Name = "ZEOIPQDPolyhedralSculptingOper";

  // The body to sew is a reference, so there must be one. The cutting and filling bodies are
  // pointers and are forwarded as they are.
  int AddBodyToSew(ZEOBody& body, short orientation, ZEOBody* cuttingBody, ZEOBody* fillingBody) override {
    return GetOperator().AddBodyToSew(body, orientation, cuttingBody, fillingBody);
  }
  // Sends the flag alone. SetCuttingBody sends the same kind of flag together with a body, and the
  // filling functions follow the same pattern.
  void SetCuttingSpecification(unsigned char onlyForInlay) override {
    GetOperator().SetCuttingSpecification(onlyForInlay);
  }
  void SetFillingSpecification(unsigned char onlyForInlay) override {
    GetOperator().SetFillingSpecification(onlyForInlay);
  }
  void SetCuttingBody(ZEOBody* body, unsigned char onlyForInlay) override {
    GetOperator().SetCuttingBody(body, onlyForInlay);
  }
  void SetFillingBody(ZEOBody* body, unsigned char onlyForInlay) override {
    GetOperator().SetFillingBody(body, onlyForInlay);
  }
  void EnableSplitMode(unsigned char splitBodyToSculpt) override { GetOperator().EnableSplitMode(splitBodyToSculpt); }
  // The journal for what is kept comes before the one for what is removed. They have the same
  // pointer type, so a swap isn't caught.
  int AddMatterBody(ZEOBody* body, ZEOKVXJournalList* journalToKeep, ZEOKVXJournalList* journalToRemove) override {
    return GetOperator().AddMatterBody(body, journalToKeep, journalToRemove);
  }
  // `isFilling` and `isStopper` are independent flags, and nothing here rejects a call that sets
  // both.
  int AddBodyToImprint(ZEOBody* body, short orientation, unsigned char isFilling, unsigned char isStopper) override {
    return GetOperator().AddBodyToImprint(body, orientation, isFilling, isStopper);
  }
  int AddStopperBody(ZEOBody* body, double anchoringLength) override {
    return GetOperator().AddStopperBody(body, anchoringLength);
  }
  // The angles for cutting come before those for filling, in two collections of the same type. The
  // direction is meant to point outward, which isn't checked at this level.
  HRESULT EnableFootprintMinimization(const ZEOMathDirection& outwardDirection, const ZEORawColldouble& cuttingAngles,
                                      const ZEORawColldouble& fillingAngles, double* minLength) override {
    return GetOperator().EnableFootprintMinimization(outwardDirection, cuttingAngles, fillingAngles, minLength);
  }
  // Returns nothing. The body itself is fetched with GetCutBody, which takes no arguments.
  void RequestCutBody(ZEOKVXJournalList* journal, unsigned char ignoreLumpsNotConnected) override {
    GetOperator().RequestCutBody(journal, ignoreLumpsNotConnected);
  }
  void RequestFillBody(ZEOKVXJournalList* journal, unsigned char ignoreLumpsNotConnected) override {
    GetOperator().RequestFillBody(journal, ignoreLumpsNotConnected);
  }
  void RequestScarBody(ZEOKVXJournalList* journal) override { GetOperator().RequestScarBody(journal); }
  ZEOBody* GetCutBody() override { return GetOperator().GetCutBody(); }
  ZEOBody* GetFillBody() override { return GetOperator().GetFillBody(); }
  // The scar has two orientations, returned through references, so the caller needs a variable for
  // each even when it wants only the body.
  ZEOBody* GetScarBody(short& orientation1, short& orientation2) override {
    return GetOperator().GetScarBody(orientation1, orientation2);
  }
  // Both results are references to the caller's pointers, so the operator can replace what they
  // held. Don't pass the only pointer to a body that is still needed.
  HRESULT GetMatterBodyResults(int index, ZEOBody*& result1, ZEOBody*& result2) override {
    return GetOperator().GetMatterBodyResults(index, result1, result2);
  }
};

// All its functions are settings without a return value, so a refused value can't be seen from
// these calls.
class ZEOIPQDPolyhedralWireBodyReducerImpl
    : public ZEOQDPolyTopAdapter<ZEOIPQDPolyhedralWireBodyReducerImpl, ZEOIPQDPolyhedralWireBodyReducer,
                                 ZEOPolyhedralWireBodyReducer> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  static constexpr const char* Name = "ZEOIPQDPolyhedralWireBodyReducer";

  // One call carries the distance and the way it is measured, so changing either means sending
  // both again.
  void SetMinimalDistance(double distance, unsigned char curvilinear) override {
    GetOperator().SetMinimalDistance(distance, curvilinear);
  }
  void SetRefMathPlane(const ZEOMathPlane& plane) override { GetOperator().SetRefMathPlane(plane); }
  void SetNbMaxIterations(int count) override { GetOperator().SetNbMaxIterations(count); }
  // A reference to const accepts a literal or a temporary. A temporary lives only until the
  // caller's statement ends, so its address must not be kept after the call.
  void SetImpactLimitDistance(const double& radius) override { GetOperator().SetImpactLimitDistance(radius); }
  void SetTransfoModeNoLimit() override { GetOperator().SetTransfoModeNoLimit(); }
};

// Combines limits for the smoothing with two steps that can be switched on, one for the input and
// one for the output.
class ZEOIPQDPolyhedralWireSmootherImpl
    : public ZEOQDPolyTopAdapter<ZEOIPQDPolyhedralWireSmootherImpl, ZEOIPQDPolyhedralWireSmoother,
                                 ZEOPolyhedralWireSmoother> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  static constexpr const char* Name = "ZEOIPQDPolyhedralWireSmoother";

  void SetChordalDeviation(double deviation) override { GetOperator().SetChordalDeviation(deviation); }
  void SetMaxAngleStopCriterion(double angle) override { GetOperator().SetMaxAngleStopCriterion(angle); }
  // Switching the subdivision on and giving its bar length are one call, so it can't be on without
  // a length. The output decimation below takes no value.
  void EnableInputSubdivision(double maxBarLength) override { GetOperator().EnableInputSubdivision(maxBarLength); }
  void EnableOutputDecimation() override { GetOperator().EnableOutputDecimation(); }
  void SetRefMathPlane(const ZEOMathPlane& plane) override { GetOperator().SetRefMathPlane(plane); }
};

// Projects along a direction or from a view point. These are two separate setters, and this class
// doesn't remember which was called last.
class ZEOIPQDPolyhedralPlanarProjectionImpl
    : public ZEOQDPolyTopAdapter<ZEOIPQDPolyhedralPlanarProjectionImpl, ZEOIPQDPolyhedralPlanarProjection,
                                 ZEOPolyhedralPlanarProjection> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  static constexpr const char* Name = "ZEOIPQDPolyhedralPlanarProjection";

  void SetProjectionDirection(const ZEOMathDirection& direction) override {
    GetOperator().SetProjectionDirection(direction);
  }
  // Takes a point and not a direction, as the lines of a conical projection meet in one point.
  void SetConicalProjection(const ZEOMathPoint& viewPoint) override { GetOperator().SetConicalProjection(viewPoint); }
  void SetOptimizerMode(unsigned char on) override { GetOperator().SetOptimizerMode(on); }
  void SetMergeToleranceValue(double tolerance) override { GetOperator().SetMergeToleranceValue(tolerance); }
  void EnableModificationJournalType() override { GetOperator().EnableModificationJournalType(); }
  void EnablePlanarModeling() override { GetOperator().EnablePlanarModeling(); }
  void SetLyingOnMode(unsigned char on) override { GetOperator().SetLyingOnMode(on); }
  // An image edge can come from several source edges, hence the lists. The orientations are
  // returned in a collection beside them.
  void RetrieveSourceEdgesFromImage(ZEOEdge* image, ZEOListPtrZEOEdge& sources, ZEORawCollint& orientations) override {
    GetOperator().RetrieveSourceEdgesFromImage(image, sources, orientations);
  }
};

// Settings describe the wanted primitive, and the output queries describe the one obtained. Most
// of these queries return their value directly, so there is no status beside it.
class ZEOIPQDTopBasicEnclosureOperImpl
    : public ZEOQDPolyTopAdapter<ZEOIPQDTopBasicEnclosureOperImpl, ZEOIPQDTopBasicEnclosureOper,
                                 ZEOTopBasicEnclosureOper> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  static constexpr const char* Name = "ZEOIPQDTopBasicEnclosureOper";

  void SetPrimitiveType(ZEOPrimitiveType type) override { GetOperator().SetPrimitiveType(type); }
  // Reports through an HRESULT, unlike the setters around it, so a refused set of axes can be
  // noticed at the call.
  HRESULT SetOrthonormalAxisSystem(const ZEOListValZEOMathVector& axes, int cylinderAxisNumber) override {
    return GetOperator().SetOrthonormalAxisSystem(axes, cylinderAxisNumber);
  }
  void SetCircleCenterPoint(const ZEOMathPoint& centre) override { GetOperator().SetCircleCenterPoint(centre); }
  void SetThicknessValue(double thickness) override { GetOperator().SetThicknessValue(thickness); }
  void SetFineAccuracyMode(unsigned char fine, unsigned char ignoreChordalDeviation) override {
    GetOperator().SetFineAccuracyMode(fine, ignoreChordalDeviation);
  }
  void SetAdvancedFittingMode(unsigned char on) override { GetOperator().SetAdvancedFittingMode(on); }
  // A separate query from the type set by the caller. Read this one when the code that follows
  // depends on the shape of the output.
  ZEOPrimitiveType GetOutputPrimitiveType() override { return GetOperator().GetOutputPrimitiveType(); }
  // In a parameter, the 3 is only a note to the reader, as the language passes a pointer. The
  // caller must provide room for three directions, and the compiler won't reject a shorter array.
  int GetOutputAxisDirections(ZEOMathDirection axes[3]) override { return GetOperator().GetOutputAxisDirections(axes); }
  // The status is an unsigned char and not an HRESULT. The SUCCEEDED macro is the wrong test for
  // it, because it accepts any value from 0 up and so holds for 0 as well as 1.
  unsigned char GetOutputCenterPoint(ZEOMathPoint& centre) override {
    return GetOperator().GetOutputCenterPoint(centre);
  }
  double GetOutputRadius() override { return GetOperator().GetOutputRadius(); }
  double GetOutputVolume() override { return GetOperator().GetOutputVolume(); }
  double GetMaxChordalDeviation() override { return GetOperator().GetMaxChordalDeviation(); }
};

// Derives from ZEOQDPolyAdapter and not ZEOQDPolyTopAdapter, as do the analyzer and the model
// editor below. Its setters return an HRESULT, and its result is a mathematical box and not a
// body.
class ZEOIPQDAdvancedBoundingBoxWireOperImpl
    : public ZEOQDPolyAdapter<ZEOIPQDAdvancedBoundingBoxWireOperImpl, ZEOIPQDAdvancedBoundingBoxWireOper,
                              ZEOAdvancedBoundingBoxWireOper> {
 public:
  using ZEOQDPolyAdapter::ZEOQDPolyAdapter;
  static constexpr const char* Name = "ZEOIPQDAdvancedBoundingBoxWireOper";

  HRESULT SetFixedMaxDeviation(double deviation) override { return GetOperator().SetFixedMaxDeviation(deviation); }
  // The low flag comes before the high one, in the same order as `bottom` and `top` in the
  // functions below.
  HRESULT SetCanonicalDirection(const ZEOMathDirection& direction, unsigned char upToLowInfinite,
                                unsigned char upToHighInfinite) override {
    return GetOperator().SetCanonicalDirection(direction, upToLowInfinite, upToHighInfinite);
  }
  HRESULT SetDirectionWithLimits(const ZEOMathDirection& direction, const ZEOMathPoint& origin, double* bottom,
                                 double* top) override {
    return GetOperator().SetDirectionWithLimits(direction, origin, bottom, top);
  }
  // The default value is passed by value, and the values for each end by pointer. Which one
  // applies is decided in the operator.
  HRESULT SetInflateValues(double defaultValue, double* bottom, double* top) override {
    return GetOperator().SetInflateValues(defaultValue, bottom, top);
  }
  // The box is returned as a raw pointer that this class neither keeps nor deletes.
  ZEOMathAdvancedBox* GetResult() override { return GetOperator().GetResult(); }
};

// Takes several iso values at once. Areas and curves are then addressed by int, and the faces,
// edges or wires are queried for one of them at a time.
class ZEOIPQDPolyhedralORMIsoCurvesImpl
    : public ZEOQDPolyTopAdapter<ZEOIPQDPolyhedralORMIsoCurvesImpl, ZEOIPQDPolyhedralORMIsoCurves,
                                 ZEOPolyhedralORMIsoCurves> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  static constexpr const char* Name = "ZEOIPQDPolyhedralORMIsoCurves";

  // Bodies and cells are sent together in one call, so that the operator receives a context whose
  // two parts belong together.
  HRESULT SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& cells) override {
    return GetOperator().SetOriginContext(bodies, cells);
  }
  void AddMergedFaces(const ZEOListPtrZEOFace& faces) override { GetOperator().AddMergedFaces(faces); }
  void SetIgnoreInvalidTags(unsigned char ignore) override { GetOperator().SetIgnoreInvalidTags(ignore); }
  void SetIsoValues(const ZEORawColldouble& values) override { GetOperator().SetIsoValues(values); }
  void SetAreasToKeep(const ZEORawCollint& areas) override { GetOperator().SetAreasToKeep(areas); }
  void EnableWireMode() override { GetOperator().EnableWireMode(); }
  void EnableConvergenceToOrigin() override { GetOperator().EnableConvergenceToOrigin(); }
  // The faces come back in one flat list, with a second collection for the starts of the groups,
  // and not as a list of lists. Keep the two together, since sorting or filtering the faces makes
  // the starts useless.
  HRESULT GetFacesOfArea(int area, ZEOListPtrZEOFace& faces, ZEORawCollint& groupStarts) override {
    return GetOperator().GetFacesOfArea(area, faces, groupStarts);
  }
  // Follows the same layout, with chains of edges for groups of faces. The orientations are a
  // pointer and are forwarded untested.
  HRESULT GetEdgesOfIsoCurve(int isoCurve, ZEOListPtrZEOEdge& edges, ZEORawCollint& chainStarts,
                             ZEORawCollint* orientations) override {
    return GetOperator().GetEdgesOfIsoCurve(isoCurve, edges, chainStarts, orientations);
  }
  // The spelling of the name must stay equal to that in the interface and in the operator, since
  // both the override and the forwarded call depend on it.
  HRESULT GetWireContaingIsoCurve(int isoCurve, ZEOListPtrZEOWire& wires) override {
    return GetOperator().GetWireContaingIsoCurve(isoCurve, wires);
  }
  HRESULT GetWiresBoundingArea(int area, ZEOListPtrZEOWire& wires) override {
    return GetOperator().GetWiresBoundingArea(area, wires);
  }
};

// Works with a single iso value, unlike the iso curves. Most of its functions are options, and the
// queries at the end relate output volumes to their origins.
class ZEOIPQDPolyhedralORMIsoSurfaceImpl
    : public ZEOQDPolyTopAdapter<ZEOIPQDPolyhedralORMIsoSurfaceImpl, ZEOIPQDPolyhedralORMIsoSurface,
                                 ZEOPolyhedralORMIsoSurface> {
 public:
  using ZEOQDPolyTopAdapter::ZEOQDPolyTopAdapter;
  static constexpr const char* Name = "ZEOIPQDPolyhedralORMIsoSurface";

  HRESULT SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& cells) override {
    return GetOperator().SetOriginContext(bodies, cells);
  }
  void AddMergedFaces(const ZEOListPtrZEOFace& faces) override { GetOperator().AddMergedFaces(faces); }
  void SetIgnoreInvalidTags(unsigned char ignore) override { GetOperator().SetIgnoreInvalidTags(ignore); }
  void EnableConvergenceToOrigin() override { GetOperator().EnableConvergenceToOrigin(); }
  void SetIgnoreFrozenElements(unsigned char ignore) override { GetOperator().SetIgnoreFrozenElements(ignore); }
  void SetIgnoreNonOptimizableElements(unsigned char ignore) override {
    GetOperator().SetIgnoreNonOptimizableElements(ignore);
  }
  void SetIsoValue(double value) override { GetOperator().SetIsoValue(value); }
  // Takes an int mode, while the neighbouring options take flags, so it can tell apart more than
  // two cases.
  void SetOrmBoundaryExtraction(int mode) override { GetOperator().SetOrmBoundaryExtraction(mode); }
  void SetVolumesToOptimize(const ZEOListPtrZEOCell& volumes) override { GetOperator().SetVolumesToOptimize(volumes); }
  void SetReverseIsoSurface(unsigned char reverse) override { GetOperator().SetReverseIsoSurface(reverse); }
  void SetVolumePartitionMode(unsigned char on) override { GetOperator().SetVolumePartitionMode(on); }
  // The flag and the length travel together, the length by pointer. It isn't read or tested on the
  // way.
  void SetMergeOfIsoNodes(unsigned char on, double* length) override { GetOperator().SetMergeOfIsoNodes(on, length); }
  // Goes from an output volume back to its origins, with one type for the volume as a whole.
  HRESULT GetVolumeFiliation(ZEOVolume* volume, int& type, ZEOListPtrZEOCell& origins) override {
    return GetOperator().GetVolumeFiliation(volume, type, origins);
  }
  // The opposite direction: one origin can have several images, so the types come in a collection
  // and not in a single int.
  HRESULT GetOriginVolumeImages(ZEOVolume* origin, ZEOListPtrZEOCell& images, ZEORawCollint& types) override {
    return GetOperator().GetOriginVolumeImages(origin, images, types);
  }
  HRESULT GetZEOFacesOfType(int type, ZEOListPtrZEOFace& faces) override {
    return GetOperator().GetZEOFacesOfType(type, faces);
  }
  HRESULT ApproximateSizeOfSmallestTopologyDetail(double& size) override {
    return GetOperator().ApproximateSizeOfSmallestTopologyDetail(size);
  }
};

// Separates asking for an analysis from reading it. The Activate calls name what to compute and
// the getters give the numbers, but this class doesn't check that the matching analysis was asked
// for.
class ZEOIPQDPolyhedralORMAnalyzerImpl
    : public ZEOQDPolyAdapter<ZEOIPQDPolyhedralORMAnalyzerImpl, ZEOIPQDPolyhedralORMAnalyzer,
                              ZEOPolyhedralORMAnalyzer> {
 public:
  using ZEOQDPolyAdapter::ZEOQDPolyAdapter;
  static constexpr const char* Name = "ZEOIPQDPolyhedralORMAnalyzer";

  void ActivateEdgeLengthComputation(unsigned char afterConversion) override {
    GetOperator().ActivateEdgeLengthComputation(afterConversion);
  }
  void ActivateMinArmWidthAnalyze() override { GetOperator().ActivateMinArmWidthAnalyze(); }
  // Minimum, maximum and mean are three pointers of the same type, so only their order tells them
  // apart. The unsigned char is the operator's answer and must not be read as an HRESULT.
  unsigned char GetElementEdgeLengthData(double* minimum, double* maximum, double* mean) override {
    return GetOperator().GetElementEdgeLengthData(minimum, maximum, mean);
  }
  unsigned char GetMinArmWidth(double& width) override { return GetOperator().GetMinArmWidth(width); }
  // Sends the options for the iso surface in a single call. The frozen cells come before the
  // volumes to optimize, and both are pointers to the same list type.
  void SetIsoSurfaceOptions(const double& isoValue, ZEOBody* origin, unsigned char reversed,
                            ZEOListPtrZEOCell* frozenCells, ZEOListPtrZEOCell* volumesToOptimize) override {
    GetOperator().SetIsoSurfaceOptions(isoValue, origin, reversed, frozenCells, volumesToOptimize);
  }
};

// Reads and edits a model whose nodes and elements are numbered with ints. The compiler can't tell
// a node number from an element number, so the name of the function decides what the first
// argument means. Most functions return an HRESULT and put their answer in a reference, which
// should be read only after success.
class ZEOIPQDPolyhedralORMModelEditorImpl
    : public ZEOQDPolyAdapter<ZEOIPQDPolyhedralORMModelEditorImpl, ZEOIPQDPolyhedralORMModelEditor,
                              ZEOPolyhedralORMModelEditor> {
 public:
  using ZEOQDPolyAdapter::ZEOQDPolyAdapter;
  static constexpr const char* Name = "ZEOIPQDPolyhedralORMModelEditor";

  int GetModelDimension() override { return GetOperator().GetModelDimension(); }
  unsigned char DoElementsHaveDensities() override { return GetOperator().DoElementsHaveDensities(); }
  HRESULT GetListNodesIdx(ZEORawCollint& nodes) override { return GetOperator().GetListNodesIdx(nodes); }
  HRESULT GetNodePosition(int node, ZEOMathPoint& position) override {
    return GetOperator().GetNodePosition(node, position);
  }
  HRESULT SetNodePosition(int node, const ZEOMathPoint& position) override {
    return GetOperator().SetNodePosition(node, position);
  }
  // Works on the nodes as a whole, whereas SetNodeDensity below writes the density of one node.
  HRESULT ComputeNodesDensity(unsigned char ignoreFrozen, unsigned char weightedMean,
                              unsigned char keepOnElements) override {
    return GetOperator().ComputeNodesDensity(ignoreFrozen, weightedMean, keepOnElements);
  }
  // Densities are floats. A double such as 0.1 is rounded to about 0.100000001 on the way, so
  // don't compare a density read back with the double for equality.
  HRESULT SetNodeDensity(int node, float density) override { return GetOperator().SetNodeDensity(node, density); }
  HRESULT GetNodeDensity(int node, float& density, unsigned char ignoreFrozen, unsigned char weightedMean) override {
    return GetOperator().GetNodeDensity(node, density, ignoreFrozen, weightedMean);
  }
  HRESULT GetNodeTags(int node, ZEORawCollint& tags) override { return GetOperator().GetNodeTags(node, tags); }
  HRESULT SetNodeTags(int node, const ZEORawCollint& tags) override { return GetOperator().SetNodeTags(node, tags); }
  HRESULT GetNeighborsOfNode(int node, ZEORawCollint& neighbours) override {
    return GetOperator().GetNeighborsOfNode(node, neighbours);
  }
  HRESULT GetElementsAroundNode(int node, ZEORawCollint& elements) override {
    return GetOperator().GetElementsAroundNode(node, elements);
  }
  HRESULT GetListElementsIdx(ZEORawCollint& elements) override { return GetOperator().GetListElementsIdx(elements); }
  HRESULT GetElementNodes(int element, ZEORawCollint& nodes) override {
    return GetOperator().GetElementNodes(element, nodes);
  }
  HRESULT GetElementTypeAndNbFacet(int element, int& type, int& nbFacets) override {
    return GetOperator().GetElementTypeAndNbFacet(element, type, nbFacets);
  }
  HRESULT GetElementTypeAndNbBars(int element, int& type, int& nbBars) override {
    return GetOperator().GetElementTypeAndNbBars(element, type, nbBars);
  }
  // The bar is given by its two nodes here, but by a number in GetNodesOfBar, which turns such a
  // number into the two nodes.
  HRESULT GetFacetAroundBarInElement(int element, int node1, int node2, ZEORawCollint& facets) override {
    return GetOperator().GetFacetAroundBarInElement(element, node1, node2, facets);
  }
  // A facet is named by the element and a number, so the number means nothing without its element.
  HRESULT GetNodesOfFacet(int element, int facet, ZEORawCollint& nodes) override {
    return GetOperator().GetNodesOfFacet(element, facet, nodes);
  }
  HRESULT GetNodesOfBar(int element, int bar, int& node1, int& node2) override {
    return GetOperator().GetNodesOfBar(element, bar, node1, node2);
  }
  HRESULT SetElementDensity(int element, float density) override {
    return GetOperator().SetElementDensity(element, density);
  }
  HRESULT GetElementDensity(int element, float& density) override {
    return GetOperator().GetElementDensity(element, density);
  }
  HRESULT GetElementNeighbors(int element, ZEORawCollint& neighbours) override {
    return GetOperator().GetElementNeighbors(element, neighbours);
  }
  HRESULT IsElementFrozen(int element, unsigned char& frozen) override {
    return GetOperator().IsElementFrozen(element, frozen);
  }
  HRESULT SetElementFrozen(int element, unsigned char frozen) override {
    return GetOperator().SetElementFrozen(element, frozen);
  }
  HRESULT GetElementFacetsTags(int element, ZEORawCollint& tags) override {
    return GetOperator().GetElementFacetsTags(element, tags);
  }
  // Tags of all the bars come in one collection and the counts in another. A bar can have several
  // tags, so the position of a tag alone doesn't tell its bar.
  HRESULT GetElementBarsTags(int element, ZEORawCollint& tags, ZEORawCollint& counts) override {
    return GetOperator().GetElementBarsTags(element, tags, counts);
  }
  // A facet takes one tag, a single int. SetElementBarTags takes a collection, because a bar can
  // carry several.
  HRESULT SetElementFacetTag(int element, int facet, int tag) override {
    return GetOperator().SetElementFacetTag(element, facet, tag);
  }
  HRESULT SetElementBarTags(int element, int bar, const ZEORawCollint& tags) override {
    return GetOperator().SetElementBarTags(element, bar, tags);
  }
  HRESULT GetIdxOfHybridElements(ZEORawCollint& elements) override {
    return GetOperator().GetIdxOfHybridElements(elements);
  }
  // Has no arguments and so acts on the model as a whole. GetIdxOfHybridElements gives the
  // elements concerned, and the function below leads from an element to those that replaced it.
  HRESULT ConvertHybridElements() override { return GetOperator().ConvertHybridElements(); }
  HRESULT GetNewElementsAfterConversion(int element, ZEORawCollint& elements) override {
    return GetOperator().GetNewElementsAfterConversion(element, elements);
  }
  // The weighted sum is a reference, and the plain sum of volumes a pointer. Dividing the first by
  // the second gives the mean density: 6 over 12 is 0.5.
  HRESULT ComputeSumVolumePonderatedByDensity(double& result, double* sumOfVolumes) override {
    return GetOperator().ComputeSumVolumePonderatedByDensity(result, sumOfVolumes);
  }
  // The last argument selects the overload, a collection of tags here and a pointer to a list of
  // cells in the next one. The tags are taken by value, so the operator works with a copy of the
  // caller's collection.
  HRESULT ComputeVolumeAtIsoValue(double isoValue, double& volume, ZEORawCollint tags) override {
    return GetOperator().ComputeVolumeAtIsoValue(isoValue, volume, tags);
  }
  // Passing nullptr as the last argument can select this overload, as it converts to the pointer
  // type.
  HRESULT ComputeVolumeAtIsoValue(double isoValue, double& volume, ZEOListPtrZEOCell* volumes) override {
    return GetOperator().ComputeVolumeAtIsoValue(isoValue, volume, volumes);
  }
  HRESULT GetLowerAndUpperBoundOfVolume(double& minimum, double& maximum, ZEORawCollint tags) override {
    return GetOperator().GetLowerAndUpperBoundOfVolume(minimum, maximum, tags);
  }
  HRESULT GetLowerAndUpperBoundOfVolume(double& minimum, double& maximum, ZEOListPtrZEOCell* volumes) override {
    return GetOperator().GetLowerAndUpperBoundOfVolume(minimum, maximum, volumes);
  }
  // Gives both the iso value found and the volume reached with it, so the caller can judge the
  // gap. If 10 was aimed at and 9.8 reached, the difference is 0.2.
  HRESULT ComputeIsoValueForAimedVolume(double aimed, double& isoValue, double& reached, ZEORawCollint tags) override {
    return GetOperator().ComputeIsoValueForAimedVolume(aimed, isoValue, reached, tags);
  }
  HRESULT ComputeIsoValueForAimedVolume(double aimed, double& isoValue, double& reached,
                                        ZEOListPtrZEOCell* volumes) override {
    return GetOperator().ComputeIsoValueForAimedVolume(aimed, isoValue, reached, volumes);
  }
  HRESULT ComputeAreaAtIsoValue(double isoValue, unsigned char above, double& area) override {
    return GetOperator().ComputeAreaAtIsoValue(isoValue, above, area);
  }
  // The inverse of ComputeAreaAtIsoValue. Use the same `above` flag in both calls, or the areas
  // compared aren't the same ones.
  HRESULT ComputeIsoValueForAimedArea(double aimed, unsigned char above, double& isoValue, double& reached) override {
    return GetOperator().ComputeIsoValueForAimedArea(aimed, above, isoValue, reached);
  }
  // The matrix is a reference to the caller's pointer, which the operator can set. Nothing at this
  // level releases the matrix. The node numbers come back beside it.
  HRESULT GetSparseMatrixForNodesDen(ZEOMathSparseMxNMatrix*& matrix, ZEORawCollint& nodes,
                                     unsigned char weightedMean) override {
    return GetOperator().GetSparseMatrixForNodesDen(matrix, nodes, weightedMean);
  }
  // The iso value is a float here, but a double in the volume and area functions. A value of 0.3
  // arrives as about 0.300000012, so an element right at the limit can fall on another side than
  // in those functions.
  HRESULT GetElementsAroundIsoValue(float isoValue, int rings, ZEORawCollint& elements) override {
    return GetOperator().GetElementsAroundIsoValue(isoValue, rings, elements);
  }
  HRESULT GetInternalElements(float isoValue, unsigned char reverse, ZEORawCollint& elements) override {
    return GetOperator().GetInternalElements(isoValue, reverse, elements);
  }
  // The list names the elements that stay, not those to remove.
  HRESULT KeepOnlyElements(const ZEORawCollint& elements, unsigned char keepFrozen) override {
    return GetOperator().KeepOnlyElements(elements, keepFrozen);
  }
  // Returns the edited model as a raw pointer, without a status beside it.
  ZEOKVXOrmModel* GetOrmModelResult() override { return GetOperator().GetOrmModelResult(); }
};
