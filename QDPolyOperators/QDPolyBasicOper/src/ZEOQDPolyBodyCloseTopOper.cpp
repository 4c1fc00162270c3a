#include "public/ZEOQDPolyBodyCloseTopOper.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "QDPolyBasicOper/ZEOQDPolyOperTopExt.h"
#include "QDPolyBodyServices/ZEOQDPolyBasicGeoServices.h"
#include "QDPolyBodyServices/ZEOQDPolyPlanarToolKit.h"
#include "QDPolyBodyServices/ZEOQDPolyShellsOfVolumes.h"
#include "QDPolyBodyServices/ZEOQDPolyTemporaryBody.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOGeometricObjects/ZEOKVXDebug.h"
#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOPolygonalTools/ZEOPolyWindingNumbers2D.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolyObjects/ZEOQDPolyAnomaly.h"
#include "ZEOQDPolyObjects/ZEOQDPolyInternalError.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTopoTools.h"
#include "ZEOTopologicalObjects/ZEOLowerUses.h"
#include "ZEOTopologicalObjects/ZEOTopMathEvalToolKit.h"
#include "framework/ZEOQDPolyCreateOperator.h"
#include "framework/ZEOQDPolyDump.h"
#include "framework/ZEOQDPolyLoader.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "framework/ZEOQDPolyVariables.h"
#include "public/ZEOQDPoly3DPartitionTopOper.h"
#include "public/ZEOQDPolyBodyChecker.h"
#include "public/ZEOQDPolyPlanarPartitionTopOper.h"

namespace {

// Returns the number in an environment variable, or `standard` if it isn't set or not between these limits.
int ReadVariable(const char* text, int least, int most, int standard) {
  if (!text) return standard;
  const int value = std::atoi(text);
  return value >= least && value <= most ? value : standard;
}

// For developers: saves the objects under this name.
void Capture(const ZEOListPtrZEOIKVXObject& objects, const char* name) {
  if (ZEOCX_NKVX* debug = ZEOCX_NKVX::GetDebug(name, {}, 0)) debug->SaveObjects(objects, {}, nullptr, 0);
}

void PutName(ZEOBody* body, const char* name) {
  if (ZEOQDPolyVariables::ClosePHPutName != 0) ZEOBodyPutName(body, name);
}

// Starts a trace line about a step.
ZEOKVXOutput& Trace() { return ZEOKVXOutput::GetOut() << "ZEOQDPolyBodyCloseTopExt::Close_STCs : "; }

}  // namespace

