/*
 * Collects skins made of oriented meshes or loose points, and answers how they lie relative to
 * each other. Adding a mesh updates the volume, area and box of the last skin. The questions about
 * enclosing, touching and overlapping all end in CountWindings, which follows an upward ray from a
 * place through one skin. Skins build their search tree and slant box on demand and keep them, so
 * all meshes have to be added before the first question.
 */
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "RayUpwards.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"

namespace {

constexpr int MaxQuestionsWithoutTree = 16;

ZEOMathBox GetBoxOf(const ZEOMathPoint (&corners)[3]) {
  ZEOMathBox box(corners[0], corners[1]);
  box.Add(corners[2]);
  return box;
}

}  // namespace

// The returned index identifies the skin in later questions. Meshes and points go to the skin
// added last, so this has to be called before either.
int ZEOPolySkinNesting::AddSkin() {
  _skins.emplace_back();
  return static_cast<int>(_skins.size()) - 1;
}

void ZEOPolySkinNesting::AddMesh(const ZEOIPolyMesh& mesh, short orientation) {
  Skin& skin = _skins.back();
  Part part = {ZEORef<const ZEOIPolyMesh>::Share(&mesh), mesh.GetView(), orientation, skin.nbTriangles, {}};
  // Volumes are measured from a corner of the first mesh rather than from zero, which keeps the
  // terms small for models far away. It has to be set before MeasureMesh is called.
  if (skin.nbTriangles == 0 && _skins.size() == 1 && part.view.count > 0) _origin = part.GetTriangle(0).corners[0];
  // A mesh used several times is measured once. The measure is independent of orientation, which
  // is applied to the volume below.
  const auto [entry, isNew] = _measures.try_emplace(&mesh);
  Measure& measure = entry->second;
  if (isNew) measure = MeasureMesh(part.view);
  part.box = measure.box;
  skin.volume += orientation * measure.volume;
  skin.area += measure.area;
  skin.box.Add(measure.box);
  skin.nbTriangles += part.view.count;
  skin.parts.push_back(part);
}

ZEOPolySkinNesting::Measure ZEOPolySkinNesting::MeasureMesh(const ZEOPolyMeshView& view) const {
  const auto ofRanges =
      Parallel::CollectFromRanges<Measure>(view.count, [&](int begin, int end, std::vector<Measure>& found) {
        Measure measure;
        for (int k = begin; k < end; ++k) {
          const auto [i, j, l] = view.GetVertices(view.GetTriangleId(k));
          const ZEOMathPoint &a = view.position[i], &b = view.position[j], &c = view.position[l];
          const ZEOMathVector across = (b - a) ^ (c - a);
          // Signed volume of the tetrahedron between the origin and the triangle. On a closed
          // surface, the choice of the origin cancels out.
          measure.volume += (a - _origin) * across / 6;
          measure.area += across.Norm() / 2;
          measure.box.Add(a);
          measure.box.Add(b);
          measure.box.Add(c);
        }
        found.push_back(measure);
      });
  Measure whole;
  for (const Measure& measure : ofRanges) {
    whole.box.Add(measure.box);
    whole.volume += measure.volume;
    whole.area += measure.area;
  }
  return whole;
}

void ZEOPolySkinNesting::AddPoint(const ZEOMathPoint& point) {
  _skins.back().points.push_back(point);
  _skins.back().box.Add(point);
}

double ZEOPolySkinNesting::GetVolume(const Surface& surface) const {
  double volume = 0;
  // A cavity counts negatively: volumes 8 and 1 with orientations 1 and -1 give 7.
  for (const auto& [skin, orientation] : surface) volume += orientation * _skins[skin].volume;
  return volume;
}

double ZEOPolySkinNesting::GetArea(const Surface& surface) const {
  double area = 0;
  for (const Side& side : surface) area += _skins[side.skin].area;
  return area;
}

bool ZEOPolySkinNesting::HasContent(const Surface& surface) const {
  constexpr double Rounding = 1e-4;  // in resolutions; coordinates are more accurate anywhere within the model size
  // With resolution 0.01 and area 600, the limits are 1e-6 and 6e-4, so the volume has to exceed
  // 6e-4.
  const double nothing = std::max(_resolution * _resolution * _resolution, Rounding * _resolution * GetArea(surface));
  return std::abs(GetVolume(surface)) > nothing;
}

