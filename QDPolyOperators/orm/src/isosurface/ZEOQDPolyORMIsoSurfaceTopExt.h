#pragma once

#include <set>

#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOQDPolyORMFaceKeys.h"
#include "orm/ZEOQDPolyORMHealingObserver.h"
#include "orm/ZEOQDPolyORMOperatorsTopExt.h"

class ZEOIPQDDistancePointBody;
class ZEOIPolyMesh;
class ZEOQDPolyORMIsoMesher;
class ZEOQDPolyWorkingObjects;

// Computes the iso-surface of a volume model.
class ZEOQDPolyORMIsoSurfaceTopExt : public ZEOQDPolyORMOperatorsTopExt {
 public:
  struct Options {
    double iso = 0.0;
    int boundaryMode = 0;
    bool hasVolumesToOptimize = false;
    ZEOListPtrZEOCell volumesToOptimize;
    bool reverses = false;
    bool partitions = false;
    ZEOQDPolyORMOptions common;  // options of a record that all these operators have
    ZEORef<ZEOKVXOrmModel> model;
    int nbVolumesToOptimize = 0;

    // `Describe` takes the common block and the model separately, as they belong to the operator when a record is
    // written.
    void DescribeRecord(ZEOQDPolyRecord& record) { Describe(record, common, model); }
    void Describe(ZEOQDPolyRecord& record, ZEOQDPolyORMOptions& block, ZEORef<ZEOKVXOrmModel>& ofModel);
  };

