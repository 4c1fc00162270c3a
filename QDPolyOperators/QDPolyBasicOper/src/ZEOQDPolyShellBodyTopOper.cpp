/*
 * Builds a body of shells from polyhedral faces in one of three modes: loose faces are grouped,
 * given faces of a body are kept, or they are removed and the others stay. The mode follows from
 * the presence of a body and the keep flag. The creators refuse input that isn't polyhedral;
 * RunOperator then extracts the cells, sets the result and fills the journal. For replay, body and
 * faces are declared as inputs and the orientations are recorded as data.
 */
#include "public/ZEOQDPolyShellBodyTopOper.h"

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyBodyServices/ZEOQDPolyBodyExtractCells.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyExtractionTools.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"

class ZEOQDPolyShellBodyTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyShellBodyTopExt, "PolyShellBody")

  ZEOQDPolyShellBodyTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody* body,
                           const ZEOListPtrZEOFace& faces, unsigned char keep, const ZEORawCollint& orientations = {});

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;

 private:
  void FillJournal(ZEOKVXJournalList& journal, const ZEOBody& result) const;

  ZEOBody* const _Body;  // null for loose faces
  const ZEOListPtrZEOCell _Faces;
  // Zero removes _Faces from _Body and therefore needs a body; another value builds the result
  // from _Faces.
  const unsigned char _Keep;
  ZEORawCollint _Orientations;  // of loose faces, if the caller gave them
};

ZEOQDPolyShellBodyTopExt::ZEOQDPolyShellBodyTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody* body,
                                                   const ZEOListPtrZEOFace& faces, unsigned char keep,
                                                   const ZEORawCollint& orientations)
    : ZEOQDPolyOperTopExt(factory, topData), _Body(body), _Faces(faces), _Keep(keep), _Orientations(orientations) {}

int ZEOQDPolyShellBodyTopExt::RunOperator() {
  Clear();
  // Faces of a body take their orientations from it, while loose ones use the caller's list, which
  // may be empty. In the keeping mode extract receives the address of this local, so it must be
  // declared before extract.
  const ZEORawCollint orientations = _Body ? ZEOQDPolyGetOrientationsInBody(_Faces, *_Body) : _Orientations;
  ZEOQDPolyBodyExtractCells extract =
      _Keep ? ZEOQDPolyBodyExtractCells(_PolyFactory, _Faces, &orientations, GetSoftwareConfiguration())
            : ZEOQDPolyBodyExtractCells(_PolyFactory, *_Body, _Faces, GetSoftwareConfiguration());
  extract.SetLowDimensionOfResultDomains(2);
  ZEOBody* result = nullptr;
  if (extract.Run(result) < 0) return E_FAIL;

  // A null result isn't a failure: it is set as it is, and the journal stays unfilled.
  SetResult(result);
  ZEOKVXJournalList* journal = GetWorkingJournal();
  if (result && journal) FillJournal(*journal, *result);
  return S_OK;
}

// Only the border edges of the kept faces are reported, those used once. Take two neighbouring
// faces of a closed box: their common edge has 2 uses and is skipped. The other 6 edges have 1 use
// but bound two faces in the box, so each is reported as created from its face. An edge that was
// already a border in the body is reported as kept.
void ZEOQDPolyShellBodyTopExt::FillJournal(ZEOKVXJournalList& journal, const ZEOBody& result) const {
  if (!_Keep) return ZEOQDPolyReportRemovedCells(journal, _Faces, *_Body, result);
  for (ZEOCell* face : _Faces) _Body ? journal.ReportKeeping(face) : journal.ReportCreation({}, face);
  for (const ZEOQDPolyBoundingCell& edge : ZEOQDPolyGetBoundingCells(_Faces)) {
    if (edge.nbUses != 1) continue;
    if (!_Body) {
      journal.ReportCreation({}, edge.cell);
    } else if (ZEOQDPolyGetBoundedCells(*edge.cell, *_Body).Size() == 1) {
      journal.ReportKeeping(edge.cell);
    } else {
      journal.ReportCreation({edge.bounded}, edge.cell);
    }
  }
}

