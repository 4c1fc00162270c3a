/*
 * Declares abstract operators that convert, offset, sweep, project and sculpt polyhedral bodies,
 * rework wires, fit boxes and handle density models. A caller holds an operator by pointer, hands
 * over options with the setters and Add methods, runs it through its base class, and then reads
 * the results with the getters. The methods are pure virtual and reached through the virtual
 * table, so their order and signatures are a contract with code that is built separately: after a
 * change here, both sides have to be rebuilt.
 */
#pragma once

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDOperatorsInterfaces/ZEOIPQDPolyTopOperator.h"

// Declarations are enough for these types, because the methods below pass them by pointer or
// reference. Code that looks inside a result, such as a ZEOGeoPolyBody, has to include its header
// itself.
class ZEOGeoPolyBody;
class ZEOKVXOrmModel;
class ZEOMathAdvancedBox;
class ZEOMathPlane;
class ZEOMathSparseMxNMatrix;

// The operators of the operators' library for code that can't link to it. ZEOIPQDQDPolyOperItfBldr1 creates them. Each
// interface has the options and results of the operator's public class.

// Some operators also have an older interface, with the same options but another base class.

template <class Head>
class ZEO_KERNEL_API ZEOPolyhedralBodyDecimatorOptions : public Head {
 public:
  virtual void SetChordalDeviation(double deviation) = 0;
  // Takes separate deviations for faces and edges, where the method above has one number for both.
  // The two are plain doubles, so the compiler can't notice when they are swapped.
  virtual void SetChordalDeviations(double ofFaces, double ofEdges) = 0;
  virtual void DoFreezeBoundaryBars(unsigned char freeze) = 0;
  virtual void SetEdgeBarAngleLimiter(double angle) = 0;
};
// The two instances of the options template are unrelated types, although their methods look the
// same. Code that has to set options on both interfaces must be a template itself, or be written
// twice.
class ZEO_KERNEL_API ZEOIPQDPolyhedralBodyDecimator : public ZEOPolyhedralBodyDecimatorOptions<ZEOIPQDPolyTopOperator> {
};
class ZEO_KERNEL_API ZEOIKVXPolyhedralBodyDecimator : public ZEOPolyhedralBodyDecimatorOptions<ZEOIPQDTopOperator> {};

// The parameter is the base class, so the options are declared once and end up in both interfaces
// below. A pure virtual method added here must be implemented by the operators behind both.
template <class Head>
class ZEO_KERNEL_API ZEOPolyhedralRoughOffsetOptions : public Head {
 public:
  virtual void SetOffsetValue(double value) = 0;
  virtual void SetMinimumAccuracyLevel(int level) = 0;
  // The two modes and DisableDecimation are one-way switches: they take no argument, and these
  // options have no call that takes them back. Use a new operator to go back to the default.
  virtual void EnableEnvelopMode() = 0;
  virtual void EnableThickSurfaceMode() = 0;
  virtual void DisableDecimation() = 0;
  virtual void AllowExtraFineMode(unsigned char allow) = 0;
  virtual HRESULT GetApproximationOfMinOffsetValue(double& value) = 0;
  // Translates a deviation into an accuracy level, for callers who know the error they accept but
  // not the level that SetMinimumAccuracyLevel wants. The level and the diagnosis are both int
  // references, so mind their order.
  virtual HRESULT GetAccuracyFromDeviation(double deviation, int& level, int& diagnosis) = 0;
  virtual HRESULT GetApproximationOfMinMaxDeviation(double& deviation) = 0;
  virtual HRESULT GetMaxDeviation(double& deviation, int* accuracyLevel) = 0;
};
class ZEO_KERNEL_API ZEOIPQDPolyhedralRoughOffset : public ZEOPolyhedralRoughOffsetOptions<ZEOIPQDPolyTopOperator> {};
class ZEO_KERNEL_API ZEOIKVXPolyhedralRoughOffset : public ZEOPolyhedralRoughOffsetOptions<ZEOIPQDTopOperator> {};

