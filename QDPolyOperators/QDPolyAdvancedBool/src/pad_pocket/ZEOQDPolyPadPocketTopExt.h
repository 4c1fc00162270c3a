#pragma once

#include <array>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDModelInterfaces/ZEOOperatorOptions.h"
#include "ZEOQDPolyPadPocketSelection.h"
#include "framework/ZEOQDPolyWorkingObjects.h"

class ZEOMathPlane;
class ZEOVolumePartitionBodyToolKit;

// Extrudes the profile, through the whole body where a limit ends at matter. The body and the extruded profile then
// divide each other. The pieces within the limits are selected, and combined with the body.
class ZEOQDPolyPadPocketTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyPadPocketTopExt, "PolyPadPocket")
  static constexpr short DefaultLevel = 11099;

  struct Limit {
    enum UpTo { Offset = 0, Next = 1, Last = 2, Target = 3 };  // next and last against the direction are negative

    int upTo = Offset;
    double offset = 0.0;
    bool isReferenceForNext = false;
    ZEOBody* target = nullptr;  // set if and only if it is the limit

    bool IsAlongAxis() const { return upTo != Offset && upTo != Target; }
    bool IsNext() const { return upTo == Next || upTo == -Next; }
  };
  struct Options {
    ZEOMathDirection direction;
    std::array<Limit, 2> limits;
    ZEODynBooleanType type = ZEOBoolRemoval;
    bool mayReverse = false;
    bool usesComplement = false;
    bool wantsIntermediate = false;
    ZEORef<ZEOKVXJournalList> intermediateJournal;
    ZEORef<ZEOKVXJournalList> complementaryJournal;
  };
  Options options;

  ZEOQDPolyPadPocketTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body, ZEOBody& profile,
                           ZEOBody* const targets[2], const ZEOMathDirection& direction);

  void SetLimit(int rank, const Limit& limit);
  void SetOffset(int rank, double offset, bool isReferenceForNext);

  ZEOBody* TakeIntermediateResult() { return _Held.Release(std::exchange(_IntermediateResult, nullptr)); }
  bool IsDirectionReversed() const { return _DirectionReversed; }
  bool IsResultInvariant() const { return _ResultInvariant; }

  int RunOperator() override;
  void Clear() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  short GetRecordVersion() const override { return 2; }
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

  int CheckOutputExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override;
  void WriteOutputExt(ZEOKVXStream& stream) override;
  unsigned char ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) override;

 private:
  // The bodies from which both attempts start. The journals describe how they were made from the caller's bodies.
  struct Operands {
    ZEOBody* body = nullptr;
    ZEOBody* profile = nullptr;
    ZEORef<ZEOKVXJournalList> bodyJournal, profileJournal;
    std::vector<const ZEOBody*> workingProfiles;  // made on the way to the profile, including it
    double before = 0.0, behind = 0.0;            // the offsets at which the profile has passed the body
  };
  // The body and the extruded profile, as pieces that touch.
  struct Division {
    ZEOBody* body = nullptr;
    ZEORef<ZEOKVXJournalList> journal;
    ZEOListPtrZEOCell ofBodyOnly;
    std::vector<ZEOQDPolyPadPocketSelection::Piece> common, touching, apart;  // the last two belong to the profile only
  };

  struct Choice {
    ZEOListPtrZEOCell kept, rejected;
    bool isUncut = false;  // nothing is kept, as the extrusion passes the body from end to end
  };

  ZEOMathDirection GetWorkingDirection() const { return _DirectionReversed ? -options.direction : options.direction; }
  ZEOTopData MakeReportingTopData() const;
  // `start` and `end` are percentages of the attempt.
  HRESULT RunStep(ZEOQDPolySubOperatorBase& step, double start, double end);
  void ForgetIntermediate();
  HRESULT Compute(ZEOQDPolyWorkingObjects& working, ZEOBody*& result);

  HRESULT PrepareOperands(ZEOQDPolyWorkingObjects& working, Operands& operands);
  ZEOBody* Convert(ZEOQDPolyWorkingObjects& working, ZEOBody& exact, ZEOKVXJournal::Type type,
                   ZEOKVXJournalList& journal);
  ZEOBody* FillWires(ZEOQDPolyWorkingObjects& working, ZEOBody& wires, ZEOKVXJournalList& journal);
  ZEOBody* FillOutlines(ZEOQDPolyWorkingObjects& working, ZEOBody& wires, ZEOKVXJournalList& journal);
  ZEOBody* ComputeComplement(ZEOQDPolyWorkingObjects& working, ZEOBody& profile, ZEOKVXJournalList& journal);
  ZEOBody* MakeRectangle(ZEOQDPolyWorkingObjects& working, const ZEOMathPlane& plane);

  HRESULT Attempt(const Operands& operands, ZEOBody*& result);
  HRESULT Extrude(ZEOQDPolyWorkingObjects& working, const Operands& operands, ZEOQDPolyExtrudedProfile& extruded,
                  ZEOKVXJournalList& journal);
  void ExplainExtrusion(const ZEOBody& profile, const ZEOKVXJournalList& journal, ZEOQDPolyExtrudedProfile& extruded);
  HRESULT Divide(ZEOQDPolyWorkingObjects& working, const Operands& operands, const ZEOQDPolyExtrudedProfile& extruded,
                 Division& division);
  void SortPieces(const Operands& operands, const ZEOQDPolyExtrudedProfile& extruded, Division& division) const;
  Choice SelectVolumes(const ZEOQDPolyExtrudedProfile& extruded, const Division& division);
  void ReportIntermediate(const ZEOQDPolyExtrudedProfile& extruded, const Division& division,
                          const ZEOListPtrZEOFace& lostFaces, ZEOKVXJournalList& journal) const;
  HRESULT Combine(const ZEOKVXJournalList& intermediateJournal, ZEOBody*& result);
  ZEOBody* Assemble(const ZEOVolumePartitionBodyToolKit& kit, const ZEOQDPolyExtrudedProfile& extruded,
                    const Division& division, const ZEOListPtrZEOCell& chosen,
                    const ZEOKVXJournalList& intermediateJournal);
  void ReportAssembly(const ZEOBody& result, const ZEOQDPolyExtrudedProfile& extruded, const Division& division,
                      const ZEOListPtrZEOFace& lostFaces, ZEOKVXJournalList& journal) const;

  bool CheckJournal(const char* name, ZEOKVXJournalList* journal, ZEOBody* result, const ZEOListPtrZEOBody& inputs,
                    ZEOTopCheckJournalType type) const;
  static void DescribeOutput(ZEOQDPolyRecord& record, ZEOBody*& intermediate);
  bool CompareIntermediate(ZEOBody* reference, ZEOKVXOutput& out) const;

  ZEOBody& _VolumeBody;
  ZEOBody& _ProfileBody;

  // The state after the last run.
  ZEOQDPolyWorkingObjects _Held;  // the intermediate body until the caller takes it
  ZEOBody* _IntermediateResult = nullptr;
  bool _DirectionReversed = false;
  bool _ResultInvariant = false;
};
