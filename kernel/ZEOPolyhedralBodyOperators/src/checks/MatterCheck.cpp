#include "MatterCheck.h"

#include <algorithm>
#include <span>
#include <tuple>

#include "FaceSides.h"
#include "MeshMeasure.h"
#include "ZEOPolyhedralBodyOperators/src/arrangement/UnionFind.h"
#include "ZEOPolyhedralMathematics/ZEOBoxNesting.h"
#include "ZEOPolyhedralMathematics/ZEOPolyParallel.h"
#include "ZEOPolyhedralObjects/ZEOPolyBody.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"

namespace Checks {

namespace {

class MatterChecker {
 public:
  MatterChecker(const ZEOPolyBody& body, const std::vector<BorderUse>& uses, double resolution)
      : _body(body),
        _resolution(resolution),
        _sides(body),
        _setOfSide(2 * (body.GetFace(body.GetNbFaces())->GetCellTag() + 1)),
        _nesting(resolution) {
    CollectUses(uses);
  }

  bool Run() {
    if (AreVolumesInEachOther()) return false;
    for (const bool isCrowded : {false, true}) JoinSides(isCrowded);
    CollectSkins();
    if (_skins.size() == 1) return _skins[0].sense >= 0;
    return AreNestedRight();
  }

 private:
  // A side of a face that bounds matter, at an edge. The sides of a face have the numbers 2 * tag and 2 * tag + 1.
  struct Use {
    int edge;
    const ZEOPolyVolume* volume;
    int side;
    int orientation;  // adds up to 0 over a closed skin
  };

  // Returns whether two volumes lie on the same side of a face.
  bool AreVolumesInEachOther() const {
    for (int i = 1; i <= _body.GetNbFaces(); ++i) {
      const auto& [one, other] = _sides.Get(_body.GetFace(i)->GetCellTag());
      if (one.volume && other.volume && one.orientation == other.orientation) return true;
    }
    return false;
  }

  void CollectUses(const std::vector<BorderUse>& uses) {
    const auto isBefore = [](const Use& one, const Use& two) { return std::less<>()(one.volume, two.volume); };
    auto first = _uses.size();
    for (const BorderUse& use : uses) {
      if (use.side == 0) continue;
      if (first < _uses.size() && _uses[first].edge != use.edge) {
        std::sort(_uses.begin() + first, _uses.end(), isBefore);
        first = _uses.size();
      }
      const auto& sides = _sides.Get(use.face);
      for (const int k : {0, 1})
        if (sides[k].orientation != 0 && _sides.IsMatter(sides[k]))
          _uses.push_back({use.edge, sides[k].volume, 2 * use.face + k, use.side * sides[k].orientation});
    }
    std::sort(_uses.begin() + first, _uses.end(), isBefore);
  }

  // Joins sides that meet at edges and belong to one skin. Where only two meet, they always do. Where more meet
  // (`isCrowded`), several skins may touch: then only those are joined that would otherwise be open.
  void JoinSides(bool isCrowded) {
    for (std::size_t first = 0, end; first < _uses.size(); first = end) {
      const auto isOther = [&](const Use& use) {
        return use.edge != _uses[first].edge || use.volume != _uses[first].volume;
      };
      end = std::find_if(_uses.begin() + first, _uses.end(), isOther) - _uses.begin();
      if ((end - first > 2) == isCrowded) JoinOpenSets({_uses.data() + first, end - first});
    }
  }
  void JoinOpenSets(std::span<const Use> uses) {
    int open = -1;
    for (const Use& use : uses) {
      const int set = _setOfSide.Find(use.side);
      int sum = 0;
      for (const Use& other : uses)
        if (_setOfSide.Find(other.side) == set) sum += other.orientation;
      if (sum == 0) continue;
      if (open < 0) open = set;
      _setOfSide.Join(open, set);
    }
  }

  struct Skin {
    const ZEOPolyVolume* volume = nullptr;
    std::vector<std::pair<const ZEOIPolyMesh*, int>> meshes;  // with their orientations
    int sense = 0;                                            // 1 around matter, -1 around a void, 0 if flat
  };

