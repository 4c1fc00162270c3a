#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyWithVolumesConvertor.h"

#include <algorithm>
#include <array>
#include <map>
#include <span>
#include <vector>

#include "WQ2CLAMP/ZEODisjointSets.h"
#include "ZEOMathematics/ZEOTolerance.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolySortFacesAroundEdge.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyCopier.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyNaryObserver.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyOperandCellIterator.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceVertexLine.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"

namespace {

// Finds the volumes of a body. Face i, from 0, has the sides 2 i in front of it and 2 i + 1 behind it.
class VolumeFinder {
 public:
  VolumeFinder(const ZEOPolyBody& body, const ZEOMapOfPtrToInt& behind, const ZEOMapOfPtrToInt& front)
      : _body(body), _sets(2 * body.GetNbFaces()), _nesting(ZEOGetDefaultTolerance().EpsilonForLengthTest()) {
    for (int i = 1; i <= body.GetNbFaces(); ++i) {
      _volumeOf.push_back(front.Get(body.GetFace(i)));
      _volumeOf.push_back(behind.Get(body.GetFace(i)));
    }
  }

  // A set of connected sides.
  struct Shell {
    int number = 0;  // number of the volume, as the caller counts
    std::vector<int> sides;
    double volume = 0.0;  // above 0 if it lies around matter
    int skin = 0;         // its number in the nesting
  };
  struct Volume {
    const Shell* outer;
    std::vector<const Shell*> inner;
  };

  bool Run() {
    if (!JoinSides()) return false;
    CollectShells();
    return PlaceShells();
  }
  const std::vector<Volume>& GetVolumes() const { return _volumes; }
  // Returns whether the side belongs to a wall: the other side of the face is in the same shell.
  bool IsWall(int side) { return _volumeOf[side] == _volumeOf[side ^ 1] && _sets.Find(side) == _sets.Find(side ^ 1); }

 private:
  struct SideAtEdge {
    const ZEOPolyEdge* edge;
    int volume;
    int side;
    const ZEOPolySurfaceVertexLine* line;  // the line of the edge on the face
  };
  using SidesAtEdge = std::span<const SideAtEdge>;

  // Joins sides that bound a volume together. If a volume has just two sides at an edge, these are connected. If it
  // touches itself there, it has more. Then the shells that are still open are joined: those that have an odd number of
  // sides at the edge. If there are more than two open shells everywhere, the angles at one edge have to decide.
  bool JoinSides() {
    std::vector<SideAtEdge> uses;
    for (int i = 0; i < _body.GetNbFaces(); ++i) {
      for (ZEOPolyFaceCellIterator it(_body.GetFace(i + 1)); !it.End(); ++it) {
        for (const int side : {2 * i, 2 * i + 1}) {
          if (it.GetEdge() && _volumeOf[side] != 0) {
            uses.push_back({it.GetEdge(), _volumeOf[side], side, it.GetSurfaceVertexLine()});
          }
        }
      }
    }
    std::ranges::stable_sort(uses, {},
                             [](const SideAtEdge& use) { return std::pair(use.edge->GetCellTag(), use.volume); });

    std::vector<SidesAtEdge> touching;
    for (auto first = uses.begin(), last = first; first != uses.end(); first = last) {
      while (last != uses.end() && last->edge == first->edge && last->volume == first->volume) ++last;
      if (last - first == 2) {
        _sets.Join(first[0].side, first[1].side);
      } else {
        touching.push_back({first, last});
      }
    }
    JoinLastOpenSets(touching);
    for (const SidesAtEdge sides : touching) {
      if (GetOpenSets(sides).size() > 2) JoinByAngles(sides);
    }
    JoinLastOpenSets(touching);
    return std::ranges::all_of(touching, [this](SidesAtEdge sides) { return GetOpenSets(sides).empty(); });
  }
  void JoinLastOpenSets(const std::vector<SidesAtEdge>& touching) {
    for (bool isJoined = true; isJoined;) {
      isJoined = false;
      for (const SidesAtEdge sides : touching) {
        const std::vector<int> open = GetOpenSets(sides);
        if (open.size() != 2) continue;
        _sets.Join(open[0], open[1]);
        isJoined = true;
      }
    }
  }
  std::vector<int> GetOpenSets(SidesAtEdge sides) {
    std::vector<int> open;
    for (const SideAtEdge& use : sides) {
      const int set = _sets.Find(use.side);
      if (std::erase(open, set) == 0) open.push_back(set);
    }
    return open;
  }