template <class Head>
class ZEO_KERNEL_API ZEOPolyhedralSweepDraftOptions : public Head {
 public:
  // Passes the whole profile in two arrays, one of angles and one of lengths. AddStripWithLength
  // instead takes one angle and one length per call, together with a side.
  virtual HRESULT SetGlobalProfile(const ZEORawColldouble& angles, const ZEORawColldouble& lengths) = 0;
  // Names the body whose vertices carry profiles of their own. The profiles themselves come
  // through the two methods below, for one vertex or for a list of vertices that share the same
  // angles and lengths.
  virtual void SetBodyOfVerticesWithLocalProfiles(ZEOBody* body) = 0;
  virtual HRESULT SetLocalProfileAtVertex(ZEOVertex* vertex, const ZEORawColldouble& angles,
                                          const ZEORawColldouble& lengths) = 0;
  virtual HRESULT SetLocalProfileAtVertices(const ZEOListPtrZEOVertex& vertices, const ZEORawColldouble& angles,
                                            const ZEORawColldouble& lengths) = 0;
  virtual int AddStripWithLength(short side, double angle, double length) = 0;
  // Takes an offset in place of the length, because the plane decides how long the strip gets. The
  // arguments are otherwise of the same types as those of AddStripWithLength, so a mix-up still
  // compiles.
  virtual int AddStripUpToPlane(short side, double angle, double offset) = 0;
  virtual void EnablePlanarProfileBehavior() = 0;
  virtual HRESULT ConstraintPlanarProfileAtWireExtremity(ZEOWire* wire, int extremity, ZEOBody* planarBody,
                                                         double deviationAngle) = 0;
  virtual void StartRibbonFromRank(int rank) = 0;
  virtual void SetRoundedMode(unsigned char rounded) = 0;
  virtual void EnableExtrapolationBeyondTarget(ZEOBody* target, unsigned char optimised, unsigned char byExtrusion) = 0;
  virtual void EnableVolumeClosure() = 0;
  // The edges come back in a list of cells, with their orientations in a list beside it. A caller
  // who needs a ZEOEdge has to cast the cell, and has to keep both lists in step when removing or
  // sorting entries.
  virtual void GetOutputReferenceBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) = 0;
  virtual void GetOutputOppositeBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) = 0;
  virtual void GetOutputBoundaryEdgesFromInputVertex(ZEOVertex* vertex, ZEOListPtrZEOCell& edges,
                                                     ZEORawCollint& orientations, ZEOVertex** first, ZEOVertex** last,
                                                     short* side) = 0;
  virtual HRESULT GetOutputExtrapolationFaces(ZEOListPtrZEOCell& faces) = 0;
  // The faces are typed as ZEOFace here, while GetOutputExtrapolationFaces gives its faces as
  // cells. The two lists can't be passed to the same function without a conversion.
  virtual HRESULT GetOutputClosureFacesFromGuideExtremities(ZEOListPtrZEOVertex& vertices, ZEOListPtrZEOFace& faces,
                                                            ZEORawCollint* kinds) = 0;
};
class ZEO_KERNEL_API ZEOIPQDPolyhedralSweepDraft : public ZEOPolyhedralSweepDraftOptions<ZEOIPQDPolyTopOperator> {};
class ZEO_KERNEL_API ZEOIKVXPolyhedralSweepDraft : public ZEOPolyhedralSweepDraftOptions<ZEOIPQDTopOperator> {};

// Adds no methods, only a type of its own. It derives from ZEOIPQDTopOperator and not from
// ZEOIPQDPolyTopOperator, so it can't be passed where the latter is expected.
class ZEO_KERNEL_API ZEOIKVXPolyTopOperator : public ZEOIPQDTopOperator {};

// Conversions.

class ZEO_KERNEL_API ZEOIPQDConverterPolyToExactBody : public ZEOIPQDPolyTopOperator {
 public:
  // The type is a plain int here, so the compiler accepts any number.
  // ZEOIPQDConverterToPolyhedralBody has a method of the same name that takes the enumeration of
  // ZEOKVXJournal.
  virtual void SetJournalType(int type) = 0;
  virtual ZEODomain* GetDomainImage(ZEODomain* source) = 0;
  // Can return no more than one cell. Where a source cell may have become several, use
  // GetCellImages, which has room for all of them.
  virtual ZEOCell* GetCellImage(ZEOCell* source) = 0;
  virtual void GetCellImages(ZEOCell* source, ZEOListPtrZEOCell& images) = 0;
  virtual void GetCreatedGeometries(ZEOListPtrZEOGeometry& geometries) = 0;
};

