/*
 * Gives callers a purely abstract table of creation functions for converters, adapters and
 * operators that work on polyhedral bodies and wires, and on ORM models. A caller passes its
 * inputs, mostly with a geometry factory and either top data or a software configuration, and gets
 * back a pointer to a new object or, in one case, a finished body. Calls go through the virtual
 * table, so the caller needs only this declaration and no linked symbol. The interface declares no
 * data of its own. Most result types are only named here, so the caller must include the header
 * that defines a type before it uses the object.
 */
#pragma once

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEODictionary.h"

// Declarations are enough here because these types appear only as pointers and references. Names
// that are used below but not listed, such as ZEOBody, ZEODomain, ZEOVertex, ZEOMathDirection and
// the list types, have to come from the two includes, as does the complete base class
// ZEOBaseUnknown.
class ZEOGeoFactory;
class ZEOIKVXPolyhedralBodyDecimator;
class ZEOIKVXPolyhedralRoughOffset;
class ZEOIKVXPolyhedralSweepDraft;
class ZEOIPQDAdvancedBoundingBoxWireOper;
class ZEOIPQDConverterPolyToExactBody;
class ZEOIPQDConverterToGeoPolyBody;
class ZEOIPQDConverterToPolyhedralBody;
class ZEOIPQDPolyhedralBodyDecimator;
class ZEOIPQDPolyhedralFillSweepRibbon;
class ZEOIPQDPolyhedralORMAnalyzer;
class ZEOIPQDPolyhedralORMIsoCurves;
class ZEOIPQDPolyhedralORMIsoSurface;
class ZEOIPQDPolyhedralORMModelEditor;
class ZEOIPQDPolyhedralPlanarProjection;
class ZEOIPQDPolyhedralRoughOffset;
class ZEOIPQDPolyhedralSculptingOper;
class ZEOIPQDPolyhedralSweepDraft;
class ZEOIPQDPolyhedralSweepPadPartition;
class ZEOIPQDPolyhedralWireBodyReducer;
class ZEOIPQDPolyhedralWireSmoother;
class ZEOIPQDTopBasicEnclosureOper;
class ZEOKVXOrmModel;
class ZEOMathPlane;
class ZEOPlane;
class ZEOPQDConvertBodyToGeoPolyBody;
class ZEOPQDGeoPolyBodyBuilder;
class ZEOPQDPolyBodyAdapter;
class ZEOPQDPolyBodyImporter;
class ZEOPolyBody;
class ZEOSoftwareConfiguration;
class ZEOTopData;