// Closes the openings of the open shells with planar faces, and then fills all closed shells with matter.
class ZEOQDPolyBodyCloseTopExt : public ZEOQDPolyOperTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolyBodyCloseTopExt, "PolyBodyClose")

  ZEOQDPolyBodyCloseTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body)
      : ZEOQDPolyOperTopExt(factory, topData), _Body(body) {}

  struct Options {
    std::optional<double> tolerance;
    ZEODynBooleanType booleanType = ZEOBoolNone;
    ZEOBody* booleanOperand = nullptr;
  };
  Options options;

  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;

 private:
  // The borders of all openings that lie in one plane.
  struct Opening {
    ZEOMathPlane plane;
    ZEOPlane* surface;  // the plane on which one of the borders was made, if any
    ZEOListPtrZEOWire borders;
    int number;  // from 1
  };
  static void TraceOpening(const char* step, const Opening& opening);
  // The faces of the open shells, found by their boxes.
  struct FaceTree {
    explicit FaceTree(const ZEOListPtrZEOCell& cells);
    std::vector<const ZEOFace*> faces;  // in the order of the tree
    ZEOBoxTree tree;
  };
  // A face of an open shell in the plane of an opening.
  struct FlatFace {
    ZEOMathPoint2D inside;
    int shell;
  };
  // An edge of a border, oriented with its shell on the left.
  struct BorderEdge {
    ZEOEdge* edge;
    short orientation;
    bool hasOneFace;  // otherwise parts of the shell touch there

    ZEOVertex* GetStart() const { return orientation > 0 ? edge->GetStartVertex() : edge->GetEndVertex(); }
    ZEOVertex* GetEnd() const { return orientation > 0 ? edge->GetEndVertex() : edge->GetStartVertex(); }
    ZEOMathVector GetDirectionFrom(bool isStart) const;
  };

  double GetTolerance() const { return options.tolerance.value_or(_Tolerance.ResolutionForLengthTest()); }

  HRESULT CloseShells(const ZEOListPtrZEODomain& open, ZEOListPtrZEODomain& closed, ZEOQDPolyWorkingObjects& working);
  HRESULT FindBorders(ZEODomain& shell, ZEOBody& borders);
  static std::vector<BorderEdge> FindBorderEdges(const ZEODomain& shell);
  using Border = std::vector<const BorderEdge*>;
  using EdgesByStart = std::unordered_map<const ZEOVertex*, Border>;
  Border FollowBorder(const BorderEdge& first, EdgesByStart& startingAt, ZEODomain& shell) const;
  void SortByTurn(const BorderEdge& edge, Border& following, ZEODomain& shell) const;
  bool IsPlanar(const Border& border) const;
  HRESULT FindOpenings(const ZEOBody& borders, std::vector<Opening>& openings);
  bool FindPlane(ZEOWire& border, ZEOMathPlane& plane, ZEOPlane*& surface) const;
  bool IsInPlane(const ZEOWire& border, const ZEOMathPlane& plane) const;
  // `faces` are those of the shells; the new ones are appended.
  HRESULT FillOpenings(std::vector<Opening>& openings, bool keepsBodies, ZEOListPtrZEOCell& faces,
                       ZEOQDPolyWorkingObjects& working);
  HRESULT FindNests(const Opening& opening, const std::vector<FlatFace>& faces, std::vector<ZEOListPtrZEOWire>& nests);
  std::vector<FlatFace> FindFlatFaces(const Opening& opening, const FaceTree& faces) const;
  ZEOBody* FillOpening(Opening& opening, const ZEOListPtrZEOWire& nest, double start, double end,
                       ZEOQDPolyWorkingObjects& working);
  HRESULT CheckClosedBody(ZEOBody& body);
  HRESULT FailWithoutVolumes(const ZEOBody& skins);
  HRESULT FailOnOverlap();
  HRESULT FailAtOpening(const ZEOListPtrZEOWire& borders, const char* messageId = "TopOpInCloseInvalidOpening");

  ZEOBody& _Body;
  ZEOObjectNumbers _ShellOf;  // by face and by border: the rank of its open shell, from 1
  // By open shell: the distance within which its faces lie in a plane. Shells that are flat as a whole have the
  // tolerance, others the resolution: they may have walls thinner than the tolerance.
  std::map<int, double> _Flatness;
  // How planes are found and used. 0: only mathematical planes. 1 and more: a plane on which borders were made is
  // preferred. 2 and more: the new faces lie on that plane. 3: if there is none, a new plane is created for them.
  const int _PlaneMode = ReadVariable(ZEOQDPolyVariables::ClosePHRetrieveZEOPlane, 0, 3, 3);
};

// ---------------------------------------------------------------------------------------------------------------------
// The run

int ZEOQDPolyBodyCloseTopExt::RunOperator() {
  Clear();
  Capture({&_Body}, "PolyCloseOperator_InputBody");
  if (!_Body.IsHomogeneous(2)) return Fail("QDPolyInPolyBody_InvalidInput_ERR_9230");

  ZEOListPtrZEODomain open, closed;
  for (ZEODomain* shell : _Body.GetDomains(2)) {
    (static_cast<const ZEOShell&>(*shell).IsClosed() ? closed : open).Append(shell);
  }
  Trace() << "_ClosePHRetrieveZEOPlane " << _PlaneMode << "\n";
  Trace() << "nShe " << open.Size() + closed.Size() << "\n";
  const int nbClosed = closed.Size();
  ZEOQDPolyWorkingObjects working;
  ZEOBody* skins = &_Body;
  if (open.Size() > 0) {
    if (CloseShells(open, closed, working) < 0) return E_FAIL;
    skins = working.Add(_PolyFactory.CreateBody());
    for (ZEODomain* shell : closed) skins->AddDomain(*shell);
  }
  Trace() << "nClosedShellsINI " << nbClosed << "\n";
  Trace() << "nClosedShellsNEW " << closed.Size() - nbClosed << "\n";

  ZEOQDPolySubOperator fill(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePoly3DPartitionTopOper(&_PolyFactory, topData, skins);
  });
  if (fill) fill->SetVolumeFilterMode(1);
  if (RunSubOperator(fill, 60.0, 95.0) < 0) return FailWithoutVolumes(*skins);
  if (fill.GetResult() && ZEOQDPolyDoShellsOverlap(*fill.GetResult(), _Tolerance, _ToolKit)) return FailOnOverlap();
  if (fill.GetResult()) Capture({fill.GetResult()}, "PolyCloseOperator_ResultBody");
  SetResult(fill.TakeResult());
  return S_OK;
}