// Works in the opposite direction to the converter above. Sag, step and angle are separate limits
// on the tessellation, each with its own setter.
class ZEO_KERNEL_API ZEOIPQDConverterToPolyhedralBody : public ZEOIPQDPolyTopOperator {
 public:
  virtual void SetSag(double sag) = 0;
  virtual void SetMaxStep(double step) = 0;
  virtual void SetMaxAngle(double angle) = 0;
  virtual void SetJournalType(ZEOKVXJournal::Type type) = 0;
  virtual void EnableVolumeJournalMode() = 0;
};

class ZEO_KERNEL_API ZEOIPQDConverterToGeoPolyBody : public ZEOIPQDPolyTopOperator {
 public:
  virtual void SetAccuracyLevel(int level) = 0;
  virtual void SetSag(double sag) = 0;
  virtual void SetMaxStep(double step) = 0;
  virtual void SetMaxAngle(double angle) = 0;
  virtual void EnableCanonicityTransfer() = 0;
  // Gives some faces limits of their own. The order is sag, angle, step, while the setters above
  // come as sag, step, angle; as all three are doubles, a swap compiles without a warning. They
  // are also non-const references, so the caller needs variables and can't pass literals.
  virtual void AddListOfSpecFaces(ZEOListPtrZEOFace& faces, double& sag, double& angle, double& step) = 0;
  virtual ZEOGeoPolyBody* GetGeoPolyBody() = 0;
  // The images are of type ZEOPolyCell and not ZEOCell, because the result read with
  // GetGeoPolyBody is another kind of body than the source. They can't be handed to methods that
  // expect cells of a ZEOBody.
  virtual HRESULT GetImage(ZEOCell& cell, ZEOListPtrZEOPolyCell& images, unsigned char sameDimension) = 0;
};

// Wires.

class ZEO_KERNEL_API ZEOIPQDPolyhedralWireBodyReducer : public ZEOIPQDPolyTopOperator {
 public:
  // A curvilinear distance is measured along the wire and a straight one through space. On a bent
  // wire they differ: around a right-angled corner with legs of 3 and 4, the ends are 7 apart
  // along the wire but 5 in a straight line.
  virtual void SetMinimalDistance(double distance, unsigned char curvilinear) = 0;
  virtual void SetRefMathPlane(const ZEOMathPlane& plane) = 0;
  virtual void SetNbMaxIterations(int count) = 0;
  virtual void SetImpactLimitDistance(const double& radius) = 0;
  virtual void SetTransfoModeNoLimit() = 0;
};

class ZEO_KERNEL_API ZEOIPQDPolyhedralWireSmoother : public ZEOIPQDPolyTopOperator {
 public:
  virtual void SetChordalDeviation(double deviation) = 0;
  virtual void SetMaxAngleStopCriterion(double angle) = 0;
  // Splits long bars of the input, so that there are more points to move. To keep within a maximum
  // of 2, for example, a bar of length 5 needs at least three pieces. EnableOutputDecimation works
  // at the other end, on the result.
  virtual void EnableInputSubdivision(double maxBarLength) = 0;
  virtual void EnableOutputDecimation() = 0;
  virtual void SetRefMathPlane(const ZEOMathPlane& plane) = 0;
};

class ZEO_KERNEL_API ZEOIPQDPolyhedralPlanarProjection : public ZEOIPQDPolyTopOperator {
 public:
  virtual void SetProjectionDirection(const ZEOMathDirection& direction) = 0;
  // Projects along lines that meet in the view point, so the size of the image depends on the
  // distance to that point. With SetProjectionDirection the lines are parallel, and the size
  // doesn't depend on distance.
  virtual void SetConicalProjection(const ZEOMathPoint& viewPoint) = 0;
  virtual void SetOptimizerMode(unsigned char on) = 0;
  virtual void SetMergeToleranceValue(double tolerance) = 0;
  virtual void EnableModificationJournalType() = 0;
  virtual void EnablePlanarModeling() = 0;
  virtual void SetLyingOnMode(unsigned char on) = 0;
  // Goes back from an edge of the result to the edges it came from. It needs a list because a
  // projection can lay several edges on top of each other: the top and the bottom edge of a box's
  // side fall on the same line when projected along the height. The orientations are needed since
  // the sources may run in opposite directions.
  virtual void RetrieveSourceEdgesFromImage(ZEOEdge* image, ZEOListPtrZEOEdge& sources,
                                            ZEORawCollint& orientations) = 0;
};

