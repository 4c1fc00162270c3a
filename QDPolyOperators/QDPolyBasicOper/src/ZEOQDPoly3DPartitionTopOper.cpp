/*
 * Fills the space bounded by skins, with a short way for simple input and an engine for the rest.
 * A run sorts the domains by kind, and if they are only closed shells without common edges, in
 * alternating mode and without further options, it nests them by volume and enclosure and builds
 * the lumps itself. If that way isn't open or gives nothing, the engine gets the same sorted
 * skins. The public operator only writes the options of the extension, so they must be set before
 * the run.
 */
#include "public/ZEOQDPoly3DPartitionTopOper.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyBodyServices/ZEOQDPolyBodyCellNeighborhood.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolyhedralMathematics/ZEOBoxNesting.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPoly3DPartitionEngine.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolyRecord.h"
#include "framework/ZEOQDPolyVariables.h"

// Fills closed shells directly if they are only nested or lie side by side. The engine does everything else.
class ZEOQDPoly3DPartitionTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPoly3DPartitionTopExt, "Poly3DPartition")

  ZEOQDPoly3DPartitionTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body) {}

  struct Options {
    ZEOListPtrZEODomain fullDomains;
    ZEOListPtrZEOBody smartVolumeBodies;
    int volumeFilterMode = 0;
  };
  Options options;

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;

 private:
  // The domains of the body by kind.
  struct Skins {
    ZEOListPtrZEODomain closedShells, openShells, wires, points;
    // Decides both whether the short way is open and whether the engine is given edges.
    bool haveConnections = false;  // whether there are edges where shells end or meet
  };
  HRESULT SortDomains(Skins& skins) const;
  bool IsNestingEnough(const Skins& skins) const;
  // Both return null if there is no result.
  ZEOBody* ComputeNestedShellVolumes(const ZEOListPtrZEODomain& shells) const;
  ZEOBody* RunEngine(const Skins& skins) const;
  void AddEdgeConnections(ZEOQDPoly3DPartitionEngine& engine) const;

  ZEOBody& _Body;
};

namespace {

// A shell and its place in the nesting. The field isVoid alternates with depth: of three shells
// inside each other, the outermost has false, the next true and the innermost false.
struct NestedShell {
  double volume;                     // above 0 if its oriented normals point inwards
  int parent = ZEOBoxNesting::None;  // innermost shell around it
  bool isVoid = false;
};

// Returns the shells with their nesting, in the same order. Returns nothing if one of them encloses nothing, or
// coincides with another one.
std::vector<NestedShell> NestShells(const ZEOListPtrZEODomain& domains, double resolution) {
  ZEOQDPolyDomainNesting nesting(resolution);
  std::vector<NestedShell> shells;
  std::vector<ZEOMathBox> boxes;
  for (const ZEODomain* domain : domains) {
    // The number returned here also serves as index into shells and boxes, so the domains must be
    // added once each and in list order.
    const int shell = nesting.AddDomain(*domain);
    shells.push_back({nesting.GetVolume({{shell, 1}})});
    // An empty result tells the caller to give up the short way; it isn't an error.
    if (!nesting.HasContent({{shell, 1}})) return {};
    boxes.push_back(nesting.GetBox(shell));
  }
  const auto isSmaller = [&](int a, int b) { return std::abs(shells[a].volume) < std::abs(shells[b].volume); };
  std::vector<int> bySize(shells.size());
  std::iota(bySize.begin(), bySize.end(), 0);
  // Sorting the reversed range puts the largest first: volumes 1, -8 and 27 are visited as 27, -8,
  // 1. A parent thus has its final isVoid before the shells inside it read it.
  std::sort(bySize.rbegin(), bySize.rend(), isSmaller);

  // The boxes are moved away here, so the loop below asks the nesting for them instead.
  const ZEOBoxNesting tree(std::move(boxes), resolution);
  bool isDecided = true;
  for (const int shell : bySize) {
    const auto isAround = [&](int other) {
      const HRESULT answer = other == shell ? S_FALSE : nesting.IsEnclosing({{other, 1}}, shell);
      // One failed answer spoils the whole nesting, even if later answers succeed, because a wrong
      // parent would swap matter and void further inside.
      isDecided = isDecided && answer >= 0;
      // The parent must be strictly larger. Shells of equal size therefore can't become parents of
      // each other, and a parent comes earlier in bySize.
      return answer == S_OK && isSmaller(shell, other);
    };
    const int parent = shells[shell].parent = tree.FindInnermost(nesting.GetBox(shell), isAround, isSmaller);
    shells[shell].isVoid = parent != ZEOBoxNesting::None && !shells[parent].isVoid;
  }
  return isDecided ? shells : std::vector<NestedShell>();
}

// Tells whether two shells use the same edge object. Edges that merely coincide in space don't
// count, since the set compares pointers.
bool HaveCommonEdges(const ZEOListPtrZEODomain& shells) {
  if (shells.Size() < 2) return false;
  ZEOSetOfPtr seen;
  for (const ZEODomain* shell : shells) {
    for (const ZEOCell* edge : shell->GetCells(1)) {
      // Insert gives S_OK only for a new entry, so another answer means that the edge was met
      // before.
      if (seen.Insert(edge) != S_OK) return true;
    }
  }
  return false;
}

}  // namespace

