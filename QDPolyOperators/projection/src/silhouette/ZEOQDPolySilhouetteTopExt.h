#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySilhouetteDebug.h"
#include "ZEOQDPolyWiresSilhFace.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOPlane;
class ZEOPolyBodyRayCastingOper;
class ZEOQDPolyPartingLineTopOper;
class ZEOQDPolyPlanarProjectionTopOper;

// The data of a parting edge.
struct ZEOQDPolySilhouettePartingEdgeInfo {
  // Cells of the input body: the edge itself, the face in which it lies, or the faces around it.
  ZEOListPtrZEOGeometry sources;
  short side3dOfParting = ZEOSideUnknown;
};

// The origin of an edge of the projection.
struct ZEOQDPolySilhouetteProjectEdgeInfo {
  ZEOEdge* source = nullptr;  // a parting edge
  short orientation = ZEOOrientationUnknown;
};

// Holds a record for each cell for which one was created.
template <class Info>
class ZEOQDPolySilhouetteRecords {
 public:
  const Info* Find(const ZEOCell& cell) const {
    const int number = _numberOf.Get(cell);
    return number ? &_records[number - 1] : nullptr;
  }
  Info& GetOrCreate(const ZEOCell& cell) {
    int& number = _numberOf[cell];
    if (!number) {
      _records.emplace_back();
      number = static_cast<int>(_records.size());
    }
    return _records[number - 1];
  }

 private:
  ZEOObjectNumbers _numberOf;  // by cell: position + 1
  std::deque<Info> _records;
};

