#pragma once

#include <optional>
#include <vector>

#include "ZEOGeometricObjects/ZEOKVXJournal.h"
#include "sweep/ZEOQDPolySweepProfileMaster.h"

// Points (dots) in the plane across a border. Their coordinates lead across the reference direction and along it.
struct ZEOQDPolySweepSketch {
  ZEOListPtrZEOVertex vertices;  // where the sketch holds; everywhere if empty
  ZEOQDPolySweepProfileMaster::Points dots;

  ZEOQDPolySweepSketch CreateSketchForVertices(const ZEOListPtrZEOVertex& others) const { return {others, dots}; }
  // Interpolates between two sketches; `share` is 0 at the first and 1 at the second. Returns nothing if they have
  // different numbers of dots, or none.
  static std::optional<ZEOQDPolySweepSketch> CreateLinearBlend(const ZEOQDPolySweepSketch& first,
                                                               const ZEOQDPolySweepSketch& second, double share,
                                                               const ZEOListPtrZEOVertex& others);
};

// One layer on a surface: the numbers, from 1, of a translation of the surface, of the dots that follow, and of another
// translation.
struct ZEOQDPolySweepLayerProfile {
  ZEORawCollint ids;
  ZEORef<ZEOKVXJournalList> journal;  // the caller's, for this layer alone; may be null
};

// Checks the layers of a pad in all its sketches, and finds the steps by which they can be built. The nodes are the
// dots that layers use.
class ZEOQDPolySweepLayerProfileMaster : public ZEOQDPolySweepProfileMaster {
 public:
  using ZEOQDPolySweepProfileMaster::ZEOQDPolySweepProfileMaster;

  // Also returns E_FAIL if a layer names dots or translations that don't exist.
  HRESULT AnalyzeProfiles(ZEOError*& error) override;

  // A part of a layer between two dots. 0 stands for the border, at either end of the layer.
  struct Segment {
    int fromDot, toDot;
    std::vector<int> steps;
  };
  // Returns the segments of a layer, given by its position from 0.
  const std::vector<Segment>& GetSegments(std::size_t layer) const { return _Segments[layer]; }
  // Returns the dot of a node, or 0 for the border.
  int GetNodeID(int node) const override { return node == 0 ? 0 : _DotOf[node - 1]; }

  std::vector<ZEOQDPolySweepSketch> sketches;  // at least one
  std::vector<ZEOQDPolySweepLayerProfile> layers;
  std::vector<double> translations;

 private:
  bool AreLayersValid() const;
  ZEOMathPoint2D GetPlace(const ZEOQDPolySweepSketch& sketch, const ZEOQDPolySweepLayerProfile& layer, int rank) const;
  void LeaveOutDotsOnTheWay();
  Drawing DrawLayers(const ZEOQDPolySweepSketch& sketch) const;
  void NumberNodes();
  HRESULT LinkTargets();

  std::vector<int> _NodeOf;  // by dot: its node; 0 for a dot that no layer uses
  std::vector<int> _DotOf;   // by node, beginning with node 1: its dot
  std::vector<std::vector<Segment>> _Segments;
};
