#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDPolyTessImages.h"
#include "conversion/ZEOQDPolyTessOptions.h"
#include "framework/ZEOQDPolyCrossFactory.h"

class PolyTessBodyBuilder;
class ZEOKVXTessBody;
class ZEOQDPolyBodyCheckerCleanerTopOper;
class ZEOQDPolyTessBodyDriver;

// Tessellates, copies the tessellation into a body, checks that body, and meshes again or heals where faces cross.
class ZEOQDPolyTessBodyTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyTessBodyTopExt, "PolyTessBody")

  ZEOQDPolyTessBodyTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                          ZEOQDPolyTessBodyDriver* driver);

  ZEOQDPolyTessOptions options;
  void SetAccuracyLevel(ZEOQDTessAccuracyLevel level) { _InputAccuracyLevel = level; }
  void EnableVolumeJournalMode() { _VolumeJournalMode = 1; }
  void ForceHealOnInvalidResult() { _ForceHealOnInvalidResult = 1; }
  void EnableHealingVolumeFilter(unsigned char enable = 1) { _EnableHealVolumeFilter = enable; }
  void EnableCanonicityTransfer() { _EnableCanonicityTransfer = 1; }
  void AddListOfSpecFaces(const ZEOListPtrZEOFace& faces, double sag, double angle, double step) {
    _SpecFaceGroups.push_back({faces, sag, angle, step});
    _SpecFaceGroups.back().faces.RemoveNulls();
  }
  // The faces of all groups in a record that is about to be read.
  void SetRecordedSpecFaces(const ZEOListPtrZEOIKVXObject& faces) { _RecordedSpecFaces = faces; }
  bool HasSpecFaces() const { return !_SpecFaceGroups.empty(); }
  ZEOQDPolyCrossFactory& GetCrossFactory() { return _CrossFactory; }
  // The tessellation is made for one run: a replay gives its memory back.
  void EmptyBodyCacheAfterRun() { _EmptyBodyCache = 1; }

  void AfterRun() override;
  int RunOperator() override;
  unsigned char IsPolyOperator() override { return 0; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void OptionalDefinitionOfInputs(ZEOListPtrZEOIKVXObject& objects) override;
  void OptionalDefinitionOfOutputs(ZEOListPtrZEOIKVXObject& objects) override;
  void Clear() override;
  unsigned char AuthorizeConversionToExactResult() override { return 0; }
  unsigned char IsOperatorCellTrackerCompliant() override { return 1; }

  short GetRecordVersion() const override { return 6; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  using ZEOQDPolyOperTopExt::DumpOutputExt;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;
  int CheckInputExt(ZEOKVXOutput& out) override;
  int CheckOutputExt(ZEOKVXOutput& out) override;

 protected:
  ~ZEOQDPolyTessBodyTopExt() override;

  // A whole run, traced under this name with this number.
  int RunAs(const char* label, int number);
  // Reads the geometric polyhedral body from the last check, the first or the second one. That has made a new body when
  // the domains were wrong.
  virtual void FinalizeGeoPolyBody(ZEOQDPolyBodyCheckerCleanerTopOper&, int /*checkIndex*/, ZEOBody* /*rebuilt*/) {}

  // From each topology that the run made to its source.
  const ZEOMapOfPtrToPtr& GetSources() const { return _Images.GetSources(); }

  ZEOBody& _InputBody;
  // On in the operator that makes a geometric polyhedral body: it meshes face groups by their own values, always
  // checks, and accepts what it gets.
  bool _GeoMode = false;
  unsigned char _EnableCanonicityTransfer = 0;
  static constexpr short _MeshOriVsSurfacicShell = -1;

 private:
  using FacePair = std::pair<ZEOFace*, ZEOFace*>;

  struct Check;
  struct Work;

  HRESULT InternalRun();
  HRESULT ControlSAG();
  ZEOQDPolyTessOptions::Limit GetMaxStep() const;
  ZEORef<ZEOKVXTessBody> CreateTessBody() const;
  HRESULT SetSpecFaces(ZEOKVXTessBody& tessellation) const;
  ZEOBody* Tessellate();
  void HandOver(Work& work);
  void ReportFiliation(ZEOKVXJournalList& journal, Work& work) const;
  void ReportCellTrackerFiliation(ZEOKVXJournalList& journal, Work& work) const;

  // Checks and healing. Each step may put a better body in the place of the working one.
  bool AllowsInvalidResult() const;
  bool IsCheckExpected() const;
  bool IsHealingActivated() const;
  HRESULT CheckAndRepair(Work& work);
  void Repair(Work& work);
  void RemeshCrossingFaces(Work& work);
  void chkcln_CheckBody(Work& work);
  void chkcln_ProcessAnomalies(Work& work);
  void chkcln_HealBody(Work& work);

  // A copy of the working body in which these faces are meshed so that they no longer cross; null when that changes
  // nothing.
  ZEOBody* chkcln_TessUpdate(std::vector<FacePair> pairs, Work& work);
  void SortFacePairs(std::vector<FacePair>& pairs) const;
  ZEOBody* DuplicateList(ZEOBody& body, const std::vector<ZEOCell*>& sources, ZEORef<ZEOKVXJournalList>& journal);
  ZEOBody* DuplicateListInBody(ZEOBody& body, const ZEOListPtrZEOCell& touched, ZEOKVXJournalList* journal);
  // With what is known of each pair, if anything.
  static void DumpFAPairs(const std::vector<FacePair>& pairs, const std::vector<int>& validities = {});

  void DescribeOptions(ZEOQDPolyRecord& record);
  void DescribeSpecFaces(ZEOQDPolyRecord& record);
  void CompareTopology(const ZEOBody& result) const;
  void TraceVolumeImages(ZEOBody& result) const;
  void TraceFolds(ZEOBody& result) const;

  ZEOQDPolyCrossFactory _CrossFactory;  // Goes last: all else may live in it.

  std::unique_ptr<ZEOQDPolyTessBodyDriver> _OwnDriver;  // Of a record.
  ZEOQDPolyTessBodyDriver* _Driver;                     // Null without.

  ZEOQDTessAccuracyLevel _InputAccuracyLevel = OptimizedTessAccuracy;
  unsigned char _VolumeJournalMode = 0;
  unsigned char _ForceHealOnInvalidResult = 0;
  unsigned char _EnableHealVolumeFilter = 0;
  unsigned char _EmptyBodyCache = 0;
  struct SpecFaces {
    ZEOListPtrZEOFace faces;
    double sag = 0.0, angle = 0.0, step = 0.0;
  };
  std::vector<SpecFaces> _SpecFaceGroups;
  ZEOListPtrZEOIKVXObject _RecordedSpecFaces;

  double _FinalSAG = 0.0;
  ZEOQDPolyTessImages _Images;
  std::unique_ptr<PolyTessBodyBuilder> _Builder;  // With the tessellation of the last run.
  // What became of the body: was it rebuilt by the check, meshed again, healed?
  enum Change { RebuiltVolumes, Synchronised, Healed, NbChanges };
  short _chk_array[NbChanges] = {};
};