// The implementation object of ZEOQDPolySilhouetteTopOper.
//
// The parting edges of each body are projected onto the screen, which they divide into faces. The wires that separate
// shadow from light form the "wire domains body". Unnecessary points are removed from it, and it is filled with faces.
//
// The superface level determines how the shadow is found. From level 2 on, the projection receives the borders of the
// superfaces: their winding numbers show what lies in the shadow, and only its outline is kept. Level 6, the default
// since the configuration level of the superface mode, needs nothing else. Below level 6, the sides of the parting
// edges decide which faces lie in the shadow, and below level 3 also rays.
class ZEOQDPolySilhouetteTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolySilhouetteTopExt, "PolySilhouette")

  ZEOQDPolySilhouetteTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, const ZEOListPtrZEOBody& bodies);
  ~ZEOQDPolySilhouetteTopExt() override { Clear(); }

  struct Options {
    ZEOBody* _InputScreenBody = nullptr;
    ZEOMathPlane _InputMathScreen;
    ZEOMathDirection _InputViewDir;
    ZEOMathPoint _InputViewPoint;
    unsigned char _Is_ClientMathPlane = 0;
    unsigned char _Is_ClientViewDir = 0;
    unsigned char _Is_ClientViewPoint = 0;
    unsigned char _LyingOnMode = 0;
    int _SpecSilhTypes = 0;
    int _SpecDimension = 2;
    int _ScreenViewSide = 0;  // positive: view along the screen's normal; negative: against it
  };
  Options options;
  const ZEOQDPolySilhouetteDebug& GetDebug() const { return _Debug; }

  int RunOperator() override;
  void Clear() override;
  short GetRecordVersion() const override { return 3; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override;

 private:
  // The division of the screen by the projected wires. Lists are parallel to the wires.
  struct Partition {
    int _NbPartitionFaces = 0;
    int _NbLoopsInsideInfiniteFace = 0;
    ZEOListPtrZEODomain _L_PartitionWiresDomain;
    ZEORawCollint _L_WireIndex_FaceIndexLeft, _L_WireIndex_FaceIndexRght;  // 0 is the outside
    ZEORawCollint _L_WireIndex_LoopIndexLeft, _L_WireIndex_LoopIndexRght;

    int GetNbWires() const { return _L_PartitionWiresDomain.Size(); }
  };

  void Run_Settings();
  HRESULT RunSteps(ZEOQDPolyWorkingObjects& working);
  static HRESULT FailStep(const char* name);
  HRESULT FailBesideScreen();
  HRESULT RunStep(ZEOQDPolySubOperatorBase& step, double start, double end);
  ZEOBody* KeepForRun(ZEOBody* body, const char* name, ZEOQDPolyWorkingObjects& working);
  void CaptureInput();
  void CapturePoints(const ZEOListValZEOMathPoint& points, const char* name);

  HRESULT PreparePlanarProjectionParameters();
  int ReadScreen();
  bool ReadView(int orientation);

  void SetProjectionOptions(ZEOQDPolyPlanarProjectionTopOper& projector);
  HRESULT Make_PartingBodies(ZEOQDPolyPlanarProjectionTopOper& projector, ZEOQDPolyWorkingObjects& working);
  bool DefineFaceLoops(ZEOQDPolyPlanarProjectionTopOper& projector, int body,
                       const ZEOQDPolyPartingLineTopOper& parting) const;
  HRESULT StorePartingEdges(const ZEOQDPolyPartingLineTopOper& parting, const ZEOKVXJournalList* journal);
  HRESULT Make_ProjectBody(ZEOQDPolySubOperatorBase& projection, ZEOQDPolyPlanarProjectionTopOper& projector);

  HRESULT Process_ProjectBody(const ZEOQDPolyPlanarProjectionTopOper& projector, ZEOQDPolyWorkingObjects& working);
  HRESULT GetProjectPartition(const ZEOQDPolyPlanarProjectionTopOper& projector);
  ZEOBody* Process_WireOptimizerBody_PlanarPartition(ZEOBody& wires, double start, double end);
  void Generate_Journal(const ZEOBody& result);

  // Makes a body of the wires that separate shadow from light. Returns null on failure.
  ZEOBody* Process_ProjOperator_CreateWireDomainsBody(const ZEOQDPolyPlanarProjectionTopOper& projector);
  void Store_ProjectEdgeInfo_on_Wire(const ZEOQDPolyPlanarProjectionTopOper& projector, const ZEODomain& wire);
  void ReportSources(ZEOKVXJournalList& journal, const ZEOBody& wires) const;
  short Eval_WireShadowSide(int wire) const;

  void Make_Lists_IdxProjWire_ByPartition(ZEORawCollint& external, ZEORawCollint& others) const;
  void Make_Lists_IdxProjWire_BySilhTypes(ZEORawCollint& external, ZEORawCollint& others) const;
  void Make_List_ProjEdges_BorderLoop(const ZEORawCollint& wires, ZEOListPtrZEOCell& edges,
                                      ZEORawCollint& orientations) const;

  // Only used below superface level 6.
  HRESULT Process_SilhFaces_Initialization();
  void TraceFaces() const;
  void SpreadLight(std::vector<int> lit);
  HRESULT Process_ShadowFaces_Identification();
  void PrepareRays(const std::vector<int>& faces);
  HRESULT Process_RayCast_SilhFaceInfo_ID(const std::vector<int>& faces);
  HRESULT Process_RayCast_N_N(const ZEOPolyBodyRayCastingOper& caster, const std::vector<int>& faces);
  HRESULT Process_Picking_SilhFaceInfo_ID(const std::vector<int>& faces);
  void Process_L_SilhFaceID_P3D_Failure(const std::vector<int>& faces);

  bool IsExternalOnly() const { return options._SpecSilhTypes == 1; }

  ZEOListPtrZEOBody _Bodies;
  ZEOQDPolySilhouetteDebug _Debug;
  ZEOQDPolyWorkingObjects _DebugBodies;  // only made to be saved

  // How this run determines the shadow.
  int _SuperfaceLevel = 0;
  int _PolyProjectionBOMode = 0;  // if positive, the projection begins with a coarse sweep
  int _RattrapBOModeKO = 0;       // if set, the projection is repeated without the sweep if that fails

  // The view direction of this run leads from the viewer to the screen.
  ZEOMathDirection _WorkingViewDir;
  ZEOMathPlane _WorkingMathPlane;
  // 1 if the oriented normal of the screen points to the viewer, -1 if it points away.
  int _WorkingReOrientation = 0;
  ZEOBody* _WorkingScreenBodyBody = nullptr;  // kept until the next run if it isn't the caller's
  ZEOFace* _WorkingScreenBodyFace = nullptr;
  ZEOPlane* _WorkingScreenBodyZEOPlane = nullptr;

  ZEOQDPolySilhouetteRecords<ZEOQDPolySilhouettePartingEdgeInfo> _PartingEdges;
  ZEOQDPolySilhouetteRecords<ZEOQDPolySilhouetteProjectEdgeInfo> _ProjectEdges;
  Partition _Partition;
  std::vector<ZEOQDPolyWiresSilhFace> _L_WireSilhFaces;  // by face of the partition, from 0

  struct {
    int _N_propagation___expected = 0, _N_propagation_shadowed_1 = 0, _N_propagation_shadowed_0 = 0;
    int _N_propagation__performed = 0;
    int _N_P3D_Pickable_ID = 0, _N_P3D_Failure_ID = 0, _N_P3D_ToTreat_ID = 0, _N_P3D_Treated_ID = 0;
    int _N_P3D_ReallyInside_ID = 0, _N_P3D_NearBoundary_ID = 0;
  } _Counters;
};