// The fill gives no reason for its failure if shells coincide.
HRESULT ZEOQDPolyBodyCloseTopExt::FailWithoutVolumes(const ZEOBody& skins) {
  const bool hasReason = !dynamic_cast<const ZEOQDPolyInternalError*>(GetPendingError());
  if (hasReason || !ZEOQDPolyTopoTools::DoBoxesMeet(skins.GetDomains(), -_Tolerance.GetResolution())) return E_FAIL;
  return FailOnOverlap();
}

// Fails because openings can't be closed. The error shows their borders.
HRESULT ZEOQDPolyBodyCloseTopExt::FailAtOpening(const ZEOListPtrZEOWire& borders, const char* messageId) {
  ZEOListPtrZEOCell edges;
  for (const ZEOWire* border : borders) edges.Append(border->GetCells(1));
  return Fail(messageId, edges, "ZEOTopologicalOperators");
}

HRESULT ZEOQDPolyBodyCloseTopExt::FailOnOverlap() {
  SetPendingError(ZEOQDPolyMakeOverlapError("QDPolyInPolyBodyClose_ERR_9238", {&_Body}));
  return E_FAIL;
}

// Appends the shells that result from closing the open ones.
HRESULT ZEOQDPolyBodyCloseTopExt::CloseShells(const ZEOListPtrZEODomain& open, ZEOListPtrZEODomain& closed,
                                              ZEOQDPolyWorkingObjects& working) {
  // 0 closes nothing, 1 a single opening, 2 all. If the level is negative, the working bodies are kept for inspection.
  const int level = ReadVariable(ZEOQDPolyVariables::ClosePHPlanar, -2, 2, 2);
  Trace() << "_STC_closure_level_signed " << level << "\n";
  Trace() << "_STC_closure_level_positive " << std::abs(level) << "\n";
  if (level == 0) return E_FAIL;
  Trace() << "nSTC " << open.Size() << "\n";
  ZEOBody* borders = working.Add(_PolyFactory.CreateBody());
  ZEOListPtrZEOCell faces;
  int number = 0;
  for (ZEODomain* shell : open) {
    const int nbKnown = borders->GetNbDomains();
    if (FindBorders(*shell, *borders) < 0) return E_FAIL;
    ++number;
    for (int rank = nbKnown + 1; rank <= borders->GetNbDomains(); ++rank) _ShellOf[*borders->GetDomain(rank)] = number;
    for (ZEOCell* face : shell->GetOrientedCells()) {
      _ShellOf[*face] = number;
      faces.Append(face);
    }
    ZEOMathPlane plane;
    const bool isFlat =
        ZEOQDPolyBasicGeoServices::RetrieveEquivalentPlane(GetSoftwareConfiguration(), *shell, GetTolerance(), plane);
    _Flatness[number] = isFlat ? GetTolerance() : _Tolerance.ResolutionForLengthTest();
  }

  Capture({&_Body, borders}, "PolyCloseOperator_InputFreeBoundaries");
  PutName(borders, "Boundary");
  std::vector<Opening> openings;
  if (FindOpenings(*borders, openings) < 0) return E_FAIL;
  if (std::abs(level) == 1 && borders->GetNbDomains() != 1) return E_FAIL;

  if (FillOpenings(openings, level < 0, faces, working) < 0) return E_FAIL;
  if (level < 0) working.Release(borders);

  ZEOListPtrZEODomain made;
  ZEOBody* body = working.Add(CreateBodyFromListOfCells(faces, nullptr, &made));
  if (!body || CheckClosedBody(*body) < 0) return E_FAIL;
  Trace() << "nShellsToClose/nCreatedDomains " << open.Size() << "/" << made.Size() << " : "
          << (open.Size() == made.Size() ? "same" : "differ") << "\n";
  for (ZEODomain* shell : made) {
    if (!static_cast<const ZEOShell&>(*shell).IsClosed()) return FailAtOpening({});
    closed.Append(shell);
  }
  ReportDeletion(borders->GetCells(1));
  return S_OK;
}

// Adds one wire for each opening, even if several openings touch.
HRESULT ZEOQDPolyBodyCloseTopExt::FindBorders(ZEODomain& shell, ZEOBody& borders) {
  const std::vector<BorderEdge> edges = FindBorderEdges(shell);
  EdgesByStart startingAt;
  for (const BorderEdge& edge : edges) startingAt[edge.GetStart()].push_back(&edge);
  std::unordered_set<const BorderEdge*> used;
  for (const BorderEdge& first : edges) {
    if (used.contains(&first)) continue;
    ZEOWire* border = _PolyFactory.CreateWire();
    borders.AddDomain(*border);
    bool isOpening = false;
    for (const BorderEdge* edge : FollowBorder(first, startingAt, shell)) {
      border->AddCell(*edge->edge, edge->orientation);
      isOpening |= edge->hasOneFace;
      used.insert(edge);
      std::erase(startingAt[edge->GetStart()], edge);
    }
    if (!isOpening) return FailAtOpening({border});  // a wall stands inside the shell
  }
  return edges.empty() ? FailAtOpening({}) : S_OK;
}

