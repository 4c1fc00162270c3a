/*
 * Fills closed wires that lie on a plane, or within tolerance of it, with faces of a polyhedral
 * shell. The run projects the wires first if one is off the plane or the clash mode asks for it,
 * then hands either the projected or the given wires to a planar partition, whose faces become the
 * result. The projection keeps a journal of its own, which joins the operator's journal only if
 * the projected wires are used. Options have to be set before the run, and the number of crossings
 * is read after it. Creation functions and a loader for recorded operators follow at the end.
 */
#include "public/ZEOQDPolyShellFromClosedWireTopOper.h"

#include <algorithm>
#include <map>
#include <set>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyPlanarPartitionTopOper.h"
#include "public/ZEOQDPolyPlanarProjectionTopOper.h"

class ZEOQDPolyShellFromClosedWireTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyShellFromClosedWireTopExt, "PolyShellFromClosedWire")

  struct Options {
    // If set, the partition runs in another face selection mode, and edges shared by an even
    // number of wires stay in place.
    bool keepsAllFaces = false;
    // With 0, wires are projected only if they are off the plane. From 1 on they are projected at
    // once. Crossings are an error up to 1; with 2, the projected wires are used if there are
    // crossings, and with 3 in any case.
    int clashMode = 0;
    // Decides whether the input bodies count as read or as changed, and with that whether the
    // partition may keep their edges.
    bool createsWires = true;

    void DescribeRecord(ZEOQDPolyRecord& record);
  };

  ZEOQDPolyShellFromClosedWireTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData,
                                     const ZEOListPtrZEOBody& wires, ZEOPlane& plane)
      : ZEOQDPolyOperTopExt(factory, topData), _Wires(wires), _Plane(plane) {
    EnablePlanarModeling();
    SetReferencePlanarSurface(plane);
  }

  int RunOperator() override;
  // Resets the count too, so that a run without a projection doesn't show the crossings of the run
  // before.
  void Clear() override {
    nbCrossings = 0;
    ZEOQDPolyOperTopExt::Clear();
  }
  void RequireDefinitionOfInputAndOutputObjects() override {
    // The loader looks for the wires in the list chosen here, so both have to follow the same
    // option.
    for (ZEOBody* wire : _Wires) AddInputBody(wire, options.createsWires ? ZEOReadInput : ZEOChangedInput);
    AddInputObject(&_Plane, ZEOReadInput);
  }
  void DescribeRecord(ZEOQDPolyRecord& record) override { options.DescribeRecord(record); }
  void DumpExt(ZEOKVXOutput& out) override;

  Options options;
  // Events found by the last projection, not places: one merged vertex and two split edges give 3.
  int nbCrossings = 0;

 private:
  bool AreWiresOnPlane() const;
  HRESULT ProjectWires(bool areOnPlane, ZEOBody*& projected, ZEOQDPolyWorkingObjects& working);
  ZEOListPtrZEOCell FindDividedEdges(const ZEOKVXJournalList& ofProjection) const;
  void RemoveCommonPieces(ZEOBody& wires, ZEOKVXJournalList& journal) const;
  ZEOBody* GatherWires(ZEOQDPolyWorkingObjects& working);
  HRESULT FillWires(ZEOBody& wires, bool keepsEdges);

  // Entries may be null, so loops over this list have to test each body.
  const ZEOListPtrZEOBody _Wires;
  ZEOPlane& _Plane;
};

using Ext = ZEOQDPolyShellFromClosedWireTopExt;

// RunOperator also compares with this to recognize an error that already shows the crossings.
static constexpr const char* WiresCross = "TopOpInShellFromClosedWireOperator_ERR_6880";

