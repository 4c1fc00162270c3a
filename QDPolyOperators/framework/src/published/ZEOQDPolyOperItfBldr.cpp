/*
 * Creates polyhedral operators and conversion tools for callers that hold only the builder
 * interface. Most methods call a creation function and give its result to the `Wrap` function of a
 * matching adapter, so the caller receives an interface that owns the operator. A few hand on the
 * result directly, as it isn't an operator to be adapted. Control starts at the registration
 * function at the end, which must have run before the dictionary can supply the builder. From then
 * on, `CreateBuilder` makes builder objects, which keep no data between calls.
 */
#include "ZEOQDPolyOperItfBldr.h"

#include "Adapters.h"
#include "ZEOQDOperatorsInterfaces/ZEOIPQDQDPolyOperItfBldr1.h"
#include "conversion/ZEOConvertBodyToGeoPolyBody.h"
#include "conversion/ZEOGeoPolyBodyBuilder.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "conversion/ZEOQDPolyBodyImporter.h"
#include "public/ZEOQDPolyBisectorPlane.h"

// Instantiated here, since these interfaces are only reached from others.
template class ZEOQDPolyAdapter<ZEOIPQDPolyTopOperatorImpl, ZEOIPQDPolyTopOperator, ZEOQDPolyTopOperator>;
// No method of the builder wraps an operator in this adapter or the one before. The explicit
// instantiation also defines their static `_MetaClass`, which otherwise nothing here would bring
// into being.
template class ZEOQDPolyAdapter<ZEOIKVXPolyTopOperatorImpl, ZEOIKVXPolyTopOperator, ZEOQDPolyTopOperator>;

