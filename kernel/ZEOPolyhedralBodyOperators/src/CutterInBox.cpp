/*
 * Cuts a surface down to the part within an axis-parallel box. The box becomes a closed solid of
 * twelve triangles, which enters an arrangement as operand 1, after the surface as operand 0. A
 * rule then keeps the patches of the surface that have the solid on both sides, and a body is
 * built of them. The boxes of bodies and volumes come from the meshes of their faces alone, so
 * wires don't count.
 */
#include "CutterInBox.h"

#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralBodyOperators/ZEOPolyArrangement.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolySurface.h"
#include "ZEOPolyhedralObjects/ZEOPolyBodyIterators.h"
#include "ZEOPolyhedralObjects/ZEOPolyMeshImpl.h"
#include "ZEOPolyhedralObjects/ZEOPolySurfaceSubdividor.h"
#include "ZEOPolyhedralObjects/ZEOPolyTrianglePartitionDefiner.h"

namespace Arrangement {

namespace {

ZEOMathBox GetBox(const ZEOPolyFace& face) {
  ZEOMathBox box;
  face.GetSurface()->GetMesh()->GetBoundingBox(box);
  return box;
}

ZEORef<ZEOPolyBody> MakeSolid(const ZEOMathBox& box) {
  // Bits 0, 1 and 2 of a corner's number say whether it lies at the high end along x, y and z.
  constexpr int Sides[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  const ZEORef<ZEOPolyMeshImpl> mesh(ZEOPolyMeshImpl::New(1, 0, 0));
  const ZEOMathPoint ends[] = {box.GetLow(), box.GetHigh()};
  int corners[8];
  // Corner 5, binary 101, is high along x, low along y and high along z. The mesh gives the vertex
  // numbers, so they are kept for the triangles.
  for (int k = 0; k < 8; ++k)
    corners[k] = mesh->AddVertex({ends[k & 1].GetX(), ends[k >> 1 & 1].GetY(), ends[k >> 2].GetZ()});
  // Each side is listed so that its normal points out of the box: for {0, 2, 3, 1} it points down
  // along z.
  for (const auto& [a, b, c, d] : Sides) {
    mesh->AddTriangle(corners[a], corners[b], corners[c]);
    mesh->AddTriangle(corners[a], corners[c], corners[d]);
  }
  ZEORef<ZEOPolyBody> solid(ZEOPolyBody::NewNative(0));
  ZEOPolyTriangleConnection connection;
  ZEOPolySurfaceSubdividor(*mesh, connection).Run(solid.Get(), nullptr);
  Poly::SetSolidType(solid.Get());
  return solid;
}

// Keeps the part of operand 0, a surface, that lies inside operand 1, a solid.
class InsideRule : public ZEOPolyArrangementRule {
 public:
  // A patch on the skin of the box has the solid on one side only and is dropped.
  short KeepPatch(const ZEOPolyArrangement& arrangement, int patch) const override {
    const bool isInside = arrangement.GetWindingNumber(arrangement.GetRegionInFront(patch), 1) > 0 &&
                          arrangement.GetWindingNumber(arrangement.GetRegionBehind(patch), 1) > 0;
    return isInside ? static_cast<short>(arrangement.GetOrientationOn(patch, 0)) : 0;
  }
};

}  // namespace

ZEOMathBox GetBox(const ZEOPolyBody& body) {
  ZEOMathBox box;
  for (int i = 1; i <= body.GetNbFaces(); ++i) box.Add(GetBox(*body.GetFace(i)));
  return box;
}

ZEOMathBox GetBox(const ZEOPolyVolume& volume) {
  ZEOMathBox box;
  for (ZEOPolyCellOrbit* orbit = volume.GetFirstOrbit(); orbit; orbit = orbit->GetNextOrbit())
    for (ZEOPolyCellOrbitFaceIterator it(orbit); !it.End(); ++it) box.Add(GetBox(*it.GetFace()));
  return box;
}

ZEORef<ZEOPolyBody> GetPartInBox(ZEOPolyBody& surface, const ZEOMathBox& box, const ZEOPolyBodyOverlayOptions& options,
                                 FirstStage& stage) {
  const ZEORef<ZEOPolyBody> solid = MakeSolid(box);
  ZEOPolyArrangement arrangement(options);
  arrangement.SetTool(arrangement.AddOperand(surface, nullptr, ZEOPolyArrangement::Skin));
  arrangement.AddOperand(*solid);
  ZEORef<ZEOPolyBody> part;
  if (arrangement.MakeRegions() != S_OK || arrangement.BuildBody(InsideRule(), part.Out(), &stage) < 0) return part;
  // Success without a body means that nothing was kept. An empty body tells this apart from
  // failure.
  if (!part) part.Reset(ZEOPolyBody::NewNative(0));
  return part;
}

}  // namespace Arrangement