// Wires that cross in the plane can't be filled. If crossings haven't been searched for before, they are counted then.
int Ext::RunOperator() {
  Clear();
  ZEOQDPolyWorkingObjects working;
  const bool areOnPlane = AreWiresOnPlane();
  const bool isProjected = !areOnPlane || options.clashMode >= 1;
  ZEOBody* projected = nullptr;
  if (isProjected && ProjectWires(areOnPlane, projected, working) < 0) return E_FAIL;

  // Null after a successful projection means that the input wires are used, in one body.
  ZEOBody* wires = projected ? projected : GatherWires(working);
  if (!wires) return E_FAIL;
  // Projected wires belong to this run, so their edges can go into the shell. Edges of the input
  // can do so only if the input may change.
  const HRESULT result = FillWires(*wires, projected || !options.createsWires);
  if (result < 0 && !isProjected && !HasBeenInterrupted()) {
    // An error that shows where the wires cross is kept.
    if (GetPendingError() && GetPendingError()->GetMsgId() != WiresCross) SetPendingError(nullptr);
    // Here the wires are on the plane and the clash mode is below 1, so this can't yield wires to
    // use. It runs for the count and for the error that shows the divided edges, and its return
    // code doesn't matter, since the run has failed already.
    ProjectWires(areOnPlane, projected, working);
    Fail("TopOpInCloseInvalidOpening", "ZEOTopologicalOperators");
  }
  return result;
}

bool Ext::AreWiresOnPlane() const {
  for (const ZEOBody* wire : _Wires) {
    // One curve off the plane is enough to have all wires projected.
    if (wire && CheckBodyCurvesOnReferenceSurface(*wire, _Plane, 0) < 0) return false;
  }
  return true;
}

// `projected` stays null if the input wires are good as they are.
HRESULT Ext::ProjectWires(bool areOnPlane, ZEOBody*& projected, ZEOQDPolyWorkingObjects& working) {
  // A separate journal leads from the input edges straight to their images in the projection,
  // which FindDividedEdges and RemoveCommonPieces rely on.
  const ZEORef<ZEOKVXJournalList> journal(new ZEOKVXJournalList(GetSoftwareConfiguration()));
  ZEOQDPolySubOperator projection(ZEOTopData(GetSoftwareConfiguration(), journal.Get()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarProjectionTopOper(&_PolyFactory, topData, _Wires, &_Plane);
  });
  if (!projection) return E_FAIL;
  // The distances are only read below if a wire is off the plane, so they are only computed then.
  projection->SetDistComputation(!areOnPlane);
  projection->EnablePlanarModeling();
  projection->SetOptimizerMode(options.clashMode == 3);
  projection->EnableEventsCounter();
  if (!options.createsWires) projection->EnableModificationJournalType();
  // Takes the first half of the progress range; the partition in FillWires takes the second.
  if (RunSubOperator(projection, 0.0, 50.0) != S_OK) return E_FAIL;

  nbCrossings = projection->GetNbMergedVertices() + projection->GetNbMergedEdges() + projection->GetNbSplitEdges();
  if (nbCrossings > 0 && options.clashMode <= 1) {
    return Fail(WiresCross, FindDividedEdges(*journal), "ZEOTopologicalOperators");
  }
  if (!areOnPlane) {
    ZEOListPtrZEODomain domains;
    ZEORawColldouble distances;
    projection->GetResultDomainsAndDistances(domains, distances);
    // Projection hides how far away a wire was. Small gaps are accepted, but a wire farther off
    // than the length tolerance is refused.
    for (const double distance : distances) {
      if (distance > _Tolerance.ResolutionForLengthTest()) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
    }
  }
  // On the plane, mode 1 without crossings only checks, and so does mode 2. Mode 2 with 3
  // crossings uses the projected wires, as does a wire off the plane in any mode.
  const bool isBetter = !areOnPlane || options.clashMode == 3 || (options.clashMode == 2 && nbCrossings > 0);
  if (!isBetter) return S_OK;
  // Without merged edges, no two wires share an edge of the result, so there is nothing to cancel.
  if (projection->GetNbMergedEdges() > 0 && !options.keepsAllFaces) {
    RemoveCommonPieces(*projection.GetResult(), *journal);
    if (projection.GetResult()->GetNbDomains() == 0) return Fail(WiresCross, "ZEOTopologicalOperators");
  }
  // Comes after the checks: if the input wires are used after all, the operator's journal must not
  // lead to projected edges.
  InsertJournalOf(projection);
  projected = working.Add(projection.TakeResult());
  return S_OK;
}

