/*
 * Turns a polyhedral body into a topological body whose cells are images of the polyhedral ones.
 * Run drives the conversion: it takes the customizer's settings, checks the input, creates cells
 * and domains, fills shells into volumes where a solid is expected, checks the result and may
 * finally divide it. The steps share one outcome object, which is reset at the start of Run and
 * holds the images by tag, the domain counts and the tables of errors. Settings therefore have to
 * be made before Run, and the queries about images, domains and errors answer for the last run.
 */
#include "conversion/ZEOQDPolyBodyPrivateImporter.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>
#include <sstream>
#include <string>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOGeometryObjects.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyIsZEOBodyReady.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyAttributes.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyDiagnosisPrinter.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyCheckUp.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"
#include "ZEOQDPolyUtilities/ZEOQDPolyDebugTools.h"
#include "ZEOSysTS/ZEOUnicodeString.h"
#include "conversion/ZEOQDPolyImportCustomizer.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOQDPoly3DPartitionTopOper.h"
#include "public/ZEOQDPolyBodyCellDividerTopOper.h"

namespace {

using Variables = ZEOQDPolyVariables;

// The version level if the caller gives no configuration.
constexpr short DefaultLevel = 9019;

// Returns whether the body has exactly one face, or without faces one edge, or without edges one vertex.
bool IsMonoCell(const ZEOPolyBody& body) {
  // If there are faces, their count decides alone: one face with four edges is a mono cell, two
  // faces are not. A body without any cells compares 0 with 1 and gives false.
  if (body.GetNbFaces() > 0) return body.GetNbFaces() == 1;
  return (body.GetNbEdges() > 0 ? body.GetNbEdges() : body.GetNbVertices()) == 1;
}

// Cells are counted from 1, not from 0. Expects each face to have a surface with a mesh.
int CountTriangles(const ZEOPolyBody& body) {
  int count = 0;
  for (int i = 1; i <= body.GetNbFaces(); ++i) count += body.GetFace(i)->GetSurface()->GetMesh()->GetNbTriangles();
  return count;
}

// Returns the highest tag of a cell. The cells of each dimension are in the order of their tags.
int GetHighestTag(const ZEOPolyBody& body) {
  // It's enough to look at the last cell of each dimension. A missing one counts as 0, so last
  // tags of 8, 20 and 26 without a volume give 26.
  const ZEOPolyCell* const lastCells[] = {body.GetVertex(body.GetNbVertices()), body.GetEdge(body.GetNbEdges()),
                                          body.GetFace(body.GetNbFaces()), body.GetVolume(body.GetNbVolumes())};
  int highest = 0;
  for (const ZEOPolyCell* cell : lastCells) highest = std::max(highest, cell ? cell->GetCellTag() : 0);
  return highest;
}

// Reads options like "obb, 2, step=0.5, npq=1000": the box, the number of directions, the length in metres and the
// limit of cells.
void SetDividerOptions(ZEOQDPolyBodyCellDividerTopOper& divider, const char* options) {
  if (options) QDPOLYTRA("PolyImportCellDivider : var == %s\n", options);
  // A value of -1 means that the option wasn't given, and the divider then keeps its own setting.
  // The box mode has no such state: 3 is passed on if neither box word appears.
  int boxMode = 3, nbDirections = -1, maxNPQ = -1;
  double step = -1;
  std::string text = options ? options : "";
  // Blanks and capitals don't matter: " Step = 0.5" is read as "step=0.5". The signs are taken as
  // unsigned char because the functions of cctype are undefined for negative values other than
  // EOF.
  std::erase_if(text, [](unsigned char sign) { return std::isspace(sign); });
  std::ranges::transform(text, text.begin(), [](unsigned char sign) { return std::tolower(sign); });
  std::istringstream items(text);
  for (std::string item; std::getline(items, item, ',');) {
    // Without a '=' the key is the whole item, and the cap at the item's size makes atof read an
    // empty text, which gives 0. A bare "step" is thus reported as a value error.
    const std::string key = item.substr(0, item.find('='));
    const double value = std::atof(item.c_str() + std::min(key.size() + 1, item.size()));
    const int number = std::atoi(key.c_str());
    if (item == "aabb" || item == "obb") {
      boxMode = item == "aabb" ? 1 : 2;
    } else if (key == "step" && value > 0) {
      // The divider gets millimetres: "step=0.5" becomes 500.
      step = 1000 * value;
      QDPOLYTRA("step requested : %g meters\n", value);
    } else if (key == "npq" && value >= 1) {
      // The cap comes before the conversion, since converting a double that is too large for an
      // int is undefined. Fractions are cut off: "npq=2.7" gives 2.
      maxNPQ = static_cast<int>(std::min(value, 1e9));
      QDPOLYTRA("npq requested : %d\n", maxNPQ);
    } else if (key == "step" || key == "npq") {
      QDPOLYTRA("%s value error\n", key.c_str());
    } else if (number >= 1 && number <= 3) {
      nbDirections = number;
      QDPOLYTRA("nbdir requested : %d\n", number);
    } else {
      // Unknown words, numbers outside 1 to 3 and the empty item between two commas end here. They
      // are reported and skipped, and the items after them still count.
      QDPOLYTRA("direction number error\n");
    }
  }
  QDPOLYTRA("PolyImportCellDivider obb = %d\nPolyImportCellDivider dir = %d\n", boxMode, nbDirections);
  QDPOLYTRA("PolyImportCellDivider len = %gmm\nPolyImportCellDivider npq = %d\n", step, maxNPQ);

  // The options are handed over after the whole text is read, so a later item replaces an earlier
  // one: "1,2" leaves two directions.
  divider.SetBBoxMode(boxMode);
  if (nbDirections > 0) divider.SetNbHighestBoxDirections(nbDirections);
  if (step > 0) divider.SetStepLength(step);
  if (maxNPQ > 0) divider.SetMaxNPQ(maxNPQ);
}

}  // namespace

