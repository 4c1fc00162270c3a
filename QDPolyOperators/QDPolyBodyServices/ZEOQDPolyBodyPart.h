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

// The faces of a body that lie near some place, for runs that need no others: a tool that touches a few faces of
// thousands costs little. The others are missing in the run, and a solid that comes out of it shares them. Of large
// faces an excerpt is enough.
class ZEO_OPERATORS_API ZEOQDPolyBodyPart {
 public:
  // Null for a body that is no plain solid: whose volumes hold anything but shells around their matter. No face is near
  // yet.
  static std::unique_ptr<ZEOQDPolyBodyPart> New(ZEOBody& body);
  // For runs that give nothing back of the body: it may also hold free shells, and nothing else.
  static std::unique_ptr<ZEOQDPolyBodyPart> NewToRead(ZEOBody& body);
  ZEOMathBox GetBox();  // of all faces
  // The boxes of their faces do.
  bool MaySolidsTouch(double tolerance);
  // A new place takes that of the former one.
  void SetPlace(const ZEOMathBox& place);
  // Where a plane meets the boxes of faces, which are taken whole.
  void SetPlace(const ZEOMathPlane& plane, double margin);
  // Along the bars of wires, and around lone points, the same.
  void SetPlace(const ZEOBody& wires, double margin);
  // Makes all faces of the near shells near if some of these may touch: only the whole shows what they enclose.
  void CompleteShells();
  // Of the near faces of both those stay near that have one of the other part beside them.
  static void KeepNeighbours(ZEOQDPolyBodyPart& one, ZEOQDPolyBodyPart& other, double margin);
  // The run found that the face meets nothing.
  void LeaveOut(const ZEOCell& face) { _Numbers[face] = 0; }

  // What becomes in the result of shells that the other operand doesn't touch: 1: they stay, -1: they are turned round,
  // 0: they go.
  struct Turn {
    short outside = 0, inside = 0;  // of the matter of the other operand
  };
  // That one is null when it is no solid, else it must live as long as the run.
  void SetTurn(const Turn& turn, const ZEOQDPolyBodyPart* other) {
    _Turn = turn;
    _Other = other;
  }
  // No when it isn't clear where the shell lies.
  bool FindTurn(const ZEOShell& shell, short& turn) const;
  bool IsBySurface() const { return !_Other; }
  // For bodies of which no face is near: finds the solids that stay. No when one neither stays nor goes as a whole.
  bool FindStayingSolids();
  const ZEOListPtrZEODomain& GetStayingSolids() const { return _StayingSolids; }
  // The run gets the body as it is.
  void SetWhole(bool isWhole) { _IsWhole = isWhole; }
  bool IsWhole() const { return _IsWhole; }

  struct Shell {
    ZEODomain* lump;  // These are null for a free shell.
    ZEOVolume* volume;
    ZEOShell* shell;
    short location;
    int nbFacesBefore;        // in the shells before it
    std::vector<int> near{};  // ranks of the faces near the place, rising
  };
  ZEOBody& GetBody() const { return _Body; }
  const std::vector<Shell>& GetShells() const { return _Shells; }
  int GetNbFaces() const { return _NbFaces; }
  int GetNbNearFaces() const { return _NbNearFaces; }
  bool HasVoids() const;
  bool HasLargeFaces() const;
  bool HasExcerpts() const { return !_Excerpts.empty(); }

  const std::vector<int>& GetNearFaces(const ZEODomain& shell) const { return _Shells[_Numbers.Get(shell) - 1].near; }
  // All of them, as their shells use them.
  ZEOQDPolyOrientedCells CollectNearFaces() const;
  // Those of near faces, in the order of the body. Where several are around it, an edge comes again.
  ZEOListPtrZEOCell GetNearEdges() const;
  // Some face of the volume is near.
  bool IsNear(const ZEOVolume& volume) const { return _Numbers.Get(volume) != 0; }
  // Of a near face among all faces of the body, from 1.
  int GetPlace(const ZEOCell& face) const { return _Numbers.Get(face); }
  const ZEOMathBox& GetBoxAt(int place) const { return _Boxes[place - 1]; }
  ZEOMathBox GetBox(const Shell& shell) const;
  // Null when all of the face is needed.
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
  ZEOObjectNumbers _Numbers;       // of shells and near faces; 1 for each volume that is near
  std::vector<ZEOMathBox> _Boxes;  // of all faces, made when they are needed
  std::unordered_map<const ZEOCell*, std::unique_ptr<const ZEOQDPolyFaceExcerpt>> _Excerpts;  // of near faces
  int _NbFaces = 0, _NbNearFaces = 0;
  bool _IsWhole = false;
  Turn _Turn;
  const ZEOQDPolyBodyPart* _Other = nullptr;
  ZEOListPtrZEODomain _StayingSolids;
  ZEOMathBox _Box;  // of all faces
  // A few shells are told by a look at all boxes, many by a tree of them.
  mutable int _NbQuestions = 0;
  mutable ZEOBoxTree _Tree;
  mutable std::vector<int> _PlaceInTree;  // of a face, from 0
};
