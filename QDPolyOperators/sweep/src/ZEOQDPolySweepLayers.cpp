/*
 * Checks the layers of a pad and turns them into segments with the steps that build them.
 * AnalyzeProfiles runs the stages in a fixed order: it validates the numbers, drops superfluous
 * dots, checks a drawing for each sketch, numbers the used dots as nodes and links the segments.
 * Validation comes first because the later stages index dots and translations without bounds
 * checks. Dropping dots edits the layers' own lists, so drawings, nodes and segments all rest on
 * the shortened ones.
 */
#include "ZEOQDPolySweepLayers.h"

#include <algorithm>
#include <map>

#include "ZEOMathStream/ZEOKVXOutput.h"
#include "ZEOQDPolyObjects/ZEOQDPolyTrace.h"

using Sketch = ZEOQDPolySweepSketch;
using Master = ZEOQDPolySweepLayerProfileMaster;

std::optional<Sketch> Sketch::CreateLinearBlend(const Sketch& first, const Sketch& second, double share,
                                                const ZEOListPtrZEOVertex& others) {
  if (first.dots.empty() || first.dots.size() != second.dots.size()) return std::nullopt;
  Sketch blend{others, {}};
  for (std::size_t k = 0; k < first.dots.size(); ++k) {
    // A share outside 0 to 1 isn't clamped but extrapolates. With 0.25, the coordinates 4 and 8
    // give 0.75 * 4 + 0.25 * 8 = 5.
    blend.dots.push_back((1 - share) * first.dots[k] + share * second.dots[k]);
  }
  return blend;
}

HRESULT Master::AnalyzeProfiles(ZEOError*& error) {
  error = nullptr;
  // E_FAIL comes with a null error here; only defects found in the drawings produce one.
  if (!AreLayersValid()) return E_FAIL;
  LeaveOutDotsOnTheWay();
  HRESULT code = S_OK;
  Defects defects;
  for (const Sketch& sketch : sketches) {
    // A failure doesn't end the loop, so the error is built after all sketches have been checked.
    if (CheckDrawing(DrawLayers(sketch), sketch.vertices, defects) < 0) code = E_FAIL;
  }
  if (code < 0) {
    error = CreateBadProfileError(defects);
    return code;
  }
  NumberNodes();
  return LinkTargets();
}

bool Master::AreLayersValid() const {
  if (sketches.empty()) return false;
  const std::size_t nbDots = sketches.front().dots.size();
  const auto hasAllDots = [&](const Sketch& sketch) { return sketch.dots.size() == nbDots; };
  const auto isValid = [&](const ZEOQDPolySweepLayerProfile& layer) {
    const int count = layer.ids.Size();
    for (int k = 1; k <= count; ++k) {
      // The ends are numbers of translations, the rest numbers of dots: {1, 3, 2} needs at least
      // two translations and three dots.
      const std::size_t limit = k == 1 || k == count ? translations.size() : nbDots;
      if (layer.ids[k] < 1 || static_cast<std::size_t>(layer.ids[k]) > limit) return false;
    }
    // An empty list passes the loop untested and is rejected only here.
    return count >= 2;
  };
  return std::ranges::all_of(sketches, hasAllDots) && std::ranges::all_of(layers, isValid);
}

// Returns the position of a dot or a translation of the layer in a sketch.
ZEOMathPoint2D Master::GetPlace(const Sketch& sketch, const ZEOQDPolySweepLayerProfile& layer, int rank) const {
  const int id = layer.ids[rank];
  const bool isTranslation = rank == 1 || rank == layer.ids.Size();
  return isTranslation ? ZEOMathPoint2D(0, translations[id - 1]) : sketch.dots[id - 1];
}

// Removes dots that coincide with the one before or behind them in every sketch.
void Master::LeaveOutDotsOnTheWay() {
  for (ZEOQDPolySweepLayerProfile& layer : layers) {
    const auto isAt = [&](int rank, int other) {
      return std::ranges::all_of(sketches, [&](const Sketch& sketch) {
        return GetPlace(sketch, layer, rank).DistanceTo(GetPlace(sketch, layer, other)) < _Resolution;
      });
    };
    // Going backwards, a removal shifts only ranks already visited. In {1, 4, 5, 2} with dot 5 at
    // translation 2, rank 3 goes first, and dot 4 is then compared with translation 2. The ends
    // are never candidates, so a layer keeps at least two numbers.
    for (int rank = layer.ids.Size() - 1; rank > 1; --rank) {
      if (isAt(rank, rank + 1) || isAt(rank, rank - 1)) layer.ids.RemoveAt(rank);
    }
  }
}