// Ribbons and volumes.

class ZEO_KERNEL_API ZEOIPQDPolyhedralFillSweepRibbon : public ZEOIPQDPolyTopOperator {
 public:
  virtual int AddSweepBody(ZEOBody* body, const ZEOListPtrZEOCell& freeCellsOnGuide,
                           const ZEOListPtrZEOCell& oppositeCells, const ZEOListPtrZEOCell* facesToRemove) = 0;
  virtual int AddSweepProfileBody(ZEOBody* profile, ZEOVertex* guideVertex) = 0;
  // `previous` and `next` are the numbers of the two sweep bodies that the transition joins, so
  // add the bodies before the transition between them. The vertex lists are split in the same way,
  // one for each side.
  virtual int AddSweepTransition(int previous, int next, ZEOBody* previousBody, ZEOBody* nextBody,
                                 const ZEOListPtrZEOVertex* previousVertices,
                                 const ZEOListPtrZEOVertex* nextVertices) = 0;
  virtual int AddShapeTransition(int previous, int next, ZEOBody* shape, unsigned char planarOnly) = 0;
  virtual void SetRefDraftDirection(const ZEOMathDirection& direction) = 0;
  virtual void EnableExtrapolationBeyondTarget(ZEOBody* target) = 0;
  virtual void GetOutputBoundaryEdgesOnGuide(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) = 0;
  virtual void GetOutputOppositeBoundaryEdges(ZEOListPtrZEOCell& edges, ZEORawCollint& orientations, short* side) = 0;
  virtual void GetAllOutputFillFaces(ZEOListPtrZEOCell& faces) = 0;
  virtual int GetNbInputSweepBodies() = 0;
  virtual int GetNbOutputPatches() = 0;
  virtual int GetOutputSweepPatches(ZEORawCollint& patches, ZEORawCollint* bodies) = 0;
  // A fill patch lies between two sweep bodies, so it comes with a transition, a previous body and
  // a next one. A sweep patch comes from one body, which is why GetOutputSweepPatches has a single
  // list for that.
  virtual int GetOutputFillPatches(ZEORawCollint& patches, ZEORawCollint* transitions, ZEORawCollint* previousBodies,
                                   ZEORawCollint* nextBodies) = 0;
  // Takes a patch number from one of the two methods above and gives its faces, with the edges on
  // the guide kept apart from those on the opposite side. All three lists have the same type, so a
  // swap isn't caught by the compiler.
  virtual void GetOutputPatchCells(int patch, ZEOListPtrZEOCell& faces, ZEOListPtrZEOCell& guideEdges,
                                   ZEOListPtrZEOCell& oppositeEdges) = 0;
  virtual int RetrieveInputBodyIDFromPatch(int patch) = 0;
  virtual int RetrievePatchesFromGuideCell(ZEOCell* guideCell, ZEORawCollint& patches, unsigned char fillOnly) = 0;
};

class ZEO_KERNEL_API ZEOIPQDPolyhedralSweepPadPartition : public ZEOIPQDPolyTopOperator {
 public:
  virtual void SetTranslationValues(const ZEORawColldouble& values) = 0;
  virtual void SetGlobalSketch(const ZEOListValZEOMathPoint2D& dots) = 0;
  virtual void SetBodyOfVerticesWithLocalSketches(ZEOBody* body) = 0;
  virtual int AddLocalSketchAtVertex(ZEOVertex* vertex, const ZEOListValZEOMathPoint2D& dots) = 0;
  virtual int AddLocalSketchAtVertices(const ZEOListPtrZEOVertex& vertices, const ZEOListValZEOMathPoint2D& dots) = 0;
  // The two translations are ints because they are positions in the list of SetTranslationValues,
  // not distances; the dots likewise refer to points of the sketch. With values of 0, 5 and 12, a
  // layer between the last two is 7 thick. Set the values and the sketch with this numbering in
  // mind, since reordering them changes the layers.
  virtual int AddLayerProfile(int startTranslation, const ZEORawCollint& dots, int endTranslation,
                              ZEOKVXJournalList* journal) = 0;
  virtual void SetRoundedMode(unsigned char rounded) = 0;
  virtual ZEOBody* GetLayerProfileResult(int layer) = 0;
};

