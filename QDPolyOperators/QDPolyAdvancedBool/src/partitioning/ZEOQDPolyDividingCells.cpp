/*
 * Registers the edges and faces of all dividing bodies, so that an origin found in a journal can
 * be traced to its body and orientation, and computes normals for the faces. The constructor fills
 * the tables, Find looks cells up, and the normal methods take the cell it returned. Planar faces
 * are answered from their plane; for others a side evaluator is created on first use and kept.
 */
#include "ZEOQDPolyDividingCells.h"

#include "ZEOGeometricObjects/ZEOSurface.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"

ZEOQDPolyDividingCells::ZEOQDPolyDividingCells(const ZEOListPtrZEOBody& bodies)
    : _Bodies(bodies), _SidesOfBody(bodies.Size()) {
  for (int body = 1; body <= bodies.Size(); ++body) {
    ZEOListPtrZEODomain domains = bodies[body]->GetDomains(1);
    domains.Append(bodies[body]->GetDomains(2));
    for (const ZEODomain* domain : domains) {
      for (const auto& [cell, orientation] : domain->GetOrientedCells()) {
        _Cells.push_back({cell, orientation, body});
        // Numbers are taken after the insertion, so they start at 1, and 0 is left to mean an
        // unknown cell in Find.
        _NumberOfCell.Set(cell, static_cast<int>(_Cells.size()));
      }
    }
  }
  _SidesOfCell.resize(_Cells.size());
}

const ZEOQDPolyDividingCells::Cell* ZEOQDPolyDividingCells::Find(const ZEOGeometry* cell) const {
  const int number = _NumberOfCell.Get(cell);
  return number == 0 ? nullptr : &_Cells[number - 1];
}

namespace {

// Returns a null vector if the face isn't on a plane.
ZEOMathVector GetNormalOfPlane(const ZEOQDPolyDividingCells::Cell& face) {
  short ofFace = 1;
  const auto* plane = ZEOKVXCast<ZEOPlane>(face.cell->GetGeometry(&ofFace));
  return plane ? plane->GetPlane().GetNormal() * (ofFace * face.orientation) : ZEOMathVector();
}

}  // namespace

ZEOMathVector ZEOQDPolyDividingCells::GetNormal(const Cell& face, const ZEOMathPoint& point) {
  if (const ZEOMathVector normal = GetNormalOfPlane(face); normal.SquareNorm() > 0) return normal;
  Sides& sides = _SidesOfBody[face.body - 1];
  if (!sides) sides = std::make_unique<ZEOQDPolyCutterSide>(*_Bodies[face.body], nullptr);
  return sides->GetNormal(point);
}

ZEOMathVector ZEOQDPolyDividingCells::GetNormalInside(const Cell& face, const ZEOMathPoint& point) {
  if (const ZEOMathVector normal = GetNormalOfPlane(face); normal.SquareNorm() > 0) return normal;
  // The index comes from the address, so `face` must be the element that Find returned, not a
  // copy.
  Sides& sides = _SidesOfCell[&face - _Cells.data()];
  if (!sides) sides = std::make_unique<ZEOQDPolyCutterSide>(static_cast<ZEOFace&>(*face.cell), face.orientation);
  return sides->GetNormal(point);
}
