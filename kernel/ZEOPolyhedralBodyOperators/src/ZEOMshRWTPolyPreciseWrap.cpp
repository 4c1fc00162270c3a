#include "ZEOPolyhedralBodyOperators/ZEOMshRWTPolyPreciseWrap.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>
#include <vector>

#include "BallInRoom.h"
#include "PartitionRule.h"
#include "Stages.h"
#include "SurfaceClosure.h"
#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceSubdividor.h"
#include "ZEOPolyhedralObjects/ZEOPolyTrianglePartitionDefiner.h"

namespace {

// Which closed rooms without matter are cavities.
struct CavityChoice {
  double radius;   // of the ball that closes openings
  double gapSize;  // what is nowhere wider is no cavity but a gap
  double minVolume;
  const ZEOSetOfPtr* lidFaces;  // a cavity has one of them; null: or none
};

// Regions between which there are only caps are one. Where they hold no matter they are a cavity, a gap, or a nook in
// an outer corner that the ball was too large for: that has much cap for little volume, and belongs to the outside.
class WrapRule : public Arrangement::PartitionRule {
 public:
  WrapRule(const ZEOPolyArrangement& arrangement, int capsOperand, const CavityChoice& choice, bool onlyCavities)
      : PartitionRule(arrangement, false),
        _number(arrangement.GetNbRegions() + 1),
        _isMatter(_number.size()),
        _isGap(_number.size()) {
    // Small regions have gone to a main one of which they have the number.
    for (int region = 1; region < std::ssize(_number); ++region) {
      _number[region] = PartitionRule::GetMatter(arrangement, region);
      _isMatter[region] = !arrangement.GetRegionSources(region).empty();
    }
    FindCaps(arrangement, capsOperand);
    ZEODisjointSets sets(static_cast<int>(_number.size()));
    const std::vector<double> opening = JoinOverCaps(arrangement, sets);
    std::vector<double> volume(_number.size());
    for (int region = 1; region < std::ssize(_number); ++region) {
      volume[sets.Find(_number[region])] += arrangement.GetVolume(region);
    }
    std::vector<char> isGap(_number.size());
    for (int all = 1; all < std::ssize(_number) && choice.gapSize > 0; ++all) {
      isGap[all] = !_isMatter[all] && opening[all] > 0 && volume[all] >= choice.gapSize / 4 * opening[all];
    }
    KeepNarrowRooms(arrangement, choice.gapSize, sets, isGap);
    const std::vector<char> isAllowed = FindAllowed(arrangement, choice.lidFaces, sets);
    for (int region = 0; region < std::ssize(_number); ++region) {
      const int all = sets.Find(_number[region]);
      const bool isCavity =
          isAllowed[all] && volume[all] >= std::max(choice.radius / 2 * opening[all], choice.minVolume);
      _isGap[region] = isGap[all];
      const bool isKept = _isMatter[all] || isGap[all] ? !onlyCavities : isCavity;
      _number[region] = all != Outside && isKept ? all : Outside;
    }
  }

  bool IsGap(int region) const { return _isGap[region]; }

  int GetMatter(const ZEOPolyArrangement&, int region) const override { return _number[region]; }
  short KeepPatch(const ZEOPolyArrangement&, int) const override { return 0; }

 private:
  static constexpr int Outside = 0;

  void FindCaps(const ZEOPolyArrangement& arrangement, int capsOperand) {
    _isCap.resize(arrangement.GetNbPatches() + 1);
    for (int patch = 1; patch <= arrangement.GetNbPatches(); ++patch) {
      const auto sources = arrangement.GetPatchSources(patch);
      _isCap[patch] = !sources.empty() &&
                      std::ranges::all_of(sources, [&](const auto& source) { return source.operand == capsOperand; });
    }
  }

  // Matter never joins air, also where a cap cuts off a splinter of it. Answers for each set the area of its caps
  // towards the outside.
  std::vector<double> JoinOverCaps(const ZEOPolyArrangement& arrangement, ZEODisjointSets& sets) const {
    std::vector<std::pair<int, double>> openings;
    for (int patch = 1; patch <= arrangement.GetNbPatches(); ++patch) {
      if (!_isCap[patch]) continue;
      const int front = _number[arrangement.GetRegionInFront(patch)];
      const int behind = _number[arrangement.GetRegionBehind(patch)];
      if (front != Outside && behind != Outside) {
        if (_isMatter[front] == _isMatter[behind]) sets.Join(front, behind);
      } else if (front != behind) {
        openings.emplace_back(std::max(front, behind), arrangement.GetArea(patch));
      }
    }
    std::vector<double> opening(_number.size());
    for (const auto& [region, area] : openings) opening[sets.Find(region)] += area;
    return opening;
  }

