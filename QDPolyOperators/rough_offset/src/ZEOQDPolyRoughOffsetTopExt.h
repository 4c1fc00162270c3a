#pragma once

#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOMathematics/ZEOMathBox.h"

class ZEOIPolyMesh;
class ZEOPolyBody;
class ZEOPolySubMeshInclusionTree;

// The implementation object of the rough offset. Its source files:
//  - ZEOQDPolyRoughOffsetTopExt.cpp: the run, and the offset of volumes;
//  - …Surfaces.cpp: the offset of surfaces;
//  - …Healing.cpp: the repair of offset meshes;
//  - …Subsets.cpp: which domains are offset together, and on which grid;
//  - …TopOper.cpp: options and queries.
class ZEOQDPolyRoughOffsetTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyRoughOffsetTopExt, "PolyRoughOffset")

  ZEOQDPolyRoughOffsetTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body) {}

  static constexpr int Coarse = 1, Medium = 2, Fine = 3;
  struct Options {
    double offset = 0;
    int accuracy = 0;  // 0 if not set
    bool isThick = false, isEnvelope = false;
    bool isDecimationDisabled = false;
    bool isAddTrianglesDisabled = false;
    bool isExtraFine = false;
    bool hasOffset = false, hasAccuracy = false;
  };
  Options options;

  HRESULT GetApproximationOfMinOffsetValue(double& value);
  HRESULT GetAccuracyFromDeviation(double deviation, int& level, int& diagnosis) const;
  HRESULT GetApproximationOfMinMaxDeviation(double& deviation) const;
  HRESULT GetMaxDeviation(double& deviation, int* level) const;
  HRESULT IsExtraFineModeNeeded(unsigned char& needed);

  int RunOperator() override;
  void Clear() override;
  short GetRecordVersion() const override { return 4; }
  void RequireDefinitionOfInputAndOutputObjects() override { AddInputBody(&_Body, ZEOChangedInput); }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  // Domains that are offset together.
  struct Subset {
    std::vector<int> domains;  // ranks, counted from 1
    ZEOMathBox box;
    int depth = 0;  // the grid has 2^depth voxels along each side
    double voxelSize = 0;
  };
  struct DomainDistances;

  // Properties of the grid. A depth can't be used if its voxels are too large for the offset distance.
  static constexpr int DepthStep = 2, BaseDepth = 6, DeepestDepth = 12, DeepestExtraFineDepth = 14;
  static constexpr double Margin = 0.2;        // of the decimation, in voxels
  static constexpr double MinVoxels = 2.0;     // smallest number of voxels in an offset distance
  static constexpr double GridBorder = 6.466;  // number of voxels that the offset leaves free
  static int GetDepth(int level) { return (level - 1) * DepthStep + BaseDepth; }
  int GetMaxDepth() const { return options.isExtraFine ? DeepestExtraFineDepth : DeepestDepth; }
  static double GetDeviation(double voxelSize);
  static HRESULT ComputeVoxelSize(const ZEOMathBox& box, int depth, double offset, double& voxelSize);
  HRESULT ComputeDepthAndVoxelSize(const ZEOMathBox& box, int startDepth, double& voxelSize, int& depth) const;
  double GetLargestDomainBox(ZEOMathBox& box) const;

  // Returns whether domains are offset together if their offsets would meet.
  bool MergesSubsets() const;
  HRESULT GenerateSubsets(std::vector<Subset>& subsets);
  HRESULT MergeSubsets(std::vector<Subset>& subsets);
  bool UniteTouchingShells(std::vector<Subset>& subsets) const;
  HRESULT CoarsenSubset(Subset& subset);
  bool RefineSubset(Subset& subset) const;
  HRESULT FailAsOffsetIsTooSmall(int firstDepth, int ofCase);
  bool ApproximateMinOffsetValue(int depth, bool isLastTry, double& value);

  void ForceOptions();
  void ForceRecordedOptions();
  HRESULT CheckOptions();
  HRESULT CheckBody();
  // Returns whether a surface is offset to one side only.
  bool IsOneSided() const { return _IsSurface && !options.isEnvelope; }
  HRESULT RunFuzzyOffset(const ZEOIPolyMesh& in, ZEOIPolyMesh& out, int depth, double start, double end);

  // The result body is null if nothing is left.
  HRESULT OffsetVolumes(const std::vector<Subset>& subsets, double start, double end, ZEOBody*& result);
  HRESULT OffsetSubset(const Subset& subset, double start, double end, ZEOBody& result);
  HRESULT ConvertSubset(const Subset& subset, ZEORef<ZEOIPolyMesh>& mesh);
  void RemoveSmallVolumes(ZEOPolySubMeshInclusionTree& pieces, double voxelSize) const;
  HRESULT AddShells(const Subset& subset, ZEOPolySubMeshInclusionTree& pieces, ZEOListPtrZEODomain& shells);
  void BuildVolumes(const ZEOPolySubMeshInclusionTree& pieces, const ZEOListPtrZEODomain& shells, ZEOBody& result);

  HRESULT CheckBorders(std::vector<Subset> subsets);
  HRESULT OffsetShells(const std::vector<Subset>& subsets, double start, double end, ZEOBody*& result);
  HRESULT OffsetShell(Subset subset, double start, double end, ZEOKVXJournalList* journal, ZEOBody*& result);
  ZEOBody* MakeOneShell(const Subset& subset) const;
  HRESULT TryOffsetOfShell(const Subset& subset, double start, double end, ZEOKVXJournalList* journal, ZEOBody*& result,
                           bool& isNothingLeft);
  HRESULT CleanOffsetOfShell(ZEORef<ZEOIPolyMesh>& offset, bool isOpen, double voxelSize, double start, double end);

  HRESULT ChecksAndHealAllSubmeshes(ZEOPolySubMeshInclusionTree& pieces, bool areClosed, double start, double end);
  HRESULT CheckAndHealSubmesh(ZEORef<ZEOIPolyMesh>& mesh, bool isClosed, double start, double end);
  HRESULT HealWithOverlay(ZEOPolyBody& body, bool isClosed, double start, double end, ZEORef<ZEOIPolyMesh>& mesh);

  void SetReachedDeviation();
  HRESULT FailWith(const char* messageId, const ZEOUnicodeString& diagnosis, const ZEOUnicodeString& advice = "");

  ZEOBody& _Body;
  // Results of the last run.
  bool _IsSurface = false;
  double _MaxDeviation = -1;
  int _ReachedLevel = -1;
  HRESULT _DeviationChanged = S_OK;  // 1 if other depths were used than those of the requested level
  struct UsedGrids {
    int maxDepth = 0, minDepth = 0;
    double largestVoxel = 0;
  };
  UsedGrids _Used;
};
