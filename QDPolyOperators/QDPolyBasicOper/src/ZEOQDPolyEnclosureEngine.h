#pragma once

#include <array>
#include <vector>

#include "WQ2CLAMP/ZEOError.h"
#include "ZEOMathematics/ZEOMathPoint.h"
#include "framework/ZEOQDPolyMultiBodiesEngine.h"

class ZEOMathBox;

// Collects the points that determine an enclosure. Exact bodies have to be tessellated for that. To save time, only
// those cells are tessellated whose boxes reach farthest out, and each cell only once.
class ZEOQDPolyEnclosureEngine : public ZEOQDPolyMultiBodiesEngine {
 public:
  ZEOQDPolyEnclosureEngine(ZEOGeoPolyFactory& factory, const ZEOListPtrZEOBody& bodies,
                           ZEOSoftwareConfiguration* configuration, double sag);

  void AddPointsOfPolyBodies(ZEOListValZEOMathPoint& points) const;

  struct Frame {
    ZEOMathPoint origin;
    std::array<ZEOMathDirection, 3> axes;
  };
  // The directions in which a cell can reach out in a frame: 0 to 5 against and along each axis, 6 to 8 away from an
  // axis, 9 away from the origin.
  using Ways = std::vector<int>;
  static constexpr int FromFirstAxis = 6, FromOrigin = 9;

  // These append the points of the cells that they tessellate. They return 1 if there are none.
  HRESULT AddAllPoints(ZEOListValZEOMathPoint& points);
  HRESULT AddExtremePoints(const Frame& frame, const Ways& ways, ZEOListValZEOMathPoint& points);
  // For cells that may be farther than `radius` from the first axis.
  HRESULT AddPointsBeyond(const Frame& frame, double radius, ZEOListValZEOMathPoint& points);

  // Returns why a tessellation failed. The error then belongs to the caller.
  ZEOError* TakeError() { return _Error.Detach(); }

  // These describe the tessellated bodies.
  bool HasTessellated() const { return _HasTessellated; }
  bool HasCurvedBody() const { return _HasCurvedBody; }

 private:
  struct Cell {
    ZEOCell* cell;
    int body;  // from 0
    int orientation;
    bool isTaken = false;
  };
  // How far a cell reaches out: at least one of its points reaches to `least`, and none beyond `most`.
  struct Reach {
    double least, most;
  };

  void FindCells(int body);
  void AddCells(const ZEODomain& domain, int body);
  static Reach GetReach(const ZEOMathBox& box, int direction);
  static ZEOMathBox GetBox(const ZEOCell& cell, const Frame& frame);
  HRESULT AddPoints(const Frame& frame, const Ways& ways, double limit, ZEOListValZEOMathPoint& points);
  HRESULT TessellateCells(std::vector<bool>& isChosen, ZEOListValZEOMathPoint& points);
  HRESULT Tessellate(ZEOBody& body, ZEOListValZEOMathPoint& points);

  const double _Sag;
  ZEOListPtrZEOBody _PolyBodies, _ExactBodies;
  std::vector<Cell> _Cells;  // of the exact bodies
  // By exact body: whether its cells are all those that would be tessellated with it.
  std::vector<bool> _CanBeTakenWhole;
  ZEORef<ZEOError> _Error;
  double _Progress = 0;
  bool _HasTessellated = false, _HasCurvedBody = false;
};
