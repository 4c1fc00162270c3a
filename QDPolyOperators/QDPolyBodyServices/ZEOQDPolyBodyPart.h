#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyFaceExcerpt.h"
#include "QDPolyBodyServices/ZEOQDPolyOrientedCells.h"
#include "ZEOGeometricObjects/ZEOObjectNumbers.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOPolyhedralMathematics/ZEOBoxTree.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOSysTS/ZEOExport.h"

// The faces of a body near some place, for runs that need no others, so that a tool that touches a few of thousands of
// faces takes little time. The other faces are missing in the run, and are shared by a solid that results from it. For
// large faces, an excerpt is enough.
class ZEO_OPERATORS_API ZEOQDPolyBodyPart {
 public:
  // Returns null unless the body is a plain solid: each lump has a single volume, which only contains the shells that
  // bound it. At first, no face is near.
  static std::unique_ptr<ZEOQDPolyBodyPart> New(ZEOBody& body);
  // For runs whose result contains nothing of the body. The body may then also consist of free shells.
  static std::unique_ptr<ZEOQDPolyBodyPart> NewToRead(ZEOBody& body);
  ZEOMathBox GetBox();  // of all faces
  // Returns whether boxes of faces of different solids are closer to each other than the tolerance.
  bool MaySolidsTouch(double tolerance);
  // Returns the margin for a run with this tolerance. What is farther away doesn't affect it, since no point moves that
  // far, see `FarthestMove` in the kernel's Limits.h.
  static double GetMargin(double tolerance) { return 10 * tolerance; }
  // Selects the faces near this place. Each of these functions replaces the former selection.
  void SetPlace(const ZEOMathBox& place);
  // Selects whole faces whose boxes are closer to the plane than `margin`.
  void SetPlace(const ZEOMathPlane& plane, double margin);
  // Selects whole faces whose boxes are close to the bars of wires, or to single points.
  void SetPlace(const ZEOBody& wires, double margin);
  // Also selects all other faces of the near shells and volumes if some of these shells may touch: only complete ones
  // show what they enclose.
  void CompleteShells();
  // Keeps only those near faces of both parts that are close to a near face of the other part.
  static void KeepNeighbours(ZEOQDPolyBodyPart& one, ZEOQDPolyBodyPart& other, double margin);
  // Called if the run found that the face meets nothing.
  void LeaveOut(const ZEOCell& face) { _Numbers[face] = 0; }

  // What happens in the result to shells that the other operand doesn't touch: 1: they are kept, -1: they are reversed,
  // 0: they are removed, Unknown: only a run with all faces shows it.
  struct Turn {
    static constexpr short Unknown = 2;
    short outside = 0, inside = 0;  // for shells outside and inside the matter of the other operand
  };
  // `other` is null if the other operand isn't a solid. Otherwise it must exist until the end of the run.
  void SetTurn(const Turn& turn, const ZEOQDPolyBodyPart* other) {
    _Turn = turn;
    _Other = other;
  }
  // Returns false if it isn't clear on which side of the other operand the shell lies, or what happens to it there.
  bool FindTurn(const ZEOShell& shell, short& turn) const;
  bool IsBySurface() const { return !_Other; }
  // For bodies without near faces: finds the solids that are kept. Returns false if a solid is neither kept as it is
  // nor removed as a whole.
  bool FindStayingSolids();
  const ZEOListPtrZEODomain& GetStayingSolids() const { return _StayingSolids; }
  // Sets whether the run gets the complete body.
  void SetWhole(bool isWhole) { _IsWhole = isWhole; }
  bool IsWhole() const { return _IsWhole; }

  struct Shell {
    ZEODomain* lump;  // null for a free shell, like `volume`
    ZEOVolume* volume;
    ZEOShell* shell;
    short location;
    int nbFacesBefore;        // in the shells before it
    std::vector<int> near{};  // ranks of the near faces, in ascending order
  };
  ZEOBody& GetBody() const { return _Body; }
  const std::vector<Shell>& GetShells() const { return _Shells; }
  int GetNbFaces() const { return _NbFaces; }
  int GetNbNearFaces() const { return _NbNearFaces; }
  bool HasVoids() const;
  bool HasLargeFaces() const;
  bool HasExcerpts() const { return !_Excerpts.empty(); }

  const std::vector<int>& GetNearFaces(const ZEODomain& shell) const { return _Shells[_Numbers.Get(shell) - 1].near; }
  // Returns all near faces, with their orientations in their shells.
  ZEOQDPolyOrientedCells CollectNearFaces() const;
  // Returns the edges of near faces, in the order of the body. An edge with several near faces is repeated.
  ZEOListPtrZEOCell GetNearEdges() const;
  // Returns whether some face of the volume is near.
  bool IsNear(const ZEOVolume& volume) const { return _Numbers.Get(volume) != 0; }
  // Returns the position of a near face among all faces of the body, from 1, or 0 for other faces.
  int GetPlace(const ZEOCell& face) const { return _Numbers.Get(face); }
  const ZEOMathBox& GetBoxAt(int place) const { return (*_Boxes)[place - 1]; }
  ZEOMathBox GetBox(const Shell& shell) const;
  // Returns null if the whole face is needed.
  const ZEOQDPolyFaceExcerpt* GetExcerpt(const ZEOCell& face) const {
    const auto found = _Excerpts.find(&face);
    return found == _Excerpts.end() ? nullptr : found->second.get();
  }

 private:
  explicit ZEOQDPolyBodyPart(ZEOBody& body) : _Body(body) {}
  void MakeBoxes();
  HRESULT IsEnclosing(const ZEOFace& face) const;
  bool IsNear(const ZEOFace& face, const ZEOMathBox& box, const ZEOMathBox& place);
  template <class Test>
  void SelectFaces(Test isNear);
  void NumberNearFaces();

  ZEOBody& _Body;
  std::vector<Shell> _Shells;
  ZEOObjectNumbers _Numbers;  // of shells and near faces; 1 for each volume that is near
  ZEOShell::Boxes _Boxes;     // of all faces; null until they are needed
  std::unordered_map<const ZEOCell*, std::unique_ptr<const ZEOQDPolyFaceExcerpt>> _Excerpts;  // of near faces
  int _NbFaces = 0, _NbNearFaces = 0;
  bool _IsWhole = false;
  Turn _Turn;
  const ZEOQDPolyBodyPart* _Other = nullptr;
  ZEOListPtrZEODomain _StayingSolids;
  ZEOMathBox _Box;  // of all faces
  // For the first few shells, all boxes are tested; then a tree of them is built.
  mutable int _NbQuestions = 0;
  mutable ZEOBoxTree _Tree;
  mutable std::vector<int> _PlaceInTree;  // by position in the tree: the face, from 0
};
