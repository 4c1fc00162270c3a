#pragma once

#include <memory>
#include <vector>

#include "WQ2CLAMP/ZEOColl.h"
#include "WQ2CLAMP/ZEOError.h"
#include "ZEOPolyhedralMathematics/ZEOHTable.h"
#include "ZEOQDPolyContainerVolumes.h"
#include "ZEOQDPolyUtilities/ZEOVolumePartitionBodyToolKit.h"
#include "framework/ZEOQDPolyBodyBasicEngine.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOCellHashTable;
class ZEOKVXJournalList;
class ZEOQDPolyCavityExtractTopExt;
class ZEOQDPolyOperBodyJournal;

// Selects the cavities from a partition: a body whose volumes fill the space that containers and lids enclose. Volumes
// that come from volumes of the operands are matter, the others are cavities. The sources of the partition's cells are
// found in the operand journals of the extraction.
//
// Each step has its own source: the images of the operands and the kinds of volumes (…Analysis), the selection of
// cavities (…Selection), the result (…Composition), and its possible defects (…Diagnosis).
class ZEOQDPolyPartitionCavityEngine : public ZEOQDPolyBodyBasicEngine {
 public:
  ZEOQDPolyPartitionCavityEngine(const ZEOQDPolyCavityExtractTopExt& owner, const ZEOListPtrZEOBody& containersAndLids,
                                 ZEOGeoPolyFactory& factory, ZEOBody& partition,
                                 ZEOSoftwareConfiguration* configuration);
  ~ZEOQDPolyPartitionCavityEngine() override;

  // Settings
  bool _ExteriorWrap = false;            // the result is everything that is enclosed, as one volume
  bool _KeepOnlyLidCavities = false;     // only cavities that touch a lid
  bool _OpenCavitiesWithNoLids = false;  // cavities count whatever they touch
  bool _HasMatter = true;                // otherwise there are only cavities in the partition
  bool _VolumeJournalMode = false;
  bool _GeoDiagnosis = false;   // traces where the result is folded
  bool _TopoDiagnosis = false;  // traces where its faces branch
  double _ChordalError = 0.0;
  double _InternalGapSize = 0.0;
  ZEOBody* _HealedOperandBody = nullptr;         // the partition itself, or the operand, if that was healed
  const ZEOSetOfPtr* _HealedCavities = nullptr;  // volumes of the operand that are no matter
  int _RunIndex = 0;
  const char* _StreamDir = nullptr;  // where the bodies of the run are saved; null: nowhere

  // Sets the faces of the partition that come from no operand.
  void SetAdditionalFaces(const ZEOListPtrZEOFace& faces) { _AdditionalFaces = faces; }
  // Sets the volumes of the partition that only fill gaps between bodies.
  void SetGapFillingVolumes(const ZEOListPtrZEOCell& volumes) { _GapFillingVolumes = volumes; }
  // Sets volumes of the operands that are added to the result or, with `containersWithoutCavities`, are the whole
  // result.
  void SetContainerVolumesToKeep(const ZEOListPtrZEOVolume& volumes, const ZEORawCollint& priorities,
                                 unsigned char containersWithoutCavities);

  // The result is new and belongs to the caller. Returns 1 and null if there is no cavity. There may be a result
  // although the return value is E_FAIL: the matter then doesn't have the volume that it had in the operands.
  virtual HRESULT Run(ZEOKVXJournalList* journal, ZEOBody*& result);

  // Returns the error that explains why there is no result, if there is one. It belongs to the caller.
  ZEOError* TakeError() { return _Error.Detach(); }

  // Returns the additional faces that are in the result, with their kinds: 0 suspiciously large, 1 closes an opening, 2
  // closes a gap.
  void GetOutputListOfAdditionalFaces(ZEOListPtrZEOFace& faces, ZEORawCollint& kinds) const;
  // Returns E_FAIL for a volume that wasn't to be kept.
  HRESULT GetImagesOfContainerVolumeToKeep(ZEOVolume* volume, ZEOListPtrZEOVolume& images,
                                           ZEOListValZEOBoolean& gapFilled, unsigned char& partial) const;

  // Saves objects in one file of the folder.
  static void StreamBodies(const ZEOListPtrZEOIKVXObject& objects, const char* folder, int index);

 protected:
  virtual HRESULT Compute(ZEOKVXJournalList* journal, ZEOBody*& result);

  struct Color {
    int red, green, blue;
  };

  // Analysis
  void AnalyzeOperandBodies();
  void AddMatter(ZEOCell& volume, const ZEOQDPolyOperBodyJournal& journal);
  void ClassifyPartitionVolumes();
  void ClassifyVolume(ZEOVolume& volume);
  double GetFaceArea(ZEOFace* face);

