// The precise wrap, from bodies to cavities.
//
// The steps, each in the source of its name:
//  1. SurfaceClosure  rolls a ball as large as the widest opening around the bodies, in a Delaunay triangulation of
//                     their points. What it can't reach is an alpha shape. Where it stops there are caps.
//     Mouths and RoundMouths find what closes openings flush with their Surroundings, where a cap would lean.
//  2. Curtains        are added where a gap between bodies may end at a room.
//  3. The arrangement divides space by the bodies and by all of these. If that leaves a leak, it is repeated with
//                     another tolerance. Mouths that the ball doesn't reach are only added where a space is still open.
//  4. WrapRule        merges what they divide needlessly, and distinguishes matter, cavities, gaps and the outside;
//     BallInRoom      determines what is wider than a ball.
//
// The words:
//  - a room is a connected space between surfaces and what closes them;
//  - a cap closes an opening towards the outside, from one surface to the next;
//  - a mouth closes one as the surface around it would continue: a window, a door, the slit around a pin;
//  - a hood is a mouth around a corner, as below the lid of a box: it closes a part of the room, or a slot;
//  - a nook is a corner that the ball can't reach though nothing closes it: much cap for little volume. It is outside;
//  - a slot is open to the outside all along, but narrower than the ball: a cavity, separate from rooms with windows to
//    it;
//  - a gap was open, and is nowhere wider than the gap size: it is filled, and is no part of a room.
//
// Why is a cavity missing? With the environment variable ZEOKVXDebugFacility=1, the rule writes the position of each
// room that it has left out, and the reason; the extraction of cavities does the same for those that it leaves out
// later. A room that neither of them names has a leak: an opening wider than requested, or caps that don't meet the
// surfaces (step 3).

#include "ZEOPolyhedralBodyOperators/ZEOMshRWTPolyPreciseWrap.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>
#include <vector>

#include "BallInRoom.h"
#include "Curtains.h"
#include "Mouths.h"
#include "Stages.h"
#include "SurfaceClosure.h"
#include "WrapRule.h"
#include "ZEOMathStream/ZEOBarOfRun.h"
#include "ZEOMathStream/ZEOKVXProgressBar.h"
#include "ZEOMathStream/ZEOProgressCallbackAdapter.h"
#include "ZEOMathStream/ZEOTraceOtherWay.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"

namespace {

using Triangle = SurfaceClosure::Triangle;

constexpr double Closed = 50.0;  // percentage of the progress at which the openings are closed

// Reports the progress of one step as a part of the progress of the whole, in percent.
struct Share : ZEOKVXProgressBar {
  Share(ZEOProgressCallbackAdapter* ofWhole, double begin, double behind)
      : whole(ofWhole), start(begin), end(behind), callback(new ZEOProgressCallbackAdapter(this)) {}
  unsigned char SetProgress(double percent) override {
    return !whole || whole->SetProgress(start + (end - start) * percent / 100, 100);
  }
  ZEOProgressCallbackAdapter* const whole;
  const double start, end;
  const ZEORef<ZEOProgressCallbackAdapter> callback;
};

// Returns whether the triangles share a bar and are wound alike.
bool HaveCommonBar(const Triangle& one, const Triangle& other) {
  const auto isSame = [](const ZEOMathPoint& a, const ZEOMathPoint& b) { return a.DistanceTo(b) == 0.0; };
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      if (isSame(one[i], other[(j + 1) % 3]) && isSame(one[(i + 1) % 3], other[j])) return true;
    }
  }
  return false;
}