  void CollectSkins() {
    std::vector<MeshMeasure> measures(_body.GetNbFaces());
    const auto getMesh = [this](int i) { return _body.GetFace(i + 1)->GetSurface()->GetMesh(); };
    const ZEOPolyMeshView view = getMesh(0)->GetView();
    const ZEOMathPoint origin = view.position[view.GetVertices(view.GetTriangleId(0))[0]];
    const auto getCost = [&](int i) { return 1 + getMesh(i)->GetNbTriangles(); };
    Parallel::ForEachByCost(measures.size(), Parallel::LongBlock, getCost,
                            [&](int i) { measures[i] = MeasureMesh(*getMesh(i), origin); });

    std::vector<int> skinOfSet(2 * (_body.GetFace(_body.GetNbFaces())->GetCellTag() + 1), -1);
    std::vector<MeshMeasure> ofSkin;
    for (int i = 0; i < _body.GetNbFaces(); ++i) {
      const int face = _body.GetFace(i + 1)->GetCellTag();
      for (const int k : {0, 1}) {
        const FaceSides::Side& side = _sides.Get(face)[k];
        if (side.orientation == 0 || !_sides.IsMatter(side)) continue;
        int& skin = skinOfSet[_setOfSide.Find(2 * face + k)];
        if (skin < 0) {
          skin = static_cast<int>(_skins.size());
          _skins.push_back({side.volume, {}, 0});
          ofSkin.emplace_back();
        }
        _skins[skin].meshes.emplace_back(getMesh(i), side.orientation);
        ofSkin[skin] += {side.orientation * measures[i].volume, measures[i].area};
      }
    }
    for (std::size_t skin = 0; skin < _skins.size(); ++skin) {
      const auto& [volume, area] = ofSkin[skin];
      if (std::fabs(volume) > _resolution * area) _skins[skin].sense = volume > 0 ? 1 : -1;
    }
  }

  // ---- Skins inside each other ----

  bool AreNestedRight() {
    std::vector<ZEOMathBox> boxes;
    for (const Skin& skin : _skins) {
      const int number = _nesting.AddSkin();
      for (const auto& [mesh, orientation] : skin.meshes) _nesting.AddMesh(*mesh, static_cast<short>(orientation));
      boxes.push_back(_nesting.GetBox(number));
    }
    const ZEOBoxNesting tree(std::move(boxes), _resolution);
    for (int skin = 0; skin < std::ssize(_skins); ++skin) {
      const auto isAround = [&](int other) { return IsInside(skin, other); };
      const auto isInside = [&](int one, int other) { return IsInside(one, other); };
      const int around =
          _skins[skin].sense == 0 ? ZEOBoxNesting::None : tree.FindInnermost(_nesting.GetBox(skin), isAround, isInside);
      if (!IsRight(_skins[skin], around == ZEOBoxNesting::None ? nullptr : &_skins[around])) return false;
    }
    return true;
  }

  // Returns whether a skin lies inside another one. If both coincide, matter lies in the void that it fills, and two
  // skins of the same kind lie in each other.
  bool IsInside(int skin, int other) {
    if (skin == other || _skins[other].sense == 0) return false;
    const HRESULT answer = _nesting.IsEnclosing({{other, 1}}, skin);
    if (answer >= 0) return answer == S_OK;
    if (_skins[other].sense != _skins[skin].sense) return _skins[other].sense < _skins[skin].sense;
    return !HaveSameTriangles(_skins[skin], _skins[other]) && _nesting.IsEnclosing({{skin, 1}}, other) < 0;
  }

  // Happens if two operands of a join contain the same volume, which stays a single one.
  static bool HaveSameTriangles(const Skin& one, const Skin& other) {
    const auto getTriangles = [](const auto& mesh) {
      const ZEOPolyMeshView view = mesh.first->GetView();
      return std::tuple(view.corner, view.GetTriangleId(0), view.count);
    };
    return std::ranges::equal(one.meshes, other.meshes, {}, getTriangles, getTriangles);
  }

  static bool IsRight(const Skin& skin, const Skin* around) {
    if (skin.sense == 0) return true;
    if (skin.sense > 0) return !around || around->sense < 0;
    return around && around->sense > 0 && around->volume == skin.volume;
  }

  const ZEOPolyBody& _body;
  const double _resolution;
  const FaceSides _sides;
  std::vector<Use> _uses;  // by edge, then by volume
  Arrangement::UnionFind _setOfSide;
  std::vector<Skin> _skins;
  ZEOPolySkinNesting _nesting;
};

}  // namespace

bool IsMatterOnRightSide(const ZEOPolyBody& body, const std::vector<BorderUse>& uses, double resolution) {
  return MatterChecker(body, uses, resolution).Run();
}

}  // namespace Checks