class ZEO_KERNEL_API ZEOIPQDPolyhedralSculptingOper : public ZEOIPQDPolyTopOperator {
 public:
  virtual int AddBodyToSew(ZEOBody& body, short orientation, ZEOBody* cuttingBody, ZEOBody* fillingBody) = 0;
  virtual void SetCuttingSpecification(unsigned char onlyForInlay) = 0;
  virtual void SetFillingSpecification(unsigned char onlyForInlay) = 0;
  // Hands over a ready-made body to cut with, where SetCuttingSpecification has only the flag.
  // SetFillingBody and SetFillingSpecification form the same pair for the filling.
  virtual void SetCuttingBody(ZEOBody* body, unsigned char onlyForInlay) = 0;
  virtual void SetFillingBody(ZEOBody* body, unsigned char onlyForInlay) = 0;
  virtual void EnableSplitMode(unsigned char splitBodyToSculpt) = 0;
  // A matter body is divided in two, so there are two journals, for the part to keep and the part
  // to remove. GetMatterBodyResults matches this with two result bodies for one index.
  virtual int AddMatterBody(ZEOBody* body, ZEOKVXJournalList* journalToKeep, ZEOKVXJournalList* journalToRemove) = 0;
  virtual int AddBodyToImprint(ZEOBody* body, short orientation, unsigned char isFilling, unsigned char isStopper) = 0;
  virtual int AddStopperBody(ZEOBody* body, double anchoringLength) = 0;
  virtual HRESULT EnableFootprintMinimization(const ZEOMathDirection& outwardDirection,
                                              const ZEORawColldouble& cuttingAngles,
                                              const ZEORawColldouble& fillingAngles, double* minLength) = 0;
  // The cut, fill and scar bodies are asked for here and read later with the Get method of the
  // same name. The journal is handed over before there is anything to write in it, so it has to
  // stay alive until the operator has run.
  virtual void RequestCutBody(ZEOKVXJournalList* journal, unsigned char ignoreLumpsNotConnected) = 0;
  virtual void RequestFillBody(ZEOKVXJournalList* journal, unsigned char ignoreLumpsNotConnected) = 0;
  virtual void RequestScarBody(ZEOKVXJournalList* journal) = 0;
  virtual ZEOBody* GetCutBody() = 0;
  virtual ZEOBody* GetFillBody() = 0;
  virtual ZEOBody* GetScarBody(short& orientation1, short& orientation2) = 0;
  virtual HRESULT GetMatterBodyResults(int index, ZEOBody*& result1, ZEOBody*& result2) = 0;
};

// Boxes.

class ZEO_KERNEL_API ZEOIPQDTopBasicEnclosureOper : public ZEOIPQDTopOperator {
 public:
  virtual void SetPrimitiveType(ZEOPrimitiveType type) = 0;
  // Orthonormal axes have length 1 and are perpendicular to each other, so normalise them before
  // the call. The number picks the one among them that a cylinder follows.
  virtual HRESULT SetOrthonormalAxisSystem(const ZEOListValZEOMathVector& axes, int cylinderAxisNumber) = 0;
  virtual void SetCircleCenterPoint(const ZEOMathPoint& centre) = 0;
  virtual void SetThicknessValue(double thickness) = 0;
  virtual void SetFineAccuracyMode(unsigned char fine, unsigned char ignoreChordalDeviation) = 0;
  virtual void SetAdvancedFittingMode(unsigned char on) = 0;
  // What was found is reported apart from what was asked for with SetPrimitiveType. Read the type
  // here before interpreting the other results.
  virtual ZEOPrimitiveType GetOutputPrimitiveType() = 0;
  // The 3 in the brackets isn't checked: C++ passes a plain pointer. The caller has to provide
  // room for three directions, or the call may write past the end of the array.
  virtual int GetOutputAxisDirections(ZEOMathDirection axes[3]) = 0;
  // Returns a flag and not an HRESULT. The two read in opposite ways, since S_OK is zero, so don't
  // test this with SUCCEEDED.
  virtual unsigned char GetOutputCenterPoint(ZEOMathPoint& centre) = 0;
  virtual double GetOutputRadius() = 0;
  virtual double GetOutputVolume() = 0;
  virtual double GetMaxChordalDeviation() = 0;
};