int ZEOQDPoly3DPartitionTopExt::RunOperator() {
  Clear();
  Skins skins;
  if (SortDomains(skins) < 0) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");
  ZEOBody* result = IsNestingEnough(skins) ? ComputeNestedShellVolumes(skins.closedShells) : nullptr;
  // A null result of the short way isn't a failure: the engine then tries the same skins.
  SetResult(result ? result : RunEngine(skins));
  if (GetResult()) return S_OK;
  // Without closed shells the likely cause is an opening, and a message is set for it. Otherwise
  // only the code is returned.
  return skins.closedShells.Size() > 0 ? E_FAIL : Fail("TopOpInCavityExtract_ERR_7418", "ZEOTopologicalOperators");
}

HRESULT ZEOQDPoly3DPartitionTopExt::SortDomains(Skins& skins) const {
  for (ZEODomain* domain : _Body.GetDomains()) {
    if (const auto* shell = ZEOKVXCast<ZEOShell>(domain)) {
      (shell->IsClosed() ? skins.closedShells : skins.openShells).Append(domain);
    } else if (ZEOKVXCast<ZEOWire>(domain)) {
      skins.wires.Append(domain);
    } else if (domain->GetDimension() == 0) {
      skins.points.Append(domain);
    } else {
      return E_FAIL;
    }
  }
  // One open shell is enough. Closed shells count as connected only if they share an edge, as two
  // boxes with a common edge do.
  skins.haveConnections = skins.openShells.Size() > 0 || HaveCommonEdges(skins.closedShells);
  return S_OK;
}

bool ZEOQDPoly3DPartitionTopExt::IsNestingEnough(const Skins& skins) const {
  // The count excludes wires, points and open shells: three closed shells and a wire make four
  // domains, and the engine is used. An empty body passes, but yields no nested shells and so ends
  // up at the engine too.
  return !ZEOQDPolyVariables::ZEOQDPoly3DPartition_ForceDisconnectEngine &&
         options.volumeFilterMode == ZEOQDPoly3DPartitionEngine::Alternating && !skins.haveConnections &&
         skins.closedShells.Size() == _Body.GetNbDomains() && options.fullDomains.Size() == 0 &&
         options.smartVolumeBodies.Size() == 0;
}

// Makes a lump for each shell that isn't a void, with the shells directly inside it as voids.
ZEOBody* ZEOQDPoly3DPartitionTopExt::ComputeNestedShellVolumes(const ZEOListPtrZEODomain& domains) const {
  const std::vector<NestedShell> shells = NestShells(domains, _Tolerance.ResolutionForLengthTest());
  if (shells.empty()) return nullptr;
  // Adds a shell with its normals towards the matter. Location is 1 for the outer boundary and -1
  // for a void.
  const auto addShell = [&](ZEOVolume& volume, int number, int location) {
    // The list counts from 1, the nesting from 0.
    auto& shell = static_cast<ZEOShell&>(*domains[number + 1]);
    // Normals must point into an outer shell and out of a void. An outer shell of volume -8 gives
    // -8 and is reversed; a void of volume 8 gives -8 too and is reversed, while one of volume -8
    // gives 8 and stays.
    const bool facesAway = shells[number].volume * location < 0;
    volume.AddDomain(facesAway ? *_ToolKit.CreateShellWithReverseOrientation(shell) : shell, location);
  };
  ZEOBody* body = _PolyFactory.CreateBody();
  // Entries of voids stay null. They aren't read, because the parent of a void is never a void
  // itself.
  std::vector<ZEOVolume*> volumes(shells.size());
  for (int shell = 0; shell < domains.Size(); ++shell) {
    if (shells[shell].isVoid) continue;
    volumes[shell] = _PolyFactory.CreateVolume();
    addShell(*volumes[shell], shell, 1);
    ZEOLump* lump = _PolyFactory.CreateLump();
    lump->AddCell(*volumes[shell], 1);
    body->AddDomain(*lump);
  }
  // Needs its own pass: a void may precede its parent in the list, and the volume of the parent
  // must exist by then.
  for (int shell = 0; shell < domains.Size(); ++shell) {
    if (shells[shell].isVoid) addShell(*volumes[shells[shell].parent], shell, -1);
  }
  return body;
}

