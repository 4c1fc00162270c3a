#pragma once

#include <map>
#include <utility>
#include <vector>

#include "MeshCurves.h"
#include "QDPolyBodyServices/ZEOQDPolyCellPoint.h"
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
    ZEOKVXJournalList* journal = nullptr;  // Is told where the result's cells come from.
    int domainIndex = 0;                   // In the names of captures; 0 when the body has one domain.
  };
  ZEOQDPolyRoughOffsetBorderSmoother(ZEOGeoPolyFactory& factory, ZEOSoftwareConfiguration* configuration,
                                     const Input& input);
  ~ZEOQDPolyRoughOffsetBorderSmoother() override;

  // A new body in the factory: the shells, or the volume of a thick surface.
  [[nodiscard]] HRESULT Run(ZEOBody*& result);
  // Of a failed run, with a reference for the caller; null when it has none of its own.
  ZEOTopOpInError* TakeError();

 private:
  HRESULT ComputeMeshCurves();
  bool IsCrumb(const ZEOMathBox& box) const;
  void RemoveCrumbs();
  void Capture(const char* file, ZEOBody* body) const;
  void Capture(const char* curvesFile, const char* couplingFile, const std::vector<MeshCurve>& curves) const;
  ZEOBody* ImportOffset() const;

  // One wire for each curve that is not too small for edges. E_FAIL without any.
  HRESULT CreateWireForSplit(ZEOBody& wires);
  int FindBorderBelow(const MeshCurve& curve) const;
  ZEOListPtrZEOGeometry FindBodyEdgesBetweenMCPoints(int from, int to, int own) const;
  ZEOEdge* GetBodyEdge(int border, int bar) const;

  // Keeps what lies left of the wires.
  HRESULT SplitOffsetMesh(ZEOBody& offset, ZEOBody& wires, double end, ZEOBody*& splitted);
  ZEOBody* RemoveSplinters(ZEOBody* body) const;
  bool IsThin(ZEOFace& face, const ZEOMathBox& box) const;
  bool IsNextToNothing(ZEOBody& body) const;
  void ReportOffset(const ZEOBody& result) const;

  // The volume between the input and its offset.
  HRESULT CreateThickSurface(ZEOBody& offset, ZEOBody*& volume);
  // These answer 1 when the ribbon passes through itself or one of the surfaces.
  HRESULT TryThickSurface(ZEOBody& offset, ZEOBody*& volume);
  HRESULT CloseVolume(ZEOBody& input, ZEOBody& offset, ZEOBody& ribbon, bool isUntouched, ZEOBody*& volume);
  void ReportOriginsOf(const ZEOBody& volume, const ZEOKVXJournalList& journal, const ZEOBody& offset);
  HRESULT CreateRibbon(ZEOBody& offset, ZEOBody*& ribbon, bool& isUntouched);
  HRESULT BuildRibbonsOfTouchingBorders(ZEOBody& inputBorder, ZEOBody& offsetBorder, ZEOBody*& ribbon,
                                        bool& isUntouched);
  HRESULT BuildRibbon(ZEOBody& inputBorder, ZEOBody& offsetBorder, const std::vector<const MeshCurve*>& curves,
                      ZEOBody*& ribbon, bool& isUntouched);
  HRESULT Miss(const char* diagnosis);
  struct FacingEdges {
    ZEOListPtrZEOCell onInput, onOffset;
    std::vector<const MeshCurve*> curves;
  };
  std::vector<FacingEdges> FindFacingEdges(const ZEOBody& offsetBorder) const;
  struct Couple {
    ZEORef<ZEOQDPolyCellPoint> onInput, onOffset;
  };
  struct Facing;
  std::vector<Facing> FindFacingPoints(const MeshCurve& curve) const;
  static void FindNeededPoints(std::vector<Facing>& facing, std::size_t first, std::size_t last, double maxError);
  std::vector<Couple> FindCouples(const ZEOBody& inputBorder, const ZEOBody& offsetBorder,
                                  const std::vector<const MeshCurve*>& curves) const;
  std::vector<Couple> FindTightCouples(const ZEOBody& inputBorder, const ZEOBody& offsetBorder,
                                       const std::vector<const MeshCurve*>& curves) const;
  ZEOBody* CopyInput() const;
  HRESULT FailAsBordersDiffer();
  HRESULT FailWith(const char* messageId, const char* diagnosis, const char* advice = nullptr);

  const Input _Input;
  MeshCurves _Curves;
  struct WireEdge {
    ZEOListPtrZEOGeometry origins;  // Edges of the input.
    int border;                     // Above which its curve runs.
  };
  std::map<const ZEOGeometry*, WireEdge> _WireEdges;
  ZEORef<ZEOKVXJournalList> _JournalOfSplit;
  double _MaxError = 0;  // Of the places that face each other between couples; below 0 the ribbon has least area.
  ZEORef<ZEOKVXJournalList> _Journal;  // Of one try to make a thick surface; null when the caller wants none.
  ZEORef<ZEOTopOpInError> _Error;
};