  // Joins the sides between which the volume lies at the edge. Does nothing if faces coincide there, or if the angles
  // contradict the volumes.
  void JoinByAngles(SidesAtEdge sides) {
    constexpr int none = -1;
    struct Sheet {
      const ZEOPolySurfaceVertexLine* line;
      int before = none, after = none;  // sides on which the volume lies, before and after the sheet, around the edge
    };
    std::vector<Sheet> sheets;
    ZEOMathPoint start, end;
    ZEOListValZEOMathPoint apexes;
    for (const SideAtEdge& use : sides) {
      ZEORawCollint left, right;
      use.line->GetTriangles(&left, &right);
      const bool isOnLeft = left[1] != 0;
      if (isOnLeft == (right[1] != 0)) return;  // the edge lies inside the face
      if (sheets.empty() || sheets.back().line != use.line) {
        sheets.push_back({use.line});
        apexes.Append(GetApex(*use.line, isOnLeft ? left[1] : right[1]));
      }
      const bool isInFront = use.side % 2 == 0;
      (isInFront == isOnLeft ? sheets.back().after : sheets.back().before) = use.side;
    }
    sides[0].line->GetVertexPosition(1, start);
    sides[0].line->GetVertexPosition(2, end);
    ZEORawCollint order;
    if (ZEOPolySortAroundBar(start, end, apexes, order) != S_OK) return;
    std::vector<std::pair<int, int>> pairs;
    for (int k = 1; k <= order.Size(); ++k) {
      const int after = sheets[order[k] - 1].after, before = sheets[order[k % order.Size() + 1] - 1].before;
      if ((after == none) != (before == none)) return;
      if (after != none) pairs.push_back({after, before});
    }
    for (const auto& [after, before] : pairs) _sets.Join(after, before);
  }
  // Returns the corner of the triangle that isn't on the first bar of the line.
  static ZEOMathPoint GetApex(const ZEOPolySurfaceVertexLine& line, int triangle) {
    int corners[3];
    line.GetMesh()->GetTriangle(triangle, corners);
    ZEOMathPoint apex;
    for (const int corner : corners) {
      if (corner != line.GetVertexId(1) && corner != line.GetVertexId(2))
        line.GetMesh()->GetVertexPosition(corner, apex);
    }
    return apex;
  }

  void CollectShells() {
    std::map<int, int> shellOf;
    for (int side = 0; side < std::ssize(_volumeOf); ++side) {
      if (_volumeOf[side] == 0) continue;
      const auto [entry, isNew] = shellOf.try_emplace(_sets.Find(side), static_cast<int>(_shells.size()));
      if (isNew) _shells.push_back({_volumeOf[side], {}});
      _shells[entry->second].sides.push_back(side);
    }
    for (Shell& shell : _shells) {
      shell.skin = _nesting.AddSkin();
      for (const int side : shell.sides) {
        _nesting.AddMesh(*_body.GetFace(side / 2 + 1)->GetSurface()->GetMesh(), side % 2 == 1 ? 1 : -1);
      }
      shell.volume = _nesting.GetVolume({{shell.skin, 1}});
    }
  }

  // Makes the volumes: one from each outer shell. A void belongs to the smallest volume of its number that surrounds
  // it. Returns false if there is none.
  bool PlaceShells() {
    const auto isOuter = [this](const Shell& shell) {
      return shell.volume > 0.0 && !std::ranges::all_of(shell.sides, [this](int side) { return IsWall(side); });
    };
    std::map<int, std::vector<int>> volumesOf;  // by number, the smallest first
    for (const Shell& shell : _shells) {
      if (!isOuter(shell)) continue;
      volumesOf[shell.number].push_back(static_cast<int>(_volumes.size()));
      _volumes.push_back({&shell, {}});
    }
    for (auto& [number, volumes] : volumesOf) {
      std::ranges::stable_sort(volumes, {}, [this](int volume) { return _volumes[volume].outer->volume; });
    }
    for (const Shell& shell : _shells) {
      if (isOuter(shell)) continue;
      const std::vector<int>& candidates = volumesOf[shell.number];
      const auto isAround = [&](int volume) { return IsAround(*_volumes[volume].outer, shell); };
      const auto found = candidates.size() == 1 ? candidates.begin() : std::ranges::find_if(candidates, isAround);
      if (found == candidates.end()) return false;
      _volumes[*found].inner.push_back(&shell);
    }
    return !_volumes.empty();
  }
  bool IsAround(const Shell& outer, const Shell& shell) {
    return _nesting.GetBox(outer.skin).IsContaining(_nesting.GetBox(shell.skin)) &&
           _nesting.IsEnclosing({{outer.skin, 1}}, shell.skin) == S_OK;
  }