class ZEO_KERNEL_API ZEOIPQDAdvancedBoundingBoxWireOper : public ZEOIPQDOperator {
 public:
  virtual HRESULT SetFixedMaxDeviation(double deviation) = 0;
  virtual HRESULT SetCanonicalDirection(const ZEOMathDirection& direction, unsigned char upToLowInfinite,
                                        unsigned char upToHighInfinite) = 0;
  // A direction alone has no zero point, so the origin fixes where the two limits are counted
  // from. SetCanonicalDirection needs no origin because it takes flags for sides without a limit.
  virtual HRESULT SetDirectionWithLimits(const ZEOMathDirection& direction, const ZEOMathPoint& origin, double* bottom,
                                         double* top) = 0;
  virtual HRESULT SetInflateValues(double defaultValue, double* bottom, double* top) = 0;
  virtual ZEOMathAdvancedBox* GetResult() = 0;
};

// Density models.

class ZEO_KERNEL_API ZEOIPQDPolyhedralORMIsoCurves : public ZEOIPQDPolyTopOperator {
 public:
  virtual HRESULT SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& cells) = 0;
  virtual void AddMergedFaces(const ZEOListPtrZEOFace& faces) = 0;
  virtual void SetIgnoreInvalidTags(unsigned char ignore) = 0;
  // Iso values divide the range of densities into areas, one more than there are distinct values:
  // 0.3 and 0.7 give the areas below 0.3, between the two, and above 0.7. SetAreasToKeep and
  // GetFacesOfArea refer to these areas by number, so a change of the values also changes what a
  // number means.
  virtual void SetIsoValues(const ZEORawColldouble& values) = 0;
  virtual void SetAreasToKeep(const ZEORawCollint& areas) = 0;
  virtual void EnableWireMode() = 0;
  virtual void EnableConvergenceToOrigin() = 0;
  // The faces of all groups come in one flat list, and `groupStarts` tells where each group
  // begins. A group ends where the next begins, and the last one ends with the list.
  // GetEdgesOfIsoCurve describes its chains in the same way.
  virtual HRESULT GetFacesOfArea(int area, ZEOListPtrZEOFace& faces, ZEORawCollint& groupStarts) = 0;
  virtual HRESULT GetEdgesOfIsoCurve(int isoCurve, ZEOListPtrZEOEdge& edges, ZEORawCollint& chainStarts,
                                     ZEORawCollint* orientations) = 0;
  virtual HRESULT GetWireContaingIsoCurve(int isoCurve, ZEOListPtrZEOWire& wires) = 0;
  virtual HRESULT GetWiresBoundingArea(int area, ZEOListPtrZEOWire& wires) = 0;
};

class ZEO_KERNEL_API ZEOIPQDPolyhedralORMIsoSurface : public ZEOIPQDPolyTopOperator {
 public:
  virtual HRESULT SetOriginContext(const ZEOListPtrZEOBody& bodies, const ZEOListPtrZEOCell& cells) = 0;
  virtual void AddMergedFaces(const ZEOListPtrZEOFace& faces) = 0;
  virtual void SetIgnoreInvalidTags(unsigned char ignore) = 0;
  virtual void EnableConvergenceToOrigin() = 0;
  virtual void SetIgnoreFrozenElements(unsigned char ignore) = 0;
  virtual void SetIgnoreNonOptimizableElements(unsigned char ignore) = 0;
  virtual void SetIsoValue(double value) = 0;
  virtual void SetOrmBoundaryExtraction(int mode) = 0;
  virtual void SetVolumesToOptimize(const ZEOListPtrZEOCell& volumes) = 0;
  virtual void SetReverseIsoSurface(unsigned char reverse) = 0;
  virtual void SetVolumePartitionMode(unsigned char on) = 0;
  virtual void SetMergeOfIsoNodes(unsigned char on, double* length) = 0;
  // Leads from a volume of the result back to its origins. GetOriginVolumeImages goes the other
  // way, from an origin to its images, and gives a list of types because one origin can have
  // several images.
  virtual HRESULT GetVolumeFiliation(ZEOVolume* volume, int& type, ZEOListPtrZEOCell& origins) = 0;
  virtual HRESULT GetOriginVolumeImages(ZEOVolume* origin, ZEOListPtrZEOCell& images, ZEORawCollint& types) = 0;
  virtual HRESULT GetZEOFacesOfType(int type, ZEOListPtrZEOFace& faces) = 0;
  virtual HRESULT ApproximateSizeOfSmallestTopologyDetail(double& size) = 0;
};