// Returns null if there is no body, no factory or no polyhedral factory for it. The importer made
// here has no customizer, so it reuses no existing cells and creates new ones.
ZEOQDPolyBodyImporter* ZEOCreateQDPolyBodyImporter(ZEOGeoFactory* factory, ZEOSoftwareConfiguration* configuration,
                                                   ZEOPolyBody* body) {
  ZEOGeoPolyFactory* polyFactory = factory ? ZEOGeoPolyFactory::GetPolyFactory(factory) : nullptr;
  return body && polyFactory ? new ZEOQDPolyBodyPrivateImporter(*body, *polyFactory, configuration, nullptr, 1)
                             : nullptr;
}

ZEOQDPolyBodyPrivateImporter::ZEOQDPolyBodyPrivateImporter(ZEOPolyBody& body, ZEOGeoPolyFactory& factory,
                                                           ZEOSoftwareConfiguration* configuration,
                                                           ZEOQDPolyImportCustomizer* customizer,
                                                           unsigned char freezeMode)
    : _PolyBody(ZEORef<ZEOPolyBody>::Share(&body)),
      _Factory(factory),
      _VersioningHelp(configuration),
      _Customizer(customizer),
      _BasicToolKit(factory, configuration),
      _CanonicalToolKit(&factory, &factory, configuration),
      _FreezeMode(freezeMode) {
  // The tool kits were built above with the caller's null configuration. They have to get the one
  // that the versioning object supplies for the default level, otherwise they would work without
  // any.
  if (configuration) return;
  ZEOSoftwareConfiguration* byDefault = _VersioningHelp.UpdateLevel(DefaultLevel);
  _BasicToolKit.SetSoftwareConfiguration(byDefault);
  _CanonicalToolKit.SetSoftwareConfig(*byDefault);
}

ZEOQDPolyBodyPrivateImporter::~ZEOQDPolyBodyPrivateImporter() = default;

void ZEOQDPolyBodyPrivateImporter::SetSurfacicBodyOrientationVsMesh(short orientation) {
  // Other values are ignored and the former orientation stays. ApplyCustomizer hands this member
  // to the customizer, which can replace it at the start of a run.
  if (orientation == 1 || orientation == -1) _ShellOrientationVsMesh = orientation;
}
void ZEOQDPolyBodyPrivateImporter::SetMatrixPosition(const ZEOMathTransformation* transformation) {
  // Null and the identity both leave the position empty. The other steps rely on this: a position
  // that is set means a real movement, for which polylines are copied and no canonical curves are
  // created.
  _Position.reset();
  if (transformation && !transformation->IsIdentity()) _Position = *transformation;
}
void ZEOQDPolyBodyPrivateImporter::SetMeshMappingKnowledge(unsigned char vertexMaps, unsigned char triangleMaps) {
  _KeepsVertexMaps = vertexMaps;
  _KeepsTriangleMaps = triangleMaps;
}