  // Of the sets of regions that are marked.
  void KeepNarrowRooms(const ZEOPolyArrangement& arrangement, double width, ZEODisjointSets& sets,
                       std::vector<char>& isMarked) const {
    if (std::ranges::count(isMarked, 1) == 0) return;
    std::vector<std::vector<ZEOPolyArrangement::Triangle>> border(_number.size());
    arrangement.VisitTriangles([&](int patch, const ZEOPolyArrangement::Triangle& corners) {
      const int front = sets.Find(_number[arrangement.GetRegionInFront(patch)]);
      const int behind = sets.Find(_number[arrangement.GetRegionBehind(patch)]);
      if (front == behind && _isCap[patch]) return;
      if (isMarked[front]) border[front].push_back(corners);
      if (isMarked[behind]) border[behind].push_back({corners[0], corners[2], corners[1]});
    });
    for (int all = 1; all < std::ssize(_number); ++all) {
      if (isMarked[all]) isMarked[all] = !HoldsBall(border[all], width);
    }
  }

  std::vector<char> FindAllowed(const ZEOPolyArrangement& arrangement, const ZEOSetOfPtr* lidFaces,
                                ZEODisjointSets& sets) const {
    std::vector<char> isAllowed(_number.size(), !lidFaces);
    for (int patch = 1; lidFaces && patch <= arrangement.GetNbPatches(); ++patch) {
      const auto sources = arrangement.GetPatchSources(patch);
      if (std::ranges::none_of(sources, [&](const auto& source) { return lidFaces->Contains(source.cell); })) continue;
      for (const int region : {arrangement.GetRegionInFront(patch), arrangement.GetRegionBehind(patch)}) {
        isAllowed[sets.Find(_number[region])] = true;
      }
    }
    return isAllowed;
  }

  std::vector<int> _number;     // by region
  std::vector<char> _isMatter;  // by region
  std::vector<char> _isGap;     // by region
  std::vector<char> _isCap;     // by patch
};

}  // namespace

ZEOMshRWTPolyPreciseWrap::ZEOMshRWTPolyPreciseWrap() = default;
ZEOMshRWTPolyPreciseWrap::~ZEOMshRWTPolyPreciseWrap() = default;

HRESULT ZEOMshRWTPolyPreciseWrap::Init(const ZEORawCollPV& polyBodies, ZEOSoftwareConfiguration* configuration) {
  if (polyBodies.Size() == 0 || !configuration) return E_FAIL;
  _polyBodies = polyBodies;
  _configuration = ZEORef<ZEOSoftwareConfiguration>::Share(configuration);
  return S_OK;
}

HRESULT ZEOMshRWTPolyPreciseWrap::AddInternalWrapConstraint(const ZEORawCollPV& lidFaces) {
  for (const void* face : lidFaces) _lidFaces.Insert(face);
  return S_OK;
}

double ZEOMshRWTPolyPreciseWrap::GetLargestSize() const {
  return std::max({_holeSize, _externalGapSize, _internalGapSize});
}

HRESULT ZEOMshRWTPolyPreciseWrap::Mesh() {
  _arrangement.reset();
  _caps.Reset();
  // What is hardly wider than the error of the surfaces counts as touching: a ball would need too many points.
  constexpr double SmallSize = 10;  // in chordal errors
  const double diameter = GetLargestSize();
  const bool isSmall = diameter <= SmallSize * _chordalError;
  double enclosed = 0.0;
  if (!isSmall && CloseOpenings(diameter, _caps, enclosed) < 0) return E_FAIL;
  if (!_caps) {
    _arrangement = Arrange(std::max(isSmall ? diameter : 0.0, _chordalError));
    return _arrangement ? S_OK : E_FAIL;
  }

  // Caps fit exactly, but where a surface lies nearer than the resolution there is none. Large tolerances tear them
  // from short bars and thin plates. Where something is not tight its air runs out, and that shows.
  double most = -1.0;
  for (const double tolerance : {0.1 * _resolution, _resolution, 3 * _resolution, _chordalError}) {
    std::unique_ptr<ZEOPolyArrangement> arrangement = Arrange(tolerance);
    if (!arrangement) return E_FAIL;
    double volume = 0.0;
    for (int region = 1; region <= arrangement->GetNbRegions(); ++region) volume += arrangement->GetVolume(region);
    if (volume > most) _arrangement = std::move(arrangement);
    most = std::max(most, volume);
    if (most >= enclosed) break;
  }
  return S_OK;
}