  ZEO_POLY_EXTENSION(ZEOQDPolyORMIsoSurfaceTopExt, "PolyORMIsoSurface")
  ZEOQDPolyORMIsoSurfaceTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOKVXOrmModel& model)
      : ZEOQDPolyORMOperatorsTopExt(factory, topData, model) {}

  Options options;

  HRESULT GetVolumeFiliation(const ZEOVolume* volume, int& type, ZEOListPtrZEOCell& origins) const;
  HRESULT GetOriginVolumeImages(const ZEOVolume* origin, ZEOListPtrZEOCell& images, ZEORawCollint& types) const;
  HRESULT GetZEOFacesOfType(int type, ZEOListPtrZEOFace& faces) const;
  HRESULT ApproximateSizeOfSmallestTopologyDetail(double& size);

  int RunOperator() override;
  void Clear() override;
  void DumpExt(ZEOKVXOutput& out) override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 3; }
  void DescribeRecord(ZEOQDPolyRecord& record) override { options.Describe(record, _Common, _Model); }

 private:
  using ValueOfCell = ZEOMapOfPtrToInt;

  // Borders can't be reversed.
  bool Reverses() const { return options.reverses && options.boundaryMode == 0; }

  // The steps of the run, in order.
  HRESULT ReconcileOptions();
  HRESULT PrepareMesh(const ZEOQDPolyORMSurfaceNeeds* needs);
  ZEOQDPolyORMSurfaceNeeds GetNeeds() const;
  void GroupOriginVolumes();
  HRESULT PlaceIsoNodes();
  HRESULT BuildSurface();
  HRESULT MakePolyBody(const ZEOQDPolyORMIsoMesher& mesher, ZEOIPolyMesh& mesh);
  HRESULT BuildVolumes();
  HRESULT BuildResult();
  void ProbeReconstruction();

  // Iso-nodes onto the origin body
  HRESULT ConvergeIsoNodes();
  HRESULT ConvergeIsoNodeOfEdge(ZEOQDPolyORMEdge& edge);
  HRESULT CollectOriginCells(const ZEOQDPolyORMEdge& edge, ZEOListPtrZEOCell& cells) const;
  bool IsWithinElements(const ZEOQDPolyORMEdge& edge, const ZEOMathPoint& point) const;
  void CheckElementsValidities() const;
  ZEORef<ZEOIPQDDistancePointBody> MakeDistanceToGroupOf(ZEOCell& cell) const;
  void CheckBorderNodesOnOrigin() const;

  // The polyhedral body
  bool IsSurfaceInElements(int nbTriangles) const;
  HRESULT CheckIfReady() const;
  HRESULT BuildSolid();
  HRESULT BuildPartition();
  bool IsVolumeOfResult(int tag) const;
  void NumberVolumes(const std::set<std::pair<int, int>>& openPairs);
  HRESULT ConvertIntoVolumes();
  HRESULT HealPartition();
  HRESULT AddVolumesByNumber(ValueOfCell& tagOfVolume, ZEOListPtrZEOPolyVolume& mixed);
  std::map<int, double> MeasureVolumes(const ValueOfCell& tagOfVolume) const;
  bool AreVolumesKept(const std::map<int, double>& before, const std::map<int, double>& after) const;
  HRESULT HealWithOverlay(ZEOQDPolyORMHealingObserver& origins);
  HRESULT UpdateMapsAfterHealing(const ZEOQDPolyORMHealingObserver& origins);
  int ChooseKey(const ZEOPolyFace& face, const ZEOQDPolyORMHealingObserver::Sources& sources,
                const ValueOfCell& former);
  HRESULT UpdateMapPolyVolToOriginTagAndType(const ZEOQDPolyORMHealingObserver& origins,
                                             const ValueOfCell* tagOfFormerVolume);

  // The body
  HRESULT SetCanonicalSurfaces(ZEOBody& result);
  // These replace the result by a new body. All of these bodies belong to `working`.
  HRESULT SimplifyPartition(ZEOBody*& result, ZEOQDPolyWorkingObjects& working);
  HRESULT RemoveSmallCavities(ZEOBody*& result, ZEOQDPolyWorkingObjects& working);
  HRESULT RemoveVolumes(ZEOBody*& result, const ZEOListPtrZEOCell& volumes, ZEOQDPolyWorkingObjects& working);
  HRESULT MergeVolumes(ZEOBody*& result, const std::vector<ZEOListPtrZEOCell>& lists, ZEOQDPolyWorkingObjects& working);
  HRESULT SimplifyVolumes(ZEOBody*& result, ZEOQDPolyWorkingObjects& working);
  void UpdateFacesOf(const ZEOBody& result, const ZEOListPtrZEOFace& faces);
  HRESULT ReportFaces(const ZEOBody& result);
  void FillVolumeMaps(const ZEOBody& result);

  // While debugging
  void DisplayVolumeGroups() const;
  HRESULT CheckMaps() const;
  void DisplayVolumes(const ZEOBody& result) const;
  void PrintReferences(const ZEOBody& result) const;

  // The data that the steps of a run pass on. Volume tags and face keys are explained in ZEOQDPolyORMFaceKeys.h.
  struct Run {
    bool isSurfaceInPlace = false;          // each triangle lies in its element, except at `movedPlaces`
    std::vector<ZEOMathPoint> movedPlaces;  // where triangles may have a corner outside their element
    bool isSurfaceInElements = false;       // triangles lie in elements, and the elements lie side by side
    ZEOMapOfPtrToPtr mergedNodes;           // by node: the iso-node that replaced it
    ZEOMapOfIntToInt groupOfTag;            // by tag of the origin volume: its group; key 0 holds the next free one
    ZEOQDPolyORMFaceKeys keys;
    std::vector<int> numberOfVolume;  // by volume tag: the same for connected volumes, 0 for no volume
    ZEORef<ZEOPolyBody> polyBody;
    ZEORef<ZEOPolyBody> formerPolyBody;  // replaced by a healing; its cells are used until the end of the run
    ValueOfCell keyOfPolyFace;
    ValueOfCell tagOfPolyVolume;
    ZEOListPtrZEOPolyVolume smallCavities;
    ValueOfCell keyOfFace;
    ZEOListPtrZEOCell cavitiesOfResult;
  };
  Run _Run;

  // For questions after the run.
  struct Images {
    ZEOListPtrZEOCell volumes;
    ZEORawCollint types;
  };
  bool _HasRun = false;
  std::vector<ZEOListPtrZEOCell> _VolumeGroups;
  ValueOfCell _TagOfVolume;
  std::vector<std::pair<ZEOFace*, int>> _TypeOfFace;
  std::map<const ZEOVolume*, Images> _ImagesOfOrigin;
};
