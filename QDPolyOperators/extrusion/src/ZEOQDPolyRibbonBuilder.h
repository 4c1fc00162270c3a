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
  std::array<bool, 2> keepsUntouched = {};  // On the reference wires, on the target wires.
  std::array<int, 4> journalInfos = {};     // Also for side edges and faces; 0 is none.
  ZEOQDPolyRibbonCut cut = ZEOQDPolyRibbonCut::FromEnd;
  std::optional<ZEOQDPolyRibbonCut> commonCut = {};  // In place of that.
};

// Makes the ribbon between one reference and one target wire, whose coupling is complete: pairs of places become rungs
// from wire to wire, and each step to the next rung a face. The reference wire has the faces on its left, seen from the
// tip of their normals.
class ZEOQDPolyRibbonBuilder {
 public:
  ZEOQDPolyRibbonBuilder(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration,
                         const ZEOQDPolyFacingWires& wires, const ZEOQDPolyRibbonOptions& options)
      : _Factory(factory), _ToolKit(factory, configuration), _Options(options), _Wires(wires) {}

  // Appends the cells of the result. What was made is also held as a working object.
  HRESULT ComputeRibbon(ZEOKVXJournalList* journal, ZEOQDPolyWorkingObjects& made, ZEOListPtrZEOCell& cells);

  // Parallel lists: the faces, and the cell of each wire from which each comes; null for none or two.
  void GetResults(ZEOListPtrZEOFace& faces, ZEOListPtrZEOCell& referenceOrigins,
                  ZEOListPtrZEOCell& targetOrigins) const;
  // The ribbon's edges on a wire, in its order. The tags tell how they run against it: 1 or -1, or 2 for the wire's
  // own.
  void GetRibbonBoundaryEdges(int side, ZEOListPtrZEOCell& edges, ZEORawCollint* tags) const;
  // The first and the last edge across the ribbon; null where the wires meet. On closed wires they are the same.
  ZEOEdge* GetSideEdge(bool isLast) const {
    return _Rungs.empty() ? nullptr : (isLast ? _Rungs.back() : _Rungs[0]).edge;
  }
  // The ribbon has new edges or vertices on that wire.
  bool IsTouched(int side) const { return _IsTouched[side]; }
  // The wires meet inside a face.
  bool IsPinched() const { return _IsPinched; }

 private:
  // From wire to wire.
  struct Rung {
    std::array<ZEOVertex*, 2> vertices;
    ZEOEdge* edge;  // From the first to the second; null where they are the same.
  };
  // An edge of the ribbon on a wire.
  struct Border {
    ZEOEdge* edge;
    short orientation;  // Of the way from rung to rung against the edge.
    ZEOEdge* origin;
    double place;  // where it begins
  };
  // Those between two rungs; none where the wire stands still.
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

  ZEOKVXJournalList* _Journal = nullptr;  // These two during the computation alone.
  ZEOQDPolyWorkingObjects* _Made = nullptr;

  std::vector<ZEOQDPolyRibbonRung> _Pairs;
  std::vector<Rung> _Rungs;                      // one a pair
  std::vector<std::array<Borders, 2>> _Borders;  // step k leads from rung k to the next one
  std::array<bool, 2> _IsTouched = {};
  bool _IsPinched = false;
  ZEOListPtrZEOFace _Faces;
  std::array<ZEOListPtrZEOCell, 2> _Origins;  // of the faces
};
