#pragma once

#include <array>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "WQ2CLAMP/ZEOTypes.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyBodyOverlayOptions.h"
#include "ZEOSysTS/ZEOExport.h"

class ZEOMathTransformation;
class ZEOPolyArrangement;
class ZEOPolyBody;
class ZEOPolyBodyNaryObserver;
class ZEOPolyCell;
class ZEOPolyVolume;
class ZEOProgressCallbackAdapter;

// Chooses what of an arrangement becomes a body: all operators on it are such rules. Regions of matter make a solid,
// whose skin follows by itself; patches and bars that bound no matter are asked one by one. Each question has the
// answer "nothing" here.
class ZEO_KERNEL_API ZEOPolyArrangementRule {
 public:
  virtual ~ZEOPolyArrangementRule();

  // 0: no matter. Neighbouring regions of equal number become one volume.
  virtual int GetMatter(const ZEOPolyArrangement& arrangement, int region) const;
  // Whether the volume that takes in the region comes from the operands' volumes there. Base: yes.
  virtual bool IsSourceOfVolume(int region) const;
  // Whether what is kept of a patch, of a bar or of a vertex comes from an operand that is there. Base: yes.
  virtual bool IsSourceOfFace(const ZEOPolyArrangement& arrangement, int patch, int operand) const;
  virtual bool IsSourceOfEdge(int bar, int operand) const;
  virtual bool IsSourceOfVertex(int vertex, int operand) const;
  // Asked for patches between equal matter. 0 drop, 1 keep, -1 keep turned round, 2 keep as a two-sided face.
  virtual short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const;
  // 0 drop, 1 keep, -1 keep turned round. Asked for bars on no kept face, which become free edges, and for bars over
  // which a kept face goes on: these become edges that divide it, or end inside it.
  virtual short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const;
  // Asked for vertices at no kept bar or face: whether it becomes a free vertex.
  virtual unsigned char KeepVertex(const ZEOPolyArrangement& arrangement, int vertex) const;
  // Whether the result holds volumes; else it is a skin or solid without them. Base: when an operand has some.
  virtual unsigned char HasVolumes(const ZEOPolyArrangement& arrangement) const;
};

// Turns polyhedral bodies that cross, touch and overlap into one conforming set of triangles that knows all its
// sources, and space into regions. Boolean, split, combination, healing and imprints choose from it.
//
//   ZEOPolyArrangement arrangement(options);
//   arrangement.AddOperand(*body1);
//   arrangement.AddOperand(*body2);
//   if (arrangement.MakeRegions() < 0) return E_FAIL;
//   return arrangement.BuildBody(MyRule(), result, observer);
//
// All numbers count from 0, but observers know operands from 1 on. Region 0 is the unbounded one. What a rule looks at:
//  - a patch is a set of connected triangles that come from the same faces. It shows one region on each side;
//  - a bar joins two vertices where patches end or meet, or is a piece of a wire. Of an edge that nothing touches only
//    the first bar is there, and stands for the whole edge;
//  - a region is a part of space that no triangle divides.
class ZEO_KERNEL_API ZEOPolyArrangement {
 public:
  explicit ZEOPolyArrangement(const ZEOPolyBodyOverlayOptions& options);
  ~ZEOPolyArrangement();
  ZEOPolyArrangement(const ZEOPolyArrangement&) = delete;
  ZEOPolyArrangement& operator=(const ZEOPolyArrangement&) = delete;

  // Whether the faces of an operand bound matter: as its type says, or whatever that is.
  enum Kind { AsTyped, Solid, Skin };
  // Gives the operand's number. The body must stay as it is while the arrangement lives.
  int AddOperand(ZEOPolyBody& body, const ZEOMathTransformation* transformation = nullptr, Kind kind = AsTyped);
  // The operand only tells where others end: its parts meet within the tolerance, as those of different operands do.
  // Parts of others meet where they have common places.
  void SetTool(int operand);
  // The operand may meet itself.
  void SetInside(int operand, unsigned char on);
  // Takes the operand as a skin whose faces may touch each other: they become common there. So do wires. When all are
  // taken so, others may pass through each other away from the first one.
  void LetFacesMeet(int operand);
  // Not owned.
  void SetProgressCallback(ZEOProgressCallbackAdapter* callback);

  // Makes the triangles conforming.
  HRESULT Arrange();
  // Finds patches, regions and winding numbers; arranges first when that was not done. 1 when the numbers contradict
  // each other: a solid is open.
  [[nodiscard]] HRESULT MakeRegions();
  // In place of both: makes only the borders of the operands common, or all edges of their faces, within a tolerance
  // that may be far above the resolution. Regions are the operands' volumes then, whatever else lies there.
  HRESULT JoinBorders(unsigned char alsoInside);

  const ZEOPolyBodyOverlayOptions& GetOptions() const;
  int GetNbOperands() const;
  ZEOPolyBody& GetOperand(int operand) const;
  // Whether the operand bounds matter.
  unsigned char IsSolid(int operand) const;

