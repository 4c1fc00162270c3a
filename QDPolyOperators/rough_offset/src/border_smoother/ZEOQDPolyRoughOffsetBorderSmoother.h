#pragma once

#include <map>
#include <memory>
#include <vector>

#include "MeshCurves.h"
#include "QDPolyBodyServices/ZEOQDPolyPointDataOnCell.h"
#include "WQ2CLAMP/ZEOColl.h"

class ZEOBody;
class ZEODomain;
class ZEOGeoPolyFactory;
class ZEOKVXCellTracker;
class ZEOKVXJournalList;
class ZEOKVXProgressBar;
class ZEOMapOfIntIntToPtr;
class ZEOMapOfIntToPtr;
class ZEOSoftwareConfiguration;
class ZEOTopOpInError;
class ZEOWire;
class ZEOlsoProgressBarManager;

// Gives the rough offset of an open surface clean borders. The offset mesh reaches past the border of the input; this
// cuts it where surfaces stand that rise from that border, and keeps what lies above the input. A thick surface is then
// closed with the input and a ribbon between the borders.
//
// One run: the cutting surface, its mesh curves on the offset mesh (CuttingSurface.h), the solver of their
// intersections, a wire of them, the split by the wire, the thick surface.
class ZEOQDPolyRoughOffsetBorderSmoother {
 public:
  // Everything lives longer than the smoother.
  struct Input {
    ZEOGeoPolyFactory& factory;
    ZEOSoftwareConfiguration* configuration;
    ZEOBody& body;
    ZEODomain* shell;                  // That was offset; null when the body has no other.
    const ZEOIPolyMesh& mesh;          // Of the shell, facing as its normals.
    const ZEOMapOfIntToPtr& vertices;  // From vertices of this mesh to those of the body,
    const ZEOMapOfIntIntToPtr& edges;  // and from its bars, the lower vertex first, to the body's edges.
    const ZEOIPolyMesh& offsetMesh;    // Faces the same way.
    double offsetValue;                // Above 0 on the side of the normals.
    double voxelSize;
    bool isThick = false;
    ZEOKVXJournalList* journal = nullptr;
    int domainIndex = 0;  // In the names of debug files; 0 when the body has one domain.
  };
  explicit ZEOQDPolyRoughOffsetBorderSmoother(const Input& input);
  ~ZEOQDPolyRoughOffsetBorderSmoother();

  void SetProgressBar(ZEOKVXProgressBar* bar);
  // A new body in the factory: the shells, or the thick surface; null when it fails.
  HRESULT Run(ZEOBody*& result);
  // Of a failed run, with a reference for the caller; null when it has none of its own.
  ZEOTopOpInError* TakeError();
  bool HasBeenInterrupted() const { return _IsInterrupted; }

 private:
  // A place on the input's border and one that faces it: on the wire, after the split on the border of the result.
  struct Coupling {
    ZEORef<ZEOQDPolyPointDataOnCell> onInput, onOffset;
  };

  bool SetProgress(double percent);
  // Null for a crossing of curves.
  ZEORef<ZEOQDPolyPointDataOnCell> GetBodyElementOfMCPoint(int point) const;

  // Makes the edges of a curve, and their couplings for a thick surface. The wire is left empty when the curve is too
  // small for edges.
  HRESULT CreateWireForSplit(const MeshCurve& curve, ZEOWire& wire);
  // Adds what lies left of the wires to the result.
  HRESULT SplitOffsetMesh(ZEOBody& wires, double start, double end, ZEOBody& result);
  HRESULT UpdateCouplingPointsAfterSplit(ZEOKVXCellTracker& tracker, ZEOBody& wires, ZEOBody& splitted);
  // Replaces the surface by the volume between the input and it.
  HRESULT CreateThickSurface(ZEOBody*& result);
  HRESULT CreateRibbon(ZEOBody& offset, ZEOBody*& ribbon);

  const Input _Input;
  MeshCurves _Curves;
  std::vector<Coupling> _Couplings;
  std::unique_ptr<ZEOlsoProgressBarManager> _ProgressBarManager;
  bool _IsInterrupted = false;
  ZEORef<ZEOTopOpInError> _Error;
};
