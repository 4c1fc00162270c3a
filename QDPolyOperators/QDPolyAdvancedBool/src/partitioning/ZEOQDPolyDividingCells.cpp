#include "ZEOQDPolyDividingCells.h"

#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOQDPolyDividingCells::ZEOQDPolyDividingCells(const ZEOListPtrZEOBody& bodies, ZEOSoftwareConfiguration* configuration)
    : _Bodies(bodies),
      _Configuration(configuration ? ZEORef<ZEOSoftwareConfiguration>::Share(configuration)
                                   : ZEORef(new ZEOSoftwareConfiguration)),
      _Sides(bodies.Size()) {
  for (int body = 1; body <= bodies.Size(); ++body) {
    ZEOListPtrZEODomain domains = bodies[body]->GetDomains(1);
    domains.Append(bodies[body]->GetDomains(2));
    for (const ZEODomain* domain : domains) {
      for (const auto& [cell, orientation] : domain->GetOrientedCells()) {
        _Cells.push_back({cell, orientation, body});
        _NumberOfCell.Set(cell, static_cast<int>(_Cells.size()));
      }
    }
  }
}

const ZEOQDPolyDividingCells::Cell* ZEOQDPolyDividingCells::Find(const ZEOGeometry* cell) const {
  const int number = _NumberOfCell.Get(cell);
  return number == 0 ? nullptr : &_Cells[number - 1];
}

ZEOMathVector ZEOQDPolyDividingCells::GetNormal(const Cell& face, const ZEOMathPoint& point) {
  short ofFace = 1;
  if (const auto* plane = ZEOKVXCast<ZEOPlane>(face.cell->GetGeometry(&ofFace))) {
    return plane->GetPlane().GetNormal() * (ofFace * face.orientation);
  }
  std::unique_ptr<ZEOQDPolyCutterSide>& sides = _Sides[face.body - 1];
  if (!sides) sides = std::make_unique<ZEOQDPolyCutterSide>(*_Bodies[face.body], nullptr, *_Configuration);
  return sides->GetNormal(point);
}
