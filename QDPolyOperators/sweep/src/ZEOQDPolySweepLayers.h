#pragma once

#include <optional>
#include <vector>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "sweep/ZEOQDPolySweepProfileMaster.h"

// Dots in the plane across a border: across the reference direction and along it.
struct ZEOQDPolySweepSketch {
  ZEOListPtrZEOVertex vertices;  // At which it holds; everywhere without any.
  ZEOQDPolySweepProfileMaster::Points dots;

  ZEOQDPolySweepSketch CreateSketchForVertices(const ZEOListPtrZEOVertex& others) const { return {others, dots}; }
  // The first one at 0, the second one at 1. None for sketches with different numbers of dots, or without any.
  static std::optional<ZEOQDPolySweepSketch> CreateLinearBlend(const ZEOQDPolySweepSketch& first,
                                                               const ZEOQDPolySweepSketch& second, double share,
                                                               const ZEOListPtrZEOVertex& others);
};

// One layer around a surface: from a translation of the surface through dots to another translation, all by their
// numbers from 1.
struct ZEOQDPolySweepLayerProfile {
  ZEORawCollint ids;
  ZEORef<ZEOKVXJournalList> journal;  // Of the caller, for this layer alone; may be null.
};

// Checks the layers of a pad on all its sketches, and finds the steps by which they can be built. The dots that layers
// use are its nodes.
class ZEOQDPolySweepLayerProfileMaster : public ZEOQDPolySweepProfileMaster {
 public:
  using ZEOQDPolySweepProfileMaster::ZEOQDPolySweepProfileMaster;

  // E_FAIL also for layers with numbers of dots or translations that don't exist.
  HRESULT AnalyzeProfiles(ZEOError*& error) override;

  // A part of a layer between two dots; 0 stands for the border, at either end of the layer.
  struct Segment {
    int fromDot, toDot;
    std::vector<int> steps;
  };
  // Of a layer, by its position.
  const std::vector<Segment>& GetSegments(std::size_t layer) const { return _Segments[layer]; }
  // The dot of a node, 0 for the border.
  int GetNodeID(int node) const override { return node == 0 ? 0 : _DotOf[node - 1]; }

  std::vector<ZEOQDPolySweepSketch> sketches;  // At least one.
  std::vector<ZEOQDPolySweepLayerProfile> layers;
  std::vector<double> translations;

 private:
  bool AreLayersValid() const;
  ZEOMathPoint2D GetPlace(const ZEOQDPolySweepSketch& sketch, const ZEOQDPolySweepLayerProfile& layer, int rank) const;
  void LeaveOutDotsOnTheWay();
  Drawing DrawLayers(const ZEOQDPolySweepSketch& sketch) const;
  void NumberNodes();
  HRESULT LinkTargets();

  std::vector<int> _NodeOf;  // of dot k at k; 0 for one that no layer uses
  std::vector<int> _DotOf;   // of node k at k - 1
  std::vector<std::vector<Segment>> _Segments;
};