// Null on failure.
std::unique_ptr<ZEOPolyArrangement> ZEOMshRWTPolyPreciseWrap::Arrange(double tolerance) const {
  ZEOPolyBodyOverlayOptions options;
  options.SetSoftwareConfiguration(_configuration.Get());
  options.SetQDTolerance(ZEOTolerance(_resolution));
  options.SetOverlayTolerance(tolerance);
  options.SetKeepDividing(2, true);
  options.SetAllSpacePartitionAsVolume(1);
  options.SetMinSpacePartitionValue(_chordalError * _chordalError * _chordalError);
  options.SetMinSpacePartitionThickness(1.2 * _chordalError);
  auto arrangement = std::make_unique<ZEOPolyArrangement>(options);
  arrangement->SetProgressCallback(_callback);
  for (void* body : _polyBodies) {
    arrangement->SetInside(
        arrangement->AddOperand(*static_cast<ZEOPolyBody*>(body), nullptr, ZEOPolyArrangement::Solid), 1);
  }
  if (_caps) arrangement->SetInside(arrangement->AddOperand(*_caps, nullptr, ZEOPolyArrangement::Skin), 1);
  return arrangement->MakeRegions() < 0 ? nullptr : std::move(arrangement);
}

// Answers no caps when nothing is open, and what they and the surfaces enclose at least.
HRESULT ZEOMshRWTPolyPreciseWrap::CloseOpenings(double diameter, ZEORef<ZEOPolyBody>& caps, double& enclosed) const {
  std::vector<SurfaceClosure::Triangle> surfaces;
  for (void* entry : _polyBodies) {
    const auto& body = *static_cast<ZEOPolyBody*>(entry);
    for (int i = 1; i <= body.GetNbFaces(); ++i) {
      const ZEOPolyMeshView view = body.GetFace(i)->GetSurface()->GetMesh()->GetView();
      for (int k = 0; k < view.count; ++k) {
        const auto& [a, b, c] = view.GetVertices(view.GetTriangleId(k));
        surfaces.push_back({view.position[a], view.position[b], view.position[c]});
      }
    }
  }
  if (surfaces.empty()) return E_FAIL;
  SurfaceClosure closure(surfaces, diameter, _resolution);
  if (!closure.Run()) return E_FAIL;
  enclosed = closure.GetEnclosed().volume - _chordalError * closure.GetEnclosed().area;
  if (closure.GetCaps().empty()) return S_FALSE;

  const ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  ZEOMapOf3DoublesToInt vertices;
  for (const SurfaceClosure::Triangle& cap : closure.GetCaps()) {
    int corners[3];
    for (int k = 0; k < 3; ++k) {
      const double x = cap[k].GetX(), y = cap[k].GetY(), z = cap[k].GetZ();
      if (!vertices.Locate(x, y, z, corners[k])) {
        corners[k] = mesh->AddVertex(cap[k]);
        vertices.Insert(x, y, z, corners[k]);
      }
    }
    mesh->AddTriangle(corners[0], corners[1], corners[2]);
  }
  caps.Reset(ZEOPolyBody::NewNative(0));
  ZEOPolyTriangleConnection connection;
  ZEOPolySurfaceSubdividor subdividor(*mesh, connection);
  subdividor.AllowNonManifoldPolyBody();
  if (subdividor.Run(caps.Get(), nullptr) < 0) return E_FAIL;
  return Poly::SetSkinType(caps.Get());
}

ZEOPolyBody* ZEOMshRWTPolyPreciseWrap::GetPolyBody(ZEOPolyBodyNaryObserver* observer, HRESULT& code,
                                                   bool onlyCavities) {
  _gapFills.RemoveAll();
  code = E_FAIL;
  if (!_arrangement) return nullptr;
  const int capsOperand = _caps ? _polyBodies.Size() + 1 : 0;
  const double diameter = GetLargestSize();
  CavityChoice choice{diameter / 2, _internalGapSize, _minVolume, nullptr};
  if (!_takesAllCavities) {
    choice.lidFaces = &_lidFaces;
    if (!_enforcesConstraint) choice.minVolume = std::max(_minVolume, std::numbers::pi / 6 * std::pow(diameter, 3));
  }
  const WrapRule rule(*_arrangement, capsOperand, choice, onlyCavities);
  // The observer doesn't know the caps.
  const Arrangement::FirstStage none;
  std::optional<Arrangement::SecondStage> told;
  if (observer) told.emplace(none, capsOperand, *observer);
  ZEOPolyBody* result = nullptr;
  ZEOPolyArrangement::VolumesWithRegion volumes;
  code = _arrangement->BuildBody(rule, result, told ? &*told : nullptr, &volumes);
  for (const auto& [volume, region] : volumes) {
    if (rule.IsGap(region)) _gapFills.Insert(volume);
  }
  return result;
}