ZEOListPtrZEOCell Ext::FindDividedEdges(const ZEOKVXJournalList& ofProjection) const {
  ZEOListPtrZEOCell divided;
  for (const ZEOBody* wire : _Wires) {
    for (ZEOCell* edge : wire ? wire->GetCells(1) : ZEOListPtrZEOCell()) {
      // An edge with two or more images was cut by another wire or by its own.
      if (ofProjection.GetLasts(*edge).Size() > 1) divided.Append(edge);
    }
  }
  return divided;
}

// Removes edges along which an even number of wires run, since the same face or hole lies on both sides. A wire that
// was drawn twice counts once.
void Ext::RemoveCommonPieces(ZEOBody& wires, ZEOKVXJournalList& journal) const {
  using Counts = std::map<const ZEOGeometry*, int>;  // how often wires run along an edge of the result
  Counts ofAll;
  // Holds the counts of whole wires. The map is sorted by image, so two wires over the same edges
  // compare equal whatever their order or starting edge.
  std::set<Counts> drawn;
  for (const ZEOBody* body : _Wires) {
    for (const ZEODomain* wire : body ? body->GetDomains(1) : ZEOListPtrZEODomain()) {
      Counts ofWire;
      for (const ZEOCell* edge : wire->GetCells(1)) {
        for (const ZEOGeometry* image : journal.GetLasts(*edge)) ++ofWire[image];
      }
      // If wires A and B both run along an edge, it counts 2 and goes. A second copy of A is
      // skipped here; otherwise the count would be 3 and the edge would stay.
      if (!drawn.insert(ofWire).second) continue;
      for (const auto& [image, count] : ofWire) ofAll[image] += count;
    }
  }
  for (ZEODomain* piece : wires.GetDomains(1)) {
    // The first edge speaks for the whole piece. An edge without an entry counts 0 and is removed
    // as well.
    if (ofAll[piece->GetCell(1)] % 2 == 1) continue;
    // Reported while the piece still belongs to the body and its cells can be listed.
    journal.ReportDeletion(ZEOListPtrZEOGeometry(piece->GetCells(1)));
    wires.RemoveDomain(*piece, 1);
  }
}

ZEOBody* Ext::GatherWires(ZEOQDPolyWorkingObjects& working) {
  // A single body is passed on as it is, not copied. RunOperator checks for null.
  if (_Wires.Size() <= 1) return _Wires.Get(1);
  ZEOBody* gathered = working.Add(_PolyFactory.CreateBody());
  for (const ZEOBody* wire : _Wires) {
    if (!wire) continue;
    for (ZEODomain* domain : wire->GetDomains(1)) gathered->AddDomain(*domain);
  }
  return gathered;
}

// Fails if the same face lies on both sides of a wire, or none on either side.
HRESULT Ext::FillWires(ZEOBody& wires, bool keepsEdges) {
  ZEOQDPolySubOperator partition(MakeChildTopData(), [&](ZEOTopData* topData) {
    return ZEOCreatePolyPlanarPartitionTopOper(&_PolyFactory, topData, &wires, &_Plane);
  });
  if (!partition) return E_FAIL;
  partition->SetPartitionOrientation(1);
  partition->SetFaceSelectionMode(options.keepsAllFaces ? 0 : 2);
  if (keepsEdges) partition->EnableKeepEdges();
  if (RunSubOperator(partition, 50.0, 100.0) != S_OK) return E_FAIL;
  for (ZEODomain* domain : wires.GetDomains(1)) {
    ZEOFace *left = nullptr, *right = nullptr;
    // Asked before the result is taken from the partition below. Two null faces also compare
    // equal, so a wire without any face fails too.
    partition->RetrieveFinalFacesFromInputWire(static_cast<ZEOWire&>(*domain), left, right);
    if (left == right) return Fail("TopOpInCloseInvalidOpening", "ZEOTopologicalOperators");
  }
  InsertJournalOf(partition);
  // Comes once the journals of the projection and of the partition are both in.
  if (ZEOKVXJournalList* journal = GetWorkingJournal()) journal->Tass();
  SetResult(partition.TakeResult());
  return S_OK;
}