// Makes a skin of triangles, as a single face, so that what closes an opening isn't split into many faces.
// Triangles with a common vertex aren't checked for other places where they touch. So with `meetInAnyWay`, triangles
// share no vertices, except for two successive ones that have a bar in common.
ZEORef<ZEOPolyBody> MakeSkin(const std::vector<Triangle>& triangles, bool meetInAnyWay) {
  const ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  ZEOMapOf3DoublesToInt vertices;
  const auto getVertex = [&](const ZEOMathPoint& point) {
    const double x = point.GetX(), y = point.GetY(), z = point.GetZ();
    int vertex = 0;
    if (vertices.Locate(x, y, z, vertex)) return vertex;
    vertex = mesh->AddVertex(point);
    vertices.Insert(x, y, z, vertex);
    return vertex;
  };
  const Triangle* last = nullptr;
  int corners[3];
  for (const Triangle& triangle : triangles) {
    if (meetInAnyWay) {
      vertices.RemoveAll();
      if (last && HaveCommonBar(*last, triangle)) {
        for (int k = 0; k < 3; ++k)
          vertices.Insert((*last)[k].GetX(), (*last)[k].GetY(), (*last)[k].GetZ(), corners[k]);
      }
    }
    std::ranges::transform(triangle, corners, getVertex);
    mesh->AddTriangle(corners[0], corners[1], corners[2]);
    last = &triangle;
  }
  ZEORef<ZEOPolyBody> body(ZEOPolyBody::NewNative(0));
  body->MakeFace(mesh.Get());
  Poly::SetSkinType(body.Get());
  return body;
}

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
  _mouths.Reset();
  _hoods.Reset();
  _ends.Reset();
  _widenings.Reset();
  const double diameter = GetLargestSize();
  const bool isSmall = diameter <= SmallSize * _chordalError;
  double enclosed = 0.0;
  std::vector<Mouth> mouths;
  if (!isSmall && CloseOpenings(diameter, enclosed, mouths) < 0) return E_FAIL;
  MakeMouths(mouths);
  if (!isSmall && _internalGapSize > _chordalError) HangCurtains();
  if (!_caps && mouths.empty() && !_ends) {
    _arrangement = Arrange(std::max(isSmall ? diameter : 0.0, _chordalError), isSmall ? 0.0 : Closed, 100.0);
    return _arrangement ? S_OK : E_FAIL;
  }
  double progress = Closed;
  const HRESULT code = ArrangeTightly(enclosed, progress);
  return code == S_OK && AddMouthsInside(mouths) ? ArrangeTightly(enclosed, progress) : code;
}

// Makes skins of all mouths and hoods, except for those inside.
void ZEOMshRWTPolyPreciseWrap::MakeMouths(const std::vector<Mouth>& mouths) {
  std::vector<Triangle> flush, hoods;
  for (const Mouth& mouth : mouths) {
    std::vector<Triangle>& triangles = mouth.isAroundCorner ? hoods : flush;
    if (!mouth.isInside) triangles.insert(triangles.end(), mouth.triangles.begin(), mouth.triangles.end());
  }
  if (!flush.empty()) _mouths = MakeSkin(flush, false);
  if (!hoods.empty()) _hoods = MakeSkin(hoods, false);
}

// Returns, by region, whether it is connected with the outside over caps, hoods and curtains.
std::vector<char> ZEOMshRWTPolyPreciseWrap::FindOpenRegions() const {
  const auto isClosing = [nbBodies = _polyBodies.Size(), mouths = GetOperand(_mouths)](const auto& source) {
    return source.operand < nbBodies || source.operand == mouths;
  };
  std::vector<char> isOpen(_arrangement->GetNbRegions());
  isOpen[0] = true;
  std::vector<int> found = {0};
  while (!found.empty()) {
    const int region = found.back();
    found.pop_back();
    for (const int patch : _arrangement->GetPatches(region)) {
      if (std::ranges::any_of(_arrangement->GetPatchSources(patch), isClosing)) continue;
      for (const int next : {_arrangement->GetRegionInFront(patch), _arrangement->GetRegionBehind(patch)}) {
        if (!std::exchange(isOpen[next], true)) found.push_back(next);
      }
    }
  }
  return isOpen;
}

// Adds the mouths inside that lie in open regions, where they separate nooks and slots from rooms. In other rooms they
// have no effect, but hundreds of them may cross each other there, as among bottles. Returns whether mouths were added.
bool ZEOMshRWTPolyPreciseWrap::AddMouthsInside(std::vector<Mouth>& mouths) {
  std::vector<ZEOMathPoint> points;  // one in each triangle
  std::vector<Mouth*> mouthAt;       // by point
  for (Mouth& mouth : mouths) {
    if (!mouth.isInside) continue;
    for (const auto& [a, b, c] : mouth.triangles) points.push_back(a + 1.0 / 3 * ((b - a) + (c - a)));
    mouthAt.resize(points.size(), &mouth);
  }
  if (points.empty()) return false;

  const std::vector<char> isOpen = FindOpenRegions();
  std::vector<Triangle> border;  // around all other regions
  _arrangement->VisitTriangles([&](int patch, const Triangle& corners) {
    const char isFrontOpen = isOpen[_arrangement->GetRegionInFront(patch)];
    if (isFrontOpen == isOpen[_arrangement->GetRegionBehind(patch)]) return;
    border.push_back(isFrontOpen ? Triangle{corners[0], corners[2], corners[1]} : corners);
  });
  const std::vector<char> areClosed = AreInRoom(border, points);
  for (std::size_t k = 0; k < points.size(); ++k) mouthAt[k]->isInside &= areClosed[k];
  if (std::ranges::count(areClosed, 0) == 0) return false;
  MakeMouths(mouths);
  return true;
}