// Where parts of the shell touch along an edge, there may be more than one face beside an opening. The edge then
// belongs to the border if its faces don't all continue into each other.
std::vector<ZEOQDPolyBodyCloseTopExt::BorderEdge> ZEOQDPolyBodyCloseTopExt::FindBorderEdges(const ZEODomain& shell) {
  std::vector<BorderEdge> edges;
  ZEOObjectNumbers nbFaces, sumOfSides;
  ZEOForEachLowerUse(shell, [&](const ZEOCell& edge, int side, const ZEOCell&) {
    ++nbFaces[edge];
    sumOfSides[edge] += side;
  });
  ZEOForEachLowerUse(shell, [&](ZEOCell& edge, int side, const ZEOCell&) {
    int& sum = sumOfSides[edge];
    if (side * sum <= 0) return;
    sum -= side;
    edges.push_back({static_cast<ZEOEdge*>(&edge), static_cast<short>(side), nbFaces.Get(edge) == 1});
  });
  return edges;
}

ZEOMathVector ZEOQDPolyBodyCloseTopExt::BorderEdge::GetDirectionFrom(bool isStart) const {
  const bool isAtStartOfEdge = isStart == (orientation > 0);
  ZEOCrvParam start, end;
  ZEOMathVector tangent;
  edge->GetParams(start, end);
  edge->EvalTangent(isAtStartOfEdge ? start : end, tangent);
  return isAtStartOfEdge ? tangent : -1 * tangent;
}

// Where openings touch, several edges may follow. Returns the first path that leads back to its start in one plane, or
// the very first path if there is none.
ZEOQDPolyBodyCloseTopExt::Border ZEOQDPolyBodyCloseTopExt::FollowBorder(const BorderEdge& first,
                                                                        EdgesByStart& startingAt,
                                                                        ZEODomain& shell) const {
  constexpr int MostWays = 100;
  struct Fork {
    std::size_t length;  // length of the border at the fork
    Border others;       // other edges that may follow; the last one is tried next
  };
  std::vector<Fork> forks;
  Border border, firstWay;
  std::unordered_set<const BorderEdge*> isInBorder;
  const auto goOn = [&](const BorderEdge* next) {
    border.push_back(next);
    isInBorder.insert(next);
  };
  goOn(&first);
  for (int nbWays = 0; nbWays < MostWays;) {
    Border following = startingAt[border.back()->GetEnd()];
    std::erase_if(following, [&](const BorderEdge* next) { return isInBorder.contains(next); });
    const bool isBack = border.back()->GetEnd() == first.GetStart();
    if (!isBack && !following.empty() && (following.size() == 1 || IsPlanar(border))) {
      if (following.size() > 1) SortByTurn(*border.back(), following, shell);
      const BorderEdge* next = following.front();
      following.erase(following.begin());
      std::ranges::reverse(following);
      if (!following.empty()) forks.push_back({border.size(), following});
      goOn(next);
      continue;
    }
    if (isBack && IsPlanar(border)) return border;
    if (nbWays++ == 0) firstWay = border;
    while (!forks.empty() && forks.back().others.empty()) forks.pop_back();
    if (forks.empty()) break;
    for (; border.size() > forks.back().length; border.pop_back()) isInBorder.erase(border.back());
    goOn(forks.back().others.back());
    forks.back().others.pop_back();
  }
  return firstWay;
}

// The shell is on the left of all edges, and so the opening on their right: as seen from the vertex, the next edge is
// the first one counter-clockwise.
void ZEOQDPolyBodyCloseTopExt::SortByTurn(const BorderEdge& edge, Border& following, ZEODomain& shell) const {
  const ZEOQDPolyTemporaryBody alone(shell);
  ZEOMathDirection up;
  ZEOListPtrZEOFace faces;
  ZEOListValZEOMathDirection normals;
  _ToolKit.EvalNormalsAtVertex(*edge.GetEnd(), *alone.Get(), faces, normals, 2);
  ZEOQDPolyBasicToolKit::ComputeAverageOfNormals(normals, up);
  const ZEOMathDirection back(edge.GetDirectionFrom(false));
  std::ranges::stable_sort(following, {}, [&](const BorderEdge* next) {
    return back.GetAngleTo(ZEOMathDirection(next->GetDirectionFrom(true)), up);
  });
}

