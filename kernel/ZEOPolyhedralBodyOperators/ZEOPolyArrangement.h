#pragma once

#include <array>
#include <functional>
#include <memory>
#include <set>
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

// Chooses which parts of an arrangement become a body; every operator on arrangements is such a rule. Regions that are
// matter make a solid, and its skin follows from them. Only for patches, bars and vertices that don't bound matter the
// rule is called one by one. By default, nothing is kept.
class ZEO_KERNEL_API ZEOPolyArrangementRule {
 public:
  virtual ~ZEOPolyArrangementRule();

  // Returns 0 if the region is no matter, otherwise a number. Neighbouring regions with the same number become one
  // volume.
  virtual int GetMatter(const ZEOPolyArrangement& arrangement, int region) const;
  // Returns whether the operands' volumes in this region are sources of the volume that contains the region. The
  // default is yes.
  virtual bool IsSourceOfVolume(int region) const;
  // Return whether the cells of an operand at a patch, bar or vertex are sources of what is kept there. The default is
  // yes.
  virtual bool IsSourceOfFace(const ZEOPolyArrangement& arrangement, int patch, int operand) const;
  virtual bool IsSourceOfEdge(int bar, int operand) const;
  virtual bool IsSourceOfVertex(int vertex, int operand) const;
  // Called for patches with the same matter on both sides. Returns 0 to drop the patch, 1 to keep it, -1 to keep it
  // reversed, 2 to keep it as a two-sided face.
  virtual short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const;
  // Returns 0 to drop the bar, 1 to keep it, -1 to keep it reversed. Called for bars on no kept face, which become free
  // edges, and for bars in the middle of a kept face, which become edges that divide it or end inside it.
  virtual short KeepBar(const ZEOPolyArrangement& arrangement, int bar) const;
  // Called for vertices on no kept bar or face. Returns whether the vertex becomes a free vertex.
  virtual unsigned char KeepVertex(const ZEOPolyArrangement& arrangement, int vertex) const;
  // Returns whether the rule needs something that parts of bodies don't show, such as the volume of a region.
  // `BuildBody` then fails for parts (see ZEOPolyBody::SetPart). Returns true by default.
  virtual unsigned char NeedsWholeBodies(const ZEOPolyArrangement& arrangement) const;
  // Returns whether the result holds volumes; otherwise it is a skin, or a solid without them. By default, it does if
  // an operand has volumes.
  virtual unsigned char HasVolumes(const ZEOPolyArrangement& arrangement) const;
};

// Lays polyhedral bodies over each other that cross, touch and overlap. This makes one conforming set of triangles,
// each with its sources, and divides space into regions. Booleans, splits, combinations, healing and imprints choose
// their results from it.
//
//   ZEOPolyArrangement arrangement(options);
//   arrangement.AddOperand(*body1);
//   arrangement.AddOperand(*body2);
//   if (arrangement.MakeRegions() < 0) return E_FAIL;
//   return arrangement.BuildBody(MyRule(), result, observer);
//
// All numbers count from 0, but observers get operands counted from 1. Region 0 is the unbounded one. What rules work
// with:
//  - a patch is a set of connected triangles that come from the same faces. It has one region on each side;
//  - a bar joins two vertices where patches end or meet, or is a piece of a wire. If nothing touches an edge, only its
//    first bar is here, and stands for the whole edge;
//  - a region is a part of space that no triangle divides.
class ZEO_KERNEL_API ZEOPolyArrangement {
 public:
  explicit ZEOPolyArrangement(const ZEOPolyBodyOverlayOptions& options);
  ~ZEOPolyArrangement();
  ZEOPolyArrangement(const ZEOPolyArrangement&) = delete;
  ZEOPolyArrangement& operator=(const ZEOPolyArrangement&) = delete;

  // Whether the faces of an operand bound matter: as the type of its body says, always, or never.
  enum Kind { AsTyped, Solid, Skin };
  // Returns the operand's number. The body must not change as long as the arrangement lives.
  int AddOperand(ZEOPolyBody& body, const ZEOMathTransformation* transformation = nullptr, Kind kind = AsTyped);
  // Marks the operand as a tool, which only determines where others end. Its connected parts are joined within the
  // tolerance, as different operands are; those of other operands are joined only where they touch exactly.
  void SetTool(int operand);
  // Lets the operand be joined with itself, and cut where it passes through itself.
  void SetInside(int operand, unsigned char on);
  // Treats the operand as a skin whose faces may touch each other: they get common cells there. Wires that touch
  // themselves do, too. If this is set for all operands, they are arranged only near the first one, and may pass
  // through each other elsewhere: all space is one region then.
  void LetFacesMeet(int operand);
  // Not owned.
  void SetProgressCallback(ZEOProgressCallbackAdapter* callback);

  // Makes the triangles conforming.
  HRESULT Arrange();
  // Finds patches, regions and winding numbers, after arranging the triangles if `Arrange` hasn't been called. Returns
  // 1 if the winding numbers contradict each other, which means that a solid is open. Fails if an operand is only a
  // part of a body, and the regions can't be determined without the rest.
  [[nodiscard]] HRESULT MakeRegions();
  // Replaces `Arrange` and `MakeRegions`: only the borders of the operands get common cells, or with `alsoInside` all
  // edges of their faces. The tolerance may be far above the resolution here. The regions are then the operands'
  // volumes, whatever else lies there.
  HRESULT JoinBorders(unsigned char alsoInside);

  const ZEOPolyBodyOverlayOptions& GetOptions() const;
  int GetNbOperands() const;
  ZEOPolyBody& GetOperand(int operand) const;
  // Whether the operand bounds matter.
  unsigned char IsSolid(int operand) const;

