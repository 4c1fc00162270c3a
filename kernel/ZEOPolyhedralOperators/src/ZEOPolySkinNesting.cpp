#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "RayUpwards.h"
#include "ZEOPolyhedralMathematics/ZEOPolyMathGeoDistanceUtil.h"

namespace {

constexpr int MaxQuestionsWithoutTree = 16;

ZEOMathBox GetBox(const ZEOMathPoint (&corners)[3]) {
  ZEOMathBox box(corners[0], corners[1]);
  box.Add(corners[2]);
  return box;
}

}  // namespace

int ZEOPolySkinNesting::AddSkin() {
  _skins.emplace_back();
  _skins.back().firstTriangle = _nbTriangles;
  return static_cast<int>(_skins.size()) - 1;
}

void ZEOPolySkinNesting::AddMesh(const ZEOIPolyMesh& mesh, short orientation) {
  Part part{mesh.GetView(), {}, static_cast<int>(_skins.size()) - 1, orientation, _nbTriangles};
  if (part.view.count == 0) return;
  if (_parts.empty()) _origin = GetTriangle(part, part.first).corners[0];
  Skin& skin = _skins.back();
  _nbTriangles += part.view.count;
  skin.nbTriangles += part.view.count;
  for (int triangle = part.first; triangle < _nbTriangles; ++triangle) {
    const auto& [a, b, c] = GetTriangle(part, triangle).corners;
    skin.volume += orientation * ((a - _origin) * ((b - a) ^ (c - a))) / 6;
    for (const ZEOMathPoint& corner : {a, b, c}) part.box.Add(corner);
  }
  _parts.push_back(part);
}

double ZEOPolySkinNesting::GetVolume(const Surface& surface) const {
  double volume = 0;
  for (const auto& [skin, orientation] : surface) volume += orientation * _skins[skin].volume;
  return volume;
}

HRESULT ZEOPolySkinNesting::IsEnclosing(const Surface& surface, int skin) {
  for (int k = 0; k < GetNbPoints(_skins[skin]); ++k) {
    const Place& place = GetPlace(skin, k);
    bool touches = false;
    int nbWindings = 0;
    for (const auto& [member, orientation] : surface) {
      touches = touches || std::binary_search(place.touched.begin(), place.touched.end(), member);
      const auto found = std::lower_bound(place.windings.begin(), place.windings.end(), std::pair(member, INT_MIN));
      if (found != place.windings.end() && found->first == member) nbWindings += orientation * found->second;
    }
    if (!touches) return nbWindings != 0 ? S_OK : S_FALSE;
  }
  return E_FAIL;
}

std::vector<int> ZEOPolySkinNesting::GetSkinsAround(int skin) {
  if (GetNbPoints(_skins[skin]) == 0) return {};
  const Place& place = GetPlace(skin, 0);
  std::vector<int> around = place.touched;
  for (const auto& [member, number] : place.windings) around.push_back(member);
  std::sort(around.begin(), around.end());
  around.erase(std::unique(around.begin(), around.end()), around.end());
  return around;
}

int ZEOPolySkinNesting::GetNbPoints(const Skin& skin) const {
  return skin.nbTriangles > 0 ? skin.nbTriangles : static_cast<int>(skin.points.size());
}

// The middles of the triangles, with large steps from one to the next: where the first ones touch something, their
// neighbours do too.
ZEOMathPoint ZEOPolySkinNesting::GetPoint(const Skin& skin, int k) const {
  if (skin.nbTriangles == 0) return skin.points[k];
  int step = static_cast<int>(0.618 * skin.nbTriangles) + 1;
  while (std::gcd(step, skin.nbTriangles) != 1) ++step;
  const auto position = static_cast<int>((skin.nbTriangles / 2 + static_cast<long long>(k) * step) % skin.nbTriangles);
  const int triangle = skin.firstTriangle + position;
  const auto& [a, b, c] = GetTriangle(GetPart(triangle), triangle).corners;
  return a + 1.0 / 3 * ((b - a) + (c - a));
}

const ZEOPolySkinNesting::Place& ZEOPolySkinNesting::GetPlace(int skin, int k) {
  std::vector<Place>& places = _skins[skin].places;
  while (static_cast<int>(places.size()) <= k) {
    places.push_back(Locate(GetPoint(_skins[skin], static_cast<int>(places.size()))));
  }
  return places[k];
}

ZEOPolySkinNesting::Place ZEOPolySkinNesting::Locate(const ZEOMathPoint& point) {
  const ZEOPolyExactArithmetic arithmetic(2);
  const RayUpwards ray(arithmetic, point);
  const auto isNearRay = [&](const ZEOMathBox& box) {
    const ZEOMathPoint &low = box.GetLow(), &high = box.GetHigh();
    return point.GetX() >= low.GetX() - _resolution && point.GetX() <= high.GetX() + _resolution &&
           point.GetY() >= low.GetY() - _resolution && point.GetY() <= high.GetY() + _resolution &&
           point.GetZ() <= high.GetZ() + _resolution;
  };
  std::map<int, int> windings;
  Place place;
  const auto visit = [&](const Part& part, int triangle) {
    const Triangle at = GetTriangle(part, triangle);
    double weights[3];
    const bool touches = GetBox(at.corners).IsContaining(point, _resolution) &&
                         ZEOPolyMathGeoDistanceUtil::SqDistanceMin_PointTriangle(point, at.corners, weights) <=
                             _resolution * _resolution;
    if (touches) place.touched.push_back(part.skin);
    const int crossing = ray.Cross(at.corners);
    if (crossing != 0 && crossing != RayUpwards::OnTriangle) windings[part.skin] += part.orientation * crossing;
  };

  if (++_nbQuestions > MaxQuestionsWithoutTree && _tree.IsEmpty()) BuildTree();
  if (!_tree.IsEmpty()) {
    _tree.ForEach(isNearRay, [&](int position) { visit(GetPart(_triangleAt[position]), _triangleAt[position]); });
  } else {
    for (const Part& part : _parts) {
      if (!isNearRay(part.box)) continue;
      for (int k = 0; k < part.view.count; ++k) visit(part, part.first + k);
    }
  }
  for (const auto& [skin, number] : windings) {
    if (number != 0) place.windings.emplace_back(skin, number);
  }
  std::sort(place.touched.begin(), place.touched.end());
  place.touched.erase(std::unique(place.touched.begin(), place.touched.end()), place.touched.end());
  return place;
}

void ZEOPolySkinNesting::BuildTree() {
  std::vector<ZEOMathBox> boxes;
  boxes.reserve(_nbTriangles);
  for (const Part& part : _parts) {
    for (int k = 0; k < part.view.count; ++k) boxes.push_back(GetBox(GetTriangle(part, part.first + k).corners));
  }
  _triangleAt = _tree.Build(boxes);
}

const ZEOPolySkinNesting::Part& ZEOPolySkinNesting::GetPart(int triangle) const {
  const auto next = std::upper_bound(_parts.begin(), _parts.end(), triangle,
                                     [](int number, const Part& part) { return number < part.first; });
  return *std::prev(next);
}

ZEOPolySkinNesting::Triangle ZEOPolySkinNesting::GetTriangle(const Part& part, int triangle) {
  const auto [a, b, c] = part.view.GetVertices(part.view.GetTriangleId(triangle - part.first));
  return {{part.view.position[a], part.view.position[b], part.view.position[c]}};
}