bool ZEOQDPolyBodyCloseTopExt::IsPlanar(const Border& border) const {
  std::vector<ZEOMathPoint> points;
  for (const BorderEdge* edge : border) {
    for (const ZEOMathPoint& point : edge->edge->GetPolyPoints(edge->orientation)) points.push_back(point);
  }
  const ZEOMathPoint start = points.front();
  const ZEOMathVector along =
      *std::ranges::max_element(points, {}, [&](const ZEOMathPoint& point) { return point.DistanceTo(start); }) - start;
  const ZEOMathVector normal = along ^ (*std::ranges::max_element(points, {}, [&](const ZEOMathPoint& point) {
                                 return (along ^ (point - start)).Norm();
                               }) - start);
  if (normal.Norm() <= GetTolerance() * along.Norm()) return true;  // they lie on a line: the normal is mere rounding
  return std::ranges::all_of(points, [&](const ZEOMathPoint& point) {
    return std::abs((point - start) * normal) <= GetTolerance() * normal.Norm();
  });
}

// Fails if an opening isn't planar.
HRESULT ZEOQDPolyBodyCloseTopExt::FindOpenings(const ZEOBody& borders, std::vector<Opening>& openings) {
  ZEOWire* notPlanar = nullptr;
  for (ZEODomain* domain : borders.GetDomains(1)) {
    auto& border = static_cast<ZEOWire&>(*domain);
    ZEOMathPlane plane;
    ZEOPlane* surface = nullptr;
    if (!FindPlane(border, plane, surface)) {
      notPlanar = &border;
      break;
    }
    auto opening = std::ranges::find_if(openings, [&](const Opening& other) { return IsInPlane(border, other.plane); });
    if (opening == openings.end()) {
      opening = openings.insert(opening, {plane, nullptr, {}, static_cast<int>(openings.size()) + 1});
    }
    if (!opening->surface) opening->surface = surface;
    opening->borders.Append(&border);
  }
  Trace() << "nFB " << borders.GetNbDomains() << "\n";
  Trace() << "AllPlanFB " << int(!notPlanar) << "\n";
  Trace() << "nMPdiff " << int(openings.size()) << "\n";
  for (const Opening& opening : openings) TraceOpening("resume", opening);
  return notPlanar ? FailAtOpening({notPlanar}, "TopOpInCloseNonPlanarOpening") : S_OK;
}

bool ZEOQDPolyBodyCloseTopExt::FindPlane(ZEOWire& border, ZEOMathPlane& plane, ZEOPlane*& surface) const {
  unsigned char isSupport = 0;
  if (_PlaneMode > 0) {
    const ZEOQDPolyPlanarToolKit planar(_PolyFactory, GetSoftwareConfiguration());
    surface = planar.RetrieveOriginalPlaneContainingAllInputWires({&border}, isSupport);
  }
  if (surface) plane = surface->GetPlane();
  Trace() << "Find_Or_Create_PlanarFreeBoundariesSet : FB #" << border.GetTag() << " : _Plane #"
          << (surface ? surface->GetTag() : 0) << " : _FullLogicalLink_ " << int(isSupport)
          << (surface ? " : _ZEOPlaneRetrieved_\n" : " : _ZEOMathPlaneRetrieved_\n");
  return surface ||
         ZEOQDPolyBasicGeoServices::RetrieveEquivalentPlane(GetSoftwareConfiguration(), border, GetTolerance(), plane);
}

// Checks the first vertex first, because that is enough for most borders.
bool ZEOQDPolyBodyCloseTopExt::IsInPlane(const ZEOWire& border, const ZEOMathPlane& plane) const {
  ZEOMathPoint start;
  border.GetVertex(0)->GetPoint(start);
  return std::abs((start - plane.GetOrigin()) * plane.GetNormal()) <= GetTolerance() &&
         ZEOQDPolyBasicGeoServices::IsTopologyOnPlane(GetSoftwareConfiguration(), border, GetTolerance(), plane);
}

// Traces the first ten borders of an opening.
void ZEOQDPolyBodyCloseTopExt::TraceOpening(const char* step, const Opening& opening) {
  constexpr int Most = 10;
  ZEOKVXOutput& out = Trace();
  out << step << " : planarset " << opening.number << " : nFB " << opening.borders.Size() << " : _Plane #"
      << (opening.surface ? opening.surface->GetTag() : 0);
  for (int rank = 1; rank <= std::min(opening.borders.Size(), Most); ++rank) {
    out << " : #" << opening.borders[rank]->GetTag();
  }
  out << (opening.borders.Size() > Most ? "...\n" : "\n");
}