  struct Source {
    int operand;
    ZEOPolyCell* cell;
    int orientation;  // 1 or -1: runs or faces as the cell does, or against it; 0 if the dimensions differ
  };
  using Sources = std::vector<Source>;

  // ---- After MakeRegions or JoinBorders ----

  int GetNbRegions() const;  // with the unbounded one
  // Returns how many times the operand's matter covers the region. The region is inside if this is positive.
  int GetWindingNumber(int region, int operand) const;
  // Returns whether the winding number of any operand is above 0.
  unsigned char IsCovered(int region) const;
  double GetVolume(int region) const;  // 0 for the unbounded one
  const std::vector<int>& GetPatches(int region) const;
  // Returns the operands' volumes that contain the region.
  const Sources& GetRegionSources(int region) const;

  int GetNbPatches() const;
  // Returns the faces on which the patch lies, by operand; several if surfaces coincide. If there are none, the patch
  // has vanished.
  Sources GetPatchSources(int patch) const;
  // Returns 1 if the patch faces as the operand's face there does, -1 if it faces against it, 0 if it doesn't lie on
  // the operand.
  int GetOrientationOn(int patch, int operand) const;
  // Returns the sum of the orientations of all layers that the operand has there: 0 if as many face one way as the
  // other.
  int GetOrientationOfLayers(int patch, int operand) const;
  // Returns whether one of the faces under the patch has matter of its operand on both sides.
  unsigned char IsOnWall(int patch) const;
  int GetRegionInFront(int patch) const;  // where the normals of its triangles point
  int GetRegionBehind(int patch) const;
  double GetArea(int patch) const;
  // Calls visit(patch, corners) for all triangles, always in the same order.
  using Triangle = std::array<ZEOMathPoint, 3>;
  void VisitTriangles(const std::function<void(int, const Triangle&)>& visit) const;

  int GetNbBars() const;
  void GetBarVertices(int bar, int& start, int& end) const;
  // Returns, for each operand, the lowest cells that contain the whole bar; several if the operand meets itself there.
  Sources GetBarSources(int bar) const;
  // The patches around a bar, counter-clockwise seen from its end. `isLeft`: the patch lies on the left of the bar,
  // seen from the tips of the patch's normals.
  struct PatchAtBar {
    int patch;
    unsigned char isLeft;
  };
  std::vector<PatchAtBar> GetPatchesAtBar(int bar) const;

  int GetNbVertices() const;
  ZEOMathPoint GetPosition(int vertex) const;
  // Returns, for each operand, the lowest cell on which the vertex lies, or all of the operand's vertices that were
  // merged into it.
  Sources GetVertexSources(int vertex) const;
  std::vector<int> GetPatchesAtVertex(int vertex) const;
  // Returns whether an operand has a vertex there that lies on no edge and no face.
  unsigned char IsLoneVertex(int vertex) const;

  // Returns the direction in which an operand and a cutter meet along a bar: 1 if the operand's surface on the left of
  // the bar lies behind the cutter's faces, -1 if the one on the right does. So the bar runs along the cross product of
  // the normals, or against it. At the border of a common area, that area counts as behind. Wires give their own
  // direction. Returns 0 where the two don't meet, and inside common areas.
  int GetMeetingSense(int operand, int cutter, int bar) const;

  // What a cutter does to a connected part of another operand: it stays away or only touches it, it leaves lines or
  // faces in it, or it divides it.
  enum Cut { Uncut, Imprinted, Divided };
  // A connected part of an operand between cuts: regions of a solid, or patches of a surface.
  struct Piece {
    int number;
    // 1 behind the cutter's faces or on the left of its wires, -1 on the other side, 0 if no cut bounds the piece, 2 if
    // cuts put it on both sides. Cuts with the same piece on both sides don't count. A piece that lies on the cutter's
    // surface has 1. If the cutter is neither a solid nor a half space, it has -1 if everything beside it has 1.
    short side;
    short mainSide;  // the side on which the longer or larger part of the cuts puts the piece
    Cut cut;
    // Returns whether the piece lies on the wanted side (-1, or anything else for 1). A piece of a divided part always
    // lies on one of the two.
    bool IsOnSide(int wanted) const { return cut == Divided && (mainSide == -1) == (wanted == -1); }
  };
  Piece GetPieceOfRegion(int operand, int cutter, int region) const;
  Piece GetPieceOfPatch(int operand, int cutter, int patch) const;
  // Returns what the cutter does to the part on which it has the largest effect.
  Cut GetLargestCut(int operand, int cutter) const;
  // Returns the volumes of a solid, or the faces of a surface, in the parts that the cutter divides. All of them lie on
  // a side.
  std::set<const ZEOPolyCell*> GetDividedCells(int operand, int cutter) const;

  // Makes a body of what the rule chooses, and reports all its cells to the observer. Returns 1 and null if nothing is
  // chosen, E_FAIL if rounding has made the body intersect itself by more than the resolution.
  using VolumesWithRegion = std::vector<std::pair<ZEOPolyVolume*, int>>;  // volumes with a region in each
  [[nodiscard]] HRESULT BuildBody(const ZEOPolyArrangementRule& rule, ZEOPolyBody*& result,
                                  ZEOPolyBodyNaryObserver* observer, VolumesWithRegion* volumes = nullptr) const;

  struct Core;  // not for callers

 private:
  explicit ZEOPolyArrangement(std::unique_ptr<Core> core);
  // Adds the chosen faces layer by layer where surfaces coincide.
  HRESULT AddToBody(const ZEOPolyArrangementRule& rule, ZEOPolyBody*& result, ZEOPolyBodyNaryObserver* observer,
                    VolumesWithRegion* volumes) const;

  std::unique_ptr<Core> _core;
};
