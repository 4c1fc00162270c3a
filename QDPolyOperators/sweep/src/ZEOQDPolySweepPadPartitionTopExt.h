#pragma once

#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "ZEOMathematics/ZEOMathPlane.h"
#include "ZEOQDPolyStripsTopExt.h"
#include "ZEOQDPolySweepLayers.h"
#include "framework/ZEOQDPolyWorkingObjects.h"
#include "public/ZEOQDPolySweepPadPartitionTopOper.h"

// The implementation object of ZEOQDPolySweepPadPartitionTopOper. It offsets the border of the surface to the dots of
// the sketches. The faces between these wires are the walls of the layers.
class ZEOQDPolySweepPadPartitionTopExt : public ZEOQDPolyStripsTopExt {
  ZEO_POLY_EXTENSION(ZEOQDPolySweepPadPartitionTopExt, "PolySweepPadPartition")
  using Sketch = ZEOQDPolySweepSketch;
  using Layer = ZEOQDPolySweepLayerProfile;

  struct Options {
    std::vector<double> translations;
    std::optional<Sketch> globalSketch;
    std::vector<Sketch> localSketches;
    std::vector<Layer> layers;
    ZEOBody* bodyOfVertices = nullptr;
    bool roundedMode = true;
  };

  ZEOQDPolySweepPadPartitionTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& surface,
                                   const ZEOMathDirection& direction)
      : ZEOQDPolyStripsTopExt(factory, topData, {{0, 0, 0}, direction}), _Surface(surface) {}

  int RunOperator() override;
  void Clear() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void DescribeRecord(ZEOQDPolyRecord& record) override;
  void DumpExt(ZEOKVXOutput& out) override;
  void DumpOutputExt(ZEOKVXOutput& out) override;

  const ZEOListPtrZEOBody& GetLayerResults() const { return _LayerResults; }

  Options options;
  ZEOListPtrZEOVertex recordedVertices;  // vertices of a record, for its local sketches

 private:
  using Master = ZEOQDPolySweepLayerProfileMaster;

  // The surface, moved by one translation value.
  struct Copy {
    ZEOBody *surface, *border;
    int coupling;  // rank of the step from the border to its copy
    ZEORef<ZEOKVXJournalList> journal;
    bool isUsed = false;
  };
  // Faces between two wires, or inside the wires of a dot. Two layers may share them.
  struct Ribbon {
    ZEOBody* body;
    ZEORef<ZEOKVXJournalList> journal;
  };
  // The working data of a run, for the whole surface or a part of it.
  struct Pad {
    ZEOQDPolyWorkingObjects made;
    ZEOBody *surface = nullptr, *border = nullptr;
    ZEOListPtrZEOGeometry cutCells;  // new cells of the surface that is cut and filled; no layer has them
    short areaOrientation = 2;       // orientation of the border around the direction
    std::optional<Sketch> globalSketch;
    std::vector<Sketch> sketches;  // at vertices
    std::vector<Copy> copies;
    std::vector<int> couplingOf;                       // by step of the master: its rank in the coupling
    bool mayTouchItself = false;                       // strips may coincide
    ZEOListPtrZEOBody wires;                           // the wires that the dots describe
    std::map<std::pair<int, int>, Ribbon> ribbons;     // by the dots at both ends; translations are negative
    std::map<std::pair<int, int>, Ribbon> innerParts;  // parts of surfaces, by translation and dot
    std::vector<ZEORef<ZEOKVXJournalList>> journals;   // parallel to the layers; null for layers without one
    ZEOListPtrZEOBody layerBodies;
    double progress = 0, shareOfProgress = 1;  // for the strips and layers of this part of the surface
  };

  HRESULT PrepareSurface(Pad& pad);
  HRESULT FindBorder(Pad& pad);
  HRESULT CutSurface(const ZEOListPtrZEOCell& vertices, Pad& pad);
  static bool DoSheetsTouch(const ZEOBody& surface);
  HRESULT PartSheets(Pad& pad);
  void TurnSheets(Pad& pad);
  HRESULT CloseHoles(Pad& pad);
  std::optional<double> FindWidthOfUprightLayers(const Pad& pad) const;
  bool IsClosedByOffset(ZEOBody& wire, double width, const Pad& pad);
  void TakePart(const Pad& pad, ZEOBody& border, Pad& part);
  HRESULT BuildPart(Pad& part, ZEOListPtrZEOCell& volumes);
  HRESULT PrepareMaster(const Pad& pad, Master& master);
  HRESULT CopySurface(Pad& pad, ZEOQDPolySweepWireCoupling& coupling);
  HRESULT ComputeStrips(const Master& master, Pad& pad, ZEOQDPolySweepWireCoupling& coupling);
  // Returns the side of the border that leads away from the surface.
  static short GetOuterSide(const Pad& pad) { return pad.areaOrientation == 1 ? ZEOSideRight : ZEOSideLeft; }
  HRESULT SetStripValues(int from, int to, const Pad& pad, const std::vector<Sketch>& sketches,
                         ZEOQDPolyDraftStripOptions& values) const;
  HRESULT BuildLayers(const Master& master, Pad& pad, ZEOQDPolySweepWireCoupling& coupling, ZEOListPtrZEOCell& volumes);
  HRESULT BuildLayer(std::size_t layer, const Master& master, Pad& pad, ZEOQDPolySweepWireCoupling& coupling,
                     ZEOListPtrZEOCell& volumes);
  bool IsInsideOut(ZEOBody& layer, const ZEOBody& start, int orientation, const ZEOMathVector& direction) const;
  bool LiesOnSurface(int dot, int translation, const Pad& pad) const;
  HRESULT FillInnerPart(ZEOBody& wires, std::pair<int, int> ends, Pad& pad);
  HRESULT BuildRibbon(const ZEORawCollint& steps, std::pair<int, int> ends, Pad& pad,
                      ZEOQDPolySweepWireCoupling& coupling);
  ZEOBody* BuildVolumes(const ZEOQDPolyOrientedCells& faces, ZEOListPtrZEOCell& volumes, Pad& pad);
  void KeepJournal(const Pad& pad, const ZEOKVXJournalList& journal);
  static void CopyToLayer(const ZEOKVXJournalList& source, ZEOKVXJournalList* target, int mark);
  static void DeleteWorkingCells(const Pad& pad, ZEOKVXJournalList& journal);
  void DescribeSketches(ZEOQDPolyRecord& record);
  void DescribeLayers(ZEOQDPolyRecord& record);

  ZEOBody& _Surface;
  ZEOListPtrZEOBody _LayerResults;
};