class ZEO_KERNEL_API ZEOIPQDPolyhedralORMAnalyzer : public ZEOIPQDOperator {
 public:
  virtual void ActivateEdgeLengthComputation(unsigned char afterConversion) = 0;
  virtual void ActivateMinArmWidthAnalyze() = 0;
  // Needs ActivateEdgeLengthComputation before the run, just as GetMinArmWidth needs
  // ActivateMinArmWidthAnalyze. The returned flag tells whether there are data, so test it before
  // using the numbers.
  virtual unsigned char GetElementEdgeLengthData(double* minimum, double* maximum, double* mean) = 0;
  virtual unsigned char GetMinArmWidth(double& width) = 0;
  virtual void SetIsoSurfaceOptions(const double& isoValue, ZEOBody* origin, unsigned char reversed,
                                    ZEOListPtrZEOCell* frozenCells, ZEOListPtrZEOCell* volumesToOptimize) = 0;
};

// Nodes and elements are identified by their ids in the model.
class ZEO_KERNEL_API ZEOIPQDPolyhedralORMModelEditor : public ZEOIPQDOperator {
 public:
  virtual int GetModelDimension() = 0;
  virtual unsigned char DoElementsHaveDensities() = 0;
  // Loop over the ids in this list and not over a range of numbers, as nothing here promises that
  // ids are consecutive. The same goes for GetListElementsIdx.
  virtual HRESULT GetListNodesIdx(ZEORawCollint& nodes) = 0;
  virtual HRESULT GetNodePosition(int node, ZEOMathPoint& position) = 0;
  virtual HRESULT SetNodePosition(int node, const ZEOMathPoint& position) = 0;
  // Derives the densities of nodes from those of the elements around them. The weighting matters
  // where the elements differ: densities of 0.2 and 0.8 with weights 3 and 1 have a plain mean of
  // 0.5, but a weighted mean of 0.35.
  virtual HRESULT ComputeNodesDensity(unsigned char ignoreFrozen, unsigned char weightedMean,
                                      unsigned char keepOnElements) = 0;
  // Densities are floats, while most iso values below are doubles. A density set to 0.3f is
  // slightly more than the double 0.3, so don't rely on equality when the two meet.
  virtual HRESULT SetNodeDensity(int node, float density) = 0;
  virtual HRESULT GetNodeDensity(int node, float& density, unsigned char ignoreFrozen, unsigned char weightedMean) = 0;
  virtual HRESULT GetNodeTags(int node, ZEORawCollint& tags) = 0;
  virtual HRESULT SetNodeTags(int node, const ZEORawCollint& tags) = 0;
  virtual HRESULT GetNeighborsOfNode(int node, ZEORawCollint& neighbours) = 0;
  virtual HRESULT GetElementsAroundNode(int node, ZEORawCollint& elements) = 0;
  virtual HRESULT GetListElementsIdx(ZEORawCollint& elements) = 0;
  virtual HRESULT GetElementNodes(int element, ZEORawCollint& nodes) = 0;
  // The name puts the type first, but the arguments put the number of facets first. Both are int
  // references, so a swap compiles and gives wrong numbers. GetElementTypeAndNbBars has the same
  // order.
  virtual HRESULT GetElementTypeAndNbFacet(int element, int& nbFacets, int& type) = 0;
  virtual HRESULT GetElementTypeAndNbBars(int element, int& nbBars, int& type) = 0;
  // Names the bar by its two nodes, while GetNodesOfBar and SetElementBarTags take its number
  // within the element. In a solid element a bar lies between two facets: a tetrahedron has 4
  // facets with 3 sides each, which makes 12 / 2 = 6 bars.
  virtual HRESULT GetFacetAroundBarInElement(int element, int node1, int node2, ZEORawCollint& facets) = 0;
  virtual HRESULT GetNodesOfFacet(int element, int facet, ZEORawCollint& nodes) = 0;
  virtual HRESULT GetNodesOfBar(int element, int bar, int& node1, int& node2) = 0;
  virtual HRESULT SetElementDensity(int element, float density) = 0;
  virtual HRESULT GetElementDensity(int element, float& density) = 0;
  virtual HRESULT GetElementNeighbors(int element, ZEORawCollint& neighbours) = 0;
  virtual HRESULT IsElementFrozen(int element, unsigned char& frozen) = 0;
  virtual HRESULT SetElementFrozen(int element, unsigned char frozen) = 0;
  virtual HRESULT GetElementFacetsTags(int element, ZEORawCollint& tags) = 0;
  // A bar can have several tags or none, so the tags come in one flat list and `counts` tells how
  // many belong to each bar. With counts of 2, 0 and 1, the first two tags are of the first bar
  // and the third is of the last.
  virtual HRESULT GetElementBarsTags(int element, ZEORawCollint& tags, ZEORawCollint& counts) = 0;
  virtual HRESULT SetElementFacetTag(int element, int facet, int tag) = 0;
  virtual HRESULT SetElementBarTags(int element, int bar, const ZEORawCollint& tags) = 0;
  virtual HRESULT GetIdxOfHybridElements(ZEORawCollint& elements) = 0;
  virtual HRESULT ConvertHybridElements() = 0;
  // Translates the id of an element from before ConvertHybridElements into those of the elements
  // that replace it. Fetch the ids with GetIdxOfHybridElements first, then convert, then ask here.
  virtual HRESULT GetNewElementsAfterConversion(int element, ZEORawCollint& elements) = 0;
  // Adds up volume times density. Two elements with volumes 2 and 3 and densities 0.5 and 1 give 1
  // + 3 = 4, while the sum of their volumes is 5.
  virtual HRESULT ComputeSumVolumePonderatedByDensity(double& result, double* sumOfVolumes) = 0;
  virtual HRESULT ComputeVolumeAtIsoValue(double isoValue, double& volume, ZEORawCollint tags) = 0;
  // Restricts the computation by volumes, where the overload above does it by tags. A literal
  // nullptr selects this overload, since a conversion to a pointer ranks before one to a class.
  virtual HRESULT ComputeVolumeAtIsoValue(double isoValue, double& volume, ZEOListPtrZEOCell* volumes) = 0;
  virtual HRESULT GetLowerAndUpperBoundOfVolume(double& minimum, double& maximum, ZEORawCollint tags) = 0;
  virtual HRESULT GetLowerAndUpperBoundOfVolume(double& minimum, double& maximum, ZEOListPtrZEOCell* volumes) = 0;
  // Inverse of ComputeVolumeAtIsoValue: looks for the iso value that gives the aimed volume.
  // Compare `reached` with `aimed` afterwards, as the two can differ;
  // GetLowerAndUpperBoundOfVolume tells which range is possible.
  virtual HRESULT ComputeIsoValueForAimedVolume(double aimed, double& isoValue, double& reached,
                                                ZEORawCollint tags) = 0;
  virtual HRESULT ComputeIsoValueForAimedVolume(double aimed, double& isoValue, double& reached,
                                                ZEOListPtrZEOCell* volumes) = 0;
  virtual HRESULT ComputeAreaAtIsoValue(double isoValue, unsigned char above, double& area) = 0;
  virtual HRESULT ComputeIsoValueForAimedArea(double aimed, unsigned char above, double& isoValue, double& reached) = 0;
  // The matrix comes with the node ids because its rows and columns are positions, while ids can
  // have gaps. Use the list to get from one to the other.
  virtual HRESULT GetSparseMatrixForNodesDen(ZEOMathSparseMxNMatrix*& matrix, ZEORawCollint& nodes,
                                             unsigned char weightedMean) = 0;
  virtual HRESULT GetElementsAroundIsoValue(float isoValue, int rings, ZEORawCollint& elements) = 0;
  virtual HRESULT GetInternalElements(float isoValue, unsigned char reverse, ZEORawCollint& elements) = 0;
  virtual HRESULT KeepOnlyElements(const ZEORawCollint& elements, unsigned char keepFrozen) = 0;
  virtual ZEOKVXOrmModel* GetOrmModelResult() = 0;
};