  // Selection
  ZEOListPtrZEOCell SelectCavities();
  std::vector<int> GetContactLevels() const;
  ZEOBody* BuildInteriorBody();
  void ClassifyAdditionalFaces();
  ZEOBody* MergeCavitiesSharingNewFaces(ZEOBody& interior);

  // Composition
  HRESULT ComposeResultBody(ZEOKVXJournalList* journal, ZEOBody*& result);
  ZEOBody* BuildWrappedVolume(ZEOMapOfPtrToPtr& volumeMap);
  ZEOBody* ComposeContainerVolumes(ZEOBody* interior, ZEOKVXJournalList* journal);
  ZEOBody* MergeContainerVolumes(ZEOBody& composition, ZEOKVXJournalList* journal);
  HRESULT CheckMatter() const;
  static double GetVolumeOf(const ZEOListPtrZEOCell& volumes);
  double GetLeastVolume() const { return _ChordalError * _ChordalError * _ChordalError; }

  // Diagnosis
  struct GeometricDefect;
  static const GeometricDefect GeometricDefects[3];
  void CollectInputDefects();
  void InsertImages(const ZEOListPtrZEOCell& cells, ZEOSetOfPtr& images) const;
  void CheckGeometryQualityDeviation(ZEOBody& result);
  // Finds edges at which three or more faces meet, and edges inside a face. The valence is the number of faces or, for
  // an edge inside a face, minus the number of sides around it.
  static void GetFullAndNonManifoldEdges(const ZEOTopology& topology, ZEOListPtrZEOCell& edges,
                                         ZEORawCollint& valences);
  void CheckFullAndNonManifoldEdges(const ZEOBody& result);

  // What became of the partition
  void ReportWrappedVolumeCreations(ZEOBody& wrapped, const ZEOMapOfPtrToPtr& volumeMap, ZEOKVXJournalList& journal);
  void ReportCavityCreations(const ZEOListPtrZEOCell& volumes, ZEOKVXJournalList& journal) const;
  void ReportDeletions(const ZEOCellHashTable& result, ZEOKVXJournalList& journal) const;
  void RemoveDeletedFacesFromOutputLists(const ZEOCellHashTable& result);

  bool IsOnHealingRoad() const { return _HealedOperandBody == &GetInputBody(); }
  // Names and colours are for debugging with saved bodies.
  static void PutNameAndColor(ZEOBody* body, const char* name, Color color);
  void Capture(ZEOBody* body);
  // The cells only become a body if the bodies of the run are saved.
  void CaptureCells(const ZEOListPtrZEOCell& cells, const char* name, Color color);
  // For debugging: traces why there is no cavity.
  static void TraceDropped(const ZEOCell& volume, const char* reason);
  // Also writes the number of faces.
  void TraceCells(const char* name, const ZEOListPtrZEOFace& faces, Color color);

  const ZEOQDPolyCavityExtractTopExt& _Owner;
  const ZEOListPtrZEOBody& _ContainersAndLids;
  ZEOListPtrZEOCell _GapFillingVolumes;
  ZEOListPtrZEOFace _AdditionalFaces;
  ZEOQDPolyContainerVolumes _Containers;  // containers to be kept
  bool _ContainersWithoutCavities = false;

  std::unique_ptr<ZEOVolumePartitionBodyToolKit> _Kit;
  ZEOQDPolyWorkingObjects _Created;
  ZEORef<ZEOError> _Error;
  ZEOListPtrZEOIKVXObject _DebugObjects;

  ZEOListPtrZEOCell _SolidMatter;  // the volumes of the operands
  ZEOSetOfPtr _SetOfMatterVolumes;
  ZEOListPtrZEOFace _LidFaces;  // of the partition, from faces of operands

  // The volumes of the partition by kind
  ZEOListPtrZEOCell _MatterVolumes;
  ZEOListPtrZEOCell _CavitiesWithDanglingLids;
  ZEOListPtrZEOCell _CavityCandidates;
  // Shells that bound no volume, or lie inside one.
  ZEOListPtrZEODomain _DanglingLids;

  // Cells of the partition with defects that the operands already had.
  ZEOSetOfPtr _InputGeometricDefects, _InputTopologicalDefects;

  ZEOListPtrZEOFace _OutputAdditionalFaces;
  ZEORawCollint _OutputAdditionalKinds;

  ZEOMapOfPtrToInt _AreaOfFace;  // positions in `_FaceAreas`, from 0
  std::vector<double> _FaceAreas;
};
