/*
 * Checks a body in up to three steps: its topology, its polyhedral image, and clashes between its
 * faces. RunOperator clears earlier results and takes the steps in that order, with the level and
 * the compare mode deciding how far it goes. Each step stores a status and appends its anomalies
 * to shared lists, and the first two also set the validity flag. The mesh step uses a given image
 * or makes one, then leads anomalies back to cells of the body. The remaining code records inputs
 * and compares results with a reference.
 */
#include "ZEOQDPolyBodyCheckerExt.h"

#include <algorithm>
#include <atomic>
#include <memory>

#include "QDPolyBodyServices/ZEOQDPolyIsZEOBodyReady.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeoPolyCurve.h"
#include "ZEOGeometricObjects/ZEOGeoPolySurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralBodyOperators/ZEOHybClashBodyChecker.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyObjects/ZEOQDPolyCheckUp.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyObjects/ZEOQDPolyVars.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyVersioningHelp.h"
#include "conversion/ZEOQDPolyBodyAdapter.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyTransaction.h"

namespace {

// The possible statuses of each check.
constexpr int NotRun = -1;
constexpr const char* TopoNames[] = {"OK", "KO", "Fail"};
enum TopoStatus { TopoOK, TopoKO, TopoFail };
// The result of ZEOQDPolyIsZEOBodyReady::Run is stored as one of these values without conversion,
// and WriteOutputExt saves the numbers. Reordering them would break both uses, and the names must
// keep the same order.
constexpr const char* ReadyNames[] = {"OK", "KO", "FailAdapter", "FailChecker", "NoPolyBody", "Inactif"};
enum ReadyStatus { ReadyOK, ReadyKO, FailAdapter, FailChecker, NoPolyBody, Inactif };
constexpr const char* ClashNames[] = {"OK", "KO", "Fail", "Useless"};
enum ClashStatus { ClashOK, ClashKO, ClashFail, Useless };

// N comes from the array, so the range test follows when a name is added. A status outside it,
// such as -1 for a check that didn't run, gives "Unknown".
template <std::size_t N>
const char* GetName(const char* const (&names)[N], int status) {
  return status >= 0 && status < static_cast<int>(N) ? names[status] : "Unknown";
}

constexpr int FoundByChecker = 1;  // type of the checker's own anomalies

// Number of runs in the process. Dumps and saved files are numbered by it.
std::atomic<int> NbRuns = 0;

}  // namespace

// The same calls write and read a record, so their order and labels are part of the format. The
// number after a field is the record version that brought it in; a new field needs a higher one,
// also in GetRecordVersion.
void ZEOQDPolyBodyCheckerExt::Inputs::DescribeRecord(ZEOQDPolyRecord& record) {
  unsigned char type = 'B';
  record.UnsignedChar("Type", type);
  if (type != 'B') {
    ZEOKVXOutput::GetOut() << "Error: Unknown object type '" << static_cast<char>(type) << "'.\n";
    return record.Require(false);
  }
  record.Object("_Body", body);
  record.Boolean("_FreezeMode", freezeMode, 2);
  record.Long("_CheckerLevel", level, 3);
  // Version 5 held the compare mode as a boolean. A true becomes 2, the mode that also looks for
  // clashes, and a false becomes 0.
  if (record.GetVersion() == 5) {
    bool compares = false;
    record.Boolean("_CompareMode", compares, 5);
    compareMode = compares ? 2 : 0;
  }
  record.Long("_CompareMode", compareMode, 6);
  bool hasObject = geoPolyBody != nullptr;
  record.Boolean("yaGeoPB", hasObject, 7);
  if (hasObject) record.Object("_GeoPolyBody", geoPolyBody, 7);
  // Recorded apart from the pointer because a caller may set a null image. PreparePolyBody then
  // doesn't let the adapter create one.
  record.Boolean("_yaGeoPolyBody", hasGeoPolyBody, 8);
  record.TopData(topData);
}

ZEOQDPolyBodyCheckerExt::ZEOQDPolyBodyCheckerExt(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration& configuration,
                                                 ZEOBody& body)
    : ZEOQDPolyOperGeoExt(factory, configuration) {
  _Inputs.body = &body;
  _Inputs.topData = ZEOTopData(&configuration);
  const int asked = ZEOQDPolyVars::qdpolychkcmp;
  if (asked == 1 || asked == 2) _Inputs.compareMode = asked;
}

