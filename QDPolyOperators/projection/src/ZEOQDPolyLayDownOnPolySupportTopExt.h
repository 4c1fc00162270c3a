#pragma once

#include <optional>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOQDPolyLayDownTopExt.h"

class ZEOIPQDDistancePointBody;
class ZEOQDPolyLayDownCell;
struct ZEOQDPolyLayDownContext;

// Lays wires and points down on the meshes of a polyhedral body.
class ZEOQDPolyLayDownOnPolySupportTopExt : public ZEOQDPolyLayDownTopExt {
  ZEO_CLASS_POOL(ZEOQDPolyLayDownOnPolySupportTopExt)

  ZEOQDPolyLayDownOnPolySupportTopExt(ZEOGeoPolyFactory& factory, const ZEOTopData& topData, ZEOBody& body,
                                      ZEOBody& support);
  ~ZEOQDPolyLayDownOnPolySupportTopExt() override;

  void Clear() override;

 protected:
  ZEOBody* LayDownWires(ZEOBody& prepared) override;
  bool LayDownVertex(ZEOVertex& vertex) override;

 private:
  struct WireCells;
  void LayDownCell(ZEOQDPolyLayDownCell& cell, ZEOQDPolyLayDownContext& context);
  ZEOBody* BuildResult(const WireCells& cells, ZEOBody& prepared);

  ZEORef<ZEOIPQDDistancePointBody> MeasureDistance() const;

  // Measures the distance to the support. Created for the first vertex; null if all are too far away.
  std::optional<ZEORef<ZEOIPQDDistancePointBody>> _Distance;
};
