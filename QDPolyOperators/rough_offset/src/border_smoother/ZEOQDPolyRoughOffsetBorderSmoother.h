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

// Gives the rough offset of an open surface clean borders. The offset mesh extends beyond the border of the input. It
// is cut by surfaces that rise from that border, and the part above the input is kept. A thick surface is then closed
// with the input and a ribbon between the borders. The offset of a closed surface isn't changed.
//
// The steps of a run: make the cutting surface and its mesh curves on the offset mesh (CuttingSurface.h), remove their
// intersections, make a wire of them, split the offset by the wire, close the thick surface.
class ZEO_OPERATORS_API ZEOQDPolyRoughOffsetBorderSmoother : public ZEOQDPolyBasicEngine {
 public:
  // Everything in here has to live longer than the smoother.
  struct Input {
    ZEOBody& body;
    ZEODomain& shell;                  // the shell that was offset
    const ZEOIPolyMesh& mesh;          // of the shell, with its orientation
    const ZEOMapOfIntIntToPtr& edges;  // from bars of this mesh, the lower vertex first, to edges of the body
    ZEOIPolyMesh& offsetMesh;          // has the same orientation
    double offsetValue;                // positive on the side of the normals
    double voxelSize;
    bool isThick = false;
    bool isCutByDistance = false;          // cut around the part above the input, instead of by surfaces on its border
    ZEOKVXJournalList* journal = nullptr;  // gets the sources of the result's cells
    int domainIndex = 0;                   // used in the names of captures; 0 if the body has one domain

    // Returns the edge of the input body at a bar of a border, or null.
    ZEOEdge* GetEdge(const InputBorder& border, int bar) const;
  };
  ZEOQDPolyRoughOffsetBorderSmoother(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration,
                                     const Input& input);
  ~ZEOQDPolyRoughOffsetBorderSmoother() override;

  // The result is a new body in the factory: the shells, or the volume of a thick surface.
  [[nodiscard]] HRESULT Run(ZEOBody*& result);
  // To be called after a failed run that cut by distance. Returns whether it failed because nothing of the offset lies
  // above the input.
  bool IsNothingLeft() const;
  // Returns the error of a failed run, or null if it has none of its own. The caller gets a reference.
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

  // Makes one wire for each curve that isn't too small for edges. Returns E_FAIL if there is none.
  HRESULT CreateWireForSplit(ZEOBody& wires);
  ZEOListPtrZEOGeometry FindBodyEdgesBetweenMCPoints(int from, int to, int borderOfCurve) const;
  // Returns -1 for an edge that doesn't come from a wire.
  int FindBorderBelow(const ZEOEdge& edge) const;

  // Keeps the part on the left of the wires.
  HRESULT SplitOffsetMesh(ZEOBody& offset, ZEOBody& wires, double end, ZEOBody*& splitted);
  ZEOBody* RemoveSplinters(ZEOBody* body) const;
  bool IsThin(ZEOFace& face, const ZEOMathBox& box) const;
  bool IsNextToNothing(ZEOBody& body) const;
  bool IsCutWrongly(ZEOBody& kept, ZEOBody& offset);
  double GetArea(ZEOBody& body) const;
  void ReportOffset(const ZEOBody& result) const;

  const Input _Input;
  MeshCurves _Curves;
  double _AreaAbove = 0;  // area of the offset above the input; only known if it is cut by distance
  struct WireEdge {
    ZEOListPtrZEOGeometry origins;  // edges of the input
    int border;                     // the border below its curve
  };
  std::map<const ZEOGeometry*, WireEdge> _WireEdges;
  ZEORef<ZEOKVXJournalList> _JournalOfSplit;
  ZEORef<ZEOTopOpInError> _Error;
};