// In older records, the shell took over the edges of the wires.
void Ext::Options::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 3);
  record.Short("KeepAllFaces", keepsAllFaces, 2);
  record.Short("InputClashMode", clashMode, 3);
  // A record of version 2 has no field for this, so the value set here stays. It must be set
  // before the field is described.
  if (record.GetVersion() < 3) createsWires = false;
  record.Short("WiresModeCreation", createsWires, 3);
}

void Ext::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 38, "#     ZEOQDPolyShellFromClosedWire      ", GetSoftwareConfiguration());
  for (int rank = 1; rank <= _Wires.Size(); ++rank) {
    out << "  * WireBody " << rank << " = " << ZEOQDPolyNameAndTag{_Wires[rank]} << "\n";
  }
  out << "  * Plane "
      << " = " << ZEOQDPolyNameAndTag{&_Plane} << "\n";
  out << " _KeepAllFaces = " << ZEOQDPolyTrueFalse(options.keepsAllFaces) << "\n";
  out << " InputClashMode = " << options.clashMode << "\n";
  out << " _WiresModeCreation = " << ZEOQDPolyTrueFalse(options.createsWires) << "\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyShellFromClosedWireTopOper)

void ZEOQDPolyShellFromClosedWireTopOper::SetKeepAllFaces(unsigned char on) {
  GetExtension().options.keepsAllFaces = on;
}
void ZEOQDPolyShellFromClosedWireTopOper::SetInputClashMode(int mode) { GetExtension().options.clashMode = mode; }
void ZEOQDPolyShellFromClosedWireTopOper::SetWiresCreationMode(unsigned char on) {
  GetExtension().options.createsWires = on;
}
// After a successful run with clash mode 0 and wires on the plane, 0 means that crossings weren't
// searched for.
int ZEOQDPolyShellFromClosedWireTopOper::GetNbAutoCrossing() const { return GetExtension().nbCrossings; }

ZEOQDPolyShellFromClosedWireTopOper* ZEOCreatePolyShellFromClosedWireTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData, ZEOBody& wire,
                                                                             ZEOPlane& plane) {
  return ZEOCreatePolyShellFromClosedWireTopOper(factory, topData, ZEOListPtrZEOBody{&wire}, plane);
}
ZEOQDPolyShellFromClosedWireTopOper* ZEOCreatePolyShellFromClosedWireTopOper(ZEOGeoFactory* factory,
                                                                             ZEOTopData* topData,
                                                                             const ZEOListPtrZEOBody& wires,
                                                                             ZEOPlane& plane) {
  // Null entries pass, but one body that isn't polyhedral makes the creation fail with null.
  if (std::ranges::any_of(wires, [](const ZEOBody* body) { return body && !ZEOQDPolyArePolyhedral(body); })) {
    return nullptr;
  }
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyShellFromClosedWireTopOper>(factory, topData, wires, plane);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyShellFromClosedWire(ZEOKVXStream& stream, short level,
                                                                            short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  Ext::Options options;
  // The options are needed before the operator exists, since they tell which list holds the wires.
  if (!loader.PeekFields(options)) return nullptr;
  const auto wires = loader.Select<ZEOBody>(options.createsWires ? loader.GetReadInputs() : loader.GetChangedInputs());
  // The plane is a read input in either mode. It may share the list with the wires, so it is
  // picked by type.
  const auto planes = loader.Select<ZEOPlane>(loader.GetReadInputs());
  if (wires.Size() == 0 || planes.Size() != 1) return nullptr;
  return loader.Finish(
      ZEOCreatePolyShellFromClosedWireTopOper(loader.GetFactory(), &loader.GetTopData(), wires, *planes[1]));
}
