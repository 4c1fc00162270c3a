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

// What the silhouette knows of a parting edge.
struct ZEOQDPolySilhouettePartingEdgeInfo {
  ZEOListPtrZEOGeometry sources;  // In the input body: the edge itself, the face in which it lies, or those around it.
  short side3dOfParting = ZEOSideUnknown;
};

// Where an edge of the projection comes from.
struct ZEOQDPolySilhouetteProjectEdgeInfo {
  ZEOEdge* source = nullptr;  // A parting edge.
  short orientation = ZEOOrientationUnknown;
};

// A record for each cell that was given one.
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
  ZEOObjectNumbers _numberOf;  // Cell → position + 1.
  std::deque<Info> _records;
};

// The implementation object of ZEOQDPolySilhouetteTopOper.
//
// Each body's parting edges are projected onto the screen, where they make a partition. What separates shadow from
// light in it becomes the wire-domains body, which is freed of needless points and filled with faces.
//
// Superface levels say how the shadow is found. From 2 on the projection gets the borders of the superfaces: their
// winding numbers tell what lies in the shadow, and only the outline is left. Level 6, in force since the configuration
// level of the superface mode, needs no more than that. Below, the faces of the partition are told apart by the sides
// of the parting edges, and below 3 also by rays.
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
    int _ScreenViewSide = 0;  // Above 0 the view runs along the screen's normal, below 0 against it.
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
  // What the projected wires make on the screen. Lists run parallel to the wires.
  struct Partition {
    int _NbPartitionFaces = 0;
    int _NbLoopsInsideInfiniteFace = 0;
    ZEOListPtrZEODomain _L_PartitionWiresDomain;
    ZEORawCollint _L_WireIndex_FaceIndexLeft, _L_WireIndex_FaceIndexRght;  // 0 for the outside.
    ZEORawCollint _L_WireIndex_LoopIndexLeft, _L_WireIndex_LoopIndexRght;

    int GetNbWires() const { return _L_PartitionWiresDomain.Size(); }
  };

  void Run_Settings();
  HRESULT RunSteps(ZEOQDPolyWorkingObjects& working);
  static HRESULT FailStep(const char* name);
  HRESULT FailBesideScreen();
  HRESULT RunStep(ZEOQDPolySubOperatorBase& step, double start, double end);
  ZEOBody* Hold(ZEOBody* body, const char* name, ZEOQDPolyWorkingObjects& working);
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

  // Null on failure. The body holds the wires that separate shadow from light.
  ZEOBody* Process_ProjOperator_CreateWireDomainsBody(const ZEOQDPolyPlanarProjectionTopOper& projector);
  void Store_ProjectEdgeInfo_on_Wire(const ZEOQDPolyPlanarProjectionTopOper& projector, const ZEODomain& wire);
  void ReportSources(ZEOKVXJournalList& journal, const ZEOBody& wires) const;
  short Eval_WireShadowSide(int wire) const;

  void Make_Lists_IdxProjWire_ByPartition(ZEORawCollint& external, ZEORawCollint& others) const;
  void Make_Lists_IdxProjWire_BySilhTypes(ZEORawCollint& external, ZEORawCollint& others) const;
  void Make_List_ProjEdges_BorderLoop(const ZEORawCollint& wires, ZEOListPtrZEOCell& edges,
                                      ZEORawCollint& orientations) const;

  // Only below superface level 6.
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
  ZEOQDPolyWorkingObjects _DebugBodies;  // made to be saved only

  // How this run finds the shadow.
  int _SuperfaceLevel = 0;
  int _PolyProjectionBOMode = 0;  // Above 0 the projection begins with a coarse sweep.
  int _RattrapBOModeKO = 0;       // When that fails, it is run again without.

  // The view of this run, from the viewer to the screen.
  ZEOMathDirection _WorkingViewDir;
  ZEOMathPlane _WorkingMathPlane;
  int _WorkingReOrientation = 0;  // 1 when the screen's oriented normal points to the viewer, -1 when away from him.
  ZEOBody* _WorkingScreenBodyBody = nullptr;  // Lives until the next run when it is not the caller's.
  ZEOFace* _WorkingScreenBodyFace = nullptr;
  ZEOPlane* _WorkingScreenBodyZEOPlane = nullptr;

  ZEOQDPolySilhouetteRecords<ZEOQDPolySilhouettePartingEdgeInfo> _PartingEdges;
  ZEOQDPolySilhouetteRecords<ZEOQDPolySilhouetteProjectEdgeInfo> _ProjectEdges;
  Partition _Partition;
  std::vector<ZEOQDPolyWiresSilhFace> _L_WireSilhFaces;  // Of each of its faces, from 0.

  struct {
    int _N_propagation___expected = 0, _N_propagation_shadowed_1 = 0, _N_propagation_shadowed_0 = 0;
    int _N_propagation__performed = 0;
    int _N_P3D_Pickable_ID = 0, _N_P3D_Failure_ID = 0, _N_P3D_ToTreat_ID = 0, _N_P3D_Treated_ID = 0;
    int _N_P3D_ReallyInside_ID = 0, _N_P3D_NearBoundary_ID = 0;
  } _Counters;
};