// Arranges with several tolerances, and keeps the arrangement that encloses most. Stops as soon as it encloses
// `enclosed`.
HRESULT ZEOMshRWTPolyPreciseWrap::ArrangeTightly(double enclosed, double& progress) {
  double most = -1.0;
  // Only from the resolution on, rooms don't extend into the joints between parts that touch. But large tolerances tear
  // caps off short bars and thin plates. A space that isn't tight loses its whole volume, which shows here. If a
  // curtain is torn, nothing shows it, so the smallest tolerance comes first then.
  std::array<double, 4> tolerances{_resolution, 0.1 * _resolution, 0.01 * _resolution, 3 * _resolution};
  if (_ends) std::ranges::sort(tolerances);
  for (const double tolerance : tolerances) {
    const double end = (progress + 100.0) / 2;  // there may be another step
    std::unique_ptr<ZEOPolyArrangement> arrangement = Arrange(tolerance, std::exchange(progress, end), end);
    if (!arrangement) {
      _arrangement.reset();
      return E_FAIL;
    }
    double volume = 0.0;
    for (int region = 1; region < arrangement->GetNbRegions(); ++region) volume += arrangement->GetVolume(region);
    if (volume <= most) continue;
    if (most >= 0.0) ZEOTraceOtherWay("caps joined with the surfaces by another tolerance");
    _arrangement = std::move(arrangement);
    most = volume;
    if (most >= enclosed) break;
  }
  return S_OK;
}

bool ZEOMshRWTPolyPreciseWrap::MayGoOn(double percent) const {
  return !_callback || _callback->SetProgress(percent, 100.0);
}

// Returns null on failure. Its progress runs from `start` to `end`, in percent.
std::unique_ptr<ZEOPolyArrangement> ZEOMshRWTPolyPreciseWrap::Arrange(double tolerance, double start,
                                                                      double end) const {
  ZEOPolyBodyOverlayOptions options;
  options.SetSoftwareConfiguration(_configuration.Get());
  options.SetQDTolerance(ZEOTolerance(_resolution));
  options.SetOverlayTolerance(tolerance);
  options.SetKeepDividing(2, true);
  options.SetAllSpacePartitionAsVolume(1);
  options.SetMinSpacePartitionValue(_chordalError * _chordalError * _chordalError);
  options.SetMinSpacePartitionThickness(1.2 * _chordalError);
  auto arrangement = std::make_unique<ZEOPolyArrangement>(options);
  const Share share(_callback, start, end);
  arrangement->SetProgressCallback(share.callback.Get());
  for (void* body : _polyBodies) {
    arrangement->SetInside(
        arrangement->AddOperand(*static_cast<ZEOPolyBody*>(body), nullptr, ZEOPolyArrangement::Solid), 1);
  }
  for (const ZEORef<ZEOPolyBody>* closing : GetClosings()) {
    if (*closing) arrangement->SetInside(arrangement->AddOperand(**closing, nullptr, ZEOPolyArrangement::Skin), 1);
  }
  const HRESULT code = arrangement->MakeRegions();
  arrangement->SetProgressCallback(nullptr);
  return code < 0 ? nullptr : std::move(arrangement);
}

