#pragma once

#include <map>
#include <utility>
#include <vector>

#include "MeshCurves.h"
#include "WQ2CLAMP/ZEOColl.h"
#include "framework/ZEOQDPolyBasicEngine.h"

class ZEOBody;
class ZEODomain;
class ZEOEdge;
class ZEOFace;
class ZEOKVXJournalList;
class ZEOMapOfIntIntToPtr;
class ZEOMathBox;
class ZEOTopOpInError;

// Gives the rough offset of an open surface clean borders. The offset mesh reaches past the border of the input; this
// cuts it where surfaces stand that rise from that border, and keeps what lies above the input. A thick surface is then
// closed with the input and a ribbon between the borders. The offset of a closed surface stays as it is.
//
// One run: the cutting surface and its mesh curves on the offset mesh (CuttingSurface.h), the solver of their
// intersections, a wire of them, the split by the wire, the thick surface.
class ZEO_OPERATORS_API ZEOQDPolyRoughOffsetBorderSmoother : public ZEOQDPolyBasicEngine {
 public:
  // Everything lives longer than the smoother.
  struct Input {
    ZEOBody& body;
    ZEODomain& shell;                  // That was offset.
    const ZEOIPolyMesh& mesh;          // Of the shell, facing as its normals.
    const ZEOMapOfIntIntToPtr& edges;  // From bars of this mesh, the lower vertex first, to the body's edges.
    ZEOIPolyMesh& offsetMesh;          // Faces the same way.
    double offsetValue;                // Above 0 on the side of the normals.
    double voxelSize;
    bool isThick = false;
    bool isCutByDistance = false;          // Around what lies above the input, not by surfaces on its border.
    ZEOKVXJournalList* journal = nullptr;  // Is told where the result's cells come from.
    int domainIndex = 0;                   // In the names of captures; 0 when the body has one domain.

    // Below a bar of a border.
    ZEOEdge* GetEdge(const InputBorder& border, int bar) const;
  };
  ZEOQDPolyRoughOffsetBorderSmoother(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration,
                                     const Input& input);
  ~ZEOQDPolyRoughOffsetBorderSmoother() override;

  // A new body in the factory: the shells, or the volume of a thick surface.
  [[nodiscard]] HRESULT Run(ZEOBody*& result);
  // Why a run failed that cuts by distance: nothing of the offset lies above the input.
  bool IsNothingLeft() const;
  // Of a failed run, with a reference for the caller; null when it has none of its own.
  ZEOTopOpInError* TakeError();

 private:
  HRESULT ComputeMeshCurves();
  HRESULT FindCurvesOnCuttingSurface();
  HRESULT FailAsBorderHasNoCurve();
  bool IsCrumb(const ZEOMathBox& box) const;
  void RemoveCrumbs();
  void Capture(const char* file, ZEOBody* body) const;
  void Capture(const char* curvesFile, const char* couplingFile, const std::vector<MeshCurve>& curves) const;
  ZEOBody* ImportOffset() const;

  // One wire for each curve that is not too small for edges. E_FAIL without any.
  HRESULT CreateWireForSplit(ZEOBody& wires);
  ZEOListPtrZEOGeometry FindBodyEdgesBetweenMCPoints(int from, int to, int own) const;
  // -1 for an edge that the wire didn't make.
  int FindBorderBelow(const ZEOEdge& edge) const;

  // Keeps what lies left of the wires.
  HRESULT SplitOffsetMesh(ZEOBody& offset, ZEOBody& wires, double end, ZEOBody*& splitted);
  ZEOBody* RemoveSplinters(ZEOBody* body) const;
  bool IsThin(ZEOFace& face, const ZEOMathBox& box) const;
  bool IsNextToNothing(ZEOBody& body) const;
  bool IsCutWrongly(ZEOBody& kept, ZEOBody& offset);
  double GetArea(ZEOBody& body) const;
  void ReportOffset(const ZEOBody& result) const;

  const Input _Input;
  MeshCurves _Curves;
  double _AreaAbove = 0;  // Of what lies above the input. Only known when it is cut by distance.
  struct WireEdge {
    ZEOListPtrZEOGeometry origins;  // Edges of the input.
    int border;                     // Above which its curve runs.
  };
  std::map<const ZEOGeometry*, WireEdge> _WireEdges;
  ZEORef<ZEOKVXJournalList> _JournalOfSplit;
  ZEORef<ZEOTopOpInError> _Error;
};
