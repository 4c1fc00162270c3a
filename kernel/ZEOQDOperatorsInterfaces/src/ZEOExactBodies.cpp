/*
 * Implements three operators on exact bodies: one closes shells into a volume, one extracts the
 * border of surfaces as wires, and one tests whether a face is thin. The functions at the end
 * check their pointers and create the operators, whose MakeResult does the work and returns 0 on
 * success. The operators keep references to the factory and the body, so both have to outlive
 * them. Lists of cells count from 1 here, but skins and mesh triangles from 0.
 */
#include "ZEOQDOperatorsInterfaces/ZEOExactBodies.h"

#include <algorithm>

#include "ZEOExactTopOperator.h"
#include "ZEOGeometricObjects/ZEOGeoFactory.h"
#include "ZEOMathematics/ZEOMathBox.h"
#include "ZEOPolyhedralInterfaces/ZEOIPolyMesh.h"
#include "ZEOPolyhedralOperators/ZEOPolySkinNesting.h"
#include "ZEOQDModelInterfaces/ZEOTopology.h"
#include "ZEOQDOperatorsInterfaces/ZEOExactDistances.h"
#include "ZEOQDPolyObjects/ZEOQDPolyDomainTools.h"
#include "ZEOTessellation/ZEOKVXTessBody.h"
#include "ZEOTopologicalObjects/ZEOTopTools.h"

namespace {

class CloseOperator : public ZEOExactTopOperator<> {
 public:
  CloseOperator(ZEOGeoFactory& factory, const ZEOTopData* topData, ZEOBody& boundary)
      : ZEOExactTopOperator(factory, topData), _Boundary(boundary) {}

 protected:
  int MakeResult(ZEOBody*& result) override {
    ZEOListPtrZEOCell faces;
    ZEORawCollint orientations;
    for (const ZEODomain* domain : _Boundary.GetDomains()) {
      // Domains that aren't shells are skipped. Faces of all shells go into one list, so that
      // CreateShells can regroup them by how they connect instead of by how the input was divided.
      if (!ZEOKVXCast<ZEOShell>(domain)) continue;
      for (const auto& [face, orientation] : domain->GetOrientedCells()) {
        faces.Append(face);
        orientations.Append(orientation);
      }
    }
    const ZEOListPtrZEOShell shells = ZEOQDPolyDomainTools::CreateShells(faces, orientations);
    const ZEOShell* outer = FindOuterShell(shells);
    if (!outer) {
      // The new shells already exist in the factory, so they have to be removed when no volume
      // will use them. Otherwise a failed run would leave them behind.
      for (ZEOShell* shell : shells) _Factory.Remove(shell, 0);
      return 1;
    }
    ZEOVolume* volume = _Factory.CreateVolume();
    // The outer shell bounds the volume with 1, and the others with -1 because they bound
    // cavities.
    for (ZEOShell* shell : shells) volume->AddDomain(*shell, shell == outer ? 1 : -1);
    ZEOLump* lump = _Factory.CreateLump();
    lump->AddCell(*volume, 1);
    result = ZEOTopTools::CreateBodyWithTheSameTypeOf(_Boundary, &_Factory);
    result->AddDomain(*lump);
    return 0;
  }

