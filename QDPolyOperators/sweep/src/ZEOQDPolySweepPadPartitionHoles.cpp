// Fills holes of the surface: layers that reach farther than half a hole leave nothing of it.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDPolySweepPadPartitionTopExt.h"
#include "framework/ZEOQDPolySubOperator.h"
#include "public/ZEOQDPolyDraftOffsetWireTopOper.h"
#include "public/ZEOQDPolyFillWireTopOper.h"

using Ext = ZEOQDPolySweepPadPartitionTopExt;

// The surface gets faces in these holes, which count as its own.
HRESULT Ext::CloseHoles(Pad& pad) {
  const std::optional<double> width = FindWidthOfUprightLayers(pad);
  // A single wire is the outer border, so there is no hole to fill.
  if (!width || pad.border->GetDomains().Size() == 1) return S_OK;
  ZEOListPtrZEOBody parts{pad.surface};
  for (ZEODomain* domain : pad.border->GetDomains()) {
    ZEOBody* wire = pad.made.Add(_PolyFactory.CreateBody());
    wire->AddDomain(*domain);
    // The outer wire is tried too. It normally grows when it moves outwards, so its offset exists
    // and it is left alone.
    if (!IsClosedByOffset(*wire, *width, pad)) continue;
    ZEOQDPolySubOperator fill(MakeChildTopData(), [&](ZEOTopData* topData) {
      return ZEOCreatePolyFillWireTopOper(&_PolyFactory, topData, wire);
    });
    if (!fill) return E_FAIL;
    fill->EnableKeepEdges();
    if (RunSubOperator(fill, 4, 4) != S_OK) return E_FAIL;
    if (fill.GetJournal()) KeepJournal(pad, *fill.GetJournal());
    // RunOperator reports these faces as deleted at the end, because they are only a step on the
    // way to the layers.
    pad.cutCells.Append(ZEOListPtrZEOGeometry(fill.GetResult()->GetCells(2)));
    parts.Append(pad.made.Add(fill.TakeResult()));
  }
  if (parts.Size() == 1) return S_OK;
  ZEOBody* closed = nullptr;
  if (_ToolKit.MergeBodiesSharingCells(parts, closed) != S_OK) return E_FAIL;
  pad.surface = pad.made.Add(closed);
  // The filled wires no longer bound the merged surface, so the border must be found again before
  // other steps follow it.
  return FindBorder(pad);
}

// Returns how far all layers reach outwards at least, if the walls begin and end level with their surfaces. Returns
// nothing for other layers.
std::optional<double> Ext::FindWidthOfUprightLayers(const Pad& pad) const {
  // With local sketches the reach may differ along the border, and one number could not describe
  // it.
  if (!pad.globalSketch || !pad.sketches.empty() || options.layers.empty()) return {};
  const auto& dots = pad.globalSketch->dots;
  const auto isIn = [](int id, std::size_t count) { return id >= 1 && static_cast<std::size_t>(id) <= count; };
  double least = HUGE_VAL;
  for (const Layer& layer : options.layers) {
    const int count = layer.ids.Size();
    // The first and last ids select translations, those between select dots. Ids 1, 3, 4, 2
    // compare translation 1 with the height of dot 3, and translation 2 with that of dot 4.
    for (const int end : {1, count}) {
      const int next = end == 1 ? 2 : count - 1;
      if (count < 3 || !isIn(layer.ids[end], options.translations.size()) || !isIn(layer.ids[next], dots.size()) ||
          std::fabs(options.translations[layer.ids[end] - 1] - dots[layer.ids[next] - 1].GetY()) >
              _Tolerance.ResolutionForLengthTest()) {
        return {};
      }
    }
    for (int k = 2; k < count; ++k) {
      if (!isIn(layer.ids[k], dots.size())) return {};
      // The dot nearest to the border decides: X values of 5 and 3 give 3.
      least = std::min(least, dots[layer.ids[k] - 1].GetX());
    }
  }
  return least > _Tolerance.ResolutionForLengthTest() ? std::optional(least) : std::nullopt;
}

bool Ext::IsClosedByOffset(ZEOBody& wire, double width, const Pad& pad) {
  ZEOQDPolySubOperator offset(ZEOTopData(GetSoftwareConfiguration()), [&](ZEOTopData* topData) {
    return ZEOCreatePolyDraftOffsetWireTopOper(&_PolyFactory, topData, &wire, _ProfilePlane.GetNormal());
  });
  // Without an operator nothing is known about the hole, so it stays open.
  if (!offset) return false;
  offset->SetDraftAngle(std::numbers::pi / 2);
  offset->SetOffsetValue(width);
  offset->SetDraftSide(GetOuterSide(pad));
  offset->SetRoundedMode(options.roundedMode);
  // Here a failure is the answer looked for: no wire is left at this distance.
  return TrySubOperator(offset, 4, 4) != S_OK;
}