// A single point of the skin decides, provided that it doesn't lie on the surface.
HRESULT ZEOPolySkinNesting::IsEnclosing(const Surface& surface, int skin, double resolution) {
  for (int k = 0; k < _skins[skin].GetNbPlaces(); ++k) {
    const Place place = _skins[skin].GetPlace(k);
    int nbWindings = 0;
    // Stops at the first side that the place touches; the windings so far are dropped and the next
    // place is tried.
    const bool isFree = std::all_of(surface.begin(), surface.end(), [&](const Side& side) {
      int ofSkin = 0;
      if (!CountWindings(place, resolution, _skins[side.skin], ofSkin)) return false;
      nbWindings += side.orientation * ofSkin;
      return true;
    });
    if (isFree) return nbWindings != 0 ? S_OK : S_FALSE;
  }
  // No place was free of the surface, so the question stays undecided.
  return E_FAIL;
}

int ZEOPolySkinNesting::GetNbWindings(int skin, const ZEOMathPoint& point) {
  int nbWindings = 0;
  // A point on the skin gives 0, just like one outside.
  return CountWindings({point, nullptr}, 0, _skins[skin], nbWindings) ? nbWindings : 0;
}

bool ZEOPolySkinNesting::IsOnSkin(int skin, const ZEOMathPoint& point) {
  int nbWindings = 0;
  return !CountWindings({point, nullptr}, _resolution, _skins[skin], nbWindings);
}

bool ZEOPolySkinNesting::AreOverlapping(int one, int other) {
  constexpr int Enough = 1000;  // number of places to test, unless the skins may coincide completely
  if (_skins[one].GetSlantBox().IsApartFrom(_skins[other].GetSlantBox(), 0)) return false;
  const ZEOMathBox &box = _skins[one].box, &otherBox = _skins[other].box;
  // Skins whose boxes differ this much can't coincide, so a limited number of places is enough for
  // them.
  bool isApart = std::max(box.GetLow().DistanceTo(otherBox.GetLow()), box.GetHigh().DistanceTo(otherBox.GetHigh())) >
                 2 * _resolution;
  for (const auto& [skin, around] : {std::pair(one, other), std::pair(other, one)}) {
    for (int k = 0; k < _skins[skin].GetNbPlaces() && !(isApart && k >= Enough); ++k) {
      int nbWindings = 0;
      if (!CountWindings(_skins[skin].GetPlace(k), _resolution, _skins[around], nbWindings)) continue;
      if (nbWindings != 0) return true;
      // A place clearly outside the other skin rules out that they coincide, and from now on the
      // limit applies.
      isApart = true;
    }
  }
  // Thin layers next to each other also touch everywhere, without any common matter.
  const auto isThick = [this](int skin) { return _skins[skin].volume > _resolution * _skins[skin].area; };
  // If still not apart, every tested place touched the other skin. A plate of 10 x 10 x 0.01 has
  // volume 1 and area of about 200; at resolution 0.01 it isn't thick, as 1 < 2.
  return !isApart && isThick(one) && isThick(other);
}