ZEOQDPolyBodyCheckerExt::~ZEOQDPolyBodyCheckerExt() { Clear(); }

// Resets the results only. The inputs, the given image and its map stay, so the operator can run
// again. The destructor relies on this call to release the anomalies in both lists.
void ZEOQDPolyBodyCheckerExt::Clear() {
  _IsValid = 1;
  _StatusTopo = _StatusICBR = _StatusCBSI = NotRun;
  ZEOQDPolyAnomaly::ReleaseList(_Errors);
  ZEOQDPolyAnomaly::ReleaseList(_Warnings);
  _PolyBody.Reset();
}

// Shares ownership of the image but keeps a bare pointer to the map, which must therefore live
// until the run has copied it.
void ZEOQDPolyBodyCheckerExt::SetPolyBody(ZEOPolyBody* polyBody, const ZEOMapOfPtrToPtr* map) {
  _GivenPolyBody = ZEORef<ZEOPolyBody>::Share(polyBody);
  _Map = map;
}

// Keeps bare pointers, so the image and the map must both outlive the run. A non-null image set
// here goes before one from SetPolyBody. Both methods write _Map, so the later call decides the
// map.
void ZEOQDPolyBodyCheckerExt::SetGeoPolyBody(ZEOGeoPolyBody* polyBody, const ZEOMapOfPtrToPtr* map) {
  _Inputs.geoPolyBody = polyBody;
  _Inputs.hasGeoPolyBody = true;
  _Map = map;
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyBodyCheckerExt::RunOperator() {
  Clear();
  // The atomic increment gives concurrent runs different numbers. The first run of the process
  // gets 1.
  _RunNumber = ++NbRuns;
  CheckTopo();
  if (_StatusTopo == TopoOK || _Inputs.compareMode > 0) CheckMeshes();
  // Compare mode 2 looks for clashes whatever the level and the topology. With modes 0 and 1 only
  // level Autocheck gets here, and CheckClashes still turns back when the topology is bad.
  if (_Inputs.level == ZEOQDPolyBodyChecker::Autocheck || _Inputs.compareMode > 1) {
    CheckClashes();
    if (_Inputs.compareMode > 0) {
      QDPOLYTRA("_CompareMode active, not returning after ZEOHybClashBodyChecker : _StatusCBSI == %d _IsValid == %s\n",
                _StatusCBSI, ZEOQDPolyTrueFalse(_IsValid));
    }
  }
  QDPOLYTRA(
      "ZEOQDPolyBodyCheckerExt::CompareResults _nbrun %d _StatusTopo %s _StatusICBR %s _StatusCBSI %s _IsValid %s\n",
      _RunNumber, GetName(TopoNames, _StatusTopo), GetName(ReadyNames, _StatusICBR), GetName(ClashNames, _StatusCBSI),
      ZEOQDPolyTrueFalse(_IsValid));
  return _StatusTopo == TopoOK && _StatusICBR == ReadyOK && _IsValid ? 0 : 1;
}

void ZEOQDPolyBodyCheckerExt::CheckTopo() {
  const ZEOQDPolyTransaction trace("QDPolyBodyCheckerCheckTopo");
  const HRESULT answer =
      ZEOQDPolyCheckUp::CheckTopo(_Inputs.body, _Inputs.freezeMode, _Configuration.Get(), _Errors, _Warnings, 0);
  // A negative answer means that the check itself failed, and it goes before any errors found.
  // Otherwise the size of the list decides, which works because Clear has emptied it and no other
  // step has appended yet.
  _StatusTopo = answer < 0 ? TopoFail : _Errors.Size() > 0 ? TopoKO : TopoOK;
  // This sets the flag both ways, so it must stay ahead of the mesh step, which only lowers it.
  _IsValid = _StatusTopo == TopoOK;
  if (_StatusTopo == TopoOK) QDPOLYTRA("ZEOQDPolyBodyCheckerExt::RunOperator CheckTopo OK\n");
  if (_StatusTopo == TopoKO) QDPOLYTRA(0, "ZEOQDPolyBodyCheckerExt::RunOperator CheckTopo KO\n");
  if (_StatusTopo == TopoFail) QDPOLYTRA(0, "ZEOQDPolyBodyCheckerExt::RunOperator : CheckTopo E_FAIL\n");
}

void ZEOQDPolyBodyCheckerExt::CheckMeshes() {
  const bool compares = _Inputs.compareMode > 0;
  if (compares) {
    QDPOLYTRA("_CompareMode active : not returning after checktopo : _StatusTopo == %d _IsValid == %s\n", _StatusTopo,
              ZEOQDPolyTrueFalse(_IsValid));
  }
  // An empty body passes without an image being made, so GetPolyBody returns null afterwards. If
  // its topology is bad and a compare mode is active, it takes the next branch instead.
  if (_StatusTopo == TopoOK && _Inputs.body->GetNbDomains() == 0) {
    QDPOLYTRA("Empty body and CheckUp OK, not running IsZEOBodyReady\n");
    _StatusICBR = ReadyOK;
  } else if (_Inputs.level == ZEOQDPolyBodyChecker::IsZEOBodyReady || compares) {
    MyZEOBodyReadyInternalService();
    if (compares) {
      QDPOLYTRA("_CompareMode active : not returning after ZEOPolyIsZEOBodyReady : _StatusICBR == %d _IsValid == %s\n",
                _StatusICBR, ZEOQDPolyTrueFalse(_IsValid));
    }
  } else {
    QDPOLYTRA("ZEOQDPolyBodyCheckerExt::RunOperator : IsZEOBodyReady inactif, old config ?\n");
    _StatusICBR = Inactif;
  }
}

void ZEOQDPolyBodyCheckerExt::MyZEOBodyReadyInternalService() {
  const ZEOQDPolyTransaction transaction("ZEOPolyIsZEOBodyReady");
  const ZEOQDPolyTraceBlock trace("%s", "ZEOQDPolyBodyCheckerExt::MyZEOBodyReadyInternalService");
  QDPOLYTRA("_Config %d\n", ZEOQDPolyVersioningHelp(_Configuration.Get()).GetLevel());
  ZEOMapOfPtrToPtr sources;
  _StatusICBR = PreparePolyBody(sources);
  if (_StatusICBR == FailAdapter) _IsValid = 0;  // no operator could use it
  if (_StatusICBR != ReadyOK) return;

  ZEOQDPolyIsZEOBodyReady check(_PolyBody.Get(), _PolyFactory.GetTolerance(), 0, _Configuration.Get());
  _StatusICBR = check.Run();
  // Counted first because the list can already hold errors of CheckTopo when a compare mode goes
  // on after a bad topology. With 2 before and 3 after, the searches found one cell.
  const int nbErrors = _Errors.Size();
  FindCellsWithoutGeometry();
  FindTornCells();
  // Only an OK turns into KO. A KO or a failure reported by the check itself keeps its status.
  if (_Errors.Size() > nbErrors && _StatusICBR == ReadyOK) _StatusICBR = ReadyKO;
  ZEOQDPolyTopoTools::SetBodyGeoLabel(*_Inputs.body, _StatusICBR == ReadyOK);
  if (_StatusICBR == ReadyOK) return;

  _IsValid = 0;
  if (ZEOQDPolyVars::qdpolychkncgm) ZEOQDPolySaveAsPOLY(_PolyBody.Get(), "InvalidPolyBody", 1000 * _RunNumber);
  TakeAnomalies(check, sources);
}

// Finds faces and edges of wires without geometry. They have no polyhedral image, so the check of the image doesn't
// find them.
void ZEOQDPolyBodyCheckerExt::FindCellsWithoutGeometry() {
  // Dimension 1 gives edges, dimension 2 faces. These anomalies name cells of the body from the
  // start, so they don't need the mapping in TakeAnomalies.
  for (const int dimension : {1, 2}) {
    for (const ZEODomain* domain : _Inputs.body->GetDomains(dimension)) {
      for (ZEOCell* cell : domain->GetOrientedCells()) {
        if (cell->GetGeometry()) continue;
        _Errors.Append(ZEOQDPolyAnomaly::Offense(_Inputs.body, cell, nullptr, FoundByChecker, ZEOQDPolyAnomaly::General,
                                                 "zeoqdpoly_checker %s(T%d) *** NoGeometry ***", cell->GetTypeName(),
                                                 cell->GetTag()));
      }
    }
  }
}

namespace {

// Returns the points in the direction of the edge. `orientation` is that of the edge relative to the curve.
ZEOListValZEOMathPoint GetPoints(const ZEOGeoPolyCurve& curve, short orientation) {
  // With curve points A, B, C and orientation -1 the result is C, B, A. The first point is then
  // the one to compare with the start vertex of the edge.
  ZEOListValZEOMathPoint points;
  curve.GetPoints(&points);
  if (orientation < 0) std::reverse(points.begin(), points.end());
  return points;
}

// Calls `use(edge, points of its curve, points of its line on the face)` for each edge that has another curve there.
template <class Use>
void ForEachLineOnFace(const ZEOFace& face, const Use& use) {
  for (const ZEODomain* domain : face.GetDomains()) {
    const auto* loop = ZEOKVXCast<ZEOLoop>(domain);
    if (!loop) continue;
    for (const auto& [edge, side] : loop->GetOrientedCells<ZEOEdge>()) {
      short orientation = 1, onFace = 1;
      const ZEOGeoPolyCurve* curve = edge->GetPolyCurve(&orientation);
      const auto* line = ZEOKVXCast<ZEOGeoPolyCurve>(edge->GetCurveOnFace(face, side, &onFace));
      // Each list is turned by its own orientation into the direction of the edge, so that the two
      // can be compared point by point. If the face uses the very curve of the edge, there is
      // nothing to compare.
      if (curve && line && curve != line) use(*edge, GetPoints(*curve, orientation), GetPoints(*line, onFace));
    }
  }
}

}  // namespace

// Finds cells that are apart although they share a border. The polyhedral image can't show this, since it has one
// position for what cells have in common. In the body, the ends of an edge's curve must lie at its vertices, and its
// points at those of its line on each face.
void ZEOQDPolyBodyCheckerExt::FindTornCells() {
  // Distances stay squared to spare a root. With a limit of 1e-6, points 0.0005 apart pass
  // (2.5e-7) and points 0.002 apart don't (4e-6).
  const double square = _PolyFactory.GetTolerance().SquareResolutionForLengthTest();
  const auto areTogether = [=](const ZEOMathPoint& p, const ZEOMathPoint& q) {
    return p.SquareDistanceTo(q) <= square;
  };
  const auto report = [this](ZEOCell& edge, ZEOCell& other) {
    _Errors.Append(ZEOQDPolyAnomaly::Offense(_Inputs.body, &edge, &other, FoundByChecker, ZEOQDPolyAnomaly::General,
                                             "zeoqdpoly_checker %s(T%d) *** TornFrom %s(T%d) ***", edge.GetTypeName(),
                                             edge.GetTag(), other.GetTypeName(), other.GetTag()));
  };
  for (ZEOCell* cell : _Inputs.body->GetCells(1)) {
    const auto& edge = static_cast<const ZEOEdge&>(*cell);
    short orientation = 1;
    const ZEOGeoPolyCurve* curve = edge.GetPolyCurve(&orientation);
    if (!curve) continue;
    const ZEOListValZEOMathPoint points = GetPoints(*curve, orientation);
    ZEOMathPoint position;
    for (ZEOVertex* vertex : {edge.GetStartVertex(), edge.GetEndVertex()}) {
      const ZEOMathPoint& end = points[vertex == edge.GetStartVertex() ? 1 : points.Size()];
      if (vertex && vertex->GetPoint(position) == S_OK && !areTogether(position, end)) report(*cell, *vertex);
    }
  }
  for (ZEOCell* face : _Inputs.body->GetCells(2)) {
    ForEachLineOnFace(static_cast<const ZEOFace&>(*face), [&](ZEOEdge& edge, const auto& points, const auto& onFace) {
      // Lists of different lengths are unequal too, so 5 points against 4 are reported even if the
      // first 4 coincide. A line gives one anomaly at most, however many of its points are apart.
      if (!std::ranges::equal(points, onFace, areTogether)) report(edge, *face);
    });
  }
}

// Takes over the anomalies of the check. They then name the body and its cells instead of their images.
void ZEOQDPolyBodyCheckerExt::TakeAnomalies(const ZEOQDPolyIsZEOBodyReady& check, ZEOMapOfPtrToPtr& sources) {
  // A local list keeps the mapping and the dump to the errors of this check. Those already in
  // _Errors name cells of the body.
  ZEOListPtrZEOQDPolyAnomaly errors;
  check.GetErrors(errors);
  check.GetWarnings(_Warnings);
  QDPOLYTRA("_StatusICBR %d nErrors %d nWarnings %d\n", _StatusICBR, errors.Size(), _Warnings.Size());
  // Lets an anomaly that names the whole image lead to the body, as the other entries do for
  // cells. It must be set before UpdateList reads the map.
  sources.Set(_PolyBody.Get(), _Inputs.body);
  ZEOQDPolyAnomaly::UpdateList(errors, sources, 1);
  ZEOQDPolyAnomaly::DumpList(errors, _RunNumber);
  _Errors.Append(errors);
}

// Finds or creates the polyhedral image of the body. `sources` leads from its cells to those of the body.
int ZEOQDPolyBodyCheckerExt::PreparePolyBody(ZEOMapOfPtrToPtr& sources) {
  _PolyBody = _Inputs.geoPolyBody ? ZEORef<ZEOPolyBody>::Share(_Inputs.geoPolyBody->GetPolyBody()) : _GivenPolyBody;
  // Copied because TakeAnomalies adds an entry, which the caller's const map must not get. Without
  // a map, `sources` stays empty.
  if (_PolyBody && _Map) sources = *_Map;
  // The adapter works only when no image was given. If a null geometric image was set and there is
  // no other, the result is NoPolyBody.
  if (!_PolyBody && !_Inputs.hasGeoPolyBody) {
    const std::unique_ptr<ZEOQDPolyBodyAdapter> adapter(ZEOCreateQDPolyBodyAdapter(_Inputs.body, _Configuration.Get()));
    if (!adapter) {
      QDPOLYTRA("No adapter\n");
      // A missing adapter isn't held against the body. Of the statuses returned here, only
      // FailAdapter makes the caller lower the validity flag.
      return Inactif;
    }
    adapter->EnablePolyVolumeMode();
    if (adapter->Run(_PolyBody.Out(), 0) < 0) {
      QDPOLYTRA("Adapter E_FAIL\n");
      return FailAdapter;
    }
    adapter->GetMapOfPolyCellToQDCell(sources, -1);
  }
  if (_PolyBody) return ReadyOK;
  QDPOLYTRA("No PolyBody\n");
  return NoPolyBody;
}

void ZEOQDPolyBodyCheckerExt::CheckClashes() {
  const ZEOQDPolyTransaction trace("QDPolyBodyCheckerAAC");
  if (_StatusTopo != TopoOK && _Inputs.compareMode < 2) {
    QDPOLYTRA("ZEOQDPolyBodyCheckerExt::RunOperator CheckTopo KO, Autocheck not necessary\n");
    _StatusCBSI = Useless;
    return;
  }
  const std::unique_ptr<ZEOHybClashBodyChecker> checker(
      ZEOCreateHybClashBodyChecker(_Inputs.body, _Configuration.Get()));
  unsigned char isClashing = 0;
  if (checker) checker->SetSelfIntersectionSearch(1);
  // A missing checker counts as a failure, unlike a missing adapter in PreparePolyBody, which
  // counts as inactive.
  if (!checker || checker->Run(0, isClashing) < 0) {
    QDPOLYTRA("ZEOQDPolyBodyCheckerExt Autocheck E_FAIL\n");
    _StatusCBSI = ClashFail;
    return;
  }
  if (!isClashing) {
    QDPOLYTRA("ZEOQDPolyBodyCheckerExt::RunOperator HybClashBodyChecker OK, no clash found\n");
    _StatusCBSI = ClashOK;
    return;
  }
  ZEOListPtrZEOQDPolyAnomaly clashes;
  // Clashes count from 1. One whose faces can't be retrieved is left out of the list, but the
  // status still becomes ClashKO.
  for (int i = 1; i <= checker->GetNbClashes(); ++i) {
    ZEOFace *first, *second;
    if (checker->GetClash(i, first, second) == S_OK) clashes.Append(MakeClash(*first, *second));
  }
  ZEOQDPolyAnomaly::DumpList(clashes, _RunNumber);
  _Errors.Append(clashes);
  QDPOLYTRA("ZEOQDPolyBodyCheckerExt::RunOperator HybClashBodyChecker error\n");
  _StatusCBSI = ClashKO;
}

ZEOQDPolyAnomaly* ZEOQDPolyBodyCheckerExt::MakeClash(ZEOFace& first, ZEOFace& second) const {
  // The search includes clashes of a face with itself, which come as a pair of the same face. Such
  // an anomaly has no second cell.
  if (&first == &second) {
    return ZEOQDPolyAnomaly::Offense(_Inputs.body, &first, nullptr, FoundByChecker, ZEOQDPolyAnomaly::Clash,
                                     "zeoqdpoly_checker %s(T%d) *** SelfIntersection ***", first.GetTypeName(),
                                     first.GetTag());
  }
  return ZEOQDPolyAnomaly::Offense(_Inputs.body, &first, &second, FoundByChecker, ZEOQDPolyAnomaly::Clash,
                                   "zeoqdpoly_checker %s(T%d) *** FaceFaceIntersection with %s(T%d) ***",
                                   first.GetTypeName(), first.GetTag(), second.GetTypeName(), second.GetTag());
}

// ---------------------------------------------------------------------------------------------------------------------
// Declarations, dumps and records

void ZEOQDPolyBodyCheckerExt::OptionalDefinitionOfInputs(ZEOListPtrZEOIKVXObject& objects) {
  objects.Append(_Inputs.body);
}
void ZEOQDPolyBodyCheckerExt::OptionalDefinitionOfOutputs(ZEOListPtrZEOIKVXObject& objects) {
  objects.Append(_Inputs.body);
}

namespace {

constexpr const char* DumpLine = "# -----------------------------\n";

}  // namespace

void ZEOQDPolyBodyCheckerExt::DumpExt(ZEOKVXOutput& out) {
  out << DumpLine << "#     ZEOQDPolyBodyCheckerExt      \n" << DumpLine << "\n";
  DumpExt(out, 0);
  constexpr const char* Levels[] = {"CheckTopo", "IsZEOBodyReady", "Autocheck"};
  out << "  * Body  = " << ZEOQDPolyNameAndTag{_Inputs.body} << "\n";
  out << " _CheckerLevel = " << _Inputs.level << "\n                 " << GetName(Levels, _Inputs.level) << "\n";
  out << "_CompareMode = " << _Inputs.compareMode << "\n";
}

void ZEOQDPolyBodyCheckerExt::DumpOutputExt(ZEOKVXOutput& out) {
  out << DumpLine << "#     ZEOQDPolyBodyCheckerExt     output \n" << DumpLine << "\n";
}

// ValidateOutputExt reads these values back in the same order, so the two methods must change
// together.
void ZEOQDPolyBodyCheckerExt::WriteOutputExt(ZEOKVXStream& stream) {
  stream.WriteBoolean("_IsValid", _IsValid);
  stream.WriteLong("_StatusTopo", _StatusTopo);
  stream.WriteLong("_StatusICBR", _StatusICBR);
  stream.WriteLong("_StatusCBSI", _StatusCBSI);
}

unsigned char ZEOQDPolyBodyCheckerExt::ValidateOutputExt(ZEOKVXStream& reference, ZEOKVXOutput& report, int version) {
  report << "ZEOQDPolyBodyCheckerExt::ValidateOutput Version " << version << "\n";
  const auto getVerdict = [](bool isSame) { return isSame ? " OK\n" : " ======> KO\n"; };
  unsigned char refIsValid = 0;
  reference.ReadBoolean("_IsValid", refIsValid);
  bool isSame = refIsValid == _IsValid;
  report << "  _IsValid = " << ZEOQDPolyTrueFalse(_IsValid) << " refIsValid = " << ZEOQDPolyTrueFalse(refIsValid)
         << getVerdict(isSame);

  // For references before version 4 the validity flag alone decides. The current statuses are
  // printed without a comparison.
  if (version < 4) {
    ZEOKVXOutput::GetOut() << "No reference for Topo/ICBR/CBSI yet\n";
    report << "_StatusTopo=" << _StatusTopo << "\n"
           << "_StatusICBR=" << _StatusICBR << "\n"
           << "_StatusCBSI=" << _StatusCBSI << "\n";
    return isSame;
  }
  // Once a status differs, isSame stays false. The later statuses are still read and reported, so
  // one report shows all differences.
  const auto compare = [&](const char* label, int status, const char* referenceLabel) {
    int recorded = NotRun;
    reference.ReadLong("", recorded);
    report << label << status << " " << referenceLabel << recorded << getVerdict(recorded == status);
    isSame = isSame && recorded == status;
  };
  compare("  _StatusTopo = ", _StatusTopo, "refStatusTopo = ");
  compare("  _StatusICBR = ", _StatusICBR, "refStatusICBR = ");
  compare("  _StatusCBSI = ", _StatusCBSI, "refStatusCBSI = ");
  return isSame;
}
