#pragma once

#include <array>
#include <optional>
#include <vector>

#include "QDPolyBodyServices/ZEOQDPolyExpertToolKit.h"
#include "WQ2CLAMP/ZEOSmallVector.h"
#include "ZEOQDPolyRibbonMesh.h"
#include "ZEOQDPolyRibbonRungs.h"
#include "extrusion/ZEOQDPolyFacingWires.h"

class ZEOKVXJournalList;
class ZEOQDPolyWorkingObjects;

struct ZEOQDPolyRibbonOptions {
  ZEOQDPolyCouplingOptions coupling;
  bool skeletonMode = false;
  bool finalAutoCheck = true;
  std::array<bool, 2> keepsUntouched = {};  // on the reference wires, on the target wires
  std::array<int, 4> journalInfos = {};     // for edges on both wires, side edges and faces; 0 is none
  ZEOQDPolyRibbonCut cut = ZEOQDPolyRibbonCut::FromEnd;
  std::optional<ZEOQDPolyRibbonCut> commonCut = {};  // replaces `cut` if set
};

// Makes the ribbon between a reference wire and a target wire, whose coupling is complete. Pairs of places become rungs
// from wire to wire, with a face from each rung to the next one. The faces lie on the left of the reference wire, seen
// from the tip of their normals.
class ZEOQDPolyRibbonBuilder {
 public:
  ZEOQDPolyRibbonBuilder(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration,
                         const ZEOQDPolyFacingWires& wires, const ZEOQDPolyRibbonOptions& options)
      : _Factory(factory), _ToolKit(factory, configuration), _Options(options), _Wires(wires) {}

  // Appends the cells of the result. Everything that was made is also held in `made`.
  HRESULT ComputeRibbon(ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made, ZEOListPtrZEOCell& cells);

  // Returns parallel lists: the faces, and the cell of either wire from which they come. That cell is null if there is
  // none, or if there are several.
  void GetResults(ZEOListPtrZEOFace& faces, ZEOListPtrZEOCell& referenceOrigins,
                  ZEOListPtrZEOCell& targetOrigins) const;
  // Returns the ribbon's edges on a wire, in the order of the wire. The tags are their orientations relative to the
  // wire, 1 or -1, or 2 for an edge of the wire itself.
  void GetRibbonBoundaryEdges(int side, ZEOListPtrZEOCell& edges, ZEORawCollint* tags) const;
  // Returns the first or the last edge across the ribbon, or null if the wires meet there. On closed wires, both are
  // the same.
  ZEOEdge* GetSideEdge(bool isLast) const {
    return _Rungs.empty() ? nullptr : (isLast ? _Rungs.back() : _Rungs[0]).edge;
  }
  // Returns whether the ribbon has new edges or vertices on that wire.
  bool IsTouched(int side) const { return _IsTouched[side]; }
  // Returns whether the wires meet inside a face.
  bool IsPinched() const { return _IsPinched; }

 private:
  // A connection from wire to wire.
  struct Rung {
    std::array<ZEOVertex*, 2> vertices;
    ZEOEdge* edge;  // from the first to the second vertex; null if they are the same
  };
  // An edge of the ribbon on a wire.
  struct Border {
    ZEOEdge* edge;
    short orientation;  // of the ribbon's direction relative to the edge
    ZEOEdge* origin;
    double place;  // where it begins
  };
  // The edges between two rungs; none if both are at the same place on the wire.
  using Borders = ZEOSmallVector<Border, 1>;

  static void TraceMissingFace(const std::array<Borders, 2>& borders);
  double GetPlace(std::size_t rung, int side) const {
    return side == 0 ? _Pairs[rung].pair.reference : _Pairs[rung].pair.target;
  }
  HRESULT MakeRung(std::size_t rung);
  ZEOVertex* MakeVertex(std::size_t rung, int side);
  Borders MakeBorders(std::size_t step, int side);
  Border MakeBorder(const ZEOQDPolyWireLayout::Stretch& stretch, ZEOVertex& start, ZEOVertex& end, int side);
  ZEOFace* MakeFace(std::size_t step, const std::array<Borders, 2>& borders);
  ZEOListPtrZEOCell FindOrigins(std::size_t rung, int side, const Borders& borders) const;
  void Report(const ZEOListPtrZEOCell& origins, ZEOGeometry& created, int info) const;

  ZEOGeoPolyFactory& _Factory;
  const ZEOQDPolyExpertToolKit _ToolKit;
  const ZEOQDPolyRibbonOptions& _Options;
  const ZEOQDPolyFacingWires& _Wires;

  ZEOKVXJournalList* _Journal = nullptr;  // both only during the computation
  ZEOQDPolyWorkingObjects* _Made = nullptr;

  std::vector<ZEOQDPolyRibbonRung> _Pairs;
  std::vector<Rung> _Rungs;                      // one for each pair
  std::vector<std::array<Borders, 2>> _Borders;  // step k leads from rung k to the next one
  std::array<bool, 2> _IsTouched = {};
  bool _IsPinched = false;
  ZEOListPtrZEOFace _Faces;
  std::array<ZEOListPtrZEOCell, 2> _Origins;  // of the faces
};