// Makes caps, mouths and hoods, if anything is open. `enclosed` becomes the least volume that they and the surfaces
// enclose.
HRESULT ZEOMshRWTPolyPreciseWrap::CloseOpenings(double diameter, double& enclosed, std::vector<Mouth>& mouths) {
  std::vector<SurfaceClosure::Triangle> surfaces;
  std::size_t nbTriangles = 0;
  for (void* entry : _polyBodies) {
    const auto& body = *static_cast<ZEOPolyBody*>(entry);
    for (int i = 1; i <= body.GetNbFaces(); ++i)
      nbTriangles += body.GetFace(i)->GetSurface()->GetMesh()->GetNbTriangles();
  }
  surfaces.reserve(nbTriangles);
  for (void* entry : _polyBodies) {
    const auto& body = *static_cast<ZEOPolyBody*>(entry);
    ZEOBarOfRun::CheckForCancel();
    for (int i = 1; i <= body.GetNbFaces(); ++i) {
      const ZEOPolyMeshView view = body.GetFace(i)->GetSurface()->GetMesh()->GetView();
      for (int k = 0; k < view.count; ++k) {
        const auto& [a, b, c] = view.GetVertices(view.GetTriangleId(k));
        surfaces.push_back({view.position[a], view.position[b], view.position[c]});
      }
    }
  }
  if (surfaces.empty()) return E_FAIL;
  SurfaceClosure closure(surfaces, diameter, _resolution, _holeSize >= diameter);
  if (!MayGoOn(Closed / 2)) return E_FAIL;
  _needsTooManyPoints = !closure.Run();
  if (_needsTooManyPoints || !MayGoOn(Closed)) return E_FAIL;
  enclosed = closure.GetEnclosed().volume - _chordalError * closure.GetEnclosed().area;
  if (!closure.GetCaps().empty()) _caps = MakeSkin(closure.GetCaps(), false);
  mouths = closure.GetMouths();
  return S_OK;
}

void ZEOMshRWTPolyPreciseWrap::HangCurtains() {
  std::vector<const ZEOPolyBody*> bodies;
  for (const void* body : _polyBodies) bodies.push_back(static_cast<const ZEOPolyBody*>(body));
  const Curtains curtains = ::HangCurtains(bodies, _internalGapSize, _resolution);
  if (!curtains.ends.empty()) _ends = MakeSkin(curtains.ends, true);
  if (!curtains.widenings.empty()) _widenings = MakeSkin(curtains.widenings, true);
}

// Returns the number of an operand of the arrangement, or -1 if it is null.
int ZEOMshRWTPolyPreciseWrap::GetOperand(const ZEORef<ZEOPolyBody>& closing) const {
  if (!closing) return -1;
  int number = _polyBodies.Size();
  for (const ZEORef<ZEOPolyBody>* other : GetClosings()) {
    if (other == &closing) break;
    if (*other) ++number;
  }
  return number;
}

ZEOPolyBody* ZEOMshRWTPolyPreciseWrap::GetPolyBody(ZEOPolyBodyNaryObserver* observer, HRESULT& code, Content content) {
  _gapFills.RemoveAll();
  code = E_FAIL;
  if (!_arrangement) return nullptr;
  const double diameter = GetLargestSize();
  Arrangement::WrapRule::Options options;
  options.caps = GetOperand(_caps);
  options.mouths = GetOperand(_mouths);
  options.hoods = GetOperand(_hoods);
  options.ends = GetOperand(_ends);
  options.widenings = GetOperand(_widenings);
  options.radius = diameter / 2;
  options.gapSize = _internalGapSize;
  options.minVolume = _minVolume;
  options.keepsMatter = content == AllVolumes;
  options.keepsGaps = content != Cavities;
  if (!_takesAllCavities) {
    options.lidFaces = &_lidFaces;
    if (!_enforcesConstraint) options.minVolume = std::max(_minVolume, std::numbers::pi / 6 * std::pow(diameter, 3));
  }
  const Arrangement::WrapRule rule(*_arrangement, options);
  // What closes openings isn't reported to the observer.
  const Arrangement::FirstStage none;
  std::unordered_map<int, const Arrangement::FirstStage*> unknown;
  for (int number = _polyBodies.Size() + 1; number <= _arrangement->GetNbOperands(); ++number)
    unknown.emplace(number, &none);
  std::optional<Arrangement::SecondStage> told;
  if (observer) told.emplace(std::move(unknown), *observer);
  ZEOPolyBody* result = nullptr;
  ZEOPolyArrangement::VolumesWithRegion volumes;
  code = _arrangement->BuildBody(rule, result, told ? &*told : nullptr, &volumes);
  for (const auto& [volume, region] : volumes) {
    if (rule.IsGap(region)) _gapFills.Insert(volume);
  }
  return result;
}