// The loader derives the mode from the kind of input as which the body is declared.
void ZEOQDPolyShellBodyTopExt::RequireDefinitionOfInputAndOutputObjects() {
  if (_Body) AddInputBody(_Body, _Keep ? ZEOReadInput : ZEOChangedInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(_Faces), ZEOReadInput);
}

void ZEOQDPolyShellBodyTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyShellBody     ", GetSoftwareConfiguration());
  if (!_Body) {
    out << "  ADD Faces ...\n ... and group them into Shells under a ZEOBody! \n";
  } else if (_Keep) {
    out << "  KEEP Faces from an Input body = " << ZEOQDPolyNameAndTag{_Body}
        << " ... and group them into Shells under a ZEOBody!\n";
  } else {
    out << "  REMOVE Faces from an Input body = " << ZEOQDPolyNameAndTag{_Body}
        << " ... and group the other ones into Shells under a ZEOBody!\n";
  }
  for (int rank = 1; rank <= _Faces.Size(); ++rank) {
    out << "  * Spec Face [" << kvxsetw(2) << rank << "] = " << ZEOQDPolyNameAndTag{_Faces[rank]};
    // The orientations run parallel to the faces: one for each face, in the same order.
    if (_Orientations.Size() > 0) out << " with Spec Ori = " << kvxsetw(2) << _Orientations.Get(rank);
    out << "\n";
  }
  out << "\n";
}

// The body, the faces and the mode aren't described here, as the loader recovers them from the
// declared inputs.
void ZEOQDPolyShellBodyTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 1);
  int nbOrientations = _Orientations.Size();
  record.Long("", nbOrientations);
  record.Longs("", nbOrientations, _Orientations);
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyShellBodyTopOper)

ZEOQDPolyShellBodyTopOper* ZEOCreatePolyShellBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                         const ZEOListPtrZEOFace& faces,
                                                         const ZEORawCollint* orientations) {
  if (!ZEOQDPolyArePolyhedral(faces)) return nullptr;
  // Loose faces can only be kept, since removal reads the body. The typed variables pass the null
  // pointer and the flag on with the types that the constructor declares.
  ZEOBody* noBody = nullptr;
  const unsigned char keep = 1;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyShellBodyTopOper>(factory, topData, noBody, faces, keep,
                                                               orientations ? *orientations : ZEORawCollint());
}

// No orientations are taken here, because RunOperator gets them from the body.
ZEOQDPolyShellBodyTopOper* ZEOCreatePolyShellBodyTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body,
                                                         const ZEOListPtrZEOFace& faces, unsigned char keep) {
  if (!ZEOQDPolyArePolyhedral(body, faces)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyShellBodyTopOper>(factory, topData, body, faces, keep);
}

// The kind of input as which the body was recorded determines the mode. Without a body, the faces were loose.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyShellBody(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  // Removal declares the body as the one changed input, which gives 0 here. Keeping and loose
  // faces declare no changed input, which gives 1, and the body is then sought among the read
  // inputs.
  const unsigned char keep = loader.GetChangedInputs().Size() != 1;
  const ZEOListPtrZEOIKVXObject& inputs = keep ? loader.GetReadInputs() : loader.GetChangedInputs();
  ZEOBody* body = loader.Select<ZEOBody>(inputs).Get(1);
  const ZEOListPtrZEOFace faces = loader.Select<ZEOFace>(loader.GetReadInputs());
  // The orientations of loose faces aren't passed on, since they belong to the data that
  // DescribeRecord handles.
  return loader.Finish(body
                           ? ZEOCreatePolyShellBodyTopOper(loader.GetFactory(), &loader.GetTopData(), body, faces, keep)
                           : ZEOCreatePolyShellBodyTopOper(loader.GetFactory(), &loader.GetTopData(), faces, nullptr));
}