HRESULT ZEOQDPolyBodyCloseTopExt::FillOpenings(std::vector<Opening>& openings, bool keepsBodies,
                                               ZEOListPtrZEOCell& faces, ZEOQDPolyWorkingObjects& working) {
  const FaceTree facesOfShells(faces);
  double done = 10.0;
  for (Opening& opening : openings) {
    std::vector<ZEOListPtrZEOWire> nests;
    if (FindNests(opening, FindFlatFaces(opening, facesOfShells), nests) < 0) return E_FAIL;
    for (const ZEOListPtrZEOWire& nest : nests) {
      const double start = std::exchange(done, done + 40.0 / openings.size() / nests.size());
      ZEOBody* filling = FillOpening(opening, nest, start, done, working);
      if (!filling) return E_FAIL;
      faces.Append(filling->GetCells(2));
      if (keepsBodies) working.Release(filling);
    }
  }
  return S_OK;
}

ZEOQDPolyBodyCloseTopExt::FaceTree::FaceTree(const ZEOListPtrZEOCell& cells) {
  for (const ZEOCell* cell : cells) faces.push_back(static_cast<const ZEOFace*>(cell));
  tree.BuildAndSort(faces, [](const ZEOFace* face) {
    ZEOMathBox box;
    face->GetBoundingBox(box);
    return box;
  });
}

std::vector<ZEOQDPolyBodyCloseTopExt::FlatFace> ZEOQDPolyBodyCloseTopExt::FindFlatFaces(const Opening& opening,
                                                                                        const FaceTree& faces) const {
  ZEOMathBox box;
  for (const ZEOWire* border : opening.borders) {
    ZEOMathBox borderBox;
    border->GetBoundingBox(borderBox);
    box.Add(borderBox);
  }
  std::vector<FlatFace> flat;
  const auto isNear = [&](const ZEOMathBox& other) { return box.IsIntersecting(other, GetTolerance()); };
  faces.tree.ForEach(isNear, [&](int place) {
    const ZEOFace& face = *faces.faces[place];
    const int shell = _ShellOf.Get(face);
    if (!ZEOQDPolyBasicGeoServices::IsTopologyOnPlane(GetSoftwareConfiguration(), face, _Flatness.at(shell),
                                                      opening.plane)) {
      return;
    }
    // Walls lower than the tolerance stand on the border, and don't count.
    constexpr double Steep = 0.5;
    ZEOMathPoint inside;
    ZEOMathDirection normal;
    ZEOTopMathEvalToolKit evaluation(_Tolerance, GetSoftwareConfiguration());
    if (evaluation.EvalPointAndNormalInFace(face, inside, normal) >= 0 &&
        std::abs(normal * opening.plane.GetNormal()) > Steep) {
      flat.push_back({opening.plane.Project(inside), shell});
    }
  });
  return flat;
}

