#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "conversion/ZEOQDPolyTessImages.h"
#include "conversion/ZEOQDPolyTessOptions.h"
#include "framework/ZEOQDPolyCrossFactory.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class PolyTessBodyBuilder;
class ZEOKVXTessBody;
class ZEOQDPolyBodyCheckerCleanerTopOper;
class ZEOQDPolyTessBodyDriver;

// Tessellates, copies the tessellation into a body, checks that body, and meshes again or heals where faces cross.
class ZEOQDPolyTessBodyTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyTessBodyTopExt, "PolyTessBody")

  ZEOQDPolyTessBodyTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                          ZEOQDPolyTessBodyDriver* driver);

  ZEOQDPolyTessOptions& GetOptions() { return _Options; }
  void SetAccuracyLevel(ZEOQDTessAccuracyLevel level) { _InputAccuracyLevel = level; }
  void EnableVolumeJournalMode() { _VolumeJournalMode = 1; }
  void ForceHealOnInvalidResult() { _ForceHealOnInvalidResult = 1; }
  void EnableHealingVolumeFilter(unsigned char enable = 1) { _EnableHealVolumeFilter = enable; }
  void EnableCanonicityTransfer() { _EnableCanonicityTransfer = 1; }
  void AddListOfSpecFaces(const ZEOListPtrZEOFace& faces, double sag, double angle, double step) {
    _SpecFaceGroups.push_back({faces, sag, angle, step});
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

  // For the operator that makes a geometric polyhedral body: it meshes face groups by their own values, always heals,
  // accepts what it gets, and reads its body from the last check. That has made a new body when its domains were wrong.
  virtual bool IsGeoPoly() const { return false; }
  virtual void ReadGeoPolyBody(ZEOQDPolyBodyCheckerCleanerTopOper&, ZEOBody*) {}

  ZEOBody& GetInputBody() const { return _InputBody; }
  unsigned char IsCanonicityTransferred() const { return _EnableCanonicityTransfer; }
  // From each topology that the run made to its source.
  const ZEOMapOfPtrToPtr& GetSources() const { return _Images.GetSources(); }

 private:
  using FacePair = std::pair<ZEOFace*, ZEOFace*>;

  struct Check;

  HRESULT InternalRun();
  HRESULT ControlSAG();
  ZEOQDPolyTessOptions::Limit GetMaxStep() const;
  ZEOBody* Tessellate();
  HRESULT SetSpecFaces(ZEOKVXTessBody& tessellation) const;

  bool AllowsInvalidResult() const;
  bool IsCheckExpected() const;
  bool IsHealingActivated() const;
  // Puts a better body in the place of an invalid one. Each body that is made goes to the working ones.
  HRESULT CheckAndRepair(ZEOBody*& body, ZEOQDPolyWorkingObjects& working);
  // The check of the new body, when that one is no worse; else null, and the body stays.
  std::unique_ptr<Check> RemeshCrossingFaces(ZEOBody*& body, const Check& before, ZEOQDPolyWorkingObjects& working);
  // Puts a new body in the place of one whose domains were wrong.
  std::unique_ptr<Check> chkcln_CheckBody(ZEOBody*& body, ZEOQDPolyWorkingObjects& working);
  void chkcln_ProcessAnomalies(ZEOBody& body, Check& check);
  // Null when it cannot be healed.
  ZEOBody* chkcln_HealBody(Check& check);

  // A copy of the body in which these faces are meshed so that they no longer cross; null when that changes nothing.
  ZEOBody* chkcln_TessUpdate(std::vector<FacePair> pairs, ZEOBody& body);
  void SortFacePairs(std::vector<FacePair>& pairs) const;
  ZEOBody* DuplicateListInBody(ZEOBody& body, const std::vector<ZEOCell*>& sources);

  void HandOver(ZEOBody& result);

  void DescribeSpecFaces(ZEOQDPolyRecord& record);
  void CompareTopology(const ZEOBody& result) const;

  ZEOQDPolyCrossFactory _CrossFactory;  // Goes last: all else may live in it.

  ZEOBody& _InputBody;
  std::unique_ptr<ZEOQDPolyTessBodyDriver> _OwnDriver;  // Of a record.
  ZEOQDPolyTessBodyDriver* _Driver;                     // Null without.

  ZEOQDPolyTessOptions _Options;
  ZEOQDTessAccuracyLevel _InputAccuracyLevel = OptimizedTessAccuracy;
  unsigned char _VolumeJournalMode = 0;
  unsigned char _ForceHealOnInvalidResult = 0;
  unsigned char _EnableHealVolumeFilter = 0;
  unsigned char _EnableCanonicityTransfer = 0;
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
  // What healing reported, null without: it goes on from what the tessellation reports.
  ZEORef<ZEOKVXJournalList> _HealingJournal;
  ZEORef<ZEOKVXJournalList> _HealingCellTrackerJournal;
  // What became of the body: was it rebuilt by the check, meshed again, healed?
  enum Change { RebuiltVolumes, Synchronised, Healed, NbChanges };
  short _chk_array[NbChanges] = {};
};