  const ZEOPolyBody& _body;
  std::vector<int> _volumeOf;  // by side, as the caller counts; 0 for none
  ZEODisjointSets _sets;       // of sides
  ZEOPolySkinNesting _nesting;
  std::vector<Shell> _shells;
  std::vector<Volume> _volumes;
};

void AddFaces(ZEOPolyBody& body, ZEOPolyVolume* volume, const VolumeFinder::Shell& shell, int location,
              VolumeFinder& finder) {
  for (const int side : shell.sides) {
    ZEOPolyFace* face = body.GetFace(side / 2 + 1);
    if (!finder.IsWall(side)) {
      body.VolumeAddFace(volume, face, side % 2 == 1 ? 1 : -1, location);
    } else if (side % 2 == 1) {
      body.VolumeAddFace(volume, face, 0, 3);
    }
  }
}

// Reports the cells of the copy, which are in the same order as their sources.
void Report(ZEOPolyBody& source, ZEOPolyBody& copy, bool isMoved, ZEOPolyBodyNaryObserver& observer) {
  ZEOPolyBodyOperandCellIterator sources;
  const auto tell = [&](ZEOPolyCell* cell) {
    sources.RemoveAll();
    sources.Append(1, &source, cell, 1);
    sources.Begin();
    return &sources;
  };
  observer.Begins();
  for (int i = 1; i <= source.GetNbVertices(); ++i) observer.EndVertex(copy.GetVertex(i), tell(source.GetVertex(i)));
  for (int i = 1; i <= source.GetNbEdges(); ++i) observer.EndEdge(copy.GetEdge(i), tell(source.GetEdge(i)));
  for (int i = 1; i <= source.GetNbFaces(); ++i) {
    ZEOPolyFace &face = *source.GetFace(i), &image = *copy.GetFace(i);
    if (!isMoved) observer.UneditedSurface(image, face, source, 1, 1, nullptr);
    observer.EndFace(&image, tell(&face));
  }
  sources.RemoveAll();
  for (int i = 1; i <= copy.GetNbVolumes(); ++i) observer.EndVolume(copy.GetVolume(i), &sources);
  observer.Result();
  observer.Ends();
}

}  // namespace

HRESULT ZEOPolyBodyWithVolumesConvertor::Run(ZEOPolyBody* body, const ZEOMathTransformation* transformation,
                                             ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer) {
  result = nullptr;
  if (!body || body->GetNbVolumes() > 0 || (_behind.IsEmpty() && _front.IsEmpty())) return E_FAIL;
  VolumeFinder finder(*body, _behind, _front);
  if (!finder.Run()) return E_FAIL;

  ZEORef<ZEOPolyBody> copy;
  ZEOPolyBodyCopier copier(4);
  copier.ShareMeshes();
  if (copier.DoCopy(body, copy.Out(), transformation, nullptr, nullptr, nullptr, nullptr, 1) < 0) return E_FAIL;
  for (const VolumeFinder::Volume& found : finder.GetVolumes()) {
    ZEOPolyVolume* volume = copy->MakeVolume();
    AddFaces(*copy, volume, *found.outer, 1, finder);
    for (const VolumeFinder::Shell* shell : found.inner) AddFaces(*copy, volume, *shell, 2, finder);
  }
  Poly::SetSolidType(copy.Get());
  if (observer) Report(*body, *copy, transformation != nullptr, *observer);
  result = copy.Detach();
  return S_OK;
}