// Finds the borders that are filled together: a border inside another one, with a gap all around, bounds a hole
// there. Borders side by side are filled separately. So are those of shells that are open to each other, and of shells
// that stand in a hole: they may touch, and each has its own edges there.
HRESULT ZEOQDPolyBodyCloseTopExt::FindNests(const Opening& opening, const std::vector<FlatFace>& faces,
                                            std::vector<ZEOListPtrZEOWire>& nests) {
  struct Outline {
    ZEOPolyWindingNumbers2D around;
    double area;                                  // below 0 if the border runs clockwise
    std::vector<ZEOMathPoint2D> outside, inside;  // points beside the middle of each bar
  };
  const auto lay = [](const ZEOMathPoint2D& place) { return ZEOMathPoint(place.GetX(), place.GetY(), 0); };
  std::vector<Outline> outlines;
  std::vector<ZEOMathBox> boxes;
  for (const ZEOWire* border : opening.borders) {
    std::vector<ZEOMathPoint2D> loop;
    ZEOMathBox& box = boxes.emplace_back();
    for (const auto& [edge, orientation] : border->GetOrientedCells<ZEOEdge>()) {
      for (const ZEOMathPoint& point : edge->GetPolyPoints(orientation)) {
        box.Add(lay(loop.emplace_back(opening.plane.Project(point))));
      }
    }
    double area = 0;
    for (std::size_t i = 1; i < loop.size(); ++i) area += (loop[i - 1] - loop[0]) ^ (loop[i] - loop[i - 1]);
    const double step = std::copysign(4 * _Tolerance.GetResolution(), -area);
    Outline& outline = outlines.emplace_back(ZEOPolyWindingNumbers2D(loop), area);
    for (std::size_t i = 1; i < loop.size(); ++i) {
      const ZEOMathVector2D bar = loop[i] - loop[i - 1];
      if (bar.Norm() == 0) continue;
      const ZEOMathPoint2D middle = loop[i - 1] + 0.5 * bar;
      const ZEOMathVector2D out = step / bar.Norm() * bar.GetLeftNormal();
      outline.outside.push_back(middle + out);
      outline.inside.push_back(middle - out);
    }
  }
  ZEODisjointSets sets(opening.borders.Size());
  ZEOBoxTree tree;
  const std::vector<int> outlineAt = tree.Build(boxes);
  const auto isIn = [&](const std::vector<ZEOMathPoint2D>& points, int other) {
    return std::ranges::all_of(points, [&](const auto& point) { return outlines[other].around.Get(point) != 0; });
  };
  for (int i = 0; i < std::ssize(outlines); ++i) {
    const Outline& outline = outlines[i];
    std::vector<int> around, alike;  // outlines around this one, and others that coincide with it
    tree.ForEach([&](const ZEOMathBox& box) { return box.IsContaining(lay(outline.inside[0]), 0.0); },
                 [&](int place) {
                   const int other = outlineAt[place];
                   if (other == i || !isIn(outline.inside, other)) return;
                   (isIn(outlines[other].inside, i) ? alike : around).push_back(other);
                 });
    if (around.empty()) continue;
    const int next = *std::ranges::min_element(around, {}, [&](int k) { return std::abs(outlines[k].area); });
    // Of two outlines that coincide, the one that runs against the next one around them bounds a hole, and the other
    // one fills it.
    const auto isHole = [&](int number) { return outlines[number].area * outlines[next].area < 0; };
    const bool fillsHole = !isHole(i) && std::ranges::any_of(alike, isHole);
    if ((std::ssize(around) + fillsHole) % 2 == 1 && isIn(outline.outside, next)) sets.Join(next, i);
  }
  const std::vector<int> nestOf = sets.NumberSets();
  std::set<std::pair<int, int>> shellsOfNests;
  for (int i = 0; i < std::ssize(nestOf); ++i) {
    if (nestOf[i] == std::ssize(nests)) nests.emplace_back();
    nests[nestOf[i]].Append(opening.borders[i + 1]);
    shellsOfNests.emplace(nestOf[i], _ShellOf.Get(*opening.borders[i + 1]));
  }

  // A new face may not lie on one of the same shell: there would be no matter between them.
  const auto isFilled = [&](const FlatFace& face) {
    std::map<int, int> nbAround;  // by nest
    tree.ForEach([&](const ZEOMathBox& box) { return box.IsContaining(lay(face.inside), 0.0); },
                 [&](int place) {
                   const int other = outlineAt[place];
                   if (isIn({face.inside}, other)) ++nbAround[nestOf[other]];
                 });
    return std::ranges::any_of(nbAround, [&](const auto& around) {
      return around.second % 2 == 1 && shellsOfNests.contains({around.first, face.shell});
    });
  };
  return std::ranges::any_of(faces, isFilled) ? FailAtOpening(opening.borders) : S_OK;
}

// Returns a planar body whose faces use the border edges.
ZEOBody* ZEOQDPolyBodyCloseTopExt::FillOpening(Opening& opening, const ZEOListPtrZEOWire& nest, double start,
                                               double end, ZEOQDPolyWorkingObjects& working) {
  TraceOpening("Compute_PlanarPartitionBody", opening);
  ZEOBody* borders = working.Add(_PolyFactory.CreateBody());
  for (ZEOWire* border : nest) borders->AddDomain(*border);
  PutName(borders, "PlanarPartition_Input");
  if (_PlaneMode == 3 && !opening.surface) opening.surface = working.Add(_PolyFactory.CreatePlane(opening.plane));

  ZEOQDPolySubOperator fill(MakeChildTopData(), [&](ZEOTopData* topData) {
    return _PlaneMode >= 2 && opening.surface
               ? ZEOCreatePolyPlanarPartitionTopOper(&_PolyFactory, topData, borders, opening.surface)
               : ZEOCreatePolyPlanarPartitionTopOper(&_PolyFactory, topData, borders, opening.plane);
  });
  if (!fill) return nullptr;
  fill->SetFaceSelectionMode(2);
  fill->EnableKeepEdges();
  fill->SetPartitionOrientation(1);
  if (TrySubOperator(fill, start, end) != S_OK) {
    if (!HasBeenInterrupted()) FailAtOpening(nest);
    return nullptr;
  }
  InsertJournalOf(fill);
  PutName(fill.GetResult(), "PlanarPartition_Result");
  return working.Add(fill.TakeResult());
}