namespace {

// The prefix of the returned type shows the kind of method: `ZEOIPQD` and `ZEOIKVX` types come out
// of `Wrap`, `ZEOPQD` types directly from the creation function. Creating an operator doesn't run
// it; the caller sets it up and calls `Run` through the interface.
class ZEOIPQDQDPolyOperItfBldr1Impl : public ZEOIPQDQDPolyOperItfBldr1 {
 public:
  ZEOIPQDConverterToPolyhedralBody* CreateConverterToPolyhedralBody(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                    ZEOBody* body) override {
    // The pattern for the wrapped operators: null from the creation function stays null, and if
    // the adapter can't be allocated, `Wrap` deletes the operator. So the caller gets either a
    // complete adapter or null, and has to test only for that.
    return ZEOIPQDConverterToPolyhedralBodyImpl::Wrap(ZEOCreateConverterToPolyhedralBody(factory, topData, body));
  }
  ZEOIPQDConverterPolyToExactBody* CreateConverterPolyToExactBody(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                  ZEOBody* body) override {
    return ZEOIPQDConverterPolyToExactBodyImpl::Wrap(ZEOCreateConverterPolyToExactBody(factory, topData, body));
  }
  // The type of the last argument, a plane or a direction, selects the overload here and again in
  // the creation function. Both lead to the same adapter, so the caller can't tell from the
  // interface which one was used.
  ZEOIPQDPolyhedralSweepDraft* CreatePolyhedralSweepDraft(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                          const ZEOMathPlane& plane) override {
    return ZEOIPQDPolyhedralSweepDraftImpl::Wrap(ZEOCreatePolyhedralSweepDraft(factory, topData, body, plane));
  }
  ZEOIPQDPolyhedralSweepDraft* CreatePolyhedralSweepDraft(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                          const ZEOMathDirection& direction) override {
    return ZEOIPQDPolyhedralSweepDraftImpl::Wrap(ZEOCreatePolyhedralSweepDraft(factory, topData, body, direction));
  }
  // The exception among these methods: it returns a body at once, not an object that the caller
  // has to run.
  ZEOBody* CreateBisectorBodyFromPolyhedralWire(ZEOSoftwareConfiguration* configuration, ZEOBody* wire,
                                                ZEOVertex* vertex, const ZEOMathDirection& direction,
                                                double& length) override {
    // `length` is passed on by reference, so a value that the function writes there reaches the
    // caller.
    return ZEOCreateBisectorBodyFromPolyhedralWire(configuration, wire, vertex, direction, length);
  }
  ZEOIPQDPolyhedralSweepPadPartition* CreatePolyhedralSweepPadPartition(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                        ZEOBody* body,
                                                                        const ZEOMathDirection& direction) override {
    return ZEOIPQDPolyhedralSweepPadPartitionImpl::Wrap(
        ZEOCreatePolyhedralSweepPadPartition(factory, topData, body, direction));
  }
  ZEOIPQDPolyhedralFillSweepRibbon* CreatePolyhedralFillSweepRibbon(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                    ZEOBody* body) override {
    return ZEOIPQDPolyhedralFillSweepRibbonImpl::Wrap(ZEOCreatePolyhedralFillSweepRibbon(factory, topData, body));
  }
  // The adapter is chosen by the interface that is returned, whose name lacks the "Planar" of the
  // creation function. The smoother below is the same.
  ZEOIPQDPolyhedralWireBodyReducer* CreatePlanarPolyWireBodyReducer(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                    ZEOBody* body) override {
    return ZEOIPQDPolyhedralWireBodyReducerImpl::Wrap(ZEOCreatePlanarPolyWireBodyReducer(factory, topData, body));
  }
  ZEOIPQDPolyhedralWireSmoother* CreatePlanarPolyWireSmoother(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                              ZEOBody* body) override {
    return ZEOIPQDPolyhedralWireSmootherImpl::Wrap(ZEOCreatePlanarPolyWireSmoother(factory, topData, body));
  }
  // Three overloads differ only in the type of the support. A bare `nullptr` would fit both the
  // body and the `ZEOPlane` and so be ambiguous; a caller without support must cast it to one of
  // the two pointer types.
  ZEOIPQDPolyhedralPlanarProjection* CreatePolyhedralPlanarProjection(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                      const ZEOListPtrZEOBody& bodies,
                                                                      ZEOBody* support) override {
    return ZEOIPQDPolyhedralPlanarProjectionImpl::Wrap(
        ZEOCreatePolyhedralPlanarProjection(factory, topData, bodies, support));
  }
  ZEOIPQDPolyhedralPlanarProjection* CreatePolyhedralPlanarProjection(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                      const ZEOListPtrZEOBody& bodies,
                                                                      ZEOPlane* support) override {
    return ZEOIPQDPolyhedralPlanarProjectionImpl::Wrap(
        ZEOCreatePolyhedralPlanarProjection(factory, topData, bodies, support));
  }
  // Takes the plane by non-const reference, unlike the sweep draft above, so a const plane or a
  // temporary isn't accepted. The creation function has the same freedom to change the caller's
  // plane.
  ZEOIPQDPolyhedralPlanarProjection* CreatePolyhedralPlanarProjection(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                      const ZEOListPtrZEOBody& bodies,
                                                                      ZEOMathPlane& support) override {
    return ZEOIPQDPolyhedralPlanarProjectionImpl::Wrap(
        ZEOCreatePolyhedralPlanarProjection(factory, topData, bodies, support));
  }
  // The result isn't wrapped, so `Wrap` does no clean-up here, and the reference counting of the
  // adapters doesn't apply. The caller deals with the object as its own class demands.
  ZEOPQDPolyBodyImporter* CreateQDPolyBodyImporter(ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration,
                                                   ZEOPolyBody* body) override {
    return ZEOCreateQDPolyBodyImporter(factory, configuration, body);
  }
  ZEOPQDPolyBodyAdapter* CreateQDPolyBodyAdapter(ZEOBody* body, ZEOSoftwareConfiguration* configuration) override {
    return ZEOCreateQDPolyBodyAdapter(body, configuration);
  }
  // The domain takes the place of the body in the overload above. As both are pointers, a bare
  // `nullptr` as first argument would be ambiguous.
  ZEOPQDPolyBodyAdapter* CreateQDPolyBodyAdapter(ZEODomain* domain, ZEOSoftwareConfiguration* configuration) override {
    return ZEOCreateQDPolyBodyAdapter(domain, configuration);
  }
  ZEOPQDGeoPolyBodyBuilder* CreateGeoPolyBodyBuilder(ZEOGeoFactory* factory,
                                                     ZEOSoftwareConfiguration* configuration) override {
    return ZEOCreateGeoPolyBodyBuilder(factory, configuration);
  }
  // Easily confused with `CreateConverterToGeoPolyBody` at the end of the class. This one takes no
  // body and returns its object directly; the other takes the body at creation and returns an
  // adapter.
  ZEOPQDConvertBodyToGeoPolyBody* CreateConvertBodyToGeoPolyBody(ZEOGeoFactory* factory,
                                                                 ZEOSoftwareConfiguration* configuration) override {
    return ZEOCreateConvertBodyToGeoPolyBody(factory, configuration);
  }
  ZEOIPQDTopBasicEnclosureOper* CreateTopBasicEnclosureOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                            const ZEOListPtrZEOBody& bodies) override {
    return ZEOIPQDTopBasicEnclosureOperImpl::Wrap(ZEOCreateTopBasicEnclosureOper(factory, topData, bodies));
  }
  // Takes the software configuration where most of the wrapped operators take a `ZEOTopData`. The
  // two aren't interchangeable, so a new method must follow the signature of its creation
  // function.
  ZEOIPQDAdvancedBoundingBoxWireOper* CreateAdvancedBoundingBoxWireOper(ZEOGeoFactory* factory,
                                                                        ZEOSoftwareConfiguration* configuration,
                                                                        ZEOBody* body) override {
    return ZEOIPQDAdvancedBoundingBoxWireOperImpl::Wrap(
        ZEOCreateAdvancedBoundingBoxWireOper(factory, configuration, body));
  }
  ZEOIPQDPolyhedralSculptingOper* CreatePolyhedralSculptingOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                ZEOBody* body) override {
    return ZEOIPQDPolyhedralSculptingOperImpl::Wrap(ZEOCreatePolyhedralSculptingOper(factory, topData, body));
  }
  // Adds a tool body and a side to the overload above. `side` isn't checked or converted here, so
  // its permitted values are up to the creation function.
  ZEOIPQDPolyhedralSculptingOper* CreatePolyhedralSculptingOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                ZEOBody* body, ZEOBody* tool, short side) override {
    return ZEOIPQDPolyhedralSculptingOperImpl::Wrap(
        ZEOCreatePolyhedralSculptingOper(factory, topData, body, tool, side));
  }
  ZEOIPQDPolyhedralORMIsoCurves* CreatePolyhedralORMIsoCurves(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                              ZEOKVXOrmModel* model) override {
    return ZEOIPQDPolyhedralORMIsoCurvesImpl::Wrap(ZEOCreatePolyhedralORMIsoCurves(factory, topData, model));
  }
  // Among the four operators on a `ZEOKVXOrmModel`, this one and the analyzer take a
  // configuration, while the iso-curves and the iso-surface take a `ZEOTopData`.
  ZEOIPQDPolyhedralORMModelEditor* CreatePolyhedralORMModelEditor(ZEOGeoFactory* factory,
                                                                  ZEOSoftwareConfiguration* configuration,
                                                                  ZEOKVXOrmModel* model, unsigned char flag) override {
    // `flag` goes on unchanged and isn't reduced to 0 or 1.
    return ZEOIPQDPolyhedralORMModelEditorImpl::Wrap(
        ZEOCreatePolyhedralORMModelEditor(factory, configuration, model, flag));
  }
  ZEOIPQDPolyhedralORMIsoSurface* CreatePolyhedralORMIsoSurface(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                ZEOKVXOrmModel* model) override {
    return ZEOIPQDPolyhedralORMIsoSurfaceImpl::Wrap(ZEOCreatePolyhedralORMIsoSurface(factory, topData, model));
  }
  ZEOIPQDPolyhedralORMAnalyzer* CreatePolyhedralORMAnalyzer(ZEOGeoFactory* factory,
                                                            ZEOSoftwareConfiguration* configuration,
                                                            ZEOKVXOrmModel* model) override {
    return ZEOIPQDPolyhedralORMAnalyzerImpl::Wrap(ZEOCreatePolyhedralORMAnalyzer(factory, configuration, model));
  }
  ZEOIPQDPolyhedralRoughOffset* CreatePolyhedralRoughOffset(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                            ZEOBody* body) override {
    return ZEOIPQDPolyhedralRoughOffsetImpl::Wrap(ZEOCreatePolyhedralRoughOffset(factory, topData, body));
  }
  // Creates the same operator as the method above, but behind the `ZEOIKVX` interface. C++ can't
  // overload by return type alone, hence the suffix in the name. Calling both methods gives two
  // independent operators, not two views of one.
  ZEOIKVXPolyhedralRoughOffset* CreatePolyhedralRoughOffsetKVX(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                               ZEOBody* body) override {
    return ZEOIKVXPolyhedralRoughOffsetImpl::Wrap(ZEOCreatePolyhedralRoughOffset(factory, topData, body));
  }
  // Only the draft along a direction is offered behind this interface; the overload with a plane
  // has no counterpart here.
  ZEOIKVXPolyhedralSweepDraft* CreatePolyhedralSweepDraftKVX(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                             const ZEOMathDirection& direction) override {
    return ZEOIKVXPolyhedralSweepDraftImpl::Wrap(ZEOCreatePolyhedralSweepDraft(factory, topData, body, direction));
  }
  ZEOIPQDPolyhedralBodyDecimator* CreatePolyhedralBodyDecimator(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                ZEOBody* body) override {
    return ZEOIPQDPolyhedralBodyDecimatorImpl::Wrap(ZEOCreatePolyhedralBodyDecimator(factory, topData, body));
  }
  ZEOIKVXPolyhedralBodyDecimator* CreatePolyhedralBodyDecimatorKVX(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                   ZEOBody* body) override {
    // Must use the same creation function and arguments as `CreatePolyhedralBodyDecimator`, or
    // callers of the two interfaces would get different operators.
    return ZEOIKVXPolyhedralBodyDecimatorImpl::Wrap(ZEOCreatePolyhedralBodyDecimator(factory, topData, body));
  }
  ZEOIPQDConverterToGeoPolyBody* CreateConverterToGeoPolyBody(ZEOGeoFactory* factory,
                                                              ZEOSoftwareConfiguration* configuration,
                                                              ZEOBody* body) override {
    return ZEOIPQDConverterToGeoPolyBodyImpl::Wrap(ZEOCreateConverterToGeoPolyBody(factory, configuration, body));
  }
};

// The argument is ignored, so null is as good as any object. Unlike the adapters, this uses the
// plain `new`, which throws when memory runs out and doesn't return null. Each call makes a new
// builder; as builders hold no data, several can exist side by side.
ZEOBaseUnknown* CreateBuilder(ZEOBaseUnknown*) { return new ZEOIPQDQDPolyOperItfBldr1Impl; }

}  // namespace

// Must be called explicitly, since nothing in this file calls it when the library is loaded.
void ZEOQDPolyRegisterOperItfBldr() {
  // Static, so that the object outlives this call and a reference to it stays valid. It is
  // constructed on the first call, and later calls register the same object again.
  static const ZEOOMMetaClass metaClass("ZEOIPQDQDPolyOperItfBldr1Impl", &ZEOBaseUnknown::StaticMetaObject(),
                                        "ZEOKVXObjectBuilder");
  // The interface is given as text, so the compiler can't notice a mismatch: if the interface or
  // the builder class is renamed, the strings here and in `metaClass` must be changed by hand.
  ZEOFillDictionary::Register(metaClass, "ZEOIPQDQDPolyOperItfBldr1", CreateBuilder);
}
