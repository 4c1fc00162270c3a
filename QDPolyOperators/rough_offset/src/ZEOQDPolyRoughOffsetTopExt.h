#pragma once

#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOMathematics/ZEOMathBox.h"

class OffsetPieces;
class ZEOIPolyMesh;

// The implementation object of the rough offset. Its sources: the run; which domains are offset together, on which grid
// (…Subsets.cpp); options and queries (…TopOper.cpp).
class ZEOQDPolyRoughOffsetTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyRoughOffsetTopExt, "PolyRoughOffset")

  ZEOQDPolyRoughOffsetTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body) {}

  static constexpr int Coarse = 1, Medium = 2, Fine = 3;
  struct Options {
    double offset = 0;
    int accuracy = 0;  // 0 = not set.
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
    std::vector<int> domains;  // Ranks from 1.
    ZEOMathBox box;
    int depth = 0;  // The grid has 2^depth voxels a side.
    double voxelSize = 0;
  };
  struct DomainDistances;

  // The grid. A depth is refused when its voxels are too large for the distance.
  static constexpr int DepthStep = 2, BaseDepth = 6, DeepestDepth = 12, DeepestExtraFineDepth = 14;
  static constexpr double Margin = 0.2;        // Of the decimation, in voxels.
  static constexpr double MinVoxels = 2.0;     // In a distance.
  static constexpr double GridBorder = 6.466;  // Voxels that the offset leaves free.
  static int GetDepth(int level) { return (level - 1) * DepthStep + BaseDepth; }
  int GetMaxDepth() const { return options.isExtraFine ? DeepestExtraFineDepth : DeepestDepth; }
  static double GetDeviation(double voxelSize);
  static HRESULT ComputeVoxelSize(const ZEOMathBox& box, int depth, double offset, double& voxelSize);
  HRESULT ComputeDepthAndVoxelSize(const ZEOMathBox& box, int startDepth, double& voxelSize, int& depth) const;
  double GetLargestDomainBox(ZEOMathBox& box) const;

  HRESULT GenerateSubsets(bool merges, std::vector<Subset>& subsets);
  HRESULT MergeSubsets(std::vector<Subset>& subsets);
  HRESULT CoarsenSubset(Subset& subset);
  HRESULT FailAsOffsetIsTooSmall(int firstDepth, int ofCase);
  bool ApproximateMinOffsetValue(int depth, bool isLastTry, double& value);

  void ForceOptions();
  void ForceRecordedOptions();
  HRESULT OffsetSubset(const Subset& subset, double start, double end, ZEOBody& result);
  HRESULT ConvertSubset(const Subset& subset, ZEORef<ZEOIPolyMesh>& mesh);
  HRESULT RunFuzzyOffset(const ZEOIPolyMesh& in, ZEOIPolyMesh& out, int depth, double start, double end);
  HRESULT AddShells(const Subset& subset, OffsetPieces& pieces, ZEOListPtrZEODomain& shells);
  void BuildVolumes(const OffsetPieces& pieces, const ZEOListPtrZEODomain& shells, ZEOBody& result);
  void TellDeviation();
  HRESULT FailWith(const char* messageId, const ZEOUnicodeString& diagnosis, const ZEOUnicodeString& advice = "");

  ZEOBody& _Body;
  // Of the last run.
  double _MaxDeviation = -1;
  int _ReachedLevel = -1;
  HRESULT _DeviationChanged = S_OK;  // 1 when other depths were used than the level's.
  int _MaxUsedDepth = 0, _MinUsedDepth = 0;
  double _LargestVoxelSize = 0;
};