// Creates the operators of the operators' library for code that can't link to it. The dictionary creates this object,
// as the interface of this name for the component "ZEOKVXObjectBuilder". Each function returns null if the operator's
// factory does.
class ZEO_KERNEL_API ZEOIPQDQDPolyOperItfBldr1 : public ZEOBaseUnknown {
 public:
  // The order of these virtual functions fixes their places in the virtual table. Callers and the
  // implementation have to be built against the same order: after a function is inserted, removed
  // or moved, a caller that wasn't rebuilt would call the wrong one without any link error.
  virtual ZEOIPQDConverterToPolyhedralBody* CreateConverterToPolyhedralBody(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                            ZEOBody* body) = 0;
  virtual ZEOIPQDConverterPolyToExactBody* CreateConverterPolyToExactBody(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                          ZEOBody* body) = 0;
  // The type of the last argument selects the overload: a plane here, a direction in the next one.
  // Both return the same operator type, so the code after the call can be shared.
  virtual ZEOIPQDPolyhedralSweepDraft* CreatePolyhedralSweepDraft(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                  ZEOBody* body, const ZEOMathPlane& plane) = 0;
  virtual ZEOIPQDPolyhedralSweepDraft* CreatePolyhedralSweepDraft(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                  ZEOBody* body, const ZEOMathDirection& direction) = 0;
  // Unlike its neighbours, this returns a body instead of an operator, so there is no `Run` to
  // call and no result to fetch. It takes no factory or top data, only a configuration. `length`
  // is a non-const reference: it needs a variable of type double, which the call can change.
  virtual ZEOBody* CreateBisectorBodyFromPolyhedralWire(ZEOSoftwareConfiguration* configuration, ZEOBody* wire,
                                                        ZEOVertex* vertex, const ZEOMathDirection& direction,
                                                        double& length) = 0;
  virtual ZEOIPQDPolyhedralSweepPadPartition* CreatePolyhedralSweepPadPartition(ZEOGeoFactory* factory,
                                                                                ZEOTopData* topData, ZEOBody* body,
                                                                                const ZEOMathDirection& direction) = 0;
  virtual ZEOIPQDPolyhedralFillSweepRibbon* CreatePolyhedralFillSweepRibbon(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                            ZEOBody* body) = 0;
  // This function and the next one have "Planar" in their names, but the types they return don't.
  // Code that holds only the returned pointer can't tell from its type that it was created for
  // planar wires.
  virtual ZEOIPQDPolyhedralWireBodyReducer* CreatePlanarPolyWireBodyReducer(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                            ZEOBody* body) = 0;
  virtual ZEOIPQDPolyhedralWireSmoother* CreatePlanarPolyWireSmoother(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                      ZEOBody* body) = 0;
  // The three overloads differ only in the type of the support. A bare nullptr for it doesn't
  // compile, because it fits both the body and the plane pointer; it has to be cast to one of
  // them.
  virtual ZEOIPQDPolyhedralPlanarProjection* CreatePolyhedralPlanarProjection(ZEOGeoFactory* factory,
                                                                              ZEOTopData* topData,
                                                                              const ZEOListPtrZEOBody& bodies,
                                                                              ZEOBody* support) = 0;
  virtual ZEOIPQDPolyhedralPlanarProjection* CreatePolyhedralPlanarProjection(ZEOGeoFactory* factory,
                                                                              ZEOTopData* topData,
                                                                              const ZEOListPtrZEOBody& bodies,
                                                                              ZEOPlane* support) = 0;
  // The support is a reference here, so it can't be absent. As it isn't const, a temporary or a
  // const plane is rejected, and the call can change the caller's plane. The sweep draft above
  // takes its plane as const and has neither restriction.
  virtual ZEOIPQDPolyhedralPlanarProjection* CreatePolyhedralPlanarProjection(ZEOGeoFactory* factory,
                                                                              ZEOTopData* topData,
                                                                              const ZEOListPtrZEOBody& bodies,
                                                                              ZEOMathPlane& support) = 0;
  // The input is a ZEOPolyBody, not the ZEOBody that most other functions take.
  virtual ZEOPQDPolyBodyImporter* CreateQDPolyBodyImporter(ZEOGeoFactory* factory,
                                                           ZEOSoftwareConfiguration* configuration,
                                                           ZEOPolyBody* body) = 0;
  // The input comes first and the configuration second, and there is no factory. As with the
  // supports above, a bare nullptr as the first argument is ambiguous between a body and a domain.
  virtual ZEOPQDPolyBodyAdapter* CreateQDPolyBodyAdapter(ZEOBody* body, ZEOSoftwareConfiguration* configuration) = 0;
  virtual ZEOPQDPolyBodyAdapter* CreateQDPolyBodyAdapter(ZEODomain* domain,
                                                         ZEOSoftwareConfiguration* configuration) = 0;
  virtual ZEOPQDGeoPolyBodyBuilder* CreateGeoPolyBodyBuilder(ZEOGeoFactory* factory,
                                                             ZEOSoftwareConfiguration* configuration) = 0;
  // Takes no body, so the input has to be given to the returned object afterwards.
  // CreateConverterToGeoPolyBody, at the end of the class, has a similar name but takes the body
  // at once and returns a different type; the two can't be exchanged.
  virtual ZEOPQDConvertBodyToGeoPolyBody* CreateConvertBodyToGeoPolyBody(ZEOGeoFactory* factory,
                                                                         ZEOSoftwareConfiguration* configuration) = 0;
  virtual ZEOIPQDTopBasicEnclosureOper* CreateTopBasicEnclosureOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                    const ZEOListPtrZEOBody& bodies) = 0;
  virtual ZEOIPQDAdvancedBoundingBoxWireOper* CreateAdvancedBoundingBoxWireOper(ZEOGeoFactory* factory,
                                                                                ZEOSoftwareConfiguration* configuration,
                                                                                ZEOBody* body) = 0;
  virtual ZEOIPQDPolyhedralSculptingOper* CreatePolyhedralSculptingOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                        ZEOBody* body) = 0;
  // `body` and `tool` have the same type, so the compiler doesn't notice if they are swapped.
  // `side` has no default: a call gives either three arguments or all five.
  virtual ZEOIPQDPolyhedralSculptingOper* CreatePolyhedralSculptingOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                        ZEOBody* body, ZEOBody* tool, short side) = 0;
  virtual ZEOIPQDPolyhedralORMIsoCurves* CreatePolyhedralORMIsoCurves(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                      ZEOKVXOrmModel* model) = 0;
  // Of the four ORM functions, the editor and the analyzer take a configuration, while the two for
  // iso curves and iso surfaces take top data.
  virtual ZEOIPQDPolyhedralORMModelEditor* CreatePolyhedralORMModelEditor(ZEOGeoFactory* factory,
                                                                          ZEOSoftwareConfiguration* configuration,
                                                                          ZEOKVXOrmModel* model,
                                                                          unsigned char flag) = 0;
  virtual ZEOIPQDPolyhedralORMIsoSurface* CreatePolyhedralORMIsoSurface(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                        ZEOKVXOrmModel* model) = 0;
  virtual ZEOIPQDPolyhedralORMAnalyzer* CreatePolyhedralORMAnalyzer(ZEOGeoFactory* factory,
                                                                    ZEOSoftwareConfiguration* configuration,
                                                                    ZEOKVXOrmModel* model) = 0;
  virtual ZEOIPQDPolyhedralRoughOffset* CreatePolyhedralRoughOffset(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                    ZEOBody* body) = 0;
  // Has the same parameters as the function above but returns a different type. C++ can't overload
  // on the return type alone, hence the separate name with the suffix. The decimators further down
  // are paired in the same way.
  virtual ZEOIKVXPolyhedralRoughOffset* CreatePolyhedralRoughOffsetKVX(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                       ZEOBody* body) = 0;
  // Only the overload with a direction has a counterpart with this suffix; there is none for a
  // plane.
  virtual ZEOIKVXPolyhedralSweepDraft* CreatePolyhedralSweepDraftKVX(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                     ZEOBody* body,
                                                                     const ZEOMathDirection& direction) = 0;
  virtual ZEOIPQDPolyhedralBodyDecimator* CreatePolyhedralBodyDecimator(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                        ZEOBody* body) = 0;
  virtual ZEOIKVXPolyhedralBodyDecimator* CreatePolyhedralBodyDecimatorKVX(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                                           ZEOBody* body) = 0;
  virtual ZEOIPQDConverterToGeoPolyBody* CreateConverterToGeoPolyBody(ZEOGeoFactory* factory,
                                                                      ZEOSoftwareConfiguration* configuration,
                                                                      ZEOBody* body) = 0;
};