// ---------------------------------------------------------------------------------------------------------------------
// The run

HRESULT ZEOQDPolyBodyPrivateImporter::Run(ZEOBody*& result) {
  result = nullptr;
  // Drops what an earlier run found, so that the queries don't mix two runs, even if this one
  // stops early.
  _Outcome = Outcome();
  ZEOMathTransformation back;
  // The inverse itself isn't used here. Computing it is the test that the movement can be undone,
  // and a transformation that fails it is refused before anything is created.
  if (_Position && _Position->ComputeInverse(back) < 0) return E_FAIL;
  ApplyCustomizer();
  const std::optional<bool> isReady = IsInputReady();
  // The check has three results. If it is turned off, the comparison with false doesn't hold and
  // the run goes on, but the next line doesn't record the input as ready either.
  if (isReady == false && !_IsWithoutFailure) return Capture("ZEOBodyReadyKO", E_FAIL);
  _IsInputReady = isReady == true;

  // Each body made during the run is added here, and Release takes out the one that becomes the
  // result. A return before that hands nothing to the caller.
  ZEOQDPolyWorkingObjects working;
  ZEOBody* body = working.Add(_Factory.CreateBody());
  HRESULT status = Build(*body);
  // Build has counted the domains already. Shells without a volume, where volumes are expected,
  // mean that the volumes have to be found from the shells.
  if (status >= 0 && ExpectsVolumes() && _Outcome.nbDomains[3] == 0 && _Outcome.nbDomains[2] > 0) {
    ZEOBody* filled = nullptr;
    status = FillShells(*body, filled);
    if (filled) body = working.Add(filled);
    // The filled body has other domains than the shells, and the diagnosis in CheckResult compares
    // these counts with the attributes.
    CountDomains(*body);
  }
  // The reach is tested first. A body that was moved too far fails without the topological check.
  if (status >= 0) status = IsWithinReach(*body) ? CheckResult(*body) : E_FAIL;

  // An empty body is a failure even if failures are tolerated, while a faulty one with domains may
  // still be returned. The images go because their body isn't handed out.
  if (body->GetNbDomains() == 0 || (status < 0 && !_IsWithoutFailure)) {
    _Outcome.ForgetImages();
    return Capture("ImportKO", E_FAIL);
  }
  // isReady may be empty. It is read only if the status is a success, and then the condition
  // before has made sure that it has a value. The label is positive only if input and result both
  // passed.
  if (isReady || status < 0) ZEOQDPolyTopoTools::SetBodyGeoLabel(*body, status >= 0 && *isReady);
  if (IsDivisionAskedFor()) body = working.Add(Divide(*body));
  result = working.Release(body);
  // This comes after the label is set, so a faulty body is reported as a success but keeps the
  // label that tells of the failure.
  if (Variables::ZEOQDPolyBodyImporter_WithoutFailure >= 2) status = S_OK;
  return Capture(status >= 0 ? "ImportOK" : "ImportKO", status);
}

void ZEOQDPolyBodyPrivateImporter::ApplyCustomizer() {
  // The list may still hold the bodies of an earlier run.
  _SmartVolumeBodies.RemoveAll();
  if (_Customizer) {
    _Customizer->Initialize();
    // The customizer gets the members themselves, so it can overwrite orientations that the caller
    // has set before.
    _Customizer->GetMatterOrientationForMeshesBoundingVolumes(_MatterOrientationVsMesh);
    _Customizer->UpdateSurfacicShellOrientationVsMesh(_ShellOrientationVsMesh);
    _Customizer->UpdateWireOrientationVsPolyEdge(_WireOrientationVsPolyEdge);
    _SharesMeshes = _Customizer->DisableCopyOfPolySurfaces();
    _SharesPolylines = _Customizer->DisableCopyOfPolyLines();
    _IsWithoutFailure = _Customizer->ForceImportWithoutFailure();
    _IsVolumicForced = _Customizer->ForceToImportAVolumicBody(&_SmartVolumeBodies);
  }
  // The variables come after the customizer and so have the last word. For the canonical geometry
  // 1 turns it on, -1 turns it off and 0 leaves the present setting.
  if (Variables::ZEOQDPolyBodyImporter_WithoutFailure != 0) _IsWithoutFailure = true;
  if (const int force = Variables::ZEOQDPolyBodyImporter_ForceCanonicityMode) _CreatesCanonicalGeometry = force > 0;
}