HRESULT ZEOQDPolyBodyCloseTopExt::CheckClosedBody(ZEOBody& body) {
  const std::unique_ptr<ZEOQDPolyBodyChecker> checker(
      ZEOCreateQDPolyBodyChecker(&_PolyFactory, GetSoftwareConfiguration(), &body));
  if (!checker) return E_FAIL;
  checker->Run();
  const bool isReported = ReadVariable(ZEOQDPolyVariables::ClosePHCheckNoImpactOnRC, 1, 1000, 0) == 0;
  Trace() << "QDPolyBodyChecker : ClosedShellsResultBody (T" << body.GetTag() << ") is "
          << (checker->IsBodyValid() ? "_valid_" : "_invalid_") << "\n";
  Trace() << "QDPolyBodyChecker : ReportCheck " << int(isReported) << "\n";
  if (checker->IsBodyValid() || !isReported) return S_OK;
  ZEOListPtrZEOQDPolyAnomaly anomalies;
  checker->GetErrors(anomalies);
  ZEOError* error = nullptr;
  ZEOQDPolyAnomaly::BuildError(anomalies, GetSoftwareConfiguration(), "QDPolyInPolyBodyClose_ERR_9238", "", error);
  ZEOQDPolyAnomaly::ReleaseList(anomalies);
  if (error) SetPendingError(error);
  return E_FAIL;
}

// ---------------------------------------------------------------------------------------------------------------------
// Record and dump

void ZEOQDPolyBodyCloseTopExt::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(&_Body, ZEOChangedInput);
  if (options.booleanOperand) AddInputBody(options.booleanOperand, ZEOReadInput);
}

void ZEOQDPolyBodyCloseTopExt::DescribeRecord(ZEOQDPolyRecord& record) {
  record.Version("iVersion", 1);
  if (record.Optional("_ClientTol", options.tolerance)) record.Length("_TolValue", *options.tolerance);
  record.Short("BooleanType", options.booleanType);
  if (options.booleanType < 0 || options.booleanType > 3) options.booleanType = ZEOBoolNone;
}

void ZEOQDPolyBodyCloseTopExt::DumpExt(ZEOKVXOutput& out) {
  ZEOQDPolyOperTopExt::DumpExt(out);
  ZEOQDPolyDumpHeading(out, 29, "#     ZEOQDPolyBodyClose     ", GetSoftwareConfiguration());
  out << "# _TolValue " << GetTolerance() << "\n# _ClientTol " << (options.tolerance ? 1 : 0) << "\n\n";
}

// ---------------------------------------------------------------------------------------------------------------------
// The operator

ZEO_POLY_OPERATOR_SOURCE(ZEOQDPolyBodyCloseTopOper)

void ZEOQDPolyBodyCloseTopOper::SetToleranceValue(double tolerance) { GetExtension().options.tolerance = tolerance; }
void ZEOQDPolyBodyCloseTopOper::SetBooleanOperation(ZEODynBooleanType type, ZEOBody* operand, ZEOKVXJournalList*) {
  GetExtension().options.booleanType = type;
  GetExtension().options.booleanOperand = operand;
}
ZEOBody* ZEOQDPolyBodyCloseTopOper::GetBooleanResult() const { return nullptr; }

ZEOQDPolyBodyCloseTopOper* ZEOCreatePolyBodyCloseTopOper(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body) {
  if (!ZEOQDPolyArePolyhedral(body)) return nullptr;
  return ZEOQDPolyCreateTopOperator<ZEOQDPolyBodyCloseTopOper>(factory, topData, *body);
}

// The operand of the Boolean operation is recorded after the body.
extern "C" ZEO_OPERATORS_API ZEOKVXOperator* ZEOLoadPolyBodyClose(ZEOKVXStream& stream, short level, short version) {
  ZEOQDPolyTopLoader loader(stream, level, version);
  auto* body = loader.GetChangedInput<ZEOBody>(1);
  ZEOQDPolyBodyCloseTopOper* oper = ZEOCreatePolyBodyCloseTopOper(loader.GetFactory(), &loader.GetTopData(), body);
  if (oper) oper->SetBooleanOperation(ZEOBoolNone, loader.GetReadInput<ZEOBody>(1), nullptr);
  return loader.Finish(oper);
}