// Adds the windings of the skin around the place to `nbWindings`. Returns false if the place is
// within the resolution of the skin; the number is then incomplete and mustn't be used.
bool ZEOPolySkinNesting::CountWindings(const Place& place, double resolution, Skin& skin, int& nbWindings) {
  const ZEOMathPoint& point = place.point;
  // The ray runs upwards, so boxes above the point matter at any height, and only those entirely
  // below it are left out.
  const auto isNearRay = [&](const ZEOMathBox& box) {
    const ZEOMathPoint &low = box.GetLow(), &high = box.GetHigh();
    return point.GetX() >= low.GetX() - resolution && point.GetX() <= high.GetX() + resolution &&
           point.GetY() >= low.GetY() - resolution && point.GetY() <= high.GetY() + resolution &&
           point.GetZ() <= high.GetZ() + resolution;
  };
  if (!isNearRay(skin.box)) return true;
  const auto isOwn = [&](const Part& part) { return place.part && part.IsSameMesh(*place.part); };
  // A place taken from a mesh that also belongs to this skin lies on it, which saves the scan over
  // all triangles.
  if (skin.tree.IsEmpty() && std::ranges::any_of(skin.parts, isOwn)) return false;

  const ZEOPolyExactArithmetic arithmetic(2);
  const RayUpwards ray(arithmetic, point);
  bool isTouching = false;
  const auto look = [&](const Triangle& triangle) {
    const ZEOMathBox box = GetBoxOf(triangle.corners);
    if (!isNearRay(box)) return;
    double weights[3];
    isTouching = isTouching || (box.IsContaining(point, resolution) &&
                                ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(
                                    point, triangle.corners, weights) <= resolution * resolution);
    if (!isTouching) nbWindings += triangle.orientation * ray.Cross(triangle.corners);
  };
  // Building the tree only pays off for many questions; the first ones scan the triangles
  // directly.
  if (skin.tree.IsEmpty() && ++skin.nbQuestions > MaxQuestionsWithoutTree) skin.BuildTree();
  if (!skin.tree.IsEmpty()) {
    skin.tree.ForEach(isNearRay, [&](int place) { look(skin.GetTriangle(skin.triangleAt[place])); });
    return !isTouching;
  }
  const double left = point.GetX() - resolution, right = point.GetX() + resolution;
  for (const Part& part : skin.parts) {
    if (!isNearRay(part.box)) continue;
    const ZEOPolyMeshView& view = part.view;
    for (int k = 0; k < view.count; ++k) {
      const std::array<int, 3>& corner = view.corner[view.GetTriangleId(k)];
      const double a = view.position[corner[0]].GetX(), b = view.position[corner[1]].GetX(),
                   c = view.position[corner[2]].GetX();
      // Compares only X before the triangle and its box are made, as this rejects many triangles
      // cheaply.
      const bool isBeside = (a < left && b < left && c < left) || (a > right && b > right && c > right);
      if (!isBeside) look(part.GetTriangle(k));
    }
  }
  return !isTouching;
}

const ZEOPolySkinNesting::Part& ZEOPolySkinNesting::Skin::GetPart(int triangle) const {
  // Finds the first part that starts behind the triangle; the one before contains it. With starts
  // 0, 10, 10, 25, triangle 10 leads to the second part starting at 10, as the other one is empty.
  const auto next = std::upper_bound(parts.begin(), parts.end(), triangle,
                                     [](int number, const Part& part) { return number < part.first; });
  return *std::prev(next);
}

ZEOPolySkinNesting::Triangle ZEOPolySkinNesting::Skin::GetTriangle(int triangle) const {
  const Part& part = GetPart(triangle);
  return part.GetTriangle(triangle - part.first);
}

// Returns the centres of the triangles, with large steps between consecutive ones: if the first one touches something,
// so do its neighbours.
ZEOPolySkinNesting::Place ZEOPolySkinNesting::Skin::GetPlace(int k) const {
  if (nbTriangles == 0) return {points[k], nullptr};
  // A step without a common divisor visits each triangle once. For 10 triangles the step is 7, and
  // the order begins with 5, 2, 9, 6.
  int step = static_cast<int>(0.618 * nbTriangles) + 1;
  while (std::gcd(step, nbTriangles) != 1) ++step;
  // The product can exceed the range of int on large skins.
  const auto triangle = static_cast<int>((nbTriangles / 2 + static_cast<long long>(k) * step) % nbTriangles);
  const auto& [a, b, c] = GetTriangle(triangle).corners;
  // The place points into `parts`, so it is valid only until another mesh is added to the skin.
  return {a + 1.0 / 3 * ((b - a) + (c - a)), &GetPart(triangle)};
}

void ZEOPolySkinNesting::Skin::BuildTree() {
  std::vector<ZEOMathBox> boxes;
  boxes.reserve(nbTriangles);
  for (int triangle = 0; triangle < nbTriangles; ++triangle) boxes.push_back(GetBoxOf(GetTriangle(triangle).corners));
  // The tree has its own order; `triangleAt` leads from its positions back to the triangle
  // numbers.
  triangleAt = tree.Build(boxes);
}

const ZEOSlantBox& ZEOPolySkinNesting::Skin::GetSlantBox() {
  if (slantBox) return *slantBox;
  std::vector<ZEOMathPoint> corners;
  for (int triangle = 0; triangle < nbTriangles; ++triangle) {
    for (const ZEOMathPoint& corner : GetTriangle(triangle).corners) corners.push_back(corner);
  }
  return slantBox.emplace(ZEOSlantBox::Around(corners, 0));
}