namespace {

// A point or a segment of a drawing: its position, and how many layers use it.
struct Use {
  int position, count = 0;
};

// Warns if more than two layers use a point or segment. It then lies inside a volume, or between volumes that overlap.
void WarnAboutThirdLayer(const char* what, const Use& use) {
  if (use.count <= 2) return;
  ZEOKVXOutput::GetOut() << " ERROR  in ZEOQDPolySweepLayerProfileMaster::AnalyzeProfilesOnSketch : " << what
                         << use.position + 1 << " used by at least 3 different layers !\n";
}

}  // namespace

// Draws all layers, which may share points and segments. Translations have negative numbers here.
Master::Drawing Master::DrawLayers(const Sketch& sketch) const {
  Drawing drawing;
  std::map<int, Use> points;
  std::map<std::pair<int, int>, Use> segments;
  for (const ZEOQDPolySweepLayerProfile& layer : layers) {
    int before = -1;
    for (int k = 1; k <= layer.ids.Size(); ++k) {
      const int id = layer.ids[k];
      const bool isTranslation = k == 1 || k == layer.ids.Size();
      // The size is read before the insertion, so a new point's position is its index in
      // drawing.points, where it is appended on its first use. The sign keeps translation 2 and
      // dot 2 apart in the map.
      Use& point = points.try_emplace(isTranslation ? -id : id, static_cast<int>(points.size())).first->second;
      if (++point.count == 1) drawing.points.push_back(GetPlace(sketch, layer, k));
      if (isTranslation) WarnAboutThirdLayer("Translation#", point);
      if (before >= 0) {
        // Sorted ends make a segment the same one whichever way a layer runs along it: 4 to 2 and
        // 2 to 4 share the key (2, 4).
        const std::pair<int, int> ends = std::minmax(before, point.position);
        Use& segment = segments.try_emplace(ends, static_cast<int>(segments.size())).first->second;
        if (++segment.count == 1) drawing.segments.push_back({before, point.position});
        WarnAboutThirdLayer("Bar#", segment);
      }
      before = point.position;
    }
  }
  return drawing;
}

void Master::NumberNodes() {
  // Entry 0 belongs to no dot and stays 0, so LinkTargets can look up the border as if it were a
  // dot.
  _NodeOf.assign(sketches.front().dots.size() + 1, 0);
  _DotOf.clear();
  for (const ZEOQDPolySweepLayerProfile& layer : layers) {
    for (int k = 2; k < layer.ids.Size(); ++k) _NodeOf[layer.ids[k]] = 1;
  }
  // So far a 1 only marks a used dot; now the marks become numbers, in ascending order of the
  // dots. If {1, 5, 3, 2} is the only layer, dots 3 and 5 become nodes 1 and 2, and _DotOf is {3,
  // 5}.
  for (int dot = 1; dot < std::ssize(_NodeOf); ++dot) {
    if (_NodeOf[dot] == 0) continue;
    _DotOf.push_back(dot);
    _NodeOf[dot] = static_cast<int>(_DotOf.size());
  }
  for (const Sketch& sketch : sketches) {
    std::vector<double> across;
    for (const int dot : _DotOf) across.push_back(sketch.dots[dot - 1].GetX());
    AddOffsetCandidates(across);
  }
}

HRESULT Master::LinkTargets() {
  _Segments.clear();
  // The paths are looked up only once the steps are ordered. A failure leaves _Segments empty.
  if (OrderSteps(false) < 0) return E_FAIL;
  for (const ZEOQDPolySweepLayerProfile& layer : layers) {
    std::vector<Segment>& segments = _Segments.emplace_back();
    QDPOLYTRA(" LayerProfile#%d - Strips generation from offset targets : \n", static_cast<int>(_Segments.size()));
    int before = 0;
    for (int k = 2; k <= layer.ids.Size(); ++k) {
      // A layer of n numbers gives n - 1 segments: {1, 5, 3, 2} gives 0 to 5, 5 to 3 and 3 to 0. A
      // layer without dots gives a single one, from 0 to 0.
      const int dot = k < layer.ids.Size() ? layer.ids[k] : 0;
      QDPOLYTRA(" Strip#%d from Ref NodeID#%d to Target NodeID#%d by ", k - 1, before, dot);
      segments.push_back({before, dot, FindPath(_NodeOf[before], _NodeOf[dot])});
      before = dot;
    }
  }
  return S_OK;
}