// Returns nothing if the check is turned off.
std::optional<bool> ZEOQDPolyBodyPrivateImporter::IsInputReady() const {
  // Forcing the check outranks turning it off if both variables are set.
  const bool isForced = Variables::ForceZEOPolyBodyCheckerInZEOBodyImporter;
  if (Variables::NOZEOPolyBodyCheckerInZEOBodyImporter && !isForced) return std::nullopt;
  const HRESULT status =
      ZEOPolyIsZEOBodyReady(_PolyBody.Get(), _Factory.GetTolerance(), isForced, GetConfig(), nullptr);
  if (status != S_OK && Variables::PrintZEOPolyBodyDiagnosis) {
    ZEOKVXOutputColor::SetTextColor(15, 12);
    ZEOPolyBodyDiagnosisPrinter::PrintAllErrors(_PolyBody.Get());
    ZEOKVXOutputColor::SetTextColor(7, 0);
  }
  // Anything but S_OK counts as not ready, also success codes such as S_FALSE.
  return status == S_OK;
}

// At the newest levels, a result of one heavy cell is divided, unless the caller forbids it or has a customizer.
bool ZEOQDPolyBodyPrivateImporter::IsDivisionAskedFor() const {
  if (_Customizer) {
    QDPOLYTRA("ZEOQDPolyBodyPrivateImporter::Run _Customizer not null, not calling PolyImportCellDivider\n");
    return false;
  }
  // The cheap conditions come first, so the triangles aren't counted for bodies that can't be
  // divided anyway.
  const short level = _VersioningHelp.GetLevel();
  if (!_MayDivide || level < ZEOKVXVersionLevel_PolyImportCellDivider) return false;

  const int nbTriangles = CountTriangles(*_PolyBody);
  QDPOLYTRA("%s NbTriangles = %d\n", "ZEOQDPolyBodyPrivateImporter::Run", nbTriangles);
  // At levels with the limit, a single face of 999 triangles stays whole and one of 1000 is
  // divided. Below them the limit is 0, which any count reaches. The variable replaces either
  // limit, and text without a number gives 0.
  int limit = level >= ZEOKVXVersionLevel_QDPolyBodyImporter_TriangleLimit ? 1000 : 0;
  if (const char* forced = Variables::ZEOQDPolyBodyImporter_TriangleLimitForDivider) limit = std::atoi(forced);
  // The attribute has to rule out vertices in space. A body without attributes gives 2 here and is
  // therefore not divided.
  if (IsMonoCell(*_PolyBody) && GetDomainAttribute(0) == 0 && nbTriangles >= limit) return true;
  QDPOLYTRA(
      "ZEOQDPolyBodyPrivateImporter::Run : not mono-face neither mono-edge, or nbtri too low (%d vs %d), not calling "
      "PolyImportCellDivider\n",
      nbTriangles, limit);
  return false;
}

// Returns the body itself if it isn't divided. The cells of a divided body are images of no polyhedral cell.
ZEOBody* ZEOQDPolyBodyPrivateImporter::Divide(ZEOBody& body) {
  ZEOQDPolySubOperator divide(ZEOTopData(GetConfig()), [&](ZEOTopData* topData) {
    auto* divider = ZEOCreatePolyBodyCellDividerTopOper(&_Factory, topData, body);
    if (divider) SetDividerOptions(*divider, Variables::PolyImportCellDivider);
    return divider;
  });
  const HRESULT status = divide.Run();
  QDPOLYTRA("ZEOQDPolyBodyPrivateImporter::PolyImportCellDivider dividedbody %s error %s hresult %s\n",
            divide.GetResult() ? "DEFINED" : "NULL", status < 0 ? "DEFINED" : "NULL", ZEOQDPolyCodeName(status));
  // On any status but S_OK the undivided body stays the result, and the images remain valid
  // because its cells are still the ones created by Build.
  if (status != S_OK) return &body;
  _Outcome.ForgetImages();
  return divide.TakeResult();
}