 private:
  // Returns the only shell that encloses a volume. All others have to lie in it, and enclose cavities. Returns null if
  // there is no such shell, or if a shell isn't closed.
  const ZEOShell* FindOuterShell(const ZEOListPtrZEOShell& shells) const {
    ZEOMathBox box;
    if (_Boundary.GetBoundingBox(box) != S_OK) return nullptr;
    // The tolerance is 1% of the box's diagonal, so 2 for a diagonal of 200. The meshes only serve
    // to find the sign of the volumes and the nesting.
    const ZEOKVXTessellateParam parameters(0.01 * box.GetLow().DistanceTo(box.GetHigh()));
    const ZEORef<ZEOKVXTessBody> tessellation(ZEOKVXCreateTessBody(&_Boundary, GetSoftwareConfiguration(), parameters));
    ZEOPolySkinNesting nesting(_Factory.GetTolerance().GetResolution());
    // Keeps the surfaces, and with them their meshes, alive for as long as `nesting` may read
    // them.
    std::vector<ZEORef<ZEOIPolySurface>> surfaces;
    int outer = -1;
    for (const ZEOShell* shell : shells) {
      if (!shell->IsClosed()) return nullptr;
      const int skin = nesting.AddSkin();
      for (const auto& [face, inShell] : shell->GetOrientedCells<ZEOFace>()) {
        short onFace = 1;
        ZEOMapOfEdgeToPolySurfaceVertexLine lines;
        ZEOMapOfVertexToPolySurfaceVertex vertices;
        ZEORef<ZEOIPolySurface>& surface = surfaces.emplace_back();
        if (tessellation->GetPolySurface(*face, surface.Out(), onFace, lines, vertices) < 0) return nullptr;
        // Combines how the mesh lies on the face with how the face lies in the shell, then negates
        // it. If both are 1 the mesh gets -1, and if just one is -1 it gets 1. Without this, the
        // volumes of the triangles wouldn't add up with consistent signs.
        nesting.AddMesh(*surface->GetMesh(), static_cast<short>(-inShell * onFace));
      }
      // A volume of zero or less marks a cavity. A second shell with a positive volume means that
      // there are two separate solids, which this operator refuses.
      if (nesting.GetVolume({{skin, 1}}) <= 0) continue;
      if (outer >= 0) return nullptr;
      outer = skin;
    }
    for (int skin = 0; skin < shells.Size(); ++skin) {
      if (outer < 0 || (skin != outer && nesting.IsEnclosing({{outer, 1}}, skin) != S_OK)) return nullptr;
    }
    // Skin numbers start at 0 and the list at 1, hence the + 1. An empty list skips the loop above
    // and ends here with null.
    return outer < 0 ? nullptr : shells[outer + 1];
  }

  ZEOBody& _Boundary;
};

class BoundaryOperator : public ZEOExactTopOperator<> {
 public:
  BoundaryOperator(ZEOGeoFactory& factory, const ZEOTopData* topData, ZEOBody& body)
      : ZEOExactTopOperator(factory, topData), _Body(body) {}

 protected:
  int MakeResult(ZEOBody*& result) override {
    ZEOListPtrZEOCell edges;
    ZEOMapOfPtrToInt orientationOfEdge;
    for (ZEODomain* domain : _Body.GetDomains()) {
      if (domain->GetDimension() != 2) continue;
      ZEOListPtrZEOCell bounding, faces;
      ZEORawCollint orientations;
      ZEOQDPolyDomainTools::GetBoundingCells(*domain, bounding, faces, orientations);
      edges.Append(bounding);
      // Remembers how the edge runs along the border of its surface, because the chaining below
      // chooses directions of its own.
      for (int i = 1; i <= bounding.Size(); ++i) orientationOfEdge.Insert(bounding[i], orientations[i]);
    }
    ZEORawCollint groupSizes, signs;
    ZEOListPtrZEOCell chained;
    ZEOQDPolyDomainTools::GroupCellsIntoManifoldSets(edges, groupSizes, chained, 1, &signs);
    // No groups means that there is no border, as with a closed surface. That counts as failure,
    // and no body is created.
    if (groupSizes.Size() == 0) return 1;

    result = ZEOTopTools::CreateBodyWithTheSameTypeOf(_Body, &_Factory);
    int rank = 1;
    for (const int size : groupSizes) {
      ZEOWire* wire = _Factory.CreateWire();
      // The signs within a chain agree with each other, so its first edge is enough to tell
      // whether the whole wire runs like the border. This has to be read before the loop moves
      // `rank` on.
      const bool runsLikeBorder = signs[rank] == orientationOfEdge.Get(chained[rank]);
      // `rank` runs on through all groups: sizes of 3 and 4 use the ranks 1 to 3 and then 4 to 7.
      for (const int end = rank + size; rank < end; ++rank) {
        wire->AddCell(*chained[rank], static_cast<short>(signs[rank]));
      }
      if (!runsLikeBorder) wire->Invert();
      result->AddDomain(*wire);
    }
    return 0;
  }