  struct Source {
    int operand;
    ZEOPolyCell* cell;
    int orientation;  // 1 or -1: runs or faces as the cell does, or against it; 0 when the dimensions differ
  };
  using Sources = std::vector<Source>;

  // ---- After MakeRegions or JoinBorders ----

  int GetNbRegions() const;  // with the unbounded one
  // How many times the operand's matter covers the region: it lies inside when that is positive.
  int GetWindingNumber(int region, int operand) const;
  // Some operand's winding number is above 0.
  unsigned char IsCovered(int region) const;
  double GetVolume(int region) const;  // 0 for the unbounded one
  const std::vector<int>& GetPatches(int region) const;
  // The operands' volumes that hold the region.
  const Sources& GetRegionSources(int region) const;

  int GetNbPatches() const;
  // The faces that the patch lies on, in the order of operands: several where surfaces coincide. None: it has vanished.
  Sources GetPatchSources(int patch) const;
  // 0 when the patch does not lie on the operand, else 1 or -1: it faces as the operand's face does, or against it.
  int GetOrientationOn(int patch, int operand) const;
  // The sum over all layers of the operand that lie there: 0 when they face both ways alike.
  int GetOrientationOfLayers(int patch, int operand) const;
  // Whether one of these faces has matter of its operand on both sides.
  unsigned char IsOnWall(int patch) const;
  int GetRegionInFront(int patch) const;  // where the normals of its triangles point
  int GetRegionBehind(int patch) const;
  double GetArea(int patch) const;
  // Calls visit(patch, corners) for all triangles, always in the same order.
  using Triangle = std::array<ZEOMathPoint, 3>;
  void VisitTriangles(const std::function<void(int, const Triangle&)>& visit) const;

  int GetNbBars() const;
  void GetBarVertices(int bar, int& start, int& end) const;
  // Per operand the lowest cells that hold the whole bar: several where the operand meets itself.
  Sources GetBarSources(int bar) const;
  // The patches around it, counter-clockwise seen from its end. Left: the patch lies on the left of the bar, seen from
  // the tips of its normals.
  struct PatchAtBar {
    int patch;
    unsigned char isLeft;
  };
  std::vector<PatchAtBar> GetPatchesAtBar(int bar) const;

  int GetNbVertices() const;
  ZEOMathPoint GetPosition(int vertex) const;
  // Per operand the lowest cell on which the vertex lies, or all its vertices that became one.
  Sources GetVertexSources(int vertex) const;
  std::vector<int> GetPatchesAtVertex(int vertex) const;
  // Whether an operand has a vertex there that lies on no edge and no face.
  unsigned char IsLoneVertex(int vertex) const;

  // How a cutter and another operand meet along a bar: 1 where the left of the bar, on the operand's triangles, lies
  // behind the cutter's faces, -1 where the right does; so the bar runs along the cross product of the normals, or
  // against it. At the border of a common area that area counts as behind, and wires set the direction themselves. 0
  // where they don't meet, and inside common areas.
  int GetMeetingSense(int operand, int cutter, int bar) const;

  // What a cutter does to all that hangs together in another operand: it stays away or only touches it, it leaves lines
  // or faces in it, or it divides it.
  enum Cut { Uncut, Imprinted, Divided };
  // A piece is what hangs together where the cutter doesn't pass: regions of a solid, patches of a surface.
  struct Piece {
    int number;
    // 1 behind the cutter's faces or left of its wires, -1 the other side, 0 when no cut bounds the piece, 2 when cuts
    // put it on both sides. Cuts with the same piece on both sides don't count. What lies on a surface that cuts gets
    // -1 where all that is beside it has 1, else 1.
    short side;
    short mainSide;  // where the longer or larger part of the cuts puts it
    Cut cut;
    // Of what is divided each piece lies on one of the sides.
    bool IsOnSide(int wanted) const { return cut == Divided && (mainSide == -1) == (wanted == -1); }
  };
  Piece GetPieceOfRegion(int operand, int cutter, int region) const;
  Piece GetPieceOfPatch(int operand, int cutter, int patch) const;

  // Makes a body of what the rule chooses and tells the observer all its cells. 1 and null when nothing is chosen.
  // E_FAIL when rounding has made it cross itself by more than the resolution.
  using VolumesWithRegion = std::vector<std::pair<ZEOPolyVolume*, int>>;  // of the body, each with a region in it
  [[nodiscard]] HRESULT BuildBody(const ZEOPolyArrangementRule& rule, ZEOPolyBody*& result,
                                  ZEOPolyBodyNaryObserver* observer, VolumesWithRegion* volumes = nullptr) const;

  struct Core;  // not for callers

 private:
  explicit ZEOPolyArrangement(std::unique_ptr<Core> core);
  // Layer by layer, where surfaces lie on each other.
  HRESULT AddToBody(const ZEOPolyArrangementRule& rule, ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer,
                    VolumesWithRegion* volumes) const;

  std::unique_ptr<Core> _core;
};