// Creates the cells, then the domains from the highest dimension down. Each domain takes the cells that are in none
// yet.
HRESULT ZEOQDPolyBodyPrivateImporter::Build(ZEOBody& body) {
  // The table is indexed by cell tag, so it needs one entry more than the highest tag: 27 entries
  // for tag 26.
  _Outcome.imports.resize(GetHighestTag(*_PolyBody) + std::size_t(1));
  // The order matters: an edge is created between the images of its vertices, so these have to
  // exist first.
  CreateQDVertices();
  CreateQDEdges();
  CreateQDFaces();
  // A failure doesn't stop the steps that follow. The remaining cells still get their domains, so
  // that a run that tolerates failures has a body to return.
  HRESULT status = CreateQDLumps(body);
  if (CreateQDShells(body) < 0) status = E_FAIL;
  CreateQDWires(body);
  CreateQDVerticesInDomain(body);
  // This has to wait until the last domains are made, because a cell counts as unused if no domain
  // has taken it by then.
  CleanUnusedCells();
  CountDomains(body);
  return status;
}

void ZEOQDPolyBodyPrivateImporter::Outcome::ForgetImages() {
  // Without entries GetImage finds nothing and returns null for any cell. The tables of polyhedral
  // cells with errors stay, so the caller can still ask why a run failed.
  imports.clear();
  meshNumbers.clear();
  missingEdges.RemoveAll();
}

void ZEOQDPolyBodyPrivateImporter::CountDomains(const ZEOBody& body) {
  // Starts from zero, since Run counts a second time after the shells are filled.
  std::fill(std::begin(_Outcome.nbDomains), std::end(_Outcome.nbDomains), 0);
  for (ZEODomain* domain : body.GetDomains()) ++_Outcome.nbDomains[domain->GetDimension()];
}

// Makes volumes of the shells of a solid whose volumes are unknown, by the positions of the shells.
HRESULT ZEOQDPolyBodyPrivateImporter::FillShells(ZEOBody& shells, ZEOBody*& filled) const {
  ZEOListPtrZEODomain fullDomains;
  // A shell with mixed faces ends the filling here, before the partition is created, and leaves no
  // filled body. Run then keeps the shells if failures are tolerated.
  if (GetFullDomains(shells, fullDomains) < 0) return E_FAIL;
  ZEOQDPolySubOperator partition(ZEOTopData(GetConfig()), [&](ZEOTopData* topData) {
    return ZEOCreatePoly3DPartitionTopOper(&_Factory, topData, &shells);
  });
  if (!partition) return E_FAIL;
  // Mode 2 needs all three conditions: the variable, a matter orientation that is known and an
  // attribute of exactly 1 for volumes. A body without attributes gives 2 and so gets mode 1.
  const bool believesMeshes = Variables::QDPolyImporter_UsePolyBodyOrientationAsMatterSide &&
                              _MatterOrientationVsMesh != 2 && GetDomainAttribute(3) == 1;
  partition->SetVolumeFilterMode(believesMeshes ? 2 : 1);
  partition->SetListOfFullDomains(fullDomains);
  partition->SetSmartVolumeBodies(_SmartVolumeBodies);
  const HRESULT status = partition.Run();
  // The body is taken whatever the status is, so the caller can get a filled body together with an
  // error.
  filled = partition.TakeResult();
  return status;
}

// Gets the shells whose faces are two-sided. A shell with only some such faces is an error.
HRESULT ZEOQDPolyBodyPrivateImporter::GetFullDomains(const ZEOBody& shells, ZEOListPtrZEODomain& fullDomains) const {
  ZEOSetOfPtr twoSided;
  for (int i = 1; i <= _PolyBody->GetNbFaces(); ++i) {
    ZEOPolyFace& polyFace = *_PolyBody->GetFace(i);
    // A relative orientation of 0 marks a two-sided face. The faces of the shells are images, so
    // the set has to hold images too.
    if (polyFace.GetRelativeOrientation() == 0) twoSided.Insert(GetImage(polyFace));
  }
  for (ZEODomain* domain : shells.GetDomains()) {
    int nbTwoSided = 0;
    for (ZEOCell* cell : domain->GetOrientedCells()) nbTwoSided += twoSided.Contains(cell);
    // For a shell of six faces, six two-sided ones make it a full domain and none leaves it out.
    // Three are an error, or, if failures are tolerated, the shell is left out as well.
    if (nbTwoSided == domain->GetNbCells()) {
      fullDomains.Append(domain);
    } else if (nbTwoSided > 0 && !_IsWithoutFailure) {
      return E_FAIL;
    }
  }
  return S_OK;
}