// Passes shells before edges, because an edge connection refers to shells that the engine already
// knows.
ZEOBody* ZEOQDPoly3DPartitionTopExt::RunEngine(const Skins& skins) const {
  ZEOQDPoly3DPartitionEngine engine(_PolyFactory, GetSoftwareConfiguration());
  engine.SetVolumeFilterMode(options.volumeFilterMode);
  engine.SetSmartVolumeBodies(options.smartVolumeBodies);
  engine.SetListOfFullDomains(options.fullDomains);
  engine.AddDomains(skins.closedShells);
  engine.AddDomains(skins.openShells);
  if (skins.haveConnections) AddEdgeConnections(engine);
  engine.AddDomains(skins.wires);
  engine.AddDomains(skins.points);
  return engine.Run();
}

void ZEOQDPoly3DPartitionTopExt::AddEdgeConnections(ZEOQDPoly3DPartitionEngine& engine) const {
  ZEOListPtrZEOCell cells;
  ZEORawCollPV vertices, edges;
  // Covers the whole body, so edges of closed shells are included as well.
  ZEOQDPolyBodyCellNeighborhood::BuildBodyCellNeighborhoods(_Body, cells, vertices, edges);
  for (void* edge : edges) engine.AddEdgeConnection(*static_cast<ZEOQDPolyBodyEdgeNeighborhood*>(edge));
  ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(vertices);
  ZEOQDPolyBodyCellNeighborhood::RemoveBodyCellNeigborhoods(edges);
}

void ZEOQDPoly3DPartitionTopExt::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(&_Body, ZEOChangedInput);
  // The two lists go into different groups of inputs, which is how the loader tells them apart
  // again. A change here needs the same change in ZEOLoadPoly3DPartition.
  AddInputObjects(ZEOListPtrZEOIKVXObject(options.fullDomains), ZEOReadInput);
  AddInputObjects(ZEOListPtrZEOIKVXObject(options.smartVolumeBodies), ZEOFurtherInput);
}

void ZEOQDPoly3DPartitionTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 35, "#     ZEOQDPoly3DPartitionTopExt     ", GetSoftwareConfiguration());
  const char* const modes[] = {
      "  * No filter -> Keep All ",
      "  * alternative selection from the outside = outer volumes, holes, inner volumes, holes, inner volumes ",
      "  * Use input shell orientation as matter side to select parts to fill "};
  const bool isKnown = options.volumeFilterMode >= 0 && options.volumeFilterMode <= 2;
  out << "  * Input surfacic body = " << ZEOQDPolyNameAndTag{&_Body} << "\n\n";
  out << "  _VolumeFilterMode = " << options.volumeFilterMode
      << (isKnown ? modes[options.volumeFilterMode] : "  * Unexpected value ") << "\n\n";
  for (int k = 1; k <= options.fullDomains.Size(); ++k) {
    out << "  * Spec Full Domain [" << kvxsetw(2) << k << "] = " << ZEOQDPolyNameAndTag{options.fullDomains[k]} << "\n";
  }
  for (int k = 1; k <= options.smartVolumeBodies.Size(); ++k) {
    out << "  * Smart Volume Body [" << kvxsetw(2) << k << "] = " << ZEOQDPolyNameAndTag{options.smartVolumeBodies[k]}
        << "\n";
  }
  out << "\n";
}

void ZEOQDPoly3DPartitionTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  // Only the mode is recorded as a value; the domains and bodies are registered as inputs. The
  // recorded name differs from that of the field.
  record.Long("_VolumeFilterMode", options.volumeFilterMode);
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPoly3DPartitionTopOper)

void ZEOQDPoly3DPartitionTopOper::SetListOfFullDomains(const ZEOListPtrZEODomain& domains) {
  GetExtension().options.fullDomains = domains;
}
void ZEOQDPoly3DPartitionTopOper::SetSmartVolumeBodies(const ZEOListPtrZEOBody& bodies) {
  GetExtension().options.smartVolumeBodies = bodies;
}
// Takes any number. The engine fills all regions for values other than 1 and 2, and the short way
// is open only for 1.
void ZEOQDPoly3DPartitionTopOper::SetVolumeFilterMode(int mode) { GetExtension().options.volumeFilterMode = mode; }

ZEOQDPoly3DPartitionTopOper* ZEOCreatePoly3DPartitionTopOper(ZEOGeoFactory* factory, ZEOTopData* topData,
                                                             ZEOBody* body) {
  // Callers must expect null if the body isn't polyhedral.
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPoly3DPartitionTopOper>(factory, topData, *body);
}

extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPoly3DPartition(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* body = loader.GetChangedInput<ZEOBody>(1);
  ZEOQDPoly3DPartitionTopOper* oper = ZEOCreatePoly3DPartitionTopOper(loader.GetFactory(), &loader.GetTopData(), body);
  // The creation may have returned null, so both setters are guarded, and Finish is called in
  // either case.
  if (oper) oper->SetListOfFullDomains(loader.Select<ZEODomain>(loader.GetReadInputs()));
  if (oper) oper->SetSmartVolumeBodies(loader.Select<ZEOBody>(loader.GetFurtherInputs()));
  return loader.Finish(oper);
}
