#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperGeoExt.h"
#include "ZEOQDModelInterfaces/ZEOTopData.h"
#include "orm/ZEOQDPolyORMMesh.h"

// A call of the editor, as it is recorded. The table in the source shows which fields each type uses.
struct ZEOQDPolyORMModelEditorInput {
  enum Type {
    ComputeNodesDensity = 0,
    SetNodeDensity = 1,
    GetNodeDensity = 2,
    SetNodeTags = 3,
    GetNeighborsOfNode = 4,
    SetElementDensity = 5,
    GetElementNeighbors = 6,
    SetElementFrozen = 7,
    GetIdxOfHybridElements = 8,
    ConvertHybridElements = 9,
    InitializeOrmMesh = 10,
    GetElementsAroundIsoValue = 11,
    KeepOnlyElements = 12,
    GetInternalElements = 13,
    SubdivideListOfTetra = 14,  // only in old records
    SetElementFacetTag = 15,
    SetElementBarTags = 16,
    ComputeSumVolumePonderatedByDensity = 17,
    ComputeVolumeAtIsoValue = 18,
    ComputeIsoValueForAimedVolume = 19,
    GetSparseMatrixForNodesDen = 20,
    GetLowerAndUpperBoundOfVolume = 21,
    ComputeAreaAtIsoValue = 22,
    ComputeIsoValueForAimedArea = 23,
    SetNodePosition = 24
  };

  int type = InitializeOrmMesh;
  int numbers[3] = {};
  float single = 0.0f;
  double real = 0.0;
  ZEORawCollint list = {};
  bool flags[3] = {};
  ZEOMathPoint point = {};

  void DescribeRecord(ZEOQDPolyRecord& record);
  void Dump(ZEOKVXOutput& out) const;
};

// The data of the editor beside its model, and the measures that searches repeat.
class ZEOQDPolyORMModelEditorGeoExt : public ZEOQDPolyOperGeoExt {
 public:
  using Input = ZEOQDPolyORMModelEditorInput;

  struct Options {
    ZEOGeoFactory* factory = nullptr;
    ZEORef<ZEOKVXOrmModel> model;
    bool isDuplicating = false;
    std::vector<Input> inputs;  // the calls since the last run
    ZEOTopData topData;

    void DescribeRecord(ZEOQDPolyRecord& record);
  };

  // The state after the calls since the last run.
  struct Edition {
    bool isPrepared = false;
    std::unique_ptr<ZEOQDPolyORMMesh> mesh;                   // null after a failure; not made again before the run
    std::optional<std::map<int, ZEORawCollint>> newElements;  // after a conversion, by the element that they replace
    std::optional<ZEORawCollint> elementsToKeep;
    bool keepsFrozen = false;  // also keeps elements that were frozen when this was first requested
    bool dropsElementDensities = false;
  };

  ZEO_POLY_EXTENSION(ZEOQDPolyORMModelEditorGeoExt, "PolyORMModelEditor")
  ZEOQDPolyORMModelEditorGeoExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration,
                                ZEOKVXOrmModel& model, bool isDuplicating);

  ZEOKVXOrmModel& GetModel() const { return *_Options.model; }
  ZEOKVXOrmModel* GetResultModel() const { return _ResultModel.Get(); }
  // As long as it isn't prepared, the model itself can be read, unless somebody else works on it.
  bool IsPrepared() const { return _Edition.isPrepared; }
  Edition& GetEdition() { return _Edition; }
  // Returns the mesh, which is made if there is none yet. Returns null if that fails.
  ZEOQDPolyORMMesh* GetMesh();
  // Records a call, and returns the mesh for it like `GetMesh`.
  ZEOQDPolyORMMesh* Begin(const Input& input);

  // Volumes and areas of the mesh, which must be prepared. `tags`, the volumes to optimise, may be null.
  HRESULT ComputeVolumeAtIsoValue(double iso, const ZEORawCollint* tags, double& volume) const;
  HRESULT GetLowerAndUpperBoundOfVolume(const ZEORawCollint* tags, double& lowest, double& highest) const;
  HRESULT ComputeIsoValueForAimedVolume(double aimed, const ZEORawCollint* tags, double& iso, double& reached) const;
  HRESULT ComputeAreaAtIsoValue(double iso, bool above, double& area) const;
  HRESULT ComputeIsoValueForAimedArea(double aimed, bool above, double& iso, double& reached) const;

  int RunOperator() override;
  void Clear() override;
  using ZEOQDPolyOperGeoExt::DumpExt;
  void DumpExt(ZEOKVXOutput& out) override;
  short GetRecordVersion() const override { return 2; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

 private:
  HRESULT WriteModel(ZEOKVXOrmModel& target);
  ZEOKVXOrmModel* GetOutputModel() const { return _Options.isDuplicating ? _ResultModel.Get() : &GetModel(); }
  // Returns whether the mesh has this dimension, and no elements that must be converted first.
  bool IsMeasurable(int dimension) const;

  Options _Options;
  Edition _Edition;
  std::size_t _NbInputsToSave;
  ZEORef<ZEOKVXOrmModel> _ResultModel;  // of the last run in duplicate mode
};

// Returns whether two models have the same contents, to the last bit. Only the order of the nodes may differ. Writes
// the first difference to `out`.
bool ZEOQDPolyORMCompareModels(const ZEOKVXOrmModel& result, const ZEOKVXOrmModel& reference, ZEOKVXOutput& out);