 private:
  ZEOBody& _Body;
};

class ThinFaceAnalyzer : public ZEOExactTopOperator<> {
 public:
  ThinFaceAnalyzer(ZEOGeoFactory& factory, const ZEOTopData* topData, ZEOBody& body, double gapSize)
      : ZEOExactTopOperator(factory, topData), _Body(body), _GapSize(gapSize) {}

 protected:
  int MakeResult(ZEOBody*& result) override {
    const ZEOListPtrZEOCell faces = _Body.GetCells(2);
    // A face that isn't thin is no error: the return value is still 0, and `result` is left
    // untouched. Callers have to look at the body to know the answer. Only the first face is
    // tested.
    if (faces.Size() == 0 || !IsThin(*ZEOKVXCast<ZEOFace>(faces[1]))) return 0;
    ZEOShell* shell = _Factory.CreateShell();
    shell->AddCell(*faces[1], 1);
    result = ZEOTopTools::CreateBodyWithTheSameTypeOf(_Body, &_Factory);
    result->AddDomain(*shell);
    return 0;
  }

 private:
  // Returns whether all points of the face are near its border. Only tests the centres of the triangles and the middles
  // of their bars, which represent them.
  bool IsThin(ZEOFace& face) const {
    const ZEOListPtrZEOCell edges = face.GetCells(1);
    const ZEORef<ZEOIPQDDistancePointBody> border(ZEOPQDCreateDistancePointBody(edges, nullptr));
    const ZEOKVXTessellateParam parameters(10 * _Factory.GetTolerance().ResolutionForLengthTest());
    const ZEORef<ZEOKVXTessBody> tessellation(ZEOKVXCreateTessBody(&_Body, GetSoftwareConfiguration(), parameters));
    ZEORef<ZEOIPolySurface> surface;
    short orientation;
    ZEOMapOfEdgeToPolySurfaceVertexLine lines;
    ZEOMapOfVertexToPolySurfaceVertex vertices;
    // Without a border or a mesh nothing can be measured, so the face counts as not thin.
    if (!border || tessellation->GetPolySurface(face, surface.Out(), orientation, lines, vertices) < 0) return false;

    border->SetMaxDistance(_GapSize);
    const ZEOPolyMeshView mesh = surface->GetMesh()->GetView();
    for (int k = 0; k < mesh.count; ++k) {
      const auto [a, b, c] = mesh.GetVertices(mesh.GetTriangleId(k));
      const ZEOMathVector ab = mesh.position[b] - mesh.position[a], ac = mesh.position[c] - mesh.position[a];
      // Steps from corner a to the centre and to the middles of ab, ac and bc. With a = (0, 0), b
      // = (6, 0) and c = (0, 6) these are (2, 2), (3, 0), (0, 3) and (3, 3).
      for (const ZEOMathVector& step : {1.0 / 3 * (ab + ac), 0.5 * ab, 0.5 * ac, 0.5 * (ab + ac)}) {
        border->SetPoint(mesh.position[a] + step);
        // With the maximum distance set above, a result other than 0 means that no border was
        // found within the gap size. One such point settles the answer.
        if (border->Run() != 0) return false;
      }
    }
    return true;
  }

  ZEOBody& _Body;
  const double _GapSize;
};

}  // namespace

ZEOIPQDTopOperator* ZEOPQDCreateCloseOperator(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* boundary) {
  return factory && boundary ? new CloseOperator(*factory, topData, *boundary) : nullptr;
}

// The domain, the cell and the propagation mode have no effect: the border is always that of the
// whole body.
ZEOIPQDTopOperator* ZEOPQDCreateTopBoundary(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* body, ZEODomain*,
                                            ZEOCell*, ZEOHybPropagateMode) {
  return factory && body ? new BoundaryOperator(*factory, topData, *body) : nullptr;
}

ZEOIPQDTopOperator* ZEOPQDCreateThinFaceAnalyzerOpe(ZEOGeoFactory* factory, ZEOTopData* topData, ZEOBody* face,
                                                    double gapSize) {
  return factory && face ? new ThinFaceAnalyzer(*factory, topData, *face, gapSize) : nullptr;
}

ZEOIPQDTopLayDown* ZEOPQDCreateLayDownOperator(ZEOGeoFactory*, ZEOTopData*, ZEOBody*, ZEOBody*) { return nullptr; }