// The input was checked at its own position, not at the one to which it is moved.
bool ZEOQDPolyBodyPrivateImporter::IsWithinReach(const ZEOBody& body) const {
  if (!_Position) return true;
  ZEOMathBox box;
  ZEOMathPoint low, high;
  if (body.GetBoundingBox(box) < 0 || box.GetExtremities(low, high) != S_OK) return false;
  const double reach = _Factory.GetTolerance().ModelInfinite();
  for (int axis = 0; axis < 3; ++axis) {
    // The test is written as a negation so that a coordinate that is not a number, for which each
    // comparison is false, is rejected too.
    if (!(std::abs(low.GetCoord(axis)) <= reach && std::abs(high.GetCoord(axis)) <= reach)) return false;
  }
  return true;
}

HRESULT ZEOQDPolyBodyPrivateImporter::CheckResult(ZEOBody& body) const {
  if (_PolyBody->IsPart()) {
    // The new faces fit the others along all edges, and these were valid.
    body.SetLabel(ZEOTopology::TopologicalLabel, 1);
    return ComputeGlobalDiagnosis();
  }
  // The whole body is checked, and S_OK is the only status that passes. An excerpt has left before
  // this with its label already set.
  const HRESULT status = ZEOQDPolyCheckUp::CheckTopo(&body, _FreezeMode, GetConfig());
  QDPOLYTRA("ZEOQDPolyBodyPrivateImporter::Run CheckTopo %s\n", ZEOQDPolyCodeName(status));
  return status == S_OK ? ComputeGlobalDiagnosis() : E_FAIL;
}

// Returns whether all cells found their place, and whether there are the domains that the attributes of the polyhedral
// body announce.
HRESULT ZEOQDPolyBodyPrivateImporter::ComputeGlobalDiagnosis() const {
  const Outcome& found = _Outcome;
  const bool isClean = found.nonWatertightEdges.IsEmpty() && found.edgesOffMeshBoundaries.IsEmpty() &&
                       found.nonManifoldFaces.IsEmpty() && found.disconnectedFaces.IsEmpty() &&
                       found.facesWithMissingEdges.IsEmpty() && found.facesWithMissingVertices.Size() == 0;
  HRESULT status = isClean ? S_OK : E_FAIL;
  bool hasHigherDomains = false;
  for (int dimension = 3; dimension >= 0; --dimension) {
    unsigned char asExpected;
    const int nbDomains = GetNbImportedHighLevelDomains(dimension, &asExpected);
    if (!asExpected) {
      // The dimensions run downwards, and a mismatch is an error until domains of a higher
      // dimension are found. An unexpected wire beside expected volumes is just a warning, while
      // the same wire alone makes the run fail.
      if (!hasHigherDomains) status = E_FAIL;
      QDPOLYTRANI(hasHigherDomains ? "\n <<< Warning >>>" : "\n >>> ERROR <<<");
      QDPOLYTRANI(" in ZEOQDPolyBodyPrivateImporter::ComputeGlobalDiagnosis for dim = %d : \n", dimension);
      if (nbDomains > 0) {
        QDPOLYTRANI(" %d generated domains but unexpected(according to PolyBody attributes) \n", nbDomains);
      } else {
        QDPOLYTRANI(" output domains are expected (according to PolyBody attributes) but not generated \n");
      }
    }
    // Set after the test, so that unexpected volumes don't excuse themselves.
    if (nbDomains > 0) hasHigherDomains = true;
  }
  return status;
}

HRESULT ZEOQDPolyBodyPrivateImporter::Capture(const char* name, HRESULT status) const {
  // The status is passed through unchanged, so that a caller can capture the body and return in
  // one statement.
  ZEOQDPolyDebugTools::CapturePolyBody(_PolyBody.Get(), &_Factory, Variables::ZEOQDPolyBodyImporter_SavePath,
                                       "QDPolyBodyImporter", name);
  return status;
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries about domains

int ZEOQDPolyBodyPrivateImporter::GetDomainAttribute(int dimension) const {
  ZEORef<ZEOPolyBodyAttributes> attributes;
  // An attribute of 0 rules out domains of this dimension and 1 demands them. The 2 for a body
  // without attributes does neither.
  return _PolyBody->GetAttributes(attributes.Out()) == S_OK ? attributes->GetDomainAttribute(dimension) : 2;
}

int ZEOQDPolyBodyPrivateImporter::GetNbImportedHighLevelDomains(int dimension, unsigned char* asExpected) const {
  // In this case asExpected isn't written.
  if (dimension < 0 || dimension > 3) return -1;
  const int nbDomains = _Outcome.nbDomains[dimension], attribute = GetDomainAttribute(dimension);
  if (asExpected) {
    // A forced volumic body overrules the attributes: at least one volume is required, and domains
    // of lower dimensions are unexpected. Otherwise two shells with attribute 0 are unexpected,
    // and so are no shells with attribute 1.
    const bool isForced = _IsVolumicForced && dimension == 3;
    *asExpected = nbDomains > 0 ? isForced || (attribute != 0 && !_IsVolumicForced) : attribute != 1 && !isForced;
  }
  return nbDomains;
}
int ZEOQDPolyBodyPrivateImporter::GetNbImportedVerticesInSpace(unsigned char* asExpected) const {
  return GetNbImportedHighLevelDomains(0, asExpected);
}
int ZEOQDPolyBodyPrivateImporter::GetNbImportedWires(unsigned char* asExpected) const {
  return GetNbImportedHighLevelDomains(1, asExpected);
}
int ZEOQDPolyBodyPrivateImporter::GetNbImportedSurfaces(unsigned char* asExpected) const {
  return GetNbImportedHighLevelDomains(2, asExpected);
}
int ZEOQDPolyBodyPrivateImporter::GetNbImportedVolumes(unsigned char* asExpected) const {
  return GetNbImportedHighLevelDomains(3, asExpected);
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries about errors

namespace {

// Lists the cells that are keys of the table, and their images if requested.
template <class Table>
unsigned char ListCells(const Table& table, const ZEOQDPolyBodyImporter& importer, ZEORawCollPV& cells,
                        ZEOListPtrZEOCell* images = nullptr) {
  // Both lists are filled in one pass, so the image at a position belongs to the cell at the same
  // position. Images are null after a run that has forgotten them.
  cells.RemoveAll();
  if (images) images->RemoveAll();
  for (typename Table::Iterator it(table); !it.End(); ++it) {
    cells.Append(it.GetKey());
    if (images) images->Append(importer.GetImage(static_cast<ZEOPolyCell*>(it.GetKey())));
  }
  return cells.Size() > 0;
}

}  // namespace

unsigned char ZEOQDPolyBodyPrivateImporter::GetNonWatertightPolyEdges(ZEORawCollPV& edges,
                                                                      ZEOListPtrZEOCell* images) const {
  return ListCells(_Outcome.nonWatertightEdges, *this, edges, images);
}
unsigned char ZEOQDPolyBodyPrivateImporter::GetPolyEdgesNonLyingOnMeshBoundaries(ZEORawCollPV& edges,
                                                                                 ZEOListPtrZEOCell* images) const {
  return ListCells(_Outcome.edgesOffMeshBoundaries, *this, edges, images);
}
unsigned char ZEOQDPolyBodyPrivateImporter::GetPolyFacesWithNonManifoldMesh(ZEORawCollPV& faces) const {
  return ListCells(_Outcome.nonManifoldFaces, *this, faces);
}
unsigned char ZEOQDPolyBodyPrivateImporter::GetDisconnectedPolyFaces(ZEORawCollPV& faces, ZEORawCollint* nbComponents,
                                                                     ZEOListPtrZEOCell* images) const {
  if (nbComponents) {
    nbComponents->RemoveAll();
    // ListCells walks the same table in the same way, which keeps the numbers in step with the
    // faces.
    for (ZEOMapOfPtrToInt::Iterator it(_Outcome.disconnectedFaces); !it.End(); ++it) {
      nbComponents->Append(it.GetData());
    }
  }
  return ListCells(_Outcome.disconnectedFaces, *this, faces, images);
}
unsigned char ZEOQDPolyBodyPrivateImporter::GetPolyFacesWithMissingEdges(ZEORawCollPV& faces, ZEOListPtrZEOCell* images,
                                                                         ZEOListPtrZEOCell* missingEdges) const {
  if (missingEdges) *missingEdges = _Outcome.missingEdges;
  return ListCells(_Outcome.facesWithMissingEdges, *this, faces, images);
}
unsigned char ZEOQDPolyBodyPrivateImporter::GetPolyFacesWithMissingNonManifoldVertices(
    ZEORawCollPV& faces, ZEORawCollint& vertexIndexes) const {
  faces = _Outcome.facesWithMissingVertices;
  vertexIndexes = _Outcome.missingVertices;
  return faces.Size() > 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Images

short ZEOQDPolyBodyPrivateImporter::RetrieveImportedCellOriVsPolyCell(ZEOCell& image) const {
  short orientation = 1;
  // Only a customizer can know a cell that is turned against its polyhedral cell. A value other
  // than 1 and -1 becomes 2, which callers treat as unknown.
  if (_Customizer && _Customizer->RetrieveRelativeOrientationForUntouchedCell(image, orientation)) {
    return orientation == 1 || orientation == -1 ? orientation : 2;
  }
  return 1;
}

void ZEOQDPolyBodyPrivateImporter::SetImage(const ZEOPolyCell& polyCell, ZEOCell* image) {
  // Build has to size the table before this. The polyhedral cell is stored beside its image so
  // that GetImage can tell it from a cell of another body with the same tag.
  _Outcome.imports[polyCell.GetCellTag()] = {&polyCell, image, false};
}

ZEOCell* ZEOQDPolyBodyPrivateImporter::GetImage(ZEOPolyCell* cell, short* orientation) const {
  const std::size_t tag = cell ? cell->GetCellTag() : 0;
  // The cell may belong to another body.
  const bool isKnown = tag < _Outcome.imports.size() && _Outcome.imports[tag].polyCell == cell;
  ZEOCell* image = isKnown ? _Outcome.imports[tag].image : nullptr;
  // Without an image the orientation is 2, the same value as for an unknown one, so callers have
  // to look at the image first.
  if (orientation) *orientation = image ? RetrieveImportedCellOriVsPolyCell(*image) : 2;
  return image;
}
ZEOFace* ZEOQDPolyBodyPrivateImporter::GetImage(ZEOPolyFace& face, short* orientation) const {
  return static_cast<ZEOFace*>(GetImage(static_cast<ZEOPolyCell*>(&face), orientation));
}
ZEOEdge* ZEOQDPolyBodyPrivateImporter::GetImage(ZEOPolyEdge& edge, short* orientation) const {
  return static_cast<ZEOEdge*>(GetImage(static_cast<ZEOPolyCell*>(&edge), orientation));
}
ZEOVertex* ZEOQDPolyBodyPrivateImporter::GetImage(ZEOPolyVertex& vertex) const {
  return static_cast<ZEOVertex*>(GetImage(static_cast<ZEOPolyCell*>(&vertex)));
}
ZEOVolume* ZEOQDPolyBodyPrivateImporter::GetImage(ZEOPolyVolume& volume) const {
  return static_cast<ZEOVolume*>(GetImage(static_cast<ZEOPolyCell*>(&volume)));
}

ZEOFace* ZEOQDPolyBodyPrivateImporter::GetImage(ZEOPolyFace& face, const ZEOIPolyMesh*& mesh,
                                                ZEOMapOfIntToInt* vertexMap, ZEOMapOfIntToInt* triangleMap) const {
  ZEOFace* image = GetImage(face);
  const ZEOGeoPolySurface* surface = image ? image->GetPolySurface() : nullptr;
  mesh = surface ? surface->GetMesh() : nullptr;
  const auto numbers = _Outcome.meshNumbers.find(&face);
  const bool areKnown = mesh && numbers != _Outcome.meshNumbers.end();
  // Maps without known numbers are emptied, so that the caller doesn't go on with the content of
  // an earlier call.
  if (vertexMap) *vertexMap = areKnown ? numbers->second.vertices : ZEOMapOfIntToInt();
  if (triangleMap) *triangleMap = areKnown ? numbers->second.triangles : ZEOMapOfIntToInt();
  // A face whose image has no polyhedral surface gives null here, although the other overloads
  // return its image.
  return mesh ? image : nullptr;
}
